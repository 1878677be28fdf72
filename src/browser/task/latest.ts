import type { BrowserTask } from '#chats/browser-cards'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import type { Chat, Message } from '#core/records'

/** What the first screen asks about tasks in the browser. Whatever drives one is loaded with the first of them. */

/** The message of each chat's latest task. */
export const lvActive32 = new Map<string, Message>()

/** Its page is still there to go to. How the task has ended plays no part. */
export function isLive(task?: BrowserTask | null): task is BrowserTask {
  return Boolean(task?.sessionId && !task.ended && !task.sessionClosed14)
}

/** The run of a task has not come to its end, be it that it waits for the user. Pages opened in the chat have no run. */
export function isAtWork(task?: BrowserTask | null): task is BrowserTask {
  return Boolean(task?.jobId107 && !task.ended && (task.status === 'working' || task.status === 'needs-you'))
}

/** Whether the task may show its page again: only the chat's latest one, and not after its end. */
export function canReopenLiveviewTask20(message: Message, generation?: number | null): boolean {
  const task = message.lvTask
  if (!isLive(task) || (generation != null && generation !== task.gen32)) return false
  const latest = lvActive32.get(vexoChatOfMsg70(message) ?? '')
  return !latest || messageKey(latest) === messageKey(message)
}

/** For its card's buttons. */
export function lvTaskReopenable32(message: Message): boolean {
  return canReopenLiveviewTask20(message)
}

export function lvTaskWorking33({ lvTask }: Message): boolean {
  return isAtWork(lvTask) && lvTask.status === 'working'
}

/** What could be stopped in a chat. */
export function taskAtWork(chatId: string): Message | null {
  const message = lvActive32.get(chatId)
  return message && isAtWork(message.lvTask) ? message : null
}

/** The chat's task, while it waits for an answer in words. */
export function lvAskWaitForChat76(chatId: string): Message | null {
  const message = taskAtWork(chatId)
  return message?.lvTask?.status === 'needs-you' && message.ask76?.done === false ? message : null
}

/** The chat's task, while it waits for a code that its site has sent to the user. */
export function lvCodeWaitForChat74(chatId: string): Message | null {
  const message = taskAtWork(chatId)
  return message?.lvTask?.status === 'needs-you' && message.codeWait74?.done === false ? message : null
}

/** Something was under way when the page was left. */
export function hasTaskLeft(chats: readonly Chat[]): boolean {
  return chats.some(({ messages }) => messages.some(({ lvTask }) => isAtWork(lvTask)))
}
