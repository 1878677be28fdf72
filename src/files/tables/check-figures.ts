import { isTotalIn, leftOutAsSums, sumsAmong } from '#files/tables/totals'
import { fill, type Values } from '#rules/language/fill'
import { safely } from '#rules/text'
import english from '../says/en.json'

/** This runs beside the page, where a second copy of all languages would come for it: `noteFor` tells it to the user. */
const says = (key: keyof typeof english, values: Values = {}) => fill(english[key], values, 'en')

export interface FigureCheck {
  /** How many statements were calculated anew. */
  checked: number
  bad: string[]
  /** The line for the reply; empty when there was nothing to check. */
  note: string
}

/**
 * Models are poor at sums: what an answer calculates, and the totals it names, are calculated anew. `told` is what the model
 * had before it, where sums of a table were among it: then each exact number comes from there.
 */
export function verifyCalc65(answer: string, texts: readonly string[], told: string = ''): FigureCheck {
  const found: FigureCheck = { checked: 0, bad: [], note: '' }
  return safely(() => {
    if (!/\d/.test(answer)) return found
    checkSums(answer, found)
    const computed = [...told.matchAll(computedSum)]
    const sums = computed.map(([, , written]) => written!)
    const isKnown = !told || checkSources(answer, told, sums, found)
    // Of several columns, the answer may name the sum of another one than it says.
    const isSure = isKnown && new Set(computed.map(([, column]) => column)).size < 2 && !told.includes(leftOutAsSums)
    if (!told && found.bad.length === 0) checkTotal(answer, texts, found)
    if (found.bad.length > 0) found.note = says('figure.wrong', { faults: found.bad.join('; ') })
    else if (found.checked > 0 && isSure) found.note = says('figure.match')
    return found
  }, found)
}

const number = String.raw`-?\d(?:[\d.,]*\d)?`
const operation = String.raw`\s*[-+×x*/÷]\s*${number}`
/** The result is looked at apart, or a long row of numbers without one would be read again from each of them. */
const chains = new RegExp(`${number}(?:${operation})+`, 'g')
const result = new RegExp(String.raw`\s*=\s*(${number})(?!\s*%|[\d,.]*\d)`, 'y')

/** "1,250.5", and "1.250,5" as half of Europe writes it. What is right in one of them is right. */
const notations = [
  (written: string) => Number(written.replaceAll(',', '')),
  (written: string) => Number(written.replaceAll('.', '').replace(',', '.')),
]
type Notation = (typeof notations)[number]

const isClose = (one: number, other: number) => Math.abs(one - other) <= Math.max(0.01, Math.abs(one) * 1e-6)
const rounded = (value: number) => String(Number(value.toFixed(2)))

function checkSums(answer: string, found: FigureCheck): void {
  for (const { 0: chain, index } of answer.matchAll(chains)) {
    result.lastIndex = index + chain.length
    const written = result.exec(answer)?.[1]
    if (!written || isYears(chain)) continue
    const readings = notations.map((read) => ({ value: calculated(chain, read), stated: read(written) }))
    const sound = readings.filter(({ value, stated }) => Number.isFinite(value) && Number.isFinite(stated))
    if (!sound[0]) continue
    found.checked += 1
    if (sound.some(({ value, stated }) => isClose(value, stated))) continue
    found.bad.push(says('figure.sum', { written: `${chain.trim()} = ${written}`, right: rounded(sound[0].value) }))
  }
}

function isYears(chain: string): boolean {
  const years = /^(\d{4})\s*-\s*(\d{4})$/.exec(chain.trim())?.slice(1).map(Number)
  return years?.every((year) => year >= 1900 && year <= 2100) ?? false
}

/** Products before sums, from left to right. Not a number for "5--3", which nobody means as a sum. */
function calculated(chain: string, read: Notation): number {
  const steps = new RegExp(String.raw`([-+×x*/÷])(\s*)(${number})`, 'g')
  const [first = ''] = new RegExp(`^${number}`).exec(chain) ?? []
  let sum = 0
  let product = read(first)
  for (const [, sign = '', gap, written = ''] of chain.slice(first.length).matchAll(steps)) {
    if (sign === '-' && !gap && written.startsWith('-')) return Number.NaN
    const value = read(written)
    if (sign === '+' || sign === '-') {
      sum += product
      product = sign === '+' ? value : -value
    } else product = sign === '/' || sign === '÷' ? product / value : product * value
  }
  return sum + product
}

export const anyNumber: RegExp = /(?<![\w.,])\d(?:[\d.,]*\d)?(?![\w]|[.,]\d)/g
/** "About 4,000,000" is rounded, and the number of a year or of a page comes from anywhere. */
const exactDigits = 5

/**
 * A number that stands neither in the file nor among its sums, and isn't the difference of two of them, is made up. True when each
 * is a sum that was worked out here: whoever has written a bill may have put a wrong one below it.
 */
function checkSources(answer: string, told: string, sums: readonly string[], found: FigureCheck): boolean {
  const known = new Set(Array.from(told.matchAll(anyNumber), ([written]) => written))
  const values = [...new Set([...known].flatMap(readingsOf))]
  const own = [...new Set(sums.flatMap(readingsOf))]
  const exact = new Set(Array.from(answer.matchAll(anyNumber), ([written]) => written)).values()
  let isSure = true
  for (const written of exact) {
    if (digitsOf(written) < exactDigits) continue
    found.checked += 1
    const isAmong = (some: readonly number[]) => readingsOf(written).some((stated) => isFrom(stated, written, some))
    if (isAmong(own)) continue
    isSure = false
    if (!known.has(written) && !isAmong(values)) found.bad.push(says('figure.nowhere', { written }))
  }
  return isSure
}

/** Without the zeros at both ends, which say nothing. */
const digitsOf = (written: string) => written.replace(/\D/g, '').replace(/^0+|0+$/g, '').length

/** Each notation has its own form: "512,300.10" is no number with a comma before its cents. */
const forms = [/^(?:\d+|\d{1,3}(?:,\d{3})+)(?:\.\d+)?$/, /^(?:\d+|\d{1,3}(?:\.\d{3})+)(?:,\d+)?$/]

/** What a number may mean that somebody has written. */
export function readingsOf(written: string): number[] {
  return notations.flatMap((read, place) => (forms[place]!.test(written) ? read(written) : []))
}

const mostPairs = 400

function isFrom(stated: number, written: string, values: readonly number[]): boolean {
  const decimals = /[.,](\d{1,2})$/.exec(written)?.[1]?.length ?? 0
  const isSame = (value: number) => Math.abs(value - stated) <= 0.51 / 10 ** decimals
  if (values.some(isSame)) return true
  const some = values.slice(0, mostPairs)
  return some.some((one) => some.some((other) => one !== other && (isSame(one + other) || isSame(one - other))))
}

const totals = [
  new RegExp(String.raw`\b(?:total|sum)\b[^=]{0,60}=\s*(${number})`, 'i'),
  new RegExp(String.raw`\b(?:total|sum)\b[^\d+-]{0,40}(${number})`, 'i'),
]

function checkTotal(answer: string, texts: readonly string[], found: FigureCheck): void {
  const written = totals.map((pattern) => pattern.exec(answer)?.[1]).find(Boolean)
  if (!written) return
  const columns = notations.map((read) => texts.flatMap((text) => columnTotals(text, read)))
  if (columns[0]!.length === 0) return
  found.checked += 1
  if (columns.flat().some((total) => notations.some((read) => isClose(total, read(written))))) return
  found.bad.push(says('figure.total', { written, totals: columns[0]!.map(rounded).join(', ') }))
}

const computedSum = new RegExp(`([^;:\\n]*): sum (${number})`, 'g')

const cellNumber = /^-?\d(?:[\d.,]*\d)?$/

/** The sum of each column with at least two numbers. A file's own row of totals is none of its values. */
function columnTotals(text: string, read: Notation): number[] {
  return tablesIn(text).flatMap((rows) => {
    const columns: { sum: number; count: number }[] = []
    for (const [at, cells] of rows.entries()) {
      if (at === 0 || isTotalIn(rows, at)) continue
      for (const [place, cell] of cells.entries()) {
        if (!cellNumber.test(cell) || Number.isNaN(read(cell))) continue
        columns[place] ??= { sum: 0, count: 0 }
        const column = columns[place]
        column.sum += read(cell)
        column.count += 1
      }
    }
    return columns.flatMap((column) => (column && column.count > 1 ? column.sum : []))
  })
}

/** Rows between bars are one table; those of a workbook's sheet stand under its heading, up to the next blank line. */
function tablesIn(text: string): string[][][] {
  const barred: string[][] = []
  const sheets: string[][][] = []
  let sheet: string[][] | null = null
  for (const line of text.split('\n')) {
    if (line.startsWith('## Sheet: ')) {
      sheet = []
      sheets.push(sheet)
    } else if (!line.trim()) sheet = null
    else if (sheet) sheet.push(line.split(' | ').map((cell) => cell.trim()))
    else if (/^\s*\|/.test(line)) barred.push(cellsOf(line))
  }
  return [barred, ...sheets].filter((rows) => rows.length > 1).map(withoutSums)
}

/** What a bill has added up on its way to a total that is right is looked at no more. */
function withoutSums(rows: string[][]): string[][] {
  const sums = sumsAmong(rows.slice(1))
  return rows.filter((_, place) => place === 0 || !sums.has(place - 1))
}

function cellsOf(line: string): string[] {
  return line
    .split('|')
    .slice(1, -1)
    .map((cell) => cell.trim())
}
