/*
 * Checks the small rules around connections by their exact answers, from advice on network errors
 * to the naming of a failed part, because users read these sentences as they stand.
 */
import { expect, test } from 'vitest'
import {
  assetCheck,
  attributeFailure,
  manifestCheck,
  networkSentence,
  secretIsDataOnly,
} from '#operations/rules/connections'

// An empty port and port 0 are falsy, so both get the sentence without a port. Case does not
// matter, and Error objects are read by their message.
test.each([
  ['connect ECONNREFUSED', 22, "Is the service running, and is port 22 open in the server's firewall?"],
  [new Error('Connection refused'), '', 'Is the service running? The connection was refused.'],
  ['Timeout', 443, "Check the address, and open TCP port 443 in the provider's firewall panel as well."],
  ['request timed out', 0, 'Check the address — the connection timed out.'],
  ['socket hang up', 22, 'The connection did not answer. Check the address and try again.'],
  [undefined, undefined, 'The connection did not answer. Check the address and try again.'],
])('%s at port %j', (error, port, sentence) => {
  expect(networkSentence(error, port)).toBe(sentence)
})

test('missing files are named in the order in which they are required', () => {
  expect(manifestCheck(null, ['b', 'a'])).toEqual({ ok: false, missing: ['b', 'a'] })
  expect(manifestCheck(['a', 'b', 'c'], ['b', 'a'])).toEqual({ ok: true, missing: [] })
})

// A minimum of 0 or none falls back to 4096 bytes, so 4095 fails and 4096 passes. An unknown size
// counts as -1 and fails even a low minimum.
test.each([
  [4095, undefined, false],
  [4096, 0, true],
  [100, 50, true],
  [undefined, 50, false],
])('an asset of %s bytes, at least %s, is whole: %s', (size, minimum, ok) => {
  const failed = { ok, fallback: 'plain core', fix: 'Re-fetch that one file again.' }
  expect(assetCheck('app.js', size, minimum)).toEqual(ok ? { ok } : failed)
})

test.each([
  ['API_KEY.txt', true],
  ['prod-secrets.env', true],
  ['credentials.yml', true],
  ['token.py', false],
  ['notes.txt', false],
])('%s holds secrets: %s', (name, secret) => {
  expect(secretIsDataOnly(name)).toBe(secret)
})

test('a failure belongs to its part', () => {
  expect(attributeFailure('speech', new Error('{"error":{"message":"No voice"}}'))).toEqual({
    part: 'speech',
    message: 'No voice',
  })
})
