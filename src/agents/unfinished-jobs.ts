import { r6OutboxFor20 } from '#agents/builds-in-step'
import { createSubagentJobs, type JobEnd, type SubagentJob } from '#agents/runtime/jobs'
import type { OutboxRow } from '#agents/runtime/outbox'
import { isBuilding } from '#builder/job/lock'
import { appendChatMessage20 } from '#chats/message'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { holdWork, runsElsewhere } from '#core/tabs'
import { isOfTemporary } from '#core/temporary'
import { wholeChat } from '#core/whole-chats'
import { cut, textOf } from '#rules/text'

declare module '#core/records' {
  interface Message {
    /** The report that it delivers. */
    outboxId20?: string
  }
}

const mostJobs = 100
const longestReport = 2000

/** Those that run in this page. Each gives the other tabs a sign of life until its end. */
const running = new Map<string, () => void>()

const jobs = () => state.r6SubagentJobs20 as SubagentJob[]

/**
 * Puts on record what runs apart from the user's turns, so that a restart can tell what never finished. A temporary chat
 * leaves nothing behind, this neither.
 */
export function r6StartSubJob20(type: 'build' | 'subagent', title: string, metadata: object): SubagentJob {
  const job = createSubagentJobs().start({ type, title, metadata })
  job.notificationId = `outbox-${job.id}`
  if (isOfTemporary(textOf(job.metadata.chatId))) return job
  state.r6SubagentJobs20 = [...jobs(), job].slice(-mostJobs)
  running.set(job.id, holdWork(job.id))
  save()
  return job
}

/** Null for a record that nobody knows, and for what is no end. */
export function r6SettleSubJob20(id: string, end: JobEnd): SubagentJob | null {
  const list = createSubagentJobs()
  list.fromJSON(jobs())
  const job = list.settle(id, end)
  // Its record may have made room for newer ones.
  if (job || !list.get(id)) {
    running.get(id)?.()
    running.delete(id)
  }
  if (job) save()
  return job
}

/** Whether another window runs the build of this chat. When it does, `then` runs once it has stopped. */
export async function isBuiltElsewhere({ id }: Chat, then: () => unknown): Promise<boolean> {
  const record = jobs().findLast(
    ({ type, state, metadata }) => type === 'build' && state === 'running' && metadata?.chatId === id,
  )
  return record !== undefined && runsElsewhere(record.id, then)
}

/** Posts the reports that were written down when the page closed. Answers how many. */
export async function r6RecoverOutbox20(): Promise<number> {
  const outbox = r6OutboxFor20()
  let recovered = 0
  for (const row of outbox.pending()) {
    const { ok } = await outbox.deliver(row, () => post(row))
    if (ok) recovered += 1
  }
  if (recovered > 0) save()
  return recovered
}

async function post({ id, notification }: OutboxRow): Promise<void> {
  const chat = await wholeChat(textOf(notification?.to))
  if (!chat) throw new Error('no-chat')
  const content = cut(textOf(notification?.text), longestReport)
  if (!content || chat.messages.some(({ outboxId20 }) => outboxId20 === id)) return
  tell(chat, content, { outboxId20: id })
}

function tell(chat: Chat, content: string, more: { outboxId20?: string } = {}): void {
  appendChatMessage20(chat, { role: 'assistant', content, ts: Date.now(), ...more }, 'app')
  chat.updated = Date.now()
  save(chat)
}

export interface Survivors {
  noticed: number
  /** Builds, which are taken up again by themselves. */
  skipped: number
  settled: number
  /** Their chats are gone. */
  silent: number
}

/** Says once, in its chat, what the closed app has left unfinished. */
export async function checkSurvivingSubagentJobs132(): Promise<Survivors> {
  const found: Survivors = { noticed: 0, skipped: 0, settled: 0, silent: 0 }
  for (const job of [...jobs()]) await guard('Settling what broke off', () => settleFormer(job, found), undefined)
  return found
}

async function settleFormer(job: SubagentJob, found: Survivors): Promise<void> {
  if (!job?.id || job.state !== 'running' || running.has(job.id)) return
  if (await runsElsewhere(job.id, checkSurvivingSubagentJobs132)) return
  const chatId = textOf(job.metadata?.chatId)
  const build = job.type === 'build' ? state.chats[chatId]?.buildJob : null
  // It was taken up again by itself, or has been finished since: nobody has to do anything about it.
  if (build && (build.status === 'done' || isBuilding(state.chats[chatId]!))) {
    r6SettleSubJob20(job.id, 'cancelled')
    found.settled += 1
    return
  }
  const { status = '', cutOff } = state.chats[chatId]?.buildJob ?? {}
  if (cutOff || ['building', 'planning', 'verifying'].includes(status)) {
    found.skipped += 1
    return
  }
  const chat = await wholeChat(chatId)
  // It may have been settled while this waited, by another look at the same records.
  if (jobs().find(({ id }) => id === job.id)?.state !== 'running') return
  r6SettleSubJob20(job.id, 'cancelled')
  found.settled += 1
  if (!chat) {
    found.silent += 1
    return
  }
  tell(chat, noticeOf(job, chat))
  found.noticed += 1
}

function noticeOf({ type, title }: SubagentJob, { buildJob }: Chat): string {
  const notice = `“${title || 'Subagent job'}” was still running when the app closed — it didn’t finish.`
  if (type !== 'build') return `${notice} It can’t resume from here — nothing was saved to continue from.`
  const canGoOn = ['paused', 'idle'].includes(buildJob?.status ?? '')
  return canGoOn ? `${notice} Say continue in this chat to pick it up.` : notice
}
