import { wrap } from 'idb'
import { sha256hex20 } from '#rules/hash'
import { isRecord } from '#rules/record'
import { safely } from '#rules/text'
import { DS_FILE_MARGIN_S } from '#rules/wire/provider-options'
import { defaultProvidersConfig20, dsErr } from '#rules/wire/provider-routes'

/** Which pictures a provider has been given, so that later messages can name them instead of sending them again. */

export interface UploadRecord {
  /** For which provider it holds: 64 hexadecimal digits. */
  scope: string
  variantId: string
  /** "sha256:" and the print of the picture. */
  attachmentId: string
  /** The provider's name for it. */
  fileId: string
  bytes: number
  createdAt: number
  expiresAt: number
  formatVersion: 1
}

/** Keys are a record's scope and variant, with "|" between them. */
export interface UploadStore {
  get(key: string): Promise<UploadRecord | null>
  put(key: string, record: UploadRecord): Promise<void>
  delete(key: string): Promise<void>
}

export const DS_FILE_REFRESH_MARGIN_MS: number = DS_FILE_MARGIN_S * 1000

const database = 'ds-uploads'
const table = 'uploads'

/** Opens the index of this device. `factory` stands for the browser's own store. */
export async function openUploadDb(factory: IDBFactory | undefined = globalThis.indexedDB): Promise<UploadStore> {
  if (!factory) throw dsErr('INVALID_REQUEST', 'This browser has no upload store.')
  const opened = await new Promise<IDBDatabase>((resolve, reject) => {
    const fail = (message: string) => () => reject(dsErr('TRANSPORT', message))
    const request = factory.open(database, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(table, { keyPath: ['scope', 'variantId'] })
    request.onsuccess = () => resolve(request.result)
    request.onerror = fail('The upload store could not be opened.')
    request.onblocked = fail('The upload store is blocked by another tab.')
  }).catch((error) => {
    throw error.code === 'TRANSPORT' ? error : dsErr('TRANSPORT', 'The upload store could not be opened.')
  })
  // Another tab that empties the device must not have to wait for this one.
  opened.onversionchange = () => opened.close()
  const uploads = wrap(opened)
  const or = (what: string) => () => {
    throw dsErr('TRANSPORT', `The upload store ${what} failed.`)
  }
  return {
    get: async (key) => uploads.get(table, pairOf(key)).then((record) => record ?? null, or('read')),
    put: async (_, record) => uploads.put(table, record).then(() => undefined, or('write')),
    delete: async (key) => uploads.delete(table, pairOf(key)).catch(or('delete')),
  }
}

function pairOf(key: string): [scope: string, variant: string] {
  const end = key.indexOf('|')
  return [key.slice(0, end), key.slice(end + 1)]
}

/** Lost when the page is. */
export function memoryUploadStore(): UploadStore {
  const records = new Map<string, UploadRecord>()
  return {
    get: async (key) => records.get(key) ?? null,
    put: async (key, record) => void records.set(key, record),
    delete: async (key) => void records.delete(key),
  }
}

let dsUploadStore20: Promise<UploadStore> | undefined

/** One for the page's whole life. Without the device's own it remembers until the next reload. */
export function dsUploadStore(): Promise<UploadStore> {
  dsUploadStore20 ??= openUploadDb().catch(() => {
    warnOnce(
      database,
      'The indexed store is unavailable: which pictures were uploaded is kept in memory, and lost on reload.',
    )
    return memoryUploadStore()
  })
  return dsUploadStore20
}

let dsUploadScope20: string | undefined

export function dsUploadScope(): string {
  const route = 'deepseek-official'
  dsUploadScope20 ??= sha256hex20(`${defaultProvidersConfig20().routes[route]!.baseURL}|${route}`)
  return dsUploadScope20
}

const isFilled = (value: unknown): boolean => typeof value === 'string' && value !== ''
const isCount = (value: unknown): boolean => Number.isSafeInteger(value) && (value as number) >= 0

export function validUploadRecord(record: unknown): record is UploadRecord {
  if (!isRecord(record)) return false
  const { scope, variantId, attachmentId, fileId, bytes, createdAt, expiresAt, formatVersion } = record
  return (
    typeof scope === 'string' &&
    /^[0-9a-f]{64}$/.test(scope) &&
    isFilled(variantId) &&
    typeof attachmentId === 'string' &&
    attachmentId.startsWith('sha256:') &&
    isFilled(fileId) &&
    isCount(bytes) &&
    Number.isSafeInteger(createdAt) &&
    Number.isSafeInteger(expiresAt) &&
    (expiresAt as number) > (createdAt as number) &&
    formatVersion === 1
  )
}

/** A picture that the provider drops within the hour counts as gone. */
export function reusableUpload(record: unknown, now: number = Date.now()): boolean {
  return validUploadRecord(record) && record.expiresAt - now > DS_FILE_REFRESH_MARGIN_MS
}

const keyOf = (scope: string, variant: string): string => `${scope}|${variant}`

/** The first upload of a picture stands: a second one, made meanwhile, is told of it. */
export async function commitUpload(
  store: UploadStore,
  record: UploadRecord,
): Promise<{ accepted: boolean; record: UploadRecord }> {
  if (!validUploadRecord(record)) throw dsErr('INVALID_REQUEST', 'The upload record is not valid.')
  const key = keyOf(record.scope, record.variantId)
  const standing = await store.get(key)
  if (standing?.fileId && standing.fileId !== record.fileId) return { accepted: false, record: standing }
  await store.put(key, record)
  return { accepted: true, record }
}

/** Removes exactly this upload, never the one that has taken its place. */
export async function removeUploads(
  store: UploadStore,
  scope: string,
  variantId: string,
  fileId: string,
): Promise<boolean> {
  const key = keyOf(scope, variantId)
  const standing = await store.get(key)
  if (!standing || String(standing.fileId) !== String(fileId)) return false
  await store.delete(key)
  return true
}

export interface UploadBackoff {
  onTimeout(): void
  onSuccess(): void
  /** Uses up one of the calls that go without an upload. */
  shouldGoInline(): boolean
  readonly inlineLeft: number
  readonly consecutiveTimeouts: number
}

/** After an upload that took too long, pictures travel in the messages for a while: 1 time, then 2, 4, 8. */
export function createUploadBackoff(): UploadBackoff {
  let inlineLeft = 0
  let consecutiveTimeouts = 0
  return {
    get inlineLeft() {
      return inlineLeft
    },
    get consecutiveTimeouts() {
      return consecutiveTimeouts
    },
    onTimeout() {
      consecutiveTimeouts += 1
      inlineLeft = 2 ** (consecutiveTimeouts - 1)
    },
    onSuccess() {
      consecutiveTimeouts = 0
      inlineLeft = 0
    },
    shouldGoInline() {
      if (inlineLeft === 0) return false
      inlineLeft -= 1
      return true
    },
  }
}

const warned = new Set<string>()

/** For whoever looks into the console, and only the first time. */
export function warnOnce(key: string, message?: string): void {
  if (warned.has(key)) return
  warned.add(key)
  safely(() => console.warn(`[Vexora] ${message || key}`), undefined)
}
