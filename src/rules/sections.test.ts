/*
 * Checks that whatever was stored is read as a complete order of sections, and that moving, hiding
 * and showing them keeps the chat first and visible.
 */
import { expect, test } from 'vitest'
import {
  type Arrangement,
  hideTab105,
  moveTab105,
  normNav105,
  type Section,
  showTab105,
  usualArrangement,
  visibleTabs105,
} from '#rules/sections'

const all = 'chat feed ideas goals library status'

test.each([
  [null, all, ''],
  [
    { order: ['goals', 'chat', 'gone', 'goals', 7], hidden: ['chat', 'ideas', 'ideas', 7] },
    'chat goals feed ideas library status',
    'ideas',
  ],
  [{ order: 'feed', hidden: {} }, all, ''],
])('%o is read as "%s" without "%s"', (stored, order, hidden) => {
  expect(normNav105(stored)).toEqual({ order: order.split(' '), hidden: hidden ? hidden.split(' ') : [] })
})

// Goals stands at index 3, so -1 takes it to 2. Feed would reach 0, the chat's place, and status
// 6, past the end, so both stay.
test.each([
  ['goals', -1, 'chat feed goals ideas library status'],
  ['goals', 1, 'chat feed ideas library goals status'],
  ['feed', -1, all],
  ['status', 1, all],
  ['chat', 1, all],
  ['chat', -1, all],
] as [Section, -1 | 1, string][])('%s moved by %i', (key, by, order) => {
  expect(moveTab105(normNav105(null), key, by).order.join(' ')).toBe(order)
})

test('what is hidden comes back to its place, and the chat is always there', () => {
  const hide = (arranged: Arrangement, ...keys: Section[]) => keys.reduce(hideTab105, arranged)
  // Status is hidden from the start and so leads the hidden list; the chat is dropped from it, and
  // ideas counts once.
  const few = hide(usualArrangement(), 'chat', 'ideas', 'ideas', 'feed')
  expect([visibleTabs105(few), few.hidden]).toEqual([
    ['chat', 'goals', 'library'],
    ['status', 'ideas', 'feed'],
  ])
  expect(visibleTabs105(showTab105(few, 'ideas'))).toEqual(['chat', 'ideas', 'goals', 'library'])
})
