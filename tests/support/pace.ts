import type { Page } from 'playwright-core'

/**
 * In milliseconds, for the steps below. In each of the ten million, six operations of one cycle wait for one another, so
 * a desktop with 5 GHz takes 12 ms.
 */
export const onDesktop = 12

/** What else the machine does can only make it slower, so the best of many counts. */
export function timeOfSteps(page: Page): Promise<number> {
  return page.evaluate(() => {
    const times = Array.from({ length: 20 }, () => {
      const start = performance.now()
      let number = 1
      for (let step = 0; step < 10_000_000; step += 1) {
        number ^= number << 13
        number ^= number >>> 17
        number ^= number << 5
      }
      // Zero never comes, and to look at it keeps the steps from being left out.
      return number === 0 ? 0 : performance.now() - start
    })
    return Math.min(...times)
  })
}

const mostTries = 12

/**
 * How long something takes, in milliseconds, for a journey that must hold on a slow and on a busy machine as well: it's
 * tried until it keeps within its limit, and a processor of half the speed may take twice as long.
 */
export async function quickest(page: Page, limit: number, attempt: () => Promise<number>): Promise<number> {
  const slowness = Math.max(1, (await timeOfSteps(page)) / (2 * onDesktop))
  let best = Number.POSITIVE_INFINITY
  for (let tries = 0; tries < mostTries && best >= limit; tries += 1) {
    best = Math.min(best, (await attempt()) / slowness)
  }
  return best
}
