import { save } from '#core/storage'
import { stampPendingTurn177 } from '#render/failure-answers'
import type { PreparedTurn } from '#turn/context'

/** From here on a reload takes the turn up again. A queued message has its place in the queue instead. */
export function markPending({ chat, message, text }: Pick<PreparedTurn, 'chat' | 'message' | 'text'>): void {
  if (chat.ephemeral || !message || message.queueId20) return
  chat.pendingGen57 = { t: Date.now(), text }
  stampPendingTurn177(chat, message)
  save()
}

/** Takes off this turn's own mark; another turn of the chat may have set the one that stands. */
export function unmarkPending({ chat, message }: Pick<PreparedTurn, 'chat' | 'message'>): void {
  const mark = chat.pendingGen57
  if (mark && (!mark.msgId20 || mark.msgId20 === message?.id20)) delete chat.pendingGen57
}
