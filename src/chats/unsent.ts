import type { Chat, Message } from '#core/records'
import { removeQueued20 } from '#relay/offline-queue'

/** A message that is deleted or reworded must not be sent later as it was. It still stands in its chat. */
export function forgetUnsent(chat: Chat, message: Message): void {
  if (message.queueId20) removeQueued20(message.queueId20)
  delete message.queueId20
  delete message.sendState20
  if (chat.queuedTurns70) chat.queuedTurns70 = chat.queuedTurns70.filter(({ msgId20 }) => msgId20 !== message.id20)
  if (chat.messages.findLast(({ role }) => role === 'user') === message) delete chat.pendingGen57
}
