import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { dayFor } from '#memory/log/days'
import type { LifeEntry } from '#memory/log/life-log'
import { memorySays } from '#memory/says'
import { convert, type Dimension, dimensionOf, isUnit } from '#rules/records/amounts'
import { measureOf, moneyMeasures, rounded } from '#rules/records/measures'
import { begunLarge } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import { remembered } from '#rules/worked-out-once'
import { saying } from '#wishes/patterns'

/** What stands in the life log, in words and in sums. Only what is stored counts. */

/** Each number is written as people write it who have `said` this, and so is what it counts. */
export function amountText(value: number, unit: string, said = ''): string {
  const minutes = Math.round(value * 60)
  if (/^(?:h|hours)$/.test(unit) && minutes % 30 !== 0) return spanText(minutes, said)
  const isPrice = /^[A-Z]{3}$/.test(unit)
  const least = isPrice && !Number.isInteger(value) ? 2 : 0
  const name = isPrice || value !== 1 ? unit : unit.replace(/s$/, '')
  const counted = memorySays(said)('log.unit', { unit, count: value, name })
  // “9,000원”, but “3 km”
  const blank = /^\p{Script=Hangul}/u.test(counted) ? '' : ' '
  return [formOf(`${localeOf(said)} ${least}`).format(value), counted].filter(Boolean).join(blank)
}

/** "8 hours 10 minutes": nobody says 8.17 hours, and everybody 7.5. */
function spanText(minutes: number, said: string): string {
  const parts = [['hour', Math.floor(minutes / 60)] as const, ['minute', minutes % 60] as const]
  const text = ([unit, count]: (typeof parts)[number]) =>
    new Intl.NumberFormat(localeOf(said), { style: 'unit', unit, unitDisplay: 'long' }).format(count)
  return parts
    .filter(([, count]) => count > 0)
    .map(text)
    .join(' ')
}

const formOf = remembered((form) => {
  const [language, least] = form.split(' ')
  return new Intl.NumberFormat(language, { minimumFractionDigits: Number(least), maximumFractionDigits: 2 })
})

export const metricName = (metric: string, said = ''): string =>
  memorySays(said)('log.measure', { metric, name: measureOf(metric)?.label ?? begunLarge(metric) })

export function nameOf(entry: LifeEntry, said?: string): string {
  const name = metricName(entry.kind === 'budget' ? 'budget' : entry.metric, said)
  return entry.of ? `${name} (${entry.of})` : name
}

export function unitOf(entry: LifeEntry): string {
  if (entry.kind === 'budget') return entry.currency
  return entry.unit ?? measureOf(entry.metric)?.unit ?? ''
}

export const numberIn = (entry: LifeEntry): number => (entry.kind === 'budget' ? entry.amount : entry.value)

/** "Running: 10 km", "Spending: 12.5 EUR". */
export function entryText(entry: LifeEntry, said?: string): string {
  return `${nameOf(entry, said)}: ${amountOf(entry, said)}`
}

/** For whoever is to say that it is theirs. */
export const logToRead = (entries: readonly LifeEntry[]): { title: string; texts: string[] }[] =>
  entries.length > 0 ? [{ title: 'Log', texts: entries.map((one) => `${one.date} · ${entryNamed(one)}`) }] : []

/** "Spending: 4.50 GBP (coffee)", "Blood pressure: 118/70 mmHg (lying)": the name alone says nothing there. */
export function entryNamed(entry: LifeEntry, said?: string): string {
  const isTold = entry.kind === 'budget' || [...moneyMeasures, 'pressure'].includes(entry.metric)
  return entryText(entry, said) + (isTold && noteOf(entry) ? ` (${noteOf(entry)})` : '')
}

/** "128/84 mmHg": the lower number of a blood pressure stands in its note. */
export function amountOf(entry: LifeEntry, said?: string): string {
  const amount = amountText(numberIn(entry), unitOf(entry), said)
  const [both] = pressureOf(entry)
  return both ? amount.replace(String(numberIn(entry)), both) : amount
}

/** What is still to be told beside its amount. */
export function noteOf(entry: LifeEntry): string {
  const [both, rest = ''] = pressureOf(entry)
  return both ? rest : entry.note
}

/** Of a blood pressure */
export function lowerOf(entry: LifeEntry): number | null {
  const [both] = pressureOf(entry)
  return both ? Number(both.replace(/.*\//, '')) : null
}

/** "118/70", and "lying" of “118/70, lying” */
function pressureOf(entry: LifeEntry): string[] {
  const isPressure = entry.kind === 'health' && entry.metric === 'pressure'
  return (isPressure && /^(\d+\/\d+)(?:, (.*))?$/.exec(entry.note)?.slice(1)) || []
}

interface Sum {
  name: string
  /** Each with its unit: running is counted in kilometres and in minutes. */
  texts: string[]
  count: number
  /** It tells how something stands, and on which day. */
  isState: boolean
}

/** One for each thing that is counted, in the order of their latest entries. */
export function sumsOf(entries: readonly LifeEntry[], said = '', isDated = true): Sum[] {
  const groups = new Map<string, LifeEntry[]>()
  for (const entry of entries) {
    const name = nameOf(entry, said)
    const group = groups.get(name)
    if (group) group.push(entry)
    else groups.set(name, [entry])
  }
  return Array.from(groups, ([name, group]) => ({
    name,
    texts: textsOf(group, said, isDated),
    count: group.length,
    isState: stands(group),
  })).reverse()
}

/** Two temperatures make no sum, and two heights or readings of a meter neither: in any language, the unit tells most of them. */
export function isState(entry: LifeEntry): boolean {
  if (entry.kind !== 'health') return false
  const unit = unitOf(entry)
  const isOfBody = standingUnits.includes(unit) || standingKinds.includes(dimensionOf(unit))
  return measureOf(entry.metric)?.isState ?? (isOfBody || standing.test(entry.metric))
}
const standingUnits = ['/ 10', 'mmHg']
const standingKinds: readonly Dimension[] = ['celsius', 'fahrenheit', 'sugar', 'beats']
const standing = saying('standing')

/** "Waga 61 kg", and a week later 60.5: by whatever name, nobody buys flour so. */
function areWeighed(group: readonly LifeEntry[]): boolean {
  const isOfWeight = group.every((one) => one.kind === 'health' && dimensionOf(unitOf(one)) === 'weight')
  const weights = isOfWeight ? group.map((one) => convert(numberIn(one), unitOf(one), 'kg')) : []
  const [least, most] = [Math.min(...weights), Math.max(...weights)]
  return weights.length > 1 && least >= 30 && most <= 250 && most <= 1.1 * least
}

/** "Gas 48213", and 48377 two days later: whatever its name, a meter only ever goes on a little, while 2000 and 2050 calories are eaten. */
function areRead(group: readonly LifeEntry[]): boolean {
  const isOfMeter = group.every((one) => one.kind === 'health' && !measureOf(one.metric))
  const readings = isOfMeter ? group.map(numberIn) : []
  const [first = 0, last = 0] = [readings[0], readings.at(-1)]
  const goOn = readings.every((reading, at) => reading >= (readings[at - 1] ?? 1000))
  return goOn && last > first && last <= 1.01 * first
}

const stands = (group: readonly LifeEntry[]): boolean => isState(group.at(-1)!) || areWeighed(group) || areRead(group)

/** Each with its unit, as far as they can be added up. How something stands has its day, unless the question was of one. */
export function textsOf(group: readonly LifeEntry[], said: string, isDated = true): string[] {
  const latest = group.at(-1)!
  if (stands(group)) {
    // "What was my sugar yesterday morning?": none of them is the one of that day.
    const isPast = !isDated && latest.date < dayText(partsIn(Date.now(), userZone()))
    if (isPast) return [...new Set(group.map((entry) => amountOf(entry, said)))]
    const what = amountOf(latest, said)
    const now = isDated ? memorySays(said)('log.on', { what, day: dayFor(said, latest.date) }) : what
    return [now + changeUntil(latest, group, said)]
  }
  const totals = new Map<string, number>()
  for (const entry of group) {
    const unit = unitOf(entry)
    // Miles and kilometres are one distance, told in the unit that came first.
    const same = [...totals.keys()].find(
      (one) => one === unit || (isUnit(one) && dimensionOf(one) === dimensionOf(unit)),
    )
    const into = same ?? unit
    totals.set(into, (totals.get(into) ?? 0) + (into === unit ? numberIn(entry) : convert(numberIn(entry), unit, into)))
  }
  return Array.from(totals, ([unit, total]) => amountText(rounded(total), unit, said))
}

/** Whoever asks how they stand wants to know how far they have come: " (−2 kg since Dec 5)". */
function changeUntil(latest: LifeEntry, group: readonly LifeEntry[], said: string): string {
  const unit = unitOf(latest)
  const first = group.find((entry) => unitOf(entry) === unit)!
  const change = rounded(numberIn(latest) - numberIn(first))
  if (change === 0 || first.date === latest.date || lowerOf(latest) !== null) return ''
  const amount = `${change > 0 ? '+' : '−'}${amountText(Math.abs(change), unit.replace(/^\/.*/, ''), said)}`
  return ` (${memorySays(said)('log.since', { amount, day: dayFor(said, first.date) })})`
}

const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\p{M}\p{N}]{3,}|\p{Script=Han}{2,}/gu) ?? []

/** "push-ups" and "push-up", "meditate" and "meditated": one word in two forms. */
export const speaksOf = (text: string, about: string): boolean => sharedWords(about, text) > 0

/** How many words of a name a text has. */
export function sharedWords(name: string, text: string): number {
  const there = wordsOf(text)
  return wordsOf(name).filter((word) => there.some((other) => isAlike(word, other))).length
}

/** "Room 3", as "room 1" is: all of its words, and only their numbers differ. */
export const isCalledSo = (name: string, text: string): boolean => {
  const [words, others] = [name, text].map((one) => one.replace(smallNumbers, ' ')) as [string, string]
  return wordsOf(words).length > 0 && sharedWords(words, others) === wordsOf(words).length
}

/** The same of small numbers that stand in a name: "hive 3" is none of "hive 5". */
export function sharedNumbers(name: string, text: string): number {
  const there: readonly string[] = text.match(smallNumbers) ?? []
  return (name.match(smallNumbers) ?? []).filter((number) => there.includes(number)).length
}
const smallNumbers = /(?<![\p{L}\d]|\d[.,:])\d{1,2}(?![\d:%]|[.,]\d)/gu

function isAlike(one: string, other: string): boolean {
  const [short, long] = one.length <= other.length ? [one, other] : [other, one]
  const same = Math.max(3, Math.ceil(short.length * 0.75))
  return long.startsWith(short.slice(0, same)) && long.length - short.length <= 4
}
