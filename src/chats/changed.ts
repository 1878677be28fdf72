import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'

/** What follows every change of a conversation. False when it could not be stored. */
export function changed(chat: Chat): boolean {
  const saved = save(chat)
  if (chat.id === state.currentChatId) late.renderMessages?.()
  return saved
}
