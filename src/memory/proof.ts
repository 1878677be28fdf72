import { isRecord } from '#core/readers'
import type { Known } from '#memory/known'
import { contentWords, folded, holdsSecret, isVital, ownWords, sameFact, seemsEnglish, words } from '#memory/words'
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
/** Small models like to repeat the example that they were given. */
export const exampleFact = 'The user lives in Porto'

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
    const isProven = quote ? says(own, quote) : mayFollow(own, fact)
    if (!isProven || holdsSecret(fact) || holdsSecret(quote)) return []
    const numbers = [given.replaces].flat().map(Number)
    const isNamed = (text: string, place: number) =>
      given.replaces === undefined ? hasOneValue(text, fact) : quote !== '' && numbers.includes(place + 1)
    const isAll = fact === '' && known.every((_, place) => numbers.includes(place + 1))
    const replaced = known.filter(
      ({ text }, place) => isNamed(text, place) && !sameFact(text, fact) && (isAll || mayGo(text, `${fact} ${quote}`)),
    )
    return fact || replaced.length > 0 ? [{ fact, quote, replaced }] : []
  })
}

function says(message: string, quote: string): boolean {
  const wanted = folded(quote)
  return wanted.length > 1 && folded(message).includes(wanted)
}

/**
 * For a model that gives no proof. The beginnings of words are enough: "allergisch" and "allergic" meet. From another
 * language a fact may have no word in common with its message.
 */
function mayFollow(message: string, fact: string): boolean {
  const said = words(message).filter(({ length }) => length >= 3)
  const isShared = (word: string) =>
    said.some((other) => word.startsWith(other.slice(0, 5)) || other.startsWith(word.slice(0, 5)))
  return [...contentWords(fact)].some(isShared) || (!seemsEnglish(message) && !sameFact(fact, exampleFact))
}

/** What everybody has one of. */
const single = [
  /^The user (?:now |currently )?lives in /i,
  /^The user (?:now |currently )?works as /i,
  /^The user's birthday is /i,
  /^The user is \d+ years old/i,
  /^The user is (?:married|single|divorced|engaged|widowed)/i,
  /^The user (?:now )?(?:likes|loves|enjoys|hates|dislikes|does not like|doesn't like) (.+)/i,
]

/** Some models say what is new and not what it replaces. */
function hasOneValue(one: string, other: string): boolean {
  return single.some((pattern) => {
    const [found, again] = [pattern.exec(one), pattern.exec(other)]
    return found !== null && again !== null && folded(found[1] ?? '') === folded(again[1] ?? '')
  })
}

/** An allergy doesn't end because a recipe takes oat milk. */
function mayGo(text: string, reason: string): boolean {
  return !isVital(text) || isVital(reason)
}
