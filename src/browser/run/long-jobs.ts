import { endSession } from '#browser/live/session'
import { lvBudgetSpent82 } from '#browser/run/guards'
import { type LongJob, type LongStep, longJobs, saveLongJob } from '#browser/run/long-record'
import { doStep44, ensureSession44, stepEffectCheck44 } from '#browser/run/long-steps'
import { getSession } from '#browser/sessions'
import { lvTaskRecord78 } from '#browser/task-list'
import { postAssistant20 } from '#chats/post'
import { markChatNew76 } from '#chats/unseen'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { state } from '#core/state'
import { pause } from '#relay/deadline'

export const MAX_JOB_ATTEMPTS = 20
/** The same step fails in the same way: another time changes nothing. */
const mostAlike = 3
const rest = { betweenSteps: 2000, withoutPage: 5000, untilBudget: 900_000 }

/** Those that this page drives, so that none runs twice. */
const running = new Map<string, { job: LongJob; stop: AbortController }>()

export const runningJobs = (): LongJob[] => [...running.values()].map(({ job }) => job)

/** Null when it could not begin. */
export async function startLongJob45(
  goal: string,
  steps: readonly (Partial<LongStep> | string)[],
  address: string,
  chatId: string | null,
): Promise<LongJob | null> {
  const job: LongJob = {
    ...{ id: newId('job-'), goal, url: address, chatId, status: 'running', createdAt: Date.now() },
    steps: steps.map((step) => (typeof step === 'string' ? { id: step } : { id: step.action ?? '', ...step })),
    ...{ currentStep: 0, errors: [], attempts: 0, sessionId: null },
  }
  saveLongJob(job)
  drive(job)
  return job
}

/** What was under way when the page was left. */
export function resumeLongJobs45(): void {
  for (const job of longJobs.all()) {
    if ((job.status === 'running' || job.status === 'budget_paused') && !running.has(job.id)) drive(job)
  }
}

export function stopLongJob(id: string): void {
  const found = running.get(id)
  if (!found) return
  found.stop.abort()
  close(found.job, 'failed')
}

function drive(job: LongJob): void {
  const stop = new AbortController()
  running.set(job.id, { job, stop })
  list(job, 'working')
  const run = async () => {
    await runLongJob44(job, stop.signal)
    await tell(job, endOf(job))
  }
  void guard('A long job in the browser', run, undefined)
}

function close(job: LongJob, status: 'done' | 'failed'): void {
  job.status = status
  running.delete(job.id)
  if (job.sessionId) endSession(job.sessionId)
  saveLongJob(job)
  list(job, status)
}

function endOf({ status, url, errors }: LongJob): string {
  if (status === 'done') return `Done — I opened ${url || 'the page'} and the checks passed.`
  return `I couldn't finish that — ${errors.at(-1)?.error ?? 'it stopped before the checks passed'}.`
}

/** One step after another until all are done, or nothing more helps. */
export async function runLongJob44(job: LongJob, stop: AbortSignal): Promise<void> {
  while (job.currentStep < job.steps.length && job.attempts < MAX_JOB_ATTEMPTS) {
    await untilBudget(job, stop)
    job.attempts += 1
    const step = job.steps[job.currentStep]!
    const fail = (error: string, effect?: 'unknown-effect') =>
      job.errors.push({ step: step.id, error, at: Date.now(), ...(effect && { effect }) })
    const task = await ensureSession44(job)
    stop.throwIfAborted()
    if (!task) {
      fail('could not open browser session')
      saveLongJob(job)
      await pause(rest.withoutPage, stop)
      continue
    }
    const before = getSession(task.sessionId ?? '')?.url || job.url
    const result = await doStep44(job, step, task, stop)
    stop.throwIfAborted()
    const effect = result.ok ? 'done' : await stepEffectCheck44(job, step, task, before)
    if (effect === 'done') {
      step.done = true
      job.currentStep += 1
    } else {
      const error = result.error ?? 'step failed'
      fail(error, effect === 'unknown' ? 'unknown-effect' : undefined)
      const fix = job.steps.findIndex(({ id }) => id === result.nextStep)
      if (effect === 'unknown') {
        job.currentStep += 1
        await tell(job, 'That step may already have gone through — check the page before trying it again.')
      } else if (fix >= 0) job.currentStep = fix
      else if (
        job.errors.slice(-mostAlike).filter((one) => one.step === step.id && one.error === error).length >= mostAlike
      )
        break
    }
    saveLongJob(job)
    if (job.currentStep < job.steps.length) await pause(rest.betweenSteps, stop)
  }
  const isDone = job.steps.every(({ id, done }) => done || id === 'fix')
  close(job, isDone ? 'done' : 'failed')
}

/** A pause is told once, however long it lasts. */
async function untilBudget(job: LongJob, stop: AbortSignal): Promise<void> {
  while (await lvBudgetSpent82({ sessionId: job.sessionId })) {
    if (job.status !== 'budget_paused') {
      job.status = 'budget_paused'
      saveLongJob(job)
      await tell(job, 'Browser budget is spent. Job paused, will resume after 03:00 reset.')
    }
    await pause(rest.untilBudget, stop)
  }
  job.status = 'running'
}

async function tell({ chatId }: LongJob, line: string): Promise<void> {
  const chat = state.chats[chatId ?? '']
  if (!chat) return
  await postAssistant20(chat, line)
  if (chat.id !== state.currentChatId) markChatNew76(chat.id)
}

function list({ id, url, goal }: LongJob, status: 'working' | 'done' | 'failed'): void {
  const isOver = status !== 'working'
  lvTaskRecord78({ id, url, title: goal || url, status, ...(isOver && { finishedAt: Date.now() }) })
}
