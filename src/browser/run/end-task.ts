import { stopInOwnChrome } from '#browser/chrome/tabs-in-use'
import { isAtWork } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { leftBy } from '#browser/task/reply'
import { chatOf, invalidateLiveviewTask20, lvStatusFinish30 } from '#browser/task/task-record'
import { lvTaskRecord78 } from '#browser/task-history'
import { cancelPendingAsks74 } from '#chats/ask-once'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Message } from '#core/records'

/** Ends a task together with its page. A second time changes nothing. */
export function lvEndTask13(message: Message, reason?: 'stop'): void {
  const task = message.lvTask
  if (!task || task.ended) return
  const wasAtWork = isAtWork(task)
  const chatId = vexoChatOfMsg70(message)
  const chat = chatOf(message)
  const left = wasAtWork ? leftBy(task) : ''
  invalidateLiveviewTask20(message)
  // Its question would otherwise wait for an answer that nobody hears.
  if (wasAtWork && chatId) cancelPendingAsks74(chatId, messageKey(message))
  lvStatusFinish30(task)
  if (wasAtWork) lvTaskRecord78({ id: messageKey(message), status: 'interrupted', finishedAt: Date.now() })
  const stopped = task.mcMode19 ? 'Stopped — the browser stays open so you can take control.' : 'Stopped.'
  if (task.mcMode19)
    void guard('Stopping in the user’s Chrome', () => stopInOwnChrome(task, reason !== 'stop'), undefined)
  const closed = task.mcMode19 ? 'The tab in your Chrome is yours alone again.' : 'Browser closed.'
  lvLine5(message, reason === 'stop' && wasAtWork ? stopped : closed)
  if (chat && left) void postAssistant20(chat, left, { ofTask: messageKey(message) })
}
