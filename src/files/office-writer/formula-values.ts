export type ErrorValue = '#NAME?' | '#VALUE!' | '#DIV/0!' | '#REF!' | '#N/A'
/** A list is what a range holds, row by row. */
export type Value = number | string | boolean | null | readonly Value[]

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
}

export interface Range {
  sheet: string | null
  columns: readonly [first: number, last: number]
  rows: readonly [first: number, last: number]
}

/** A part of a formula that is ready to be worked out, as often as it takes. */
export type Part = ((read: CellReader) => Value) & { range?: Range }

const mostCells = 1_000_000

export const faults: Readonly<Record<'name' | 'value' | 'zero' | 'missing', Fault>> = {
  name: new Fault('#NAME?'),
  value: new Fault('#VALUE!'),
  zero: new Fault('#DIV/0!'),
  missing: new Fault('#N/A'),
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

export function numberOf(value: Value): number {
  if (typeof value === 'number') return value
  const number = typeof value === 'boolean' ? Number(value) : Number(textOf(value))
  return Number.isNaN(number) ? raise(faults.value) : number
}

export function isEqual(left: Value, right: Value): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: a text of digits equals the number, and TRUE equals 1, as in a spreadsheet.
  return left == right
}
