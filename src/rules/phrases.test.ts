/*
 * Checks that phrases match as whole words, the longest first: `go to` wins over `go`, and `cargo`
 * has neither.
 */
import { expect, test } from 'vitest'
import { anyOf } from '#rules/phrases'

const actions = anyOf('go, go to, c++, open')

test.each([
  ['open it', 'open'],
  ['now go to bed', 'go to'],
  ['go!', 'go'],
  ['I like c++.', 'c++'],
  ['opened', undefined],
  ['re_open', undefined],
  ['cargo', undefined],
])('in "%s" it finds %s', (text, found) => {
  expect(text.match(actions)?.[0]).toBe(found)
})
