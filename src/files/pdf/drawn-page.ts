import type { PDFPageProxy } from 'pdfjs-dist'
import type { Drawing, Glyph } from '#files/pdf/letters-on-page'

/** Dots for each point of a page: so even thin letters of a usual size are about as dark as they are. */
const finest = 1.5
/** Of a page, so that a large plan takes no longer. */
const mostDots = 1_500_000

export interface DrawnPage {
  width: number
  height: number
  /** Red, green and blue of each dot, and how much of them. */
  data: Uint8ClampedArray
  drawing: Drawing
}

export function scaleOf(page: PDFPageProxy): number {
  const { width, height } = page.getViewport({ scale: 1 })
  return Math.min(finest, Math.sqrt(mostDots / (width * height)))
}

/** A page as whoever opens it sees it, but for the text of some operations. */
export async function draw(
  page: PDFPageProxy,
  without: ReadonlySet<number> = new Set(),
  scale: number = scaleOf(page),
): Promise<DrawnPage> {
  const viewport = page.getViewport({ scale })
  const [width, height] = [Math.ceil(viewport.width), Math.ceil(viewport.height)]
  const surface = new OffscreenCanvas(width, height)
  const context = surface.getContext('2d', { alpha: false, willReadFrequently: true })!
  const whole = new Map<number, unknown>()
  let drawing: Drawing = { fnArray: [], argsArray: [] }
  const operationsFilter = (at: number, all: Drawing) => {
    drawing = all
    if (without.has(at)) {
      const given = all.argsArray[at] as [Glyph[]]
      whole.set(at, given)
      // What follows in the line keeps its place.
      all.argsArray[at] = [given[0].map((glyph) => (typeof glyph === 'number' ? glyph : { ...glyph, ...noInk }))]
    }
    return true
  }
  await page.render({ canvasContext: context as never, canvas: null, viewport, operationsFilter } as never).promise
  for (const [at, given] of whole) drawing.argsArray[at] = given
  return { width, height, data: context.getImageData(0, 0, width, height).data, drawing }
}
const noInk = { isInFont: false, fontChar: '', accent: null, operatorListId: '' }

/** Some browsers give wrong colours to whoever asks for them, so that no site knows its visitors by how they draw. */
export function tellsColours(): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.fillStyle = '#4080c0'
  context.fillRect(0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data
  return Math.hypot(red - 0x40, green - 0x80, blue - 0xc0) < 9
}

/** How far the colours of two dots are from each other, of 255. */
export function change(one: DrawnPage, dot: number, other: DrawnPage, otherDot = dot): number {
  let most = 0
  for (let part = 0; part < 3; part += 1) {
    const far = Math.abs(one.data[dot * 4 + part]! - other.data[otherDot * 4 + part]!)
    if (far > most) most = far
  }
  return most
}

export const colourAt = ({ data }: DrawnPage, dot: number): string =>
  [0, 1, 2].map((part) => data[dot * 4 + part]!.toString(16).padStart(2, '0')).join('')
