import { libraries } from '#files/libraries'
import type { PdfItem } from '#files/pdf/pages-to-text'

/** All that a page draws, in its order. */
export interface Drawing {
  fnArray: readonly number[]
  argsArray: readonly unknown[]
}

type Matrix = ArrayLike<number>
/** Left, bottom, right, top. */
type Box = readonly [number, number, number, number]

const asItIs: Matrix = [1, 0, 0, 1, 0, 0]
const moved = (x: number, y: number): Matrix => [1, 0, 0, 1, x, y]

function times(one: Matrix, other: Matrix): Matrix {
  const [a, b, c, d, e, f] = Array.from(one) as [number, number, number, number, number, number]
  const at = (x: number, y: number, more: number) => [a * x + c * y + e * more, b * x + d * y + f * more]
  return [...at(other[0]!, other[1]!, 0), ...at(other[2]!, other[3]!, 0), ...at(other[4]!, other[5]!, 1)]
}

function boxOf(matrix: Matrix, [left, bottom, right, top]: ArrayLike<number> & Iterable<number>): Box {
  const corners = [moved(left!, bottom!), moved(right!, bottom!), moved(left!, top!), moved(right!, top!)]
  const [across, up] = [4, 5].map((place) => corners.map((corner) => times(matrix, corner)[place]!))
  return [Math.min(...across!), Math.min(...up!), Math.max(...across!), Math.max(...up!)]
}

interface Pen {
  matrix: Matrix
  colour: string
  opacity: number
  lineWidth: number
  /** How letters are drawn: 0 is filled, 3 not at all. */
  mode: number
  size: number
  /** How wide its letters are drawn, of their own width. */
  stretch: number
  leading: number
}

interface Page {
  pen: Pen
  saved: Pen[]
  /** Where the line of text has begun, and where its next letter stands. */
  line: Matrix
  next: Matrix
  pictures: Box[]
  painted: Box[]
  unseen: { item: PdfItem; isRecognised: () => boolean }[]
}

type Glyph = number | { unicode: string; width: number }

const isWhite = ({ colour }: Pen) => /^#(?:f[5-9a-f]){3}$/i.test(colour)

function beginLine(page: Page, matrix: Matrix): void {
  page.line = matrix
  page.next = matrix
}

/** What each step of a drawing changes, by the name that the PDF reader has for it. */
const steps: Readonly<Record<string, (page: Page, ...given: never[]) => void>> = {
  save: ({ saved, pen }) => saved.push({ ...pen }),
  restore(page) {
    page.pen = page.saved.pop() ?? page.pen
  },
  transform({ pen, pictures }, ...matrix: number[]) {
    pen.matrix = times(pen.matrix, matrix)
    // A picture fills one square of its own measure. Whatever else is drawn has a measure in which that is tiny.
    pictures.push(boxOf(pen.matrix, [0, 0, 1, 1]))
  },
  paintFormXObjectBegin({ saved, pen }, matrix: Matrix | null) {
    saved.push({ ...pen })
    if (matrix) pen.matrix = times(pen.matrix, matrix)
  },
  paintFormXObjectEnd: (page) => steps.restore!(page),
  setGState({ pen }, looks: [string, unknown][]) {
    for (const [name, value] of looks) if (name === 'ca') pen.opacity = Number(value)
  },
  setFillRGBColor({ pen }, colour: string) {
    pen.colour = colour
  },
  setFillColorN({ pen }) {
    pen.colour = 'a pattern'
  },
  setLineWidth({ pen }, width: number) {
    pen.lineWidth = width
  },
  constructPath({ pen, painted }, how: number, [path]: [ArrayLike<number> | null], edges: Box | null) {
    const { OPS } = libraries.pdf!
    if (!edges || how === OPS.endPath) return
    const isStroke = how === OPS.stroke || how === OPS.closeStroke
    // A frame has nothing behind its words, while a single line may be as thick as a bar.
    if (isStroke ? path!.length > 7 : isWhite(pen) || pen.opacity === 0) return
    const more = isStroke ? pen.lineWidth / 2 : 0
    const [left, bottom, right, top] = edges
    painted.push(boxOf(pen.matrix, [left - more, bottom - more, right + more, top + more]))
  },
  shadingFill: ({ painted }) => painted.push([-Infinity, -Infinity, Infinity, Infinity]),
  setTextRenderingMode({ pen }, mode: number) {
    pen.mode = mode
  },
  setFont({ pen }, _: string, size: number) {
    pen.size = size
  },
  setHScale({ pen }, percent: number) {
    pen.stretch = percent / 100
  },
  setLeading({ pen }, leading: number) {
    pen.leading = leading
  },
  beginText: (page) => beginLine(page, asItIs),
  setTextMatrix: (page, matrix: Matrix) => beginLine(page, matrix),
  moveText: (page, x: number, y: number) => beginLine(page, times(page.line, moved(x, y))),
  setLeadingMoveText(page, x: number, y: number) {
    page.pen.leading = -y
    beginLine(page, times(page.line, moved(x, y)))
  },
  nextLine: (page) => beginLine(page, times(page.line, moved(0, -page.pen.leading))),
  showText,
}

function showText(page: Page, glyphs: Glyph[]): void {
  const { pen, next, pictures, painted, unseen } = page
  const widths = glyphs.map((glyph) => (typeof glyph === 'number' ? -glyph : glyph.width))
  const width = (widths.reduce((sum, one) => sum + one, 0) * pen.size * pen.stretch) / 1000
  const at = times(pen.matrix, next)
  page.next = times(next, moved(width, 0))
  const isDrawn = pen.mode !== 3 && pen.opacity > 0
  if (isDrawn && !(pen.mode === 0 && isWhite(pen))) return
  // Far apart are two words.
  const str = glyphs.map((glyph) => (typeof glyph === 'number' ? (glyph < -200 ? ' ' : '') : glyph.unicode)).join('')
  const [left, bottom, right, top] = boxOf(at, [0, 0, width, pen.size])
  const [x, y] = [(left + right) / 2, bottom + (top - bottom) / 3]
  const isBehind = (box: Box) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3]
  if (!str.trim() || (isDrawn && [...pictures, ...painted].some(isBehind))) return
  const item = { str, transform: Array.from(at), width: right - left, height: top - bottom }
  // Many programs lay what they have recognised below its picture, which is drawn only then.
  unseen.push({ item, isRecognised: () => !isDrawn && pictures.some(isBehind) })
}

/**
 * Words of a page that nobody sees: white ones on its paper, and such as are never drawn. Over a picture these are what was recognised in it, and
 * white is a colour like any other where something lies behind it.
 */
export function unseenOn({ fnArray, argsArray }: Drawing): PdfItem[] {
  const names = new Map(Object.entries(libraries.pdf!.OPS).map(([name, number]) => [number as number, name]))
  const pen: Pen = {
    matrix: asItIs,
    colour: '#000000',
    opacity: 1,
    lineWidth: 1,
    mode: 0,
    size: 0,
    stretch: 1,
    leading: 0,
  }
  const page: Page = { pen, saved: [], line: asItIs, next: asItIs, pictures: [], painted: [], unseen: [] }
  for (const [place, number] of fnArray.entries()) {
    steps[names.get(number)!]?.(page, ...((argsArray[place] ?? []) as never[]))
  }
  return page.unseen.flatMap(({ item, isRecognised }) => (isRecognised() ? [] : item))
}
