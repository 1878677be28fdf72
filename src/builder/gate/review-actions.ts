import { buildLog, buildRefresh } from '#builder/job/activity'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'

/** The user has looked at what has failed and takes it all the same: they have the last word. */
export async function takeAsItIs(chat: Chat): Promise<void> {
  const { buildJob: job } = chat
  if (job?.status !== 'gate-blocked') return
  // No ordinary move leads here, since only the user can say this.
  job.status = 'done'
  job.ready75 = { pass: true, approved: true, at: Date.now(), gen: job.gen20 ?? 0 }
  buildLog(job, '👍', 'You took the project as it is.')
  save(chat)
  await late.postBuildCompletion?.(chat, job)
  buildRefresh(chat.id)
}
