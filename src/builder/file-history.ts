import { buildLog, buildRefresh } from '#builder/activity'
import type { BuildJob, FileVersion } from '#builder/job-record'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isInFlightJobStatus1 } from '#rules/builds/jobs'
import { textOf } from '#rules/text'

/** Keeps what a file holds before it is changed or removed. Nothing stands for a file that isn't there. */
export function archiveFileVersion20(
  job: BuildJob | null | undefined,
  path: string,
  content: unknown,
  reason: string = 'before change',
): void {
  if (!job || !path) return
  const text = content === undefined || content === null ? null : textOf(content)
  const versions = job.fileHistory20?.[path] ?? []
  if (versions.at(-1)?.content === text && versions.length > 0) return
  const now = Date.now()
  const id = `v${now.toString(36)}${Math.random().toString(36).slice(2, 5).padEnd(3, '0')}`
  const version: FileVersion = { id, content: text, at: now, reason: reason.slice(0, 100) }
  job.fileHistory20 = { ...job.fileHistory20, [path]: [...versions, version] }
}

/** Puts an earlier version of a file back. The build has to pass its checks again, which whoever calls this starts. */
export function restoreBuildFileVersion20(
  chatId: string,
  path: string,
  versionId: string,
): { ok: true } | { ok: false; reason: string } {
  const job = state.chats[chatId]?.buildJob
  const version = job?.fileHistory20?.[path]?.find(({ id }) => id === versionId)
  if (!job?.files || !version) return { ok: false, reason: 'version not found' }
  if (isInFlightJobStatus1(job.status)) return { ok: false, reason: 'build is still running' }
  archiveFileVersion20(job, path, job.files[path], 'before restoring another version')
  if (version.content === null) {
    delete job.files[path]
    delete job.written20?.[path]
  } else {
    job.files[path] = version.content
    job.written20 = { ...job.written20, [path]: 1 }
  }
  // A finished build can go back too, which no ordinary move allows.
  Object.assign(job, { ready75: null, completionPosted: false, incompletePosted20: false, status: 'paused' })
  job.finishedAt = Date.now()
  buildLog(job, '↩️', `Restored ${path} to a saved version; the gate must run again.`)
  save(state.chats[chatId])
  buildRefresh(chatId)
  return { ok: true }
}
