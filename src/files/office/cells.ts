import { formulaInFile } from '#files/office/formula-names'
import { isHarmless } from '#files/office/harmless-formula'
import { lettersOf } from '#files/office/letters'
import { decode, encode } from '#files/office/paragraphs'
import { xlsxCellRefCol20, xlsxIsDateFormat20 } from '#files/office/sheets'
import { bracketed, sheetName } from '#files/office/shift'
import { dayIn, dayOrderOf } from '#files/tables/cells'

/** What is put into a cell: a text, a number as digits, or a formula that begins with "=". Empty clears it. */
export interface CellEdit {
  /** Such as "B2". */
  cell: string
  value: string
  /** Also where it looks like a number. */
  isText?: boolean
  /** The user has named this number for it. */
  isSaid?: boolean
}

/** The number formats of a workbook by the styles of its cells, and the first day that it counts from. */
export interface Formats {
  formats: readonly (string | null)[]
  shift: number
}

export interface Cell {
  xml: string
  attributes: string
  inner: string
}

export interface Row {
  number: number
  attributes: string
  /** By their columns, which count from 0. */
  cells: Map<number, Cell>
}

export const rowPattern: RegExp = /<row\b((?:[^"'<>]|"[^"]*")*?)(?:\/>|>([\s\S]*?)<\/row>)/g
const cellPattern = /<c\b((?:[^"'<>]|"[^"]*")*?)(?:\/>|>([\s\S]*?)<\/c>)/g

const mostCells = 200_000

/** The corners of "B2" or "B2:B40", with columns that count from 0. Null for what is none, or too much to be changed. */
export function areaOf(name: string): { left: number; right: number; top: number; bottom: number } | null {
  const [first = '', last = first] = name.split(':')
  const [left, right] = [xlsxCellRefCol20(first), xlsxCellRefCol20(last)]
  const [top, bottom] = [first, last].map((one) => Number(/\d+$/.exec(one)![0])) as [number, number]
  const isArea = left >= 0 && right >= left && bottom >= top && (right - left + 1) * (bottom - top + 1) <= mostCells
  return isArea ? { left, right, top, bottom } : null
}

/** A sheet with other cells in its rows. Null for one in a form that is not known here. */
export function withRows(sheet: string, change: (rows: Map<number, Row>) => void): string | null {
  const body = /<sheetData\s*\/>|<sheetData>([\s\S]*?)<\/sheetData>/.exec(sheet)
  if (!body) return null
  const rows = new Map(rowsOf(body[1] ?? '').map((row) => [row.number, row]))
  change(rows)
  const changed = `<sheetData>${writtenRows(rows.values())}</sheetData>`
  const whole = sheet.slice(0, body.index) + changed + sheet.slice(body.index + body[0].length)
  return whole.replace(/<dimension\b[^<>]*\/>/, '')
}

/** The row that is about to get cells. How far it reaches stands there only to be quick. */
export function rowFor(rows: Map<number, Row>, number: number): Row {
  const { attributes = ` r="${number}"`, cells = new Map() } = rows.get(number) ?? {}
  const row = { number, attributes: attributes.replace(/ spans="[^"]*"/, ''), cells }
  rows.set(number, row)
  return row
}

/** Sets cells and leaves their look, and all others, alone. Null for a sheet in a form that is not known here. */
export function changeCells(sheet: string, edits: readonly CellEdit[], workbook: Formats): string | null {
  const changed = withRows(sheet, (rows) => {
    for (const { cell, value, isText = false } of edits) {
      const column = xlsxCellRefCol20(cell)
      const number = Number(/\d+$/.exec(cell)![0])
      const row = rowFor(rows, number)
      const old = row.cells.get(column)
      if (old) passOnFormula(old, rows, number, column)
      const beside = neighbour(rows, number, column)
      const made = written(
        cell.toUpperCase(),
        inPlaceOf(old?.inner ? old : beside, value),
        old ?? beside,
        isText ? null : workbook,
      )
      row.cells.set(column, made)
    }
  })
  const widest = edits.reduce((most, { cell }) => Math.max(most, xlsxCellRefCol20(cell) + 1), 0)
  return changed && widened(changed, widest)
}

/** Columns behind those that have a width get that of the last one, or amounts would show as "####". */
function widened(sheet: string, last: number): string {
  const [columns = '', ...widths] =
    /<cols>.*<\/cols>/s
      .exec(sheet)?.[0]
      .match(/<\/cols>|<col\b[^<>]*\/>/g)
      ?.reverse() ?? []
  const before = widths[0] ?? ''
  const next = Number(attributeOf(before.slice(5), 'max')) + 1
  if (!columns || !before || next < 2 || next > last) return sheet
  const own = before.replace(/(?<= min=")\d+/, String(next)).replace(/(?<= max=")\d+/, String(last))
  return sheet.replace('</cols>', () => `${own}</cols>`)
}

export function rowsOf(sheet: string): Row[] {
  let number = 0
  return Array.from(sheet.matchAll(rowPattern), ([, attributes = '', inner = '']) => {
    number = Number(attributeOf(attributes, 'r')) || number + 1
    return { number, attributes, cells: cellsIn(inner) }
  })
}

function writtenRows(rows: Iterable<Row>): string {
  return [...rows]
    .sort((one, other) => one.number - other.number)
    .map(writtenRow)
    .join('')
}

export function cellsIn(row: string): Map<number, Cell> {
  const cells = new Map<number, Cell>()
  let next = 0
  for (const [xml, attributes = '', inner = ''] of row.matchAll(cellPattern)) {
    const column = xlsxCellRefCol20(attributeOf(attributes, 'r'))
    next = column < 0 ? next : column
    cells.set(next, { xml, attributes, inner })
    next += 1
  }
  return cells
}

export function writtenRow({ attributes, cells }: Omit<Row, 'number'>): string {
  const inner = [...cells].sort(([one], [other]) => one - other).map(([, { xml }]) => xml)
  return `<row${attributes.replace(/\s*\/$/, '')}>${inner.join('')}</row>`
}

export function attributeOf(attributes: string, name: string): string {
  return new RegExp(`(?:^|\\s)${name}="([^"]*)"`).exec(attributes)?.[1] ?? ''
}

export function isNumber(cell: Cell | undefined): boolean {
  return cell !== undefined && /^n?$/.test(attributeOf(cell.attributes, 't')) && /<v>/.test(cell.inner)
}

/** In place of a number, or below some, "412,50 €" is one too: as a text it would be missing from every sum. */
function inPlaceOf(cell: Cell | undefined, value: string): string {
  if (!cell || !isNumber(cell)) return value
  const bare = value.replace(/^[$€£¥]\s*|\s*(?:[$€£¥]|EUR|USD|GBP|CHF)$/g, '')
  if (/^-?[1-9]\d{0,2}[.,]\d{3}$/.test(bare)) return nearest(bare, Number(/<v>([^<]*)/.exec(cell.inner)![1]))
  return /^-?(?:\d+|\d{1,3}(?:\.\d{3})+),\d{1,2}$/.test(bare) ? bare.replaceAll('.', '').replace(',', '.') : bare
}

/** "1.500" in place of 1,400 is no one and a half, and "1,659" in place of 1.709 none of thousands. */
function nearest(written: string, former: number): string {
  const [whole, part] = [written.replace(/[.,]/, ''), written.replace(',', '.')]
  const distance = (one: string) => Math.abs(Math.log(Math.abs(Number(one) / former)))
  if (written.includes(',')) return distance(part) < distance(whole) ? part : whole
  return distance(whole) < distance(part) ? whole : part
}

/**
 * A new cell looks like the one above it, as when a table is continued by hand, and a new column like the one on its left:
 * its head too.
 */
function neighbour(rows: ReadonlyMap<number, Row>, row: number, column: number): Cell | undefined {
  const above = rows.get(row - 1)?.cells.get(column)
  const isBelow = above && rows.get(row - 2)?.cells.has(column)
  return isBelow ? above : rows.get(row)?.cells.get(column - 1)
}

/** Without what is known of the workbook, it is a text. */
function written(name: string, value: string, look: Cell | undefined, workbook: Formats | null): Cell {
  const style = attributeOf(look?.attributes ?? '', 's')
  const attributes = ` r="${name}"${style && ` s="${style}"`}`
  const made = (more: string, inner: string): Cell => ({
    xml: `<c${attributes}${more}${inner ? `>${inner}</c>` : '/>'}`,
    attributes: attributes + more,
    inner,
  })
  if (!value) return made('', '')
  const text = () => made(' t="inlineStr"', `<is><t xml:space="preserve">${encode(value)}</t></is>`)
  if (!workbook) return text()
  if (value.startsWith('=') && isHarmless(value)) return made('', `<f>${encode(formulaInFile(value.slice(1)))}</f>`)
  if (/^(?:true|false)$/i.test(value)) return made(' t="b"', `<v>${/^t/i.test(value) ? 1 : 0}</v>`)
  const number = numberOf(value, workbook.formats[Number(style)] ?? null, workbook.shift)
  if (number !== null) return made('', `<v>${number}</v>`)
  return text()
}

const dayMs = 86_400_000

/** A value as the workbook keeps it: 15% is 0.15, and a day the number of days before it. */
function numberOf(value: string, format: string | null, shift: number): number | null {
  const text = value.trim()
  const days = xlsxIsDateFormat20(format) ? daysOf(text, shift) : null
  if (days !== null) return days
  // Numbers of telephones and articles are texts.
  if (/^-?0\d/.test(text) || text.replace(/\D/g, '').length > 15) return null
  if (/^-?(?:\d+|\d{1,3}(?:,\d{3})+)(?:\.\d+)?(?:e[+-]?\d{1,3})?$/i.test(text)) return Number(text.replaceAll(',', ''))
  if (/^-?\d+(?:\.\d+)?\s?%$/.test(text) && format?.includes('%'))
    return Number((Number.parseFloat(text) / 100).toPrecision(15))
  return null
}

/** Null for what is no day and no hour, or could be one of two days, as "4/5/2026". */
function daysOf(text: string, shift: number): number | null {
  const iso = text.replace(/^\d{1,4}([-./])\d{1,2}\1\d{2,4}(?!\d)/, (date) => {
    const order = dayOrderOf([date])
    return (order && dayIn(date, order)) || date
  })
  const [, day = '', hours = 0, minutes = 0] = /^(\d{4}-\d\d-\d\d)?(?:[ T]?(\d{1,2}):(\d\d))?$/.exec(iso) ?? []
  if (!text || (!day && !text.includes(':'))) return null
  const days = day ? Date.parse(day) / dayMs + 25_569 - shift : 0
  const time = (Number(hours) * 60 + Number(minutes)) / 1440
  return Number.isFinite(days) ? days + time : null
}

/** Whether what a cell has come to is the number that somebody wrote for it, rounded or not. */
export function isSameNumber(cell: Cell, value: string, { formats, shift }: Formats): boolean {
  const { attributes, inner } = cell
  const number = numberOf(inPlaceOf(cell, value), formats[Number(attributeOf(attributes, 's'))] ?? null, shift)
  const result = /<v>([^<]+)<\/v>/.exec(inner)?.[1]
  const decimals = /\.(\d+)$/.exec(String(number))?.[1]?.length ?? 0
  return number !== null && result !== undefined && Math.abs(Number(result) - number) <= 0.51 / 10 ** decimals
}

/**
 * Cells that share a formula name the first of them, which alone has its text. When that one gets something else, the
 * next takes the text over.
 */
function passOnFormula(cell: Cell, rows: ReadonlyMap<number, Row>, row: number, column: number): void {
  const [, attributes = '', formula = ''] = /<f\b((?:[^"<>]|"[^"]*")*)>([\s\S]*?)<\/f>/.exec(cell.inner) ?? []
  const group = attributeOf(attributes, 'si')
  if (!group || !formula || attributeOf(attributes, 't') !== 'shared') return
  const follows = new RegExp(`<f\\b(?=[^<>]*\\bt="shared")(?=[^<>]*\\bsi="${group}")[^<>]*?(?:/>|>\\s*</f>)`)
  for (const [otherRow, { cells }] of rows) {
    for (const [otherColumn, other] of cells) {
      if (other === cell || !follows.test(other.inner)) continue
      const own = moved(decode(formula), otherRow - row, otherColumn - column)
      const inner = other.inner.replace(follows, () => `<f>${encode(own)}</f>`)
      cells.set(otherColumn, { ...other, inner, xml: `<c${other.attributes}>${inner}</c>` })
    }
  }
}

/** Cells, and whole columns or rows such as "B:B" and "5:5". */
const movable = new RegExp(
  `("(?:[^"]|"")*"|${bracketed}|${sheetName})|(?<![\\p{L}\\p{N}_.$])(?:(\\$?)([A-Z]{1,3})(\\$?)(\\d+)|(\\$?[A-Z]{1,3}):(\\$?[A-Z]{1,3})|(\\$?\\d+):(\\$?\\d+))(?![\\p{L}\\p{N}_(.])`,
  'gu',
)

/** A formula as it reads some rows and columns further. What has a "$" before it stays. */
export function moved(formula: string, rows: number, columns: number): string {
  const columnAt = (letters: string) =>
    letters.startsWith('$') ? letters : lettersOf(xlsxCellRefCol20(`${letters}1`) + columns)
  const rowAt = (digits: string) => (digits.startsWith('$') ? digits : String(Number(digits) + rows))
  return formula.replace(
    movable,
    (whole, passed, fixedColumn = '', letters, fixedRow = '', digits = '', first, last, top, bottom) => {
      if (passed) return whole
      if (first) return `${columnAt(first)}:${columnAt(last)}`
      if (top) return `${rowAt(top)}:${rowAt(bottom)}`
      return columnAt(fixedColumn + letters) + rowAt(fixedRow + digits)
    },
  )
}

export const formulaPattern: RegExp = /<f\b((?:[^"<>]|"[^"]*")*?)(?:\/>|>([^<]*)<\/f>)/

/** Works with lists of cells at once, as "{=SUM(A1:A9*B1:B9)}" does. */
export const isOfLists = (xml: string): boolean => /<f\b[^<>]*\st="array"/.test(xml)

/** One formula that fills several cells: they can neither be moved nor told apart here. */
export const isSpread = (xml: string): boolean =>
  /<f\b(?:(?=[^<>]*\st="dataTable")|(?=[^<>]*\st="array")(?![^<>]*\sref="([A-Z]+\d+)(?::\1)?"))/.test(xml)

/** Of the formulas that cells share, the texts and their places. */
export type Bases = Map<string, { formula: string; row: number; column: number }>

/** The formula of a cell, also where it shares one that stands in another. The cells are asked from above. */
export function formulaIn({ inner }: Cell, row: number, column: number, bases: Bases): string {
  const [whole, attributes = '', text = ''] = formulaPattern.exec(inner) ?? []
  if (!whole) return ''
  const type = attributeOf(attributes, 't')
  const formula = decode(text)
  const group = attributeOf(attributes, 'si')
  if (type !== 'shared' || !group) return formula
  if (formula) bases.set(group, { formula, row, column })
  const base = bases.get(group)
  return formula || (base ? moved(base.formula, row - base.row, column - base.column) : '')
}

/** What a formula had come to is out of date, and programs work it out again when it isn't there. */
export function withoutResults(sheet: string): string {
  return sheet.replace(
    /<c\b((?:[^"'<>]|"[^"]*")*)>(\s*<f\b(?:(?:[^"'<>]|"[^"]*")*\/>|(?:[^"'<>]|"[^"]*")*>[^<]*<\/f>))\s*<v>[^<]*<\/v>/g,
    (_, attributes: string, formula: string) => `<c${attributes.replace(/ t="(?:str|e|b|n)"/, '')}>${formula}`,
  )
}
