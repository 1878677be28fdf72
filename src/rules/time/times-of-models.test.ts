/*
 * Pins how English phrases for a day and hour become a local "YYYY-MM-DD HH:MM" text, and how
 * spoken wording and reminder text are tidied. The tables count from one fixed instant and zone,
 * so their dates hold whenever the tests run. The parser is tried on raw phrases first and then on
 * what clarifyTime returns, because the two must agree on the wording that passes between them.
 */
import { assert, constantFrom, integer, property, string, tuple } from 'fast-check'
import { expect, test } from 'vitest'
import { clarifyTime, parseDateExpression, sanitiseReminderText } from '#rules/time/times-of-models'
import { expectLittleWork } from '../../../tests/support/hostile'

const ZONE = 'Africa/Nairobi'
/** Wednesday 10 June 2026, 14:30. */
const now = Date.parse('2026-06-10T14:30+03:00')

// "today at 2pm" is already past at 14:30 and so moves to the next day, whereas "10 june at 8am"
// stays, since a date is compared by day alone. In "tomorrow 7.30pm" the parser finds only "30pm",
// and an hour of 30 falls back to 09:00. "29 feb" counts to 1 March in 2026, which has passed, and
// so to 1 March 2027.
test.each([
  ['tomorrow', '2026-06-11 09:00'],
  ['tomorrow at 8am', '2026-06-11 08:00'],
  ['Tomorrow at 12am', '2026-06-11 00:00'],
  ['tomorrow at 12pm', '2026-06-11 12:00'],
  ['tomorrow at 17', '2026-06-11 17:00'],
  ['tomorrow at 25:00', '2026-06-11 09:00'],
  ['tomorrow at 7:75', '2026-06-11 09:00'],
  ['tomorrow 7.30pm', '2026-06-11 09:00'],
  ['tomorrow, chat 5', '2026-06-11 09:00'],
  ['tomorrow on 10:30 or at 11:15', '2026-06-11 11:15'],
  ['tomorrow, friday', '2026-06-11 09:00'],
  ['today at 5pm', '2026-06-10 17:00'],
  ['today at 2pm', '2026-06-11 14:00'],
  ['today at 2:30pm', '2026-06-11 14:30'],
  ['tonight', '2026-06-11 09:00'],
  ['tonight at 9', '2026-06-11 09:00'],
  ['tonight at 9:15 pm', '2026-06-10 21:15'],
  ['next friday', '2026-06-12 09:00'],
  ['next wednesday', '2026-06-17 09:00'],
  ['next tues', '2026-06-16 09:00'],
  ['next thurs', '2026-06-11 09:00'],
  ['next friday 3 may', '2026-06-12 09:00'],
  ['wednesday at 10:00', '2026-06-17 10:00'],
  ['friday 3 may', '2027-05-03 09:00'],
  ['3rd may 5pm', '2027-05-03 17:00'],
  ['10 june at 8am', '2026-06-10 08:00'],
  ['31 june', '2026-07-01 09:00'],
  ['29 feb', '2027-03-01 09:00'],
  ['3rd sept', '2026-09-03 09:00'],
  ['i sat down', '2026-06-13 09:00'],
  ['satış', null],
  ['june 3', null],
  ['3rd of may', null],
  ['at 5pm', null],
  ['in 2 hours', null],
  ['next week', null],
  ['2026-06-12', null],
  ['constructor', null],
  ['', null],
  [undefined, null],
])('"%s" is %s', (phrase, moment) => {
  expect(parseDateExpression(phrase, now, ZONE)).toBe(moment)
})

test('29 February is found in the next year that has it', () => {
  // In 2027 the count gives 1 March, which lies before 10 June, so the date is counted again in
  // 2028, a leap year.
  expect(parseDateExpression('29 feb', Date.parse('2027-06-10T12:00Z'), ZONE)).toBe('2028-02-29 09:00')
})

test('today is the day of the zone', () => {
  // This instant is 01:30 on 11 June in Nairobi but still 18:30 on 10 June in New York.
  const late = Date.parse('2026-06-10T22:30Z')
  expect(parseDateExpression('tomorrow', late, ZONE)).toBe('2026-06-12 09:00')
  expect(parseDateExpression('tomorrow', late, 'America/New_York')).toBe('2026-06-11 09:00')
})

test('the hour that a clock change takes does not move the day', () => {
  // London's clocks go back that night, so 25 October has 25 hours; the day is counted on the
  // calendar and the asked hour is kept as wall time.
  const eve = Date.parse('2026-10-24T23:30+01:00')
  expect(parseDateExpression('tomorrow at 23:45', eve, 'Europe/London')).toBe('2026-10-25 23:45')
})

test('whatever the words, a day named without a date lies ahead', () => {
  const phrase = tuple(string(), constantFrom('today', 'tomorrow', 'tonight', 'next mon', 'sun'), string())
  assert(
    property(phrase, integer({ min: 0, max: 2 ** 41 }), (words, instant) => {
      // The joining spaces keep the day word whole, so null is not expected here. The "Z" fits
      // because the zone passed is UTC.
      const moment = parseDateExpression(words.join(' '), instant, 'UTC')!
      expect(Date.parse(`${moment}Z`)).toBeGreaterThan(instant)
    }),
  )
})

// A bare hour from 1 to 11 beside "tonight" gets pm, and 12 gets am, which then falls on the next
// day. A number straight before "tonight" counts only at the start, after punctuation or after
// words like "by", so "chapter 4 tonight" gets 8pm instead. Once "at" names an hour, dots before
// it are left alone, as in "pay 12.50".
test.each([
  ['Tonight at 9', 'tonight at 9pm', '2026-06-10 21:00'],
  ['tonight at 9:15', 'tonight at 9:15pm', '2026-06-10 21:15'],
  ['at 10.30 tonight', 'at 10:30pm tonight', '2026-06-10 22:30'],
  ['tonight 7', 'tonight 7pm', '2026-06-10 19:00'],
  ['9 tonight', '9pm tonight', '2026-06-10 21:00'],
  ['finish chapter 4 tonight', 'finish chapter 4 tonight at 8pm', '2026-06-10 20:00'],
  ['watch episode 3 tonight at 9', 'watch episode 3 tonight at 9pm', '2026-06-10 21:00'],
  ['call mum by 9 tonight', 'call mum by 9pm tonight', '2026-06-10 21:00'],
  ['tomorrow at 10 p.m.', 'tomorrow at 10 pm', '2026-06-11 22:00'],
  ['tomorrow, 7.30 a. m., run', 'tomorrow, 7:30 am, run', '2026-06-11 07:30'],
  ['tonight at 12', 'tonight at 12am', '2026-06-11 00:00'],
  ['tonight at 21:30', 'tonight at 21:30', '2026-06-10 21:30'],
  ['tonight at 1 am', 'tonight at 1 am', '2026-06-11 01:00'],
  ['tonight', 'tonight at 8pm', '2026-06-10 20:00'],
  ['tomorrow 7.30pm', 'tomorrow 7:30pm', '2026-06-11 19:30'],
  ['tomorrow at 9', 'tomorrow at 9', '2026-06-11 09:00'],
  ['pay 12.50 tomorrow at 9', 'pay 12.50 tomorrow at 9', '2026-06-11 09:00'],
  ['on 12.06.2026', 'on 12.06.2026', null],
])('"%s" means "%s", which is %s', (said, meant, moment) => {
  expect(clarifyTime(said)).toBe(meant)
  expect(parseDateExpression(meant, now, ZONE)).toBe(moment)
})

// Length is counted in UTF-16 units: 499 letters and an emoji make 501, and the emoji is dropped
// whole, not split. A closing " (Gmail)" takes 8 of the 500, leaving 492 for the rest.
test.each([
  ['  Buy\tmilk\n\nnow ', 'Buy milk now', false],
  ['a'.repeat(600), 'a'.repeat(500), true],
  [`${'a'.repeat(499)} b`, 'a'.repeat(499), true],
  [`${'a'.repeat(499)}🙂`, 'a'.repeat(499), true],
  [`${'a'.repeat(600)} (Gmail)`, `${'a'.repeat(492)} (Gmail)`, true],
  ['\0\x07\x7f', '', false],
  ['\u3000ミルク\ufeffを買う', 'ミルク を買う', false],
  [null, '', false],
])('%j is said as "%s"', (text, said, truncated) => {
  expect(sanitiseReminderText(text)).toEqual({ text: said, truncated })
})

test.each([
  ['spaces after "at"', `at${' '.repeat(1e6)}x`],
  ['digits', '1'.repeat(1e6)],
  ['spaces between digits', `1${' '.repeat(1e6)}1`],
  ['"next"', 'next '.repeat(2e5)],
  ['dots', '1.1'.repeat(3e5)],
])('a million characters of %s take no time', (_, text) => {
  expectLittleWork(() => {
    parseDateExpression(text, now, ZONE)
    // Without "tonight" in the text clarifyTime returns before it looks for an hour, and those
    // patterns would go untried.
    clarifyTime(`tonight ${text}`)
    sanitiseReminderText(text)
  })
})
