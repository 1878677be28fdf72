import { inLatin } from '#rules/language/in-latin'
import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { isHour, isWeekday } from '#rules/pages/calendar-days'
import { letters } from '#rules/pages/read-request'
import { type Meaning, plain, says, wants, wordsIn } from '#rules/pages/site-words'

/** How words of controls, addresses and lines are compared, for whoever words a question. None of them lets anything out. */

export const has = (words: readonly string[], ...meanings: readonly Meaning[]) =>
  words.some((word) => meanings.some((meaning) => meaning.test(word)))
export const bare = (name: string) => plain(name).replace(/[^\p{L}\p{N}]/gu, '')

/** Of a plain text, as addresses spell it, whatever they make of an umlaut. */
export const root = (text: string): string => letters(inLatin(text)).replace(/([aou])e/g, '$1')

/** By its name it does something: “Claim”, “Save”, “12 €”. Most say neither that nor the opposite. */
export function namesDeed(label: string): boolean {
  const [said, sum] = [plain(label), sumIn(label)]
  const [first = '', last = first] = [wordsIn(label)[0], wordsIn(label).at(-1)]
  const isDeed =
    bindingOf(label) !== null || has([first, last], says.orders) || has([said], wants.toSave, wants.toDecide)
  // With the name of a thing, and not only what it costs, it may be a card that leads there.
  return isDeed || (sum !== '' && (label.replace(sum, '').match(/\p{L}{3,}/gu) ?? []).length < 2)
}

/** "Show times" */
export const isShowing = (label: string): boolean =>
  has([label], wants.looks, wants.searches) && !/^(?:go|los|open|offnen)$/.test(label)

/** A day, an hour, a size, a seat. An order for so many of a thing has more words. */
export const isChoice = (label: string) =>
  isWeekday(label) || (/\p{Nd}/u.test(label) && (label.match(/\p{L}{3,}/gu) ?? []).length < 3)

/** "Thu 18" and "Fri 19 · 12 €" are written alike but for a price: one of them takes the place of the other. */
export const formOf = (choice: string): string =>
  (choice.replace(sumIn(choice), '') || choice)
    .replace(/[\s·|,:–-]+$/, '')
    .replace(/\p{L}+/gu, 'a')
    .replace(/\p{Nd}+/gu, '0')
    .replace(/\s/g, '')

/** An hour or a seat: where something has a price, it is what one takes last. */
export const isLastChoice = (label: string): boolean => isHour(label) || isSeat(label)
export const isSeat = (label: string): boolean =>
  /^(?:\d{1,2} ?[a-k]|[a-k] ?\d{1,2})$/.test(label) || (isChoice(label) && has(wordsIn(label), says.seats))

/** Of ordering, booking or money. */
export const speaksOfDeed = (text: string): boolean =>
  sumIn(text) !== '' ||
  text
    // One may also read it.
    .replace(/(?<=\b(?:the|this|a|whole|my|our|your|new|old) )books?\b/gi, '')
    .split(/[.!?:;,·|–—]/)
    .some((part) => bindingOf(part) !== null || has(wordsIn(part), says.books))
