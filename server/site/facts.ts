import { type Context, Hono } from 'hono'
import { VERSION } from '#rules/version'
import type { Settings } from '../settings'
import { packageAt } from './android-app'
import { onDeviceAt } from './device-vision'

/** What the page asks of its own site. Nothing of it is in the build, so that one build runs anywhere. */
export function siteFacts({ settings, token }: { settings: Settings; token: string }): Hono {
  const { relay, liveView, origin, nodes } = settings
  const onDevice = onDeviceAt(settings)
  const site = new Hono()
  site.get('/vexora-settings.json', (context) => {
    const app = packageAt(settings.dataDir)
    const hosted = settings.hostedBrowser ? { hosted: 'browserbase' } : {}
    const services = { ...settings.services, ...onDevice, ...hosted, ...(app && { app }) }
    return fresh(context, { relay, token, origin, liveView, services })
  })
  site.get('/vexora-nodes.json', (context) => {
    const keepsBackup = nodes.historySync && nodes.nodes.length === 0
    return fresh(context, keepsBackup ? { ...nodes, nodes: [relayAddress(context, settings)] } : nodes)
  })
  site.get('/vexora-version.json', (context) => fresh(context, VERSION))
  return site
}

/** The list of nodes takes whole addresses alone. */
export function relayAddress(context: Context, { relay, origin }: Settings): string {
  return new URL(relay, siteOrigin(context, origin)).href
}

/**
 * Where the page stands for whoever asks. A proxy may send a name of its own and tell nothing of the encryption, so the
 * page's own word counts first, as far as it can be ours, and then the address that was set.
 */
export function siteOrigin(context: Context, origin: string): string {
  const asked = new URL(context.req.url)
  const page = context.req.header('Origin') ?? context.req.header('Referer') ?? ''
  const from = URL.canParse(page) ? new URL(page) : null
  if (from && (from.origin === origin || from.host === asked.host)) return from.origin
  return origin || asked.origin
}

function fresh(context: Context, value: object): Response {
  return context.json(value, 200, { 'Cache-Control': 'no-store' })
}
