import { late } from '#core/late'
import { isRecord } from '#core/readers'
import type { Chat } from '#core/records'
import { fieldNames, fields, put, state } from '#core/state'
import { readChats } from '#core/stored-forms'
import { storedValue, stringify } from '#core/stored-text'
import type { BlobRecord } from '#rules/blob'

/**
 * Brings in what another tab has changed between two stored texts. Where both tabs changed the same thing,
 * this tab's value stays, but of two versions of a chat the later one wins, unless work on it is running here.
 * True when anything changed.
 */
export function takeOver(before: BlobRecord, theirs: BlobRecord): boolean {
  let changed = takeOverChats(recordOf(before.chats), recordOf(theirs.chats))
  for (const name of fieldNames) {
    // Each tab has a chat of its own open.
    if (name === 'chats' || name === 'currentChatId') continue
    const stored = fields[name].stored ?? name
    const old = stringify(before[stored])
    if (stringify(theirs[stored]) === old || stringify(storedValue(name)) !== old) continue
    put(state, name, fields[name].read(theirs[stored]) ?? fields[name].first())
    changed = true
  }
  return changed
}

function takeOverChats(before: BlobRecord, theirs: BlobRecord): boolean {
  let changed = false
  for (const id of new Set([...Object.keys(before), ...Object.keys(theirs)])) {
    const old = stringify(before[id])
    if (stringify(theirs[id]) === old) continue
    const mine = state.chats[id]
    const next = readChats({ [id]: theirs[id] })?.[id]
    if (stringify(mine) !== old && keepMine(mine, next, id, before)) continue
    if (next) replace(id, mine, next)
    else drop(id)
    changed = true
  }
  return changed
}

/** Asked only when both sides have changed the chat. */
function keepMine(mine: Chat | undefined, next: Chat | undefined, id: string, before: BlobRecord): boolean {
  if (!mine) return Object.hasOwn(before, id)
  return !next || mine.updated >= next.updated || (late.isBusyChat?.(mine) ?? false)
}

/** In place, since running work holds on to the record. */
function replace(id: string, mine: Chat | undefined, next: Chat): void {
  if (!mine) {
    state.chats[id] = next
    return
  }
  for (const key of Object.keys(mine)) if (!Object.hasOwn(next, key)) delete (mine as unknown as BlobRecord)[key]
  Object.assign(mine, next)
}

function drop(id: string): void {
  delete state.chats[id]
  if (state.currentChatId === id) state.currentChatId = null
}

function recordOf(value: unknown): BlobRecord {
  return isRecord(value) ? value : {}
}
