import { switchChat } from '#chats/chat'
import { messageKey } from '#chats/message'
import { buildAround } from '#chats/messages/message-list'
import { showPlace } from '#chats/messages/scrolling'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isWhole } from '#core/state-as-records'
import { wholeChat } from '#core/whole-chats'
import { byId } from '#kit/page'

const flashTime = 1800

/** Opens the chat and brings the message into view. False when there is no such chat. */
export function openMessageById103(chatId: string, messageId: string): boolean {
  const chat = state.chats[chatId]
  if (!chat) return false
  if (!isWhole(chatId)) {
    void wholeChat(chatId).then(() => openMessageById103(chatId, messageId))
    return true
  }
  switchChat(chatId)
  const message = messageId && chat.messages.find((one) => messageKey(one) === messageId)
  if (message) showMessage(chat, message)
  return true
}

/** However long ago it was written. `placeIn` says what of it is to be in the middle of the view. */
export function showMessage(
  chat: Chat,
  message: Message,
  placeIn: (row: HTMLElement) => Element | Range = (row) => row,
): void {
  endFlash()
  buildAround(chat, message)
  const rows = Array.from(byId('messages').children as HTMLCollectionOf<HTMLElement>)
  const row = rows.find(({ dataset }) => dataset.msgId74 === messageKey(message))
  if (!row) return
  showPlace(placeIn(row))
  row.classList.add('found')
  flash = setTimeout(endFlash, flashTime)
}

let flash: ReturnType<typeof setTimeout> | undefined

export function endFlash(): void {
  clearTimeout(flash)
  for (const row of document.querySelectorAll('.found')) row.classList.remove('found')
}
