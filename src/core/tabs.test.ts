/*
 * Plays several browser tabs within one page and checks who may work on a message when
 * `navigator.locks` is absent. The tabs share `localStorage`, where signs of life lie, while each
 * import has its own held work and waiting callbacks. Fake timers drive both the repeated signs
 * and the looks for them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Generation } from '#core/generation'

beforeEach(() => {
  localStorage.clear()
  // The faked clock covers `Date.now()` too, so a sign ages exactly as far as a test advances the
  // timers.
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

/** Each is a tab of its own. jsdom has no locks, as a browser over plain http. */
async function openTab() {
  // A fresh module has its own `held` and `awaited`; with `sessionStorage` emptied as well, it
  // gives itself a new tab name instead of finding the last one.
  vi.resetModules()
  sessionStorage.clear()
  return import('#core/tabs')
}

const turn = () => ({ generation: { messageId20: 'm' } as Generation })

test('without locks, a turn that another tab works on is left alone until that tab falls silent', async () => {
  const [first, second] = [await openTab(), await openTab()]
  const held = turn()
  first.holdTurn(held)
  const then = vi.fn()
  const elsewhere = second.runsElsewhere('m', then)
  // Far beyond the 70 seconds for which one sign counts, so only repeated signs can keep the turn
  // held.
  await vi.advanceTimersByTimeAsync(200_000)
  expect([await elsewhere, first.isAnsweredElsewhere('m'), second.isAnsweredElsewhere('m')]).toEqual([
    true,
    false,
    true,
  ])
  expect(then).not.toHaveBeenCalled()
  held.generation.release!()
  await vi.advanceTimersByTimeAsync(2000)
  expect(then).toHaveBeenCalledOnce()
})

test('a tab that crashed holds nothing for ever, and of two that take up its turn one gets it', async () => {
  // At 71 seconds the sign is just past the limit of 70, so it no longer blocks anyone.
  localStorage.setItem('vexora-turn:m', JSON.stringify({ tab: 'gone', at: Date.now() - 71_000 }))
  const tabs = [await openTab(), await openTab()]
  const asked = Promise.all(tabs.map((tab) => tab.runsElsewhere('m', () => {})))
  await vi.advanceTimersByTimeAsync(1000)
  // False goes to the tab that may work, true to the one that has to wait.
  expect((await asked).sort()).toEqual([false, true])
})

test('all that waits for another tab goes on once that has stopped', async () => {
  const [first, second] = [await openTab(), await openTab()]
  const held = turn()
  first.holdTurn(held)
  const [turns, build] = [vi.fn(), vi.fn()]
  const looks = Promise.all([turns, build, build].map((then) => second.runsElsewhere('m', then)))
  await vi.advanceTimersByTimeAsync(1000)
  expect(await looks).toEqual([true, true, true])
  held.generation.release!()
  await vi.advanceTimersByTimeAsync(2000)
  // `build` was handed over twice but runs once, because the callbacks for a message are kept in a
  // Set.
  expect([turns, build].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
})
