import { type Archive, openArchive, textOfMember } from '#files/archives/open-archive'
import { replaceMembers } from '#files/archives/replace-members'
import type { LineEdit } from '#files/changes/line-edits'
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
  withoutResults,
} from '#files/office/cells'
import { endingAbove } from '#files/office/formula-names'
import { lettersOf } from '#files/office/letters'
import { type ColumnName, type NamedAreas, namesColumns, withColumnNames } from '#files/office/named-areas'
import { numberedParts, type OfficePackage, officeOrderedParts20, relationsOf } from '#files/office/package'
import { changeParagraphs, decode, encode, paragraphsIn, slides, word } from '#files/office/paragraphs'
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
import { changedSlides, withoutSections } from '#files/office/slide-changes'
import type { SheetEdit, Strip, WordEdit } from '#files/office/table-change'
import { headingLevels } from '#files/office/word'
import { isFigure } from '#files/tables/table'
import { largestOf } from '#rules/largest'

/** As much of one part as can be changed. */
const mostXml = 50_000_000

export interface Opened {
  office: OfficePackage
  /** The whole of a part. */
  text(path: string): string
  /** What its formulas come to isn't known yet. */
  isUnworked: boolean
}

/**
 * Some programs write 0 for each formula and leave it to Excel to work them all out. As soon as one has come to something
 * else, they have been.
 */
function isUnworked({ paths }: OfficePackage, text: (path: string) => string): boolean {
  if (
    !paths.includes('xl/workbook.xml') ||
    !/<calcPr\b[^<>]*\sfullCalcOnLoad="(?:1|true)"/.test(text('xl/workbook.xml'))
  ) {
    return false
  }
  const sheets = paths.filter((path) => /^xl\/worksheets\/[^/]+\.xml$/.test(path))
  const hasFormulas = sheets.some((path) => text(path).includes('</f>') || /<f\b[^<>]*\/>/.test(text(path)))
  return hasFormulas && sheets.every((path) => !/<\/f>\s*<v>(?!0?<)/.test(text(path)))
}

export async function open(file: Blob): Promise<Opened> {
  const archive: Archive = await openArchive(file)
  const members = new Map(archive.members.map((member) => [member.name, member]))
  const find = (path: string) => {
    const member = members.get(path)
    if (!member) throw new Error(`There is no ${path}`)
    return member
  }
  const office: OfficePackage = {
    paths: [...members.keys()],
    has: (path) => members.has(path),
    part: (path) => archive.unpack(find(path)),
    bytes: () => null,
  }
  const text = (path: string) => {
    const found = textOfMember(archive, find(path), mostXml, (bytes) => new TextDecoder().decode(bytes))
    if (found === null) throw new Error(`${path} is too long to be changed`)
    return path.startsWith('xl/') ? withoutPrefix(found) : found
  }
  if (!isUnworked(office, text)) return { office, text, isUnworked: false }
  const known = (path: string) => (path.startsWith('xl/worksheets/') ? withoutResults(text(path)) : text(path))
  return { office, text: known, isUnworked: true }
}

const prefixed =
  /^(?:<\?[^>]*>\s*)?<(\w+):\w+(?![^<>]*\sxmlns=)[^<>]*\sxmlns:\1="(?:http:\/\/schemas\.openxmlformats\.org\/spreadsheetml\/2006|http:\/\/purl\.oclc\.org\/ooxml\/spreadsheetml)\/main"/

/** Exports of many a bank or a till say "x:row" where Excel says "row". */
function withoutPrefix(xml: string): string {
  const prefix = prefixed.exec(xml)?.[1]
  return prefix ? xml.replace(`xmlns:${prefix}=`, 'xmlns=').replace(new RegExp(`<(/?)${prefix}:`, 'g'), '<$1') : xml
}

/** The parts whose paragraphs can be changed, with their names for a model. */
function partsOf({ office }: Opened): { path: string; title: string }[] {
  if (office.has(documentPath)) {
    // What stands at the edge of each page or below it is written in parts of its own.
    const others = office.paths.flatMap((path) => {
      const [, kind = ''] = /^word\/(header|footer|footnote|endnote)s?\d*\.xml$/.exec(path) ?? []
      return kind ? [{ path, title: `[${kind[0]!.toUpperCase()}${kind.slice(1)}]` }] : []
    })
    return [{ path: documentPath, title: '' }, ...others.sort((one, other) => (one.path < other.path ? -1 : 1))]
  }
  const found =
    officeOrderedParts20(office, 'ppt/presentation.xml', 'sldId') ??
    numberedParts(office, /^ppt\/slides\/slide\d+\.xml$/)
  return found.map(({ path }, place) => ({ path, title: `[Slide ${place + 1}]` }))
}

const documentPath = 'word/document.xml'

const namesFor = (path: string) => (path.startsWith('word/') ? word : slides)

/** What a document or a presentation says, with a number before each paragraph. */
export async function listParagraphs(file: Blob): Promise<{ shown: string; lines: string[] }> {
  const opened = await open(file)
  const shown: string[] = []
  const lines: string[] = []
  for (const { path, title } of partsOf(opened)) {
    const paragraphs = paragraphsIn(opened.text(path), namesFor(path))
    if (title && (paragraphs.length > 0 || !path.startsWith('word/'))) shown.push(title)
    for (const { text, place } of paragraphs) {
      if (place) shown.push(place)
      lines.push(text)
      shown.push(`${lines.length}| ${text}`)
    }
  }
  return { shown: shown.join('\n'), lines }
}

export async function changeText(file: Blob, given: readonly LineEdit[], author: string = ''): Promise<Blob | null> {
  const opened = await open(file)
  const changes = new Map<string, Uint8Array | null>()
  const { edits, comments } = withComments(opened, given.filter(isPossible(opened)), author || 'Vexora')
  for (const [path, xml] of comments) changes.set(path, bytes(xml))
  const order = edits.find(({ kind }) => kind === 'order')?.text
  const slides = edits.filter(({ kind }) => kind === 'slide')
  // Where slides come and go as well, they are all put in their places at once.
  const deck = order && slides.length === 0 ? withSlidesIn(opened, order.map(Number)) : ''
  // Half of what was wanted would pass for the whole.
  if (deck === null) return null
  if (deck) changes.set(deckPath, bytes(deck))
  const headings = new Set(headingLevels(opened.office).keys())
  let before = 0
  for (const { path } of partsOf(opened)) {
    const xml = opened.text(path)
    const { length } = paragraphsIn(xml, namesFor(path))
    const own = edits.flatMap((edit) => {
      if (edit.kind === 'order' || edit.kind === 'slide') return []
      const line = edit.line - before
      const isHere = line >= 1 && line <= length
      // Before the very first line there is only the first part.
      return isHere || (edit.line === 0 && before === 0 && length > 0) ? [{ ...edit, line }] : []
    })
    if (own.length > 0)
      changes.set(path, bytes(changeParagraphs(xml, own, namesFor(path), headings, author || 'Vexora')))
    before += length
  }
  if (slides.length > 0) {
    const now = (path: string) => new TextDecoder().decode(changes.get(path) ?? undefined) || opened.text(path)
    const changed = opened.office.has(deckPath) && changedSlides(opened, slides, now, order?.map(Number))
    if (!changed) return null
    for (const [path, xml] of changed) changes.set(path, xml === null ? null : bytes(xml))
  }
  return changes.size > 0 ? replaceMembers(file, changes) : null
}

/** Only the text itself has a margin for comments. */
function isPossible({ office, text }: Opened): (edit: LineEdit) => boolean {
  const length = office.has(documentPath) ? paragraphsIn(text(documentPath), word).length : 0
  return ({ kind, line }) => kind !== 'note' || line <= length
}

const deckPath = 'ppt/presentation.xml'

/** Null unless each slide is named once. Sections would put them back. */
function withSlidesIn({ office, text }: Opened, order: readonly number[]): string | null {
  const xml = office.has(deckPath) ? text(deckPath) : ''
  const list = /(?<=<p:sldIdLst>)[\s\S]*?(?=<\/p:sldIdLst>)/.exec(xml)?.[0] ?? ''
  const slides = list.match(/<p:sldId\b[^<>]*\/>|<p:sldId\b[^<>]*>[\s\S]*?<\/p:sldId>/g) ?? []
  const isWhole = order.length === slides.length && slides.every((_, place) => order.includes(place + 1))
  if (!isWhole) return null
  const now = order.map((number) => slides[number - 1]).join('')
  return withoutSections(xml.replace(list, () => now))
}

const commentsPath = 'word/comments.xml'

/** The edits with the numbers of their comments, and the parts of the document that hold these. */
function withComments(
  { office, text }: Opened,
  edits: readonly LineEdit[],
  author: string,
): { edits: readonly LineEdit[]; comments: [path: string, xml: string][] } {
  const isWord = office.has(documentPath)
  if (!isWord || !edits.some(({ kind }) => kind === 'note')) {
    return { edits: edits.filter(({ kind }) => kind !== 'note'), comments: [] }
  }
  const known = office.has(commentsPath)
  const before = known ? text(commentsPath) : `<w:comments xmlns:w="${wordSpace}"></w:comments>`
  let next = 1 + largestOf(Array.from(before.matchAll(/<w:comment\b[^<>]*\sw:id="(\d+)"/g), ([, id]) => Number(id)))
  const date = new Date().toISOString().replace(/\.\d+/, '')
  const written: string[] = []
  const numbered = edits.map((edit): LineEdit => {
    if (edit.kind !== 'note') return edit
    const id = String(next++)
    const about = `w:id="${id}" w:author="${encode(author)}" w:date="${date}"`
    const words = encode(edit.text.join(' '))
    written.push(`<w:comment ${about}><w:p><w:r><w:t xml:space="preserve">${words}</w:t></w:r></w:p></w:comment>`)
    return { ...edit, text: [id] }
  })
  const whole = before.replace('</w:comments>', () => `${written.join('')}</w:comments>`)
  return { edits: numbered, comments: [[commentsPath, whole], ...(known ? [] : introduced(text))] }
}

const wordSpace = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'

/** A document that has had no comments yet has to be told of them. */
function introduced(text: Opened['text']): [path: string, xml: string][] {
  const [types, links] = ['[Content_Types].xml', 'word/_rels/document.xml.rels']
  const type = 'application/vnd.openxmlformats-officedocument.wordprocessingml.comments+xml'
  const link = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/comments'
  return [
    [types, text(types).replace('</Types>', `<Override PartName="/${commentsPath}" ContentType="${type}"/></Types>`)],
    [
      links,
      text(links).replace(
        '</Relationships>',
        `<Relationship Id="rIdVexoraComments" Type="${link}" Target="comments.xml"/></Relationships>`,
      ),
    ],
  ]
}

export interface Sheet {
  name: string
  path: string
}

export function sheetsOf({ office }: Opened): Sheet[] {
  return (
    officeOrderedParts20(office, 'xl/workbook.xml', 'sheet', 'name') ??
    numberedParts(office, /^xl\/worksheets\/sheet\d+\.xml$/)
  )
}

/** The first one when no name is given. */
export function sheetNamed(opened: Opened, name: string = ''): Sheet | undefined {
  const sheets = sheetsOf(opened)
  return name ? sheets.find((one) => one.name.toLowerCase() === name.toLowerCase()) : sheets[0]
}

/** In days behind the end of 1899. */
const firstDayOf = (office: OfficePackage) => (countsFrom1904(office, 'xl/workbook.xml') ? 1462 : 0)

/** How a cell reads, by the lists of its workbook: a formula as such, not what it came to. */
function cellReader({ office }: Opened): (cell: Cell) => string {
  const strings = stringsOf(office)
  const formats = xlsxNumberFormats20(office, builtInForms)
  const shift = firstDayOf(office)
  return ({ attributes, inner }) => {
    const formula = /<f\b[^<>]*>([^<]*)<\/f>/.exec(inner)?.[1]
    if (formula) return `=${decode(formula)}`
    const texts = Array.from(inner.replace(/<rPh\b[\s\S]*?<\/rPh>/g, '').matchAll(/<t\b[^<>]*>([^<]*)<\/t>/g))
    if (texts.length > 0) return texts.map(([, text]) => decode(text!)).join('')
    const value = decode(/<v>([^<]*)<\/v>/.exec(inner)?.[1] ?? '')
    const type = attributeOf(attributes, 't')
    if (type === 's') return strings[Number(value)] ?? ''
    if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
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
    const bases: Bases = new Map()
    const rows: string[] = []
    let widest = 0
    for (const [number, cells] of rowsIn(opened.text(path))) {
      const values: string[] = []
      for (const [column, cell] of cells) {
        const formula = formulaIn(cell, number, column, bases)
        const value = (formula ? `=${formula}` : read(cell)).replace(/\s*[\r\n]+\s*/g, ' ').replaceAll(' | ', ' / ')
        if (value) values[column] = value
      }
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
  const [, column, row, sign = '', written, digits] = calculation.exec(value) ?? []
  const isOwn = `${column}${row}`.toUpperCase() === first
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
  if (!cell || /<f\b/.test(cell.inner) || !/^n?$/.test(attributeOf(cell.attributes, 't'))) return null
  const value = /<v>([^<]+)<\/v>/.exec(cell.inner)?.[1]
  return value ? plainNumber(Number(value)) : null
}

function calculated(one: number, sign: string, other: number, digits: number): string {
  const result = sign === '*' ? one * other : sign === '/' ? one / other : sign === '+' ? one + other : one - other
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
      const old = numberIn(cell) === null && !/<f\b/.test(cell.inner) ? read(cell) : ''
      const value = exchanges.reduce((text, one) => text.replace(one.old, () => one.now), old)
      if (value !== old) found.push({ cell: `${lettersOf(column)}${row}`, value })
    }
  }
  return found
}

/** What else is about to be done, and who hears of cells that kept a formula which comes to another number. */
interface Beside {
  strips?: readonly Strip[]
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
    const here = edits.filter(({ sheet }) => sheetNamed(opened, sheet)?.path === path)
    const rows = here.length + exchanges.length > 0 ? rowsIn(text(path)) : new Map()
    const spread = here.map((edit) => spreadOut(edit, rows))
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
  const isLeft = kept !== planned
  if (changed.size === 0 && !isLeft) return null
  if (renames.length > 0) {
    for (const path of office.paths.filter((path) => namesColumns.test(path))) {
      const before = changed.get(path) ?? text(path)
      const now = withColumnNames(before, renames)
      if (now !== before) changed.set(path, now)
    }
  }
  for (const [path, xml] of newResults(opened, cells, changed)) changed.set(path, xml)
  const changes = new Map<string, Uint8Array | null>()
  for (const [path, xml] of [...changed, ...withoutChain(opened)]) changes.set(path, xml === null ? null : bytes(xml))
  const made = changed.size > 0 ? await replaceMembers(file, changes) : file
  const others = isLeft ? otherNumbers(opened, planned, kept, changed, workbook) : []
  const said = others.filter(({ isSaid }) => isSaid)
  // What a total comes to is known once the new rows are there.
  if (strips.length > 0) onLeft?.(said)
  else onLeft?.(others.filter(({ isSaid }) => !isSaid))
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
    const done = new Set(kept[place])
    const left = planned[place]!.filter((edit) => !done.has(edit))
    const rows = left.length > 0 ? rowsIn(changed.get(path) ?? opened.text(path)) : new Map()
    const isOther = ({ cell, value }: CellEdit) =>
      !isSameNumber(rows.get(rowOf(cell))!.get(xlsxCellRefCol20(cell))!, value, workbook)
    return left.filter(isOther).map((edit) => ({ ...edit, sheet: name }))
  })
}

/**
 * Models like to work out the totals of what they change. A number never takes the place of a formula that reads one of the
 * other cells: it comes to the right one by itself.
 */
function withFormulas(opened: Opened, planned: readonly CellEdit[][], strips: readonly Strip[]): readonly CellEdit[][] {
  const sheets = sheetsOf(opened).map(({ name, path }) => ({ name, xml: opened.text(path) }))
  const isResult = planned.map((edits, place) => {
    const rows = edits.some(({ value }) => isFigure(value)) ? rowsIn(sheets[place]!.xml) : new Map()
    return ({ cell, value }: CellEdit) =>
      isFigure(value) && formulaPattern.test(rows.get(rowOf(cell))?.get(xlsxCellRefCol20(cell))?.inner ?? '')
  })
  if (!planned.some((edits, place) => edits.some(isResult[place]!))) return planned
  // Some models also repeat what stays as it is.
  const others = planned.map((edits, place) => {
    const rows = edits.length > 0 ? rowsIn(sheets[place]!.xml) : new Map()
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
  return planned.map((edits, place) =>
    edits.filter((edit) => !isResult[place]!(edit) || !isReader(place, rowOf(edit.cell), xlsxCellRefCol20(edit.cell))),
  )
}

/** These cells, and those beside what is about to come or go: whoever reads them will read something else. */
function touchedBy(edits: readonly CellEdit[], strips: readonly Strip[], rows: Iterable<number>): Changed {
  const touched = new Map<number, ReadonlySet<number> | 'all'>(cellsOf(edits))
  const placesOf = (along: Strip['along']) => strips.flatMap((strip) => (strip.along === along ? strip.place : []))
  const columns = placesOf('columns').flatMap((place) => [place - 1, place])
  const own = new Set(edits.map(({ cell }) => xlsxCellRefCol20(cell)))
  if (columns.length > 0) for (const row of rows) touched.set(row, new Set([...own, ...columns]))
  for (const row of placesOf('rows').flatMap((place) => [place, place + 1])) touched.set(row, 'all')
  return touched
}

const rowOf = (cell: string) => Number(/\d+$/.exec(cell)![0])

/** The sheets that show other results now. */
function newResults(
  opened: Opened,
  cells: ReadonlyMap<number, Changed>,
  changed: ReadonlyMap<string, string>,
): [path: string, xml: string][] {
  const sheets = sheetsOf(opened)
  const now = sheets.map(({ name, path }) => ({ name, xml: changed.get(path) ?? opened.text(path) }))
  const text = (path: string) => changed.get(path) ?? opened.text(path)
  const { office, isUnworked } = opened
  const known = [stringsOf(office), areasOf({ ...opened, text }), firstDayOf(office)] as const
  return withNewResults(now, cells, ...known).flatMap((xml, place) =>
    xml === now[place]!.xml && !isUnworked ? [] : [[sheets[place]!.path, xml]],
  )
}

/** What formulas may call by a name. */
function areasOf(opened: Opened): NamedAreas {
  const area = /^(?:'(?:[^']|'')+'|[\p{L}_][\p{L}\p{N}_.]*)!\$[A-Z]+\$\d+(?::\$[A-Z]+\$\d+)?$/u
  const book = opened.office.has('xl/workbook.xml') ? opened.text('xl/workbook.xml') : ''
  const names = new Map<string, string>()
  for (const [, attributes = '', given = ''] of book.matchAll(/<definedName\b([^<>]*)>([^<]*)</g)) {
    const name = decode(attributeOf(attributes, 'name')).toLowerCase()
    if (area.test(decode(given)) && !/\slocalSheetId=/.test(attributes)) names.set(name, decode(given))
  }
  const tables = sheetsOf(opened).flatMap(({ name: sheet, path }) =>
    tablesOf(opened, path).map(({ xml, first, top: head }) => {
      const [, attributes = ''] = /<table\b([^<>]*)>/.exec(xml) ?? []
      const [start = 0, end = start] = attributeOf(attributes, 'ref').match(/\d+/g)?.map(Number) ?? []
      const total = Number(attributeOf(attributes, 'totalsRowCount')) > 0 ? end : 0
      const columns = Array.from(xml.matchAll(columnName), ([, , column]) => decode(column!))
      const rows = [start + Number(head > 0), end - Number(total > 0)] as const
      return { name: decode(attributeOf(attributes, 'displayName')), sheet, first, head, total, rows, columns }
    }),
  )
  return { names, tables }
}

/** Works out the formulas that have no result yet. */
export async function workOut(file: Blob): Promise<Blob | null> {
  const sheets = newResults(await open(file), new Map(), new Map())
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

const bytes = (text: string) => new TextEncoder().encode(text)

/** Excel keeps a list of all formulas in the order in which it works them out. It makes a new one when there is none. */
export function withoutChain({ office, text }: Opened): [string, string | null][] {
  const book = text('xl/workbook.xml')
  const calc = /<calcPr\b([^<>]*?)\/>/.exec(book)
  const anew = (attributes: string) =>
    `<calcPr${attributes.replace(/ fullCalcOnLoad="[^"]*"/, '')} fullCalcOnLoad="1"/>`
  const changes: [string, string | null][] = calc
    ? [['xl/workbook.xml', book.replace(calc[0], () => anew(calc[1]!.trimEnd()))]]
    : []
  if (!office.has('xl/calcChain.xml')) return changes
  const types = text('[Content_Types].xml').replace(/<Override\b[^<>]*calcChain\.xml[^<>]*\/>/, '')
  const relations = 'xl/_rels/workbook.xml.rels'
  const links = text(relations).replace(/<Relationship\b[^<>]*calcChain\.xml[^<>]*\/>/, '')
  return [...changes, ['xl/calcChain.xml', null], ['[Content_Types].xml', types], [relations, links]]
}

export interface Table {
  path: string
  xml: string
  /** Its columns, from 0. */
  first: number
  last: number
  /** The row with the names of its columns; 0 for one without. */
  top: number
}

/** The lists of a sheet that Excel knows as such. */
export function tablesOf({ office, text }: Opened, sheet: string): Table[] {
  return Array.from(relationsOf(office, sheet).values()).flatMap(({ path, type }) => {
    if (!type.endsWith('/table') || !office.has(path)) return []
    const xml = text(path)
    const [, left = '', row, right = left] = /<table\b[^<>]*\sref="([A-Z]+)(\d+)(?::([A-Z]+)\d+)?"/.exec(xml) ?? []
    if (!left) return []
    const [first, last] = [xlsxCellRefCol20(`${left}1`), xlsxCellRefCol20(`${right}1`)]
    return [{ path, xml, first, last, top: /<table\b[^<>]*\sheaderRowCount="0"/.test(xml) ? 0 : Number(row) }]
  })
}

const columnName = /(<tableColumn\b[^<>]*?\sname=")([^"]*)"/g

/**
 * The first row of a table names its columns. Excel calls a file damaged in which the two differ, in which two names are
 * the same, or one is no text.
 */
function withHeads({ path, xml, first, last, top }: Table, edits: readonly CellEdit[]) {
  const placeOf = ({ cell }: CellEdit) => {
    const column = xlsxCellRefCol20(cell)
    return top > 0 && /\d+$/.exec(cell)![0] === String(top) && column >= first && column <= last ? column - first : -1
  }
  const names = Array.from(xml.matchAll(columnName), ([, , name]) => decode(name!))
  const changed = edits.filter((edit) => placeOf(edit) >= 0)
  for (const edit of changed) names[placeOf(edit)] = edit.value || `Column ${placeOf(edit) + 1}`
  const key = (name: string) => name.toLowerCase()
  for (const place of changed.map(placeOf)) {
    const others = new Set(names.toSpliced(place, 1).map(key))
    const name = names[place]!
    for (let number = 2; others.has(key(names[place]!)); number += 1) names[place] = `${name} ${number}`
  }
  const table = decode(/<table\b[^<>]*\sdisplayName="([^"]*)"/.exec(xml)?.[1] ?? '')
  const old = Array.from(xml.matchAll(columnName), ([, , name]) => decode(name!))
  const renamed = old.flatMap((name, at) => (name === names[at] ? [] : { table, old: name, now: names[at]! }))
  let place = -1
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
