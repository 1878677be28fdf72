import { libraries } from '#files/libraries'
import type { PdfItem } from '#files/pdf/pages-to-text'
import { colourOf, isUnseen, type Look, mixed, unclear, unseenAmong } from '#rules/pages/unseen'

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
  stroke: string
  opacity: number
  /** What lies below is seen through what it paints. */
  isMixed: boolean
  /** Another drawing decides how much of it is seen. */
  isMasked: boolean
  /** Nothing is painted outside of it. */
  clip: Box
  /** The same in other forms than a box. */
  cuts: readonly Shape[]
  /** The next path is what nothing is painted outside of. */
  isClipping: boolean
  lineWidth: number
  /** How letters are drawn: 0 is filled, 3 not at all, and by 7 they only cut out what follows. */
  mode: number
  size: number
  /** How wide its letters are drawn, of their own width. */
  stretch: number
  leading: number
  /** More room behind each letter. */
  apart: number
  /** How far above its line something stands. */
  rise: number
}

const usualPen: Omit<Pen, 'clip'> = {
  ...{ matrix: asItIs, colour: '000000', stroke: '000000', opacity: 1, isMixed: false, isMasked: false },
  ...{ cuts: [], isClipping: false, lineWidth: 1, mode: 0, size: 0, stretch: 1, leading: 0, apart: 0, rise: 0 },
}

/** Whether a place of the page lies within it. */
type Shape = (x: number, y: number) => boolean

interface Page {
  pen: Pen
  saved: Pen[]
  /** Where the line of text has begun, and where its next letter stands. */
  line: Matrix
  next: Matrix
  pictures: Box[]
  painted: Painted[]
  words: Word[]
  /** Of what stands around the next word, whether its layer is switched off. */
  off: boolean[]
  layers: Layers | null | undefined
  view: Box
}

interface Painted {
  box: Box
  /** All of the box, if it has no other form. */
  holds?: Shape | undefined
  /** Its one colour, or `unclear`. */
  ground: string
  /** How many words there were before. */
  after: number
  /** Nothing is seen through it. */
  isSolid: boolean
}

/** Which layers of a file are shown. */
export interface Layers {
  isVisible(layer: unknown): boolean
}

interface Word {
  item: PdfItem
  box: Box
  look: Look
  opacity: number
}

type Glyph = number | { unicode: string; width: number }

const everywhere: Box = [-Infinity, -Infinity, Infinity, Infinity]
const common = (one: Box, other: Box) =>
  one.map((edge, at) => (at < 2 ? Math.max : Math.min)(edge, other[at]!)) as unknown as Box

/** How many numbers stand behind each step of a path: to begin, a line, two kinds of curves, and back to where it has begun. */
const numbersOf = [2, 2, 6, 4, 0]

/** Some places on the way of a curve, which goes towards each of its other points in turn. */
function onCurve(matrix: Matrix, from: number[], path: ArrayLike<number>, at: number, count: number): number[][] {
  const points = [from]
  for (let place = at + 1; place < at + count; place += 2) {
    const [, , , , x, y] = times(matrix, moved(path[place]!, path[place + 1]!)) as number[]
    points.push([x!, y!])
  }
  return [0.25, 0.5, 0.75].map((share) => {
    let rest = points
    while (rest.length > 1)
      rest = rest
        .slice(1)
        .map((point, one) => point.map((part, axis) => part * share + rest[one]![axis]! * (1 - share)))
    return rest[0]!
  })
}

/** What a path fills. A hole in it is left out, and so is what lies between a frame and its inner side. */
function shapeOf(matrix: Matrix, path: ArrayLike<number>, isByTurns: boolean): Shape {
  const lines: [number, number, number, number][] = []
  let [first, last]: [number[], number[]] = [[], []]
  for (let at = 0; at < path.length; at += numbersOf[path[at]!]! + 1) {
    const count = numbersOf[path[at]!]!
    if (count === undefined) break
    const end = [path[at + count - 1]!, path[at + count]!]
    const [, , , , x, y] = times(matrix, moved(end[0]!, end[1]!)) as number[]
    const next = count === 0 ? first : [x!, y!]
    if (path[at] === 0) first = next
    else
      for (const [x, y] of [...(count > 2 ? onCurve(matrix, last, path, at, count) : []), next] as [number, number][]) {
        lines.push([last[0]!, last[1]!, x, y])
        last = [x, y]
      }
    last = next
  }
  return (x, y) => {
    let [crossed, turns] = [0, 0]
    for (const [left, bottom, right, top] of lines) {
      if (bottom > y === top > y || x >= left + ((y - bottom) / (top - bottom)) * (right - left)) continue
      crossed += 1
      turns += top > bottom ? 1 : -1
    }
    return isByTurns ? crossed % 2 === 1 : turns !== 0
  }
}

function paint({ pen, painted, words }: Page, whole: Box, ground: string, holds?: Shape): void {
  const box = common(whole, pen.clip)
  // Nothing can be read on a line.
  if (Math.min(box[2] - box[0], box[3] - box[1]) < 2) return
  const isSolid = pen.opacity === 1 && !pen.isMixed && !pen.isMasked
  const shapes = [...pen.cuts, ...(holds ? [holds] : [])]
  const isWithin: Shape = (x, y) => shapes.every((shape) => shape(x, y))
  painted.push({
    ...{ box, isSolid, after: words.length, ground: isSolid ? ground : unclear },
    ...(shapes.length > 0 && { holds: isWithin }),
  })
}

/** A path of four corners, and back to the first. */
const longestBox = 16

/** In dots. Larger pictures aren't read. */
export const smallestScan = 1000

/** No word was recognised in it, and it may cover some. */
function drawDots({ pictures, painted }: Page): void {
  pictures.pop()
  if (painted.length > 0) painted.at(-1)!.isSolid = true
}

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
    if (page.painted.length > 0) page.painted.at(-1)!.isSolid = false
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
  // A note lies above the page, whatever was set there.
  beginAnnotation(page, _: string, edges: Box, place: Matrix, own: Matrix) {
    page.saved.push(page.pen)
    page.pen = { ...usualPen, clip: common(page.view, edges), matrix: times(place, own) }
  },
  endAnnotation: (page) => steps.restore!(page),
  beginMarkedContent: ({ off }) => off.push(false),
  beginMarkedContentProps: ({ off, layers }, kind: string, layer: unknown) =>
    off.push(kind === 'OC' && layers?.isVisible(layer) === false),
  endMarkedContent: ({ off }) => off.pop(),
  setGState({ pen }, looks: [string, unknown][]) {
    for (const [name, value] of looks) {
      if (name === 'ca') pen.opacity = Number(value)
      if (name === 'BM') pen.isMixed = value !== 'source-over'
      if (name === 'SMask') pen.isMasked = Boolean(value)
    }
  },
  setFillRGBColor({ pen }, colour: string) {
    pen.colour = colourOf(colour.slice(1))
  },
  setFillTransparent({ pen }) {
    pen.colour = 'transparent'
  },
  setStrokeRGBColor({ pen }, colour: string) {
    pen.stroke = colourOf(colour.slice(1))
  },
  setStrokeTransparent({ pen }) {
    pen.stroke = 'transparent'
  },
  setStrokeColorN({ pen }) {
    pen.stroke = unclear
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
    const isStroke = how === OPS.stroke || how === OPS.closeStroke
    const shape = shapeOf(pen.matrix, path, how !== OPS.fill && how !== OPS.fillStroke)
    // A frame has nothing behind its words, while a single line may be as thick as a bar.
    if (how !== OPS.endPath && !(isStroke ? path.length > 7 : pen.opacity === 0)) {
      const more = isStroke ? pen.lineWidth / 2 : 0
      const [left, bottom, right, top] = edges
      const whole = boxOf(pen.matrix, [left - more, bottom - more, right + more, top + more])
      paint(page, whole, isStroke ? pen.stroke : pen.colour, isStroke ? undefined : shape)
    }
    if (!pen.isClipping) return
    pen.clip = common(pen.clip, boxOf(pen.matrix, edges))
    if (path.length > longestBox) pen.cuts = [...pen.cuts, shape]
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
  setCharSpacing({ pen }, apart: number) {
    pen.apart = apart
  },
  setTextRise({ pen }, rise: number) {
    pen.rise = rise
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
  const letters = glyphs.filter((glyph) => typeof glyph !== 'number').length
  const width = ((widths.reduce((sum, one) => sum + one, 0) * pen.size) / 1000 + pen.apart * letters) * pen.stretch
  const at = times(pen.matrix, next)
  page.next = times(next, moved(width, 0))
  // Far apart are two words.
  const str = glyphs.map((glyph) => (typeof glyph === 'number' ? (glyph < -200 ? ' ' : '') : glyph.unicode)).join('')
  if (!str.trim()) return
  const box = boxOf(at, [0, pen.rise, width, pen.rise + pen.size])
  const item = { str, transform: Array.from(at), width: box[2] - box[0], height: box[3] - box[1] }
  const [x, y] = middleOf(box)
  // What stands beside the page isn't read.
  if (!isAt(x, y, page.view)) return
  const isOut = !isAt(x, y, pen.clip) || pen.cuts.some((shape) => !shape(x, y))
  // By 0 letters are filled, by 1 they only have an outline, by 3 nothing, and by 7 they cut out what follows.
  const inks = [pen.mode % 4 !== 1 && pen.colour, pen.mode % 4 !== 0 && pen.stroke].flatMap((one) => one || [])
  const isDrawn = pen.mode % 4 !== 3 && pen.opacity > 0 && !pen.isMasked && !inks.includes(unclear)
  const isCrushed = letters > 4 && Math.abs(width / letters) < Math.abs(pen.size) * narrowest
  const look = {
    isGone: isOut || isCrushed || !isDrawn || off.includes(true),
    colour: inks.length === 1 ? inks[0]! : '',
  }
  words.push({ item, box, look, opacity: pen.opacity })
  // Letters with so thick an edge are a bar.
  if (pen.mode % 4 > 0 && pen.lineWidth > pen.size / 3) {
    const edge = pen.lineWidth / 2
    paint(page, boxOf(at, [-edge, -edge, width + edge, pen.size + edge]), pen.stroke)
  }
}
/** Of its height. The letters of no font are as narrow, on average. */
const narrowest = 0.15

const isAt = (x: number, y: number, box: Box) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3]
/** Where the small letters of a line are. */
const middleOf = ([left, bottom, right, top]: Box) => [(left + right) / 2, bottom + (top - bottom) / 3] as const
/** Where most of a word is, since it may go on past the edge of the page. */
const placesOf = (box: Box) => {
  const [x, y] = middleOf(box)
  const aside = (box[2] - box[0]) * 0.3
  return [x, x - aside, x + aside].map((one) => [one, y] as const)
}
const isOn = (x: number, y: number) => (one: Painted) => isAt(x, y, one.box) && (one.holds?.(x, y) ?? true)

/** A page that hides more hides whole sentences. */
const mostAmong = 50
/** In letters: a stamp, and a line at the foot of the page. */
const mostOnScan = 200

/** Each word with what lies behind it, and whether something was painted over it. */
function looked({ words, painted }: Page): Word[] {
  const solid = painted.filter(({ isSolid }) => isSolid)
  const isPlain = solid.length === 0 && painted.length === 0
  return words.map((word, place) => {
    const { look, box, opacity } = word
    if (look.isGone) return word
    const places = placesOf(box)
    const isUnder = (one: Painted) => one.after > place && places.every(([x, y]) => isOn(x, y)(one))
    if (solid.some(isUnder)) return { ...word, look: { ...look, isGone: true } }
    const behind = isPlain ? undefined : painted.findLast((one) => one.after <= place && isOn(...places[0]!)(one))
    const isAll = behind && places.every(([x, y]) => isOn(x, y)(behind))
    const ground = behind ? (isAll ? behind.ground : unclear) : 'white'
    return { ...word, look: { ...look, ground, colour: mixed(look.colour ?? '', ground, opacity) } }
  })
}

/**
 * Words of a page that nobody sees: such as are never drawn, or painted over, or have the colour of what lies behind them. Many programs lay what
 * they have recognised in a scan over or below its picture, and there is hardly anything else on such a page.
 */
export function unseenOn({ fnArray, argsArray }: Drawing, layers?: Layers | null, view: Box = everywhere): PdfItem[] {
  const names = new Map(Object.entries(libraries.pdf!.OPS).map(([name, number]) => [number as number, name]))
  const page: Page = {
    ...{
      pen: { ...usualPen, clip: view },
      saved: [],
      line: asItIs,
      next: asItIs,
      pictures: [],
      painted: [],
      words: [],
    },
    ...{ off: [], layers, view },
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
