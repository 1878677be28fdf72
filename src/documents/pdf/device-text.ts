import type { Face } from '#documents/pdf/letters'

/** Pixels for each point: enough for print, and for who looks closely. */
const sharpness = 4
/** The room that a letter takes above and below its line, in parts of its size. */
const above = 1.2
const below = 0.45

/** A few words drawn with the fonts of this device, since no font can be put into the file for them. */
export interface DrawnText {
  png: Uint8Array
  width: number
  height: number
  /** From the upper edge to the line on which letters stand. */
  baseline: number
}

let pen: OffscreenCanvasRenderingContext2D | null | undefined

function penFor(size: number, { bold, italic, code }: Face): OffscreenCanvasRenderingContext2D | null {
  pen ??= typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')
  if (!pen) return null
  pen.font = fontOf(size, { bold, italic, code })
  return pen
}

const fontOf = (size: number, { bold, italic, code }: Face) =>
  `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${size * sharpness}px ${code ? 'monospace' : 'sans-serif'}`

export function deviceWidth(text: string, size: number, face: Face): number {
  return (penFor(size, face)?.measureText(text).width ?? 0) / sharpness
}

export async function drawText(
  text: string,
  size: number,
  face: Face,
  color: string,
  fromRight: boolean,
): Promise<DrawnText | null> {
  const width = deviceWidth(text, size, face)
  if (!width) return null
  const surface = new OffscreenCanvas(Math.ceil(width * sharpness), Math.ceil(size * (above + below) * sharpness))
  const brush = surface.getContext('2d')
  if (!brush) return null
  brush.font = fontOf(size, face)
  brush.fillStyle = color
  brush.direction = fromRight ? 'rtl' : 'ltr'
  brush.textAlign = 'left'
  brush.fillText(text, 0, size * above * sharpness)
  const png = new Uint8Array(await (await surface.convertToBlob({ type: 'image/png' })).arrayBuffer())
  return { png, width: surface.width / sharpness, height: surface.height / sharpness, baseline: size * above }
}

const known = new Map<string, boolean>()

/** What no font of the device has is drawn as an empty box, like a sign that does not exist. */
export function deviceHas(sign: string): boolean {
  const found = known.get(sign)
  if (found !== undefined) return found
  const look = inkOf(sign)
  const has = look !== '' && look !== inkOf('\u{10FFFE}') && look !== inkOf('\uFFFE')
  known.set(sign, has)
  return has
}

function inkOf(sign: string): string {
  if (typeof OffscreenCanvas === 'undefined') return ''
  const side = 24
  const brush = new OffscreenCanvas(side * 2, side * 2).getContext('2d', { willReadFrequently: true })
  if (!brush) return ''
  brush.font = `${side}px sans-serif`
  brush.fillText(sign, 4, side * 1.4)
  const { data } = brush.getImageData(0, 0, side * 2, side * 2)
  return data.some((value) => value > 0) ? data.join() : ''
}
