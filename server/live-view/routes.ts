import { Hono } from 'hono'
import { fromOurPages, withClientToken } from '../entry'
import type { Ground } from '../relay/ground'
import { openVault } from './as-whom/vault'
import { browserRoutes } from './browser-routes'
import { customModel } from './custom-model'
import { hostedBrowsers } from './hosted'
import { ownModels } from './own-models'
import type { Worker } from './worker'

/** The worker behind the browser of the page. It also keeps the keys that a user brings along. */
export function createLiveView(
  ground: Pick<Ground, 'settings' | 'token' | 'secrets' | 'usage' | 'store'> & { browser: Worker },
): Hono {
  const { settings, token } = ground
  const liveView = new Hono()
  liveView.use(fromOurPages(settings))
  const forThePage = new Hono()
  forThePage.use(withClientToken(token))
  const vault = openVault(ground)
  browserRoutes(liveView, forThePage, { ...ground, vault })
  vault.routes(forThePage)
  customModel(forThePage, { ...ground, vault })
  ownModels(forThePage, { ...ground, vault })
  hostedBrowsers(forThePage, settings)
  forThePage.all('*', (context) =>
    context.json({ ok: false, error: 'The live-view worker has nothing here.', code: 'NOT_FOUND' }, 404),
  )
  liveView.route('/', forThePage)
  return liveView
}
