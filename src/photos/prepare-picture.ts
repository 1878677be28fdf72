import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { dataUrlOf } from '#files/data-url'
import { drawSmaller, fitInto, type Size, visionSide } from '#photos/pictures'
import { sizeInFile } from '#photos/size-in-file'

/** The camera of a phone makes up to so many pixels. Unpacked, each takes four bytes. */
const mostPixels = 125_000_000

export interface Prepared extends Size {
  dataUrl: string
  isScaled: boolean
}

export interface PictureRead {
  /** Tells this picture from all others, by its bytes. */
  id: string
  /** Null when it can't be drawn here. */
  picture: Prepared | null
  /** It has more pixels than can be unpacked without harm. */
  tooLarge?: Size
}

/** Where a picture is clear, some models see colours that nobody sees. */
export type Ground = 'clear' | 'on white'

/** Makes a picture upright and small enough for a model. What the camera has noted, such as the place, stays behind. */
export async function preparePicture(file: File, ground: Ground = 'clear'): Promise<PictureRead> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const id = `sha256:${bytesToHex(sha256(bytes))}`
  const claimed = sizeInFile(bytes)
  if (claimed && claimed.width * claimed.height > mostPixels) return { id, picture: null, tooLarge: claimed }
  try {
    const picture =
      (await stillOf(bytes, file.type)) ?? (await createImageBitmap(file, { imageOrientation: 'from-image' }))
    return { id, picture: await draw(picture, /png/i.test(file.type) ? 'image/png' : 'image/jpeg', ground) }
  } catch {
    return { id, picture: null }
  }
}

/** A moving picture may begin with what nobody has time to see. So this is the part that stands longest, or where it ends. Null for any other. */
async function stillOf(data: Uint8Array<ArrayBuffer>, type: string): Promise<ImageBitmap | null> {
  if (typeof ImageDecoder === 'undefined' || !/gif|webp|png|avif/i.test(type)) return null
  const decoder = new ImageDecoder({ data, type })
  try {
    await decoder.tracks.ready
    await decoder.completed
    const { frameCount = 1, repetitionCount = 0 } = decoder.tracks.selectedTrack ?? {}
    if (frameCount < 2) return null
    let [longest, frameIndex] = [0, frameCount - 1]
    for (let at = 0; at < Math.min(frameCount, mostFrames) && repetitionCount > 0; at += 1) {
      const { image } = await decoder.decode({ frameIndex: at })
      if ((image.duration ?? 0) > longest) [longest, frameIndex] = [image.duration ?? 0, at]
      image.close()
    }
    const { image } = await decoder.decode({ frameIndex })
    const still = await createImageBitmap(image)
    image.close()
    return still
  } catch {
    return null
  } finally {
    decoder.close()
  }
}
const mostFrames = 200

async function draw(picture: ImageBitmap, type: 'image/png' | 'image/jpeg', ground: Ground): Promise<Prepared> {
  const size = fitInto(picture, visionSide)
  const surface = new OffscreenCanvas(size.width, size.height)
  const pen = surface.getContext('2d')!
  if (type === 'image/jpeg' || ground === 'on white') {
    // JPEG has no transparency: what shows through would turn black.
    pen.fillStyle = '#fff'
    pen.fillRect(0, 0, size.width, size.height)
  }
  drawSmaller(pen, picture, picture, size, ({ width, height }) => new OffscreenCanvas(width, height).getContext('2d'))
  const isScaled = size.width < picture.width
  picture.close()
  const drawn = await surface.convertToBlob({ type, quality: 0.9 })
  return { dataUrl: dataUrlOf(new Uint8Array(await drawn.arrayBuffer()), type), isScaled, ...size }
}
