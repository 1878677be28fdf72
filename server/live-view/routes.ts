import { Hono } from 'hono'
import type { BrowserLimits } from '#rules/live-view-routes'
import { fromOurPages, withClientToken } from '../entry'
import type { Ground } from '../relay/routes'
import { customModel } from './custom-model'

/** Stands in for the worker that runs browsers in the cloud. It has none yet, so nothing of a day's share is used. */
export function createLiveView(ground: Pick<Ground, 'settings' | 'token' | 'secrets' | 'usage'>): Hono {
  const { settings, token } = ground
  const liveView = new Hono()
  liveView.use(fromOurPages(settings))
  liveView.use(withClientToken(token))
  liveView.get('/limits', (context) =>
    context.json({
      ok: true,
      budgetUsed77: 0,
      budget: { cap: 1000, refuseAt: 900 },
      limits: { usedBrowserTimeSeconds: 0, engines: {} },
      engines: { hyperbrowser: false, browserbase: false, browserless: false },
      browser: { ready: false, reason: 'This live-view worker runs no browsers yet.' },
    } satisfies BrowserLimits),
  )
  // Whoever has the page's token and names a vault is let in to it.
  liveView.post('/vault/token', (context) => context.json({ ok: true, proof: false }))
  customModel(liveView, ground)
  liveView.all('*', (context) =>
    context.json({ ok: false, error: 'This live-view worker runs no browsers.', code: 'NOT_FOUND' }, 404),
  )
  return liveView
}
