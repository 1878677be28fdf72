import { assert, integer, property, string } from 'fast-check'
import { expect, test } from 'vitest'
import { dlDist100, fuzzyFileCands100 } from '#rules/language/spelling'
import { clarifyMiss6, fuzzyNormCmd100, fuzzyVerb100, typoCanon100 } from '#understand/typos'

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
      const bounded = dlDist100(other, one, bound)
      expect(exact <= bound ? bounded === exact : bounded > bound).toBe(true)
    }),
  )
})

test('commands are found and set right for matching alone', () => {
  expect(fuzzyVerb100('please remvoe notes.txt', ['remove', 'delete', 'drop'])).toBe('remove')
  expect(fuzzyVerb100('one two three four five six remove', ['remove'])).toBeNull()
  expect(fuzzyNormCmd100('waht fiels are in the porject?')).toBe('what files are in the project?')
})

test('near misses of a file name come nearest first, never the file itself', () => {
  const paths = ['nodes.text', 'docs/note.txt', 'naps.txt', 'notes.txt']
  expect(fuzzyFileCands100('./Notes.txt', paths)).toEqual(['docs/note.txt', 'nodes.text'])
})

test.each([
  ['remvoe the logo', 'remove'],
  ['Please dwonload it', 'download'],
  ['remove the logo', null],
  ['what is remvoe?', null],
  ['hi', null],
])('"%s" is asked about: %s', (text, verb) => {
  const question = clarifyMiss6(text)
  expect(question && /\*\*(\w+)\*\*/.exec(question)?.[1]).toBe(verb)
})
