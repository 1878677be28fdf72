import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { laterDay } from '#understand/later-day'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 28, 9), toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['Move the goal to August 2027', '', '2027-08-31'],
  ['Push it back', 'August 2027', '2027-08-31'],
  ['Give me another month', '', '2027-07-30'],
  ['Extend it by two months', '', '2027-08-30'],
  ['Noch eine Woche, bitte', '', '2027-07-07'],
  ['Verschieb das Ziel um zwei Wochen', '', '2027-07-14'],
  ['dos semanas más', '', '2027-07-14'],
  ['encore un mois', '', '2027-07-30'],
  ['Move it to 2027-09-01', '', '2027-09-01'],
  ['Move it to in two weeks', '', '2027-01-11'],
  ['Move it to the autumn', '', ''],
  ['Do it later', '', ''],
])('“%s” (%s) is %s', (text, proposed, day) => expect(laterDay(text, proposed, '2027-06-30')).toBe(day))

test('what is over already goes on from today', () => {
  expect(laterDay('by a week', '', '2026-12-10')).toBe('2027-01-04')
})
