/*
 * Turns simple HTML and CSS into an A4 PDF, or gives an error in words. The HTML is parsed into
 * blocks, fonts are made ready for their letters, and a cursor then moves down the page as the
 * blocks are drawn. They must be drawn in order, since the cursor and the number of the list item
 * carry over from one to the next. Header and footer come last, when the number of pages is known.
 */
import { jsPDF } from 'jspdf'
import type { Span } from '#documents/pdf/blocks'
import {
  type BlockStyle,
  type PageBlock,
  type PageStyle,
  parseCss116,
  parseHtmlBlocks116,
} from '#documents/pdf/html-blocks'
import { Letters, rightToLeft } from '#documents/pdf/letters'
import { linesOf, type Piece, widthOf } from '#documents/pdf/lines'
import { base64Of } from '#rules/media/base64'
import { messageOf } from '#rules/text'

export interface PageOptions {
  /** In points, on all sides. */
  margin?: number
  header?: string
  /** With "{page}" and "{pages}" in it for the numbers. */
  footer?: string
}

export type PagesResult =
  { ok: true; bytes: Uint8Array; base64: string; pages: number; blocks: number } | { ok: false; error: string }

/** Lays out a simple page as a PDF. The same texts always give the same one. */
export async function buildPdfFromHtml116(html: string, css: string, options: PageOptions = {}): Promise<PagesResult> {
  const blocks = parseHtmlBlocks116(html)
  if (blocks.length === 0) return { ok: false, error: 'The .src/ page has no content blocks to lay out.' }
  const doc = new jsPDF({ unit: 'pt', format: 'a4', compress: true, putOnlyUsedFonts: true })
  // Header and footer are checked along with the blocks, as they are set with the same letters.
  // List markers need no check: digits, full stop and bullet are Western letters.
  const letters = await Letters.for(doc, [wordsOf(blocks), options.header, options.footer].join(''), [{ bold: true }])
  if (!letters) {
    return {
      ok: false,
      error: 'The page has letters that no font on this device can show, so the PDF would miss them.',
    }
  }
  const layout = new Layout(doc, letters, parseCss116(css), options.margin ?? 40)
  for (const block of blocks) await layout.block(block)
  await layout.edges(options)
  try {
    const bytes = new Uint8Array(doc.output('arraybuffer'))
    return { ok: true, bytes, base64: base64Of(bytes), pages: doc.getNumberOfPages(), blocks: blocks.length }
  } catch (error) {
    return { ok: false, error: `The PDF writer failed to produce output: ${messageOf(error)}` }
  }
}

const wordsOf = (blocks: readonly PageBlock[]) =>
  blocks.map((block) => ('rows' in block ? block.rows.flat().join('') : 'text' in block ? block.text : '')).join('')

/**
 * The CSS may change size, colour and alignment, but not weight, indent or gaps. Quotes and list
 * items follow what it says of paragraphs.
 */
interface Kind {
  selector: 'h1' | 'h2' | 'h3' | 'p'
  size: number
  isBold?: true
  above: number
  indent: number
  below: number
}

const kinds: Readonly<Record<'h1' | 'h2' | 'h3' | 'p' | 'quote' | 'li', Kind>> = {
  h1: { selector: 'h1', size: 22, isBold: true, above: 6, indent: 0, below: 6 },
  h2: { selector: 'h2', size: 17, isBold: true, above: 4, indent: 0, below: 4 },
  h3: { selector: 'h3', size: 14, isBold: true, above: 2, indent: 0, below: 2 },
  p: { selector: 'p', size: 11, above: 0, indent: 0, below: 4 },
  quote: { selector: 'p', size: 11, above: 0, indent: 16, below: 4 },
  li: { selector: 'p', size: 11, above: 0, indent: 14, below: 0 },
}

const leading = 1.3
const black = '#000000'
const picture = { height: 300, step: 308 }
const cell = { size: 10, step: 14, around: 4 }

class Layout {
  /**
   * Baseline of the next line, in points from the top of the page.
   */
  private y: number
  private item = 0
  private readonly width: number
  private readonly height: number

  constructor(
    private readonly doc: jsPDF,
    private readonly letters: Letters,
    private readonly style: PageStyle,
    private readonly margin: number,
  ) {
    // Letters hang from their line, which would otherwise stand above the margin.
    this.y = margin + kinds.p.size
    this.width = doc.internal.pageSize.getWidth()
    this.height = doc.internal.pageSize.getHeight()
  }

  private get room(): number {
    return this.width - 2 * this.margin
  }

  /**
   * May move the cursor, so callers read it only afterwards. With a margin of 40 the limit on A4
   * is 801.89: a line of 14.3 at 790 would end at 804.3, so it goes to 51 on a new page.
   */
  private need(height: number): void {
    if (this.y + height <= this.height - this.margin) return
    this.doc.addPage()
    this.y = this.margin + kinds.p.size
  }

  async block(block: PageBlock): Promise<void> {
    if (block.type === 'img') return this.image(block.src)
    // Ordered items count on while they follow one another. A picture has returned before this and
    // sets the number back itself, but not if it is merely linked: two items, a linked picture and
    // an item are numbered 1, 2, 3.
    this.item = block.type === 'li' && block.ordered ? this.item + 1 : 0
    if (block.type === 'hr') return this.rule()
    if (block.type === 'table') return this.table(block.rows)
    const marker = block.type !== 'li' ? '' : block.ordered ? `${this.item}. ` : '• '
    await this.text(marker + block.text, kinds[block.type])
  }

  private async text(text: string, { selector, size: usual, isBold, above, indent, below }: Kind): Promise<void> {
    const { size = usual, color = black, align }: BlockStyle = this.style[selector]
    const room = this.room - indent
    // Added before the check for room, so a page break before the first line drops this gap. An h1
    // at 51 stands at 57, and its second line at 85.6.
    this.y += above
    for (const line of linesOf([{ text, ...(isBold && { bold: true }) }], size, room, this.letters)) {
      this.need(leading * size)
      await this.line(line, { x: this.margin + indent, y: this.y, room }, size, color, align)
      this.y += leading * size
    }
    this.y += below
  }

  private async line(
    line: readonly Piece[],
    place: { x: number; y: number; room: number },
    size: number,
    color: string,
    align: BlockStyle['align'],
  ): Promise<void> {
    // Without an alignment from the CSS the first letter of the line decides: a Hebrew or Arabic
    // one puts it to the right.
    const usual = rightToLeft.test(line.map(({ text }) => text).join('')) ? 'right' : 'left'
    const shares = { left: 0, center: 0.5, right: 1 }
    let x = place.x + (place.room - widthOf(line)) * shares[align ?? usual]
    for (const { text, by, width, ...face } of line) {
      await this.letters.write(text, by, { x, y: place.y }, size, face, color)
      x += width
    }
  }

  private rule(): void {
    this.need(12)
    this.doc
      .setDrawColor(180, 180, 180)
      .setLineWidth(0.75)
      .line(this.margin, this.y + 4, this.width - this.margin, this.y + 4)
    this.y += 12
  }

  private async table(rows: readonly string[][]): Promise<void> {
    // The longest row sets the columns; a shorter one has no boxes in its last places. Three
    // columns in 515.28 are 171.76 wide each.
    const column = this.room / Math.max(...rows.map(({ length }) => length))
    for (const [place, texts] of rows.entries()) {
      const face: Omit<Span, 'text'> = place === 0 ? { bold: true } : {}
      const cells = texts.map((text) => linesOf([{ text, ...face }], cell.size, column - 2 * cell.around, this.letters))
      // The fullest cell sets the height of the row: two lines give 2 * 14 + 4 = 32. An empty cell
      // still counts as one line.
      const height = cell.step * Math.max(...cells.map(({ length }) => length)) + cell.around
      this.need(height)
      const top = this.y - kinds.p.size
      for (const [number, lines] of cells.entries()) {
        const x = this.margin + number * column
        this.doc.setDrawColor(160, 160, 160).setLineWidth(0.5)
        if (place === 0) this.doc.setFillColor(217, 226, 243)
        else this.doc.setFillColor(255, 255, 255)
        this.doc.rect(x, top, column, height, 'FD')
        for (const [row, line] of lines.entries()) {
          const at = { x: x + cell.around, y: top + 12 + cell.step * row, room: column - 2 * cell.around }
          await this.line(line, at, cell.size, black, undefined)
        }
      }
      this.y += height
    }
    this.y += 6
  }

  /** Nothing is fetched for it: only a picture that the page holds itself is shown. */
  private image(src: string): void {
    const [, type] = /^data:image\/([a-z]+)/i.exec(src) ?? []
    if (!type) return
    this.item = 0
    this.need(picture.step)
    try {
      const { width, height } = this.doc.getImageProperties(src)
      // Small pictures grow as well: 100 by 100 is scaled by 3, up to the height of 300, and 1000
      // by 500 by about 0.515, to a room of 515.28.
      const scale = Math.min(this.room / width, picture.height / height) || 1
      const format = /^jpe?g$/i.test(type) ? 'JPEG' : 'PNG'
      const top = this.y - kinds.p.size
      this.doc.addImage(src, format, this.margin, top, width * scale, height * scale, undefined, 'FAST')
      // The same step whatever the height of the picture. One that fails doesn't get here, so the
      // text takes its place.
      this.y += picture.step
    } catch {
      // The text is worth having without it.
    }
  }

  /** What stands at the top and the foot of each page. */
  async edges({ header, footer }: PageOptions): Promise<void> {
    const pages = this.doc.getNumberOfPages()
    for (let page = 1; page <= pages; page += 1) {
      this.doc.setPage(page)
      const numbered = footer?.replace('{page}', String(page)).replace('{pages}', String(pages))
      for (const [text, y] of [[header, 24] as const, [numbered, this.height - 16] as const]) {
        // There is a line even for an empty text. Of a text wider than the page only the first
        // line is drawn.
        const [line] = linesOf([{ text: text ?? '' }], 9, this.width, this.letters)
        if (text) await this.line(line!, { x: 0, y, room: this.width }, 9, '#787878', 'center')
      }
    }
  }
}
