import { userZone } from '#core/zone'
import { countedNow, isCounted, isMeasured } from '#memory/log/latest-logged'
import type { Candidate } from '#memory/log/life-log'
import { sharedWords } from '#memory/log/life-sums'
import { hourWritten } from '#memory/log/log-as-written'
import { endsAsQuestion, logIt, today } from '#memory/log/log-words'
import { restOf } from '#memory/notes/rest-of-sentence'
import { isCapable } from '#models/is-set-up'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { numberWords } from '#rules/records/amounts'
import { metricNamed } from '#rules/records/measures'
import { begunLarge, oneLine } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import { dayNamedIn, withoutDates } from '#rules/time/periods'
import { isDoneOf, isQuestion, tellsDone } from '#wishes/answers'
import { saying, sayingFirst, sayingOf } from '#wishes/patterns'
import { is, type Piece, said, says } from '#wishes/said'

/**
 * "Log that I cooked the soup" has no number, and is to be found again all the same: it was done once. "Track my water" and "my spending"
 * are something else.
 */
export function doneOnce(order: string, message: string): Candidate | null {
  const hour = hourDone(order, message)
  // "Physio exercises this morning": its day stands in the message.
  const written = withoutDay(hour ? withoutDates(order) : order)
  const isNamed =
    /\p{L}{3}/u.test(written) && !/\d/.test(written) && !metricNamed(written) && written.length <= longestDeed
  if (!isNamed || endsAsQuestion.test(message) || (isSpan(order) && !isToldToKeep(message))) return null
  const isTold = hour !== '' || tellsOnce(message) || tellsItDone(written, message) || isDeed(written, order, message)
  if (!isTold && !countsOne(written, message) && !isOneMore(written, message)) return null
  const name = (!isTold && restOf(written, [])) || written.trim()
  const day = dayNamedIn(message, today()) ?? today()
  return { kind: 'health', metric: begunLarge(name), value: 1, date: dayText(day), ...(hour && { note: hour }) }
}

/** "Temp 38.4, paracetamol at half two": when the next one is due hangs on it. Empty for an hour that is still to come, as that of the dentist. */
function hourDone(order: string, message: string): string {
  const hour = hourWritten(order)
  const [clock] = hour ? timesIn(order).flatMap(({ said }) => said.clock ?? []) : []
  const { h, mi } = partsIn(Date.now(), userZone())
  const isOver = clock !== undefined && clock.h * 60 + clock.mi <= h * 60 + mi
  const isTold = timesIn(message).some(({ said }) => said.clock) && !says(message, 'not', 'no', 'remind')
  return (isOver || dayNamedIn(message, today()) !== null) && isTold ? hour : ''
}

/** "A terrible day", "schöner Abend": nobody has done that. "This morning" and "ce matin" only say when. */
function isSpan(written: string): boolean {
  const [last, before] = said(written).pieces.toReversed()
  return endsWithSpan.test(written) && !(is(last, 'time') && (/\s/.test(last!.text) || is(before, 'these')))
}
const endsWithSpan = new RegExp(`(?<!\\p{L})(?:${sayingOf('dayOrPart')})\\s*$`, 'iu')

/** "Spent 12 on parking", of "spent 12 on parking yesterday": what is logged once more is of another day. */
export function withoutDay(ordered: string): string {
  const { pieces, text } = said(ordered)
  return without(
    text,
    pieces.filter((piece) => is(piece, 'time', 'past')),
  )
}

export const without = (text: string, parts: readonly { start: number; end: number }[]): string =>
  oneLine(parts.reduceRight((left, { start, end }) => left.slice(0, start) + left.slice(end), text))

/** "Gym done 💪", "Yoga gemacht", and neither "done" nor "I'm done with the gym" */
const tellsItDone = (written: string, message: string): boolean =>
  message.length <= longestDeed &&
  tellsDone(message) &&
  sharedWords(message, written) > 0 &&
  isDoneOf(message.replace(/[^\p{L}\p{N}\s'’-]/gu, ' '), written)

/** It was said that it is to be kept, or when it was done. */
export const tellsOnce = (message: string): boolean =>
  isToldToKeep(message) || tellsOfDay(message) || tellsOfNow(message) || tellsOfMeal(message)

const isToldToKeep = (message: string): boolean => message.search(logIt) >= 0 || toldToKeep.test(message)

/**
 * "Had a coffee", "ho bevuto un caffè", and then "and a biscuit": the article is its number. Neither "I need a coffee" nor "my son had a coffee"
 * counts one.
 */
const countsOne = (written: string, message: string): boolean =>
  message.length <= longestDeed &&
  !says(message, 'not', 'no') &&
  // "My knee hurts, took an aspirin"
  [message, ...message.split(eachPart)].some((part) => countsOneIn(part, written))

function countsOneIn(message: string, written: string): boolean {
  const { pieces, text } = said(message)
  // "Un café et un croissant ce matin", "heute früh ein Kaffee"
  const first = pieces.find((piece) => !is(piece, 'time', 'when'))
  const isOfToday = isOne(first) && (dayNamedIn(message, today()) !== null || says(message, 'time'))
  const goesOn = is(pieces[0], 'and') && pieces.length <= mostBeside && countedNow() !== null
  if (!hasBeen.test(text) && !isOfToday && !goesOn) return false
  return pieces.some((piece, at) => isOne(pieces[at - 1]) && sharedWords(piece.text, written) > 0)
}

/** "Un" is known in the language that the whole is taken for. */
const isOne = (piece?: Piece): boolean => is(piece, 'some') || numberWords.get(piece?.text.toLowerCase() ?? '') === 1

/**
 * "He's wet the bed already" is one more of what was logged as “Tyler wet the bed”, and "sie hat ihn wieder gekriegt" of her syrup. The first time, a capable
 * model alone is believed that it is to be counted, or one that reads what no list knows: one at home takes many a story for a deed, unless its hour was told.
 */
function isDeed(written: string, order: string, message: string): boolean {
  const parts = message.split(eachPart)
  if (says(message, 'not', 'no', 'show') || parts.some(isQuestion)) return false
  // "Visa mina blodtryck" asks for those that there are: one more would bring its figure.
  if (isMeasured(written)) return false
  const shared = sharedWords(written, message)
  if (isCounted(written)) return shared > 1 || (message.length <= longestDeed && tellsOfIt(message, parts))
  const isBelieved = isCapable() || isUnlisted(message) || wasAtHour(message)
  return isBelieved && written === oneLine(order) && shared > (isUnlisted(message) ? 0 : 1)
}

/** "Took the other one", and neither "my tablets" nor "tablets so far" */
const tellsOfIt = (message: string, parts: readonly string[]): boolean =>
  parts.some(beginsWithDeed) || !(says(message, 'own', 'all', 'count') || asksOfLog.test(message))
const asksOfLog = saying('asksOfLog')

/** "Lisa had her syrup at one", and neither "the film begins at one" nor "the train left at one" */
function wasAtHour(message: string): boolean {
  const { h, mi } = partsIn(Date.now(), userZone())
  const [hour, ...others] = timesIn(message).flatMap(({ said }) => said.clock ?? [])
  return hour !== undefined && others.length === 0 && hour.h * 60 + hour.mi <= h * 60 + mi && hadOrGiven.test(message)
}
const hadOrGiven = saying('hadOrGiven')

const mostBeside = 5

/** "Ho bevuto un caffè", to which a small model only says "Enjoy it!" */
export const tellsOneHad = (message: string): boolean =>
  (says(message, 'did') || is(said(message).pieces[0], 'and')) && countsOne(message, message)

/** Whether a part of the message counts one more thing: "and a croissant", of which a small model logs the coffee alone. */
export function countsAnother(written: string, part: string): boolean {
  const [first, next] = said(part).pieces
  return isOne(first) && next?.marks.size === 0 && sharedWords(next.text, written) === 0
}

/** "Same again", "otro más", right after a coffee */
function isOneMore(written: string, message: string): boolean {
  // "And yesterday too"
  const isAsWell = says(message, 'too') && dayNamedIn(message, today()) !== null
  const isSaid = (oneMore.test(message) || says(message, 'same') || isAsWell) && !says(message, 'not', 'no')
  return isSaid && message.length <= longestDeed && sharedWords(countedNow() ?? '', written) > 0
}
const oneMore = saying('oneMore')

/** "Went to the gym today", "… this morning", and neither "so tired today" nor "my brother went to the gym yesterday" */
function tellsOfDay(message: string): boolean {
  if (message.length > longestDeed || says(message, 'not', 'no')) return false
  if (dayNamedIn(message, today()) === null && !says(message, 'time')) return false
  return beginsWithDeed(message)
}

/** "Gave her the syrup just now, remind me in six hours": when the next one is due hangs on it. */
const tellsOfNow = (message: string): boolean =>
  message
    .split(eachPart)
    .some((part) => part.length <= longestDeed && ofNow.test(part) && !says(part, 'not', 'no') && beginsWithDeed(part))
const ofNow = saying('now')
const eachPart = /[,;.!?]+(?:\s|$)/

function beginsWithDeed(text: string): boolean {
  const first = said(text).pieces.find((piece) => !is(piece, 'time', 'when', 'end'))
  return hasBeen.test(said(text).text.slice(first?.start))
}
const hasBeen = sayingFirst('hasBeen')

/** "Cheese toastie for lunch", and neither "we need eggs for lunch" nor "my son had pizza for lunch" */
function tellsOfMeal(message: string): boolean {
  const clause = message.split(eachPart).find((part) => atMeal.test(part)) ?? ''
  const [first] = said(clause).pieces
  const isOfOther = !first || is(first, 'own') || says(clause, 'put', 'chore', 'not', 'no')
  return message.length <= longestDeed && !isOfOther
}
const atMeal = saying('atMeal')
const longestDeed = 60
/** "Log that I …", "Trag ein, dass ich …" */
const toldToKeep = saying('logThat')
