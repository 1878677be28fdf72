/*
 * Holds both hashes to fixed values, so that a changed algorithm, seed or width shows.
 */
import { expect, test } from 'vitest'
import { hash76, sha256hex20 } from '#rules/hash'

test.each([
  ['', 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855'],
  ['abc', 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'],
  ['a'.repeat(1_000_000), 'cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0'],
])('the SHA-256 of a text is the published one', (text, digest) => {
  expect(sha256hex20(text)).toBe(digest)
})

test('half an emoji counts as the replacement character', () => {
  // TextEncoder writes U+FFFD for a lone surrogate, so both sides hash the same three bytes.
  expect(sha256hex20('\uD83D')).toBe(sha256hex20('\uFFFD'))
})

// An empty text mixes nothing in, so its print is the two seeds side by side.
test.each([
  ['', '811c9dc59e3779b9'],
  ['abc', '1a47e90b823ec10f'],
])('the quick print of "%s" is %s', (text, print) => {
  expect(hash76(text)).toBe(print)
})
