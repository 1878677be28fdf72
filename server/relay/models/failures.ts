import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { ModelsFailed } from '#rules/wire/model-routes'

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
    { finding = null, restMs = 0, status = 0 }: Partial<Details> = {},
  ) {
    super(code)
    this.finding = finding
    this.restMs = restMs
    this.status = status
  }

  readonly finding: Details['finding']
  readonly restMs: number
  readonly status: number
}

interface Details {
  /** What answers there is no server for models, or it speaks http instead of https. */
  finding: 'stranger' | 'no handshake' | null
  /** The server has asked for this much time, in milliseconds. */
  restMs: number
  /** With which it has answered. */
  status: number
}

const codeOfStatus: Readonly<Record<number, Code>> = {
  401: 'PROVIDER_AUTH',
  402: 'PAYMENT_REQUIRED',
  403: 'PROVIDER_AUTH',
  404: 'MODEL_NOT_ALLOWED',
  408: 'PROVIDER_DOWN',
  429: 'RATE_LIMITED',
}

/** Several say "too many requests" when there is no credit left, and what is meant only in a code of their own. */
const unpaid = /^(?:insufficient_|billing_)/

export async function failureOf(response: Response): Promise<ModelFailure> {
  const { status, headers } = response
  const said = recordOf(recordOf(await response.json().catch(() => null)).error)
  const isUnpaid = [said.code, said.type].some((code) => unpaid.test(textOf(code)))
  const code = isUnpaid
    ? 'PAYMENT_REQUIRED'
    : (codeOfStatus[status] ?? (status >= 500 ? 'PROVIDER_DOWN' : 'BAD_REQUEST'))
  const needsSetUp = code === 'PROVIDER_AUTH' || code === 'MODEL_NOT_ALLOWED'
  return new ModelFailure(code, needsSetUp, {
    status,
    restMs: code === 'RATE_LIMITED' ? millisecondsOf(headers.get('Retry-After')) : 0,
  })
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
  /** Its address, where it has one. */
  url?: string
  failure: ModelFailure
}

export interface Refusal {
  status: ContentfulStatusCode
  /** Seconds until it is worth asking again, where every service has named a time. */
  retryAfter: number
  body: ModelsFailed
}

/** One leg's failure speaks for itself, so that the page may try again; several that differ are the end of the walk. */
export function refusal(all: readonly LegFailure[]): Refusal {
  const inUse = all.filter(({ failure }) => !failure.needsSetUp)
  const failures = inUse.length > 0 ? inUse : all
  const found = failures.map(({ failure }) => failure.code)
  const first = found.find((code) => codes[code].retryable) ?? found[0] ?? 'PROVIDER_DOWN'
  const restMs = Math.min(...failures.map(({ failure }) => failure.restMs))
  return {
    status: codes[first].status,
    retryAfter: Math.ceil(restMs / 1000),
    body: {
      status: 'provider_error',
      code: found.every((code) => code === first) ? first : 'ALL_LEGS_EXHAUSTED',
      retryable: codes[first].retryable,
      userMessage: [...new Set(failures.map(({ url, failure }) => (url ? whatHappened(url, failure) : '')))]
        .join(' ')
        .trim(),
      ...(restMs > 0 && { soonestReset: Date.now() + restMs }),
      legs: failures.map(({ leg, failure }) => ({ leg, code: failure.code })),
    },
  }
}

function inWords(ms: number): string {
  const seconds = Math.ceil(ms / 1000)
  return seconds > 90 ? `${Math.ceil(seconds / 60)} minutes` : `${seconds} seconds`
}

/** Its own words are left out, since they may quote the key. */
export function whatHappened(url: string, { code, status, restMs, needsSetUp }: ModelFailure): string {
  // Without its path it is no link, which nobody would want to follow.
  const place = URL.canParse(url) ? new URL(url).host : url
  const server = `The model server at ${place}`
  if (code === 'RATE_LIMITED') {
    return `${server} has too much to do${restMs > 0 ? ` and asks for a pause of ${inWords(restMs)}` : ''}.`
  }
  if (code === 'PAYMENT_REQUIRED') return `Your credit with the model server at ${place} is used up.`
  if (code === 'PROVIDER_AUTH') return `${server} doesn't accept the key.`
  if (code === 'MODEL_NOT_ALLOWED') return `${server} doesn't have this model.`
  if (code === 'BAD_REQUEST') return `${server} refused the question (error ${status || 400}).`
  if (status) return `${server} failed (error ${status}).`
  return needsSetUp ? `Nothing answers at ${place}.` : `${server} gave no complete answer.`
}

export function refused(context: Context, failures: readonly LegFailure[]): Response {
  const { status, body, retryAfter } = refusal(failures)
  return context.json(body, status, retryAfter > 0 ? { 'Retry-After': String(retryAfter) } : {})
}
