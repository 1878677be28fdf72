import {
  DRAFT_KEY103,
  type Drafts,
  getDraft103,
  loadDrafts103,
  MAX_DRAFT_LEN103,
  putDraft,
  saveDrafts103,
} from '#chats/drafts'
import { deviceStorage } from '#core/device-store'
import { makeLasting } from '#core/late-writes'
import type { Chat } from '#core/records'

/** All drafts together may hold a million characters, so they are written when the typing pauses, not on each key. */
const pause = 500
/** What has been sent must not stand there again after a crash. */
const afterSending = 100

/** Has the words that are written before there is any chat. */
export const firstChat: Pick<Chat, 'id' | 'ephemeral'> = { id: 'first', ephemeral: false }

let drafts: Drafts | null = null
/** A temporary chat leaves nothing on the device. */
const ofTemporary: Drafts = {}
/** Of a long text only the beginning is stored. As long as the page lives, nothing of it is missing. */
const long = new Map<string, string>()
/** What this tab has changed since its last write; the other drafts may be newer in the store. */
const unwritten = new Set<string>()
const unsent = new Map<string, readonly string[]>()
let wait: ReturnType<typeof setTimeout> | undefined

/** Remembers what stands in the composer for a chat; a blank text clears it. */
export function keepDraft(chat: Pick<Chat, 'id' | 'ephemeral'>, text: string): void {
  if (draftOf(chat) === text) return
  if (text.length > MAX_DRAFT_LEN103) long.set(chat.id, text)
  else long.delete(chat.id)
  putDraft(chat.ephemeral ? ofTemporary : onDevice(), chat.id, text)
  if (!chat.ephemeral) writeSoon(chat.id, text.trim() ? pause : afterSending)
}

function writeSoon(id: string, ms = pause): void {
  unwritten.add(id)
  clearTimeout(wait)
  wait = setTimeout(writeDrafts, ms)
}

/** Words that have left the composer and are still to be sent: should the page end before, they stand in it again. */
export function keepUnsent(chat: Pick<Chat, 'id' | 'ephemeral'>, texts: readonly string[]): void {
  if (chat.ephemeral) return
  onDevice()
  unsent.set(chat.id, texts)
  writeSoon(chat.id)
}

export function draftOf(chat: Pick<Chat, 'id' | 'ephemeral'>): string {
  const kept = getDraft103(chat.ephemeral ? ofTemporary : onDevice(), chat.id)
  const whole = long.get(chat.id)
  return kept && whole?.startsWith(kept) ? whole : kept
}

export function writeDrafts(): void {
  clearTimeout(wait)
  if (unwritten.size === 0) return
  const store = deviceStorage()
  const stored = loadDrafts103(store)
  const mine = onDevice()
  for (const id of unwritten) {
    putDraft(stored, id, [...(unsent.get(id) ?? []), getDraft103(mine, id)].filter(Boolean).join('\n\n'))
  }
  if (!saveDrafts103(store, stored)) return
  makeLasting(DRAFT_KEY103)
  drafts = { ...stored }
  for (const id of unsent.keys()) putDraft(drafts, id, getDraft103(mine, id))
  unwritten.clear()
}

function onDevice(): Drafts {
  if (drafts) return drafts
  window.addEventListener('pagehide', writeDrafts)
  document.addEventListener('visibilitychange', writeDrafts)
  drafts = loadDrafts103(deviceStorage())
  return drafts
}
