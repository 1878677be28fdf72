import { changeWorkbook, open, sheetsOf } from '#files/office/change'
import { changeColumns, withColumns } from '#files/office/columns'
import { changeLooks } from '#files/office/looks'
import { changeRows } from '#files/office/rows'
import type { Strip, TableChange } from '#files/office/table-change'

/**
 * Changes what stands in cells, then how they look, then where they stand: all of it goes by the names that they had at
 * first. Null when something of it can't be done.
 */
export async function changeTable(
  file: Blob,
  { cells = [], exchanges = [], strips = [], looks = [] }: Partial<TableChange>,
): Promise<Blob | null> {
  let now: Blob | null = file
  if (cells.length + exchanges.length > 0) now = await changeWorkbook(now, cells, exchanges)
  if (looks.length > 0) now &&= await changeLooks(now, looks)
  for (const own of strips.length > 0 ? await bySheet(file, strips) : []) {
    const columns = own.filter(({ along }) => along === 'columns')
    const rows = own.filter(({ along }) => along === 'rows')
    if (columns.length > 0) now &&= await changeColumns(now, columns)
    if (rows.length > 0) now &&= await changeRows(now, withColumns(rows, columns))
  }
  return now
}

/** The first sheet may go without its name. */
async function bySheet(file: Blob, strips: readonly Strip[]): Promise<Strip[][]> {
  const first = sheetsOf(await open(file))[0]?.name ?? ''
  const named = strips.map((strip) => ({ ...strip, sheet: strip.sheet || first }))
  const names = new Set(named.map(({ sheet }) => sheet.toLowerCase()))
  return Array.from(names, (name) => named.filter(({ sheet }) => sheet.toLowerCase() === name))
}
