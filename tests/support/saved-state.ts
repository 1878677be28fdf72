import type { Page } from 'playwright-core'
import { STORAGE } from '#core/config'
import type { Chat } from '#core/records'
import type { State } from '#core/state'
import { FORMAT_VERSION } from '#rules/records/stored-state-format'

/** These chats, the first of them open, and what else is kept, as an earlier version of the app has left them. */
export const formerState = (chats: Chat[], more: Partial<State> = {}): string =>
  JSON.stringify({
    formatVersion: FORMAT_VERSION,
    chats: Object.fromEntries(chats.map((chat) => [chat.id, chat])),
    currentChatId: chats[0]?.id ?? null,
    ...more,
  })

/** Lets the page find them when it starts for the first time. */
export async function startWith(page: Page, chats: Chat[], more: Partial<State> = {}): Promise<void> {
  await page.addInitScript(
    ([key, text]) => {
      // It runs in frames too, and those of widgets have no store.
      if (self === top && localStorage.getItem(key) === null) localStorage.setItem(key, text)
    },
    [STORAGE, formerState(chats, more)] as const,
  )
}

/** What the store of the page holds now. */
export function savedState(page: Page): Promise<State> {
  return page.evaluate(async () => {
    const ready = <T>(request: IDBRequest<T>) =>
      new Promise<T>((done, failed) => {
        request.onsuccess = () => done(request.result)
        request.onerror = () => failed(request.error)
      })
    const opening = indexedDB.open('vexora-state')
    // Whoever only looks must not make an empty store.
    opening.onupgradeneeded = () => opening.transaction!.abort()
    const database = await ready(opening).catch(() => null)
    if (!database) return { chats: {} } as State
    const records = database.transaction('records').objectStore('records')
    const [keys, values] = await Promise.all([ready(records.getAllKeys()), ready(records.getAll())])
    database.close()
    const rows = keys.map((key, place) => [...(key as string[]), values[place]])
    const chats = rows.flatMap(([kind, id, head]) => {
      if (kind !== 'chat') return []
      const said = rows.filter((row) => row[0] === 'said' && row[1] === id).map((row) => row[3])
      const messages = said.sort((one, other) => one.at - other.at).map(({ message }) => message)
      return [[id, { ...head, messages }]]
    })
    const fields = rows.flatMap(([kind, name, value]) => (kind === 'field' ? [[name, value]] : []))
    return Object.fromEntries([...fields, ['chats', Object.fromEntries(chats)]])
  })
}

/** A chat as the app keeps it: what the user and the assistant said in turn. */
export function savedChat(id: string, said: string[], more: Partial<Chat> = {}): Chat {
  const start = Date.UTC(2026, 0, 5, 9)
  const messages = said.map((content, index) => ({
    role: index % 2 ? ('assistant' as const) : ('user' as const),
    content,
    ts: start + index * 60_000,
    id20: `${id}-${index}`,
    id: `${id}-${index}`,
  }))
  return {
    id,
    title: `Chat ${id}`,
    messages,
    pinned: false,
    projectId: null,
    ephemeral: false,
    model76: null,
    channel76: 'personal',
    created: start,
    updated: start + said.length * 60_000,
    ...more,
  }
}
