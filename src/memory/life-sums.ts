import { dayInWords } from '#memory/days'
import type { LifeEntry } from '#memory/life-log'
import { convert, dimensionOf, isUnit } from '#rules/records/amounts'
import { LIFE98_METRICS, measureOf, rounded } from '#rules/records/measures'
import { begunLarge } from '#rules/text'
import type { Period } from '#rules/time/periods'

/** What stands in the life log, in words and in sums. Only what is stored counts. */

const numbers = new Intl.NumberFormat('en-GB', { maximumFractionDigits: 2 })

const longUnits: Readonly<Record<string, string>> = { h: 'hours', mi: 'miles' }

const prices = new Intl.NumberFormat('en-GB', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

function amountText(value: number, unit: string): string {
  if (/^[A-Z]{3}$/.test(unit)) return `${(Number.isInteger(value) ? numbers : prices).format(value)} ${unit}`
  const name = longUnits[unit] ?? unit
  const isOne = value === 1 && name.endsWith('s')
  return [numbers.format(value), isOne ? name.slice(0, -1) : name].filter(Boolean).join(' ')
}

export function nameOf(entry: LifeEntry): string {
  if (entry.kind === 'budget') return 'Spending'
  return measureOf(entry.metric)?.label ?? begunLarge(entry.metric)
}

export function unitOf(entry: LifeEntry): string {
  if (entry.kind === 'budget') return entry.currency
  return entry.unit ?? measureOf(entry.metric)?.unit ?? ''
}

export const numberIn = (entry: LifeEntry): number => (entry.kind === 'budget' ? entry.amount : entry.value)

/** "Running: 10 km", "Spending: 12.5 EUR". */
export function entryText(entry: LifeEntry): string {
  return `${nameOf(entry)}: ${amountText(numberIn(entry), unitOf(entry))}`
}

interface Sum {
  name: string
  /** Each with its unit: running is counted in kilometres and in minutes. */
  texts: string[]
  count: number
}

/** One for each thing that is counted, in the order of their latest entries. */
export function sumsOf(entries: readonly LifeEntry[]): Sum[] {
  const groups = new Map<string, LifeEntry[]>()
  for (const entry of entries) {
    const group = groups.get(nameOf(entry))
    if (group) group.push(entry)
    else groups.set(nameOf(entry), [entry])
  }
  return Array.from(groups, ([name, group]) => ({ name, texts: textsOf(group), count: group.length })).reverse()
}

function textsOf(group: readonly LifeEntry[]): string[] {
  const latest = group.at(-1)!
  const measure = latest.kind === 'health' ? measureOf(latest.metric) : undefined
  if (measure?.isState) return [`${amountText(numberIn(latest), unitOf(latest))} on ${dayInWords(latest.date)}`]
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
  return Array.from(totals, ([unit, total]) => amountText(rounded(total), unit))
}

export interface LifeQuestion {
  /** A key of the measures, "budget", or nothing for what has no measure. */
  metric: string
  /** Further words that tell what is meant, as in "on food". */
  about: string
  period: Period | null
  /** Not the sum, but the largest or the middle of them. */
  how?: 'most' | 'average'
}

const mostLines = 7

/** The answer, with the entries that it was counted from. */
export function answerFrom(entries: readonly LifeEntry[], { metric, about, period, how }: LifeQuestion): string {
  const inTime = entries.filter(({ date }) => !period || (date >= period.from && date <= period.to))
  const when = period ? ` ${period.name}` : ''
  const name = metric === 'budget' ? 'Spending' : (LIFE98_METRICS.get(metric)?.label ?? begunLarge(about))
  const all = inTime.filter((entry) => isMeant(entry, metric, about))
  const narrow = metric && about ? all.filter((entry) => speaksOf(entry.note, about)) : []
  const found = narrow.length > 0 ? narrow : all
  if (found.length === 0) {
    return `Nothing is logged for ${name.toLowerCase()}${when}. Say it with its number and “log it”, and I keep count.`
  }
  if (how) return `${name}${when}: ${how === 'most' ? mostOf(found) : averageOf(found)}.`
  const lines = sumsOf(found).map(({ name, texts, count }) => {
    const of = narrow.length > 0 ? ` (${about})` : ''
    const day =
      found[0]!.date === period?.from && found[0]!.date === period.to ? '' : ` on ${dayInWords(found[0]!.date)}`
    // How something stands names its own day.
    const from = texts[0]!.includes(' on ') ? '' : count > 1 ? `, from ${count} entries` : day
    return `${name}${of}${when}: ${texts.join(' and ')}${from}.`
  })
  const each = found.length > 1 ? found.slice(-mostLines).toReversed() : []
  const rows = each.map((entry) => {
    const amount = amountText(numberIn(entry), unitOf(entry))
    return `- ${dayInWords(entry.date)}: ${amount}${entry.note && ` — ${entry.note}`}`
  })
  const left = found.length - rows.length
  const more = rows.length > 0 && left > 0 ? [`…and ${left} more in Settings under Budget & health.`] : []
  const missing =
    metric === 'budget' && about && narrow.length === 0 ? [`No entry speaks of “${about}”. All together:`] : []
  return [...missing, ...lines, ...rows, ...more].join('\n')
}

/** Of those that are counted like the latest. */
function alikeOf(found: readonly LifeEntry[]): LifeEntry[] {
  const unit = unitOf(found.at(-1)!)
  return found.filter((entry) => unitOf(entry) === unit)
}

function mostOf(found: readonly LifeEntry[]): string {
  const most = alikeOf(found).reduce((one, other) => (numberIn(other) > numberIn(one) ? other : one))
  return `${amountText(numberIn(most), unitOf(most))} on ${dayInWords(most.date)} is the most`
}

function averageOf(found: readonly LifeEntry[]): string {
  const alike = alikeOf(found)
  const sum = alike.reduce((total, entry) => total + numberIn(entry), 0)
  return `${amountText(rounded(sum / alike.length), unitOf(alike[0]!))} on average, from ${alike.length} ${alike.length === 1 ? 'entry' : 'entries'}`
}

function isMeant(entry: LifeEntry, metric: string, about: string): boolean {
  if (metric) return entry.kind === 'budget' ? metric === 'budget' : entry.metric === metric
  return entry.kind === 'health' && !measureOf(entry.metric) && speaksOf(entry.metric, about)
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
