import { deadline } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { noteNodeDown76, relayBases76, state } from '#relay/nodes'

export { withTimeout } from '#relay/deadline'
export { relayHeaders65, relaySyncHeaders65 } from '#relay/headers'

/** The same options go to every base that is tried, so the body can't be a stream. */
export interface RelayOptions extends Omit<RequestInit, 'headers' | 'body'> {
  headers?: Record<string, string>
  body?: string | Blob | ArrayBuffer | FormData | null
}

/** What a failed request says about its way: a node ran out of time, or no service was reached at all. */
export interface RoutingFailure extends Error {
  nodeTimeout76?: true
  nodeRouting76?: true
}

const nodeMs = 6000

interface Walk {
  bases: string[]
  /** Whether a node's answer is what the caller wants; otherwise the next base is asked. */
  accepts(response: Response): boolean
}

/** Asks the live nodes, then the relay, whose answer counts whatever it is. */
export function relayFetch76(path: string, options: RelayOptions = {}): Promise<Response> {
  return toRelay(path, options, () => true)
}

/** For routes that only the relay is sure to have: a node's 404 means that it lacks the route. */
export function deepseekFetch76(path: string, options: RelayOptions = {}): Promise<Response> {
  return toRelay(path, options, (response) => response.status !== 404)
}

/** Asks the nodes alone. Null when there are none, or none had a good answer: the caller then goes to the relay. */
export async function nodeFetch76(path: string, options: RelayOptions = {}): Promise<Response | null> {
  const bases = state.live.filter((node) => node !== RELAY65)
  const { response, failure, answered } = await walk(path, options, { bases, accepts: ({ ok }) => ok })
  if (response || answered || !failure) return response
  throw failure
}

async function toRelay(path: string, options: RelayOptions, accepts: Walk['accepts']): Promise<Response> {
  const named = { 'X-Vexora-Path': path, 'X-Vexora-Method': (options.method ?? 'GET').toUpperCase() }
  const request = { ...options, headers: { ...named, ...options.headers } }
  const { response, failure } = await walk(path, request, { bases: relayBases76(), accepts })
  if (response) return response
  throw Object.assign(asError(failure), { nodeRouting76: true })
}

let back: Promise<void> | undefined
addEventListener('pagehide', () => {
  back = new Promise((isBack) => addEventListener('pageshow', () => isBack(), { once: true }))
})

/**
 * Settles at once, or when the page is there again, should it have been left. What it was waiting for then breaks off, and
 * whoever took that for a failure would tell of it, or ask for it again, in the page's last moment.
 */
export function whileShown(): Promise<void> {
  return back ?? Promise.resolve()
}

async function walk(path: string, options: RelayOptions, { bases, accepts }: Walk) {
  await whileShown()
  let failure: unknown = null
  let answered = false
  for (const base of bases) {
    const isRelay = base === RELAY65
    try {
      const response = await (isRelay ? fetch(base + path, options) : fetchNodeAttempt76(base + path, options))
      answered = true
      if (isRelay || (response.status < 500 && accepts(response))) return { response, failure, answered }
      void response.body?.cancel().catch(() => undefined)
      if (response.status >= 500) noteNodeDown76(base)
    } catch (error) {
      await whileShown()
      if (isCallersAbort(error, options.signal)) throw error
      failure = error
      if (!isRelay) noteNodeDown76(base)
    }
  }
  return { response: null, failure, answered }
}

/** A node has six seconds to begin its answer; how long the answer then takes is up to the caller. */
async function fetchNodeAttempt76(address: string, options: RelayOptions): Promise<Response> {
  const limit = deadline(nodeMs, options.signal)
  try {
    return await fetch(address, { ...options, signal: limit.signal })
  } catch (error) {
    if (!limit.timedOut()) throw error
    throw Object.assign(new DOMException('node timeout', 'AbortError'), { nodeTimeout76: true })
  } finally {
    limit.met()
  }
}

/** A signal that carries a reason makes the request fail with that reason, whatever its name. */
function isCallersAbort(error: unknown, signal?: AbortSignal | null): boolean {
  if ((error as RoutingFailure | null)?.nodeTimeout76) return false
  return signal?.aborted === true || (error as Error | null)?.name === 'AbortError'
}

function asError(failure: unknown): Error {
  return failure instanceof Error ? failure : new Error(String(failure))
}
