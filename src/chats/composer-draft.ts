import { givenIn, insertedIn, keepBrought, keepGiven, keepInserted, pastedIn } from '#chats/composer'
import {
  DRAFT_KEY103,
  type Drafts,
  getDraft103,
  loadDrafts103,
  MAX_DRAFT_LEN103,
  putDraft,
  saveDrafts103,
} from '#chats/stored-drafts'
import { deviceStorage, readDevice, removeDevice, writeDevice } from '#core/device-store'
import { makeLasting } from '#core/late-writes'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { followOtherTabs, isStored } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { whenShown } from '#kit/page'
import { listOf, recordOf } from '#rules/record'

/** All drafts together may hold a million characters, so they are written when the typing pauses, not on each key. */
const pause = 500
/** Has the words that are written before there is any chat. */
export const firstChat: Pick<Chat, 'id' | 'ephemeral'> = { id: 'first', ephemeral: false }

let drafts: Drafts | null = null
/** What others have written of the drafts: it is theirs after a reload, too. */
const broughtKey = 'vexora_drafts_brought'
/** A temporary chat leaves nothing on the device. */
const ofTemporary: Drafts = {}
/** Of a long text only the beginning is stored. As long as the page lives, nothing of it is missing. */
const long = new Map<string, string>()
/** What this tab has changed since its last write; the other drafts may be newer in the store. */
const unwritten = new Set<string>()
const unsent = new Map<string, readonly string[]>()
/** What has just been sent, until its chat is stored with it. */
const leaving = new Map<string, string>()
let wait: ReturnType<typeof setTimeout> | undefined

/** Remembers what stands in the composer for a chat; a blank text clears it. */
export function keepDraft(chat: Pick<Chat, 'id' | 'ephemeral'>, text: string): void {
  if (draftOf(chat) === text) return
  if (text.length > MAX_DRAFT_LEN103) long.set(chat.id, text)
  else long.delete(chat.id)
  putDraft(isTemporary(chat) ? ofTemporary : onDevice(), chat.id, text)
  if (!isTemporary(chat)) writeSoon(chat.id)
}

function writeSoon(id: string): void {
  unwritten.add(id)
  clearTimeout(wait)
  wait = setTimeout(writeDrafts, pause)
}

/**
 * The words are in the chat now, which is stored with the next frame. Should the page end before, they stand in the
 * composer again; and after that they don't.
 */
export async function letGoOfDraft(chat: Pick<Chat, 'id' | 'ephemeral'>): Promise<void> {
  const text = draftOf(chat)
  keepDraft(chat, '')
  if (!text || isTemporary(chat)) return
  leaving.set(chat.id, text)
  // The message waits for a frame of its own.
  await whenShown()
  await whenShown()
  if (!(await followOtherTabs()) || !isStored() || leaving.get(chat.id) !== text) return
  leaving.delete(chat.id)
  unwritten.add(chat.id)
  writeDrafts()
}

/** Words that have left the composer and are still to be sent: should the page end before, they stand in it again. */
export function keepUnsent(chat: Pick<Chat, 'id' | 'ephemeral'>, texts: readonly string[]): void {
  if (isTemporary(chat)) return
  onDevice()
  unsent.set(chat.id, texts)
  writeSoon(chat.id)
}

/** They wait to be sent, as before a reload, and leave the composer. False when they aren't what was kept for it. */
export function takeUnsent(chat: Pick<Chat, 'id' | 'ephemeral'>, texts: readonly string[]): boolean {
  const words = texts.join('\n\n')
  const kept = getDraft103(onDevice(), chat.id)
  if (!words || !`${kept}\n\n`.startsWith(`${words}\n\n`)) return false
  putDraft(onDevice(), chat.id, kept.slice(words.length).trimStart())
  keepUnsent(chat, texts)
  return true
}

export function draftOf(chat: Pick<Chat, 'id' | 'ephemeral'>): string {
  const kept = getDraft103(isTemporary(chat) ? ofTemporary : onDevice(), chat.id)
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
    const texts = new Set([leaving.get(id), ...(unsent.get(id) ?? []), getDraft103(mine, id)])
    putDraft(stored, id, [...texts].filter(Boolean).join('\n\n'))
  }
  if (!saveDrafts103(store, stored)) return
  makeLasting(DRAFT_KEY103)
  const all = Object.values(stored).join('\n\n')
  const passages = [
    ...pastedIn(all, storedBrought()),
    ...givenIn(all).map((given) => ({ given })),
    ...insertedIn(all, storedAs('inserted')).map((inserted) => ({ inserted })),
  ]
  if (passages.length > 0) writeDevice(broughtKey, passages)
  else removeDevice(broughtKey)
  drafts = { ...stored }
  for (const id of [...unsent.keys(), ...leaving.keys()]) putDraft(drafts, id, getDraft103(mine, id))
  unwritten.clear()
}

const isText = (one: unknown): one is string => typeof one === 'string' && one !== ''
const storedBrought = () => readDevice(broughtKey, (stored) => listOf(stored).filter(isText))
const storedAs = (kind: 'given' | 'inserted') =>
  readDevice(broughtKey, (stored) => listOf(stored).map((one) => recordOf(one)[kind])).filter(isText)

function onDevice(): Drafts {
  if (drafts) return drafts
  window.addEventListener('pagehide', () => {
    // A page that is left stores its chats on its way out.
    for (const id of leaving.keys()) unwritten.add(id)
    leaving.clear()
    writeDrafts()
  })
  document.addEventListener('visibilitychange', writeDrafts)
  drafts = loadDrafts103(deviceStorage())
  keepBrought(storedBrought())
  keepGiven(storedAs('given'))
  keepInserted(storedAs('inserted'))
  for (const id of Object.keys(drafts).filter(isSent)) {
    delete drafts[id]
    writeSoon(id)
  }
  return drafts
}

/** The page has ended between storing a message and letting go of its draft. */
function isSent(id: string): boolean {
  const latest = () => Object.values(state.chats).sort((one, other) => other.created - one.created)[0]
  const chat = id === firstChat.id ? latest() : state.chats[id]
  const last = chat?.messages.findLast(({ role }) => role === 'user')
  return last !== undefined && last.content === getDraft103(drafts!, id).trim()
}
