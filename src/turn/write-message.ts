import { ofOthersNow } from '#chats/composer'
import { lastSaid } from '#chats/latest-answer'
import { appendChatMessage20 } from '#chats/message'
import type { Whose } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { sitesIn } from '#rules/safety/reach'

/** Each message that the user sends enters its chat here, and knows from then on what others have written of it. */
export function writeMessage(chat: Chat, text: string, whose: Whose, more: Partial<Message> = {}): Message {
  const { pasted = [], ...others } = ofOthersNow(text, whose)
  const message: Message = { role: 'user', content: text, ts: Date.now(), ...more }
  return appendChatMessage20(chat, message, { ...others, pasted: [...pasted, ...sitesOnButton(chat, text)] })
}

/** A button may hold the name of a note, and that a site: whoever presses it has named the note alone. */
function sitesOnButton(chat: Chat, text: string): string[] {
  const isPressed = lastSaid(chat)?.options104?.options.some((option) => option.text === text)
  return isPressed ? sitesIn(text).filter((site) => text.includes(site)) : []
}
