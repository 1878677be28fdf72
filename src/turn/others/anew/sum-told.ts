import { wordsOfUser } from '#chats/others-words'
import { ownRecords } from '#memory/records-for-question'
import { ordinalIn } from '#rules/asks/follow-ups'
import { amountsIn } from '#rules/records/amounts'
import { vitalDataIn } from '#tools/guard/vital-data'
import { eachClause } from '#turn/orders/as-read'
import { closest, shownIn } from '#turn/others/anew/as-shown'
import type { Gap, Step } from '#turn/others/anew/fill-text'
import { asPointed, holdsShort, isThat } from '#turn/others/anew/gaps'
import { leadingAnd } from '#turn/others/anew/lines-meant'
import { answersOf, mostThat } from '#turn/others/anew/parts-read'
import { numbersIn } from '#turn/others/data-in-texts'
import { filesSentNow, hasReadNew, isAnyIn, tellingIn } from '#turn/others/of-own-words'

/**
 * "Log the second one", of 40 and 60 euros: no 6000. A figure was said or read, or comes of those, as half of it and both together. Another one gives way to
 * what was told there, and where that leaves open which, nothing is logged.
 */
export const sumTold: Step = (text, gap) => {
  const { value, own, turn } = gap
  if (hasReadNew(turn) || filesSentNow(turn)) return text
  const { messages } = turn.chat
  const clause = clauseNamed(gap)
  const answers = answersOf(turn.chat).slice(-mostThat)
  const all = answers.map((at) => messages[at]!.content)
  const read = clause ? [clause] : all
  const counts = read.map((one) => numbersIn(withoutData(one)).numbers.map(({ value }) => value))
  // “Ninety euros.” – "And when does it begin?" – “At six.” – "Log that"
  const last = counts.findLast(({ length }) => length > 0) ?? []
  const typed = wordsOfUser(messages)
  // "That" is no sum that they have paid for something else.
  const said = [own, ...(clause ? [] : isThat(value) ? typed.slice(-2) : [...typed, ...ownRecords()])]
  const together = last.reduce((sum, one) => sum + one, 0)
  const reckoned = isThat(value) ? [] : last.flatMap((one) => partsOf(one, valuesIn(own)))
  const known = [...[...read, ...said].flatMap(valuesIn), ...reckoned, together]
  const written = numbersIn(text)
  const isStrange = (sum: number) => known.every((one) => Math.abs(one - sum) > 0.01)
  const [strange, ...others] = written.numbers.filter((one) => isStrange(one.value))
  // "She wants to be paid", and how much only her mail has said
  if (!strange || last.length === 0) return text
  const place = last.length === 1 ? 1 : ordinalIn(asPointed(value))
  const meant = others.length === 0 && place ? last.at(place > 0 ? place - 1 : place) : undefined
  const shown = written.text.slice(strange.start, strange.end)
  return meant === undefined ? clause : text.replace(shown, shown.replace(figure, `${meant}`))
}
const figure = /\d(?:[\d.,’' ]*\d)?/

/** "What I paid for the gate", of an answer that tells of the fence as well */
function clauseNamed({ value, turn }: Gap): string {
  const clauses = shownIn(turn, false)
    .flatMap(({ text }) => text.split(eachClause).flatMap((clause) => clause.split(beforeAll)))
    .map((text) => ({ text: text.trim().replace(leadingAnd, ''), asked: '' }))
  const counted = clauses.filter(({ text }) => numbersIn(text).numbers.length > 0)
  const short = counted.find(({ text }) => holdsShort(asPointed(value), text))
  if (short) return short.text
  const { text = '' } = closest(asPointed(value), counted) ?? {}
  return isAnyIn(tellingIn(asPointed(value)), text) ? text : ''
}

/** “And 41 for dinner: 245 euros” */
const beforeAll = /(?<=\d[^:]*):\s(?=\D*\d)/

/** A number to call is no sum. */
const withoutData = (text: string): string =>
  vitalDataIn(text).reduce((left, { shown }) => left.replace(shown, ' '), text)

/** "7h30" may be an hour of the day as well. */
const valuesIn = (text: string): number[] =>
  [...numbersIn(text).numbers, ...amountsIn(text, true)].map(({ value }) => value)

/** "Three of them", "20 less" */
const partsOf = (one: number, own: readonly number[]): number[] =>
  own.flatMap((by) => [one * by, one / by, one + by, one - by])

/** "Half of it" is 42 of 84, whatever a model has written. Null for what names no part, or of which several numbers were told. */
export function asPart(text: string, gap: Gap): string | null {
  const { value, turn } = gap
  const [by] = parts.find(([, words]) => words.test(asPointed(value))) ?? []
  const clause = by ? clauseNamed(gap) : ''
  const answers = answersOf(turn.chat).map((at) => turn.chat.messages[at]!.content)
  const told = (clause ? [clause] : answers.slice(-mostThat)).map((one) => numbersIn(withoutData(one)).numbers)
  const [whole, ...others] = told.findLast(({ length }) => length > 0) ?? []
  const written = numbersIn(text)
  const [there, ...more] = written.numbers
  if (!by || !whole || !there || others.length + more.length > 0) return null
  const shown = written.text.slice(there.start, there.end)
  return text.replace(shown, shown.replace(figure, `${Math.round((100 * whole.value) / by) / 100}`))
}
const parts: readonly (readonly [of: number, words: RegExp])[] = [
  [
    2,
    /(?<!\p{L})(?:half(?! an?(?!\p{L}))|hälfte|mitad|moitié|metà|metade|helft|połow\p{L}+|polovin\p{L}+)(?!\p{L})|一半|半分/iu,
  ],
  [3, /(?<!\p{L})(?:a third|drittel|un tercio|un tiers|un terzo|um terço|een derde)(?!\p{L})|三分之一/iu],
  [4, /(?<!\p{L})(?:a quarter|viertel|un cuarto|un quart|un quarto|um quarto|een kwart)(?!\p{L})|四分之一/iu],
]
