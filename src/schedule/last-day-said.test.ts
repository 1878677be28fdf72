/*
 * Checks how the end named in a message limits a reminder that comes again and again. untilLastDay
 * gets the times already understood, finds the end in the message and gives back either up to 14
 * single times or one rule with an end, or null where no end applies. All dates depend on the
 * faked clock, which is set before each test and given back after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { untilLastDay } from '#schedule/last-day-said'
import { freshState } from '../../tests/support/fresh-state'

// Months count from 0, so 5 is June. At half past six, 06:00 is over for today and 08:00 is still
// to come, which several rows depend on. Only Date is faked; timers run as usual.
beforeEach(() => {
  // Wednesday, 10 June, half past six.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 5, 10, 6, 30) })
  freshState()
})
afterEach(() => void vi.useRealTimers())

/**
 * Two hours a day and no end: with “today and tomorrow” that makes 2 × 2 = 4 times.
 */
const daily = { time: ['08:00', '20:00'] }

// Each row holds the message, the times understood from it, and the result: a list of day and
// hour, “until …” for more than 14 times, or undefined for no end. A span counts from the first
// time still ahead: “for 8 days, 3 times a day” starts on the 10th at 14:00, so it is over on the
// 18th at 14:00, and 06:00 that day is the last.
test.each([
  ['remind me at 8 and 20 to take it, today and tomorrow', daily, '10 08, 10 20, 11 08, 11 20'],
  [
    "à 8h et 20h, aujourd'hui et demain",
    { at: ['2026-06-10 08:00', '2026-06-10 20:00'] },
    '10 08, 10 20, 11 08, 11 20',
  ],
  ['jeden Tag um 8 bis Freitag', { time: '08:00' }, '10 08, 11 08, 12 08'],
  ['drei Tage lang um 8', { time: '08:00' }, '10 08, 11 08, 12 08'],
  ['todo dia às 8 por 3 dias', { time: '08:00' }, '10 08, 11 08, 12 08'],
  ['every day at 8 for a week', { time: '08:00' }, '10 08, 11 08, 12 08, 13 08, 14 08, 15 08, 16 08'],
  ['tous les jours à 8h pour 3 jours', { time: '08:00' }, '10 08, 11 08, 12 08'],
  ['jeden Tag um 8 bis 12.6.', { time: '08:00' }, '10 08, 11 08, 12 08'],
  ['jeden Tag um 8 bis zum 12. Juni', { time: '08:00' }, '10 08, 11 08, 12 08'],
  [
    'Montag bis Freitag 8:00 bis 16. Juni',
    { time: '08:00', days: [1, 2, 3, 4, 5] },
    '10 08, 11 08, 12 08, 15 08, 16 08',
  ],
  ["tous les jours à 8h jusqu'au 12/6", { time: '08:00' }, '10 08, 11 08, 12 08'],
  ['todos los días a las 8 hasta el 12/6', { time: '08:00' }, '10 08, 11 08, 12 08'],
  // Today's hour is over: there are three all the same.
  ['every day at 6 for 3 days', { time: '06:00' }, '11 06, 12 06, 13 06'],
  ['take it for 2 days, at 6 and at 20', { time: ['06:00', '20:00'] }, '10 20, 11 06, 11 20, 12 06'],
  ['jeden Tag um 8, aber nur bis Freitag', { time: '08:00' }, '10 08, 11 08, 12 08'],
  // More of them are one series.
  ['every day at 8 for 90 days', { time: '08:00' }, 'until 2026-09-07 08:00'],
  ['every day at 8 for a month', { time: '08:00' }, 'until 2026-07-09 08:00'],
  ['cada lunes a las 9 durante un mes', { time: '09:00', days: [1] }, '15 09, 22 09, 29 09, 06 09, 13 09'],
  ['8, 2 and 10pm, till next wednesday', { time: ['08:00', '14:00', '22:00'] }, 'until 2026-06-17 22:00'],
  ['for 8 days, 3 times a day', { time: ['06:00', '14:00', '22:00'] }, 'until 2026-06-18 06:00'],
  [
    'every 6 hours until tomorrow 21:30',
    { every_minutes: 360, start: '06:30' },
    '10 12, 10 18, 11 00, 11 06, 11 12, 11 18',
  ],
  [
    'every 4 hours from 8 to 20 until Friday',
    { every_minutes: 240, between: ['08:00', '20:00'] },
    '10 08, 10 12, 10 16, 10 20, 11 08, 11 12, 11 16, 11 20, 12 08, 12 12, 12 16, 12 20',
  ],
  ['every day 20:00 until 2026-06-12 18:00', { time: '20:00' }, '10 20, 11 20'],
  [
    'Monday and Wednesday 19:00 until 1 July',
    { at: ['2026-06-15 19:00', '2026-06-17 19:00'] },
    '15 19, 17 19, 22 19, 24 19, 29 19, 01 19',
  ],
  [
    'Monday and Wednesday 19:00 until 1 September',
    { at: ['2026-06-15 19:00', '2026-06-17 19:00'] },
    'until 2026-08-31 19:00',
  ],
  // Nothing ends here.
  ['book due Monday 9:00 until 1 July', { at: '2026-06-15 09:00' }, undefined],
  ['every day at 8', { time: '08:00' }, undefined],
  ['every day at 8 until 9', { time: '08:00' }, undefined],
  ["I've had this cough for 3 days, remind me every day at 8", { time: '08:00' }, undefined],
  ['every Monday at 9, we forgot it for two weeks', { time: '09:00', days: [1] }, undefined],
  ["I'm free today and tomorrow. Remind me every day at 8", { time: '08:00' }, undefined],
  ['jeden Tag um 8, bis morgen!', { time: '08:00' }, undefined],
  ['todos los días a las 8. ¡Hasta mañana!', { time: '08:00' }, undefined],
  ['every Monday at 9 to order food for 7 days', { time: '09:00', days: [1] }, undefined],
  ['tomorrow at 8, the shop is open until Friday', { at: '2026-06-11 08:00' }, undefined],
  ['today at 8 to pack for 3 days', { at: '2026-06-10 08:00' }, undefined],
])('“%s”, understood as %j, comes on %s', (message, given, wanted) => {
  // The thing is the same for every row, but matters only where the end found is part of it: “for
  // 7 days” in “to order food for 7 days” then ends nothing.
  const found = untilLastDay(given, message, 'Order food for 7 days', Date.now())
  const at = found?.times.at as string[] | undefined
  // Characters 8 to 12 of “2026-06-10 08:00” are “10 08”. Month and minutes are dropped, so “29
  // 09, 06 09” runs on into July.
  const times = at?.map((one) => one.slice(8, 13)).join(', ')
  // Without a list of times, the end of the rule is compared instead.
  expect(found ? (times ?? `until ${found.times.until}`) : undefined).toBe(wanted)
})
