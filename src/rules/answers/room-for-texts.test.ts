/*
 * Pins how room is split among texts.
 */
import { expect, test } from 'vitest'
import { sharesOf } from '#rules/answers/room-for-texts'

// Of 65, the shortest is offered 21 but uses 5; the other 60 makes 30 each.
test.each([
  [[10], 60, [60]],
  [[100, 100, 100], 60, [20, 20, 20]],
  [[100, 5, 100], 65, [30, 21, 30]],
  [[], 60, []],
])('texts of %j characters in room for %i', (lengths, room, shares) => {
  expect(sharesOf(lengths, room)).toEqual(shares)
})
