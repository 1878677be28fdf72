import type { Page } from 'playwright-core'
import { type RunningApp, test } from './app'
import type { ScriptedModels } from './model-server'
import { onDesktop, timeOfSteps } from './pace'

declare module 'vitest' {
  interface TaskMeta {
    measure?: { value: number; limit: number; unit: string; slowing?: number }
  }
}

declare global {
  interface Window {
    /** Settles with the page's own time once a frame that shows it is on the screen. */
    painted(isThere?: () => unknown): Promise<number>
  }
}

/**
 * One line of `npm run bench`. The page has the processor of a phone, which is about four times slower than that of a
 * good desktop, wherever the measures run.
 */
export function measure(
  name: string,
  { limit, unit, atFullSpeed = false }: { limit: number; unit: 'KB' | 'ms'; atFullSpeed?: boolean },
  run: (journey: { page: Page; app: RunningApp; models: ScriptedModels }) => Promise<number>,
): void {
  test(name, async ({ page, app, models, task }) => {
    await page.addInitScript(whenPainted)
    const tools = await page.context().newCDPSession(page)
    // Whoever is slowed keeps the processor busy also while there is nothing to do, which counts where its time is measured.
    const slowing = atFullSpeed ? 1 : Math.min(4, Math.max(1, onPhone / (await timeOfSteps(page))))
    await tools.send('Emulation.setCPUThrottlingRate', { rate: slowing })
    task.meta.measure = { value: await run({ page, app, models }), limit, unit, slowing }
  })
}

function whenPainted(): void {
  window.painted = (isThere = () => true) =>
    new Promise((done) => {
      const look = () => {
        if (!isThere()) return requestAnimationFrame(look)
        // A timer would also wait for what the page does in the background after the frame.
        const after = new MessageChannel()
        after.port1.onmessage = () => done(performance.now())
        return after.port2.postMessage(null)
      }
      requestAnimationFrame(look)
    })
}

/** A slower machine slowed four times would be slower than any phone. */
const onPhone = 4 * onDesktop
