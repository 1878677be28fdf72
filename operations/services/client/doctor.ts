/*
 * Reports on the relay, the nodes and the vault. The relay is asked over the network within a time
 * limit, the nodes are counted from the state in memory, and the vault is entered as not looked
 * at. A failed call to the relay becomes the text of a check instead of an error.
 */
import { isRecord } from '#core/readers'
import { deadline } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/headers'
import { state } from '#relay/nodes'
import { messageOf } from '#rules/text'

export interface Check {
  name: 'relay' | 'nodes' | 'vault'
  /** Null: not looked at. */
  ok: boolean | null
  detail: string
}

export interface Diagnosis {
  ok: boolean
  checks: Check[]
  elapsedMs: number
  checkedAt: number
}

export interface DoctorOptions {
  timeoutMs?: number
  signal?: AbortSignal | null
}

export async function relayDoctor164({ timeoutMs, signal }: DoctorOptions = {}): Promise<Diagnosis> {
  const start = Date.now()
  const fault = await relayFault(timeoutMs && timeoutMs > 0 ? timeoutMs : 5000, signal)
  // The relay's own address is left out, so that it can't pass for a fleet node.
  const nodes = state.live.filter((base) => base !== RELAY65).length
  const checks: Check[] = [
    {
      name: 'relay',
      ok: !fault,
      detail: fault ? `The relay could not be confirmed: ${fault}` : 'The relay answered.',
    },
    {
      name: 'nodes',
      ok: nodes > 0,
      detail: nodes
        ? `${nodes} node(s) are currently marked live.`
        : 'No fleet node is currently marked live; the relay remains the fallback.',
    },
    {
      name: 'vault',
      ok: null,
      detail: 'Vault readiness was not checked because no safe diagnostic route is verified in this application tree.',
    },
  ]
  const checkedAt = Date.now()
  // Only an outright false spoils the whole; null doesn't.
  return { ok: checks.every(({ ok }) => ok !== false), checks, elapsedMs: checkedAt - start, checkedAt }
}

/** What kept the relay from saying that it is well; nothing when it said so. */
async function relayFault(ms: number, signal?: AbortSignal | null): Promise<string> {
  const limit = deadline(ms, signal)
  try {
    const headers = relayHeaders65({ Accept: 'application/json' })
    const response = await fetch(`${RELAY65}/health`, { headers, cache: 'no-store', signal: limit.signal })
    // A body that is not JSON becomes null, so that an error page is told by its status, such as
    // "HTTP 502".
    const body: unknown = await response.json().catch(() => null)
    if (isRecord(body) && body.ok) return ''
    return response.ok ? 'no health response.' : `HTTP ${response.status}`
  } catch (error) {
    // There must be some text here, because an empty one means that the relay is well.
    return messageOf(error).slice(0, 160) || 'unreachable'
  } finally {
    limit.met()
  }
}
