import { isRecord } from '#core/readers'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'
import { noteNodeDown76 } from '#relay/nodes'

const patience = 6000
/** A busy computer needs its time for a new shell, and one more try would find the first one there. */
const patienceForStart = 30_000

export interface CallOptions {
  method?: 'GET' | 'POST'
  body?: string
  /** What may be done only once is not asked of a second server when the first is slow. */
  once?: boolean
}

/** The server was asked for something that it may be doing, and has not said so in time. */
export const unconfirmed = Symbol('unconfirmed')

async function walk(base: string, path: string, { once, method = 'GET', body }: CallOptions) {
  let remembered: Response | null = null
  for (const each of new Set([base, RELAY65])) {
    const isRelay = each === RELAY65
    const headers = hostedHeaders75()
    const controller = new AbortController()
    const isStart = path === '/api/sessions/start'
    const timer = setTimeout(() => controller.abort(), isStart ? patienceForStart : patience)
    try {
      const response = await fetch(each + path, { method, body, headers, signal: controller.signal })
      if (response.status !== 404 && response.status < 500) return response
      remembered = response
      if (response.status >= 500 && !isRelay) noteNodeDown76(each)
    } catch {
      if (once && controller.signal.aborted) return unconfirmed
      remembered = null
      if (!isRelay) noteNodeDown76(each)
    } finally {
      clearTimeout(timer)
    }
  }
  return remembered
}

export type Answer = Record<string, unknown>

/** What the shell's server says. Null when it can't be reached, an empty record when it says nothing that can be read. */
export async function askShell(
  base: string,
  path: string,
  body?: object,
  once = false,
): Promise<Answer | null | typeof unconfirmed> {
  const options: CallOptions = body ? { method: 'POST', body: JSON.stringify(body), once } : {}
  const response = await walk(base, `/api/sessions/${path}`, options)
  if (response === null || response === unconfirmed) return response
  const answer: unknown = await response.json().catch(() => null)
  return isRecord(answer) ? answer : {}
}

/** The server is there and the shell is not. */
export function isGone({ ok, error }: Answer): boolean {
  return ok !== true && ['nosession', 'dead', 'sessions_unavailable'].includes(String(error))
}
