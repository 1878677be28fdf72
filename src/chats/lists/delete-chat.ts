import { leaveFiles, showDraft, switchChat } from '#chats/chat'
import { markSeen } from '#chats/lists/unseen'
import { takeBackShare } from '#chats/sharing/take-back-share'
import { composerField } from '#chats/writing/composer'
import { editDraft, firstChat, keepDraft, keepUnsent } from '#chats/writing/composer-draft'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { genStop, isAnswering } from '#core/running'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { dropAttachmentsOf } from '#files/attachment'
import { confirmDlg132, toast132 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { offerUndo } from '#kit/undo'
import { dropQueuedOf } from '#relay/offline-queue'
import { cut, inQuotes } from '#rules/text'

/** A chat that is mirrored into the user's own folder: the question says what becomes of the copy. */
const questions: Record<string, (title: string) => string> = {
  gdrive: (title) => `Move '${title}' to Drive's trash?`,
  dropbox: (title) => `Delete '${title}' from Dropbox? It's recoverable there for 30 days.`,
  local: (title) => `Delete '${title}' from your folder? This can't be undone.`,
}

export async function deleteChat(id: string): Promise<void> {
  const chat = state.chats[id]
  if (!chat) return
  const backend = chat.selfChat160?.backend ?? ''
  const question = questions[backend] ?? ((title: string) => `Delete '${title}'?`)
  const links = linksTo(chat).length > 0 ? ' The links to it that you have shared stop working.' : ''
  if (!(await confirmDlg132('Delete chat?', question(chat.title || 'this chat') + links, 'Delete'))) return
  if (backend && !(await deleteCopy(chat))) return
  // Its files are released by what stands there.
  await wholeChat(id)
  const wasOpen = state.currentChatId === id
  // A mirrored one is found in the bin of its folder, and would be written there anew.
  if (backend || isTemporary(chat)) removeChat(id)
  else putAside(chat, wasOpen)
  if (wasOpen) {
    const next = Object.values(state.chats).findLast(canGoOn) ?? null
    // Else it would look empty.
    if (next) await wholeChat(next.id)
    // What was written there would stand below the last words of the next one.
    late.hideTyping?.()
    state.currentChatId = next?.id ?? null
    leaveFiles(chat, (next ?? firstChat).id)
    showDraft(next)
    if (next) markSeen(next)
    paintNow()
    if (next) late.seenReply?.(next.id)
    if (next && isAnswering(next.id)) late.showTyping?.()
  }
  save()
}

/** Nothing runs there any more, and all is there for whoever has pressed the wrong row. */
function putAside(chat: Chat, wasOpen: boolean): void {
  const { id, archived } = chat
  guard('Stopping the build of a deleted chat', () => late.buildStop?.(id), undefined)
  guard('Stopping the reply of a deleted chat', () => genStop(id), undefined)
  if (wasOpen) keepDraft(chat, composerField()?.value ?? '')
  Object.assign(chat, { archived: true, deletedAt: Date.now() })
  const bringBack = () => {
    removeEventListener('pagehide', over, true)
    keepAfterAll(chat, archived)
    save()
    if (wasOpen) switchChat(id)
  }
  const over = () => {
    removeEventListener('pagehide', over, true)
    finishDeletion(chat)
    save()
  }
  // Before the state is written for the last time.
  addEventListener('pagehide', over, true)
  offerUndo(`${inQuotes(cut(chat.title || 'Chat', 40))} deleted`, bringBack, { over })
}

function keepAfterAll(chat: Chat, archived: boolean | undefined): void {
  delete chat.deletedAt
  chat.archived = archived ?? false
}

/** Who has written there since then, in another tab, wants it to stay. */
function finishDeletion(chat: Chat): void {
  if (!chat.deletedAt) return
  const last = chat.messages.findLast(({ role }) => role === 'user')
  if ((last?.ts ?? 0) > chat.deletedAt) keepAfterAll(chat, false)
  else removeChat(chat.id)
}

/** The page has ended before they were gone for good. What another tab has just deleted may still come back there. */
export async function finishDeletions(): Promise<void> {
  const isOver = ({ deletedAt }: Chat) => deletedAt !== undefined && deletedAt < Date.now() - 15_000
  const gone = Object.values(state.chats).filter(isOver)
  for (const chat of gone) {
    await wholeChat(chat.id)
    finishDeletion(chat)
  }
  if (gone.length > 0) save()
}

/** A temporary chat would never save the next message, and in the system's own or an archived one nobody would find it. */
const canGoOn = (chat: Chat) => !isTemporary(chat) && !chat.mainChat78 && !chat.archived

/** Ends all that runs for the chat and gives up what it holds. The caller saves. */
export function removeChat(id: string): void {
  const chat = state.chats[id]
  if (!chat) return
  const ends: [string, () => unknown][] = [
    ['Stopping the build of a deleted chat', () => late.buildStop?.(id)],
    ['Forgetting the build of a deleted chat', () => late.forgetBuild?.(chat)],
    ['Stopping the reply of a deleted chat', () => genStop(id)],
    ['Ending the shell of a deleted chat', () => late.forgetShell?.(chat)],
    ['Releasing pictures', () => releaseChatImages76(chat)],
    ['Deleting what was made for a chat', () => late.dropFilesOf?.(chat)],
    ['Releasing files', () => late.releaseChatFiles76?.(chat)],
    ['Taking back the links to a deleted chat', () => takeBackLinks(chat)],
    ['Ending the notice of its reply', () => late.seenReply?.(id)],
    ['Dropping queued messages', () => dropQueuedOf(id)],
  ]
  for (const [tried, end] of ends) guard(tried, end, undefined)
  for (const draft of [chat, ...chat.messages.map((message) => editDraft(chat, message))]) keepDraft(draft, '')
  keepUnsent(chat, [])
  dropAttachmentsOf(id)
  // What nobody has learnt from yet isn't learnt any more.
  state.pendingFacts87 = state.pendingFacts87.filter(({ c }) => c !== id)
  delete state.chats[id]
  if (state.currentChatId === id) state.currentChatId = null
}

/** By which others can read it, by their ids. */
export function linksTo({ shareLinks76 = [], sharedLink76 }: Chat): string[] {
  return Array.from(new Set([...shareLinks76, sharedLink76].flatMap((link) => link?.id ?? [])))
}

/** Others could go on reading it, and the user would have no way left to end that. */
async function takeBackLinks(chat: Chat): Promise<void> {
  const ids = linksTo(chat)
  if (ids.length === 0) return
  const ended = await Promise.all(ids.map(takeBackShare))
  if (ended.includes(false))
    notify20('fail', 'A link to the deleted chat could not be ended. It does so by itself after 90 days.')
}

/** Only a deletion releases pictures, so that repainting a chat never fetches them anew. */
export async function releaseChatImages76(chat: Chat): Promise<void> {
  const sources = chat.messages.flatMap(({ imageSourceUrl, imageUrl }) => imageSourceUrl || imageUrl || [])
  await Promise.all(sources.map((source) => late.releaseImageObjectUrl76?.(source)))
}

async function deleteCopy(chat: Chat): Promise<boolean> {
  const failed = { ok: false, error: '' }
  const remove = async () => (await late.deleteSelfChat160?.(chat)) ?? failed
  const { ok, error } = await guard('Deleting the copy of a chat', remove, failed)
  if (!ok) toast132({ message: error || 'That chat could not be deleted just now.', variant: 'error' })
  return ok
}
