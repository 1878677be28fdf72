/*
 * Checks with a played clock that calls to Chrome go on as long as one tab is in use, and then
 * stop.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { openWakefulness } from '../../../tests/chrome-extension/stay-awake'

afterEach(() => vi.useRealTimers())

test('Chrome never ends the worker while somebody works in a tab, be it that a model thinks for minutes, and may do so afterwards', () => {
  vi.useFakeTimers()
  const askChrome = vi.fn()
  const stayAwake = openWakefulness(askChrome)
  const heardWithin = (ms: number) => {
    askChrome.mockClear()
    vi.advanceTimersByTime(ms)
    return askChrome.mock.calls.length > 0
  }
  const chromeWaits = 30_000
  stayAwake(7, true)
  stayAwake(8, true)
  // Letting go of tab 8 must not end what tab 7 still needs: each of the ten stretches below has
  // to contain a call.
  stayAwake(8, false)
  expect(Array.from({ length: 10 }, () => heardWithin(chromeWaits))).not.toContain(false)
  stayAwake(7, false)
  expect(heardWithin(10 * chromeWaits)).toBe(false)
})
