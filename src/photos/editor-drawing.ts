import { fitInto, type Size } from '#photos/pictures'
import { blurPixels, recolor } from '#rules/media/photo-filters'

/** Each drawing begins with the photo as it came, so this is all that an edit is. */
export interface PhotoState {
  /** In percent, but for the blur, which is in pixels of the picture that is drawn. */
  brightness: number
  contrast: number
  blur: number
  sepia: number
  grayscale: number
  invert: number
  /** Clockwise. */
  rotation: number
  circleCrop: boolean
  border: { enabled: boolean; width: number; color: string }
}

export const DEFAULT_STATE: Readonly<PhotoState> = Object.freeze({
  brightness: 100,
  contrast: 100,
  blur: 0,
  sepia: 0,
  grayscale: 0,
  invert: 0,
  rotation: 0,
  circleCrop: false,
  border: Object.freeze({ enabled: false, width: 12, color: '#ffffff' }),
})

const widestBorder = 64

const filters = [
  ['brightness', '%'],
  ['contrast', '%'],
  ['blur', 'px'],
  ['sepia', '%'],
  ['grayscale', '%'],
  ['invert', '%'],
] as const

/** As a canvas takes it. */
export function filterString(state: PhotoState): string {
  const parts = filters.flatMap(([name, unit]) =>
    state[name] === DEFAULT_STATE[name] ? [] : `${name}(${state[name]}${unit})`,
  )
  return parts.join(' ') || 'none'
}

/** A small picture stays as it is. */
export function outputSize(
  width: number,
  height: number,
  rotation: number,
  maxSide: number,
): Size & { swapped: boolean } {
  const swapped = rotation % 180 !== 0
  return { ...fitInto(swapped ? { width: height, height: width } : { width, height }, maxSide), swapped }
}

/** The photo with its edits, as a new picture. */
export function renderToCanvas(
  photo: HTMLImageElement,
  state: PhotoState,
  maxSide: number,
  page: Document = document,
): HTMLCanvasElement {
  const [width, height] = [photo.naturalWidth || photo.width, photo.naturalHeight || photo.height]
  if (!width || !height) throw new Error('the photo could not be read')
  const size = outputSize(width, height, state.rotation, maxSide)
  const { enabled, color, width: borderWidth = 0 } = state.border
  const border = enabled ? Math.min(widestBorder, Math.max(0, borderWidth)) : 0
  const [canvas, pen] = surfaceOf({ width: size.width + 2 * border, height: size.height + 2 * border }, page)
  if (border) {
    pen.fillStyle = color || '#ffffff'
    pen.fillRect(0, 0, canvas.width, canvas.height)
  }
  pen.translate(border, border)
  pen.beginPath()
  // A blur would else run out over the border.
  if (state.circleCrop) pen.arc(size.width / 2, size.height / 2, Math.min(size.width, size.height) / 2, 0, 2 * Math.PI)
  else pen.rect(0, 0, size.width, size.height)
  pen.clip()
  const filter = filterString(state)
  if (filter === 'none' || typeof pen.filter === 'string') {
    pen.filter = filter
    // Blurred edges fade, so what lies under them is the same photo, a little larger.
    if (state.blur) drawTurned(pen, photo, size, state.rotation, 3 * state.blur)
    drawTurned(pen, photo, size, state.rotation)
  } else {
    pen.drawImage(filteredByHand(photo, state, size, page), 0, 0)
  }
  return canvas
}

function surfaceOf({ width, height }: Size, page: Document): [HTMLCanvasElement, CanvasRenderingContext2D] {
  const canvas = Object.assign(page.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('canvas 2d is unavailable')
  pen.imageSmoothingQuality = 'high'
  return [canvas, pen]
}

function drawTurned(
  pen: CanvasRenderingContext2D,
  photo: HTMLImageElement,
  { width, height, swapped }: Size & { swapped: boolean },
  rotation: number,
  more = 0,
): void {
  const [across, down] = (swapped ? [height, width] : [width, height]).map((side) => side + 2 * more) as [
    number,
    number,
  ]
  pen.save()
  pen.translate(width / 2, height / 2)
  pen.rotate((rotation * Math.PI) / 180)
  pen.drawImage(photo, -across / 2, -down / 2, across, down)
  pen.restore()
}

/** Safari draws without filters, and says nothing of it. */
function filteredByHand(
  photo: HTMLImageElement,
  state: PhotoState,
  size: Size & { swapped: boolean },
  page: Document,
): HTMLCanvasElement {
  const [canvas, pen] = surfaceOf(size, page)
  drawTurned(pen, photo, size, state.rotation)
  const pixels = pen.getImageData(0, 0, size.width, size.height)
  recolor(pixels.data, state)
  if (state.blur) blurPixels(pixels.data, size, state.blur)
  pen.putImageData(pixels, 0, 0)
  return canvas
}
