/*
 * Checks two things about times in reminders: that an hour corrected in the middle of a sentence
 * replaces the first one, and what nearestTime offers for a time with too much in it. The
 * corrected texts are compared whole, since the time moves to the end and the words around it
 * close up.
 */
import { expect, test } from 'vitest'
import { withMendedTime } from '#rules/asks/mended-times'
import { nearestTime } from '#rules/asks/reminder-asks'
import { expectLittleWork } from '../../../tests/support/hostile'

// A day named only before the slip is kept, and a new one replaces it. The last rows come back
// unchanged: "no" may belong to a house number or to what is said, and without an hour before it
// there is nothing to correct.
test.each([
  ['tomorrow at 9 to call the dentist, no, at 10', 'tomorrow to call the dentist at 10'],
  ['domani alle 9 di chiamare il dentista, anzi alle 10', 'domani di chiamare il dentista alle 10'],
  ['Wake me at 7, no, at half past 7', 'Wake me at half past 7'],
  ['mañana a las 9 llamar a Eva, perdón, a las 10', 'mañana llamar a Eva a las 10'],
  ['um 9 Anna anrufen, nein, morgen um 10', 'Anna anrufen morgen um 10'],
  ['Remind me at 6, no wait, at 7 to call mum', 'Remind me to call mum at 7'],
  ['Remind me at 6 to call mum, actually 7.', 'Remind me to call mum at 7'],
  ['Remind me at 7, no 8, to feed the cat', 'Remind me to feed the cat at 8'],
  ['erinner mich um drei, äh vier, an den Zahnarzt', 'erinner mich an den Zahnarzt um vier'],
  ['remind me at four, uh five, to eat', 'remind me to eat at five'],
  ['at 7, no 8 year olds', 'at 7, no 8 year olds'],
  ['at 6 to bring it to flat no 5', 'at 6 to bring it to flat no 5'],
  ['at 6 no 5 to feed the cat', 'to feed the cat at 5'],
  ['at 9 to say no to Tom', 'at 9 to say no to Tom'],
  ['at 9 to call Tom, no later', 'at 9 to call Tom, no later'],
  ['to feed the cat, no, at 10', 'to feed the cat, no, at 10'],
])('“%s” means “%s”', (text, meant) => {
  expect(withMendedTime(text)).toBe(meant)
})

// Blanks can also begin a slip, so a pattern that started afresh at each of them would do work
// that grows with the square of their number.
test('a long row of blanks is read at once', () => {
  expectLittleWork(() => withMendedTime(`Remind me at 4${' '.repeat(50_000)}to eat`))
})

// Only the fields listed are compared. Every 12 hours from 21:00 comes to two times a day, as 21 +
// 12 passes midnight and gives 9.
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
