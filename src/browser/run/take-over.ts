import { lvPaintStatus13 } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { lvUnlockLiveSession40 } from '#browser/run/input'
import { goOnWith } from '#browser/run/stages'
import { isAtWork } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { lvRt5 } from '#browser/task/runs'
import { runTask } from '#browser/task/start'
import { handTo } from '#browser/task/task-record'
import type { Message } from '#core/records'

/** The user takes the page, or gives it back: the task waits meanwhile, and then reads it anew. */
export function lvToggleDrive5(): void {
  const message = lv102.taskMsg
  const run = message && lvRt5.get(message)
  if (message && run && isAtWork(message.lvTask)) {
    if (run.owner !== 'user') {
      lvUnlockLiveSession40()
      handTo(run, 'user')
      lvLine5(
        message,
        "You've taken control of the browser — I'll wait while you work. Press Done when you're finished.",
      )
    } else goOnWith(message)
  }
  lvPaintStatus13()
}

/** "I've done it — continue". */
export function continueTask(message: Message): void {
  if (!goOnWith(message) && isAtWork(message.lvTask)) runTask(message)
}
