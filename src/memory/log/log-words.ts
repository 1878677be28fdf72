import { userZone } from '#core/zone'
import { isPressure, justPressure, pressure, pressureIn, shortPressure, withoutTens } from '#memory/log/blood-pressure'
import type { Candidate } from '#memory/log/life-log'
import { withNumberPutRight } from '#memory/log/number-put-right'
import { someoneIn } from '#memory/log/whose-number'
import { onlyWordOf, restOf } from '#memory/notes/rest-of-sentence'
import { withoutPoliteness } from '#rules/asks/politeness'
import { withoutGreeting } from '#rules/asks/turn-text'
import { amountsIn, namesUnit, numberWords } from '#rules/records/amounts'
import { LIFE98_METRICS, metricNamed, moneyMeasures, type Reading, readingsIn } from '#rules/records/measures'
import { inFigures } from '#rules/records/spoken-numbers'
import { type Day, dayText, partsIn } from '#rules/time/calendar'
import { dayNamedIn, nightBefore, withoutDates } from '#rules/time/periods'
import { saying, sayingOf, signsOf } from '#wishes/patterns'
import { says } from '#wishes/said'

/** "I ran 10 km today, log it": what needs no model to be understood. What is asked of the log reads `log-questions.ts`. */

export const longest = 300

/** They ask for a number to be kept, and can mean little else. */
export const logIt = saying('logIt', 'giu')
/** At the head of a message: "Log 10 km running", "Trag 10 km Laufen ein", "记录:跑步5公里". */
const lead = new RegExp(`^\\s*(?:(?:${sayingOf('logs')})\\s*:?\\s+|(?:${signsOf('logs')})\\s*[:：]?\\s*)(?=\\S)`, 'iu')
const around = new RegExp(`^\\s*(?:${sayingOf('logAround')})\\s*[.!]*\\s*$`, 'iu')
/** "Progress on run 5 km: 3 km" counts what stands behind the name, and not the name. */
const ofWhat = new RegExp(
  `^(?:(?:${sayingOf('theOrMy')}) )?(?:(?:${sayingOf('progress')})(?!\\p{L})|${signsOf('progress')})[^:：\\n]{1,120}[:：]\\s*(?=\\S)`,
  'iu',
)

const halves = new RegExp(`(\\d+)(\\s\\p{L}+)?\\s*(?:${sayingOf('andAHalf')})`, 'giu')

/** "7 and a half", "81 kilos y medio", and not "2 eggs and a half cup" */
export const withHalves = (text: string): string =>
  text.replace(halves, (whole: string, count: string, unit = '') =>
    !unit || namesUnit(unit.trim()) ? `${count}.5${unit}` : whole,
  )

export const endsAsQuestion = /[?？]\s*$/

export interface LogOrder {
  entries: Candidate[]
  /** It was said that it is to be kept. */
  isOrdered: boolean
}

export const today = (): Day => partsIn(Date.now(), userZone())

/** "3 sets of 10 push-ups" are 30 of them. */
const sets = new RegExp(
  `(?<![\\d.,])(\\d{1,3})\\s*(?:x|×|${sayingOf('setsOf')}|${signsOf('setsOf')})\\s*(\\d{1,4})(?![\\d.,])`,
  'iu',
)

/** "Squats 3x12 at 40 kg": the weight is counted, and beside it stands how often it was lifted. */
function liftedIn(text: string): { text: string; sets: string } | null {
  const [whole, count, each] = sets.exec(text) ?? []
  const rest = whole ? text.replace(whole, ' ') : ''
  const [weight, ...others] = amountsIn(rest)
  return weight?.of === 'weight' && others.length === 0 ? { text: rest, sets: `${count}×${each}` } : null
}

/** "Mood 7/10", "Laune heute 7 von 10": only the 7 is counted. "Finished 3 of 10 chapters" speaks of something else. */
const ten = [...numberWords].flatMap(([word, value]) => (value === 10 ? word : [])).join('|')
const outOfTen = new RegExp(
  `(?<![\\d.,/])(\\d{1,2}(?:[.,]\\d)?)\\s?(?:/|${sayingOf('outOf')})\\s?(?:10|${ten})(?![\\d/\\p{L}]|[.,]\\d)`,
  'iu',
)

/**
 * What a message counts, with its day. Nothing where it counts nothing that can be told apart. What was `written` by a model is to
 * be logged, whatever its number is called.
 */
export function logOrder(text: string, label = '', written = false): LogOrder | null {
  const message = withNumberPutRight(inFigures(withoutGreeting(text)))
  // "Can you log 5 km?" wants no yes.
  const said = message.length > longest ? '' : withoutPoliteness(message).replaceAll('’', "'")
  if (!said || endsAsQuestion.test(said) || account.test(said)) return null
  const bare = (around.exec(said)?.[1] ?? said).replace(lead, '').replace(ofWhat, '').replace(logIt, ' ')
  const isOrdered = bare !== said
  const counted = inNumbers(written || isOrdered ? inDigits(bare) : bare, label, written)
  const readings = readingsIn(withoutDates(counted.text))
  const own = readings.filter(({ metric }) => metric)
  if (own.length > 0) return { isOrdered, entries: ofMeasures(counted, own, written) }
  const [only, ...others] = readings
  const isPlain = written || said.search(logIt) >= 0
  const isNamed = others.length === 1 && isNumberOfName(counted.text, only!, others[0]!)
  if (only && others.length > 0 && !isNamed) return isPlain ? ofSeveral(counted.text, readings, isOrdered) : null
  const entry = only && ofOne(counted, others[0] ?? only, { label, written, isPlain })
  return entry ? { isOrdered, entries: [entry] } : null
}

/** "Flat 2 gas 4410", "tank 1 24.5 °C" count one thing each, and "push-ups 30 squats 40" two. */
function isNumberOfName(text: string, { amount: number }: Reading, { amount }: Reading): boolean {
  const isSmall = Number.isInteger(number.value) && number.value < 100 && !number.unit
  const isBehindName = /^\s*\p{L}+(?: \p{L}+)?\s$/u.test(text.slice(0, number.start))
  const between = text.slice(number.end, amount.start)
  const isMeter = !amount.unit && amount.value >= Math.max(100, timesLarger * number.value)
  // "Coffee 2 water 1.5 l" and "lunch 12 coffee 3.50" are two, and "tank 1 temp 24.5" is one.
  const isBought = amount.of === 'volume' || amount.of === 'money' || /\d[.,]\d\d$/.test(text.slice(0, amount.end))
  const isOther = isBought && /\p{L}/u.test(between)
  const isFigure = isMeter || (!isOther && (amount.unit !== '' || !Number.isInteger(amount.value)))
  return isSmall && isFigure && isBehindName && /^:?\s(?:\p{L}+:?\s){0,3}$/u.test(between) && !says(between, 'and')
}
/** A meter, of the flat that it is in. "Push-ups 30" is no name of a hundred squats. */
const timesLarger = 20

/** "My savings account is GB29 NWBK 6016 …" counts nothing. */
const account = /(?<![\p{L}\d])(?:[a-z]{2}\d{2}(?: ?[a-z\d]{4}){2}|\d{4}(?: \d{4}){2})/iu

/** "Two coffees" are 2. In a message that orders nothing, "two" may stand before anything. */
const inDigits = (text: string): string => speltOut(text, /(?<!\p{L})\p{L}+(?=\s\p{L})/gu)
/** "Change to three" */
export const endInDigits = (text: string): string => speltOut(text, /(?<!\p{L})\p{L}+(?=\s*$)/gu)

function speltOut(text: string, words: RegExp): string {
  if (amountsIn(text).length > 0) return text
  return text.replace(words, (word, at: number) => {
    const value = numberWords.get(word.toLowerCase()) ?? 0
    return value > 1 && !(at > 0 && isWordElsewhere.test(word)) ? String(value) : word
  })
}
/** "Went once", "the rent due" */
const isWordElsewhere = /^(?:once|due|sei|elf|cent)$/i

interface Counted {
  /** With one number for each thing: "138/84" and "3 sets of 10" are two. */
  text: string
  /** Both of a blood pressure. */
  pressure?: string | undefined
  isOutOfTen: boolean
  sets?: string | undefined
}

function inNumbers(bare: string, label: string, written: boolean): Counted {
  const isNamed = LIFE98_METRICS.get('pressure')!.words.test(`${bare} ${label}`)
  // "Tensión de Lucía: 13,2 / 8,4", and not the "pressure 2.4 / 2.6" of tyres
  const isJustSo = !isNamed && justPressure.test(bare) && isPressure(withoutTens(bare).replace(/\s*\/\s*/g, '/'))
  let text = isNamed || isJustSo ? withoutTens(bare) : bare
  const isShort = shortPressure.test(text) && pressure.test(text)
  const both = isNamed || isJustSo || isShort || (written && isPressure(text)) ? pressure.exec(text) : null
  if (isShort) text = text.replace(shortPressure, '')
  // Whose it is stands behind the word: "presión de Toño".
  if (isJustSo) text = text.replace(justPressure, 'blood pressure')
  if (both)
    text = text.replace(pressure, isNamed || isJustSo ? both[1]!.padEnd(both[0].length) : `blood pressure ${both[1]}`)
  const rated = ratedIn(text)
  if (rated) text = text.replace(rated[0], rated[1]!)
  const lifted = liftedIn(withHalves(text))
  text =
    lifted?.text ??
    withHalves(text).replace(sets, (_, count: string, each: string) => String(Number(count) * Number(each)))
  return { text, pressure: both?.[0], isOutOfTen: rated !== null, sets: lifted?.sets }
}

/** "Ran 5 km", "Nina slept 7 hours": what is counted has a name here. */
function ofMeasures({ text, pressure }: Counted, own: readonly Reading[], written: boolean): Candidate[] {
  const whole = withoutDates(text)
  const isMoney = own.some(({ metric }) => moneyMeasures.includes(metric))
  // "The café made 300" is what its owner has got.
  const someone = own.some(({ metric }) => metric !== 'income') ? someoneIn(whole.trimStart(), isMoney) : null
  const dateless = someone ? someone.rest.padStart(whole.length) : whole
  const rest = own.length === 1 && !pressure ? [restOf(dateless, own)] : notesOf(dateless, own)
  const days = daysOf(text, own)
  return own.map((reading, place) => {
    const isPaid = written && reading.metric === 'budget' && own.length === 1
    const told = rest[place] || (isPaid ? onlyWordOf(dateless, reading) : '')
    const note = pressure && reading.metric === 'pressure' ? pressureIn(pressure)!.note : told
    return { ...candidateOf(reading, note, days[place]!), ...(someone && { of: someone.who }) }
  })
}

/** "20 pages of Dune and 10 of Emma": each is called by what follows it. "Worked 3 hours on Monday and 4.5 hours on Tuesday" counts one thing. */
function ofSeveral(text: string, readings: readonly Reading[], isOrdered: boolean): LogOrder | null {
  const dateless = withoutDates(text)
  const names = partsOf(dateless, readings)
  const isAlike = readings.every(({ amount }) => amount.unit && amount.unit === readings[0]!.amount.unit)
  const entries = readings.flatMap((reading, place) => {
    const name = names[place] || (isAlike && names[0])
    return name ? candidateOf({ ...reading, metric: name }, '', daysOf(text, readings)[place]!) : []
  })
  return entries.length === readings.length ? { isOrdered, entries } : priceAmong(dateless)
}

/** "30 push-ups", "lunch was 18.40", "mood 7/10". A `label` says what the number counts. */
function ofOne(
  { text, isOutOfTen, sets = '' }: Counted,
  only: Reading,
  { label, written, isPlain }: { label: string; written: boolean; isPlain: boolean },
): Candidate | null {
  const dateless = withoutDates(text)
  const name = label || restOf(dateless, [only]) || (written ? onlyWordOf(dateless, only) : '')
  // "Log into my account" and "Trag den Termin ein" order something else: there, the number comes first.
  if (!name || (!label && !isPlain && dateless.slice(0, only.amount.start).trim())) return null
  const [day] = daysOf(text, [only]) as [string]
  if (isOutOfTen) return candidateOf({ ...only, metric: name }, '', day, '/ 10')
  const metric = metricNamed(label)
  const isPrice = !metric && !only.amount.unit && /\d[.,]\d\d$/.test(dateless.slice(0, only.amount.end))
  if (isPrice) return candidateOf({ ...only, metric: 'budget' }, name, day)
  return candidateOf({ ...only, metric: metric || name }, metric ? restOf(dateless, [only], metric) : sets, day)
}

function ratedIn(text: string): RegExpExecArray | null {
  const found = outOfTen.exec(text)
  if (!found) return null
  const after = withoutDates(text.slice(found.index + found[0].length))
  // Beside another number it may be a date.
  return restOf(after, []) === '' && amountsIn(text.replace(found[0], '')).length === 0 ? found : null
}

/** "Did 5k tonight": whatever verb it has, so far somebody may have run or walked. "Heute 72,3 kg" says nothing but a weight. */
export const tellsMeasure = (message: string): boolean =>
  !endsAsQuestion.test(message) &&
  message.length < longestTold &&
  amountsIn(message).some(
    ({ of }) =>
      of === 'distance' ||
      (of === 'weight' && restOf(withoutDates(message.replace(/[\d.,]+\s*\p{L}+/u, ' ')), []) === ''),
  )
const longestTold = 80

/** "2 crates of water 11.98": of two numbers, the one that looks like a price was paid. */
function priceAmong(written: string): LogOrder | null {
  const [price, ...others] = written.matchAll(/(?<![\d.,:])\d+[.,]\d\d(?![\d.,:]|\s?\p{L}+\s?\/)/gu)
  if (!price || others.length > 0 || amountsIn(written).length !== 2) return null
  const note = written.replace(price[0], ' ').replace(/\s+/g, ' ').trim()
  const amount = Number(price[0].replace(',', '.'))
  return { isOrdered: false, entries: [{ kind: 'budget', amount, currency: '', note, date: dayText(today()) }] }
}

/** Of "5 euros on coffee and 12 on lunch", each has its own purpose; of sport, the rest tells nothing. */
function notesOf(text: string, readings: readonly Reading[]): string[] {
  return readings.every(({ metric }) => moneyMeasures.includes(metric)) ? partsOf(text, readings) : []
}

/** What is said of each number: behind it, unless nothing stands behind the last. */
function partsOf(text: string, readings: readonly Reading[]): string[] {
  const isOfOne = readings.every(({ metric }) => metric === readings[0]!.metric)
  const isBefore = isOfOne && restOf(text.slice(readings.at(-1)!.amount.end), [], readings[0]!.metric) === ''
  return readings.map(({ metric, amount }, place) => {
    const part = isBefore
      ? text.slice(readings[place - 1]?.amount.end ?? 0, amount.start)
      : text.slice(amount.end, readings[place + 1]?.amount.start)
    return restOf(part, [], metric)
  })
}

function candidateOf({ metric, amount }: Reading, note: string, date: string, unit: string = amount.unit): Candidate {
  const { value } = amount
  // "Coffee -3.50", as in the list of a bank
  if (metric === 'budget') return { kind: 'budget', amount: Math.abs(value), currency: unit, note, date }
  return { kind: 'health', metric, value, unit, note, date }
}

export const night = new RegExp(`${sayingOf('night')}|${signsOf('night')}`, 'iu')

/**
 * Of "5 km on Monday and 7 on Tuesday", each has its own day, which stands behind its number unless it stands before the
 * first. The sleep of last night belongs to the day that followed it.
 */
function daysOf(text: string, readings: readonly Reading[]): string[] {
  const now = today()
  const starts = readings.map(({ amount }) => amount.start)
  const isBefore = dayNamedIn(text.slice(0, starts[0]), now) !== null
  let last = dayNamedIn(text, now) ?? now
  return readings.map(({ metric, amount }, place) => {
    const part = isBefore
      ? text.slice(readings[place - 1]?.amount.end ?? 0, amount.start)
      : text.slice(amount.start, starts[place + 1])
    last = dayNamedIn(part, now) ?? last
    const isLastNight = metric === 'sleep' && night.test(text) && !nightBefore.test(part)
    return dayText(isLastNight ? now : last)
  })
}
