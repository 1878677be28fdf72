import { goOnWatching } from '#browser/run/look-again'
import { enterLatest, isAtWork } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { lvReportResult14 } from '#browser/task/report'
import { lvRt5 } from '#browser/task/runs'
import { runTask } from '#browser/task/start'
import { invalidateLiveviewTask20, lvTaskSave5 } from '#browser/task/task-record'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'

/** After a reload: what was under way goes on where it was. */
export function goOnAfterReload(chats: readonly Chat[] = Object.values(state.chats)): void {
  for (const chat of chats) {
    for (const message of chat.messages)
      if (message.lvTask?.watched) void guard('Looking at a page once more', () => goOnWatching(message), undefined)
    const left = chat.messages.filter(({ lvTask }) => isAtWork(lvTask))
    if (left.length === 0 || left.some((message) => lvRt5.has(message))) continue
    // Nobody hears the answers to their questions any more: they ask again.
    chat.messages = chat.messages.filter(
      ({ confirm74 }) => !confirm74?.kind?.startsWith('browser-') || confirm74.resolved,
    )
    for (const message of left) {
      const { status, sessionId } = message.lvTask!
      // Its question still stands there: were it asked anew, an answer that is written meanwhile would be lost.
      if (status === 'needs-you' && message.ask76?.done === false && sessionId) enterLatest(message, chat.id)
      // One that had no page yet has nothing to go on with.
      else if (sessionId) {
        lvLine5(message, 'Going on after the page was loaded anew.')
        runTask(message)
      } else void guard('Ending a task in the browser', () => endAfterReload(message), undefined)
    }
  }
}

async function endAfterReload(message: Message): Promise<void> {
  Object.assign(message.lvTask!, { status: 'failed', failReason: 'no session' })
  lvLine5(
    message,
    "I couldn't pick this browser task back up — the browser never opened. Send a new instruction to start over.",
  )
  await lvReportResult14(message)
  invalidateLiveviewTask20(message)
  lvTaskSave5(message)
}
