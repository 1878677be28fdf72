/** Where each row of a sheet stands once others were put in or taken out. Rows count from 1. */
export class RowShift {
  private readonly added = new Map<number, number>()
  private readonly cut = new Set<number>()

  /** `headings` are rows with the names of columns. */
  constructor(
    edits: readonly { row: number; kind: 'add' | 'cut' }[],
    private readonly headings: ReadonlySet<number> = new Set(),
  ) {
    for (const { row, kind } of edits) {
      if (kind === 'cut') this.cut.add(row)
      else this.added.set(row, (this.added.get(row) ?? 0) + 1)
    }
  }

  at(row: number): number {
    let now = row
    for (const one of this.cut) if (one < row) now -= 1
    for (const [behind, count] of this.added) if (behind < row) now += count
    return now
  }

  isGone(row: number): boolean {
    return this.cut.has(row)
  }

  /** So many were put in right behind it. */
  behind(row: number): number {
    return this.added.get(row) ?? 0
  }

  isHeading(row: number): boolean {
    return this.headings.has(row) && !this.isGone(row)
  }

  /** Where a list begins that began there: what was put between the headings and its first row belongs to it. */
  start(row: number): number {
    return this.at(row) - (this.isHeading(row - 1) ? this.behind(row - 1) : 0)
  }

  /**
   * Throws `Lost` when nothing of it is left. `isTotal` when whoever reads it means what comes behind its end, too, and
   * `isWhole` when it means the list from its start.
   */
  range(first: number, last: number, isTotal: boolean, isWhole = false): [first: number, last: number] {
    const [top, bottom] = first <= last ? [first, last] : [last, first]
    const start = isWhole ? this.start(top) : this.at(top)
    const more = isTotal && bottom > top ? this.behind(bottom) : 0
    const end = this.at(bottom) - Number(this.isGone(bottom)) + more
    if (end < start) throw new Lost()
    return [start, end]
  }
}

/** Something still needs a row that was to go. */
export class Lost extends Error {}

/** What a table calls its columns, as in "Sales[[#This Row],[Q3]]", or the number of another file: these are no cells. */
export const bracketed: string = /\[(?:'.|[^[\]']|\[(?:'.|[^[\]'])*\])*\]/.source

const cell = /(\$?[A-Z]{1,3}\$?)(\d{1,7})(?::(\$?[A-Z]{1,3}\$?)(\d{1,7}))?/.source
const references = new RegExp(
  `"(?:[^"]|"")*"|${bracketed}(?:[\\p{L}_][\\p{L}\\p{N}_.]*!(?:${cell.replaceAll(/\((?!\?)/g, '(?:')})?)?|((?:'(?:[^']|'')+'|[\\p{L}_][\\p{L}\\p{N}_.]*)!)?(?<![\\p{L}\\p{N}_.$])${cell}(?![\\p{L}\\p{N}_(.!])`,
  'gu',
)

interface Reader {
  /** The sheet whose rows have moved. */
  name: string
  /** The row of that sheet in which the formula stands, as it was; nothing for one elsewhere. */
  row?: number
  /** It reads others in place of these rows, but for what is fixed to them. */
  instead?: ReadonlyMap<number, number>
}

/** A formula that reads the same cells as before, and of a list also what was put below its headings or behind its end. */
export function shiftedFormula(formula: string, shift: RowShift, { name, row, instead }: Reader): string {
  return formula.replace(references, (whole, sheet = '', column = '', first = '', last = '', end = '') => {
    if (!column) return whole
    const named = sheet.slice(0, -1).replace(/^'|'$/g, '').replaceAll("''", "'")
    if (sheet ? named.toLowerCase() !== name.toLowerCase() : row === undefined) return whole
    const isFixed = (letters: string) => letters.endsWith('$')
    const other = (letters: string, digits: string) =>
      sheet || isFixed(letters) ? undefined : instead?.get(Number(digits))
    const [start, stop] = [other(column, first), other(last, end)]
    if (!last) {
      if (start !== undefined) return column + start
      if (shift.isGone(Number(first))) throw new Lost()
      return sheet + column + shift.at(Number(first))
    }
    // Across one row, or from a fixed one to it.
    if (stop !== undefined && (start !== undefined || isFixed(column))) {
      return `${column}${start ?? shift.start(Number(first))}:${last}${stop}`
    }
    const [top, bottom] = [Math.min(Number(first), Number(end)), Math.max(Number(first), Number(end))]
    // A total may also stand above the headings.
    const isTotal = row === undefined || row > bottom || (row < top && shift.isHeading(top - 1))
    // One row may be read across. A sum that grows from row to row has a fixed start.
    const isWhole = first === end ? isFixed(column) && !isFixed(last) : isTotal || isFixed(column)
    const [from, to] = shift.range(top, bottom, isTotal, isWhole)
    return `${sheet}${column}${from}:${last}${to}`
  })
}

/** Whether it works with cells of that row, so that one in another row would work with those of its own. */
export function isOfRow(formula: string, row: number): boolean {
  if (/\[#This Row\]/i.test(formula)) return true
  return Array.from(formula.matchAll(references)).some(([, sheet, column = '', first, last = '', end]) => {
    const isHere = (letters: string, digits?: string) => !letters.endsWith('$') && Number(digits) === row
    if (sheet || !column) return false
    return last ? isHere(last, end) && (column.endsWith('$') || isHere(column, first)) : isHere(column, first)
  })
}
