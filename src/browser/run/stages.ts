import { mcTrouble } from '#browser/chrome/trouble'
import { idlePageOf } from '#browser/live/session'
import { isCutOff } from '#browser/live/worker'
import { isKeptFromRunning } from '#browser/permissions'
import { answerHeld, untilTaken } from '#browser/run/ask-before-sending'
import { isFull, tellBudget, waitForPlace } from '#browser/run/budget'
import { carryOut } from '#browser/run/carry-out'
import { giveVerdict, hearEnd, hearWhy, keepToPages } from '#browser/run/ending'
import { enterCode } from '#browser/run/enter-code'
import { lvMaybeFailover5, lvRemintChatSession76, untilConnected } from '#browser/run/failover'
import { lvDeliverDownloads76, noteFiles, passOverFiles } from '#browser/run/files'
import { lvBudgetSpent82 } from '#browser/run/never-by-itself'
import { type Job, look } from '#browser/run/one-run'
import { openPageFor } from '#browser/run/open-page'
import { planSteps, wholeInstruction } from '#browser/run/planner'
import { showChat, showQuestion } from '#browser/run/questions'
import { signInAsTold } from '#browser/run/sign-in'
import { parkBefore, pressByItself, waitForUser, yieldTo } from '#browser/run/walls'
import { getSession } from '#browser/sessions'
import { lvDetStep10 } from '#browser/task/autopilot'
import { countDone, isDone, lvPlanGoals5, tickGoals } from '#browser/task/checklist'
import { asksForCode } from '#browser/task/code-fields'
import { endCodeWait, waitForCode } from '#browser/task/codes'
import { goalFor } from '#browser/task/further-wishes'
import { lvCloseTaskSession14 } from '#browser/task/keep-page-open'
import { isLive } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { asksForSecret, lvAskUser76 } from '#browser/task/questions'
import { lvReportResult14 } from '#browser/task/report'
import { lvRt5 } from '#browser/task/runs'
import {
  chatOf,
  handTo,
  keepPicture,
  lvStatusFinish30,
  lvTaskSave5,
  type PlannedStep,
  type Run,
  type Snapshot,
  untilOurs,
} from '#browser/task/task-record'
import { lastTaken } from '#browser/task/what-was-seen'
import { tellWaiting } from '#browser/tasks-told'
import type { BrowserTask } from '#chats/browser-cards'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { pause } from '#relay/deadline'
import { lvHost102 } from '#rules/pages/browser-address'
import { cut, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'

/** Each says why the run ends there, or nothing when it goes on. */
type Stage = (job: Job) => Promise<Ending | null>

interface Ending {
  failReason?: string
  line?: string
  /** For the chat, where some of it was done. */
  why?: string
}

const stages: Stage[] = [enter, openPage, makeGoals, doSteps]

export async function lvRunTask5(message: Message, run: Run): Promise<void> {
  const chat = chatOf(message)
  if (!chat || !message.lvTask) return
  const job: Job = {
    ...{ message, chat, run, task: message.lvTask },
    ...{ note: '', answers: { yes: new Set(), no: new Set(), kinds: new Set() }, passed: new Set() },
    ...{ pressed: new Map(), recent: [] },
  }
  let ending: Ending | null = null
  for (const stage of stages) {
    ending = await stage(job)
    if (run.stopped || ending) break
  }
  // Some pages send only after a while, and what they say until then isn't true yet.
  if (!run.stopped) await answerHeld(job)
  await untilTaken(job)
  keepToPages(job)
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
}

async function enter({ task }: Job): Promise<Ending | null> {
  if (!isKeptFromRunning(task)) return null
  const line = 'Background sync is off for the browser, so this scheduled run did not open a browser.'
  return { failReason: 'background-sync-off', line }
}

async function openPage({ message, chat, task, run }: Job): Promise<Ending | null> {
  const kept = idlePageOf(chat.id, message)
  const wasAt = lvHost102(kept?.url ?? '')
  if (kept) await passOverFiles(kept.sessionId)
  const spent = task.browserChoice19 === 'mychrome' || kept || isLive(task) ? '' : await tellBudget(message)
  if (spent) return { failReason: 'browser budget spent', line: spent }
  let why = await openPageFor(message, chat)
  if (why && !run.stopped && (await waitForPlace(message, run, why))) why = await openPageFor(message, chat)
  if (run.stopped) return null
  if (isFull(why)) task.othersWaiting = tellWaiting(chat, task.instruction ?? '')
  if (why) return { failReason: task.mcFailed19 ? 'mychrome' : 'no session', line: `Couldn't finish: ${why}` }
  const host = lvHost102(getSession(task.sessionId ?? '')?.url ?? '') || task.host
  const isFromBefore =
    wasAt === host && chat.messages.some((other) => other !== message && other.lvTask?.sessionId === task.sessionId)
  lvLine5(
    message,
    isFromBefore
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
  return null
}

const locked =
  "This tab is locked to the task while I drive it — if you click or type in it, I'll pause and hand it back to you."
const inOwnChrome =
  'This runs in your Chrome — if you close it or your computer sleeps, the task stops here. Say "finish in the cloud" and I\'ll move it there.'

/** A model on the user's own machine takes its time. */
const planningMs = PATIENCE.page.answer

async function makeGoals({ message, chat, task, run }: Job): Promise<Ending | null> {
  if (task.goals?.length) return null
  lvLine5(message, 'Planning the steps…')
  const { url = '', host = '', startPage143 = false } = task
  const goals = await lvPlanGoals5(wholeInstruction(task, chat), url, host, startPage143, async (prompt, system) =>
    run.stopped ? null : late.auxCall79?.(prompt, system, planningMs, undefined, 'browser-plan', run.stop.signal),
  )
  if (run.stopped) return null
  // What the user has added meanwhile is none of the plan.
  task.goals = [...goals, ...(task.instructions145 ?? []).map(({ text }) => goalFor(text))]
  if (goals.overflow?.length) {
    task.goalsOverflow76 = goals.overflow
    lvLine5(
      message,
      'That is more steps than I can track at once, so I split it — the first 10 steps are here, the rest follow when these are done.',
    )
  }
  if (goals.planFailed)
    lvLine5(
      message,
      "I couldn't prepare the full plan just now, so I'll carry on with the instructions you've given me.",
    )
  lvTaskSave5(message)
  return null
}

const most = { plans: 14, failures: 5, silences: 2, questions: 3, misses: 3 }
const betweenLooks = 1000

async function doSteps(job: Job): Promise<Ending | null> {
  const { message, task, run } = job
  let plans = 0
  let failures = 0
  let silences = 0
  let questions = 0
  let misses = 0
  let hasDoubted = false
  let hasTalked = false
  while (plans < most.plans && failures < most.failures) {
    await untilOurs(run)
    if (run.stopped) return null
    const spent = await lvBudgetSpent82(task)
    if (spent) return { failReason: 'browser budget spent', line: `Couldn't finish: ${spent}` }
    const page = await look(job)
    if (run.stopped || job.isOver) return null
    if (!page) {
      const own = task.mcMode19 ? mcTrouble(job.trouble) : null
      if (own?.isPassing && misses < most.misses) {
        misses += 1
        await pause(betweenLooks, run.stop.signal).catch(() => undefined)
        continue
      }
      if (own?.ending) return { failReason: own.ending, line: own.ending }
      if (own?.wall) {
        waitForUser(job, own.wall, own.line)
        continue
      }
      if (!(await reopen(job))) return { failReason: 'no session', line: "Couldn't finish: the page is gone." }
      failures += 1
      continue
    }
    misses = 0
    if (yieldTo(job, page)) continue
    if (await enterCode(job, page)) continue
    if (await signInAsTold(job, page)) continue
    if (run.stopped) return null
    if (parkBefore(job, page)) continue
    const files = await lvDeliverDownloads76(task, message, run).catch(() => '')
    if (run.stopped) return null
    if (files) job.note = [job.note, files].filter(Boolean).join('\n')
    const before = countDone(task)
    tickGoals(task, page)
    if (run.isBack) welcomeBack(message, page, countDone(task) > before)
    run.isBack = false
    if (takeNextGoals(task)) plans = 0
    if (await pressByItself(job, page)) continue
    plans += 1
    const planned = await planSteps(task, job.chat, page, job.note, run.stop.signal)
    const isTalk = planned?.[0]?.action === 'talk'
    const steps = (isTalk ? null : planned) ?? stepOfOwn(job, page) ?? planned
    if (run.stopped) return null
    if (!steps) {
      // It was only to be opened, or brought here, and nobody is there to say more.
      if (isDone(task)) {
        task.isSaidDone = true
        return null
      }
      silences += 1
      if (silences === most.silences) return noPlan
      continue
    }
    silences = 0
    const [first] = steps
    if (first!.action === 'talk' && !hasTalked) {
      hasTalked = true
      job.note = [job.note, noJson].filter(Boolean).join('\n')
      continue
    }
    if (first!.action === 'done' || first!.action === 'talk') {
      const doubt = await hearEnd(job, page, first!)
      if (run.stopped) return null
      if (doubt && first!.action === 'talk') return noSteps
      if (!doubt) {
        for (const goal of task.goals ?? []) goal.state = 'done'
        if (!takeNextGoals(task)) return null
        plans = 0
        continue
      }
      if (hasDoubted && !task.userNote77) return null
      // Once more, and with what was wrong about it.
      hasDoubted = true
      job.note = doubt
      continue
    }
    if (first!.action === 'ask' && isAnswered(task, first!.why)) {
      failures += 1
      job.note = 'The user has answered that already: it stands above. Go on with it.'
      continue
    }
    if (first!.action === 'ask' && first!.why && questions < most.questions) {
      questions += 1
      job.note = ''
      const isCode = asksForCode(first!.why)
      if (!isCode && asksForSecret(first!.why)) {
        if (parkBefore(job, page, 'sign-in')) continue
      } else {
        if (isCode) waitForCode(message, lvHost102(page.url))
        else
          lvAskUser76(
            message,
            first!.why,
            first!.choices?.map((label, place) => ({ id: `${place + 1}`, label })),
          )
        showQuestion(message)
        continue
      }
    }
    if (first!.action === 'stuck' || first!.action === 'ask') {
      if (task.doneBefore) return null
      const why = await hearWhy(job, page, first!.why ?? '')
      if (run.stopped) return null
      if (why) task.invalidCompletionReason14 = why
      return why ? { failReason: why, line: `Couldn't go on: ${why}` } : null
    }
    if (!(await carryOut(job, page, steps))) failures += 1
    run.isWithoutCode = false
    if (job.isOver) return null
  }
  return null
}

/** The first ten are done, and there are more. */
function takeNextGoals(task: BrowserTask): boolean {
  const next = isDone(task) ? task.goalsOverflow76?.splice(0, 10) : undefined
  if (!next?.length) return false
  task.goals!.push(...next)
  return true
}

const noPlan: Ending = {
  failReason: 'no plan',
  line: "Couldn't go on: the model didn't answer.",
  why: 'the model didn\'t answer. Say "try again" once it does.',
}

const noJson =
  'That was no JSON object with steps. Plan the next ones. Where the page says all that is wanted already, say "done" with its answer.'

const noSteps: Ending = {
  failReason: 'no plan',
  line: "Couldn't go on: the model didn't say what to do next.",
  why: "the model didn't say what to do next.",
}

/** The first answer may have been none, but nobody likes to be asked the same thing again and again. */
const isAnswered = ({ instructions145 = [] }: BrowserTask, question = '') =>
  question !== '' && instructions145.filter(({ text }) => text.startsWith(`${oneLine(question)} — `)).length > 1

/** The user has had the page. */
function welcomeBack(message: Message, { url }: Snapshot, hasProved: boolean): void {
  const host = lvHost102(url)
  if (host !== message.lvTask!.host) lvLine5(message, `I see you took the browser to ${host}.`)
  lvLine5(message, hasProved ? 'Got it — continuing from where you left it.' : 'Back to me — continuing.')
}

/** While no planner answers, a question can still be typed and sent. */
function stepOfOwn({ message, task, run }: Job, page: Snapshot): PlannedStep[] | null {
  const own = run.stopped || isDone(task) ? null : lvDetStep10(task, run, page)
  if (own) lvLine5(message, own.line)
  return own && [own.step]
}

/**
 * The server ends pages that nobody has used for a while, such as while the user was asked something; it may itself be
 * started anew, or be out of reach. False when there is no way to go on.
 */
async function reopen({ message, chat, task, run, trouble }: Job): Promise<boolean> {
  if (task.mcMode19) {
    run.remints76 = (run.remints76 ?? 0) + 1
    lvLine5(message, 'The tab in your Chrome was closed. Opening the page again…')
    return run.remints76 <= 2 && !(await openPageFor(message, chat))
  }
  if (isCutOff(trouble)) return untilConnected(message, run)
  task.sessionClosed14 = true
  const address = task.finalSnapUrl21 || task.url || ''
  return (
    (await lvMaybeFailover5(message, run, trouble, address)) !== null ||
    (!run.stopped && (await lvRemintChatSession76(message, run, address)) !== null)
  )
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
  run.userReturnedControl = true
  handTo(run, 'ai')
  lvTaskSave5(message)
  return true
}
