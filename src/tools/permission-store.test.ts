/*
 * Checks that loading repairs damaged parts of the store and that saving keeps fields it does not
 * know.
 */
import { expect, test } from 'vitest'
import { countUse, PERMS_KEY6, permsLoad6, permsSave6 } from '#tools/permission-store'

test('what others keep in the store stays, and damage reads as nothing', () => {
  // `used` is a list here and has to read as empty: a list would lose its `zai` entry when written
  // as JSON.
  localStorage.setItem(
    PERMS_KEY6,
    '{"rules":{"session84":"always"},"used":[],"defaults":{"web":"always"},"browserRules":[1]}',
  )
  const store = permsLoad6()
  countUse(store, 'zai', 5)
  countUse(store, 'zai', 9)
  permsSave6(store)
  expect(permsLoad6()).toEqual({
    rules: { session84: 'always' },
    used: { zai: { count: 2, last: 9 } },
    defaults: { connectors: 'some', web: 'always' },
    browserRules: [1],
  })
  localStorage.setItem(PERMS_KEY6, 'broken')
  expect(permsLoad6()).toEqual({ rules: {}, used: {}, defaults: { connectors: 'some', web: 'some' } })
})
