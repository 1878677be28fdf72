/*
 * Checks how stored rules are normalised, looked up and changed, and that their number is capped.
 */
import { expect, test } from 'vitest'
import { normPerms105, permFor105, setPerm105 } from '#rules/records/item-rules'

test('only a rule that the user made stands in the way of an item', () => {
  // "b" is no record and falls away, and the unknown level of "c" becomes "ask".
  const store = normPerms105({ items: { a: { read: 'deny', write: 'allow' }, b: 'x', c: { read: 'perhaps' } } })
  const rules = (operation: 'read' | 'write') =>
    ['a', 'b', 'c', 'constructor'].map((key) => permFor105(store, key, operation))
  expect([rules('read'), rules('write')]).toEqual([
    ['deny', 'allow', 'ask', 'allow'],
    ['allow', 'allow', 'allow', 'allow'],
  ])
  // The capital makes this no level, so "a" keeps its "deny".
  setPerm105(store, 'a', 'read', 'Allow')
  // "b" has no rule yet, so its other operation is filled in with "allow".
  setPerm105(store, 'b', 'read', 'ask')
  setPerm105(store, 'c', 'write', 'deny')
  expect(store.items).toEqual({
    a: { read: 'deny', write: 'allow' },
    b: { read: 'ask', write: 'allow' },
    c: { read: 'ask', write: 'deny' },
  })
})

test('a store that has grown too large is cut', () => {
  const items = Object.fromEntries(Array.from({ length: 600 }, (_, index) => [`t${index}`, {}]))
  expect(Object.keys(normPerms105({ items }).items)).toHaveLength(500)
})
