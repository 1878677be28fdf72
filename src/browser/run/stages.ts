import { stopInOwnChrome } from '#browser/chrome/tabs-in-use'
import { isErrand } from '#browser/errands'
import { idlePageOf, isInUse } from '#browser/live/session'
import { isKeptFromRunning } from '#browser/permissions'
import { lvAct102 } from '#browser/run/act'
import { mayFollow } from '#browser/run/as-user'
import { answerHeld } from '#browser/run/ask-before-sending'
import { showChat } from '#browser/run/ask-for-leave'
import { isFull, tellBudget, waitForPlace } from '#browser/run/budget'
import { doSteps } from '#browser/run/do-steps'
import { keepToPages } from '#browser/run/ending'
import { noteFiles, passOverFiles } from '#browser/run/files'
import { hearPresses } from '#browser/run/hear-presses'
import { watchOrder } from '#browser/run/look-again'
import { beginJob, type Job } from '#browser/run/one-run'
import { openPageFor } from '#browser/run/page-for-task'
import { wholeInstruction } from '#browser/run/planner'
import { giveVerdict } from '#browser/run/verdict'
import { untilTaken } from '#browser/run/what-has-left'
import { getSession } from '#browser/sessions'
import { lvPlanGoals5 } from '#browser/task/checklist'
import { endCodeWait } from '#browser/task/codes'
import { goalFor } from '#browser/task/further-wishes'
import { lvCloseTaskSession14 } from '#browser/task/keep-page-open'
import { isLive } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { lvReportResult14 } from '#browser/task/report'
import { lvRt5 } from '#browser/task/runs'
import { chatOf, handTo, keepPicture, lvStatusFinish30, lvTaskSave5, type Run } from '#browser/task/task-record'
import { lastTaken } from '#browser/task/what-was-sent'
import { tellWaiting } from '#browser/tasks-told'
import { isPrivateTalk } from '#chats/private-talk'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { tellingOf } from '#rules/language/languages'
import { lvHost102 } from '#rules/pages/browser-address'
import { isNobody } from '#rules/pages/browser-profiles'
import { cut, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'

/** Each says why the run ends there, or nothing when it goes on. */
type Stage = (job: Job) => Promise<Ending | null>

export interface Ending {
  failReason?: string
  line?: string
  /** For the chat, where some of it was done. */
  why?: string
}

const stages: Stage[] = [enter, beginPlan, openPage, endPlan, doSteps, tellWall]

export async function lvRunTask5(message: Message, run: Run): Promise<void> {
  const chat = chatOf(message)
  if (!chat || !message.lvTask) return
  const job = beginJob(message, chat, run)
  let ending: Ending | null = null
  for (const stage of stages) {
    ending = await stage(job)
    if (run.stopped || ending) break
  }
  // Some pages send only after a while, and what they say until then isn't true yet.
  if (!run.stopped) await answerHeld(job)
  await untilTaken(job)
  // A model that gives no plan gives no answer either.
  if (!run.stopped && ending?.failReason !== 'no plan') await hearPresses(job)
  keepToPages(job)
  await job.readingInside
  if (!run.stopped) await close(job, ending)
  // Whoever has stopped it has said so, be it in another tab.
  else if (lvRt5.get(message) === run) lvRt5.delete(message)
}

async function close(job: Job, ending: Ending | null): Promise<void> {
  const { message, task } = job
  if (ending?.failReason) {
    const isPartly = lastTaken(task) !== undefined
    Object.assign(task, { status: isPartly ? 'partly' : 'failed', failReason: ending.failReason })
    if (isPartly && ending.why) task.invalidCompletionReason14 = ending.why
    if (ending.line) lvLine5(message, ending.line)
  } else lvLine5(message, giveVerdict(message))
  lvRt5.delete(message)
  delete task.filled
  delete task.unclear
  task.wallKind77 = ''
  task.endedAt14 = Date.now()
  lvStatusFinish30(task)
  keepPicture(message)
  lvTaskSave5(message)
  endCodeWait(message)
  await lvReportResult14(message)
  // That is where it was told how it ended.
  showChat(message)
  lvCloseTaskSession14(message)
  // From now on nobody reads what the page there wants to send.
  if (task.mcMode19 && !isInUse(task.sessionId!, message)) await stopInOwnChrome(task, false)
  void guard('Looking at a page once more', () => watchOrder(job), undefined)
}

async function enter({ task }: Job): Promise<Ending | null> {
  if (!isKeptFromRunning(task)) return null
  const line = 'Background sync is off for the browser, so this scheduled run did not open a browser.'
  return { failReason: 'background-sync-off', line }
}

async function openPage(job: Job): Promise<Ending | null> {
  const { message, chat, task, run } = job
  if (!(await mayFollow(job))) return { failReason: 'declined' }
  const kept = idlePageOf(chat.id, message)
  const wasAt = lvHost102(kept?.url ?? '')
  if (kept) await passOverFiles(kept.sessionId)
  const spent = task.browserChoice19 === 'mychrome' || kept || isLive(task) ? '' : await tellBudget(message)
  if (spent) return { failReason: 'browser budget spent', line: spent }
  let why = await openPageFor(message, chat)
  if (why && !run.stopped && (await waitForPlace(message, run, why))) why = await openPageFor(message, chat)
  if (run.stopped) return null
  if (isFull(why)) task.othersWaiting = tellWaiting(chat, tellingOf('', chat.messages))
  if (why) return { failReason: task.mcFailed19 ? 'mychrome' : 'no session', line: `Couldn't finish: ${why}` }
  const host = lvHost102(getSession(task.sessionId ?? '')?.url ?? '') || task.host
  const isFromBefore =
    wasAt === host && chat.messages.some((other) => other !== message && other.lvTask?.sessionId === task.sessionId)
  lvLine5(
    message,
    isFromBefore && !isNobody(task.profile77)
      ? `Continuing in the same browser on ${host} - still open from before, with its sign-in and place kept.`
      : task.mcMode19
        ? 'Browser open in your Chrome — working on your instruction there.'
        : 'Browser open — working on your instruction. Watch it with Open browser.',
  )
  // Told once, also when it goes on after a reload.
  if (task.mcMode19 && !task.lines?.includes(inOwnChrome)) {
    lvLine5(message, locked)
    lvLine5(message, inOwnChrome)
  }
  const sites = [...new Set(task.urls170?.map(lvHost102))]
  if (sites.length > 1) lvLine5(message, `Opening ${sites.length} sites for this task: ${sites.join(', ')}.`)
  noteFiles(message)
  // A slow model plans for half a minute, and what a page of the user's does by itself waits from now on.
  if (!isNobody(task.profile77))
    await lvAct102(task, { action: 'waitready', timeoutMs: 500 }, { signal: run.stop.signal }).catch(() => undefined)
  return null
}

const locked =
  "This tab is locked to the task while I drive it — if you click or type in it, I'll pause and hand it back to you."
const inOwnChrome =
  'This runs in your Chrome — if you close it or your computer sleeps, the task stops here. Say "finish in the cloud" and I\'ll move it there.'

/** A model on the user's own machine takes its time. */
const planningMs = PATIENCE.page.answer

/** Who goes there is decided later: until then the page is nobody's, or one that the user has opened. */
async function beginPlan(job: Job): Promise<Ending | null> {
  job.planning = makeGoals(job)
  return null
}

async function endPlan({ planning }: Job): Promise<Ending | null> {
  await planning
  return null
}

async function makeGoals({ message, chat, task, run }: Job): Promise<void> {
  if (task.goals?.length) return
  lvLine5(message, 'Planning the steps…')
  const { url = '', host = '', startPage143 = false } = task
  const limits = { timeoutMs: planningMs, purpose: 'browser-plan', stop: run.stop.signal }
  const ask = async (prompt: string, system: string) =>
    run.stopped ? null : late.auxCall79?.(prompt, system, { ...limits, isPrivate: isPrivateTalk(chat) })
  const goals = await lvPlanGoals5(wholeInstruction(task, chat), url, host, startPage143, ask)
  if (run.stopped || lvRt5.get(message) !== run) return
  // What the user has added meanwhile is none of the plan.
  task.goals = [...goals, ...(task.instructions145 ?? []).map(({ text }) => goalFor(text))]
  if (goals.overflow?.length) {
    task.goalsOverflow76 = goals.overflow
    lvLine5(
      message,
      'That is more steps than I can track at once, so I split it — the first 10 steps are here, the rest follow when these are done.',
    )
  }
  if (goals.planFailed) {
    lvLine5(
      message,
      "I couldn't prepare the full plan just now, so I'll carry on with the instructions you've given me.",
    )
    // Then their words are all that tells of an order.
    if (isErrand(task.instruction ?? '')) task.isForUser = true
  }
  lvTaskSave5(message)
}

/** What has stood in the way to the end is the reason. */
async function tellWall({ wall, task }: Job): Promise<Ending | null> {
  return wall && !task.isSaidDone ? { failReason: 'cookies', line: `Couldn't finish: ${wall}`, why: wall } : null
}

/** For whoever has done what only the user can do: an answer, a sign-in, a turn at the wheel. */
export function goOnWith(message: Message): boolean {
  const run = lvRt5.get(message)
  const task = message.lvTask
  if (!run || run.stopped || !task) return false
  if (run.question) {
    const asked = cut(oneLine(run.question), 120)
    lvLine5(
      message,
      `Coming back doesn't approve anything — the question about “${asked}” is still waiting for your answer.`,
    )
    handTo(run, 'paused')
    lvTaskSave5(message)
    return true
  }
  run.isBack = run.owner === 'user'
  Object.assign(task, { status: 'working', wallKind77: '', canVault: false })
  run.returnedAfter ??= run.performed.length
  handTo(run, 'ai')
  lvTaskSave5(message)
  return true
}
