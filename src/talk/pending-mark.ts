import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { stampPendingTurn177 } from '#render/failure-answers'
import type { RunningTurn, Turn } from '#talk/turn-record'

type Marked = Pick<RunningTurn, 'chat' | 'message' | 'text'>

/** From the next save on, a reload takes the turn up again. A queued message has its place in the queue instead. */
export function stampPending({ chat, message, text }: Marked): void {
  if (isTemporary(chat) || !message || message.queueId20) return
  chat.pendingGen57 = { t: Date.now(), text }
  stampPendingTurn177(chat, message)
}

export function markPending(turn: Marked): void {
  stampPending(turn)
  save()
}

/** Takes off this turn's own mark; another turn of the chat may have set the one that stands. True when there was one. */
export function unmarkPending({ chat, message }: Pick<RunningTurn, 'chat' | 'message'>): boolean {
  const mark = chat.pendingGen57
  if (!mark || (mark.msgId20 && mark.msgId20 !== message?.id20)) return false
  delete chat.pendingGen57
  return true
}

/** Whether something will finish the turn later: the queue, or whoever takes up what was cut off. */
export function isTakenUpLater({ chatId, message }: Pick<Turn, 'chatId' | 'message'>): boolean {
  const mark = chatId ? state.chats[chatId]?.pendingGen57 : undefined
  return Boolean(message && (message.queueId20 || (mark && mark.msgId20 === message.id20)))
}
