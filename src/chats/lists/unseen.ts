import type { ReplyOutcome } from '#chats/chat-fields'
import type { Chat } from '#core/records'
import { readState } from '#core/seen-replies'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'

/** From good to bad: a mark is only ever made worse, so that no later success hides a failure. */
const outcomes: ReplyOutcome[] = ['success', 'empty', 'failure']

const labels: Record<ReplyOutcome, string> = {
  success: 'New message',
  empty: 'A reply came back empty',
  failure: 'A reply failed',
}

/** A reply has landed in a chat that is not open. True when the chat's mark changed. */
export function markChatNew76(chatId: string, outcome?: string): boolean {
  const chat = state.chats[chatId]
  if (!chat || chatId === state.currentChatId) return false
  const found = outcomes.find((one) => one === outcome) ?? 'success'
  if (chat.hasNew76 && outcomes.indexOf(found) <= outcomes.indexOf(outcomeOf(chat))) return false
  chat.newOutcome149 = found
  if (!chat.hasNew76) Object.assign(chat, { hasNew76: true, unreadAt76: Date.now() })
  save()
  return true
}

export function clearChatNew76(chatId: string): boolean {
  const chat = state.chats[chatId]
  if (!chat || !takeMark(chat)) return false
  save()
  return true
}

/** Both marks at once; the caller saves. */
export function markSeen(chat: Chat): void {
  takeMark(chat)
  chat.attentionSeen172 = true
}

export function newDotHtml149(chat: Chat): Markup {
  if (!chat.hasNew76) return html``
  const outcome = outcomeOf(chat)
  return html`<span class="new-dot149" data-outcome="${outcome}" role="img" aria-label="${labels[outcome]}"></span>`
}

function outcomeOf(chat: Chat): ReplyOutcome {
  return chat.newOutcome149 ?? 'success'
}

function takeMark(chat: Chat): boolean {
  if (!chat.hasNew76) return false
  delete chat.hasNew76
  delete chat.unreadAt76
  delete chat.newOutcome149
  readState.cleared[chat.id] = Date.now()
  readState.dirty = true
  return true
}
