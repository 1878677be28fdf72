/*
 * Gives a reminder that comes again and again a last day. One function finds out whether the
 * message changes nothing but that day; the other carries it out, offers the way back and tells
 * the result. Both work on everything that wholeOf gives for a task, since one reminder may be
 * kept as several.
 */
import { whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { offerUndo } from '#kit/undo'
import { wholeTime } from '#rules/asks/reminder-asks'
import { addDays, type Day, dayText, hourText, instantIn, partsIn } from '#rules/time/calendar'
import { isOnce } from '#rules/time/schedule'
import { lastDayOf } from '#schedule/last-day-said'
import { scheduleSays } from '#schedule/says'
import { dropTask, ruleHere, type Task, taskOfCopy, wayBack, wholeOf } from '#schedule/tasks'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { giveTimes } from '#understand/branches/one-time'
import { ended } from '#understand/branches/reminder'

/** "Every day 8:00 and 20:00 until Saturday", of what comes at these hours already: only its last day is new. */
export function lastDayAtSameHours(task: Task, when: string): Day | null {
  const all = wholeOf(task)
  const last = all.length > 1 ? lastDayOf(when) : null
  // The hours are read from what is left of the sentence without its last day.
  const { clock, moreClocks = [] } = wholeTime(last?.rest ?? '')?.said ?? {}
  const hours = all.map(({ nextTs }) => hourText(partsIn(nextTs ?? 0, userZone())))
  // With 8:00 and 20:00 kept, "8:00 until Saturday" is the same reminder and "9:00 until Saturday"
  // is not. Naming no hour at all passes, too.
  const isSame = [clock, ...moreClocks].every((one) => !one || hours.includes(hourText(one)))
  return last && isSame ? last.day : null
}

export async function endOn({ chat, said }: Asked, task: Task, day: Day): Promise<Dispatch> {
  const tell = scheduleSays(said)
  const { title } = task
  // Midnight after the last day, so that this day still counts in full. A calendar day is added
  // and not 24 hours, which would miss midnight when the clocks change.
  const end = instantIn({ ...addDays(day, 1), h: 0, mi: 0 }, userZone())
  const those = wholeOf(task).filter(({ nextTs }) => (nextTs ?? 0) < end)
  const [left] = those
  // No time is left before the end, so there is nothing to keep and nothing is changed.
  if (!left?.copy) return say(chat, tell('passed'))
  const goBack = await leaveOutAfter(wholeOf(task), day, end)
  if (!goBack) return say(chat, tell('away', { now: 'time', title }))
  offerUndo(tell('notice.moved', { title }), goBack, { back: tell('again', { title }), said, isPromised: true })
  const { localId } = left.copy
  // Looked up again by their ids, because the tasks read above may still hold the rules without
  // the new end.
  const rules = those.flatMap(({ copy }) => (copy ? ruleHere(taskOfCopy(copy.localId)?.copy) : []))
  return say(chat, tell('moved', { when: whenOf(rules, said), text: ended(title) }), { reminderId: localId })
}

/** Of a few days, each time is kept by itself; of more, the rule has an end. Gives the way back, and null when the relay could not be told. */
async function leaveOutAfter(all: readonly Task[], day: Day, end: number): Promise<(() => Promise<unknown>) | null> {
  // Kept as they are now, with their old rules: the way back gives these very copies again.
  const series = all.flatMap(({ copy }) => (copy && !isOnce(copy.rule) ? copy : []))
  const beyond = all.filter(({ copy, nextTs }) => isOnce(copy?.rule) && (nextTs ?? 0) >= end)
  // Those to be dropped are joined into one task with the rest as its others, so that a single
  // call drops or restores them all.
  const [one, ...others] = beyond.map((task) => ({ ...task, others: [] }))
  // Prepared before anything is dropped, while the tasks are still there to be restored.
  const restore = one && wayBack([{ ...one, others }])
  const goBack = async () => {
    await giveTimes(series)
    await restore?.()
  }
  const until = `${dayText(day)} 23:59`
  const isGiven = await giveTimes(series.map(({ localId, rule }) => ({ localId, rule: { ...rule, until } })))
  // The single times are dropped only after the rules have been taken. If either step fails, the
  // lines below put back what was already changed, so that no half-ended reminder stays.
  if (isGiven && (!one || (await dropTask({ ...one, others })))) return goBack
  await goBack()
  return null
}
