import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import type { Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { choiceRow } from '#kit/setting-rows'
import { type ItemRule, permFor105, setPerm105 } from '#rules/records/item-rules'
import { reminderNamed } from '#schedule/reminders-here'

const levels = [
  ['allow', 'Allow'],
  ['ask', 'Ask'],
  ['deny', 'Deny'],
] as const

/** Whether a task may run when its time has come, and what it may do then. A change of it is for `permitTask`. */
export function permissionRows(id: string): Markup[] {
  const { kind } = reminderNamed(id) ?? {}
  // A post goes out by itself at its time, when nobody may be there to be asked.
  const options = kind === 'publish' ? levels.filter(([level]) => level !== 'ask') : levels
  const run = choiceRow({ title: 'When it is due', name: 'read', chosen: permFor105(state.perms105, id), options })
  // All others only tell something.
  if (kind !== 'task') return [run]
  const chosen = permFor105(state.perms105, id, 'write')
  const about = 'Lists, notes, reminders, mail and whatever else it would add, change or send'
  return [run, choiceRow({ title: 'When it changes something', about, name: 'write', chosen, options: levels })]
}

/** What is denied stops on the server too: it looks at no page for it, and sends no notification. */
export async function permitTask(id: string, operation: keyof ItemRule, level: string): Promise<void> {
  const wasDenied = permFor105(state.perms105, id) === 'deny'
  setPerm105(state.perms105, id, operation, level)
  save()
  const isDenied = permFor105(state.perms105, id) === 'deny'
  if (isDenied === wasDenied) return
  const answer = await late.schedulerPatch20?.(id, { enabled: !isDenied })
  if (answer && !answer.ok) notify20('action', answer.error)
}
