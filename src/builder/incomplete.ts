/*
 * Turns the end of an unfinished build into one chat message and a notice. The message grows as a
 * list of lines drawn from the job: how many files are there, why others are not, the closing
 * line, a summary where the step cap was hit, and the offer to retry. Whether a repair follows is
 * noted on the job first, because a later line of the message depends on it.
 */
import { r6TurnDiffLine20 } from '#agents/file-changes'
import { windDownInstruction } from '#agents/runtime/frame'
import { recordBuildFailure75 } from '#builder/failures'
import { canRetry20, failGroups20, finalLine20, retryablePaths20 } from '#builder/job'
import type { BuildJob } from '#builder/job-record'
import { postAssistant20 } from '#chats/post'
import { markChatNew76 } from '#chats/unseen'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { notify20 } from '#kit/notices'

/** Tells once a run what a build has come to when not all of it is there. */
export async function postIncompleteNote20(chat: Chat, job: BuildJob): Promise<void> {
  if (job.incompletePosted20) return
  // Set before the first await, so a second call that comes while the message is being posted
  // returns at once.
  job.incompletePosted20 = true
  const { manifest = [], files = {}, written20, failed = [] } = job
  // Where written20 exists, a file must be in both records. With a, b and c planned, a and b in
  // files and only a in written20, the message says "1 of 3"; without written20 it says "2 of 3".
  const isThere = (path: string) => Object.hasOwn(files, path) && (!written20 || path in written20)
  const done = manifest.filter(({ path }) => isThere(path)).length
  const { groups, refused } = failGroups20(job)
  const lineOf = ({ reason, paths }: { reason: string; paths: string[] }) => `${reason} — ${paths.join(', ')}`
  // An empty list gives no title and no blank line either.
  const bullets = (title: string, list: typeof refused) =>
    list.length > 0 ? ['', title, ...list.map((group) => `- ${lineOf(group)}`)] : []
  const closing = finalLine20(job)
  const retryable = retryablePaths20(job).length
  // Needs a failed group and a count below one: a count of 0 or none gives true, 1 gives false.
  // Refused files alone start no repair.
  job.autoRepairPending81 = groups.length > 0 && (job.autoRepairCount81 ?? 0) < 1
  const changes = r6TurnDiffLine20(job)
  const lines = [
    `**Partly done** — ${done} of ${manifest.length} files written.`,
    ...bullets('**Why the rest are missing:**', groups),
    ...bullets('**Files not generated:**', refused),
    ...(closing ? ['', closing] : []),
    ...(job.stepCapHit131 ? ['', job.windDownText131 || summaryOf(job, failed)] : []),
    ...(canRetry20(job)
      ? ['', `Say retry and I’ll resume exactly ${retryable === 1 ? 'that file' : `those ${retryable} files`}.`]
      : []),
    ...(job.autoRepairPending81 ? ['Repairing what failed and running the checks again.'] : []),
    ...(changes ? ['', changes] : []),
  ]
  if (groups.length > 0) recordBuildFailure75(chat, job, 'partial', [...groups, ...refused].map(lineOf).join(' / '))
  await postAssistant20(chat, lines.join('\n'), { buildJobId20: job.jobId20 ?? '' })
  if (chat.id !== state.currentChatId) markChatNew76(chat.id, 'failure')
  notify20('fail', 'Some files could not be written — see the build panel.')
}

function summaryOf({ manifest = [], files = {} }: BuildJob, failed: readonly string[]): string {
  const there = manifest.flatMap(({ path }) => (Object.hasOwn(files, path) ? [path] : []))
  const next = failed.length > 0 ? [`Say retry and I will resume those ${failed.length} file(s).`] : []
  return windDownInstruction(there, failed, next).summary.text
}
