import { late } from '#core/late'
import { isRecord, text } from '#core/readers'
import { canShareFile } from '#kit/share-sheet'
import { APP_ORIGIN } from '#relay/deployment'
import { endingOf } from '#rules/safety/paths'
import { messageOf } from '#rules/text'

declare global {
  interface Window {
    /** The Android app saves files by itself. */
    VexoraBlobSaver?: {
      saveNamed?(name: string, type: string, base64: string): void
      /** The older form, without a name. */
      save?(type: string, base64: string): void
      /** Shows the file that was saved last. */
      openLast?(): void
    }
  }
}

export interface Downloaded {
  ok: boolean
  /** Which way has taken the file. */
  route?: 'https' | 'native' | 'native-legacy' | 'data' | 'blob' | 'share'
  url?: string
  size?: number
  error?: string
}

const largestStaged = 10_485_760
const largestInAddress = 1_572_864
/** Less than this is no file that anybody has stored at an address. */
const smallestFetched = 50

/** Hands a file to the user, in whichever way the device takes it. Never fails: the answer says whether it went. */
export async function downloadBlob(file: Blob | string, name: string): Promise<Downloaded> {
  const called = name || 'download'
  let blob = typeof file === 'string' ? null : file
  try {
    blob ??= await fetchFile(file as string)
    const { size } = blob
    for (const way of ways) {
      const taken = await way(blob, called).catch(() => null)
      if (taken) return { ok: true, size, ...taken }
    }
    throw new Error('no way to save it')
  } catch (error) {
    if (blob && (await shareFile(blob, called))) return { ok: true, size: blob.size, route: 'share' }
    if (typeof file === 'string') window.open(file, '_blank', 'noopener,noreferrer')
    return { ok: false, error: messageOf(error) }
  }
}

async function fetchFile(address: string): Promise<Blob> {
  const answer = await fetch(address, { mode: 'cors' })
  if (!answer.ok) throw new Error(`fetch ${answer.status}`)
  const blob = await answer.blob()
  if (blob.type.includes('text/html')) throw new Error('not a file')
  if (blob.size < smallestFetched) throw new Error('empty file')
  return blob
}

type Way = (blob: Blob, name: string) => Promise<Pick<Downloaded, 'route' | 'url'> | null>

/** In turn, until one takes the file. Phones save only what has a web address, or what their own app saves for them. */
const ways: Way[] = [
  async (blob, name) => {
    const url = await stageDownload51(blob, name)
    if (!url) return null
    startDownload(url, name)
    return { route: 'https', url }
  },
  async (blob, name) => {
    const saver = window.VexoraBlobSaver
    if (typeof saver?.saveNamed !== 'function') return null
    saver.saveNamed(name, blob.type, await base64OfBlob(blob))
    return { route: 'native' }
  },
  async (blob) => {
    const saver = window.VexoraBlobSaver
    if (typeof saver?.save !== 'function') return null
    saver.save(blob.type, await base64OfBlob(blob))
    return { route: 'native-legacy' }
  },
  async (blob, name) => {
    if (blob.size > largestInAddress) return null
    const url = await blobToDataUrl(blob)
    startDownload(url, name)
    return { route: 'data', url }
  },
  async (blob, name) => {
    const url = URL.createObjectURL(blob)
    startDownload(url, name)
    setTimeout(() => URL.revokeObjectURL(url), 60_000)
    return { route: 'blob', url }
  },
]

/**
 * As if the user had pressed a link to the file. The link stands nowhere in the page, where a press outside of an open menu
 * would close it.
 */
export function startDownload(url: string, name: string): void {
  Object.assign(document.createElement('a'), { href: url, download: name }).click()
}

/** Gives the user a file with this text. */
export function downloadText(text: string, name: string, type = 'application/json'): void {
  downloadFile(new Blob([text], { type }), name)
}

/** Gives the user a file that is there whole, at once. */
export function downloadFile(file: Blob, name: string): void {
  // The Android app takes nothing from an address that only the page knows.
  if (window.VexoraBlobSaver) return void downloadBlob(file, name)
  const url = URL.createObjectURL(file)
  startDownload(url, name)
  setTimeout(() => URL.revokeObjectURL(url), 5000)
}

async function shareFile(blob: Blob, name: string): Promise<boolean> {
  const file = asFile(blob, name)
  if (!canShareFile(file)) return false
  return navigator.share({ files: [file] }).then(
    () => true,
    () => false,
  )
}

export function asFile(blob: Blob, name: string): File {
  return new File([blob], name, { type: blob.type || 'application/octet-stream' })
}

/** A web address that gives the file once. Null where the site keeps none. */
export async function stageDownload51(blob: Blob | null | undefined, name: string): Promise<string | null> {
  if (!blob || blob.size > largestStaged || !late.apiPost) return null
  try {
    const b64 = await base64OfBlob(blob)
    const answer = b64 ? await late.apiPost('api/dl', { name, b64 }, 30_000) : null
    const url = isRecord(answer) && answer.ok === true && text(answer.url)
    if (!url) return null
    return /^https?:\/\//i.test(url) ? url : `${APP_ORIGIN}/${url.replace(/^\/+/, '')}`
  } catch {
    return null
  }
}

/** The browser makes it beside the page, which a large file would hold up otherwise. */
export async function base64OfBlob(blob: Blob): Promise<string> {
  return (await blobToDataUrl(blob)).split(',')[1] ?? ''
}

export function blobToDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error ?? new Error('read failed'))
    reader.readAsDataURL(blob)
  })
}

const types: Readonly<Record<string, string>> = {
  html: 'text/html',
  css: 'text/css',
  js: 'text/javascript',
  json: 'application/json',
  md: 'text/markdown',
  svg: 'image/svg+xml',
  xml: 'application/xml',
  csv: 'text/csv',
  zip: 'application/zip',
  pdf: 'application/pdf',
}

/** For a file that has only a type. */
export const endingForType = (type: string): string =>
  Object.keys(types).find((ending) => types[ending] === type.split(';', 1)[0]!.trim().toLowerCase()) ??
  (/^(?:image|audio|video)\/[a-z\d]+$/i.exec(type)?.[0].split('/')[1] || 'txt')

export function mimeForName(name: string): string {
  const ending = endingOf(name)
  return Object.hasOwn(types, ending) ? types[ending]! : 'text/plain'
}
