import { letterToCol116 } from '#documents/office/cell-names'
import { lettersOf } from '#files/office/letters'
import type { Strip } from '#files/office/table-edits'
import { isFigure } from '#files/tables/table'
import { once } from '#rules/worked-out-once'

/** Where each row of a sheet stands once others were put in or taken out, or each of its columns. They count from 1. */
export class Shift {
  private readonly added = new Map<number, number>()
  /** Of those that were put in, how many go on with the list that ends there. */
  private readonly entries = new Map<number, number>()
  private readonly cut = new Set<number>()
  /** The last that a sheet can have. Whoever names it means all of a column, or of a row. */
  private readonly last: number

  /** `headings` are rows with the names of columns. */
  constructor(
    edits: readonly (Pick<Strip, 'place' | 'kind'> & Partial<Strip>)[],
    private readonly headings: ReadonlySet<number> = new Set(),
  ) {
    this.last = edits[0]?.along === 'columns' ? 16_384 : 1_048_576
    const closed = new Set<number>()
    for (const edit of edits) {
      const { place, kind } = edit
      if (kind === 'cut') this.cut.add(place)
      else this.added.set(place, this.behind(place) + 1)
      if (kind === 'add' && isSum(edit)) closed.add(place)
      if (kind === 'add' && !closed.has(place)) this.entries.set(place, (this.entries.get(place) ?? 0) + 1)
    }
  }

  at(place: number): number {
    let now = place
    for (const one of this.cut) if (one < place) now -= 1
    for (const [behind, count] of this.added) if (behind < place) now += count
    return now
  }

  isGone(place: number): boolean {
    return this.cut.has(place)
  }

  /** Whether what stands there now was put in. */
  isNew(now: number): boolean {
    return Array.from(this.added).some(([behind, count]) => now >= this.next(behind) && now < this.next(behind) + count)
  }

  /** So many were put in right behind it. */
  behind(place: number): number {
    return this.added.get(place) ?? 0
  }

  /** Where those that were put in behind it begin. */
  next(place: number): number {
    return this.at(place) + Number(!this.isGone(place))
  }

  isHeading(row: number): boolean {
    return this.headings.has(row) && !this.isGone(row)
  }

  /** Where a list begins that began there: what was put between the headings and its first row belongs to it. */
  start(row: number): number {
    return this.at(row) - (this.isHeading(row - 1) ? (this.entries.get(row - 1) ?? 0) : 0)
  }

  /**
   * Throws `Lost` when nothing of it is left. `isTotal` when whoever reads it means what comes behind its end, too, and
   * `isWhole` when it means the list from its start.
   */
  range(first: number, last: number, isTotal: boolean, isWhole = false): [first: number, last: number] {
    const [top, bottom] = first <= last ? [first, last] : [last, first]
    const start = isWhole ? this.start(top) : this.at(top)
    const more = isTotal && bottom > top ? (this.entries.get(bottom) ?? 0) : 0
    const end = bottom === this.last ? bottom : this.at(bottom) - Number(this.isGone(bottom)) + more
    if (end < start) throw new Lost()
    return [start, end]
  }
}

const stretch = /(?<![\w!$])\$?([A-Z]{1,3})\$?(\d+):\$?([A-Z]{1,3})\$?(\d+)(?!\d)/

/**
 * "Total | =SUM(B2:B5)" adds up the rows beside it and is none of them: others that add them up would count all of it
 * twice. A row with a number of its own is one, also where a sum grows along with the list.
 */
function isSum({ place, along = 'rows', values = [] }: Pick<Strip, 'place'> & Partial<Strip>): boolean {
  return values.some((value) => isSumBeside(value, place, along)) && !values.some((value) => isFigure(value))
}

/** Whether a formula behind that place reads the list that ends or begins there. */
export function isSumBeside(value: string, place: number, along: Strip['along'] = 'rows'): boolean {
  const [, left = '', top, right = '', bottom] = (value.startsWith('=') && stretch.exec(value)) || []
  if (!left) return false
  const [first, last] = along === 'rows' ? [Number(top), Number(bottom)] : [columnOf(left), columnOf(right)]
  const isInLine = along === 'rows' ? left === right : top === bottom
  return isInLine && ([place, place + 1].includes(last) || first === place + 1)
}

/** Something still needs what was to go. */
export class Lost extends Error {}

/** What a table calls its columns, as in "Sales[[#This Row],[Q3]]", or the number of another file: these are no cells. */
export const bracketed: string = /\[(?:'.|[^[\]']|\[(?:'.|[^[\]'])*\])*\]/.source

/** The name of a sheet, or of the first and the last of several. */
export const sheetName: string = String.raw`(?:'(?:[^']|''){1,70}'|(?<![\p{L}\p{N}_.])[\p{L}_][\p{L}\p{N}_.]*(?::[\p{L}_][\p{L}\p{N}_.]*)?)!`

/** Finds cells with the sheet before them, and passes over texts and other files. */
const referencesOf = (cell: string) =>
  new RegExp(
    `"(?:[^"]|"")*"|${bracketed}(?:[\\p{L}_][\\p{L}\\p{N}_.]*!(?:${cell.replaceAll(/\((?!\?)/g, '(?:')})?)?|(${sheetName})?(?<![\\p{L}\\p{N}_.$])${cell}(?![\\p{L}\\p{N}_(.!])`,
    'gu',
  )

/** Whole rows, as in "$1:$2", have no columns. */
const references = once(() =>
  referencesOf(/(\$?[A-Z]{1,3}\$?|\$?)(\d{1,7})(?::(\$?[A-Z]{1,3}\$?|\$?)(\d{1,7}))?/.source),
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
export function shiftedFormula(formula: string, shift: Shift, { name, row, instead }: Reader): string {
  return formula.replace(references(), (whole, sheet = '', column = '', first = '', last = '', end = '') => {
    const isWholeRows = end !== '' && !/[A-Z]/.test(column + last)
    if (!/[A-Z]/.test(column) && !isWholeRows) return whole
    if (sheet ? !isCalled(sheet, name) : row === undefined) return whole
    const isFixed = (letters: string) => letters.endsWith('$')
    const other = (letters: string, digits: string) =>
      sheet || isFixed(letters) ? undefined : instead?.get(Number(digits))
    const [start, stop] = [other(column, first), other(last, end)]
    if (!end) {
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
    const isTotal = !isWholeRows && (row === undefined || row > bottom || (row < top && shift.isHeading(top - 1)))
    // One row may be read across. A sum that grows from row to row has a fixed start.
    const isWhole = !isWholeRows && (first === end ? isFixed(column) && !isFixed(last) : isTotal || isFixed(column))
    const [from, to] = shift.range(top, bottom, isTotal, isWhole)
    return `${sheet}${column}${from}:${last}${to}`
  })
}

/** "'My list'!" or "Data!" */
const isCalled = (sheet: string, name: string) =>
  sheet.slice(0, -1).replace(/^'|'$/g, '').replaceAll("''", "'").toLowerCase() === name.toLowerCase()

/** Whether it works with cells of that row, so that one in another row would work with those of its own. */
export function isOfRow(formula: string, row: number): boolean {
  if (/\[#This Row\]/i.test(formula)) return true
  return Array.from(formula.matchAll(references())).some(([, sheet, column = '', first, last = '', end]) => {
    const isHere = (letters: string, digits?: string) => !letters.endsWith('$') && Number(digits) === row
    if (sheet || !column) return false
    return last ? isHere(last, end) && (column.endsWith('$') || isHere(column, first)) : isHere(column, first)
  })
}

const acrossColumns = once(() =>
  referencesOf(/(\$?)([A-Z]{1,3})(\$?\d{1,7})?(?::(\$?)([A-Z]{1,3})(\$?\d{1,7})?)?/.source),
)

/**
 * The same where columns have moved. `place` is the column of the formula, as it was, and nothing for one that stands
 * elsewhere. A total at the right also takes in what was put behind the end of its cells.
 */
export function columnFormula(
  formula: string,
  shift: Shift,
  { name, place }: { name: string; place?: number },
): string {
  const numbered = withLookups(formula, shift, (sheet) => (sheet ? isCalled(sheet, name) : place !== undefined))
  return numbered.replace(
    acrossColumns(),
    (whole, sheet = '', fixed = '', first = '', top = '', isFixed = '', last = '', bottom = '') => {
      // "B:B" is a column, and "B" the name of something.
      if (!first || Boolean(top) !== Boolean(last ? bottom : top) || !(top || last)) return whole
      if (sheet ? !isCalled(sheet, name) : place === undefined) return whole
      const start = columnOf(first)
      if (!last) {
        if (shift.isGone(start)) throw new Lost()
        return `${sheet}${fixed}${lettersOf(shift.at(start) - 1)}${top}`
      }
      const end = columnOf(last)
      const isTotal = place === undefined || place > Math.max(start, end)
      const [from, to] = shift.range(start, end, isTotal)
      return `${sheet}${fixed}${lettersOf(from - 1)}${top}:${isFixed}${lettersOf(to - 1)}${bottom}`
    },
  )
}

const columnOf = (letters: string) => letterToCol116(letters) + 1

const lookup =
  /(\bVLOOKUP\([^,()]+,\s*)((?:'(?:[^']|'')+'|[\p{L}_][\p{L}\p{N}_.]*)!)?(\$?)([A-Z]{1,3})([^,()]*,\s*)(\d+)(?=\s*[,)])/gu

/** "The third column of these cells" may be the fourth one now. */
function withLookups(formula: string, shift: Shift, isMoved: (sheet?: string) => boolean): string {
  return formula.replace(lookup, (whole, start, sheet, fixed, first, between, count) => {
    if (!isMoved(sheet)) return whole
    const left = columnOf(first)
    const wanted = left + Number(count) - 1
    if (shift.isGone(wanted)) throw new Lost()
    return `${start}${sheet ?? ''}${fixed}${first}${between}${shift.at(wanted) - shift.at(left) + 1}`
  })
}

/** Whether it adds up cells that stand above it, and nothing else, so that the column beside it can do the same. */
export function isOfColumn(formula: string, column: number): boolean {
  const found = Array.from(formula.matchAll(acrossColumns()))
  return (
    found.some(([, , , first, , , last]) => first && last) &&
    found.every(([, sheet, fixed, first, , isFixed, last = first]) => {
      const isOwn = first !== undefined && columnOf(first) === column && columnOf(last!) === column
      return isOwn && !sheet && !fixed && !isFixed
    })
  )
}
