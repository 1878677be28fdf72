import { setTimeout as pause } from 'node:timers/promises'
import type { Page, Request } from 'playwright-core'

/** In milliseconds. For `quiet` nothing may have come or gone, as Playwright has it. `answers` counts from a press, or from when the page was let go on. */
const patience = { quiet: 500, between: 50, answers: 4000 }

/**
 * Comes back once a page has got all that it has asked for, or after that time. Playwright never hears that the script of a
 * worker has come which pages share, and takes such a page for loading for good: `workers` gives the addresses of these. Nor does it
 * wait once more in the same page: whoever looks at it while its site still thinks about a press would press again.
 */
export function followRest(
  page: Page,
  workers: () => Promise<string[]>,
): (milliseconds: number, pressedAt: number, letOutAt: number) => Promise<void> {
  /** With the time at which it was asked for. */
  const coming = new Map<Request, number>()
  let changedAt = 0
  const note = (change: (request: Request) => void) => (request: Request) => {
    change(request)
    changedAt = Date.now()
  }
  page.on(
    'request',
    note((request) => {
      if (request.isNavigationRequest() && request.frame() === page.mainFrame()) coming.clear()
      coming.set(request, Date.now())
    }),
  )
  const end = note((request) => coming.delete(request))
  page.on('requestfinished', end)
  page.on('requestfailed', end)

  const areWorkers = async () => {
    if (coming.size === 0 || Date.now() - changedAt < patience.quiet) return false
    const scripts = await workers()
    return [...coming.keys()].every((request) => scripts.includes(request.url()))
  }
  /** What was asked for before the press may be a page that waits for news. */
  const isAnswering = (pressedAt: number) =>
    [...coming].some(([request, at]) => at >= pressedAt && /^(?:fetch|xhr)$/.test(request.resourceType()))

  return async (milliseconds, pressedAt, letOutAt) => {
    const end = Math.min(Date.now() + milliseconds, letOutAt + patience.answers)
    let isOver = false
    const idle = page.waitForLoadState('networkidle', { timeout: milliseconds }).catch(() => undefined)
    void idle.then(() => {
      isOver = true
    })
    await page.waitForLoadState('load', { timeout: milliseconds }).catch(() => undefined)
    while (!isOver && !(await areWorkers())) await Promise.race([idle, pause(patience.between)])
    while (isAnswering(pressedAt) && Date.now() < end) await pause(patience.between)
  }
}
