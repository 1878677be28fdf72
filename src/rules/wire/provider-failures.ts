/*
 * Turns a provider's refusal into a code with retry advice, and reads the wait and the request id
 * from its headers. Classification takes the first fitting row of an ordered table and falls back
 * to a code made from the status. Both header readers go through one helper that accepts a
 * `Headers` object or a plain record.
 */
import { type Cases, firstMatch } from '#rules/first-match'
import { safely } from '#rules/text'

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
 * The order matters: a narrow case stands before the wide one with the same status. A 429 for
 * spent quota must come before the plain 429, or it would be retried in vain.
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
  // Only a 4xx without a row keeps its number: 404 gives HTTP_404, while 302 gives UNKNOWN.
  const isOther = number >= 400 && number < 500
  const [code, retryable] = firstMatch(refusals, { status: number, body: String(body ?? '').toLowerCase() }) ?? [
    isOther ? `HTTP_${number}` : 'UNKNOWN',
    false,
  ]
  return { code, retryable, status }
}

export type HeadersRead = Pick<Headers, 'get'> | Readonly<Record<string, unknown>>

function header(headers: HeadersRead | null | undefined, ...names: string[]): string {
  // A plain record is case-sensitive, unlike `Headers`, which is why callers may pass several
  // spellings.
  const read = (name: string) =>
    typeof headers?.get === 'function' ? headers.get(name) : (headers as Record<string, unknown> | null)?.[name]
  return safely(() => String(names.map(read).find(Boolean) ?? ''), '')
}

/** How long the provider wants to be left alone, in milliseconds. */
export function retryAfterMs(headers?: HeadersRead | null): number | undefined {
  const text = header(headers, 'retry-after', 'Retry-After').trim()
  if (/^\d+(\.\d+)?$/.test(text)) return Math.trunc(Number(text) * 1000)
  const wait = Date.parse(text) - Date.now()
  // An unreadable date makes this NaN, which fails the comparison just as a past date does, so
  // both give undefined.
  return wait >= 0 ? wait : undefined
}

export function requestIdOf(headers?: HeadersRead | null): string | undefined {
  return header(headers, 'request-id', 'x-request-id', 'x-deepseek-request-id') || undefined
}
