/*
 * Applies line edits to one text of four lines, both those read from a reply and those worked out
 * from two texts.
 */
import { expect, test } from 'vitest'
import { applyEdits, editsBetween, readEdits } from '#files/line-edits'

const lines = ['one', 'two', 'three', 'four']

test.each([
  ['2| zwei', ['one', 'zwei', 'three', 'four']],
  ['2|zwei\n4| vier', ['one', 'zwei', 'three', 'vier']],
  ['0+| zero\n4+| five\n4+| six', ['zero', ...lines, 'five', 'six']],
  ['2-|\n3-|', ['one', 'four']],
  [
    'Here are the lines:\n```\n2|   indented\n    more of it\n```\nI changed line 2.',
    ['one', '  indented', '    more of it', 'three', 'four'],
  ],
  ['3| \n\nThat is all.', ['one', 'two', '', 'four']],
  ['9| nine', null],
  ['one\nzwei\nthree', null],
])('%j', (reply, expected) => {
  const edits = readEdits(reply, lines.length)
  expect(edits && applyEdits(lines, edits)).toEqual(expected)
})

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
