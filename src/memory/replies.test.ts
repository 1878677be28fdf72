/*
 * Checks that a memory is confirmed in the language of the message, and that German keeps its
 * “dass” clause only where the user wrote one.
 */
import { expect, test } from 'vitest'
import { repliesTo } from '#memory/replies'

test.each([
  ['Remember that Ann plays chess', 'Ann plays chess', "I'll remember: Ann plays chess"],
  ['Merk dir, dass Ann Schach spielt', 'Ann Schach spielt', 'Ich merke mir, dass Ann Schach spielt.'],
  ['Merk dir bitte: Ann spielt Schach', 'Ann spielt Schach', 'Ich merke mir: Ann spielt Schach'],
])('"%s" is confirmed in its own language', (said, what, reply) => {
  expect(repliesTo(said).remembered(what, said)).toBe(reply)
})
