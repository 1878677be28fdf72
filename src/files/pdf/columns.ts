import { isFigure } from '#files/tables/table'

/** A piece of text on a page, as far as its place matters. */
export interface Box {
  x: number
  /** From the lower edge. */
  y: number
  width?: number
  height?: number
  dir?: string
  str?: string
}

const endOf = ({ x, width = 0 }: Box) => x + width

/** In the middle of the page there is white between two columns, and only this much of the text may reach over it. */
const narrowest = 8
const mostAcross = 0.2
/** Text runs on to the end of its column. In a table most cells stay short. */
const leastFilled = 0.5
const leastLines = 5

/** Pieces of one line without white between them: a change of the type ends a piece, but no column. */
interface Run<Piece> extends Required<Pick<Box, 'x' | 'y' | 'width'>> {
  pieces: Piece[]
}

/**
 * The pieces of a page in groups, one behind another as people read them: the left column before the right one, between
 * titles that stand above both. A page without columns is one group, and so is a table.
 */
export function readingOrder<Piece extends Box>(pieces: readonly Piece[]): Piece[][] {
  const fromRight = pieces.filter(({ dir }) => dir === 'rtl').length > pieces.length / 2
  return inOrder(runsIn(pieces), fromRight).map((runs) => runs.flatMap((run) => run.pieces))
}

function runsIn<Piece extends Box>(pieces: readonly Piece[]): Run<Piece>[] {
  const runs: Run<Piece>[] = []
  for (const piece of [...pieces].sort((one, other) => Math.round(other.y - one.y) || one.x - other.x)) {
    const last = runs.at(-1)
    if (last && Math.abs(last.y - piece.y) < 2 && piece.x - endOf(last) < narrowest) {
      last.width = Math.max(endOf(last), endOf(piece)) - last.x
      last.pieces.push(piece)
    } else runs.push({ x: piece.x, y: piece.y, width: piece.width ?? 0, pieces: [piece] })
  }
  return runs
}

function inOrder<Piece extends Box>(runs: readonly Run<Piece>[], fromRight: boolean): Run<Piece>[][] {
  const gutter = gutterOf(runs)
  if (!gutter) return [[...runs]]
  const isAcross = (run: Run<Piece>) => run.x < gutter.from && endOf(run) > gutter.from
  const groups: Run<Piece>[][] = []
  let rest = runs.filter((run) => !isAcross(run))
  const readAbove = (y: number) => {
    const above = rest.filter((run) => run.y > y)
    rest = rest.filter((run) => run.y <= y)
    const sides = [above.filter(({ x }) => x < gutter.from), above.filter(({ x }) => x >= gutter.from)]
    for (const side of fromRight ? sides.reverse() : sides)
      if (side.length > 0) groups.push(...inOrder(side, fromRight))
  }
  for (const run of runs.filter(isAcross).sort((one, other) => other.y - one.y)) {
    readAbove(run.y)
    // The lines of one title belong together.
    if (groups.at(-1)?.every(isAcross)) groups.at(-1)!.push(run)
    else groups.push([run])
  }
  readAbove(Number.NEGATIVE_INFINITY)
  return groups
}

interface Gutter {
  from: number
  to: number
}

/** The white between two columns of running text, if there is one. */
function gutterOf(runs: readonly Run<Box>[]): Gutter | null {
  const left = Math.min(...runs.map(({ x }) => x))
  const right = Math.max(...runs.map(endOf))
  let best: (Gutter & { across: number }) | null = null
  // A column begins where many of its lines do.
  for (const to of new Set(runs.map(({ x }) => x))) {
    if (to < left + (right - left) * 0.25 || to > left + (right - left) * 0.75) continue
    const before = runs.filter(({ x }) => x < to)
    const beside = before.map(endOf).filter((end) => end < to)
    const across = before.length - beside.length
    const from = beside.reduce((one, other) => Math.max(one, other), left)
    if (to - from < narrowest || across > runs.length * mostAcross) continue
    const isBetter = !best || across < best.across || (across === best.across && to - from > best.to - best.from)
    if (isBetter && isText(runs, { from, to }, left, right)) best = { from, to, across }
  }
  return best
}

function isText(runs: readonly Run<Box>[], { from, to }: Gutter, left: number, right: number): boolean {
  const sides = [
    { own: runs.filter((run) => endOf(run) <= from), width: from - left },
    { own: runs.filter(({ x }) => x >= to), width: right - to },
  ]
  return sides.every(({ own, width }) => {
    const lines = new Map<number, number>()
    for (const run of own) lines.set(Math.round(run.y), (lines.get(Math.round(run.y)) ?? 0) + (run.width ?? 0))
    const filled = [...lines.values()].sort((one, other) => one - other)
    // Amounts below each other are a column of a table, however narrow it is.
    const amounts = own.filter(({ pieces }) =>
      isFigure(
        pieces
          .map(({ str = '' }) => str)
          .join('')
          .trim(),
      ),
    )
    const isFull = filled.length >= leastLines && filled[filled.length >> 1]! >= width * leastFilled
    return isFull && amounts.length <= own.length / 2
  })
}

/** The rows of a table with a cell for each of its columns, also where one is empty: the others would slide into its place. */
export function inColumns<Piece extends Box>(rows: readonly Piece[][][]): Piece[][][] {
  const columns: { from: number; to: number }[] = []
  const spans = rows.flatMap((cells) => cells.map((cell) => ({ from: cell[0]!.x, to: endOf(cell.at(-1)!) })))
  for (const { from, to } of spans.sort((one, other) => one.from - other.from)) {
    const last = columns.at(-1)
    if (last && from <= last.to) last.to = Math.max(last.to, to)
    else columns.push({ from, to })
  }
  return rows.map((cells) =>
    columns.map(({ from, to }) => cells.filter(([first]) => first!.x >= from && first!.x <= to).flat()),
  )
}
