/*
 * Checks that those who reach the models through `Providers` stay apart from the app: they can't
 * replace a function, and the circuits they open aren't the app's. It also checks the queue that a
 * chat's requests stand in, and warnings that are given once.
 */
import { expect, test, vi } from 'vitest'
import { circuitOpen85 } from '#models/failures'
import { Providers } from '#operations/services/providers'

// `Object.assign` throws a TypeError on a frozen object. The circuit noted next is open for
// `Providers` and closed for the function of the same name that the app uses.
test('outside callers can neither change the ways to the models nor close one for the app', async () => {
  expect(() => Object.assign(Providers, { routeFast76: null })).toThrow(TypeError)
  Providers.noteCircuit85('zai', 'terminal', 'BUDGET_EXCEEDED')
  expect([Providers.circuitOpen85('zai'), circuitOpen85('zai')]).toEqual([true, false])

  // The relay's answer says that the leg gemini is over its budget. The call fails with the
  // report's own code, X, and still no circuit of the app may open for that leg.
  const report = { status: 'provider_error', code: 'X', legs: [{ leg: 'gemini', code: 'BUDGET_EXCEEDED' }] }
  const services = { relayFetch76: async () => Response.json(report) }
  await expect(Providers.providerUnified76([], {}, undefined, services)).rejects.toThrow('X')
  expect(circuitOpen85('gemini')).toBe(false)
})

// The second request is handed in before the first has ended, and it must still run after the
// first has failed.
test('the requests of one chat run one after another, also when one fails', async () => {
  const order: string[] = []
  const late = (name: string) => async () => {
    await Promise.resolve()
    order.push(name)
    return name
  }
  const first = Providers.serialiseChat('A', async () => {
    await late('first')()
    throw new Error('no')
  })
  const second = Providers.serialiseChat('A', late('second'))
  await expect(first).rejects.toThrow('no')
  expect([await second, order]).toEqual(['second', ['first', 'second']])
  // The key decides, not the text: the second message under the same key is dropped.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  for (const message of ['Old', 'Again']) Providers.warnOnce('key', message)
  expect(warn.mock.calls).toEqual([['[Vexora] Old']])
})
