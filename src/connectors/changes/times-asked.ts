import { userZone } from '#core/zone'
import { isHour, nearestTime, shiftOf, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { textOf } from '#rules/text'
import { addDays, dayOf, dayText, instantIn, partsIn, twoDigits, wallTimeOf } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { nextFire, ruleFromArgs } from '#rules/time/schedule'
import type { SpokenTime } from '#rules/time/spoken-time'

const asTyped = /^\d{4}-\d\d-\d\d(?:[T ]\d\d:\d\d)?/

/** Also where a model has only written "tomorrow 3pm". Without an hour it's the whole day. */
export function asCalendarsTake(value: unknown): string {
  const text = textOf(value).trim()
  if (!text || asTyped.test(text)) return text
  const { time, left = '' } = nearestTime(text) ?? {}
  // Of "01/05/2027 2pm" the hour alone would be that of today.
  if (!time || /\d[./-]\d/.test(left)) return ''
  const { said } = time
  const hasHour = said.clock || said.fromNow || said.part !== undefined
  const whole = hasHour ? time : { ...time, said: { ...said, clock: hourOfDay(said) } }
  const at = textOf([ruleArgumentsOf(whole, Date.now(), userZone())?.at].flat()[0])
  return at.slice(0, hasHour ? 16 : 10)
}

/** Of "every Tuesday at 6". */
export function firstOf(value: unknown): string {
  const time = wholeTime(textOf(value))
  const args = time && ruleArgumentsOf(time, Date.now(), userZone())
  const next = args && nextFire(ruleFromArgs(args), Date.now(), userZone())
  return next ? wallText(next) : ''
}

/** Whether an order wants it again and again. */
export const isRepeated = (order: string): boolean => timesIn(order).some(({ said }) => said.every !== undefined)

/** Until midnight it is today; "Friday" means the next one as soon as that of today has begun. */
const hourOfDay = ({ weekdays }: SpokenTime['said']) => ({
  ...(weekdays ? { h: 9, mi: 0 } : { h: 23, mi: 59 }),
  isExact: true,
})

/** The days that an order itself names: "the standup on Wednesday". */
export function daysSaid(said: string): string[] {
  return timesIn(said)
    .filter((time) => !isHour(time))
    .map((time) => asCalendarsTake(said.slice(time.start, time.end)).slice(0, 10))
}

/** French writes three o'clock as "3h", and three hours as well. */
const hourAlone = /^(\d{1,2})\s?h$/i

/** "3pm" of that day. Of two hours that may be meant it is the one at which people are up. */
function hourOn(day: string, time: SpokenTime): string {
  const wall = wallTimeOf(day.slice(0, 10))
  const at = wall && ruleArgumentsOf(time, instantIn({ ...wall, h: 6, mi: 0 }, userZone()), userZone())?.at
  return `${day.slice(0, 10)} ${textOf([at].flat()[0]).slice(11, 16)}`
}

const later = (start: string, minutes: number) => wallText(instantIn(wallTimeOf(start)!, userZone()) + minutes * 60_000)

function wallText(moment: number): string {
  const { y, mo, d, h, mi } = partsIn(moment, userZone())
  return `${dayText({ y, mo, d })} ${twoDigits(h)}:${twoDigits(mi)}`
}

/**
 * A new time for something that has one: an hour alone keeps its day, and another day its hour. A model that hasn't been
 * told the day writes that of today, so the day counts only where the order or the calendar speaks of one.
 */
export function newTime(value: unknown, now: string, said: string): string {
  const text = textOf(value).trim().replace(hourAlone, '$1:00')
  if (!text) return ''
  const shift = now.length > 10 ? shiftOf(text) : null
  if (shift) return later(now, shift)
  const { time, left } = nearestTime(text) ?? {}
  if (time && !left && isHour(time)) return hourOn(now, time)
  const typed = asCalendarsTake(value)
  if (typed.length === 10 && now.length > 10) return typed + now.slice(10)
  const today = partsIn(Date.now(), userZone())
  const isGuess = typed < dayText(addDays(today, 2))
  const isUnsaid = said !== '' && timesIn(said).every(isHour)
  return typed.length > 10 && isGuess && isUnsaid ? now.slice(0, 10) + typed.slice(10) : typed
}

/** An end that lies before the beginning is that of the next day, and "an hour" is how long it takes. */
export function endAfter(start: string, value: unknown): string {
  const text = textOf(value).trim()
  const [, hour = ''] = hourAlone.exec(text) ?? []
  const isLater = Number(hour) > Number(start.slice(11, 13))
  const minutes = start.length > 10 && !isLater && wholeTime(text)?.said.fromNow
  if (minutes) return later(start, minutes)
  const end = newTime(value, start, '')
  // The day alone, which the beginning has named already.
  if (start.length > 10 && end === start) return ''
  const day = dayOf(start.slice(0, 10))
  const isBefore = end.length > 10 && start.length > 10 && end <= start && end.slice(0, 10) === start.slice(0, 10)
  return isBefore && day ? dayText(addDays(day, 1)) + end.slice(10) : end
}
