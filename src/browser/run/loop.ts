import { mayHaveLanded, mcTrouble } from '#browser/chrome/trouble'
import { lv102 } from '#browser/live/record'
import { pageOf } from '#browser/live/session'
import { lvClose102 } from '#browser/live/view'
import { whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import { lvDoAction76, type StepFailure } from '#browser/run/actions'
import { lvDeliverDownloads76, noteFiles, passOverFiles } from '#browser/run/files'
import { consentFor, lvBudgetSpent82 } from '#browser/run/guards'
import { openPageFor } from '#browser/run/open-page'
import { planSteps } from '#browser/run/planner'
import { type Answers, mayDo } from '#browser/run/questions'
import { creditGoals, creditQuotes, giveVerdict } from '#browser/run/verdict'
import { stepBySight } from '#browser/run/vision'
import { getSession } from '#browser/sessions'
import { lvRememberSnap21 } from '#browser/task/ask-goals'
import { lvAutoGate5, lvDetStep10 } from '#browser/task/autopilot'
import { lvElByRef5, lvPlanGoals5 } from '#browser/task/checklist'
import { lvLine5 } from '#browser/task/narration'
import { asksForSecret, lvAskUser76 } from '#browser/task/questions'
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
} from '#browser/task/record'
import { lvReportResult14 } from '#browser/task/report'
import { lvRt5 } from '#browser/task/runs'
import { lvWallLine107 } from '#browser/task/titles'
import { bwPublish27 } from '#browser/workspace/publish'
import type { BrowserTask, TaskWall } from '#chats/browser-cards'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { matches, widths } from '#kit/media'
import { lvHost102 } from '#rules/browser-address'
import type { PageElement, SnapshotTaken } from '#rules/live-view-routes'
import { PATIENCE } from '#rules/patience'
import { cut, messageOf, oneLine } from '#rules/text'

/** One run of a task, from the page that opens to what is said of it in the end. */
export interface Job {
  message: Message
  task: BrowserTask
  chat: Chat
  run: Run
  /** What came of the last steps, for the next plan. */
  note: string
  answers: Answers
  /** Walls that the user has said to be none. */
  passed: Set<string>
  /** How often something was pressed without a plan, by page. */
  pressed: Map<string, number>
  /** The latest steps, each with its control. */
  recent: string[]
  /** Nothing is left to try. */
  isOver?: boolean
  /** Why the page could not be looked at. */
  trouble?: unknown
}

/** Each says why the run ends there, or nothing when it goes on. */
type Stage = (job: Job) => Promise<Ending | null>

interface Ending {
  failReason?: string
  line?: string
}

const stages: Stage[] = [openPage, makeGoals, doSteps]

export async function lvRunTask5(message: Message, run: Run): Promise<void> {
  const chat = chatOf(message)
  if (!chat || !message.lvTask) return
  const job: Job = {
    ...{ message, chat, run, task: message.lvTask },
    ...{ note: '', answers: { yes: new Set(), no: new Set() }, passed: new Set(), pressed: new Map(), recent: [] },
  }
  let ending: Ending | null = null
  for (const stage of stages) {
    ending = await stage(job)
    // Whoever has stopped it has said so.
    if (run.stopped) return
    if (ending) break
  }
  await close(job, ending)
}

async function close({ message, task }: Job, ending: Ending | null): Promise<void> {
  if (ending?.failReason) {
    const isPartly = task.goals?.some(({ state }) => state === 'done')
    Object.assign(task, { status: isPartly ? 'partly' : 'failed', failReason: ending.failReason })
    if (ending.line) lvLine5(message, ending.line)
  } else giveVerdict(message)
  lvRt5.delete(message)
  task.wallKind77 = ''
  task.endedAt14 = Date.now()
  lvStatusFinish30(task)
  keepPicture(message)
  lvTaskSave5(message)
  await lvReportResult14(message)
}

async function openPage({ message, chat, task, run }: Job): Promise<Ending | null> {
  const kept = pageOf(chat.id)
  if (kept) await passOverFiles(kept.sessionId)
  const why = await openPageFor(message, chat)
  if (run.stopped) return null
  if (why) return { failReason: task.mcFailed19 ? 'mychrome' : 'no session', line: `Couldn't finish: ${why}` }
  lvLine5(message, `Opened ${lvHost102(getSession(task.sessionId ?? '')?.url ?? '') || task.host}`)
  const sites = [...new Set(task.urls170?.map(lvHost102))]
  if (sites.length > 1) lvLine5(message, `Opening ${sites.length} sites for this task: ${sites.join(', ')}.`)
  noteFiles(message)
  return null
}

/** A model on the user's own machine takes its time. */
const planningMs = PATIENCE.page.answer

async function makeGoals({ message, task, run }: Job): Promise<Ending | null> {
  if (task.goals?.length) return null
  lvLine5(message, 'Planning the steps…')
  const { instruction = '', url = '', host = '', startPage143 = false } = task
  const goals = await lvPlanGoals5(instruction, url, host, startPage143, async (prompt, system) =>
    run.stopped ? null : late.auxCall79?.(prompt, system, planningMs, undefined, 'browser-plan', run.stop.signal),
  )
  if (run.stopped) return null
  task.goals = [...goals]
  if (goals.overflow?.length) task.goalsOverflow76 = goals.overflow
  if (goals.planFailed)
    lvLine5(
      message,
      "I couldn't prepare the full plan just now, so I'll carry on with the instructions you've given me.",
    )
  lvTaskSave5(message)
  return null
}

const most = { plans: 14, failures: 5, presses: 3, sameStep: 3, silences: 2, questions: 3 }

async function doSteps(job: Job): Promise<Ending | null> {
  const { message, task, run } = job
  let plans = 0
  let failures = 0
  let silences = 0
  let questions = 0
  while (plans < most.plans && failures < most.failures) {
    await untilOurs(run)
    if (run.stopped) return null
    const spent = await lvBudgetSpent82(task)
    if (spent) return { failReason: 'browser budget spent', line: `Couldn't finish: ${spent}` }
    const page = await look(job)
    if (run.stopped) return null
    if (!page) {
      const own = task.mcMode19 ? mcTrouble(job.trouble) : null
      if (own?.ending) return { failReason: own.ending, line: own.ending }
      if (own?.wall) {
        waitForUser(job, own.wall, own.line)
        continue
      }
      if (!(await reopen(job))) return { failReason: 'no session', line: "Couldn't finish: the page is gone." }
      failures += 1
      continue
    }
    if (parkBefore(job, page)) continue
    const files = await lvDeliverDownloads76(task, message, run).catch(() => '')
    if (run.stopped) return null
    if (files) job.note = [job.note, files].filter(Boolean).join('\n')
    creditGoals(message, page)
    if (isDone(task) && task.goalsOverflow76?.length) {
      task.goals!.push(...task.goalsOverflow76.splice(0, 10))
      plans = 0
    }
    if (await pressByItself(job, page)) continue
    plans += 1
    const steps = (await planSteps(task, job.chat, page, job.note, run.stop.signal)) ?? stepOfOwn(job, page)
    if (run.stopped) return null
    if (!steps) {
      // The page has proved it all, and nobody is there to say more.
      if (isDone(task)) return null
      silences += 1
      if (silences === most.silences) return { failReason: 'no plan', line: "Couldn't go on: the model didn't answer." }
      continue
    }
    silences = 0
    const [first] = steps
    if (first!.action === 'done') {
      creditQuotes(message, run, page, first!)
      run.blockedComplete = !isDone(task)
      if (isDone(task) || failures > 0) return null
      // Once more, and with what was wrong about it.
      failures += 1
      job.note = `"done" was not accepted: no words of the page prove the open goals. Go on, quote such words exactly, or be stuck.`
      continue
    }
    if (first!.action === 'ask' && first!.why && questions < most.questions) {
      questions += 1
      job.note = ''
      if (asksForSecret(first!.why)) {
        if (parkBefore(job, page, 'sign-in')) continue
      } else {
        // There the browser lies over the chat, and nobody would see the question.
        if (lv102.taskMsg === message && !matches(`(min-width: ${widths.lists}px)`)) lvClose102()
        lvAskUser76(message, first!.why)
        continue
      }
    }
    if (first!.action === 'stuck' || first!.action === 'ask') {
      const why = cut(first!.why ?? '', 200)
      if (why) task.invalidCompletionReason14 = why
      return why ? { failReason: why, line: `Couldn't go on: ${why}` } : null
    }
    if (!(await carryOut(job, page, steps))) failures += 1
    if (job.isOver) return null
  }
  return null
}

/** While no planner answers, a question can still be typed and sent. */
function stepOfOwn({ message, task, run }: Job, page: Snapshot): PlannedStep[] | null {
  const own = run.stopped || isDone(task) ? null : lvDetStep10(task, run, page)
  if (own) lvLine5(message, own.line)
  return own && [own.step]
}

const isDone = ({ goals = [] }: BrowserTask) => goals.length > 0 && goals.every(({ state }) => state === 'done')

const patience = { reading: 60_000, settling: 4000 }

/** The page as it is once it has come to rest. Null when it is gone. */
async function look(job: Job): Promise<Snapshot | null> {
  const { task, run } = job
  const { signal } = run.stop
  try {
    await lvAct102(task, { action: 'waitready', timeoutMs: patience.settling }, { signal }).catch(() => undefined)
    const { snapshot, state } = await lvAct102<SnapshotTaken>(
      task,
      { action: 'snapshot' },
      { ms: patience.reading, signal },
    )
    lvRememberSnap21(task, snapshot, run)
    run.pageState = state
    return snapshot
  } catch (error) {
    job.trouble = error
    return null
  }
}

/** The server ends pages that nobody has used for a while, such as while the user was asked something. */
async function reopen({ message, chat, task, run }: Job): Promise<boolean> {
  run.remints76 = (run.remints76 ?? 0) + 1
  if (run.remints76 > 2) return false
  task.sessionClosed14 = true
  lvLine5(message, 'The page was gone. Opening it again…')
  return !(await openPageFor(message, chat))
}

/** What only the user can do in a page. */
function wallIn({ walls, text, url }: Snapshot): TaskWall | null {
  if (walls?.captcha) return 'human verification'
  // Many pages have a sign-in somewhere at their top, and can be used without it.
  const isSignIn = walls?.password && (text.length < 1500 || /log-?in|sign-?in|auth|account/i.test(url))
  return isSignIn ? 'sign-in' : null
}

const wallLines: Partial<Record<TaskWall, string>> = {
  'human verification':
    "This page wants to know whether you are human. Answer it in the page, then press “I've done it — continue”.",
  'sign-in': "This page asks for a password. Type it in the page yourself, then press “I've done it — continue”.",
}

/** Hands the page to the user where it asks for them. False when nothing is in the way. */
function parkBefore(job: Job, page: Snapshot, wall = wallIn(page)): boolean {
  const { task, passed } = job
  const name = `${wall} ${page.url}`
  if (!wall || passed.has(name)) return false
  // Whoever comes back a second time says that it's no obstacle.
  const isSecond = passed.has(`once ${name}`)
  passed.add(isSecond ? name : `once ${name}`)
  task.wallHost = lvHost102(page.url)
  const line = wallLines[wall] ?? "Only you can do this step. Press “I've done it — continue” after it."
  const more = isSecond ? ' It is still there: if the rest can be done without it, just continue.' : ''
  waitForUser(job, wall, line + more)
  return true
}

function waitForUser({ message, task, run }: Job, wall: TaskWall, line: string): void {
  Object.assign(task, { status: 'needs-you', wallKind77: wall })
  lvWallLine107(message, wall, line)
  handTo(run, 'user')
  bwPublish27()
}

/** Cookies are refused without asking anybody. */
async function pressByItself({ message, task, run, pressed }: Job, page: Snapshot): Promise<boolean> {
  const button = lvAutoGate5(page)?.el
  const count = [...pressed.values()].reduce((sum, times) => sum + times, 0)
  const screen = `${page.url} ${button?.text}`
  const times = pressed.get(screen) ?? 0
  if (!button || count >= most.presses || times >= 2) return false
  const step: PlannedStep = { action: 'click', element: button.i }
  if (consentFor(page, step, task, run)) return false
  pressed.set(screen, times + 1)
  try {
    lvLine5(message, await lvDoAction76(task, step, { message, run, page }))
  } catch {
    return false
  }
  return true
}

/** One step after another, as long as the page is the one they were planned for. False when one of them failed. */
async function carryOut(job: Job, planned: Snapshot, steps: PlannedStep[]): Promise<boolean> {
  const { message, task, run, answers } = job
  const done: string[] = []
  const tell = (more: string) => {
    job.note = [...done, more].filter(Boolean).join('\n')
  }
  for (const step of steps) {
    if (step.action === 'done' || step.action === 'ask' || step.action === 'stuck') break
    const isTaken = run.owner === 'user'
    await untilOurs(run)
    // Whoever had the page has done something there. And a planner may have taken minutes.
    const found = !run.stopped && !isTaken && (await findAgain(job, planned, step))
    if (run.stopped) return true
    if (!found) break
    const { page } = found
    let { wanted } = found
    if (wanted.action === 'locate') {
      const seen = await stepBySight(message, run, wanted, page).catch(messageOf)
      if (run.stopped) return true
      if (typeof seen === 'string') {
        tell(`Failed: ${seen}`)
        lvLine5(message, `That didn't work: ${seen}`)
        return false
      }
      wanted = seen
    }
    const consent = consentFor(page, wanted, task, run)
    if (consent && answers.no.has(consent.name)) {
      // Whoever wants it again after a no has no other way.
      job.isOver = true
      return false
    }
    if (consent && !(await mayDo(message, run, answers, consent))) {
      if (run.stopped) return true
      lvLine5(message, 'You said no, so I left that out.')
      tell(
        `The user said no to this, so it must not be done: ${describe(wanted, page)}. Do what is left without it, or be stuck.`,
      )
      task.invalidCompletionReason14 = `You didn't want me to ${describe(wanted, page)}.`
      return false
    }
    if (consent) {
      // The yes was for what stood there when the question was asked.
      const now = await findAgain(job, page, wanted)
      if (run.stopped) return true
      if (!now || consentFor(now.page, now.wanted, task, run)?.question !== consent.question) break
    }
    if (repeats(job, wanted, page)) {
      tell(`${describe(wanted, page)} was tried ${most.sameStep} times. Find another way.`)
      return false
    }
    try {
      const line = await lvDoAction76(task, wanted, { message, run, page })
      if (consent?.isForOnce) task.submitted28 = true
      if (run.stopped) return true
      done.push(line)
      lvLine5(message, line)
    } catch (error) {
      if (run.stopped) return true
      if ((error as StepFailure).code === 'password_refused') {
        tell('Passwords are typed by the user alone, who has had the page for that. Go on with the rest.')
        return parkBefore(job, page, 'sign-in')
      }
      tell(`Failed: ${describe(wanted, page)}: ${whyOf(error)}`)
      lvLine5(message, `That didn't work: ${whyOf(error)}`)
      if (consent?.isForOnce && mayHaveLanded(error)) {
        // Whoever does it again may buy it twice.
        task.invalidCompletionReason14 = `I can't tell whether “${describe(wanted, page)}” went through: look at the page before you ask for it again.`
        job.isOver = true
      }
      return false
    }
  }
  tell('')
  return true
}

/** The page as it is now, and the step as it has to be done there. Null when another page has come. */
async function findAgain(
  job: Job,
  planned: Snapshot,
  step: PlannedStep,
): Promise<{ page: Snapshot; wanted: PlannedStep } | null> {
  const page = await look(job)
  const wall = page && wallIn(page)
  const isOpen = page && (!wall || job.passed.has(`${wall} ${page.url}`))
  // What is proved there may be gone after the next step.
  if (isOpen) creditGoals(job.message, page)
  const wanted = isOpen && sameControl(planned, page, step)
  return wanted ? { page, wanted } : null
}

/** The control that a step means, in the page as it is now. Null when another page has come, or it isn't there. */
function sameControl(planned: Snapshot, now: Snapshot, step: PlannedStep): PlannedStep | null {
  if (step.element === undefined) return planned.url === now.url || step.action !== 'key' ? step : null
  const meant = lvElByRef5(planned, step.element)
  // A label says what is meant on any page.
  if (!meant) return lvElByRef5(now, step.element) ? step : null
  const alike = now.elements.filter(
    ({ tag, type, text }) => tag === meant.tag && type === meant.type && text === meant.text,
  )
  const distance = ({ x, y }: PageElement) => Math.hypot(x - meant.x, y - meant.y)
  const [nearest] = alike.sort((one, other) => distance(one) - distance(other))
  return nearest ? { ...step, element: nearest.i } : null
}

function repeats({ recent }: Job, step: PlannedStep, page: Snapshot): boolean {
  const name = `${page.url} ${describe(step, page)}`
  const times = recent.filter((other) => other === name).length
  recent.push(name)
  if (recent.length > 5) recent.shift()
  return times >= most.sameStep && step.action !== 'scroll'
}

function describe({ action, element, text = '', url = '', key = '' }: PlannedStep, page: Snapshot): string {
  const control = lvElByRef5(page, element)
  const name = control && `“${cut(oneLine(control.text || control.placeholder || control.tag), 60)}”`
  const words = { click: `press ${name}`, navigate: `open ${url}`, key: `press ${key || 'Enter'}` }
  return words[action as keyof typeof words] ?? [action, text && `“${cut(text, 60)}”`, name].filter(Boolean).join(' ')
}

/** For whoever has done what only the user can do: an answer, a sign-in, a turn at the wheel. */
export function goOnWith(message: Message): boolean {
  const run = lvRt5.get(message)
  const task = message.lvTask
  if (!run || run.stopped || !task) return false
  Object.assign(task, { status: 'working', wallKind77: '' })
  run.userReturnedControl = true
  handTo(run, 'ai')
  lvTaskSave5(message)
  return true
}
