import { type Notation, numberIn, unitOf } from '#files/tables/cells'

/** A cell with the form in which its number is shown. */
export interface Formed {
  v?: unknown
  f?: string
  format?: string
}

const percent = /^[-+−]?\d[\d.,]*\s?%$/
const currency = /^(?:\p{Sc}|[A-Z]{3}|Fr\.?|kr|zł|Kč|Ft|lei|руб\.?|₽)$/u
const isoCode = /^[A-Z]{3}$/

/** Numbers as numbers, or nothing could be worked out with them. What they count goes into their form. */
export function cellOf(text: string, notation: Notation): Formed | string {
  const number = numberIn(text, notation)
  if (Number.isNaN(number)) return text
  if (percent.test(text)) {
    const share = number / 100
    return { v: Number(share.toPrecision(12)), format: Number.isInteger(number) ? '0%' : '0.0#%' }
  }
  const unit = unitOf([text]) ?? ''
  if (!unit) return { v: number }
  if (!currency.test(unit)) return text
  const hasCents = /[.,]\d{1,2}(?!\d)/.test(text) || !Number.isInteger(number)
  const amount = hasCents ? '#,##0.00' : '#,##0'
  const isBefore = !/^[-+−(]?\s*\d/.test(text)
  const sign = `"${unit}"`
  return { v: number, format: isBefore ? `${sign}${isoCode.test(unit) ? '\\ ' : ''}${amount}` : `${amount}\\ ${sign}` }
}

const withCents = (format: string) => format.replace(/#,##0(?!\.)/, '#,##0.00')
const ratio = /^=\s*\$?([A-Z]{1,2})\$?(\d+)\s*\/\s*\$?([A-Z]{1,2})\$?(\d+)\s*$/

/** What a formula gives is of the kind that it is worked out of. An amount in relation to another is a share of it. */
export function formatOfFormula(
  formula: string,
  value: unknown,
  formatAt: (column: string, row: number) => string | undefined,
): string | undefined {
  const [, left = '', top, right = '', bottom] = ratio.exec(formula) ?? []
  const parts = [formatAt(left, Number(top)), formatAt(right, Number(bottom))]
  if (parts.every((format) => format?.includes('"')) && Math.abs(Number(value)) <= 2) return '0.0%'
  const read = Array.from(formula.matchAll(/(?<![\w!'$])\$?([A-Z]{1,2})\$?(\d+)/g), ([, column = '', row]) =>
    formatAt(column, Number(row)),
  )
  const format = read.find((one) => one && !one.includes('%'))
  return format && !Number.isInteger(value) ? withCents(format) : format
}

const isYear = (value: unknown) => Number.isInteger(value) && Number(value) >= 1900 && Number(value) <= 2100

/** How the numbers of a column are shown that say nothing of it themselves: as most of their neighbours, else by their size. */
export function usualFormat(given: readonly (string | undefined)[], values: readonly unknown[]): string | undefined {
  const counts = new Map<string, number>()
  for (const format of given) if (format && !format.includes('%')) counts.set(format, (counts.get(format) ?? 0) + 1)
  const [most] = [...counts].sort(([, one], [, other]) => other - one)
  const numbers = values.filter((value) => typeof value === 'number')
  const hasCents = numbers.some((value) => !Number.isInteger(value))
  if (most) return hasCents ? withCents(most[0]) : most[0]
  if (hasCents) return '#,##0.00'
  return numbers.some((value) => Math.abs(value) >= 1000) && !numbers.every(isYear) ? '#,##0' : undefined
}

const names: Readonly<Record<string, string>> = {
  ...{
    SUMME: 'SUM',
    MITTELWERT: 'AVERAGE',
    WENN: 'IF',
    ANZAHL: 'COUNT',
    ANZAHL2: 'COUNTA',
    RUNDEN: 'ROUND',
    RMZ: 'PMT',
  },
  ...{ SUMA: 'SUM', PROMEDIO: 'AVERAGE', SI: 'IF', CONTAR: 'COUNT', REDONDEAR: 'ROUND', PAGO: 'PMT' },
  ...{
    SOMME: 'SUM',
    MOYENNE: 'AVERAGE',
    NB: 'COUNT',
    ARRONDI: 'ROUND',
    VPM: 'PMT',
    SOMMA: 'SUM',
    MEDIA: 'AVERAGE',
    SE: 'IF',
  },
}

/**
 * A formula as the file has it, whatever the language of Excel that its writer had in mind. A sum over the rows above often
 * takes in the cell that it stands in.
 */
export function formulaAt(text: string, column: string, row: number): string {
  const pieces = text.split(/("(?:[^"]|"")*")/)
  const known = pieces.map((piece, place) =>
    place % 2 === 1
      ? piece
      : piece
          .replace(/(?<!\p{L})\p{L}+\d?(?=\()/gu, (name) => names[name.toUpperCase()] ?? name)
          .replaceAll(';', ',')
          .replace(/(?<![\d.])(\d+(?:\.\d+)?)\s?%(?=\s*(?:$|[-+*/),<>=]))/g, (_, share) =>
            String(Number((share / 100).toPrecision(12))),
          )
          .replace(/(?<![\w!'])([A-Z]{1,2})(\d+):([A-Z]{1,2})(\d+)/g, (range, left, top, right, bottom) =>
            left === right && left === column && Number(top) < row && Number(bottom) === row
              ? `${left}${top}:${right}${row - 1}`
              : range,
          ),
  )
  return known.join('')
}

const sheetName = /'((?:[^']|''){1,60})'!|(?<![\p{L}\p{N}_.$'])([\p{L}_][\p{L}\p{N}_.]*)!/gu

/** The formula with the names that its sheets really have: models call them otherwise, or by their places. */
export function withSheets(formula: string, sheets: readonly string[]): string {
  return formula.replace(sheetName, (whole, quoted?: string, bare = '') => {
    const name = (quoted?.replaceAll("''", "'") ?? bare).toLowerCase()
    const place = Number(/^(?:sheet|tabelle|hoja|feuil|工作表)\s?(\d)$/.exec(name)?.[1]) - 1
    const own = sheets.find((one) => one.toLowerCase() === name) ?? sheets[place]
    if (!own) return whole
    return /^[A-Za-z_]\w*$/.test(own) && !/^[a-z]{1,3}\d+$/i.test(own) ? `${own}!` : `'${own.replaceAll("'", "''")}'!`
  })
}

/** A sheet that a formula reads and nobody has written: Excel would ask for its file. */
export function missingSheet(formula: string, sheets: readonly string[]): string | undefined {
  const named = Array.from(
    formula.replace(/"[^"]*"/g, '').matchAll(sheetName),
    ([, quoted, bare]) => quoted ?? bare ?? '',
  )
  return named.find((name) => !sheets.includes(name.replaceAll("''", "'")))
}
