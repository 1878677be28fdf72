/*
 * Checks that reading stored fields drops what is no record and fills in members of the wrong
 * kind, and how `isOfTemporary` judges chats that are there, gone or not named.
 */
import { expect, test } from 'vitest'
import { fields, type State, state } from '#core/state'
import { isOfTemporary } from '#core/temporary'
import { savedChat } from '../../tests/support/saved-state'

/**
 * Only the last is a record: a list is an object too, but doesn't count as one.
 */
const odd = [null, 'text', 7, ['x'], { id: 'a' }]

// `toMatchObject` lets a reader add members to a record, but lists must have the same length, so
// an odd entry left in one fails.
test.each<[keyof State, unknown, unknown]>([
  ['goals104', { list: odd }, { list: [{ id: 'a' }] }],
  ['goals104', { list: 'none', more: 1 }, { list: [], more: 1 }],
  ['studyShelf91', { courses: odd, activeId: 7 }, { courses: [{ id: 'a' }], activeId: '' }],
  ['podcastCatalog117', { series: [...odd, { series_id: 's' }] }, { series: [{ series_id: 's' }] }],
  ['notes74', odd, [{ id: 'a' }]],
  ['projects', { one: null, two: 'x', three: { name: 'Garden' } }, { three: { name: 'Garden' } }],
])('what is no record is left out of %s', (name, stored, read) => {
  expect(fields[name].read(stored)).toMatchObject(read as object)
})

test('a record that others have written has every member in its kind', () => {
  const stored = { list: [{ id: 'a', title: 7, entries: ['x', { text: 'ran' }], parentId: null, own: 1 }] }
  expect(fields.goals104.read(stored)?.list).toMatchObject([
    { id: 'a', title: '', status: 'active', entries: [{ text: 'ran' }], files: [], parentId: null, own: 1 },
  ])
})

test('a chat that is gone is not taken for the open one', () => {
  state.chats = { open: savedChat('open', []), secret: savedChat('secret', [], { ephemeral: true }) }
  state.currentChatId = 'open'
  // `gone` counts as temporary even while an ordinary chat is open, whereas null follows the open
  // chat.
  expect(['open', 'secret', 'gone', '', null].map(isOfTemporary)).toEqual([false, true, true, false, false])
  state.currentChatId = 'secret'
  expect(['open', 'secret', 'gone', null].map(isOfTemporary)).toEqual([false, true, true, true])
})
