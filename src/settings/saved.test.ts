/*
 * Checks how a stored text size is read: a former name, an inherited property name and a number.
 */
import { expect, test } from 'vitest'
import { fields } from '#settings/saved'

test.each([
  ['xs', 11],
  ['constructor', undefined],
  [70, 70],
])('text size %s', (value, size) => {
  expect(fields.textSize76.read(value)).toBe(size)
})
