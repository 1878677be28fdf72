import { legOf } from '#connectors/legs/index'
import type { Leg, Operation } from '#connectors/legs/leg'
import { PATIENCE } from '#rules/patience'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'
import type { Secrets } from '../secrets'
import type { Store } from '../store'
import { openApi, withoutSecrets } from './api'
import { type Grant, openGrants } from './grants'
import { type Credential, type Parameters, Refused, type SentFile } from './service'
import { services } from './services'

export interface Order {
  /** Whose grants it runs with: the digest that `askerOf` gives. */
  install: string
  service: string
  op: string
  params: Parameters
  file?: SentFile
  /** The default one, unless another is named. */
  account?: string
}

export type Answer = { ok: true; result: unknown } | Failed

export interface Failed {
  ok: false
  error: string
  missing?: string
  address?: string
  detail?: string
}

/** The connected services as this server uses them, for whoever has connected them. */
export interface Connectors {
  /** Never throws. What isn't in the service's leg is refused before anybody outside hears of it. */
  call(order: Order, signal?: AbortSignal): Promise<Answer>
  keepKey(
    install: string,
    service: string,
    key: string,
    extras: Record<string, string>,
  ): { fingerprint: string } | Failed
}

export function openConnectors({ store, secrets }: { store: Store; secrets: Secrets }): Connectors {
  const grants = openGrants(store, secrets)

  async function run(order: Order, signal: AbortSignal): Promise<unknown> {
    const { leg, service, operation, params } = allowed(order)
    const grant = grantFor(order)
    if (operation[0] === 'w' && grant.level !== 'write') throw new Refused('scope_missing')
    const credential = credentialOf(grant, leg)
    const until = Date.now() + (order.file ? PATIENCE.relay.connectorUpload : PATIENCE.relay.connector)
    const result = await service.ops[order.op]!(openApi(service, credential, { until, signal }), params, order.file)
    const isNothing = result === undefined || result === null || result === ''
    return isNothing && operation[0] === 'w' ? 'Done.' : result
  }

  function grantFor({ install, service, account }: Order): Grant {
    const all = grants.of(install, service)
    const grant = account ? all.find(({ email }) => email === account) : all[0]
    if (!grant) throw new Refused('not_connected')
    return grant
  }

  function credentialOf(grant: Grant, { extraFields = [] }: Leg): Credential {
    const held = grants.held(grant)
    if (!held) throw new Refused('not_connected')
    const missing = extraFields.find(({ name }) => !held.extras?.[name])
    if (missing) throw new Refused('invalid_request', { missing: missing.name })
    return { key: held.key, extras: held.extras ?? {} }
  }

  return {
    async call(order, signal = new AbortController().signal) {
      try {
        return { ok: true, result: await run(order, signal) }
      } catch (error) {
        if (error instanceof Refused) return { ok: false, error: error.code, ...error.details }
        console.error(`${order.service} ${order.op} failed: ${withoutSecrets(String(error), { key: '', extras: {} })}`)
        return { ok: false, error: 'failed' }
      }
    },

    keepKey(install, service, key, extras) {
      const leg = legOf(service)
      if (!leg) return { ok: false, error: 'unknown_service' }
      if (!['apikey', 'oauth_s2s'].includes(leg.auth) || !key)
        return { ok: false, error: 'invalid_request', missing: 'key' }
      if (!install) return { ok: false, error: 'key_storage_unavailable' }
      const [earlier] = grants.of(install, service)
      const all = { ...(earlier && grants.held(earlier)?.extras), ...extras }
      const fingerprint = endOf(key)
      const account = { provider: '', email: '', name: '', scopes: '', expiresAt: 0, needsReauth: 0 } as const
      grants.keep({ install, service, ...account, level: 'write', fingerprint }, { key, extras: all })
      return { fingerprint }
    },
  }
}

/** What may be asked at all, with nothing in it that the leg doesn't name. */
function allowed({ service: id, op, params, file }: Order) {
  const leg = legOf(id)
  if (!leg) throw new Refused('unknown_service')
  const operation = Object.hasOwn(leg.ops, op) ? leg.ops[op] : undefined
  if (!operation) throw new Refused('unknown_op')
  const service = Object.hasOwn(services, id) ? services[id] : undefined
  if (!service || !Object.hasOwn(service.ops, op)) throw new Refused('not_configured')
  const { names, missing, isUpload } = taken(operation, params)
  if (isUpload && !file) throw new Refused('use_upload')
  if (!isUpload && file) throw new Refused('unknown_op')
  if (missing) throw new Refused('invalid_request', { missing })
  return { leg, service, operation, params: Object.fromEntries(names.map((name) => [name, params[name]])) }
}

function taken([, , ...takes]: Operation, params: Parameters) {
  const isUpload = takes.some((one) => typeof one === 'object')
  const listed = takes
    .filter((one) => typeof one === 'string')
    .filter((name) => !isUpload || !/^content\*?$/.test(name))
  const missing = listed
    .filter((name) => name.endsWith('*'))
    .map(plain)
    .find((name) => isEmpty(params[name]))
  return { names: listed.map(plain).filter((name) => Object.hasOwn(params, name)), missing, isUpload }
}

const plain = (name: string) => name.replace(/\*$/, '')
const isEmpty = (value: unknown) =>
  value === undefined || value === null || (typeof value === 'string' && !value.trim())

/** Enough to know a key again by, and never much of it. Of app credentials, the end of the id. */
function endOf(key: string): string {
  const shown = String(recordOf(safely(() => JSON.parse(key) as unknown, null)).clientId ?? key)
  return shown.slice(shown.length - Math.min(4, Math.floor(shown.length / 4)))
}
