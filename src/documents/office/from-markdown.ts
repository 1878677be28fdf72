import { cellOf, type Formed, formatOfFormula, isOwn, shownText, usualFormat } from '#documents/office/cell-forms'
import { letterToCol116 } from '#documents/office/cell-names'
import { formulaAt, stroke, withSheets } from '#documents/office/cells-of-text'
import type { Chart } from '#documents/office/chart'
import { chartLine } from '#documents/office/chart-line'
import { constantOf, recalcWorkbook116 } from '#documents/office/formulas'
import { pagesOf } from '#documents/office/slide'
import { hasSlideNumber, slideLevel, withoutSlideNumber } from '#documents/office/slide-level'
import type { DeckSpec, Slide } from '#documents/office/slides'
import { usualNotation } from '#documents/office/usual-notation'
import type { Block as DocumentBlock, DocumentSpec } from '#documents/office/word'
import type { ListItem } from '#documents/office/word-body'
import type { SheetSpec, SheetText, WorkbookSpec } from '#documents/office/workbook'
import { type Block, markdownBlocks, type Span } from '#documents/pdf/blocks'
import { withRoomToSign } from '#documents/room-to-sign'
import { isHarmless, shownOf } from '#files/office/harmless-formula'
import { lettersOf } from '#files/office/letters'
import { dayOrderOf, type Notation, notationOfColumn, numberIn } from '#files/tables/cells'
import { isTotal } from '#files/tables/totals'
import { anyOf } from '#rules/phrases'
import { cut } from '#rules/text'

/** What counts as unfinished in a document is none in a finished answer. */
export const finished = (text: string): string => text.replace(/\.{3,}/g, '…').replace(/\bTODO\b/g, 'To do')

/** Text with the signs that the writers of documents know. */
function marked(spans: readonly Span[]): string {
  const signed = spans.map(({ text, bold, italic, code, href, struck }) => {
    if (!text.trim()) return text
    if (href && !struck) return `[${text}](${href})`
    const sign = struck ? '~~' : code ? '`' : bold ? '**' : italic ? '*' : ''
    // Next to a blank it would mean nothing.
    return text.replace(/^(\s*)([\s\S]*?)(\s*)$/, `$1${sign}$2${sign}$3`)
  })
  return finished(signed.join(''))
}

/**
 * Where nothing can be struck out by its look, as in a cell: “~~900~~ 800” is 800, and a lone “~~70~~” no number that counts. Of “~~Call Ann~~ done” nothing
 * is replaced, and her name stays.
 */
function plain(spans: readonly Span[]): string {
  const [valid, struck] = [spans.filter((span) => !span.struck), spans.filter((span) => span.struck)]
  const hasNumber = ({ text }: Span) => /\d/.test(text)
  const isLeft = valid.some(hasNumber) && struck.every(hasNumber)
  const text = (isLeft ? valid : spans).map((span) =>
    span.struck ? span.text.replace(/\S/g, `$&${stroke}`) : span.text,
  )
  return finished(text.join('')).trim()
}
type Text = Extract<Block, { kind: 'text' }>
type Table = Extract<Block, { kind: 'table' }>

/** Many a model writes "**Experience**" where it means a heading, and then it has no other. */
function headedBlocks(markdown: string): Block[] {
  const blocks = markdownBlocks(markdown)
  if (blocks.some((block) => block.kind === 'text' && block.level)) return blocks
  const isHeading = (block: Block): block is Text => {
    if (block.kind !== 'text' || block.marker || block.indent > 0) return false
    const text = plain(block.spans)
    const isBold = block.spans.every((span) => span.bold || !span.text.trim())
    return text !== '' && text.length < 80 && !text.includes('\n') && (isBold || hasSlideNumber(text))
  }
  const first = blocks.findIndex(isHeading)
  return blocks.map((block, place) => (isHeading(block) ? { ...block, level: place === first ? 1 : 2 } : block))
}

/** Lists are one step in. */
const levelOf = ({ indent }: Text) => Math.max(0, Math.round(indent / 18) - 1)

/** Blanks and signs: to `\W`, Chinese and Arabic letters are such too. */
const gap = String.raw`[^\p{L}\p{N}]*`

/** What a quotation begins with that speaks to the author, in the margin. */
const remark = new RegExp(
  `^${gap}(?:${anyOf('comment, comments, kommentar, anmerkung, comentario, commentaire, remarque, commento, comentário', 'i').source}${gap}[:：—–-]|(?:批注|评论|註解|تعليق)${gap}[:：])\\s*`,
  'iu',
)

/** A Word document of an answer. Its only large heading is its title, and those below move up. */
export function documentFrom(markdown: string, title: string): DocumentSpec {
  const all = withRoomToSign(headedBlocks(markdown))
  const large = all.filter((block) => block.kind === 'text' && block.level === 1)
  const isTitled = large.length === 1 && all[0] === large[0]
  const blocks: DocumentBlock[] = []
  for (const block of all) {
    const last = blocks.at(-1)
    if (block.kind === 'table') {
      blocks.push({ type: 'table', rows: block.rows.map((row) => row.map(marked)), headerRow: !block.isHeadless })
    } else if (block.kind === 'picture') blocks.push({ type: 'image', name: block.name, said: block.said })
    else if (block.kind === 'code') blocks.push({ type: 'paragraph', look: 'code', text: finished(block.text) })
    else if (block.kind === 'text') {
      const text = marked(block.spans).trim()
      const said = remark.exec(text)
      const target = said && blocks.findLast(({ type }) => type === 'paragraph' || type === 'heading')
      if (!text) continue
      if (block.level) {
        if (isTitled && block === large[0]) blocks.push({ type: 'paragraph', look: 'title', text })
        else blocks.push({ type: 'heading', level: Math.min(Math.max(block.level - Number(isTitled), 1), 3), text })
      } else if (block.isQuote && target) {
        const words = plain(block.spans).replace(remark, '')
        target.comment = { text: [target.comment?.text, words].filter(Boolean).join('\n') }
      } else if (block.isQuote) blocks.push({ type: 'paragraph', look: 'quote', text })
      else if (block.marker || (block.indent > 0 && last?.type === 'list')) addToList(blocks, block, text)
      // Each line to write on needs its own room.
      else if (/_{3,}/.test(text)) blocks.push(...text.split('\n').map((line) => ({ type: 'paragraph', text: line })))
      else blocks.push({ type: 'paragraph', text })
    }
  }
  return { title, blocks: blocks.filter(({ type, text }) => type !== 'paragraph' || text) }
}

function addToList(blocks: DocumentBlock[], block: Text, text: string): void {
  let list = blocks.at(-1)
  if (list?.type !== 'list') {
    list = { type: 'list', items: [] }
    blocks.push(list)
  }
  const items = list.items as ListItem[]
  const { marker = '' } = block
  const last = items.at(-1)
  if (!marker && last) last.text += `\n${text}`
  else if (/\d/.test(marker)) items.push({ text, level: levelOf(block), number: Number.parseInt(marker, 10) })
  else items.push({ text: /[☐☑]/.test(marker) ? `${marker} ${text}` : text, level: levelOf(block) })
}

const spoken = new RegExp(
  `^${gap}(?:${
    anyOf(
      `speaker notes, speaker note, notes, note, presenter notes, sprechernotizen, notizen, notas, notas del orador,
  notes de l'orateur`,
      'i',
    ).source
  }|演讲者备注|备注|讲稿)${gap}[:：]\\s*`,
  'iu',
)
/** What a model would like to see on the slide, and can't show. */
const imagined = new RegExp(
  `^${gap}(?:${anyOf('image, image suggestion, picture, visual, visuals, visual suggestion, graphic, photo, bild, grafik, imagen, visuel', 'i').source}|图片|配图)${gap}[:：]`,
  'iu',
)

/** One that goes on with the slide before it has no heading of its own in the text. */
type Page = Slide & { isMore?: true }
type Draft = Page & { title: string; bullets: unknown[] }

/** A deck of an answer: each heading begins a slide, a quotation is what one says to it, numbers become a chart. */
export const deckFrom = (markdown: string, title: string): DeckSpec => ({ title, slides: slidesOf(markdown) })

function slidesOf(markdown: string): Page[] {
  const blocks = headedBlocks(markdown)
  const slides: Draft[] = []
  const begin = (title: string, isMore?: true): Draft => {
    const slide = { id: '', title, bullets: [], ...(isMore && { isMore }) }
    slides.push(slide)
    return slide
  }
  const deepest = slideLevel(blocks.flatMap((block) => (block.kind === 'text' && block.level) || []))
  for (const block of blocks) {
    const slide = slides.at(-1)
    if (block.kind === 'text' && block.level && block.level <= deepest) {
      begin(withoutSlideNumber(plain(block.spans)))
    } else if (!slide) continue
    else if (block.kind === 'table') {
      const table = tableOf(block, slide.title, markdown)
      const isFull = slide.table || (table.chart ? slide.chart : slide.chart || slide.image)
      Object.assign(isFull ? begin(slide.title, true) : slide, table)
    } else if (block.kind === 'picture') {
      const on = slide.image || slide.table ? begin(slide.title, true) : slide
      Object.assign(on, { image: block.name, said: block.said })
    } else if (block.kind === 'code') slide.bullets.push(finished(block.text))
    else if (block.kind === 'text') addWords(slide, block)
  }
  return numbered(slides)
}

/** Each by its place, and what has no room on one goes on behind it. */
function numbered(slides: readonly Draft[]): Page[] {
  const all = slides.flatMap((slide) =>
    pagesOf(slide).map((page, place): Page => (place > 0 ? { ...page, isMore: true } : page)),
  )
  return all.map((slide, place) => ({ ...slide, id: `s${place + 1}` }))
}

/** With which slide of its deck each heading begins. */
export function slideStarts(markdown: string): number[] {
  return slidesOf(markdown).flatMap(({ isMore }, place) => (isMore ? [] : place + 1))
}

function addWords(slide: Draft, block: Text): void {
  const text = marked(block.spans).trim()
  const type = chartLine.exec(plain(block.spans))?.[1]
  if (type && slide.chart) slide.chart.type = type.toLowerCase()
  if (!text || type || imagined.test(text)) return
  if (block.isQuote || spoken.test(text)) {
    slide.notes = [slide.notes, plain(block.spans).replace(spoken, '')].filter(Boolean).join('\n')
  } else if (block.level) slide.bullets.push(`**${plain(block.spans)}**`)
  else {
    const level = levelOf(block)
    const number = /\d/.test(block.marker ?? '') ? Number.parseInt(block.marker!, 10) : undefined
    slide.bullets.push(level > 0 || number ? { text, level, ...(number && { number }) } : text)
  }
}

/** Numbers as a chart, unless something that stands in the table would be lost. */
function tableOf({ rows }: Table, title: string, markdown: string): Pick<Slide, 'chart' | 'table'> {
  const cells = rows.map((row) => row.map(plain))
  const chart = chartOf(cells, usualNotation(cells.flat(), markdown))
  const isWhole = chart?.series?.length === (cells[0]?.length ?? 0) - 1
  const isLastSum = (chart?.categories?.length ?? 0) >= cells.length - 2
  return chart && isWhole && isLastSum ? { chart: { ...chart, title } } : { table: rows.map((row) => row.map(marked)) }
}

interface SheetDraft extends SheetSpec {
  name: string
  rows: (Formed | string)[][]
  charts: Chart[]
}

/** The lines of what stands around a table: a letter's sender, how to pay, remarks. */
function linesOf(blocks: readonly Block[]): SheetText[] {
  return blocks.flatMap((block): SheetText[] => {
    if (block.kind === 'code') return block.text.split('\n').map((text) => ({ text }))
    if (block.kind !== 'text') return []
    const isBold = Boolean(block.level) || block.spans.every(({ bold, text }) => bold || !text.trim())
    const text = [block.marker, plain(block.spans)].filter(Boolean).join(' ')
    return text.split('\n').flatMap((line) => (line.trim() ? { text: line.trim(), ...(isBold && { isBold }) } : []))
  })
}

const isHeading = (block: Block) => block.kind === 'text' && Boolean(block.level)

/** What stands between two tables belongs to the one before, up to the heading of the next. Headings alone only name it. */
function setAround(between: Block[], before: SheetDraft | undefined): SheetText[] {
  const next = before ? Math.max(0, between.findLastIndex(isHeading)) : 0
  const [behind, above] = [between.slice(0, next), between.slice(next)]
  if (before && behind.length > 0) before.below = linesOf(behind)
  return above.every(isHeading) ? [] : linesOf(above)
}

/** A workbook of an answer: each table is a sheet, named by the heading above it. */
export function workbookFrom(markdown: string, title: string): WorkbookSpec {
  const sheets = sheetsOf(headedBlocks(markdown), markdown, title)
  const names = sheets.map((sheet) => sheet.name)
  for (const cell of sheets.flatMap(({ rows }) => rows.flat())) {
    if (typeof cell === 'object' && cell.f?.includes('!')) cell.f = withSheets(cell.f, names)
  }
  const { values } = recalcWorkbook116({ sheets })
  for (const { name, rows, charts } of sheets) {
    const shown = rows.map((row, place) =>
      row.map((cell, column) => values[name]?.[place]?.[column] ?? constantOf(cell)),
    )
    formatResults(rows, shown)
    for (const [column] of (rows[0] ?? []).entries()) formatColumn(rows, shown, column)
    const texts = shown.map((row, place) => row.map((value, column) => shownText(value, rows[place]?.[column])))
    for (const chart of charts) Object.assign(chart, chartOf(texts, 'point', name))
  }
  return { title, sheets }
}

function sheetsOf(blocks: readonly Block[], markdown: string, title: string): SheetDraft[] {
  const sheets: SheetDraft[] = []
  const written = blocks.flatMap((block) => (block.kind === 'table' ? block.rows.flat().map(writtenIn) : []))
  const look = { usual: usualNotation(written, markdown), isCounted: written.some((text) => text.startsWith('=')) }
  let heading = ''
  let between: Block[] = []
  for (const block of blocks) {
    if (block.kind === 'text' && block.level) heading = plain(block.spans)
    const type = block.kind === 'text' && chartLine.exec(plain(block.spans))?.[1]
    const last = sheets.at(-1)
    if (type && last) last.charts.push({ type: type.toLowerCase(), title: heading || title })
    else if (block.kind !== 'table') between.push(block)
    if (block.kind !== 'table') continue
    const above = setAround(between, last)
    between = []
    const name = freeName(heading || 'Table', new Set(sheets.map((sheet) => sheet.name.toLowerCase())))
    const rows = cellsOf(block, look)
    sheets.push({ name, headerRow: !block.isHeadless, rows, charts: [], ...(above.length > 0 && { above }) })
  }
  const end = sheets.at(-1)
  if (end && between.length > 0) end.below = linesOf(between)
  return sheets
}

type Shown = ReturnType<typeof constantOf>

/** What is worked out looks like what it comes from. */
function formatResults(rows: SheetDraft['rows'], shown: readonly Shown[][]): void {
  const formatAt = (letters: string, row: number) => {
    const cell = rows[row - 1]?.[letterToCol116(letters)]
    return typeof cell === 'object' ? cell.format : undefined
  }
  for (const [place, cells] of rows.entries()) {
    for (const [column, cell] of cells.entries()) {
      if (typeof cell === 'object' && cell.f) cell.format = formatOfFormula(cell.f, shown[place]![column], formatAt)
    }
  }
}

const sumOfColumn = /^=SUM\(\$?([A-Z]+)\$?(\d+):\$?\1\$?(\d+)\)$/

/** A cell without a form of its own takes that of its column. */
function formatColumn(rows: SheetDraft['rows'], shown: readonly Shown[][], column: number): void {
  const cells = rows.map((row) => row[column])
  const formats = cells.map((cell) => (typeof cell === 'object' ? cell.format : undefined))
  const usual = usualFormat(
    formats,
    shown.slice(1).map((row, place) => (isOwn(formats[place + 1]) ? null : row[column])),
  )
  const sums = cells.map((cell) => (typeof cell === 'object' && sumOfColumn.exec(cell.f ?? '')) || [])
  const isAdded = (row: number) =>
    sums.some(([, letters, top, end]) => letters === lettersOf(column) && row >= Number(top) && row <= Number(end))
  const isPlain = (cell: Formed | string | undefined): cell is Formed =>
    typeof cell === 'object' && !cell.f && !cell.format && !isAdded(cells.indexOf(cell) + 1)
  // "60 months" below an amount are no money, unless both are added up.
  const plain = usualFormat(
    [],
    cells.filter(isPlain).map(({ v }) => v),
  )
  for (const cell of cells) {
    const format = isPlain(cell) ? plain : usual
    if (format && typeof cell === 'object') cell.format ??= format
  }
}

interface SheetLook {
  usual: Notation
  /** Something is worked out in this workbook. */
  isCounted: boolean
}

function cellsOf({ rows, isHeadless }: Table, { usual, isCounted }: SheetLook): (Formed | string)[][] {
  const texts = rows.map((row) => row.map(writtenIn))
  const columns = (texts[0] ?? []).map((head, column) => {
    const cells = texts.flatMap((row) => row[column] || [])
    return {
      name: isHeadless ? '' : head,
      notation: notationOfColumn(cells) ?? usual,
      days: dayOrderOf(cells),
      isCounted: isCounted && column > 0,
    }
  })
  return texts.map((row, place) =>
    row.map((text, column) => {
      if (text.startsWith('=') && !isHarmless(text)) return shownOf(text)
      if (text.startsWith('=')) return { f: formulaAt(text, lettersOf(column), place + 1) }
      const kind = columns[column]
      return !kind || (place === 0 && !isHeadless) ? text : cellOf(text, kind)
    }),
  )
}

/** Between two signs of multiplication, Markdown sees slanted letters. */
function writtenIn(spans: readonly Span[]): string {
  const text = plain(spans)
  return text.startsWith('=')
    ? spans
        .map(({ text, italic }) => (italic ? `*${text}*` : text))
        .join('')
        .trim()
    : text
}

function freeName(wanted: string, taken: ReadonlySet<string>): string {
  const name = cut(wanted.replace(/[[\]:*?/\\]/g, ' ').trim() || 'Table', 31)
  for (let place = 2; taken.has(name.toLowerCase()); place += 1) {
    const next = `${cut(name, 28)} ${place}`
    if (!taken.has(next.toLowerCase())) return next
  }
  return name
}

/**
 * What those columns show that hold nothing but numbers. A sum below them is no further bar. In the sheet of that name
 * the chart follows the cells.
 */
function chartOf(
  [head = [], ...rows]: readonly (readonly string[])[],
  notation: Notation,
  sheet: string = '',
): Chart | null {
  const last = rows.findIndex((cells) => isTotal(cells))
  const shown = rows.slice(0, last < 0 ? undefined : last)
  const place = (column: number, from: number, to: number): { at?: string } => {
    const letters = lettersOf(column)
    return sheet
      ? { at: `'${sheet.replaceAll("'", "''")}'!$${letters}$${from}${to > from ? `:$${letters}$${to}` : ''}` }
      : {}
  }
  const columns = head.slice(1).flatMap((name, at) => {
    const values = shown.map((row) => numberIn(row[at + 1] ?? '', notation))
    const isFull = values.length > 0 && values.every((value) => !Number.isNaN(value))
    if (!isFull) return []
    const { at: nameAt } = place(at + 1, 1, 1)
    return [{ name, values, ...place(at + 1, 2, shown.length + 1), ...(nameAt && { nameAt }) }]
  })
  if (columns.length === 0) return null
  return { categories: shown.map(([label]) => label), series: columns, ...place(0, 2, shown.length + 1) }
}
