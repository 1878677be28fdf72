/*
 * Holds the guesses at misspelt words and file names to fixed samples, and the distance they rest
 * on to random strings, where a run with a bound of 1000 gives the exact value.
 */
import { assert, integer, property, string } from 'fast-check'
import { expect, test } from 'vitest'
import { dlDist100, fuzzyFileCands100 } from '#rules/language/spelling'
import { fuzzyNormCmd100, typoCanon100 } from '#understand/typos'

// “fils” is one step from “file” and from “files”, so it gets null. The digit of “Files2” is cut
// off before the lookup.
test.each([
  ['wiht', 'with'],
  ['genrate', 'generate'],
  ['cretae', 'create'],
  ['lsit', 'list'],
  ['Files2', 'files'],
  ['that', 'what'],
  ['sho', null],
  ['fils', null],
  ['documnet', null],
  ['constructor', null],
  ['', null],
])('"%s" stands for %s', (typed, word) => {
  expect(typoCanon100(typed)).toBe(word)
})

test('the distance is exact up to its bound, and only "too far" beyond it', () => {
  expect(dlDist100('abc', 'abcdef', 2)).toBe(3)
  expect(dlDist100('remvoe', 'remove', 1)).toBe(1)
  assert(
    property(string(), string(), integer({ min: 0, max: 6 }), (one, other, bound) => {
      const exact = dlDist100(one, other, 1000)
      // The two strings change places here, so the distance also has to be the same both ways.
      const bounded = dlDist100(other, one, bound)
      expect(exact <= bound ? bounded === exact : bounded > bound).toBe(true)
    }),
  )
})

test('commands are set right for matching alone', () => {
  expect(fuzzyNormCmd100('waht fiels are in the porject?')).toBe('what files are in the project?')
})

test('near misses of a file name come nearest first, never the file itself', () => {
  const paths = ['nodes.text', 'docs/note.txt', 'naps.txt', 'notes.txt']
  expect(fuzzyFileCands100('./Notes.txt', paths)).toEqual(['docs/note.txt', 'nodes.text'])
})
