import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** What stopped a leg, in the words that the page knows. Never the server's own text: it may quote the key. */
const codes = {
  PROVIDER_DOWN: { status: 503, retryable: true },
  RATE_LIMITED: { status: 429, retryable: true },
  PROVIDER_AUTH: { status: 403, retryable: false },
  PAYMENT_REQUIRED: { status: 402, retryable: false },
  MODEL_NOT_ALLOWED: { status: 404, retryable: false },
  BAD_REQUEST: { status: 400, retryable: false },
} as const satisfies Record<string, { status: ContentfulStatusCode; retryable: boolean }>

export type Code = keyof typeof codes

export class ModelFailure extends Error {
  constructor(
    readonly code: Code,
    /** Waiting won't help: there is no server, no model or no valid key until somebody sees to it. */
    readonly needsSetUp: boolean = false,
    /** What else is known of a server that gave no answer: it is none for models, or speaks http instead of https. */
    readonly finding: 'stranger' | 'no handshake' | null = null,
    /** The server has asked for this much time, in milliseconds. */
    readonly restMs: number = 0,
  ) {
    super(code)
  }
}

const codeOfStatus: Readonly<Record<number, Code>> = {
  401: 'PROVIDER_AUTH',
  402: 'PAYMENT_REQUIRED',
  403: 'PROVIDER_AUTH',
  404: 'MODEL_NOT_ALLOWED',
  408: 'PROVIDER_DOWN',
  429: 'RATE_LIMITED',
}

export function failureOfStatus(status: number, retryAfter: string | null = null): ModelFailure {
  const code = codeOfStatus[status] ?? (status >= 500 ? 'PROVIDER_DOWN' : 'BAD_REQUEST')
  const needsSetUp = code === 'PROVIDER_AUTH' || code === 'MODEL_NOT_ALLOWED'
  return new ModelFailure(code, needsSetUp, null, code === 'RATE_LIMITED' ? millisecondsOf(retryAfter) : 0)
}

const longestRest = 3_600_000

/** Written as seconds or as a date. */
function millisecondsOf(retryAfter: string | null): number {
  if (!retryAfter) return 0
  const rest = /^\d+$/.test(retryAfter) ? Number(retryAfter) * 1000 : Date.parse(retryAfter) - Date.now()
  return rest > 0 ? Math.min(rest, longestRest) : 0
}

export interface LegFailure {
  leg: string
  failure: ModelFailure
}

export interface Refusal {
  status: ContentfulStatusCode
  /** Seconds until it is worth asking again, where every service has named a time. */
  retryAfter: number
  /** The error body of every model route. */
  body: { status: 'provider_error'; code: string; retryable: boolean; legs: { leg: string; code: string }[] }
}

/** One leg's failure speaks for itself, so that the page may try again; several that differ are the end of the walk. */
export function refusal(all: readonly LegFailure[]): Refusal {
  const inUse = all.filter(({ failure }) => !failure.needsSetUp)
  const failures = inUse.length > 0 ? inUse : all
  const found = failures.map(({ failure }) => failure.code)
  const first = found.find((code) => codes[code].retryable) ?? found[0] ?? 'PROVIDER_DOWN'
  return {
    status: codes[first].status,
    retryAfter: Math.ceil(Math.min(...failures.map(({ failure }) => failure.restMs)) / 1000),
    body: {
      status: 'provider_error',
      code: found.every((code) => code === first) ? first : 'ALL_LEGS_EXHAUSTED',
      retryable: codes[first].retryable,
      legs: failures.map(({ leg, failure }) => ({ leg, code: failure.code })),
    },
  }
}

export function refused(context: Context, failures: readonly LegFailure[]): Response {
  const { status, body, retryAfter } = refusal(failures)
  return context.json(body, status, retryAfter > 0 ? { 'Retry-After': String(retryAfter) } : {})
}
