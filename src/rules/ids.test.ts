/*
 * Checks ids with a fixed time and a fixed draw, so that the whole text is known.
 */
import { expect, test } from 'vitest'
import { randomDigits, timedId } from '#rules/ids'

test.each([
  ['t104-', 6, 't104-loyw3v28-iiiiii'],
  ['q_', 4, 'q_loyw3v28_iiii'],
])('an id with the prefix %s repeats its mark before the random digits', (prefix, digits, id) => {
  // A draw of 0.5 gives 18 of 36, the digit "i".
  expect(timedId(prefix, digits, 1_700_000_000_000, () => 0.5)).toBe(id)
})

test('random digits are as many as asked for, also for a draw of nothing', () => {
  expect(randomDigits(4, () => 0)).toBe('0000')
  // 0.999 * 36 is 35.964, cut down to 35, the digit "z".
  expect(randomDigits(3, () => 0.999)).toBe('zzz')
})
