import { userZone } from '#core/zone'
import { type Candidate, type LifeEntry, lifeLog98List } from '#memory/life-log'
import { sharedWords, unitOf } from '#memory/life-sums'
import { withNumberPutRight, writtenRight } from '#memory/number-put-right'
import { someoneIn } from '#memory/whose-number'
import { withoutPoliteness } from '#rules/asks/politeness'
import { timesIn } from '#rules/asks/reminder-asks'
import { withoutGreeting } from '#rules/asks/turn-text'
import { amountsIn, namesUnit, numberWords } from '#rules/records/amounts'
import {
  alwaysPaid,
  isReceived,
  kindsOfIncome,
  LIFE98_METRICS,
  measureOf,
  metricNamed,
  moneyMeasures,
  partAbout,
  type Reading,
  readingsIn,
  rounded,
  spending,
} from '#rules/records/measures'
import { begunLarge, oneLine } from '#rules/text'
import { type Day, dayText, partsIn } from '#rules/time/calendar'
import { dayNamedIn, nightBefore, withoutDates } from '#rules/time/periods'
import { latestDays } from '#rules/time/spoken-days'
import { once } from '#rules/worked-out-once'
import { isDoneOf, tellsDone } from '#wishes/answers'
import { saying, sayingFirst, sayingOf, signsOf } from '#wishes/patterns'
import { is, isFiller, type Piece, said, says } from '#wishes/said'

/** "I ran 10 km today, log it": what needs no model to be understood. What is asked of the log reads `log-questions.ts`. */

export const longest = 300

/** They ask for a number to be kept, and can mean little else. */
const order = saying('logIt', 'giu')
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

const isQuestion = /[?？]\s*$/

export interface LogOrder {
  entries: Candidate[]
  /** It was said that it is to be kept. */
  isOrdered: boolean
}

export const today = (): Day => partsIn(Date.now(), userZone())

const pressure = new RegExp(
  `(?<!\\d)(\\d{2,3})\\s?(?:/|${sayingOf('over')}|${signsOf('over')})\\s?(\\d{2,3})(?!\\d)`,
  'iu',
)

/** "13 por 8", "13/8": so people say 130/80 in Brazil and in France. */
const inTens = new RegExp(
  `(?<![\\d.,])(\\d{1,2}(?:[.,]\\d)?)\\s?(?:/|x|${sayingOf('over')})\\s?(\\d{1,2}(?:[.,]\\d)?)(?![\\d.,]?\\d)`,
  'iu',
)
function withoutTens(text: string): string {
  const tens = (number: string) => Math.round(Number(number.replace(',', '.')) * 10)
  return text.replace(inTens, (said, upper: string, lower: string) =>
    tens(upper) >= 80 && tens(upper) <= 250 && tens(lower) < tens(upper) ? `${tens(upper)}/${tens(lower)}` : said,
  )
}

/** "138 over 84" is one reading, which is kept by its upper number. */
export function pressureIn(text: string): { value: number; note: string } | null {
  const [, upper, lower] = pressure.exec(text) ?? []
  return upper ? { value: Number(upper), note: `${upper}/${lower}` } : null
}

/** "Bp 138 over 85", where two numbers stand beside it: alone it may be the petrol station. */
const shortPressure = /(?<!\p{L})(?:bp|rr)(?!\p{L})/iu

const justPressure = /(?<!\p{L})(?:pressure|tensi[oó]n|presi[oó]n|pressione|pressão)(?!\p{L})/iu

/** "Pressione 135/85", by what it looks like: in many a language the word alone may speak of tyres. */
function isPressure(text: string): boolean {
  const [, upper, lower] = /(?<![\d/.,])(\d{2,3})\/(\d{2,3})(?![\d/.,])/.exec(text) ?? []
  return Number(upper) >= 80 && Number(upper) <= 250 && Number(lower) >= 40 && Number(lower) < Number(upper)
}

/** "Bp", "tension": so it is called where it's known to be in the log. */
export const namesPressure = (text: string): boolean => shortPressure.test(text) || justPressure.test(text)

/** "Upper one was 138", "82 la baja", of 135/79: the number that it is closest to is the one that was wrong. */
export function pressureMended(both: string, text: string): { value: number; note: string } | null {
  const old = pressureIn(both)
  const [now, ...others] = amountsIn(withoutDates(text)).filter(({ value }) => !both.split('/').includes(String(value)))
  if (!old || !now || others.length > 0 || now.unit) return null
  const [upper, lower] = both.split('/').map(Number) as [number, number]
  const farFrom = (number: number) => Math.abs(Math.log(now.value / number))
  if (Math.min(farFrom(upper), farFrom(lower)) > mostMended) return null
  return pressureIn(farFrom(upper) < farFrom(lower) ? `${now.value}/${lower}` : `${upper}/${now.value}`)
}
const mostMended = 0.3

/** "3 sets of 10 push-ups" are 30 of them. */
const sets = new RegExp(
  `(?<![\\d.,])(\\d{1,3})\\s*(?:x|×|${sayingOf('setsOf')}|${signsOf('setsOf')})\\s*(\\d{1,4})(?![\\d.,])`,
  'iu',
)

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
  const message = withNumberPutRight(withoutGreeting(text))
  // "Can you log 5 km?" wants no yes.
  const said = message.length > longest ? '' : withoutPoliteness(message).replaceAll('’', "'")
  if (!said || isQuestion.test(said)) return null
  const bare = (around.exec(said)?.[1] ?? said).replace(lead, '').replace(ofWhat, '').replace(order, ' ')
  const isOrdered = bare !== said
  const counted = inNumbers(written || isOrdered ? inDigits(bare) : bare, label, written)
  const readings = readingsIn(withoutDates(counted.text))
  const own = readings.filter(({ metric }) => metric)
  if (own.length > 0) return { isOrdered, entries: ofMeasures(counted, own, written) }
  const [only, ...others] = readings
  const isPlain = written || said.search(order) >= 0
  if (only && others.length > 0) return isPlain ? ofSeveral(counted.text, readings, isOrdered) : null
  const entry = only && ofOne(counted, only, { label, written, isPlain })
  return entry ? { isOrdered, entries: [entry] } : null
}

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
}

function inNumbers(bare: string, label: string, written: boolean): Counted {
  const isNamed = LIFE98_METRICS.get('pressure')!.words.test(`${bare} ${label}`)
  // "Tensión de Lucía: 13,2 / 8,4", and not the "pressure 2.4 / 2.6" of tyres
  const isJustSo = !isNamed && justPressure.test(bare) && isPressure(withoutTens(bare).replace(/\s*\/\s*/g, '/'))
  let text = isNamed || isJustSo ? withoutTens(bare) : bare
  const isShort = shortPressure.test(text) && pressure.test(text)
  const both = isNamed || isJustSo || isShort || (written && isPressure(text)) ? pressure.exec(text) : null
  if (isShort) text = text.replace(shortPressure, '')
  if (isJustSo) text = text.replace(justPressure, '')
  if (both) text = text.replace(pressure, isNamed ? both[1]!.padEnd(both[0].length) : `blood pressure ${both[1]}`)
  const rated = ratedIn(text)
  if (rated) text = text.replace(rated[0], rated[1]!)
  text = withHalves(text).replace(sets, (_, count: string, each: string) => String(Number(count) * Number(each)))
  return { text, pressure: both?.[0], isOutOfTen: rated !== null }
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

/** "20 pages of Dune and 10 of Emma": each is called by what follows it. */
function ofSeveral(text: string, readings: readonly Reading[], isOrdered: boolean): LogOrder | null {
  const dateless = withoutDates(text)
  const names = partsOf(dateless, readings)
  const entries = readings.flatMap((reading, place) => {
    const name = names[place]
    return name ? candidateOf({ ...reading, metric: name }, '', daysOf(text, [reading])[0]!) : []
  })
  return entries.length === readings.length ? { isOrdered, entries } : priceAmong(dateless)
}

/** "30 push-ups", "lunch was 18.40", "mood 7/10". A `label` says what the number counts. */
function ofOne(
  { text, isOutOfTen }: Counted,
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
  return candidateOf({ ...only, metric: metric || name }, metric ? restOf(dateless, [only], metric) : '', day)
}

function ratedIn(text: string): RegExpExecArray | null {
  const found = outOfTen.exec(text)
  if (!found) return null
  const after = withoutDates(text.slice(found.index + found[0].length))
  // Beside another number it may be a date.
  return restOf(after, []) === '' && amountsIn(text.replace(found[0], '')).length === 0 ? found : null
}

/**
 * "7 km run", as a model has written it. Of the message itself only the day is taken, and that a bare number is money: it may say
 * anything besides.
 */
export function logAsWritten(given: string, typed: string): LogOrder | null {
  const [written, message] = [writtenRight(given, typed), withNumberPutRight(typed)]
  const order = logOrder(withMeasure(written.replace(sleptWell, 'sleep'), typed), '', true)
  if (!order) return null
  const said =
    logOrder(tellsPrice(message) || goesOnFromMoney(message) ? `spent ${message}` : message, 'x')?.entries ?? []
  const day = dayNamedIn(written, today()) ? null : dayNamedIn(withoutEvents(message), today())
  const entries = order.entries.map((entry) => {
    const meant = asMeasured(entry, said, written) ?? inMoneySaid(asPaid(entry, said, message), message)
    const isIncome = meant.kind === 'budget' && cameIn(meant, written, message)
    const [, hour] = (meant.kind === 'health' && order.entries.length === 1 && atHour.exec(written)) || []
    const note = hour ? { note: [meant.note, hour].filter(Boolean).join(', ') } : {}
    return { ...(isIncome ? asIncome(meant) : meant), ...note, ...(day && { date: dayText(day) }) }
  })
  return { ...order, entries: withPartApart(entries, written) }
}

/** "47.20 at Aldi, of which 13 on nappies" comes to 47.20: both are found by their names, and nothing is counted twice. */
function withPartApart(entries: Candidate[], written: string): Candidate[] {
  const [whole, part, ...others] = entries
  const rest = Number(whole?.amount) - Number(part?.amount)
  const isPart = others.length === 0 && part?.kind === 'budget' && whole?.kind === 'budget' && rest > 0
  if (!isPart || !partOfSum.test(written)) return entries
  const nameOf = ({ note = '' }: Candidate) => note.replace(besidePart, '').trim()
  return [
    { ...whole, amount: rounded(rest), note: nameOf(whole) },
    { ...part, note: [nameOf(part), nameOf(whole)].filter(Boolean).join(', ') },
  ]
}
const besidePart = new RegExp(`(?<!\\p{L})(?:${sayingOf('partOfSum', 'ofThatSum')})(?!\\p{L})`, 'iu')
const partOfSum = new RegExp(
  `\\d.*(?<!\\p{L})(?:(?:${sayingOf('partOfSum')})(?!\\p{L}).*\\d|\\d[\\d.,]*\\s?(?:\\p{Sc}|euros?|dollars?)?\\s(?:${sayingOf('ofThatSum')})(?!\\p{L}))`,
  'iu',
)

/** "5 ml of syrup at 15:50": when the next one is due hangs on it. "1 km in 4:32" has no hour. */
const atHour = /(?<!\p{L})(?:at|um|gegen|a las|à|alle|às)\s(\d{1,2}:\d{2}(?:\s?[ap]m)?)(?![\d:])/iu

/** "The same expense as yesterday" is one of today. */
const asBefore = /(?<!\p{L})(?:as|like|wie|como|comme|come)\s[^,;.]*/iu

/** "64 together, pick-up on Sunday at 10" and "22.99, comes on Friday" were paid today. */
function withoutEvents(told: string): string {
  const message = says(told, 'same') ? told.replace(asBefore, '') : told
  const isEvent = (part: string) =>
    !/\d/.test(part.replace(/\d{1,2}(?::\d\d)?\s?(?:uhr|h|[ap]m)?/giu, '')) &&
    (isToCome.test(part) || timesIn(part).some(({ said: { clock } }) => clock))
  const parts = message.split(/[,;]\s/)
  return parts.filter((part, at) => at === 0 || !isEvent(part)).join(', ')
}

const isToCome = saying('isToCome')

/** The bare number that a model has written, where the message speaks of money. */
function asPaid(entry: Candidate, said: readonly Candidate[], message: string): Candidate {
  const { kind, value, unit, metric: note = '', date } = entry
  if (kind === 'budget') return entry
  const told = said.find((one) => one.kind === 'budget' && one.amount === value)
  // "Taxi 9 pounds", for 9 quid, is no weight.
  if (told && (!unit || unit === 'lb') && !measureOf(note)) return { ...told, note }
  const isBill = !unit && (alwaysPaid.test(note) || pricesIn(message).includes(Number(value)))
  return isBill ? { kind: 'budget', amount: value, currency: '', note, date } : entry
}

/** "Spent 22 on peonies", for 22 euros: many a model leaves the currency out, and it would be taken for the usual one. */
function inMoneySaid(entry: Candidate, message: string): Candidate {
  const { kind, amount, value, currency, unit, metric } = entry
  const isBare = kind === 'budget' ? !currency : metric === 'income' && !unit
  if (!isBare) return entry
  const same = amountsIn(message, true).find((one) => one.of === 'money' && one.value === Number(amount ?? value))
  if (!same?.unit) return entry
  return { ...entry, ...(kind === 'budget' ? { currency: same.unit } : { unit: same.unit }) }
}

/** "That was 23.60", "hat 14,90 gekostet": a price, and nobody's question. */
export const tellsCost = (message: string): boolean =>
  !isQuestion.test(message) && (pricesIn(message).length > 0 || message.split(/[,;.!]\s/).some(isPriced))

/** "Did 5k tonight": whatever verb it has, so far somebody may have run or walked. "Heute 72,3 kg" says nothing but a weight. */
export const tellsMeasure = (message: string): boolean =>
  !isQuestion.test(message) &&
  message.length < longestTold &&
  amountsIn(message).some(
    ({ of }) =>
      of === 'distance' ||
      (of === 'weight' && restOf(withoutDates(message.replace(/[\d.,]+\s*\p{L}+/u, ' ')), []) === ''),
  )
const longestTold = 80

/** "Canteen 6.40", "and 3.20 for a coffee": hardly more than a price. */
function isPriced(part: string): boolean {
  const [price, ...others] = part.match(/(?<![\d.,:])\d+[.,]\d\d(?![\d.,:])/g) ?? []
  if (price === undefined || others.length > 0 || part.trim().split(/\s+/).length > mostBesidePrice) return false
  // "At 6.40" is an hour.
  return !timesIn(part).some(({ start }) => start < part.indexOf(price))
}
const mostBesidePrice = 6

/** "23.60", as a model has written it for "that was 23.60", looks like a price, unless a figure of that kind was logged last. */
export function asPrice(written: string): string {
  const latest = latestLogged()
  return /^\d+[.,]\d\d$/.test(written.trim()) && (!latest || latest.kind === 'budget') ? `spent ${written}` : written
}

/** "My weight is 89.40" says itself what was measured, and only the model's figure looks like a price. */
const asMeasured = (entry: Candidate, said: readonly Candidate[], written: string): Candidate | undefined =>
  /^spent \d+[.,]\d\d$/.test(written)
    ? said.find(({ kind, value }) => kind === 'health' && value === entry.amount)
    : undefined

/** "Ordered, they cost 64", and neither the push-ups nor the pages of "30 push-ups, the mat cost 20" and "30 pages of a book that cost 12" */
function pricesIn(message: string): number[] {
  return message.split(/[,;!?]\s|\.\s/).flatMap((part) => {
    const at = part.search(costs)
    const amounts = at < 0 ? [] : amountsIn(part, true)
    return (amounts.find(({ start }) => start > at) ?? amounts.at(-1))?.value ?? []
  })
}
const costs = saying('costs')

/** "2 crates of water 11.98": of two numbers, the one that looks like a price was paid. */
function priceAmong(written: string): LogOrder | null {
  const [price, ...others] = written.matchAll(/(?<![\d.,:])\d+[.,]\d\d(?![\d.,:]|\s?\p{L}+\s?\/)/gu)
  if (!price || others.length > 0 || amountsIn(written).length !== 2) return null
  const note = written.replace(price[0], ' ').replace(/\s+/g, ' ').trim()
  const amount = Number(price[0].replace(',', '.'))
  return { isOrdered: false, entries: [{ kind: 'budget', amount, currency: '', note, date: dayText(today()) }] }
}

/**
 * "Yesterday 83 kg", right after today's weight, goes by the same name. So does "6 today", a week after a run of 5 km: a bare number that is
 * near the one that was logged last.
 */
export function withMeasure(written: string, message: string = ''): string {
  const latest = latestLogged()
  if (!latest || latest.kind === 'budget') return written
  const [amount, ...others] = amountsIn(withoutDates(written))
  const isSame = latest.unit !== '' && amount?.unit === latest.unit && others.length === 0
  const name = measureOf(latest.metric)?.label ?? latest.metric
  if (isSame && isJustNow(latest) && logOrder(written, '', true) === null) return `${name} ${written}`
  const isOfTwo = latest.metric === 'pressure' && pressure.test(written)
  // "And 5 more", right after 20 push-ups
  const isMore = countedNow() !== null && says(message, 'and', 'too', 'more', 'other') && namesNothing(message)
  const isNear = amount !== undefined && amount.value < 2 * latest.value && latest.value < 2 * amount.value
  const isBare =
    amount && !amount.unit && (isOfTwo || others.length === 0) && (isNear || isMore) && namesNothing(written)
  if (!isBare) return written
  // Kilometres are told from minutes by their name alone.
  const unit = isOfTwo ? '' : ` ${/^\p{L}+$/u.exec(unitOf(latest)) ?? ''}`
  return `${name} ${written.slice(0, amount.end)}${unit}${written.slice(amount.end)}`
}

/** "Today", "in the evening" and "after lunch" tell when, and not what. */
const namesNothing = (written: string): boolean =>
  said(withoutDates(written).replace(besideWhat, ' ')).pieces.every((piece) =>
    is(piece, 'little', 'end', 'time', 'when', 'amount', 'and', 'more', 'other'),
  )

export const besideWhat: RegExp = new RegExp(
  `(?<!\\p{L})(?:${sayingOf('beforeOrAfter')})(?!\\p{L}).*$|${signsOf('beforeOrAfter')}`,
  'iu',
)

export function latestLogged(): LifeEntry | null {
  return lifeLog98List().reduce<LifeEntry | null>((one, next) => (one && one.ts > next.ts ? one : next), null)
}

const isJustNow = ({ ts }: LifeEntry): boolean => Date.now() - ts < 3_600_000

/** "Bought a lamp for 45" and "bought meat, 120", and not "bought flowers for 2 friends" or "bought 3 lemons" */
const tellsPrice = (message: string): boolean => boughtFor.test(message) || boughtAt.test(message)
const price = String.raw`\d+(?:[.,]\d+)?`
const [bought, and] = [sayingOf('bought'), sayingOf('and')]
const atEnd = String.raw`${price}(?=\s*(?:[,;!.]\s|[!.]?$))`
/** Who says "120 de carne" has paid that much: of pieces, the thing follows at once. */
const boughtAt = new RegExp(
  String.raw`(?<!\p{L})(?:(?:${bought})(?:(?:,? (?!(?:${and}) )\p{L}+){0,3},? ${price} (?:d[ei] |d['’])\p{L}|(?: (?!(?:${and}) )\p{L}+){1,3},? ${atEnd})|(?:${sayingOf('boughtLast')}),? ${atEnd})`,
  'iu',
)
const boughtFor = new RegExp(
  String.raw`(?<!\p{L})(?:(?:${bought}|${sayingOf('got')})(?!\p{L})[^.;!?\n]{1,60}?\s(?:${sayingOf('forPrice')}) ${price}(?!\s?(?!(?:${and})(?!\p{L}))\p{L}|[\d:])|(?:${sayingOf('forPriceBefore')}) ${price} (?:${sayingOf('boughtLast')})(?!\p{L}))`,
  'iu',
)

/** "And 4 on coffee", right after lunch was paid. "And 4 coffees" counts cups. */
function goesOnFromMoney(message: string): boolean {
  const latest = latestLogged()
  return latest?.kind === 'budget' && isJustNow(latest) && paidFor.test(message)
}
const paidFor = new RegExp(`(?<![\\d.,:])\\d+(?:[.,]\\d+)?\\s(?:${sayingOf('spentOn')})\\s\\p{L}`, 'iu')

/** "Café €418", for "the café took 418 today", and "€12 from Ben", for "he paid me back". */
function cameIn({ amount }: Candidate, written: string, message: string): boolean {
  if (spending.test(written) && !isReceived(written, { start: 0, end: 0 })) return false
  const said = message.replaceAll('’', "'")
  const there = amountsIn(said, true).find(({ value }) => value === amount)
  if (!there) return metricNamed(said) === 'income'
  const { part, start } = partAbout(said, there)
  const isEarned = readingsIn(part).some((one) => one.metric === 'income' && one.amount.start === start)
  return isEarned || isReceived(part, { start, end: start + there.end - there.start })
}

const asIncome = ({ amount, currency, ...about }: Candidate): Candidate => ({
  ...{ ...about, kind: 'health', metric: 'income', value: amount },
  ...(currency && { unit: currency }),
})

/**
 * "Log that I cooked the soup" has no number, and is to be found again all the same: it was done once. "Track my water" and "my spending"
 * are something else.
 */
export function doneOnce(order: string, message: string): Candidate | null {
  // "Physio exercises this morning": its day stands in the message.
  const written = withoutDay(order)
  const isNamed =
    /\p{L}{3}/u.test(written) && !/\d/.test(written) && !metricNamed(written) && written.length <= longestDeed
  if (!isNamed || isQuestion.test(message) || (isSpan(order) && !isToldToKeep(message))) return null
  const isTold = tellsOnce(message) || tellsItDone(written, message)
  if (!isTold && !countsOne(written, message) && !isOneMore(written, message)) return null
  const name = (!isTold && restOf(written, [])) || written.trim()
  const day = dayNamedIn(message, today()) ?? today()
  return { kind: 'health', metric: begunLarge(name), value: 1, date: dayText(day) }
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
  isToldToKeep(message) || tellsOfDay(message) || tellsOfMeal(message)

const isToldToKeep = (message: string): boolean => message.search(order) >= 0 || toldToKeep.test(message)

/**
 * "Had a coffee", "ho bevuto un caffè", and then "and a biscuit": the article is its number. Neither "I need a coffee" nor "my son had a coffee"
 * counts one.
 */
function countsOne(written: string, message: string): boolean {
  if (message.length > longestDeed || says(message, 'not', 'no')) return false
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

/** What was counted last, where that was just now: coffees, and no kilometres */
function countedNow(): string | null {
  const last = latestLogged()
  return last?.kind === 'health' && !last.unit && isJustNow(last) ? last.metric : null
}

/** "Went to the gym today", "… this morning", and neither "so tired today" nor "my brother went to the gym yesterday" */
function tellsOfDay(message: string): boolean {
  if (message.length > longestDeed || says(message, 'not', 'no')) return false
  if (dayNamedIn(message, today()) === null && !says(message, 'time')) return false
  const first = said(message).pieces.find((piece) => !is(piece, 'time', 'when', 'end'))
  return hasBeen.test(said(message).text.slice(first?.start))
}
const hasBeen = sayingFirst('hasBeen')

/** "Cheese toastie for lunch", and neither "we need eggs for lunch" nor "my son had pizza for lunch" */
function tellsOfMeal(message: string): boolean {
  const clause = message.split(/[,;.!?]+(?:\s|$)/).find((part) => atMeal.test(part)) ?? ''
  const [first] = said(clause).pieces
  const isOfOther = !first || is(first, 'own') || says(clause, 'put', 'chore', 'not', 'no')
  return message.length <= longestDeed && !isOfOther
}
const atMeal = saying('atMeal')
const longestDeed = 60
/** "Log that I …", "Trag ein, dass ich …" */
const toldToKeep = saying('logThat')

/** Of "5 euros on coffee and 12 on lunch", each has its own purpose; of sport, the rest tells nothing. */
function notesOf(text: string, readings: readonly Reading[]): string[] {
  return readings.every(({ metric }) => moneyMeasures.includes(metric)) ? partsOf(text, readings) : []
}

/** In Portuguese. "Sono 7 ore che aspetto" is Italian, and nobody's order. */
const sleptWell = new RegExp(`^(?:${sayingOf('sleep')})(?=\\s+\\d)`, 'iu')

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
  if (metric === 'budget') return { kind: 'budget', amount: value, currency: unit, note, date }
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

/** Little words that tell nothing of it. */
export const beside = new RegExp(`^(?:${sayingOf('besideCount')})$`, 'iu')
/** "Gisteren", in languages of which nothing else is known here */
const dayNames = once(() => new Set(latestDays().map(([name]) => name.toLowerCase())))
/** "In 52 minutes" tells more of it. */
const within = /^in$/i
const inBetween = /[了我的在去过今天昨共总計计是和花日はをがでに、。，；;：!！()"“”]|(?<!\d)[.,:]|[.,:](?!\d)/g

const ofWhich = new RegExp(`^\\s*(?:${sayingOf('of')})\\s`, 'iu')
/** "37 euros d'essence" are for petrol. */
const ofThing = new RegExp(`^\\s*(?:(?:${sayingOf('of')})\\s|d'(?!une?\\s))`, 'iu')

/** What is left of the sentence tells more of it, as "along the river" does. */
function restOf(text: string, readings: readonly Reading[], metric = readings[0]?.metric): string {
  const blank = (word: string) => ' '.repeat(word.length)
  let rest = text
  // "Café takings" tells more than "café".
  const idle = (word: string) => (kindsOfIncome.test(word) ? word : blank(word))
  for (const words of wordsFor(metric)) rest = rest.replace(new RegExp(words.source, 'gi'), idle)
  for (const { amount } of readings.toReversed()) {
    const after = rest.slice(amount.end).replace(metric === 'budget' ? ofThing : ofWhich, ' ')
    rest = `${rest.slice(0, amount.start)} ${after}`
  }
  const kept = rest.replace(inBetween, ' ').split(/\s+/).filter(Boolean)
  // "Pocket money for Mia" is for somebody, though "mia" is a little word.
  const isName = (word: string) => word !== kept[0] && /^\p{Lu}\p{Ll}+$/u.test(word) && !says(word, 'when', 'time')
  const isAround = (word: string | undefined) =>
    word !== undefined &&
    (beside.test(word) || dayNames().has(word.toLowerCase()) || (isFiller(word) && !within.test(word) && !isName(word)))
  while (isAround(kept[0])) kept.shift()
  while (isAround(kept.at(-1))) kept.pop()
  return kept.join(' ')
}

/** "Uber" and "sono" are little words elsewhere, and all that a model calls a ride and a night by. */
function onlyWordOf(text: string, { amount }: Reading): string {
  const left = `${text.slice(0, amount.start)} ${text.slice(amount.end)}`.match(/[\p{L}\p{M}'-]{3,}/gu) ?? []
  const [only = '', ...others] = left.filter((word) => !beside.test(word) && !metricNamed(word))
  return others.length === 0 ? only : ''
}

/** Steps are walked, and of "spent 45 on shoes and saved 20" only the shoes tell what for. */
export function wordsFor(metric = ''): RegExp[] {
  if (moneyMeasures.includes(metric))
    return [spending, ...moneyMeasures.flatMap((key) => LIFE98_METRICS.get(key)?.words ?? [])]
  return [metric, metric === 'steps' && 'walk'].flatMap((key) => LIFE98_METRICS.get(key || '')?.words ?? [])
}
