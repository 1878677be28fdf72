import type { Leg } from '#connectors/operations/leg'
import { isRecord, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { type Budget, openApi, type Renew } from './api'
import type { Grant, Grants, Held } from './grants'
import { type Clients, providerOf } from './providers'
import { type Api, Refused, type Service } from './service'
import { renewed } from './tokens'

/** Renewed before a service would refuse it. */
const margin = 60_000

export interface Access {
  /** A token that still holds, or the key as it was typed. */
  fresh(grant: Grant): Promise<Held>
  renew(grant: Grant): Renew | undefined
}

/** Keeps what users have granted usable for as long as their providers allow. */
export function openAccess(grants: Grants, clients: Clients): Access {
  /** Some providers take each refresh token once, so two calls must never bring the same one. */
  const underWay = new Map<string, Promise<Held>>()

  function heldBy(grant: Grant): Held {
    const held = grants.held(grant)
    if (!held) throw new Refused('not_connected')
    return held
  }

  async function renew(grant: Grant, held: Held): Promise<Held> {
    const [provider, client] = [providerOf(grant.provider), clients[grant.provider]]
    try {
      if (!provider || !held.refresh) throw new Refused('token_invalid')
      if (!client) throw new Refused('not_configured')
      const { scopes, expiresAt, ...tokens } = await renewed(provider, client, held.refresh)
      grants.change(grant, { expiresAt, ...(scopes && { scopes: scopes.join(' ') }) }, tokens)
      return tokens
    } catch (error) {
      if (error instanceof Refused && error.code === 'token_invalid') grants.change(grant, { needsReauth: 1 })
      throw error
    }
  }

  function onlyOnce(grant: Grant, refused: string): Promise<Held> {
    const now = underWay.get(grant.id)
    if (now !== undefined) return now
    const held = heldBy(grant)
    // Somebody else was refused with it as well, and has a new one already.
    if (held.key !== refused) return Promise.resolve(held)
    const work = renew(grant, held).finally(() => underWay.delete(grant.id))
    underWay.set(grant.id, work)
    return work
  }

  return {
    async fresh(grant) {
      if (grant.needsReauth) throw new Refused('token_invalid')
      const held = heldBy(grant)
      const isEnding = grant.expiresAt > 0 && grant.expiresAt < Date.now() + margin
      return isEnding && held.refresh ? onlyOnce(grant, held.key) : held
    },
    renew: (grant) => (grant.provider ? async (refused) => (await onlyOnce(grant, refused)).key : undefined),
  }
}

/** One service, asked with what a user has typed or signed in with. */
export async function apiWith(service: Service, leg: Leg, held: Held, budget: Budget, renew?: Renew): Promise<Api> {
  const missing = leg.extraFields?.find(({ name }) => !held.extras?.[name])
  if (missing) throw new Refused('invalid_request', { missing: missing.name })
  const extras = { ...(leg.auth === 'oauth_s2s' && textsIn(fieldsOf(held.key))), ...held.extras }
  const credential = { key: held.key, extras }
  if (!service.exchange) return openApi(service, credential, budget, renew)
  return openApi(service, { extras, key: await exchanged(service, credential, budget) }, budget)
}

async function exchanged(service: Service, credential: Api['credential'], budget: Budget): Promise<string> {
  try {
    return await service.exchange!(openApi({ ...service, headers: () => ({}) }, credential, budget))
  } catch (error) {
    // Each has its own way to say that it knows no such app.
    const isRefused = error instanceof Refused && ['invalid_request', 'scope_missing'].includes(error.code)
    if (isRefused && error.details.missing) throw error
    throw isRefused ? new Refused('token_invalid') : error
  }
}

/** App credentials are typed as one JSON object. */
export function fieldsOf(key: string): Record<string, unknown> {
  return recordOf(safely(() => JSON.parse(key) as unknown, null))
}

export function textsIn(fields: unknown): Record<string, string> {
  const all = isRecord(fields) ? Object.entries(fields) : []
  const texts = all.flatMap(([name, value]) => (typeof value === 'string' ? [[name, value.trim()]] : []))
  return Object.fromEntries(texts.filter(([, value]) => value))
}
