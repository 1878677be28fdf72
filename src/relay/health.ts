import { flag, isRecord, membersOf, text } from '#core/readers'

/** What a server says of itself. */
export interface Health {
  ok: unknown
  sessions?: { enabled?: unknown; reason?: unknown; sandbox?: unknown; longest?: unknown }
  backgroundJobs?: unknown
  providers?: Record<string, boolean>
  capacity?: Record<string, string>
  retention?: Record<string, string | null>
  outside?: Record<string, boolean>
  signIns?: string[]
}

const switches = membersOf(flag)
const words = membersOf(text)

/** Null for an answer that doesn't say that all is well. What it lacks, or has in another form, is not known. */
export function readHealth(answer: unknown): Health | null {
  if (!isRecord(answer) || !answer.ok) return null
  const { ok, sessions, backgroundJobs, providers, capacity, retention, outside, signIns } = answer
  return {
    ok,
    sessions: isRecord(sessions) ? sessions : undefined,
    backgroundJobs,
    providers: switches(providers),
    capacity: words(capacity),
    retention: membersOf((value) => (value === null ? null : text(value)))(retention),
    outside: switches(outside),
    signIns: Array.isArray(signIns) ? signIns.map(String) : undefined,
  }
}
