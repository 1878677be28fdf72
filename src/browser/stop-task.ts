/*
 * Asks the user whether a task at work should end, and holds a run the agent owns while the
 * question is open. A yes passes the message on to be ended.
 */
import { isAtWork } from '#browser/task/latest'
import { lvRt5 } from '#browser/task/runs'
import { handTo } from '#browser/task/task-record'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { confirmDlg132 } from '#kit/dialogs'

/** Nothing is done in the page while the user thinks about it. */
export async function askToStop(message?: Message | null): Promise<void> {
  const task = message?.lvTask
  if (!message || !isAtWork(task)) return
  const run = lvRt5.get(message)
  const isOurs = run?.owner === 'ai'
  if (run && isOurs) handTo(run, 'paused')
  const detail = task.mcMode19
    ? 'The agent will stop where it is. Its browser window will stay open so you can take control.'
    : 'The agent will stop where it is, and its page will be closed.'
  const isSure = await confirmDlg132('Stop this task?', detail, 'Stop')
  // On a no, the owner is read again because it may have changed during the wait: only a run still
  // paused goes back to the agent.
  if (isSure) void late.lvEndTask13?.(message, 'stop')
  else if (run && isOurs && run.owner === 'paused') handTo(run, 'ai')
}
