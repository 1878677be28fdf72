import { contentWords, plain, shared } from '#memory/words'
import { anyOf } from '#rules/phrases'

const asks = new RegExp(
  `\\?|^\\W*${
    anyOf(
      `what, who, whose, which, how, why, when, where, is, are, am, was, were, do, does, did, can, could, should, would`,
    ).source
  }`,
  'i',
)

/** What a message states. A question corrects nothing: "Can I use oat milk instead of butter?" */
export function statementsIn(message: string): string {
  return plain(message)
    .split(/(?<=[.!?])\s+|\n+/)
    .filter((sentence) => !asks.test(sentence))
    .join(' ')
}

const replaced = /\binstead of\s+([^.,;:!?\n]+)/gi
const otherwise = /\b(?:correction|replacing|used to be|(?:now|previously) (?:named|called))\b|\bcorrect:/i

/**
 * "Oat milk instead of butter" speaks of butter as what no longer holds: a fact about oat milk stays. The other
 * corrections don't tell what they replace.
 */
export function mayBeReplaced(fact: string, statements: string): boolean {
  if (otherwise.test(statements)) return true
  const words = contentWords(fact)
  return Array.from(statements.matchAll(replaced), ([, old]) => contentWords(old!)).some(
    (old) => shared(old, words) > 0,
  )
}
