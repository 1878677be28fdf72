import { copyOf, isSame } from '#core/copy-and-compare'
import { noteRemovals } from '#core/join-chat'
import { piecesOf } from '#core/log-pieces'
import { headWithNames, messageWithNames, type Names, textsIn } from '#core/project-texts'
import type { Chat, Message } from '#core/records'
import { fieldNames, fields, type State, state } from '#core/state'
import {
  awaited,
  headOf,
  isStandIn,
  type Kept,
  keptChats,
  keptValues,
  nameOf,
  newlyKept,
  noteChange,
  type Row,
  type Said,
} from '#core/state-as-records'
import { storedValue } from '#core/stored-text'
import { isTemporary } from '#core/temporary'
import { forgetWriters, hear, noteWriters } from '#core/whose-words'

/** A change that is to be stored. When that fails it is taken back, and found again. */
export interface Change extends Row {
  forget(): void
}

/** What has changed here, as far as it is found by then: the open chat first, and at least one. */
export function changes(until = Number.POSITIVE_INFINITY): Change[] {
  const found = [...changedFields(), ...removedChats()]
  const open = state.currentChatId ?? ''
  for (const id of awaited.has(open) ? [open, ...awaited.keys()] : awaited.keys()) {
    found.push(...changesIn(id))
    awaited.delete(id)
    if (performance.now() > until) break
  }
  return found
}

function changesIn(id: string): Change[] {
  const chat = state.chats[id]
  return chat && !isTemporary(chat) ? changedChat(chat, awaited.get(id) === true) : []
}

/** Passes over chats that are as they were. True as soon as one is not: the next `changes` begins with it. */
export function seekChange(until: number): boolean {
  for (const id of awaited.keys()) {
    const found = changesIn(id)
    for (const { forget } of found) forget()
    if (found.length > 0) return true
    awaited.delete(id)
    if (performance.now() > until) break
  }
  return false
}

function changedFields(): Change[] {
  noteWriters()
  const found = fieldNames.flatMap(changedField)
  forgetWriters()
  // That others have written some of it is stored together with it.
  return [...found, ...changedField('keptOfOthers')]
}

function changedField(name: keyof State): Change[] {
  if (name === 'chats') return []
  const stored = fields[name].stored ?? name
  const [was, value] = [keptValues.get(stored), storedValue(name)]
  if (value === undefined || (keptValues.has(stored) && isSame(was, value))) return []
  const copy = copyOf(value)
  keptValues.set(stored, copy)
  noteChange(stored)
  hear(name, copy)
  return [{ key: ['field', stored], value: copy, forget: () => void keptValues.delete(stored) }]
}

function removedChats(): Change[] {
  const found: Change[] = []
  const { chats } = state
  for (const [id, kept] of keptChats) {
    // One look for each, since there may be thousands.
    if (chats[id] && !isTemporary(chats[id]) && Object.hasOwn(chats, id)) continue
    keptChats.delete(id)
    found.push({ key: ['chat', id], forget: () => void keptChats.set(id, kept) })
  }
  return found
}

function changedChat(chat: Chat, isClose: boolean): Change[] {
  const { id } = chat
  const kept = keptChats.get(id) ?? newlyKept()
  const isAsLong = !kept.isWhole || kept.said.size === chat.messages.length
  if (!isClose && isAsLong && isSame(kept.head, headOf(chat))) return []
  keptChats.set(id, kept)
  const found = changedMessages(chat, kept)
  const head = headOf(chat)
  if (!isSame(kept.head, head)) {
    kept.head = copyOf(head)
    found.push({ key: ['chat', id], value: kept.head, forget: () => Object.assign(kept, { head: undefined }) })
  }
  const all = kept.isWhole ? [...found, ...changedLog(chat, kept)] : found
  if (all.length === 0) return all
  noteChange(id)
  return [...changedTexts(chat, kept), ...all].map((change) => ({
    ...change,
    value: storedForm(change, kept.texts),
    forget() {
      change.forget()
      // Or the next try would find nothing to store, and pass for a success.
      awaited.set(id, true)
    },
  }))
}

/** They are stored together with what names them, so that neither is ever there without the other. */
function changedTexts(chat: Chat, kept: Kept): Change[] {
  const { id } = chat
  const before = kept.texts
  const now = textsIn(chat, before)
  // What the messages name that haven't been read, nobody knows.
  kept.texts = kept.isWhole ? now : new Map([...before, ...now])
  const added = [...now].filter(([text]) => !before.has(text))
  const gone = kept.isWhole ? [...before].filter(([text]) => !now.has(text)) : []
  return [
    ...added.map(([text, name]): Change => {
      return { key: ['text', id, name], value: text, forget: () => void kept.texts.delete(text) }
    }),
    ...gone.map(([text, name]): Change => {
      return { key: ['text', id, name], forget: () => void kept.texts.set(text, name) }
    }),
  ]
}

function storedForm({ key, value }: Row, names: Names): unknown {
  if (key[0] === 'chat') return headWithNames(value, names)
  if (key[0] !== 'said' || !value) return value
  const { at, message } = value as Said
  return { at, message: messageWithNames(message, names) }
}

function changedLog({ id, eventLog20 }: Chat, { log }: Kept): Change[] {
  const pieces = piecesOf(eventLog20)
  const found: Change[] = []
  for (const place of new Set([...log.keys(), ...pieces.keys()])) {
    const [was, piece] = [log.get(place), pieces.get(place)]
    if (isSame(was, piece)) continue
    const value = copyOf(piece)
    if (piece === undefined) log.delete(place)
    else log.set(place, value)
    found.push({ key: ['log', id, place], value, forget: () => void log.set(place, was ?? null) })
  }
  return found
}

/** Two messages stand at least this far apart, so that there is always room for more between them. */
const leastGap = 0.01

function changedMessages(chat: Chat, { said, isWhole }: Kept): Change[] {
  const found: Change[] = []
  const here = new Set<string>()
  let last = 0
  let added: [string, Message][] = []
  const store = (name: string, at: number, message: Message) => {
    const row = { at, message: copyOf(message) }
    said.set(name, row)
    // Without its copy it is found to be changed again, and keeps its place.
    const forget = () => void said.set(name, { at, message: {} as Message })
    found.push({ key: ['said', chat.id, name], value: row, forget })
  }
  const place = (first: number, gap: number) => {
    for (const [index, [name, message]] of added.entries()) store(name, first + index * gap, message)
    added = []
  }
  for (const message of chat.messages) {
    if (isStandIn(message)) continue
    const name = nameOf(message, here)
    here.add(name)
    const was = said.get(name)
    const gap = was ? (was.at - last) / (added.length + 1) : 0
    if (!was || gap < leastGap) {
      added.push([name, message])
      continue
    }
    place(last + gap, gap)
    last = was.at
    if (!isSame(was.message, message)) store(name, was.at, message)
  }
  place(Math.max(last + 1, Date.now()), 1)
  const gone = isWhole ? [...said].filter(([name]) => !here.has(name)) : []
  for (const [name, row] of gone) {
    said.delete(name)
    found.push({ key: ['said', chat.id, name], forget: () => void said.set(name, row) })
  }
  noteRemovals(
    chat,
    gone.map(([, { message }]) => message),
  )
  return found
}
