import { userZone } from '#core/zone'
import { timesIn } from '#rules/asks/reminder-asks'
import { contentWords104 } from '#rules/language/titles'
import { DAY_MS, partsIn, twoDigits, type ZoneParts } from '#rules/time/calendar'
import { isOnce, type StoredRule } from '#rules/time/schedule'
import { isSameOnDial } from '#rules/time/spoken-time'
import { type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { changeTask, dropTask, type Task, taskOfCopy, wholeOf } from '#schedule/tasks'

/**
 * "Dentist, 08:00", an hour before "Dentist" at eight: it only reminds of that, so it goes where the appointment goes. "Ring the dentist" and
 * "Bring the X-ray to the dentist" name no hour of it, and stay.
 */
export function thoseBefore(event: Task): Task[] {
  const { title, copy } = event
  const at = comesAt(copy)
  const words = [...contentWords104(title)]
  if (!at || words.length === 0 || wholeOf(event).length > 1) return []
  const hour = partsIn(at, userZone())
  const isOfIt = (one: Reminder) => {
    const { text = '' } = one
    const then = comesAt(one) ?? at
    const named = contentWords104(text)
    const isNear = then < at && then > at - longestBefore
    return (
      isNear &&
      words.every((word) => named.has(word)) &&
      timesIn(text).some(({ said: { clock } }) => isSameOnDial(clock, hour))
    )
  }
  return schedulerMirrorRead20()
    .filter(isOfIt)
    .flatMap(({ localId }) => taskOfCopy(localId) ?? [])
}
const longestBefore = 15 * DAY_MS

/** "The meeting is off": of "Meeting with Ann" and "Meeting with Ann, 15:00", the meeting itself is meant. */
export function withoutThoseBefore(found: Task[]): Task[] {
  const before = found.length > 1 ? found.flatMap(thoseBefore).map(({ copy }) => copy?.localId) : []
  return found.filter(({ copy }) => !before.includes(copy?.localId))
}

/** Of what comes but once, and is still to come. */
function comesAt(copy?: Reminder): number | null {
  const { nextTs, rule, done, delivered } = copy ?? {}
  return nextTs && nextTs > Date.now() && isOnce(rule) && !done && !delivered ? nextTs : null
}

/** They come as long before it as they did. Gives when they come now, and the way back. */
export async function moveAlong(
  those: readonly Task[],
  event: Task,
  now: number,
): Promise<{ rules: StoredRule[]; goBack: () => Promise<unknown> }> {
  const zone = userZone()
  const old = event.copy!.nextTs!
  const [before, then] = [partsIn(old, zone), partsIn(now, zone)]
  const rules: StoredRule[] = []
  for (const one of those) {
    const at = one.copy!.nextTs! + now - old
    const isAsBefore = before.h === then.h && before.mi === then.mi
    const text = isAsBefore ? one.title : withHour(one.title, before, then)
    const rule: StoredRule = { kind: 'once', at: partsIn(at, zone) }
    // The appointment is so soon that its reminder would have come already.
    if (at <= Date.now()) await dropTask(one)
    else if (await changeTask(one, text, rule)) rules.push(rule)
  }
  const goBack = () =>
    Promise.all(
      those.flatMap(({ title, copy }) => {
        const same = taskOfCopy(copy!.localId)
        return same ? changeTask(same, title, copy!.rule ?? null) : []
      }),
    )
  return { rules, goBack }
}

type Hour = Pick<ZoneParts, 'h' | 'mi'>

/** "Dentist at 8 am", once that is at three: "Dentist at 15:00" */
function withHour(text: string, old: Hour, { h, mi }: Hour): string {
  const own = timesIn(text).find(({ said: { clock } }) => isSameOnDial(clock, old))
  if (!own) return text
  const span = text.slice(own.start, own.end).replace(hour, `${twoDigits(h)}:${twoDigits(mi)}`)
  return text.slice(0, own.start) + span + text.slice(own.end)
}
const hour = /\d{1,2}(?:[:.h]\d\d|h(?!\p{L}))?(?:\s?[ap]\.?m\b\.?)?/iu
