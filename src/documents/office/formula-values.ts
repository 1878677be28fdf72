/** “later” is none: nobody here can work it out, and a spreadsheet does. */
export type ErrorValue = '#NAME?' | '#VALUE!' | '#DIV/0!' | '#REF!' | '#N/A' | 'later'
/** A list is what a range holds, row by row. */
export type Value = number | string | boolean | null | readonly Value[]

export const isList = (value: Value): value is readonly Value[] => Array.isArray(value)

/** Ends the work on a formula, whose result it is. Without a stack, since a sheet may hold thousands. */
export class Fault {
  constructor(readonly error: ErrorValue) {}
}

/** Answers for one cell. Columns and rows count from 0, and a reference without a sheet names none. */
export interface CellReader {
  (sheet: string | null, column: number, row: number): { value: Value; error?: ErrorValue | null }
  /** How far the sheet's cells go. Beyond them all is empty, so that functions needn't look there. */
  extent?(sheet: string | null): { columns: number; rows: number }
  /** Only a sheet that is there can have a name of several words. */
  has?(sheet: string): boolean
  /** How many days behind the end of 1899 it begins to count them. Without it, days are texts. */
  firstDay?: number
  /** The day on which it is worked out, as a number. */
  today?: number
}

export interface Range {
  sheet: string | null
  columns: readonly [first: number, last: number]
  rows: readonly [first: number, last: number]
}

/** A part of a formula that is ready to be worked out, as often as it takes. */
export type Part = ((read: CellReader) => Value) & { range?: Range }

/** A function that looks itself at what it is given. */
export interface TableFunction {
  /** Excel calls a file damaged in which they get more or less. */
  takes: readonly [least: number, most: number]
  work(given: readonly Part[], read: CellReader): Value
}

const mostCells = 1_000_000

export const faults: Readonly<Record<'name' | 'value' | 'zero' | 'missing' | 'later', Fault>> = {
  name: new Fault('#NAME?'),
  value: new Fault('#VALUE!'),
  zero: new Fault('#DIV/0!'),
  missing: new Fault('#N/A'),
  later: new Fault('later'),
}

export function raise(fault: Fault): never {
  throw fault
}

export function valueAt(read: CellReader, sheet: string | null, column: number, row: number): Value {
  if (sheet?.includes(' ') && !read.has?.(sheet)) raise(faults.name)
  const { value, error } = read(sheet, column, row)
  return error ? raise(new Fault(error satisfies ErrorValue)) : value
}

/** Functions pass over empty cells, so they needn't see those where the sheet has ended. */
export function withinSheet({ sheet, columns, rows }: Range, read: CellReader): Range {
  const extent = read.extent?.(sheet)
  const [right, bottom] = [
    (extent?.columns ?? Number.POSITIVE_INFINITY) - 1,
    (extent?.rows ?? Number.POSITIVE_INFINITY) - 1,
  ]
  const inside = {
    sheet,
    columns: [columns[0], Math.min(columns[1], right)],
    rows: [rows[0], Math.min(rows[1], bottom)],
  } as const
  return extent ? inside : bounded(inside)
}

export function bounded(range: Range): Range {
  const [width, height] = [range.columns, range.rows].map(([first, last]) => last - first + 1) as [number, number]
  return width * height > mostCells ? raise(faults.value) : range
}

export function cellsOf({ sheet, columns: [left, right], rows: [top, bottom] }: Range, read: CellReader): Value[] {
  const values: Value[] = []
  for (let row = top; row <= bottom; row += 1) {
    for (let column = left; column <= right; column += 1) values.push(valueAt(read, sheet, column, row))
  }
  return values
}

export const textOf = (value: Value): string => (value === null ? '' : String(value))

/** A fraction has its point or its comma from the language of whoever looks at it, and "TRUE" its word. */
export const joinable = (value: Value): string =>
  value === null || typeof value === 'string' || (Number.isSafeInteger(value) && Math.abs(Number(value)) < 1e11)
    ? textOf(value)
    : raise(faults.later)

export function numberOf(value: Value): number {
  if (typeof value === 'number') return value
  const number = typeof value === 'boolean' ? Number(value) : Number(textOf(value))
  return Number.isNaN(number) ? raise(faults.value) : number
}

export function isEqual(left: Value, right: Value): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: a text of digits equals the number, and TRUE equals 1, as in a spreadsheet.
  return left == right
}
