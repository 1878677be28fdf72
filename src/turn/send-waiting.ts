import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { start } from '#turn/send'
import { takeNext } from '#turn/waiting'

/** Called when a turn has ended, however it did: what was sent meanwhile takes its turn, oldest first. */
export function sendWaiting(chatId: string): void {
  const chat = state.chats[chatId]
  const order = chat && !isAnswering(chatId) && takeNext(chat)
  if (order) void start({ ...order, isNext: true, background: chatId !== state.currentChatId })
}
