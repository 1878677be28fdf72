import { type Box, bottomOf, centreOf, endOf, middleOf } from './boxes'
import { type Cell, type Edge, lettersOf, type Piece, type Row } from './page-rows'

/** How a cell reads. `hidden` is all of it, where somebody may not see a part of that. */
export interface Told {
  text: string
  hidden: string
}

const most = { alike: 2, short: 60, repeated: 60 }

/** Line by line, with bars between what stands side by side in several rows, so that each column is below its heading. */
export function linesOf<Words extends Piece>(rows: readonly Row<Words>[], tell: (cell: Cell<Words>) => Told): string[] {
  const counts = new Map<string, number>()
  for (const { above = [], below = [] } of rows)
    for (const { kind } of [...above, ...below]) counts.set(kind, (counts.get(kind) ?? 0) + 1)
  // A frame has two ends.
  const edges = (all: readonly Edge[] = []) =>
    all.filter(({ kind, told }) => counts.get(kind)! <= most.alike * (told === '────' ? 1 : 2)).map(({ told }) => told)

  const lines: string[] = []
  for (let at = 0; at < rows.length; ) {
    const table = rows.slice(at, endOfTable(rows, at))
    const columns = table.length > 1 ? columnsOf(table) : []
    /** The latest in each column. */
    const above: { text: string; end: number }[] = []
    for (const row of table) {
      const told = row.cells.map(tell)
      const places = columns.length > 1 ? placesIn(row, columns) : undefined
      /** What reaches over several columns or rows is told in each. */
      const inColumn = (column: number): string => {
        const own = places!.findIndex((all) => all.includes(column))
        if (own >= 0) above[column] = { text: told[own]!.text, end: bottomOf(row.cells[own]!.area) }
        const { text, end } = above[column] ?? { text: '', end: 0 }
        const isFirst = places![own]?.[0] === column
        const isThere = own >= 0 || end > middleOf(row.box)
        return isFirst || (isThere && text.length <= most.repeated) ? text : ''
      }
      const text = places
        ? `|${columns.map((_, column) => ` ${inColumn(column)} `).join('|')}|`.replace(/ {2,}/g, ' ')
        : (row.told ?? sideBySide(row, told))
      const start = '  '.repeat(row.depth)
      lines.push(
        ...edges(row.above),
        ...(text ? [`${start}${row.mark}${text}${row.isStaying ? ' {stays in view}' : ''}`] : []),
        ...told.flatMap(({ hidden }) => (hidden ? `${start}{hidden?} ${hidden}` : [])),
        ...edges(row.below),
      )
    }
    at += table.length
  }
  return lines
}

const sideBySide = <Words extends Piece>({ cells }: Row<Words>, told: readonly Told[]): string =>
  told
    .map(({ text }) => text)
    .filter(Boolean)
    .join(cells.every(({ control }) => control) ? ' ' : ' | ')

/** Rows with several cells, and single ones that stand above or below one of their columns. */
function endOfTable<Words extends Piece>(rows: readonly Row<Words>[], start: number): number {
  const { depth, table } = rows[start]!
  const isPart = ({ cells, told, mark, depth: own, table: within }: Row<Words>) =>
    told === undefined && mark === '' && own === depth && within === table && cells.length > 0
  const isMany = (row: Row<Words> | undefined) => row !== undefined && isPart(row) && row.cells.length > 1
  /** It lies in one of the columns. */
  const isSingle = (row: Row<Words>, beside: Row<Words> | undefined) => {
    if (!table || !isPart(row) || !isMany(beside) || lettersOf(row.cells[0]!).length > most.short) return false
    const { area } = row.cells[0]!
    const isInColumn = ({ area: one }: Cell<Words>) =>
      Math.abs(centreOf(area) - centreOf(one)) < one[2] / 2 && area[2] <= one[2] * 1.6
    return beside!.cells.some(isInColumn)
  }
  let end = start
  let beside = rows.slice(start, start + 2).find(isMany)
  while (end < rows.length && (isMany(rows[end]) || isSingle(rows[end]!, beside))) {
    if (isMany(rows[end])) beside = rows[end]
    end += 1
  }
  const count = rows.slice(start, end).filter(isMany).length
  // What only stands beside one another once is no table.
  return count > 1 || (count === 1 && end - start > 1) ? end : start + 1
}

const columnsOf = <Words extends Piece>(table: readonly Row<Words>[]): Box[] =>
  table
    .reduce((widest, row) => (row.cells.length > widest.cells.length ? row : widest))
    .cells.map(({ area, box }) => (area[2] > 0 ? area : box))

/** For each cell its columns. Undefined for a row that is made in another way. */
function placesIn<Words extends Piece>({ cells }: Row<Words>, columns: readonly Box[]): number[][] | undefined {
  const taken = new Set<number>()
  const places: number[][] = []
  for (const { area, box } of cells) {
    const over = columns.flatMap((column, at) =>
      centreOf(column) >= area[0] - 2 && centreOf(column) <= endOf(area) + 2 ? [at] : [],
    )
    const distances = columns.map((column) => Math.abs(centreOf(column) - centreOf(box)))
    const own = over.length > 0 ? over : [distances.indexOf(Math.min(...distances))]
    const free = own.filter((at) => !taken.has(at))
    if (free.length === 0) return undefined
    for (const at of free) taken.add(at)
    places.push(free)
  }
  // A title over all of it is no cell.
  return places.length === 1 && places[0]!.length === columns.length ? undefined : places
}
