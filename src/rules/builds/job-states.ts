import { isRecord } from '#rules/record'
import { safely, textOf } from '#rules/text'

export const JOB_STATES = [
  'idle',
  'planning',
  'building',
  'verifying',
  'paused',
  'done',
  'failed',
  'cancelled',
  'incomplete',
  'gate-blocked',
  'partial',
  'error',
  'abandoned',
] as const
export type JobState = (typeof JOB_STATES)[number]

/** From each state, where a build may go. A finished one only leads back to "idle", when the user opens it again. */
const moves = new Map<string, readonly JobState[]>(
  Object.entries({
    idle: ['planning', 'building', 'paused', 'cancelled'],
    planning: ['building', 'idle', 'error', 'paused', 'failed', 'cancelled'],
    building: ['verifying', 'paused', 'done', 'partial', 'error', 'incomplete', 'failed', 'cancelled'],
    verifying: ['done', 'partial', 'error', 'incomplete', 'gate-blocked', 'failed', 'paused', 'cancelled'],
    paused: ['planning', 'building', 'idle', 'cancelled', 'failed'],
    incomplete: ['building', 'idle', 'abandoned', 'paused', 'cancelled', 'failed'],
    'gate-blocked': ['building', 'idle', 'abandoned', 'paused', 'cancelled', 'failed'],
    done: ['idle'],
    partial: ['idle'],
    error: ['idle'],
    abandoned: ['idle'],
    failed: ['idle'],
    cancelled: [],
  } satisfies Record<JobState, readonly JobState[]>),
)

const over = new Set([
  'done',
  'failed',
  'stopped',
  'error',
  'incomplete',
  'gate-blocked',
  'partial',
  'paused',
  'abandoned',
])
const underWay = new Set(['planning', 'building', 'verifying'])

export function jobStatusNorm1(status: unknown): string {
  return textOf(status).toLowerCase().trim()
}

/** No run is at work on it, whether it has ended well or can go on. */
export function isTerminalJobStatus1(status: unknown): boolean {
  return over.has(jobStatusNorm1(status))
}

export function isInFlightJobStatus1(status: unknown): boolean {
  return underWay.has(jobStatusNorm1(status))
}

/** It has ended, and not all of it is there. */
export function isUnfinishedJobStatus(status: unknown): boolean {
  return ['error', 'partial', 'incomplete', 'gate-blocked', 'failed'].includes(jobStatusNorm1(status))
}

/** Moves a job where it may go; false when it may not, and then nothing has changed. */
export function jobTransition(job: { status: string } | null | undefined, target: string): boolean {
  const allowed = isRecord(job) && moves.get(job.status)?.some((state) => state === target)
  if (!allowed) return false
  return safely(() => {
    job.status = target
    return true
  }, false)
}

export const JOB_EVENT_TYPES = ['start', 'plan', 'tool', 'turn', 'ask', 'allow', 'deny', 'finish', 'end'] as const
export type JobEventType = (typeof JOB_EVENT_TYPES)[number]

/** Of all rows of the list, those of the build log included. */
export const JOB_EVENT_CAP = 120

export interface JobEvent {
  jobId: string | null
  type: JobEventType
  at: number
  detail: unknown
}

export interface EventfulJob {
  jobId20?: string | null
  activity?: object[]
  /** How many rows the cap has removed. */
  eventsDropped20?: number
}

/** Notes what a job has done. Other kinds of events are refused: a sign of life is no progress. */
export function jobEvent(job: EventfulJob | null | undefined, type: string, detail: unknown, now: number): boolean {
  const known = JOB_EVENT_TYPES.find((name) => name === type)
  if (!isRecord(job) || !known) return false
  return safely(() => {
    const event: JobEvent = { jobId: job.jobId20 ?? null, type: known, at: now, detail: detail ?? null }
    job.activity ??= []
    job.activity.push(event)
    const dropped = job.activity.length - JOB_EVENT_CAP
    if (dropped > 0) {
      job.activity.splice(0, dropped)
      job.eventsDropped20 = (job.eventsDropped20 ?? 0) + dropped
    }
    return true
  }, false)
}

export interface RunningJob {
  gen20?: number
}

/** Starts a new generation of the job: what an earlier run still waits for gives up by itself. */
export function nextJobGen(job: RunningJob | null | undefined): number {
  if (!isRecord(job)) return 0
  job.gen20 = (Number(job.gen20) || 0) + 1
  return job.gen20
}

/** Asked after each wait: true when the job was stopped or started again since. */
export function genChanged(job: RunningJob | null | undefined, captured: number): boolean {
  return !isRecord(job) || (job.gen20 ?? 0) !== Number(captured)
}
