import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { namesPressure, pressureMended } from '#memory/log/blood-pressure'
import { type Candidate, type LifeEntry, lifeLog98List } from '#memory/log/life-log'
import { numberIn, sharedNumbers, sharedWords } from '#memory/log/life-sums'
import { timesIn } from '#rules/asks/reminder-asks'
import { amountsIn, namesUnit, numberWords } from '#rules/records/amounts'
import { measureOf, metricNamed } from '#rules/records/measures'
import { dayText, partsIn } from '#rules/time/calendar'
import { periodIn, withoutDates } from '#rules/time/periods'
import { isQuestion } from '#wishes/answers'
import { eachSayingOf, saying, sayingOf } from '#wishes/patterns'
import { folded, is, isFiller, isThe, type Piece, said, says } from '#wishes/said'

/** Which entry of the log is meant where one is to be put right or taken out. */

const mostLooked = 50

const latestEntries = (): LifeEntry[] =>
  lifeLog98List()
    .toReversed()
    .toSorted((one, other) => other.ts - one.ts)
    .slice(0, mostLooked)

/** What is counted is called by its note, and by its own name where it has no measure: "petrol", "push-ups". */
const nameOf = (entry: LifeEntry): string =>
  [entry.of, entry.kind === 'health' && !measureOf(entry.metric) && entry.metric, entry.note].filter(Boolean).join(' ')

/** As a model is told them: the user may call them otherwise, and in another language. */
export const entriesThere = (): string[] =>
  latestEntries()
    .slice(0, mostTold)
    .map((entry) => `${nameOf(entry) || ('metric' in entry ? entry.metric : entry.kind)} ${numberIn(entry)}`.trim())
const mostTold = 8

/**
 * "Café", of "My colleague paid le café, the pain au chocolat was mine": what an order names, and only of several that are called so
 * does the rest of the message tell which.
 */
export function entryNamedIn(what: string, clause: string): LifeEntry | undefined {
  const name = what.split(/\s+/).filter((word) => word && !isFiller(word))
  // "Tom's weight" is none of Ida's, whoever else the message speaks of.
  const isMeasure = (entry: LifeEntry, word: string) => entry.kind === 'health' && metricNamed(word) === entry.metric
  const isSo = (entry: LifeEntry) => {
    const telling = name.filter((word) => !isMeasure(entry, word))
    const called = telling.join(' ')
    return sharedWords(called, nameOf(entry)) + sharedNumbers(called, nameOf(entry)) === telling.length
  }
  const named = name.length > 0 ? latestEntries().filter(isSo) : []
  return entryCalled(`${what} ${clause}`, named.length > 0 ? named : undefined)
}

/** What has a unit of its own is no money. */
export const mayBecome = ({ kind }: LifeEntry, now: string): boolean =>
  kind !== 'budget' || amountsIn(now, true).every(({ unit, of }) => !unit || of === 'money')

/** The one that most of the words speak of, by its name, by what it counts, and by its old number. The latest of several. */
export function entryCalled(text: string, among: readonly LifeEntry[] = latestEntries()): LifeEntry | undefined {
  const metric = metricNamed(text) || (namesPressure(text) ? 'pressure' : '')
  const numbers = new Set(amountsIn(text).map(({ value }) => value))
  const old = new Set(amountsIn(notThat.exec(text)?.[1] ?? '').map(({ value }) => value))
  const weightOf = (entry: LifeEntry) => {
    const words = nameOf(entry).split(/\s+/).filter(Boolean)
    const telling = words.filter((word) => !isFiller(word))
    // "Uber" is a little word in German, and all that a ride is called by.
    const name = telling.length > 0 ? telling : words
    const shared = sharedWords(name.join(' '), text)
    return (
      // "The coffee" is "coffee" rather than "toast and coffee".
      2 * shared +
      sharedNumbers(name.join(' '), text) +
      Number(shared > 0 && shared === name.length) +
      2 * Number(entry.kind === 'health' && entry.metric === metric) +
      (old.has(numberIn(entry)) ? 4 : Number(numbers.has(numberIn(entry)))) -
      // "My run" is none of Max's.
      Number(entry.of !== undefined && sharedWords(entry.of, text) === 0)
    )
  }
  const weighed = among.map((entry) => ({ entry, weight: weightOf(entry) }))
  const most = Math.max(1, ...weighed.map(({ weight }) => weight))
  const alike = weighed.filter(({ weight }) => weight === most)
  // "Yesterday's weight" is none of today's.
  const then = periodIn(text, partsIn(Date.now(), userZone()))
  const ofThen = alike.find(({ entry }) => then && entry.date >= then.from && entry.date <= then.to)
  if (ofThen && !isFirst.test(text)) return ofThen.entry
  // "The first coffee", of those of one day.
  const ofDay = alike.filter(({ entry }) => entry.date === alike[0]!.entry.date)
  return (isFirst.test(text) ? ofDay.at(-1) : alike[0])?.entry
}

/** Several entries that an order names, of which some may stay. */
export interface Several {
  called: readonly LifeEntry[]
  /** Those that are to go. Null where it isn't plain which. */
  gone: readonly LifeEntry[] | null
}

/**
 * "Delete both headache entries", "all of today's coffees": null where one alone is meant, as in "the coffee, that's all", "one of these coffees"
 * and "the run, I did it all by bike".
 */
export function entriesCalled(clause: string): Several | null {
  const order = orderOfSeveral(clause)
  if (!order) return null
  const { isAll, isExcept, what, rest } = order
  const metric = metricNamed(what)
  const isSo = (entry: LifeEntry) =>
    sharedWords(nameOf(entry), what) > 0 || (entry.kind === 'health' && metric !== '' && entry.metric === metric)
  const called = latestEntries().filter(isSo)
  if (called.length === 0) return null
  const ofThen = called.filter((entry) => isWithin(entry, isExcept ? what : clause))
  // "But keep the tea"
  const isOfOthers = latestEntries().some((entry) => !ofThen.includes(entry) && sharedWords(nameOf(entry), rest) > 0)
  const isOpen = says(what, 'not') || isLimited(what) || (!isOfOthers && sparesSome(rest))
  const all = isAll ? ofThen : ofThen.slice(0, 2)
  const gone = isExcept && !isOfOthers ? withoutSpared(ofThen, rest) : isOpen ? null : all
  // Where all of them are to stay, it isn't one that goes instead.
  return { called, gone: gone?.length ? gone : null }
}

/** What is to go, and what is said behind that or is excepted. */
function orderOfSeveral(clause: string): { isAll: boolean; isExcept: boolean; what: string; rest: string } | null {
  const { pieces } = said(clause)
  const at = pieces.findIndex((piece) => is(piece, 'all', 'several'))
  const begin = pieces.findLastIndex((piece, place) => place < at && is(piece, 'end')) + 1
  const end = pieces.findIndex((piece, place) => place > at && is(piece, 'end'))
  const part = pieces.slice(begin, end < 0 ? undefined : end)
  const isOfAll = pieces.slice(begin, at).every((piece) => is(piece, 'take', 'wipe', 'please', 'toMe', 'and'))
  if (at < 0 || !isOfAll || !part.some((piece) => is(piece, 'take', 'wipe'))) return null
  const but = pieces.find((piece, place) => place > at && is(piece, 'except'))
  const border = but ?? pieces[end]
  const what = clause.slice(pieces[at]!.end, border?.start)
  return {
    isAll: is(pieces[at], 'all'),
    isExcept: but !== undefined,
    what,
    rest: border ? clause.slice(border.end) : '',
  }
}

/** "All coffees before Monday", "all over 3 euros": nobody here knows which are to stay. */
const isLimited = (text: string) => says(text, 'last') || limits.test(text)
/** "All, not today's", "all, only keep the last two", and not "all, I don't want them in there" */
const sparesSome = (rest: string) =>
  says(rest, 'keep') || isLimited(rest) || (says(rest, 'not') && !isWithin({ date: '' }, rest))
const limits = saying('limits')

/** Where no time is named, each is. */
function isWithin({ date }: Pick<LifeEntry, 'date'>, text: string): boolean {
  const then = periodIn(text, partsIn(Date.now(), userZone()))
  return !then || (date >= then.from && date <= then.to)
}

/** "All coffees except today's", "all but the last two", "all but the 3.20 and the 2.90". The latest is the first here. */
function withoutSpared(called: readonly LifeEntry[], spared: string): LifeEntry[] | null {
  // "Except last Friday's" spares a day, and no last one.
  if (periodIn(spared, partsIn(Date.now(), userZone()))) return called.filter((entry) => !isWithin(entry, spared))
  const words = spared.toLowerCase().match(/\d+(?:[.,]\d+)?|\p{L}+/gu) ?? []
  const digits = words.flatMap((word) => Number(word.replace(',', '.')) || [])
  const isLast = says(spared, 'last')
  if (isLast || isFirst.test(spared)) {
    const [count = says(spared, 'several') ? 2 : 1, ...more] = words.flatMap(
      (word) => numberWords.get(word) ?? (Number(word) || []),
    )
    if (more.length > 0 || !Number.isInteger(count)) return null
    return isLast ? called.slice(count) : called.slice(0, -count)
  }
  const isClear = digits.length > 0 && digits.every((number) => called.some((entry) => numberIn(entry) === number))
  return isClear ? called.filter((entry) => !digits.includes(numberIn(entry))) : null
}

/** "3.20, not 2.80" tells what stands there now. */
const notThat = new RegExp(`(?<!\\p{L})(?:${sayingOf('notThat')})\\s(.+)$`, 'iu')
const isFirst = saying('theFirst')

/** Whether something was logged, or put right, right before. */
export function hasJustLogged(chat?: Chat): boolean {
  const { intent, life98 } = chat?.conv20?.lastUnderstanding20 ?? {}
  const isSorted = intent === 'log_action' && ['log', 'change', undefined].includes(life98?.action)
  // A model at home orders while it answers, and then the message itself was the last to be understood.
  return (isSorted || logs.test(lastSaid(chat)?.ordered ?? '')) && lifeLog98List().length > 0
}
const logs = /^```(?:log\n.*\d|entry\n)/

const anHour = 3_600_000
/** One message may have logged several. */
const isRecent = ({ ts }: LifeEntry) => Date.now() - ts < anHour

/**
 * "The coffee was 3.40", "der Kaffee hat 3,40 gekostet", "it was 12 km, sorry" and "petrol was 21, not 12", right after a coffee, a run
 * or petrol was logged, put that one right. "A coffee for 3.40" is another one, and so is whatever says more than its number.
 */
export function entryAtHand(clause: string, chat?: Chat): LifeEntry | null {
  if (!hasJustLogged(chat) || isQuestion(clause)) return null
  const [latest, ...others] = latestEntries()
  // "312 in the till and 40 in tips", and then "no, 321": whose number is put right, its digits tell, or else a model.
  const together = others.filter(({ ts }) => latest!.ts - ts < ofOneMessage)
  if (together.length > 0 && isPutRight(latest!, clause, true) && !isPutRight(latest!, clause, false))
    return [latest!, ...together].find((entry) => hasDigitsOf(entry, clause)) ?? null
  return [latest!, ...others.filter(isRecent)].find((entry) => isPutRight(entry, clause, entry === latest)) ?? null
}

/** What one message has logged was written within moments. */
const ofOneMessage = 3000

/** "321", for 312 */
function hasDigitsOf(entry: LifeEntry, clause: string): boolean {
  const digits = (value: number) => Array.from(String(value)).sort().join('')
  return amountsIn(withoutDates(clause)).some(({ value }) => digits(value) === digits(numberIn(entry)))
}

function isPutRight(entry: LifeEntry, clause: string, isLatest: boolean): boolean {
  if (isLatest && isPressurePutRight(entry, clause)) return true
  const amounts = amountsIn(withoutDates(clause), entry.kind === 'budget')
  const now = amounts.filter(({ value }) => value !== numberIn(entry))
  const isOldSaid = now.length < amounts.length && says(clause, 'not')
  if (now.length !== 1 || (now.length < amounts.length && !isOldSaid)) return false
  const name = folded(`${entry.note} ${entry.kind === 'budget' ? '' : entry.metric}`).split(/\s+/)
  const isName = ({ text }: Piece) => name.includes(folded(text))
  const { pieces } = said(clause)
  const isAside = (piece: Piece) =>
    is(piece, 'mend', 'no', 'please', 'end') || /\d/.test(piece.text) || (isOldSaid && is(piece, 'not'))
  const isMended = isOldSaid || pieces.some((piece) => is(piece, 'mend', 'no'))
  const [first, ...rest] = pieces.filter((piece) => !isAside(piece))
  // "No, 3.50"
  if (!first) return isMended && (isLatest || isOldSaid)
  const isNamed = [first, ...rest].some(isName)
  const isThatOne = is(first, 'it') ? isLatest || isOldSaid : isNamed && (isMended || isThe(first))
  const isOver = isOldSaid || rest.some((piece) => is(piece, 'been', 'price'))
  const isAll = [first, ...rest].every(
    (piece) => isName(piece) || is(piece, 'it', 'little', 'been', 'price') || namesUnit(piece.text),
  )
  return isThatOne && isOver && isAll
}

/** "Upper one was 138, sorry" */
const isPressurePutRight = (entry: LifeEntry, clause: string): boolean =>
  entry.kind === 'health' &&
  entry.metric === 'pressure' &&
  says(clause, 'mend', 'no') &&
  said(clause).pieces.length <= mostOfOneNumber &&
  pressureMended(entry.note, clause) !== null
const mostOfOneNumber = 8

const corrects = new RegExp(`^\\s*(?:(?:ach|oh|ah)\\s+)?(?:${eachSayingOf('corrects')})[\\s,，:.!—–-]+(?=\\S)`, 'iu')

/**
 * The entry that a number puts right which is to be logged: "No, I slept six hours" is no second night. What has a name that nobody
 * has logged just now is new: "No, I bought tea for 5".
 */
export function entryCorrected(
  { kind, metric = '', note = '', of, ...given }: Candidate,
  text: string,
): LifeEntry | null {
  // "139 was yesterday, today it's 131"
  const isToday = timesIn(text).some(({ said }) => said.plusDays === 0)
  const recent = latestEntries().filter(
    (entry) => isRecent(entry) && !(isToday && entry.date !== dayText(partsIn(Date.now(), userZone()))),
  )
  const numbers = amountsIn(text).map(({ value }) => value)
  const isOld = (entry: LifeEntry) => numbers.includes(numberIn(entry)) && says(text, 'not')
  const number = Number(given.amount ?? given.value)
  if (!corrects.test(text) && !recent.some((entry) => isOld(entry) && numberIn(entry) !== number)) return null
  const name = kind === 'budget' || measureOf(metric) ? note : metric
  const isAlike = (entry: LifeEntry) =>
    entry.of === of && (entry.kind === 'budget' ? kind === 'budget' : kind === 'health' && entry.metric === metric)
  // The temperature of Tom is none of the syrup that he has had.
  const bare = name.replace(/(?<=\S\s+)\p{Lu}\p{L}+|\p{Lu}\p{L}+['’]s(?=\s)/gu, '')
  const telling = bare.split(/\s+/).filter((word) => word && !isFiller(word))
  const isNamed = (entry: LifeEntry) => sharedWords(telling.join(' ') || name, nameOf(entry)) > 0
  const [latest] = recent
  return (
    (name && recent.find(isNamed)) || (latest && isAlike(latest) && (!name || latest.kind === 'health') ? latest : null)
  )
}
