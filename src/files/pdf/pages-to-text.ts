import { boxOf } from '#documents/pdf/field-labels'
import { inColumns, readingOrder } from '#files/pdf/columns'
import { linesOfRemarks, outOfView, type Remark } from '#files/pdf/remarks'
import { nameInPrompt } from '#rules/safety/paths'
import { type Place, placeSaid, smallDigits } from '#rules/small-digits'

/** What was found out about a PDF while its text was read. */
export interface PdfFacts {
  /** How many pages were read, and how many there are. */
  pages: number
  totalPages: number
  /** Those whose text could not be read. */
  failedPages: number[]
  /** Every page was read to its end. */
  complete: boolean
  stoppedEarly: boolean
  imagePages: number
  imagePageList: number[]
  passwordProtected?: true
}

export interface PdfLimits {
  maxPages?: number
  maxChars?: number
  password?: string
}

/** What the PDF reader knows of a piece of text. Its place is the last two of the six numbers. */
export interface PdfItem {
  str?: string
  transform?: number[]
  width?: number
  height?: number
  dir?: string
  fontName?: string
}

/** What the PDF reader knows of a field, or of a note that somebody has typed onto a page. */
export interface PdfNote extends Remark {
  fieldType?: string | null
  fieldValue?: unknown
  checkBox?: boolean
  radioButton?: boolean
  buttonValue?: string | null
  options?: { exportValue?: string; displayValue?: string }[]
  textContent?: string[]
}

export interface Placed extends PdfItem {
  str: string
  x: number
  y: number
}

/** The part of an open document that is used here. */
export interface PdfDocument {
  numPages: number
  getPage(number: number): Promise<PdfPage>
}

interface PdfPage {
  getTextContent(): Promise<{ items: PdfItem[] }>
  getAnnotations?(): Promise<PdfNote[]>
  view?: number[]
  cleanup?(): unknown
}

/** Pieces that stand less than this above each other are one line, and columns begin at least so far apart. */
const lineHeight = 3
const columnWidth = 50

/** The text of a page from the top to the bottom, and how many of its lines look like rows of a table. */
export function pdfPageText20({ items }: { items: PdfItem[] }): { text: string; tableLines: number } {
  const placed = placedItems(items)
  if (!placed) return { text: items.flatMap(({ str }) => str || []).join(' '), tableLines: 0 }
  const words = placed.filter(({ str }) => str.trim())
  const groups = words.every(({ width }) => width !== undefined) ? readingOrder(words) : [placed]
  const lines = groups.length > 1 ? groups.flatMap(linesOf) : linesOf(placed)
  const tables = lines.filter(isRow).length
  return { text: textOfLines(lines).join('\n'), tableLines: tables }
}

/** Null when the places are not known. */
export function placedItems(items: readonly PdfItem[]): Placed[] | null {
  const placed = items.flatMap((item) =>
    item.str ? [{ ...item, str: inLetters(item.str), x: item.transform?.[4], y: item.transform?.[5] }] : [],
  )
  const isPlaced = placed.every((item): item is Placed => Number.isFinite(item.x) && Number.isFinite(item.y))
  return isPlaced ? once(placed) : null
}

/** Browsers print 月 by the name of a part of letters, and Arabic letters by those of their forms: nobody would find a word by them. */
const inLetters = (text: string) =>
  text.replace(/[\u2E80-\u2FDF\uFB50-\uFDFF\uFE70-\uFEFC]+/g, (forms) => forms.normalize('NFKC'))

/** Bold words may be printed twice, a hair apart, and so are those with a shadow. */
function once(items: readonly Placed[]): Placed[] {
  const before = new Map<string, Placed[]>()
  return items.filter((item) => {
    const { str, x, y, height = 0 } = item
    const same = before.get(str) ?? []
    before.set(str, same)
    const isTwice = str.trim().length > 1 && same.some((one) => Math.hypot(one.x - x, one.y - y) < height / 5)
    if (!isTwice) same.push(item)
    return !isTwice
  })
}

function textOfLines(lines: readonly Placed[][]): string[] {
  const texts: string[] = []
  for (let at = 0; at < lines.length; ) {
    const { end, cells } = tableAt(lines, at)
    if (cells) texts.push('[Table]', ...rowsOf(cells).map((row) => row.join(' | ')))
    else texts.push(...lines.slice(at, end).map(textOfLine))
    at = end
  }
  return texts.filter((line) => line.trim())
}

/** The pieces of each cell, row by row. */
export type Cells = Placed[][][]

/** Two rows or more that follow each other are a table, whose cells are kept apart. Without cells, these lines are none. */
export function tableAt(lines: readonly Placed[][], start: number): { end: number; cells?: Cells } {
  let end = start
  while (end < lines.length && isRow(lines[end]!)) end += 1
  if (end - start < 2) return { end: start + 1 }
  const cells = lines.slice(start, end).map(cellsIn)
  return isTable(rowsOf(cells)) ? { end, cells } : { end }
}

/** With a cell for each column, also where it is empty. */
export const rowsOf = (cells: Cells): string[][] => inColumns(cells).map((row) => row.map(textOfLine))

/** Formulas have parts that stand apart too, most of them above or below the line. */
function isTable(rows: readonly string[][]): boolean {
  const cells = rows.flat()
  return rows.length > 0 && cells.filter((cell) => /[\p{L}\p{N}]/u.test(cell)).length > cells.length * 0.6
}

/** Words that stand close to each other are one cell. */
function cellsIn(line: readonly Placed[]): Placed[][] {
  const cells: Placed[][] = []
  for (const item of line.filter(({ str }) => str.trim())) {
    const before = cells.at(-1)?.at(-1)
    if (before && gap(before, item) <= (item.height || 10)) cells.at(-1)!.push(item)
    else cells.push([item])
  }
  return cells
}

export function linesOf(items: readonly Placed[]): Placed[][] {
  const lines: Placed[][] = []
  for (const item of [...items].sort((one, other) => other.y - one.y || one.x - other.x)) {
    const line = lines.at(-1)
    if (line && line[0]!.y - item.y <= lineHeight) line.push(item)
    else lines.push([item])
  }
  for (const line of lines) line.sort((one, other) => one.x - other.x)
  return lines
}

/** What was typed into the fields of a form, as pieces of text at their places: so each stands behind its label. */
export function typedIn(notes: readonly PdfNote[], items: readonly PdfItem[]): PdfItem[] {
  return notes.flatMap((note) => {
    const [left = 0, bottom = 0, right = 0, top = 0] = note.rect ?? []
    const text = typedValue(note)
    if (!text) return []
    const middle = (bottom + top) / 2 - 4
    const heights = items.flatMap(({ str, transform }) => (str?.trim() && transform ? transform[5]! : []))
    const beside = heights.filter((y) => y >= bottom - lineHeight && y <= top + lineHeight)
    const y = beside.sort((one, other) => Math.abs(one - middle) - Math.abs(other - middle))[0] ?? middle
    return { str: text, transform: [1, 0, 0, 1, left, y], width: Math.min(right - left, text.length * 5), height: 10 }
  })
}

function typedValue({ subtype, fieldType, fieldValue, annotationFlags = 0, ...note }: PdfNote): string {
  // Nobody who opens the file sees it, so it's no part of what was typed there.
  if (annotationFlags & outOfView) return ''
  // Without a form, people type onto the page.
  if (subtype === 'FreeText') return (note.textContent?.join(' ') || note.contentsObj?.str || '').trim()
  if (fieldType === 'Btn') {
    if (note.checkBox) return fieldValue && fieldValue !== 'Off' ? '[x]' : '[ ]'
    return note.radioButton ? (fieldValue && fieldValue === note.buttonValue ? '(x)' : '( )') : ''
  }
  if (fieldType !== 'Tx' && fieldType !== 'Ch') return ''
  const shown = (value: unknown) =>
    note.options?.find(({ exportValue }) => exportValue === value)?.displayValue ?? String(value ?? '')
  const held = [fieldValue].flat().map(shown).join(', ').replace(/\s+/g, ' ').trim()
  // What is drawn there may be another account than the one that it holds.
  const drawn = fieldType === 'Tx' ? (note.textContent?.join(' ') ?? '').trim() : ''
  const bare = (text: string) => text.replace(/\s+/g, '')
  return drawn && bare(drawn) !== bare(held) ? drawn : held
}

const fromRight = /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/gu
const fromLeft = /\p{L}/gu

/**
 * The pieces as they are read. Numbers are pieces of their own in Hebrew and Arabic, so only letters tell from where a line is
 * read, and a name in Latin letters keeps its order in it.
 */
function inReadingOrder(line: Placed[]): Placed[] {
  const letters = (pattern: RegExp) => line.reduce((count, { str }) => count + (str.match(pattern)?.length ?? 0), 0)
  const backward = letters(fromRight)
  if (backward * 2 <= letters(fromLeft)) return line
  const groups: Placed[][] = []
  for (const item of line) {
    const isLatin = ({ str }: Placed) => str.search(fromLeft) >= 0 && str.search(fromRight) < 0
    if (groups.at(-1)?.every(isLatin) && isLatin(item)) groups.at(-1)!.push(item)
    else groups.push([item])
  }
  return groups.reverse().flat()
}

export function textOfLine(line: Placed[]): string {
  let text = ''
  let before: Placed | undefined
  for (const item of inReadingOrder(line)) {
    const isApart = before && !/\s$/.test(text) && !/^\s/.test(item.str) && !touch(before, item)
    // In a table, a small number beside a large word is a cell of its own.
    const place = before && !isApart && placeBeside(before, item)
    text += (isApart ? ' ' : '') + (place ? smallDigits(item.str, place) : item.str)
    before = item
  }
  return text.trimEnd()
}

/** The mark of a footnote, or a power. */
function placeBeside(before: Placed, { str, y, height = 0 }: Placed): Place | undefined {
  const isSmall = height > 0 && height < (before.height ?? 0) * 0.8 && /^\s*\d{1,2}\s*$/.test(str)
  const shift = y - before.y
  return isSmall && Math.abs(shift) > height * leastShift ? placeSaid(String(shift)) : undefined
}

/** On one line, numbers and words stand no more than a hair apart. */
const leastShift = 0.1

/** A word in which the type changes comes in pieces, as in "H₂O". */
function touch(one: Placed, other: Placed): boolean {
  return gap(one, other) < (other.height || 10) * 0.15
}

/** The white between two pieces, or endless where nobody knows how wide they are. */
function gap(one: Placed, other: Placed): number {
  const [left, right] = one.x <= other.x ? [one, other] : [other, one]
  return left.width === undefined ? Number.POSITIVE_INFINITY : right.x - left.x - left.width
}

function isRow(line: Placed[]): boolean {
  const words = line.filter(({ str }) => str.trim())
  return words.some((item, place) => {
    const next = words[place + 1]
    // A bold word in the middle of a sentence begins far from its neighbour too, but right behind it.
    return next && next.x - item.x > columnWidth && gap(item, next) > (item.height || 10)
  })
}

const heading = /^(?:chapter|section|part)\s+(?:\d+(?:\.\d+)?|[ivx]+)\b/i

function withMarks(text: string): string {
  return text
    .split('\n')
    .flatMap((line) => {
      const title = line.trim()
      const isTitle = title.length < 80 && heading.test(title) && !title.includes(' | ')
      return isTitle ? [`[Section: ${title}]`, line] : [line]
    })
    .join('\n')
}

export interface PdfRead {
  /** Null when there is no text in it, as in a scan. */
  text: string | null
  facts: PdfFacts
}

/** Reads the text of an open document page by page. What can't be read is named in the first line. */
export async function readPages(
  document: PdfDocument,
  name: string,
  { maxPages = 0, maxChars = 0 }: PdfLimits = {},
  tell: (stage: string) => void = () => {},
): Promise<PdfRead> {
  const totalPages = document.numPages
  const last = Math.min(totalPages, maxPages || totalPages)
  const failedPages: number[] = []
  const blocks: string[] = []
  let [pages, length, content, stoppedEarly] = [0, 0, 0, false]
  while (pages < last && !stoppedEarly) {
    pages += 1
    tell(`Reading page ${pages} of ${totalPages}…`)
    try {
      const page = await document.getPage(pages)
      const { items } = await page.getTextContent()
      const notes = await page.getAnnotations?.().catch(() => [])
      const { text } = pdfPageText20({ items: [...items, ...typedIn(notes ?? [], items)] })
      page.cleanup?.()
      const remarks = linesOfRemarks(notes ?? [], page.view && boxOf(page.view))
      const block = [`[Page ${pages}]`, withMarks(text), ...remarks].join('\n')
      blocks.push(block)
      // Of a scan with a few typed words, the page itself is still to be recognised.
      content += items.reduce((sum, { str = '' }) => sum + str.trim().length, 0)
      length += block.length + 1
    } catch {
      failedPages.push(pages)
    }
    stoppedEarly = maxChars > 0 && length > maxChars
  }
  const facts: PdfFacts = {
    pages,
    totalPages,
    failedPages,
    complete: failedPages.length === 0 && pages === totalPages && !stoppedEarly,
    stoppedEarly,
    imagePages: 0,
    imagePageList: [],
  }
  if (content === 0) return { text: null, facts }
  const failed = failedPages.length > 0 ? `; pages ${failedPages.join(', ')} could not be read` : ''
  const early = stoppedEarly ? '; stopped early at the character limit' : ''
  const head = `[PDF ${nameInPrompt(name)} — pages 1-${pages} of ${totalPages}${failed}${early}]`
  const text = blocks.join('\n')
  return { text: `${head}\n${maxChars ? text.slice(0, maxChars) : text}`, facts }
}
