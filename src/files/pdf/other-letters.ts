import type { PDFPageProxy } from 'pdfjs-dist'
import { change, type DrawnPage, draw, scaleOf } from '#files/pdf/drawn-page'
import type { Font, Letter, Words } from '#files/pdf/letters-on-page'

/** Dots for each point, so that small letters can be told from each other, and of a page. */
const closer = 3
const mostDots = 4_500_000

/** What a shape is to be read as, while it looks like another one. */
type Other = 'digit' | 'surely' | 'perhaps' | 'none'
/** Of each font, for each shape and what it reads as. */
export type Known = WeakMap<Font, Map<string, Other>>

/**
 * A font says itself as which letters its shapes are to be read, and so a page may show one thing and read as another. Any usual font draws an "e" more like an "e" than
 * like any other letter: of one that doesn't, nobody sees what is read.
 */
export async function readAsOthers(page: PDFPageProxy, words: readonly Words[], known: Known): Promise<Set<Letter>> {
  const glyphs = words.flatMap(({ letters, font }) => {
    const ofFont = known.get(font) ?? new Map<string, Other>()
    known.set(font, ofFont)
    return letters.flatMap((letter) => (/[\p{L}\p{N}]/u.test(letter.text) ? { letter, ofFont } : []))
  })
  const keyOf = ({ shown, text }: Letter) => `${shown}\n${text}`
  const unknown = glyphs.filter(({ letter, ofFont }) => !ofFont.has(keyOf(letter)))
  if (unknown.length > 0) {
    const { width, height } = page.getViewport({ scale: 1 })
    const scale = Math.min(closer, Math.sqrt(mostDots / (width * height)))
    const whole = await draw(page, new Set(), scale)
    const rest = await draw(page, new Set(words.map(({ operation }) => operation)), scale)
    for (const { letter, ofFont } of unknown) {
      // One that is crossed by something may look like another. It has further places.
      if (ofFont.get(keyOf(letter)) === 'none') continue
      const shape = shapeOf(letter, scale / scaleOf(page), whole, rest)
      if (shape) ofFont.set(keyOf(letter), otherThan(letter.text, shape))
    }
  }
  const isWrong = (ofFont: Map<string, Other>) => {
    const others = [...ofFont.values()].filter((other) => /surely|perhaps/.test(other)).length
    return others >= leastOthers && others > ofFont.size * leastShare
  }
  const isTold = ({ letter, ofFont }: (typeof glyphs)[number]) =>
    /digit|surely/.test(ofFont.get(keyOf(letter)) ?? '') || isWrong(ofFont)
  return new Set(glyphs.filter(isTold).map(({ letter }) => letter))
}
/** Writing like that of a hand has a letter or two that look like others, but no digits. */
const leastOthers = 3
const leastShare = 0.2

/** How high a letter is drawn here, and with what goes below its line. */
const high = 32
const rows = Math.round(high * 1.3)

interface Shape {
  grid: number[]
  /** Its form, and where its top and its foot are. */
  measures: number[]
}
const cells = 12

/** As it stands on the page, whichever way it is turned. */
function shapeOf(letter: Letter, closer: number, whole: DrawnPage, rest: DrawnPage): Shape | null {
  const [a, b, c, d, e, f] = letter.place.map((part) => part * closer) as [
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  const columns = Math.min(3 * high, Math.round((high * Math.hypot(a, b)) / Math.hypot(c, d)))
  return measured(columns, (column, row) => {
    const [far, up] = [(column + 0.5) / columns, 1 - (row + 0.5) / high]
    const [x, y] = [Math.floor(a * far + c * up + e), Math.floor(b * far + d * up + f)]
    if (x < 0 || y < 0 || x >= whole.width || y >= whole.height) return 0
    return change(whole, y * whole.width + x, rest)
  })
}

function measured(columns: number, inkAt: (column: number, row: number) => number): Shape | null {
  const ink = Array.from({ length: columns * rows }, (_, at) => inkAt(at % columns, Math.floor(at / columns)))
  const most = ink.reduce((one, other) => Math.max(one, other), 0)
  const inked = ink.flatMap((one, at) => (most > 30 && one > most * 0.35 ? at : []))
  if (inked.length === 0) return null
  const across = inked.map((at) => at % columns)
  const [left, right] = [Math.min(...across), Math.max(...across) + 1]
  const [top, foot] = [Math.floor(inked[0]! / columns), Math.floor(inked.at(-1)! / columns) + 1]
  const grid = Array.from({ length: cells * cells }, (_, at) => {
    const range = (from: number, to: number, cell: number) => {
      const first = Math.floor(from + ((to - from) * cell) / cells)
      return [first, Math.max(first + 1, Math.ceil(from + ((to - from) * (cell + 1)) / cells - 0.001))] as const
    }
    const [[x, endX], [y, endY]] = [range(left, right, at % cells), range(top, foot, Math.floor(at / cells))]
    let sum = 0
    for (let row = y; row < endY; row += 1)
      for (let column = x; column < endX; column += 1) sum += ink[row * columns + column]!
    return sum / ((endX - x) * (endY - y))
  })
  const mean = grid.reduce((sum, one) => sum + one, 0) / grid.length
  const size = Math.hypot(...grid.map((one) => one - mean)) || 1
  return {
    grid: grid.map((one) => (one - mean) / size),
    measures: [0.35 * Math.log((right - left + 1) / (foot - top + 1)), (0.8 * top) / high, (0.8 * foot) / high],
  }
}

function farFrom(one: Shape, other: Shape): number {
  const same = one.grid.reduce((sum, part, at) => sum + part * other.grid[at]!, 0)
  return 1 - same + one.measures.reduce((sum, part, at) => sum + Math.abs(part - other.measures[at]!), 0)
}

const usual = ['', 'bold ', 'italic '].flatMap((style) =>
  ['sans-serif', 'serif', 'monospace'].map((family) => `${style}${high}px ${family}`),
)
const drawn = new Map<string, Shape[]>()

/** In the fonts of this device. */
function shapesOf(text: string): Shape[] {
  const there = drawn.get(text) ?? shapesIn(usual, text)
  drawn.set(text, there)
  return there
}

/** Whether a font that a file has brought along draws other letters than it is told to. */
export function drawsOthers(font: string): boolean {
  const found = letters.map(
    (letter) => shapesIn([`${high}px ${font}`], letter).map((shape) => otherThan(letter, shape))[0],
  )
  return (
    found.some((other) => other === 'digit' || other === 'surely') ||
    found.filter((other) => other === 'perhaps').length > letters.length * leastShare
  )
}

function shapesIn(fonts: readonly string[], text: string): Shape[] {
  const columns = 3 * high
  const context = new OffscreenCanvas(columns, rows).getContext('2d', { willReadFrequently: true })!
  return fonts.flatMap((font) => {
    context.fillStyle = '#fff'
    context.fillRect(0, 0, columns, rows)
    Object.assign(context, { fillStyle: '#000', font })
    context.fillText(text, high / 2, high)
    const { data } = context.getImageData(0, 0, columns, rows)
    return measured(columns, (column, row) => 255 - data[(row * columns + column) * 4]!) ?? []
  })
}

const digits = [...'0123456789']
const letters = [...digits, ...'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ']
/** Hardly to be told from each other, in one font or another. */
const alike = 'Ii1lLjJtfr| Oo0QDCGce6 Ss5 Zz2 Uu Vv Xx Ww Kk Pp B8 Yy gq9a hn bh NMH'.split(' ')
const isAlike = (one: string, other: string) =>
  one.toLowerCase() === other.toLowerCase() || alike.some((group) => group.includes(one) && group.includes(other))

function otherThan(text: string, shape: Shape): Other {
  // No shape is as many letters at once.
  if (/[\w ]{5}/.test(text)) return 'surely'
  const far = (letter: string) => shapesOf(letter).reduce((least, one) => Math.min(least, farFrom(shape, one)), 9)
  // Many a font writes small letters like capitals.
  const own = Math.min(far(text), far(text.toLowerCase()), far(text.toUpperCase()))
  const isCloserTo = (others: readonly string[], factor: number) =>
    others.some((other) => !isAlike(other, text) && far(other) < Math.min(farthest, own / factor))
  if (digits.includes(text) && isCloserTo(digits, perhaps)) return 'digit'
  if (letters.includes(text) && !thin.test(text) && isCloserTo(letters, surely)) return 'surely'
  return isCloserTo(letters, perhaps) ? 'perhaps' : 'none'
}
/** Each font has its own way to make them as wide as others. */
const thin = /[ijlrtf1]/i
/** So much more like another letter. By the second, a letter or two of a hand are as well. */
const [surely, perhaps] = [2, 1.3]
/** What looks like no letter at all, as a sign or a flourish, is none of them. */
const farthest = 0.45
