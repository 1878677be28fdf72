import { DAY_MS } from '#rules/calendar'
/** When something was last touched, as briefly as a row has room for: by the days of the calendar, not by hours. */
export function relDate186(time: number, now: number = Date.now()): string {
  if (!time || Number.isNaN(time)) return ''
  // A day on which the clocks change is an hour longer or shorter.
  const days = Math.round((startOfDay(now) - startOfDay(time)) / DAY_MS)
  if (days <= 0) return formats.time.format(time)
  if (days === 1) return 'Yesterday'
  return days < 7 ? formats.weekday.format(time) : formats.date.format(time)
}

const formats = {
  time: new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit' }),
  weekday: new Intl.DateTimeFormat('en-GB', { weekday: 'short' }),
  date: new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short' }),
}

function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0)
}
