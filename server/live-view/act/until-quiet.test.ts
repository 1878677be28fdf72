/*
 * Follows one request kind past the limit for endless ones, on a clock that the test moves by
 * hand.
 */
import { EventEmitter } from 'node:events'
import type { Page } from 'playwright-core'
import { afterEach, expect, test, vi } from 'vitest'
import { followRest } from './until-quiet'

afterEach(() => vi.useRealTimers())

/** A page that has loaded, and goes on asking its site for something. */
function openPage() {
  // Only the date is faked: the pauses inside `followRest` still need real timers to end.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 })
  // Both load states come at once, so no request is marked as outlasted and its age alone decides.
  const page = Object.assign(new EventEmitter(), {
    waitForLoadState: async () => undefined,
    mainFrame: () => null,
  })
  const rest = followRest(
    page as unknown as Page,
    async () => [],
    () => [],
  )
  const pass = (ms: number) => vi.setSystemTime(Date.now() + ms)
  let pressedAt = Date.now()
  return {
    pass,
    press(path: string) {
      pass(1000)
      pressedAt = Date.now()
      page.emit('request', {
        ...{
          method: () => 'POST',
          url: () => `http://a.example${path}`,
          postData: () => '',
          resourceType: () => 'fetch',
        },
        ...{ isNavigationRequest: () => false, frame: () => null },
      })
    },
    isComing: () => rest(0, pressedAt, pressedAt),
  }
}

test('what a page never gets an answer to is waited for once, and a slow answer on its next page all the same', async () => {
  const { pass, press, isComing } = openPage()
  press('/news')
  pass(6000)
  expect(await isComing()).toBe(true)
  pass(6000)
  // Now 12 seconds old, past the 10 of `endless`, so its kind counts as news from here on, even
  // when pressed for again.
  expect(await isComing()).toBe(false)
  press('/news')
  pass(5000)
  expect(await isComing()).toBe(false)
  // Another path is another kind, and 6 seconds are still under that limit.
  press('/prices')
  pass(6000)
  expect(await isComing()).toBe(true)
})
