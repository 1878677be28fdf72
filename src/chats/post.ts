import { appendChatMessage20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'

/** Puts an answer into a chat that no model has written. The caller may fill the message further and save again. */
export async function postAssistant20(chat: Chat, content: string, fields?: Partial<Message>): Promise<Message> {
  const message = appendChatMessage20(chat, { role: 'assistant', content, ts: Date.now(), ...fields })
  chat.updated = Date.now()
  save(chat)
  return message
}
