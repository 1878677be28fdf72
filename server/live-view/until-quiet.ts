import { setTimeout as pause } from 'node:timers/promises'
import type { Page, Request } from 'playwright-core'

/** In milliseconds. For `quiet` nothing may have come or gone, as Playwright has it. */
const patience = { quiet: 500, between: 50 }

/**
 * Comes back once a page has got all that it has asked for, or after that time. Playwright never hears that the script of a
 * worker has come which pages share, and takes such a page for loading for good: `workers` gives the addresses of these.
 */
export function followRest(page: Page, workers: () => Promise<string[]>): (milliseconds: number) => Promise<void> {
  const coming = new Set<Request>()
  let changedAt = 0
  const note = (change: (request: Request) => void) => (request: Request) => {
    change(request)
    changedAt = Date.now()
  }
  page.on(
    'request',
    note((request) => {
      if (request.isNavigationRequest() && request.frame() === page.mainFrame()) coming.clear()
      coming.add(request)
    }),
  )
  const end = note((request) => coming.delete(request))
  page.on('requestfinished', end)
  page.on('requestfailed', end)

  const areWorkers = async () => {
    if (coming.size === 0 || Date.now() - changedAt < patience.quiet) return false
    const scripts = await workers()
    return [...coming].every((request) => scripts.includes(request.url()))
  }
  return async (milliseconds) => {
    let isOver = false
    const idle = page.waitForLoadState('networkidle', { timeout: milliseconds }).catch(() => undefined)
    void idle.then(() => {
      isOver = true
    })
    await page.waitForLoadState('load', { timeout: milliseconds }).catch(() => undefined)
    while (!isOver && !(await areWorkers())) await Promise.race([idle, pause(patience.between)])
  }
}
