import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { guard } from '#core/guard'
import { loadPicture } from '#photos/pictures'
import { deadline } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/headers'
import { madeFileHere } from '#relay/made-file'
import { relayBases76 } from '#relay/nodes'

/** A picture of the conversation, from the first wish to see it until its chat is deleted. */
interface Held {
  /** Shared by all who ask meanwhile. */
  promise: Promise<Blob | null> | null
  blob: Blob | null
  /** Whoever shows the picture has this address, so it lives as long as the entry. */
  objectUrl: string
}

/** In the order in which they came. */
const held = new Map<string, Held>()
const mostHeld = 20
const patienceMs = 18_000
/** Below this it is an error page, unless it says that it is a picture. */
const leastBytes = 1024

/** An older version of the app kept its token in the address. */
export function canonicalImageSource76(source: string): string {
  if (!URL.canParse(source)) return source
  const url = new URL(madeFileHere(source), location.href)
  if (!/^https?:$/.test(url.protocol)) return source
  url.searchParams.delete('ct')
  return url.href
}

/** Only there the page may show its token, and where the relay goes on to another address, anybody may have named that. */
export function isRelayOrigin76(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { origin, searchParams } = new URL(address)
  if (searchParams.has('url')) return false
  const own = [location.href, ...relayBases76()]
    .filter((base) => URL.canParse(base))
    .map((base) => new URL(base).origin)
  return origin !== 'null' && own.includes(origin)
}

/** Pictures of other hosts come by way of the relay, which goes to public addresses alone and takes only so much. */
export function requestPicture(source: string, signal: AbortSignal): Promise<Response> {
  const isOurs = isRelayOrigin76(source)
  const address = isOurs ? source : `${RELAY65}/picture?url=${encodeURIComponent(source)}`
  return fetch(address, { headers: relayHeaders65(), signal })
}

/** The bytes of an answer that is a picture. */
export async function pictureIn(response: Response): Promise<Blob | null> {
  const type = response.headers.get('Content-Type') ?? ''
  const isPicture = /^image\//i.test(type)
  if (!response.ok || (type && !isPicture)) return null
  const blob = await response.blob()
  return isPicture || blob.size >= leastBytes ? blob : null
}

/** Fetches a picture anew. Null for whatever is none, after 18 seconds, and at Stop. */
export async function fetchImageBlob76(given: string, stop?: AbortSignal): Promise<Blob | null> {
  const source = canonicalImageSource76(given)
  if (!source || source.startsWith('blob:')) return null
  const limit = deadline(patienceMs, stop)
  try {
    return await pictureIn(await requestPicture(source, limit.signal))
  } catch {
    return null
  } finally {
    limit.met()
  }
}

export async function getImageBlob76(given: string): Promise<Blob | null> {
  const source = canonicalImageSource76(given)
  if (!source) return null
  if (source.startsWith('data:')) return guard('Reading a picture', async () => (await fetch(source)).blob(), null)
  const known = held.get(source)
  if (known?.blob) return known.blob
  if (known && known.promise !== null) return known.promise
  const promise = fetchImageBlob76(source).then((blob) => {
    // It may have been let go of meanwhile, and is not to come back.
    const entry = held.get(source)
    if (entry) Object.assign(entry, { promise: null, blob: entry.blob ?? blob })
    return blob
  })
  if (known) known.promise = promise
  else hold(source, { promise, blob: null, objectUrl: '' })
  return promise
}

/** For bytes that somebody has fetched already. */
export function cacheImageBlob76(given: string, blob: Blob | null): void {
  const source = canonicalImageSource76(given)
  if (!source || !blob) return
  const known = held.get(source)
  if (known) known.blob ??= blob
  else hold(source, { promise: null, blob, objectUrl: '' })
}

/** What may be on the screen is never let go of. */
function hold(source: string, entry: Held): void {
  held.set(source, entry)
  for (const [name, { objectUrl }] of held) {
    if (held.size <= mostHeld) return
    if (!objectUrl) held.delete(name)
  }
}

/** An address under which an image element can show the picture; null when it can't be had. */
export async function getImageObjectUrl76(given: string): Promise<string | null> {
  const source = canonicalImageSource76(given)
  if (!source) return null
  if (source.startsWith('data:')) return source
  const blob = await getImageBlob76(source)
  // What the relay can't or mustn't fetch, as from the network at home, the page doesn't either.
  if (!blob) return null
  const entry = held.get(source) ?? { promise: null, blob, objectUrl: '' }
  held.set(source, entry)
  entry.objectUrl ||= URL.createObjectURL(blob)
  return entry.objectUrl
}

/** Called when the chat of the picture is deleted. */
export function releaseImageObjectUrl76(given: string): boolean {
  const source = canonicalImageSource76(given)
  const entry = held.get(source)
  if (entry?.objectUrl) URL.revokeObjectURL(entry.objectUrl)
  return held.delete(source)
}

/** Tells a picture from all others, by its bytes. Null for what has none. */
export async function mintImageAttachmentId(given: unknown): Promise<string | null> {
  const bytes = await guard('Naming a picture', () => bytesOf(given), null)
  return bytes && `sha256:${bytesToHex(sha256(bytes))}`
}

async function bytesOf(given: unknown): Promise<Uint8Array | null> {
  if (given instanceof Blob) return new Uint8Array(await given.arrayBuffer())
  if (ArrayBuffer.isView(given)) return new Uint8Array(given.buffer, given.byteOffset, given.byteLength)
  return given instanceof ArrayBuffer ? new Uint8Array(given) : null
}

const decodeMs = 8000

/** 0 by 0 for what can't be drawn. */
export async function imageDimensions(dataUrl: string): Promise<{ width: number; height: number }> {
  const picture = await loadPicture(dataUrl, decodeMs)
  return { width: picture?.naturalWidth ?? 0, height: picture?.naturalHeight ?? 0 }
}
