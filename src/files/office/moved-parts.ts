import { replaceMembers } from '#files/archives/replace-members'
import { attributeOf, type Bases, cellsIn, formulaIn, formulaPattern, isSpread, rowPattern } from '#files/office/cells'
import { lettersOf } from '#files/office/letters'
import { type Opened, type Sheet, sheetsOf, withoutChain } from '#files/office/opened'
import { relationsOf } from '#files/office/package'
import { decode, encode } from '#files/office/paragraphs'
import { type Changed, withoutStale } from '#files/office/results'
import { xlsxCellRefCol20 } from '#files/office/sheets'
import { columnFormula, Lost, type Shift, shiftedFormula } from '#files/office/shift'
import { quoted, withSheetsApart } from '#files/office/spans'

/** What tells the rows of a sheet from its columns. Places count from 1. */
interface Axis {
  placeOf(cell: string): number
  /** The cell beside it that stands in that row, or column. */
  at(cell: string, place: number): string
  formula: typeof columnFormula
  /** How the parts of a workbook call them. */
  anchor: string
  box: string
  breaks: string
  split: string
}

const axes = {
  rows: {
    placeOf: (cell) => Number(/\d+$/.exec(cell)![0]),
    at: (cell, place) => cell.replace(/\d+$/, String(place)),
    formula: (formula, shift, { name, place }) =>
      shiftedFormula(formula, shift, { name, ...(place !== undefined && { row: place }) }),
    ...{ anchor: '(?:xdr:)?row', box: '(?:\\w+:)?Row', breaks: 'rowBreaks', split: 'ySplit' },
  },
  columns: {
    placeOf: (cell) => xlsxCellRefCol20(cell) + 1,
    at: (cell, place) => cell.replace(/^[A-Z]+/, lettersOf(place - 1)),
    formula: columnFormula,
    ...{ anchor: '(?:xdr:)?col', box: '(?:\\w+:)?Column', breaks: 'colBreaks', split: 'xSplit' },
  },
} satisfies Record<string, Axis>

/** The rows or columns of one sheet that have moved. */
export interface Moves {
  shift: Shift
  along: keyof typeof axes
  /** Of the sheet. */
  name: string
}

/**
 * The workbook with the cells of a sheet moved, and all that names them. `sheet` writes the sheet itself. Throws `Lost` when
 * something still needs what is to go.
 */
export function withMoved(
  file: Blob,
  opened: Opened,
  target: Sheet,
  moves: Moves,
  sheet: (xml: string) => string,
): Promise<Blob | null> {
  const changes = new Map<string, Uint8Array | null>()
  const apart = withSpansApart(opened, moves)
  for (const [path, xml] of [...movedParts(apart, moves, target, sheet), ...withoutChain(opened)]) {
    // The workbook names its cells, and is told to work everything out anew.
    const both = xml !== null && changes.has(path) && path === 'xl/workbook.xml' ? withNames(xml, moves) : xml
    changes.set(path, both === null ? null : new TextEncoder().encode(both))
  }
  return replaceMembers(file, changes)
}

/** The workbook whose formulas name each sheet by itself where the cells of one are about to move. */
function withSpansApart(opened: Opened, moves: Moves): Opened {
  const names = sheetsOf(opened).map(({ name }) => name)
  const isMoved = (among: readonly string[], cells: string) => {
    const own = `${quoted(moves.name)}!${cells}`
    return among.includes(moves.name) && formulaAfter(own, moves) !== own
  }
  const apart = (xml: string) =>
    xml.replace(
      /(<f\b[^<>]*(?<!\/)>)([^<]*:[^<]*![^<]*)(?=<\/f>)/g,
      (_, start: string, formula: string) => start + encode(withSheetsApart(decode(formula), names, isMoved)),
    )
  const text = (path: string) => (path.startsWith('xl/worksheets/') ? apart(opened.text(path)) : opened.text(path))
  return { ...opened, text }
}

/** The workbook without the results that hang on these cells. */
export function withoutResultsOf(opened: Opened, target: Sheet, cells: Changed): Opened {
  const sheets = sheetsOf(opened)
  const place = sheets.findIndex(({ path }) => path === target.path)
  const now = sheets.map(({ name, path }) => ({ name, xml: opened.text(path) }))
  const stale = withoutStale(now, new Map([[place, cells]]))
  const texts = new Map(sheets.map(({ path }, at) => [path, stale[at]!]))
  return { ...opened, text: (path) => texts.get(path) ?? opened.text(path) }
}

/** All parts that name cells of that sheet. */
function* movedParts(
  { office, text }: Opened,
  moves: Moves,
  { path: own }: Sheet,
  sheet: (xml: string) => string,
): Generator<[string, string]> {
  const formulas = (xml: string, element: string) =>
    xml.replace(
      new RegExp(`(<${element}\\b[^<>]*(?<!/)>)([^<]*)(?=</${element}>)`, 'g'),
      (_, start: string, formula: string) => start + encode(formulaAfter(decode(formula), moves)),
    )
  for (const path of office.paths) {
    // An empty sheet gets its first row, too.
    if (path === own) yield [path, sheet(text(path).replace(/<sheetData\s*\/>/, '<sheetData></sheetData>'))]
    else if (/^xl\/worksheets\/[^/]+\.xml$/.test(path)) {
      yield [path, ['f', 'formula', 'formula1', 'formula2', 'xm:f'].reduce(formulas, withOwnFormulas(text(path)))]
    } else if (/^xl\/charts\/chart[^/]*\.xml$/.test(path)) {
      yield [path, withSeries(text(path), (xml) => formulas(xml, '(?:c:)?f'))]
    } else if (/^xl\/pivotCache\/pivotCacheDefinition[^/]*\.xml$/.test(path))
      yield [path, withSource(text(path), moves)]
    else if (path === 'xl/workbook.xml') yield [path, withNames(text(path), moves)]
  }
  const { anchor, box } = axes[moves.along]
  for (const { path, type } of relationsOf(office, own).values()) {
    if (!office.has(path)) continue
    if (/\/(?:table|comments|threadedComment|pivotTable)$/.test(type)) {
      yield [path, withReferences(withoutRemarks(text(path), moves), moves)]
    }
    const moveBy = (element: string, xml = text(path)) =>
      xml.replace(new RegExp(`(?<=<${element}>)\\s*(\\d+)\\s*(?=</${element}>)`, 'g'), (_, place) =>
        String(moves.shift.at(Number(place) + 1) - 1),
      )
    if (type.endsWith('/drawing')) yield [path, moveBy(anchor)]
    if (type.endsWith('/vmlDrawing')) yield [path, moveBy(box, withoutBoxes(text(path), moves))]
  }
}

/** Files that a script has written have no prefixes here. */
const isSeries = (part: string) => /^<(?:c:)?ser>/.test(part)

/** What a chart drew of a column that goes, goes with it. A chart of nothing else still needs its cells. */
function withSeries(chart: string, move: (xml: string) => string): string {
  const parts = chart.split(/(<(?:c:)?ser>[\s\S]*?<\/(?:c:)?ser>)/).map((part) => {
    try {
      return move(part)
    } catch (error) {
      if (!(error instanceof Lost && isSeries(part))) throw error
      return ''
    }
  })
  if (parts.length > 1 && !parts.some(isSeries)) throw new Lost()
  return parts.join('')
}

/** A formula of another sheet, or one that stands in none. */
const formulaAfter = (formula: string, { shift, along, name }: Moves) => axes[along].formula(formula, shift, { name })

/** Each cell with a formula of its own: where some share one, its cells may no longer move in step. */
function withOwnFormulas(sheet: string): string {
  if (!sheet.includes('t="shared"')) return sheet
  const bases: Bases = new Map()
  let row = 0
  return sheet.replace(rowPattern, (whole, attributes: string, inner = '') => {
    row = Number(attributeOf(attributes, 'r')) || row + 1
    return Array.from(cellsIn(inner)).reduce((written, [column, cell]) => {
      const formula = formulaIn(cell, row, column, bases)
      if (!/<f\b[^<>]*\st="shared"/.test(cell.inner)) return written
      const own = cell.xml.replace(formulaPattern, () => `<f>${encode(formula)}</f>`)
      return written.replace(cell.xml, () => own)
    }, whole)
  })
}

/** What was remarked on a cell goes with it. */
const withoutRemarks = (xml: string, moves: Moves) =>
  xml.replace(/<(comment|threadedComment)\b[^<>]*\sref="([A-Z]+\d+)"[^<>]*>[\s\S]*?<\/\1>/g, (whole, _, cell) =>
    isGone(moves, cell) ? '' : whole,
  )

/** The boxes in which remarks are shown count their places from 0. */
function withoutBoxes(xml: string, { shift, along }: Moves): string {
  const place = new RegExp(`<${axes[along].box}>\\s*(\\d+)`)
  return xml.replace(/<(\w+:)shape\b[\s\S]*?<\/\1shape>/g, (whole) =>
    shift.isGone(Number(place.exec(whole)?.[1]) + 1) ? '' : whole,
  )
}

const withNames = (workbook: string, moves: Moves) =>
  workbook.replace(
    /(<definedName\b[^<>]*>)([^<]*)/g,
    (_, start: string, formula: string) => start + encode(formulaAfter(decode(formula), moves)),
  )

/** The cells that a pivot table sums up. */
const withSource = (cache: string, moves: Moves) =>
  cache.replace(/<worksheetSource\b[^<>]*>/g, (source) =>
    decode(attributeOf(source, 'sheet')).toLowerCase() === moves.name.toLowerCase()
      ? withReferences(source, moves)
      : source,
  )

function isGone({ shift, along }: Moves, first: string, last: string = first): boolean {
  const { placeOf } = axes[along]
  for (let place = placeOf(first); place <= placeOf(last); place += 1) if (!shift.isGone(place)) return false
  return true
}

/** Merged cells, colours by rule, choices, links and filters. */
function withReferences(xml: string, { shift, along }: Moves): string {
  const { placeOf, at } = axes[along]
  // Behind a table's own totals stands nothing of it.
  const isClosed = /<table\b[^<>]*\stotalsRowCount="[1-9]/.test(xml)
  const moveAll = (list: string, grows: boolean) =>
    list.replace(/([A-Z]{1,3}\d+)(?::([A-Z]{1,3}\d+))?/g, (_, first: string, last?: string) => {
      if (last === undefined) {
        if (shift.isGone(placeOf(first))) throw new Lost()
        return at(first, shift.at(placeOf(first)))
      }
      const [start, end] = shift.range(placeOf(first), placeOf(last), grows)
      return `${at(first, start)}:${at(last, end)}`
    })
  return xml.replace(
    /((?:<table\b[^<>]*)?\s(?:ref|sqref)="|<xm:sqref>)([^"<]*)/g,
    (_, start: string, list: string) => start + moveAll(list, !(isClosed && start.startsWith('<table'))),
  )
}

/** The rows of the sheet itself, and the sheet around those that take their place. `also` changes what stands around them beforehand. */
export function cellsApart(
  sheet: string,
  moves: Moves,
  also = (xml: string) => xml,
): { data: string; around(rows: readonly string[]): string } {
  const [data = ''] = /<sheetData>[\s\S]*<\/sheetData>/.exec(sheet) ?? []
  if (!data || isSpread(data)) throw new Lost()
  const [before = '', behind = ''] = sheet.split(data)
  const moved = (xml: string) => movedAround(also(xml), moves)
  return { data, around: (rows) => `${moved(before)}<sheetData>${rows.join('')}</sheetData>${moved(behind)}` }
}

function movedAround(xml: string, moves: Moves): string {
  const { shift, along, name } = moves
  const place = Number.POSITIVE_INFINITY
  return withReferences(withFrozen(withoutGone(xml, moves), moves), moves).replace(
    /(<(formula[12]?|xm:f)>)([^<]*)/g,
    (_, start: string, __, formula: string) =>
      start + encode(axes[along].formula(decode(formula), shift, { name, place })),
  )
}

/** What was chosen and how far the sheet reaches are found out anew. Links, merged cells, choices and colours go with theirs. */
function withoutGone(xml: string, moves: Moves): string {
  return xml
    .replace(/<(?:dimension|selection)\b[^<>]*\/>/g, '')
    .replace(
      /<(?:hyperlink|mergeCell)\b[^<>]*\sref="([A-Z]+\d+)(?::([A-Z]+\d+))?"[^<>]*\/>/g,
      (whole, first, last = first) => (isGone(moves, first, last) ? '' : whole),
    )
    .replace(
      /<(dataValidation|conditionalFormatting|ignoredError|protectedRange)\b[^<>]*\ssqref="([^"]*)"(?:[^<>]*\/>|[^<>]*>[\s\S]*?<\/\1>)/g,
      (whole, _, list: string) => {
        const left = (list.match(/\S+/g) ?? []).filter((cells) => !isGone(moves, ...(cells.split(':') as [string])))
        return left.length > 0 ? whole.replace(`sqref="${list}"`, `sqref="${left.join(' ')}"`) : ''
      },
    )
    .replace(/<(hyperlinks|mergeCells|dataValidations|ignoredErrors|protectedRanges)\b[^<>]*>\s*<\/\1>/g, '')
    .replace(/(<(?:mergeCells|dataValidations)\b[^<>]*?) count="\d+"/g, '$1')
}

/** What stays in view while one scrolls, and where a new page begins on paper. */
function withFrozen(xml: string, { shift, along }: Moves): string {
  const { split, breaks, placeOf, at } = axes[along]
  return xml
    .replace(/<pane\b[^<>]*\sstate="frozen[^<>]*>/g, (pane) => {
      const before = Number(attributeOf(pane, split))
      const now = shift.at(before) - Number(shift.isGone(before))
      return pane
        .replace(new RegExp(`(?<=\\s${split}=")\\d+`), String(now))
        .replace(/(?<=\stopLeftCell=")[A-Z]+\d+/, (cell) => at(cell, placeOf(cell) + now - before))
    })
    .replace(new RegExp(`<${breaks}\\b[\\s\\S]*?</${breaks}>`), (list) =>
      list.replace(/(?<=\sid=")\d+/g, (place) => String(shift.at(Number(place)))),
    )
}
