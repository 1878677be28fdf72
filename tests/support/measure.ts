import type { Page } from 'playwright-core'
import { type RunningApp, test } from './app'
import type { ScriptedModels } from './model-server'

declare module 'vitest' {
  interface TaskMeta {
    measure?: { value: number; limit: number; unit: string; slowing?: number }
  }
}

/**
 * One line of `npm run bench`. The page has the processor of a phone, which is about four times slower than that of a
 * good desktop, wherever the measures run.
 */
export function measure(
  name: string,
  { limit, unit }: { limit: number; unit: 'KB' | 'ms' },
  run: (journey: { page: Page; app: RunningApp; models: ScriptedModels }) => Promise<number>,
): void {
  test(name, async ({ page, app, models, task }) => {
    const tools = await page.context().newCDPSession(page)
    const slowing = Math.min(4, Math.max(1, onPhone / (await timeOfSteps(page))))
    await tools.send('Emulation.setCPUThrottlingRate', { rate: slowing })
    task.meta.measure = { value: await run({ page, app, models }), limit, unit, slowing }
  })
}

/**
 * In milliseconds, for the steps below. In each of the ten million, six operations of one cycle wait for one another, so
 * a desktop with 5 GHz takes 12 ms. A slower machine slowed four times would be slower than any phone.
 */
const onPhone = 4 * 12

/** What else the machine does can only make it slower, so the best of many counts. */
function timeOfSteps(page: Page): Promise<number> {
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
