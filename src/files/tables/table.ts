import {
  dayIn,
  dayOrderOf,
  isCurrency,
  isNumber,
  longestNumber,
  type Notation,
  notationIn,
  notationOf,
  notationOfColumn,
  numberIn,
  oddUnitsIn,
  type Tongues,
  unitIn,
  unitOf,
} from '#files/tables/cells'
import { addsUp, endsPart, isToPay, isTotal, isTotalOfGroup, sumsAmong } from '#files/tables/totals'
import { toldTongue } from '#rules/language/languages'
import { largestOf } from '#rules/largest'

export interface Column {
  name: string
  kind: 'number' | 'day' | 'words'
  /** They are numbers, but nothing tells whether 1.234 is more than a thousand or little more than one. */
  isOpen?: true
  /** How the numbers are written, and what they count. */
  notation: Notation
  unit: string
  /** By row, where its amounts are in several currencies. */
  units?: readonly string[]
  /** How many places behind the point its numbers have, as prices and rates do. */
  digits: number
  /** By row; NaN where there is none. */
  numbers: Float64Array
  /** By row, what stands among them and can't be added up: “9,000 *”, “on request”. */
  others?: ReadonlyMap<number, string>
  /** By row, as "2026-03-14". */
  days: readonly string[]
}

/** A table that stands in the text of a file, without the row of its names and without its own totals. */
export interface Table {
  title: string
  /** Its first row says what its columns are. */
  hasNames: boolean
  columns: readonly Column[]
  rows: readonly (readonly string[])[]
  /** What its rows are called that were taken for sums though their names don't say so. */
  sums: readonly string[]
}

const begins = /^(?:## (CSV|Sheet): (.*)|\[Table\])$/

const fileBegins = /^\[(?:PDF |Project File: )/
const isOfOnePage = / — pages 1-1 of 1\]$/

interface Rows {
  title: string
  rows: string[][]
  isWorkbook: boolean
}

/**
 * The rows of each table, as the readers write them. In a PDF a table may go on over a page, or end at a line that is too
 * long for its column, and a sum of half of it would pass for the whole: there only bills on one page are taken.
 */
export function rowsIn(text: string): Rows[] {
  const found: Rows[] = []
  const drawn = new Set<Rows>()
  let open: Rows | null = null
  let [isPdf, isLong] = [false, false]
  /** What the text of the file begins with: in a letter, "## CSV: " is only a line of it. */
  let kind = ''
  let before = ''
  for (const line of text.split('\n')) {
    const isFile = fileBegins.test(line)
    if (isFile) isPdf = line.startsWith('[PDF ')
    if (isFile) isLong = isPdf && !isOfOnePage.test(line)
    const start = isLong ? null : begins.exec(line)
    const isFirst = before === ''
    if (isFirst && !kind && !isFile) kind = start?.[1] ?? 'other'
    const isHead = start && (start[1] ? start[1] === kind && isFirst : kind === 'other')
    if (isFile) [kind, before] = ['', '']
    else before = line.trim()
    if (isHead) {
      open = { title: start[2] ?? '', rows: [], isWorkbook: start[1] === 'Sheet' }
      found.push(open)
      if (isPdf) drawn.add(open)
    } else if (!open) continue
    else if (!before || (!open.title && line.startsWith('[') && line.endsWith(']'))) open = null
    else if (open.title || line.includes(' | ')) open.rows.push(cellsOf(line))
    else open = null
  }
  return found.filter((one) => one.rows.length > 1 && (!drawn.has(one) || isBill(one.rows)))
}

/** From the names of its columns to its total, nothing is missing, and that is the sum of what stands above it, or too high. */
function isBill(rows: readonly (readonly string[])[]): boolean {
  const head = headOf(rows)
  const totals = [...rows.keys()].filter(
    (place) => place > head + 1 && (isTotal(rows[place]!) || isToPay(rows[place]!)),
  )
  const last = totals.findLast((place) => !endsPart(rows[place]!))
  if (head < 0 || last === undefined) return false
  if (sumsAmong(rows.slice(head + 1)).has(last - head - 1)) return true
  // No sum on the way may be taken for an entry.
  const isSum = (place: number) => isTotal(rows[place]!, () => true) || isToPay(rows[place]!)
  return totals.every(isSum) && (addsUp(rows, last, [head + 1]) || isTooHigh(rows, head, last))
}

/** A total that is lower may leave out a tax that is only told, and one that is higher by so many percent has a tax in it. */
function isTooHigh(rows: readonly (readonly string[])[], head: number, place: number): boolean {
  const entries = rows.slice(head + 1, place).filter((cells) => !isTotal(cells))
  return (['point', 'comma'] as const).some((notation) =>
    rows[place]!.some((cell, column) => {
      const numbers = entries.map((cells) => numberIn(cells[column] ?? '', notation)).filter((value) => value)
      const sum = numbers.reduce((all, value) => all + value, 0)
      const percent = (numberIn(cell, notation) / sum - 1) * 100
      const isTax = percent < 30 && Math.abs(percent - Math.round(percent)) * sum < 2
      return numbers.length > 1 && percent > 0 && !isTax
    }),
  )
}

export function cellsOf(line: string): string[] {
  const bare = line.startsWith('| ') && line.endsWith(' |') ? line.slice(2, -2) : line
  return bare.split(' | ').map((cell) => cell.trim())
}

/** Amounts stand below each other by their last digit, and days by their first. */
export const isFigure = (text: string): boolean =>
  text.length <= longestNumber &&
  /^[-+−–(]?\s*(?:[A-Z]{3}\s?|\p{Sc})?\s*\d[\d\s.,’']*\)?\s*(?:%|\p{Sc}|[A-Z]{3}|[a-z]{1,3}[²³]?)?$/u.test(text) &&
  !isDated(text)

/** So many cells of a column tell what it holds. */
const sample = 2000

const isYear = (cell: string) => /^(?:19|20)\d\d$/.test(cell)
const isDated = (cell: string) => dayIn(cell, 'day first') !== '' || dayIn(cell, 'month first') !== ''

/** Where the names of the columns stand: titles and dates may come before them. -1 where there are none. */
export function headOf(rows: readonly (readonly string[])[]): number {
  const filled = (row: readonly string[] = []) => row.filter(Boolean).length
  const usual = Math.max(...rows.slice(0, 50).map(filled))
  // A list of names has none, or looks as if it had.
  if (usual === 1 && !rows.slice(1, 50).some(([cell = '']) => isNumber(cell) || isDated(cell))) return -1
  return rows.slice(0, 10).findIndex((row, place) => {
    const next = rows[place + 1]
    const isName = (cell: string, column: number) => !isNumber(cell) || (isYear(cell) && column > 0)
    return (
      next !== undefined && filled(row) >= usual * 0.7 && row.every((cell, at) => isName(cell, at) && !isDated(cell))
    )
  })
}

/** In so many letters a text shows its language. */
const telling = 4000

export function tablesIn(text: string, question: string): Table[] {
  const tongues = { file: toldTongue(text.slice(0, telling)), question: toldTongue(question) }
  return rowsIn(text)
    .flatMap(listsIn)
    .map((rows) => tableOf(rows, tongues))
}

/**
 * Below the total of a list, sheets go on with taxes, with what is left of an income, or with another list. None of that
 * belongs to the sums of the first one.
 */
function listsIn({ rows, ...table }: Rows): Rows[] {
  const head = headOf(rows)
  const again = headAgain(rows, head)
  if (again > 0) return [rows.slice(0, again), rows.slice(again)].flatMap((some) => listsIn({ ...table, rows: some }))
  const totals = rows.flatMap((cells, place) =>
    place > head && place < rows.length - 1 && isTotal(cells) ? place : [],
  )
  for (const [at, place] of totals.entries()) {
    const next = otherHead(rows.slice(place + 1, place + 5), rows[head] ?? [])
    const isLast = at === totals.length - 1 && !isTotal(rows.at(-1)!) && !isToPay(rows.at(-1)!)
    const isEnd = next >= 0 || (isLast && !endsPart(rows[place]!))
    if (!isEnd || !addsUp(rows, place, [head + 1, (totals[at - 1] ?? head) + 1])) continue
    return [
      { ...table, rows: rows.slice(0, place + 1) },
      ...(next < 0 ? [] : listsIn({ ...table, rows: rows.slice(place + 1 + next) })),
    ]
  }
  return [{ ...table, rows }]
}

/** Where the names of the columns come once more and some are others: from there on, the price may stand where the deposit stood. -1 where they don't. */
function headAgain(rows: readonly (readonly string[])[], head: number): number {
  const names = new Set(rows[head]?.filter(Boolean))
  return rows.findIndex(
    (cells, place) =>
      place > head + 1 &&
      cells.some((cell) => names.has(cell)) &&
      cells.filter(Boolean).length > 1 &&
      !cells.some((cell) => isNumber(cell) || isDated(cell)) &&
      (rows[place + 1] ?? []).some(isNumber) &&
      cells.join() !== rows[head]!.join(),
  )
}

/** A title may stand above it. Each number of the row below has its name there, which an entry without an amount lacks. */
function otherHead(rows: readonly (readonly string[])[], known: readonly string[]): number {
  return rows.slice(0, 3).findIndex((cells, place) => {
    const below = rows[place + 1] ?? []
    const isHead = cells.filter(Boolean).length > 1 && !cells.some((cell) => isNumber(cell) || isDated(cell))
    return (
      isHead &&
      below.some(isNumber) &&
      below.every((cell, at) => !isNumber(cell) || cells[at]) &&
      cells.join() !== known.join()
    )
  })
}

function tableOf({ title, rows: all, isWorkbook }: Rows, tongues: Tongues): Table {
  const head = headOf(all)
  const names = all[head] ?? []
  const body = all.slice(head + 1)
  const width = Math.max(names.length, ...body.slice(0, 100).map(({ length }) => length))
  const words = Array.from({ length: width }, (_, column) => column).filter(
    (column) => share(body, column, (cell) => !isNumber(cell) && !isDated(cell)) > 0.5,
  )
  const isFull = (cells: readonly string[]) => words.filter((column) => cells[column]).length > words.length / 2
  /** What stood last in each column: a group may be named in its first row alone. */
  const above: string[] = []
  const entries = body.filter((cells) => {
    if (isTotalOfGroup(cells, above)) return false
    for (const [column, cell] of cells.entries()) above[column] = cell || above[column] || ''
    return true
  })
  const sums = sumsAmong(entries)
  const rows = entries.filter((cells, place) => {
    const isSum = sums.has(place) || (place >= entries.length - 2 && isToPay(cells))
    if (!cells.some(Boolean) || isSum || isTotal(cells, isFull)) return false
    // Some totals have no name: a last row of nothing but numbers.
    return place < entries.length - 2 || words.length === 0 || words.some((column) => cells[column])
  })
  const sheet = Array.from({ length: width }, (_, column) => rows.map((cells) => cells[column] ?? ''))
  // Numbers such as 1.234 say nothing by themselves: the other columns do, or days such as 14.03.2026.
  const some = sheet.flatMap((cells) => cells.slice(0, sample))
  const isDotted = !isWorkbook && some.some((cell) => /^\d{1,2}\.\d{1,2}\.\d{4}$/.test(cell))
  const usual = notationOf(some) ?? (isDotted ? 'comma' : null)
  const columns = sheet.map((cells, column) => {
    const some = cells
      .slice(0, sample * 5)
      .filter(Boolean)
      .slice(0, sample)
    // A workbook's own numbers have points.
    const own = isWorkbook ? (notationOf(some) ?? usual ?? 'point') : (notationOfColumn(some) ?? usual)
    return columnOf(names[column] || `Column ${column + 1}`, cells, some, own ?? notationIn(tongues, some))
  })
  noteCurrencies(columns, sheet)
  const added = [...sums].map((place) => entries[place]!)
  const unnamed = added.flatMap((cells) =>
    isTotal(cells) || isToPay(cells) ? [] : (cells.find((cell) => /\p{L}/u.test(cell)) ?? []),
  )
  return { title, hasNames: head >= 0, columns, rows, sums: unnamed }
}

/** Prices have cents. Where no column has, the amounts stand right before their currency or behind it, and the pieces or the kilometres elsewhere. */
function noteCurrencies(columns: readonly Column[], sheet: readonly (readonly string[])[]): void {
  const at = sheet.findIndex(
    (cells) => new Set(cells.filter(Boolean)).size > 1 && cells.every((cell) => !cell || isCurrency(cell)),
  )
  if (at < 0) return
  const isAmount = (column?: Column) => column?.kind === 'number' && !column.unit
  const priced = columns.filter((column) => isAmount(column) && column.digits === 2)
  const beside = [columns[at - 1], columns[at + 1]].find(isAmount)
  for (const column of priced.length > 0 ? priced : beside ? [beside] : []) column.units ??= sheet[at]!
}

function share(rows: readonly (readonly string[])[], column: number, fits: (cell: string) => boolean): number {
  const cells = rows.slice(0, 200).flatMap((row) => row[column] || [])
  return cells.length === 0 ? 0 : cells.filter(fits).length / cells.length
}

function columnOf(name: string, cells: readonly string[], some: readonly string[], known: Notation | null): Column {
  const notation = known ?? 'point'
  const column: Column = { name, kind: 'words', notation, unit: '', digits: 0, numbers: new Float64Array(), days: [] }
  const order = some.some(isDated) ? dayOrderOf(cells) : null
  if (order && isMostly(some, (cell) => dayIn(cell, order) !== '')) {
    return { ...column, kind: 'day', days: cells.map((cell) => dayIn(cell, order)) }
  }
  const isOdd = oddUnitsIn(some)
  const usual = some.filter((cell) => !isOdd(cell))
  const unit = unitOf(usual) ?? (usual.every((cell) => isCurrency(unitIn(cell))) ? '' : null)
  const countOf = (cell: string) => (isOdd(cell) ? Number.NaN : numberIn(cell, notation))
  if (unit === null || !isMostly(some, (cell) => !Number.isNaN(countOf(cell)))) return column
  if (known === null) return { ...column, isOpen: true }
  const numbers = Float64Array.from(cells, countOf)
  const others = new Map(
    cells.flatMap((cell, row) => (Number.isNaN(numbers[row]) && /[\p{L}\p{N}]/u.test(cell) ? [[row, cell]] : [])),
  )
  const units = unit === '' && unitIn(some[0] ?? '') ? { units: cells.map(unitIn) } : {}
  return { ...column, ...units, kind: 'number', unit, digits: digitsOf(usual, notation), numbers, others }
}

/** Numbers with more decimal places come from a calculation, and are rounded. */
const mostDigits = 4

/** Prices of petrol and rates have three or four of them. A tax that was worked out has as many only now and then. */
function digitsOf(cells: readonly string[], notation: Notation): number {
  const found = cells.flatMap((cell) => String(numberIn(cell, notation)).split('.')[1]?.length ?? [])
  const longest = largestOf(found)
  const isRate = longest <= mostDigits && found.filter((count) => count > 2).length > found.length * 0.8
  return isRate ? longest : cells.some((cell) => /[.,]\d{1,2}(?!\d)/.test(cell)) ? 2 : 0
}

/** In a short list, one may be something else. */
function isMostly(cells: readonly string[], fits: (cell: string) => boolean): boolean {
  const others = cells.filter((cell) => !fits(cell)).length
  return cells.length > 0 && (others <= cells.length * 0.2 || (others === 1 && cells.length > 3))
}
