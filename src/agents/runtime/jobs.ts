import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { isRecord, listOf } from '#rules/record'
import { textOf } from '#rules/text'

const ends = ['done', 'failed', 'cancelled'] as const
export type JobEnd = (typeof ends)[number]

/** Work that goes on apart from the turn that began it. */
export interface SubagentJob {
  id: string
  type: string
  title: string
  metadata: Record<string, unknown>
  recovery: Record<string, unknown>
  /** The row of the outbox that will tell of its end. */
  notificationId: string
  createdAt: number
  state: 'running' | JobEnd
  finishedAt?: number
}

export interface SubagentJobs {
  start(job?: Partial<Record<keyof SubagentJob, unknown>> | null): SubagentJob
  get(id: string): SubagentJob | null
  /** Null for an id that nobody knows, and for what is no end. */
  settle(id: string, state: string): SubagentJob | null
  /** What a restart can take up again. */
  resumable(): SubagentJob[]
  toJSON(): SubagentJob[]
  /** Puts these in the place of all; answers how many there are. */
  fromJSON(rows: unknown): number
}

/** One that was saved as a whole: only its id may be missing in a damaged file. */
const isJob = (row: unknown): row is SubagentJob => isRecord(row) && Boolean(row.id)

export function createSubagentJobs(): SubagentJobs {
  const jobs = new Map<string, SubagentJob>()
  return {
    start(given) {
      const { id, type, title, metadata, recovery, notificationId } = given ?? {}
      const at = Date.now()
      const job: SubagentJob = {
        id: textOf(id) || newId('sub-', 4),
        type: textOf(type) || 'build',
        title: textOf(title) || 'Subagent job',
        metadata: isRecord(metadata) ? metadata : {},
        recovery: isRecord(recovery) ? recovery : { resumable: true, state: 'running', at },
        notificationId: textOf(notificationId),
        createdAt: at,
        state: 'running',
      }
      jobs.set(job.id, job)
      return job
    },
    get: (id) => jobs.get(id) ?? null,
    settle(id, state) {
      const job = jobs.get(id)
      const end = ends.find((name) => name === state)
      if (!job || !end) return null
      Object.assign(job, { state: end, finishedAt: Date.now(), recovery: { ...job.recovery, state: end } })
      return job
    },
    resumable: () => [...jobs.values()].filter(({ state, recovery }) => state === 'running' && recovery?.resumable),
    toJSON: () => [...jobs.values()],
    fromJSON(rows) {
      jobs.clear()
      for (const row of listOf(rows)) if (isJob(row)) jobs.set(textOf(row.id), row)
      return jobs.size
    },
  }
}

/** What a model has to know that begins such a job. */
export const SUBAGENT_CONTRACT: string = [
  'You are spawning a background job. It returns immediately with a job id.',
  'You will be told when the job goes idle, and again after each later round.',
  'Do NOT sleep, poll, proactively check, or duplicate the work.',
  'To follow up, call again with the same job id.',
  'A new job starts with fresh context, so include ALL relevant context up front.',
  'Do NOT set a model unless the user explicitly asked for a particular model — and then it must be a chat model written as provider/model, looked up first, never guessed.',
].join(' ')

export function spawnInstructions({ id, title }: Pick<SubagentJob, 'id' | 'title'>): string {
  return `${SUBAGENT_CONTRACT}\nJob id: ${id}. Title: ${title}.`
}

export interface ParkedStep {
  id: string
  step: unknown
  state: 'parked' | 'done'
  at: number
  notify: ((row: ParkedStep) => unknown) | null
  result?: unknown
}

export interface ParkedSteps {
  readonly parked: ReadonlyMap<string, ParkedStep>
  park(id: string, step?: unknown, notify?: ParkedStep['notify']): ParkedStep
  complete(id: string, result?: unknown): { ok: true; notified: boolean } | { ok: false; reason: 'not-parked' }
  list(): ParkedStep[]
}

/** A step that takes too long is put aside, and whoever waits for it is told when it is done. Nobody asks for it. */
export function createParkedSteps(): ParkedSteps {
  const parked = new Map<string, ParkedStep>()
  return {
    parked,
    park(given, step = null, notify = null) {
      const id = textOf(given)
      const listener = typeof notify === 'function' ? notify : null
      const row: ParkedStep = { id, step, state: 'parked', at: Date.now(), notify: listener }
      parked.set(id, row)
      return row
    },
    complete(given, result) {
      const row = parked.get(textOf(given))
      if (!row) return { ok: false, reason: 'not-parked' }
      parked.delete(row.id)
      Object.assign(row, { state: 'done', result })
      if (row.notify) guard<unknown>('Telling of a step that is done', () => row.notify?.(row), undefined)
      return { ok: true, notified: row.notify !== null }
    },
    list: () => [...parked.values()],
  }
}
