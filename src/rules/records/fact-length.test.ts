/*
 * Pins the limit from both sides: 200 characters stay whole, 201 become 199 and an ellipsis.
 */
import { expect, test } from 'vitest'
import { truncateMemoryValue } from '#rules/records/fact-length'

test('a fact that is too long says so', () => {
  expect(truncateMemoryValue('x'.repeat(200))).toBe('x'.repeat(200))
  expect(truncateMemoryValue('x'.repeat(201))).toBe(`${'x'.repeat(199)}…`)
})
