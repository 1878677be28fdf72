import { dataUrlOf } from '#files/data-url'
import { cacheImageBlob76, pictureIn, requestPicture } from '#photos/picture-cache'
import { imgPlaceholder29, isProviderErrorText35 } from '#photos/picture-of-error'
import { ocrImage } from '#photos/text-in-pictures'
import { deadline } from '#relay/deadline'
import { keepLatest } from '#rules/keep-latest'

export interface Verdict {
  accepted: boolean
  reason:
    | 'fetch-rejected'
    | 'too-small'
    | 'unreadable_pixels'
    | 'undecodable'
    | 'provider-error-text'
    | 'ok'
    | 'placeholder'
  ocrText?: string
}

export type Verified = { ok: true; url: string } | { ok: false; reason: string }

/** In milliseconds; each has what the one around it leaves. */
const patience = { fetch: 13_000, decode: 8000, text: 8000, element: 14_000 }
const leastBytes = 1024
const leastLetters = 4

const verdicts = new Map<string, Verdict>()
const mostVerdicts = 20

/** The text in a picture, when it is found soon. */
export async function ocrImageWithTimeout35(blob: Blob, stop?: AbortSignal): Promise<string> {
  const limit = deadline(patience.text, stop)
  try {
    const dataUrl = dataUrlOf(new Uint8Array(await blob.arrayBuffer()), blob.type || 'image/png')
    return (await ocrImage(dataUrl, limit.signal)) ?? ''
  } catch {
    return ''
  } finally {
    limit.met()
  }
}

const UNREADABLE35 = 'UNREADABLE35'
type Pixels = Uint8ClampedArray | typeof UNREADABLE35 | null

const side = 64

function pixelsOf(picture: CanvasImageSource): Pixels {
  try {
    const surface = Object.assign(document.createElement('canvas'), { width: side, height: side })
    const pen = surface.getContext('2d', { willReadFrequently: true })!
    pen.drawImage(picture, 0, 0, side, side)
    return pen.getImageData(0, 0, side, side).data
  } catch {
    // Some browsers keep the pixels to themselves, and so does a picture of another host.
    return UNREADABLE35
  }
}

/** Null for what nothing here can draw. */
export async function decodeImagePixels35(blob: Blob): Promise<Pixels> {
  const bitmap = await createImageBitmap(blob).catch(() => null)
  if (bitmap) {
    const pixels = pixelsOf(bitmap)
    bitmap.close()
    return pixels
  }
  const address = URL.createObjectURL(blob)
  const picture = await shown(address, patience.decode)
  URL.revokeObjectURL(address)
  return typeof picture === 'string' ? null : pixelsOf(picture)
}

function shown(address: string, ms: number): Promise<HTMLImageElement | 'load-failed' | 'timeout'> {
  return new Promise((settle) => {
    const picture = Object.assign(new Image(), { crossOrigin: 'anonymous' })
    const timer = setTimeout(() => settle('timeout'), ms)
    const end = (found: HTMLImageElement | 'load-failed') => {
      clearTimeout(timer)
      settle(found)
    }
    picture.onload = () => end(picture)
    picture.onerror = () => end('load-failed')
    picture.src = address
  })
}

/** Looks at what a service has made, and keeps the bytes of what is accepted. Null when nothing could be fetched. */
export async function fetchImageCandidate35(url: string, stop?: AbortSignal): Promise<Verdict | null> {
  const limit = deadline(patience.fetch, stop)
  try {
    const response = await requestPicture(url, limit.signal)
    // The relay didn't get through to the host.
    if (response.status === 504) return null
    const type = response.headers.get('Content-Type') ?? ''
    const isPicture = /^image\//i.test(type)
    if (!response.ok || (type && !isPicture)) return { accepted: false, reason: 'fetch-rejected' }
    const blob = await response.blob()
    limit.met()
    if (blob.size === 0 || (blob.size < leastBytes && !isPicture)) return { accepted: false, reason: 'too-small' }
    const verdict = await judge(blob, stop)
    if (verdict.accepted) cacheImageBlob76(url, blob)
    return verdict
  } catch {
    return null
  } finally {
    limit.met()
  }
}

/** What the words say counts, whatever the colours are: a photo may be yellow too. */
async function judge(blob: Blob, stop?: AbortSignal): Promise<Verdict> {
  const pixels = await decodeImagePixels35(blob)
  if (pixels === UNREADABLE35) return { accepted: true, reason: 'unreadable_pixels', ocrText: '' }
  if (!pixels) return { accepted: false, reason: 'undecodable', ocrText: '' }
  const ocrText = await ocrImageWithTimeout35(blob, stop)
  if (isProviderErrorText35(ocrText)) return { accepted: false, reason: 'provider-error-text', ocrText }
  const isCard = ocrText.trim().length < leastLetters && imgPlaceholder29(pixels)
  return isCard ? { accepted: false, reason: 'placeholder', ocrText } : { accepted: true, reason: 'ok', ocrText }
}

async function verdictOn(url: string, stop?: AbortSignal): Promise<Verdict | null> {
  const verdict = await fetchImageCandidate35(url, stop)
  if (!verdict) return null
  verdicts.set(url, verdict)
  keepLatest(verdicts, mostVerdicts)
  return verdict
}

/** Whether a picture that a service has made may be shown, and otherwise why not. Each is looked at once. */
export async function verifyImageResult20(url: unknown, stop?: AbortSignal): Promise<Verified> {
  if (typeof url !== 'string' || !url) return { ok: false, reason: 'no-url' }
  const verdict = verdicts.get(url) ?? (await verdictOn(url, stop))
  if (verdict) return verdict.accepted ? { ok: true, url } : { ok: false, reason: verdict.reason }
  if (stop?.aborted) return { ok: false, reason: 'canceled' }
  // The host may show the page what it refuses our server.
  const picture = await shown(url, patience.element)
  if (typeof picture === 'string') return { ok: false, reason: picture }
  const { naturalWidth: width, naturalHeight: height } = picture
  if ((width && width < 2) || (height && height < 2)) return { ok: false, reason: 'too-small' }
  const pixels = pixelsOf(picture)
  const isCard = pixels !== UNREADABLE35 && imgPlaceholder29(pixels)
  return isCard ? { ok: false, reason: 'placeholder' } : { ok: true, url }
}

export async function probeImage(url: string, stop?: AbortSignal): Promise<string | null> {
  const found = await verifyImageResult20(url, stop)
  return found.ok ? found.url : null
}

/** The first that may be shown. */
export async function acceptGeneratedImage20({
  urls,
  signal,
}: {
  urls: readonly string[]
  signal?: AbortSignal
}): Promise<string | null> {
  for (const url of urls) {
    const found = await probeImage(url, signal)
    if (found) return found
  }
  return null
}

/** Without drawing it: true for a picture, false for a refusal, null when nobody answers. */
export async function probeImageFetch33(url: string, stop?: AbortSignal): Promise<boolean | null> {
  const limit = deadline(patience.fetch, stop)
  try {
    const response = await requestPicture(url, limit.signal)
    return response.status === 504 ? null : (await pictureIn(response)) !== null
  } catch {
    return null
  } finally {
    limit.met()
  }
}
