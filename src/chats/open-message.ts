import { switchChat } from '#chats/chat'
import { state } from '#core/state'
import { wantsLessMotion } from '#kit/media'
import { findId } from '#kit/page'

const flashTime = 1800

/**
 * Opens the chat and brings the message into view. Of a long chat only the latest messages are there to be shown; with
 * an earlier one it opens at its end. False when there is no such chat.
 */
export function openMessageById103(chatId: string, messageId: string): boolean {
  if (!state.chats[chatId]) return false
  switchChat(chatId)
  const row = messageId && findId('messages')?.querySelector(`[data-msg-id74="${CSS.escape(messageId)}"]`)
  if (row) {
    row.scrollIntoView({ block: 'center', behavior: wantsLessMotion() ? 'instant' : 'smooth' })
    row.classList.add('found')
    setTimeout(() => row.classList.remove('found'), flashTime)
  }
  return true
}
