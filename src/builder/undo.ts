import { r6UndoFiles20 } from '#agents/file-changes'
import { changesOf } from '#builder/delivery/facts'
import { deliverBuild } from '#builder/delivery/finish'
import { teardownHosted116 } from '#builder/delivery/hosted-page'
import { fileRepliesIn } from '#builder/file-replies'
import type { BuildJob, ByPath } from '#builder/job-record'
import { takeBuild } from '#builder/lock'
import { projectAtHand } from '#builder/project-at-hand'
import { repliesIn } from '#builder/replies'
import { stageRepliesIn } from '#builder/stage-replies'
import { postAssistant20 } from '#chats/post'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { fileEditDeliver51 } from '#files/edits'
import { reopenArchive, sentArchive, zipBefore } from '#files/zip-changes'
import { latestZipWorkspace } from '#files/zip-in-chat'
import { literal } from '#rules/language/literal'

/** Takes back the latest change of the chat's files: one in an archive that was sent, or else the last build. */
export async function undoLastEdit20(chat: Chat): Promise<boolean> {
  const { buildJob: job } = chat
  const canGoBack = job?.undo20 || job?.preIterate99
  if (!(projectAtHand(chat) === 'build' && canGoBack) && (await undoInArchive(chat))) return true
  if (job && canGoBack) await undoBuild(chat, job)
  else {
    await postAssistant20(chat, repliesIn(chat).nothingToUndo)
  }
  return true
}

/** Whether there was a change to take back. */
async function undoInArchive(chat: Chat): Promise<boolean> {
  const sent = sentArchive(chat)
  const before = sent && (await zipBefore(chat, sent))
  if (!before) return false
  const { blob, what } = before
  const name = latestZipWorkspace(chat)?.ws.name ?? sent.name
  const zipStep = { key: sent.zipKey!, what, isUndo: true } as const
  await fileEditDeliver51(chat, { blob, name, line: fileRepliesIn(chat).undid(literal(what)), zipStep })
  await reopenArchive(chat, sent.zipKey)
  return true
}

async function undoBuild(chat: Chat, job: BuildJob): Promise<void> {
  const release = await takeBuild(chat.id)
  if (!release) {
    await postAssistant20(chat, stageRepliesIn(chat).stopToUndo)
    return
  }
  try {
    const before = job.files ?? {}
    // A change that was stopped or failed is the latest one, and what was finished before it stays.
    const isUnfinished = job.preIterate99 !== undefined
    const files = isUnfinished ? { ...job.preIterate99 } : takeStepBack(job)
    for (const name of ['preIterate99', 'iterateBackup', 'undoBefore20'] as const) delete job[name]
    const isLeft = Object.keys(files).length > 0
    Object.assign(job, {
      files,
      // No ordinary move leads back to what was finished before.
      status: isLeft ? 'done' : 'idle',
      manifest: Object.keys(files).map((path) => ({ path })),
      ...{
        failed: [],
        failures20: [],
        gutKept93: [],
        iterateRequest: '',
        retryOnly20: null,
        notice: '',
        runStartedAt144: 0,
      },
      finishedAt: Date.now(),
    } satisfies BuildJob)
    if (!isLeft) return await takeAway(chat, job)
    const said = isUnfinished ? stageRepliesIn(chat).unfinishedUndone : repliesIn(chat).undone
    await deliverBuild(chat, job, { said, changes: changesOf(before, files) })
  } finally {
    release()
    repaint()
  }
}

/** The files as they were before the latest step, which is then forgotten. */
function takeStepBack(job: BuildJob): ByPath<string> {
  const { prev, paths } = r6UndoFiles20(job.undo20)!
  const others = Object.entries(job.files ?? {}).filter(([path]) => !paths.includes(path))
  const { former } = job.undo20!
  if (former) job.undo20 = former
  else delete job.undo20
  return { ...Object.fromEntries(others), ...prev }
}

/** Nothing was there before the first build. */
async function takeAway(chat: Chat, job: BuildJob): Promise<void> {
  const { waiting } = await teardownHosted116(chat, job)
  await postAssistant20(chat, stageRepliesIn(chat).gone(literal(job.projectName ?? ''), waiting.length > 0))
}
