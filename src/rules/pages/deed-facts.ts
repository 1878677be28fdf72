import { inLatin } from '#rules/language/in-latin'
import { sumIn } from '#rules/money'
import { type Binding, bindingOf } from '#rules/pages/binding-labels'
import { isHour, isWeekday } from '#rules/pages/calendar-days'
import type { Press } from '#rules/pages/needs-yes'
import { letters, type Sending } from '#rules/pages/read-request'
import { isToken, type Meaning, named, plain, says, wants, wordsIn } from '#rules/pages/site-words'

/** What is known of something that a page wants to send, and how its words are compared. */
export interface Facts {
  it: Sending
  press: Press
  label: string
  binding: Binding | null
  /** What the control says that it does. Most say neither: nobody has a list of the verbs of all languages. */
  promise: 'deed' | 'look' | ''
  /** Of the address and the call. */
  words: string[]
  /** Those of the address, as it parts them. */
  parts: string[][]
  /** Those that say what is done there: of the call, or else of the last part of the address. */
  last: string[]
  isCall: boolean
  /** The names of its values. */
  fields: string[]
  /** Something that the assistant has typed is in it. */
  holdsTyped: boolean
  /** Who somebody is, or how they are reached. */
  holdsPerson: boolean
  /** It has an amount of money in it, or turns something on or off. */
  isCostly: boolean
  /** Neither that, nor anything typed. */
  isBare: boolean
  /** Another site than that of the page. */
  isElsewhere: boolean
}

export const means = (text: string, ...meanings: readonly Meaning[]) => meanings.some((meaning) => meaning.test(text))
export const has = (words: readonly string[], ...meanings: readonly Meaning[]) =>
  words.some((word) => means(word, ...meanings))
export const mayDo = (words: readonly string[]) => has(words, says.deeds, says.atOnce)
export const bare = (name: string) => plain(name).replace(/[^\p{L}\p{N}]/gu, '')

export const isThing = (words: string[]) => has(words, says.pages, says.shown, plural)
/** Nobody calls a deed "accessories". */
export const plural = /\p{L}{3}[^suiy]s$/u

/** An address is called so by what stands there: no list has the words of all languages for what may be done. */
export const isShown = (word: string): boolean => isThing([word]) || means(word, ...readers, says.fillers)
const readers = [
  ...[says.lists, says.things, says.texts, says.frames, says.reads, says.channels],
  ...[says.searches, says.finds, says.asks, says.outside, says.comings, says.byItself, says.settings],
]

/** What follows a number is done to that one thing. */
export const isToOne = ({ it }: Facts) => isToken(new URL(it.url).pathname.split('/').filter(Boolean).at(-2) ?? '')

/** Links that the page has followed, and tabs, are made to show something, whatever they are called. */
export const isLedThere = ({ press, label }: Facts) =>
  press.page.elements?.some(
    ({ text, role, href = '' }) =>
      (role === 'tab' || (press.hasLedOn === true && /^https?:/.test(href))) && plain(text) === label,
  ) === true

/** "Überlassen" and "ueberlassung", "Give away" and "giveaway". */
export function isLike(word: string, label: string): boolean {
  const own = root(word)
  const labels = plain(label).split(' ')
  return (
    own.length > 2 &&
    labels.some((_, place) => root(labels.slice(place, place + 3).join('')).startsWith(own.slice(0, 5)))
  )
}
/** Of a plain text, as addresses spell it, whatever they make of an umlaut. */
export const root = (text: string): string => letters(inLatin(text)).replace(/([aou])e/g, '$1')

/** To terms, or to a payment. Programs sign what they send as well, in signs that nobody writes. */
export const agrees = ({ it }: Facts) =>
  it.values.some(([name, value]) => {
    const said = plain(name).replace(/[^\p{L}]/gu, '')
    return value !== '' && named.agrees.test(said) && !(said === 'signature' && isToken(value))
  })

/** Of a control, by its label. */
export function promiseOf({ label, isLate }: Pick<Press, 'label' | 'isLate'>): Facts['promise'] {
  const said = plain(label)
  const binding = bindingOf(label)
  const sum = sumIn(label)
  // "See and buy", "Plans from 9 €"
  if (isLooking(said)) return isLate || binding || sum || hasTwo.test(said) ? '' : 'look'
  const isDeed = binding !== null || orders(said) || means(said, wants.toSave, wants.toDecide)
  if (isDeed || (sum && !isCard(label))) return 'deed'
  // "Preis berechnen"
  return !isLate && !hasTwo.test(said) && means(wordsIn(label).at(-1) ?? '', ...lookers) ? 'look' : ''
}
/** "Claim", "Sell my shares". The nouns of an order say nothing: "Cancellation policy". */
export function orders(label: string): boolean {
  const said = wordsIn(label)
  return [said[0], said.at(-1)].some((word = '') => says.orders.test(word))
}

/** What is opened, or where one goes, may be anything. */
export const saysLittle = /^(?:go|los|open|offnen)$/
export const isLooking = (label: string): boolean =>
  means(label, wants.looks, wants.searches, wants.more, wants.toKnow, wants.otherTime) && !saysLittle.test(label)
const lookers = [
  ...[says.searches, says.checks],
  /^(?:preview|filter|compare|vergleich\p{L}*|vorschau|apercu|anteprima)$/u,
]
/** "Compare and switch" */
const hasTwo = / (?:and|und|et|y|e|en|i|og|och|ja|ve) |[&+]/

/** With the name of a thing, and not only what it costs. */
export const isCard = (label: string): boolean =>
  (label.replace(sumIn(label), '').match(/\p{L}{3,}/gu) ?? []).length > 1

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
export const speaksOfDeed = (text: string): boolean => sumIn(text) !== '' || speaksOfOrder(text)
export const speaksOfOrder = (text: string): boolean =>
  text
    // One may also read it.
    .replace(/(?<=\b(?:the|this|a|whole|my|our|your|new|old) )books?\b/gi, '')
    .split(/[.!?:;,·|–—]/)
    .some((part) => bindingOf(part) !== null || has(wordsIn(part), says.books))

/** In the row of what was pressed, or by what was pressed on the way there. */
export const isBesideDeed = ({ around, before = '', after = '' }: Press): boolean =>
  [around, before, after].some(speaksOfDeed)

/** Wherever on the page, or on the one before: the last step of an order often shows no more what it costs. */
export const isPriced = ({ page, costBefore = [] }: Press): boolean => costBefore.length > 0 || sumIn(page.text) !== ''
