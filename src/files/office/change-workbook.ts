/*
 * Lists the cells of a spreadsheet package as text and applies cell edits and word exchanges to
 * it. changeWorkbook spreads areas into single cells, leaves out numbers that formulas will reach
 * by themselves, brings table heads in line, writes the cells, renews stored results and only then
 * packs. Between these steps the new XML of each part waits in the map `changed`, by path; a later
 * step has to look there before it takes the opened text, or it undoes an earlier one. Lists per
 * sheet run in the order of sheetsOf, and `place` is the index into them.
 */
import { replaceMembers } from '#files/archives/replace-members'
import {
  areaOf,
  attributeOf,
  type Bases,
  type Cell,
  type CellEdit,
  changeCells,
  type Formats,
  formulaIn,
  formulaPattern,
  isSameNumber,
  moved,
  rowsOf,
} from '#files/office/cells'
import { endingAbove } from '#files/office/formula-names'
import { lettersOf } from '#files/office/letters'
import { type ColumnName, type NamedAreas, namesColumns, withColumnNames } from '#files/office/named-areas'
import {
  bytes,
  type Opened,
  open,
  sheetNamed,
  sheetsOf,
  type Table,
  tablesOf,
  withoutChain,
} from '#files/office/opened'
import type { OfficePackage } from '#files/office/package'
import { decode, encode } from '#files/office/paragraphs'
import { type Changed, readersOf, withNewResults } from '#files/office/results'
import {
  builtInForms,
  countsFrom1904,
  plainNumber,
  shownNumber,
  stringsOf,
  xlsxCellRefCol20,
  xlsxNumberFormats20,
} from '#files/office/sheets'
import type { SheetEdit, Strip, WordEdit } from '#files/office/table-edits'
import { isFigure } from '#files/tables/table'

/** In days behind the end of 1899. */
const firstDayOf = (office: OfficePackage) => (countsFrom1904(office, 'xl/workbook.xml') ? 1462 : 0)

/** How a cell reads, by the lists of its workbook: a formula as such, not what it came to. */
function cellReader({ office }: Opened): (cell: Cell) => string {
  const strings = stringsOf(office)
  const formats = xlsxNumberFormats20(office, builtInForms)
  const shift = firstDayOf(office)
  return ({ attributes, inner }) => {
    // A cell that merely points to a shared formula has an `<f>` without text and goes on to its
    // stored value here. That is why listCells asks formulaIn first.
    const formula = /<f\b[^<>]*>([^<]*)<\/f>/.exec(inner)?.[1]
    if (formula) return `=${decode(formula)}`
    // Rich text is split over several `<t>`, which are joined. Phonetic runs hold `<t>` as well
    // and have to go first, or the reading would be appended to the word.
    const texts = Array.from(inner.replace(/<rPh\b[\s\S]*?<\/rPh>/g, '').matchAll(/<t\b[^<>]*>([^<]*)<\/t>/g))
    if (texts.length > 0) return texts.map(([, text]) => decode(text!)).join('')
    const value = decode(/<v>([^<]*)<\/v>/.exec(inner)?.[1] ?? '')
    const type = attributeOf(attributes, 't')
    if (type === 's') return strings[Number(value)] ?? ''
    if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
    // What is left besides numbers, such as the text result of a formula or an error, is stored as
    // it reads.
    if (type && type !== 'n') return value
    return shownNumber(value, formats[Number(attributeOf(attributes, 's'))], shift)
  }
}

/** By their numbers. */
const rowsIn = (sheet: string): Map<number, Map<number, Cell>> =>
  new Map(rowsOf(sheet).map(({ number, cells }) => [number, cells]))

/** What a workbook holds, with the names of its columns and rows, and with formulas instead of what they came to. */
export async function listCells(file: Blob): Promise<string> {
  const opened = await open(file)
  const read = cellReader(opened)
  const blocks = sheetsOf(opened).map(({ name, path }) => {
    // One map per sheet, because the numbers of shared formulas count within a sheet. It is handed
    // on from cell to cell, so it must outlive the rows.
    const bases: Bases = new Map()
    const rows: string[] = []
    let widest = 0
    for (const [number, cells] of rowsIn(opened.text(path))) {
      const values: string[] = []
      for (const [column, cell] of cells) {
        const formula = formulaIn(cell, number, column, bases)
        // Line breaks and " | " would look like further rows and columns in the listing.
        const value = (formula ? `=${formula}` : read(cell)).replace(/\s*[\r\n]+\s*/g, ' ').replaceAll(' | ', ' / ')
        // The index is the column counted from zero, so gaps in a row stay visible as empty places
        // and the length reaches to the last filled column.
        if (value) values[column] = value
      }
      // A row that reaches past the 1000th column is left out whole: a single value in ALM makes
      // the length 1001.
      if (values.length === 0 || values.length > 1000) continue
      widest = Math.max(widest, values.length)
      rows.push(`${number} | ${Array.from(values, (value) => value ?? '').join(' | ')}`)
    }
    const letters = Array.from({ length: widest }, (_, column) => lettersOf(column))
    return [`[Sheet ${name}]`, `  | ${letters.join(' | ')}`, ...rows].join('\n')
  })
  return blocks.join('\n\n')
}

/** "=C2*1.05" or "=ROUND(C2*1.05,2)" */
const calculation = /^= *(?:ROUND\( *)?\$?([A-Z]{1,3})\$?(\d+) *([-+*/]) *(\d+(?:\.\d+)?)(?: *, *(\d) *\))?$/i

/**
 * The cells of "B2:B40", each with its own value: a formula goes on from row to row, as in every spreadsheet. One that
 * names the cell itself is worked out from what stands there.
 */
function spreadOut(
  { isSaid = false, ...edit }: CellEdit,
  rows: ReadonlyMap<number, ReadonlyMap<number, Cell>>,
): CellEdit[] | null {
  const area = areaOf(edit.cell)
  if (!area) return null
  const { left, right, top, bottom } = area
  const first = `${lettersOf(left)}${top}`
  const value = edit.value.startsWith('=') ? endingAbove(edit.value, lettersOf(left), top) : edit.value
  // "=ROUND(C2*1.05,2)" gives C, 2, *, 1.05 and 2. For anything with a second cell or a second
  // sign, such as "=C2*D2", nothing is captured, and the name built from that equals no cell.
  const [, column, row, sign = '', written, digits] = calculation.exec(value) ?? []
  const isOwn = `${column}${row}`.toUpperCase() === first
  // Any other formula that names its own first cell would be circular. The pattern for C2 also
  // finds $C$2, but not AC2, C20 or C2 on another sheet.
  if (
    !isOwn &&
    value.startsWith('=') &&
    new RegExp(`(?<![\\w!])\\$?${first.replace(/(?=\d)/, '\\$?')}(?!\\d)`, 'i').test(value)
  )
    return null
  const edits: CellEdit[] = []
  for (let at = top; at <= bottom; at += 1) {
    for (let place = left; place <= right; place += 1) {
      const name = `${lettersOf(place)}${at}`
      if (isOwn) {
        // The calculation runs on each cell's own old number, not on the first one's. Empty cells,
        // texts and formulas give null and stay as they are.
        const old = numberIn(rows.get(at)?.get(place))
        if (old !== null) edits.push({ cell: name, value: calculated(old, sign, Number(written), Number(digits ?? 9)) })
      } else
        edits.push({ cell: name, isSaid, value: value.startsWith('=') ? moved(value, at - top, place - left) : value })
    }
  }
  return edits
}

/** Null for what is no number, or only comes to one. */
function numberIn(cell: Cell | undefined): number | null {
  // A number has no `t` or the type "n". Days and shares are stored that way as well, so they
  // count as numbers here.
  if (!cell || /<f\b/.test(cell.inner) || !/^n?$/.test(attributeOf(cell.attributes, 't'))) return null
  const value = /<v>([^<]+)<\/v>/.exec(cell.inner)?.[1]
  return value ? plainNumber(Number(value)) : null
}

function calculated(one: number, sign: string, other: number, digits: number): string {
  const result = sign === '*' ? one * other : sign === '/' ? one / other : sign === '+' ? one + other : one - other
  // Rounding to 9 digits, unless ROUND names others, removes the noise of binary fractions, and
  // Number drops the trailing zeros: 1.1 * 3 gives "3.300000000" and then "3.3".
  return String(Number(result.toFixed(digits)))
}

function exchangedIn(
  rows: ReadonlyMap<number, ReadonlyMap<number, Cell>>,
  exchanges: readonly WordEdit[],
  read: (cell: Cell) => string,
): CellEdit[] {
  const found: CellEdit[] = []
  for (const [row, cells] of exchanges.length > 0 ? rows : []) {
    for (const [column, cell] of cells) {
      // Numbers and formulas read as empty, so that a word exchange leaves them alone.
      const old = numberIn(cell) === null && !/<f\b/.test(cell.inner) ? read(cell) : ''
      // Exchanges run one after the other, each on what the one before has left. The new word is
      // given by a function because "$&" or "$1" in a plain string would be taken as a pattern.
      const value = exchanges.reduce((text, one) => text.replace(one.old, () => one.now), old)
      if (value !== old) found.push({ cell: `${lettersOf(column)}${row}`, value })
    }
  }
  return found
}

/** What else is about to be done, and who hears of cells that kept a formula which comes to another number. */
interface Beside {
  /**
   * Rows or columns that are yet to come or go. They are not carried out here and only count in
   * deciding which formulas will change.
   */
  strips?: readonly Strip[]
  /**
   * With strips it gets the left cells marked `isSaid`, otherwise those without the mark. The list
   * may be empty, and a call that ends in null does not reach it.
   */
  onLeft?(cells: readonly SheetEdit[]): void
}

/** Null when nothing of it could be done. */
export async function changeWorkbook(
  file: Blob,
  edits: readonly SheetEdit[],
  exchanges: readonly WordEdit[] = [],
  { strips = [], onLeft }: Beside = {},
): Promise<Blob | null> {
  const opened = await open(file)
  const { office, text } = opened
  const sheets = sheetsOf(opened)
  const formats = xlsxNumberFormats20(office, builtInForms)
  const workbook = { formats, shift: firstDayOf(office) }
  const read = cellReader(opened)
  const planned: CellEdit[][] = []
  for (const { path } of sheets) {
    // Names are resolved by sheetNamed and compared by path, so different spellings of one sheet
    // come together. An edit whose sheet is not found belongs to no list.
    const here = edits.filter(({ sheet }) => sheetNamed(opened, sheet)?.path === path)
    const rows = here.length + exchanges.length > 0 ? rowsIn(text(path)) : new Map()
    const spread = here.map((edit) => spreadOut(edit, rows))
    // One edit that can't be spread refuses the whole change, before anything is written.
    if (spread.includes(null)) return null
    planned.push([...exchangedIn(rows, exchanges, read), ...spread.flatMap((some) => some ?? [])])
  }
  const changed = new Map<string, string>()
  const cells = new Map<number, Changed>()
  const renames: ColumnName[] = []
  const kept = withFormulas(opened, planned, strips)
  for (const [place, some] of kept.entries()) {
    if (some.length === 0) continue
    const { path } = sheets[place]!
    // Each table gets the edits as the table before it has left them, since withHeads may replace
    // a value by the final column name. The cells must be written after that, or cell and table
    // would differ.
    let own = some
    for (const one of tablesOf(opened, path)) {
      const { edits, table, renamed } = withHeads(one, own)
      own = edits
      if (!table) continue
      renames.push(...renamed)
      changed.set(...table)
    }
    const sheet = changeCells(text(path), own, workbook)
    if (sheet === null) return null
    changed.set(path, sheet)
    cells.set(place, cellsOf(own))
  }
  // withFormulas gives back `planned` itself when it has nothing to weigh, so this compares
  // identity, not content. A copy would count as something left out.
  const isLeft = kept !== planned
  if (changed.size === 0 && !isLeft) return null
  // Formulas that call a column by its name must know the new one before results are worked out
  // below. Parts changed already are taken from `changed`.
  if (renames.length > 0) {
    for (const path of office.paths.filter((path) => namesColumns.test(path))) {
      const before = changed.get(path) ?? text(path)
      const now = withColumnNames(before, renames)
      if (now !== before) changed.set(path, now)
    }
  }
  for (const [path, xml] of newResults(opened, cells, changed)) changed.set(path, xml)
  const changes = new Map<string, Uint8Array | null>()
  // Entries from withoutChain come last and so win for the same path. Null stands for a part that
  // is to be removed.
  for (const [path, xml] of [...changed, ...withoutChain(opened)]) changes.set(path, xml === null ? null : bytes(xml))
  const made = changed.size > 0 ? await replaceMembers(file, changes) : file
  // This compares with the results that newResults has just put into `changed`, so it can't come
  // earlier.
  const others = isLeft ? otherNumbers(opened, planned, kept, changed, workbook) : []
  const said = others.filter(({ isSaid }) => isSaid)
  // What a total comes to is known once the new rows are there.
  if (strips.length > 0) onLeft?.(said)
  else onLeft?.(others.filter(({ isSaid }) => !isSaid))
  // The second pass holds nothing but numbers for formula cells. With no other change beside them
  // withFormulas lets them through, so they replace the formulas and there is no third pass.
  return made && said.length > 0 && strips.length === 0 ? changeWorkbook(made, said) : made
}

/** What was to stand where a formula has stayed that comes to something else. */
function otherNumbers(
  opened: Opened,
  planned: readonly CellEdit[][],
  kept: readonly CellEdit[][],
  changed: ReadonlyMap<string, string>,
  workbook: Formats,
): SheetEdit[] {
  return sheetsOf(opened).flatMap(({ name, path }, place) => {
    // Edits are told apart by identity, so withFormulas has to hand on the same objects and must
    // not copy them.
    const done = new Set(kept[place])
    const left = planned[place]!.filter((edit) => !done.has(edit))
    const rows = left.length > 0 ? rowsIn(changed.get(path) ?? opened.text(path)) : new Map()
    const isOther = ({ cell, value }: CellEdit) =>
      !isSameNumber(rows.get(rowOf(cell))!.get(xlsxCellRefCol20(cell))!, value, workbook)
    // The sheet name is added because spread edits have lost it, and changeWorkbook needs it when
    // it gets them again.
    return left.filter(isOther).map((edit) => ({ ...edit, sheet: name }))
  })
}

/**
 * Models like to work out the totals of what they change. A number never takes the place of a formula that reads one of the
 * other cells: it comes to the right one by itself.
 */
function withFormulas(opened: Opened, planned: readonly CellEdit[][], strips: readonly Strip[]): readonly CellEdit[][] {
  const sheets = sheetsOf(opened).map(({ name, path }) => ({ name, xml: opened.text(path) }))
  // One test per sheet: is this a figure aimed at a cell that holds a formula? Rows are parsed
  // only where some figure is given.
  const isResult = planned.map((edits, place) => {
    const rows = edits.some(({ value }) => isFigure(value)) ? rowsIn(sheets[place]!.xml) : new Map()
    return ({ cell, value }: CellEdit) =>
      isFigure(value) && formulaPattern.test(rows.get(rowOf(cell))?.get(xlsxCellRefCol20(cell))?.inner ?? '')
  })
  if (!planned.some((edits, place) => edits.some(isResult[place]!))) return planned
  // Some models also repeat what stays as it is.
  const others = planned.map((edits, place) => {
    const rows = edits.length > 0 ? rowsIn(sheets[place]!.xml) : new Map()
    // 412.5 given for a cell that already holds 412.5 is no change and must not make formulas
    // count as affected.
    const isNew = ({ cell, value }: CellEdit) =>
      String(numberIn(rows.get(rowOf(cell))?.get(xlsxCellRefCol20(cell)))) !== value
    return edits.filter((edit) => !isResult[place]!(edit) && isNew(edit))
  })
  // Where nothing else changes, no formula can come to another number by itself: the ones given are what is wanted.
  if (strips.length === 0 && others.every(({ length }) => length === 0)) return planned
  const changed = others.map((edits, place) => {
    const own = strips.filter(({ sheet }) => sheetNamed(opened, sheet)?.path === sheetsOf(opened)[place]!.path)
    return [place, touchedBy(edits, own, own.length > 0 ? rowsIn(sheets[place]!.xml).keys() : [])] as const
  })
  const isReader = readersOf(sheets, new Map(changed))
  // With C2 set to 500, a number given for C4 =SUM(C2:C3) is dropped here, right or wrong;
  // otherNumbers later finds those that differ. A number for a formula that reads nothing changed
  // stays and replaces it.
  return planned.map((edits, place) =>
    edits.filter((edit) => !isResult[place]!(edit) || !isReader(place, rowOf(edit.cell), xlsxCellRefCol20(edit.cell))),
  )
}

/** These cells, and those beside what is about to come or go: whoever reads them will read something else. */
function touchedBy(edits: readonly CellEdit[], strips: readonly Strip[], rows: Iterable<number>): Changed {
  const touched = new Map<number, ReadonlySet<number> | 'all'>(cellsOf(edits))
  const placesOf = (along: Strip['along']) => strips.flatMap((strip) => (strip.along === along ? strip.place : []))
  // Columns count from zero and rows from one. So place 3 means columns 2 and 3, which are C and
  // D, and further down rows 3 and 4.
  const columns = placesOf('columns').flatMap((place) => [place - 1, place])
  const own = new Set(edits.map(({ cell }) => xlsxCellRefCol20(cell)))
  // This replaces what a row had so far, which is why `own` is put in again. It holds the edited
  // columns of all rows, so it may mark too many cells but none too few.
  if (columns.length > 0) for (const row of rows) touched.set(row, new Set([...own, ...columns]))
  // Whole rows come last, so that "all" isn't narrowed again by the columns.
  for (const row of placesOf('rows').flatMap((place) => [place, place + 1])) touched.set(row, 'all')
  return touched
}

/**
 * Expects a single cell: "B2:B4" would give 4, so areas have to be spread out first.
 */
const rowOf = (cell: string) => Number(/\d+$/.exec(cell)![0])

/** The sheets that show other results now. */
function newResults(
  opened: Opened,
  cells: ReadonlyMap<number, Changed> | null,
  changed: ReadonlyMap<string, string>,
): [path: string, xml: string][] {
  const sheets = sheetsOf(opened)
  const now = sheets.map(({ name, path }) => ({ name, xml: changed.get(path) ?? opened.text(path) }))
  // areasOf is given this in place of the opened text, so that it sees table columns under their
  // new names.
  const text = (path: string) => changed.get(path) ?? opened.text(path)
  const { office, isUnworked } = opened
  const known = [stringsOf(office), areasOf({ ...opened, text }), firstDayOf(office)] as const
  // Sheets whose XML came out the same are left out, except with `isUnworked`, when every sheet is
  // returned.
  return withNewResults(now, cells, ...known).flatMap((xml, place) =>
    xml === now[place]!.xml && !isUnworked ? [] : [[sheets[place]!.path, xml]],
  )
}

/** What formulas may call by a name. */
function areasOf(opened: Opened): NamedAreas {
  // Only a fixed cell or area on a named sheet passes, such as Costs!$C$2:$C$4. Names for
  // constants, formulas or relative cells are not taken up.
  const area = /^(?:'(?:[^']|'')+'|[\p{L}_][\p{L}\p{N}_.]*)!\$[A-Z]+\$\d+(?::\$[A-Z]+\$\d+)?$/u
  const book = opened.office.has('xl/workbook.xml') ? opened.text('xl/workbook.xml') : ''
  const names = new Map<string, string>()
  for (const [, attributes = '', given = ''] of book.matchAll(/<definedName\b([^<>]*)>([^<]*)</g)) {
    const name = decode(attributeOf(attributes, 'name')).toLowerCase()
    // Keys are in lower case, so whoever looks a name up has to do the same. Names that hold for
    // one sheet only are passed over, as the map has no place for their sheet.
    if (area.test(decode(given)) && !/\slocalSheetId=/.test(attributes)) names.set(name, decode(given))
  }
  const tables = sheetsOf(opened).flatMap(({ name: sheet, path }) =>
    tablesOf(opened, path).map(({ xml, first, top: head }) => {
      const [, attributes = ''] = /<table\b([^<>]*)>/.exec(xml) ?? []
      // "B2:C9" gives 2 and 9. With a head and a row of totals the data then runs from row 3 to
      // row 8. A table of one cell has no second number and ends where it starts.
      const [start = 0, end = start] = attributeOf(attributes, 'ref').match(/\d+/g)?.map(Number) ?? []
      const total = Number(attributeOf(attributes, 'totalsRowCount')) > 0 ? end : 0
      const columns = Array.from(xml.matchAll(columnName), ([, , column]) => decode(column!))
      const rows = [start + Number(head > 0), end - Number(total > 0)] as const
      return { name: decode(attributeOf(attributes, 'displayName')), sheet, first, head, total, rows, columns }
    }),
  )
  return { names, tables }
}

/** Works out all formulas. */
export async function workOut(file: Blob): Promise<Blob | null> {
  // Null instead of a map of cells asks for all formulas, and the empty map means that every part
  // is read as opened.
  const sheets = newResults(await open(file), null, new Map())
  return sheets.length > 0 ? replaceMembers(file, new Map(sheets.map(([path, xml]) => [path, bytes(xml)]))) : file
}

function cellsOf(edits: readonly CellEdit[]): Changed {
  const rows = new Map<number, Set<number>>()
  for (const { cell } of edits) {
    const row = rowOf(cell)
    rows.set(row, (rows.get(row) ?? new Set()).add(xlsxCellRefCol20(cell)))
  }
  return rows
}

/**
 * Shared by several searches despite its `g` flag: matchAll works on a copy and replace starts
 * from the beginning. With test or exec it would remember its position.
 */
const columnName = /(<tableColumn\b[^<>]*?\sname=")([^"]*)"/g

/**
 * The first row of a table names its columns. Excel calls a file damaged in which the two differ, in which two names are
 * the same, or one is no text.
 */
function withHeads({ path, xml, first, last, top }: Table, edits: readonly CellEdit[]) {
  const placeOf = ({ cell }: CellEdit) => {
    // The place within the table, or -1 for a cell outside its head. In a table over B2:C9 the
    // cell C2 has place 1.
    const column = xlsxCellRefCol20(cell)
    return top > 0 && /\d+$/.exec(cell)![0] === String(top) && column >= first && column <= last ? column - first : -1
  }
  const names = Array.from(xml.matchAll(columnName), ([, , name]) => decode(name!))
  const changed = edits.filter((edit) => placeOf(edit) >= 0)
  // An emptied head still needs a name, so the second column becomes "Column 2".
  for (const edit of changed) names[placeOf(edit)] = edit.value || `Column ${placeOf(edit) + 1}`
  const key = (name: string) => name.toLowerCase()
  for (const place of changed.map(placeOf)) {
    // Names are compared without regard to case and without the column itself. The number goes on
    // the name as given, so a third "Euro" becomes "Euro 3", not "Euro 2 3".
    const others = new Set(names.toSpliced(place, 1).map(key))
    const name = names[place]!
    for (let number = 2; others.has(key(names[place]!)); number += 1) names[place] = `${name} ${number}`
  }
  const table = decode(/<table\b[^<>]*\sdisplayName="([^"]*)"/.exec(xml)?.[1] ?? '')
  // Read from the XML again, because `names` has been overwritten by now.
  const old = Array.from(xml.matchAll(columnName), ([, , name]) => decode(name!))
  const renamed = old.flatMap((name, at) => (name === names[at] ? [] : { table, old: name, now: names[at]! }))
  let place = -1
  // The nth match belongs to the nth name, as both come from the same pattern over the same XML.
  const written = xml.replace(columnName, (_, start: string) => {
    place += 1
    return `${start}${encode(names[place]!)}"`
  })
  return {
    edits: edits.map((edit) => (placeOf(edit) < 0 ? edit : { ...edit, value: names[placeOf(edit)]!, isText: true })),
    table: changed.length > 0 ? ([path, written] as const) : null,
    renamed,
  }
}
