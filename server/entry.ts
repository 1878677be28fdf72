import { createHash, timingSafeEqual } from 'node:crypto'
import { isIP } from 'node:net'
import { hostname } from 'node:os'
import type { Context, MiddlewareHandler } from 'hono'
import type { Settings } from './settings'

/**
 * Any page in the user's browser can send requests to this machine, also under a name of its own that it points here.
 * So every request must name a host that is ours, and every page that asks must have come from us.
 */
export function onOurHost(settings: Settings): MiddlewareHandler {
  const isOurs = ourHosts(settings)
  return async (context, next) => {
    const host = hostOf(context)
    if (isOurs(nameOf(host))) return next()
    const scheme = context.req.header('X-Forwarded-Proto') === 'https' ? 'https' : 'http'
    return context.text(
      `Vexora doesn't answer under the name "${nameOf(host)}". If it should, start it with APP_ORIGIN=${scheme}://${host}`,
      403,
    )
  }
}

/**
 * Scripts of strangers run in the pages that users have built. Where those have a name of their own, nothing of ours is
 * there, so that a page may keep something like any other site.
 */
export function apartFromPages(settings: Settings): MiddlewareHandler {
  return async (context, next) => {
    if (!isHostOfPages(context, settings) || /^\/relay\/pages\/[^/]+$/.test(context.req.path)) return next()
    // Browsers ask for it by themselves.
    if (context.req.path === '/favicon.ico') return context.body(null, 204)
    return context.text('There is nothing at this address.', 404)
  }
}

function isHostOfPages(context: Context, { pages }: Settings): boolean {
  const host = hostOf(context)
  return isNameHere(nameOf(host)) || (pages !== '' && [host, withStar(host)].includes(new URL(pages).host))
}

/** Whether this page may keep something here: under the name of another one it would find what that has kept. */
export function isOwnHost(context: Context, settings: Settings, id: string): boolean {
  const host = hostOf(context)
  if (isNameHere(nameOf(host))) return nameOf(host) === `${id.toLowerCase()}.localhost`
  return settings.pages !== '' && host === new URL(addressOfPage(settings, id)).host
}

/** Whether a page is asked for under its name on the machine itself, where nobody else opens it. */
export const isPageHere = (context: Context): boolean => isNameHere(nameOf(hostOf(context)))

/** Where the server gives this page a place. A star in the setting stands for a name that no other page has. */
export function addressOfPage({ pages }: Settings, id: string): string {
  return pages.replace('*', id.toLowerCase())
}

/** The name of one page as that of all of them. */
const withStar = (name: string) => name.replace(/^[a-z\d]{12}(?=\.)/, '*')

/** On the machine itself such names lead here without any setting, as far as the browser knows them: one for each page. */
const isNameHere = (name: string) => withStar(name) === '*.localhost'

/**
 * Where a page can be opened that it may keep something at. Null where that is this very address, or there is none: only
 * these browsers are sure to find the name, and other programs want the page at once.
 */
export function apartAddress(context: Context, { pages, origin }: Settings, id: string): string | null {
  const { pathname, search } = new URL(context.req.url)
  const host = hostOf(context)
  const isOpened = context.req.header('Sec-Fetch-Dest') === 'document'
  const knowsName = /(?:Chrome|Firefox)\//.test(context.req.header('User-Agent') ?? '')
  if (pages || origin || !isOpened || !knowsName || !isThisMachine(nameOf(host))) return null
  return `http://${id.toLowerCase()}.localhost${/:\d+$/.exec(host)?.[0] ?? ''}${pathname}${search}`
}

function ourHosts({ host, origin, pages, relay, liveView }: Settings): (name: string) => boolean {
  const deployed = [origin, pages, relay, liveView].filter((address) => URL.canParse(address))
  const names = new Set(['localhost', '*.localhost', '127.0.0.1', '::1', host.toLowerCase()])
  for (const address of deployed) names.add(nameOf(new URL(address).host))
  const isNamed = (name: string) => names.has(name) || names.has(withStar(name))
  if (!['0.0.0.0', '::'].includes(host)) return isNamed
  // Open to the network, under whichever address it gave us. An address can't be pointed elsewhere, a name can.
  const own = hostname().toLowerCase()
  return (name) => isNamed(name) || isIP(name) > 0 || name === own || name === `${own}.local`
}

function hostOf(context: Context): string {
  return context.req.header('Host') ?? new URL(context.req.url).host
}

function nameOf(host: string): string {
  return host
    .replace(/:\d+$/, '')
    .replace(/^\[(.*)\]$/, '$1')
    .toLowerCase()
}

const syncHeaders = [
  'Content-Type',
  'Authorization',
  'X-Vexora-Client',
  'X-Vexo-Install',
  'X-Vexo-Secret',
  'Idempotency-Key',
]
const pageHeaders = [
  ...syncHeaders,
  'X-Vexora-Human',
  'X-Vexora-User-Key',
  'X-Vexora-Path',
  'X-Vexora-Method',
  'X-Vexora-Affinity',
]
/** A page on another origin reads these as empty unless they are named. */
const readable = [
  'X-Vexora-Leg',
  'X-Vexora-Model',
  'X-Vexora-Context',
  'X-Vexora-Tools-In-Words',
  'X-Vexora-Moved-To',
  'X-Vexora-Moved-From',
  'Retry-After',
  'Date',
]

/** Lets in the site's own pages, also from `APP_ORIGIN` when the relay runs apart from them. */
export function fromOurPages(settings: Settings): MiddlewareHandler {
  return async (context, next) => {
    const origin = context.req.header('Origin')
    if (!origin) return next()
    const isSameHost = URL.canParse(origin) && new URL(origin).host === hostOf(context)
    if (!isSameHost && origin !== settings.origin) {
      return context.json({ ok: false, error: 'Pages of other sites are not let in.' }, 403)
    }
    if (context.req.method !== 'OPTIONS') {
      await next()
      context.header('Access-Control-Allow-Origin', origin)
      context.header('Access-Control-Allow-Credentials', 'true')
      context.header('Access-Control-Expose-Headers', readable.join(', '))
      context.header('Vary', 'Origin', { append: true })
      return
    }
    const isHistory = /\/history\//.test(context.req.path)
    return context.body(null, 204, {
      'Access-Control-Allow-Origin': origin,
      'Access-Control-Allow-Credentials': 'true',
      'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE',
      'Access-Control-Allow-Headers': (isHistory ? syncHeaders : pageHeaders).join(', '),
      'Access-Control-Max-Age': '600',
      Vary: 'Origin',
    })
  }
}

export function withClientToken(token: string): MiddlewareHandler {
  return async (context, next) => {
    if (showsToken(context, token)) return next()
    return context.json({ ok: false, error: 'The client token is missing or wrong. Reload the page.' }, 401)
  }
}

/**
 * Whoever sits at this machine may say where everybody's words go. Everybody else on the network may not, nor may a
 * visitor of a public address, behind which all requests come from the proxy beside us.
 */
export function isAtHome(context: Context, { host, origin }: Settings): boolean {
  if (passedOn.some((name) => context.req.header(name))) return false
  const incoming: { socket?: { remoteAddress?: string } } | undefined = context.env?.incoming
  const isPublic = origin !== '' && !isThisMachine(nameOf(new URL(origin).host))
  return !isPublic && isThisMachine(incoming?.socket?.remoteAddress ?? host)
}

/** What a proxy says of whoever asks through it. */
const passedOn = ['X-Forwarded-For', 'Forwarded', 'Via']

function isThisMachine(name: string): boolean {
  return name === 'localhost' || name === '::1' || /^(::ffff:)?127\./.test(name)
}

export function showsToken(context: Context, token: string): boolean {
  return timingSafeEqual(digest(context.req.header('X-Vexora-Client') ?? ''), digest(token))
}

/** Of one length whatever comes in, as the comparison needs it. */
function digest(text: string): Buffer {
  return createHash('sha256').update(text).digest()
}
