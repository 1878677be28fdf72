import { deadline } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { installCreds } from '#relay/device-secret'
import { relayHeaders65 } from '#relay/headers'
import { isRecord } from '#rules/record'

const usualMs = 30_000

export interface JobRequest {
  method?: 'GET' | 'POST' | 'DELETE'
  body?: object
  /** Where the job lies: on the relay, unless a node has taken it. */
  base?: string
  ms?: number
  /** Nobody waits for it any more. */
  signal?: AbortSignal | null
}

export interface JobAnswer {
  status: number
  isFine: boolean
  body: Record<string, unknown>
}

/** Every request about work that goes on while the app is closed. Null when nobody has answered in time. */
export async function jobFetch(path: string, request: JobRequest = {}): Promise<JobAnswer | null> {
  const { method = 'GET', body, base = RELAY65, ms = usualMs, signal } = request
  const limit = deadline(ms, signal)
  try {
    const { id, secret } = installCreds()
    const headers = { 'X-Vexo-Install': id, 'X-Vexo-Secret': secret }
    const response = await fetch(base + path, {
      method,
      headers: relayHeaders65({ ...headers, ...(body && { 'Content-Type': 'application/json' }) }),
      signal: limit.signal,
      ...(body && { body: JSON.stringify(body) }),
    })
    const answer: unknown = await response.json().catch(() => null)
    return { status: response.status, isFine: response.ok, body: isRecord(answer) ? answer : {} }
  } catch {
    return null
  } finally {
    limit.met()
  }
}

export const jobPath = (id: string, deed = ''): string => `/jobs/${encodeURIComponent(id)}${deed && `/${deed}`}`
