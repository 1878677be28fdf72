const loadMs = 5000

/** The picture at an address, once it can be drawn. Null when it is none, or when nothing is heard of it in time. */
export function loadPicture(url: string, ms: number = loadMs): Promise<HTMLImageElement | null> {
  return new Promise((resolve) => {
    const picture = new Image()
    const timer = setTimeout(() => resolve(null), ms)
    const settle = (found: HTMLImageElement | null) => {
      clearTimeout(timer)
      resolve(found)
    }
    picture.onload = () => settle(picture)
    picture.onerror = () => settle(null)
    picture.src = url
  })
}

export interface Size {
  width: number
  height: number
}

/** The size that keeps a picture's form and has no side above the limit. */
export function fitInto({ width, height }: Size, limit: number): Size {
  const scale = Math.min(1, limit / width, limit / height)
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: side(width), height: side(height) }
}

/** Draws a picture anew, as a data URL. Empty where the device can't draw. */
export function redraw(
  picture: CanvasImageSource,
  { width, height }: Size,
  type: 'image/jpeg' | 'image/png',
  quality?: number,
): string {
  const surface = Object.assign(document.createElement('canvas'), { width, height })
  const pen = surface.getContext('2d')
  if (!pen) return ''
  // Otherwise only some dots of a large picture count, and these may show something that nobody sees in the whole.
  pen.imageSmoothingQuality = 'high'
  if (type === 'image/jpeg') {
    // JPEG has no transparency: what shows through would turn black.
    pen.fillStyle = '#fff'
    pen.fillRect(0, 0, width, height)
  }
  pen.drawImage(picture, 0, 0, width, height)
  return surface.toDataURL(type, quality)
}

/** No model looks at more than this. */
export const visionSide = 2048

const savedSide = 1024

/** A small copy for the saved chat, which a few photos would fill. Null when the picture is small already, or can't be drawn. */
export async function downscaleImageDataUrl76(dataUrl: string): Promise<string | null> {
  const picture = await loadPicture(dataUrl)
  if (!picture) return null
  const size = {
    width: picture.naturalWidth || picture.width,
    height: picture.naturalHeight || picture.height,
  }
  if (!size.width || !size.height || Math.max(size.width, size.height) <= savedSide) return null
  const smaller = redraw(picture, fitInto(size, savedSide), 'image/jpeg', 0.7)
  return smaller && smaller !== dataUrl ? smaller : null
}
