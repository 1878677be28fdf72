import { r6TurnDiffLine20 } from '#agents/file-changes'
import { BuildClaims } from '#agents/runtime/claims'
import type { Snapshot } from '#agents/runtime/files'
import { r6OutboxFor20 } from '#agents/runtime-services'
import { buildLog } from '#builder/activity'
import { changesOf } from '#builder/delivery/bullets'
import { type HostedOutcome, hostedLines75, publishHosted75 } from '#builder/delivery/hosted-page'
import { completionLines, handoffOf, totalOf } from '#builder/delivery/message'
import { addSettingsExample } from '#builder/delivery/settings-example'
import { snapshotVersion116 } from '#builder/delivery/versions'
import { workspaceFeed20 } from '#builder/delivery/workspace'
import { buildZipBlob, buildZipName } from '#builder/delivery/zip'
import { clearBuildFailure75, recordBuildFailure75 } from '#builder/failures'
import { FAIL_REASON20, failGroups20, jobEvent20, setJobStatus20 } from '#builder/job'
import type { BuildJob } from '#builder/job-record'
import { filesHash144, sha256Blob144 } from '#builder/prints'
import { chainNextPart75, drainBuildQueue144 } from '#builder/queue'
import { scopeGate98 } from '#builder/scope'
import { buildSpecOf } from '#builder/spec'
import { changed } from '#chats/changed'
import { appendChatMessage20 } from '#chats/message'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { trackBlob } from '#files/blobs'
import { jobUndoRecord } from '#rules/builds/build'
import { type ShelfRecord, shelfPush } from '#rules/builds/build-shelf'
import { createDelivery, type Delivery, twoPhaseCommit } from '#rules/builds/delivery'
import { boundFinish, checkFinish, finishEnvelope } from '#rules/builds/finish-report'
import { cut } from '#rules/text'

/** The latest finish of each chat. Whoever gives its build a new order waits for it. */
export const completionChain31: Map<string, Promise<void>> = new Map()

/** What was told of a job outside of its chat, once for each order. */
export const deliveryByJob20: Map<string, Delivery> = new Map()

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
  const isWanted = () => state.chats[chat.id]?.buildJob === job && !job.completionPosted
  scopeGate98(job)
  const hosted = await guard('Publishing a build', () => publishHosted75(chat, job), job.hosted75 ?? null)
  if (!isWanted()) return
  guard('Keeping a version of a build', () => snapshotVersion116(chat, job, 'completion'), null)
  const verdict = `Build finished: ${job.projectName || 'project'}`
  handOut(job, verdict)
  finishJob20(chat, job, verdict)
  workspaceFeed20(chat, job)
  guard('Listing the settings of a project', () => addSettingsExample(chat, job), undefined)
  const zipName = buildZipName(chat, job)
  const zip = await buildZipBlob(job)
  if (job.verification20) job.verification20.artifact = zip !== null
  const [zipSha144, filesSha144] = zip ? await Promise.all([sha256Blob144(zip), filesHash144(job.files)]) : []
  if (!isWanted()) return
  Object.assign(job, { zipSha144: zipSha144 ?? undefined, filesSha144: filesSha144 ?? undefined })
  const told = tell(chat, job, { hosted, zip, zipName })
  if (told) spread(chat, job, told, zipName)
}

function handOut(job: BuildJob, text: string): void {
  const isOut = guard('Handing out a build', () => deliveryForCompletion20(job, text).handOut('user').ok, false)
  if (!isOut) {
    buildLog(job, '⚠️', 'The completion notice could not be sent outside the chat — the result is still here below.')
  }
}

export const deliveryKey = ({ jobId20 }: BuildJob): string => jobId20 || 'noj'

export function deliveryForCompletion20(job: BuildJob, text: string): Delivery {
  const id = deliveryKey(job)
  const delivery = deliveryByJob20.get(id) ?? createDelivery(id, { text }, Date.now)
  deliveryByJob20.set(id, delivery)
  return delivery
}

/** Commits what was built: from then on the job has ended, and the mark that it is being built goes. */
export function finishJob20(chat: Chat, job: BuildJob, verdict: string) {
  const reason = job.failed?.length ? 'failure' : job.stopped ? 'cancelled' : 'success'
  const envelope = finishEnvelope(verdict, { childRecord: { stopReason: reason } })
  const hasFiles = Object.keys(job.files ?? {}).length > 0
  const commit = twoPhaseCommit({ jobId: job.jobId20, verdict: envelope.output }, hasFiles)
  if (commit.ok) job.finishedAt = Date.now()
  const outcome = { failure: 'failed', cancelled: 'cancelled', success: 'done' } as const
  BuildClaims.clear(`build-${chat.id}`, outcome[reason]).catch(() => undefined)
  return { envelope, commit }
}

interface Made {
  hosted: HostedOutcome | null
  zip: Blob | null
  zipName: string
}

/** The message, the record on the shelf and the word that both are there are saved together, or a reload would lose some. */
function tell(chat: Chat, job: BuildJob, { hosted, zip, zipName }: Made): Message | null {
  const isUpdate = Boolean(job.iterateRequest)
  const changes = isUpdate && job.preIterate99 ? changesOf(job.preIterate99, job.files ?? {}) : null
  const hostedLines = hostedLines75(hosted)
  noteFailures(chat, job)
  const spec = buildSpecOf(chat)
  const lines = completionLines({ job, spec, changes, hostedLines, zipName, hasZip: zip !== null })
  const shelf = shelfRecord(chat, job, hosted, zipName)
  const total = totalOf(job)
  job.handoff130 = handoffOf(job)
  job.undo20 = { ...jobUndoRecord(job.undoBefore20, job.files), ...(job.undoDiff20 && { diff20: job.undoDiff20 }) }
  delete job.preIterate99
  delete job.iterateBackup
  job.iterateRequest = ''
  if (!keepReport(job, lines)) {
    setJobStatus20(job, 'failed')
    job.completionPosted = true
    const content = 'The build finished but I could not put the summary together — the files are in the project above.'
    appendChatMessage20(chat, { role: 'assistant', content, ts: Date.now() })
    changed(chat)
    return null
  }
  const diff = changes ? null : guard('Summing up what a build has changed', () => r6TurnDiffLine20(job), null)
  if (diff) lines.push('', diff)
  guard('Folding the card of a build', () => late.cardSetOpen20?.(chat, false), undefined)
  const message: Message = { role: 'assistant', content: lines.join('\n'), ts: Date.now(), ...fieldsOf(chat, job) }
  if (zip) {
    const zipBlobUrl = trackBlob(URL.createObjectURL(zip), zip)
    Object.assign(message, { zipBlobUrl, zipName, zipSize: zip.size })
  }
  post(chat, job, message, lines[0] || 'Build finished.')
  shelfPush(state.jobShelf20 as ShelfRecord[], shelf, Date.now())
  jobEvent20(job, 'finish', `Finished — ${total} file(s) written`)
  changed(chat)
  return message
}

function noteFailures(chat: Chat, job: BuildJob): void {
  const { groups, refused } = failGroups20(job)
  if (groups.length === 0) {
    clearBuildFailure75(job)
    return
  }
  job.autoRepairPending81 = true
  const reasons = [...groups, ...refused].map(({ reason, paths }) => `${reason} — ${paths.join(', ')}`)
  recordBuildFailure75(chat, job, 'partial', reasons.join(' / '))
}

/** False when there is nothing to say, which is no way to finish. */
function keepReport(job: BuildJob, lines: readonly string[]): boolean {
  const { failed = [], manifest = [] } = job
  const report = {
    outcome: cut((lines[0] ?? '').replaceAll('**', '').trim(), 90),
    report: lines.join('\n'),
    files: manifest.slice(0, 20).map(({ path }) => path),
    needs_you: failed.length > 0 ? cut(`${failed.length} file(s) could not be written: ${firstOf(failed)}`, 70) : '',
  }
  if (!report.outcome) return false
  const bounded = checkFinish(report).ok ? null : boundFinish(report)
  job.finishRecord20 = bounded?.finish ?? report
  if (bounded && job.verification20) job.verification20.finishTruncated20 = bounded.truncated
  return true
}

const firstOf = (paths: readonly string[]) => paths.slice(0, 3).join(', ')

function fieldsOf(chat: Chat, job: BuildJob): Partial<Message> {
  const { activity = [], startedAt, finishedAt, r6TurnStart20: start, zipSha144, filesSha144 } = job
  const now = Date.now()
  const seconds = Math.round(((finishedAt || now) - (startedAt || now)) / 1000)
  const { failures20: failures = [], failed = [] } = job
  const last = failures.at(-1)
  const reason = last
    ? last.detail || FAIL_REASON20[last.code] || last.code
    : failed.length > 0
      ? `${failed.length} file(s) could not be written: ${firstOf(failed)}`
      : ''
  return {
    buildDone: true,
    buildSecs: Math.max(0, seconds),
    buildLog: activity.slice(-60).map(({ icon, text }) => ({ icon: icon || '·', text: text || '' })),
    ...(start && { buildUndo131: { start: start as Snapshot, at: now } }),
    ...(zipSha144 && { zipSha144 }),
    ...(filesSha144 && { filesSha144 }),
    delivered: {
      files: { ...job.files },
      ...(job.binaryFiles116 && { binary: { ...job.binaryFiles116 } }),
      at: finishedAt || now,
    },
    toolActivity68: {
      jobId: job.jobId20 || chat.id,
      label: 'Build',
      state: last || failed.length > 0 ? 'failed' : 'done',
      reason,
      detail: activity.slice(-8).map(({ text }) => text),
    },
  }
}

declare module '#core/records' {
  interface Message {
    /** Of the archive and of its files, for whoever wants to compare. */
    zipSha144?: string
    filesSha144?: string
  }
}

/** The report is written down before it is delivered, and the message carries its id: neither is lost, neither comes twice. */
function post(chat: Chat, job: BuildJob, message: Message, text: string): void {
  const outbox = guard('Opening the reports', r6OutboxFor20, null)
  const notification = { to: chat.id, kind: 'build-complete', text }
  const row = guard('Noting a report', () => outbox?.record(job.jobId20 || chat.id, notification), null)
  if (row) message.outboxId20 = row.id
  const append = () => {
    if (chat.messages.includes(message)) return
    appendChatMessage20(chat, message)
    chat.updated = Date.now()
  }
  if (row) void outbox?.deliver(row, append)
  append()
  job.completionPosted = true
}

const mostOnShelf = 65_536

function shelfRecord(chat: Chat, job: BuildJob, hosted: HostedOutcome | null, zipName: string): Partial<ShelfRecord> {
  const { files = {}, manifest = [], binaryFiles116 = null, versions116 = [] } = job
  const size = Object.values(files).reduce((sum, text) => sum + text.length, 0)
  return {
    id: job.jobId20 || null,
    name: job.projectName || zipName.replace(/\.zip$/i, ''),
    files: manifest.map(({ path }) => path),
    zipName,
    fileBodies: size <= mostOnShelf ? { ...files } : null,
    binaryFiles116,
    versions116: versions116.length,
    chatId: chat.id,
    workerUrl: hosted?.workerUrl || null,
    nodeUrl: hosted?.nodeUrl || null,
    hostedId: hosted?.hostedId || null,
    nodeId: hosted?.nodeId || null,
    nodeBase75: hosted?.nodeBase75 || null,
  }
}

/** What others do about a finished build. The user has it already, so nothing waits for any of this. */
function spread(chat: Chat, job: BuildJob, message: Message, zipName: string): void {
  const detail = job.activity?.at(-1)?.text ?? ''
  const subject = job.projectName || zipName || 'Build'
  const first = message.content.split('\n')[0] || 'Build finished.'
  const settled = { job, outcome: 'done', chatId: chat.id }
  const steps: [string, () => unknown][] = [
    ['Announcing a build', () => chat.id !== state.currentChatId && late.announceResult150?.(chat.id, 'success')],
    ['Telling of a build aloud', () => late.speakDeliveryText117?.(first)],
    ['Telling listeners of a build', () => late.r6HooksFor20?.().trigger('session', 'settled', settled)],
    ['Running what the user wants after a build', () => late.runHooks147?.('build.finished', chat.id, subject, detail)],
    ['Suggesting what to do with a build', () => late.maybeSuggest?.(chat, '', message)],
  ]
  for (const [name, step] of steps) void guard(name, async () => void (await step()), undefined)
  // The run that has called this still holds the chat's build.
  setTimeout(() => {
    if (chainNextPart75(chat, job)) void late.buildRunPass?.(chat.id)
    else void drainBuildQueue144()
  })
}
