import { inOrder, takeMessages } from '#core/from-other-tabs'
import { logOf } from '#core/log-pieces'
import { headWithTexts, messageWithTexts } from '#core/project-texts'
import { inTurn, readMessages, readStore, type StoredChat } from '#core/record-store'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isWhole } from '#core/state-as-records'
import { recordOf } from '#rules/record'

/**
 * Of many chats only the heads are read at the start, then what was said in the open one and in the latest; the others
 * follow behind, as far as there is room. Until then a chat holds one hidden message in place of its own. Whoever needs
 * what was said in a chat that isn't open waits for `wholeChat`, and whoever needs all of them for `allChats`.
 */
const atOnce = 10
/** In characters: read before the page shows anything, and only where there are few chats. */
const atTheStart = 100_000
const few = 50
/** In characters: how much the page holds without having been asked for it. */
const unasked = 20_000_000

type Heard = (chats: readonly Chat[]) => void

const heard: Heard[] = []

/** For what has to be settled in each chat once it is known what was said there. */
export function whenRead(settle: Heard): void {
  heard.push(settle)
}

export async function wholeChat(id: string): Promise<Chat | undefined> {
  if (!isWhole(id)) await read([id])
  return state.chats[id]
}

export function areAllWhole(): boolean {
  return Object.keys(state.chats).every(isWhole)
}

/** To look at, not to change: a chat that the page has no other reason to hold is not kept. */
export async function chatToRead(id: string): Promise<Chat | undefined> {
  const chat = state.chats[id]
  if (!chat || isWhole(id)) return chat
  const [found] = await inTurn(() => readMessages([id]))
  return { ...headWithTexts(chat, new Map(found!.texts)), ...storedParts(found!) }
}

export async function allChats(): Promise<void> {
  for (let next = latest(atOnce); next.length > 0; next = latest(atOnce)) await read(next)
}

/** Everything as it lies there, for a copy of what this version of the app can't use. */
export async function readWhole(): Promise<Record<string, unknown>> {
  const { about, fields, heads } = await readStore()
  const said = await readMessages(heads.map(([id]) => id))
  const chats = heads.map(([id, head], place) => {
    const stored = said[place]!
    return [id, { ...recordOf(headWithTexts(head, new Map(stored.texts))), ...storedParts(stored) }]
  })
  return { formatVersion: about?.formatVersion, ...Object.fromEntries(fields), chats: Object.fromEntries(chats) }
}

function storedParts({ said, log, texts }: StoredChat): Pick<Chat, 'messages'> {
  const known = new Map(texts)
  const messages = inOrder(said).map(([, { message }]) => messageWithTexts(message, known))
  return Object.assign({ messages }, { eventLog20: logOf(new Map(log)) })
}

/** What the page needs to show itself: `first` are chats that must be there. */
export async function readFirst(first: readonly string[]): Promise<void> {
  await read(first.filter((id) => !isWhole(id)))
  if (Object.keys(state.chats).length <= few) await readUpTo(atTheStart)
}

/** The rest, a few at a time, so that the page stays quick. */
export async function readOn(): Promise<void> {
  await readUpTo(unasked, () => new Promise((next) => setTimeout(next, 20)))
}

let held = 0

async function readUpTo(most: number, pause = async () => {}): Promise<void> {
  for (let next = latest(atOnce); next.length > 0 && held < most; next = latest(atOnce)) {
    await read(next)
    await pause()
  }
}

function latest(count: number): string[] {
  return Object.values(state.chats)
    .filter(({ id }) => !isWhole(id))
    .sort((one, other) => other.updated - one.updated)
    .slice(0, count)
    .map(({ id }) => id)
}

async function read(ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return
  await inTurn(async () => {
    const found = await readMessages(ids.filter((id) => !isWhole(id)))
    for (const chat of found) {
      takeMessages(chat)
      held += chat.said.reduce((sum, [, { message }]) => sum + (message?.content?.length ?? 0), 0)
    }
    const chats = found.flatMap(({ id }) => state.chats[id] ?? [])
    for (const settle of heard) settle(chats)
  })
}
