import { r6MutationQueueFor20 } from '#agents/builds-in-step'
import { buildLog } from '#builder/job/activity'
import type { ActivityRow, BuildJob, FailCode, FileOutcome } from '#builder/job/job-record'
import { builderSays } from '#builder/says'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { type EventfulJob, type JobEventType, type JobState, jobEvent, jobTransition } from '#rules/builds/job-states'
import { cut, textOf } from '#rules/text'

let made = 0

export function newJobId20(): string {
  made += 1
  return `j${made}-${Date.now().toString(36)}`
}

/** It had passed its checks, and only the user doesn't know yet. */
export function isUntold({ status, completionPosted, ready75 }: BuildJob): boolean {
  return status === 'done' && !completionPosted && ready75?.pass === true
}

/** A run is to follow, also when the page is reloaded before it begins. */
export function letBegin(job: BuildJob): void {
  setJobStatus20(job, 'idle')
  const anew = { ready75: null, runToken83: 0, stop: false, stopped: false, hiddenFromChat20: false }
  Object.assign(job, anew satisfies BuildJob)
}

/** The user is to look at the chat again when its build comes here. */
const arousing: ReadonlySet<string> = new Set([
  'error',
  'incomplete',
  'partial',
  'gate-blocked',
  'building',
  'planning',
  'verifying',
] satisfies JobState[])

/** Moves a build where it may go from where it is. False when it may not, and then nothing has changed. */
export function setJobStatus20(job: BuildJob | null | undefined, target: JobState): boolean {
  if (!job) return false
  if (job.status === target) return true
  const chat = arousing.has(target) ? Object.values(state.chats).find(({ buildJob }) => buildJob === job) : null
  if (chat?.attentionSeen172) {
    delete chat.attentionSeen172
    save(chat)
  }
  if (!jobTransition(job as { status: string }, target)) return false
  noteChange(job)
  repaint()
  return true
}

function noteChange(job: BuildJob): void {
  job.statusVersion20 = (job.statusVersion20 ?? 0) + 1
  job.updatedAt20 = Date.now()
}

const eventIcons: Readonly<Record<JobEventType, string>> = {
  start: '▶',
  plan: '🗂️',
  tool: '🔧',
  turn: '·',
  ask: '❓',
  allow: '✅',
  deny: '🚫',
  finish: '✅',
  end: '■',
}

/** Notes what has happened to a build, as a line of its card. */
export function jobEvent20(job: BuildJob | null | undefined, type: JobEventType, detail?: unknown): boolean {
  const now = Date.now()
  if (!job || !jobEvent(job as EventfulJob, type, detail, now)) return false
  const text = cut(textOf(detail) || type, 120)
  const shown: ActivityRow = { icon: eventIcons[type], text, job20: job.jobId20 ?? '', t: now }
  Object.assign(job.activity!.at(-1)!, shown)
  job.lastEventAt20 = now
  return true
}

/** Whether a cause was a refusal: what was refused is no failure and isn't tried again. */
const refusals: Readonly<Record<FailCode, boolean>> = {
  provider_unreachable: false,
  provider_timeout: false,
  rate_limit: false,
  credentials_missing: false,
  provider_refusal: false,
  truncated: false,
  unknown: false,
  validation_exhausted: false,
  empty_patch: false,
  queue_unavailable: false,
  scope_refusal: true,
  policy_refusal: true,
  ignored131: true,
}

export const FAIL_REASON20: Readonly<Record<FailCode, string>> = Object.fromEntries(
  Object.keys(refusals).map((code) => [code, builderSays(null)(`cause.${code as FailCode}`)]),
) as Record<FailCode, string>

const isKnown = (code: string): code is FailCode => Object.hasOwn(refusals, code)
const isRefusal = (code: FailCode) => refusals[code]

/** How writing a file has ended, if it has. Only "succeeded" is a success. */
export function fileOutcome20(job: BuildJob | null | undefined, path: string): FileOutcome | 'skipped' | null {
  if (!job || !path) return null
  const known = job.fileState20?.[path]
  if (known) return known
  if (job.skipped20?.some((entry) => entry.path === path)) return 'skipped'
  if (job.abandoned20?.includes(path)) return 'abandoned'
  const failure = failuresOf(job).find((one) => one.path === path)
  if (failure) return outcomeOf(failure.code, failure.retryable)
  // Records from before outcomes were kept have no more to go by than the file itself.
  const isWritten = !job.fileState20 || job.written20?.[path]
  return isWritten && job.files?.[path] != null ? 'succeeded' : null
}

const outcomeOf = (code: FailCode, retryable: boolean): FileOutcome =>
  isRefusal(code) ? 'refused' : retryable ? 'retryable_failed' : 'permanently_failed'

const failuresOf = (job: BuildJob) => (job.failures20 ?? []).filter(({ path, code }) => path && isKnown(code))

/** How a run has ended, by what became of its files. One that was cut off before its checks has not ended. */
export function reconcileJob20(chat: Chat, job: BuildJob): void {
  if (!job.manifest?.length) return
  const end = endOf(job)
  if (end === job.status) return
  if (setJobStatus20(job, end) && end !== 'incomplete') job.completedAt20 ??= Date.now()
  save(chat)
}

function endOf(job: BuildJob): 'done' | 'incomplete' | 'partial' | 'error' {
  const outcomes = job.manifest!.map(({ path }) => fileOutcome20(job, path))
  const succeeded = outcomes.filter((outcome) => outcome === 'succeeded').length
  if (succeeded === outcomes.length) return 'done'
  // Files that were never tried can still be written.
  if (outcomes.some((outcome) => outcome === null || outcome === 'retryable_failed')) return 'incomplete'
  return succeeded > 0 ? 'partial' : 'error'
}

/** The planned files that aren't there. */
export function missingFiles({ manifest = [], files = {} }: BuildJob): string[] {
  return manifest.flatMap(({ path }) => (Object.hasOwn(files, path) ? [] : [path]))
}

const mostFailures = 60

export function failRecord20(
  job: BuildJob | null | undefined,
  path: string,
  cause: string,
  more: { retryable?: boolean; stage?: string; attempts?: number; detail?: unknown } = {},
): void {
  if (!job || !path) return
  const code = isKnown(cause) ? cause : 'unknown'
  const { retryable = false, stage = 'generate', attempts = 0 } = more
  const detail = cut(textOf(more.detail), 140)
  const others = (job.failures20 ?? []).filter((one) => one.path !== path)
  job.failures20 = [...others, { path, code, retryable, stage, attempts, detail, t: Date.now() }].slice(-mostFailures)
  job.fileState20 = { ...job.fileState20, [path]: outcomeOf(code, retryable) }
}

/** It was written again: what failed before is over. */
export function failForget20(job: BuildJob, path: string): void {
  job.failures20 = (job.failures20 ?? []).filter((one) => one.path !== path)
  if (job.fileState20?.[path] !== 'succeeded') delete job.fileState20?.[path]
}

/** A service that was busy leaves the file to a later run; a repair that has run and not helped doesn't. */
export function classifyRepairFailure20(job: BuildJob, path: string): { code: FailCode; retryable: boolean } {
  const cause = job.repairCause54?.[path]
  return cause?.code
    ? { code: cause.code, retryable: cause.retryable }
    : { code: 'validation_exhausted', retryable: false }
}

export interface FailGroup {
  code: FailCode
  reason: string
  retryable: boolean
  paths: string[]
}

export interface FailGroups {
  /** The largest first. */
  groups: FailGroup[]
  refused: Omit<FailGroup, 'retryable'>[]
  failPaths: string[]
}

export function failGroups20(job: BuildJob): FailGroups {
  const groups = new Map<string, FailGroup>()
  for (const { path, code, retryable } of failuresOf(job)) {
    const key = isRefusal(code) ? code : `${code} ${retryable}`
    const group = groups.get(key) ?? { code, reason: FAIL_REASON20[code], retryable, paths: [] }
    group.paths.push(path)
    groups.set(key, group)
  }
  const all = [...groups.values()]
  const failed = all.filter(({ code }) => !isRefusal(code))
  return {
    groups: failed.toSorted((one, other) => other.paths.length - one.paths.length),
    refused: all.flatMap(({ code, reason, paths }) => (isRefusal(code) ? [{ code, reason, paths }] : [])),
    failPaths: failed.flatMap(({ paths }) => paths),
  }
}

/** The files that failed and may yet come, and those that the run never came to. */
export function retryablePaths20(job: BuildJob): string[] {
  const mayCome = new Set(failuresOf(job).flatMap(({ retryable, path }) => (retryable ? [path] : [])))
  const isLeft = (path: string) => job.status === 'incomplete' && fileOutcome20(job, path) === null
  const paths = (job.manifest ?? []).map(({ path }) => path)
  return [...new Set(paths.filter((path) => mayCome.has(path) || isLeft(path)))]
}

export function canRetry20(job: BuildJob): boolean {
  return retryablePaths20(job).length > 0
}

/**
 * The one way in which a file of a build is removed, mended, or changed by hand. Changes of one file go one after
 * another, also from two chats. False when it was not changed, which the build then tells.
 */
export async function mutateFile54(job: BuildJob, path: string, change: () => unknown, kind: string): Promise<boolean> {
  try {
    await r6MutationQueueFor20().run(path, change)
    return true
  } catch (error) {
    const message = error instanceof Error ? error.message : textOf(error) || 'rejected'
    const detail = `the file-change queue refused the ${kind} (${message})`
    failRecord20(job, path, 'queue_unavailable', { retryable: true, stage: kind, detail })
    const line = `Could not ${kind} ${path} — the file-change queue refused it, so nothing was written. Say the word and I will try again.`
    buildLog(job, '🚫', line)
    return false
  }
}
