import type { Page } from 'playwright-core'
import { type RunningApp, test } from './app'
import type { ScriptedModels } from './model-server'

declare module 'vitest' {
  interface TaskMeta {
    measure?: { value: number; limit: number; unit: string }
  }
}

/**
 * One line of `npm run bench`. The page has a processor four times slower than this one, which is about what a phone
 * has.
 */
export function measure(
  name: string,
  { limit, unit }: { limit: number; unit: 'KB' | 'ms' },
  run: (journey: { page: Page; app: RunningApp; models: ScriptedModels }) => Promise<number>,
): void {
  test(name, async ({ page, app, models, task }) => {
    const tools = await page.context().newCDPSession(page)
    await tools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    task.meta.measure = { value: await run({ page, app, models }), limit, unit }
  })
}
