import { newId } from '#core/ids'
import {
  callable,
  clean,
  copy,
  demand,
  newest,
  type Refusal,
  recordFrom,
  redact,
  refuse,
  safeId,
  wholeNumber,
} from '#operations/agent-r2/frame'
import { type Kind, kindOf, kinds } from '#operations/agent-r2/kinds'
import { adapterOf } from '#operations/kit/adapters'
import { Refused } from '#operations/kit/copy'
import { type Given, textFrom } from '#operations/kit/read'
import { base64Of, bytesOf } from '#rules/media/base64'
import { listOf, recordOf } from '#rules/record'

/** What an agent keeps from one run to the next. Where it is kept is the caller's business. */

export interface SessionStore {
  get: (id: unknown) => Promise<unknown>
  set: (id: unknown, value: unknown) => Promise<unknown>
  remove: (id: unknown) => Promise<unknown>
  list: (query?: unknown) => Promise<unknown[]>
}

/** The caller's store, from which nobody gets hold of the stored records themselves. */
export function createSessionStoreAdapterR2(store: unknown): SessionStore {
  recordFrom(store, 'A session store adapter')
  return {
    get: (id) => request(store, 'get', 'Session get', textFrom(id)).then(copy),
    set: (id, value) => request(store, 'set', 'Session set', textFrom(id), copy(value)),
    remove: (id) => request(store, 'remove', 'Session remove', textFrom(id)),
    list: async (query) => copy(listOf(await adapterOf(store, 'list')?.(query ?? {}))),
  }
}

/** A method that isn't there is said at once; all else that fails, fails the answer. */
function request(store: unknown, name: string, what: string, ...given: unknown[]): Promise<unknown> {
  const method = adapterOf(store, name)
  demand(method !== null, what)
  const run = async () => method(...given)
  return run()
}

/** Without `merge`, the new items simply follow the old ones. */
export function mergeSessionInputR2(previous: unknown, incoming: unknown, merge?: unknown): unknown[] {
  const before = copy(listOf(previous))
  const added = copy([incoming ?? []].flat())
  const combine = callable(merge)
  if (!combine) return newest([...before, ...added])
  const merged = combine(before, added)
  if (!Array.isArray(merged)) throw new Refused('The session merge callback must return an array.')
  return copy(newest(merged))
}

export function limitSessionHistoryR2(items: unknown, limit?: unknown): unknown[] {
  return copy(newest(listOf(items), wholeNumber(limit, 20, 1, 100)))
}

/** Takes out the newest item, or the newest that is looked for. */
export function popSessionItemR2(items: unknown, isWanted?: unknown): { items: unknown[]; item: unknown } {
  const rest = copy(listOf(items))
  const place = rest.findLastIndex(callable(isWanted) ?? (() => true))
  const [item = null] = place < 0 ? [] : rest.splice(place, 1)
  return { items: rest, item }
}

export function clearSessionR2(store: unknown, sessionId: unknown): Promise<{ ok: true; sessionId: string }> {
  const id = safeId(sessionId, 'session identifier')
  return request(store, 'remove', 'Session store remove', id).then(() => ({ ok: true, sessionId: id }))
}

export interface ServerSessionContract {
  operation: 'server-managed-session'
  sessionId: string
  revision: number | null
  capabilities: string[]
  requiresAuthenticatedWorkerAdapter: true
  route: null
  status: 'NEEDS-BUILDER-REBASE'
}

/** What a server that keeps sessions has to offer. */
export function createServerSessionContractR2(options?: Given<'sessionId' | 'revision'>): ServerSessionContract {
  const { sessionId, revision } = recordOf(options)
  return {
    operation: 'server-managed-session',
    sessionId: clean(sessionId, 180),
    revision: Number.isInteger(revision) ? (revision as number) : null,
    capabilities: ['create', 'read', 'append', 'branch', 'clear', 'resume'],
    requiresAuthenticatedWorkerAdapter: true,
    route: null,
    status: 'NEEDS-BUILDER-REBASE',
  }
}

const algorithm = 'AES-GCM'

export interface EncryptedSession {
  version: 1
  algorithm: typeof algorithm
  iv: string
  ciphertext: string
}

const isKey = (key: unknown): key is CryptoKey => recordOf(key).type === 'secret'

/** The key stays with the caller. Secrets are masked before: they don't belong into a session, encrypted or not. */
export async function encryptSessionR2(
  session: unknown,
  webCrypto?: Crypto | null,
  key?: CryptoKey | null,
): Promise<EncryptedSession> {
  const platform = webCrypto ?? crypto
  if (!platform.subtle?.encrypt || !platform.getRandomValues || !isKey(key)) {
    throw new Refused('A Web Crypto implementation and encryption key are required.')
  }
  const iv = platform.getRandomValues(new Uint8Array(12))
  const plain = new TextEncoder().encode(JSON.stringify(redact(session ?? null)))
  const ciphertext = await platform.subtle.encrypt({ name: algorithm, iv }, key, plain)
  return { version: 1, algorithm, iv: base64Of(iv), ciphertext: base64Of(new Uint8Array(ciphertext)) }
}

/** Another key or a changed byte fails it. */
export async function decryptSessionR2(
  envelope: unknown,
  webCrypto?: Crypto | null,
  key?: CryptoKey | null,
): Promise<unknown> {
  const platform = webCrypto ?? crypto
  const given = recordOf(envelope)
  if (!platform.subtle?.decrypt || !isKey(key) || given.version !== 1 || given.algorithm !== algorithm) {
    throw new Refused('A valid encrypted session and Web Crypto key are required.')
  }
  const way = { name: algorithm, iv: bytesOf(textFrom(given.iv)) }
  const plain = await platform.subtle.decrypt(way, key, bytesOf(textFrom(given.ciphertext)))
  return JSON.parse(new TextDecoder().decode(plain))
}

/** A session that begins where another one stands, and shares nothing with it. */
export function branchSessionR2(session: unknown, id?: unknown): Record<string, unknown> {
  const original = copy(recordFrom(session, 'A session record'))
  return {
    ...original,
    id: safeId(id || newId('session-', 8), 'new session identifier'),
    parentSessionId: textFrom(original.id),
    branchCreatedAt: Date.now(),
    history: listOf(original.history),
    domainState: recordOf(original.domainState),
    revision: 0,
  }
}

const stateKinds: readonly Kind[] = ['string', 'number', 'boolean', 'array', 'object']

/** What a thread knows beside its messages: only the fields of the schema, and only those of the right kind. */
export function validateDomainThreadStateR2(
  state: unknown,
  schema: Given<'required' | 'properties'>,
): { ok: true; state: Record<string, unknown> } | Refusal<{ field: unknown }> {
  const given = recordOf(state)
  const { required, properties } = recordOf(schema)
  const absent = listOf(required).find((name) => !Object.hasOwn(given, textFrom(name)))
  if (absent !== undefined) {
    return refuse('domain_state_missing', 'A required thread detail is missing.', { field: absent })
  }
  const fits = ([name, rule]: [string, unknown]) => {
    const kind = kindOf(recordOf(rule), stateKinds)
    return Object.hasOwn(given, name) && (!kind || kinds[kind](given[name], {}))
  }
  const kept = Object.entries(recordOf(properties)).filter(fits)
  return { ok: true, state: redact(Object.fromEntries(kept.map(([name]) => [name, given[name]]))) }
}
