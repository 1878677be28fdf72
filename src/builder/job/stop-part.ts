/*
 * Takes one file of a chat's build out of automatic repair. The given name is matched against the
 * plan's paths, the match goes on the job's stopped list, and the job is logged, saved and shown
 * anew.
 */
import { buildLog, buildRefresh } from '#builder/job/activity'
import { allPaths } from '#builder/plan/files-in-plan'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { fileCalled } from '#rules/builds/project-paths'

export type PartStopped = { ok: true; stoppedParts: string[] } | { ok: false; error: string }

/** No repair touches this file any more, for as long as the build is there. */
export function stopBuildPart116(chat: Chat, part: string): PartStopped {
  const { buildJob: job } = chat
  if (!job) return { ok: false, error: 'No build to stop a part of.' }
  const path = fileCalled(allPaths(job), part)
  if (path === null) return { ok: false, error: `no file of this build is called "${part}".` }
  // The Set keeps a path listed once, however often the same part is stopped.
  job.stoppedParts116 = [...new Set([...(job.stoppedParts116 ?? []), path])]
  buildLog(job, '⏸️', `Stopped part ${path} — it will not be repaired, and it stays listed as stopped.`)
  save(chat)
  buildRefresh(chat.id)
  // The caller gets a copy, so changing it leaves the job's own list as it was.
  return { ok: true, stoppedParts: [...job.stoppedParts116] }
}
