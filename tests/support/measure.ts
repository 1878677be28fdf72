import type { Page } from 'playwright-core'
import { type RunningApp, test } from './app'
import type { ScriptedModels } from './model-server'
import { onDesktop, timeOfSteps } from './pace'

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

/** A slower machine slowed four times would be slower than any phone. */
const onPhone = 4 * onDesktop
