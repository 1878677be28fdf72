import { whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import { mayDo } from '#browser/run/ask-for-leave'
import type { StepFailure } from '#browser/run/input'
import { type Job, look, saysMore } from '#browser/run/one-run'
import { lvDoAction76 } from '#browser/run/one-step'
import { isFree, parkBefore, pressByItself, yieldTo } from '#browser/run/only-the-user'
import { throughWall, withoutTracking } from '#browser/run/planner'
import { stepBySight } from '#browser/run/press-by-sight'
import { consentFor, refusesCookies } from '#browser/run/steps-that-need-a-yes'
import { tellItIsNotAllowed, tellItWasRefused } from '#browser/run/tell-planner'
import { lvElByRef5, wordsOn } from '#browser/task/checklist'
import { asksForAnother, codeAsked } from '#browser/task/code-fields'
import { lvLine5 } from '#browser/task/narration'
import { type PlannedStep, type Run, type Snapshot, untilOurs } from '#browser/task/task-record'
import { plansDeed } from '#browser/task/what-was-sent'
import { userZone } from '#core/zone'
import { pause } from '#relay/deadline'
import { daysNamed } from '#rules/pages/calendar-days'
import { cookieWall } from '#rules/pages/cookie-walls'
import { isIn, onlyGoesOn } from '#rules/pages/question-before-sending'
import { cut, messageOf, oneLine } from '#rules/text'
import { partsIn } from '#rules/time/calendar'
import { daysBetween } from '#rules/time/days-between'
import { coveredControl, type PageElement } from '#rules/wire/live-view-routes'

const most = { sameStep: 3, steps: 30, down: 4 }
const betweenTries = 500
const betweenFields = 500

/** One step after another, as long as the page is the one they were planned for. False when one of them failed. */
export async function carryOut(job: Job, planned: Snapshot, steps: PlannedStep[]): Promise<boolean> {
  const done: string[] = []
  const tell = (more: string) => {
    job.note = [...done, job.note, more].filter(Boolean).join('\n')
  }
  const meant = steps.map((step) => byItsLabel(job, planned, step))
  const [first] = meant
  const plan: Plan = { job, planned, done, tell, first, letOut: job.letOut }
  Object.assign(job, { note: '', isOutdated: false })
  for (const step of meant) {
    if (/^(?:done|ask|stuck|signin)$/.test(step.action)) break
    // What the step before does is read as the page is looked at for this one.
    job.goesOnThere = step !== first
    const hasWorked = await take(plan, step)
    job.goesOnThere = false
    if (hasWorked !== 'go on') return hasWorked
  }
  tell('')
  return true
}

interface Plan {
  job: Job
  planned: Snapshot
  /** A line for each step that was taken. */
  done: string[]
  /** What the next plan is told. */
  tell(more: string): void
  first: PlannedStep | undefined
  /** What had left the page when it was planned. */
  letOut: Job['letOut']
}
/** Whether it has worked, where no further step of this plan is taken. */
type Went = boolean | 'go on'

async function take(plan: Plan, step: PlannedStep): Promise<Went> {
  const { job, planned, tell, first, letOut } = plan
  const { message, run } = job
  const isTaken = run.owner === 'user'
  await untilOurs(run)
  // Whoever had the page has done something there. And a planner may have taken minutes.
  const found = !run.stopped && !isTaken && (await findAgain(job, planned, step))
  if (run.stopped) return true
  if (job.isOutdated) {
    tell('')
    return false
  }
  if (!found) {
    tell(typeof step.element === 'string' ? `“${cut(step.element, 60)}” isn't on the page as it is now.` : '')
    return true
  }
  const { page } = found
  if (!isKnownThere(job, planned, page, step)) return true
  const isBySight = found.wanted.action === 'locate'
  const wanted = isBySight ? await stepBySight(message, run, found.wanted, page).catch(messageOf) : found.wanted
  if (run.stopped) return true
  if (typeof wanted === 'string') {
    tell(`Failed: ${wanted}`)
    lvLine5(message, `That didn't work: ${wanted}`)
    return false
  }
  const name = describe(wanted, page)
  // A page that thinks for a while before it sends looks as if nothing had been pressed.
  if (step === first && job.letOut !== letOut && job.latest === name) {
    tell(`Not done again: ${name}. What it sends has only left the page now.`)
    return true
  }
  const leave = await leaveFor(plan, wanted, page)
  if (leave !== 'go on') return leave
  const times = timesTried(job, wanted, page)
  if (times >= most.sameStep) {
    // Who wants it once more after that has no other way, and each plan may take a model half a minute.
    job.isOver = times > most.sameStep
    tell(`${describe(wanted, page)} was tried ${most.sameStep} times. Find another way.`)
    return false
  }
  // On a busy computer what a press sends may come so late that it was put off, and pressed again it would be put off again.
  if (times > 0 && (await saysMore(job, page))) {
    tell(`Not done again: ${name}. The page has only answered now.`)
    return true
  }
  // The page may be about to answer, where a planner is quicker than it.
  if (times > 0) await pause(betweenTries, run.stop.signal).catch(() => undefined)
  if (run.stopped) return true
  return wanted.action === 'scroll' ? readOn(plan, wanted, page, name) : act(plan, wanted, page, name)
}

/** Until something has come that wasn't there, or the page ends: a plan for each step down may take a model half a minute. */
async function readOn(plan: Plan, step: PlannedStep, page: Snapshot, name: string): Promise<Went> {
  const { job } = plan
  let before = page
  for (let times = 0; times < most.down; times += 1) {
    const went = await act(times === 0 ? plan : { ...plan, done: [] }, step, page, name)
    if (went !== 'go on') return went
    const now = await look(job)
    if (!now || job.run.stopped || job.isOutdated) return true
    // The head of a page often stays where it is.
    const isAtEnd = now.elements.every(({ y }, at) => y === before.elements[at]?.y)
    if (now.text !== page.text || isAtEnd) break
    before = now
  }
  return 'go on'
}

/** Asks the user about what needs their yes. */
async function leaveFor({ job, tell }: Plan, wanted: PlannedStep, page: Snapshot): Promise<Went> {
  const { message, task, run, answers } = job
  const consent = consentFor(page, wanted, task)
  if (!consent || (consent.isTracking && (await refusesCookies(job, page, wanted)))) return run.stopped || 'go on'
  if (answers.no.has(consent.name)) {
    if (consent.isTracking) job.wall = insistsOn(cookieWall(page))
    tellItWasRefused(job)
    return false
  }
  // The user is asked only where a planner knows no other way.
  const isOthers = consent.isTracking && !job.knowsOfTracking
  const isAllowed = !isOthers && (await mayDo(message, run, answers, consent))
  if (run.stopped) return true
  if (!isAllowed && consent.isTracking) {
    job.knowsOfTracking = true
    tell(`Not pressed: ${describe(wanted, page)}. ${withoutTracking}`)
    return true
  }
  if (!isAllowed) {
    // They were asked about the words, and not about their field.
    const control = wanted.action === 'type' ? undefined : lvElByRef5(page, wanted.element)
    const label = control?.text || wanted.url || wanted.text || ''
    tellItIsNotAllowed(job, isAllowed, describe(wanted, page), label)
    tell('')
    return isAllowed === null
  }
  // The yes was for what stood there when the question was asked.
  const now = await findAgain(job, page, wanted)
  if (run.stopped) return true
  if (now && consentFor(now.page, now.wanted, task)?.question === consent.question) return 'go on'
  tell('')
  return true
}

async function act(
  { job, done, tell }: Pick<Plan, 'job' | 'done' | 'tell'>,
  wanted: PlannedStep,
  page: Snapshot,
  name: string,
): Promise<Went> {
  const { message, task, run } = job
  const label = lvElByRef5(page, wanted.element)?.text ?? ''
  run.entersCode = asksForAnother(label) && codeAsked(page, true) !== null
  // Whoever only waits for what comes of a press has pressed nothing.
  if (wanted.action !== 'waitFor')
    job.pressAgain = async () => {
      const { snapshot: now } = await lvAct102(task, { action: 'snapshot' })
      const again = sameControl(page, now, wanted)
      if (again) await lvDoAction76(task, again, { message, run, page: now })
    }
  try {
    job.button = buttonIn(page, wanted, run)
    const line = await lvDoAction76(task, wanted, { message, run, page })
    if (run.stopped) return true
    job.latest = name
    if (wanted.action === 'click') job.wall = undefined
    done.push(line)
    lvLine5(message, line)
    return 'go on'
  } catch (error) {
    if (run.stopped) return true
    const { code } = error as StepFailure
    if (code === 'password_refused') {
      tell('Passwords are typed by the user alone, who has had the page for that. Go on with the rest.')
      return parkBefore(job, page, 'sign-in')
    }
    const wall = whyOf(error) === coveredControl ? cookieWall(page) : null
    const now = wall?.refusal && (await refuse(job, page, wanted, wall.refusal))
    if (run.stopped) return true
    if (now) return act({ job, done, tell }, now.wanted, now.page, name)
    // Where nobody can refuse it yet, something else lies over both.
    const isInsisting = wall !== null && (!wall.refusal || isRefused(job, page, wall.refusal))
    if (isInsisting) job.wall = insistsOn(wall)
    tell(`Failed: ${describe(wanted, page)}: ${whyOf(error)} ${isInsisting ? throughWall : ''}`.trim())
    lvLine5(message, `That didn't work: ${whyOf(error)}`)
    return false
  } finally {
    run.entersCode = false
  }
}

/** A notice about cookies was left alone until it is in the way of a step. Gives that step as it can be done then. */
async function refuse(job: Job, page: Snapshot, step: PlannedStep, refusal: PageElement): ReturnType<typeof findAgain> {
  job.isInWayAt = page.url
  // It may only go once its site has heard of that.
  const hasGone = isRefused(job, page, refusal) && (await saysMore(job, page))
  return hasGone || (await pressByItself(job, page)) ? findAgain(job, page, step) : null
}

const isRefused = ({ pressed }: Job, { url }: Snapshot, { text }: PageElement) => pressed.has(`${url} ${text}`)
const insistsOn = (wall: ReturnType<typeof cookieWall>) =>
  `The site lets you on only with its cookies${wall?.price ? `, or for ${wall.price}` : ''}.`

/** The page as it is now, and the step as it has to be done there. Null when another page has come. */
async function findAgain(
  job: Job,
  planned: Snapshot,
  step: PlannedStep,
): Promise<{ page: Snapshot; wanted: PlannedStep } | null> {
  // Between two fields of a form nothing comes that the second one waits for, and a page with a chat is never at rest.
  const last = job.run.performed.at(-1)
  const isNextField = step.action === 'type' && last?.kind === 'type' && last.tag !== 'select'
  const page = await look(job, isNextField ? betweenFields : undefined)
  const isOpen = page && !yieldTo(job, page) && isFree(job, page)
  const wanted = isOpen && sameControl(planned, page, step)
  return wanted ? { page, wanted } : null
}

/**
 * Whoever has planned it has never seen this page. What the user has named there is pressed all the same, but a mere “14” may stand for another month, and who
 * orders anything has to see what else is set.
 */
function isKnownThere({ task }: Job, planned: Snapshot, page: Snapshot, { element }: PlannedStep): boolean {
  if (!plansDeed(task) || typeof element !== 'string') return true
  if (lvElByRef5(planned, element) || planned.text.includes(element)) return true
  const control = lvElByRef5(page, element)
  return control !== null && /\p{L}{2}|\d:\d\d/u.test(element) && isIn(task.instruction ?? '', element)
}

/** What is pressed there to do something, and not to get to another page or step. */
function buttonIn(page: Snapshot, { action, element }: PlannedStep, { pageState }: Run): Job['button'] {
  const control = action === 'click' ? lvElByRef5(page, element) : undefined
  const isWay = (one: PageElement) =>
    Boolean(one.href) || onlyGoesOn(one.text) || /^(?:tab|menuitem)/.test(one.role ?? '')
  if (!control || isWay(control)) return undefined
  return { label: control.text, page, at: Date.now(), sentBefore: pageState?.sent?.at(-1)?.id }
}

/** The control that a step means, in the page as it is now. Null when another page has come, or it isn't there. */
function sameControl(planned: Snapshot, now: Snapshot, step: PlannedStep): PlannedStep | null {
  if (step.element === undefined) return planned.url === now.url || step.action !== 'key' ? step : null
  const meant = lvElByRef5(planned, step.element)
  if (!meant) return labelled(now, step)
  const alike = now.elements.filter(
    ({ tag, type, text }) => tag === meant.tag && type === meant.type && text === meant.text,
  )
  const distance = ({ x, y }: PageElement) => Math.hypot(x - meant.x, y - meant.y)
  const [nearest] = alike.sort((one, other) => distance(one) - distance(other))
  return nearest ? { ...step, element: nearest.i } : null
}

/**
 * "23" may be the number of a control or what stands on one. Where the user has named the 23rd, and not what has that number, it is the day. “For 2 on 23 January”
 * names no second of January.
 */
function byItsLabel({ task: { instruction = '' } }: Job, page: Snapshot, step: PlannedStep): PlannedStep {
  const { element: label } = step
  if (typeof label !== 'string' || !/^\d+$/.test(label)) return step
  const byNumber = lvElByRef5(page, label)
  const control = page.elements.find(({ text, interactable }) => text === label && interactable !== false)
  const days = daysIn(instruction)
  const isNamed = days.length > 0 ? days.includes(Number(label)) : isIn(instruction, label)
  const isMeant = control && isNamed && !(byNumber?.text && isIn(instruction, byNumber.text))
  return isMeant ? { ...step, element: control.i } : step
}

/** Of “23 to 25 January” it is both. */
function daysIn(order: string): number[] {
  const { from, to } = daysBetween(order, partsIn(Date.now(), userZone())) ?? {}
  return [...daysNamed(order).map((day) => Number(day.split('-')[1])), ...(from && to ? [from.d, to.d] : [])]
}

/** A label says what is meant on any page. “14” is a day there, and not the fourteenth control of a page that no planner has seen. */
function labelled(now: Snapshot, step: PlannedStep): PlannedStep | null {
  const label = String(step.element)
  if (!/^\s*\d+\s*$/.test(label)) return lvElByRef5(now, label) || wordsOn(now, step) ? step : null
  const control = now.elements.find(({ text, interactable }) => text === label.trim() && interactable !== false)
  if (control) return { ...step, element: control.i }
  const { element, ...others } = step
  const byWords = { ...others, text: label.trim() }
  return wordsOn(now, byWords) ? byWords : null
}

/**
 * The page was the same each time: whoever fills in a form does other steps between, and "Next" leads on. In a list, each row
 * may have a button with the same label.
 */
function timesTried({ recent }: Job, step: PlannedStep, page: Snapshot): number {
  if (step.action === 'scroll') return 0
  const name = [page.url, page.text, describe(step, page), lvElByRef5(page, step.element)?.i].join('\n')
  const times = recent.filter((other) => other === name).length
  recent.push(name)
  if (recent.length > most.steps) recent.shift()
  return times
}

function describe(step: PlannedStep, page: Snapshot): string {
  const { action, element, text = '', url = '', key = '' } = step
  const control = lvElByRef5(page, element)
  const label = control ? control.text || control.placeholder || control.tag : wordsOn(page, step)
  const name = label && `“${cut(oneLine(label), 60)}”`
  const words = { click: `press ${name}`, navigate: `open ${url}`, key: `press ${key || 'Enter'}` }
  return words[action as keyof typeof words] ?? [action, text && `“${cut(text, 60)}”`, name].filter(Boolean).join(' ')
}
