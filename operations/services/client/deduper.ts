/*
 * Keeps the GET requests under way in a map, so that an equal one joins instead of going out
 * again. A caller can leave by its own signal, while the fetch has a separate one that is aborted
 * when the last caller has left. Entries go when their fetch settles, so no answer is kept for
 * later.
 */
import { untilStopped } from '#relay/deadline'

export interface GetOptions {
  headers?: HeadersInit
  accept?: string
  cache?: RequestCache
  fetchOptions?: RequestInit
}

export interface FetchDeduper {
  get(address: string, options?: GetOptions): Promise<Response>
  pendingCount(): number
}

interface Shared {
  response: Promise<Response>
  stop: AbortController
  waiting: number
}

/** Equal requests that are made at the same time go out once. Each caller reads an answer of its own. */
export function createFetchDeduper164(): Readonly<FetchDeduper> {
  const pending = new Map<string, Shared>()

  function send(key: string, address: string, request: RequestInit): Shared {
    const stop = new AbortController()
    const response = fetch(address, { ...request, signal: stop.signal })
    const shared = { response, stop, waiting: 0 }
    const settled = () => {
      // A newer fetch may hold the key by now, and its entry must stay.
      if (pending.get(key) === shared) pending.delete(key)
    }
    response.then(settled, settled)
    pending.set(key, shared)
    return shared
  }

  async function get(address: string, options: GetOptions = {}): Promise<Response> {
    // The caller's signal is kept away from the fetch, or one caller leaving would end it for all.
    const { signal, body: _, ...others } = options.fetchOptions ?? {}
    signal?.throwIfAborted()
    const headers = new Headers(options.headers)
    if (!headers.has('Accept')) headers.set('Accept', options.accept || 'application/json')
    // All headers count: with another key the answer is another one.
    const key = JSON.stringify([new URL(address, location.href).href, [...headers]])
    const request = { ...others, method: 'GET', headers, cache: options.cache ?? 'no-store' }
    const shared = pending.get(key) ?? send(key, address, request)
    shared.waiting += 1
    try {
      // A body can be read only once, so the shared response stays unread.
      return (await untilStopped(shared.response, signal)).clone()
    } finally {
      shared.waiting -= 1
      // After an answer the entry is already gone; it is still here only when the last caller left
      // early.
      if (shared.waiting === 0 && pending.get(key) === shared) {
        pending.delete(key)
        shared.stop.abort()
      }
    }
  }

  return Object.freeze({ get, pendingCount: () => pending.size })
}
