import type { PDFPageProxy } from 'pdfjs-dist'
import { change, colourAt, type DrawnPage, draw, scaleOf, tellsColours } from '#files/pdf/drawn-page'
import { type Font, type Letter, type Matrix, type Words as Written, wordsOf } from '#files/pdf/letters-on-page'
import { type Known, readAsOthers } from '#files/pdf/other-letters'
import { linesOf, textOfLine } from '#files/pdf/pages-to-text'
import { colourOf, isUnseen, unclear, unseenAmong } from '#rules/pages/unseen'

/** What one operation writes, letter by letter. */
interface Words extends Written {
  letters: Drawn[]
}

interface Drawn extends Letter {
  /** Where its ink is to be found on the drawn page. */
  dots: number[]
  isSeen: boolean
  /** Something else is drawn there, as what it was recognised in. */
  isOnInk: boolean
  /** It looks like another one. */
  isOther?: true
}

/**
 * Lines of a page that nobody sees: without them it looks the same. So it matters little whether they are white, covered, cut off, clear, empty, or kept
 * out of sight in yet another way.
 */
export async function unseenOn(page: PDFPageProxy, known: Known = new WeakMap()): Promise<string[]> {
  const whole = await draw(page)
  const scale = scaleOf(page)
  const fontOf = (name: string): Font => (page.commonObjs.has(name) ? page.commonObjs.get(name) : {})
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0]: number[] = page.getViewport({ scale }).transform
  const place: Matrix = [a, b, c, d, e, f]
  const words = wordsOf(whole.drawing, place, fontOf).flatMap(({ letters, ...rest }) => {
    const drawn = letters.map((one) => ({ ...one, dots: dotsOf(one, whole), isSeen: false, isOnInk: false }))
    // What stands beside the page isn't read.
    const read = drawn.filter((one) => isBegunOn(whole, one))
    return read.some(isLetter) ? { ...rest, letters: read } : []
  })
  if (tellsColours()) {
    await compare(page, words, whole)
    const seen = words.filter(({ letters }) => letters.some((one) => isLetter(one) && one.isSeen))
    for (const letter of await readAsOthers(page, seen, known)) Object.assign(letter, { isSeen: false, isOther: true })
  } else for (const one of words) guess(one)
  const tiny = words.flatMap(({ letters }) => (isTiny(letters, scale) ? letters : []))
  // The letters of a plan may all be that small, and are read by coming closer.
  const isPlan = tiny.length > mostTiny * words.flatMap(({ letters }) => letters).length
  if (!isPlan) for (const letter of tiny) letter.isSeen = false
  return linesOf(toTell(words.flatMap(({ letters }) => piecesOf(letters, scale)))).map(textOfLine)
}

function guess({ letters, look }: Words): void {
  for (const letter of letters) Object.assign(letter, { isSeen: !isUnseen(look), isOnInk: look.ground === unclear })
}

async function compare(page: PDFPageProxy, words: readonly Words[], whole: DrawnPage): Promise<void> {
  for (const layer of layersOf(words, whole)) {
    const rest = await draw(page, new Set(layer.map(({ operation }) => operation)))
    for (const { letters } of layer) {
      look(letters, whole, rest)
      for (const letter of letters)
        letter.isOnInk = !letter.isSeen && letter.dots.some((dot) => change(rest, dot, rest, letter.dots[0]) > leastInk)
    }
  }
}

/** Of 255: so much darker than their paper are the letters of a poor scan. */
const leastInk = 50

/** Of its own square, where a letter has ink and its neighbours have none. */
const inked = { from: 0.1, wide: 0.8, high: 0.75 }
/** In each direction. A letter may be larger than the page. */
const mostSteps = 60

function dotsOf({ text, place: [a, b, c, d, e, f] }: Letter, { width, height }: DrawnPage): number[] {
  const dots: number[] = []
  if (!text.trim()) return dots
  const steps = (x: number, y: number, share: number) => Math.min(mostSteps, Math.ceil(Math.hypot(x, y) * share)) || 1
  const [across, up] = [steps(a, b, inked.wide), steps(c, d, inked.high)]
  for (let one = 0; one <= across; one += 1)
    for (let other = 0; other <= up; other += 1) {
      const [far, high] = [inked.from + (one / across) * inked.wide, (other / up) * inked.high]
      const [x, y] = [Math.floor(a * far + c * high + e), Math.floor(b * far + d * high + f)]
      if (x >= 0 && y >= 0 && x < width && y < height) dots.push(y * width + x)
    }
  return dots.length < ((across + 1) * (up + 1)) / 2 ? [] : dots
}

const isBegunOn = ({ width, height }: DrawnPage, { place: [, , , , x, y] }: Letter) =>
  x >= 0 && y >= 0 && x <= width && y <= height

/** What lies on as many others can't be read. */
const mostLayers = 6

/** Words that lie on each other are left out one after the other: else those above would show that something is there. */
function layersOf(words: readonly Words[], { width, height }: DrawnPage): Words[][] {
  const layers: { words: Words[]; taken: Uint16Array }[] = []
  for (const one of words) {
    const signs = one.letters.map(({ text, dots }) => ({ sign: text.charCodeAt(0), dots }))
    let layer = layers.find(({ taken }) =>
      signs.every(({ sign, dots }) => dots.every((dot) => taken[dot] === 0 || taken[dot] === sign)),
    )
    if (!layer && layers.length < mostLayers) {
      layer = { words: [], taken: new Uint16Array(width * height) }
      layers.push(layer)
    }
    layer?.words.push(one)
    for (const { sign, dots } of signs) for (const dot of dots) if (layer) layer.taken[dot] = sign
  }
  return layers.map((layer) => layer.words)
}

/** Of its place, ink takes at least so much in any letter. What is left of one below its cover takes less. */
const leastInked = 0.05

/** In dots. "DRAFT" across a page is paler than what anybody could read if it were small. */
const leastMark = 40
/** Of 255. */
const faintestMark = 15

/** Thin letters are paler than others of the same colour, so that is judged by the darkest quarter of them. */
function look(letters: Drawn[], whole: DrawnPage, rest: DrawnPage): void {
  const strongest = letters.filter(isLetter).map(({ dots }) => {
    let [most, at] = [0, 0]
    for (const dot of dots) {
      const now = change(whole, dot, rest)
      if (now > most) [most, at] = [now, dot]
    }
    return { most, at }
  })
  strongest.sort((one, other) => other.most - one.most)
  const { most, at } = strongest[Math.floor(strongest.length / 4)]!
  const [, , x, y] = letters[0]!.place
  const isMark = Math.hypot(x, y) > leastMark && most > faintestMark
  if (!isMark && isUnseen({ colour: colourOf(colourAt(whole, at)), ground: colourOf(colourAt(rest, at)) })) return
  for (const letter of letters) {
    const inked = letter.dots.filter((dot) => change(whole, dot, rest) > most / 4)
    letter.isSeen = inked.length > letter.dots.length * leastInked
  }
}

/** Of a page that is no plan. */
const mostTiny = 0.75
/** In points. */
const smallestRead = 2
/** Of their size. No font has letters that stand as close, on average. */
const closest = 0.15

function isTiny(letters: readonly Drawn[], scale: number): boolean {
  const all = letters.filter(isLetter)
  const [first, last] = [all[0]?.place, all.at(-1)?.place]
  if (!first || !last) return false
  const size = Math.hypot(first[2], first[3])
  const far = Math.hypot(last[4] - first[4], last[5] - first[5])
  return size < smallestRead * scale || (all.length > 4 && far < (all.length - 1) * size * closest)
}

const isLetter = ({ text }: Letter) => /[\p{Lu}\p{Ll}\p{Lo}\p{N}]/u.test(text)

/** Letters that follow each other, of which either all are seen or none. */
interface Piece {
  letters: Drawn[]
  str: string
  x: number
  y: number
  width: number
  height: number
  isSeen: boolean
}

function piecesOf(letters: readonly Drawn[], scale: number): Piece[] {
  const pieces: Drawn[][] = [[]]
  let isSeen = letters.find(isLetter)?.isSeen ?? true
  for (const letter of letters) {
    if (isLetter(letter) && letter.isSeen !== isSeen) {
      isSeen = letter.isSeen
      pieces.push([])
    }
    pieces.at(-1)!.push(letter)
  }
  return pieces.map((piece) => {
    const [first, last] = [piece[0]!.place, piece.at(-1)!.place]
    const [x, y, end] = [first[4] / scale, -first[5] / scale, (last[4] + last[0]) / scale]
    const str = piece.map(({ text }) => text).join('')
    const height = Math.hypot(first[2], first[3]) / scale
    return { letters: piece, str, x, y, width: end - x, height, isSeen: piece.find(isLetter)?.isSeen ?? true }
  })
}

/** Large signs of a formula hang below their line, and have the name of some letter. */
const isSign = /^[^\p{L}\d]*[\p{Lu}\p{Ll}][^\p{L}\d]*$/u
/** A page that hides more hides whole sentences. */
const mostAmong = 50
/** In letters: a stamp, and a line at the foot of the page. */
const mostOnScan = 200

function toTell(pieces: readonly Piece[]): Piece[] {
  const seen = pieces.filter(({ isSeen }) => isSeen)
  const unseen = pieces.filter(({ isSeen }) => !isSeen)
  const lengthOf = (some: readonly Piece[]) => some.reduce((sum, { str }) => sum + str.length, 0)
  // Many programs lay what they have recognised in a scan over or below its picture, and there is hardly anything else on such a page.
  const isScan = lengthOf(seen) < Math.min(mostOnScan, lengthOf(unseen) / 2)
  const isKnown = (one: Piece) =>
    (isSign.test(one.str) && !one.letters.some(({ isOther }) => isOther)) ||
    (isScan && isOnInk(one)) ||
    // A shadow, or what was there before a form was filled in.
    seen.some(({ str, x, y }) => str === one.str && Math.hypot(x - one.x, y - one.y) < one.height / 2)
  const told = unseen.filter((one) => !isKnown(one))
  if (told.length > mostAmong) return told
  return told.map((one) => {
    const isNear = (x: number, other: number) => Math.abs(x - other) < one.height / 2
    const line = seen.filter(({ y }) => isNear(y, one.y))
    const before = line.find(({ x, width }) => isNear(x + width, one.x))?.str ?? ''
    const behind = line.find(({ x }) => isNear(x, one.x + one.width))?.str ?? ''
    return { ...one, str: unseenAmong(before, one.str, behind) }
  })
}

function isOnInk({ letters }: Piece): boolean {
  const all = letters.filter(isLetter)
  return all.filter((letter) => letter.isOnInk).length > all.length / 2
}
