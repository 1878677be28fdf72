import { lacksModel } from '#assistant/provider-settings'
import { mcTrouble } from '#browser/chrome/page-lost'
import { isCutOff } from '#browser/live/worker'
import { goInWhereWanted, readInside } from '#browser/run/as-user'
import { showQuestion } from '#browser/run/ask-for-leave'
import { lvBudgetSpent82 } from '#browser/run/budget'
import { hearEnd, hearWhy } from '#browser/run/ending'
import { enterCode } from '#browser/run/enter-code'
import { lvDeliverDownloads76 } from '#browser/run/files'
import { goOnAsSet } from '#browser/run/on-as-set'
import { carryOut } from '#browser/run/one-plan'
import { type Job, look, saysMore } from '#browser/run/one-run'
import { parkBefore, pressByItself, waitForUser, yieldTo } from '#browser/run/only-the-user'
import { lvMaybeFailover5, lvRemintChatSession76, untilConnected } from '#browser/run/other-browser'
import { openPageFor } from '#browser/run/page-for-task'
import { planSteps } from '#browser/run/planner'
import { thanksToRead } from '#browser/run/said-to-order'
import { pressesToRead } from '#browser/run/shown-after-presses'
import { signInAsTold } from '#browser/run/sign-in'
import type { Ending } from '#browser/run/stages'
import { hasGoneOn } from '#browser/run/still-thinking'
import { untilHeard } from '#browser/run/until-heard'
import { asksForSecret, lvAskUser76 } from '#browser/task/ask-user'
import { lvDetStep10 } from '#browser/task/autopilot'
import { countDone, isDone, tickGoals } from '#browser/task/checklist'
import { asksForCode } from '#browser/task/code-fields'
import { waitForCode } from '#browser/task/codes'
import { lvLine5, whileRead } from '#browser/task/narration'
import { type PlannedStep, type Snapshot, untilOurs } from '#browser/task/task-record'
import { addressAgain } from '#browser/task/what-was-seen'
import { plansDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { pause } from '#relay/deadline'
import { lvHost102 } from '#rules/pages/browser-address'
import { isNobody } from '#rules/pages/browser-profiles'
import { cookieWall } from '#rules/pages/cookie-walls'
import { plain, wants } from '#rules/pages/site-words'
import { withAnyNumbers } from '#rules/pages/what-changed'
import { signsIn } from '#rules/safety/secret-names'
import { has } from '#rules/safety/secret-shapes'
import { oneLine } from '#rules/text'

/** How often something was tried in vain, or done that is not to go on without an end. */
interface Tries {
  plans: number
  /** All pages that were planned for, by their words. */
  pages: Set<string>
  failures: number
  silences: number
  questions: number
  misses: number
  /** The user's own Chrome has taken all tabs back, and they were asked for this one. */
  isGivenBack?: boolean
  hasDoubted?: true
  hasTalked?: true
}

const most = { plans: 14, pages: 50, failures: 5, silences: 2, questions: 3 }
const betweenLooks = 1000

/** "again" reads the page anew. All else is the end, and null one without a reason. */
type Next = 'again' | Ending | null

/** The page is read, a model plans its next steps, and they are carried out, until one of them is the last. */
export async function doSteps(job: Job): Promise<Ending | null> {
  const { task, run } = job
  const tries: Tries = { plans: 0, pages: new Set(), failures: 0, silences: 0, questions: 0, misses: 0 }
  while (tries.plans < most.plans && tries.failures < most.failures) {
    await untilOurs(run)
    if (run.stopped) return null
    const spent = await lvBudgetSpent82(task)
    if (spent) return { failReason: 'browser budget spent', line: `Couldn't finish: ${spent}` }
    await goInWhereWanted(job)
    const { profile77: whose } = task
    const page = await look(job)
    if (run.stopped || job.isOver) return null
    // Only now it has come to another site, where they may have to go in first.
    if (page && whose !== task.profile77 && isNobody(task.profile77)) continue
    if (page) readInside(job, page)
    const next = page ? await goOn(job, page, tries) : await findPage(job, tries)
    if (run.stopped) return null
    if (next !== 'again') return next
  }
  return null
}

async function findPage(job: Job, tries: Tries): Promise<Next> {
  const { task, run } = job
  const own = task.mcMode19 ? mcTrouble(job.trouble, tries.isGivenBack) : null
  if (own?.lasts && tries.misses < own.lasts) {
    tries.misses += 1
    await pause(betweenLooks, run.stop.signal).catch(() => undefined)
    return 'again'
  }
  if (own?.ending) return { failReason: own.ending, line: own.ending }
  if (own?.wall) {
    tries.isGivenBack ||= own.wall === 'not_connected'
    waitForUser(job, own.wall, own.line)
    return 'again'
  }
  // Merely opening it again may do what they have said no to.
  if (!isCutOff(job.trouble) && task.declined?.length) return null
  if (!(await reopen(job))) return { failReason: 'no session', line: "Couldn't finish: the page is gone." }
  tries.failures += 1
  return 'again'
}

async function goOn(job: Job, page: Snapshot, tries: Tries): Promise<Next> {
  const { message, task, run } = job
  Object.assign(tries, { misses: 0, isGivenBack: false })
  if (yieldTo(job, page) || (await enterCode(job, page)) || (await signInAsTold(job, page))) return 'again'
  if (run.stopped || parkBefore(job, page)) return 'again'
  const files = await lvDeliverDownloads76(task, message, run).catch(() => '')
  if (run.stopped) return null
  if (files) job.note = [job.note, files].filter(Boolean).join('\n')
  const before = countDone(task)
  tickGoals(task, page)
  if (run.isBack) welcomeBack(message, page, countDone(task) > before)
  run.isBack = false
  if (takeNextGoals(task)) tries.plans = 0
  if (await pressByItself(job, page)) return 'again'
  // Before some orders stand thirty questions, each with a page of its own.
  const words = withAnyNumbers(page.text)
  const isNext = plansDeed(task) && !tries.pages.has(words) && tries.pages.size < most.pages
  if (!isNext) tries.plans += 1
  tries.pages.add(words)
  const planned = await whileRead(
    message,
    planSteps(task, job.chat, page, job.note, run.stop.signal, thanksToRead(job) || pressesToRead(job)),
  )
  // Whoever only talks has no plan either, but may have said what is wanted.
  const isTalk = planned?.[0]?.action === 'talk'
  const steps = (isTalk ? null : planned) ?? stepOfOwn(job, page) ?? planned
  if (run.stopped) return null
  if (steps) {
    tries.silences = 0
    return follow(job, page, steps, tries)
  }
  // It was only to be opened, or brought here, and nobody is there to say more.
  if (isDone(task)) {
    task.isSaidDone = true
    return null
  }
  tries.silences += 1
  if (lacksModel()) return noModel
  return tries.silences === most.silences ? noPlan : 'again'
}

async function follow(job: Job, page: Snapshot, steps: PlannedStep[], tries: Tries): Promise<Next> {
  const first = steps[0]!
  if (/^(?:waitFor|ask|stuck|signin|talk)$/.test(first.action) && (await showsMore(job, page, first))) return 'again'
  if (first.action === 'talk' && !tries.hasTalked) {
    tries.hasTalked = true
    job.note = [job.note, noJson].filter(Boolean).join('\n')
    return 'again'
  }
  if (first.action === 'done' || first.action === 'talk') return end(job, page, first, tries)
  if (first.action === 'ask' && askUser(job, page, first, tries)) return 'again'
  if (lacksAccount(job, page, first) && parkBefore(job, page, 'sign-in')) return 'again'
  if (/^(?:ask|stuck|signin)$/.test(first.action)) return giveUp(job, page, first)
  if (await carryOut(job, page, steps)) await goOnAsSet(job, page, steps)
  else tries.failures += 1
  job.run.isWithoutCode = false
  return job.isOver ? null : 'again'
}

/** It may wait for an answer, or until somebody has refused its cookies. Who goes in as themselves gets another page anyway. */
async function showsMore(job: Job, page: Snapshot, { action }: PlannedStep): Promise<boolean> {
  if (await saysMore(job, page)) return true
  if (job.run.stopped || job.isInWayAt === page.url || action === 'signin') return false
  job.isInWayAt = page.url
  return cookieWall(page) !== null && pressByItself(job, page)
}

async function end(job: Job, page: Snapshot, step: PlannedStep, tries: Tries): Promise<Next> {
  const { task, run } = job
  if (await hasGoneOn(job, page, step)) return 'again'
  if (run.stopped) return null
  const doubt = await hearEnd(job, page, step)
  if (run.stopped) return null
  if (!doubt) {
    for (const goal of task.goals ?? []) goal.state = 'done'
    if (!takeNextGoals(task)) return null
    tries.plans = 0
    return 'again'
  }
  if (step.action === 'talk') return noSteps
  if (tries.hasDoubted && !task.userNote77) return null
  // Once more, and with what was wrong about it.
  tries.hasDoubted = true
  job.note = doubt
  return 'again'
}

/** False where the planner has no question, or has asked too often: then it knows no way. */
function askUser(job: Job, page: Snapshot, { why, choices }: PlannedStep, tries: Tries): boolean {
  const { message, task } = job
  if (isAnswered(task, why)) {
    tries.failures += 1
    job.note = 'The user has answered that already: it stands above. Go on with it.'
    return true
  }
  if (!why || tries.questions >= most.questions) return false
  tries.questions += 1
  job.note = ''
  const isCode = asksForCode(why)
  if (!isCode && asksForSecret(why)) return parkBefore(job, page, 'sign-in')
  if (isCode) waitForCode(message, lvHost102(page.url))
  else
    lvAskUser76(
      message,
      why,
      choices?.map((label, place) => ({ id: `${place + 1}`, label })),
      lvHost102(page.url),
    )
  showQuestion(message)
  return true
}

/** Not every model says so in the way in which it was told. */
function lacksAccount({ task }: Job, page: Snapshot, { action, why = '' }: PlannedStep): boolean {
  const canSignIn = page.elements.some(({ text }) => wants.toSignIn.test(plain(text)))
  const isAsked = canSignIn || page.walls?.password || page.walls?.login
  // Who is there as themselves can only wait where they can sign in.
  if (action === 'signin') return isNobody(task.profile77) || Boolean(isAsked)
  return action === 'stuck' && isNobody(task.profile77) && canSignIn && has(signsIn, why)
}

async function giveUp(job: Job, page: Snapshot, step: PlannedStep): Promise<Next> {
  const { task, run } = job
  if (task.doneBefore) return null
  // The latest press may have done it, and its page says so only now.
  const now = plansDeed(task) && run.performed.length > 0 ? await untilHeard(job, page, step) : page
  if (run.stopped) return null
  if (now.text !== page.text) return 'again'
  const why = [await hearWhy(job, page, step.why ?? ''), job.asGuest].filter(Boolean).join(' ')
  if (run.stopped || !why) return null
  task.invalidCompletionReason14 = why
  return { failReason: why, line: `Couldn't go on: ${why}` }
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

const noModel: Ending = {
  failReason: 'no plan',
  line: "Couldn't go on: no language model is connected yet. Open Settings → Models.",
  why: 'no language model is connected yet. Open Settings → Models.',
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
  const address = addressAgain(task)
  return (
    (await lvMaybeFailover5(message, run, trouble, address)) !== null ||
    (!run.stopped && (await lvRemintChatSession76(message, run, address)) !== null)
  )
}
