/*
 * Checks that empty lines are not counted and that a hunk may lack its search text.
 */
import { expect, test } from 'vitest'
import { oc2PatchLineCounts130 } from '#builder/write/patches'

test('the lines that a change takes and brings are counted', () => {
  expect(oc2PatchLineCounts130([{ search: 'a\n\nb', replace: 'c' }, { replace: 'd\n' }])).toEqual({
    added: 2,
    removed: 2,
  })
  // Anything but a list counts as no hunks.
  expect(oc2PatchLineCounts130(null as never)).toEqual({ added: 0, removed: 0 })
})
