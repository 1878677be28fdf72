import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { late } from '#core/late'
import { isLookedAt } from '#core/looked-at'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { save, stored } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { pickFormat149 } from '#memory/facts/whether-to-tell'
import { waitJobStatus132 } from '#relay/events'
import { jobFetch, jobPath } from '#relay/jobs'
import { neverTwice } from '#rules/never-twice'
import { listOf, recordOf } from '#rules/record'
import { cut, shorten, textOf } from '#rules/text'
import type { JobRow } from '#rules/wire/task-routes'
import { announceResult150 } from '#schedule/announce'
import { chatTitle102, quoted102, recordBg102 } from '#schedule/is-posted'
import { type PendingJob, pendingJobs } from '#schedule/pending-jobs'
import { postDelivery149, postedDelivery149 } from '#schedule/post-into-chat'
import { readJob } from '#schedule/read-relay-answers'
import { scheduleSays } from '#schedule/says'

declare module '#core/records' {
  interface Message {
    /** Tells that nothing has come of it. Whoever says "try again" wants it done once more. */
    failedJob?: FailedJob
  }
}

export interface FailedJob {
  /** On the relay, which still knows all that belongs to it. Empty when it never got there. */
  id: string
  type: string
  prompt: string
}

/** It was taken, or waits on this device until the relay can be reached, or can't be done. */
export type Submitted = { ok: true; job: JobRow } | { queued: true } | { error: true }

/** Gives work away that is to go on while the app is closed. What comes of it is posted into the chat. */
export async function submitBackgroundJob(
  type: string,
  payload: Record<string, unknown>,
  chatId: string,
): Promise<Submitted> {
  if (window.__jobsLive132 === false) return { error: true }
  const isAnchor = Boolean(payload.workerBuild144 || payload.browserTask145)
  const job: PendingJob = {
    ...{ id: newId('job_'), jobId: null, type, chatId, status: 'queued', createdAt: Date.now() },
    payload: { ...payload, chatId },
    prompt: textOf(payload.prompt || payload.question),
    ...(isAnchor && { anchor: true }),
  }
  // Before anything is sent: the page may be closed at once.
  const isKept = pendingJobs.put(job)
  const answer = await send(job)
  if (answer === 'refused') {
    pendingJobs.remove(job.id)
    return { error: true }
  }
  if (answer === 'later') return isKept ? { queued: true } : { error: true }
  return { ok: true, job: answer }
}

export async function restartJob({ id, type, prompt }: FailedJob, chatId: string): Promise<Submitted> {
  const answer = id ? await jobFetch(jobPath(id, 'result')) : null
  const payload = answer?.isFine ? recordOf(answer.body.payload) : { prompt }
  return submitBackgroundJob(type, payload, chatId)
}

/** "Later" when the relay is away or busy, or doesn't know this page yet. */
async function send(job: PendingJob): Promise<JobRow | 'refused' | 'later'> {
  const { type, payload, id } = job
  const answer = await jobFetch('/jobs', { method: 'POST', body: { type, payload, idempotency_key: id } })
  if (!answer || answer.status >= 500 || [401, 408, 429].includes(answer.status)) return 'later'
  const row = readJob(answer.body)
  if (!answer.isFine || !row?.id) return 'refused'
  const { payload: _, ...rest } = job
  // Its run may have ended meanwhile.
  if (pendingJobs.get(id)) pendingJobs.put({ ...rest, jobId: row.id, status: row.status })
  else void jobFetch(jobPath(row.id), { method: 'DELETE' })
  return row
}

/** Sends what waited here, and posts what has come of the rest. */
export const tendJobs: () => Promise<void> = neverTwice(async () => {
  for (const job of pendingJobs.all().filter(({ jobId, type }) => !jobId && type !== 'turn')) {
    if ((await send(job)) === 'refused') await reportFailedJob146(job, 'the relay refused it')
  }
  await syncCompletedJobs()
})

const keptByRelay = 7 * 24 * 3_600_000

export async function syncCompletedJobs(): Promise<void> {
  const sent = pendingJobs.all().filter(({ jobId, type, anchor }) => jobId && type !== 'turn' && !anchor)
  const [only] = sent
  if (!only) return
  // The relay answers as soon as it's over, so nobody has to ask again and again.
  if (sent.length === 1) await waitJobStatus132(only.jobId!)
  const isOver = sent.length === 1 ? () => true : await overOnes()
  for (const job of sent.filter(isOver)) await guard('Taking up a result', () => settle(job), undefined)
}

/** Of several, only those are asked for that are over, and those that the relay doesn't list any more. */
async function overOnes(): Promise<(job: PendingJob) => boolean> {
  const answer = await jobFetch('/jobs?since=0&limit=200')
  if (!answer?.isFine) return () => false
  const open = listOf(answer.body.jobs).map(recordOf)
  const isOpen = ({ status }: Record<string, unknown>) => status === 'submitted' || status === 'running'
  return ({ jobId }) => !open.some((row) => row.id === jobId && isOpen(row))
}

async function settle(job: PendingJob): Promise<void> {
  const answer = await jobFetch(`${jobPath(job.jobId!, 'result')}${isLookedAt() ? '?seen=1' : ''}`)
  const { status, result, error } = answer?.body ?? {}
  if (answer?.status === 404) await reportFailedJob146(job, 'the server no longer knows of it')
  else if (!answer?.isFine) {
    // By then the relay has thrown the result away.
    if ((job.createdAt ?? 0) < Date.now() - keptByRelay) await reportFailedJob146(job, 'expired')
  } else if (status === 'failed' || status === 'expired') await reportFailedJob146(job, textOf(error) || status)
  else if (typeof result === 'string' && result) await insertJobResult(job, result)
}

/** Also for what is no longer wanted. The relay needn't keep what it says any longer. */
export function giveUp({ id, jobId, nodeBase }: PendingJob): void {
  pendingJobs.remove(id)
  if (jobId) void jobFetch(jobPath(jobId), { method: 'DELETE', ...(nodeBase && { base: nodeBase }) })
}

const messageIdOf = ({ id }: PendingJob) => `result-${id}`

async function insertJobResult(job: PendingJob, result: string): Promise<void> {
  const chat = await wholeChat(job.chatId)
  if (!chat) return giveUp(job)
  const { prompt = '' } = job
  await readyToSay(chat)
  const says = scheduleSays(chat)
  const title = says('job.result', { what: prompt && shorten(prompt, 121) })
  const isBlank = !result.trim()
  const text = isBlank ? says('job.blank') : result
  const format = pickFormat149({ kind: 'job-result', body: text })
  // A letter has its title above it.
  const body = format === 'letter' ? text : `${title}\n\n${text}`
  if (!(await isPosted(chat, { title, body, format, quotes: true, asked: prompt }, messageIdOf(job)))) return
  if (isBlank) markFailed(chat, job)
  else giveUp(job)
  announceResult150(chat.id, isBlank ? 'empty' : 'success')
  const what = quoted102(prompt) || 'the work you sent while away'
  recordBg102('background-job', `Finished ${what} — the result is in "${chatTitle102(chat)}"`, chat.id)
}

/** Once, whatever ends the page in between. */
async function isPosted(chat: Chat, delivery: Parameters<typeof postDelivery149>[1], id: string): Promise<boolean> {
  const isThere = () => chat.messages.some(({ id20 }) => id20 === id)
  if (!isThere() && !(await postDelivery149(chat, delivery, id)) && !postedDelivery149(chat, delivery.body))
    return false
  return stored(chat)
}

/** The relay keeps it for a while, should it be tried again. */
function markFailed(chat: Chat, job: PendingJob): void {
  const message = chat.messages.findLast(({ id20 }) => id20 === messageIdOf(job))
  const { jobId, type = 'research', prompt = '' } = job
  if (message) message.failedJob = { id: jobId ?? '', type, prompt }
  save(chat)
  pendingJobs.remove(job.id)
}

/** Says in the chat that nothing comes, and why. */
export async function reportFailedJob146(job: PendingJob, reason: string): Promise<void> {
  const chat = await wholeChat(job.chatId)
  if (!chat) return giveUp(job)
  const why = cut(reason, 200)
  const about = cut(job.prompt ?? '', 120)
  await readyToSay(chat)
  const says = scheduleSays(chat)
  const body = says('job.failed', { why, what: about })
  const delivery = { title: says('job.failedTitle'), body, format: 'text' } as const
  if (!(await isPosted(chat, delivery, messageIdOf(job)))) return
  markFailed(chat, job)
  announceResult150(chat.id, 'failure')
  recordBg102('background-job', `The background job failed${about && ` for "${about}"`}${why && ` (${why})`}`, chat.id)
  const detail = `The background job failed${why && ` (${why})`}`
  const tell = async () => late.runHooks147?.('job.failed', chat.id, about || 'Background job', detail)
  await guard('Running what follows a failed job', tell, undefined)
}

/** The build has ended, however it did. */
export async function markBuildJobDone144(jobId: string): Promise<boolean> {
  if (!jobId) return false
  end((job) => job.jobId === jobId)
  return true
}

/** A task that was begun without a connection has no id on the relay yet, so its words tell which it is. */
export async function markBrowserJobDone145(jobId: string, chatId = '', prompt = ''): Promise<boolean> {
  const isMeant = (job: PendingJob) =>
    (jobId && job.jobId === jobId) ||
    (chatId && prompt && job.type === 'research' && job.anchor && job.chatId === chatId && job.prompt === prompt)
  return end(isMeant)
}

function end(isMeant: (job: PendingJob) => unknown): boolean {
  const ended = pendingJobs.all().filter(isMeant)
  for (const job of ended) giveUp(job)
  return ended.length > 0
}
