/*
 * Works out formulas, either one by itself or all those of a workbook. `parsed` makes a formula a
 * function of a `CellReader`, and `resultOf` runs it and turns whatever is thrown into an error
 * value. For a workbook, constants and marks for open formulas fill one grid per sheet; the
 * readers look into these grids, and passes over the open formulas replace the marks with results
 * until nothing is open or the passes run out.
 */
import { cellRef116 } from '#documents/office/cell-names'
import { numberOfToday } from '#documents/office/formula-days'
import { parsed } from '#documents/office/formula-parser'
import { type CellReader, type ErrorValue, Fault, type Part, type Value } from '#documents/office/formula-values'

export type Result = { value: Value; error: null } | { value: null; error: ErrorValue }

export function evalFormula116(formula: string, read: CellReader): Result {
  const result = resultOf(parsed(formula), read)
  // Callers with a single formula never see `later`; to them it is a name that isn't known.
  return result.error === 'later' ? { value: null, error: '#NAME?' } : result
}

export function resultOf(formula: Part, read: CellReader): Result {
  try {
    const value = formula(read)
    // Too large a result, as of 10^400, is Infinity and no number for a cell.
    if (typeof value === 'number' && !Number.isFinite(value)) return { value: null, error: '#VALUE!' }
    return { value, error: null }
  } catch (fault) {
    // Other exceptions count as #VALUE! too, such as a RangeError when the work nests too deeply,
    // so one formula can't stop the whole workbook.
    return { value: null, error: fault instanceof Fault ? fault.error : '#VALUE!' }
  }
}

export interface Sheet {
  name?: unknown
  rows?: unknown
}

export interface Recalculation {
  values: Record<string, Value[][]>
  errors: { sheet: string; ref: string; error: ErrorValue }[]
}

/** What is worked out already, what waits, and what only a spreadsheet can work out. */
type Cell = Value | typeof waiting | typeof left | undefined
/**
 * Symbols can't be mistaken for something that a cell holds, as a text or null could.
 */
const waiting = Symbol('waiting')
const left = Symbol('left to the spreadsheet')
const mostPasses = 10

/**
 * Works out all formulas, again and again until those are done that read others further down. One that only a spreadsheet can
 * work out has no value, and neither have those that read it. To others, one that fails is an empty cell, or with `isStrict`
 * it leaves them without a value, too: a total would lack an amount.
 */
export function recalcWorkbook116(
  { sheets }: { sheets?: readonly Sheet[] | null },
  isStrict: boolean = false,
): Recalculation {
  // Taken once, so that all formulas agree on the day even if midnight passes meanwhile.
  const today = numberOfToday()
  const grids = new Map<string, Cell[][]>()
  const widths = new Map<string, number>()
  let open: { sheet: string; row: number; column: number; formula: Part }[] = []
  for (const { name, rows } of sheets ?? []) {
    const sheet = String(name ?? '')
    // `Array.from` also visits the holes of a sparse row, which `map` would leave as holes.
    const grid = (rows as unknown[][]).map((cells, row) =>
      Array.from(cells, (cell, column): Cell => {
        const formula = formulaOf(cell)
        if (!formula) return constantOf(cell)
        open.push({ sheet, row, column, formula: parsed(formula) })
        return waiting
      }),
    )
    grids.set(sheet, grid)
    // Rows may differ in length, so the widest one sets how far ranges have to look.
    widths.set(
      sheet,
      grid.reduce((most, { length }) => Math.max(most, length), 0),
    )
  }

  const errors: Recalculation['errors'] = []
  const fail = (sheet: string, row: number, column: number, error: ErrorValue) => {
    errors.push({ sheet, ref: cellRef116(column, row), error })
    // With null, others go on as if the cell were empty; `left` reaches them as `later` and takes
    // away their values as well.
    grids.get(sheet)![row]![column] = isStrict ? left : null
  }
  const readerOf = (own: string): CellReader =>
    Object.assign(
      (sheet: string | null, column: number, row: number) => {
        const value = grids.get(sheet ?? own)?.[row]?.[column]
        // #REF! doubles as the sign for “not yet”: it ends the formula that reads this cell, and
        // the loop below keeps that formula open.
        if (value === waiting) return { value: null, error: '#REF!' as const }
        return value === left ? { value: null, error: 'later' as const } : { value: value ?? null }
      },
      {
        extent: (sheet: string | null) => ({
          columns: widths.get(sheet ?? own) ?? 0,
          rows: grids.get(sheet ?? own)?.length ?? 0,
        }),
        has: (sheet: string) => grids.has(sheet),
        firstDay: 0,
        today,
      },
    )
  const readers = new Map([...grids.keys()].map((name) => [name, readerOf(name)]))

  for (let pass = 0; pass < mostPasses && open.length > 0; pass += 1) {
    // Results are written at once, so a formula further on can use them in the same pass. Just
    // references to cells that come later need another one.
    open = open.filter(({ sheet, row, column, formula }) => {
      const { value, error } = resultOf(formula, readers.get(sheet)!)
      if (error === '#REF!') return true
      if (error === 'later') grids.get(sheet)![row]![column] = left
      else if (error) fail(sheet, row, column, error)
      else grids.get(sheet)![row]![column] = value
      return false
    })
  }
  // Whatever still waits stands in a circle, reads one, or hangs on too long a chain. This also
  // clears the last `waiting` marks, which must not get into the values.
  for (const { sheet, row, column } of open) fail(sheet, row, column, '#REF!')
  const values = Array.from(grids, ([name, rows]) => [
    name,
    rows.map((cells) => cells.map((cell) => (cell === left ? null : cell))),
  ])
  return { values: Object.fromEntries(values) as Recalculation['values'], errors }
}

const isRecord = (cell: unknown): cell is { f?: unknown; v?: unknown } => typeof cell === 'object' && cell !== null

/** The formula that a cell of the description holds, or nothing. */
export function formulaOf(cell: unknown): string {
  // A blank formula counts as none, so `{ f: ' ', v: 3 }` is the constant 3.
  return isRecord(cell) && typeof cell.f === 'string' ? cell.f.trim() : ''
}

export function constantOf(cell: unknown): Value {
  const value = isRecord(cell) ? cell.v : cell
  if (value === undefined || value === null) return null
  // An object can't be a cell's value, so it is shown as its JSON text.
  return typeof value === 'object' ? JSON.stringify(value) : (value as Value)
}
