/*
 * Checks which legs count as available from the relay's report, and which leg serves a given
 * model.
 */
import { expect, test } from 'vitest'
import { late } from '#core/late'
import { unifiedLegAvailable76, unifiedModelLeg76 } from '#models/is-set-up'

test('only a leg that the relay reports as missing is out', () => {
  expect(unifiedLegAvailable76('openrouter', { openrouter: false })).toEqual({ available: false, reason: 'no key yet' })
  expect(unifiedLegAvailable76('groq', { groq: false }).reason).toBe('not set up yet')
  expect(unifiedLegAvailable76('groq', {})).toEqual({ available: true, reason: '' })
  expect(unifiedLegAvailable76('groq').available).toBe(true)
})

test('a vaulted model has a leg once it has passed its test', () => {
  // Both hooks are filled in here because the lookup reaches the vault only through them. The
  // prefix is 8 characters long, so a bare 'vault87:' yields an empty reference and gets no leg,
  // just like an unverified one.
  late.vaultRefOfModel87 = (model) => (model.startsWith('vault87:') ? model.slice(8) : '')
  late.vaultModelVerified87 = (ref) => ref === 'good'
  const models = ['openai-fast', 'custom', 'vault87:good', 'vault87:new', 'vault87:', 'unknown']
  expect(models.map(unifiedModelLeg76)).toEqual(['pollinations', 'custom', 'vault87', null, null, null])
})
