import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import type { Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { choiceRow } from '#kit/setting-rows'
import { permFor105, setPerm105 } from '#rules/records/item-rules'
import { reminderNamed } from '#schedule/mirror'

const levels = [
  ['allow', 'Allow'],
  ['ask', 'Ask'],
  ['deny', 'Deny'],
] as const

/** Whether a task may run when its time has come. A change of it is for `permitTask`. */
export function permissionRow(id: string): Markup {
  // A post goes out by itself at its time, when nobody may be there to be asked.
  const options = reminderNamed(id)?.kind === 'publish' ? levels.filter(([level]) => level !== 'ask') : levels
  return choiceRow({ title: 'When it is due', name: 'run', chosen: permFor105(state.perms105, id), options })
}

/** What is denied stops on the server too: it looks at no page for it, and sends no notification. */
export async function permitTask(id: string, level: string): Promise<void> {
  const wasDenied = permFor105(state.perms105, id) === 'deny'
  setPerm105(state.perms105, id, level)
  save()
  const isDenied = level === 'deny'
  if (isDenied === wasDenied) return
  const answer = await late.schedulerPatch20?.(id, { enabled: !isDenied })
  if (answer && !answer.ok) notify20('action', answer.error)
}
