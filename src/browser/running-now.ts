/*
 * Puts browser tasks held in chat messages and long-running jobs into one list of the same shape,
 * tasks first, where each entry carries its own way to stop it.
 */
import { runningJobs, stopLongJob } from '#browser/run/long-jobs'
import { tasksAtWork } from '#browser/task/latest'
import { taskLine } from '#browser/task/line-words'
import { messageKey } from '#chats/message'
import { late } from '#core/late'
import type { RunningWork } from '#core/running-work'
import { lvHost102 } from '#rules/pages/browser-address'

/** Tasks in the browser, and jobs that need nobody. */
export function runningNow(): RunningWork[] {
  return [...tasksNow(), ...jobsNow()]
}

function jobsNow(): RunningWork[] {
  // `currentStep` counts from zero: at 0 with four steps this reads "Step 1 of 4".
  return runningJobs().map(({ id, goal, url, steps, currentStep, createdAt }) => ({
    id: `browser:${id}`,
    kind: 'browser',
    title: `Working in the browser on ${lvHost102(url)}`,
    said: goal,
    about: `Step ${currentStep + 1} of ${steps.length}`,
    startedAt: createdAt,
    stop: () => stopLongJob(id),
  }))
}

/**
 * A task with no lines yet hands `taskLine` an empty string, and one with no start time gets 0.
 */
function tasksNow(): RunningWork[] {
  return tasksAtWork().map((message) => {
    const task = message.lvTask!
    return {
      id: `browser:${messageKey(message)}`,
      kind: 'browser',
      title: `Working in the browser on ${task.host}`,
      said: task,
      about: taskLine(task, task.lines?.at(-1) ?? ''),
      detail: task.displayTitle107,
      startedAt: task.startedAt ?? 0,
      // Looked up when called, not when the list is built; while nothing is set there, stopping
      // does nothing.
      stop: () => late.lvEndTask13?.(message, 'stop'),
    }
  })
}
