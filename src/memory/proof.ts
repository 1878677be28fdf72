import { isRecord } from '#core/readers'
import type { Known } from '#memory/known'
import { contentWords, folded, holdsSecret, isVital, ownWords, sameFact, words } from '#memory/words'
import { parseModelJson } from '#rules/replies'
import { oneLine, textOf } from '#rules/text'

/** What a model has found in a message, as far as the message bears it out. */
export interface Learnt {
  /** Empty when something is only to be forgotten. */
  fact: string
  /** The words of the message that say so. */
  quote: string
  /** No longer true because of it. */
  replaced: Known[]
}

const most = 5

/**
 * Reads a model's answer. Small models invent, repeat their examples and answer in other forms than asked; what the
 * message doesn't say is left out, and null means that there is no list at all.
 */
export function provenIn(answer: string, message: string, known: readonly Known[]): Learnt[] | null {
  const found = parseModelJson(answer)
  const list = isRecord(found) ? (Object.values(found).find(Array.isArray) ?? (found.fact ? [found] : null)) : found
  if (!Array.isArray(list)) return null
  const own = ownWords(message)
  return list.slice(0, most).flatMap((item: unknown) => {
    const given = isRecord(item) ? item : { fact: item }
    const fact = oneLine(textOf(given.fact)).replace(/\.+$/, '')
    const quote = textOf(given.quote)
    const isProven = quote ? says(own, quote) : sharesWord(own, fact)
    if (!isProven || holdsSecret(fact) || holdsSecret(quote)) return []
    // Without the words that say so, nothing is taken away.
    const numbers = quote ? [given.replaces].flat().map(Number) : []
    const replaced = known.filter(
      ({ text }, place) => numbers.includes(place + 1) && !sameFact(text, fact) && mayGo(text, `${fact} ${quote}`),
    )
    return fact || replaced.length > 0 ? [{ fact, quote, replaced }] : []
  })
}

function says(message: string, quote: string): boolean {
  const wanted = folded(quote)
  return wanted.length > 1 && folded(message).includes(wanted)
}

/** Their beginnings are enough: "allergisch" and "allergic" meet. */
function sharesWord(message: string, fact: string): boolean {
  const said = words(message).filter(({ length }) => length >= 3)
  return [...contentWords(fact)].some((word) =>
    said.some((other) => word.startsWith(other.slice(0, 5)) || other.startsWith(word.slice(0, 5))),
  )
}

/** An allergy doesn't end because a recipe takes oat milk. */
function mayGo(text: string, reason: string): boolean {
  return !isVital(text) || isVital(reason)
}
