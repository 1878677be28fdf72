import { newId } from '#core/ids'
import type { Names } from '#core/project-texts'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'

/**
 * The state as records: each message, the head and the log of each chat, and each other field is one.
 * What the store holds of them is known here. So `find-changes.ts` finds by itself what has changed in this tab, and
 * `from-other-tabs.ts` brings in what another one has changed.
 */
export type Key =
  | [kind: 'field' | 'chat', name: string]
  | [kind: 'said', chat: string, message: string]
  | [kind: 'text', chat: string, sha256: string]
  | Piece

type Piece = [kind: 'log', chat: string, place: number]

/** Without a value the record is gone. */
export interface Row {
  key: Key
  value?: unknown
}

/** A message in the store. `at` puts it among the others: two tabs that add at once name different places. */
export interface Said {
  at: number
  message: Message
}

export interface Kept {
  head: unknown
  log: Map<number, unknown>
  said: Map<string, Said>
  /** The copies of its project that are stored beside it. */
  texts: Names
  /** Its messages have been read. Until then, what is missing here says nothing. */
  isWhole: boolean
}

/** Of the fields, by their stored names. */
export const keptValues = new Map<string, unknown>()
export const keptChats = new Map<string, Kept>()
/** How often each chat and each field has been seen to change since the page was loaded. */
const revisions = new Map<string, number>()
/** The chats that have to be looked at, and whether that means each of their messages. */
export const awaited = new Map<string, boolean>()

export function revisionOf(id: string): number {
  return revisions.get(id) ?? 0
}

export function noteChange(id: string): void {
  revisions.set(id, revisionOf(id) + 1)
}

/** From here on, everything counts as new. */
export function forgetKept(): void {
  for (const id of keptChats.keys()) letGoOfStandIn(state.chats[id])
  keptValues.clear()
  keptChats.clear()
  lookCloselyAt(Object.values(state.chats))
}

/** The next `changes` looks at each message of these chats. */
export function lookCloselyAt(chats: readonly Chat[]): void {
  for (const { id } of chats) awaited.set(id, true)
}

/**
 * The next `changes` looks at all chats. Where nobody has talked for long, a change of a message shows in the chat's own
 * fields; one that doesn't is found by the next close look.
 */
export function lookAtAll(): void {
  for (const { id, updated } of Object.values(state.chats)) {
    const isLively = id === state.currentChatId || updated > performance.timeOrigin
    awaited.set(id, isLively || awaited.get(id) === true)
  }
}

export function isLookedAt(): boolean {
  return awaited.size === 0
}

export function headOf({ messages, eventLog20, ...head }: Chat): object {
  return head
}

/** For messages that were written before there were ids, and for a second one with the same. */
const madeNames = new WeakMap<Message, string>()

export function nameOf(message: Message, taken: ReadonlySet<string>): string {
  const name = madeNames.get(message) ?? String(message.id20 || message.id || '')
  if (name && !taken.has(name)) return name
  const made = newId('~')
  madeNames.set(message, made)
  return made
}

/** For one that came from the store, where it has this name. */
export function keepName(message: Message, name: string): void {
  if ((message.id20 || message.id) !== name) madeNames.set(message, name)
}

/** In place of messages that have not been read yet: a chat that has some never looks like an empty one. */
const standIns = new WeakSet<Message>()

export function isStandIn(message: Message): boolean {
  return standIns.has(message)
}

export function standIn(): Message {
  const message: Message = { role: 'system', content: '', ts: 0, hidden71: true }
  standIns.add(message)
  return message
}

export function letGoOfStandIn(chat: Chat | undefined): void {
  const place = chat?.messages.findIndex(isStandIn) ?? -1
  if (place >= 0) chat!.messages.splice(place, 1)
}

export function newlyKept(): Kept {
  return { head: undefined, log: new Map(), said: new Map(), texts: new Map(), isWhole: true }
}

/** Also when it has just been deleted here, and the store is still to learn it. */
export function isKept(id: string): boolean {
  return keptChats.has(id)
}

export function isWhole(id: string): boolean {
  return keptChats.get(id)?.isWhole !== false
}
