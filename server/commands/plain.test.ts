/*
 * Checks that `plainWriter` leaves the same readable text whether a terminal's output comes whole
 * or in pieces.
 */
import { expect, test } from 'vitest'
import { plainWriter } from './plain'

test.each([
  ['colours', '\x1b[1;31mred\x1b[0m', 'red'],
  ['a title', '\x1b]0;evil\x07here', 'here'],
  ['a link', '\x1b]8;;https://evil.example\x1b\\bank\x1b]8;;\x1b\\', 'bank'],
  ['a picture', 'a\x1bPq#0;2;0;0;0#0~~@@vv\x1b\\b', 'ab'],
  ['what is for another program', 'a\x1b_Gf=100;AAAA\x1b\\\x1b^x\x1b\\\x1bXy\x1b\\b', 'ab'],
  ['orders of one letter', 'a\u009b2J\u009d52;c;AAAA\u009cb', 'a2J52;c;AAAAb'],
  ['a progress bar', '10 %\r100 %\n', '10 %\r100 %\n'],
  ['other letters', 'Zoë, 日本 €5 — “ok”', 'Zoë, 日本 €5 — “ok”'],
])('of %s only what can be read is left, however it comes', (_, given, text) => {
  expect(plainWriter()(given)).toBe(text)
  // A new writer, since each one holds back an unfinished sequence between calls.
  const write = plainWriter()
  // One character at a time cuts every sequence at each possible place.
  expect(Array.from(given, write).join('')).toBe(text)
})
