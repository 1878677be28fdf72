import { cellRef116, parseCellRef116 } from '#documents/office/cell-names'
import { replaceMembers } from '#files/archives/replace-members'
import { changeWorkbook } from '#files/office/change-workbook'
import { changeColumns, withColumns } from '#files/office/columns'
import { changeLooks } from '#files/office/looks'
import { open, sheetsOf } from '#files/office/opened'
import { changeRows } from '#files/office/rows'
import { Shift } from '#files/office/shift'
import type { SheetEdit, Strip, TableChange } from '#files/office/table-edits'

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
