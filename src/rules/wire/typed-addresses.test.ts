/*
 * Checks how typed server addresses and keys are put right: private and dotless hosts get http,
 * other hosts https, and a given scheme or an empty text stays.
 */
import { expect, test } from 'vitest'
import { isKey, typedAddress, typedKey } from '#rules/wire/typed-addresses'

test.each([
  ['127.0.0.1:11434', 'http://127.0.0.1:11434'],
  [' localhost:11434/v1 ', 'http://localhost:11434/v1'],
  ['nas:8000', 'http://nas:8000'],
  ['192.168.1.7:1234', 'http://192.168.1.7:1234'],
  ['[::1]:11434', 'http://[::1]:11434'],
  ['models.example/v1', 'https://models.example/v1'],
  ['http://models.example', 'http://models.example'],
  ['', ''],
])('the address %j means %j', (typed, meant) => {
  expect(typedAddress(typed)).toBe(meant)
})

test('a key is taken without what was copied along with it', () => {
  expect(typedKey('\uFEFF sk-a\u200Bb\r\nc\n')).toBe('sk-abc')
  expect(typedKey('{\n "clientId": "a b"\n}')).toBe('{ "clientId": "a b"}')
  // Signs from space to tilde pass; the long dash and "é" lie outside.
  expect([isKey('user:pass word'), isKey('sk–1'), isKey('sk-é')]).toEqual([true, false, false])
})
