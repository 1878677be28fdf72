import { dayCalls, givesDay } from '#documents/office/formula-days'
import {
  attributeOf,
  type Bases,
  type Cell,
  formulaIn,
  formulaPattern,
  isNumber,
  moved,
  type Row,
  rowsOf,
} from '#files/office/cells'
import { changeWorkbook, workOut } from '#files/office/change-workbook'
import { formulaInFile } from '#files/office/formula-names'
import { lettersOf } from '#files/office/letters'
import { cellsApart, type Moves, withMoved, withoutResultsOf } from '#files/office/moved-parts'
import { type ColumnName, namesColumns, withColumnNames } from '#files/office/named-areas'
import { type Opened, open, type Sheet, sheetNamed, tablesOf } from '#files/office/opened'
import { decode, encode } from '#files/office/paragraphs'
import { emptiedInstead, rowXml } from '#files/office/rows'
import { builtInForms, xlsxCellRefCol20, xlsxIsDateFormat20, xlsxNumberFormats20 } from '#files/office/sheets'
import { columnFormula, isOfColumn, isOfRow, Lost, Shift } from '#files/office/shift'
import type { SheetEdit, Strip } from '#files/office/table-edits'
import { isFigure } from '#files/tables/table'
import { safely } from '#rules/text'

/** Puts columns into one sheet and takes others out. Formulas, widths, filters and charts go on with their cells. */
export async function changeColumns(file: Blob, strips: readonly Strip[]): Promise<Blob | null> {
  const before = await open(file)
  const target = sheetNamed(before, strips[0]?.sheet)
  if (!target) return null
  const gone = new Set(strips.flatMap(({ kind, place }) => (kind === 'cut' ? place - 1 : [])))
  const rows = rowsOf(before.text(target.path))
  const moves: Moves = { shift: new Shift(strips), along: 'columns', name: target.name }
  const opened = withoutResultsOf(before, target, new Map(rows.map(({ number }) => [number, gone])))
  let values: SheetEdit[] | null = null
  try {
    values = newValues(before, target, strips, moves)
    const made = await withMoved(file, withTables(opened, target, moves), target, moves, (xml) =>
      movedSheet(xml, moves, looksOf(strips, xlsxNumberFormats20(before.office, builtInForms))),
    )
    if (made && (await isReadByName(made, namesOf(before, target, gone)))) throw new Lost()
    return made && (values.length > 0 ? changeWorkbook(made, values) : workOut(made))
  } catch (error) {
    if (!(error instanceof Lost)) throw error
    // What is worked out of a column that goes can't be had.
    if (!values) return null
    const emptied = rows.flatMap(({ number, cells }) =>
      Array.from(cells.keys())
        .filter((column) => gone.has(column))
        .map((column) => ({ sheet: target.name, cell: `${lettersOf(column)}${number}`, value: '' })),
    )
    return emptiedInstead(file, emptied, strips, changeColumns)
  }
}

/** What lists call their columns that go. */
function namesOf(opened: Opened, { path }: Sheet, gone: ReadonlySet<number>): ColumnName[] {
  return tablesOf(opened, path).flatMap(({ xml, first }) => {
    const table = decode(/\sdisplayName="([^"]*)"/.exec(xml)?.[1] ?? '')
    const columns = xml.match(/<tableColumn\b[^<>]*>/g) ?? []
    return columns.flatMap((column, at) =>
      gone.has(first + at) ? { table, old: decode(attributeOf(column, 'name')), now: '' } : [],
    )
  })
}

async function isReadByName(made: Blob, gone: readonly ColumnName[]): Promise<boolean> {
  if (gone.length === 0) return false
  const { office, text } = await open(made)
  return office.paths.some((path) => namesColumns.test(path) && withColumnNames(text(path), gone) !== text(path))
}

/** New rows by the columns that are there now. */
export function withColumns(rows: readonly Strip[], columns: readonly Strip[]): readonly Strip[] {
  if (columns.length === 0) return rows
  const shift = new Shift(columns)
  return rows.map((row) => {
    const values: string[] = []
    for (const [place, value] of row.values.entries()) {
      const isFormula = value.startsWith('=')
      const read = () => columnFormula(value, shift, { name: row.sheet, place: place + 1 })
      // What reads a column that goes is left to the neighbours.
      if (!shift.isGone(place + 1)) values[shift.at(place + 1) - 1] = isFormula ? safely(read, '') : value
    }
    return { ...row, values: Array.from(values, (value) => value ?? '') }
  })
}

/** Which cell of its row one of a new column looks like. */
type Likes = (beside: Cell | undefined, row: ReadonlyMap<number, Cell>, place: number, at: number) => Cell | undefined

const day = /^\d{4}-\d\d-\d\d/

/** Usually the one beside it. But as a day, the number 3 would read "2 January 1900", and a day as an amount is none. */
function looksOf(strips: readonly Strip[], formats: readonly (string | null)[]): Likes {
  const isOfDays = (cell: Cell) => xlsxIsDateFormat20(formats[Number(attributeOf(cell.attributes, 's'))])
  const added = strips.filter(({ kind }) => kind === 'add')
  /** "=B2-TODAY()" gives a number of days, which is none. */
  const countsDays = (value: string, row: ReadonlyMap<number, Cell>) => {
    const formula = formulaInFile(value)
    if (!formula.startsWith('=') || givesDay(formula) !== null) return givesDay(formula) === false
    const read = Array.from(formula.matchAll(/(?<![\w!'$])\$?([A-Z]{1,3})\$?\d+/g), ([, letters]) =>
      row.get(xlsxCellRefCol20(`${letters}1`)),
    )
    const days = read.filter((cell) => cell && isOfDays(cell)).length + (formula.match(dayCalls)?.length ?? 0)
    return formula.includes('-') && days > 1
  }
  return (beside, row, place, at) => {
    const values = added.filter((strip) => strip.place === place)[at]?.values ?? []
    const hasDays = values.some((value) => day.test(value))
    const hasNumbers = values.some((value) => isFigure(value) || countsDays(value, row))
    if (!beside || !(hasDays || hasNumbers) || isOfDays(beside) === hasDays) return beside
    const fitting = Array.from(row.values()).find((cell) => cell.inner && isOfDays(cell) === hasDays)
    return fitting ?? (hasDays ? beside : undefined)
  }
}

function movedSheet(sheet: string, moves: Moves, likes: Likes): string {
  const { shift, name } = moves
  const { data, around } = cellsApart(sheet, moves, (xml) => withFilters(withWidths(xml, shift), shift))
  const bases: Bases = new Map()
  const rows = rowsOf(data).map(({ number, attributes, cells }) => {
    const now: [number, Cell, string][] = []
    const fresh = (beside: Cell | undefined, place: number, start: number) => {
      for (let at = 0; at < shift.behind(place); at += 1) {
        const styleOf = (cell: Cell | undefined) => attributeOf(cell?.attributes ?? '', 's')
        // Without any, it would look like the cell on its left all the same.
        const style = styleOf(likes(beside, cells, place, at)) || (styleOf(beside) && '0')
        if (style) now.push([start + at - 1, { xml: '', attributes: ` s="${style}"`, inner: '' }, ''])
      }
    }
    // What comes before all others looks like the first of them.
    fresh(cells.get(0), 0, 1)
    for (const [column, cell] of [...cells].sort(([one], [other]) => one - other)) {
      const place = column + 1
      const formula = formulaIn(cell, number, column, bases)
      if (!shift.isGone(place)) {
        now.push([shift.at(place) - 1, cell, formula && columnFormula(formula, shift, { name, place })])
      }
      fresh(cell, place, shift.next(place))
    }
    return rowXml(attributes, number, now)
  })
  return around(rows)
}

/** A new column is as wide as the one on its left. */
function withWidths(xml: string, shift: Shift): string {
  return xml.replace(/<cols>([\s\S]*?)<\/cols>/, (_, list: string) => {
    const widths = list.replace(/<col\b[^<>]*>/g, (one) => {
      const [first, last] = [Number(attributeOf(one, 'min')), Number(attributeOf(one, 'max'))]
      const start = first === 1 ? 1 : shift.at(first)
      const end = Math.min(shift.next(last) - 1 + shift.behind(last), 16_384)
      return end < start ? '' : one.replace(/(?<=\smin=")\d+/, String(start)).replace(/(?<=\smax=")\d+/, String(end))
    })
    return widths.trim() && `<cols>${widths}</cols>`
  })
}

/** Which columns are filtered is counted from the first one of the list. */
function withFilters(xml: string, shift: Shift): string {
  return xml.replace(/<autoFilter\b[^<>]*\sref="([A-Z]+\d+)[^<>]*(?<!\/)>[\s\S]*?<\/autoFilter>/g, (whole, corner) => {
    const first = xlsxCellRefCol20(corner) + 1
    return whole.replace(
      /<filterColumn\b[^<>]*?\scolId="(\d+)"(?:[^<>]*\/>|[\s\S]*?<\/filterColumn>)/g,
      (filter, id: string) =>
        shift.isGone(first + Number(id))
          ? ''
          : filter.replace(/(?<=\scolId=")\d+/, String(shift.at(first + Number(id)) - shift.at(first))),
    )
  })
}

/** The workbook whose tables know of their columns. The new ones get their names as soon as their heads are written. */
function withTables(opened: Opened, target: Sheet, { shift, name }: Moves): Opened {
  const now = new Map<string, string>()
  for (const { path, xml, first } of tablesOf(opened, target.path)) {
    const columns = xml.match(/<tableColumn\b(?:[^<>]*\/>|[\s\S]*?<\/tableColumn>)/g) ?? []
    let id = Math.max(0, ...columns.map((column) => Number(attributeOf(column, 'id'))))
    const written = columns.flatMap((column, at) => {
      const place = first + 1 + at
      const fresh = Array.from({ length: shift.behind(place) }, () => {
        id += 1
        return `<tableColumn id="${id}" name="${newName(id)}"/>`
      })
      const own = column.replace(
        /(<(calculatedColumnFormula|totalsRowFormula)\b[^<>]*>)([^<]*)/g,
        (_, start: string, __, formula: string) =>
          start + encode(columnFormula(decode(formula), shift, { name, place })),
      )
      return shift.isGone(place) ? fresh : [own, ...fresh]
    })
    const list = `<tableColumns count="${written.length}">${written.join('')}</tableColumns>`
    now.set(
      path,
      withFilters(xml, shift).replace(/<tableColumns\b[\s\S]*<\/tableColumns>/, () => list),
    )
  }
  return { ...opened, text: (path) => now.get(path) ?? opened.text(path) }
}

const newName = (number: number) => `Column ${number}`

/** What the new columns say, by where they stand now. */
function newValues(opened: Opened, target: Sheet, strips: readonly Strip[], moves: Moves): SheetEdit[] {
  const rows = rowsOf(opened.text(target.path))
  const tables = tablesOf(opened, target.path)
  const before = new Map<number, number>()
  return strips.flatMap((strip) => {
    if (strip.kind === 'cut') return []
    const { place } = strip
    const earlier = before.get(place) ?? 0
    before.set(place, earlier + 1)
    const column = moves.shift.next(place) + earlier
    const values = valuesDown({ ...strip, values: belowTitles(strip.values, rows) }, column, rows, moves)
    for (const { first, last, top } of tables) {
      const isInside = place > first && place <= last + 1
      if (isInside && top > 0 && !values.get(top)) values.set(top, newName(column))
    }
    return Array.from(values, ([row, value]) => ({
      sheet: target.name,
      cell: `${lettersOf(column - 1)}${row}`,
      value,
    }))
  })
}

/** Models begin with the name of a column also where titles or empty rows stand above the names: it belongs beside these. */
function belowTitles(values: readonly string[], rows: readonly Row[]): string[] {
  const isHead = ({ cells }: Row) => Array.from(cells.values()).filter(({ inner }) => inner).length > 1
  const head = (rows.find(isHead)?.number ?? 1) - 1
  const start = values.findIndex(Boolean)
  const next = values.findIndex((value, at) => at > start && value)
  const above = Array.from({ length: head }, () => '')
  if (start < 0 || start >= head) return [...values]
  // Some put the name alone into the first row, and the rest where it belongs.
  return next > head ? [...above, values[start]!, ...values.slice(head + 1)] : [...above, ...values.slice(start)]
}

/** By row. The last formula goes on as far as there is something to work with, and totals are those of the neighbours. */
function valuesDown(
  { place, values }: Strip,
  column: number,
  rows: readonly Row[],
  { shift, name }: Moves,
): Map<number, string> {
  const placed = (value: string) =>
    // What adds up the new column itself names it as it will be called.
    !value.startsWith('=') || isOfColumn(value, column) ? value : columnFormula(value, shift, { name, place })
  const found = new Map(values.flatMap((value, at) => (value ? [[at + 1, placed(value)] as const] : [])))
  const start = Math.min(...found.keys())
  const end = Math.max(...found.keys())
  const last = values[end - 1] ?? ''
  const read = isOfRow(last, end) ? Array.from(last.matchAll(/([A-Z]{1,3})\$?\d/g), ([, letters]) => letters!) : []
  if (!values.some((value) => value.startsWith('=') || isFigure(value))) return found
  const bases: Bases = new Map()
  for (const { number, cells } of rows) {
    const formulas = Array.from(cells, ([at, cell]) => [at + 1, formulaIn(cell, number, at, bases)] as const)
    if (number <= start || found.has(number)) continue
    const source = xlsxCellRefCol20(`${read[0]}1`) + 1
    const isSummed = !isShifted(last) || formulas.some(([at, formula]) => at === source && isOfColumn(formula, at))
    const total = isRatio.test(last) || !isSummed ? undefined : totalAmong(formulas, place)
    const hasFigures = read.some((letters) => {
      const cell = cells.get(xlsxCellRefCol20(`${letters}1`))
      return cell !== undefined && (isNumber(cell) || formulaPattern.test(cell.inner))
    })
    if (total) found.set(number, `=${moved(total.formula, 0, column - total.column)}`)
    else if (number > end && hasFigures) found.set(number, moved(found.get(end)!, number - end, 0))
  }
  return found
}

/** "=B2-7" and "=EDATE(B2,1)" are mostly days, which nobody adds up: they have a total where their source has one. */
const isShifted = (formula: string) =>
  givesDay(formulaInFile(formula)) === true || /^=\s*\$?[A-Z]{1,3}\$?\d+\s*[-+]\s*\d+\s*$/.test(formula)

/** The rate of two totals is that of the whole, while rates can't be added up. */
const isRatio = /[A-Z]\$?\d+\)*\s*\/\s*\(*\$?[A-Z]+\$?\d/

function totalAmong(
  formulas: readonly (readonly [column: number, formula: string])[],
  place: number,
): { column: number; formula: string } | undefined {
  const totals = formulas.flatMap(([column, formula]) => (isOfColumn(formula, column) ? { column, formula } : []))
  return (
    totals.find(({ column }) => column === place) ?? totals.find(({ formula }) => /^(?:SUM|SUBTOTAL)\(/.test(formula))
  )
}
