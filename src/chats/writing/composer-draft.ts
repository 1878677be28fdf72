import { messageKey } from '#chats/message'
import {
  composerField,
  givenIn,
  insertedIn,
  keepBrought,
  keepGiven,
  keepInserted,
  pastedIn,
} from '#chats/writing/composer'
import { autosizeComposer76 } from '#chats/writing/composer-size'
import { isBeginning, keepWhole, wholeBeside, wholeInDatabase, wholeKey } from '#chats/writing/long-drafts'
import {
  DRAFT_KEY103,
  type Drafts,
  getDraft103,
  loadDrafts103,
  MAX_DRAFT_LEN103,
  putDraft,
  saveDrafts103,
} from '#chats/writing/stored-drafts'
import { deviceStorage, idsBehind, readDevice, removeDevice, writeDevice } from '#core/device-store'
import { guard } from '#core/guard'
import { makeLasting } from '#core/late-writes'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { followOtherTabs, isStored } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { whenShown } from '#kit/page'
import { listOf, recordOf } from '#rules/record'

/** All drafts together may hold a million characters, so they are written when the typing pauses, not on each key. */
const pause = 500
/** Has the words that are written before there is any chat. */
export const firstChat: Pick<Chat, 'id' | 'ephemeral'> = { id: 'first', ephemeral: false }

/** Has the words of a message that is being changed in its place. */
export const editDraft = (chat: Chat | null, message: Message): Pick<Chat, 'id' | 'ephemeral'> => ({
  id: `edit ${messageKey(message)}`,
  ephemeral: isTemporary(chat),
})

let drafts: Drafts | null = null
/** What others have written of the drafts: it is theirs after a reload, too. */
const broughtKey = 'vexora_drafts_brought'
/** A temporary chat leaves nothing on the device. */
const ofTemporary: Drafts = {}
/** All of those of which the list holds only the beginning. */
const long = new Map<string, string>()
/** Two tabs may show the same chat. What is written there in one is called out to the other, and stands in its composer as well. */
const callKey = 'vexora_draft_called'
/** What this tab has called out or heard last. Where another one holds something else by now, somebody writes there, and keeps that. */
const shared = new Map<string, string>()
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
  return isTemporary(chat) ? wholeOf(ofTemporary, chat.id) : wholeOf(onDevice(), chat.id)
}

function wholeOf(drafts: Drafts, id: string): string {
  const kept = getDraft103(drafts, id)
  if (!isBeginning(kept)) return kept
  const whole = long.get(id) ?? wholeBeside(id)
  return whole?.startsWith(kept) ? whole : kept
}

/** The rest of those that had no room beside the list. */
export async function bringLongDrafts(): Promise<void> {
  const beginnings = Object.keys(onDevice()).flatMap((id) => {
    const kept = getDraft103(onDevice(), id)
    return isBeginning(kept) && wholeOf(onDevice(), id) === kept ? [[id, kept] as const] : []
  })
  const bring = async ([id, beginning]: (typeof beginnings)[number]) => {
    const whole = await wholeInDatabase(id)
    const now = wholeOf(onDevice(), id)
    if (!whole.startsWith(beginning) || !now.includes(beginning)) return
    // Somebody may have written on meanwhile.
    const text = now.replace(beginning, () => whole)
    shared.set(id, whole)
    if (now === beginning) long.set(id, whole)
    else keepDraft({ id, ephemeral: false }, text)
    showInstead(id, now, text)
  }
  await Promise.all(beginnings.map(bring))
}

/** What a tab that ends was still to send stands in the composers of the others, or they would write over it. */
export function writeDrafts(ending?: unknown): void {
  clearTimeout(wait)
  if (unwritten.size === 0) return
  const store = deviceStorage()
  const stored = loadDrafts103(store)
  const before = { ...stored }
  const mine = onDevice()
  for (const id of unwritten) {
    const draft = wholeOf(mine, id)
    const texts = new Set([leaving.get(id), ...(unsent.get(id) ?? []), draft])
    const text = [...texts].filter(Boolean).join('\n\n')
    keepWhole(id, text, getDraft103(before, id))
    putDraft(stored, id, text)
    // What is written before there is any chat becomes another one in each tab.
    const called = ending === true ? text : draft
    if (id !== firstChat.id)
      writeDevice(callKey, { id, draft: called, from: shared.get(id) ?? '', passages: passagesIn(called) })
    shared.set(id, called)
  }
  // Only the latest drafts stay.
  for (const id of Object.keys(before)) if (!stored[id]) keepWhole(id, '', getDraft103(before, id))
  for (const id of idsBehind(wholeKey(''))) if (!stored[id]) removeDevice(wholeKey(id))
  removeDevice(callKey)
  if (!saveDrafts103(store, stored)) return
  makeLasting(DRAFT_KEY103)
  const passages = passagesIn(Object.values(stored).join('\n\n'))
  if (passages.length > 0) writeDevice(broughtKey, passages)
  else removeDevice(broughtKey)
  drafts = { ...stored }
  for (const id of [...unsent.keys(), ...leaving.keys()]) putDraft(drafts, id, getDraft103(mine, id))
  unwritten.clear()
}

/** What others have written in a text, for whoever reads it next. */
function passagesIn(text: string): unknown[] {
  return [
    ...pastedIn(text, storedBrought()),
    ...givenIn(text).map((given) => ({ given })),
    ...insertedIn(text, storedAs('inserted')).map((inserted) => ({ inserted })),
  ]
}

function keepPassages(stored: unknown): void {
  const known = (kind: 'given' | 'inserted') =>
    listOf(stored)
      .map((one) => recordOf(one)[kind])
      .filter(isText)
  keepBrought(listOf(stored).filter(isText))
  keepGiven(known('given'))
  keepInserted(known('inserted'))
}

function hear(called: unknown): void {
  const { id, draft, from, passages } = recordOf(called)
  // Whoever writes here at this moment keeps that.
  if (typeof id !== 'string' || typeof draft !== 'string' || unwritten.has(id)) return
  const before = wholeOf(onDevice(), id)
  if (before !== from) return
  shared.set(id, draft)
  keepPassages(passages)
  putDraft(onDevice(), id, draft)
  if (draft.length > MAX_DRAFT_LEN103) long.set(id, draft)
  else long.delete(id)
  showInstead(id, before, draft)
}

function showInstead(id: string, before: string, draft: string): void {
  const field = composerField()
  if ((openChat() ?? firstChat).id !== id || field?.value !== before) return
  field.value = draft
  autosizeComposer76()
  repaint()
}

const isText = (one: unknown): one is string => typeof one === 'string' && one !== ''
const storedBrought = () => readDevice(broughtKey, (stored) => listOf(stored).filter(isText))
const storedAs = (kind: 'given' | 'inserted') =>
  readDevice(broughtKey, (stored) => listOf(stored).map((one) => recordOf(one)[kind])).filter(isText)

function onDevice(): Drafts {
  if (drafts) return drafts
  window.addEventListener('pagehide', () => {
    // A page that is left stores its chats on its way out.
    for (const [id, { length }] of [...leaving, ...unsent]) if (length > 0) unwritten.add(id)
    leaving.clear()
    writeDrafts(true)
  })
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === callKey && newValue)
      guard('Hearing what another tab writes', () => hear(JSON.parse(newValue)), undefined)
  })
  document.addEventListener('visibilitychange', writeDrafts)
  // Another window may be written in at once.
  window.addEventListener('blur', writeDrafts)
  drafts = loadDrafts103(deviceStorage())
  readDevice(broughtKey, keepPassages)
  for (const id of Object.keys(drafts)) shared.set(id, wholeOf(drafts, id))
  for (const id of Object.keys(drafts).filter(isSent)) {
    delete drafts[id]
    writeSoon(id)
  }
  return drafts
}

/** The page has ended between storing a message and letting go of its draft. */
function isSent(id: string): boolean {
  // The one that another device has begun since then may be newer.
  const latest = () => Object.values(state.chats).sort((one, other) => other.created - one.created)[0]
  const chats = id === firstChat.id ? [openChat(), latest()] : [state.chats[id]]
  const draft = wholeOf(drafts!, id).trim()
  return chats.some((chat) => chat?.messages.findLast(({ role }) => role === 'user')?.content === draft)
}
