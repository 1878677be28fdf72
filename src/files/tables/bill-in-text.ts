import { currencyCodes, isNumber, type Notation, notationOf, numberIn, unitIn } from '#files/tables/cells'
import { asksFor, isTotal } from '#files/tables/totals'

/** A total that is more than all that stands above it comes to. */
export interface Overcharge {
  /** As it is written there. */
  stated: string
  /** What the lines above it come to, written alike. */
  sum: string
}

interface Line {
  label: string
  /** What stands at its end, such as “120,00 €”. */
  amount: string
  /** An empty line stands before it. */
  isFirst: boolean
  /** “4 chairs at £35 each”: it costs something, but how much isn't known. */
  isOpen: boolean
  /** How many there are, such as “2 x” or “1.5 h”. */
  counts: string[]
}

// “Gas 84.00” and “Tea 2.40” are no currencies.
const codes = [...currencyCodes].join('|')
const currency = String.raw`(?:[A-Z]{0,2}\p{Sc}|${codes}|RM|TL|[Ee]uros?|EURO|zł|[Kk]r\.?|Fr\.?|reais|元|円)`
const digits = String.raw`\d{1,3}(?:[ \u00A0\u202F]\d{3})+(?:[.,]\d\d)?|\d[\d.,'’]*`
const amount = new RegExp(
  String.raw`(?<![\p{L}\d.,/-])(?:${currency}\s?)?[-−]?(?:${digits})(?:,?[-–—])?(?:\s?${currency})?(?![\p{L}\d/-]|\s?%)`,
  'gu',
)

/** A bill of a letter or a mail has no columns: each line ends with what it costs. */
export function overchargeIn(text: string): Overcharge | null {
  const lines = linesIn(text)
  const totals = [...lines.entries()].filter(([, line]) => isAsking(line)).slice(-mostTotals)
  if (totals.length === 0) return null
  const notation = notationOf(lines.map((line) => line.amount)) ?? 'point'
  const rates = taxesIn(text)
  const readings = (['point', 'comma'] as const).map((way) => lines.map((line) => entryOf(line, way)))
  for (const [place, { amount: stated }] of totals) {
    const isPart = lines.slice(0, place).map(({ amount: one }) => isPrice(one, stated))
    const found = readings.map((entries) => {
      const above = marked(entries.filter((_, at) => isPart[at]))
      const { value } = entries[place]!
      return isExplained(above, value, rates) ? null : (sumBelow(above, value) ?? null)
    })
    const sum = found[notation === 'point' ? 0 : 1]!
    if (found.every((one) => one !== null)) return { stated, sum: writtenLike(stated, sum!, notation) }
  }
  return null
}

/** A bill, and no contract, whose lines may be others each month. */
export const isBill = (text: string): boolean => linesIn(text).some(isAsking)

const isAsking = ({ label, isOpen }: Line) => !isOpen && asksFor(label)

const mostTotals = 12
/** Of a line, in characters. */
const longest = 200

const linesIn = (text: string): Line[] => text.split('\n').flatMap(lineOf)

/** The last amount of a line, as long as nothing but a remark follows in brackets or in a cell. Where nothing stands before it, it belongs to the line above. */
function lineOf(line: string, place: number, all: readonly string[]): Line[] {
  if (line.length > longest) return []
  const cells = line.replace(/\s*\|\s*$/, '').split(' | ')
  const priced = cells.length > 1 ? cells.slice(0, cells.findLastIndex(isNumber) + 1).join(' | ') : line
  const bare = priced.replace(/\s*\([^()]*\)\s*$/, '').replace(/[\s.;|]+$/, '')
  const last = [...bare.matchAll(amount)].at(-1)
  if (!last || !isNumber(last[0].trim())) return []
  const isOpen = last.index + last[0].length < bare.length
  if (isOpen && !isMarked(last[0].trim())) return []
  const before = bare.slice(0, last.index).replace(/[\s:：.…_=·•|–-]+$/, '')
  const label = (/\p{L}/u.test(before) ? before : (all[place - 1] ?? '')).replace(/^[\s\d.)•*#|-]+/, '').trim()
  const isFirst = place === 0 || !all[place - 1]!.trim()
  const counts = before.replace(/^\s*\d+[.)]\s/, '').match(count) ?? []
  return /\p{L}/u.test(label) ? [{ label, amount: last[0].trim(), isFirst, isOpen, counts }] : []
}
const count = /(?<![\d.,])\d+(?:[.,]\d+)*(?![\d.,]*\s?%)/g

const isMarked = (one: string) => unitIn(one) !== '' || /[.,]\d\d(?!\d)/.test(one)

/** Among amounts with cents or a currency, a bare number is a day, a page or a customer's. */
function isPrice(written: string, stated: string): boolean {
  return !isMarked(stated) || isMarked(written)
}

interface Entry {
  value: number
  /** What else it may come to: “3 nights … 90.00” is 90 or 270. */
  more: number[]
  isOpen: boolean
  isFirst: boolean
  /** It is called one. */
  isTotal: boolean
  /** It is as much as those above it together: their sum, or by chance. */
  isSum?: boolean
}

function entryOf({ label, amount: written, isFirst, isOpen, counts }: Line, notation: Notation): Entry {
  const value = numberIn(written, notation)
  const more = [...countsIn(counts, value, notation).map((count) => value * (count - 1)), ...(isOpen ? [value] : [])]
  return { value, more, isOpen, isFirst, isTotal: isTotal([label]) || asksFor(label) }
}

/** Without what is called a sum on the way. */
function marked(lines: readonly Entry[]): Entry[] {
  const entries: Entry[] = []
  let [all, part] = [0, 0]
  for (const line of lines) {
    const { value } = line
    if (!(Math.abs(value) > 0)) continue
    if (line.isOpen) {
      if (!line.isTotal) entries.push(line)
      continue
    }
    const isSum = entries.length > 1 && [all, part].some((sum) => Math.abs(sum - value) < 0.005)
    if (!line.isTotal) entries.push({ ...line, isSum })
    ;[all, part] = isSum || line.isTotal ? [all, 0] : [all + value, part + value]
  }
  return entries
}

/** How often it may come. Where its price for each stands there as well, the amount is the product. */
function countsIn(counts: readonly string[], value: number, notation: Notation): number[] {
  const numbers = counts.map((one) => numberIn(one, notation)).filter((one) => one > 0)
  const isProduct = numbers.some((one) => numbers.some((other) => Math.abs(one * other - value) < 0.01))
  if (isProduct) return []
  const likely = numbers.filter((one) => one < 1000).slice(-2)
  // “3 helpers, 4 hours each”
  const all = likely.reduce((product, one) => product * one, 1)
  return [...new Set([likely.at(-1) ?? 1, all])].filter((one) => one > 1)
}

/** “zzgl. 19 % MwSt.”, “Service 10%”, and no discount. */
function taxesIn(text: string): number[] {
  const rates = Array.from(text.matchAll(taxed), ([, one, other]) => Number((one ?? other ?? '').replace(',', '.')))
  return [...new Set(rates)].map((rate) => rate / 100)
}
const taxed =
  /(?<!\p{L})(?:vat|gst|tax|mwst\.?|ust\.?|steuer|tva|iva|btw|moms|service|税)[^\n%\d]{0,20}(\d{1,2}(?:[.,]\d+)?)\s?%|(\d{1,2}(?:[.,]\d+)?)\s?%[^\n\d]{0,12}(?:vat|gst|tax|mwst|ust|mehrwert|tva|iva|btw|moms|service|税)/giu

const leastEntries = 2
const mostChanges = 60
const mostOpen = 10
const sumOf = (entries: readonly Entry[]) => entries.reduce((sum, { value }) => sum + value, 0)

/** Discounts and what was paid before make it less. More it may be with a tax that is only told, with “3 nights at 90.00”, or with sixty rates of 105.30. */
function isExplained(entries: readonly Entry[], stated: number, rates: readonly number[]): boolean {
  const added = entries.filter(({ isSum, isOpen }) => !isSum && !isOpen)
  if (!(stated > 0) || added.length < leastEntries) return true
  const isStated = (value: number) => Math.abs(value - stated) <= 0.01 * (entries.length + 1)
  const more = entries.flatMap((entry) => entry.more)
  const wholes = [sumOf(added), sumOf(entries.filter(({ isOpen }) => !isOpen))]
  wholes.push(more.reduce((all, one) => all + one, wholes[0]!))
  const sums = more.slice(0, mostOpen).reduce((all, one) => all.concat(all.map((sum) => sum + one)), wholes)
  if (sums.some((all) => isStated(all) || rates.some((rate) => isStated(all * (1 + rate))))) return true
  if (added.some(({ value }) => isRateOf(value, stated))) return true
  // Up to two of them are no part of it, or are taken off it. In a long list, some pair makes up any difference.
  const changes = added.flatMap(({ value }) => [value, 2 * value])
  const isLess = (one: number) => changes.some((other) => isStated(wholes[0]! - one - other))
  return stated < wholes[0]! && (changes.length > mostChanges || [0, ...changes].some(isLess))
}

function isRateOf(value: number, stated: number): boolean {
  const count = Math.round(stated / value)
  return value % 1 !== 0 && count >= leastRates && Math.abs(count * value - stated) < 0.005
}
const leastRates = 6

/** What stands above it since an empty line, or since the beginning, where that is less: a limit or a last bill may stand there as well. */
function sumBelow(entries: readonly Entry[], stated: number): number | undefined {
  const added = entries.filter(({ isSum, isOpen }) => !isSum && !isOpen)
  const starts = added.flatMap(({ isFirst }, at) => (at === 0 || isFirst ? at : []))
  const lists = starts.map((at) => added.slice(at)).filter(({ length }) => length >= leastEntries)
  return lists.map(sumOf).find((sum) => sum > 0 && sum < stated)
}

function writtenLike(stated: string, value: number, notation: Notation): string {
  const places = /[.,]\d\d(?!\d)/.test(stated) || value % 1 !== 0 ? 2 : 0
  const number = value.toLocaleString(notation === 'comma' ? 'de-DE' : 'en-US', {
    minimumFractionDigits: places,
    maximumFractionDigits: places,
    useGrouping: !/\d{4}/.test(stated),
  })
  const isSpaced = /\d\s\d/.test(stated)
  return stated.replace(/[-−]?\d(?:[\d.,'’\s]*\d)?/, isSpaced ? number.replace(/[.,](?=\d{3})/g, ' ') : number)
}
