import { r6PlanModes20 } from '#agents/runtime-state'
import { ensureConversationState20, releaseExpiredHold } from '#builder/conversation'
import type { BuildJob } from '#builder/job/job-record'
import type { Chat } from '#core/records'

/** Whether a build may go on: it is asked anew before each piece of work, so that a former yes permits nothing. */
export function canJobContinue20(chat: Chat, job: BuildJob | null | undefined): boolean {
  // A button is pressed, and a file saved, without a message that would do it.
  releaseExpiredHold(chat)
  if (!job || job.authorised20 === false || ensureConversationState20(chat).holdBuilds) {
    return false
  }
  const { authorization20: grant, jobId20 } = job
  // Some builds are ordered outright, as from an archive of the user's.
  if (!grant) return true
  if (grant.jobId20 && grant.jobId20 !== jobId20) return false
  const latest = chat.conv20?.lastAuthorization20
  return !grant.hash || !latest?.hash || grant.hash === latest.hash
}

/**
 * Throws when the file may not be written now, or is no part of the build. After an update its plan lists only what was
 * changed; by hand, with `isEdit`, every file that is there may be.
 */
export function assertBuildWriteAllowed20(
  chat: Chat,
  job: BuildJob,
  path: string,
  { isEdit = false }: { isEdit?: boolean } = {},
): void {
  const plan = r6PlanModes20.get(chat.id)
  const verdict = plan?.guard('write_file', path)
  if (plan && verdict && !verdict.allowed) {
    throw new Error(verdict.message ?? `Plan mode is on: file changes are only allowed inside ${plan.state.planDir}.`)
  }
  if (!canJobContinue20(chat, job)) {
    throw new Error(`build write not allowed: job ${job.jobId20 ?? ''} path ${path}`)
  }
  const { manifest = [], files = {} } = job
  if (isEdit && Object.hasOwn(files, path)) return
  if (manifest.length > 0 && !manifest.some((entry) => entry.path === path)) {
    throw new Error(`build write not allowed: path not in manifest: ${path}`)
  }
}
