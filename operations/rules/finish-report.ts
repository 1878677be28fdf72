/*
 * Puts limits on what a finished build reports and judges how a run ended or whether it still
 * moves. checkFinish only names what breaks a limit, while boundFinish cuts the same fields to the
 * same limits and names those it shortened. finishEnvelope wraps raw output with a masked
 * diagnostic and one of three stop reasons, taken from resolveStopReason. noProgress stands apart
 * and compares the last sign of life of a job with the time it is given. Nothing here keeps state
 * between calls, and the current time comes in as an argument.
 */
import { anyOf } from '#rules/phrases'
import { cut, safely, textOf } from '#rules/text'

/** What is kept of a finished build beside its message in the chat. */
export interface FinishReport {
  outcome: string
  report: string
  files: string[]
  /** What the user still has to do. */
  needs_you: string
}

/**
 * Characters for the texts, entries for files. The keys also set the order in which boundFinish
 * lists what it cut.
 */
export const FINISH_BOUNDS = { outcome: 90, report: 1200, files: 20, needs_you: 70 } as const

type Bounded = keyof typeof FINISH_BOUNDS

export interface FinishCheck {
  ok: boolean
  problems: string[]
}

export function checkFinish(finish: Partial<FinishReport> | null | undefined): FinishCheck {
  const { outcome, report, files, needs_you } = finish ?? {}
  const problems = [
    textOf(outcome).trim() ? tooLong('outcome', outcome) : 'outcome is missing',
    tooLong('report', report),
    tooMany(files),
    tooLong('needs_you', needs_you),
  ].filter(Boolean)
  // Fields within their limits gave an empty string, which the filter removed, so what is left is
  // the list of problems.
  return { ok: problems.length === 0, problems }
}

function tooLong(field: Bounded, value: unknown): string {
  const { length } = textOf(value)
  return length > FINISH_BOUNDS[field] ? `${field} is over ${FINISH_BOUNDS[field]} chars (${length})` : ''
}

function tooMany(files: unknown): string {
  // A report without files is fine; only something that is there and not a list is a problem.
  if (files === undefined || files === null) return ''
  if (!Array.isArray(files)) return 'files is not a list'
  return files.length > FINISH_BOUNDS.files
    ? `files has more than ${FINISH_BOUNDS.files} entries (${files.length})`
    : ''
}

/** As many whole sentences as fit. */
export function cutAtSentence(written: string, cap: number): string {
  const text = textOf(written)
  if (text.length <= cap) return text
  const start = cut(text, cap)
  // Goes backwards from the cut, so the first end of a sentence it meets is the one that keeps the
  // most text.
  for (let end = start.length; end > 0; end -= 1) {
    // A mark counts only before white space or at the end of the cut, so "v2.5" is not split. In
    // "Really?! Yes" the "!" counts and the "?" does not.
    if ('.!?…'.includes(start[end - 1]!) && !/\S/.test(start[end] ?? '')) return start.slice(0, end).trim()
  }
  // No sentence ends within the cap, so a hard cut is better than an empty text.
  return start
}

/** The report within its bounds, and the names of the fields that lost something. */
export function boundFinish(finish: Partial<FinishReport> | null | undefined): {
  finish: FinishReport
  truncated: Bounded[]
} {
  // Lengths are compared on this uncut copy; after the cut, no field would be over its limit any
  // more. The list is copied too, so the caller's own is not shared.
  const whole: FinishReport = {
    outcome: textOf(finish?.outcome),
    report: textOf(finish?.report),
    files: Array.isArray(finish?.files) ? [...finish.files] : [],
    needs_you: textOf(finish?.needs_you),
  }
  const fields = Object.keys(FINISH_BOUNDS) as Bounded[]
  return {
    finish: {
      outcome: cut(whole.outcome, FINISH_BOUNDS.outcome),
      report: cutAtSentence(whole.report, FINISH_BOUNDS.report),
      files: whole.files.slice(0, FINISH_BOUNDS.files),
      needs_you: cut(whole.needs_you, FINISH_BOUNDS.needs_you),
    },
    truncated: fields.filter((field) => whole[field].length > FINISH_BOUNDS[field]),
  }
}

export const STOP_RULE = 'failure wins over cancellation; unknown is an error, never success'

export type StopReason = 'success' | 'cancelled' | 'error'

export interface StoppedRun {
  stopReason?: string | null
  stop?: string | null
}

/** Whole words: "incomplete" and "unfinished" are no success. */
const success = anyOf('success, successful, complete, completed, done, finish, finished', 'i')

export function resolveStopReason(run: StoppedRun | null | undefined): StopReason {
  // An empty stopReason is still an answer and ends as an error; only null or undefined lets stop
  // speak.
  const reason = textOf(run?.stopReason ?? run?.stop)
  // Has to come before the test for "cancel": "cancelled after a crash" is an error. Parts of
  // words count here, so "failure" and "aborted" match as well.
  if (/fail|error|crash|timeout|abort/i.test(reason)) return 'error'
  if (/cancel/i.test(reason)) return 'cancelled'
  return success.test(reason) ? 'success' : 'error'
}

export interface FinishEnvelope {
  output: unknown
  structured: unknown
  /** What went wrong, without keys, short enough to keep. */
  diagnostic: string
  stopReason: StopReason
}

export interface FinishDetails {
  diagnostic?: string | null
  structured?: unknown
  /** The run that did the work: its reason counts before `stopReason`. */
  childRecord?: StoppedRun | null
  stopReason?: string | null
}

const DIAGNOSTIC_BYTES = 4096

export function finishEnvelope(output: unknown, details?: FinishDetails | null): FinishEnvelope {
  // A child record without a reason gives an error and does not fall back to the outer stopReason.
  // The fallback envelope ends in an error too, in keeping with STOP_RULE.
  return safely<FinishEnvelope>(
    () => ({
      output: output ?? null,
      structured: details?.structured ?? null,
      diagnostic: cutBytes(withoutKeys(textOf(details?.diagnostic)), DIAGNOSTIC_BYTES),
      stopReason: resolveStopReason(details?.childRecord ?? details),
    }),
    { output: null, structured: null, diagnostic: '', stopReason: 'error' },
  )
}

function withoutKeys(text: string): string {
  // Runs before the cut to bytes, since a key shortened to fewer than eight characters after its
  // prefix would no longer match.
  return text.replace(/(?<![a-z\d])sk-[\w-]{8,}|bearer\s+[\w.-]{8,}/gi, '[key]')
}

function cutBytes(text: string, most: number): string {
  const bytes = new TextEncoder().encode(text)
  // Counts bytes, not characters, so the limit can fall inside a character; the decoder then puts
  // U+FFFD in its place and does not throw.
  return bytes.length > most ? new TextDecoder().decode(bytes.subarray(0, most)) : text
}

export interface WatchedJob {
  status?: string
  /** Events carry their time as `at`, rows of the build log as `t`. */
  activity?: readonly { at?: unknown; t?: unknown }[]
  lastEventAt20?: number
  startedAt?: number
}

export interface Progress {
  stalled: boolean
  lastEventAt: number | null
  elapsedMs: number
}

/** Tells whether a running job has gone quiet. It stops nothing. */
export function noProgress(job: WatchedJob | null | undefined, now: number, limit = 120_000): Progress {
  const lastEventAt = lastSignOf(job ?? {})
  // An event stamped later than now counts as no silence at all.
  const elapsedMs = lastEventAt === null ? 0 : Math.max(0, now - lastEventAt)
  const runs = job?.status === 'building' || job?.status === 'verifying'
  // A job without any known time is never stalled, not even with a limit of 0, because null is
  // ruled out separately.
  return { stalled: runs && lastEventAt !== null && elapsedMs >= limit, lastEventAt, elapsedMs }
}

function lastSignOf({ activity, lastEventAt20, startedAt }: WatchedJob): number | null {
  // Each row gives its at, or its t when at is no usable time. What is still not a time is dropped
  // before the maximum, where it could turn the result into NaN.
  const times = [...(activity ?? []).map((row) => (isTime(row?.at) ? row.at : row?.t)), lastEventAt20].filter(isTime)
  if (times.length) return Math.max(...times)
  // The start counts only while there is no other sign, so a job that never reported can stall as
  // well.
  return isTime(startedAt) ? startedAt : null
}

function isTime(value: unknown): value is number {
  // Number.isFinite converts nothing, so a numeric string is no time, and neither is 0.
  return Number.isFinite(value) && (value as number) > 0
}
