import { deliverBuild } from '#builder/delivery/finish'
import { teardownHosted116 } from '#builder/delivery/hosted-page'
import { changesOf, hasChanged } from '#builder/delivery/told-of-result'
import { r6UndoFiles20 } from '#builder/finished/changes-of-build'
import { projectAtHand } from '#builder/finished/project-at-hand'
import { jobOf } from '#builder/finished/same-app'
import type { BuildJob, ByPath } from '#builder/job/job-record'
import { isBuilding, takeBuild } from '#builder/job/lock'
import { hasProject } from '#builder/plan/requirements'
import { builderSays } from '#builder/says'
import { postAssistant20 } from '#chats/post'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { isTemporary } from '#core/temporary'
import { reopenArchive, sentArchive, zipBefore } from '#files/archives/change-zip'
import { latestZipWorkspace } from '#files/archives/zip-in-chat'
import { fileEditDeliver51 } from '#files/changes/change-file'
import { undoFileChange } from '#files/changes/undo'
import { filesSays } from '#files/says'
import { undoPhotoChange } from '#photos/change-and-undo'
import { createOptions104 } from '#render/reply-options'
import { changedTo, jobUndoRecord } from '#rules/builds/undo-records'
import { literal } from '#rules/language/literal'
import { shorten } from '#rules/text'
import { changeToUndo } from '#wishes/taken-back'

/**
 * Takes back the latest change of the chat's files: of a photo or a document, in an archive that was sent, or else of the last build.
 * In place of the latest, `message` may name an earlier one.
 */
export async function undoLastEdit20(chat: Chat, message: string = ''): Promise<boolean> {
  if ((await undoPhotoChange(chat, message)) || (await undoFileChange(chat, message))) return true
  const { buildJob: job } = chat
  const canGoBack = job?.undo20 || job?.preIterate99 || job?.convertedFrom
  if (!(projectAtHand(chat) === 'build' && canGoBack) && (await undoInArchive(chat))) return true
  if (job && canGoBack) await undoBuild(chat, job, message)
  else {
    await postAssistant20(chat, builderSays(chat)('nothingToUndo'))
  }
  return true
}

/**
 * Hands over the app of a temporary chat once more, also after it was undone: nowhere else is there a copy. False where it has yet to be
 * finished.
 */
export async function bringHere(chat: Chat): Promise<boolean> {
  const { buildJob: job } = chat
  if (!job || isBuilding(chat) || !(job.status === 'done' || (job.status === 'idle' && job.undo20))) return false
  if (hasProject(chat)) await deliverBuild(chat, job, { said: builderSays(chat)('stage.isBack') })
  else await undoBuild(chat, job, '')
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
  await fileEditDeliver51(chat, { blob, name, line: builderSays(chat)('file.undid', { what: literal(what) }), zipStep })
  await reopenArchive(chat, sent.zipKey)
  return true
}

async function undoBuild(chat: Chat, job: BuildJob, message: string): Promise<void> {
  const release = await takeBuild(chat.id)
  if (!release) {
    await postAssistant20(chat, builderSays(chat)('stage.stopToUndo'))
    return
  }
  try {
    const before = job.files ?? {}
    // A change that was stopped or failed is the latest one, and what was finished before it stays.
    const isUnfinished = job.preIterate99 !== undefined
    const earlier = isUnfinished ? null : earlierChange(chat, message)
    const { cameToNothing } = job
    delete job.cameToNothing
    if (cameToNothing && !isUnfinished && !earlier) {
      const begun = chat.messages.findIndex(({ buildJobId20: id }) => id === job.jobId20)
      const next = changesOfApp(chat).at(-1)?.request ?? (job.convertedFrom ? requestOf(chat, begun) : '')
      await postAssistant20(chat, builderSays(chat)('nothingChanged', { what: literal(shorten(next, 80)) }))
      return
    }
    // A step that follows the conversion is taken back first.
    if (!isUnfinished && !job.undo20?.former && (await undoConversion(chat, job))) return
    if (earlier) Object.assign(job, changedTo(job, { ...earlier.files }))
    const files = isUnfinished ? { ...job.preIterate99 } : earlier ? job.files! : takeStepBack(job)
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
    if (!isLeft) return await takeAway(chat, job, before)
    const isBack = Object.keys(before).length === 0
    const undone = builderSays(chat)(isUnfinished ? 'stage.unfinishedUndone' : isBack ? 'stage.isBack' : 'undone')
    const said = earlier ? filesSays(chat)('edit.asBefore', { request: literal(shorten(earlier.request, 80)) }) : undone
    await deliverBuild(chat, job, { said, changes: changesOf(before, files) })
  } finally {
    release()
    repaint()
  }
}

const requestOf = ({ messages }: Chat, at: number) =>
  messages.slice(0, at).findLast(({ role }) => role === 'user')?.content ?? ''

interface Change {
  /** From before it. */
  files: ByPath<string>
  request: string
}

/** What was changed since the app was built, without what came to nothing. */
function changesOfApp(chat: Chat): Change[] {
  const builds = chat.messages.flatMap(({ buildUndo131, delivered }, at) => {
    const { files } = buildUndo131?.start ?? {}
    if (!files || (delivered && !hasChanged(changesOf(files, delivered.files)))) return []
    return { files, request: requestOf(chat, at) }
  })
  // Before the first one there was no app.
  return builds.slice(builds.findLastIndex(({ files }) => Object.keys(files).length === 0) + 1)
}

/** The change that a message names, with the files from before. Null for the last one, which has a way back of its own. */
function earlierChange(chat: Chat, message: string): Change | null {
  const changes = changesOfApp(chat)
  const at = changeToUndo(
    message,
    changes.map(({ request }) => request),
  )
  return at < changes.length - 1 ? changes[at]! : null
}

/** The project is again what it was in its first language, as its message has handed it over. */
async function undoConversion(chat: Chat, job: BuildJob): Promise<boolean> {
  const { convertedFrom: id } = job
  const message = id && chat.messages.findLast(({ buildJobId20, delivered }) => buildJobId20 === id && delivered)
  if (!message) return false
  await teardownHosted116(chat, job)
  chat.buildJob = jobOf(id, job.projectName ?? '', message.delivered!)
  await deliverBuild(chat, chat.buildJob, { said: builderSays(chat)('undone') })
  return true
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

/** Nothing was there before the first build. The Library keeps it, but for a temporary chat only the chat itself can. */
export async function takeAway(chat: Chat, job: BuildJob, files?: ByPath<string>): Promise<void> {
  Object.assign(job, { status: 'idle' } satisfies BuildJob)
  const { waiting } = await teardownHosted116(chat, job)
  const words = builderSays(chat)
  const isOnline = waiting.length > 0
  if (isTemporary(chat)) {
    if (files) job.undo20 = jobUndoRecord(files, {})
    const label = words('stage.bringBack')
    const more = createOptions104([{ label, text: label, order: { intent: 'undo' } }])
    await postAssistant20(chat, words('stage.goneHere'), { ofBuild: true, options104: more.options104 })
    return
  }
  await postAssistant20(chat, words('stage.gone', { name: literal(job.projectName ?? ''), isOnline }))
}
