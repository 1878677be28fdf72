import { late } from '#core/late'
import { isRecord } from '#core/readers'
import { openChat } from '#core/state'
import { deadline } from '#relay/deadline'
import { relayHeaders65 } from '#relay/headers'
import { execBase76 } from '#relay/nodes'
import type { Reach } from '#rules/safety/reach'
import { textOf } from '#rules/text'
import {
  oc2CapOutput130,
  oc2ClampTimeout130,
  oc2ExternalDirWarnings130,
  oc2ServerTimeout130,
  oc2TimeoutGuidance130,
  settledLines,
} from '#tools/commands/output-and-limits'
import { sendable, tooLong } from '#tools/commands/place'
import { checkCommand } from '#tools/commands/what-never-runs'
import { secretIn } from '#tools/may-run'
import { toolsSays } from '#tools/says'

export interface RunOptions {
  /** Until the caller gives up. */
  timeoutMs?: unknown
  /** The chat's folder, for the warnings alone. */
  baseDir?: string
  runId?: string
  /** Where a model's own command may go. */
  reach?: Reach | undefined
}

export interface RunResult {
  /** The server says that all went well. */
  ok: boolean
  /** What a chat shows: the output, or why there is none. */
  out: string
  code: number | null
  timedOut?: boolean
  cancelled?: boolean
  base: string
  fullOut?: string
  outputPath?: string
  truncated?: boolean
  runId?: string
  warnings?: string[]
  timeoutMs?: number
  /** Something may have come in from outside. */
  reached?: boolean
  /** Only for a run that was not answered. */
  error?: 'nonode' | 'blocked' | 'not allowed' | 'disabled' | 'runfail'
  /** In the server's own words: why commands are off there, and how they could be had. */
  reason?: string
}

export const newRunId = (): string => `tr20-${Date.now().toString(36)}`

/** Runs one command on a server and waits for its end. What it prints is data of strangers. It never throws. */
export async function runInSandbox(
  given: string,
  controller?: AbortController | null,
  options: RunOptions = {},
): Promise<RunResult> {
  const command = textOf(given)
  const base = execBase76()
  const refused = { ok: false, out: '', code: null, base }
  if (!base) return { ...refused, error: 'nonode' }
  const timeoutMs = oc2ClampTimeout130(options.timeoutMs)
  const runId = options.runId || newRunId()
  const { parts, refusal } = checkCommand(command)
  const warnings = oc2ExternalDirWarnings130(parts, options.baseDir ?? '')
  const blocked = (out: string): RunResult => ({ ...refused, out, error: 'blocked', warnings, timeoutMs })
  if (refusal) return blocked(`Not run: ${refusal}`)
  const secret = secretIn(command)
  if (secret) return blocked(`Not run: it holds what looks like a ${secret}, which never leaves your device.`)
  if (!(await mayShare(command))) return { ...refused, error: 'not allowed' }
  const sent = await sendable(command, base)
  if (sent === null) return blocked(tooLong)

  const guidance = () => oc2TimeoutGuidance130(timeoutMs, oc2ServerTimeout130(timeoutMs))
  const about = { base, warnings, timeoutMs, runId }
  const limit = deadline(timeoutMs, controller?.signal)
  try {
    const response = await fetch(`${base}/exec`, {
      method: 'POST',
      headers: relayHeaders65({ 'Content-Type': 'application/json' }),
      body: JSON.stringify({ command: sent, timeoutMs: oc2ServerTimeout130(timeoutMs), reach: options.reach }),
      signal: limit.signal,
    })
    const answer: unknown = await response.json()
    if (!isRecord(answer)) return { ...refused, ...about, error: 'runfail' }
    if (answer.error === 'exec disabled') {
      return { ...refused, ...about, error: 'disabled', reason: textOf(answer.reason) }
    }
    const { preview, full, truncated, outputPath } = oc2CapOutput130(
      settledLines(textOf(answer.stdout) + textOf(answer.stderr)),
      runId,
    )
    const timedOut = answer.timedOut === true
    return {
      ...about,
      ok: answer.ok === true,
      out: timedOut ? `${preview}\n${guidance()}` : preview,
      code: typeof answer.exitCode === 'number' ? answer.exitCode : null,
      timedOut,
      reached: answer.reached === true,
      fullOut: full,
      outputPath,
      truncated,
    }
  } catch {
    const timedOut = limit.timedOut()
    const cancelled = !timedOut && controller?.signal.aborted === true
    return { ...refused, ...about, out: timedOut ? guidance() : '', timedOut, cancelled, error: 'runfail' }
  } finally {
    limit.met()
  }
}

/** Whoever says yes has seen all of it: what matters may stand at its end. */
async function mayShare(command: string): Promise<boolean> {
  if (!late.permAsk6) return true
  const words = toolsSays(openChat())
  return late.permAsk6('e2b', words('permission.command'), words('permission.commandDetail', { command }), undefined, {
    shared: command,
  })
}
