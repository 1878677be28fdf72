import { copyOf, isSame } from '#core/copy-and-compare'
import { join } from '#core/join'
import { late } from '#core/late'
import { logOf } from '#core/log-pieces'
import { headWithTexts, messageWithTexts } from '#core/project-texts'
import type { StoredChat } from '#core/record-store'
import type { Chat, Message } from '#core/records'
import { dropGenerations } from '#core/running'
import { fieldNames, fields, put, type State, state } from '#core/state'
import {
  awaited,
  headOf,
  isStandIn,
  isWhole,
  type Kept,
  type Key,
  keepName,
  keptChats,
  keptValues,
  letGoOfStandIn,
  nameOf,
  newlyKept,
  noteChange,
  type Row,
  type Said,
  standIn,
} from '#core/state-as-records'
import { readChat } from '#core/stored-forms'
import { storedValue } from '#core/stored-text'
import { takeAsHeard } from '#core/whose-words'
import { isRecord, recordOf } from '#rules/record'

/** A chat whose messages are still to be read. */
export function takeHead(id: string, head: unknown): void {
  const chat = readChat(id, head)
  if (!chat) return
  chat.messages = [standIn()]
  state.chats[id] = chat
  // `readChat` has made a record of its own: only what lies deeper would be shared.
  const isFlat = !Object.values(head as object).some(isDeep)
  keptChats.set(id, { ...newlyKept(), head: isFlat ? head : copyOf(head), isWhole: false })
}

const isDeep = (member: unknown) => typeof member === 'object' && member !== null

/** What has been said there meanwhile follows what was said before. */
export function takeMessages({ id, said: rows, log, texts }: StoredChat): void {
  const [chat, kept] = [state.chats[id], keptChats.get(id)]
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
    keepName(message, name)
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
  else join(chat, { eventLog20: was }, { eventLog20: next })
}

function byName({ messages }: Chat): Map<string, Message> {
  const taken = new Map<string, Message>()
  const names = new Set<string>()
  for (const message of messages) {
    if (isStandIn(message)) continue
    const name = nameOf(message, names)
    names.add(name)
    taken.set(name, message)
  }
  return taken
}

export function fieldStoredAs(stored: string): keyof State | undefined {
  return fieldNames.find((one) => (fields[one].stored ?? one) === stored)
}

/** The value of a field, as it is stored. */
export function takeValue(stored: string, value: unknown): void {
  const name = fieldStoredAs(stored)
  if (!name || name === 'chats') return
  keptValues.set(stored, copyOf(value))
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
    const [chat, kept] = [state.chats[id], keptChats.get(id)]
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
    const texts = known.get(id) ?? new Map(Array.from(keptChats.get(id)?.texts ?? [], ([text, name]) => [name, text]))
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
    const kept = keptChats.get(id)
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
  const name = fieldStoredAs(stored)
  const was = keptValues.get(stored)
  // Each tab has a chat of its own open.
  if (!name || name === 'chats' || value === undefined || isSame(was, value)) return false
  const copy = copyOf(value)
  keptValues.set(stored, copy)
  takeAsHeard(name, copy)
  if (name === 'currentChatId') return false
  const mine: Record<string, unknown> = { value: storedValue(name) }
  join(mine, { value: was }, { value })
  put(state, name as keyof State, fields[name].read(mine.value) ?? fields[name].first())
  return true
}

function joinHead(id: string, head: unknown): boolean {
  const [chat, kept] = [state.chats[id], keptChats.get(id)]
  if (!isRecord(head)) return joinDeletion(id)
  if (kept && isSame(kept.head, head)) return false
  const was = kept?.head
  const known = kept ?? newlyKept()
  known.head = copyOf(head)
  // Deleted here, and about to be deleted there.
  if (kept && !chat) return false
  keptChats.set(id, known)
  if (chat) join(chat, was, head)
  else state.chats[id] = readChat(id, head)!
  return true
}

/** It stays where something has been said in it that the other tab couldn't know. */
function joinDeletion(id: string): boolean {
  const [chat, kept] = [state.chats[id], keptChats.get(id)]
  if (!kept) return false
  keptChats.delete(id)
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
  const [chat, kept] = [state.chats[id], keptChats.get(id)]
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
    if (own) join(own, was?.message, recordOf(message))
    // Without it here, this tab has deleted it and is about to say so.
    else if (!was) {
      keepName(message, name)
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
