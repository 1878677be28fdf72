/*
 * Carries out what the settings offer for the open chat and for all chats: copying as text,
 * revoking share links, clearing, and asking for a name anew. All but copying ask first and change
 * nothing until the user agrees. Each ends in a notice, except signing out, which reloads the
 * page. What they change lies in the shared state and has to be saved afterwards.
 */
import { createChat, switchChat } from '#chats/chat'
import { linksTo, removeChat } from '#chats/lists/delete-chat'
import { toHandOn } from '#chats/messages/answer-text'
import { isShareId } from '#chats/sharing/shared-link'
import { takeBackShare } from '#chats/sharing/take-back-share'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { page, save, stored } from '#core/storage'
import { allChats } from '#core/whole-chats'
import { clearAttachments } from '#files/attachment'
import { copyText } from '#kit/clipboard'
import { confirmDlg132 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { closeSettings76 } from '#settings/open-and-close'

export async function copyCurrentChat64(): Promise<void> {
  const chat = openChat()
  if (!chat) return void notify20('action', 'Open a chat first.')
  const copied = await copyText(plainText(chat))
  notify20('action', copied ? 'Chat copied.' : 'Could not copy this chat.')
}

function plainText({ title, messages }: Chat): string {
  // The empty entry widens the gap below the title: joined by blank lines, "Trip" is followed by
  // four line breaks before the first speaker.
  const entries = [title || 'Chat', '']
  for (const message of messages) {
    const { role, files = [], hidden71 } = message
    if (hidden71) continue
    // Empty text and files without a name drop out here, so a message that has only a file still
    // gives one line.
    const lines = [toHandOn(message).trim(), ...files.map(({ name }) => name && `[File: ${name}]`)].filter(Boolean)
    const speaker = role === 'user' ? 'You' : state.assistantName76 || 'Vexo'
    // A message of which nothing is left gets no speaker either.
    if (lines.length > 0) entries.push(`${speaker}:\n${lines.join('\n')}`)
  }
  return entries.join('\n\n')
}

/** Whoever has one of its links can then read the chat no longer. */
export async function revokeShareLinks76(): Promise<void> {
  const chat = openChat()
  if (!chat) return void notify20('action', 'Open a chat first.')
  // The single link can also stand in the list. The set below makes each id count, and be asked
  // for, once.
  const links = [...(chat.shareLinks76 ?? []), ...(chat.sharedLink76 ? [chat.sharedLink76] : [])]
  const ids = Array.from(new Set(links.map(({ id }) => id).filter(isShareId)))
  if (ids.length === 0) return void notify20('action', 'This chat has no saved share links to revoke.')
  const question = `Revoke ${ids.length} saved share link(s) for this chat? Anyone using them will lose access.`
  if (!(await confirmDlg132('Revoke share links?', question, 'Revoke'))) return
  const revoked: string[] = []
  // One after the other, and only the ids that were really taken back are noted. The others stay
  // with the chat, so that the user can try again.
  for (const id of ids) if (await takeBackShare(id)) revoked.push(id)
  if (revoked.length === 0) {
    return void notify20('fail', 'Could not reach the sharing service. Try again when you are online.')
  }
  // Links whose id isn't a share id were never tried, so they are kept too.
  chat.shareLinks76 = chat.shareLinks76?.filter(({ id }) => !revoked.includes(id))
  if (chat.sharedLink76 && revoked.includes(chat.sharedLink76.id)) chat.sharedLink76 = null
  save()
  const left = ids.length - revoked.length
  if (left === 0) return void notify20(`Revoked ${revoked.length} share link(s).`)
  notify20('fail', `Revoked ${revoked.length} share link(s). ${left} could not be revoked yet — try again.`)
}

export async function clearAllChats76(): Promise<void> {
  // Taken before the question is asked: a chat that is added while the dialog is open isn't among
  // those removed.
  const ids = Object.keys(state.chats)
  if (ids.length === 0) return void notify20('There are no chats to clear.')
  const which = ids.length === 1 ? 'Your only chat is' : `All ${ids.length} chats are`
  const links = ids.some((id) => linksTo(state.chats[id]!).length > 0)
    ? ' Links that you have shared stop working.'
    : ''
  const question = `${which} deleted from this device, with all files.${links} Your memory stays.`
  if (!(await confirmDlg132('Clear all chats?', question, 'Clear all'))) return
  await allChats()
  for (const id of ids) removeChat(id)
  clearAttachments()
  // The open chat has just been removed, so a new, empty one takes its place before anything is
  // saved.
  switchChat(createChat('New Chat'))
  // Waits for the outcome of the saving, as the notice below must not claim a success that isn't
  // stored.
  const saved = await stored()
  closeSettings76()
  notify20(saved ? 'done' : 'fail', saved ? 'All chats cleared' : "Couldn't clear chats")
}

/** Nothing is deleted: the next start asks who is there. */
export async function signOut76(): Promise<void> {
  const question =
    'Vexora starts anew and asks for your name. Your chats, your memory and saved logins stay on this device.'
  if (!(await confirmDlg132('Ask who is here at the next start?', question, 'Ask', 'primary'))) return
  state.signedOut76 = true
  // Has to come before the reload, which starts again from what is stored.
  save()
  page.reload()
}
