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
  if (type === 'image/jpeg') {
    // JPEG has no transparency: what shows through would turn black.
    pen.fillStyle = '#fff'
    pen.fillRect(0, 0, width, height)
  }
  drawSmaller(pen, picture, sizeOf(picture), { width, height }, (half) =>
    Object.assign(document.createElement('canvas'), half).getContext('2d'),
  )
  return surface.toDataURL(type, quality)
}

function sizeOf(picture: CanvasImageSource): Size {
  const some = picture as Partial<HTMLImageElement & HTMLVideoElement>
  return {
    width: some.naturalWidth || some.videoWidth || some.width || 0,
    height: some.naturalHeight || some.videoHeight || some.height || 0,
  }
}

type Pen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/**
 * With each of its dots. Otherwise only some of a large picture count, and these may show something that nobody sees in the whole. Browsers that
 * can't be told so go there by halves.
 */
export function drawSmaller(
  pen: Pen,
  picture: CanvasImageSource,
  from: Size,
  to: Size,
  penFor: (size: Size) => Pen | null,
): void {
  let [source, { width, height }] = [picture, from]
  if ('imageSmoothingQuality' in pen) pen.imageSmoothingQuality = 'high'
  else
    while (width >= to.width * 2 && height >= to.height * 2) {
      ;[width, height] = [Math.ceil(width / 2), Math.ceil(height / 2)]
      const half = penFor({ width, height })
      if (!half) break
      half.drawImage(source, 0, 0, width, height)
      source = half.canvas
    }
  pen.drawImage(source, 0, 0, to.width, to.height)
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
