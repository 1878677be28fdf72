import { safely } from '#rules/text'
import { type HeadersRead, retryAfterMs } from '#rules/wire/provider-failures'

/** What can go wrong on the way to a provider. Some codes are kept for services that are still to come. */
export const DS_KNOWN_CODES: readonly string[] = [
  'AUTH',
  'QUOTA',
  'QUOTA_EXCEEDED_CODE',
  'RATE_LIMIT',
  'CONTEXT_WINDOW_EXCEEDED',
  'INVALID_REQUEST',
  'SERVER',
  'TRANSPORT',
  'ABORTED',
  'TIMEOUT',
  'EMPTY_RESPONSE',
  'MISSING_CREDENTIAL',
  'INVALID_CREDENTIAL',
  'REQUEST_EXTENSION',
  'STREAM_CLOSED',
  'MALFORMED_RESPONSE',
  'MODEL_UNSUPPORTED',
  'CLIENT_UPGRADE_REQUIRED',
  'WEB_PROVIDER_CREDENTIAL_MISSING',
  'WEB_PROVIDER_MISCONFIGURED',
  'WEB_ABORTED',
  'WEB_PROVIDER_ERROR',
  'UNKNOWN',
]

export const DS_RETRYABLE_CODES: readonly string[] = ['EMPTY_RESPONSE', 'SERVER', 'TIMEOUT', 'TRANSPORT']

export const DS_RETRY_BASE_MS = 500

export const DS_RETRY_CAP_MS = 10_000

export interface FailureRecord {
  message: string
  code: string
  /** 0 without an answer. */
  status: number
  providerRetryAfterMs: number | undefined
  requestId: string | undefined
  offloadImages: false
}

/** Whatever was thrown, as a record that holds nothing but what is known of it. */
export function normalizeFailure(thrown: unknown): Readonly<FailureRecord> {
  const isObject = (typeof thrown === 'object' && thrown !== null) || typeof thrown === 'function'
  const record: FailureRecord = {
    message: typeof thrown === 'string' ? thrown : '',
    code: 'UNKNOWN',
    status: 0,
    providerRetryAfterMs: undefined,
    requestId: undefined,
    offloadImages: false,
  }
  if (isObject) safely(() => readFields(thrown, record), undefined)
  record.message ||= 'The call returned nothing usable.'
  if (isObject && safely(() => (thrown as Error).name === 'AbortError', false)) record.code = 'ABORTED'
  return Object.freeze(record)
}

/** Only what it holds itself: a getter could run anything. */
function readFields(thrown: object, record: FailureRecord): void {
  const own = (name: string): unknown => Object.getOwnPropertyDescriptor(thrown, name)?.value
  const message = own('message')
  if (typeof message === 'string') record.message = message
  const code = own('code')
  if (typeof code === 'string' && (DS_KNOWN_CODES.includes(code) || /^HTTP_\d{3}$/.test(code))) record.code = code
  const status = own('status')
  if (Number.isSafeInteger(status) && (status as number) > 0) record.status = status as number
  const wait = own('providerRetryAfterMs')
  if (Number.isFinite(wait) && (wait as number) >= 0) record.providerRetryAfterMs = wait as number
  const id = own('requestId')
  if (typeof id === 'string' && id) record.requestId = id
}

export function isRetryableCode(code: string): boolean {
  return DS_RETRYABLE_CODES.includes(code)
}

/** Twice as long with each attempt, and a little more by chance, so that not all come back at once. */
export function retryDelayMs(attempt: number, random: number = 0): number {
  const made = Math.max(0, Math.trunc(Number(attempt)) || 0)
  const base = Math.min(DS_RETRY_CAP_MS, DS_RETRY_BASE_MS * 2 ** made)
  const jitter = Number.isFinite(random) ? Math.min(Math.max(random, 0), 0.999999) : 0
  return Math.trunc(base * (1 + jitter * 0.1))
}

/** Undefined: the call is not to be made again. */
export function retryDelayFor(
  code: string,
  headers: HeadersRead | null | undefined,
  attempt: number,
): number | undefined {
  if (!isRetryableCode(code)) return undefined
  const wanted = retryAfterMs(headers)
  if (wanted === undefined) return retryDelayMs(attempt)
  return wanted > DS_RETRY_CAP_MS ? undefined : wanted
}
