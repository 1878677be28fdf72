/*
 * Checks the version gate just below, at and above its bounds, and the two switches that turn
 * timing off.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { timingEnabled, versionGate } from '#rules/wire/version-gate'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})

test.each([
  [337, { ok: true }],
  [336, { ok: false, error: 'version 336 is below the minimum 337' }],
  [338, { ok: true, warning: 'version 338 is newer than the tested maximum 337 — continuing' }],
])('version %i where 337 is wanted', (version, result) => {
  expect(versionGate(version, 337, 337)).toEqual(result)
})

test('timing is on until a switch turns it off', () => {
  expect(timingEnabled()).toBe(true)
  vi.stubEnv('VEXORA_NO_TIMING', '1')
  expect(timingEnabled()).toBe(false)
  // Only "1" switches off; the variable stays at "0" from here, so the last expectation rests on
  // the page's switch alone.
  vi.stubEnv('VEXORA_NO_TIMING', '0')
  expect(timingEnabled()).toBe(true)
  vi.stubGlobal('__vexoraNoTiming', 1)
  expect(timingEnabled()).toBe(false)
})
