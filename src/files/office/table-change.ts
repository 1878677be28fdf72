import { cellRef116, parseCellRef116 } from '#documents/office/cell-names'
import { replaceMembers } from '#files/archives/replace-members'
import { changeWorkbook, open, sheetsOf } from '#files/office/change'
import { changeColumns, withColumns } from '#files/office/columns'
import { changeLooks } from '#files/office/looks'
import { changeRows } from '#files/office/rows'
import { Shift } from '#files/office/shift'

/** What is put into cells: a text, a number as digits, or a formula that begins with "=". Empty clears them. */
export interface SheetEdit {
  /** The first sheet when it is empty. */
  sheet: string
  /** Such as "B2", or "B2:B40" for all of them. */
  cell: string
  value: string
  /** The user has named this number for it. */
  isSaid?: boolean
}

/** Words that give way to others in every cell. */
export interface WordEdit {
  old: RegExp
  now: string
}

/** A row or a column that comes behind another one, or goes. Both count from 1. */
export interface Strip {
  sheet: string
  along: 'rows' | 'columns'
  place: number
  kind: 'add' | 'cut'
  /**
   * From the first cell on. An empty one gets what its neighbours tell: in a row the formula that stands above it, in a
   * column that of the last value, or a total.
   */
  values: string[]
}

/** How cells look. What isn't named stays as it is. */
export interface Look {
  /** Such as "FFEE00"; empty for none. */
  fill?: string
  ink?: string
  isBold?: boolean
}

export interface LookEdit extends Look {
  sheet: string
  cell: string
}

/** What is to change in a workbook. All of it goes by the names that its cells had when they were shown. */
export interface TableChange {
  cells: SheetEdit[]
  exchanges: WordEdit[]
  strips: Strip[]
  looks: LookEdit[]
}

/**
 * Changes what stands in cells, then how they look, then where they stand: all of it goes by the names that they had at
 * first. Null when something of it can't be done. `onLeft` as in `changeWorkbook`.
 */
export async function changeTable(
  file: Blob,
  { cells = [], exchanges = [], strips = [], looks = [] }: Partial<TableChange>,
  onLeft?: (cells: readonly SheetEdit[]) => void,
): Promise<Blob | null> {
  let now: Blob | null = file
  const bySheets = strips.length > 0 ? await bySheet(file, strips) : []
  const placed = ({ sheet, cell, ...edit }: SheetEdit) => {
    const own = bySheets.find(([strip]) => strip!.sheet.toLowerCase() === sheet.toLowerCase()) ?? []
    return { ...edit, sheet, cell: placeAfter(cell, own) }
  }
  if (cells.length + exchanges.length > 0)
    now = await changeWorkbook(now, cells, exchanges, {
      strips,
      onLeft: (left) => onLeft?.(left.map(placed)),
    })
  if (looks.length > 0) now &&= await changeLooks(now, looks)
  for (const own of bySheets) {
    const columns = own.filter(({ along }) => along === 'columns')
    const rows = own.filter(({ along }) => along === 'rows')
    if (columns.length > 0) now &&= await changeColumns(now, columns)
    if (rows.length > 0) now &&= await changeRows(now, withColumns(rows, columns))
  }
  return now && withFreshPivots(now)
}

/** A pivot table keeps what it last came to. Excel works it out anew when it opens the file, if it is told to. */
async function withFreshPivots(file: Blob): Promise<Blob> {
  const { office, text } = await open(file)
  const paths = office.paths.filter((path) => /^xl\/pivotCache\/pivotCacheDefinition[^/]*\.xml$/.test(path))
  if (paths.length === 0) return file
  const fresh = (path: string) =>
    text(path)
      .replace(/(<pivotCacheDefinition\b[^<>]*?)\srefreshOnLoad="[^"]*"/, '$1')
      .replace('<pivotCacheDefinition', '<pivotCacheDefinition refreshOnLoad="1"')
  const made = await replaceMembers(file, new Map(paths.map((path) => [path, new TextEncoder().encode(fresh(path))])))
  return made ?? file
}

/** What a cell is called once these have come and gone. */
function placeAfter(cell: string, strips: readonly Strip[]): string {
  const { col, row } = parseCellRef116(cell)!
  const [right, down] = (['columns', 'rows'] as const).map(
    (along) => new Shift(strips.filter((strip) => strip.along === along)),
  ) as [Shift, Shift]
  return cellRef116(right.at(col + 1) - 1, down.at(row + 1) - 1)
}

/** The first sheet may go without its name. */
async function bySheet(file: Blob, strips: readonly Strip[]): Promise<Strip[][]> {
  const first = sheetsOf(await open(file))[0]?.name ?? ''
  const named = strips.map((strip) => ({ ...strip, sheet: strip.sheet || first }))
  const names = new Set(named.map(({ sheet }) => sheet.toLowerCase()))
  return Array.from(names, (name) => named.filter(({ sheet }) => sheet.toLowerCase() === name))
}
