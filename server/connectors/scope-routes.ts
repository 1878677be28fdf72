/*
 * Answers whether a grant covers an operation, and starts a sign-in that widens a grant by one
 * scope; plain sign-ins start and complete here too. Both scope routes find the grant through
 * grantOf, by install, service and account. Adding a scope changes no grant here: it gathers the
 * scopes to ask for and leaves the rest to startSignIn, whose counterpart endSignIn serves the
 * complete route.
 */
import { type Context, Hono } from 'hono'
import { googleScopes } from '#connectors/operations/google-scopes'
import { legOf } from '#connectors/operations/index'
import { recordOf } from '#rules/record'
import { fromOurPages } from '../entry'
import { askerOf } from '../relay/devices/asker'
import { endSignIn, startSignIn } from '../relay/devices/sign-in'
import type { Ground } from '../relay/ground'
import { readJson } from '../relay/read-json'
import { covers } from './connectors'
import { providerOf, scopesFor } from './providers'

/**
 * What one sign-in covers, and how a single permission joins it. The page asks its own site for these, without the
 * client token; whose grants they are, the device's own secret proves.
 */
export function scopeRoutes(ground: Ground): Hono {
  const { settings, connectors } = ground
  const site = new Hono()
  // Hono runs handlers in the order they are registered, so this check has to stand before the
  // routes it guards.
  for (const path of ['/api/oauth/*', '/api/auth/oauth125/*']) site.use(path, fromOurPages(settings))

  const grantOf = (context: Context, service: string, account: unknown) =>
    connectors.grants.of(askerOf(context).install, service, String(account ?? ''))[0]

  site.get('/api/oauth/scope-check', (context) => {
    const { service = '', op = '', account } = context.req.query()
    // Searching the entries finds only operations that the leg itself lists; a direct lookup would
    // also find inherited names such as constructor.
    const operation = Object.entries(legOf(service)?.ops ?? {}).find(([name]) => name === op)?.[1]
    if (!operation) return context.json({ ok: false, error: 'unknown_op' })
    const grant = grantOf(context, service, account)
    if (!grant) return context.json({ ok: false, error: 'not_connected' })
    // Comes before covers, since a grant that needs a new sign-in is of no use whatever its scopes
    // say.
    if (grant.needsReauth) return context.json({ ok: false, error: 'token_invalid' })
    const isGranted = covers(grant, service, op, operation[0])
    return context.json({ ok: true, service, op, granted: isGranted, scopes: googleScopes[service]?.[op] ?? [] })
  })

  site.post('/api/oauth/scope-add', async (context) => {
    const { service, scope, account, state } = recordOf(await readJson(context))
    const grant = grantOf(context, String(service), account)
    // A typed key has no provider, and so no scopes that could grow; it is answered like a missing
    // grant.
    const provider = providerOf(grant?.provider)
    if (!grant || !provider) return context.json({ ok: false, error: 'not_connected' })
    // All that may be asked for: the write scopes of the service and those of its single
    // operations, whatever level the grant has now.
    const known = [
      ...scopesFor(provider, grant.service, 'write'),
      ...Object.values(googleScopes[grant.service] ?? {}).flat(),
    ]
    const wanted = known.find((one) => one === scope)
    if (!wanted) return context.json({ ok: false, error: 'unknown_scope' })
    const asked = { provider: grant.provider, service, scopeLevel: grant.level, state }
    // The new grant takes the place of the old one, with all that had joined that.
    const granted = grant.scopes.split(' ').filter((one) => known.includes(one))
    // With a and b known and granted, x granted but not known, and c wanted, the sign-in asks for
    // a, b and c.
    return context.json(startSignIn(context, ground, asked, [...granted, wanted]))
  })

  site.post('/api/auth/oauth125/start', async (context) =>
    context.json(startSignIn(context, ground, await readJson(context))),
  )
  site.post('/api/auth/oauth125/complete', async (context) =>
    context.json(endSignIn(context, ground, await readJson(context))),
  )
  return site
}
