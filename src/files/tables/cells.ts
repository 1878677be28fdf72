import { dayOf } from '#rules/time/calendar'

/** How the numbers of a table are written: "1,250.5", or "1.250,5" as half of Europe writes it. */
export type Notation = 'point' | 'comma'

/** A number with what stands around it: a currency, a unit, brackets or a late sign for what is owed. */
const written =
  /^([-+−(]?)\s*([\p{Sc}\p{L}]{0,3})\s*([-+−]?)(\d[\d.,'’\s]*)\s*(-|%|(?:(?<=[.,])[-–—]\s?)?[\p{Sc}\p{L}²³/.]{0,6})\)?$/u

interface Written {
  digits: string
  isNegative: boolean
  unit: string
}

/** In characters, with all that stands around it. */
export const longestNumber = 60

function partsOf(cell: string): Written | null {
  if (cell.length > longestNumber) return null
  const [, first = '', before = '', second = '', digits = '', behind = ''] = written.exec(cell.trim()) ?? []
  // Numbers of telephones, articles ("FL-101") and post codes count nothing.
  if (!digits || (/^0\d/.test(digits) && !/^0\d?[.,]/.test(digits)) || /^\p{L}+-\d+$/u.test(cell.trim())) return null
  const bare = digits.trim()
  // "25,-" is a price without cents.
  const isNegative = /[-−(]/.test(first + second) || (behind === '-' && /\d$/.test(bare))
  const unit = before + behind.replace(/^[-–—]\s?/, '')
  // Nobody writes an amount of billions with a plus before it.
  if (first === '+' && !unit && /^(?:\s?\d){10,}$/.test(bare)) return null
  return { digits: bare, isNegative, unit }
}

/** Days, versions and lists such as "3, 4" have the signs of a number, but not in the places where one has them. */
const forms: Readonly<Record<Notation, RegExp>> = {
  point: /^(?:\d+|(?!0)\d{1,3}(?:[,'’\s]\d{3})+|(?!0)\d{1,2}(?:,\d\d)+,\d{3})(?:\.\d*)?$/,
  comma: /^(?:\d+|(?!0)\d{1,3}(?:[.'’\s]\d{3})+)(?:,\d*)?$/,
}

/** Petrol and diesel cost so much a gallon or litre where cents have points before them. */
const isPerGallon = (digits: string, unit: string) => /[$£]/.test(unit) && /^\d\.\d\d[1-9]$/.test(digits)

/** Which of the two the cells speak for; null when all could be read either way. */
export function notationOf(cells: Iterable<string>): Notation | null {
  let balance = 0
  for (const cell of cells) {
    const { digits = '', unit = '' } = partsOf(cell) ?? {}
    // "3. Monat" only counts up.
    if (digits.endsWith('.')) continue
    const [isPoint, isComma] = [forms.point.test(digits), forms.comma.test(digits)]
    // "1.234" may be more than a thousand or little more than one. Only money has no thousandths.
    const isThousand = /[.,]/.test(digits) && /\p{Sc}|^[A-Z]{3}$/u.test(unit) && !isPerGallon(digits, unit)
    if (isPoint !== isComma) balance += isComma ? 1 : -1
    else if (isPoint && isThousand) balance += digits.includes('.') ? 1 : -1
  }
  return balance === 0 ? null : balance > 0 ? 'comma' : 'point'
}

/**
 * The same of one column that somebody has typed: where 900 has no point and all above it have one, it parts the
 * thousands. Beside "1", rates such as 1.085 are no thousands, unless one ends in a 0 that nobody would write.
 */
export function notationOfColumn(cells: readonly string[]): Notation | null {
  const numbers = cells.flatMap((cell) => partsOf(cell)?.digits ?? [])
  const grouped = numbers.filter((digits) => digits.includes('.') && forms.comma.test(digits))
  const whole = numbers.filter((digits) => /^\d+$/.test(digits))
  const isSure = whole.some(({ length }) => length > 1) || grouped.some((digits) => digits.endsWith('0'))
  const isGrouped = grouped.length > 1 && whole.length > 0 && whole.every(({ length }) => length < 4) && isSure
  return notationOf(cells) ?? (isGrouped ? 'comma' : null)
}

const withCommas = new Set(
  'bg ca cs da de el es fi fr hr hu id is it lt lv nb nl no pl pt ro ru sk sl sr sv tr uk vi'.split(' '),
)
/** Whether cents have a comma before them in this language. */
export const hasCommas = (language: string): boolean => withCommas.has(language)

/** The languages of a file and of the question about it; null where nothing tells. */
export interface Tongues {
  file: string | null
  question: string | null
}

/**
 * How a column is to be read whose numbers, all such as 1.234, leave it open: as the languages have it. Null where they
 * don't settle it, for a sum that is a thousand times too small is worse than none.
 */
export function notationIn({ file, question }: Tongues, cells: readonly string[]): Notation | null {
  const numbers = cells.flatMap((cell) => partsOf(cell)?.digits ?? [])
  const open = numbers.filter((digits) => /[.,]/.test(digits) && forms.point.test(digits) && forms.comma.test(digits))
  const told = [file, question].flatMap((language) => (language ? hasCommas(language) : []))
  if (open.length === 0) return 'point'
  if (open.some((digits) => digits.includes(','))) {
    if (told.every((one) => !one)) return 'point'
    return file && told.every(Boolean) ? 'comma' : null
  }
  const isRate = open.every((digits) => /^\d\.\d\d[1-9]$/.test(digits))
  if (told.length > 0 && told.every(Boolean))
    return isRate && numbers.some((digits) => /^\d$/.test(digits)) ? null : 'comma'
  return isRate && !told.some(Boolean) ? 'point' : null
}

/** NaN for what is no number. One that can only be read the other way is read so. */
export function numberIn(cell: string, notation: Notation): number {
  const parts = partsOf(cell)
  if (!parts) return Number.NaN
  const { digits, isNegative } = parts
  const isComma = forms[notation].test(digits) ? notation === 'comma' : notation === 'point'
  if (!forms[isComma ? 'comma' : 'point'].test(digits)) return Number.NaN
  const plain = isComma ? digits.replace(/[^\d,]/g, '').replace(',', '.') : digits.replace(/[^\d.]/g, '')
  return (isNegative ? -1 : 1) * Number(plain)
}

/** In one way of writing or the other. */
export const isNumber = (cell: string): boolean =>
  !Number.isNaN(numberIn(cell, 'point')) || !Number.isNaN(numberIn(cell, 'comma'))

export const unitIn = (cell: string): string => partsOf(cell)?.unit ?? ''

/** What the numbers of a column count, such as "€". Null when its cells count different things: then it holds words. */
export function unitOf(cells: readonly string[]): string | null {
  const all = cells.flatMap((cell) => (Number(cell) === 0 ? [] : (partsOf(cell)?.unit ?? [])))
  const units = [...new Set(all)].filter(Boolean)
  // A discount of 10% stands among prices. Among percents, a bare 90 is one of them.
  const percents = all.filter((unit) => unit === '%').length
  const isMixed = units.length > 1 || (percents > 0 && percents * 2 <= all.length)
  return isMixed ? null : (units[0] ?? '')
}

/**
 * Among bare numbers “9k”, “250 CR” and “10%” are something else than these, and no sum may take them for the same. A currency is only written now
 * and then, and so are “7.5 h” or “82 kg”, where no other unit stands there.
 */
export function oddUnitsIn(cells: readonly string[]): (cell: string) => boolean {
  const units = cells.flatMap((cell) => (Number(cell) === 0 ? [] : (partsOf(cell)?.unit ?? [])))
  const isOnlyOne = new Set(units.filter(Boolean)).size === 1
  const isUsual = (unit: string) =>
    units.filter((one) => one === unit).length * 2 > units.length || (isOnlyOne && measures.has(unit))
  const known = new Map<string, boolean>()
  return (cell) => {
    const unit = unitIn(cell)
    if (!known.has(unit)) known.set(unit, unit !== '' && !isMoney(unit) && !isUsual(unit))
    return known.get(unit)!
  }
}

const measures: ReadonlySet<string> = new Set('h hrs min km m cm kg g l ml kWh Std Std. °C °F'.split(' '))

/** As people write it behind an amount or before it. */
const money = /^(?:[A-Z]{0,2}\p{Sc}|[A-Z]{3}|Fr\.?|kr\.?|zł|Kč|Ft|lei|Rs\.?|руб\.?|元|円|원|درهم|ريال|دينار|جنيه)$/u
const isoCode = /^[A-Z]{3}$/
export const currencyCodes: ReadonlySet<string> = new Set([...Intl.supportedValuesOf('currency'), 'RMB'])
export const isMoney = (unit: string): boolean => money.test(unit) && (!isoCode.test(unit) || currencyCodes.has(unit))

/** "EUR" or "€" in a column of its own, for the amounts beside it. */
export const isCurrency = (cell: string): boolean => currencyCodes.has(cell.toUpperCase()) || /^\p{Sc}$/u.test(cell)

type DayOrder = 'day first' | 'month first'

const dated = /^(\d{1,4})([-./])(\d{1,2})\2(\d{2,4})(?:[ T]\d{1,2}:\d{2}.*)?$/

/** Null when nothing tells whether 3/4 is in March or in April. */
export function dayOrderOf(cells: Iterable<string>): DayOrder | null {
  let hasBoth = false
  for (const cell of cells) {
    const [, first = '', sign, second] = dated.exec(cell) ?? []
    if (!first) continue
    if (first.length === 4 || sign === '.') return 'day first'
    if (Number(first) > 12) return 'day first'
    if (Number(second) > 12) return 'month first'
    hasBoth = true
  }
  return hasBoth ? null : 'day first'
}

/** As "2026-03-14"; empty for what is no day. */
export function dayIn(cell: string, order: DayOrder): string {
  const [, first = '', , second = '', last = ''] = dated.exec(cell) ?? []
  if (!first) return ''
  const two = (part: string) => part.padStart(2, '0')
  const year = last.length === 2 ? `20${last}` : last
  const [day, month] = order === 'day first' ? [first, second] : [second, first]
  const text = first.length === 4 ? `${first}-${two(second)}-${two(last)}` : `${year}-${two(month)}-${two(day)}`
  return dayOf(text) ? text : ''
}
