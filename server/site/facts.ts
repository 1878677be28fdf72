import { type Context, Hono } from 'hono'
import { VERSION } from '#rules/version'
import type { Settings } from '../settings'

/** What the page asks of its own site. Nothing of it is in the build, so that one build runs anywhere. */
export function siteFacts({ settings, token }: { settings: Settings; token: string }): Hono {
  const { relay, liveView, origin, nodes, services } = settings
  const site = new Hono()
  site.get('/vexora-settings.json', (context) => fresh(context, { relay, token, origin, liveView, services }))
  site.get('/vexora-nodes.json', (context) => fresh(context, nodes))
  site.get('/vexora-version.json', (context) => fresh(context, VERSION))
  return site
}

function fresh(context: Context, value: object): Response {
  return context.json(value, 200, { 'Cache-Control': 'no-store' })
}
