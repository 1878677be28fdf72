import { safely } from '#rules/text'

export type GateResult = { ok: true; warning?: string } | { ok: false; error: string }

/** An older version than the minimum is always refused, a newer one than tested never. */
export function versionGate(version: number, minimum: number, maximum: number): GateResult {
  if (version < minimum) return { ok: false, error: `version ${version} is below the minimum ${minimum}` }
  if (version > maximum)
    return { ok: true, warning: `version ${version} is newer than the tested maximum ${maximum} — continuing` }
  return { ok: true }
}

interface TimingSwitches {
  process?: { env?: Record<string, string | undefined> }
  __vexoraNoTiming?: unknown
}

/** Off when VEXORA_NO_TIMING=1 stands in the environment of the process, or the page sets its own switch. */
export function timingEnabled(): boolean {
  const switches = globalThis as TimingSwitches
  return !(
    safely(() => switches.process?.env?.VEXORA_NO_TIMING === '1', false) ||
    safely(() => Boolean(switches.__vexoraNoTiming), false)
  )
}
