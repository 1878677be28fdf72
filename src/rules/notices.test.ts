/*
 * Pins how progress lines are shortened and how loose input becomes a notice record.
 */
import { expect, test } from 'vitest'
import { notifyRecord, progressLine } from '#rules/notices'

const random = () => 0.999

test('a progress line has at most twelve words', () => {
  expect(progressLine(' one\ttwo\n3 4 5 6 7 8 9 10 11 12 13 14 15')).toBe('one two 3 4 5 6 7 8 9 10 11 12')
  expect(progressLine(' \n ')).toBe('')
  expect(progressLine('word '.repeat(200_000))).toHaveLength(59)
})

// Each emoji takes two UTF-16 units, so a cut at 280 would split the first; the text ends after
// 279 instead.
test.each([
  ['warning', 'Saved', 'done', 'Saved'],
  ['fail', undefined, 'fail', ''],
  ['action', `${'x'.repeat(279)}😀😀`, 'action', 'x'.repeat(279)],
])('a notice of type %s', (type, text, shownType, shownText) => {
  expect(notifyRecord(type, text, 36, random)).toEqual({
    id: 'n10zzzz',
    type: shownType,
    text: shownText,
    at: 36,
    dismissible: true,
  })
})
