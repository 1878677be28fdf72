import type { FileAsk } from '#builder/finished/files-on-request'
import { isLastSaid, pendingDeleteReply100 } from '#builder/finished/pending-delete'
import { projectAtHand } from '#builder/finished/project-at-hand'
import { zipPseudoJob40 } from '#builder/finished/zip-list'
import type { BuildJob } from '#builder/job/job-record'
import { isBuilding } from '#builder/job/lock'
import { lastSaid } from '#chats/messages/latest-answer'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { reopenArchive } from '#files/archives/change-zip'
import { latestZipWorkspace } from '#files/archives/zip-in-chat'
import type { Attachment } from '#files/attachment'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { fileAskOf } from '#understand/files-of-build-asked'
import { saysUndo } from '#understand/undo-words'
import { saysYes } from '#wishes/answers'

/**
 * Questions and orders about the files of a finished build are answered from those files, without a model. Null when the
 * message wants anything else.
 */
export function builtFilesAsk(text: string, chat: Chat): (() => Promise<unknown>) | null {
  const { buildJob: job, conv20, messages } = chat
  if (!job || isBuilding(chat) || isInFlightJobStatus1(job.status)) return null
  const serve = (ask: FileAsk) => async () =>
    (await import('#builder/finished/files-on-request')).serveFileAsk(chat, job, ask)
  const answer = answerToQuestion(text, chat, job)
  if (answer) return serve(answer)
  const { fileOffer: offer } = job
  if (offer && isLastSaid(chat, offer.at)) {
    if (offer.undoes && saysUndo(text)) return async () => late.undoLastEdit20?.(chat)
    if (offer.sends && saysYes(text)) return serve({ type: 'file', path: offer.sends, want: offer.sends })
  }
  if (Object.keys(job.files ?? {}).length === 0) return null
  // Files that came since then may be meant as well.
  const since = Math.max(job.startedAt ?? 0, job.finishedAt ?? 0)
  if (messages.some(({ files, ts }) => files?.length && ts > since)) return null
  const last = lastSaid(chat)
  const ask = fileAskOf(text, job, Boolean(last?.buildDone || last?.fileBlobUrl))
  // What is only planned can't be meant by what is asked of the files that are there.
  const isPlanning = conv20?.stage === 'AWAITING_PLAN_APPROVAL' || conv20?.stage === 'AWAITING_SPEC_CONFIRMATION'
  const isForPlan = isPlanning && !(ask?.path && (ask.type === 'file' || ask.type === 'print'))
  return ask && !isForPlan ? serve(ask) : null
}

/** The same for a project that came as an archive, also along with the message. */
export async function archivedFilesAsk(
  text: string,
  chat: Chat,
  files: readonly Attachment[],
): Promise<(() => Promise<unknown>) | null> {
  if (projectAtHand(chat) !== 'archive' || files.some(({ zipKey }) => !zipKey)) return null
  await reopenArchive(chat)
  const found = latestZipWorkspace(chat, files)
  if (!found) return null
  const ask = fileAskOf(text, zipPseudoJob40(found.ws), false)
  if (!ask || ask.type === 'missing') return null
  return async () => (await import('#builder/finished/zip-turns')).serveZipAsk(chat, found, ask)
}

function answerToQuestion(text: string, chat: Chat, job: BuildJob): FileAsk | null {
  const { pendingDelete100: pending } = job
  const isLast = isLastSaid(chat, pending?.at)
  const answer = pendingDeleteReply100(text, job, isLast)
  // A bare yes to several files picks none of them, so they are named once more.
  if (answer || !pending?.candidates || !job.pendingDelete100 || !isLast || !saysYes(text)) return answer
  const { want, candidates } = pending
  return { type: 'delete-fuzzy100', path: null, want, candidates }
}
