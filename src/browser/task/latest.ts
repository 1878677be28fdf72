import type { BrowserTask } from '#chats/browser-cards'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import type { Chat, Message } from '#core/records'

/** What the first screen asks about tasks in the browser. Whatever drives one is loaded with the first of them. */

/** The message of each chat's latest task. */
export const lvActive32 = new Map<string, Message>()

/** All that have begun since the page was loaded, with their chats, the latest last. */
const begun = new Map<Message, string>()

/** From now on it is its chat's latest. Those that are at work there go on beside it. */
export function enterLatest(message: Message, chatId: string): void {
  for (const [other] of begun) if (other === message || !isAtWork(other.lvTask)) begun.delete(other)
  begun.set(message, chatId)
  lvActive32.set(chatId, message)
}

/** Its page is still there to go to. How the task has ended plays no part. */
export function isLive(task?: BrowserTask | null): task is BrowserTask {
  return Boolean(task?.sessionId && !task.ended && !task.sessionClosed14)
}

/** The run of a task has not come to its end, be it that it waits for the user. Pages opened in the chat have no run. */
export function isAtWork(task?: BrowserTask | null): task is BrowserTask {
  return Boolean(task?.jobId107 && !task.ended && (task.status === 'working' || task.status === 'needs-you'))
}

/** Whether the task may show its page again: the chat's latest one, and any that is still at work there. */
export function canReopenLiveviewTask20(message: Message, generation?: number | null): boolean {
  const task = message.lvTask
  if (!isLive(task) || (generation != null && generation !== task.gen32)) return false
  const latest = lvActive32.get(vexoChatOfMsg70(message) ?? '')
  return !latest || messageKey(latest) === messageKey(message) || isAtWork(task)
}

/** For its card's buttons. */
export function lvTaskReopenable32(message: Message): boolean {
  return canReopenLiveviewTask20(message)
}

export function lvTaskWorking33({ lvTask }: Message): boolean {
  return isAtWork(lvTask) && lvTask.status === 'working'
}

/** What is under way in a chat, or in all of them, the latest first. */
export function tasksAtWork(chatId?: string): Message[] {
  const latest = [...lvActive32].map(([id, message]) => [message, id] as const)
  return [...new Map([...begun, ...latest])]
    .filter(([message, id]) => (chatId === undefined || id === chatId) && isAtWork(message.lvTask))
    .map(([message]) => message)
    .reverse()
}

/** The one that "stop" ends, and that further wishes are meant for. */
export function taskAtWork(chatId: string): Message | null {
  return tasksAtWork(chatId)[0] ?? null
}

/** The task that an answer in words is for: where several wait for one, the latest. */
export function lvAskWaitForChat76(chatId: string): Message | null {
  return waitingIn(chatId, ({ ask76 }) => ask76?.done === false)
}

/** The same for a code that a site has sent to the user. */
export function lvCodeWaitForChat74(chatId: string): Message | null {
  return waitingIn(chatId, ({ codeWait74 }) => codeWait74?.done === false)
}

/** Whoever signs in by hand may write a code, or the password, into the chat before they say that they are done. */
export function signInWaitIn(chatId: string): Message | null {
  return waitingIn(chatId, ({ lvTask }) => lvTask?.wallKind77 === 'sign-in')
}

const waitingIn = (chatId: string, isAsked: (message: Message) => boolean): Message | null =>
  tasksAtWork(chatId).find((message) => message.lvTask?.status === 'needs-you' && isAsked(message)) ?? null

/** Something was under way when the page was left, or the page of an order is still watched. */
export function hasTaskLeft(chats: readonly Chat[]): boolean {
  return chats.some(({ messages }) => messages.some(({ lvTask }) => lvTask?.watched || isAtWork(lvTask)))
}
