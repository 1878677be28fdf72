import { answerAlone, lastSaid } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import { ownRecords } from '#memory/records-for-question'
import { ordinalIn } from '#rules/asks/follow-ups'
import { amountsIn, namesUnit } from '#rules/records/amounts'
import { inFigures } from '#rules/records/spoken-numbers'
import { timesInEnglish } from '#rules/time/days-elsewhere'
import { vitalDataIn } from '#tools/guard/vital-data'
import { eachClause } from '#turn/orders/as-read'
import { asPointed, besideGaps, gaps, holdsShort, isThat, shortName } from '#turn/others/anew/gaps'
import { answersOf, mostThat, seenHere, sentencesThere, shownIn } from '#turn/others/anew/read-here'
import { closestLine } from '#turn/others/anew/values/as-shown'
import { type Gap, type Step, textBy, through, withPlace } from '#turn/others/anew/values/fill-text'
import { wordsOf } from '#turn/others/anew/which-line/line-said'
import { leadingAnd } from '#turn/others/anew/which-line/lines-meant'
import { numbersIn } from '#turn/others/data-in-texts'
import { areFiguresIn, filesSentNow, hasReadNew, isAnyIn, isSteered, tellingIn } from '#turn/others/of-own-words'
import { ordersIn } from '#wishes/blocks'
import { says } from '#wishes/said'

/**
 * "Log the second one", of 40 and 60 euros: no 6000. A figure was said or read, or comes of those, as half of it and both together. Another one gives way to
 * what was told there, and where that leaves open which, nothing is logged.
 */
export const sumTold: Step = (text, gap) => {
  const { value, own, turn } = gap
  if (hasReadNew(turn) || filesSentNow(turn)) return text
  const { messages } = turn.chat
  const named = namesIn(value)
  const clause = sumJustKept(named, turn) || clauseNamed(gap, isOfMoney(text)) || itemThere(named, turn)
  const answers = answersOf(turn.chat).slice(-mostThat)
  // How long a file is stands above what was told of it.
  const all = answers.map((at) => timesInEnglish(answerAlone({ messages: [messages[at]!] }).content).text)
  const read = clause ? [clause] : all
  const counts = read.map((one) => sumsIn(one, clause !== '' && isOfMoney(text)))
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
  if (!strange || last.length === 0) return withPayeeRead(text, gap, false)
  const place = last.length === 1 ? 1 : ordinalIn(asPointed(value))
  // "And the groceries", where the train alone was told: its sum is no other's.
  const isOfOther = !clause && isAnyIn(named, besideGaps(value))
  const meant = others.length === 0 && place && !isOfOther ? last.at(place > 0 ? place - 1 : place) : undefined
  const shown = written.text.slice(strange.start, strange.end)
  const withSum = () => text.replace(shown, shown.replace(figure, `${meant}`))
  return meant === undefined ? clause : withPayeeRead(withSum(), gap, true, clause)
}

const namesIn = (value: string): string[] =>
  wordsOf((value.match(gaps) ?? []).join(' ')).filter((word) => !says(word, 'price'))

/** Whether a sum stands beside what the user has named, though no answer has told of that. */
export function isSumThere(text: string, { value, turn }: Gap): boolean {
  const sums = sumsIn(itemThere(namesIn(value), turn), isOfMoney(text))
  return sums.length > 0 && numbersIn(text).numbers.every((one) => sums.includes(one.value))
}

/** “2026-10-28, Groceries, 41.20”, and “parking 6 euros” of “a ticket is 18 euros, parking 6 euros” */
function itemThere(named: readonly string[], turn: Gap['turn']): string {
  const lines = named.length > 0 ? sentencesThere(turn) : []
  const [only = '', ...others] = lines.filter((line) => isAnyIn(named, line) && /\d/.test(line))
  const [part = only, ...more] = only.split(eachClause).filter((one) => isAnyIn(named, one) && isOfMoney(one))
  return others.length > 0 ? '' : more.length > 0 ? only : part.trim()
}

/** "Put the bell on my list", “a bell for 15 euros”, "and log what it costs": right after that, it is no other sum of the letter. */
function sumJustKept(named: readonly string[], { chat }: Gap['turn']): string {
  const { orders } = ordersIn(lastSaid(chat)?.ordered ?? '')
  const { wish, found: { what = '' } = {} } = orders.at(-1) ?? {}
  return named.length === 0 && wish?.name !== 'log' && sumsIn(what, true).length === 1 && isOfMoney(what) ? what : ''
}

const isOfMoney = (text: string): boolean => numbersIn(text).numbers.some(({ of }) => of === 'money')

/** “From pier 4, and costs 24 euros” has one sum. */
function sumsIn(text: string, isMoney: boolean): number[] {
  // “| Pharmacy | 22.50 |” is no time in the evening.
  const cells = text.split('|').flatMap((cell) => (/^\s*\d[\d.,]*\s*$/.test(cell) ? amountsIn(cell, true) : []))
  if (cells.length > 0) return cells.map(({ value }) => value)
  const { numbers } = numbersIn(withoutData(text))
  const sums = numbers.filter(({ of }) => of === 'money')
  return (isMoney && sums.length > 0 ? sums : numbers).map(({ value }) => value)
}

/** "Log that", of the train: a model may have the name of another line of the same file there, which the user has neither said nor read. */
function withPayeeRead(text: string, { value, own, turn }: Gap, isOtherSum: boolean, clause = ''): string {
  const read = clause || seenHere(turn.chat)
  const heard = [own, value, read, ...ownRecords()].join('\n')
  const names = isOtherSum
    ? wordsOf(text).filter((word) => !says(word, 'did', 'price') && tellingIn(besideGaps(value)).length > 0)
    : (text.match(eachName) ?? [])
  const [sum, ...others] = numbersIn(text).numbers
  if (names.every((name) => isAnyIn([name], heard)) || !sum || others.length > 0) return text
  return value.replace(gaps, numbersIn(text).text.slice(sum.start, sum.end).trim())
}
const eachName = /(?<=\s)\p{Lu}[\p{L}\p{N}’'-]{2,}/gu
const figure = /\d(?:[\d.,’' ]*\d)?/

/** "What I paid for the gate", of an answer that tells of the fence as well */
function clauseNamed({ value, turn }: Gap, isMoney = false): string {
  const parts = shownIn(turn, false).flatMap(({ text }) =>
    text.split(eachClause).flatMap((clause) => clause.split(beforeAll)),
  )
  // “The bus leaves from pier 4 and costs 24 euros”
  const isPriceOf = (clause: string, before = '') =>
    isMoney && isOfMoney(clause) && !isOfMoney(before) && tellsPriceAlone(clause)
  const clauses = parts.flatMap((clause, at) => {
    if (isPriceOf(clause, parts[at - 1])) return []
    const next = parts[at + 1] ?? ''
    const text = isPriceOf(next, clause) ? `${clause} ${next}` : clause
    return { text: text.trim().replace(leadingAnd, ''), asked: '' }
  })
  const counted = clauses.filter(({ text }) => numbersIn(text).numbers.length > 0)
  const short = counted.find(({ text }) => holdsShort(asPointed(value), text))
  if (short) return short.text
  const { text = '' } = closestLine(asPointed(value), counted) ?? {}
  return isAnyIn(tellingIn(asPointed(value)), text) ? text : ''
}

const tellsPriceAlone = (clause: string): boolean =>
  says(clause, 'price') &&
  !shortName.test(clause) &&
  tellingIn(clause).every((word) => /\d/.test(word) || namesUnit(word) || says(word, 'price'))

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

/** "Log that as spending": only a number can be logged. */
export function entry(given: Gap): string {
  if (given.lines) return withPlace(given.lines.map(({ text }) => text).join(', '), given)
  const gap = { ...given, first: inFigures(given.first), value: inFigures(given.value) }
  // "Room 1 too, but knocked a tenner off", after 170 for room 3: nobody else was heard, so whoever has read all has reckoned with the user's own sums.
  if (!isSteered(gap.turn) && /\d/.test(gap.first)) return withPlaceOfSum(gap.first, gap)
  const isUncounted = !/\d/.test(gap.value) && /\d/.test(gap.first)
  const steps = [sumTold, withPlaceOfSum]
  return isUncounted ? through(steps, gap.first, gap) : textBy(...steps)(gap)
}

/** "38.75 at the shop" are “groceries” to a model: the sum is the user's, and that name stands in nothing that was read here. */
function withPlaceOfSum(text: string, gap: Gap): string {
  const { own, turn } = gap
  const read = `${seenHere(turn.chat)}\n${turn.fileContext ?? ''}`
  const unsaid = tellingIn(text).filter((word) => !isAnyIn([word], own))
  const isOwn = /\d/.test(text) && areFiguresIn(text, own) && !isAnyIn(unsaid, read)
  return isOwn ? text : withPlace(text, gap)
}
