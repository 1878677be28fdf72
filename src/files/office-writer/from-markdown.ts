/*
 * Turns the Markdown of an answer into the descriptions from which a document, a deck or a
 * workbook is made. Each converter walks the blocks of markdownBlocks in order and attaches a
 * block to what came before it: a list, a slide or a sheet. Text passes through marked where bold
 * and italic should survive, and through plain where signs would be in the way, as in titles and
 * numbers. Workbooks need a second pass, since their charts show results that exist only once the
 * formulas are worked out.
 */
import type { Chart } from '#files/office-writer/chart'
import { constantOf, recalcWorkbook116 } from '#files/office-writer/formulas'
import type { DeckSpec, Slide } from '#files/office-writer/slides'
import type { Block as DocumentBlock, DocumentSpec } from '#files/office-writer/word'
import type { SheetSpec, WorkbookSpec } from '#files/office-writer/workbook'
import { markdownBlocks, type Span } from '#files/pdf/blocks'
import { cut } from '#rules/text'

/** What counts as unfinished in a document is none in a finished answer. */
const finished = (text: string) => text.replace(/\.{3,}/g, '…').replace(/\bTODO\b/g, 'To do')

/** Text with the signs that the writers of documents know. */
function marked(spans: readonly Span[]): string {
  // Blank spans get no signs, as asterisks around a mere space mean nothing. A span that is both
  // bold and italic becomes bold only.
  const signed = spans.map(({ text, bold, italic }) =>
    !text.trim() ? text : bold ? `**${text}**` : italic ? `*${text}*` : text,
  )
  // Joined first, so that full stops spread over several unsigned spans still count as one row of
  // them.
  return finished(signed.join(''))
}

/**
 * Passing on the text alone drops bold and italic. With its asterisks, a bold 12 in a table would
 * not be read as a number.
 */
const plain = (spans: readonly Span[]) => marked(spans.map(({ text }) => ({ text }))).trim()
/**
 * A marker with a digit belongs to a numbered item, and text without a marker to no list.
 */
const isBullet = (marker?: string) => marker !== undefined && !/\d/.test(marker)

/** A Word document of an answer. */
export function documentFrom(markdown: string, title: string): DocumentSpec {
  const blocks: DocumentBlock[] = []
  for (const block of markdownBlocks(markdown)) {
    if (block.kind === 'table') blocks.push({ type: 'table', rows: block.rows.map((row) => row.map(marked)) })
    if (block.kind === 'code') blocks.push({ type: 'paragraph', text: block.text })
    if (block.kind !== 'text') continue
    const text = marked(block.spans)
    if (!text.trim()) continue
    // Only a list that is the very last block takes a further item. Anything in between begins a
    // new one.
    const last = blocks.at(-1)
    // Levels below the third are raised to it: a heading of level 5 becomes one of level 3.
    if (block.level) blocks.push({ type: 'heading', level: Math.min(block.level, 3), text })
    else if (!isBullet(block.marker)) blocks.push({ type: 'paragraph', text: [block.marker, text].join(' ').trim() })
    else if (last?.type === 'list') (last.items as string[]).push(text)
    else blocks.push({ type: 'list', items: [text] })
  }
  return { title, blocks }
}

/** A deck of an answer: each heading begins a slide, a quotation is what one says to it, numbers become a chart. */
export function deckFrom(markdown: string, title: string): DeckSpec {
  const slides: (Slide & { title: string; bullets: string[] })[] = []
  for (const block of markdownBlocks(markdown)) {
    if (block.kind === 'text' && block.level) {
      slides.push({ id: `s${slides.length + 1}`, title: plain(block.spans), bullets: [] })
      continue
    }
    const slide = slides.at(-1)
    // What comes before the first heading has no slide to stand on and is passed over.
    if (!slide) continue
    if (block.kind === 'table') {
      const chart = chartOf(block.rows.map((row) => row.map(plain)))
      // A slide holds one chart. A further table, or one without a column of numbers, becomes
      // points, a row each.
      if (chart && !slide.chart) slide.chart = { ...chart, title: slide.title }
      else slide.bullets.push(...block.rows.slice(1).map((row) => row.map(marked).join(' – ')))
    } else if (block.kind === 'text') {
      const text = marked(block.spans).trim()
      if (block.isQuote) slide.notes = [slide.notes, text].filter(Boolean).join('\n')
      else if (text) slide.bullets.push(text)
    } else if (block.kind === 'code') slide.bullets.push(finished(block.text))
  }
  return { title, slides }
}

/** A workbook of an answer: each table is a sheet, named by the heading above it. */
export function workbookFrom(markdown: string, title: string): WorkbookSpec {
  const sheets: (SheetSpec & { name: string; rows: unknown[][]; charts: Chart[] })[] = []
  let heading = ''
  for (const block of markdownBlocks(markdown)) {
    if (block.kind === 'text' && block.level) heading = plain(block.spans)
    // Recognizes a line such as "Chart: pie", in capitals or not, and keeps the kind of chart.
    const type = block.kind === 'text' && /^\W*chart\s*:\s*(bar|line|pie)\b/i.exec(plain(block.spans))?.[1]
    const last = sheets.at(-1)
    // The chart belongs to the latest table, so its line must come after that table. Its data
    // follow below.
    if (type && last) last.charts.push({ type: type.toLowerCase(), title: heading || title })
    if (block.kind !== 'table') continue
    // Names are compared in small letters, because spreadsheet programs take "May" and "may" for
    // the same sheet.
    const name = freeName(heading || 'Table', new Set(sheets.map((sheet) => sheet.name.toLowerCase())))
    sheets.push({
      name,
      headerRow: true,
      rows: block.rows.map((row) => row.map((cell) => cellOf(plain(cell)))),
      charts: [],
    })
  }
  // Worked out only when all sheets are gathered, so that formulas are seen together with every
  // table.
  const { values } = recalcWorkbook116({ sheets })
  for (const { name, rows, charts } of sheets) {
    // A cell without a calculated value falls back to what constantOf makes of it.
    const shown = rows.map((row, place) =>
      row.map((cell, column) => values[name]?.[place]?.[column] ?? constantOf(cell)),
    )
    // chartOf sets no title, so the one given above stays. If it finds no numbers it returns null,
    // which Object.assign passes over.
    for (const chart of charts)
      Object.assign(chart, chartOf(shown.map((row) => row.map((value) => String(value ?? '')))))
  }
  return { title, sheets }
}

/**
 * Excel allows 31 characters in a sheet's name and forbids the signs replaced here. Cutting to 28
 * leaves room for a space and two digits. The last return is reached only if the name was free at
 * once, since the loop otherwise runs until it finds a free one.
 */
function freeName(wanted: string, taken: ReadonlySet<string>): string {
  const name = cut(wanted.replace(/[[\]:*?/\\]/g, ' ').trim() || 'Table', 31)
  for (let place = 2; taken.has(name.toLowerCase()); place += 1) {
    const next = `${cut(name, 28)} ${place}`
    if (!taken.has(next.toLowerCase())) return next
  }
  return name
}

/** Numbers as numbers, or nothing could be worked out with them. */
function cellOf(text: string): unknown {
  if (text.startsWith('=')) return { f: text }
  const number = numberIn(text)
  return Number.isNaN(number) ? text : number
}

/**
 * Takes off a currency sign at either end, then accepts plain digits or groups of three:
 * "1,200.50" gives 1200.5, but "1,20" gives NaN and stays text.
 */
function numberIn(text: string): number {
  const bare = text.replace(/^[€$£¥]\s?|\s?[€$£¥]$/g, '')
  if (/^[-+]?\d+(?:\.\d+)?$/.test(bare)) return Number(bare)
  return /^[-+]?\d{1,3}(?:,\d{3})+(?:\.\d+)?$/.test(bare) ? Number(bare.replaceAll(',', '')) : Number.NaN
}

/** What a table shows when all but its first column are numbers. A sum below them is no further bar. */
function chartOf([head = [], ...rows]: readonly (readonly string[])[]): Chart | null {
  const shown = rows.filter(
    ([label = '']) => !/^\W*(?:sum|total|summe|gesamt|suma|somme|totale|合计|总计)/i.test(label),
  )
  // The first column holds the labels, so place 0 here is column 1 of a row. A missing cell reads
  // as empty text, which is no number, and drops its column. The length is checked because every()
  // is true of an empty list.
  const columns = head.slice(1).flatMap((name, place) => {
    const values = shown.map((row) => numberIn(row[place + 1] ?? ''))
    return values.length > 0 && values.every((value) => !Number.isNaN(value)) ? [{ name, values }] : []
  })
  return columns.length > 0 ? { categories: shown.map(([label]) => label), series: columns } : null
}
