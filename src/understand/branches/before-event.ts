import { userZone } from '#core/zone'
import { timesIn } from '#rules/asks/reminder-asks'
import { contentWords104 } from '#rules/language/titles'
import { DAY_MS, hourText, partsIn, type ZoneParts } from '#rules/time/calendar'
import { isSameOnDial } from '#rules/time/said-time'
import { isOnce, type StoredRule } from '#rules/time/schedule'
import { type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { changeTask, dropTask, type Task, taskOfCopy, wholeOf } from '#schedule/tasks'

/**
 * "Dentist, 08:00", an hour before "Dentist" at eight: it only reminds of that, so it goes where the appointment goes. "Ring the dentist" and
 * "Bring the X-ray to the dentist" name no hour of it, and stay.
 */
export function thoseBefore(...events: readonly Task[]): Task[] {
  const ids = events.flatMap((event) =>
    comesAt(event.copy) && wholeOf(event).length <= 1 ? (event.copy?.localId ?? []) : [],
  )
  const all = ids.length > 0 ? schedulerMirrorRead20() : []
  return all
    .filter((one) => ids.includes(eventOf(one, all)?.localId ?? ''))
    .flatMap(({ localId }) => taskOfCopy(localId) ?? [])
}

/** "Meeting with Ben, 09:00" is before the next one that is called so and is then, and before no other meeting of the week. */
function eventOf(one: Reminder, all: readonly Reminder[]): Reminder | undefined {
  const { text = '' } = one
  const then = comesAt(one)
  const hours = timesIn(text).flatMap(({ said: { clock } }) => clock ?? [])
  if (!then || hours.length === 0) return undefined
  const named = contentWords104(text)
  const wordsOf = (event: Reminder) => [...contentWords104(event.text ?? '')]
  const isEvent = (event: Reminder) => {
    const at = comesAt(event)
    const words = wordsOf(event)
    const isNear = at !== null && at > then && at < then + longestBefore
    const isThen = () => hours.some((clock) => isSameOnDial(clock, partsIn(at!, userZone())))
    return isNear && words.length > 0 && words.every((word) => named.has(word)) && isThen()
  }
  const byTime = (a: Reminder, b: Reminder) => a.nextTs! - b.nextTs! || wordsOf(b).length - wordsOf(a).length
  return all.filter(isEvent).sort(byTime)[0]
}
const longestBefore = 15 * DAY_MS

/** "The meeting is off": of "Meeting with Ann" and "Meeting with Ann, 15:00", the meeting itself is meant. */
export function withoutThoseBefore(found: Task[]): Task[] {
  const before = found.length > 1 ? thoseBefore(...found).map(({ copy }) => copy?.localId) : []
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
function withHour(text: string, old: Hour, now: Hour): string {
  const own = timesIn(text).find(({ said: { clock } }) => isSameOnDial(clock, old))
  if (!own) return text
  const span = text.slice(own.start, own.end).replace(hour, hourText(now))
  return text.slice(0, own.start) + span + text.slice(own.end)
}
const hour = /\d{1,2}(?:[:.h]\d\d|h(?!\p{L}))?(?:\s?[ap]\.?m\b\.?)?/iu
