/*
 * Checks that text is cut into sentences at stops, and at blanks where stops are lacking. Fixed
 * examples pin down the exact pieces, while random text checks that the cutting loses nothing.
 */
import { assert, property, string } from 'fast-check'
import { expect, test } from 'vitest'
import { splitSentences } from '#rules/language/sentences'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ['It costs 3.5 dollars. Fine!', ['It costs 3.5 dollars.', 'Fine!']],
  ['Wait... what?!', ['Wait...', 'what?!']],
  ['क्या?हाँ. 好!「是」', ['क्या?', 'हाँ.', '好!', '「是」']],
  [' . ', ['.']],
  ['', []],
])('the sentences of "%s"', (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences)
})

test('a text without stops is split at spaces, a word never', () => {
  const pieces = splitSentences('seven77 '.repeat(88).trim())
  // The text has 703 signs with a blank at 7, 15 and so on. The cuts fall at the blanks 319 and
  // 639, and trimming takes the leading blank off the later pieces: 319, 319 and 63.
  expect(pieces.map((piece) => piece.length)).toEqual([319, 319, 63])
  expect(splitSentences('x'.repeat(700))).toEqual(['x'.repeat(700)])
})

test('no word is lost, added or moved', () => {
  const words = (text: string) => text.replace(/\s+/g, '')
  assert(
    property(string({ unit: 'grapheme', maxLength: 900 }), (text) => {
      expect(words(splitSentences(text).join(' '))).toBe(words(text))
    }),
  )
})

test('hostile text takes no time', () => {
  expectQuick(splitSentences)
})
