/*
 * Checks a call, sends it to the relay and follows it to its end. Path, method and headers are
 * checked before anything goes out; then one deadline spans the first attempt, the pause and the
 * single replay after a conflict. GET requests go through a shared deduper, the others straight to
 * fetch. Each call that passed the checks leaves a telemetry row, whether it succeeds or fails. A
 * second function builds on the first and reads the body as JSON too.
 */
import { createFetchDeduper164, type FetchDeduper } from '#operations/services/client/deduper'
import { record, type TelemetryRow } from '#operations/services/client/telemetry'
import { type Deadline, deadline, pause, TIMED_OUT, withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/headers'

export interface ApiOptions {
  method?: string
  headers?: HeadersInit
  body?: BodyInit | null
  apiKey?: string
  idempotencyKey?: string
  timeoutMs?: number
  signal?: AbortSignal | null
  cache?: RequestCache
  fetchOptions?: RequestInit
  retry409?: boolean
  retries409?: number
  onSpan?: (row: Readonly<TelemetryRow>) => void
}

export interface SentRequest {
  method: string
  path: string
  headerNames: readonly string[]
  bodyPresent: boolean
}

export interface ReceivedAnswer {
  method: string
  path: string
  status: number
  headers: Readonly<Record<string, string>>
}

/** Functions that see each request and each answer, without keys, bodies and private headers. */
export const middleware: {
  request: ((request: Readonly<SentRequest>) => unknown)[]
  response: ((answer: Readonly<ReceivedAnswer>) => unknown)[]
} = { request: [], response: [] }

const usualMs = 60_000
const replayMs = 150
const methods = ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE']
const shownHeaders = ['content-type', 'retry-after', 'x-request-id', 'request-id']

/**
 * Made by the first GET and then used by all later ones, since only calls that share it can share
 * an answer.
 */
let deduper: Readonly<FetchDeduper> | undefined

/** Calls the relay's public interface. An answer is returned whatever its status. */
export async function request(path: string, options: ApiOptions = {}): Promise<Response> {
  // The checks stand before the try, so a refused call leaves no telemetry row.
  const route = publicRoute(path)
  const method = (options.method || 'GET').toUpperCase()
  if (!methods.includes(method)) throw new Error('The HTTP method is not supported.')
  const headers = headersOf(options)
  // Dropped for these two, because fetch throws when they carry a body.
  const body = method === 'GET' || method === 'HEAD' ? null : (options.body ?? null)
  const limit = deadline(timeOf(options), options.signal ?? options.fetchOptions?.signal)
  const start = Date.now()
  let status = 0
  try {
    const headerNames = Object.freeze([...headers.keys()].sort())
    // Awaited one by one: a slow function delays the call, and one that throws ends it before the
    // fetch.
    for (const see of middleware.request) {
      await see(Object.freeze({ method, path: route, headerNames, bodyPresent: body !== null }))
    }
    const attempt = async () => {
      // The checked method, headers and body come after fetchOptions and so win over the same
      // names in it.
      const response = await send(route, { ...options.fetchOptions, method, headers, body }, options, limit)
      status = response.status
      const answer = Object.freeze({ method, path: route, status, headers: Object.freeze(headerValues(response)) })
      for (const see of middleware.response) await see(answer)
      return response
    }
    const first = await attempt()
    if (first.status !== 409 || !mayReplay(options, body)) return first
    // The first answer is given up, so its body is cancelled. Nobody waits for that, and its
    // failure doesn't matter.
    void first.body?.cancel().catch(() => undefined)
    await pause(replayMs, limit.signal)
    return await attempt()
  } catch (error) {
    // An error without a status is recorded as 0, even if an answer had come in before it.
    status = Number((error as { status?: unknown } | null)?.status) || 0
    // An abort shows up in many forms; the caller gets either the timeout or an AbortError.
    throw limit.signal.aborted ? endOf(limit) : error
  } finally {
    limit.met()
    const row = record({ at: start, method, path: route, status, durationMs: Date.now() - start })
    tell(options.onSpan, row)
  }
}

export interface ApiResult {
  response: Response
  status: number
  ok: boolean
  headers: Headers
  headerValues: Record<string, string>
  data: unknown
  parseError: unknown
}

export async function requestResult(path: string, options: ApiOptions = {}): Promise<ApiResult> {
  const response = await request(path, options)
  const { status, ok, headers } = response
  const result = { response, status, ok, headers, headerValues: headerValues(response) }
  try {
    // The request's deadline ended when the answer came, so reading the body gets a time of its
    // own, of the same length. The clone leaves the returned response readable.
    return { ...result, data: await withTimeout(response.clone().json(), timeOf(options)), parseError: null }
  } catch (parseError) {
    return { ...result, data: null, parseError }
  }
}

/** Stands for the relay, whose own address may have a path that no route may leave. */
const anyOrigin = 'https://relay.invalid'

/**
 * Gives back path and query: " /v1/keys?page=2#top" becomes "/v1/keys?page=2".
 */
function publicRoute(path: unknown): string {
  const text = typeof path === 'string' ? path.trim() : ''
  if (!/^\/(?!\/)/.test(text)) throw new Error('A same-origin API path is required.')
  // Only the part before the query or fragment is searched for dots, so "/v1/a?x=/../b" passes. A
  // backslash is refused anywhere, as the URL parser reads it as a slash in a path.
  if (text.includes('\\') || /\/\.\.(?:[/?#]|$)/.test(text.split(/[?#]/)[0]!)) {
    throw new Error('The API path is not valid.')
  }
  // Parsing resolves encoded dots and drops tabs, so the origin and the path are judged by its
  // result, not by the text.
  const { origin, pathname, search } = new URL(text, anyOrigin)
  if (origin !== anyOrigin || !/^\/v1(?:\/|$)/.test(pathname)) {
    throw new Error('Only the public /v1 API can be called through this operation.')
  }
  return pathname + search
}

function headersOf({ headers: own, apiKey, idempotencyKey }: ApiOptions): Headers {
  try {
    const headers = new Headers(relayHeaders65())
    // Set in order of rank: the caller's headers replace those of the relay, and the two keys
    // below replace both.
    new Headers(own).forEach((value, name) => {
      headers.set(name, value)
    })
    if (apiKey) headers.set('Authorization', `Bearer ${apiKey}`)
    if (idempotencyKey) headers.set('Idempotency-Key', idempotencyKey.slice(0, 200))
    return headers
  } catch {
    throw new Error('The request headers are not valid.')
  }
}

function send(route: string, init: RequestInit, options: ApiOptions, limit: Deadline): Promise<Response> {
  // Middleware or the pause may have outlasted the limit, and then nothing may be sent.
  limit.signal.throwIfAborted()
  const cache = options.cache ?? options.fetchOptions?.cache ?? 'no-store'
  const request = { ...init, cache, signal: limit.signal }
  if (init.method !== 'GET') return fetch(RELAY65 + route, request)
  deduper ??= createFetchDeduper164()
  // The limit's signal goes along in fetchOptions, where the deduper uses it to let this caller
  // leave.
  return deduper.get(RELAY65 + route, { headers: init.headers, cache, fetchOptions: request })
}

/**
 * Only bodies that can be sent twice qualify; a stream would be used up by the first attempt. A
 * retries409 of 0 turns the replay off as well.
 */
function mayReplay({ retry409, retries409 = 1 }: ApiOptions, body: BodyInit | null): boolean {
  const canRepeat =
    body === null ||
    typeof body === 'string' ||
    body instanceof Blob ||
    body instanceof ArrayBuffer ||
    ArrayBuffer.isView(body)
  return canRepeat && retry409 !== false && retries409 > 0
}

function headerValues({ headers }: Response): Record<string, string> {
  const shown = shownHeaders.filter((name) => headers.has(name))
  return Object.fromEntries(shown.map((name) => [name, headers.get(name)!.slice(0, 200)]))
}

function endOf(limit: Deadline): Error {
  return limit.timedOut() ? new Error(TIMED_OUT) : new DOMException('The request was cancelled.', 'AbortError')
}

/**
 * Zero, a negative number and NaN all give the usual minute.
 */
function timeOf({ timeoutMs }: ApiOptions): number {
  return timeoutMs && timeoutMs > 0 ? timeoutMs : usualMs
}

function tell(onSpan: ApiOptions['onSpan'], row: TelemetryRow): void {
  try {
    // The listener gets a frozen copy, so it can't change the recorded row.
    onSpan?.(Object.freeze({ ...row }))
  } catch {
    // Whoever listens must not end the request.
  }
}
