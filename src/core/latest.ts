import { type IDBPDatabase, openDB } from 'idb'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { stringify } from '#core/stored-text'

/**
 * The key-value store reaches the disk minutes late, the indexed one at once. So the chats that were changed last lie
 * here too, each with the number of the write that it belongs to: after a crash the saved text may lack that write.
 */
interface Latest {
  id: string
  tab: string
  write: number
  at: number
  text: string
}

const name = 'vexora-latest'
const stores = 'chats'
/** By then the browser has long written the text to the disk. */
const keptMs = 3_600_000

let database: IDBPDatabase | null = null
let found: Latest[] = []
let marks = new Map<string, string>()

/** Before the state is loaded, which can't wait. */
export async function readLatest(): Promise<void> {
  const read = async () => {
    const opened = await open()
    found = await opened.getAll(stores)
    for (const { id, at } of found) if (at < Date.now() - keptMs) await opened.delete(stores, id)
  }
  await guard('Looking for chats that a crash has cut off', read, undefined)
}

/** The chats that a saved text lacks, by what it includes of each tab's writes. */
export function latestBeyond(included: Record<string, number>): Record<string, unknown> {
  const lacking = found.filter(({ tab, write, at }) => write > (included[tab] ?? 0) && at > Date.now() - keptMs)
  found = []
  return Object.fromEntries(lacking.map(({ id, text }) => [id, JSON.parse(text)]))
}

/** From here on, what differs has changed. */
export function noteLatest(chats: Record<string, Chat>): void {
  marks = new Map(Object.values(chats).map((chat) => [chat.id, markOf(chat)]))
}

export function keepLatest(chats: Record<string, Chat>, tab: string, write: number): void {
  if (!database) return
  for (const chat of Object.values(chats)) {
    const mark = markOf(chat)
    if (chat.ephemeral || marks.get(chat.id) === mark) continue
    marks.set(chat.id, mark)
    const row: Latest = { id: chat.id, tab, write, at: Date.now(), text: stringify(chat) }
    const put = async () => void (await database?.put(stores, row))
    void guard('Keeping a chat safe from a crash', put, undefined)
  }
}

/** Another state takes the place of the saved one. */
export function dropLatest(): void {
  void guard('Dropping the latest chats', async () => void (await database?.clear(stores)), undefined)
}

function markOf({ updated, messages }: Chat): string {
  const last = messages.at(-1)
  return [updated, messages.length, last?.content?.length, last?.sendState20].join()
}

async function open(): Promise<IDBPDatabase> {
  database = await openDB(name, 1, {
    upgrade: (opened) => void opened.createObjectStore(stores, { keyPath: 'id' }),
    // A reset deletes it.
    blocking: () => {
      database?.close()
      database = null
    },
    terminated: () => {
      database = null
    },
  })
  return database
}
