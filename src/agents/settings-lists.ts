import { lifeLog98List, putBack, readEntry } from '#memory/life-log'
import { listOf, recordOf } from '#rules/record'
import { isOnce } from '#rules/time/schedule'
import { putReminder, type Reminder, schedulerMirrorRead20 } from '#schedule/mirror'

/** What lies beside the state, each record for itself. The state may be many millions of characters, and is not read again. */
export function withLists(text: string): string {
  const lists = JSON.stringify({ lifeLog: lifeLog98List(), reminders: schedulerMirrorRead20() })
  const rest = text.trimEnd().slice(0, -1)
  return `${rest}${rest.trim() === '{' ? '' : ','}${lists.slice(1)}`
}

/** Beside what is here: nobody has typed these in twice. False when there is no room for them. */
export function takeLists(lifeLog: unknown, reminders: unknown): boolean {
  const entries = listOf(lifeLog).flatMap((entry) => readEntry(entry) ?? [])
  const here = new Set(schedulerMirrorRead20().map(({ localId }) => localId))
  const toCome = listOf(reminders).flatMap((given) => {
    const { localId, rule, nextTs, done, delivered } = recordOf(given) as Partial<Reminder>
    const isOver = done || delivered || (isOnce(rule) && (nextTs ?? 0) < Date.now())
    // The relay knows it as one of another device, if at all, and is told anew.
    return typeof localId !== 'string' || !localId || here.has(localId) || isOver
      ? []
      : [{ ...(given as Reminder), workerId: null, workerOk: null }]
  })
  return entries.every(putBack) && toCome.every(putReminder)
}
