/*
 * Collects why files are missing and tells the user, unless a repair is to come first. The reasons
 * come from failed groups, refused files and planned files without an outcome. The message itself
 * is written by tellUnfinished, which also serves builds whose files are all there but whose
 * checks failed.
 */
import { windDownInstruction } from '#agents/runtime/steps'
import { named, shown } from '#builder/delivery/names-in-text'
import { storyOf } from '#builder/delivery/story'
import { recordBuildFailure75 } from '#builder/job/failures'
import type { BuildJob } from '#builder/job/job-record'
import { failGroups20, fileOutcome20 } from '#builder/job/job-status'
import { builderSays } from '#builder/says'
import { markChatNew76 } from '#chats/lists/unseen'
import { postAssistant20 } from '#chats/post'
import type { Chat } from '#core/records'
import { state } from '#core/state'

/** Tells what a build lacks when it has come to its end without all of it. Where it is tried once more, that comes first. */
export async function postIncompleteNote20(chat: Chat, job: BuildJob): Promise<void> {
  if (job.incompletePosted20) return
  const { failed = [], manifest = [] } = job
  const { groups, refused } = failGroups20(job)
  const untried = manifest.flatMap(({ path }) => (fileOutcome20(job, path) === null ? [path] : []))
  const words = builderSays(chat)
  const reasons = [
    ...[...groups, ...refused].map(({ code, paths }) => `${shown(paths)}: ${words(`cause.${code}`)}`),
    ...(untried.length > 0 ? [`${shown(untried)}: ${words('result.notWritten')}`] : []),
  ]
  // Must be set before the failure is recorded, because the record takes from it whether the user
  // is to be told now.
  job.autoRepairPending81 = groups.length > 0 && (job.autoRepairCount81 ?? 0) < 1
  if (groups.length > 0) recordBuildFailure75(chat, job, 'partial', reasons.join(' / '))
  if (job.autoRepairPending81) return
  // Set only once no repair is pending: a build that is repaired first can still post its message
  // when it ends again.
  job.incompletePosted20 = true
  // The stored text wins, and an empty one gives way to a summary made from the files. Without a
  // step cap this stays empty and is filtered out of the message.
  const more = job.stepCapHit131 ? job.windDownText131 || summaryOf(job, failed) : ''
  await tellUnfinished(chat, job, reasons, more)
}

export async function tellUnfinished(
  chat: Chat,
  job: BuildJob,
  reasons: readonly string[],
  more: string,
): Promise<void> {
  // Two reasons or more become a list, a single one stands as a plain sentence, and none gives
  // undefined, which the filter below removes.
  const lines = reasons.length > 1 ? reasons.map((reason) => `- ${reason}`).join('\n') : reasons[0]
  const text = [builderSays(chat)('unfinished', named(job)), lines, more].filter(Boolean).join('\n\n')
  await postAssistant20(chat, text, {
    buildJobId20: job.jobId20 ?? '',
    buildUnfinished: true,
    ...storyOf(chat, job, 'failed'),
  })
  // The chat on screen needs no mark, as its user sees the message arrive.
  if (chat.id !== state.currentChatId) markChatNew76(chat.id, 'failure')
}

function summaryOf({ manifest = [], files = {} }: BuildJob, failed: readonly string[]): string {
  const there = manifest.flatMap(({ path }) => (Object.hasOwn(files, path) ? [path] : []))
  return windDownInstruction(there, failed, []).summary.text
}
