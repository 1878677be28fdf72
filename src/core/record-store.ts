import { type IDBPDatabase, type IDBPTransaction, openDB, unwrap } from 'idb'
import type { Change } from '#core/find-changes'
import { newId } from '#core/ids'
import type { Key, Row, Said } from '#core/state-as-records'
import { inLine } from '#rules/in-line'
import { recordOf } from '#rules/record'
import { FORMAT_VERSION } from '#rules/records/stored-state-format'

/**
 * The store of the saved state. Beside the records stands a numbered list of what was changed, so that each tab can
 * catch up, however long it has slept.
 */
export const STORE = 'vexora-state'

/** Says which store it is: another one has taken its place when the browser has cleared it, or the user begins anew. */
export interface About {
  id: string
  formatVersion: number
  at: number
  /** What an earlier version of the app had kept is in it. */
  hasFormer?: boolean
  /** The user wanted another state in the place of the former: no tab may put that back. */
  isChosen?: true
}

interface News {
  /** Its number, which the store gives. */
  n?: number
  tab: string
  keys: Key[]
}

type Exchange = IDBPTransaction<unknown, string[], 'readwrite'>

const aboutKey = ['about']
/** A tab that has missed more than these begins anew. */
const newsKept = 5000
/** A browser that doesn't answer at all must not hold up the page for ever. */
const patience = 15_000

/** Names this page among the tabs that write. */
const tab = newId('tab')

/** Visits to the store, one after another: what is read must not be older than what was stored meanwhile. */
export const inTurn = inLine()

let database: IDBPDatabase | null = null
let bell: BroadcastChannel | null = null
let lost = () => {}

export function isOpen(): boolean {
  return database !== null
}

let opening: Promise<void> | null = null

/** Rejects where the browser has no such store, or can't open it. */
export async function openStore(): Promise<void> {
  if (database) return
  opening ??= connect().finally(() => {
    opening = null
  })
  await opening
}

async function connect(): Promise<void> {
  const connection = openDB(STORE, 1, {
    upgrade(opened) {
      opened.createObjectStore('records')
      opened.createObjectStore('news', { keyPath: 'n', autoIncrement: true })
    },
    // A later version of the app wants to change the store.
    blocking() {
      database?.close()
      lose()
    },
    // The browser has cleared it, or cut off a tab in the background.
    terminated: () => lose(),
  })
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLate = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new Error('The store does not open')), patience)
  })
  database = await Promise.race([connection, tooLate]).finally(() => clearTimeout(timer))
}

function lose(): void {
  database = null
  lost()
}

/** Rings when another tab has written, and when this one has lost its connection. */
export function whenChanged(look: () => void): void {
  lost = look
  if (typeof BroadcastChannel === 'undefined') return
  bell ??= new BroadcastChannel(STORE)
  bell.onmessage = look
}

function ring(): void {
  bell?.postMessage(tab)
}

/** A connection may have been cut without a word; the second try has a new one. */
async function begin<Mode extends 'readonly' | 'readwrite'>(mode: Mode) {
  const start = () => database!.transaction(['records', 'news'], mode)
  await openStore()
  try {
    return start()
  } catch {
    database = null
    await openStore()
    return start()
  }
}

const chatRange = (kind: 'said' | 'log' | 'text', id: string) => IDBKeyRange.bound([kind, id], [kind, id, []])
const kindRange = (kind: Key[0]) => IDBKeyRange.bound([kind], [kind, []])

export async function readAbout(): Promise<About | undefined> {
  return (await begin('readonly')).objectStore('records').get(aboutKey)
}

export interface Stored {
  about: About | undefined
  fields: [string, unknown][]
  heads: [string, unknown][]
  /** The number of the last change that is in it. */
  last: number
}

/** All but what was said, which is most of it. */
export async function readStore(): Promise<Stored> {
  const tx = await begin('readonly')
  const [records, news] = [tx.objectStore('records'), tx.objectStore('news')]
  const [about, names, values, heads, last] = await Promise.all([
    records.get(aboutKey),
    records.getAllKeys(kindRange('field')),
    records.getAll(kindRange('field')),
    // Each names its chat itself: to read thousands of keys as well would take as long again.
    records.getAll(kindRange('chat')),
    news.openKeyCursor(null, 'prev'),
  ])
  return {
    about,
    fields: names.map((key, place) => [(key as Key)[1], values[place]]),
    heads: heads.map((head) => [String(recordOf(head).id), head]),
    last: Number(last?.key ?? 0),
  }
}

export interface StoredChat {
  id: string
  said: [string, Said][]
  log: [number, unknown][]
  /** The copies of its project, by the names that its records have for them. */
  texts: [string, string][]
}

export async function readMessages(ids: readonly string[]): Promise<StoredChat[]> {
  const records = (await begin('readonly')).objectStore('records')
  return Promise.all(
    ids.map(async (id) => {
      const [said, log, text] = [chatRange('said', id), chatRange('log', id), chatRange('text', id)]
      const [names, messages, places, pieces, prints, texts] = await Promise.all([
        records.getAllKeys(said),
        records.getAll(said),
        records.getAllKeys(log),
        records.getAll(log),
        records.getAllKeys(text),
        records.getAll(text),
      ])
      const last = (key: IDBValidKey) => (key as Key)[2] as never
      return {
        id,
        said: names.map((key, place): [string, Said] => [last(key), messages[place]]),
        log: places.map((key, place): [number, unknown] => [last(key), pieces[place]]),
        texts: prints.map((key, place): [string, string] => [last(key), String(texts[place])]),
      }
    }),
  )
}

export interface Difference {
  about: About | undefined
  /** None where some of the changes are no longer listed. */
  rows: Row[] | null
  last: number
}

/**
 * One transaction for both ways: `answer` gets what other tabs have stored since, and says what this one has to store.
 * So two tabs never write the same record without knowing of each other. It is called at once, and must not wait.
 */
export async function exchange(
  since: number,
  answer: (found: Difference) => { about?: About; changes: readonly Change[] },
): Promise<{ last: number }> {
  const tx = await begin('readwrite')
  const done = tx.done
  // Whoever waits below hears of it; this keeps the browser from reporting it a second time.
  done.catch(() => undefined)
  const [records, news] = [tx.objectStore('records'), tx.objectStore('news')]
  const [about, entries]: [About | undefined, News[]] = await Promise.all([
    records.get(aboutKey),
    news.getAll(IDBKeyRange.lowerBound(since, true)),
  ])
  const isMissing = entries.length > 0 && entries[0]!.n !== since + 1
  const keys = new Map(
    entries.flatMap((entry) => (entry.tab === tab ? [] : entry.keys)).map((key) => [JSON.stringify(key), key]),
  )
  const rows = await Promise.all([...keys.values()].map(async (key) => ({ key, value: await records.get(key) })))
  const found = { about, rows: isMissing ? null : rows, last: entries.at(-1)?.n ?? since }
  let changes: readonly Change[] = []
  const work = () => {
    const next = answer(found)
    changes = next.changes
    return write(tx, next.about, changes)
  }
  try {
    const number = orAbort(tx, work)
    tx.commit()
    await done
    if (!number) return { last: found.last }
    ring()
    return { last: await number }
  } catch (error) {
    for (const { forget } of changes) forget()
    throw error
  }
}

/** What goes wrong here must leave no transaction open: everything else would wait for it. */
function orAbort<Result>(tx: Exchange, work: () => Result): Result {
  try {
    return work()
  } catch (error) {
    tx.abort()
    throw error
  }
}

/** The last words of a page that is left: nothing can be awaited any more. */
export function writeNow(changes: Change[]): void {
  if (changes.length === 0 || !database) return
  const tx = database.transaction(['records', 'news'], 'readwrite')
  tx.done.catch(() => undefined)
  void write(tx, undefined, changes)
  tx.commit()
  ring()
}

function write(tx: Exchange, about: About | undefined, changes: readonly Row[]): Promise<number> | null {
  if (about) recordsOf(tx).put(about, aboutKey)
  put(tx, changes)
  return changes.length > 0 ? tell(tx, changes) : null
}

/** Whether many writes have worked is told by the transaction alone: a promise for each would take longer than they do. */
const recordsOf = (tx: Exchange): IDBObjectStore => unwrap(tx.objectStore('records')) as IDBObjectStore

function put(tx: Exchange, changes: readonly Row[]): void {
  const records = recordsOf(tx)
  for (const { key, value } of changes) {
    if (value !== undefined) records.put(value, key)
    else records.delete(key)
    if (value !== undefined || key[0] !== 'chat') continue
    for (const kind of ['said', 'log', 'text'] as const) records.delete(chatRange(kind, key[1]))
  }
}

/**
 * Stores what a page had to say when it was left. Whatever has been written to a record since that page last looked, is
 * newer: a browser that was killed may remember last words that have long been heard.
 */
export async function addLate(rows: readonly Row[], since: number): Promise<void> {
  const tx = await begin('readwrite')
  tx.done.catch(ignore)
  const entries: News[] = await tx.objectStore('news').getAll(IDBKeyRange.lowerBound(since, true))
  const written = new Set(entries.flatMap(({ keys }) => keys).map((key) => JSON.stringify(key)))
  const isListed = entries.length === 0 || entries[0]!.n === since + 1
  const left = isListed ? rows.filter(({ key }) => !written.has(JSON.stringify(key))) : []
  put(tx, left)
  if (left.length > 0) void tell(tx, left, '')
  tx.commit()
  await tx.done
  if (left.length > 0) ring()
}

const ignore = () => undefined

function tell(tx: Exchange, changes: readonly Row[], by = tab): Promise<number> {
  const number = tx.objectStore('news').add({ tab: by, keys: changes.map(({ key }) => key) }) as Promise<number>
  number.then((n) => (n % 100 === 0 ? trim(n) : undefined)).catch(ignore)
  return number
}

async function trim(last: number): Promise<void> {
  await database?.delete('news', IDBKeyRange.upperBound(last - newsKept)).catch(() => undefined)
}

/**
 * Puts other records in the place of all. Where `rows` answers null, the store stays as it is. They are on their way when
 * this answers, and `done` tells when they are there.
 */
export async function replaceStore(
  about: About,
  rows: (former: About | undefined) => readonly Row[] | null,
): Promise<{ done: Promise<void> } | null> {
  const tx = await begin('readwrite')
  tx.done.catch(ignore)
  const former = await tx.objectStore('records').get(aboutKey)
  const next = orAbort(tx, () => rows(former))
  if (next) {
    recordsOf(tx).clear()
    recordsOf(tx).put(about, aboutKey)
    put(tx, next)
    // The other tabs see that the store is another one, and need not know what is in it.
    void tell(tx, [])
  }
  tx.commit()
  return next && { done: tx.done.then(ring) }
}

/** What was last written under a name of the key-value store: nothing where it was removed. */
export interface Write {
  name: string
  text: string | null
  at: number
}

export async function readWrites(): Promise<Write[]> {
  return (await begin('readonly')).objectStore('records').getAll(IDBKeyRange.bound(['write'], ['write', []]))
}

export async function keepWrite(write: Write): Promise<void> {
  const tx = await begin('readwrite')
  recordsOf(tx).put(write, ['write', write.name])
  tx.commit()
  await tx.done
}

export async function dropWrite({ name }: Write): Promise<void> {
  await (await begin('readwrite')).objectStore('records').delete(['write', name])
}

/** It isn't deleted, since that would wait for each tab that has it open. Other tabs begin anew as well. */
export async function emptyStore(): Promise<void> {
  if (database) await (await replaceStore(newAbout({ isChosen: true }), () => []))?.done
}

export function newAbout(more: Partial<About> = {}): About {
  return { id: newId('state'), formatVersion: FORMAT_VERSION, at: Date.now(), ...more }
}
