import { r6OutboxFor20 } from '#agents/builds-in-step'
import { BuildClaims } from '#agents/runtime/claims'
import type { Snapshot } from '#agents/runtime/files'
import { isUsedAsPage } from '#builder/check/programs'
import { dataOtherwise } from '#builder/delivery/data-otherwise'
import { type HostedOutcome, hasMoved, isLeftBehind, placesOf, publishHosted75 } from '#builder/delivery/hosted-page'
import { completionDetails, completionText, ledTo } from '#builder/delivery/message'
import { sitesOfProgram } from '#builder/delivery/page-reach'
import { addSettingsExample } from '#builder/delivery/settings-example'
import { hostedEntry75 } from '#builder/delivery/single-page'
import { storyOf } from '#builder/delivery/story'
import { type Changes, changesOf, hasChanged } from '#builder/delivery/told-of-result'
import { snapshotVersion116 } from '#builder/delivery/versions'
import { buildZipBlob, buildZipName, type DeliveredFiles } from '#builder/delivery/zip'
import { bringPlacesUp } from '#builder/finished/same-app'
import { scopeGate98 } from '#builder/finished/which-files'
import { clearBuildFailure75 } from '#builder/job/failures'
import type { BuildJob } from '#builder/job/job-record'
import { jobEvent20 } from '#builder/job/job-status'
import { drainBuildQueue144 } from '#builder/plan/start-next-build'
import { builderSays } from '#builder/says'
import { type Answer, appendChatMessage20 } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { trackBlob } from '#files/blobs'
import { notify20 } from '#kit/notices'
import { printOfApp, type ShelfRecord, shelfPush } from '#rules/builds/build-shelf'
import { nameInTitle } from '#rules/builds/names'
import { jobUndoRecord, undoStep } from '#rules/builds/undo-records'
import { announceResult150 } from '#schedule/announce'

/** The latest finish of each chat. Whoever gives its build a new order waits for it. */
export const completionChain31: Map<string, Promise<void>> = new Map()

/** Hands a finished build over, and tells the user of it, once. Never fails, and never runs twice at once in a chat. */
export function postBuildCompletion(chat: Chat, job: BuildJob): Promise<void> {
  const before = completionChain31.get(chat?.id)
  const finish = async () => {
    await before
    await guard('Finishing a build', () => postBuildCompletion31Inner(chat, job), undefined)
  }
  const tail = finish()
  completionChain31.set(chat?.id, tail)
  return tail
}

export async function postBuildCompletion31Inner(chat: Chat, job: BuildJob): Promise<void> {
  if (!chat || !job || job.completionPosted) return
  if (job.gateRequired20 && job.ready75?.pass !== true) return
  job.finishedAt = Date.now()
  BuildClaims.clear(`build-${chat.id}`, 'done').catch(() => undefined)
  clearBuildFailure75(job)
  scopeGate98(job)
  guard('Keeping a version of a build', () => snapshotVersion116(chat, job, 'completion'), null)
  guard('Listing the settings of a project', () => addSettingsExample(chat, job), undefined)
  job.projectName ||= nameInTitle(job.files?.[hostedEntry75(job) ?? ''] ?? '')
  const { iterateRequest: request = '', preIterate99: before } = job
  const changes = request && before ? changesOf(before, job.files ?? {}) : null
  guard('Folding the card of a build', () => late.cardSetOpen20?.(chat, false), undefined)
  const message = await deliverBuild(chat, job, { request, changes }, () => {
    const isUnchanged = !hasChanged(changesOf(job.undoBefore20 ?? {}, job.files ?? {}))
    // A change that came to nothing is none to take back.
    if (!isUnchanged) job.undo20 = undoStep(jobUndoRecord(job.undoBefore20, job.files), job.undo20)
    job.cameToNothing = isUnchanged
    for (const name of ['undoBefore20', 'preIterate99', 'iterateBackup'] as const) delete job[name]
    Object.assign(job, { iterateRequest: '', works: [], modelCalls: 0 } satisfies BuildJob)
    jobEvent20(job, 'finish', 'Finished')
  })
  if (message) spread(chat, job, message)
}

interface Delivered {
  /** What has been done, where it was no run of the build. */
  said?: string
  request?: string
  changes?: Changes | null
}

/**
 * Brings all copies of a project up to what it is now, and tells the user: its page online, the shelf, and a message with
 * its files. Null where the chat has gone on to another build meanwhile. What `settle` notes in the job is saved with it,
 * or a reload could bring the message twice.
 */
export async function deliverBuild(
  chat: Chat,
  job: BuildJob,
  { said = '', request = '', changes = null }: Delivered,
  settle?: () => void,
): Promise<Message | null> {
  const isWanted = () => state.chats[chat.id]?.buildJob === job
  const hosted =
    isTemporary(chat) || job.keptOffline
      ? null
      : await guard('Publishing a build', () => publishHosted75(chat, job), job.hosted75 ?? null)
  if (!isUsedAsPage(job)) job.barred = sitesOfProgram(chat, job)
  const zipName = buildZipName(chat, job)
  const [handed, otherwise] = await Promise.all([handedOver(job, zipName), dataOtherwise(chat, job)])
  if (!isWanted()) return null
  const facts = { chat, job, said, request, changes, hosted, otherwise }
  const details = completionDetails(facts)
  const message: Answer = {
    content: completionText(facts),
    details: { title: builderSays(chat)('result.details'), text: details },
    ...(!said && storyOf(chat, job, 'done', details)),
    ts: Date.now(),
    ...handed,
    ...(!said && job.r6TurnStart20 && { buildUndo131: { start: job.r6TurnStart20 as Snapshot, at: Date.now() } }),
    role: 'assistant',
  }
  post(chat, job, message)
  putOnShelf(chat, job, hosted, zipName)
  job.completionPosted = true
  settle?.()
  save(chat)
  await guard('Bringing an app up to date in other chats', () => bringPlacesUp(chat, job), undefined)
  return message
}

/** What a message carries that hands a project to the user. */
export async function handedOver(job: BuildJob, zipName: string): Promise<Partial<Message>> {
  const zip = await buildZipBlob(job)
  return {
    buildDone: true,
    buildJobId20: job.jobId20 ?? '',
    zipName,
    delivered: deliveredOf(job),
    ...(isUsedAsPage(job) && { isPage: true }),
    ...(zip && { zipBlobUrl: trackBlob(URL.createObjectURL(zip), zip), zipSize: zip.size }),
  }
}

const deliveredOf = ({ files, binaryFiles116: binary, finishedAt, zipBase: base }: BuildJob): DeliveredFiles => ({
  files: { ...files },
  ...(binary && { binary: { ...binary } }),
  ...(base && { base }),
  at: finishedAt || Date.now(),
})

/** The same for what the user has changed by hand: nothing is told but what has become of the page online. */
export async function keepBuildUp(chat: Chat, job: BuildJob): Promise<void> {
  const message = chat.messages.findLast(({ buildDone }) => buildDone)
  if (!message || !job.completionPosted) return
  message.delivered = deliveredOf(job)
  save(chat)
  const hosted = job.hosted75 && (await publishHosted75(chat, job))
  if (hasMoved(hosted)) {
    message.content = ledTo(chat, message.content, hosted?.workerUrl || hosted?.nodeUrl || '')
    await postAssistant20(chat, builderSays(chat)('result.moved'))
  }
  if (isLeftBehind(hosted)) notify20('action', builderSays(chat)('result.oldOnline'))
  putOnShelf(chat, job, job.hosted75 ?? null, message.zipName ?? '')
  save(chat)
  await bringPlacesUp(chat, job)
}

/** The user has read these names, and lets the app use them online. */
export async function letPageReach(chat: Chat, sites: readonly string[]): Promise<void> {
  const { buildJob: job } = chat
  if (!job) return
  Object.assign(job, { mayReach: [...new Set([...sites, ...(job.mayReach ?? [])])], barred: [] } satisfies BuildJob)
  save(chat)
  await keepBuildUp(chat, job)
}

/** The report is written down before it is delivered, and the message carries its id: neither is lost, neither comes twice. */
function post(chat: Chat, job: BuildJob, message: Answer): void {
  const outbox = guard('Opening the reports', r6OutboxFor20, null)
  const notification = { to: chat.id, kind: 'build-complete', text: firstLine(message) }
  const note = () => (isTemporary(chat) ? null : outbox?.record(job.jobId20 || chat.id, notification))
  const row = guard('Noting a report', note, null)
  if (row) message.outboxId20 = row.id
  const append = () => {
    if (chat.messages.includes(message)) return
    appendChatMessage20(chat, message, 'app')
    chat.updated = Date.now()
  }
  if (row) void outbox?.deliver(row, append)
  append()
}

const firstLine = ({ content }: Message) => content.split('\n', 1)[0]!

/** Of a temporary chat nothing is left, here or online. */
function putOnShelf(chat: Chat, job: BuildJob, hosted: HostedOutcome | null, zipName: string, at = Date.now()): void {
  if (isTemporary(chat)) return
  shelfPush(state.jobShelf20, shelfRecord(chat, job, hosted, zipName), at)
}

/** Chats come from other devices and from the server, and the shelf doesn't: there their builds stand on it again. */
export function fillShelf(): void {
  const known = new Set(state.jobShelf20.map(({ id }) => id))
  const missing = Object.values(state.chats).filter(({ buildJob: job }) => {
    const isDelivered = job?.status === 'done' && job.completionPosted && !job.hiddenFromChat20
    return isDelivered && job.jobId20 && !known.has(job.jobId20) && hasFiles(job)
  })
  for (const chat of missing.sort((one, other) => one.updated - other.updated)) {
    const job = chat.buildJob!
    putOnShelf(chat, job, job.hosted75 ?? null, buildZipName(chat, job), job.finishedAt || chat.updated)
  }
  if (missing.length > 0) save()
}

const hasFiles = ({ files = {} }: BuildJob) => Object.keys(files).length > 0

const mostOnShelf = 65_536

function shelfRecord(chat: Chat, job: BuildJob, hosted: HostedOutcome | null, zipName: string): Partial<ShelfRecord> {
  const { files = {}, manifest = [], binaryFiles116 = null, versions116 = [] } = job
  const size = Object.values(files).reduce((sum, text) => sum + text.length, 0)
  const former = state.jobShelf20.find(({ id }) => id && id === job.jobId20)
  return {
    id: job.jobId20 || null,
    name: job.projectName || zipName.replace(/\.zip$/i, ''),
    files: manifest.map(({ path }) => path),
    zipName,
    fileBodies: size <= mostOnShelf ? { ...files } : null,
    print: printOfApp(files),
    binaryFiles116,
    versions116: versions116.length,
    chatId: chat.id,
    ...placesOf(hosted, former),
    keptOffline: job.keptOffline,
    mayReach: job.mayReach,
  }
}

/** What others do about a finished build. The user has it already, so nothing waits for any of this. */
function spread(chat: Chat, job: BuildJob, message: Message): void {
  const subject = job.projectName || message.zipName || 'Build'
  const said = firstLine(message)
  const settled = { job, outcome: 'done', chatId: chat.id }
  const steps: [string, () => unknown][] = [
    ['Announcing a build', () => chat.id !== state.currentChatId && announceResult150(chat.id, 'success')],
    ['Telling of a build aloud', () => late.speakDeliveryText117?.(said)],
    ['Telling listeners of a build', () => late.r6HooksFor20?.().trigger('session', 'settled', settled)],
    ['Running what the user wants after a build', () => late.runHooks147?.('build.finished', chat.id, subject, said)],
    ['Suggesting what to do with a build', () => late.maybeSuggest?.(chat, '', message)],
  ]
  for (const [name, step] of steps) void guard(name, async () => void (await step()), undefined)
  // The run that has called this still holds the chat's build.
  setTimeout(() => void drainBuildQueue144())
}
