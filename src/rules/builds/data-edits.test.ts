/*
 * Checks which keys an edit of JSON data removed, and that the undo stack keeps its newest
 * entries.
 */
import { expect, test } from 'vitest'
import {
  createUndoStack,
  dataEditDroppedKeys,
  droppedKeys,
  popUndo,
  pushUndo,
  UNDO_MAX_DEPTH,
} from '#rules/builds/data-edits'

const many = Object.fromEntries(Array.from({ length: 20 }, (_, at) => [`k${at}`, at]))

// Keys are compared at the top and one level below, so the loss of `a.b.c` isn't listed.
// `constructor` and `toString` count as dropped because only own keys are asked for; a lookup
// through the prototype would still find them in `{}`. The list ends after 12 keys.
test.each([
  [{ a: 1, b: { c: 1, d: 2 }, e: 1 }, { a: 1, b: { c: 1 } }, ['b.d', 'e']],
  [{ constructor: 1, toString: 1 }, {}, ['constructor', 'toString']],
  [{ a: [1, 2] }, { a: [1] }, []],
  [[1, 2], [1], ['1']],
  [{ a: { b: { c: 1 } } }, { a: { b: {} } }, []],
  [many, {}, Object.keys(many).slice(0, 12)],
  [{ a: 1 }, null, []],
])('%j edited to %j drops %j', (before, after, dropped) => {
  expect(droppedKeys(JSON.stringify(before), JSON.stringify(after))).toEqual(dropped)
})

test('broken JSON drops nothing, parsed lists are looked into', () => {
  expect(droppedKeys('{"a":1}', '{')).toEqual([])
  // The same edit drops nothing in the table above, where the values come as JSON text and inner
  // lists aren't looked into.
  expect(dataEditDroppedKeys({ a: [1, 2] }, { a: [1] })).toEqual(['a.1'])
  expect(dataEditDroppedKeys('text', {})).toEqual([])
})

test('the newest changes can be undone', () => {
  const stack = createUndoStack<number>()
  // This pushes 21 entries, 0 to 20, onto a stack that holds 20, so entry 0 falls out and 1
  // becomes the oldest.
  for (let at = 0; at <= UNDO_MAX_DEPTH; at += 1) expect(pushUndo(stack, at ? 'x'.repeat(200) : '', at, at)).toBe(true)
  expect(stack.entries).toHaveLength(UNDO_MAX_DEPTH)
  expect(stack.entries[0]?.record).toBe(1)
  expect(popUndo(stack)).toEqual({ label: 'x'.repeat(120), record: UNDO_MAX_DEPTH, at: UNDO_MAX_DEPTH })
  expect(pushUndo({} as never, 'a', 1, 1)).toBe(false)
})
