import { isAtWork, lvActive32 } from '#browser/task/latest'
import { late } from '#core/late'
import type { RunningWork } from '#core/running-work'

/** Tasks in the browser, one for each chat at most. */
export function runningNow(): RunningWork[] {
  return [...lvActive32].flatMap(([chatId, message]) => {
    const task = message.lvTask
    if (!isAtWork(task)) return []
    return {
      id: `browser:${chatId}`,
      kind: 'browser',
      title: `Working in the browser on ${task.host}`,
      about: task.lines?.at(-1) ?? '',
      detail: task.displayTitle107,
      startedAt: task.startedAt ?? 0,
      stop: () => late.lvEndTask13?.(message, 'stop'),
    }
  })
}
