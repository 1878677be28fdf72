import { broughtIn, forgetGiven, givenIn } from '#chats/composer'
import { lastSaid } from '#chats/latest-answer'
import { appendChatMessage20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { sitesIn } from '#rules/safety/reach'

/** Each message that the user sends enters its chat here, and knows from then on what others have written of it. */
export function writeMessage(chat: Chat, text: string, more: Partial<Message> = {}): Message {
  const [pasted, given] = [[...broughtIn(text), ...sitesOnButton(chat, text)], givenIn(text)]
  if (pasted.length > 0) chat.othersRead = true
  if (given.length > 0) forgetGiven(text)
  return appendChatMessage20(chat, {
    role: 'user',
    content: text,
    ts: Date.now(),
    ...more,
    ...(pasted.length > 0 && { pasted }),
    ...(given.length > 0 && { given }),
  })
}

/** A button may hold the name of a note, and that a site: whoever presses it has named the note alone. */
function sitesOnButton(chat: Chat, text: string): string[] {
  const isPressed = lastSaid(chat)?.options104?.options.some((option) => option.text === text)
  return isPressed ? sitesIn(text).filter((site) => text.includes(site)) : []
}
