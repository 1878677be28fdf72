/*
 * Checks that the exported `Providers` is walled off from the app: it can't be assigned to, and
 * failures noted through it don't reach the circuits that the app itself reads.
 */
import { expect, test } from 'vitest'
import { circuitOpen85 } from '#models/failures'
import { Providers } from '#models/service'

test('outside callers can neither change the ways to the models nor close one for the app', async () => {
  expect(() => Object.assign(Providers, { routeFast76: null })).toThrow(TypeError)
  Providers.noteCircuit85('zai', 'terminal', 'BUDGET_EXCEEDED')
  expect([Providers.circuitOpen85('zai'), circuitOpen85('zai')]).toEqual([true, false])

  // A failed leg in a relay's report counts as a failure too, so this path is tried as well.
  const report = { status: 'provider_error', code: 'X', legs: [{ leg: 'gemini', code: 'BUDGET_EXCEEDED' }] }
  const services = { relayFetch76: async () => Response.json(report) }
  await expect(Providers.providerUnified76([], {}, undefined, services)).rejects.toThrow('X')
  expect(circuitOpen85('gemini')).toBe(false)
})
