import { timeSays } from '#core/when'
import { userZone } from '#core/zone'
import { isOfMetric, type LifeQuestion } from '#memory/life-answers'
import { type Candidate, type LifeEntry, lifeLog98List } from '#memory/life-log'
import { sharedWords, speaksOf, unitOf } from '#memory/life-sums'
import { someoneIn } from '#memory/whose-number'
import { timesIn } from '#rules/asks/reminder-asks'
import { withoutGreeting } from '#rules/asks/turn-text'
import { anyOf, listed } from '#rules/phrases'
import { amountsIn, namesUnit, unitNamed } from '#rules/records/amounts'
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
  spending,
} from '#rules/records/measures'
import { begunLarge } from '#rules/text'
import { type Day, dayText, partsIn } from '#rules/time/calendar'
import { dayNamedIn, periodIn, withoutDates, withoutPeriods } from '#rules/time/periods'
import { meansSomebody } from '#wishes/pointing'
import { is, isFiller, said, says } from '#wishes/said'

/** "I ran 10 km today, log it", and "how far did I run this week?": what needs no model to be understood. */

const longest = 300

/** They ask for a number to be kept, and can mean little else. */
const order = new RegExp(
  `${
    anyOf(
      `log it, log that, log this, please log it, log them, add it to my log, add that to my log, add to my log, put it in my log, in my log,
      to my log, track it, track that, record it, record that, note it, note that down, note it down, write it down, write that down,
      trag das ein, trag es ein, trage das ein, trage es ein, trag das bitte ein, trag es bitte ein, bitte eintragen, eintragen, trag ein,
      trage ein, notier das, notiere das, notier es, schreib das auf, schreib es auf, halt das fest, halte das fest, logge das,
      protokolliere das, ins protokoll, anótalo, anotalo, apúntalo, apuntalo, regístralo, registralo, toma nota, note-le, note ça,
      notez-le, enregistre-le, enregistre ça, segnalo, annotalo, registralo, anota isso, anote isso, registra isso, запиши`,
    ).source
  }|记录一下|记录下来|记下来|记一下|记下|記録して|メモして|記下來`,
  'gi',
)
/** At the head of a message: "Log 10 km running", "Trag 10 km Laufen ein", "记录:跑步5公里". */
const lead =
  /^\s*(?:please\s+|bitte\s+)?(?:(?:log|logge|record|add to my log|expense|ausgabe|gasto|dépense|eintragen|protokolliere|registra|anota|apunta|enregistre)\s*:?\s+|(?:记录|記録)\s*[:：]?\s*)(?=\S)/i
/** "Progress on run 5 km: 3 km" counts what stands behind the name, and not the name. */
const ofWhat =
  /^(?:my |meinen? |mi |mes |il mio |meu )?(?:progress|fortschritte?|progreso|progrès|progressi|progresso|进展|進捗)(?!\p{L})[^:：\n]{1,120}[:：]\s*(?=\S)/iu
const split = /^\s*(?:bitte\s+)?trage?\s+(.{1,200})\s+ein\s*[.!]*\s*$/i

/** "Can you log 5 km?" wants no yes. */
const polite =
  /^\s*(?:(?:can|could|would|will) you (?:please )?|(?:kannst|könntest|würdest) du (?:bitte )?|puedes |podrías |peux-tu |pourrais-tu )/i
const halves = /(\d+)\s*(?:and a half|einhalb|y media|et demie?|e mezza)/gi

/** "7 and a half" */
export const withHalves = (text: string): string => text.replace(halves, '$1.5')

const isQuestion = /[?？]\s*$/

export interface LogOrder {
  entries: Candidate[]
  /** It was said that it is to be kept. */
  isOrdered: boolean
}

export const today = (): Day => partsIn(Date.now(), userZone())

const pressure = /(?<!\d)(\d{2,3})\s?(?:\/|over|zu|auf|sobre|por|sur|su|per|比)\s?(\d{2,3})(?!\d)/i

/** "13 por 8", "13/8": so people say 130/80 in Brazil and in France. */
const inTens = /(?<![\d.,])(\d{1,2}(?:[.,]\d)?)\s?(?:\/|por|sur|x)\s?(\d{1,2}(?:[.,]\d)?)(?![\d.,]?\d)/i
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

/** "Pressione 135/85", by what it looks like: in many a language the word alone may speak of tyres. */
function isPressure(text: string): boolean {
  const [, upper, lower] = /(?<![\d/.,])(\d{2,3})\/(\d{2,3})(?![\d/.,])/.exec(text) ?? []
  return Number(upper) >= 80 && Number(upper) <= 250 && Number(lower) >= 40 && Number(lower) < Number(upper)
}

/** "3 sets of 10 push-ups" are 30 of them. */
const sets =
  /(?<![\d.,])(\d{1,3})\s*(?:sets? of|x|×|mal|sätze (?:à|mit|zu)|series de|séries de|组)\s*(\d{1,4})(?![\d.,])/i

/** "Mood 7/10", "Laune heute 7 von 10": only the 7 is counted. "Finished 3 of 10 chapters" speaks of something else. */
const outOfTen =
  /(?<![\d.,/])(\d{1,2}(?:[.,]\d)?)\s?(?:\/|von|out of|de|sur|su|em)\s?(?:10|zehn|ten|diez|dix|dieci|dez)(?![\d/\p{L}]|[.,]\d)/iu

/**
 * What a message counts, with its day. Nothing where it counts nothing that can be told apart. What was `written` by a model is to
 * be logged, whatever its number is called.
 */
export function logOrder(text: string, label = '', written = false): LogOrder | null {
  const message = withoutGreeting(text)
  const isAsked = polite.test(message)
  if (message.length > longest || (isQuestion.test(message) && !isAsked)) return null
  const said = isAsked ? message.replace(polite, '').replace(isQuestion, '') : message.replaceAll('’', "'")
  const isPlain = written || said.search(order) >= 0
  let body = (split.exec(said)?.[1] ?? said).replace(lead, '').replace(ofWhat, '').replace(order, ' ')
  const isOrdered = body !== said
  const isNamed = LIFE98_METRICS.get('pressure')!.words.test(`${body} ${label}`)
  if (isNamed) body = withoutTens(body)
  const isShort = shortPressure.test(body) && pressure.test(body)
  const both = isNamed || isShort || (written && isPressure(body)) ? pressure.exec(body) : null
  if (isShort) body = body.replace(shortPressure, '')
  if (both) body = body.replace(pressure, isNamed ? both[1]!.padEnd(both[0].length) : `blood pressure ${both[1]}`)
  const rated = ratedIn(body)
  if (rated) body = body.replace(rated[0], rated[1]!)
  body = withHalves(body).replace(sets, (_, count: string, each: string) => String(Number(count) * Number(each)))
  const whole = withoutDates(body)
  const readings = readingsIn(whole)
  const own = readings.filter(({ metric }) => metric)
  // "The café made 300" is what its owner has got.
  const someone = own.some(({ metric }) => metric !== 'income')
    ? someoneIn(
        whole.trimStart(),
        own.some(({ metric }) => moneyMeasures.includes(metric)),
      )
    : null
  const dateless = someone ? someone.rest.padStart(whole.length) : whole
  if (own.length > 0) {
    const rest = own.length === 1 && !both ? [restOf(dateless, own)] : notesOf(dateless, own)
    const notes = own.map(({ metric }, place) => {
      if (both && metric === 'pressure') return pressureIn(both[0])!.note
      return rest[place] || (written && metric === 'budget' && own.length === 1 ? onlyWordOf(dateless, own[0]!) : '')
    })
    const days = daysOf(body, own)
    const entries = own.map((reading, place) => candidateOf(reading, notes[place] ?? '', days[place]!))
    return { isOrdered, entries: someone ? entries.map((entry) => ({ ...entry, of: someone.who })) : entries }
  }
  const [only, ...others] = readings
  // "20 pages of Dune and 10 of Emma": each is called by what follows it.
  if (isPlain && others.length > 0) {
    const names = partsOf(dateless, readings)
    const entries = readings.flatMap((reading, place) => {
      const name = names[place]
      return name ? candidateOf({ ...reading, metric: name }, '', daysOf(body, [reading])[0]!) : []
    })
    return entries.length === readings.length ? { isOrdered, entries } : priceAmong(dateless)
  }
  const name = label || (only && (restOf(dateless, readings) || (written ? onlyWordOf(dateless, only) : '')))
  if (!only || others.length > 0 || !name) return null
  // "Log into my account" and "Trag den Termin ein" order something else: there, the number comes first.
  if (!label && !isPlain && dateless.slice(0, only.amount.start).trim()) return null
  const metric = metricNamed(label)
  if (rated)
    return { isOrdered, entries: [candidateOf({ ...only, metric: name }, '', daysOf(body, [only])[0]!, '/ 10')] }
  // "Lunch was 18.40"
  const isPrice = !metric && !only.amount.unit && /\d[.,]\d\d$/.test(dateless.slice(0, only.amount.end))
  if (isPrice)
    return { isOrdered, entries: [candidateOf({ ...only, metric: 'budget' }, name, daysOf(body, [only])[0]!)] }
  const note = metric ? restOf(dateless, readings, metric) : ''
  return { isOrdered, entries: [candidateOf({ ...only, metric: metric || name }, note, daysOf(body, [only])[0]!)] }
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
export function logAsWritten(written: string, message: string): LogOrder | null {
  const order = logOrder(withMeasure(written.replace(sleptWell, 'sleep')), '', true)
  if (!order) return null
  const said =
    logOrder(tellsPrice(message) || goesOnFromMoney(message) ? `spent ${message}` : message, 'x')?.entries ?? []
  const day = dayNamedIn(written, today()) ? null : dayNamedIn(withoutEvents(message), today())
  const entries = order.entries.map((entry) => {
    const meant = asPaid(entry, said, message)
    const isIncome = meant.kind === 'budget' && cameIn(meant, written, message)
    return { ...(isIncome ? asIncome(meant) : meant), ...(day && { date: dayText(day) }) }
  })
  return { ...order, entries }
}

/** "64 together, pick-up on Sunday at 10" was paid today. */
function withoutEvents(message: string): string {
  const isEvent = (part: string) =>
    !/\d/.test(part.replace(/\d{1,2}(?::\d\d)?\s?(?:uhr|h|[ap]m)?/giu, '')) &&
    timesIn(part).some(({ said: { clock } }) => clock)
  const parts = message.split(/[,;]\s/)
  return parts.filter((part, at) => at === 0 || !isEvent(part)).join(', ')
}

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

/** "Ordered, they cost 64", and neither the push-ups nor the pages of "30 push-ups, the mat cost 20" and "30 pages of a book that cost 12" */
function pricesIn(message: string): number[] {
  return message.split(/[,;!?]\s|\.\s/).flatMap((part) => {
    const at = part.search(costs)
    const amounts = at < 0 ? [] : amountsIn(part, true)
    return (amounts.find(({ start }) => start > at) ?? amounts.at(-1))?.value ?? []
  })
}
const costs =
  /(?<!\p{L})(?:costs?|kostet?n?|gekostet|kosten|cuestan?|cost[oó]|costado|coûtent?|coûté|costan?o?|costat[oaie]|custa|custou)(?!\p{L})/iu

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
function withMeasure(written: string): string {
  const latest = latestLogged()
  if (!latest || latest.kind === 'budget') return written
  const [amount, ...others] = amountsIn(withoutDates(written))
  const isSame = latest.unit !== '' && amount?.unit === latest.unit && others.length === 0
  const name = measureOf(latest.metric)?.label ?? latest.metric
  if (isSame && isJustNow(latest) && logOrder(written, '', true) === null) return `${name} ${written}`
  const isOfTwo = latest.metric === 'pressure' && pressure.test(written)
  const isNear = amount !== undefined && amount.value < 2 * latest.value && latest.value < 2 * amount.value
  const isBare = !amount?.unit && (isOfTwo || others.length === 0) && isNear && namesNothing(written)
  if (!isBare) return written
  // Kilometres are told from minutes by their name alone.
  const unit = isOfTwo ? '' : ` ${/^\p{L}+$/u.exec(unitOf(latest)) ?? ''}`
  return `${name} ${written.slice(0, amount.end)}${unit}${written.slice(amount.end)}`
}

/** "Today", "in the evening" and "after lunch" tell when, and not what. */
const namesNothing = (written: string): boolean =>
  said(withoutDates(written).replace(besideWhat, ' ')).pieces.every((piece) =>
    is(piece, 'little', 'end', 'time', 'when', 'amount'),
  )

const besideWhat =
  /(?<!\p{L})(?:(?:after|before)(?:wards)?|nach(?:her)?|danach|vor(?:her)?|davor|después|antes|après|avant|dopo|prima|depois)(?!\p{L}).*$|[饭餐][前后]/iu

function latestLogged(): LifeEntry | null {
  return lifeLog98List().reduce<LifeEntry | null>((one, next) => (one && one.ts > next.ts ? one : next), null)
}

const isJustNow = ({ ts }: LifeEntry): boolean => Date.now() - ts < 3_600_000

/** "Bought a lamp for 45" and "bought meat, 120", and not "bought flowers for 2 friends" or "bought 3 lemons" */
const tellsPrice = (message: string): boolean => boughtFor.test(message) || boughtAt.test(message)
/** Who says "120 de carne" has paid that much: of pieces, the thing follows at once. */
const boughtAt =
  /(?<!\p{L})(?:bought|compr(?:é|ado|amos|ei|at[oaie])|acheté?e?s?|gekauft|geholt)(?:(?:,? (?!and |und |[yei] |et )\p{L}+){0,3},? \d+(?:[.,]\d+)? (?:d[ei] |d['’])\p{L}|(?: (?!and |und |[yei] |et )\p{L}+){1,3},? \d+(?:[.,]\d+)?(?=\s*(?:[,;!.]\s|[!.]?$)))|(?<!\p{L})(?:gekauft|geholt),? \d+(?:[.,]\d+)?(?=\s*(?:[,;!.]\s|[!.]?$))/iu
const boughtFor =
  /(?<!\p{L})(?:bought|got|gekauft|compr(?:é|ado|amos|ei|at[oaie])|achetée?s?)(?!\p{L})[^.;!?\n]{1,60}?\s(?:for|für|por|pour|per|a|à) \d+(?:[.,]\d+)?(?!\s?\p{L}|[\d:])|(?<!\p{L})(?:bought|compr(?:é|ado|amos|ei|at[oaie])|achetée?s?)(?!\p{L})[^.;!?\n]{1,60}?\s(?:for|por|pour|per|a|à) \d+(?:[.,]\d+)? (?:and|y|et|e)(?!\p{L})|(?<!\p{L})(?:für|um) \d+(?:[.,]\d+)? (?:gekauft|geholt)(?!\p{L})/iu

/** "And 4 on coffee", right after lunch was paid. "And 4 coffees" counts cups. */
function goesOnFromMoney(message: string): boolean {
  const latest = latestLogged()
  return latest?.kind === 'budget' && isJustNow(latest) && paidFor.test(message)
}
const paidFor =
  /(?<![\d.,:])\d+(?:[.,]\d+)?\s(?:on|for|für|fürs|en|de|por|para|pour|per|di|em|no|na|aan|voor)\s(?:(?:the|an?|de[mnr]?|die|das|el|la|les?|los|las|il|i|o|a|een|het)\s)?\p{L}/iu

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
export function doneOnce(written: string, message: string): Candidate | null {
  const isNamed =
    /\p{L}{3}/u.test(written) && !/\d/.test(written) && !metricNamed(written) && written.length <= longestDeed
  const isTold = !isQuestion.test(message) && (message.search(order) >= 0 || toldToKeep.test(message))
  return isNamed && isTold
    ? { kind: 'health', metric: begunLarge(written.trim()), value: 1, date: dayText(today()) }
    : null
}
const longestDeed = 60
/** "Log that I …", "Trag ein, dass ich …" */
const toldToKeep =
  /(?<!\p{L})(?:log|record|track|note|trage? ein|notiere?|protokolliere?|halte? fest|apunta|anota|registra|note|enregistre|segna|annota)[,:]? (?:that|dass|que|qu'|che)(?!\p{L})|(?<!\p{L})(?:trag|schreib|notier|halt)e? (?:das|es|mir das)(?: \p{L}+){0,2} (?:ein|auf|fest)(?!\p{L})/iu

/** Of "5 euros on coffee and 12 on lunch", each has its own purpose; of sport, the rest tells nothing. */
function notesOf(text: string, readings: readonly Reading[]): string[] {
  return readings.every(({ metric }) => moneyMeasures.includes(metric)) ? partsOf(text, readings) : []
}

/** In Portuguese. "Sono 7 ore che aspetto" is Italian, and nobody's order. */
const sleptWell = /^sono(?=\s+\d)/i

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

const night = /night|nacht|anoche|nuit|notte|noite|昨晚|昨夜/i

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
    return dayText(metric === 'sleep' && night.test(text) ? now : last)
  })
}

const around = new Set(
  listed(
    `night, i, i've, i'm, just, did, had, been, for, of, to, the, was, of, off, from, up, out, also, today, yesterday, bin, habe, hab, war, hatte, bin,
    für, von, auf, beim, zu, und, noch, wieder, gestern, vorgestern, he, yo, me, en, de, del, con, ayer, hoy, la, los, las, j'ai, je, suis, pour, hier,
    sur, ho, per, ieri, fürs, ums, aufs, ans, ins, übers, beim, zum, zur, eu, ontem, com, please, times, last, myself, that, gefahren, gegangen, a, my, я, gemacht, done, made, geschafft, hecho, fait, gab, es, get, got, mal, it, and, ago, put, mis, mettre`,
  ),
)
/** "In 52 minutes" tells more of it. */
const within = /^in$/i
const inBetween = /[了我的在去过今天昨共总計计是和花日はをがでに、。，；;：!！()"“”]|(?<!\d)[.,:]|[.,:](?!\d)/g

const ofWhich = /^\s*(?:of|de|von|di)\s/i
/** "37 euros d'essence" are for petrol. */
const ofThing = /^\s*(?:(?:of|de|von|di)\s|d'(?!une?\s))/i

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
    word !== undefined && (around.has(word.toLowerCase()) || (isFiller(word) && !within.test(word) && !isName(word)))
  while (isAround(kept[0])) kept.shift()
  while (isAround(kept.at(-1))) kept.pop()
  return kept.join(' ')
}

/** "Uber" and "sono" are little words elsewhere, and all that a model calls a ride and a night by. */
function onlyWordOf(text: string, { amount }: Reading): string {
  const left = `${text.slice(0, amount.start)} ${text.slice(amount.end)}`.match(/[\p{L}\p{M}'-]{3,}/gu) ?? []
  const [only = '', ...others] = left.filter((word) => !around.has(word.toLowerCase()) && !metricNamed(word))
  return others.length === 0 ? only : ''
}

/** Steps are walked, and of "spent 45 on shoes and saved 20" only the shoes tell what for. */
function wordsFor(metric = ''): RegExp[] {
  if (moneyMeasures.includes(metric))
    return [spending, ...moneyMeasures.flatMap((key) => LIFE98_METRICS.get(key)?.words ?? [])]
  return [metric, metric === 'steps' && 'walk'].flatMap((key) => LIFE98_METRICS.get(key || '')?.words ?? [])
}

const asks = new RegExp(
  `${
    anyOf(
      `how far, how much, how did my, how has my, did i, bin ich, habe ich, total spending, my spending, my average, what's the, longest, furthest, when did i last, when was my last, when did i, wann bin ich zuletzt, wann habe ich zuletzt, cuándo fue la última vez, quand est-ce que j'ai, how many, how long, how often, how heavy, what is my, what's my, what was my, what do i, what did i, wie weit, wie viel,
      wieviel, wie viele, wieviele, wie lange, wie oft, was habe ich, was hab ich, qué gasté, qu'est-ce que j'ai, wie schwer, was wiege, wie ist mein, wie hoch, cuánto, cuánta, cuántos, cuántas,
      cuanto, cuantos, cuántas, qué distancia, combien, quelle distance, quanto, quanti, quanta, quante, quantos, quantas, сколько`,
    ).source
  }|多少|多远|多遠|几公里|幾公里|几次|多久|どのくらい|どれくらい|何キロ|何時間|いくら|何歩`,
  'i',
)
/** Spanish and Italian put who did it into the verb, Chinese and Japanese leave it out. */
const ofMe = new RegExp(
  `${anyOf("i, i've, my, ich, mein, meine, yo, he, mi, j'ai, je, mon, ma, mes, ho, mio, mia, eu, meu, minha, я").source}|\\p{L}(?:é|í|ei)(?!\\p{L})|[\\p{Script=Han}\\p{Script=Hiragana}]`,
  'iu',
)
const ofAdvice = new RegExp(
  `${
    anyOf(
      `should, could, would, can, must, need, needs, have to, ought, will, if, soll, sollte, kann, könnte, muss, darf, würde, wenn, debería,
      debo, puedo, necesito, si, devrais, dois, peux, faut, dovrei, posso, devo`,
    ).source
  }|应该|應該|可以|需要|如果|べき`,
  'i',
)

/** Only what the user did is in the log. Other relatives are missed there by name, but "son" is a little word of Spanish. */
const ofOthers = /(?<!\w)(?:did|does|has|is) my son(?!\w)|^[^我]*(?:(?<!其)他|[她谁誰])/i

/** "Delete what I spent on Monday" */
const isOtherOrder = (text: string) =>
  (['take', 'stop', 'keep', 'count'] as const).some((mark) => said(text).pieces[0]?.marks.has(mark))

/** Answered from what is stored, however sure a model may be of a number. */
export function logQuestion(message: string, spoken: string = message): LifeQuestion | null {
  const text = message.replaceAll('’', "'")
  if (text.length > longest || !asks.test(text) || !ofMe.test(text) || ofAdvice.test(text)) return null
  // "I spent 20 dollars, how much is that in euros?" tells the sum itself.
  if (isOtherOrder(text) || ofOthers.test(text) || amountsIn(text).some(({ of }) => of === 'money')) return null
  const metric = metricNamed(text)
  const period = periodIn(metric === 'sleep' && night.test(text) ? 'today' : text, today(), timeSays(spoken))
  const about = aboutOf(text, metric)
  // "How much have I spent on him?" Who has read the talk knows.
  if (meansSomebody(about)) return null
  const entries = lifeLog98List()
  const kept = entries.filter((entry) => {
    if (entry.kind === 'budget') return metric === 'budget'
    return metric ? isOfMetric(entry.metric, metric) : speaksOf(entry.metric, about)
  })
  // "How many tests did I run?" is about no running, unless the log speaks of tests.
  const isKnown = kept.some(({ note, of = '' }) => speaksOf(`${note} ${of}`, about))
  const isOther = about !== '' && metric !== 'budget' && metric !== '' && !isKnown
  if (isOther || (kept.length === 0 && !(metric && period))) return null
  return { metric, about: metric === 'budget' && !isKnown ? purposeIn(text, about) : about, period, ...howOf(text) }
}

/** "On food" says what for, and "be gentle" and "ugh" don't. */
function purposeIn(text: string, about: string): string {
  const [first = ''] = about.split(' ')
  const at = first ? text.indexOf(first) : -1
  return at > 0 && isFor.test(text.slice(0, at)) ? about : ''
}
const isFor =
  /(?<!\p{L})(?:on|for|für|fürs|en|por|para|pour|sur|per|com|em|in|mit|bei|at|chez)\s+(?:(?:the|my|de[mnr]|die|das|mein\p{L}*|el|la|le|les|los|las|il|i|gli|o|a|os|as|mis?|mes|mon|ma)\s+)?$/iu

/** "Spending in the last 7 days" has nothing to write down, and "82 kg" has it for who has said "I weigh 82 kg". */
export const isSum = (written: string, message: string = ''): boolean =>
  logQuestion(written) !== null ||
  (logOrder(withMeasure(written.replace(stretch, ' ')), '', true) === null &&
    doneOnce(written, message) === null &&
    !(amountsIn(written).length > 0 && message !== written && logOrder(message) !== null))
const stretch =
  /\d+\s?(?:(?:days?|weeks?|months?|tagen?|wochen?|monaten?|días|semanas|meses|jours|semaines|mois|giorni|settimane|mesi|dias)(?!\p{L})|天|周|个月)/giu

/**
 * "Spending last week", as a model has written it for "And last week?": the message alone says too little. What nobody has logged by
 * that name may be what money was spent on.
 */
export function questionAsWritten(written: string, message: string, spoken: string = message): LifeQuestion {
  const named = metricNamed(written)
  const about = aboutOf(written, named)
  const ofMoney = named ? '' : moneySpokenOf(about)
  const [period = null] = [written, message].flatMap((text) => periodIn(text, today(), timeSays(spoken)) ?? [])
  const unit = !named && !ofMoney && unitNamed(written)
  return { metric: named || ofMoney, about, period, ...(unit && { unit }), ...howOf(written) }
}

/** "Petrol" is what was spent on it, and "recettes du café" what has come in: as the entry that most of the words speak of. */
function moneySpokenOf(about: string): string {
  const [most] = lifeLog98List()
    .flatMap((entry) => {
      const metric = entry.kind === 'budget' ? 'budget' : entry.metric
      const weight = moneyMeasures.includes(metric) ? sharedWords(about, entry.note) : 0
      return weight > 0 ? { metric, weight } : []
    })
    .toSorted((one, other) => other.weight - one.weight)
  return most?.metric ?? ''
}

const howOf = (text: string) => {
  const how = hows.find(([, words]) => words.test(text))?.[0]
  return how && { how }
}

const hows = [
  [
    'most',
    /(?<!\p{L})(?:longest|furthest|farthest|highest|biggest|most expensive|(?:längst|weitest|höchst|teuerst)e[nrs]?)(?!\p{L})|最长|最多/iu,
  ],
  ['average', /(?<!\p{L})(?:average|durchschnitt\p{L}*|im schnitt|promedio|moyenne)(?!\p{L})|平均/iu],
] as const

const asked =
  /^(?:longest|furthest|farthest|highest|biggest|expensive|(?:längst|weitest|höchst|teuerst)e[nrs]?|average|durchschnitt\p{L}*|schnitt|promedio|moyenne|money|geld|dinero|argent|soldi|total|totally|insgesamt|altogether|tout|todo|tutto|tudo|all|then|dann|denn|entonces|alors|allora|então|last|letzten?|night|nacht|noche|nuit|notte|did|since|seit|depuis|between|zwischen|days?|time|most|far|long|much|many)$/iu

/** The words that say what it is about, and not when or how much. */
function aboutOf(text: string, metric: string): string {
  let bare = withoutPeriods(text.replace(asks, ' '))
  for (const words of wordsFor(metric)) bare = bare.replace(new RegExp(words.source, 'gi'), ' ')
  return (bare.match(/[\p{L}\p{M}'-]{3,}/gu) ?? [])
    .filter(
      (word) =>
        !around.has(word) &&
        !isFiller(word) &&
        !asked.test(word) &&
        !namesUnit(word) &&
        !/[\p{Script=Han}\p{Script=Hiragana}]/u.test(word),
    )
    .join(' ')
}
