import { expect, test } from 'vitest'
import { nearestTime, wholeTime } from '#rules/asks/reminder-asks'

test.each([
  ['every 12 hours for 3 days, from 21:00', { every: 'day', clock: { h: 21 }, moreClocks: [{ h: 9 }] }],
  ['every 8 hours for a week', { everyMinutes: 480 }],
  ['every day at 9 for 5 days', { every: 'day', clock: { h: 9 } }],
])('the nearest to “%s” keeps how often it comes', (text, nearest) =>
  expect(nearestTime(text)?.time.said).toMatchObject(nearest),
)

test.each([
  ['every day 8:00 until Sunday', 'until Sunday'],
  ['jeden Tag 8:00 bis Freitag', 'bis Freitag'],
  ['every morning this week at 8', 'this week'],
  ['every day on weekdays 9:00', 'every day'],
  ['every day 18:00 for 5 days', 'for 5 days'],
])('of “%s” only “%s” is left out', (text, left) => expect(nearestTime(text)?.left).toBe(left))

test.each([
  ['7h et 19h', { clock: { h: 7 }, moreClocks: [{ h: 19 }] }],
  ['9h, 13h et 18h', { clock: { h: 9 }, moreClocks: [{ h: 13 }, { h: 18 }] }],
  ['2h et 30 min', { fromNow: 150 }],
  ['3 days and 2 hours', { fromNow: 4440 }],
])('“%s” is read as hours of the day or as one span', (text, said) => expect(wholeTime(text)?.said).toMatchObject(said))
