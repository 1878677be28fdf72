import { buildLog, buildRefresh } from '#builder/activity'
import { clearBuildFailure75 } from '#builder/failures'
import { restoreBuildFileVersion20 } from '#builder/file-history'
import type { BuildJob } from '#builder/job-record'
import { takeBuild } from '#builder/lock'
import { buildVerifyPass } from '#builder/verify'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { isInFlightJobStatus1 } from '#rules/builds/jobs'
import { messageOf } from '#rules/text'

/**
 * The user has looked at the project and takes it as it is, also where a check has failed: they have the last word. False
 * where it has changed since, or is being worked on.
 */
export async function approve(chat: Chat, isOverruled = false): Promise<boolean> {
  const { buildJob: job } = chat
  if (!job || isInFlightJobStatus1(job.status)) return false
  const { ready75: ready, gen20: gen } = job
  if (!isOverruled && !ready?.pass) return false
  if (!isOverruled && ready?.gen !== undefined && gen !== undefined && ready.gen !== gen) return false
  job.ready75 = { pass: true, approved: true, at: Date.now(), gen: gen ?? 0 }
  // No ordinary move leads here, since only the user can say this.
  if (isOverruled) {
    job.status = 'done'
    clearBuildFailure75(job)
    buildLog(job, '👍', 'You took the project as it is.')
  }
  save(chat)
  await late.postBuildCompletion?.(chat, job)
  save(chat)
  buildRefresh(chat.id)
  return true
}

/** Puts an earlier version of a file back, and has the whole project looked over. The answer is why it wasn't done. */
export async function restoreFile(chat: Chat, path: string, versionId: string): Promise<string> {
  const { buildJob: job } = chat
  const release = job ? await takeBuild(chat.id) : null
  if (!job || !release) return 'build is still running'
  try {
    const restored = restoreBuildFileVersion20(chat.id, path, versionId)
    if (!restored.ok) return restored.reason
    await rerunGateAfterRestore(chat, job)
    return ''
  } finally {
    release()
    save(chat)
    buildRefresh(chat.id)
  }
}

async function rerunGateAfterRestore(chat: Chat, job: BuildJob): Promise<void> {
  Object.assign(job, { ready75: null, verification20: null, status: 'verifying', stop: false } satisfies BuildJob)
  save(chat)
  buildRefresh(chat.id)
  const settle = (pass: boolean, icon: string, line: string) => {
    job.ready75 = { pass, approved: false, at: Date.now(), gen: job.gen20 ?? 0 }
    Object.assign(job, { status: pass ? 'done' : 'gate-blocked', finishedAt: Date.now() } satisfies BuildJob)
    buildLog(job, icon, line)
    save(chat)
  }
  try {
    const { pass, runtime } = await buildVerifyPass(chat, job)
    if (job.stop) return void Object.assign(job, { status: 'paused' } satisfies BuildJob)
    if (job.verification20) job.verification20.tested = runtime?.status ?? 'not-tested'
    if (pass) settle(true, '✓', 'Restored file passed the gate. Review the preview before creating a ZIP.')
    else settle(false, '⚠', 'Restored file did not pass the gate; no ZIP was created.')
  } catch (error) {
    const why = messageOf(error) || 'unknown error'
    settle(false, '⚠', `The gate could not run after the restore (${why}) — no ZIP was created.`)
  }
}
