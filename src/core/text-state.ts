import { STORAGE } from '#core/config'
import { writeDeviceText } from '#core/device-store'
import { changes } from '#core/find-changes'
import { takeIn } from '#core/from-other-tabs'
import { joinChat } from '#core/join-chat'
import { isRecord } from '#core/readers'
import type { Chat } from '#core/records'
import { fieldNames, fields, put, state } from '#core/state'
import { forgetKept, isKept, lookCloselyAt, type Row } from '#core/state-as-records'
import { readChats } from '#core/stored-forms'
import { storedText } from '#core/stored-text'
import { beginAnew, type Hold, holdSaving, savingHeld, tellTakenOver } from '#core/why-not-saved'
import {
  type BlobRecord,
  classifyBlob,
  FORMAT_VERSION,
  migrateBlob,
  type StoredRead,
  triStateRead,
} from '#rules/records/stored-state-format'
import { safely } from '#rules/text'

/**
 * The state as one text: in files, in copies, and in the key-value store, where earlier versions of the app kept it and
 * where it still lies in a browser that has no other store.
 */
export const MIGRATION_COPY = 'vexora_v6.bak'

/**
 * Stands in the place of a text that has moved into the store of records. A tab with an earlier version of the app takes
 * it for the text of a newer one, says so and writes nothing more.
 */
export const moved = `{"formatVersion":${FORMAT_VERSION + 1},"moved":true}`

/** What this tab last read or wrote. */
let known: string | null = null

export function readStored(): StoredRead<string> {
  return triStateRead((key) => localStorage.getItem(key), STORAGE)
}

/** Null where this app can't use the text. */
export function readBlob(text: string): BlobRecord | Hold {
  const blob = safely(() => JSON.parse(text) as unknown, null)
  const { version } = classifyBlob(blob)
  const migrated = migrateBlob(blob, steps)
  if (!migrated.ok) return text !== moved && version !== null && version > FORMAT_VERSION ? 'newer' : 'unreadable'
  splitFormerChoice(migrated.value)
  return migrated.value
}

/** The versions up to this one differ in nothing but their number. */
const steps = [1, 2, 3].map((from) => ({ from, migrate: (blob: BlobRecord) => blob }))

/** Prompts and choice of the studio once stood in one field. */
function splitFormerChoice(blob: BlobRecord): void {
  if (!isRecord(blob.gen133)) return
  const { imagePrompt, videoPrompt, imageModel, videoModel, surface, batch } = blob.gen133
  blob.genPrompt139 ??= { imagePrompt, videoPrompt }
  blob.genActive139 ??= { imageModel, videoModel, surface, batch }
}

export function fill(blob: BlobRecord): void {
  for (const name of fieldNames) {
    const value = blob[fields[name].stored ?? name]
    const read = value === undefined ? undefined : fields[name].read(value)
    if (read !== undefined) put(state, name, read)
  }
}

/** Fills the state from the key-value store. A text that this app can't use stays untouched, and nothing is saved. */
export function loadText(): void {
  const { state: found, value: text } = readStored()
  known = text
  forgetKept()
  if (found === 'unavailable') return void holdSaving('unreadable')
  if (text === null) return
  const blob = readBlob(text)
  if (typeof blob === 'string') return void holdSaving(blob)
  if (classifyBlob(text).state !== 'current') writeDeviceText(MIGRATION_COPY, text)
  fill(blob)
  changes()
}

/** True when the text is stored, which is so when it returns. Throws when the store refuses. */
export function saveText(): boolean {
  if (!followText()) return false
  lookCloselyAt(Object.values(state.chats))
  const found = changes()
  if (found.length === 0 && known !== null) return true
  const text = `${storedText().slice(0, -1)},"t":${Date.now()}}`
  try {
    localStorage.setItem(STORAGE, text)
  } catch (error) {
    for (const { forget } of found) forget()
    throw error
  }
  known = text
  return true
}

/** Brings in what another tab has written since. False when this one must write nothing. */
export function followText(): boolean {
  const { state: found, value: text } = readStored()
  if (savingHeld() || found === 'unavailable') return false
  if (text === known) return true
  // A reset in another tab.
  if (text === null) beginAnew()
  const theirs = text === null ? null : readBlob(text)
  if (theirs === null) return false
  if (typeof theirs === 'string') {
    holdSaving(theirs)
    return false
  }
  known = text
  const rows = Object.entries(theirs).map(([name, value]): Row => ({ key: ['field', name], value }))
  const changed = takeIn(rows)
  for (const chat of Object.values(readChats(theirs.chats) ?? {})) if (takeChat(chat)) changed.add(chat.id)
  tellTakenOver(changed)
  return true
}

/** A text may be older than what this tab holds, so that what is absent there says nothing. */
function takeChat(chat: Chat): boolean {
  const mine = state.chats[chat.id]
  if (mine) return joinChat(mine, chat)
  if (isKept(chat.id)) return false
  state.chats[chat.id] = chat
  return true
}
