/*
 * Enters a build in the background job list through `late.VexoJobs20` and later marks that entry
 * done, with the id kept in `job.workerJobId144` linking the two calls.
 */
import type { BuildJob } from '#builder/job/job-record'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { cut, textOf } from '#rules/text'

const mostListed = 24

/** Lists the build among the user's jobs, on all devices. Nothing runs there. */
export async function registerWorkerBuildJob144(chat: Chat, job: BuildJob): Promise<void> {
  // An id that is already there means the build is listed, so a second call adds no duplicate.
  if (job.workerJobId144 || isTemporary(chat)) return
  const payload = {
    prompt: cut(job.specText20 || job.projectName || '', 500),
    paths: (job.manifest ?? []).slice(0, mostListed).map(({ path }) => path),
    jobId20: job.jobId20 ?? '',
    workerBuild144: true,
  }
  const submit = async () => late.VexoJobs20?.submitBackgroundJob('build', payload, chat.id)
  const answer = await guard('Listing a build', submit, undefined)
  // No answer, or one without `ok`, gives an empty id: nothing is stored then, and a later call
  // may try again.
  const id = answer && 'ok' in answer ? textOf(answer.job.id) : ''
  if (!id) return
  job.workerJobId144 = id
  save(chat)
}

/** The run has ended, however it did. */
export async function leaveJobList(job: BuildJob): Promise<void> {
  const { workerJobId144: id } = job
  if (!id) return
  // The id goes before the call is awaited, so a second call meanwhile finds none and returns.
  delete job.workerJobId144
  await late.VexoJobs20?.markBuildJobDone144(id)
}
