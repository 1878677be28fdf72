import { type IDBPDatabase, type IDBPObjectStore, openDB } from 'idb'
import { guard } from '#core/guard'
import { blobOf } from '#files/data-url'
import { inLines } from '#rules/in-line'
import { isRecord } from '#rules/record'

/**
 * The whole text of each attached file, for as long as a message refers to it. It lies apart from the chats, which stay
 * small however large the files are, and in pieces, so that no single value is.
 */
const databaseName = 'vexora-files-v1'
const storeName = 'files'
const pieceLength = 262_144

/** What is known of a stored text besides the text itself. */
interface Description {
  name: string
  type: string
  /** Of the file as it was attached, in bytes. */
  size: number
  status: string
  readStatus: string
  pageCount: number
  memberCount: number
  partial: boolean
  contentLength: number
  /** How many refer to it. With the last of them it goes. */
  refs: number
}

export interface StoredText extends Description {
  text: string
}

interface Meta extends Description {
  attachmentId: string
  chunks: number
  ts: number
}

export interface ListedFile extends Meta {
  id: string
  /** The file itself is there, and not only what was read of it. */
  isWhole: boolean
}

type Files = IDBPObjectStore<unknown, [typeof storeName], typeof storeName, 'readwrite'>
type ReadOnlyFiles = IDBPObjectStore<unknown, [typeof storeName], typeof storeName, 'readonly'>

/** Answers for as long as the page lives, also where nothing could be stored. */
const memory = new Map<string, StoredText>()
const inLineOf = inLines()

/** None of these throws: what can't be had or stored is null, 0 or false. */
export const fileStore20 = {
  put,
  keepForNow,
  get,
  ensure: get,
  cacheHas,
  holdSame,
  addRef,
  releaseRef,
  remove: releaseRef,
  listAll,
  pruneOrphans20,
  clearAll,
  keepFile,
  fileOf,
}

type Given = { text: string; [field: string]: unknown }

/** True when it is stored for good. Who stores a text again keeps the count of those that refer to it. */
function put(id: string, given: Given): Promise<boolean> {
  return inLineOf(id, () => {
    const record = keepForNow(id, given)
    return change(`Storing the text of a file`, false, async (files) => {
      const stored = metaOf(await files.get(metaKey(id)))
      if (stored) record.refs = stored.refs
      const { text, ...described } = record
      await files.delete(piecesOf(id))
      const chunks = Math.ceil(text.length / pieceLength)
      // One after another: all at once would hold up the page.
      for (let place = 0; place < chunks; place += 1) {
        await files.put(text.slice(place * pieceLength, (place + 1) * pieceLength), pieceKey(id, place))
      }
      await files.put({ ...described, attachmentId: id, chunks, ts: Date.now() } satisfies Meta, metaKey(id))
      return true
    })
  })
}

/** Until the page is closed, and nowhere else. */
function keepForNow(id: string, { text, ...given }: Given): StoredText {
  const refs = memory.get(id)?.refs ?? 1
  const record = { ...describe({ status: 'read', ...given }), text, contentLength: text.length, refs }
  memory.set(id, record)
  return record
}

function cacheHas(id: string): boolean {
  return memory.has(id)
}

/** Whether both say the same, as far as that is known without looking. */
function holdSame(id: string, other: string): boolean {
  return id === other || (memory.has(id) && memory.get(id)!.text === memory.get(other)?.text)
}

/** A text with a hole counts as gone: a shorter one would pass for the whole. */
async function get(id: string): Promise<StoredText | null> {
  const known = memory.get(id)
  if (known) return known
  return look('Reading the text of a file', null, async (files) => {
    const meta = metaOf(await files.get(metaKey(id)))
    if (!meta) return null
    const keys = Array.from({ length: meta.chunks }, (_, place) => pieceKey(id, place))
    const pieces = await Promise.all(keys.map((key) => files.get(key)))
    const text = pieces.join('')
    if (!pieces.every((piece) => typeof piece === 'string') || text.length !== meta.contentLength) return null
    const record = { ...describe(meta), text }
    memory.set(id, record)
    return record
  })
}

/** How many refer to it now. Null when nothing is stored under this name. */
function addRef(id: string): Promise<number | null> {
  return count(id, 1)
}

/** How many are left. */
function releaseRef(id: string): Promise<number | null> {
  return count(id, -1)
}

function count(id: string, step: 1 | -1): Promise<number | null> {
  return inLineOf(id, async () => {
    const refs = await change<number | null>('Counting who refers to a file', null, async (files) => {
      const meta = metaOf(await files.get(metaKey(id)))
      if (!meta) return step > 0 ? null : 0
      const refs = Math.max(0, meta.refs + step)
      if (refs > 0) await files.put({ ...meta, refs }, metaKey(id))
      else await removeIn(files, id)
      return refs
    })
    const known = memory.get(id)
    if (refs) Object.assign(known ?? {}, { refs })
    else if (step < 0) forget(id)
    return step < 0 ? (refs ?? 0) : refs
  })
}

const kept = new Map<string, Blob>()

function forget(id: string): void {
  memory.delete(id)
  kept.delete(id)
}

/**
 * Keeps the file itself beside its text, for the kinds that can be changed later with their form. With the text it goes.
 */
async function keepFile(id: string, file: Blob, forGood: boolean): Promise<boolean> {
  kept.set(id, file)
  if (!forGood) return false
  const bytes = new Uint8Array(await file.arrayBuffer())
  return inLineOf(id, () =>
    change('Storing a file', false, async (store) => {
      await store.put(bytes, fileKey(id))
      return true
    }),
  )
}

async function fileOf(id: string): Promise<Blob | null> {
  const known = kept.get(id)
  if (known) return known
  const bytes = await look('Reading a stored file', undefined, (store) => store.get(fileKey(id)))
  if (bytes instanceof Uint8Array) return new Blob([bytes as BlobPart])
  // A PDF that was made here is stored as a text.
  const written = id.startsWith('pdf76:') ? await get(id) : null
  return written ? blobOf(`data:application/pdf;base64,${written.text}`) : null
}

/** Without their texts. */
function listAll(): Promise<ListedFile[]> {
  return look('Listing the stored files', [], async (files) => {
    const [metas, keys] = await Promise.all([files.getAll(allMetas()), files.getAllKeys()])
    const there = new Set(keys)
    return metas.flatMap((found) => {
      const meta = metaOf(found)
      const id = meta?.attachmentId ?? ''
      return meta ? [{ ...meta, id, isWhole: kept.has(id) || there.has(fileKey(id)) }] : []
    })
  })
}

/** What was stored lately may belong to a message that is still being written, perhaps in another tab. */
const settledMs = 3_600_000

/** Deletes every text that is not in the list. Says how many. */
async function pruneOrphans20(keep: readonly string[]): Promise<number> {
  const kept = new Set(keep)
  let pruned = 0
  for (const { id, ts } of await listAll()) {
    if (kept.has(id) || ts > Date.now() - settledMs) continue
    const remove = () => change('Deleting a file that nobody refers to', false, (files) => removeIn(files, id))
    if (await inLineOf(id, remove)) pruned += 1
    forget(id)
  }
  return pruned
}

function clearAll(): Promise<boolean> {
  memory.clear()
  kept.clear()
  return change('Deleting all stored files', false, async (files) => {
    await files.clear()
    return true
  })
}

/** These stand together, since all of them are read at once. */
const metaKey = (id: string) => `meta:${id}`
const allMetas = () => IDBKeyRange.bound('meta:', 'meta;', false, true)
const fileKey = (id: string) => `${id}:file`
const pieceKey = (id: string, place: number) => `${id}:chunk:${place}`

/** A colon comes right after the digits. */
function piecesOf(id: string): IDBKeyRange {
  return IDBKeyRange.bound(`${id}:chunk:`, `${id}:chunk::`)
}

async function removeIn(files: Files, id: string): Promise<true> {
  await Promise.all([files.delete(metaKey(id)), files.delete(piecesOf(id)), files.delete(fileKey(id))])
  return true
}

function metaOf(found: unknown): Meta | null {
  if (!isRecord(found)) return null
  const { attachmentId, chunks, ts } = found
  return { ...describe(found), attachmentId: String(attachmentId), chunks: Number(chunks) || 0, ts: Number(ts) || 0 }
}

function describe(found: { [Field in keyof Description]?: unknown }): Description {
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const number = (value: unknown) => (typeof value === 'number' ? value : 0)
  return {
    name: text(found.name),
    type: text(found.type),
    size: number(found.size),
    status: text(found.status) || 'read',
    readStatus: text(found.readStatus),
    pageCount: number(found.pageCount),
    memberCount: number(found.memberCount),
    partial: found.partial === true,
    contentLength: number(found.contentLength),
    refs: typeof found.refs === 'number' ? found.refs : 1,
  }
}

/** All of the work is stored, or nothing of it. */
function change<Result>(tried: string, otherwise: Result, work: (files: Files) => Promise<Result>): Promise<Result> {
  return visit(tried, otherwise, async (database) => {
    const exchange = database.transaction(storeName, 'readwrite')
    const settled = exchange.done.catch((error: unknown) => ({ error }))
    try {
      const result = await work(exchange.store)
      const failed = await settled
      if (failed) throw failed.error
      return result
    } catch (error) {
      guard('Undoing a half-done change', () => exchange.abort(), undefined)
      throw error
    }
  })
}

function look<Result>(tried: string, otherwise: Result, work: (files: ReadOnlyFiles) => Promise<Result>) {
  return visit(tried, otherwise, (database) => work(database.transaction(storeName).store))
}

async function visit<Result>(tried: string, otherwise: Result, work: (database: IDBPDatabase) => Promise<Result>) {
  const database = await openDatabase()
  return database ? guard(tried, () => work(database), otherwise) : otherwise
}

let opening: Promise<IDBPDatabase | null> | null = null

/** A failure is forgotten, so that the next one who asks tries again. */
async function openDatabase(): Promise<IDBPDatabase | null> {
  opening ??= open()
  const database = await opening
  if (!database) opening = null
  return database
}

async function open(): Promise<IDBPDatabase | null> {
  const close = () => {
    opening = null
  }
  const opened = () =>
    openDB(databaseName, 2, {
      async upgrade(database, before, _now, change) {
        if (before === 0) return void database.createObjectStore(storeName)
        const files = change.objectStore(storeName)
        for (const key of await files.getAllKeys()) {
          const [, id] = /^(.*):meta$/.exec(String(key)) ?? []
          if (id === undefined) continue
          await files.put(await files.get(key), metaKey(id))
          await files.delete(key)
        }
      },
      // A reset deletes it, which waits for all who have it open.
      blocking(_now, _next, event) {
        ;(event.target as IDBDatabase).close()
        close()
      },
      terminated: close,
    })
  return guard<IDBPDatabase | null>('Opening the file store', opened, null)
}
