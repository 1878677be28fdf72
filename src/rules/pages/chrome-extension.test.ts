/*
 * Keeps the version that the app asks for equal to that in the manifest, and checks how versions
 * compare.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { isOlder, neededExtension } from '#rules/pages/chrome-extension'

test('the extension that is built here is the one that the app needs', () => {
  const { version } = JSON.parse(readFileSync('tests/chrome-extension/manifest.json', 'utf8'))
  expect(version).toBe(neededExtension)
})

// Parts compare as numbers, so “1.10” is newer than “1.9”. A missing part counts as 0.
test.each([
  ['1.2', '1.3', true],
  ['1.3', '1.3', false],
  ['1.10', '1.9', false],
  ['1', '1.1', true],
  ['2.0', '1.9', false],
])('%s is older than %s: %s', (version, needed, is) => expect(isOlder(version, needed)).toBe(is))
