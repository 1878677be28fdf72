import { readyToSay } from '#core/says'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { userZone } from '#core/zone'
import { notify20 } from '#kit/notices'
import { tellingOf } from '#rules/language/languages'
import { addDays, partsIn } from '#rules/time/calendar'
import { isOnce, type StoredRule } from '#rules/time/schedule'
import { deleteDropped } from '#schedule/ask-relay'
import { keepAgain, keepReminder } from '#schedule/reminders'
import { forgetReminder, type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import { folded } from '#wishes/said'

/** Vexora asks by itself how something is going. */

const daily: StoredRule = { kind: 'weekly', time: '09:00', days: [1, 2, 3, 4, 5, 6, 7] }
const failed = 'The check-in could not be saved just now.'

const keep = async (title: string, rule: StoredRule, about: { goalId: string } | { trackedId104: string }) => {
  const chat = openChat()
  const telling = tellingOf('', chat?.messages ?? []) || title
  await readyToSay(telling)
  const text = scheduleSays(telling)('checkIn', { title })
  return keepReminder({ kind: 'reminder', rule, text, chatId: chat?.id ?? null, ...about })
}

export async function scheduleGoalCheckin104(id: string): Promise<void> {
  const goal = state.goals104.list.find((one) => one.id === id)
  if (!goal) return
  if (goal.muted) return void notify20('action', 'Muted goals do not get check-ins.')
  const { isKept } = await keep(goal.title, daily, { goalId: id })
  notify20('action', isKept ? 'Daily check-in set for 9:00.' : failed)
}

export async function scheduleTrackedCheckin104(id: string): Promise<void> {
  const item = state.tracked104.list.find((one) => one.id === id)
  if (!item || item.status === 'done') return
  const at = { ...addDays(partsIn(Date.now(), userZone()), 1), h: 9, mi: 0 }
  const { isKept, localId } = await keep(item.title, { kind: 'once', at }, { trackedId104: id })
  if (isKept) item.jobId = localId
  save()
  notify20('action', isKept ? 'Check-in set for tomorrow at 9:00.' : failed)
}

/**
 * What belongs to something that is reached, muted or gone. Here it ends at once, also while the relay is away. So does a
 * reminder of the same thing: whoever has rung the bank need not be told to.
 */
const cancel = (field: 'goalId' | 'trackedId104') => async (id: string) => {
  const { title } = state.tracked104.list.find((one) => one.id === id) ?? {}
  const isSame = ({ text = '', rule }: Reminder) => title && isOnce(rule) && folded(text) === folded(title)
  const isMeant = (copy: Reminder) => copy[field] === id || isSame(copy)
  const open = schedulerMirrorRead20().filter((copy) => isMeant(copy) && !copy.done && !copy.delivered)
  if (open.length === 0) return null
  for (const { localId } of open) forgetReminder(localId)
  repaint()
  // Nobody waits for the relay, least of all an Undo.
  void deleteDropped()
  return async () => {
    for (const copy of open) await keepAgain(copy)
  }
}
type Cancel = (id: string) => Promise<(() => Promise<void>) | null>
/** They give the way back, if there was anything to end. */
export const cancelGoalJobs104: Cancel = cancel('goalId')
export const cancelTrackedJobs104: Cancel = cancel('trackedId104')
