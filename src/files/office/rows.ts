import {
  attributeOf,
  type Bases,
  type Cell,
  cellsIn,
  formulaIn,
  formulaPattern,
  isNumber,
  moved,
  rowPattern,
} from '#files/office/cells'
import {
  changeWorkbook,
  type Opened,
  open,
  type Sheet,
  type SheetEdit,
  sheetsOf,
  type WordEdit,
  withoutChain,
  workOut,
} from '#files/office/change'
import { lettersOf } from '#files/office/letters'
import { relationsOf } from '#files/office/package'
import { decode, encode } from '#files/office/paragraphs'
import { withoutStale } from '#files/office/results'
import { isOfRow, Lost, RowShift, shiftedFormula } from '#files/office/row-shift'
import { replaceMembers } from '#files/rezip'

/** A new row behind one, or one that goes. */
export interface RowEdit {
  /** The first sheet when it is empty. */
  sheet: string
  row: number
  kind: 'add' | 'cut'
  /** From the first column on. An empty one gets the formula that the row above it has there. */
  values: string[]
}

/**
 * Changes cells, then rows: all of them go by the numbers that they had at first. Null when something of it can't be done.
 */
export async function changeTable(
  file: Blob,
  cells: readonly SheetEdit[],
  exchanges: readonly WordEdit[],
  rows: readonly RowEdit[],
): Promise<Blob | null> {
  const isChanged = cells.length + exchanges.length > 0
  let now = isChanged ? await changeWorkbook(file, cells, exchanges) : file
  for (const sheet of new Set(rows.map((edit) => edit.sheet.toLowerCase()))) {
    const own = rows.filter((edit) => edit.sheet.toLowerCase() === sheet)
    now &&= await changeRows(now, own)
  }
  return now
}

/** The workbook without the results that hang on the rows beside which others come or go. */
function withoutBeside(opened: Opened, sheets: readonly Sheet[], target: Sheet, edits: readonly RowEdit[]): Opened {
  const beside = new Map(edits.flatMap(({ row }) => [row, row + 1].map((one) => [one, 'all'] as const)))
  const now = sheets.map(({ name, path }) => ({ name, xml: opened.text(path) }))
  const stale = withoutStale(now, new Map([[sheets.indexOf(target), beside]]))
  const texts = new Map(sheets.map(({ path }, place) => [path, stale[place]!]))
  return { ...opened, text: (path) => texts.get(path) ?? opened.text(path) }
}

async function changeRows(file: Blob, edits: readonly RowEdit[]): Promise<Blob | null> {
  const before = await open(file)
  const sheets = sheetsOf(before)
  const [{ sheet = '' } = {}] = edits
  const target = sheet ? sheets.find(({ name }) => name.toLowerCase() === sheet.toLowerCase()) : sheets[0]
  if (!target) return null
  const opened = withoutBeside(before, sheets, target, edits)
  try {
    const shift = new RowShift(edits, headingsOf(opened.text(target.path)))
    const changes = new Map<string, Uint8Array | null>()
    for (const [path, xml] of [...shiftedParts(opened, shift, target), ...withoutChain(opened)]) {
      const before = changes.get(path)
      // The workbook names its cells, and is told to work everything out anew.
      const both = before && xml !== null && path === 'xl/workbook.xml' ? withNames(xml, shift, target.name) : xml
      changes.set(path, both === null ? null : new TextEncoder().encode(both))
    }
    const made = await replaceMembers(file, changes)
    const values = newValues(edits, shift, target.name)
    return made && (values.length > 0 ? changeWorkbook(made, values) : workOut(made))
  } catch (error) {
    if (!(error instanceof Lost)) throw error
    // A row that others still read can only be emptied.
    const added = edits.filter(({ kind }) => kind === 'add')
    const emptied = emptiedCells(opened.text(target.path), edits, target.name)
    const without = emptied.length > 0 ? await changeWorkbook(file, emptied) : null
    return without && added.length > 0 ? changeRows(without, added) : without
  }
}

function newValues(edits: readonly RowEdit[], shift: RowShift, sheet: string): SheetEdit[] {
  const before = new Map<number, number>()
  return edits.flatMap(({ kind, row, values }) => {
    if (kind === 'cut') return []
    const place = (before.get(row) ?? 0) + 1
    before.set(row, place)
    const at = behindRow(shift, row) + place
    return values.flatMap((value, column) => (value ? { sheet, cell: `${lettersOf(column)}${at}`, value } : []))
  })
}

/** Where the rows behind one begin. */
const behindRow = (shift: RowShift, row: number) => shift.at(row) - Number(shift.isGone(row))

/** A balance stays where a row can't go: those below go on from it. */
function emptiedCells(xml: string, edits: readonly RowEdit[], sheet: string): SheetEdit[] {
  const gone = new Set(edits.flatMap(({ kind, row }) => (kind === 'cut' ? row : [])))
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

interface Row {
  number: number
  attributes: string
  cells: Map<number, Cell>
}

function rowsOf(sheet: string): Row[] {
  let number = 0
  return Array.from(sheet.matchAll(rowPattern), ([, attributes = '', inner = '']) => {
    number = Number(attributeOf(attributes, 'r')) || number + 1
    return { number, attributes, cells: cellsIn(inner) }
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

/** All parts that name cells of that sheet. */
function* shiftedParts(
  { office, text }: Opened,
  shift: RowShift,
  { name, path: own }: { name: string; path: string },
): Generator<[string, string]> {
  const formulas = (xml: string, element: string) =>
    xml.replace(
      new RegExp(`(<${element}\\b[^<>]*(?<!/)>)([^<]*)(?=</${element}>)`, 'g'),
      (_, start: string, formula: string) => start + encode(shiftedFormula(decode(formula), shift, { name })),
    )
  for (const path of office.paths) {
    if (path === own) yield [path, shiftedSheet(text(path), shift, name)]
    else if (/^xl\/worksheets\/[^/]+\.xml$/.test(path)) {
      yield [path, ['f', 'formula', 'formula1', 'formula2', 'xm:f'].reduce(formulas, text(path))]
    } else if (/^xl\/charts\/chart[^/]*\.xml$/.test(path)) yield [path, formulas(text(path), 'c:f')]
    else if (path === 'xl/workbook.xml') yield [path, withNames(text(path), shift, name)]
  }
  for (const { path, type } of relationsOf(office, own).values()) {
    if (!office.has(path)) continue
    if (/\/(?:table|comments|threadedComment)$/.test(type)) {
      yield [path, withReferences(withoutRemarks(text(path), shift), shift)]
    }
    const moveBy = (element: string, xml = text(path)) =>
      xml.replace(new RegExp(`(?<=<${element}>)\\s*(\\d+)\\s*(?=</${element}>)`, 'g'), (_, row) =>
        String(shift.at(Number(row) + 1) - 1),
      )
    if (type.endsWith('/drawing')) yield [path, moveBy('xdr:row')]
    if (type.endsWith('/vmlDrawing')) yield [path, moveBy('x:Row', withoutBoxes(text(path), shift))]
  }
}

/** What was remarked on a row goes with it. */
const withoutRemarks = (xml: string, shift: RowShift) =>
  xml.replace(/<(comment|threadedComment)\b[^<>]*\sref="[A-Z]+(\d+)"[^<>]*>[\s\S]*?<\/\1>/g, (whole, _, row) =>
    shift.isGone(Number(row)) ? '' : whole,
  )

/** The boxes in which remarks are shown count their rows from 0. */
const withoutBoxes = (xml: string, shift: RowShift) =>
  xml.replace(/<v:shape\b[\s\S]*?<\/v:shape>/g, (whole) =>
    shift.isGone(Number(/<x:Row>\s*(\d+)/.exec(whole)?.[1]) + 1) ? '' : whole,
  )

function withNames(workbook: string, shift: RowShift, name: string): string {
  return workbook.replace(
    /(<definedName\b[^<>]*>)([^<]*)/g,
    (_, start: string, formula: string) => start + encode(shiftedFormula(decode(formula), shift, { name })),
  )
}

/** Merged cells, colours by rule, choices, links and filters. */
function withReferences(xml: string, shift: RowShift): string {
  const moveAll = (list: string) =>
    list.replace(/([A-Z]{1,3})(\d+)(?::([A-Z]{1,3})(\d+))?/g, (_, left, top, right, bottom) => {
      if (!right) {
        if (shift.isGone(Number(top))) throw new Lost()
        return left + shift.at(Number(top))
      }
      const [first, last] = shift.range(Number(top), Number(bottom), true)
      return `${left}${first}:${right}${last}`
    })
  return xml.replace(
    /(\s(?:ref|sqref)="|<xm:sqref>)([^"<]*)/g,
    (_, start: string, list: string) => start + moveAll(list),
  )
}

function shiftedSheet(sheet: string, shift: RowShift, name: string): string {
  const [data = ''] = /<sheetData>[\s\S]*<\/sheetData>/.exec(sheet) ?? []
  // One formula over several cells at once can't be moved here.
  if (!data || /<f\b[^<>]*\st="(?:array|dataTable)"/.test(data)) throw new Lost()
  const [before = '', behind = ''] = sheet.split(data)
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
    for (let added = 1; added <= count; added += 1) {
      const at = behindRow(shift, number) + added
      const own = new Map([
        [like.number - 1, at - 1],
        [like.number, at],
      ])
      const formulaOf = (formula: string) => shiftedFormula(formula, shift, { name, row: like.number, instead: own })
      written.push(newRow(like, at, bases, formulaOf))
    }
  }
  const rest = (xml: string) =>
    withReferences(withoutGone(xml, shift), shift).replace(
      /(<(formula[12]?|xm:f)>)([^<]*)/g,
      (_, start: string, __, formula: string) =>
        start + encode(shiftedFormula(decode(formula), shift, { name, row: Number.POSITIVE_INFINITY })),
    )
  return `${rest(before)}<sheetData>${written.join('')}</sheetData>${rest(behind)}`
}

interface Formulas {
  row: number
  /** By column. */
  formulas: ReadonlyMap<number, string>
}

/** Whether a formula does in its row what that other one does further above, as those of a balance. */
const isContinued = (formula: string, column: number, row: number, above: Formulas) =>
  formula !== '' && formula === moved(above.formulas.get(column) ?? '', row - above.row, 0)

/** What was chosen and how far the sheet reaches are found out anew. Links and merged cells go with their rows. */
function withoutGone(xml: string, shift: RowShift): string {
  return xml
    .replace(/<(?:dimension|selection)\b[^<>]*\/>/g, '')
    .replace(
      /<(?:hyperlink|mergeCell)\b[^<>]*\sref="[A-Z]+(\d+)(?::[A-Z]+(\d+))?"[^<>]*\/>/g,
      (whole, top, bottom = top) =>
        Array.from({ length: bottom - top + 1 }, (_, place) => Number(top) + place).every((row) => shift.isGone(row))
          ? ''
          : whole,
    )
    .replace(/<(hyperlinks|mergeCells)\b[^<>]*>\s*<\/\1>/g, '')
    .replace(/(<mergeCells\b[^<>]*?) count="\d+"/, '$1')
}

function rowXml(attributes: string, number: number, cells: readonly [number, Cell, string][]): string {
  const own = attributes.replace(/ (?:r|spans)="[^"]*"|\s*\/$/g, '')
  const inner = cells.map(([column, cell, formula]) => {
    const head = cell.attributes.replace(/(?:^|\s)r="[^"]*"|\s*\/$/g, '')
    const content = formula ? cell.inner.replace(formulaPattern, () => `<f>${encode(formula)}</f>`) : cell.inner
    return `<c r="${lettersOf(column)}${number}"${head && ` ${head.trim()}`}${content ? `>${content}</c>` : '/>'}`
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
    return [column, { xml: '', attributes: style && ` s="${style}"`, inner: copied && '<f></f>' }, copied]
  })
  return rowXml(attributes, at, own)
}
