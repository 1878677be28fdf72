import { lvEndTask13, switchToCloud } from '#browser/run/end-task'
import { jobInChrome, moveToCloud } from '#browser/run/long-jobs'
import { isAtWork } from '#browser/task/latest'
import { state } from '#core/state'

/** What a chat has last begun in the user's own Chrome goes on in the server's browser. False when all is done there. */
export function goOnInCloud(chatId: string): boolean {
  const job = jobInChrome(chatId)
  const message = state.chats[chatId]?.messages.findLast(
    ({ lvTask: task }) => task?.browserChoice19 === 'mychrome' && task.status !== 'completed',
  )
  if (job && job.createdAt > (message?.lvTask?.startedAt ?? 0)) {
    moveToCloud(job)
    return true
  }
  if (!message) return false
  const task = message.lvTask!
  if (isAtWork(task)) lvEndTask13(message, 'stop')
  task.mcFailed19 = true
  switchToCloud(message)
  return true
}
