import { lvTaskWorking33 } from '#browser/task/latest'
import { isBuilding } from '#builder/job/lock'
import type { Chat } from '#core/records'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { isProven } from '#relay/connection'
import { findMessage, markSendState20, willBeSent } from '#talk/send-label'
import type { RunningTurn } from '#talk/turn-record'

const pause = 300_000
const mostLooks = 6

/** No message says "sending" for ever: once nothing works for it any more, it offers to be sent again. */
export function watchDeadline(turn: RunningTurn): void {
  const { chat, message } = turn
  const look = (count: number) => {
    turn.deadline = setTimeout(() => {
      if (!settles(chat.id, message?.id20) && count < mostLooks) look(count + 1)
    }, pause)
  }
  look(1)
}

/** True when there is nothing left to look at. */
function settles(chatId: string, messageId: string | undefined): boolean {
  const chat = state.chats[chatId]
  const message = chat && findMessage(chat, messageId)
  if (!chat || message?.sendState20 !== 'sending') return true
  if (isAlive(chat) || willBeSent(chat, message)) return false
  delete chat.pendingGen57
  markSendState20(chat, message, 'failed')
  return true
}

/** While the connection is away, an interrupted turn keeps the promise that it will be finished. */
function isAlive(chat: Chat): boolean {
  return (
    isAnswering(chat.id) ||
    isBuilding(chat) ||
    (chat.pendingGen57 !== undefined && !isProven()) ||
    chat.messages.some((message) => lvTaskWorking33(message))
  )
}
