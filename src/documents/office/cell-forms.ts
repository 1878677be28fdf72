import { dayCalls, givesDay } from '#documents/office/formula-days'
import { dayIn, isMoney, type Notation, numberIn, unitOf } from '#files/tables/cells'

/** A cell with the form in which its number is shown. */
export interface Formed {
  v?: unknown
  f?: string
  format?: string
}

/** What a column holds, as its name and its cells tell. */
export interface ColumnKind {
  notation: Notation
  /** Null when nothing tells whether 3/4 is in March or in April. */
  days: Parameters<typeof dayIn>[1] | null
  /** Its first row. */
  name: string
  /** Something is worked out of it, or may be. */
  isCounted: boolean
}

const percent = /^[-+−]?\d[\d.,]*\s?%$/
/** Their digits are dialled or copied, never counted. */
const dialled =
  /(?<!\p{L})(?:tel(?:\.|[eé]f\p{L}*|[eé]ph\p{L}*)?|(?:tele|mobile ?)?phones?(?: numbers?)?|mobile|handy\p{L}*|m[oó]vil|celular|cellulare|portable|fax|whatsapp|iban)(?!\p{L})|telefon|电话|手机/iu
const numbered =
  /(?<!\p{L})(?:zip|post(?:al)? ?codes?|c[oó]digo postal|code postal|plz|cep|ids?|no|nr|n[º°]|isbn|ean|sku|year|jahr|año|année|anno|ano)(?!\p{L})|^cap$|postleitzahl|nummer|邮编|编号/iu

/** A spreadsheet keeps no more digits than these. */
const mostDigits = 15
const longestCode = 11

/**
 * Numbers as numbers, days as days and hours as hours, or nothing could be worked out with them. What they count goes into
 * their form, and each looks as it was written.
 */
export function cellOf(text: string, { notation, days, name, isCounted }: ColumnKind): Formed | string {
  const digits = text.replace(/\D/g, '').length
  // A column "Mobile" may count visitors, too.
  if (dialled.test(name) && digits > 6 && !/[.,]/.test(text)) return text
  // Else nothing could be worked out with it.
  if (isCounted && /^[-–—]$/.test(text)) return ''
  const time = dayOf(text, days) ?? hourOf(text)
  if (time) return time
  const counted = isCounted ? /^([-+−]?\d[\d.,'’\s]*?)\s?(\p{L}[\p{L}²³/.]{0,14})$/u.exec(text) : null
  const number = numberIn(counted?.[1] ?? text, notation)
  if (Number.isNaN(number) || digits > mostDigits) return text
  if (percent.test(text)) {
    const share = number / 100
    return { v: Number(share.toPrecision(12)), format: Number.isInteger(number) ? '0%' : '0.0#%' }
  }
  const unit = counted?.[2] ?? unitOf([text]) ?? ''
  if (!unit) {
    if (!numbered.test(name) || !/^\d+$/.test(text)) return { v: number }
    return digits > longestCode ? text : { v: number, format: '0' }
  }
  if (!isMoney(unit)) return counted ? { v: number, format: `${placesOf(number)}\\ "${unit}"` } : text
  const hasCents = /[.,]\d{1,2}(?!\d)/.test(text) || !Number.isInteger(number)
  const amount = hasCents ? '#,##0.00' : '#,##0'
  const isBefore = !/^[-+−(]?\s*\d/.test(text)
  const sign = `"${unit}"`
  return {
    v: number,
    format: isBefore ? `${sign}${/^[A-Z]{3}$/.test(unit) ? '\\ ' : ''}${amount}` : `${amount}\\ ${sign}`,
  }
}

function placesOf(number: number): string {
  const places = /\.(\d+)$/.exec(String(number))?.[1]?.length ?? 0
  return places > 0 ? `#,##0.${'0'.repeat(places)}` : '#,##0'
}

const dayMs = 86_400_000

function dayOf(text: string, order: ColumnKind['days']): Formed | null {
  const [, first = '', sign = '', second = '', last = ''] = /^(\d{1,4})([-./])(\d{1,2})\2(\d{2,4})$/.exec(text) ?? []
  const day = first && order ? dayIn(text, order) : ''
  // Before it, Excel's calendar has a day that never was.
  if (day < '1901') return null
  const isShort = first.length === 1 || second.length === 1 || last.length === 1
  const part = (letter: string, { length }: string) => letter.repeat(isShort && letter !== 'y' ? 1 : length)
  const parts =
    first.length === 4
      ? [part('y', first), part('m', second), part('d', last)]
      : order === 'day first'
        ? [part('d', first), part('m', second), part('y', last)]
        : [part('m', first), part('d', second), part('y', last)]
  return { v: Date.parse(day) / dayMs + 25_569, format: parts.join(sign) }
}

function hourOf(text: string): Formed | null {
  const [, hours = '', minutes, half = ''] = /^([01]?\d|2[0-3]):([0-5]\d)(?:\s?([ap])\.?m\.?)?$/i.exec(text) ?? []
  if (!hours || (half && Number(hours) > 12)) return null
  const whole = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours)
  const format = `${'h'.repeat(hours.length)}:mm${half && ' AM/PM'}`
  return { v: (whole * 60 + Number(minutes)) / 1440, format }
}

/** What a cell shows, for the labels of a chart. */
export function shownText(value: unknown, cell: Formed | string | undefined): string {
  const format = typeof cell === 'object' ? (cell.format ?? '') : ''
  const kind = format && typeof value === 'number' ? kindOf(format) : 'plain'
  // How long something took can be drawn, when it was can't.
  if ((kind !== 'day' && kind !== 'hour') || format.startsWith('[')) return String(value ?? '')
  const time = new Date(Math.round((Number(value) - 25_569) * 1440) * 60_000).toISOString()
  if (kind === 'hour') return time.slice(11, 16)
  const [year = '', month = '', day = ''] = time.slice(0, 10).split('-')
  const parts: Readonly<Record<string, string>> = { y: year, m: month, d: day }
  return format.replace(/y+|m+|d+/g, ({ 0: letter = '', length }) =>
    length === 1 ? String(Number(parts[letter])) : parts[letter]!.slice(-length),
  )
}

type Kind = 'money' | 'unit' | 'day' | 'hour' | 'share' | 'plain'

function kindOf(format: string): Kind {
  const unit = /"([^"]*)"/.exec(format)?.[1]
  if (unit !== undefined) return isMoney(unit) ? 'money' : 'unit'
  return format.includes('%') ? 'share' : /h/.test(format) ? 'hour' : /d/.test(format) ? 'day' : 'plain'
}

/** It says what its own number is, and nothing of its neighbours. */
export const isOwn = (format: string | undefined): boolean =>
  format !== undefined && format !== '' && !['money', 'plain'].includes(kindOf(format))

const withCents = (format: string) => format.replace(/#,##0(?!\.)/, '#,##0.00')
const ratio = /^=\s*\$?([A-Z]{1,2})\$?(\d+)\s*\/\s*\$?([A-Z]{1,2})\$?(\d+)\s*$/

const growth =
  /^=\s*(?:\(\s*(\$?[A-Z]{1,2}\$?\d+)\s*-\s*(\$?[A-Z]{1,2}\$?\d+)\s*\)\s*\/\s*(?:\1|\2)|\$?[A-Z]{1,2}\$?\d+\s*\/\s*\$?[A-Z]{1,2}\$?\d+\s*-\s*1)\s*$/

/** What a formula gives is of the kind that it is worked out of. An amount in relation to another is a share of it. */
export function formatOfFormula(
  formula: string,
  value: unknown,
  formatAt: (column: string, row: number) => string | undefined,
): string | undefined {
  if (/^=\s*COUNTA?\([^()]*\)\s*$/i.test(formula)) return '0'
  if (typeof value === 'boolean') return undefined
  if (growth.test(formula)) return '0.0%'
  const isDay = givesDay(formula)
  if (isDay === false) return '0'
  const [, left = '', top, right = '', bottom] = ratio.exec(formula) ?? []
  const parts = [formatAt(left, Number(top)), formatAt(right, Number(bottom))]
  if (parts.every((format) => format && kindOf(format) === 'money') && Math.abs(Number(value)) <= 2) return '0.0%'
  const read = Array.from(
    formula.matchAll(/(?<![\w!'$])\$?([A-Z]{1,2})\$?(\d+)/g),
    ([, column = '', row]) => formatAt(column, Number(row)) ?? '',
  )
  const of = (kind: Kind) => read.filter((format) => format && kindOf(format) === kind)
  if (isDay) return of('day')[0] ?? usualDay
  const bare = formula.replace(/"[^"]*"/g, '')
  if (!/[*/^]/.test(bare)) {
    const [days, hours, units] = [of('day'), of('hour'), of('unit')]
    // From one day to another it's so many days.
    const count = days.length + (bare.match(dayCalls)?.length ?? 0)
    if (days.length > 0) return count > 1 && bare.includes('-') ? '0' : days[0]
    if (hours.length > 0) return '[h]:mm'
    const [unit] = units
    const signs = new Set(units.map((format) => /"[^"]*"/.exec(format)![0]))
    if (unit && signs.size === 1) return Number.isInteger(value) ? unit : withCents(unit)
  }
  const format = of('money')[0] ?? of('plain')[0]
  return format && !Number.isInteger(value) ? withCents(format) : format
}

/** Each Excel shows it as its own language writes days. */
export const usualDay = 'day'

const isYear = (value: unknown) => Number.isInteger(value) && Number(value) >= 1900 && Number(value) <= 2100

/** How the numbers of a column are shown that say nothing of it themselves: as most of their neighbours, else by their size. */
export function usualFormat(given: readonly (string | undefined)[], values: readonly unknown[]): string | undefined {
  const counts = new Map<string, number>()
  for (const format of given)
    if (format && format !== '0' && !isOwn(format)) counts.set(format, (counts.get(format) ?? 0) + 1)
  const [most] = [...counts].sort(([, one], [, other]) => other - one)
  const numbers = values.filter((value) => typeof value === 'number')
  const hasCents = numbers.some((value) => !Number.isInteger(value))
  if (most) return hasCents ? withCents(most[0]) : most[0]
  if (hasCents) return '#,##0.00'
  return numbers.some((value) => Math.abs(value) >= 1000) && !numbers.every(isYear) ? '#,##0' : undefined
}
