/*
 * Words a stored rule in English by taking the first case that fits. Events come first, as they
 * are worded without a time; single dates drop out next; then an interval outranks a day of the
 * month, which outranks weekdays.
 */
import { isOnce, type StoredRule } from '#rules/time/schedule'

/**
 * Must stay in UTC like the dates it is given: their midnight would be the previous day in zones
 * further west.
 */
const dayName = new Intl.DateTimeFormat('en', { weekday: 'long', timeZone: 'UTC' })
const inList = new Intl.ListFormat('en')
const workdays = '1,2,3,4,5'

/** "every Monday and Friday at 09:00". Empty for what comes once, and for what has no time. */
export function repeatInWords(rule: StoredRule | null | undefined): string {
  if (rule?.kind === 'startup') return 'each time you open the app'
  if (rule?.kind === 'idle') return `when you have been quiet for ${lasting(rule.after_minutes ?? 0)}`
  if (!rule || isOnce(rule)) return ''
  const { every_minutes: minutes, between, monthly_day: day, time, days } = rule
  if (minutes) {
    const every = minutes % 60 === 0 ? (minutes === 60 ? 'hour' : `${minutes / 60} hours`) : `${minutes} minutes`
    return `every ${every}${between ? ` from ${between[0]} to ${between[1]}` : ''}`
  }
  if (day) return `on day ${day} of every month at ${time}`
  if (!time) return ''
  const named = Array.isArray(days) ? days : []
  if (named.length === 0 || named.length === 7) return `every day at ${time}`
  // Compared as text, so only days in rising order become "weekday"; 2,1,3,4,5 would be listed by
  // name.
  if (named.join() === workdays) return `every weekday at ${time}`
  // The first of January 2024 was a Monday.
  const names = named.map((one) => dayName.format(Date.UTC(2024, 0, one)))
  return `every ${inList.format(names)} at ${time}`
}

/**
 * 120 gives "2 hours", but 90 stays "90 minutes".
 */
function lasting(minutes: number): string {
  const [count, unit] = minutes >= 60 && minutes % 60 === 0 ? [minutes / 60, 'hour'] : [minutes, 'minute']
  return `${count} ${unit}${count === 1 ? '' : 's'}`
}
