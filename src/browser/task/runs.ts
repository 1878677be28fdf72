import { lv102 } from '#browser/live/record'
import { tasksAtWork } from '#browser/task/latest'
import type { BrowserTask, Run } from '#browser/task/task-record'
import type { Message } from '#core/records'

/** The run of each task that is under way, by its message. Empty after a reload. */
export const lvRt5 = new Map<Message, Run>()

export const runOf = (task: BrowserTask): Run | undefined => [...lvRt5].find(([{ lvTask }]) => lvTask === task)?.[1]

/** The task that waits until the user has done something by hand in its page, and asks nothing. */
export const heldByUserIn = (chatId: string): Message | undefined =>
  tasksAtWork(chatId).find((message) => {
    const { status, wallKind77 } = message.lvTask!
    const isAtWall = status === 'needs-you' && Boolean(wallKind77) && wallKind77 !== 'question'
    return isAtWall || lvRt5.get(message)?.owner === 'user'
  })

/** The page on screen is the user's to click and type in, unless a task works there and has not handed it over. */
export function lvIsDriving13(): boolean {
  const run = lv102.taskMsg && lvRt5.get(lv102.taskMsg)
  return !run || run.owner === 'user'
}
