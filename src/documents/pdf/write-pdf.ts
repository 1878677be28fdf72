/*
 * Lays out plain text or Markdown as a PDF. The text is parsed into blocks, which decide the
 * paper, and the letters for everything to be printed are gathered before the first one is drawn.
 * A sheet then takes the blocks one after another and moves a shared position down the page,
 * turning to a new one when the next line has no room. Because of that position, drawing calls
 * have to be awaited in order. Footer or page numbers come last, when the number of pages is
 * settled.
 */
import { jsPDF } from 'jspdf'
import { fitted, type ImageEntry, type Picture, picturesOf } from '#documents/office/pictures'
import { isMostlyTurned, isRightToLeft } from '#documents/office/rich-text'
import { type Block, markdownBlocks, plainBlocks, type Span, tidy } from '#documents/pdf/blocks'
import { Letters } from '#documents/pdf/letters'
import { linesOf, type Piece, widthOf } from '#documents/pdf/lines'
import { paperFor } from '#documents/pdf/paper'
import { withRoomToSign } from '#documents/room-to-sign'
import { isFigure } from '#files/tables/table'
import { isTotal } from '#files/tables/totals'
import { largestOf } from '#rules/largest'

/** What a PDF is to hold. */
export interface Manuscript {
  text: string
  /**
   * Also decides about the distance between blocks, room to sign and page numbers, none of which
   * plain text gets.
   */
  isMarkdown?: boolean
  /** Stands large above the text, on the first page. */
  title?: string
  /** What programs call it that show it, where its text has no title. It isn't printed. */
  called?: string
  /** Stands small on the last page. */
  footer?: string
  /** A picture below the title, as a data URL. */
  picture?: string
  /** Those that the text shows, by their names in it. */
  images?: readonly ImageEntry[]
}

// A4 in points.
const left = 48
/**
 * Positions are baselines, so the tops of the letters lie above this.
 */
const firstLine = 56
const leading = 16
const usualSize = 11

const ink = '#1c1c28'
const grey = '#6b6b7b'
const accent = '#4b47c5'
const lineGrey = '#d5d5df'
const wash = '#f4f4f8'

/**
 * Found by level minus one, so a heading's level has to be between 1 and 4.
 */
const headings = [
  { size: 18, above: 16, below: 8 },
  { size: 14.5, above: 13, below: 5 },
  { size: 12.5, above: 9, below: 3 },
  { size: 11, above: 6, below: 2 },
]

/** Writes a PDF. Null when the text has letters that nothing on this device can set. */
export async function writeSheet({
  text,
  isMarkdown = false,
  title = '',
  called = title,
  footer = '',
  picture,
  images = [],
}: Manuscript): Promise<Blob | null> {
  const blocks = isMarkdown ? withRoomToSign(markdownBlocks(text)) : plainBlocks(text)
  // A text that brings its own title needs no second one.
  const own = blocks[0]?.kind === 'text' && blocks[0].level === 1 ? blocks.shift() : undefined
  const heading = own ? spansIn(own) : [{ text: tidy(title) }]
  // The paper is chosen here because the sheet measures the page only once, when it is made.
  const doc = new jsPDF({ unit: 'pt', ...paperFor(blocks), compress: true, putOnlyUsedFonts: true })
  // Whatever the sheet will print has to be in here, or its letters are not looked at. Page
  // numbers are missing because they use a built-in font.
  const spans = [...heading, { text: tidy(footer) }, ...blocks.flatMap(spansIn)]
  const letters = await Letters.for(doc, spans.map(({ text }) => text).join(''), spans)
  if (!letters) return null
  const sheet = new Sheet(doc, letters, picturesOf(images), isMostlyTurned(spans.map((span) => span.text).join(' ')))
  // The text's own title goes before the name given by the caller.
  doc.setProperties({ title: own ? heading.map((span) => span.text).join('') : tidy(called) })
  if (own || title) await sheet.title(heading)
  if (picture) sheet.picture(picture)
  for (const [place, block] of blocks.entries()) {
    await sheet.block(block)
    if (isMarkdown) sheet.space(block, blocks[place + 1])
  }
  // A footer takes the place of page numbers.
  if (footer) await sheet.footer(footer)
  else if (isMarkdown) sheet.numbers()
  return doc.output('blob')
}

function spansIn(block: Block): Span[] {
  // The marker of a list item is kept apart from its spans, so it is added for its letters to be
  // counted.
  if (block.kind === 'text') return [...block.spans, { text: block.marker ?? '' }]
  if (block.kind === 'table') return block.rows.flat(2)
  return block.kind === 'code' ? [{ text: block.text, code: true }] : []
}

/**
 * The left edge and the width of a column of text. What is written from the right begins at x plus
 * room.
 */
interface Place {
  x: number
  room: number
}

/**
 * Holds the writing position for one document. Code that draws a line calls need first, writes at
 * y and then moves y on, and clears isFresh once something stands on the page.
 */
class Sheet {
  /** The line on which the next letters stand. */
  private y = firstLine
  /** Nothing is written on the page yet, so there is no need for a distance. */
  private isFresh = true
  private readonly room: number
  private readonly height: number
  private readonly lastLine: number

  constructor(
    private readonly doc: jsPDF,
    private readonly letters: Letters,
    private readonly pictures: ReadonlyMap<string, Picture>,
    /** Most of it is written from the right, and so begins each column and each list. */
    private readonly isTurned: boolean,
  ) {
    this.height = Math.round(doc.internal.pageSize.getHeight())
    // On A4, 595 - 80 gives 515, so the text runs from 48 to 563.
    this.room = Math.round(doc.internal.pageSize.getWidth()) - 80
    // On A4 this is 842 - 72 = 770. The strip below is kept for footer and page numbers.
    this.lastLine = this.height - 72
  }

  async title(spans: readonly Span[]): Promise<void> {
    const bold = spans.map((span) => ({ ...span, bold: true }))
    await this.lines(bold, { size: 18, step: 22 })
    // The position is already one step past the last line of the title. From a single line at 56
    // it went to 78, so the stroke lies at 68 and the text begins at 92.
    const under = this.y - 22 + 12
    const start = this.isTurned ? left + this.room - 100 : left
    this.doc
      .setDrawColor(accent)
      .setLineWidth(1.5)
      .line(start, under, start + 100, under)
    this.y = under + 24
    // Set again although the title is written, so that a heading right below it adds no distance
    // of its own.
    this.isFresh = true
  }

  /** In its own form, as large as the place for it allows. */
  picture(dataUrl: string): void {
    try {
      const { width, height } = this.doc.getImageProperties(dataUrl)
      // The smaller factor keeps the proportions: 400 by 200 gets 0.5 and becomes 200 by 100.
      // Small pictures are enlarged.
      const scale = Math.min(200 / width, 150 / height)
      const format = dataUrl.startsWith('data:image/png') ? 'PNG' : 'JPEG'
      this.doc.addImage(dataUrl, format, left, this.y, width * scale, height * scale, undefined, 'FAST')
      // The room is the same for every picture: the greatest height of 150 and 20 below it. If
      // drawing fails, the position hasn't moved.
      this.y += 170
    } catch {
      // The text is worth having without it.
    }
  }

  async footer(text: string): Promise<void> {
    let x = left
    // Pieces may need different fonts, so each is written by itself and moves x by its width.
    // Nothing is wrapped.
    for (const { text: piece, by } of this.letters.pieces(text)) {
      await this.letters.write(piece, by, { x, y: this.height - 22 }, 9, {}, grey)
      x += this.letters.width(piece, by, 9, {})
    }
  }

  /** From the second page on. */
  numbers(): void {
    // A document of one page gets no number, as the loop begins at 2.
    const count = this.doc.getNumberOfPages()
    for (let page = 2; page <= count; page += 1) {
      this.doc.setPage(page).setFont('helvetica', 'normal').setFontSize(9).setTextColor(grey)
      this.doc.text(String(page), left + this.room / 2, this.height - 30, { align: 'center' })
    }
  }

  /** Items of a list stand close together. */
  space(block: Block, next?: Block): void {
    // Headings bring their distance below, and the other kinds have moved the position themselves.
    if (block.kind !== 'text' || block.level) return
    const isInList = next?.kind === 'text' && next.indent > 0 && !next.isQuote && block.indent > 0
    this.y += isInList ? 2 : 8
  }

  async block(block: Block): Promise<void> {
    switch (block.kind) {
      case 'text':
        if (block.level) return this.heading(block.spans, block.level)
        return this.paragraph(block)
      case 'code':
        return this.code(block)
      case 'table':
        return this.table(block)
      case 'picture':
        return this.shown(this.pictures.get(block.name))
      case 'page':
        // A break on an empty page is passed over, or it would leave a blank one.
        if (!this.isFresh) this.turnPage()
        return
      case 'rule':
        this.doc
          .setDrawColor(lineGrey)
          .setLineWidth(0.75)
          .line(left, this.y - 4, left + this.room, this.y - 4)
        this.y += leading
    }
  }

  /**
   * For level 1 it asks for 18 * 1.3 + 32 = 55.4, which is room for the heading and two lines of
   * text. The distance above is dropped at the top of a page.
   */
  private async heading(spans: readonly Span[], level: number): Promise<void> {
    const { size, above, below } = headings[level - 1]!
    if (!this.isFresh) this.y += above
    // It never stands alone at the foot of a page.
    this.need(size * 1.3 + 2 * leading)
    const bold = spans.map((span) => ({ ...span, bold: true }))
    await this.lines(bold, { size, step: size * 1.3 })
    this.y += below
  }

  /** As large as it is, as far as there is room. */
  private shown(picture: Picture | undefined): void {
    if (!picture) return
    // The width is handed over at 4/3 and the result taken at 3/4, which turns points into pixels
    // and back.
    const { width, height } = fitted(picture, {}, { width: (this.room * 4) / 3, height: this.height * 0.66 })
    const [across, down] = [width * 0.75, height * 0.75]
    // The picture begins 11 above the baseline, where the letters of a line would. On a fresh page
    // turning would gain nothing, so it is drawn there in any case.
    if (this.y - 11 + down > this.lastLine && !this.isFresh) this.turnPage()
    const form = picture.ending === 'jpg' ? 'JPEG' : picture.ending.toUpperCase()
    this.doc.addImage(picture.bytes, form, left, this.y - 11, across, down, undefined, 'FAST')
    this.y += down + 12
    this.isFresh = false
  }

  /** Lines to write on end together, at the margin. False when there is too little room for them. */
  private async blanks(text: string, indent: number): Promise<boolean> {
    // "Name: ___ Date: ___" gives three pieces, the last one empty, with two lines to draw between
    // them.
    const pieces = text.split(/_{3,}/)
    const widths = pieces.map((piece) =>
      this.letters.pieces(piece).reduce((sum, one) => sum + this.letters.width(one.text, one.by, usualSize, {}), 0),
    )
    // Shares what the words leave over: with 515 of room and 95 of words, two lines get 210 each.
    // Text without a blank divides by 0, which gives Infinity and passes if it fits, and -Infinity
    // and false if it is too long.
    const each = (this.room - indent - widths.reduce((sum, width) => sum + width, 0)) / (pieces.length - 1)
    // Returns before anything is drawn or moved, so the caller can still set the text in the usual
    // way.
    if (each < 40) return false
    this.need()
    let x = left + indent
    for (const [place, piece] of pieces.entries()) {
      for (const { text, by } of this.letters.pieces(piece)) {
        await this.letters.write(text, by, { x, y: this.y }, usualSize, {}, ink)
        x += this.letters.width(text, by, usualSize, {})
      }
      if (place === pieces.length - 1) continue
      this.doc
        .setDrawColor(grey)
        .setLineWidth(0.6)
        .line(x, this.y + 2, x + each, this.y + 2)
      x += each
    }
    this.y += leading * 1.5
    this.isFresh = false
    return true
  }

  private async paragraph({ spans, indent, marker, isQuote }: Extract<Block, { kind: 'text' }>): Promise<void> {
    const text = spans.map((span) => span.text).join('')
    // The marker is drawn first and leaves y as it is, so the text lands on the same baseline.
    if (marker) await this.marker(marker, indent, this.isTurnedAt(text))
    const lines = /_{3,}/.test(text) && !this.isTurnedAt(text) ? text.split('\n') : []
    // Takes lines from the front while they fit. The first that doesn't is set below as ordinary
    // text, along with those after it.
    while (lines.length > 0 && (await this.blanks(lines[0]!, indent))) {
      lines.shift()
      if (lines.length === 0) return
    }
    await this.lines(lines.length > 0 ? [{ text: lines.join('\n') }] : spans, { indent, bar: isQuote })
  }

  private async marker(marker: string, indent: number, isTurned: boolean): Promise<void> {
    this.need()
    const pieces = this.letters.pieces(marker)
    const widths = pieces.map(({ text, by }) => this.letters.width(text, by, usualSize, {}))
    const start = left + indent - 14
    // From the right, the place is mirrored: with an indent of 14 and a room of 515, a marker that
    // would begin at 48 ends at 563 instead.
    let x = isTurned ? 2 * left + this.room - start - widths.reduce((sum, width) => sum + width, 0) : start
    for (const [place, { text, by }] of pieces.entries()) {
      await this.letters.write(text, by, { x, y: this.y }, usualSize, {}, grey)
      x += widths[place]!
    }
  }

  /** The first letter decides. A line without any, such as a date, goes with those around it. */
  private isTurnedAt(text: string): boolean {
    return isRightToLeft(text, this.isTurned)
  }

  private async lines(
    spans: readonly Span[],
    { size = usualSize, step = leading, indent = 0, bar = false } = {},
  ): Promise<void> {
    const isTurned = this.isTurnedAt(spans.map(({ text }) => text).join(''))
    // The indent is taken from the side where reading begins. For text from the right, x stays and
    // the smaller room moves the right edge inwards.
    const place = { x: isTurned ? left : left + indent, room: this.room - indent }
    for (const line of linesOf(spans, size, place.room, this.letters)) {
      this.need()
      if (bar) {
        this.doc.setDrawColor(lineGrey).setLineWidth(2)
        const x = isTurned ? place.room + left + 9 : place.x - 9
        // As long as one step, so the pieces beside successive lines join into one bar.
        this.doc.line(x, this.y - size, x, this.y + step - size)
      }
      await this.line(line, place, size, bar ? grey : ink)
      this.y += step
      this.isFresh = false
    }
  }

  private async line(line: readonly Piece[], place: Place, size: number, color: string): Promise<void> {
    // Asked again for each line, so one paragraph can hold lines of both directions.
    const isTurned = this.isTurnedAt(line.map(({ text }) => text).join(''))
    let x = isTurned ? place.x + place.room : place.x
    for (const { text, by, width, href, struck, ...face } of line) {
      // Writing needs the left edge of a piece, so from the right the width is taken off before
      // and not added after.
      if (isTurned) x -= width
      await this.letters.write(text, by, { x, y: this.y }, size, face, href ? accent : color)
      if (href) this.doc.link(x, this.y - size, width, size * 1.3, { url: href })
      if (struck) {
        const middle = this.y - size * 0.3
        this.doc
          .setDrawColor(color)
          .setLineWidth(size * 0.07)
          .line(x, middle, x + width, middle)
      }
      if (!isTurned) x += width
    }
  }

  private async code({ text, indent }: Extract<Block, { kind: 'code' }>): Promise<void> {
    const size = 9
    const step = 13
    const place = { x: left + indent + 8, room: this.room - indent - 16 }
    const lines = text
      .split('\n')
      .flatMap((line) => linesOf([{ text: line, code: true }], size, place.room, this.letters))
    for (const line of lines) {
      this.need()
      // Half a point higher than the step, so that no white seam shows between two lines.
      this.doc.setFillColor(wash).rect(place.x - 8, this.y - 10, place.room + 16, step + 0.5, 'F')
      await this.line(line, place, size, ink)
      this.y += step
    }
    this.isFresh = false
    this.y += 10
  }

  /**
   * Widths and alignment are settled for the whole table first. Then rows are drawn one by one,
   * and a row too long for its page is cut into parts.
   */
  private async table({ rows, isHeadless }: Extract<Block, { kind: 'table' }>): Promise<void> {
    const { size, widths } = this.columns(rows)
    const step = 13
    const texts = rows.map((row) =>
      row.map((spans) =>
        spans
          .map(({ text }) => text)
          .join('')
          .trim(),
      ),
    )
    // More than half of the filled cells have to be figures: 3 of 5 are enough, 2 of 4 are not.
    // The head doesn't count, and empty cells drop out.
    const figures = widths.map((_, column) => {
      const filled = texts.slice(isHeadless ? 0 : 1).flatMap((cells) => cells[column] || [])
      return filled.length > 0 && filled.filter(isFigure).length > filled.length / 2
    })
    // A table that is mostly empty is taken for a form, and its rows get 10 points more to write
    // in.
    const isToFill = texts.flat().filter((text) => !text).length > texts.flat().length / 2
    const line = this.letters.width('_', 'own', size, {})
    let headHeight = 0
    const draw = async (row: readonly Span[][], place: number) => {
      const isHead = place === 0 && !isHeadless
      const isBold = isHead || (place > 1 && isTotal(texts[place]!))
      const cells = row.map((spans, column) => {
        // As long as the column is wide, however many signs a model has drawn.
        const blank = '_'.repeat(Math.floor((widths[column]! - 14) / line))
        // In a column 100 wide with a sign of 5, a blank becomes 17 signs, since 86 are usable.
        const set = spans.map((span) => ({
          ...span,
          text: span.text.replace(/_{3,}/g, blank),
          ...(isBold && { bold: true }),
        }))
        return linesOf(set, size, widths[column]! - 12, this.letters)
      })
      // In a column of figures, a cell with words still stays at the left.
      const isRight = figures.map((is, column) => is && (isHead || isFigure(texts[place]![column] ?? '')))
      const around = isToFill && !isHead ? 18 : 8
      const turn = async () => {
        this.turnPage()
        // Repeats the head on the new page unless it takes up a third of it or more. The head
        // never repeats itself, which also ends the recursion.
        if (place > 0 && !isHeadless && headHeight < this.lastLine / 3) await draw(rows[0]!, 0)
      }
      const count = Math.max(...cells.map(({ length }) => length))
      // Worked out anew at each call, because y moves. At y 56 with 8 around it, 725 / 13 leaves
      // 55 lines.
      const free = () => Math.floor((this.lastLine + 19 - this.y - around) / step)
      // On A4 a row of up to 29 lines moves to the next page as a whole. A longer one is begun
      // here if at least 4 lines fit.
      if (count > free() && !this.isFresh && (count * step < this.lastLine / 2 || free() < 4)) await turn()
      // What is longer than a page goes on at the next one.
      while (cells.some(({ length }) => length > free())) {
        // At least one line is taken each time, or the loop might never end. Cutting it out of the
        // cells leaves the rest for the next page.
        const part = Math.max(1, free())
        await drawPart(
          cells.map((lines) => lines.splice(0, part)),
          around,
          isHead,
          isRight,
        )
        await turn()
      }
      await drawPart(cells, around, isHead, isRight)
    }
    const drawPart = async (
      cells: readonly Piece[][][],
      around: number,
      isHead: boolean,
      isRight: readonly boolean[],
    ) => {
      const height = Math.max(...cells.map(({ length }) => length)) * step + around
      if (isHead) headHeight = height
      const top = this.y - 11
      if (isHead) this.doc.setFillColor(wash).rect(left, top, this.room, height, 'F')
      this.doc
        .setDrawColor(lineGrey)
        .setLineWidth(0.75)
        .line(left, top + height, left + this.room, top + height)
      let x = left
      for (const [column, lines] of cells.entries()) {
        for (const [number, line] of lines.entries()) {
          // Lines are written at y, so it is set for each line of a cell and put back. That way
          // every column starts at the same height.
          const back = this.y
          this.y = top + 14 + number * step
          // In a column of 100, a figure 30 wide is moved by 58 and ends 6 before the edge.
          const free = isRight[column] ? widths[column]! - 12 - widthOf(line) : 0
          const start = this.isTurned ? 2 * left + this.room - x - widths[column]! : x + free
          await this.line(line, { x: start + 6, room: widths[column]! - 12 - free }, size, ink)
          this.y = back
        }
        x += widths[column]!
      }
      this.y += height
      this.isFresh = false
    }
    for (const [place, row] of rows.entries()) await draw(row, place)
    this.y += 12
  }

  private need(height: number = 0): void {
    // A line exactly on the last line still fits. Callers have to read y after this call, not
    // before.
    if (this.y + height > this.lastLine) this.turnPage()
  }

  private turnPage(): void {
    this.doc.addPage()
    this.y = firstLine
    this.isFresh = true
  }

  /** Each column gets what its longest text needs, as far as there is room. Rather than break words, letters get smaller. */
  private columns(rows: readonly Span[][][]): { size: number; widths: number[] } {
    const count = largestOf(
      rows.map(({ length }) => length),
      1,
    )
    // Only the first 200 rows are measured, so a longer word further down may still be broken.
    const looked = rows.slice(0, 200)
    const texts = Array.from({ length: count }, (_, column) =>
      looked.map((row) => (row[column] ?? []).map(({ text }) => text).join('')),
    )
    // Letters of twice the size are twice as wide.
    const widest = (some: readonly string[]) =>
      largestOf(some.map((text) => this.letters.width(text, 'own', 1, { bold: true })))
    // A word may also break after a hyphen or slash, so its parts are measured one by one.
    const words = texts.map((some) => widest(some.flatMap((text) => text.split(/\s+|(?<=[-/])/))))
    const roomFor = (width: number, size: number) => Math.max(12, width * size) + 14
    // No word can claim more than half of the room, however long it is.
    const leastAt = (size: number) => words.map((width) => Math.min(this.room / 2, roomFor(width, size)))
    const sumOf = (widths: readonly number[]) => widths.reduce((sum, width) => sum + width, 0)
    // Takes the largest size at which the longest words of all columns fit side by side, or else
    // the smallest.
    const size = [9.5, 8.5, 7.5].find((one) => sumOf(leastAt(one)) <= this.room) ?? 7.5
    const least = leastAt(size)
    const wanted = texts.map((some, column) =>
      Math.max(least[column]!, Math.min(260, roomFor(widest(some), size) * 1.05)),
    )
    const [needed, sum] = [sumOf(least), sumOf(wanted)]
    // Even the smallest size is too wide here, so all columns shrink alike: with 600 needed and
    // 515 there, 120 becomes 103.
    if (needed >= this.room) return { size, widths: least.map((width) => (width * this.room) / needed) }
    // What is left after the least widths is shared by what each column still wants. With 515 of
    // room, 300 needed and 730 wanted, the share is 0.5, so a column between 60 and 160 gets 110.
    const share = (this.room - needed) / Math.max(1, sum - needed)
    const widths =
      sum <= this.room
        ? wanted.map((width) => (width * this.room) / sum)
        : wanted.map((width, column) => least[column]! + (width - least[column]!) * share)
    return { size, widths }
  }
}
