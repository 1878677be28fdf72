import { guard } from '#core/guard'
import { isRecord } from '#core/readers'
import { deadline, TIMED_OUT } from '#relay/deadline'
import { LV_BASE102 } from '#relay/deployment'
import { installCreds, pubApiUserKey162 } from '#relay/device-secret'
import { relayHeaders65 } from '#relay/headers'
import type { LiveViewAnswer } from '#rules/wire/live-view-routes'

export interface LiveViewFailure extends Error {
  code: string
  status?: number
  retryAfterMs?: number
}

const usualMs = 45_000

/**
 * Pages and sign-ins of the browser belong to the user whose devices share a key, and to nobody else. The vault opens to
 * the one device that has made it.
 */
function ownHeaders(extra: Record<string, string>): Record<string, string> {
  const device = guard('Naming this device', installCreds, null)
  return relayHeaders65({
    ...extra,
    'X-Vexora-User-Key': pubApiUserKey162(),
    ...(device && { 'X-Vexo-Install': device.id, 'X-Vexo-Secret': device.secret }),
  })
}

/**
 * One request to the worker that runs the browsers and keeps the vault. Its answer is good only with `ok` true, and is
 * then what the path gives: both sides are built from the same table.
 */
export async function lvPost5<Path extends string>(
  path: Path,
  body?: object | null,
  ms?: number,
  signal?: AbortSignal | null,
): Promise<LiveViewAnswer<Path>> {
  if (signal?.aborted) throw new Error('cancelled')
  const limit = deadline(ms && ms > 0 ? ms : usualMs, signal)
  const headers = ownHeaders({ 'Content-Type': 'application/json' })
  const request = body ? { method: 'POST', body: JSON.stringify(body) } : { method: 'GET' }
  let response: Response
  try {
    response = await fetch(LV_BASE102 + path, { ...request, headers, signal: limit.signal })
  } catch (error) {
    if (!limit.signal.aborted) throw error
    throw new Error(limit.timedOut() ? TIMED_OUT : 'cancelled')
  } finally {
    limit.met()
  }
  const answer: unknown = await response.json().catch(() => null)
  if (isRecord(answer) && answer.ok === true) return answer as LiveViewAnswer<Path>
  throw failureOf(response.status, isRecord(answer) ? answer : {})
}

/** The live picture. A 501 says that the worker has none for this session. */
export function lvStreamFetch76(path: string, signal?: AbortSignal): Promise<Response> {
  return fetch(LV_BASE102 + path, { headers: ownHeaders({ Accept: 'text/event-stream' }), signal })
}

function failureOf(status: number, answer: Record<string, unknown>): LiveViewFailure {
  const { error, code, retryAfterMs } = answer
  const failure = new Error(typeof error === 'string' && error ? error : `liveview ${status}`)
  return Object.assign(failure, {
    code: typeof code === 'string' ? code : '',
    status,
    ...(typeof retryAfterMs === 'number' && { retryAfterMs }),
  })
}
