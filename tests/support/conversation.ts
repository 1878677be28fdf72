import { renderMessages } from '#chats/messages/message-list'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { openPage } from './page'

let count = 0

/** A message with ids of its own. What it holds beyond that is the test's matter. */
export function says(role: Message['role'], content: string, more: Partial<Message> = {}): Message {
  count += 1
  return { role, content, ts: count, id20: `m${count}`, id: `m${count}`, ...more }
}

/** Opens a chat with these messages on the app's page. */
export function showChat(messages: Message[], more: Partial<Chat> = {}): Chat {
  openPage()
  count += 1
  const chat = newChat('Chat', { id: `chat-${count}`, messages, ...more })
  state.chats[chat.id] = chat
  state.currentChatId = chat.id
  renderMessages()
  return chat
}

/** The row of one message as the page shows it now. */
export function rowOf(message: Message): HTMLElement {
  return document.querySelector<HTMLElement>(`[data-msg-id74="${message.id20}"]`)!
}

/** Shows the message as the only one of a chat. */
export function showMessage(message: Message, more: Partial<Chat> = {}): HTMLElement {
  showChat([message], more)
  return rowOf(message)
}

/** What the elements say, with every stretch of white space as one blank. */
export function wordsOf(root: ParentNode, selector: string): string[] {
  return Array.from(root.querySelectorAll(selector), ({ textContent }) => textContent!.replace(/\s+/g, ' ').trim())
}

/** Presses it, and waits for the next frame. */
export function press(root: ParentNode, selector: string): void {
  root.querySelector<HTMLElement>(selector)!.click()
  paintNow()
}
