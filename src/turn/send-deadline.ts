import { late } from '#core/late'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { isQueued } from '#relay/offline-queue'
import type { Turn } from '#turn/context'
import { markSendState20 } from '#turn/send-label'

const pause = 300_000
const mostLooks = 6

/** No message says "sending" for ever: once nothing works for it any more, it offers to be sent again. */
export function watchDeadline(turn: Turn, look = 1): void {
  setTimeout(() => {
    const chat = turn.chatId ? state.chats[turn.chatId] : undefined
    if (!chat || turn.message?.sendState20 !== 'sending') return
    const alive =
      isAnswering(chat.id) ||
      late.isBuilding?.(chat) ||
      isQueued(turn.message.queueId20) ||
      chat.messages.some((message) => late.lvTaskWorking33?.(message))
    if (!alive) {
      delete chat.pendingGen57
      markSendState20(chat, turn.message, 'failed')
    } else if (look < mostLooks) watchDeadline(turn, look + 1)
  }, pause)
}
