/*
 * Turns failed provider calls into codes, and decides whether and when a call is made again. A
 * refusal with a status goes through an ordered table to a code, while anything thrown is copied
 * field by field into a frozen record. For a retry the code is checked first, then the provider's
 * own wait, and only without one does the doubling delay apply. Nothing is kept between calls, so
 * the caller has to count the attempts.
 */
import { type Cases, firstMatch } from '#rules/first-match'
import { safely } from '#rules/text'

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
/**
 * Limits two things: the doubled delay before chance is added, and the longest wait of a provider
 * that is still accepted.
 */
export const DS_RETRY_CAP_MS = 10_000

export interface Classified {
  code: string
  retryable: boolean
  status: number
}

interface Refusal {
  status: number
  /** In lower case. */
  body: string
}

/**
 * Order matters, as the narrow cases stand before the wide ones of the same status. A 429 with
 * "insufficient_quota" would otherwise end as RATE_LIMIT, and a 413 with "too many tokens" as
 * INVALID_REQUEST.
 */
const refusals: Cases<Refusal, [code: string, retryable: boolean]> = [
  [({ status }) => status === 401 || status === 403, ['AUTH', false]],
  [({ status }) => status === 402, ['QUOTA', false]],
  [({ status, body }) => status === 429 && body.includes('insufficient_quota'), ['QUOTA_EXCEEDED_CODE', false]],
  [({ status }) => status === 429, ['RATE_LIMIT', true]],
  [
    ({ status, body }) => (status === 400 || status === 413) && /context|too many tokens/.test(body),
    ['CONTEXT_WINDOW_EXCEEDED', false],
  ],
  [({ status }) => status === 400 || status === 413, ['INVALID_REQUEST', false]],
  [({ status }) => status >= 500, ['SERVER', true]],
]

/** What a provider's refusal means. */
export function classifyDeepSeekError(status: number, body: string = ''): Classified {
  const number = Number(status)
  // Statuses from 400 to 499 that the table leaves over keep their number in the code: 404 gives
  // HTTP_404, but 302 gives UNKNOWN.
  const isOther = number >= 400 && number < 500
  const [code, retryable] = firstMatch(refusals, { status: number, body: String(body ?? '').toLowerCase() }) ?? [
    isOther ? `HTTP_${number}` : 'UNKNOWN',
    false,
  ]
  return { code, retryable, status }
}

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
  // Comes after the fields were read, so an abort outweighs any code found there. `name` is
  // usually inherited, so it is read in the ordinary way and not through `readFields`.
  if (isObject && safely(() => (thrown as Error).name === 'AbortError', false)) record.code = 'ABORTED'
  return Object.freeze(record)
}

/** Only what it holds itself: a getter could run anything. */
function readFields(thrown: object, record: FailureRecord): void {
  // The descriptor of a getter has no `value`, so such a field reads as undefined and the getter
  // doesn't run. Inherited fields have no descriptor here at all.
  const own = (name: string): unknown => Object.getOwnPropertyDescriptor(thrown, name)?.value
  const message = own('message')
  if (typeof message === 'string') record.message = message
  const code = own('code')
  // Foreign codes such as ECONNRESET, and HTTP_4044 with its four digits, leave the code at
  // UNKNOWN.
  if (typeof code === 'string' && (DS_KNOWN_CODES.includes(code) || /^HTTP_\d{3}$/.test(code))) record.code = code
  const status = own('status')
  if (Number.isSafeInteger(status) && (status as number) > 0) record.status = status as number
  const wait = own('providerRetryAfterMs')
  if (Number.isFinite(wait) && (wait as number) >= 0) record.providerRetryAfterMs = wait as number
  const id = own('requestId')
  if (typeof id === 'string' && id) record.requestId = id
}

export type HeadersRead = Pick<Headers, 'get'> | Readonly<Record<string, unknown>>

/**
 * A `Headers` object ignores case, but a plain record is read by the exact key, so callers list
 * the spellings they accept. The first name with a value wins, and the result is empty when none
 * has one.
 */
function header(headers: HeadersRead | null | undefined, ...names: string[]): string {
  const read = (name: string) =>
    typeof headers?.get === 'function' ? headers.get(name) : (headers as Record<string, unknown> | null)?.[name]
  return safely(() => String(names.map(read).find(Boolean) ?? ''), '')
}

/** How long the provider wants to be left alone, in milliseconds. */
export function retryAfterMs(headers?: HeadersRead | null): number | undefined {
  const text = header(headers, 'retry-after', 'Retry-After').trim()
  if (/^\d+(\.\d+)?$/.test(text)) return Math.trunc(Number(text) * 1000)
  // What isn't a plain number is tried as a date. An unreadable one makes this NaN, which fails
  // the comparison below just as a past date does.
  const wait = Date.parse(text) - Date.now()
  return wait >= 0 ? wait : undefined
}

export function requestIdOf(headers?: HeadersRead | null): string | undefined {
  return header(headers, 'request-id', 'x-request-id', 'x-deepseek-request-id') || undefined
}

export function isRetryableCode(code: string): boolean {
  return DS_RETRYABLE_CODES.includes(code)
}

/** Twice as long with each attempt, and a little more by chance, so that not all come back at once. */
export function retryDelayMs(attempt: number, random: number = 0): number {
  const made = Math.max(0, Math.trunc(Number(attempt)) || 0)
  const base = Math.min(DS_RETRY_CAP_MS, DS_RETRY_BASE_MS * 2 ** made)
  // Kept below 1, so chance adds less than a tenth: a base of 10,000 gives at most 10,999.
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
  // A wait of 0 is valid and means at once. One above the cap ends the retries instead of being
  // shortened: 7 seconds gives 7000, 120 seconds gives undefined.
  return wanted > DS_RETRY_CAP_MS ? undefined : wanted
}
