/*
 * Checks which failure messages mean that nobody was reached.
 */
import { expect, test } from 'vitest'
import { isUnreached } from '#rules/wire/unreached'

// "Load failed" counts only without a word before it: a colon or quote may stand there, "image"
// may not.
test.each([
  ['Failed to fetch', true],
  ['NetworkError when attempting to fetch resource.', true],
  ['Load failed', true],
  ['TypeError: Load failed', true],
  ['{"code":"load failed"}', true],
  ['fetch failed', true],
  ['connect ECONNREFUSED 127.0.0.1:8080', true],
  ['the upload failed', false],
  ['image load failed', false],
  ['http 502', false],
])('“%s” has reached nobody: %s', (message, isLost) => expect(isUnreached(message)).toBe(isLost))
