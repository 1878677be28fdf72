import { fitted } from '#connectors/operations/allowed-values'
import { googleScopes } from '#connectors/operations/google-scopes'
import { legOf } from '#connectors/operations/index'
import { type Leg, type Operation, openOperations } from '#connectors/operations/leg'
import { isRecord } from '#rules/record'
import { serviceName } from '#rules/services'
import { safely } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import type { ServiceAnswer, ServiceOrder, ServiceRefused } from '#rules/wire/service-routes'
import type { Secrets } from '../secrets'
import type { Settings } from '../settings'
import type { Store } from '../store'
import { type Access, apiWith, fieldsOf, openAccess } from './access'
import { type DraftChoices, openDrafts } from './drafts'
import { type Grant, type Grants, type Held, openGrants } from './grants'
import { type Journal, openJournal } from './journal'
import { openProofs, type Proofs } from './proofs'
import { type Parameters, Refused, type SentFile } from './service'
import { services } from './services'

export interface Order extends ServiceOrder {
  /** Whose grants it runs with: the digest that `askerOf` gives. */
  install: string
  /** What this server itself has to say besides, and no leg names. */
  more?: Parameters
  file?: SentFile
}

/** The connected services as this server uses them, for whoever has connected them. */
export interface Connectors extends Proofs {
  grants: Grants
  drafts: DraftChoices
  journal: Journal
  /** Never throws. What isn't in the service's leg is refused before anybody outside hears of it. */
  call(order: Order, signal?: AbortSignal): Promise<ServiceAnswer>
  keepKey(install: string, service: string, typed: Held): { ok: true; fingerprint: string } | ServiceRefused
}

const unasked: readonly string[] = ['unknown_service', 'unknown_op', 'not_connected', 'not_configured', 'use_upload']
const usualLargestFile = 25_000_000

export function openConnectors(ground: { store: Store; secrets: Secrets; settings: Settings }): Connectors {
  const { store, secrets, settings } = ground
  const grants = openGrants(store, secrets)
  const access = openAccess(grants, settings.clients)
  const drafts = openDrafts(store)
  const journal = openJournal(store)
  /** The key of whoever runs this server, for services that everybody here may use. */
  const ownKey = settings.outside.firecrawl?.headers.Authorization?.replace('Bearer ', '') ?? ''

  async function run(order: Order, signal: AbortSignal): Promise<unknown> {
    const { leg, service, operation, params } = allowed(order)
    const { connectorUpload, look, connector } = PATIENCE.relay
    const until = Date.now() + (order.file ? connectorUpload : order.isLook ? look : connector)
    const { held, renew } = leg.auth === 'firecrawl' ? shared() : await granted(order, operation[0], access)
    const api = await apiWith(service, leg, held, { until, signal, ...(order.zone && { zone: order.zone }) }, renew)
    // Whoever asks, a model too, and however they ask.
    const shown = order.service === 'gmail' ? drafts.of(order.install) : 'allow'
    const hidesDrafts = shown === 'deny' || (shown === 'ask' && order.more?.includeDrafts !== true)
    const result = await service.ops[order.op]!(api, { ...params, ...(hidesDrafts && { hidesDrafts }) }, order.file)
    // Whoever counts ten has to know that there are more.
    const isList = operation[0] === 'r' && isRecord(result) && Object.values(result).some(Array.isArray)
    if (isList && api.isPart) return { incomplete_results: true, ...result }
    const isNothing = result === undefined || result === null || result === ''
    return isNothing && operation[0] === 'w' ? 'Done.' : result
  }

  function shared() {
    if (!ownKey) throw new Refused('not_configured')
    return { held: { key: ownKey }, renew: undefined }
  }

  async function granted({ install, service, op, account }: Order, kind: 'r' | 'w', { fresh, renew }: Access) {
    const [grant] = grants.of(install, service, account)
    if (!grant) throw new Refused('not_connected')
    if (!covers(grant, service, op, kind)) throw new Refused('scope_missing')
    return { held: await fresh(grant), renew: renew(grant) }
  }

  async function answerTo(order: Order, signal: AbortSignal): Promise<ServiceAnswer> {
    try {
      return { ok: true, result: await run(order, signal) }
    } catch (error) {
      if (error instanceof Refused) return { ok: false, error: error.code, ...error.details }
      // Where it failed is enough to mend it. What it says may quote what was sent.
      const lines = error instanceof Error ? (error.stack?.split('\n') ?? []) : []
      const place = lines
        .filter((line) => /^ {4}at /.test(line))
        .slice(0, 3)
        .join('\n')
      console.error(
        `${order.service} ${order.op} has failed with ${error instanceof Error ? error.name : 'no error'}\n${place}`,
      )
      return { ok: false, error: 'provider_failed' }
    }
  }

  return {
    grants,
    drafts,
    journal,
    ...openProofs(grants, access, settings.clients, ownKey !== ''),

    async call(order, signal = new AbortController().signal) {
      const answer = await answerTo(order, signal)
      const { install, service, op, params, isTemporary } = order
      const outcome = answer.ok ? 'ok' : answer.error
      // Nothing has left for what isn't known or connected here.
      const note = () => journal.note(install, { service, op, outcome }, params)
      // A full disk makes nothing undone.
      if (!isTemporary && !unasked.includes(outcome)) safely(note, undefined)
      return answer
    },

    keepKey(install, service, typed) {
      const leg = legOf(service)
      if (!leg) return { ok: false, error: 'unknown_service' }
      const missing = missingIn(leg, typed.key)
      if (missing) return { ok: false, error: 'invalid_request', missing }
      if (!install) return { ok: false, error: 'key_storage_unavailable' }
      const fingerprint = endOf(typed.key)
      const account = { provider: '', email: '', name: '', scopes: '', expiresAt: 0, needsReauth: 0 } as const
      const held = withEarlier(grants, install, service, typed)
      grants.keep({ install, service, ...account, level: 'write', fingerprint }, held)
      return { ok: true, fingerprint }
    },
  }
}

/** What was typed beside the earlier key still holds for the new one, unless it was typed anew. */
export function withEarlier(grants: Grants, install: string, service: string, typed: Held): Held {
  const earlier = grants.of(install, service).find(({ provider }) => !provider)
  return { ...typed, extras: { ...(earlier && grants.held(earlier)?.extras), ...typed.extras } }
}

export function missingIn({ auth }: Leg, key: string): string | undefined {
  if (!key || !['apikey', 'oauth_s2s'].includes(auth)) return 'key'
  return auth === 'apikey' ? undefined : ['clientId', 'clientSecret'].find((name) => !fieldsOf(key)[name])
}

/** Whether an operation is within what the user has granted. A key opens what its service lets it open. */
export function covers({ provider, level, scopes }: Grant, service: string, op: string, kind: 'r' | 'w'): boolean {
  const accepted = provider === 'google' ? googleScopes[service]?.[op] : undefined
  if (accepted && scopes) return accepted.some((scope) => scopes.split(' ').includes(scope))
  return kind === 'r' || level === 'write'
}

/** What may be asked at all, with nothing in it that the leg doesn't name. */
function allowed({ service: id, op, params, more, file, zone = 'UTC' }: Order) {
  const leg = legOf(id)
  if (!leg) throw new Refused('unknown_service')
  const operation = openOperations(leg).includes(op) ? leg.ops[op] : undefined
  if (!operation) throw new Refused('unknown_op')
  const service = Object.hasOwn(services, id) ? services[id] : undefined
  if (!service || !Object.hasOwn(service.ops, op)) throw new Refused('not_configured')
  const { names, missing, isUpload } = taken(operation, params)
  if (isUpload !== Boolean(file)) throw new Refused(isUpload ? 'use_upload' : 'unknown_op')
  if (missing) throw new Refused('invalid_request', { missing })
  const fit = operation[0] === 'r' ? fitted(id, params, zone) : { params }
  if ('wrong' in fit) throw new Refused('invalid_request', { detail: `${fit.wrong} takes ${fit.takes}` })
  const { largestFile = usualLargestFile } = service
  if (file && file.bytes.length > largestFile) {
    const most = Math.floor(largestFile / 1_000_000)
    throw new Refused('request_too_large', { detail: `${serviceName(id)} takes files of up to ${most} MB here` })
  }
  return {
    leg,
    service,
    operation,
    params: { ...Object.fromEntries(names.map((name) => [name, fit.params[name]])), ...more },
  }
}

function taken([, , ...takes]: Operation, params: Parameters) {
  const isUpload = takes.some((one) => typeof one === 'object')
  const listed = takes
    .filter((one) => typeof one === 'string')
    .map((one) => ({ name: one.replace(/\*$/, ''), isNeeded: one.endsWith('*') }))
    .filter(({ name }) => !isUpload || name !== 'content')
  return {
    isUpload,
    names: listed.map(({ name }) => name).filter((name) => Object.hasOwn(params, name)),
    missing: listed.find(({ name, isNeeded }) => isNeeded && isEmpty(params[name]))?.name,
  }
}

function isEmpty(value: unknown): boolean {
  return value === undefined || value === null || (typeof value === 'string' && !value.trim())
}

/** Enough to know a key again by, and never much of it. Of app credentials, the end of the id. */
function endOf(key: string): string {
  const shown = String(fieldsOf(key).clientId ?? key)
  return shown.slice(shown.length - Math.min(4, Math.floor(shown.length / 4)))
}
