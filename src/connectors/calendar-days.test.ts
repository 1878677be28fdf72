/*
 * Sets the date within one week and checks where “this week” ends: daysOf shows seven days from
 * Friday on, so that Friday the 8th reaches the 14th, while stretchIn stops at Sunday.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { daysOf, stretchIn } from '#connectors/calendar-days'

afterEach(() => void vi.useRealTimers())

test.each([
  ['2027-01-06', 'Wednesday', '2027-01-10', '2027-01-10'],
  ['2027-01-07', 'Thursday', '2027-01-10', '2027-01-10'],
  ['2027-01-08', 'Friday', '2027-01-14', '2027-01-10'],
  ['2027-01-10', 'Sunday', '2027-01-16', '2027-01-10'],
])('on %s, a %s, “this week” is shown up to %s and deleted up to %s', (today, _, shown, deleted) => {
  // Only Date is faked, so real timers go on running.
  vi.useFakeTimers({ now: new Date(`${today}T12:00:00`), toFake: ['Date'] })
  for (const week of ['this week', 'diese Woche', 'esta semana', 'cette semaine', '这周']) {
    const days = (last: string) => ({ timeMin: today, timeMax: `${last} 23:59` })
    // The model's words are left empty, so the days can come only from the question.
    expect([daysOf('', `${week}?`), stretchIn(week)]).toEqual([days(shown), days(deleted)])
  }
  const next = today < '2027-01-11' ? { timeMin: '2027-01-11', timeMax: '2027-01-17 23:59' } : null
  expect(daysOf('', 'What is on next week?')).toEqual(next)
})
