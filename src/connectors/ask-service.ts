import { shape } from '#core/readers'
import { mayBeTemporary } from '#core/temporary'
import { userZone } from '#core/zone'
import { deadline } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { connInstallHeaders64 } from '#relay/device-secret'
import { relayHeaders65 } from '#relay/headers'
import { type SignInOptions, type Started, VexoraAuth } from '#relay/sign-in'
import { isRecord } from '#rules/record'
import { PATIENCE } from '#rules/wire/patience'
import type { ServiceOrder } from '#rules/wire/service-routes'

/** What the server says about a service, as it has come. A failure has a code, which `errLine…` turns into words. */
export interface ConnectorAnswer {
  ok: boolean
  /** What the service has given: words and names that others have written. */
  result?: unknown
  error?: string
  /** What the request lacked, or the field beside a key. */
  missing?: string
  address?: string
  detail?: string
  /** The end of a key that was kept. */
  fingerprint?: string
  /** Of a key or a sign-in: whether it works. Where `probed` is false, nobody has tried. */
  valid?: boolean
  probed?: boolean
  reason?: string
  email?: string
  scopeLevel?: 'read' | 'write'
  keyFingerprint?: string
  needs_reauth?: boolean
  repair_url?: string
}

export type Parameters = Readonly<Record<string, unknown>>
export type Extras = Readonly<Record<string, string>>

export interface CallOptions {
  signal?: AbortSignal | null
  /** The address of the one that is meant, where several have signed in. */
  account?: string
  /** For a question that waits for it. */
  isLook?: boolean
}

/**
 * Has the server run one operation of a connected service. None of these calls ever fails: without an answer they give
 * "no_answer", after which nobody knows whether a write was done.
 */
export function connectorCall(
  service: string,
  op: string,
  params: Parameters = {},
  { signal, account, isLook }: CallOptions = {},
): Promise<ConnectorAnswer> {
  return post(
    '/api/connectors/call',
    { service, op, params, zone: userZone(), ...(account && { account }), ...(isLook && { isLook }), ...ofChat() },
    signal,
    isLook ? PATIENCE.page.look : PATIENCE.page.connector,
  )
}

export function connectorUpload(
  service: string,
  op: string,
  params: Parameters,
  file: File,
  signal?: AbortSignal | null,
): Promise<ConnectorAnswer> {
  const body = new FormData()
  for (const [name, value] of Object.entries({ service, op, params: JSON.stringify(params) })) body.append(name, value)
  if (mayBeTemporary()) body.append('isTemporary', 'true')
  body.append('file', file)
  return ask('/api/connectors/upload', { method: 'POST', body }, PATIENCE.page.connectorUpload, signal)
}

/** The server notes nothing of a temporary chat. */
export const ofChat = (): Pick<ServiceOrder, 'isTemporary'> => (mayBeTemporary() ? { isTemporary: true } : {})

/** The key goes to the server, which keeps it; only its end comes back. */
export function addKey(service: string, key: string, extras?: Extras): Promise<ConnectorAnswer> {
  return post('/api/connectors/key', { service, key, ...(extras && { extras }) })
}

export function removeKey(service: string): Promise<ConnectorAnswer> {
  return post('/api/connectors/key-remove', { service })
}

/** Tries a key without keeping it. */
export function verifyKey(service: string, key: string, extras?: Extras): Promise<ConnectorAnswer> {
  return post('/api/connectors/key-verify', { service, key, ...(extras && { extras }) })
}

export function connectorStatus(service: string): Promise<ConnectorAnswer> {
  return ask(`/api/connectors/status?service=${encodeURIComponent(service)}`, {}, PATIENCE.page.connector)
}

/** Opens the provider's page. That the sign-in is done comes later, as "vexora:account-connected". */
export function connectOAuth(provider: string, service: string, scopeLevel = 'read', name?: string): Promise<Started> {
  const options: SignInOptions = { service, scopeLevel, ...(name && { name }) }
  return VexoraAuth.connectAccount(provider, options)
}

function post(
  path: string,
  body: object,
  signal?: AbortSignal | null,
  ms: number = PATIENCE.page.connector,
): Promise<ConnectorAnswer> {
  return ask(path, asJson(body), ms, signal)
}

export function asJson(body: object): RequestInit {
  return { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
}

async function ask(path: string, request: RequestInit, ms: number, signal?: AbortSignal | null) {
  const { body } = await askServer(path, request, ms, signal)
  return readAnswer(body) ?? noAnswer()
}

/** What the server has answered: its status, 0 when none came, and its JSON, null when that is no record. */
export interface ServerAnswer {
  status: number
  isGood: boolean
  body: Record<string, unknown> | null
}

/** Every request about connected services goes through here, and carries whose they are. It never fails. */
export async function askServer(
  path: string,
  request: RequestInit = {},
  ms: number = PATIENCE.page.connector,
  signal?: AbortSignal | null,
): Promise<ServerAnswer> {
  const limit = deadline(ms, signal)
  try {
    const headers = relayHeaders65({ ...(request.headers as Record<string, string>), ...connInstallHeaders64() })
    const response = await fetch(RELAY65 + path, { ...request, headers, signal: limit.signal })
    const body: unknown = await response.json().catch(() => null)
    return { status: response.status, isGood: response.ok, body: isRecord(body) ? body : null }
  } catch {
    return { status: 0, isGood: false, body: null }
  } finally {
    limit.met()
  }
}

const readAnswer = shape<ConnectorAnswer>(() => ({ ok: false }))
const noAnswer = (): ConnectorAnswer => ({ ok: false, error: 'no_answer' })
