import type { Context } from 'hono'
import { legOf, serviceIds } from '#connectors/operations/index'
import { recordOf } from '#rules/record'
import { grantedAs } from '../../connectors/grants'
import { inFull, type Level, opens, type Provider, providerOf, scopesFor } from '../../connectors/providers'
import { Refused } from '../../connectors/service'
import { challengeOf, identityOf, tokensFor } from '../../connectors/tokens'
import { relayAddress, siteOrigin } from '../../site/facts'
import type { Capability, Ground } from '../ground'
import { readJson } from '../read-json'
import { askerOf } from './asker'
import { over } from './sign-in-page'
import type { Outcome, SignIn } from './sign-ins'

/**
 * The app never sees a provider's password or token: it gets an address to open, and later exchanges what comes back
 * for the account's name (OAuth with PKCE). What the provider has granted stays here, for the device that has asked for
 * it.
 */
export const signIn: Capability = (relay, ground) => {
  for (const route of ['mobile', 'oauth']) {
    relay.post(`/api/auth/${route}/start`, async (context) =>
      context.json(startSignIn(context, ground, await readJson(context))),
    )
    relay.post(`/api/auth/${route}/complete`, async (context) =>
      context.json(endSignIn(context, ground, await readJson(context))),
    )
  }
}

/** Where providers lead back to. A browser comes by itself, so it shows no token: our own value in `state` is the proof. */
export const signInReturn: Capability = (relay, { signIns, settings }) => {
  relay.get(`/${returnPath}`, async (context) => {
    const { state = '', code, error } = context.req.query()
    const found = signIns.find(state)
    if (!found) return context.html(over, 404)
    // Used up before anything is waited for: nobody comes twice.
    const verifier = signIns.verifier(found)
    const [provider, client] = [providerOf(found.provider), settings.clients[found.provider]]
    if (!verifier || !provider || !client) return context.html(over, 404)
    if (!code) return context.redirect(signIns.fail(found, error || 'access_denied'), 303)
    try {
      const tokens = await tokensFor(provider, client, { code, redirect: found.redirect, verifier })
      const account = await whose(provider, tokens.key)
      return context.redirect(signIns.succeed(found, { account, tokens }), 303)
    } catch (failure) {
      if (!(failure instanceof Refused)) throw failure
      console.error(`${provider.name} gave no access: ${failure.code} ${failure.details.detail ?? ''}`)
      return context.redirect(signIns.fail(found, 'provider_failed'), 303)
    }
  })
}

const returnPath = 'sign-in/back'

export type Started = { ok: true; launch_url: string; scopeText: string[] } | { ok: false; error: string }

/** `more` are scopes that are wanted beside those of the level. */
export function startSignIn(context: Context, ground: Ground, asked: unknown, more: readonly string[] = []): Started {
  const { signIns, settings } = ground
  const { provider: name, state, service: wanted, scopeLevel } = recordOf(asked)
  const provider = providerOf(name)
  const service = typeof wanted === 'string' ? wanted : ''
  const { install } = askerOf(context)
  const isWhole = typeof state === 'string' && state.length >= 20 && /^[a-z0-9-]{0,40}$/.test(service)
  // What is granted belongs to a device, so one has to be there.
  if (!provider || !isWhole || (service && !(install && opens(provider, grantedAs(service)))))
    return { ok: false, error: 'bad_request' }
  const client = settings.clients[name as string]
  if (!settings.testSignIn && !client) return { ok: false, error: `${provider.code ?? name}_not_configured` }

  const level: Level = scopeLevel === 'write' ? 'write' : 'read'
  const scopes = [...new Set([...scopesFor(provider, grantedAs(service), level), ...more])]
  const app = settings.origin || context.req.header('Origin') || siteOrigin(context, settings.origin)
  const here = relayAddress(context, settings)
  const redirect = `${here}/${returnPath}`
  const { id, verifier } = signIns.begin({
    ...{ provider: name as string, service, level, state, install, redirect },
    ...{ callback: `${app}/mobile-auth/callback`, scopes: scopes.join(' ') },
  })
  const page = new URL(provider.page)
  const query = {
    ...{ client_id: client?.id ?? '', redirect_uri: redirect, response_type: 'code', state: id },
    ...{ code_challenge: challengeOf(verifier), code_challenge_method: 'S256' },
    ...provider.asks,
    scope: inFull(provider, scopes),
  }
  for (const [field, value] of Object.entries(query)) if (value) page.searchParams.set(field, value)
  return {
    ok: true,
    launch_url: settings.testSignIn ? `${here}/sign-in/${id}` : page.href,
    scopeText: permissions(service, level),
  }
}

export function endSignIn(context: Context, { signIns, connectors }: Ground, asked: unknown): object {
  const { handoff, state } = recordOf(asked)
  const { install } = askerOf(context)
  const found = typeof handoff === 'string' && handoff ? signIns.take(handoff, state, install) : 'expired'
  if (typeof found === 'string') return { ok: false, error: found }
  const { provider, service, account, tokens } = found
  const scopes = tokens.scopes ?? found.scopes.split(' ')
  const level = levelOf(found, scopes)
  if (service && level) {
    const { key, refresh, expiresAt } = tokens
    const grant = { install, service, provider, ...account, level, scopes: scopes.join(' ') }
    connectors.grants.keep(
      { ...grant, fingerprint: '', expiresAt, needsReauth: 0 },
      { key, ...(refresh && { refresh }) },
    )
  }
  const isRefused = service !== '' && !level
  return {
    ok: true,
    account: {
      ...{ provider, ...account, service, scopeLevel: level ?? 'read' },
      ...{ serviceGranted: service !== '' && !isRefused, reason: isRefused ? 'scope_missing' : '' },
    },
  }
}

/** People can leave out single permissions where they are asked, so only what was granted counts. */
function levelOf({ provider: name, service, level }: SignIn & Outcome, granted: readonly string[]): Level | null {
  const provider = providerOf(name)!
  const has = new Set(granted.map((scope) => scope.toLowerCase()))
  const isGranted = (wanted: Level) =>
    scopesFor(provider, grantedAs(service), wanted).every((scope) => has.has(scope.toLowerCase()))
  if (level === 'write' && isGranted('write')) return 'write'
  return isGranted('read') ? 'read' : null
}

/** Somebody whose address isn't told is known by the provider's name. */
async function whose(provider: Provider, key: string): Promise<Outcome['account']> {
  const unnamed = { email: provider.name, name: '' }
  try {
    const { email, name } = await identityOf(provider, key)
    return { email: email || provider.name, name }
  } catch (error) {
    if (error instanceof Refused && ['scope_missing', 'not_found'].includes(error.code)) return unnamed
    throw error
  }
}

/** What Vexora could do then, in the words in which the app lets the user allow it. */
export function permissions(service: string, level: Level): string[] {
  const behind = service ? serviceIds().filter((id) => grantedAs(id) === grantedAs(service)) : []
  const operations = behind.flatMap((id) => Object.values(legOf(id)?.ops ?? {}))
  const words = operations.filter(([kind]) => kind === 'r' || level === 'write').map(([, permission]) => permission)
  const own = words.map((word) => word.charAt(0).toLowerCase() + word.slice(1))
  return ['see your name and e-mail address', ...new Set(own)]
}
