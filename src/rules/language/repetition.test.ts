/*
 * Checks where a text that ends in repetition is said to start repeating, and that texts without
 * such an end give -1.
 */
import { expect, test } from 'vitest'
import { repeatsFrom } from '#rules/language/repetition'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * Short repetition is no finding: "no " thirty times makes 90 signs, well under 300.
 */
const least = { length: 300, copies: 4 }
const sentence = 'The lake is deep and cold, and nobody has seen its ground. '

test.each([
  ['a sentence', `Lakes are old. ${sentence.repeat(20)}`, `Lakes are old. ${sentence}`],
  ['half a sentence at the end', `Lakes are old. ${sentence.repeat(20)}The lake is`, `Lakes are old. ${sentence}`],
  ['one letter', `Lakes${'e'.repeat(500)}`, 'Lakese'],
])('finds where %s begins to come again', (_, text, kept) => {
  const start = repeatsFrom(text, least)
  // Which sign is the first of the repeated ones can be told in more than one way.
  expect(text.slice(0, start).length).toBeGreaterThanOrEqual(kept.length - sentence.length)
  // With 59 signs in the sentence and 15 before it, the start may lie between 15 and 75. A -1
  // fails here too, since the slice would then lose only its last sign.
  expect(text.slice(0, start).length).toBeLessThanOrEqual(kept.length + 1)
})

// The sentence repeated twenty times is left alone because other words follow it.
test.each([
  ['a refrain', Array.from({ length: 9 }, (_, verse) => `Verse ${verse} tells of the sea.\n${sentence}`).join('\n')],
  ['a table of numbers', Array.from({ length: 200 }, (_, row) => `| ${row} | ${row * row} |`).join('\n')],
  ['an emphatic no', `${'no '.repeat(30)}`],
  ['what was repeated before', `${sentence.repeat(20)}But then somebody dived, and found a ring on the ground.`],
  ['nothing', ''],
])('leaves %s alone', (_, text) => {
  expect(repeatsFrom(text, least)).toBe(-1)
})

test('takes no noticeable time', () => expectQuick((text) => repeatsFrom(text, least)))
