import type { TaskRun } from '#core/records'
import { state } from '#core/state'
import type { ScheduledTask } from '#schedule/offers'
import { idOf } from '#schedule/reminders-here'
import { dateAndTime } from '#settings/status/entries'
import { runsForTask105 } from '#settings/status/records'

export const titleOf = ({ text, name }: ScheduledTask): string => text || name || 'Scheduled task'

/** What keeps it from running as planned; empty when nothing does. */
export function troubleOf({ serverStatus147 }: ScheduledTask): string {
  const { status, lastResult = '' } = serverStatus147 ?? {}
  if (status === 'paused') return `Paused — ${lastResult.replace(/^paused: /, '') || 'failed 3 times in a row'}`
  if (status === 'missed') return `Missed — ${lastResult.replace(/^skipped: /, '') || 'the window passed'}`
  return ''
}

export const runsOf = (task: ScheduledTask): TaskRun[] => runsForTask105(state.runs105, idOf(task))

export function runText({ outcome, at, found }: TaskRun): string {
  return `${outcome} · ${dateAndTime(at)}${found && ` — ${found}`}`
}

/** Why a task can't be removed. What the app has set for itself says so in its own fields, whatever it is called. */
export function systemOwned105({ rule, kind, origin }: Partial<ScheduledTask>): string {
  // A routine of the user's own says after how long.
  if (rule?.kind === 'idle' && !rule.after_minutes) {
    return 'This is the idle-time pass the app runs on its own — it cannot be removed, only paused from the task itself.'
  }
  if (rule?.kind === 'tick' || kind === 'tick') {
    return 'This is the scheduler tick the app runs on its own — it cannot be removed.'
  }
  return origin === 'system' ? 'This task belongs to the app itself — it cannot be removed.' : ''
}
