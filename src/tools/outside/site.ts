/*
 * Posts JSON to the first live node and, if that yields nothing, to the app's own origin, and
 * gives back the parsed answer or null. Only paths in the route table can go to a node. Both ways
 * share one helper that joins the caller's stop with a time limit.
 */
import { withTimeout } from '#relay/deadline'
import { APP_ORIGIN, RELAY_CT65 } from '#relay/deployment'
import { noteNodeDown76, state } from '#relay/nodes'
import { relayHeaders65 } from '#relay/request'
import { isRecord, recordOf } from '#rules/record'

/** What the servers beside the site call the same thing. */
const nodeRoutes: Readonly<Record<string, string>> = {
  'api/check': '/check',
  'api/fetch_json': '/fetch-json',
  'api/fetch_text': '/fetch-text',
  'api/dl': '/dl',
}

/** Asks a server that is up, else the site itself, to look at another site or to keep a file. Null on any failure. */
export async function apiPost(path: string, body: object, ms: number = 22_000, stop?: AbortSignal): Promise<unknown> {
  const route = nodeRoutes[path]
  const [node] = state.live
  const answer = route && node ? await askNode(node, route, body, ms, stop) : null
  // After a stop the site isn't asked any more. Otherwise it gets the full time again, so waiting
  // for both can take 44 seconds at the default.
  if (answer || stop?.aborted) return answer
  const address = /^https?:\/\//i.test(path) ? path : `${APP_ORIGIN}/${path.replace(/^\/+/, '')}`
  try {
    const response = await post(address, body, { 'X-Vexora-Client': RELAY_CT65 }, ms, stop)
    return response.ok ? await response.json() : null
  } catch {
    return null
  }
}

async function askNode(node: string, route: string, body: object, ms: number, stop?: AbortSignal): Promise<unknown> {
  try {
    const response = await post(node + route, body, relayHeaders65(), ms, stop)
    const answer: unknown = response.ok ? await response.json().catch(() => null) : null
    const { url } = recordOf(answer)
    // A node names a kept file by a path of its own, which would lead to the wrong host without
    // the node's address before it.
    const isOwn = route === '/dl' && typeof url === 'string' && url.startsWith('/')
    return isOwn && isRecord(answer) ? { ...answer, url: node + url } : answer
  } catch {
    // A stop by the caller says nothing about the node's health.
    if (!stop?.aborted) noteNodeDown76(node)
    return null
  }
}

function post(address: string, body: object, headers: Record<string, string>, ms: number, stop?: AbortSignal) {
  const end = new AbortController()
  const signal = stop ? AbortSignal.any([stop, end.signal]) : end.signal
  const options = { method: 'POST', headers: { 'Content-Type': 'application/json', ...headers }, signal }
  return withTimeout(fetch(address, { ...options, body: JSON.stringify(body) }), ms, end)
}
