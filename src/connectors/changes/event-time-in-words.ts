/*
 * Words the time of an event for a listener, in their zone and language, leaving out the day or
 * year where it can be spared.
 */
import { instantIn, wallTimeOf } from '#rules/time/calendar'
import { withHalfOfDay } from '#rules/time/half-of-day'
import type { Listener } from '#rules/time/when-words'

const dayForm = { weekday: 'short', day: 'numeric', month: 'short' } as const
const hourForm = { hour: 'numeric', minute: '2-digit' } as const

/** "Fri 1 Jan, 10:00", and of a second time on the same day the hour alone. */
export function eventTime(time: string, { zone: timeZone, locale, now }: Listener, before = ''): string {
  const instantOf = (text: string) => {
    const wall = wallTimeOf(text)
    // "2027-01-01 10:00+02:00" is a fixed moment, while "2027-01-01 10:00" is read on the
    // listener's clock.
    const isMoment = /(?:Z|[+-]\d\d:?\d\d)$/.test(text.slice(16))
    return isMoment || !wall ? Date.parse(text) : instantIn(wall, timeZone)
  }
  const at = instantOf(time)
  if (Number.isNaN(at)) return time
  const [hasHour, hadHour] = [time, before].map((text) => text.length > 10)
  const dayOf = (instant: number, form: Intl.DateTimeFormatOptions) =>
    withHalfOfDay(new Intl.DateTimeFormat(locale, { ...form, timeZone }).format(instant))
  const yearOf = (instant: number) => dayOf(instant, { year: 'numeric' })
  // Both must hold: in December, 3 January goes without its year.
  const isFar = Math.abs(at - now) > 182 * 86_400_000 && yearOf(at) !== yearOf(now)
  // A day alone has ten characters, so it never counts as the same day.
  const isSameDay = hasHour && hadHour && dayOf(at, dayForm) === dayOf(instantOf(before), dayForm)
  return dayOf(at, {
    ...(!isSameDay && dayForm),
    ...(isFar && !isSameDay && { year: 'numeric' }),
    ...(hasHour && hourForm),
  })
}
