/*
 * Checks how times are read out of an order, from the closest rule that can be kept to the
 * finished reminder. Most tables compare just the fields that matter, so extra ones in a result
 * don't fail them.
 */
import { expect, test } from 'vitest'
import { nearestTime, reminderIn, timesIn, wholeTime } from '#rules/asks/reminder-asks'

// Every 12 hours from 21:00 gives 24 / 12 = 2 hours: 21 and (21 + 12) % 24 = 9. Without a start
// hour the interval stays in minutes.
test.each([
  ['every 12 hours for 3 days, from 21:00', { every: 'day', clock: { h: 21 }, moreClocks: [{ h: 9 }] }],
  ['every 8 hours for a week', { everyMinutes: 480 }],
  ['every day at 9 for 5 days', { every: 'day', clock: { h: 9 } }],
])('the nearest to “%s” keeps how often it comes', (text, nearest) =>
  expect(nearestTime(text)?.time.said).toMatchObject(nearest),
)

// The shortest run of words that leaves a readable time is dropped.
test.each([
  ['every day 8:00 until Sunday', 'until Sunday'],
  ['jeden Tag 8:00 bis Freitag', 'bis Freitag'],
  ['every morning this week at 8', 'this week'],
  ['every day on weekdays 9:00', 'every day'],
  ['every day 18:00 for 5 days', 'for 5 days'],
])('of “%s” only “%s” is left out', (text, left) => expect(nearestTime(text)?.left).toBe(left))

// 2 × 60 + 30 = 150, and 3 × 1440 + 120 = 4440.
test.each([
  ['7h et 19h', { clock: { h: 7 }, moreClocks: [{ h: 19 }] }],
  ['9h, 13h et 18h', { clock: { h: 9 }, moreClocks: [{ h: 13 }, { h: 18 }] }],
  ['2h et 30 min', { fromNow: 150 }],
  ['3 days and 2 hours', { fromNow: 4440 }],
])('“%s” is read as hours of the day or as one span', (text, said) => expect(wholeTime(text)?.said).toMatchObject(said))

/**
 * Months count from zero: this is 12 December, 14:10.
 */
const now = Date.UTC(2026, 11, 12, 14, 10)

// At 14:10, "at 8" means 20:00, but a wake-up call at 6 moves to the next morning.
test.each([
  ['domani alle 9 la marca da bollo', 'La marca da bollo', '2026-12-13 09:00'],
  ['um 5 Maja 2 Bücher zu geben', 'Maja 2 Bücher geben', '2026-12-12 17:00'],
  ['tomorrow about dinner with Mei 7pm', 'Dinner with Mei', '2026-12-13 19:00'],
  ['at 8 about the wake-up call meeting', 'The wake-up call meeting', '2026-12-12 20:00'],
  ['at 6 of my wake-up call', 'My wake-up call', '2026-12-13 06:00'],
])('“%s” has no month or morning of other languages, and no alarm', (said, text, at) =>
  expect(reminderIn(said, now, 'UTC')).toEqual({ text, args: { at } }),
)

// Guards the reverse of "5 Maja" above: here the word must remain a month.
test.each(['op 5 mei', 'spotkanie jest 5 maja', 'w sobotę 5 marca'])('“%s” has its month', (text) =>
  expect(timesIn(text).some(({ said }) => said.date?.mo)).toBe(true),
)
