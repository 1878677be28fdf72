import {
  attributeOf,
  type Bases,
  type Cell,
  formulaIn,
  formulaPattern,
  isNumber,
  isOfLists,
  moved,
  type Row,
  rowsOf,
} from '#files/office/cells'
import { changeWorkbook, workOut } from '#files/office/change-workbook'
import { endingAbove } from '#files/office/formula-names'
import { lettersOf } from '#files/office/letters'
import { cellsApart, type Moves, withMoved, withoutResultsOf } from '#files/office/moved-parts'
import { open, sheetNamed } from '#files/office/opened'
import { encode } from '#files/office/paragraphs'
import { isOfRow, isSumBeside, Lost, Shift, shiftedFormula } from '#files/office/shift'
import type { SheetEdit, Strip } from '#files/office/table-edits'

/** Puts rows into one sheet and takes others out. */
export async function changeRows(file: Blob, edits: readonly Strip[]): Promise<Blob | null> {
  const before = await open(file)
  const target = sheetNamed(before, edits[0]?.sheet)
  if (!target) return null
  const beside = new Map(edits.flatMap(({ place }) => [place, place + 1].map((one) => [one, 'all'] as const)))
  const opened = withoutResultsOf(before, target, beside)
  try {
    const shift = new Shift(edits, headingsOf(opened.text(target.path)))
    const moves: Moves = { shift, along: 'rows', name: target.name }
    const made = await withMoved(file, opened, target, moves, (xml) => shiftedSheet(xml, moves))
    const values = newValues(edits, shift, target.name)
    return made && (values.length > 0 ? changeWorkbook(made, values) : workOut(made))
  } catch (error) {
    if (!(error instanceof Lost)) throw error
    return emptiedInstead(file, emptiedCells(opened.text(target.path), edits, target.name), edits, changeRows)
  }
}

/** Rows and columns that others still read can only be emptied. What is to be added comes all the same. */
export async function emptiedInstead(
  file: Blob,
  emptied: readonly SheetEdit[],
  strips: readonly Strip[],
  change: (file: Blob, strips: readonly Strip[]) => Promise<Blob | null>,
): Promise<Blob | null> {
  const added = strips.filter(({ kind }) => kind === 'add')
  const without = emptied.length > 0 ? await changeWorkbook(file, emptied) : null
  return without && added.length > 0 ? change(without, added) : without
}

function newValues(edits: readonly Strip[], shift: Shift, sheet: string): SheetEdit[] {
  const before = new Map<number, number>()
  return edits.flatMap(({ kind, place, values }) => {
    if (kind === 'cut') return []
    const earlier = before.get(place) ?? 0
    before.set(place, earlier + 1)
    const at = shift.next(place) + earlier
    return values.flatMap((given, column) => {
      const letters = lettersOf(column)
      // It goes on reading the list, whatever else comes and goes there.
      const value = isSumBeside(given, place)
        ? shiftedFormula(endingAbove(given, letters, place + 1), shift, { name: sheet, row: place + 1 })
        : given
      return value ? { sheet, cell: `${letters}${at}`, value } : []
    })
  })
}

/** A balance stays where a row can't go: those below go on from it. */
function emptiedCells(xml: string, edits: readonly Strip[], sheet: string): SheetEdit[] {
  const gone = new Set(edits.flatMap(({ kind, place }) => (kind === 'cut' ? place : [])))
  const bases: Bases = new Map()
  let above: Formulas = { row: 0, formulas: new Map() }
  return rowsOf(xml).flatMap(({ number, cells }) => {
    const formulas = new Map(Array.from(cells, ([column, cell]) => [column, formulaIn(cell, number, column, bases)]))
    const stays = (column: number, formula: string) =>
      new RegExp(`(?<![\\w!$:])${lettersOf(column)}${number - 1}(?![\\d:])`).test(formula) &&
      isContinued(formula, column, number, above)
    const emptied = [...formulas].filter(([column, formula]) => gone.has(number) && !stays(column, formula))
    above = { row: number, formulas }
    return emptied.map(([column]) => ({ sheet, cell: `${lettersOf(column)}${number}`, value: '' }))
  })
}

/** The first row, and those of words alone. One that the next row adds up is an entry whose amount is still missing. */
function headingsOf(sheet: string): Set<number> {
  const rows = rowsOf(sheet)
  const isAddedUp = (number: number, next?: Row) =>
    Array.from(next?.cells.values() ?? []).some(({ inner }) =>
      new RegExp(`:\\$?[A-Z]{1,3}\\$?${number}(?!\\d)`).test(inner),
    )
  const headings = rows.filter((row, place) => {
    const isOfWords = !hasFigures(row) && Array.from(row.cells.values()).some(({ inner }) => inner)
    return place === 0 || (isOfWords && !isAddedUp(row.number, rows[place + 1]))
  })
  return new Set(headings.map(({ number }) => number))
}

const hasFigures = ({ cells }: Row) =>
  Array.from(cells.values()).some((cell) => isNumber(cell) || formulaPattern.test(cell.inner))

function shiftedSheet(sheet: string, moves: Moves): string {
  const { shift, name } = moves
  const { data, around } = cellsApart(sheet, moves)
  const rows = rowsOf(data)
  const bases: Bases = new Map()
  const written: string[] = []
  let above: Formulas = { row: 0, formulas: new Map() }
  for (const [place, { number, attributes, cells }] of rows.entries()) {
    const formulas = new Map<number, string>()
    const isBesideOther = shift.behind(number - 1) > 0 || shift.isGone(number - 1)
    // What it read there, it reads in the row that is above it now.
    const instead = new Map([
      [number - 1, shift.at(number) - 1],
      [number, shift.at(number)],
    ])
    const now = Array.from(cells, ([column, cell]): [number, Cell, string] => {
      const formula = formulaIn(cell, number, column, bases)
      formulas.set(column, formula)
      if (!formula || shift.isGone(number)) return [column, cell, formula]
      const goesOn = isBesideOther && isContinued(formula, column, number, above)
      return [column, cell, shiftedFormula(formula, shift, { name, row: number, ...(goesOn && { instead }) })]
    })
    // Of rows that go, the first one tells how those behind them read what stays above.
    if (!(shift.isGone(number) && shift.isGone(number - 1))) above = { row: number, formulas }
    if (!shift.isGone(number)) written.push(rowXml(attributes, shift.at(number), now))
    const count = shift.behind(number)
    // Below the names of the columns, a new row looks like the next one.
    const next = shift.isHeading(number) ? rows[place + 1] : undefined
    const isLikeNext = next?.number === number + 1 && (place === 0 || hasFigures(next))
    const like = isLikeNext ? next : { number, attributes, cells }
    for (let added = 0; added < count; added += 1) {
      const at = shift.next(number) + added
      const own = new Map([
        [like.number - 1, at - 1],
        [like.number, at],
      ])
      const formulaOf = (formula: string) => shiftedFormula(formula, shift, { name, row: like.number, instead: own })
      written.push(newRow(like, at, bases, formulaOf))
    }
  }
  return around(written)
}

interface Formulas {
  row: number
  /** By column. */
  formulas: ReadonlyMap<number, string>
}

/** Whether a formula does in its row what that other one does further above, as those of a balance. */
const isContinued = (formula: string, column: number, row: number, above: Formulas) =>
  formula !== '' && formula === moved(above.formulas.get(column) ?? '', row - above.row, 0)

export function rowXml(attributes: string, number: number, cells: readonly [number, Cell, string][]): string {
  const own = attributes.replace(/ (?:r|spans)="[^"]*"|\s*\/$/g, '')
  const inner = cells.map(([column, cell, formula]) => {
    const head = cell.attributes.replace(/(?:^|\s)r="[^"]*"|\s*\/$/g, '')
    const name = `${lettersOf(column)}${number}`
    const kind = isOfLists(cell.inner) ? ` t="array" ref="${name}"` : ''
    const content = formula ? cell.inner.replace(formulaPattern, () => `<f${kind}>${encode(formula)}</f>`) : cell.inner
    return `<c r="${name}"${head && ` ${head.trim()}`}${content ? `>${content}</c>` : '/>'}`
  })
  return `<row r="${number}"${own && ` ${own.trim()}`}>${inner.join('')}</row>`
}

/** It looks like another, and works out what that works out of its own cells. */
function newRow(
  { number, attributes, cells }: Row,
  at: number,
  bases: Bases,
  now: (formula: string) => string,
): string {
  const own = Array.from(cells, ([column, cell]): [number, Cell, string] => {
    const formula = formulaIn(cell, number, column, bases)
    const style = attributeOf(cell.attributes, 's')
    const copied = isOfRow(formula, number) ? now(formula) : ''
    const inner = isOfLists(cell.inner) ? '<f t="array"></f>' : '<f></f>'
    return [column, { xml: '', attributes: style && ` s="${style}"`, inner: copied && inner }, copied]
  })
  return rowXml(attributes, at, own)
}
