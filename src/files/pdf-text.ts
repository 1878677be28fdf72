import { nameInPrompt } from '#rules/safety/paths'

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
}

/** What the PDF reader knows of a piece of text. Its place is the last two of the six numbers. */
export interface PdfItem {
  str?: string
  transform?: number[]
  width?: number
  height?: number
  dir?: string
}

interface Placed extends PdfItem {
  str: string
  x: number
  y: number
}

/** The part of an open document that is used here. */
export interface PdfDocument {
  numPages: number
  getPage(number: number): Promise<{ getTextContent(): Promise<{ items: PdfItem[] }>; cleanup?(): unknown }>
}

/** Pieces that stand less than this above each other are one line, and columns begin at least so far apart. */
const lineHeight = 3
const columnWidth = 50

/** The text of a page from the top to the bottom, and how many of its lines look like rows of a table. */
export function pdfPageText20({ items }: { items: PdfItem[] }): { text: string; tableLines: number } {
  const filled = items.filter((item): item is PdfItem & { str: string } => Boolean(item.str))
  const placed = filled.map((item) => ({ ...item, x: item.transform?.[4], y: item.transform?.[5] }))
  if (!placed.every((item): item is Placed => Number.isFinite(item.x) && Number.isFinite(item.y))) {
    return { text: filled.map(({ str }) => str).join(' '), tableLines: 0 }
  }
  const lines: Placed[][] = []
  for (const item of placed.sort((one, other) => other.y - one.y || one.x - other.x)) {
    const line = lines.at(-1)
    if (line && line[0]!.y - item.y <= lineHeight) line.push(item)
    else lines.push([item])
  }
  for (const line of lines) line.sort((one, other) => one.x - other.x)
  return {
    text: lines
      .map(textOfLine)
      .filter((line) => line.trim())
      .join('\n'),
    tableLines: lines.filter(isRow).length,
  }
}

function textOfLine(line: Placed[]): string {
  const fromRight = line.filter(({ dir }) => dir === 'rtl').length > line.length / 2
  let text = ''
  let before: Placed | undefined
  for (const item of fromRight ? line.toReversed() : line) {
    const isApart = before && !/\s$/.test(text) && !/^\s/.test(item.str) && !touch(before, item)
    text += (isApart ? ' ' : '') + item.str
    before = item
  }
  return text.trimEnd()
}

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

function withMarks(text: string, tableLines: number): string {
  const lines = text.split('\n').flatMap((line) => {
    const title = line.trim()
    return title.length < 80 && heading.test(title) ? [`[Section: ${title}]`, line] : [line]
  })
  return [...(tableLines >= 2 ? ['[Table]'] : []), ...lines].join('\n')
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
      const { text, tableLines } = pdfPageText20(await page.getTextContent())
      page.cleanup?.()
      const block = `[Page ${pages}]\n${withMarks(text, tableLines)}`
      blocks.push(block)
      content += text.trim().length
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
