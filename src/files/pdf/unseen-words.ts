import { libraries } from '#files/libraries'
import type { PdfItem } from '#files/pdf/pages-to-text'
import { colourOf, isUnseen, type Look, unclear, unseenAmong } from '#rules/pages/unseen'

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
  /** What lies below is seen through what it paints. */
  isMixed: boolean
  /** Nothing is painted outside of it. */
  clip: Box
  /** That has another form than a box. */
  isCut: boolean
  /** The next path is what nothing is painted outside of. */
  isClipping: boolean
  lineWidth: number
  /** How letters are drawn: 0 is filled, 3 not at all, and by 7 they only cut out what follows. */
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
  /** What has one colour in all of its box, or is `unclear`, and how many words there were before. */
  painted: { box: Box; ground: string; after: number }[]
  words: Word[]
  /** Of what stands around the next word, whether its layer is switched off. */
  off: boolean[]
  layers: Layers | null | undefined
}

/** Which layers of a file are shown. */
export interface Layers {
  isVisible(layer: unknown): boolean
}

interface Word {
  item: PdfItem
  box: Box
  look: Look
}

type Glyph = number | { unicode: string; width: number }

const everywhere: Box = [-Infinity, -Infinity, Infinity, Infinity]
const common = (one: Box, other: Box) =>
  one.map((edge, at) => (at < 2 ? Math.max : Math.min)(edge, other[at]!)) as unknown as Box

/** A frame, a curve or something that is turned doesn't fill the box that it stands in. */
function fillsItsBox({ matrix }: Pen, path: ArrayLike<number>, [left, bottom, right, top]: Box): boolean {
  const isUpright = matrix[0]! * matrix[1]! === 0 && matrix[2]! * matrix[3]! === 0
  // Four corners, each behind the number of a step, and one step to close it.
  const corners = [0, 3, 6, 9].map((at) => [path[at + 1]!, path[at + 2]!] as const)
  const isCorner = ([x, y]: readonly [number, number]) => (x === left || x === right) && (y === bottom || y === top)
  const isOne = path.length >= 12 && path.length <= 16 && new Set(corners.map(String)).size === 4
  return isUpright && isOne && corners.every(isCorner)
}

function paint({ pen, painted, words }: Page, whole: Box, colour: string): void {
  const box = common(whole, pen.clip)
  // Nothing can be read on a line.
  if (Math.min(box[2] - box[0], box[3] - box[1]) < 2) return
  const isMixed = pen.opacity < 1 || pen.isMixed || pen.isCut
  painted.push({ box, ground: isMixed ? unclear : colour, after: words.length })
}

/** In dots. Larger pictures aren't read. */
export const smallestScan = 1000

/** No word was recognised in it. */
const drawDots = ({ pictures }: Page): void => void pictures.pop()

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
  transform(page, ...matrix: number[]) {
    page.pen.matrix = times(page.pen.matrix, matrix)
    // A picture fills one square of its own measure. Whatever else is drawn has a measure in which that is tiny.
    const box = boxOf(page.pen.matrix, [0, 0, 1, 1])
    page.pictures.push(box)
    paint(page, box, unclear)
  },
  paintImageXObject: drawDots,
  paintInlineImageXObject: drawDots,
  paintImageMaskXObject: drawDots,
  paintSolidColorImageMask: drawDots,
  paintFormXObjectBegin({ saved, pen }, matrix: Matrix | null, edges: Box | null) {
    saved.push({ ...pen })
    if (matrix) pen.matrix = times(pen.matrix, matrix)
    if (edges) pen.clip = common(pen.clip, boxOf(pen.matrix, edges))
  },
  paintFormXObjectEnd: (page) => steps.restore!(page),
  beginMarkedContent: ({ off }) => off.push(false),
  beginMarkedContentProps: ({ off, layers }, kind: string, layer: unknown) =>
    off.push(kind === 'OC' && layers?.isVisible(layer) === false),
  endMarkedContent: ({ off }) => off.pop(),
  setGState({ pen }, looks: [string, unknown][]) {
    for (const [name, value] of looks) {
      if (name === 'ca') pen.opacity = Number(value)
      if (name === 'BM') pen.isMixed = value !== 'source-over'
    }
  },
  setFillRGBColor({ pen }, colour: string) {
    pen.colour = colourOf(colour.slice(1))
  },
  setFillColorN({ pen }) {
    pen.colour = unclear
  },
  setLineWidth({ pen }, width: number) {
    pen.lineWidth = width
  },
  clip({ pen }) {
    pen.isClipping = true
  },
  eoClip: (page) => steps.clip!(page),
  constructPath(page, how: number, [path]: [ArrayLike<number> | null], edges: Box | null) {
    const { OPS } = libraries.pdf!
    const { pen } = page
    if (!edges || !path) return
    const isBox = fillsItsBox(pen, path, edges)
    const isStroke = how === OPS.stroke || how === OPS.closeStroke
    // A frame has nothing behind its words, while a single line may be as thick as a bar.
    if (how !== OPS.endPath && !(isStroke ? path.length > 7 : pen.opacity === 0)) {
      const more = isStroke ? pen.lineWidth / 2 : 0
      const [left, bottom, right, top] = edges
      const whole = boxOf(pen.matrix, [left - more, bottom - more, right + more, top + more])
      paint(page, whole, isBox && !isStroke ? pen.colour : unclear)
    }
    if (!pen.isClipping) return
    pen.clip = common(pen.clip, boxOf(pen.matrix, edges))
    pen.isCut ||= !isBox
    pen.isClipping = false
  },
  shadingFill: (page) => paint(page, everywhere, unclear),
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
  const { pen, next, words, off } = page
  const widths = glyphs.map((glyph) => (typeof glyph === 'number' ? -glyph : glyph.width))
  const width = (widths.reduce((sum, one) => sum + one, 0) * pen.size * pen.stretch) / 1000
  const at = times(pen.matrix, next)
  page.next = times(next, moved(width, 0))
  // Far apart are two words.
  const str = glyphs.map((glyph) => (typeof glyph === 'number' ? (glyph < -200 ? ' ' : '') : glyph.unicode)).join('')
  if (!str.trim()) return
  const box = boxOf(at, [0, 0, width, pen.size])
  const item = { str, transform: Array.from(at), width: box[2] - box[0], height: box[3] - box[1] }
  const isGone = pen.mode === 3 || pen.mode === 7 || pen.opacity === 0 || off.includes(true)
  const look = { isGone, ...(pen.mode === 0 && { colour: pen.colour }) }
  words.push({ item, box, look })
}

const isAt = (x: number, y: number, box: Box) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3]
/** Where the small letters of a line are. */
const middleOf = ([left, bottom, right, top]: Box) => [(left + right) / 2, bottom + (top - bottom) / 3] as const
/** Most of it, since words may go on past the edge of the page. A map has thousands of words, each of them held against thousands of boxes. */
function isWithin([left, bottom, right, top]: Box): (box: Box) => boolean {
  const [line, middle, half] = [bottom + (top - bottom) / 3, (bottom + top) / 2, (right - left) / 2]
  return (box) => line >= box[1] && middle <= box[3] && Math.min(right, box[2]) - Math.max(left, box[0]) > half
}

/** A page that hides more hides whole sentences. */
const mostAmong = 50
/** In letters: a stamp, and a line at the foot of the page. */
const mostOnScan = 200

/** Each word with what lies behind it, and whether something was painted over it. */
function looked({ words, painted }: Page): Word[] {
  const plain = painted.filter(({ ground }) => ground !== unclear)
  const colours = new Set(['white', ...plain.map(({ ground }) => ground)])
  return words.map((word, place) => {
    const { box, look } = word
    // Whatever was painted before the word, and before all that, lies below it.
    const isIn = isWithin(box)
    const last = plain.findLast((one) => one.after <= place || isIn(one.box))
    if (look.isGone || (last && last.after > place)) return { ...word, look: { ...look, isGone: true } }
    if (!colours.has(look.colour ?? '')) return word
    const [x, y] = middleOf(box)
    const behind = painted.findLast((one) => one.after <= place && isAt(x, y, one.box))
    return behind ? { ...word, look: { ...look, ground: isIn(behind.box) ? behind.ground : unclear } } : word
  })
}

/**
 * Words of a page that nobody sees: such as are never drawn, or painted over, or have the colour of what lies behind them. Many programs lay what
 * they have recognised in a scan over or below its picture, and there is hardly anything else on such a page.
 */
export function unseenOn({ fnArray, argsArray }: Drawing, layers?: Layers | null): PdfItem[] {
  const names = new Map(Object.entries(libraries.pdf!.OPS).map(([name, number]) => [number as number, name]))
  const pen: Pen = {
    matrix: asItIs,
    colour: '000000',
    opacity: 1,
    isMixed: false,
    clip: everywhere,
    isCut: false,
    isClipping: false,
    lineWidth: 1,
    mode: 0,
    size: 0,
    stretch: 1,
    leading: 0,
  }
  const page: Page = {
    ...{ pen, saved: [], line: asItIs, next: asItIs, pictures: [], painted: [], words: [] },
    ...{ off: [], layers },
  }
  for (const [place, number] of fnArray.entries()) {
    steps[names.get(number)!]?.(page, ...((argsArray[place] ?? []) as never[]))
  }
  const words = looked(page)
  const unseen = words.filter(({ look }) => isUnseen(look))
  const seen = words.flatMap(({ item, look }) => (isUnseen(look) ? [] : item.str!))
  const typed = seen.join('').length
  const isScan = typed < mostOnScan && typed < unseen.map(({ item }) => item.str).join('').length / 2
  const isRecognised = ({ box, look }: Word) =>
    isScan && look.isGone && page.pictures.some((one) => isAt(...middleOf(box), one))
  const once = new Set(seen)
  // A shadow, or what was there before a form was filled in.
  const isTwice = ({ item }: Word) => once.has(item.str!)
  const told = unseen.filter((word) => !isRecognised(word) && !isTwice(word))
  if (told.length > mostAmong) return told.map(({ item }) => item)
  const beside = ({ box, item }: Word, isNext: (other: Box) => boolean) =>
    words.find(
      ({ look, box: other }) => !isUnseen(look) && Math.abs(other[1] - box[1]) < item.height! / 2 && isNext(other),
    )?.item.str ?? ''
  return told.map((word) => {
    const { box, item } = word
    const isNear = (one: number, other: number) => Math.abs(one - other) < item.height! / 2
    const before = beside(word, (other) => isNear(other[2], box[0]))
    const behind = beside(word, (other) => isNear(other[0], box[2]))
    return { ...item, str: unseenAmong(before, item.str!, behind) }
  })
}
