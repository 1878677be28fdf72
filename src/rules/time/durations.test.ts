/*
 * Seconds are rounded before minutes are split off, so 59_500 gives "1m 0s", not "60s".
 */
import { expect, test } from 'vitest'
import { fmtDur } from '#rules/time/durations'

test.each([
  [59_499, '59s'],
  [59_500, '1m 0s'],
  [3_600_000, '60m 0s'],
  [-5, '0s'],
  [undefined, '0s'],
])('%s ms is %s', (ms, text) => {
  expect(fmtDur(ms)).toBe(text)
})
