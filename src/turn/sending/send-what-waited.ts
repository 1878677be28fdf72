import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { shouldQueue } from '#relay/connection'
import { start } from '#turn/sending/send'
import { takeNext } from '#turn/sending/sent-during-answer'

/** Called when a turn has ended, however it did: what was sent meanwhile takes its turn, oldest first. */
export function sendWaiting(chatId: string): void {
  const chat = state.chats[chatId]
  const order = chat && !isAnswering(chatId) && takeNext(chat)
  if (!order) return
  const begun = start({ ...order, isNext: true, background: chatId !== state.currentChatId })
  // Without a connection it has only joined the others that wait for one, and so does the next.
  if (shouldQueue()) void begun.then(() => sendWaiting(chatId))
}
