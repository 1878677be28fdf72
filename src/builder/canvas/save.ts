import { compileDocumentSpecs116 } from '#builder/delivery/documents'
import { keepBuildUp } from '#builder/delivery/finish'
import { archiveFileVersion20 } from '#builder/finished/file-history'
import type { BuildJob } from '#builder/job/job-record'
import { mutateFile54 } from '#builder/job/job-status'
import { assertBuildWriteAllowed20 } from '#builder/job/may-go-on'
import { builderSays } from '#builder/says'
import { checkpointStep20, logChatEvent20 } from '#chats/event-log'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { notify20 } from '#kit/notices'
import { editUndoRecord } from '#rules/builds/undo-records'
import { messageOf } from '#rules/text'

/**
 * Writes a file that the user has edited, as a build writes its own: on record first, within what may be written, and in
 * turn with whatever else changes the file. `textNow` is asked when that turn has come.
 */
export async function saveCanvasFile(chat: Chat, job: BuildJob, path: string, textNow: () => string): Promise<boolean> {
  const step = { file: path, kind: 'canvas-edit' }
  if (!checkpointStep20(chat, { id: job.jobId20 ?? '' }, step)) {
    notify20('action', 'The edit could not be saved — the checkpoint failed.')
    return false
  }
  const refusal = refusalOf(chat, job, path)
  if (refusal) {
    notify20('action', refusal)
    return false
  }
  const { files = {} } = job
  const before = Object.hasOwn(files, path) ? files[path]! : null
  job.undo20 = editUndoRecord(job.undo20)
  if (!Object.hasOwn(job.undo20.files, path)) job.undo20.files[path] = before
  archiveFileVersion20(job, path, before, 'before an edit by hand')
  const change = () => {
    // A build that writes another file meanwhile puts a new record in the place of the former.
    job.files = { ...job.files, [path]: textNow() }
  }
  if (!(await mutateFile54(job, path, change, 'canvas-edit'))) {
    const sorry = 'The edit could not be saved — the file-change queue is unavailable, so nothing was written.'
    notify20('action', `${sorry} Say the word and I will try again.`)
    return false
  }
  if (job.written20) job.written20[path] = 1
  logChatEvent20(chat, 'work', { jobId: job.jobId20 ?? null, outcome: 'handled', step })
  save(chat)
  notify20('done', `Saved ${path}`)
  return true
}

function refusalOf(chat: Chat, job: BuildJob, path: string): string {
  try {
    assertBuildWriteAllowed20(chat, job, path, { isEdit: true })
    return ''
  } catch (error) {
    const reason = messageOf(error)
    if (chat.conv20?.holdBuilds) return builderSays(chat)('hold')
    return reason.startsWith('Plan mode is on')
      ? reason
      : 'That edit is not allowed in this build — the file is not part of it.'
  }
}

/** After a file was changed by hand: the documents that are made of it, the ZIP, the page online. */
export async function bringCopiesUp(chat: Chat, job: BuildJob, path: string): Promise<void> {
  await remakeDocuments(job, path)
  await keepBuildUp(chat, job)
}

/** What a build has made of a file follows when that file is edited: a PDF of its page, a workbook of its description. */
async function remakeDocuments(job: BuildJob, path: string): Promise<void> {
  const { files: before = {}, undo20: step } = job
  const { failures } = await compileDocumentSpecs116(job, path)
  const isMade = (one: string) => job.binaryFiles116?.[one] || /(?:^|[/.])deck\.json$/i.test(one)
  // One "undo" takes back both.
  for (const [made, content] of Object.entries(job.files ?? {})) {
    if (!step || !isMade(made) || content === before[made] || Object.hasOwn(step.files, made)) continue
    step.files[made] = before[made] ?? null
  }
  for (const { path: made, err } of failures) notify20('action', `${made} is still as it was before your edit. ${err}`)
}
