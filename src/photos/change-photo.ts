import { fitInto, type Size } from '#photos/pictures'
import { sizeInFile } from '#photos/size-in-file'
import type { PhotoChange } from '#rules/asks/photo-asks'
import { recolor } from '#rules/media/photo-filters'

/** The longer side of what is given back, in pixels. More than this is too much for the memory of a phone. */
export const EXPORT_MAX = 4096

/** The camera of a phone makes up to so many pixels. Unpacked, each takes four bytes. */
const mostPixels = 125_000_000
const rowsAtOnce = 256

export interface ChangedPhoto extends Size {
  blob: Blob
  /** It had more pixels than can be given back. */
  isReduced: boolean
  /** It was to be larger than it is, which would only blur it. */
  isTooSmall: boolean
}

/** A new picture, upright as the camera has noted it. Null when this one can't be opened here. */
export async function changePhoto(picture: Blob, change: PhotoChange): Promise<ChangedPhoto | null> {
  const bytes = new Uint8Array(await picture.arrayBuffer())
  const claimed = sizeInFile(bytes)
  if (claimed && claimed.width * claimed.height > mostPixels) return null
  const opened = await createImageBitmap(picture, { imageOrientation: 'from-image' }).catch(() => null)
  if (!opened) return null
  try {
    const isPhoto = (bytes[0] === 0xff && bytes[1] === 0xd8) || /jpe?g|hei[cf]/i.test(picture.type)
    return await draw(opened, change, isPhoto ? 'image/jpeg' : 'image/png')
  } finally {
    opened.close()
  }
}

/** JPEG only for what was one: the others may have places that show through. */
async function draw(picture: ImageBitmap, change: PhotoChange, type: string): Promise<ChangedPhoto> {
  const side = Math.min(picture.width, picture.height)
  const part = change.square ? { width: side, height: side } : { width: picture.width, height: picture.height }
  const wanted = longerSide(part, change)
  const { width, height } = fitInto(part, Math.min(wanted, EXPORT_MAX))
  const size = change.turn % 180 === 0 ? { width, height } : { width: height, height: width }
  const surface = new OffscreenCanvas(size.width, size.height)
  const pen = surface.getContext('2d', { willReadFrequently: change.gray })!
  pen.imageSmoothingQuality = 'high'
  pen.translate(size.width / 2, size.height / 2)
  pen.rotate((change.turn * Math.PI) / 180)
  const left = (picture.width - part.width) / 2
  const top = (picture.height - part.height) / 2
  pen.drawImage(picture, left, top, part.width, part.height, -width / 2, -height / 2, width, height)
  if (change.gray) makeGray(pen, size)
  const blob = await surface.convertToBlob({ type, quality: 0.92 })
  const isAsked = change.smaller || change.width || change.height
  const isTooSmall = Boolean(change.width || change.height) && wanted > Math.max(part.width, part.height)
  return { blob, ...size, isReduced: !isAsked && width < part.width, isTooSmall }
}

/** What the longer side is to be, as the order tells the size. */
function longerSide(part: Size, { width, height, smaller, scale = 0.5, turn }: PhotoChange): number {
  const longer = Math.max(part.width, part.height)
  const [across, down] = turn % 180 === 0 ? [part.width, part.height] : [part.height, part.width]
  if (width) return Math.round((width * longer) / across)
  if (height) return Math.round((height * longer) / down)
  return smaller ? Math.ceil(longer * scale) : EXPORT_MAX
}

/** By strips, since all pixels at once would take as much room again. */
function makeGray(pen: OffscreenCanvasRenderingContext2D, { width, height }: Size): void {
  for (let top = 0; top < height; top += rowsAtOnce) {
    const strip = pen.getImageData(0, top, width, Math.min(rowsAtOnce, height - top))
    recolor(strip.data, { brightness: 100, contrast: 100, sepia: 0, grayscale: 100, invert: 0 })
    pen.putImageData(strip, 0, top)
  }
}
