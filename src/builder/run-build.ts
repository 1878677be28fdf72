import { r6DoorbellDrain20 } from '#agents/builds-in-step'
import { BuildClaims } from '#agents/runtime/claims'
import { createStopScope, type StopScope } from '#agents/runtime/stop-scope'
import { type ChatFlow, r6StopScopes20 } from '#agents/runtime-state'
import { r6SettleSubJob20, r6StartSubJob20 } from '#agents/unfinished-jobs'
import { fingerprint120 } from '#builder/check/repair-pool'
import { transitionConversationState20 } from '#builder/conversation'
import { checkpointClear116 } from '#builder/delivery/checkpoints'
import { buildLog, buildRefresh, countCallsFor } from '#builder/job/activity'
import { finishRun } from '#builder/job/end-of-build'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { failGroups20, jobEvent20, setJobStatus20 } from '#builder/job/job-status'
import { leaveJobList, registerWorkerBuildJob144 } from '#builder/job/list-as-job'
import { isBuilding, takeBuild } from '#builder/job/lock'
import { canJobContinue20 } from '#builder/job/may-go-on'
import { r6FlowFor20 } from '#builder/job/sent-while-building'
import { stillWanted } from '#builder/job/still-wanted'
import { joinParts, takeNextPart } from '#builder/plan/builds-with-plan'
import { r6PlanLeave20 } from '#builder/plan/enter-plan-mode'
import { drainBuildQueue144 } from '#builder/plan/start-next-build'
import { builderSays } from '#builder/says'
import { writeForgotten } from '#builder/write/forgotten-files'
import { planRun, writeRun } from '#builder/write/write-all-files'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { shows } from '#core/shows'
import { state } from '#core/state'
import { save, stored } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { isInFlightJobStatus1, isTerminalJobStatus1, nextJobGen } from '#rules/builds/job-states'
import { cut, messageOf } from '#rules/text'

/** One run of a build. What belongs to it alone stands here, and nothing of it is saved. */
export interface Run {
  chat: Chat
  job: BuildJob
  /** Which run of the job it is. */
  token: number
  /** Ends what a model is doing at once. */
  stop: AbortSignal
  /** Asked after each wait. False also when the chat holds another job. */
  isWanted(): boolean
  flow: ChatFlow | null
  /** The files that were tried, by their paths. */
  tried: Set<string>
  /** Those that were written, with what stood there before. */
  written: Map<string, string | undefined>
}

const runs = new Map<string, Run>()
/** Chats whose next run waits until the one that was stopped has let go. */
const next = new Set<string>()

// Another window may have stopped it, and what a model is writing then would hold up whoever takes it up again.
shows(() => {
  for (const run of runs.values()) if (!run.isWanted()) stops.get(run)?.abort()
})

/** How often a run tries to begin while another window lets go of the build, and the milliseconds between. */
const letsGo = { tries: 10, pause: 500 }

/**
 * Works on the build of a chat until it is there, can't go on, or is stopped: plans the files where nobody has, writes
 * them, has them looked over, and hands the project over. Nobody needs to wait for it, and it never fails.
 */
export async function buildRunPass(chatId: string, tries: number = letsGo.tries): Promise<void> {
  const chat = state.chats[chatId]
  if (!chat) return
  chat.buildJob ??= emptyJob()
  const job = chat.buildJob
  if (isBuilding(chat)) {
    const other = runs.get(chatId)
    if (other && (other.job !== job || !other.isWanted())) next.add(chatId)
    return
  }
  // It may have been stopped before it began.
  if (job.stop || isInFlightJobStatus1(job.status) || !canJobContinue20(chat, job)) return
  const release = await takeBuild(chatId)
  if (!release) {
    if (tries > 1) setTimeout(() => void buildRunPass(chatId, tries - 1), letsGo.pause)
    return
  }
  r6PlanLeave20(chat)
  const run = begin(chat, job)
  const scope = arm(run)
  const listing = registerWorkerBuildJob144(chat, job)
  const record = guard('Noting a build', () => startRecord(run), null)
  try {
    await readyToSay(chat)
    let isPlanned = await planRun(run)
    while (isPlanned) {
      await writeRun(run)
      if (!run.isWanted() || !takeNextPart(job)) break
      isPlanned = await planRun(run)
    }
    if (isPlanned) {
      joinParts(job)
      await writeForgotten(run)
      await finishRun(run)
    }
  } catch (error) {
    breakOff(run, error)
  } finally {
    end(run, scope, record?.id)
    void guard('Taking a build off the list of jobs', () => listing.then(() => leaveJobList(job)), undefined)
    release()
    runs.delete(chatId)
    save(chat)
    buildRefresh(chatId)
    setTimeout(() => void goOn(run))
  }
}

function begin(chat: Chat, job: BuildJob): Run {
  if (job.status !== 'paused' && job.status !== 'incomplete' && job.status !== 'gate-blocked') {
    if (isTerminalJobStatus1(job.status)) setJobStatus20(job, 'idle')
  }
  const stop = new AbortController()
  const { startedAt = 0, finishedAt = 0 } = job
  const token = (job.runToken83 ?? 0) + 1
  Object.assign(job, {
    runToken83: token,
    runStartedAt144: Date.now(),
    // What it has taken before counts, and not how long it has waited.
    startedAt: Date.now() - (startedAt && Math.max(0, finishedAt - startedAt)),
    finishedAt: 0,
    stop: false,
    stopped: false,
    panelDismissed: false,
    notice: '',
    r6ToolCalls20: [],
  } satisfies BuildJob)
  const isCurrent = stillWanted(job, stop.signal)
  const run: Run = {
    chat,
    job,
    token,
    stop: stop.signal,
    isWanted: () => isCurrent() && state.chats[chat.id]?.buildJob === job,
    flow: guard('Listening for corrections', () => r6FlowFor20(chat.id), null),
    tried: new Set(),
    written: new Map(),
  }
  runs.set(chat.id, run)
  stops.set(run, stop)
  jobEvent20(job, 'start', 'Build started')
  countCallsFor(job)
  return run
}

const stops = new WeakMap<Run, AbortController>()

function arm(run: Run): StopScope {
  const scope = createStopScope()
  scope
    .onStop(() => {
      run.job.stop = true
      stops.get(run)?.abort()
    })
    .arm()
  r6StopScopes20.set(run.chat.id, scope)
  if (run.flow) run.flow.buildBusy = true
  return scope
}

/** So that a page that is killed leaves word of what it was doing. */
function startRecord({ chat, job }: Run) {
  const title = job.projectName || chat.title || 'build'
  if (!isTemporary(chat)) {
    const claim = { id: `build-${chat.id}`, chatId: chat.id, jobId: job.jobId20 ?? `job-${chat.id}`, title }
    void BuildClaims.write(claim).catch(() => undefined)
  }
  return r6StartSubJob20('build', `Build: ${title}`, { chatId: chat.id, jobId: job.jobId20 ?? null })
}

function breakOff({ job }: Run, error: unknown): void {
  const message = messageOf(error) || 'unknown error'
  job.lastError20 = { message: cut(message, 300), at: Date.now() }
  console.error('A build broke off.', error)
  if (isInFlightJobStatus1(job.status)) setJobStatus20(job, 'paused')
}

function end({ chat, job, token, flow }: Run, scope: StopScope, recordId: string | undefined): void {
  countCallsFor(null)
  job.current = ''
  job.finishedAt ||= Date.now()
  // From then on the record of the chat holds all of it. While the store is full, nothing else does.
  void stored(chat).then((isStored) => isStored && checkpointClear116(job.jobId20 ?? ''))
  jobEvent20(job, 'end', `Run ended — ${job.status}`)
  if (job.runToken83 === token && r6StopScopes20.get(chat.id) === scope) r6StopScopes20.delete(chat.id)
  if (recordId) guard('Settling the record of a build', () => r6SettleSubJob20(recordId, outcomeOf(job)), null)
  if (flow) flow.buildBusy = false
  setTimeout(() => r6DoorbellDrain20(chat.id))
}

function outcomeOf(job: BuildJob): 'done' | 'failed' | 'cancelled' {
  if (job.status === 'done' || job.status === 'partial') return 'done'
  return failGroups20(job).groups.length === 0 && job.status === 'paused' ? 'cancelled' : 'failed'
}

/** At most one more try follows by itself. Then the next build has its turn. */
async function goOn({ chat, job }: Run): Promise<void> {
  const isPending = job.autoRepairPending81 === true
  job.autoRepairPending81 = false
  if (next.delete(chat.id)) return buildRunPass(chat.id)
  const { status = '', autoRepairCount81: repairs = 0 } = job
  if (isPending && repairs < 1 && ['gate-blocked', 'partial', 'incomplete'].includes(status)) {
    job.autoRepairCount81 = repairs + 1
    delete job.ready75
    if (!setJobStatus20(job, 'paused')) setJobStatus20(job, 'idle')
    const untried = job.repairBudgetExhausted54?.abandoned ?? []
    job.repairFingerprint120 = Object.fromEntries(
      (job.failed ?? []).flatMap((path) => {
        const text = job.binaryFiles116?.[path] || untried.includes(path) ? undefined : job.files?.[path]
        return text === undefined ? [] : [[path, fingerprint120(text)]]
      }),
    )
    save(chat)
    return buildRunPass(chat.id)
  }
  return drainBuildQueue144()
}

/** Ends a build that can be taken up again, and nobody but the user does that. */
export function buildStop(chatId: string): void {
  const chat = state.chats[chatId]
  const job = chat?.buildJob
  if (!chat || !job) return
  next.delete(chatId)
  r6StopScopes20.get(chatId)?.trigger()
  const flow = guard('Answering a Stop', () => r6FlowFor20(chatId), null)
  flow?.interrupt.ack()
  if (job.current) buildLog(job, '■', `Interrupted while writing ${job.current}`)
  Object.assign(job, { stop: true, stopped: true, finishedAt: Date.now() } satisfies BuildJob)
  nextJobGen(job)
  if (job.status !== 'done') setJobStatus20(job, 'paused')
  if (flow?.inbox.pending().queued && job.authorised20 !== false) job.notice = builderSays(chat)('stage.waits')
  guard('Folding the card of a build', () => late.cardSetOpen20?.(chat, false), undefined)
  if (chat.conv20?.pendingTerminal20) {
    transitionConversationState20(chat, { pendingTerminal20: null })
    jobEvent20(job, 'deny', 'Terminal approval cleared by Stop')
  }
  save(chat)
  buildRefresh(chatId)
}
