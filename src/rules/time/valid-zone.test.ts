/*
 * Checks that a zone name is trimmed before it is accepted, and that missing and unknown names
 * give different reasons.
 */
import { expect, test } from 'vitest'
import { validateZone } from '#rules/time/valid-zone'

test.each([
  [' Africa/Nairobi ', { ok: true, zone: 'Africa/Nairobi' }],
  ['Nairobi', { ok: false, reason: 'not an IANA zone: Nairobi' }],
  ['', { ok: false, reason: 'no zone given' }],
  [undefined, { ok: false, reason: 'no zone given' }],
])('zone %j', (name, result) => {
  expect(validateZone(name)).toEqual(result)
})
