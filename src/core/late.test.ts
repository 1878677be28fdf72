/*
 * Runs the wrappers of `onFirstCall` against a loader that fails the first time only.
 */
import { expect, test } from 'vitest'
import { NotLoaded, onFirstCall } from '#core/late'

test('a file is loaded when one of its functions is called, and a failure of that has a name', async () => {
  let loads = 0
  const load = async () => {
    loads += 1
    if (loads === 1) throw new TypeError('Failed to fetch')
    return { double: (count: number) => count * 2, name: () => 'file' }
  }
  const { double, name } = onFirstCall(load, 'double', 'name')
  expect(loads).toBe(0)
  await expect(double(2)).rejects.toThrow(NotLoaded)
  // No failure is remembered, since each call runs `load` again: these two bring `loads` to 3.
  expect([await double(2), await name()]).toEqual([4, 'file'])
})
