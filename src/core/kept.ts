import { newId } from '#core/ids'
import { join } from '#core/join'
import { noteRemovals } from '#core/join-chat'
import { late } from '#core/late'
import { logOf, piecesOf } from '#core/log-pieces'
import {
  headWithNames,
  headWithTexts,
  messageWithNames,
  messageWithTexts,
  type Names,
  textsIn,
} from '#core/project-texts'
import type { StoredChat } from '#core/record-store'
import type { Chat, Message } from '#core/records'
import { dropGenerations } from '#core/running'
import { copyOf, isSame } from '#core/same'
import { fieldNames, fields, put, type State, state } from '#core/state'
import { readChat } from '#core/stored-forms'
import { storedValue } from '#core/stored-text'
import { isRecord, recordOf } from '#rules/record'

/**
 * The state as records: each message, the head and the log of each chat, and each other field is one. This file knows
 * what the store holds of them, so that it finds what has changed here by itself, and brings in what has changed there.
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

/** A change that is to be stored. When that fails it is taken back, and found again. */
export interface Change extends Row {
  forget(): void
}

/** A message in the store. `at` puts it among the others: two tabs that add at once name different places. */
export interface Said {
  at: number
  message: Message
}

interface Kept {
  head: unknown
  log: Map<number, unknown>
  said: Map<string, Said>
  /** The copies of its project that are stored beside it. */
  texts: Names
  /** Its messages have been read. Until then, what is missing here says nothing. */
  isWhole: boolean
}

const values = new Map<string, unknown>()
const chats = new Map<string, Kept>()
/** How often each chat and each field has been seen to change since the page was loaded. */
const revisions = new Map<string, number>()
/** The chats that have to be looked at, and whether that means each of their messages. */
const awaited = new Map<string, boolean>()

export function revisionOf(id: string): number {
  return revisions.get(id) ?? 0
}

function noteChange(id: string): void {
  revisions.set(id, revisionOf(id) + 1)
}

/** From here on, everything counts as new. */
export function forgetKept(): void {
  for (const id of chats.keys()) letGoOfStandIn(state.chats[id])
  values.clear()
  chats.clear()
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
  return chat && !chat.ephemeral ? changedChat(chat, awaited.get(id) === true) : []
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
  return fieldNames.flatMap((name) => {
    if (name === 'chats') return []
    const stored = fields[name].stored ?? name
    const [was, value] = [values.get(stored), storedValue(name)]
    if (value === undefined || (values.has(stored) && isSame(was, value))) return []
    const copy = copyOf(value)
    values.set(stored, copy)
    noteChange(stored)
    return { key: ['field', stored], value: copy, forget: () => void values.delete(stored) }
  })
}

function removedChats(): Change[] {
  const found: Change[] = []
  for (const [id, kept] of chats) {
    if (Object.hasOwn(state.chats, id) && !state.chats[id]!.ephemeral) continue
    chats.delete(id)
    found.push({ key: ['chat', id], forget: () => void chats.set(id, kept) })
  }
  return found
}

function changedChat(chat: Chat, isClose: boolean): Change[] {
  const { id } = chat
  const kept = chats.get(id) ?? newlyKept()
  const isAsLong = !kept.isWhole || kept.said.size === chat.messages.length
  if (!isClose && isAsLong && isSame(kept.head, headOf(chat))) return []
  chats.set(id, kept)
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

function headOf({ messages, eventLog20, ...head }: Chat): object {
  return head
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
    if (standIns.has(message)) continue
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

/** For messages that were written before there were ids, and for a second one with the same. */
const madeNames = new WeakMap<Message, string>()

function nameOf(message: Message, taken: ReadonlySet<string>): string {
  const name = madeNames.get(message) ?? String(message.id20 || message.id || '')
  if (name && !taken.has(name)) return name
  const made = newId('~')
  madeNames.set(message, made)
  return made
}

/** In place of messages that have not been read yet: a chat that has some never looks like an empty one. */
const standIns = new WeakSet<Message>()

function standIn(): Message {
  const message: Message = { role: 'system', content: '', ts: 0, hidden71: true }
  standIns.add(message)
  return message
}

function letGoOfStandIn(chat: Chat | undefined): void {
  const place = chat?.messages.findIndex((message) => standIns.has(message)) ?? -1
  if (place >= 0) chat!.messages.splice(place, 1)
}

function newlyKept(): Kept {
  return { head: undefined, log: new Map(), said: new Map(), texts: new Map(), isWhole: true }
}

/** Also when it has just been deleted here, and the store is still to learn it. */
export function isKept(id: string): boolean {
  return chats.has(id)
}

export function isWhole(id: string): boolean {
  return chats.get(id)?.isWhole !== false
}

/** A chat whose messages are still to be read. */
export function takeHead(id: string, head: unknown): void {
  const chat = readChat(id, head)
  if (!chat) return
  chat.messages = [standIn()]
  state.chats[id] = chat
  // `readChat` has made a record of its own: only what lies deeper would be shared.
  const isFlat = !Object.values(head as object).some(isDeep)
  chats.set(id, { ...newlyKept(), head: isFlat ? head : copyOf(head), isWhole: false })
}

const isDeep = (member: unknown) => typeof member === 'object' && member !== null

/** What has been said there meanwhile follows what was said before. */
export function takeMessages({ id, said: rows, log, texts }: StoredChat): void {
  const [chat, kept] = [state.chats[id], chats.get(id)]
  if (!chat || !kept || kept.isWhole) return
  letGoOfStandIn(chat)
  const known = new Map(texts)
  const { buildJob: job } = headWithTexts<Partial<Chat>>(headOf(chat), known)
  // Whoever works on the build already goes on with the same record.
  if (job && chat.buildJob) Object.assign(chat.buildJob, job)
  kept.head = headWithTexts(kept.head, known)
  kept.texts = new Map([...kept.texts, ...texts.map(([name, text]): [string, string] => [text, name])])
  const added = byName(chat)
  const messages = inOrder(rows).map(([name, { at, message: stored }]) => {
    const message = messageWithTexts(stored, known)
    kept.said.set(name, { at, message: copyOf(message) })
    if ((message.id20 || message.id) !== name) madeNames.set(message, name)
    const own = added.get(name)
    added.delete(name)
    return own ?? message
  })
  chat.messages.splice(0, chat.messages.length, ...messages, ...added.values())
  kept.isWhole = true
  takeLog(chat, kept, log)
  if (added.size > 0) awaited.set(id, true)
}

export function inOrder(rows: readonly [string, Said][]): [string, Said][] {
  return rows
    .filter(([, row]) => isRecord(row?.message))
    .sort(([one, { at }], [other, { at: next }]) => inTime([at, one], [next, other]))
}

function takeLog(chat: Chat, { log }: Kept, pieces: [number, unknown][]): void {
  const was = logOf(log)
  for (const [place, piece] of pieces) {
    if (piece === undefined) log.delete(place)
    else log.set(place, copyOf(piece))
  }
  const next = copyOf(logOf(log))
  if (isSame(was, chat.eventLog20)) Object.assign(chat, next && { eventLog20: next })
  else join(chat as unknown as Record<string, unknown>, { eventLog20: was }, { eventLog20: next })
}

function byName({ messages }: Chat): Map<string, Message> {
  const taken = new Map<string, Message>()
  const names = new Set<string>()
  for (const message of messages) {
    if (standIns.has(message)) continue
    const name = nameOf(message, names)
    names.add(name)
    taken.set(name, message)
  }
  return taken
}

/** The value of a field, as it is stored. */
export function takeValue(stored: string, value: unknown): void {
  const name = fieldNames.find((one) => (fields[one].stored ?? one) === stored)
  if (!name || name === 'chats') return
  values.set(stored, copyOf(value))
  const read = fields[name].read(value)
  if (read !== undefined) put(state, name, read)
}

/**
 * Brings in what another tab has stored. What only one of the tabs has changed stands; where both have changed the same
 * thing, this tab's value does. Answers the ids of the chats and the names of the fields that have changed.
 */
export function takeIn(rows: readonly Row[]): Set<string> {
  const changed = new Set<string>()
  const readable = withTexts(rows)
  const of = (kind: Key[0]) => readable.filter(({ key }) => key[0] === kind)
  for (const { key, value } of of('field')) if (joinField(key[1], value)) changed.add(key[1])
  for (const { key, value } of of('chat')) if (joinHead(key[1], value)) changed.add(key[1])
  for (const [id, messages] of byChat(of('said'))) if (joinMessages(id, messages)) changed.add(id)
  for (const [id, pieces] of byChat(of('log'))) {
    const [chat, kept] = [state.chats[id], chats.get(id)]
    const read = pieces.map(({ key, value }): [number, unknown] => [Number(key[2]), value])
    if (chat && kept?.isWhole) takeLog(chat, kept, read)
  }
  for (const id of changed) noteChange(id)
  return changed
}

/** What another tab has stored, with the texts that it only names. A chat that hasn't been read yet goes on naming them. */
function withTexts(rows: readonly Row[]): Row[] {
  const told = byChat(rows.filter(({ key }) => key[0] === 'text'))
  const known = new Map<string, Map<string, string>>()
  const textsOf = (id: string) => {
    const texts = known.get(id) ?? new Map(Array.from(chats.get(id)?.texts ?? [], ([text, name]) => [name, text]))
    known.set(id, texts)
    return texts
  }
  for (const [id, texts] of told) {
    for (const { key, value } of texts) if (typeof value === 'string') textsOf(id).set(String(key[2]), value)
  }
  const read = rows.map((row) => {
    const { key, value } = row
    if (!value || !isWhole(key[1])) return row
    if (key[0] === 'chat') return { key, value: headWithTexts(value, textsOf(key[1])) }
    if (key[0] !== 'said') return row
    const { at, message } = value as Said
    return { key, value: { at, message: messageWithTexts(message, textsOf(key[1])) } }
  })
  for (const [id, texts] of told) {
    const kept = chats.get(id)
    for (const { key, value } of kept ? texts : []) {
      const name = String(key[2])
      if (typeof value === 'string') kept!.texts.set(value, name)
      else for (const [text, one] of kept!.texts) if (one === name) kept!.texts.delete(text)
    }
  }
  return read
}

function byChat(rows: readonly Row[]): Map<string, Row[]> {
  const chats = new Map<string, Row[]>()
  for (const row of rows) {
    const id = row.key[1]
    if (!chats.get(id)?.push(row)) chats.set(id, [row])
  }
  return chats
}

function joinField(stored: string, value: unknown): boolean {
  const name = fieldNames.find((one) => (fields[one].stored ?? one) === stored)
  const was = values.get(stored)
  // Each tab has a chat of its own open.
  if (!name || name === 'chats' || value === undefined || isSame(was, value)) return false
  values.set(stored, copyOf(value))
  if (name === 'currentChatId') return false
  const mine: Record<string, unknown> = { value: storedValue(name) }
  join(mine, { value: was }, { value })
  put(state, name as keyof State, fields[name].read(mine.value) ?? fields[name].first())
  return true
}

function joinHead(id: string, head: unknown): boolean {
  const [chat, kept] = [state.chats[id], chats.get(id)]
  if (!isRecord(head)) return joinDeletion(id)
  if (kept && isSame(kept.head, head)) return false
  const was = kept?.head
  const known = kept ?? newlyKept()
  known.head = copyOf(head)
  // Deleted here, and about to be deleted there.
  if (kept && !chat) return false
  chats.set(id, known)
  if (chat) join(chat as unknown as Record<string, unknown>, was, head)
  else state.chats[id] = readChat(id, head)!
  return true
}

/** It stays where something has been said in it that the other tab couldn't know. */
function joinDeletion(id: string): boolean {
  const [chat, kept] = [state.chats[id], chats.get(id)]
  if (!kept) return false
  chats.delete(id)
  if (!chat) return false
  letGoOfStandIn(chat)
  awaited.set(id, true)
  if ([...byName(chat).keys()].some((name) => !kept.said.has(name))) return false
  dropGenerations(id)
  late.buildStop?.(id)
  delete state.chats[id]
  if (state.currentChatId === id) state.currentChatId = null
  return true
}

function joinMessages(id: string, rows: Row[]): boolean {
  const [chat, kept] = [state.chats[id], chats.get(id)]
  if (!kept) return false
  if (!chat) {
    // Deleted here, while something was said in it there: it stays.
    if (rows.every(({ key, value }) => !value || kept.said.has(String(key[2])))) return false
    takeHead(id, kept.head)
    return true
  }
  if (!kept.isWhole) return true
  const here = byName(chat)
  let isChanged = false
  for (const { key, value } of rows) {
    const name = String(key[2])
    const [was, own, row] = [kept.said.get(name), here.get(name), value as Said | undefined]
    if (row && was && was.at === row.at && isSame(was.message, row.message)) continue
    isChanged = true
    if (!row) {
      kept.said.delete(name)
      if (own) chat.messages.splice(chat.messages.indexOf(own), 1)
      continue
    }
    const { at, message } = row
    kept.said.set(name, { at, message: copyOf(message) })
    if (own) join(own as unknown as Record<string, unknown>, was?.message, recordOf(message))
    // Without it here, this tab has deleted it and is about to say so.
    else if (!was) {
      if ((message.id20 || message.id) !== name) madeNames.set(message, name)
      here.set(name, message)
      chat.messages.splice(placeFor(chat, kept, here, [at, name]), 0, message)
    }
  }
  return isChanged
}

/** Behind all that was stored before it, and before what is still to be stored. */
function placeFor({ messages }: Chat, { said }: Kept, here: Map<string, Message>, own: [number, string]): number {
  const names = new Map([...here].map(([name, message]) => [message, name]))
  const isBefore = (message: Message) => {
    const name = names.get(message) ?? ''
    const row = said.get(name)
    return row !== undefined && inTime([row.at, name], own) < 0
  }
  return messages.findLastIndex(isBefore) + 1
}

/** Two tabs may have spoken at the same moment, and both have to put it in the same order. */
function inTime([at, name]: [number, string], [otherAt, other]: [number, string]): number {
  return at - otherAt || (name < other ? -1 : 1)
}
