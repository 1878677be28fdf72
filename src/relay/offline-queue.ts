import { deviceList } from '#core/device-list'
import { readDevice, removeDevice } from '#core/device-store'
import { newId } from '#core/ids'
import { shape } from '#core/readers'
import type { Chat, Message } from '#core/records'
import { isOfTemporary } from '#core/temporary'

/** A message written without a connection. Its bubble carries the entry's id; texts may be equal. */
export interface QueueEntry {
  id: string
  text: string
  chatId: string | null
  ts: number
}

/** Shared by all tabs, oldest first. */
const stored = deviceList('vexora-queued:', readEntry, (one, other) => one.ts - other.ts)
/** Where earlier versions kept them, all in one list. */
const former = 'vexora_offline_queue_v1'
/** What a temporary chat holds leaves nothing on the device. */
let temporary: QueueEntry[] = []

export function _readQueue(): QueueEntry[] {
  takeOverFormer()
  return [...stored.all(), ...temporary]
}

/** Null when the store refused the entry: then nothing may claim to be waiting. */
export function queueMessage(text: string, chatId: string | null): QueueEntry | null {
  const entry: QueueEntry = { id: newId('q_'), text, chatId, ts: nextTime() }
  if (chatId && isOfTemporary(chatId)) {
    temporary.push(entry)
    return entry
  }
  return stored.put(entry) ? entry : null
}

export function isQueued(id: string | undefined): boolean {
  return _readQueue().some((entry) => entry.id === id)
}

/** It keeps its place among the others. False when it no longer waits, or the store refused the change. */
export function rewordQueued(id: string, text: string): boolean {
  const entry = _readQueue().find((one) => one.id === id)
  if (!entry) return false
  const changed = { ...entry, text }
  if (!temporary.includes(entry)) return stored.put(changed)
  temporary = temporary.map((one) => (one === entry ? changed : one))
  return true
}

export function removeQueued20(id: string): boolean {
  return drop((entry) => entry.id === id)
}

/** A message that is deleted or reworded must not be sent later as it was. It still stands in its chat. */
export function forgetUnsent(chat: Chat, message: Message): void {
  if (message.queueId20) removeQueued20(message.queueId20)
  delete message.queueId20
  delete message.sendState20
  if (chat.queuedTurns70) chat.queuedTurns70 = chat.queuedTurns70.filter(({ msgId20 }) => msgId20 !== message.id20)
  if (chat.messages.findLast(({ role }) => role === 'user') === message) delete chat.pendingGen57
}

/** Messages of a deleted chat must not be sent any more. */
export function dropQueuedOf(chatId: string): void {
  drop((entry) => entry.chatId === chatId)
}

function drop(goes: (entry: QueueEntry) => boolean): boolean {
  const gone = _readQueue().filter(goes)
  temporary = temporary.filter((entry) => !goes(entry))
  for (const { id } of gone) stored.remove(id)
  return gone.length > 0
}

/** Two that are written within one tick of the clock keep their order too. */
function nextTime(): number {
  return Math.max(Date.now(), 1 + (_readQueue().at(-1)?.ts ?? 0))
}

function takeOverFormer(): void {
  const entries = readDevice(former, (value) => (Array.isArray(value) ? value : []))
  if (entries.map(readEntry).every((entry) => !entry || stored.put(entry))) removeDevice(former)
}

function readEntry(value: unknown): QueueEntry | null {
  const entry = readFields(value)
  return entry?.id && entry.text ? entry : null
}

const readFields = shape((): QueueEntry => ({ id: '', text: '', chatId: null, ts: 0 }))
