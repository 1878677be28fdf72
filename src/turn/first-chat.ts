import { newChat, takeUpcoming } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { session, state } from '#core/state'
import { cut } from '#rules/text'

/** The chat that a first message makes. */
export function addChat(text: string): Chat {
  const ephemeral = session.isTemporary
  const title = ephemeral ? 'Temporary chat' : cut(text, 36) || 'Files'
  const chat = newChat(title, { ephemeral, ...takeUpcoming() })
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  return chat
}
