/*
 * Checks that the edits found between two lists of lines turn the first into the second when they
 * are applied.
 */
import { expect, test } from 'vitest'
import { applyEdits, editsBetween } from '#files/changes/line-edits'

const lines = ['one', 'two', 'three', 'four']

test.each([
  [['one', 'zwei', 'three', 'four']],
  [['zero', ...lines]],
  [['one', 'four']],
  [[...lines, 'five', 'six']],
  [[]],
  [['four', 'three', 'two', 'one', 'zero']],
])('the way to %j is found', (after) => {
  expect(applyEdits(lines, editsBetween(lines, after))).toEqual(after)
})
