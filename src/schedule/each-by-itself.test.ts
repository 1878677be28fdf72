/*
 * Checks how one request for several reminders is split: by thing, by day, and with a count such
 * as “two” taken out. The tables pair each wording with its exact result, including those that
 * must stay whole.
 */
import { expect, test } from 'vitest'
import { eachByItself, onEachDay, withoutCount } from '#schedule/each-by-itself'
import { expectLittleWork } from '../../tests/support/hostile'

test('a reminder with a pasted letter is read at once', () => {
  // 61 characters repeated 150 times make 9,150, long enough for a search from each word to the
  // end to show.
  const letter = 'The weather was fine, we walked along the river for a while. '.repeat(150)
  const message = `Remind me to write to Ann and tell her this: ${letter}`
  expect(eachByItself(message)).toBeNull()
  expectLittleWork(() => eachByItself(message))
})

// In the first row, “tomorrow” has no hour and borrows 8:00 from “friday 8:00”. In the last,
// “20:00” names no day, so nothing is split.
test.each([
  ['tomorrow and friday 8:00', ['tomorrow 8:00', 'friday 8:00']],
  // Days of the week are one time, which comes on both.
  ['morgen, Freitag und Samstag 20:00', ['morgen 20:00', 'Freitag und Samstag 20:00']],
  ['Monday, Tuesday, Thursday 8:00', ['Monday and Tuesday and Thursday 8:00']],
  ['tomorrow evening and friday 9:30', ['tomorrow evening', 'friday 9:30']],
  ['friday, 5 march 8:00', ['friday, 5 march 8:00']],
  ['every monday and friday 8:00', ['every monday and friday 8:00']],
  ['every monday 8:00 and tomorrow 9:00', ['every monday 8:00', 'tomorrow 9:00']],
  ['tomorrow 8:00 and 20:00', ['tomorrow 8:00 and 20:00']],
])('“%s”, as a model writes it, is %j', (time, days) => {
  expect(onEachDay({ time, what: 'drops' }).map((one) => one.time)).toEqual(days)
})

// “Wecker” is the same in singular and plural, so it counts as several, whereas “timer” after a
// figure doesn't.
test.each([
  ['Set two alarms for 6 and 7', 'Set alarms for 6 and 7'],
  ['stell 2 Wecker auf 6 und 7', 'stell Wecker auf 6 und 7'],
  ['in ten wake me', null],
  ['set a 5 timer', null],
])('“%s” counts alarms, or has a time: %s', (message, without) => expect(withoutCount(message)).toBe(without))
