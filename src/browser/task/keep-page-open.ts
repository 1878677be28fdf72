import { lv102 } from '#browser/live/record'
import { getSession } from '#browser/sessions'
import { isAtWork, isLive } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { invalidateLiveviewTask20, lvTaskSave5 } from '#browser/task/task-record'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { state } from '#core/state'

const idleMs = 600_000
const timers = new WeakMap<Message, ReturnType<typeof setTimeout>>()

/**
 * The page of a task stays when it has ended, still signed in, for whatever the user wants there next. When nobody has
 * used it for ten minutes it is closed.
 */
export function lvCloseTaskSession14(message: Message, ms: number = idleMs): void {
  clearTimeout(timers.get(message))
  if (!isLive(message.lvTask)) return
  const close = () => guard('Closing a page that nobody uses', () => closeIdle(message), undefined)
  timers.set(message, setTimeout(close, ms))
}

function closeIdle(message: Message): void {
  const task = message.lvTask!
  // It may be at work again, and then arms this anew at its end.
  if (isAtWork(message.lvTask) || !isLive(message.lvTask)) return
  const { sessionId } = task
  const isTaken = Object.values(state.chats).some(({ messages }) =>
    messages.some(({ lvTask: other }) => other !== task && other?.sessionId === sessionId && isLive(other)),
  )
  // A newer task has it, and decides.
  if (isTaken) return
  const unused = Date.now() - (getSession(sessionId!)?.lastActiveAt ?? 0)
  const isLookedAt = lv102.open && lv102.sessionId === sessionId && !document.hidden
  if (unused < idleMs || isLookedAt) {
    lvCloseTaskSession14(message, Math.max(idleMs - unused, idleMs / 10))
    return
  }
  invalidateLiveviewTask20(message)
  task.sessionClosed14 = true
  lvLine5(
    message,
    task.mcMode19
      ? 'The browser tab is still open in your Chrome — the next instruction opens a fresh tab there.'
      : 'The browser sat idle for a while, so I closed it to save your daily browser time - the next instruction opens a fresh one.',
  )
  lvTaskSave5(message)
}
