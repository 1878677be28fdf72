/*
 * Pins the calendar arithmetic and the way from wall time to instant and back. Fixed rows cover
 * leap years, overflowing days and changes of the clocks; a property then tries random minutes in
 * several zones, going through `partsIn` and `instantIn`.
 */
import { assert, constantFrom, integer, property } from 'fast-check'
import { expect, test } from 'vitest'
import {
  addDays,
  daysInMonth,
  dayText,
  instantIn,
  isRealDay,
  partsIn,
  wallTimeOf,
  weekdayOf,
} from '#rules/time/calendar'

/**
 * Checks nothing, unlike `dayOf`, so that impossible days such as 31 June reach the functions
 * under test.
 */
const day = (text: string) => {
  const [y, mo, d] = text.split('-').map(Number)
  return { y: y!, mo: mo!, d: d! }
}

test.each([
  ['2028-02-29', true],
  ['2026-02-29', false],
  ['2000-02-29', true],
  ['2100-02-29', false],
  ['2026-06-31', false],
  ['2026-13-01', false],
  ['2026-01-00', false],
  ['0050-12-31', true],
])('%s is a day: %s', (text, real) => {
  expect(isRealDay(day(text))).toBe(real)
})

// An offset in the text is ignored: the clock reads 14:30 with or without "+02:00".
test.each([
  ['2026-06-10 14:30', { y: 2026, mo: 6, d: 10, h: 14, mi: 30 }],
  ['2026-06-10T14:30:00+02:00', { y: 2026, mo: 6, d: 10, h: 14, mi: 30 }],
  ['2026-06-10', { y: 2026, mo: 6, d: 10, h: 0, mi: 0 }],
  ['2026-06-31 14:30', null],
])('a clock shows %s as %j', (text, time) => {
  expect(wallTimeOf(text)).toEqual(time)
})

// Sunday must be 7, though the platform counts it as 0, and year 99 must not turn into 1999.
test.each([
  ['2026-06-10', 0, '2026-06-10', 3],
  ['2026-12-31', 1, '2027-01-01', 5],
  ['2028-03-01', -1, '2028-02-29', 2],
  ['2026-06-31', 0, '2026-07-01', 3],
  ['2026-06-14', 0, '2026-06-14', 7],
  ['0099-12-31', 1, '0100-01-01', 5],
])('%s and %i days are %s, weekday %i', (from, days, to, weekday) => {
  const reached = addDays(day(from), days)
  expect(dayText(reached)).toBe(to)
  expect(weekdayOf(reached)).toBe(weekday)
})

// Month 14 of 2027 is February 2028, a leap year, hence 29.
test('the days of a month, also counted on past December', () => {
  expect([1, 2, 4, 12, 14].map((month) => daysInMonth(2027, month))).toEqual([31, 28, 30, 31, 29])
})

// New York skips from 02:00 to 03:00 on 8 March: 02:30 with the later offset of -4 hours gives
// 06:30Z, where -5 still holds, so -5 is taken and 07:30Z comes out.
test.each([
  ['Asia/Kathmandu', '2026-06-10 00:00', '2026-06-09T18:15Z'],
  ['America/St_Johns', '2026-06-10 14:30', '2026-06-10T17:00Z'],
  ['Pacific/Kiritimati', '2026-01-01 00:00', '2025-12-31T10:00Z'],
  // Shown twice: the first time counts.
  ['Europe/London', '2026-10-25 01:30', '2026-10-25T00:30Z'],
  ['America/New_York', '2026-11-01 01:30', '2026-11-01T05:30Z'],
  ['Australia/Lord_Howe', '2026-04-05 01:45', '2026-04-04T14:45Z'],
  ['Africa/Cairo', '2026-10-29 23:30', '2026-10-29T20:30Z'],
  // Skipped: as much later as the clocks skip.
  ['Europe/London', '2026-03-29 01:30', '2026-03-29T01:30Z'],
  ['America/New_York', '2026-03-08 02:30', '2026-03-08T07:30Z'],
  ['Australia/Lord_Howe', '2026-10-04 02:15', '2026-10-03T15:45Z'],
  ['Africa/Cairo', '2026-04-24 00:00', '2026-04-23T22:00Z'],
  // Hours before and after a change.
  ['America/New_York', '2026-03-08 01:59', '2026-03-08T06:59Z'],
  ['America/New_York', '2026-03-08 03:00', '2026-03-08T07:00Z'],
  ['Europe/London', '2026-10-25 02:00', '2026-10-25T02:00Z'],
])('in %s it is %s at %s', (zone, shown, instant) => {
  const [date, time] = shown.split(' ')
  const [h, mi] = time!.split(':').map(Number)
  expect(new Date(instantIn({ ...day(date!), h: h!, mi: mi! }, zone)).toISOString().slice(0, 16)).toBe(
    instant.slice(0, 16),
  )
})

test('a zone that nobody knows is refused', () => {
  expect(() => partsIn(0, 'Mars/Olympus')).toThrow(RangeError)
})

const zones = ['Africa/Nairobi', 'Europe/London', 'America/New_York', 'Australia/Lord_Howe', 'Africa/Cairo', 'UTC']
/**
 * Whole minutes, because `partsIn` drops the seconds and they could not be found again.
 */
const minutes = integer({ min: Date.UTC(2010, 0) / 60_000, max: Date.UTC(2040, 0) / 60_000 })

test('any instant is found again from what the clocks show, or the earlier one that shows the same', () => {
  assert(
    property(minutes, constantFrom(...zones), (minute, zone) => {
      const shown = partsIn(minute * 60_000, zone)
      const found = instantIn(shown, zone)
      // The clock faces are compared, not the instants: in London, 01:30Z on 25 October 2026 shows
      // 01:30 and is found as 00:30Z.
      expect(partsIn(found, zone)).toEqual(shown)
      expect(found).toBeLessThanOrEqual(minute * 60_000)
    }),
  )
})
