/*
 * Pins the schedule rules down with tables of wall-clock times, so that a row can be read against
 * a calendar. `at` turns such a text into an instant, `nextFire` is asked from there, and `shown`
 * turns its answer back into text. Where a whole series matters, each answer becomes the next
 * question, which works only because a fire is strictly later than the moment asked about. The
 * later tables cover parsing, descriptions, quiet hours, budgets and list rows, and a property
 * test tries random repeating rules across zones.
 */
import { assert, constantFrom, integer, oneof, property, record, tuple } from 'fast-check'
import { expect, test } from 'vitest'
import { dayText, instantIn, partsIn, twoDigits } from '#rules/time/calendar'
import {
  _isoDay,
  describeRule,
  inQuietHours,
  isOnce,
  nextFire,
  parseDays,
  parseHhmm,
  routineRow,
  ruleAfter,
  ruleFromArgs,
  rulesFromArgs,
  taskBudgetClamps,
  validateQuietHours106,
} from '#rules/time/schedule'

/**
 * Used wherever a row is not about clock changes: no offset shift disturbs the expected times of
 * these dates.
 */
const NAIROBI = 'Africa/Nairobi'

/** The instant of "2026-06-10 14:30" in a zone. */
const at = (text: string, zone = NAIROBI) => {
  // Splits at each single non-digit, so a space or "T" between date and time does equally well.
  // The month stays 1-based, unlike in Date.UTC.
  const [y, mo, d, h, mi] = text.split(/\D/).map(Number)
  return instantIn({ y: y!, mo: mo!, d: d!, h: h!, mi: mi! }, zone)
}
/**
 * Null passes through, so a table can expect "never again" in the same column as a time.
 */
const shown = (instant: number | null, zone = NAIROBI) => {
  if (instant === null) return null
  const { y, mo, d, h, mi } = partsIn(instant, zone)
  return `${y}-${twoDigits(mo)}-${twoDigits(d)} ${twoDigits(h)}:${twoDigits(mi)}`
}

// Steps count calendar units, not fires. With days 1 and 5 every second week from Friday 12 June,
// the week of the 15th is left out whole, and Monday 22 and Friday 26 both come. Day 31 every
// third month is shortened to 30 November and 28 February, yet is back at 31 in May.
test.each([
  [{ time: '09:00', step: { count: 2, of: 'day', from: '2026-06-11' } }, ['06-11', '06-13', '06-15', '06-17']],
  [
    { time: '09:00', days: [2], step: { count: 2, of: 'week', from: '2026-06-16' } },
    ['06-16', '06-30', '07-14', '07-28'],
  ],
  [
    { time: '09:00', days: [1, 5], step: { count: 2, of: 'week', from: '2026-06-12' } },
    ['06-12', '06-22', '06-26', '07-06'],
  ],
  [
    { time: '09:00', monthly_day: 31, step: { count: 3, of: 'month', from: '2026-08-31' } },
    ['08-31', '11-30', '02-28', '05-31'],
  ],
  [
    { time: '09:00', monthly_day: 5, step: { count: 12, of: 'month', from: '2027-05-05' } },
    ['05-05', '05-05', '05-05', '05-05'],
  ],
  // Each one, but none before its first day.
  [
    { time: '09:00', days: [1], step: { count: 1, of: 'day', from: '2026-12-01' } },
    ['12-07', '12-14', '12-21', '12-28'],
  ],
  // What is no step is none.
  [{ time: '09:00', step: { count: 0, of: 'day', from: 'now' } }, ['06-11', '06-12', '06-13', '06-14']],
])('%j comes on these days', (args, days) => {
  // The first entry is only the moment of asking, and is cut off again before the comparison.
  const fires: (number | null)[] = [at('2026-06-10 14:30')]
  for (const _ of days) fires.push(nextFire(ruleFromArgs(args), fires.at(-1)!, NAIROBI))
  // Only month and day are compared, so the row with a step of 12 months reads 05-05 four times
  // although each is a year later.
  expect(fires.slice(1).map((one) => shown(one)!.slice(5, 10))).toEqual(days)
})

// A list for `monthly_day` or `place` becomes one rule per entry, and the series is the earliest
// answer among them. Days 1 and 31 thus alternate: 31 December, 1 January, 31 January, 1 February,
// 28 February.
test.each([
  [
    { time: '09:00', monthly_day: [1, 31] },
    '2026-12-15 09:00',
    '12-31 09 01-01 09 01-31 09 02-01 09 02-28 09 03-01 09',
  ],
  [
    { time: '18:00', days: [2], place: [1, 3] },
    '2026-12-10 09:00',
    '12-15 18 01-05 18 01-19 18 02-02 18 02-16 18 03-02 18',
  ],
  // No clock shows half past two on 28 March, and on 31 October it does so twice.
  [
    { time: '02:30', days: [7], place: -1 },
    '2026-12-28 09:00',
    '01-31 02 02-28 02 03-28 03 04-25 02 05-30 02 06-27 02',
  ],
  [
    { time: '02:30', days: [7], place: -1 },
    '2027-09-27 09:00',
    '10-31 02 11-28 02 12-26 02 01-30 02 02-27 02 03-26 03',
  ],
])(
  '%j after %s comes at the right hours, over the end of a year, in short months and when the clock changes',
  (args, from, wanted) => {
    const zone = 'Europe/Berlin'
    const rules = rulesFromArgs(args)
    const fires = [at(from, zone)]
    // Six rounds, as each expected text holds six moments. The rules here must be endless:
    // Math.min would count a null as 0 and put 1970 into the series.
    for (let count = 0; count < 6; count += 1)
      fires.push(Math.min(...rules.map((rule) => nextFire(rule, fires.at(-1)!, zone)!)))
    // Characters 5 to 12 are month, day and hour. The hour has to be there, since a 02:30 that the
    // clock leaps over shows up as 03.
    expect(
      fires
        .slice(1)
        .map((one) => shown(one, zone)!.slice(5, 13))
        .join(' '),
    ).toBe(wanted)
  },
)

test.each([
  ['7:30', { h: 7, m: 30 }],
  ['07.30', { h: 7, m: 30 }],
  [' 23:59 ', { h: 23, m: 59 }],
])('"%s" is a time of day', (text, time) => {
  expect(parseHhmm(text)).toEqual(time)
})

// Hours end at 23 and minutes at 59, minutes need exactly two digits, and nothing may follow them,
// which rules out "7:300".
test.each(['24:00', '7:5', 'noon', '12:60', '', '7:300'])('"%s" is no time of day', (text) => {
  expect(() => parseHhmm(text)).toThrow(`'${text}' is not a time of day (HH:MM)`)
})

// A number outside 1-7 is dropped as long as a valid one remains, so '2' and 9 give [2].
// Duplicates merge and the order is ascending. Blank text, an empty list and null all mean every
// day.
test.each([
  ['1, 3 and 5', [1, 3, 5]],
  [
    [7, 1, 1],
    [1, 7],
  ],
  [['2', 9], [2]],
  ['  ', [1, 2, 3, 4, 5, 6, 7]],
  [[], [1, 2, 3, 4, 5, 6, 7]],
  [null, [1, 2, 3, 4, 5, 6, 7]],
])('the days of %j', (value, days) => {
  expect(parseDays(value)).toEqual(days)
})

// Each row is a list of arguments, so [[0]] hands over the list [0]. Something was given but no
// valid day is left, which must not turn silently into every day.
test.each([['8, 9'], ['mon'], [[0]]])('%j names no days', (value) => {
  expect(() => parseDays(value)).toThrow('days are numbers 1-7, where 1 is Monday')
})

test('weekday names have numbers', () => {
  // An unknown name gives 0, from an index of -1 plus 1. "constructor" would find an inherited
  // member if the names were looked up as keys of a plain object.
  expect(['Mon', 'Sun', 'constructor'].map(_isoDay)).toEqual([1, 7, 0])
})

/**
 * These helpers build stored rules directly, past the checks of `ruleFromArgs`, so that values it
 * would refuse can be tried as well. Without days the list is empty, which counts as every day.
 */
const weekly = (time: string, ...days: number[]) => ({ kind: 'weekly', time, days })
const monthly = (monthly_day: number, time = '09:00') => ({ kind: 'monthly', monthly_day, time })
const every = (every_minutes: number, ...window: string[]) => ({
  kind: 'interval',
  every_minutes,
  between: window.length ? (window as [string, string]) : null,
})
const once = (text: string) => ruleFromArgs({ at: text })

// 8 June 2026 is a Monday.
test.each([
  [weekly('09:00', 1), '2026-06-08 08:59', '2026-06-08 09:00'],
  [weekly('09:00', 1), '2026-06-08 09:00', '2026-06-15 09:00'],
  [weekly('09:00', 3, 7), '2026-06-10 10:00', '2026-06-14 09:00'],
  [{ time: '07:15' }, '2026-12-31 08:00', '2027-01-01 07:15'],
  [{ kind: 'weekly' }, '2026-06-08 08:59', '2026-06-08 09:00'],
  [once('2026-06-10 14:30'), '2026-06-10 14:29', '2026-06-10 14:30'],
  [once('2026-06-10 14:30'), '2026-06-10 14:30', null],
  [once('2027-02-30 08:00'), '2026-06-10 14:30', '2027-03-02 08:00'],
  [{ kind: 'once', y: 2026, mo: 7, d: 1, h: 6, mi: 5 }, '2026-06-10 14:30', '2026-07-01 06:05'],
  [monthly(31), '2026-06-10 14:30', '2026-06-30 09:00'],
  [monthly(31), '2027-01-31 09:00', '2027-02-28 09:00'],
  [monthly(31), '2028-01-31 09:00', '2028-02-29 09:00'],
  [monthly(5), '2026-12-05 09:00', '2027-01-05 09:00'],
  [every(3), '2026-06-10 14:30', '2026-06-10 14:35'],
  [every(45), '2026-06-10 00:00', '2026-06-10 00:45'],
  [every(45), '2026-06-10 23:15', '2026-06-11 00:00'],
  [every(50), '2026-06-10 23:20', '2026-06-11 00:00'],
  [every(60, '09:00', '17:00'), '2026-06-10 16:30', '2026-06-10 17:00'],
  [every(60, '09:00', '17:00'), '2026-06-10 17:30', '2026-06-11 09:00'],
  [every(60, '09:00', '17:00'), '2026-06-10 03:00', '2026-06-10 09:00'],
  [every(60, '22:00', '06:00'), '2026-06-10 23:30', '2026-06-11 00:00'],
  [every(60, '22:00', '06:00'), '2026-06-10 05:30', '2026-06-10 06:00'],
  [every(60, '22:00', '06:00'), '2026-06-10 06:00', '2026-06-10 22:00'],
  [{ kind: 'startup' }, '2026-06-10 14:30', null],
  [null, '2026-06-10 14:30', null],
])('%j, asked at %s, fires at %s', (rule, now, next) => {
  // An interval of 3 minutes is raised to 5. The count restarts at each opening: with 50 minutes,
  // 23:20 is the last of the day, since 00:10 would lie past its closing at midnight, and 00:00
  // opens the next. The end of a window still fires, and at 05:30 yesterday's overnight window is
  // the open one. 30 February rolls over to 2 March.
  expect(shown(nextFire(rule, at(now), NAIROBI))).toBe(next)
})

test.each([
  // Put forward: 02:00 becomes 03:00.
  ['America/New_York', weekly('02:30'), '2026-03-07 12:00', '2026-03-08T07:30Z'],
  ['America/New_York', weekly('02:30'), '2026-03-08 12:00', '2026-03-09T06:30Z'],
  ['America/New_York', weekly('09:00'), '2026-03-07 09:00', '2026-03-08T13:00Z'],
  ['America/New_York', every(60), '2026-03-08 01:30', '2026-03-08T07:00Z'],
  // Put back: 01:00 to 02:00 is shown twice.
  ['Europe/London', weekly('01:30'), '2026-10-24 12:00', '2026-10-25T00:30Z'],
  ['Europe/London', weekly('01:30'), '2026-10-25 01:30', '2026-10-26T01:30Z'],
  ['Europe/London', every(60), '2026-10-25 01:00', '2026-10-25T01:00Z'],
  ['Africa/Cairo', every(30), '2026-10-29 23:30', '2026-10-29T21:00Z'],
  // By half an hour.
  ['Australia/Lord_Howe', monthly(4, '02:15'), '2026-10-01 12:00', '2026-10-03T15:45Z'],
  ['Asia/Kathmandu', once('2026-06-10 18:00'), '2026-06-10 17:00', '2026-06-10T12:15Z'],
])('when clocks change in %s, %j, asked at %s, fires at %s', (zone, rule, now, next) => {
  // The expected value is in UTC because a local text could not tell the two passes of a repeated
  // hour apart. In London `every(60)` goes from the first 01:00 to the second, one real hour
  // later, while the daily 01:30 fires in the first pass only.
  expect(nextFire(rule, at(now, zone), zone)).toBe(Date.parse(next))
})

test('a malformed stored rule throws', () => {
  // The time is parsed before any moment is worked out, so it throws whatever `now` is. A caller
  // must not take null for the answer to a broken rule.
  expect(() => nextFire(weekly('noon', 1), 0, NAIROBI)).toThrow("'noon' is not a time of day (HH:MM)")
})

const time = tuple(integer({ min: 0, max: 23 }), integer({ min: 0, max: 59 })).map(
  ([h, mi]) => `${twoDigits(h)}:${twoDigits(mi)}`,
)
/**
 * Intervals start at 5 because `ruleFromArgs` throws below that. Those longer than a day still
 * fire at each opening of the window, even where both ends are the same minute.
 */
const repeating = oneof(
  record({ time, days: integer({ min: 1, max: 7 }).map((day) => [day]) }),
  record({ monthly_day: integer({ min: 1, max: 31 }), time }),
  record({ every_minutes: integer({ min: 5, max: 3000 }), between: tuple(time, time) }),
)
/**
 * Whole minutes since 1970, multiplied by 60,000 where milliseconds are needed.
 */
const minute = integer({ min: Date.UTC(2020, 0) / 60_000, max: Date.UTC(2040, 0) / 60_000 })
const zone = constantFrom(NAIROBI, 'Europe/London', 'America/New_York', 'Australia/Lord_Howe', 'Africa/Cairo')

test('what repeats always fires again, later than now and within a month', () => {
  assert(
    property(repeating, minute, zone, (args, now, place) => {
      const next = nextFire(ruleFromArgs(args), now * 60_000, place)
      expect(next).toBeGreaterThan(now * 60_000)
      // The longest gap is 31 days, for a day of the month; the 32nd leaves room for a clock
      // change.
      expect(next).toBeLessThan((now + 32 * 24 * 60) * 60_000)
    }),
  )
})

test.each([
  [
    { every_minutes: 30, time: '08:00' },
    { kind: 'interval', every_minutes: 30, between: null },
  ],
  [
    { every_minutes: '30', between: ['22:00', '06:00'] },
    { kind: 'interval', every_minutes: 30, between: ['22:00', '06:00'] },
  ],
  [
    { monthly_day: 31, time: '7.30' },
    { kind: 'monthly', monthly_day: 31, time: '7.30' },
  ],
  [
    { time: '08:00', days: [3, 1], at: '2026-06-10 07:00' },
    { kind: 'weekly', time: '08:00', days: [1, 3] },
  ],
  [
    { every_minutes: 30, between: [] },
    { kind: 'interval', every_minutes: 30, between: null },
  ],
  [
    { time: '08:00', every_minutes: '' },
    { kind: 'weekly', time: '08:00', days: [1, 2, 3, 4, 5, 6, 7] },
  ],
  [{ at: '2026-06-10T07:05' }, { kind: 'once', at: { y: 2026, mo: 6, d: 10, h: 7, mi: 5 } }],
])('%j make a rule', (args, rule) => {
  // When several fields are given, `every_minutes` wins over `monthly_day`, that over `time`, and
  // `time` over `at`. An empty text counts as not given. Numbers are converted and days sorted,
  // but a time such as "7.30" is kept as written.
  expect(ruleFromArgs(args)).toEqual(rule)
})

test.each([
  [{ every_minutes: 4 }, 'every_minutes must be at least 5'],
  [{ every_minutes: 'often' }, 'every_minutes must be at least 5'],
  [{ every_minutes: 30, between: ['morning', '12:00'] }, "'morning' is not a time of day (HH:MM)"],
  [{ every_minutes: 30, between: ['09:00'] }, "'' is not a time of day (HH:MM)"],
  [{ every_minutes: 30, between: '09:00-17:00' }, "'09:00-17:00' is not a time of day (HH:MM)"],
  [{ monthly_day: 32, time: '08:00' }, 'monthly_day is 1-31'],
  [{ monthly_day: 3 }, 'a monthly routine needs a time (HH:MM)'],
  [{ monthly_day: 3, time: 'noon' }, "'noon' is not a time of day (HH:MM)"],
  [{ time: '25:00' }, "'25:00' is not a time of day (HH:MM)"],
  [{ at: '2025-05-01 7:00' }, "'at' must be 'YYYY-MM-DD HH:MM'"],
  [
    {},
    "say when: 'at' for once, 'time' (+ 'days') to repeat, 'monthly_day' + 'time', 'every_minutes' (+ 'between'), or on = startup | idle",
  ],
  [null, 'say when:'],
])('%j get a sentence', (args, sentence) => {
  // toThrow with a text looks for it within the message, so the null row can give just its
  // beginning. A window written as one text is taken whole as its start, which is why the message
  // quotes all of it.
  expect(() => ruleFromArgs(args)).toThrow(sentence)
})

test.each([
  [once('2026-06-03 07:05'), 'once at 2026-06-03 07:05'],
  [monthly(31, '08:00'), 'on day 31 of every month at 08:00'],
  [every(30), 'every 30 min'],
  [every(30, '09:00', '17:00'), 'every 30 min, 09:00-17:00'],
  [weekly('08:00', 1, 3), 'at 08:00 on days 1,3 (1=Mon)'],
  [{ kind: 'startup' }, ''],
  [null, ''],
])('%j reads "%s"', (rule, line) => {
  expect(describeRule(rule)).toBe(line)
})

test.each([
  ['22:00', '07:00', '23:30', true],
  ['22:00', '07:00', '06:59', true],
  ['22:00', '07:00', '07:00', false],
  ['09:00', '17:00', '09:00', true],
  ['09:00', '17:00', '17:00', false],
  ['08:00', '08:00', '12:00', true],
  ['', '08:00', '07:00', false],
])('quiet from %s to %s: at %s %s', (start, end, clock, quiet) => {
  // The start belongs to the quiet time and the end does not. From 22:00 to 07:00 is 1320 to 420:
  // 23:30 is 1410, past the start, and 07:00 is 420, no longer below the end.
  expect(inQuietHours(at(`2026-06-10 ${clock}`), { start, end }, NAIROBI)).toBe(quiet)
})

test('quiet hours are taken as they are written', () => {
  // Minutes of the day: 22 * 60 and 7 * 60. Equal ends are refused here, although `inQuietHours`
  // reads them as the whole day.
  expect(validateQuietHours106('22:00-7:00')).toEqual({ start: 1320, end: 420 })
  for (const wrong of ['22:00 - 7:00', '24:00-7:00', '7:00-7:00', '22:00', '9:0-10:00'])
    expect(validateQuietHours106(wrong)).toBeNull()
})

test('without a window no hour is quiet', () => {
  expect(inQuietHours(0, null, NAIROBI)).toBe(false)
})

test.each([
  [undefined, { minutes: 10, rounds: 40, deliver: 'voice' }],
  [
    { minutes: 0, rounds: -3, deliver: 'email', note: 'a' },
    { minutes: 10, rounds: 1, deliver: 'voice', note: 'a' },
  ],
  [
    { minutes: 5000, rounds: '12', deliver: 'silent' },
    { minutes: 720, rounds: 12, deliver: 'silent' },
  ],
])('the budget %j', (given, budget) => {
  // Zero counts as missing and gives the usual 10, whereas -3 is a number and is raised to 1. 5000
  // is cut to 720. Other fields such as `note` pass through.
  expect(taskBudgetClamps(given)).toEqual(budget)
})

test('a routine fits into one row', () => {
  // The text is cut at 70 UTF-16 units; an emoji takes two, which leaves 35.
  expect(routineRow({ id: 'r1', enabled: 1, name: 'n'.repeat(99), rule: every(30), text: '🙂'.repeat(50) })).toEqual({
    id: 'r1',
    on: true,
    name: 'n'.repeat(80),
    kind: '',
    description: 'every 30 min',
    next: null,
    text: '🙂'.repeat(35),
  })
})

test.each([
  [{ place: 1, days: [1] }, ['2026-07-06', '2026-08-03', '2026-09-07']],
  [{ place: -1, days: [5] }, ['2026-06-26', '2026-07-31', '2026-08-28']],
  [{ place: 4, days: [6] }, ['2026-06-27', '2026-07-25', '2026-08-22']],
])('of each month, %o comes on %o', (args, days) => {
  // The first Monday lies within days 1-7, the fourth Saturday within 22-28, and the last Friday
  // within the final seven days. June's first Monday has passed by the 10th, so that row begins in
  // July.
  const rule = ruleFromArgs({ time: '09:00', ...args })
  let at = Date.parse('2026-06-10T12:00:00Z')
  const found = days.map(() => {
    at = nextFire(rule, at, 'Europe/Vienna')!
    // The UTC date equals the local one, as 09:00 in Vienna is 07:00 UTC on these summer days.
    return new Date(at).toISOString().slice(0, 10)
  })
  expect(found).toEqual(days)
})

test('what is skipped comes the next time after it', () => {
  // Date.UTC counts months from 0, so this is noon on Sunday, 27 December.
  const now = Date.UTC(2026, 11, 27, 12)
  const next = (args: Parameters<typeof ruleFromArgs>[0]) =>
    new Date(nextFire(ruleFromArgs(args), now, 'UTC')!).toISOString().slice(0, 16)
  const skips = ['2026-12-28', '2026-12-29']
  expect(next({ time: '07:30', days: [1, 2, 3], skips })).toBe('2026-12-30T07:30')
  expect(next({ time: '07:30', days: [1], skips })).toBe('2027-01-04T07:30')
  // A skipped day is left as a whole, and the search resumes just before the next midnight, so
  // that 00:00 itself can fire.
  expect(next({ every_minutes: 60, skips: ['2026-12-27'] })).toBe('2026-12-28T00:00')
  const january = Array.from({ length: 31 }, (_, day) => dayText({ y: 2027, mo: 1, d: day + 1 }))
  // These are 36 skipped days in a row, far more than the week ahead that one interval search
  // covers; it gets there by starting afresh after each skipped day.
  expect(next({ every_minutes: 5, skips: ['2026-12-27', ...skips, '2026-12-30', '2026-12-31', ...january] })).toBe(
    '2027-02-01T00:00',
  )
})

test('after its last day a series is over, and as what came once', () => {
  const rule = ruleFromArgs({ time: '08:00', until: '2026-12-28 08:00' })
  const [first, last] = [Date.UTC(2026, 11, 27, 8), Date.UTC(2026, 11, 28, 8)]
  // `until` is inclusive: the fire at exactly 08:00 on the 28th still comes, and only after it is
  // the answer null.
  expect([first - 1, first, last].map((now) => nextFire(rule, now, 'UTC'))).toEqual([first, last, null])
  // While another fire is to come, the very same object is returned, hence toBe. After the last
  // one it is replaced by a `once` rule at that moment.
  expect(ruleAfter(rule, first, 'UTC')).toBe(rule)
  expect(isOnce(ruleAfter(rule, last, 'UTC'))).toBe(true)
})
