import { Hono } from 'hono'
import { showsToken } from '../entry'
import { openLooks } from '../outside/look'
import type { Capability, Ground } from '../relay/ground'
import { readJson } from '../relay/read-json'
import { siteDownloads } from './downloads'

const routes = [
  { site: '/check', relay: '/check', look: 'check' },
  { site: '/fetch_json', relay: '/fetch-json', look: 'json' },
  { site: '/fetch_text', relay: '/fetch-text', look: 'text' },
] as const

/** The relay looks at other sites too, and is asked first. */
export const looks: Capability = (relay, { settings }) => {
  const looks = openLooks(settings)
  for (const { relay: path, look } of routes) {
    relay.all(path, async (context) => context.json(await looks[look](await readJson(context))))
  }
  for (const kind of ['pdf', 'video'] as const) {
    relay.get(`/fetch-${kind}`, async (context) => {
      const bytes = await looks[kind](context.req.query('url') ?? '')
      if (!bytes)
        return context.json(
          { ok: false, error: `No ${kind} could be read at this address.` },
          kind === 'pdf' ? 200 : 404,
        )
      const headers = { 'Content-Type': 'application/octet-stream', 'Content-Disposition': 'attachment' }
      return context.body(new Uint8Array(bytes), 200, headers)
    })
  }
}

/** For pages that reach no relay. */
export function siteHelpers(ground: Ground): Hono {
  const { settings, token } = ground
  const looks = openLooks(settings)
  const api = new Hono()
  api.use(async (context, next) => {
    const origin = context.req.header('Origin')
    if (origin && origin === settings.origin) {
      context.header('Access-Control-Allow-Origin', origin)
      context.header('Vary', 'Origin')
    }
    if (context.req.method === 'OPTIONS') {
      return context.body(null, 204, {
        'Access-Control-Allow-Methods': 'POST, GET, OPTIONS',
        'Access-Control-Allow-Headers': 'Content-Type, X-Vexora-Client',
        'Access-Control-Max-Age': '600',
      })
    }
    if (!showsToken(context, token)) return context.json({ ok: false, error: 'forbidden' }, 403)
    return next()
  })
  for (const { site: path, look } of routes) {
    api.all(path, async (context) => context.json(await looks[look](await readJson(context))))
  }

  const site = new Hono()
  site.route('/', siteDownloads(ground))
  site.route('/api', api)
  return site
}
