import type { DiffEntry, TurnDiff } from '#agents/runtime/diffs'
import { captureSnapshot, diffSnapshots, restoreSnapshot, revertWithDiff, type Snapshot } from '#agents/runtime/files'
import type { BuildJob } from '#builder/job/job-record'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { changedTo } from '#rules/builds/undo-records'
import { isRecord, recordOf } from '#rules/record'

declare module '#core/records' {
  interface Message {
    /** A build has ended here; `start` are its files from before. */
    buildUndo131?: { start?: Snapshot; at?: number }
    /** While the files are as they were before the build; `buildRedo131` holds those it had made. */
    reverted131?: boolean
    buildRedo131?: Snapshot
    buildRevertDiff132?: TurnDiff
    diffReviewed132?: { at: number }
  }
}

export interface RevertResult {
  ok: true
  changed: number
  /** Files that the build had made, which are gone now. */
  dropped: number
}

/** The build that a message has ended, as long as its chat has not gone on to another app. */
function jobOf({ buildJob: job }: Chat, { buildJobId20: id }: Message): BuildJob | null {
  return job && (!id || id === job.jobId20) ? job : null
}

/** What going back would do, file by file. Null where the message ends no build, or the chat has none any more. */
export function revertFiles(chat: Chat, message: Message): DiffEntry[] | null {
  const start = message.buildUndo131?.start
  const job = jobOf(chat, message)
  return start && job ? diffSnapshots(captureSnapshot(job.files), start).files : null
}

/** What has changed since the build began, by later ones too. */
export function reviewFiles(chat: Chat, message: Message): DiffEntry[] | null {
  const start = message.buildUndo131?.start
  const job = jobOf(chat, message)
  return start && job ? diffSnapshots(start, captureSnapshot(job.files)).files : null
}

/** The files named go back to how they were before the build; the others stay. */
export function revertMessageStaged132(chat: Chat, message: Message, paths: Iterable<string>): RevertResult | null {
  const start = message.buildUndo131?.start
  const job = jobOf(chat, message)
  if (!isRecord(start?.files) || !job) return null
  const before = captureSnapshot(job.files)
  const files = new Map(Object.entries(before.files))
  for (const path of paths) {
    if (Object.hasOwn(start.files, path)) files.set(path, start.files[path]!)
    else files.delete(path)
  }
  const after = revertWithDiff({ files: Object.fromEntries(files) }, before.files)
  Object.assign(job, changedTo(job, after.files))
  Object.assign(message, { reverted131: true, buildRedo131: before, buildRevertDiff132: after.revertDiff })
  save(chat)
  return { ok: true, changed: after.revertDiff.changedFiles, dropped: after.dropped.length }
}

export function revertMessage131(chat: Chat, message: Message): RevertResult | null {
  const paths = revertFiles(chat, message)?.map(({ path }) => path)
  return paths ? revertMessageStaged132(chat, message, paths) : null
}

/** The files are again as the build had left them. */
export function unrevertMessage131(chat: Chat, message: Message): { ok: true; dropped: number } | null {
  const { buildRedo131: redo } = message
  const job = jobOf(chat, message)
  if (!isRecord(redo?.files) || !job) return null
  const { files, dropped } = restoreSnapshot(redo, job.files)
  Object.assign(job, changedTo(job, files), job.status === 'idle' && ({ status: 'done' } satisfies BuildJob))
  delete message.reverted131
  delete message.buildRedo131
  save(chat)
  return { ok: true, dropped: dropped.length }
}

/** Logs of earlier versions have the first name. */
const stepTypes = ['tool-result', 'message.part.delta']

/** A step goes for good, and with it what the chat's log says of it; the rest of the message stays. */
export function deleteMessagePart132(chat: Chat, message: Message, place: number): boolean {
  const { steps, runId83 } = message
  const step = steps?.[place]
  if (!steps || step === undefined) return false
  steps.splice(place, 1)
  const log = chat.eventLog20
  if (log) {
    log.records = log.records.filter(({ type, data }) => {
      const { title, runId } = recordOf(data)
      return !stepTypes.includes(type) || title !== step || (runId83 && runId !== runId83)
    })
  }
  save(chat)
  return true
}
