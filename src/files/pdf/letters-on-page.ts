import { libraries } from '#files/libraries'
import { colourOf, type Look, unclear } from '#rules/pages/unseen'

/** All that a page draws, in its order. */
export interface Drawing {
  fnArray: readonly number[]
  argsArray: unknown[]
}

/** From the measures of one thing to those of another: across, up, and where it begins. */
export type Matrix = readonly [number, number, number, number, number, number]

export interface Letter {
  text: string
  /** What its font draws for it. */
  shown?: string | undefined
  /** From a square of its own to the page: across is how far the next letter stands, and up its size. */
  place: Matrix
}

/** What one operation writes. */
export interface Words {
  operation: number
  letters: Letter[]
  font: Font
  /** As far as the orders alone tell it. */
  look: Look
}

export interface Font {
  fontMatrix?: readonly number[]
  vertical?: boolean
}

/** A number is white between two letters. */
export type Glyph =
  number | { unicode: string; fontChar?: string; width: number; isSpace?: boolean; vmetric?: readonly number[] }

const asItIs: Matrix = [1, 0, 0, 1, 0, 0]
const moved = (x: number, y: number): Matrix => [1, 0, 0, 1, x, y]

export function times([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix {
  return [a * g + c * h, b * g + d * h, a * i + c * j, b * i + d * j, a * k + c * l + e, b * k + d * l + f]
}

const usualPen = {
  ...{ matrix: asItIs, font: {} as Font, size: 0, stretch: 1, rise: 0, leading: 0 },
  /** More room behind each letter, and behind each word. */
  ...{ apart: 0, wordsApart: 0 },
  /** Where the line has begun, and where its next letter stands. */
  ...{ line: asItIs, next: asItIs },
  ...{ colour: '000000', mode: 0 },
}

/** Where each letter of a page stands. `start` is the place of the page in its drawing. */
export function wordsOf(drawing: Drawing, start: Matrix, fontOf: (name: string) => Font): Words[] {
  const { OPS } = libraries.pdf!
  const saved: (typeof usualPen)[] = []
  const words: Words[] = []
  let pen = { ...usualPen, matrix: start }
  let ground = 'white'
  const save = () => saved.push({ ...pen })
  const restore = () => {
    pen = saved.pop() ?? pen
  }
  const begin = (line: Matrix) => Object.assign(pen, { line, next: line })
  const newLine = (x: number, y: number) => begin(times(pen.line, moved(x, y)))
  const goOn = (far: number) => {
    pen.next = times(pen.next, pen.font.vertical ? moved(0, far) : moved(far * pen.stretch, 0))
  }
  const write = (glyph: Glyph): Letter => {
    const { font, size } = pen
    if (typeof glyph === 'number') {
      const place = times(pen.matrix, pen.next)
      goOn((-glyph / 1000) * size)
      // Far apart are two words.
      return { text: glyph < -200 ? ' ' : '', place }
    }
    const unit = (font.fontMatrix?.[0] ?? 0.001) * size
    const [down = 0, left = 0, up = 0] = (font.vertical && glyph.vmetric) || []
    const corner = times(times(pen.matrix, pen.next), moved(-left * unit, pen.rise - up * unit))
    // An accent goes no further, and has a place nevertheless.
    const place = times(corner, [(glyph.width || 500) * unit * pen.stretch, 0, 0, size, 0, 0])
    goOn((font.vertical ? down : glyph.width) * unit + pen.apart + (glyph.isSpace ? pen.wordsApart : 0))
    return { text: glyph.unicode, shown: glyph.fontChar, place }
  }
  const paint = () => {
    ground = unclear
  }
  const setFont = (name: string, size: number) => Object.assign(pen, { font: fontOf(name), size })
  const steps: Record<number, (...given: never[]) => void> = {
    [OPS.save]: save,
    [OPS.restore]: restore,
    [OPS.transform]: (...matrix: number[]) => Object.assign(pen, { matrix: times(pen.matrix, matrix as never) }),
    [OPS.paintFormXObjectBegin](matrix: Matrix | null) {
      save()
      pen.matrix = times(pen.matrix, matrix ?? asItIs)
    },
    [OPS.paintFormXObjectEnd]: restore,
    // A note lies above the page, whatever was set there.
    [OPS.beginAnnotation](_: string, __: unknown, place: Matrix, own: Matrix) {
      save()
      pen = { ...usualPen, matrix: times(times(start, place), own) }
    },
    [OPS.endAnnotation]: restore,
    [OPS.setFont]: setFont,
    [OPS.setGState](looks: [string, never][]) {
      for (const [name, value] of looks) if (name === 'Font') setFont(value[0], value[1])
    },
    [OPS.setHScale]: (percent: number) => Object.assign(pen, { stretch: percent / 100 }),
    [OPS.setCharSpacing]: (apart: number) => Object.assign(pen, { apart }),
    [OPS.setWordSpacing]: (wordsApart: number) => Object.assign(pen, { wordsApart }),
    [OPS.setTextRise]: (rise: number) => Object.assign(pen, { rise }),
    [OPS.setLeading]: (leading: number) => Object.assign(pen, { leading }),
    [OPS.beginText]: () => begin(asItIs),
    [OPS.setTextMatrix]: (matrix: Matrix) => begin(matrix),
    [OPS.moveText]: newLine,
    [OPS.setLeadingMoveText](x: number, y: number) {
      pen.leading = -y
      newLine(x, y)
    },
    [OPS.nextLine]: () => newLine(0, -pen.leading),
    [OPS.setFillRGBColor]: (colour: string) => Object.assign(pen, { colour: colourOf(colour.slice(1)) }),
    [OPS.setTextRenderingMode]: (mode: number) => Object.assign(pen, { mode }),
    [OPS.constructPath]: (how: number) => how !== OPS.endPath && paint(),
    [OPS.paintImageXObject]: paint,
    [OPS.paintInlineImageXObject]: paint,
    [OPS.shadingFill]: paint,
  }
  for (const [operation, step] of drawing.fnArray.entries()) {
    const given = (drawing.argsArray[operation] ?? []) as unknown[]
    // By 3 letters are not drawn, and by 7 they only cut out what follows.
    const look = { isGone: pen.mode % 4 === 3, colour: pen.colour, ground }
    if (step === OPS.showText)
      words.push({ operation, letters: (given[0] as Glyph[]).map(write), font: pen.font, look })
    else steps[step]?.(...(given as never[]))
  }
  return words.filter(({ letters }) => letters.some(({ text }) => text.trim()))
}
