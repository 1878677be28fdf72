/*
 * Holds the rules that read words, numbers and levels out of text to fixed answers, with tables of
 * inputs and a few single cases.
 */
import { expect, test } from 'vitest'
import {
  clipboardRestore,
  levelVsAmount,
  longestAliasFirst,
  parseNumber,
  wholeWordMatch,
} from '#operations/rules/names'

test.each([
  ['Open the cat-flap', 'cat', true],
  ['concatenate', 'cat', false],
  ['In New--York!', 'new york', true],
  ['', '', false],
])('"%s" has the word "%s": %s', (text, word, found) => {
  // Both sides are padded with spaces, so "In New--York!" is searched as " in new york  " and
  // holds " new york ". An empty word is refused first, as its two spaces would be found in an
  // empty text.
  expect(wholeWordMatch(text, word)).toBe(found)
})

test('the longest alias comes first, equal ones keep their order', () => {
  const aliases = ['tv', 'television', 'telly', 'radio']
  expect(longestAliasFirst(aliases)).toEqual(['television', 'telly', 'radio', 'tv'])
  // The sort works on a copy, so the caller's list keeps its order.
  expect(aliases[0]).toBe('tv')
})

test.each([
  ['40', 40],
  ['40.0', 40],
  ['40%', 40],
  ['%40', 40],
  ['-3.5 dB', -3.5],
  ['.5', 5],
  ['1,234', 1],
  ['none', null],
])('the number in "%s" is %s', (text, number) => {
  expect(parseNumber(text)).toBe(number)
})

test('a level is asked for when nobody named one', () => {
  const question = { ask: true, question: 'What level should it be, from 0 to 100?' }
  for (const nothing of ['', ' ', null, undefined]) expect(levelVsAmount('set', nothing)).toEqual(question)
  // A level of 0 counts as named, because emptiness is judged on its text, "0".
  expect(levelVsAmount('set', 0)).toEqual({ ask: false, kind: 'set', value: 0 })
  expect(levelVsAmount('step', '30')).toEqual({ ask: false, kind: 'step', value: 30 })
})

test('an empty clipboard is left alone', () => {
  expect(clipboardRestore('before', 'hello')).toBe('before')
  expect(clipboardRestore('before', '')).toBeNull()
})
