import { createBeside, switchChat } from '#chats/chat'
import { newMessageId20 } from '#chats/message'
import { notOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { ParsedMessage } from '#rules/records/chat-export'

/** Makes a chat of what was said elsewhere, and opens it. Those who speak in it give no orders here. */
export function importParsedChat129(title: string, messages: ParsedMessage[], more: Partial<Chat> = {}): Chat {
  const chat = state.chats[createBeside(title)]!
  const now = Date.now()
  const named = messages.map((message) => {
    const id = newMessageId20()
    return notOfUser({ ...message, id20: id, id, brought: true as const })
  })
  Object.assign(chat, { messages: named, imported129: true, created: now, updated: now, ...more })
  switchChat(chat.id)
  return chat
}
