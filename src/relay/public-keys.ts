/*
 * Makes, lists and revokes the user's keys at the relay. All three go through ask, which turns a
 * lost connection or a timeout into null and leaves a refusal by status to its caller. Listing
 * tells the causes apart by kind, while making and revoking fold them into null.
 */
import { isRecord, shape } from '#core/readers'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'
import { recordOf } from '#rules/record'

/** One of the user's keys for other programs. The key itself is shown once, when it is made. */
export interface PublicKey {
  id: string
  name: string
  /** The first characters, which stand for the key. */
  prefix: string
  createdAt: number
  lastUsedAt?: number | null
  calls: number
  revoked: boolean
}

/**
 * The status is 0 when nobody answered. With "bad-payload" it is that of a successful answer, so
 * it can't tell success from failure by itself.
 */
export type KeyList =
  | { ok: true; keys: PublicKey[]; status: number }
  | { ok: false; kind: 'network' | 'auth' | 'not-found' | 'server' | 'http' | 'bad-payload'; status: number }

interface Answer {
  ok: boolean
  status: number
  /**
   * Null when the answer was not JSON, so a refusal with such a body still keeps its status.
   */
  body: unknown
}

const longest = 15_000
const longestName = 60

export async function pubApiKeysCreate162(name: string): Promise<{ key: string } | null> {
  const answer = await ask('POST', '', { name: name.trim().slice(0, longestName) })
  const { key } = recordOf(answer?.body)
  return answer?.ok && typeof key === 'string' ? { key } : null
}

export async function pubApiKeysList162(): Promise<KeyList> {
  const answer = await ask('GET')
  if (!answer) return { ok: false, kind: 'network', status: 0 }
  const { ok, status, body } = answer
  if (!ok) return { ok, kind: refusal(status), status }
  if (!isRecord(body) || !Array.isArray(body.keys)) return { ok: false, kind: 'bad-payload', status }
  // An entry that can't be read becomes an empty list, which flatMap drops, so the other keys
  // still show.
  return { ok, keys: body.keys.flatMap((key) => readKey(key) ?? []), status }
}

export async function pubApiKeysRevoke162(id: string): Promise<{ revoked: unknown } | null> {
  const answer = await ask('DELETE', `/${encodeURIComponent(id ?? '')}`)
  const { revoked } = recordOf(answer?.body)
  return answer?.ok && revoked ? { revoked } : null
}

const readKey = shape<PublicKey>(() => ({ id: '', name: '', prefix: '', createdAt: 0, calls: 0, revoked: false }))

/**
 * Asked only once the answer is known not to be ok. 502 gives "server", and 429 falls through to
 * "http".
 */
function refusal(status: number): 'auth' | 'not-found' | 'server' | 'http' {
  if (status === 401 || status === 403) return 'auth'
  if (status === 404) return 'not-found'
  return status >= 500 ? 'server' : 'http'
}

/** Only the relay knows the keys, so no node is asked. Null when it did not answer in time. */
function ask(method: string, path = '', body?: object): Promise<Answer | null> {
  // Reading the body belongs to the exchange, so the time limit covers that as well.
  const exchange = async () => {
    // Without a body this stays undefined, as it must for GET: fetch rejects a GET that has one.
    const request = { method, headers: hostedHeaders75(), body: body && JSON.stringify(body) }
    const response = await fetch(`${RELAY65}/v1/keys${path}`, request)
    return { ok: response.ok, status: response.status, body: await response.json().catch(() => null) }
  }
  return withTimeout(exchange(), longest).catch(() => null)
}
