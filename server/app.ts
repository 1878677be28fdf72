import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Hono, type MiddlewareHandler } from 'hono'
import { openCommands } from './commands/commands'
import { openConnectors } from './connectors/connectors'
import { scopeRoutes } from './connectors/scope-routes'
import { apartFromPages, onOurHost } from './entry'
import { createLiveView } from './live-view/routes'
import { openWorker } from './live-view/worker'
import { openPictures } from './pictures/pictures'
import { noteHolders } from './relay/devices/code-holders'
import { apartUnderLeftKeys } from './relay/devices/left-keys'
import { openSignIns } from './relay/devices/sign-ins'
import type { Ground } from './relay/ground'
import { chosenServer } from './relay/models/chosen-server'
import { LOCAL } from './relay/models/model-addresses'
import { providerLegs } from './relay/models/provider-models'
import { openKeys } from './relay/models/public-keys'
import { openLine } from './relay/models/stand-back'
import { connectModels } from './relay/models/try-models'
import { openUsage } from './relay/models/usage'
import { openPushes } from './relay/notify/notifications'
import { withinLimits } from './relay/read-json'
import { createRelay } from './relay/routes'
import { openJobs } from './relay/work/jobs'
import { openSchedule } from './relay/work/schedule'
import { openSecrets } from './secrets'
import type { Settings } from './settings'
import { androidPackage } from './site/android-app'
import { deviceVision } from './site/device-vision'
import { siteFacts } from './site/facts'
import { builtFiles } from './site/files'
import { siteHelpers } from './site/helpers'
import { sitePages } from './site/page'
import { clientToken, openStore, type Store } from './store'
import { BroughtVoice } from './voice/brought'

export interface App {
  fetch: Hono['fetch']
  request: Hono['request']
  /** At once for all but the browser, which first writes down its cookies. */
  close(): Promise<void>
}

/** Site, relay and live-view worker behind one address. Without a built page, something else has to serve it. */
export function createApp(settings: Settings, builtPage?: string, formerPages: readonly string[] = []): App {
  const store = openStore(settings.dataDir)
  // A new store gets its tables at once. One by one, each would wait for the disk.
  const { app, ground } = store.transaction(() => open(store, settings)).immediate()
  if (builtPage) {
    app.route('/', sitePages(readFileSync(join(builtPage, 'index.html'), 'utf8'), settings))
    app.use(builtFiles(builtPage, formerPages))
  }
  app.notFound((context) => context.text('There is nothing at this address.', 404))
  app.onError((error, context) => {
    // Whoever hangs up ends what was done for them.
    if (!context.req.raw.signal.aborted) console.error(`${context.req.method} ${context.req.path}:`, error)
    return context.json({ ok: false, error: 'Something went wrong on the server. Its log says what.' }, 500)
  })
  // The capabilities have said by now what tasks they do.
  ground.schedule.start()
  ground.jobs.start()
  ground.pictures.orders.start()
  ground.pushes.start()
  const close = () => {
    ground.schedule.stop()
    ground.jobs.stop()
    ground.pictures.orders.stop()
    ground.pushes.stop()
    ground.commands.close()
    ground.voice.close()
    ground.store.close()
    return ground.browser.close()
  }
  return { fetch: app.fetch, request: app.request, close }
}

/** What it keeps, and all that can be asked of it. */
function open(store: Store, settings: Settings): { app: Hono; ground: Ground } {
  const usage = openUsage(store)
  const secrets = openSecrets(store, settings.dataDir)
  const line = openLine()
  const browser = openWorker(settings)
  const ground: Ground = {
    settings,
    store,
    secrets,
    pushes: openPushes(store, secrets),
    usage,
    keys: openKeys(store),
    connectors: openConnectors({ store, secrets, settings }),
    signIns: openSignIns(store, secrets),
    commands: openCommands(settings),
    schedule: openSchedule(store),
    jobs: openJobs(store),
    pictures: openPictures(store, secrets, settings),
    voice: new BroughtVoice(),
    ears: chosenServer(secrets, 'listener', settings.listener),
    line,
    models: connectModels(settings.legs, {
      note: usage.note,
      providers: providerLegs(settings.providers),
      // Only the user's own model serves one after another.
      begins: ({ leg, request, signal }) => (leg.id === LOCAL && !request.standsBack ? line.enter(signal) : () => {}),
    }),
    browser,
    token: settings.token || clientToken(settings.dataDir),
  }
  const app = new Hono()
  app.use(onOurHost(settings))
  app.use(apartFromPages(settings))
  app.use(safeHeaders)
  app.use(withinLimits(ground))
  app.use(apartUnderLeftKeys(ground.store))
  app.use(noteHolders(ground.store))
  app.route('/relay', createRelay(ground))
  app.route('/live-view', createLiveView(ground))
  app.route('/', siteFacts(ground))
  app.route('/', androidPackage(settings.dataDir))
  app.route('/', deviceVision(settings))
  // Before the helpers, which want the client token for everything below `/api`.
  app.route('/', scopeRoutes(ground))
  app.route('/', siteHelpers(ground))
  return { app, ground }
}

const safeHeaders: MiddlewareHandler = async (context, next) => {
  await next()
  context.header('X-Content-Type-Options', 'nosniff')
  context.header('Referrer-Policy', 'same-origin')
  // Browsers look up the names of all links that a page shows, and a name may hold what was said there.
  context.header('X-DNS-Prefetch-Control', 'off')
}
