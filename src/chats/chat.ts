import { openQuestion } from '#chats/browser-cards'
import { markSeen } from '#chats/lists/unseen'
import { rehydratePdfCards185 } from '#chats/messages/pdf-links'
import { newChat } from '#chats/new-chat'
import { composerField, focusComposer, writeInComposer } from '#chats/writing/composer'
import { draftOf, firstChat, keepDraft } from '#chats/writing/composer-draft'
import { autosizeComposer76 } from '#chats/writing/composer-size'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isMainTab } from '#core/main-tab'
import { nextQuietTurn } from '#core/next-turn'
import type { Chat } from '#core/records'
import { isAnswering } from '#core/running'
import { paintNow, repaint, shows } from '#core/shows'
import { openChat, session, state } from '#core/state'
import { isWhole } from '#core/state-as-records'
import { keep, save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { changeAttachments, clearAttachments, waitsFor } from '#files/attachment'
import { hasLayer } from '#kit/layers'
import { findId, whenShown } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'
import { sessionsActivePost132 } from '#relay/events'

/** As a second tab starts, the chat that was opened last may still be an empty one, in which the first is about to write. */
export function leaveShellOfOthers(): void {
  const open = openChat()
  if (open && isShell(open) && !isMainTab()) state.currentChatId = null
}

/** Opens an empty chat and answers its id. Other empty ones go, so that they never pile up: whoever writes in another tab gets a new one there. */
export function createChat(title = 'New Chat'): string {
  late.clearChatSearch?.()
  leaveTemporary()
  const open = openChat()
  removeChats((one) => (isTemporary(one) && one.messages.length === 0) || (one !== open && isShell(one)))
  const chat = open && canReuse(open) ? open : newChat(title)
  chat.title = title
  delete chat.mode
  delete chat.build
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  wanted = chat.id
  save()
  return chat.id
}

/** Words that the user has begun to write in an empty chat stay there, and files stay with the chat that they were for. */
export function createBeside(title?: string): string {
  const open = openChat()
  if (!open) return createChat(title)
  const isBegun = draftOf(open) !== ''
  if (isBegun) state.currentChatId = null
  const id = createChat(title)
  leaveFiles(open, id)
  if (isBegun) showDraft(state.chats[id]!)
  return id
}

/** They stay with the words that were written to them. Nothing leads back to a temporary chat, or to one that is gone. */
export function leaveFiles(left: Chat | null | undefined, next: string): void {
  if (left && (isTemporary(left) || !state.chats[left.id])) clearAttachments()
  changeAttachments((left ?? firstChat).id, next)
}

/**
 * Leaves a screen for words that the user looks over and sends. A chat that makes pictures or researches would take them
 * for its topic. What is quoted there, others may have written.
 */
export function takeToChat(words: string, ...quoted: readonly string[]): void {
  late.closeSettings76?.()
  if (openChat()?.mode) createBeside()
  writeInComposer(words, { pasted: [...quoted] })
}

export function switchChat(id: string): void {
  const chat = state.chats[id]
  wanted = id
  if (!chat) return
  if (!isWhole(id)) return void wholeChat(id).then(() => wanted === id && switchChat(id))
  const left = openChat()
  const field = composerField()
  if (field && left && left !== chat) keepDraft(left, field.value)
  late.hideTyping?.()
  leaveFiles(left, id)
  removeChats((one) => one !== chat && isShell(one))
  state.currentChatId = id
  markSeen(chat)
  if (!isTemporary(chat)) leaveTemporary()
  if (left !== chat) showDraft(chat)
  paintNow()
  take(onceOpen, chat)
  closeSidebar()
  readyToType()
  void whenShown()
    .then(nextQuietTurn)
    .then(() => take(onceShown, chat))
}

/** The chat that was chosen last: another one may still have to be read. */
let wanted: string | null = null

/** On a desk, the next words are for the open chat. Under a finger it would bring the keyboard up. */
export function readyToType(): void {
  if (isDesktop19() && !hasLayer()) focusComposer({ preventScroll: true })
}

/** What other rooms do about a chat that has just been opened. None of it can keep the chat from opening. */
type Opened = readonly (readonly [tried: string, step: (chat: Chat) => unknown])[]

const onceOpen: Opened = [
  ['Ending the notice of a ready reply', (chat) => late.seenReply?.(chat.id)],
  ['Searching in it', () => late.findAnew?.()],
  ['Showing that a reply is being made', (chat) => isAnswering(chat.id) && late.showTyping?.()],
  ['Showing where a shared chat came from', () => late.maybeShowSharedBanner159?.()],
]

/** Whoever opens a chat sees it before the page turns to this. */
const onceShown: Opened = [
  ['Storing which chat is open', () => keep()],
  ['Telling the relay which chat is open', (chat) => sessionsActivePost132(chat.id)],
  ['Bringing back PDF downloads', rehydratePdfCards185],
  ['Taking up unfinished work', () => late.resumePending57?.()],
  ['Sending what was queued', () => isMainTab() && late.flushQueue?.()],
  ['Delivering due reminders', (chat) => late.schedulerPoll20?.(chat)],
]

function take(steps: Opened, chat: Chat): void {
  if (openChat() === chat) for (const [tried, step] of steps) void guard(tried, () => step(chat), undefined)
}

/** A new pin goes last. One numbering runs through all channels. */
export function pinChat(id: string): void {
  const chat = state.chats[id]
  if (!chat) return
  const orders = Object.values(state.chats).flatMap((one) => (one.pinned ? [Number(one.pinOrder164) || 0] : []))
  chat.pinned = !chat.pinned
  if (chat.pinned) chat.pinOrder164 = Math.max(-1, ...orders) + 1
  else delete chat.pinOrder164
  chat.updated = Date.now()
  save()
}

export function startImagineChat(): void {
  startChat('Imagine', { mode: 'imagine' })
}

export function startBuildChat(): void {
  startChat('New Build', { build: true })
}

function startChat(title: string, kind: Partial<Chat>): void {
  const chat = Object.assign(state.chats[createBeside(title)]!, kind)
  save()
  showDraft(chat, '')
  closeSidebar()
  focusComposer()
}

/** Puts what was typed for a chat back into the composer. */
export function showDraft(chat: Chat | null, text: string = draftOf(chat ?? firstChat)): void {
  const field = composerField()
  if (field) field.value = text
  autosizeComposer76()
  repaint()
}

export function closeSidebar(): void {
  findId('sidebar')?.classList.remove('open')
}

function leaveTemporary(): void {
  session.isTemporary = false
  const subtitle = document.querySelector('.welcome-sub')
  if (!subtitle) return
  subtitle.textContent = ''
  subtitle.classList.add('hidden')
}

function removeChats(which: (chat: Chat) => boolean): void {
  for (const chat of Object.values(state.chats)) if (which(chat)) delete state.chats[chat.id]
}

/** Opened and left again without a word. Where a text or a page has been begun, the user means to come back. */
function isShell(chat: Chat): boolean {
  const isBegun = draftOf(chat) || waitsFor(chat.id) || late.isDictatedTo?.(chat.id) || late.hasPage?.(chat.id)
  return chat.messages.length === 0 && chat.title === 'New Chat' && !isTemporary(chat) && !isBegun
}

/** In the system's own chat and in an archived one nobody would find the new conversation. */
function canReuse(chat: Chat): boolean {
  return chat.messages.length === 0 && !isTemporary(chat) && !chat.mainChat78 && !chat.archived
}

// What the open chat is for, said in the composer.
shows(() => {
  const field = composerField()
  const invitation = invitationOf(openChat())
  if (field && field.placeholder !== invitation) field.placeholder = invitation
})

/** What is written there becomes a picture, whatever else is chosen. */
export function isForPictures(chat: Chat | null): boolean {
  return chat?.title === 'Imagine' || chat?.mode === 'imagine'
}

function invitationOf(chat: Chat | null): string {
  if (chat?.messages.some(openQuestion)) return 'Your answer…'
  if (isForPictures(chat)) return 'Describe an image…'
  if (chat?.build && !chat.buildJob) return 'Describe what you want built…'
  const last = chat?.messages.at(-1)
  if (last?.buildDone || last?.ofBuild) return 'Say what to change…'
  if (chat?.mode === 'research') return 'Research a topic…'
  return session.appMode === 'work' ? 'Give Vexora a task...' : 'Message Vexora…'
}
