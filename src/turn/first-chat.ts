/*
 * Makes the chat for a first message, puts it into the shared state and makes it the current one.
 */
import { nameByMessage } from '#chats/lists/titles'
import { newChat, takeUpcoming } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { session, state } from '#core/state'

/** The chat that a first message makes. */
export function addChat(text: string): Chat {
  const ephemeral = session.isTemporary
  const title = ephemeral ? 'Temporary chat' : text.trim() ? 'New Chat' : 'Files'
  // Spread last, so what takeUpcoming brings wins over the session's ephemeral.
  const chat = newChat(title, { ephemeral, ...takeUpcoming() })
  nameByMessage(chat, text)
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  return chat
}
