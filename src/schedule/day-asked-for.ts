import { userZone } from '#core/zone'
import { timeIn, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { addDays, type Day, dayOf, dayText, instantIn, partsIn, weekdayOf } from '#rules/time/calendar'
import { aheadIn, comingIn, dayUntil, monthAheadIn, withoutPeriods } from '#rules/time/periods'
import type { SpokenTime } from '#rules/time/said-time'
import { dateOf, ruleArgumentsOf } from '#rules/time/said-to-rule'
import { nextFire, type StoredRule } from '#rules/time/schedule'
import { withTimesOfEast } from '#rules/time/without-blanks'
import { is, said } from '#wishes/said'

/** One day, from its first moment to that of the next. */
export interface DayOfList {
  from: number
  to: number
}

/** The day whose reminders a question wants, if it names one. */
export function dayOfList(question: string): DayOfList | null {
  const [now, zone] = [Date.now(), userZone()]
  const time = timeIn(withTimesOfEast(question)) ?? dayElsewhere(question)
  if (!time || time.said.every || time.said.everyMinutes || (time.said.weekdays?.length ?? 0) > 1) return null
  const at = String(ruleArgumentsOf(time, now, zone)?.at ?? '').slice(0, 10)
  // "On Friday" may be said on a Friday: that is no time to remind anybody of, but a day that can be listed.
  const day: Day | null | undefined =
    time.said.plusDays === 0 ? partsIn(now, zone) : (dayOf(at) ?? dateOf(time.said, partsIn(now, zone)))
  if (!day) return null
  const startOf = (later: number) => instantIn({ ...addDays(day, later), h: 0, mi: 0 }, zone)
  return { from: startOf(0), to: startOf(1) }
}

/** "Dzisiaj", "vandaag": of most languages times are known only with their hour. "All" before one names no day. */
function dayElsewhere(name: string): SpokenTime | null {
  const time = /^\p{L}+$/u.test(name.trim()) ? wholeTime(`${name} 12:00`) : null
  return time && Object.keys(time.said).some((part) => part !== 'clock') ? time : null
}

/** "What's on tomorrow and Friday?" */
export function daysOfList(question: string): DayOfList[] {
  const days = timesIn(question).flatMap(
    ({ start, end, said }) => dayOfList(question.slice(start, end)) ?? eachWeekday(said),
  )
  const inOrder = days.toSorted((one, other) => one.from - other.from)
  return inOrder.filter(({ from }, at) => from !== inOrder[at - 1]?.from)
}

/** "Tuesday and Wednesday" is one time, of two days. */
function eachWeekday({ every, weekdays = [] }: SpokenTime['said']): DayOfList[] {
  const today = partsIn(Date.now(), userZone())
  const ahead = every ? [] : weekdays.map((day) => addDays(today, (day - weekdayOf(today) + 7) % 7))
  return ahead.flatMap((day) => dayOfList(dayText(day)) ?? [])
}

/** The same for "next week" and "in March". Of what is only shown, "until Tuesday" is a stretch, too. */
export function spanOfList(question: string, isShown = false): DayOfList | null {
  const today = partsIn(Date.now(), userZone())
  const day = isShown && dayUntil(question, today) ? null : dayOfList(question)
  const ahead = isShown ? comingIn : aheadIn
  // To remind somebody, "next week" is this day of it.
  const isWeek = JSON.stringify(timeIn(question)?.said) === '{"plusDays":7}'
  const period = day && !isWeek ? null : (ahead(question, today) ?? monthAheadIn(question, today))
  if (!period) return day
  const startOf = (day: Day) => instantIn({ ...day, h: 0, mi: 0 }, userZone())
  return { from: startOf(dayOf(period.from)!), to: startOf(addDays(dayOf(period.to)!, 1)) }
}

/** "October", "this weekend": a model that is asked what comes then writes it where others have the name of a reminder. */
export const isSpanAlone = (name: string): boolean =>
  spanOfList(name) !== null &&
  (dayElsewhere(name) !== null ||
    said(withoutPeriods(name)).pieces.every((piece) => is(piece, 'time', 'when', 'little', 'end')))

/** Also what comes each day, of which only the next time is known otherwise. */
export function comesOn({ from, to }: DayOfList, rule: StoredRule | null | undefined): number | null {
  const at = nextFire(rule, Math.max(from - 1, Date.now()), userZone())
  return at !== null && at < to ? at : null
}
