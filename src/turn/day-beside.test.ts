/*
 * Runs five messages against the line that was carried out for each, and checks whether a day or
 * an hour is left over beside it.
 */
import { expect, test } from 'vitest'
import { tellsDayBeside } from '#turn/day-beside'

// In the third row 64 stands in “spent 64” and 10 does not.
test.each([
  ['remind me to ring mum an hour before the dentist, thats friday at 2', 'Friday 13:00 | ring Mum', true],
  ['erinner mich zwei Stunden vor dem Elternabend an die Kekse, der ist um halb 7', 'today 16:30 | die Kekse', true],
  ['ordered, 64 together, pick-up on Sunday at 10', 'spent 64', true],
  ['remind me at 9 to call Ann, an hour before school', 'today 9:00 | call Ann', false],
  ['remind me on Friday at 2 to call Ann, thanks', 'Friday 14:00 | call Ann', false],
])('“%s”, done as “%s”, tells a day or an hour beside it: %s', (text, done, tells) => {
  expect(tellsDayBeside(text, [done])).toBe(tells)
})
