import { myChrome } from '#browser/chrome/my-chrome'
import { mcDriveAvailable143, stopInOwnChrome } from '#browser/chrome/tabs-in-use'
import { limitsNow, usedUp } from '#browser/live/budget'
import { endSession } from '#browser/live/session'
import { lvBrowserPerm107 } from '#browser/permissions'
import { type LongJob, type LongStep, longJobs, type StepResult, saveLongJob } from '#browser/run/long-record'
import { doStep44, ensureSession44, isOnceOnly, stepEffectCheck44 } from '#browser/run/long-steps'
import { type BrowserSays, browserSays } from '#browser/says'
import { getSession } from '#browser/sessions'
import { lvTaskRecord78 } from '#browser/task-history'
import { markChatNew76 } from '#chats/lists/unseen'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { nextTurn } from '#core/next-turn'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { pause } from '#relay/deadline'
import type { Limits } from '#rules/wire/live-view-routes'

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
    ...{ currentStep: 0, errors: [], attempts: 0, sessionId: null, sessionIds: [] },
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
    job.mode ??= await browserFor(job)
    await runLongJob44(job, stop.signal)
    await tell(job, (words) => endOf(job, words))
  }
  void guard('A long job in the browser', run, undefined)
}

/** The user's own Chrome has no limits, and their sign-ins: it is taken where it is linked and they agree. */
async function browserFor({ chatId }: LongJob): Promise<'mychrome' | 'cloud'> {
  myChrome.configure(state.myChromeExtId19)
  if (!mcDriveAvailable143()) return 'cloud'
  // The reply to the message comes first, and then the question.
  await nextTurn()
  const chat = state.chats[chatId ?? ''] ?? null
  await readyToSay(chat)
  const words = browserSays(chat)
  const mayUse = await lvBrowserPerm107('devices', null, chat, words('job.ownChrome'), words)
  return mayUse ? 'mychrome' : 'cloud'
}

function close(job: LongJob, status: 'done' | 'failed'): void {
  job.status = status
  running.delete(job.id)
  leavePages(job)
  saveLongJob(job)
  list(job, status)
}

/** A tab in the user's Chrome stays open, and is theirs alone again. */
function leavePages({ sessionIds }: LongJob): void {
  for (const id of sessionIds) {
    if (!id) continue
    const tabId = Number(/^mc-(\d+)$/.exec(id)?.[1] ?? -1)
    if (tabId < 0) endSession(id)
    else void guard('Leaving a tab', () => stopInOwnChrome({ sessionId: id, mcTabId19: tabId }, true), undefined)
  }
}

/** The user wants their tabs back. */
export function stopJobsInChrome(): void {
  for (const { id, mode } of runningJobs()) if (mode === 'mychrome') stopLongJob(id)
}

/** What is left to do in the user's Chrome for a chat, the latest. */
export function jobInChrome(chatId: string): LongJob | null {
  const isMeant = (job: LongJob) =>
    job.chatId === chatId && job.mode === 'mychrome' && job.status !== 'done' && job.currentStep < job.steps.length
  return [...longJobs.all(), ...runningJobs()].findLast(isMeant) ?? null
}

/** It goes on in the server's browser, at the step where it was. */
export function moveToCloud({ id }: LongJob): void {
  const job = running.get(id)?.job ?? longJobs.get(id)
  if (!job) return
  leavePages(job)
  Object.assign(job, { mode: 'cloud', sessionId: null, sessionIds: [], attempts: 0, isAway: false, status: 'running' })
  saveLongJob(job)
  if (!running.has(id)) drive(job)
}

/** For whoever has started a job from outside the page, and has something to say of it. */
export async function scheduleJobMessage(id: string, line: string): Promise<void> {
  const job = running.get(id)?.job ?? longJobs.get(id)
  if (job && line) await tell(job, () => line)
}

function endOf({ status, url, errors, steps }: LongJob, words: BrowserSays): string {
  // Without a check none has passed.
  const isChecked = steps.some(({ id }) => id === 'test')
  if (status === 'done') return words(isChecked ? 'job.checked' : 'job.opened', { page: url })
  const error = errors.findLast(({ step }) => step !== 'budget')?.error ?? 'it stopped before the checks passed'
  return words('job.failed', { why: whyIn(words, error) })
}

/** A check may have found several things. */
const whyIn = (words: BrowserSays, error: string) =>
  error
    .split('; ')
    .map((one) => words.retell('line.trouble', one).replace(/[.。]$/, ''))
    .join('; ')

/** One step after another until all are done, or nothing more helps. */
export async function runLongJob44(job: LongJob, stop: AbortSignal): Promise<void> {
  skipMending(job)
  while (job.currentStep < job.steps.length && job.attempts < MAX_JOB_ATTEMPTS) {
    stop.throwIfAborted()
    await untilBudget(job, stop)
    job.attempts += 1
    const step = job.steps[job.currentStep]!
    const { mode } = job
    const task = await ensureSession44(job, step.session === 1 ? 1 : 0)
    stop.throwIfAborted()
    // Meanwhile the user may have moved it to another browser.
    if (mode !== job.mode) continue
    if (!task) {
      job.errors.push({ step: step.id, error: 'could not open browser session', at: Date.now() })
      if (mode === 'mychrome') await tellAway(job)
      saveLongJob(job)
      await pause(rest.withoutPage, stop)
      continue
    }
    const before = getSession(task.sessionId ?? '')?.url || job.url
    const wasLeft = job.clicking === job.currentStep
    if (isOnceOnly(step) && !wasLeft) {
      job.clicking = job.currentStep
      saveLongJob(job)
    }
    const result = wasLeft ? leftOff : await doStep44(job, step, task, stop)
    step.result = result
    stop.throwIfAborted()
    const effect = result.ok
      ? 'done'
      : refused.has(result.code ?? '')
        ? 'not-done'
        : wasLeft
          ? 'unknown'
          : await stepEffectCheck44(job, step, task, before)
    stop.throwIfAborted()
    // Nor is it done again in another browser.
    if (effect !== 'unknown') delete job.clicking
    if (mode !== job.mode && effect !== 'done') continue
    const error = effect === 'done' ? '' : (result.error ?? 'step failed')
    const isHopeless = error ? await failed(job, step, result, effect) : succeeded(job, step)
    saveLongJob(job)
    const attempt = `${job.attempts}/${MAX_JOB_ATTEMPTS}`
    const news = (words: BrowserSays) => {
      const done = { attempt, step: words.oneOf('job.name', step.id, { name: step.id }) }
      return error ? words('job.stepFailed', { ...done, why: whyIn(words, error) }) : words('job.step', done)
    }
    await tell(job, news, true)
    if (isHopeless) break
    if (job.currentStep < job.steps.length) await pause(rest.betweenSteps, stop)
  }
  const isDone = job.steps.every(({ id, done }) => done || id === 'fix')
  close(job, isDone ? 'done' : 'failed')
}

const leftOff: StepResult = { ok: false, error: 'it was broken off in the middle' }

function succeeded(job: LongJob, step: LongStep): false {
  step.done = true
  if (job.isAway) list(job, 'working')
  job.isAway = false
  // The check that failed has the last word.
  job.currentStep = job.gaveWay ?? job.currentStep + 1
  delete job.gaveWay
  skipMending(job)
  return false
}

/** What mends is done only when a check has failed. */
function skipMending(job: LongJob): void {
  while (job.gaveWay === undefined && job.steps[job.currentStep]?.id === 'fix') job.currentStep += 1
}

/** True when nothing more helps. */
async function failed(job: LongJob, step: LongStep, result: StepResult, effect: string): Promise<boolean> {
  const { error = 'step failed', code = '', nextStep } = result
  const isUnknown = effect === 'unknown'
  job.errors.push({ step: step.id, error, at: Date.now(), ...(isUnknown && { effect: 'unknown-effect' }) })
  if (isUnknown) {
    job.currentStep += 1
    skipMending(job)
    await tell(job, (words) => words('job.unknown'))
    return false
  }
  if (awayCodes.has(code)) {
    await tellAway(job)
    return false
  }
  if (code === 'user_declined') return true
  const fix = job.steps.findIndex(({ id }) => id === nextStep)
  const alike = job.errors.filter((one) => one.step === step.id && one.error === error)
  if (alike.length >= mostAlike) return true
  if (fix >= 0 && fix !== job.currentStep) {
    job.gaveWay = job.currentStep
    job.currentStep = fix
  }
  return false
}

/** The step has never reached the user's Chrome. */
const refused = new Set(['not_connected', 'unavailable', 'extension_unavailable'])
const awayCodes = new Set([...refused, 'extension_unreachable'])

/** Once, however long it stays away. */
async function tellAway(job: LongJob): Promise<void> {
  if (job.isAway) return
  job.isAway = true
  list(job, 'interrupted')
  await tell(job, (words) => words('job.away'))
}

const spentSo = {
  actions: ({ budgetUsed77, budget }: Limits) =>
    `Browser budget spent (${budgetUsed77}/${budget?.cap ?? 1000} actions), resets 03:00`,
  seconds: ({ limits }: Limits) =>
    `Browser time spent (${Math.round(limits?.usedBrowserTimeSeconds ?? 0)}/600s), resets 03:00`,
}

/** A pause is told once, however long it lasts. The user's own Chrome has no budget. */
async function untilBudget(job: LongJob, stop: AbortSignal): Promise<void> {
  while (job.mode !== 'mychrome') {
    const limits = await limitsNow()
    const spent = limits && usedUp(limits)
    if (!spent) break
    if (job.status !== 'budget_paused') {
      job.status = 'budget_paused'
      job.errors.push({ step: 'budget', error: spentSo[spent](limits), at: Date.now() })
      saveLongJob(job)
      await tell(job, (words) => words(`job.${spent}`))
    }
    await pause(rest.untilBudget, stop)
  }
  job.status = 'running'
}

/** How far it is, is told to the user alone: a model would take it for something that was said. */
async function tell({ chatId }: LongJob, line: (words: BrowserSays) => string, isProgress = false): Promise<void> {
  const chat = state.chats[chatId ?? '']
  if (!chat) return
  await readyToSay(chat)
  await postAssistant20(chat, line(browserSays(chat)), isProgress ? { narration76: true } : {})
  if (chat.id !== state.currentChatId) markChatNew76(chat.id)
}

function list({ id, url, goal, chatId }: LongJob, status: 'working' | 'interrupted' | 'done' | 'failed'): void {
  const isOver = status !== 'working'
  const entry = { id, url, title: goal || url, status, finishedAt: isOver ? Date.now() : undefined }
  lvTaskRecord78(entry, state.chats[chatId ?? ''])
}
