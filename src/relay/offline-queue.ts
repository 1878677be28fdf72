import { readDevice, writeDevice } from '#core/device-store'
import { newId } from '#core/ids'
import { isRecord } from '#core/readers'
import { state } from '#core/state'

/** A message written without a connection. Its bubble carries the entry's id; texts may be equal. */
export interface QueueEntry {
  id: string
  text: string
  chatId: string | null
  ts: number
}

/** Shared by all tabs, oldest first. */
const key = 'vexora_offline_queue_v1'
/** What a temporary chat holds leaves nothing on the device. */
let temporary: QueueEntry[] = []

export function _readQueue(): QueueEntry[] {
  return [...readDevice(key, readEntries), ...temporary]
}

/** Null when the store refused the entry: then nothing may claim to be waiting. */
export function queueMessage(text: string, chatId: string | null): QueueEntry | null {
  const entry: QueueEntry = { id: newId('q_'), text, chatId, ts: Date.now() }
  if (chatId && state.chats[chatId]?.ephemeral) {
    temporary.push(entry)
    return entry
  }
  return writeDevice(key, [...readDevice(key, readEntries), entry]) ? entry : null
}

export function isQueued(id: string | undefined): boolean {
  return _readQueue().some((entry) => entry.id === id)
}

export function removeQueued20(id: string): boolean {
  return drop((entry) => entry.id === id)
}

/** Messages of a deleted chat must not be sent any more. */
export function dropQueuedOf(chatId: string): void {
  drop((entry) => entry.chatId === chatId)
}

function drop(goes: (entry: QueueEntry) => boolean): boolean {
  const stays = (entry: QueueEntry) => !goes(entry)
  const stored = readDevice(key, readEntries)
  const left = stored.filter(stays)
  const found = left.length < stored.length || temporary.some(goes)
  temporary = temporary.filter(stays)
  return found && (left.length === stored.length || writeDevice(key, left))
}

function readEntries(value: unknown): QueueEntry[] {
  if (!Array.isArray(value)) return []
  return value.filter((entry) => isRecord(entry) && typeof entry.id === 'string' && typeof entry.text === 'string')
}
