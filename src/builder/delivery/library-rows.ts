import type { BuildJob } from '#builder/job-record'
import { textOf } from '#rules/text'

/** A build as a list shows it. */
export interface JobRow {
  id: string
  title: string
  chatId: string
  kind: string
  status: string
  updatedAt: number
  versions: number
  currentVersion: number
  publishedUrl: string | null
  stoppedParts: string[]
  /** Null when it never began. */
  elapsedMs: number | null
  lastActivityAt: number
  /** Why the latest file failed; empty when none did. */
  failure: string
  workerJobId: string
}

const listed = ['done', 'failed', 'building', 'paused']

/** The builds that a list of finished and running work shows, the latest first. */
export function libraryState116(jobs: readonly BuildJob[]): { jobs: JobRow[]; count: number } {
  const rows = jobs.filter(({ status = 'done' }) => listed.includes(status)).map(rowOf)
  rows.sort((one, other) => other.updatedAt - one.updatedAt)
  return { jobs: rows, count: rows.length }
}

function rowOf(job: BuildJob): JobRow {
  const { startedAt = 0, finishedAt = 0, updatedAt20: updatedAt = 0, hosted75: hosted, failed = [] } = job
  const last = job.failures20?.at(-1)
  const names = [job.projectName, job.description130, job.title20, job.chatTitle185]
  return {
    id: job.jobId20 ?? '',
    title: names.map(textOf).find(Boolean) ?? 'Untitled build',
    chatId: job.chatId185 ?? '',
    kind: 'build',
    status: job.status ?? 'done',
    updatedAt,
    versions: job.versions116?.length ?? 0,
    currentVersion: job.currentVersion116 ?? 0,
    publishedUrl: hosted?.workerUrl ?? hosted?.nodeUrl ?? null,
    stoppedParts: [...(job.stoppedParts116 ?? [])],
    elapsedMs: startedAt ? (finishedAt || Date.now()) - startedAt : null,
    lastActivityAt: job.activity?.at(-1)?.t ?? updatedAt,
    failure: last?.detail || last?.code || (failed.length > 0 ? `${failed.length} file(s) could not be written` : ''),
    workerJobId: job.workerJobId144 ?? '',
  }
}

/** Moves an entry by one place, as a button does it, for fingers that can't drag. */
export function reorder116<Entry>(
  list: readonly Entry[],
  index: number,
  direction: -1 | 1,
): { ok: boolean; list: Entry[]; error?: string } {
  const moved = [...list]
  const target = index + direction
  if (!(index in moved) || !(target in moved)) return { ok: false, list: moved, error: 'Nothing to move there.' }
  ;[moved[index], moved[target]] = [moved[target]!, moved[index]!]
  return { ok: true, list: moved }
}
