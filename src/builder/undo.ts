import { r6UndoFiles20 } from '#agents/file-changes'
import { revertWithDiff } from '#agents/runtime/files'
import { setJobStatus20 } from '#builder/job'
import type { BuildJob } from '#builder/job-record'
import { takeBuild } from '#builder/lock'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { trackBlob } from '#files/blobs'
import { mutateZipFile60, type ZipWorkspace } from '#files/zip'
import { rebuildFixedZip } from '#files/zip-edits'
import { latestZipWorkspace } from '#files/zip-in-chat'
import { popUndo, pushUndo } from '#rules/builds/data-edits'

/** Takes back the latest change of the chat's files: one in an archive that was sent, or else the last build. */
export async function undoLastEdit20(chat: Chat): Promise<boolean> {
  const workspace = latestZipWorkspace(chat)?.ws
  const { buildJob: job } = chat
  if (workspace?.undo20?.entries.length) await undoInArchive(chat, workspace)
  else if (job?.undo20 || job?.preIterate99) await undoBuild(chat, job)
  else {
    await postAssistant20(
      chat,
      'There is nothing to undo in this chat yet — no file change has been recorded since the zip was opened.',
    )
  }
  return true
}

async function undoInArchive(chat: Chat, workspace: ZipWorkspace): Promise<void> {
  // Taken first: one that can't be undone must not be tried for ever.
  const entry = popUndo(workspace.undo20!)
  const { path, prev } = entry?.record ?? {}
  if (!entry || !path) {
    await postAssistant20(chat, 'I could not undo that change — the record was empty.')
    return
  }
  const isBack = await mutateZipFile60(workspace, path, (files) => {
    if (typeof prev === 'string') files.set(path, prev)
    else files.delete(path)
  }).catch(() => false)
  if (!isBack) {
    pushUndo(workspace.undo20!, entry.label, entry.record, Date.now())
    const line = `I couldn’t undo the change to ${path} just now — the file-change queue was unavailable, so nothing was written. Say the word and I will try again.`
    await postAssistant20(chat, line)
    return
  }
  const blob = await rebuildFixedZip(workspace)
  if (!blob) {
    const line = `Undid the change to ${path}, but I could not rebuild the zip just now — the files are updated here, try downloading again in a moment.`
    await postAssistant20(chat, line)
    return
  }
  workspace.blob = blob
  const name = `${(workspace.name || 'archive.zip').replace(/\.zip$/i, '')}-fixed.zip`
  await postAssistant20(
    chat,
    `Undid the change to ${path} — it is back to how it was before that edit.`,
    archive(name, blob),
  )
}

const archive = (zipName: string, blob: Blob) => ({
  zipBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
  zipName,
  zipSize: blob.size,
})

async function undoBuild(chat: Chat, job: BuildJob): Promise<void> {
  const release = await takeBuild(chat.id)
  if (!release) {
    await postAssistant20(chat, 'The build is still running — stop it first, then I can undo it.')
    return
  }
  try {
    if (job.status !== 'done' && job.iterateRequest && job.preIterate99)
      return await dropUpdate(chat, job, job.preIterate99)
    const { prev, paths } = r6UndoFiles20(job.undo20)!
    const files = job.files ?? {}
    const touched = Object.fromEntries(paths.flatMap((path) => (path in files ? [[path, files[path]!]] : [])))
    const reverted = revertWithDiff({ files: prev }, touched)
    const rest = Object.entries(files).filter(([path]) => !(path in touched))
    job.files = { ...Object.fromEntries(rest), ...reverted.files }
    const { former, isEdit } = job.undo20!
    delete job.preIterate99
    if (former) job.undo20 = former
    else delete job.undo20
    if (setJobStatus20(job, 'idle')) {
      // Nothing is about to begin here, for which another build would have to wait.
      Object.assign(job, { manifest: [], failed: [], runStartedAt144: 0 } satisfies BuildJob)
    }
    save(chat)
    const blob = await guard('Packing a project', async () => (await late.buildZipBlob?.(job)) ?? null, null)
    const back = Object.entries(reverted.files).filter(([path, text]) => text !== touched[path]).length
    const gone = reverted.dropped.length
    const counts = [
      back > 0 && `${plural(back, 'file')} put back to how ${back === 1 ? 'it was' : 'they were'} before it`,
      gone > 0 && `${plural(gone, 'file')} the build created ${gone === 1 ? 'was' : 'were'} removed`,
    ].filter(Boolean)
    const change = reverted.revertDiff.text
    const lines = [
      `Undid the ${isEdit ? 'last change' : 'build'} — ${counts.join('; ') || 'nothing had changed'}.`,
      blob ? ' The ZIP below holds the project as it is now.' : '',
      change && change !== 'No files changed.' ? `\n\nWhat changed back:\n${change}` : '',
    ]
    await postAssistant20(chat, lines.join(''), blob ? archive('project-undone.zip', blob) : {})
  } finally {
    release()
    late.renderBuildPanel?.()
  }
}

/** A change that was stopped or failed is the latest one, and what was finished before it stays. */
async function dropUpdate(chat: Chat, job: BuildJob, before: Readonly<Record<string, string>>): Promise<void> {
  job.files = { ...before }
  delete job.preIterate99
  delete job.iterateBackup
  if (setJobStatus20(job, 'idle')) Object.assign(job, { manifest: [], failed: [] } satisfies BuildJob)
  Object.assign(job, { iterateRequest: '', retryOnly20: null, notice: '' } satisfies BuildJob)
  save(chat)
  const blob = await guard('Packing a project', async () => (await late.buildZipBlob?.(job)) ?? null, null)
  const line = 'Undid the change that was not finished — the project is as it was before it.'
  await postAssistant20(chat, line, blob ? archive('project-undone.zip', blob) : {})
}

const plural = (count: number, name: string) => `${count} ${name}${count === 1 ? '' : 's'}`
