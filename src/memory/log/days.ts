import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { timeIn } from '#rules/asks/reminder-asks'
import { textOf } from '#rules/text'
import { addDays, dayOf, dayText, partsIn } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { remembered } from '#rules/worked-out-once'

/** Days as the user lives them, as texts such as "2026-06-10", which sort by time. */

export function todayKey104(now: number = Date.now()): string {
  return dayText(partsIn(now, userZone()))
}

/** Empty for a text that names no day. */
export function validDay(text: string): string {
  return dayOf(text.trim()) ? text.trim() : ''
}

/** By the calendar, so that a change of the clocks moves nothing. */
export function daysAfter(day: string, days: number): string {
  const from = dayOf(day)
  return from ? dayText(addDays(from, days)) : ''
}

/** The one day that is named. "Today" alone is no time for a reminder, but a day. */
export function dayNamed(text: string): string {
  const time = timeIn(text)
  const at = time && textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at).slice(0, 10)
  return at || (time?.said.plusDays === 0 ? todayKey104() : '')
}

/** “2027. 3. 31.” would end a Korean sentence in its middle. */
const formOf = remembered((language) => {
  const dateStyle = language.startsWith('ko') ? 'long' : 'medium'
  return new Intl.DateTimeFormat(language || undefined, { dateStyle, timeZone: 'UTC' })
})

/** As people write it who have said this. */
export const dayFor = (said: string, day: string): string => dayInWords(day, said && localeOf(said))

/** In the form of the device, or of the language that is given. */
export function dayInWords(day: string, language = ''): string {
  const found = dayOf(day)
  return found ? formOf(language).format(Date.UTC(found.y, found.mo - 1, found.d)) : ''
}
