/*
 * Checks which wordings count as a user's own promise.
 */
import { expect, test } from 'vitest'
import { commitmentLike20 } from '#schedule/reminder-meant'

// No word but "please" may come before the promise, so the last row is false.
test.each([
  ['I will call Mum tomorrow', true],
  ['please I must pay the rent', true],
  ["I'm going to stop", true],
  ['I will never do that', false],
  ["I'll call Mum", false],
  ['remind me that I will call', false],
])('%s: %s', (text, promise) => {
  expect(commitmentLike20(text)).toBe(promise)
})
