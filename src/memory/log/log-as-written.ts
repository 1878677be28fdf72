import { eachPressure, namesPressure, pressure, pressureIn, toldBefore } from '#memory/log/blood-pressure'
import { countedNow, isCounted, isJustNow, latestLogged } from '#memory/log/latest-logged'
import { type Candidate, type LifeEntry, lifeLog98List } from '#memory/log/life-log'
import { isCalledSo, unitOf } from '#memory/log/life-sums'
import { type LogOrder, logOrder, today } from '#memory/log/log-words'
import { withNumberPutRight, writtenRight } from '#memory/log/number-put-right'
import { goesOnFromMoney, pricesIn, tellsPrice } from '#memory/log/prices-told'
import { restOf } from '#memory/notes/rest-of-sentence'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { type Amount, amountsIn } from '#rules/records/amounts'
import { measureOf, metricNamed, partAbout, readingsIn, rounded } from '#rules/records/measures'
import { isReceived, isTipKept } from '#rules/records/money-in'
import { alwaysPaid, paying, paysBack, spending } from '#rules/records/money-words'
import { dayText } from '#rules/time/calendar'
import { dayNamedIn, withoutDates } from '#rules/time/periods'
import { eachSayingOf, saying, sayingFirst, sayingOf, signsOf } from '#wishes/patterns'
import { is, said, says } from '#wishes/said'

/**
 * "7 km run", as a model has written it. Of the message itself only the day is taken, and that a bare number is money: it may say
 * anything besides.
 */
export function logAsWritten(given: string, typed: string): LogOrder | null {
  const each = eachPressure(given).flatMap((one) => ofReading(one, typed) ?? [])
  if (each.length > 0) return { isOrdered: false, entries: each }
  const order = logOfOne(given, typed)
  const [entry, ...others] = order?.entries ?? []
  if (entry?.metric !== 'pressure' || others.length > 0) return order
  const name = restOf(withoutDates(toldBefore(given)), [], 'pressure')
  // "Blutdruck liegend 128/80", and neither "bp 128/80" nor anything of a whole sentence
  const isName = name !== '' && !name.includes(' ') && !namesPressure(name)
  return { ...order!, entries: [isName ? { ...entry, note: `${entry.note}, ${name}` } : entry] }
}

/** What tells it from the other one stands behind it: "lying", "after the walk". */
function ofReading(written: string, typed: string): Candidate | null {
  const [entry, ...others] = logOfOne(written, typed)?.entries ?? []
  if (entry?.metric !== 'pressure' || others.length > 0) return null
  const [both = ''] = pressure.exec(written) ?? []
  const behind = restOf(written.slice(written.indexOf(both) + both.length), [])
  return { ...entry, note: [entry.note, behind].filter(Boolean).join(', ') }
}

function logOfOne(given: string, typed: string): LogOrder | null {
  const written = writtenRight(given, typed)
  const message = withoutOtherDays(withNumberPutRight(typed), written)
  const order = logOrder(withMeasure(written.replace(sleptWell, 'sleep'), typed), '', true)
  if (!order) return null
  const said =
    logOrder(tellsPrice(message) || goesOnFromMoney(message) ? `spent ${message}` : message, 'x')?.entries ?? []
  const day = dayNamedIn(written, today())
    ? null
    : dayNamedIn(withoutEvents(ofItsDay(inItsSentence(message, written), written)), today())
  const entries = order.entries.map((entry) => {
    const meant = asMeasured(entry, said, written) ?? inMoneySaid(asPaid(entry, said, message), message)
    const isIncome = meant.kind === 'budget' && cameIn(meant, written, message)
    const same = isIncome ? asIncome(meant) : asLastTime(meant, written)
    const hour = meant.kind === 'health' && order.entries.length === 1 && hourWritten(written)
    const note = hour ? { note: [meant.note, hour].filter(Boolean).join(', ') } : {}
    const own = day && measureOf(meant.metric ?? '')?.isState ? dayOfFigure(message) : day
    return { ...same, ...note, ...(own && { date: dayText(own) }) }
  })
  return { ...order, entries: withPartApart(entries, written) }
}

/**
 * "131 this morning, I had a tamale last night" and "no, 72.8, I had yesterday's glasses on" name the day of something else behind the figure,
 * and "no, 72.8, yesterday" its own.
 */
export function dayOfFigure(text: string): ReturnType<typeof dayNamedIn> {
  // "Am 3. Dezember" is one part.
  const parts = text.split(/(?:[,;!?]|(?<!\s\d{1,2})\.)\s+/)
  const figure = parts.findIndex((part) => amountsIn(withoutDates(part)).length > 0)
  const own = parts.filter((part, at) => figure < 0 || at <= figure || !isOfOther(part))
  return dayNamedIn(own.join(', '), today())
}

/** "But the fish on Saturday" names something else beside the day, while "but on Saturday" and "but paid on Saturday" tell that of the figure. */
const isOfOther = (part: string) =>
  metricNamed(part) === '' &&
  amountsIn(withoutDates(part)).length === 0 &&
  said(withoutDates(part)).pieces.some(({ marks, text }) => marks.size === 0 && /\p{L}{3}/u.test(text))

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

/** "5 ml of syrup at 15:50": when the next one is due hangs on it. "1 km in 4:32" has no hour, nor has "at 5:05 a km". */
const atHour =
  /(?<!\p{L})(?:at|um|gegen|a las|à|alle|às|as|a|vers)\s(\d{1,2}(?::\d{2}(?:\s?[ap]m)?|\s?h(?:\d{2})?))(?![\d:\p{L}]|\s?(?:an?|the|per|pro|je|den|por|el|par|le|al|ao|o|\/|min)(?!\p{L}))/iu
export const hourWritten = (written: string): string => atHour.exec(written)?.[1] ?? ''

const valuesIn = (text: string) =>
  [pressureIn(text) ?? amountsIn(withoutDates(text), true)].flat().map(({ value }) => value)

/** "Got 60. Frank can't do Thursday", in a language that no list knows: a model has named the day of the 60, if it is another one. */
function inItsSentence(message: string, written: string): string {
  const [own] = valuesIn(written)
  const sentences = isUnlisted(message) ? message.split(/(?<=[!?]|\p{L}\.|\d\.)\s+(?=\p{L})/u) : []
  return sentences.find((one) => valuesIn(one).some((value) => value === own)) ?? message
}

/** "Yesterday six hours at the new house and today four and a half", said in one breath: each day stands on the same side of its number. */
function ofItsDay(message: string, written: string): string {
  const [own] = valuesIn(written)
  const amounts = amountsIn(withoutDates(message), true)
  const at = amounts.findIndex(({ value }) => value === own)
  if (at < 0) return message
  // "He gave me 450, 100 are missing he gives me those on Friday": the last ones are still to come.
  const next = amounts[at + 1]
  if (next && isToCome.test(message.slice(next.start).split(/[,;.]\s/)[0]!)) return message.slice(0, next.start)
  const isBefore = dayNamedIn(message.slice(0, amounts[0]!.start), today()) !== null
  const part = isBefore
    ? message.slice(amounts[at - 1]?.end ?? 0, amounts[at]!.start)
    : message.slice(amounts[at]!.start, amounts[at + 1]?.start)
  return dayNamedIn(part, today()) ? part : message
}

/** "Lunch was 12, and yesterday 30 on petrol": that was the day of the petrol. */
function withoutOtherDays(message: string, written: string): string {
  const own = valuesIn(written)
  const isOwn = (part: string) => valuesIn(part).some((value) => own.includes(value))
  const days = message.split(eachPart).filter((part) => dayNamedIn(part, today()))
  if (days.length > 1) return ofOwnDay(message.split(eachPart), isOwn) ?? message
  const parts = message.split(/(?<=[,;.!?]\s)/)
  const first = parts.findIndex(isOwn)
  const isOther = (part: string) => valuesIn(part).length > 0 && !isOwn(part) && dayNamedIn(part, today()) !== null
  return first < 0 ? message : parts.filter((part, at) => at <= first || !isOther(part)).join('')
}

const eachPart = new RegExp(`(?<=[,;.!?]\\s)|(?<=\\s)(?=(?:${sayingOf('and')})\\s)`, 'iu')

/**
 * "92 at Aldi on Saturday, 45 for petrol yesterday and 12 for the trip": the trip was paid today. "Yesterday 45 for petrol and 12 for the trip" begins
 * with the day of both.
 */
function ofOwnDay(parts: readonly string[], isOwn: (part: string) => boolean): string | null {
  const own = parts.findIndex(isOwn)
  const isDated = (part: string) => dayNamedIn(part, today()) !== null
  if (own < 0 || isDated(parts[own]!)) return parts[own] ?? null
  const before = parts.slice(0, own).findLast(isDated) ?? ''
  const [figure] = amountsIn(withoutDates(before), true)
  const start = amountsIn(before, true).find(({ value }) => value === figure?.value)?.start
  return isDated(before.slice(0, start)) ? `${before} ${parts[own]}` : parts[own]!
}

/** "The same expense as yesterday" is one of today. */
const asBefore = /(?<!\p{L})(?:as|like|wie|como|comme|come)\s[^,;.]*/iu

/**
 * "64 together, pick-up on Sunday at 10", "22.99, comes on Friday", "71.2 kg, she wants it every Monday" and "9.50 but the fish I get on Saturday" are
 * of today.
 */
function withoutEvents(told: string): string {
  const ofToday = says(told, 'same') ? told.replace(asBefore, '') : told
  // "A ticket to go home on Sunday": yesterday is no such time.
  const message = ofToday.replace(inOrderTo, (aim) => (timesIn(aim).length > 0 ? '' : aim))
  const isEvent = (part: string) =>
    !/\d/.test(part.replace(/\d{1,2}(?::\d\d)?\s?(?:uhr|h|[ap]m)?/giu, '')) &&
    (isToCome.test(part) ||
      willDo.test(part) ||
      timesIn(part).some(({ said: { clock, every } }) => clock || every) ||
      (isElse.test(part) &&
        !says(part, 'been', 'past') &&
        isOfOther(part) &&
        timesIn(part).some(({ said }) => said.weekdays)))
  const parts = message.split(eachEvent)
  return parts.filter((part, at) => at === 0 || !isEvent(part)).join(', ')
}

const isToCome = saying('isToCome')
const willDo = saying('willDo')
const isElse = sayingFirst('soOrBut')
const eachEvent = new RegExp(`[,;]\\s|\\s(?=(?:${sayingOf('soOrBut', 'and')})\\s)`, 'iu')
const inOrderTo = new RegExp(`(?<!\\p{L})(?:${eachSayingOf('inOrderTo')})[^,;.!?]*`, 'giu')

/** The bare number that a model has written, where the message speaks of money. */
function asPaid(entry: Candidate, said: readonly Candidate[], message: string): Candidate {
  const { kind, value, unit, metric: note = '', date } = entry
  // Units of insulin, counted this morning, are no money in the evening, whatever was paid in between.
  if (kind === 'budget' || isCounted(note)) return entry
  const told = said.find((one) => one.kind === 'budget' && one.amount === value)
  // "Taxi 9 pounds", for 9 quid, is no weight.
  if (told && (!unit || unit === 'lb') && !measureOf(note)) return { ...told, note }
  const isBill = !unit && (alwaysPaid.test(note) || pricesIn(message).includes(Number(value)))
  return isBill ? { kind: 'budget', amount: Math.abs(Number(value)), currency: '', note, date } : entry
}

/** "Spent 22 on peonies", for 22 euros: many a model leaves the currency out, and it would be taken for the usual one. */
export function inMoneySaid(entry: Candidate, message: string): Candidate {
  const { kind, amount, value, currency, unit, metric } = entry
  const isBare = kind === 'budget' ? !currency : metric === 'income' && !unit
  if (!isBare) return entry
  // “31 euros on petrol, no wait, 41”
  const said = amountsIn(withNumberPutRight(message), true)
  const isThat = (one: Amount) => one.value === Number(amount ?? value)
  const paid = said.filter((one) => one.of === 'money')
  // "4 pounds a night, 3 nights": what that comes to stands nowhere, and is in pounds as well.
  const isReckoned = !said.some(isThat) && paid.every(({ unit }) => unit === paid[0]!.unit)
  const same = isReckoned ? paid[0] : paid.find(isThat)
  if (!same?.unit) return entry
  return { ...entry, ...(kind === 'budget' ? { currency: same.unit } : { unit: same.unit }) }
}

/** "My weight is 89.40" says itself what was measured, and only the model's figure looks like a price. */
const asMeasured = (entry: Candidate, said: readonly Candidate[], written: string): Candidate | undefined =>
  /^spent \d+[.,]\d\d$/.test(written)
    ? said.find(({ kind, value }) => kind === 'health' && value === entry.amount)
    : undefined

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

/** "Café €418", for "the café took 418 today", and "€12 from Ben", for "he paid me back". What a model calls spent was. */
function cameIn({ amount }: Candidate, written: string, message: string): boolean {
  if (isCalledSpent(written)) return false
  const said = message.replaceAll('’', "'")
  const there = amountsIn(said, true).find(({ value }) => value === amount)
  if (!there) return metricNamed(said) === 'income' || isReceivedUnread(said)
  const { part, start } = partAbout(said, there)
  const isEarned = readingsIn(part).some((one) => one.metric === 'income' && one.amount.start === start)
  return isEarned || isReceived(part, { start, end: start + there.end - there.start })
}

/** "Room 3 paid 170" and "room 4 170" tell not whether that was spent: what came in from room 1 comes in from them as well. */
function asLastTime({ of, ...entry }: Candidate, written: string): Candidate {
  const { kind, metric = '', value, unit, note } = entry
  const isBare = kind === 'health' && !unit && !measureOf(metric)
  const [payer = '', ...paid] = written.split(paying)
  const isPaidByThem = kind === 'budget' && paid.length > 0 && /\p{L}/u.test(payer)
  const name = isBare ? metric : note || of || ''
  const isSame = (one: LifeEntry) => (one.kind === 'budget' || one.metric === 'income') && isCalledSo(name, one.note)
  const last = isBare || isPaidByThem ? lifeLog98List().findLast(isSame) : undefined
  if (!last) return { ...entry, of }
  const sum = isBare ? { kind: 'budget', amount: value, currency: '', date: entry.date } : entry
  return last.kind === 'budget' ? { ...sum, note: name, of: isBare ? undefined : of } : asIncome({ ...sum, note: name })
}

/** "Ben paid back 12" comes from him. */
const isCalledSpent = (written: string) => spending.test(written) && !paysBack.test(written)

/** "Got a tenner tip" has no figure. */
const isReceivedUnread = (said: string): boolean =>
  amountsIn(said, true).length === 0 && said.split(eachPart).some((part) => isReceived(part, { start: 0, end: 0 }))

/**
 * "Till 312", for "312 in the till", is income. So is "30 Trinkgeld", and not that of "Pizza 12, Trinkgeld 2": there, nothing beside it has come in.
 */
export function withIncomeKept(entry: Candidate, message: string, written: string): Candidate {
  const amounts = amountsIn(withoutDates(message), true)
  const there = amounts.find(({ value }) => value === entry.amount)
  if (entry.kind !== 'budget') return entry
  if (!there) return !isCalledSpent(written) && isReceivedUnread(message) ? asIncome(entry) : entry
  if (cameIn(entry, written, message)) return asIncome(entry)
  const cameInNow = lifeLog98List().flatMap((one) =>
    one.kind === 'health' && one.metric === 'income' && isJustNow(one) ? one.value : [],
  )
  const isWithOther = amounts.some((one) => one !== there && cameInNow.includes(one.value))
  const isOfWork = amounts.length === 1 || isWithOther
  return isOfWork && isTipKept(partAbout(message, there).part, isWithOther) ? asIncome(entry) : entry
}

const asIncome = ({ amount, currency, ...about }: Candidate): Candidate => ({
  ...{ ...about, kind: 'health', metric: 'income', value: amount },
  ...(currency && { unit: currency }),
})

/** In Portuguese. "Sono 7 ore che aspetto" is Italian, and nobody's order. */
const sleptWell = new RegExp(`^(?:${sayingOf('sleep')})(?=\\s+\\d)`, 'iu')
