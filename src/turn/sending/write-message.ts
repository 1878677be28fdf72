import { appendChatMessage20 } from '#chats/message'
import { lastSaid } from '#chats/messages/latest-answer'
import type { Whose } from '#chats/others-words'
import { ofOthersNow } from '#chats/writing/composer'
import type { Chat, Message } from '#core/records'
import { mayHoldOthers } from '#memory/of-others'
import { sitesIn } from '#rules/safety/reach'

/** Each message that the user sends enters its chat here, and knows from then on what others have written of it. */
export function writeMessage(chat: Chat, text: string, whose: Whose, more: Partial<Message> = {}): Message {
  const { pasted = [], ...others } = ofOthersNow(text, whose)
  const message: Message = { role: 'user', content: text, ts: Date.now(), ...more }
  return appendChatMessage20(chat, message, { ...others, pasted: [...pasted, ...ofOthersOnButton(chat, text)] })
}

/** A button may hold the name of a note, which others may have given it: whoever presses it has named the note alone. */
function ofOthersOnButton(chat: Chat, text: string): string[] {
  const isPressed = lastSaid(chat)?.options104?.options.some((option) => option.text === text)
  if (!isPressed) return []
  // "Delete it" they have said themselves before they were asked what they mean.
  const { content = '' } = chat.messages.findLast(({ role }) => role === 'user') ?? {}
  const rest = text.startsWith(content.trim()) ? text.slice(content.trim().length) : text
  return mayHoldOthers(rest) ? [rest] : sitesIn(text).filter((site) => text.includes(site))
}
