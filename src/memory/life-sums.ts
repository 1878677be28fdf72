import { dayInWords } from '#memory/days'
import type { LifeEntry } from '#memory/life-log'
import { convert, dimensionOf, isUnit } from '#rules/records/amounts'
import { measureOf, rounded } from '#rules/records/measures'
import { begunLarge } from '#rules/text'

/** What stands in the life log, in words and in sums. Only what is stored counts. */

/** How a language calls what is counted. */
export interface CountWords {
  /** Whose numbers and dates are written; without it English numbers, and dates in the form of the device. */
  language?: string
  /** By the key of the measure, where it isn't called by its label. */
  names: Readonly<Record<string, string>>
  /** Of one, and of several. */
  units: Readonly<Record<string, readonly [one: string, many: string]>>
  /** Between an amount and its day. */
  on: string
}

export const english: CountWords = {
  names: { budget: 'Spending' },
  units: { h: ['hour', 'hours'], mi: ['mile', 'miles'] },
  on: ' on ',
}

/** Users name what they count, also "constructor". */
const own = <T>(table: Readonly<Record<string, T>>, key: string): T | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined

const forms = new Map<string, Intl.NumberFormat>()

export function amountText(value: number, unit: string, { language = 'en-GB', units }: CountWords = english): string {
  const isPrice = /^[A-Z]{3}$/.test(unit)
  const least = isPrice && !Number.isInteger(value) ? 2 : 0
  const form = `${language} ${least}`
  const number =
    forms.get(form) ?? new Intl.NumberFormat(language, { minimumFractionDigits: least, maximumFractionDigits: 2 })
  forms.set(form, number)
  const [one, many] = own(units, unit) ?? [isPrice ? unit : unit.replace(/s$/, ''), unit]
  return [number.format(value), value === 1 ? one : many].filter(Boolean).join(' ')
}

export function metricName(metric: string, { names }: CountWords = english): string {
  return own(names, metric) ?? measureOf(metric)?.label ?? begunLarge(metric)
}

export function nameOf(entry: LifeEntry, words?: CountWords): string {
  return metricName(entry.kind === 'budget' ? 'budget' : entry.metric, words)
}

export function unitOf(entry: LifeEntry): string {
  if (entry.kind === 'budget') return entry.currency
  return entry.unit ?? measureOf(entry.metric)?.unit ?? ''
}

export const numberIn = (entry: LifeEntry): number => (entry.kind === 'budget' ? entry.amount : entry.value)

/** "Running: 10 km", "Spending: 12.5 EUR". */
export function entryText(entry: LifeEntry, words?: CountWords): string {
  return `${nameOf(entry, words)}: ${amountText(numberIn(entry), unitOf(entry), words)}`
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
export function sumsOf(entries: readonly LifeEntry[], words: CountWords = english): Sum[] {
  const groups = new Map<string, LifeEntry[]>()
  for (const entry of entries) {
    const name = nameOf(entry, words)
    const group = groups.get(name)
    if (group) group.push(entry)
    else groups.set(name, [entry])
  }
  return Array.from(groups, ([name, group]) => ({
    name,
    texts: textsOf(group, words),
    count: group.length,
    isState: isState(group[0]!),
  })).reverse()
}

const isState = (entry: LifeEntry) => entry.kind === 'health' && measureOf(entry.metric)?.isState === true

function textsOf(group: readonly LifeEntry[], words: CountWords): string[] {
  const latest = group.at(-1)!
  if (isState(latest)) {
    return [
      `${amountText(numberIn(latest), unitOf(latest), words)}${words.on}${dayInWords(latest.date, words.language)}`,
    ]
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
  return Array.from(totals, ([unit, total]) => amountText(rounded(total), unit, words))
}

const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\p{M}\p{N}]{3,}|\p{Script=Han}{2,}/gu) ?? []

/** "push-ups" and "push-up", "meditate" and "meditated": one word in two forms. */
export function speaksOf(text: string, about: string): boolean {
  const own = wordsOf(text)
  return wordsOf(about).some((word) => own.some((other) => isAlike(word, other)))
}

function isAlike(one: string, other: string): boolean {
  const [short, long] = one.length <= other.length ? [one, other] : [other, one]
  const same = Math.max(3, Math.ceil(short.length * 0.75))
  return long.startsWith(short.slice(0, same)) && long.length - short.length <= 4
}
