import { lvAct102 } from '#browser/run/act'
import { answerHeld } from '#browser/run/ask-before-sending'
import type { Answers } from '#browser/run/ask-for-leave'
import type { SavedForm } from '#browser/run/saved-as-typed'
import { withoutCodes } from '#browser/task/code-fields'
import type { Run, Snapshot } from '#browser/task/task-record'
import { lvRememberSnap21 } from '#browser/task/what-was-seen'
import type { BrowserTask } from '#chats/browser-cards'
import type { Chat, Message } from '#core/records'
import { pause } from '#relay/deadline'
import { hasTurned } from '#rules/pages/page-controls'
import type { Asked, SnapshotTaken } from '#rules/wire/live-view-routes'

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
  /** The latest step that was done, and how often something was let out that the page wanted to send. */
  latest?: string
  letOut?: number
  /** A button that was pressed last, with its page and the latest that had been sent before. */
  button?: { label: string; page: Snapshot; at: number; sentBefore: number | undefined } | undefined
  /** Does the latest press once more: the page had given up while the user was asked. */
  pressAgain?: () => Promise<unknown>
  /** What stands there was read before this was pressed, and it does nothing. Of a link its address was read, too. */
  readAhead?: { done: string; lines: readonly string[] } | undefined
  /** What leads on from one question to the next, and how often it was pressed in a row with nothing changed there. */
  wentOn?: { label: string; times: number } | undefined
  /** The held request of which the user was asked since its site would learn who they are, though they only want to know something. */
  givenAway?: number
  /** What its sites have heard of the user. */
  known?: BrowserTask['given']
  /** What a model has said of a press along with the lines of its page, as long as none of these tells anything. */
  toldAlong?: { about: string; answer: boolean | 'unsure' } | undefined
  /** It follows a plan of several steps, of which the next may be on the same page. */
  goesOnThere?: boolean
  /** A model has said along with its latest answer that nothing else there does anything, unless its name says so. */
  isRestHarmless?: boolean
  /** Of that page, what it said. */
  harmless?: { page: string; words: string }
  /** It can't answer two questions at once. */
  answersApart?: true
  /** What was found harmless from both ends: the next dish fills the same cart in the same way. */
  readTwice?: Set<string>
  /** A form that saves what is typed in it: as it was read last. */
  savedForm?: SavedForm
  /** By the name of a control, what was read of the page for a yes to it. */
  readForYes?: Map<string, ReadonlySet<string>>
  /** By their address, what the conditions of an order say. Empty where they are for members alone, and null where they didn't answer. */
  conditions?: Map<string, readonly string[] | null>
  /** In a language that our words don't know, whether what has this name only opens something to read about an order. */
  leadsToTerms?: Map<string, boolean>
  /** What a site has said to an order, and what its planner was asked about that. */
  thanks?: { said: string; read(answer: string): ReadonlySet<string> | null } | undefined
  /** What its planner has said of the presses on the way to an answer. */
  toldOfPresses?: ((answer: string) => void) | undefined
  /** All that the user has said yes to. */
  agreedTo?: readonly (Asked & { isAhead?: boolean | undefined })[]
  /** What waited with the latest that they have said yes to, and was named in its question. */
  namedAlong?: readonly string[] | undefined
  /** What the latest question has told, first what doesn't stand on the page. */
  toldLast?: string[] | undefined
  /** All that they have said yes to, but only what stood beside each control. */
  agreedRows?: readonly Asked[]
  /** By its number, what the user has said yes to in the end, where the page had changed meanwhile. */
  askedAnew?: Map<number, string>
  /** What the pictures of a page say, as long as it stays as it is. */
  pictured?: { page: string; lines: readonly string[] }
  /** So often no model could look at them. */
  failedToSee?: number
  /** The model can't tell. */
  cannotPick?: true
  /** The user has said no to what a step would have sent, or something else: the plan was made without that. */
  isOutdated?: boolean
  /** The plan wanted again what the user had said no to. */
  hasInsisted?: boolean
  /** The plan has heard that only the user agrees to be watched. */
  knowsOfTracking?: boolean
  /** Nobody is signed in there, and only who is gets any further than this page. */
  wantsAccount?: Snapshot | undefined
  /** The sites at which the user wants it so, nobody was there to be asked, or no page opens for them. */
  staysNobody?: ReadonlySet<string>
  /** How often it has tried to go in as the user, by site. */
  entries?: ReadonlyMap<string, number>
  /** Lines that the user has read and said yes to: they agree to that by merely going in. */
  boundTo?: ReadonlySet<string>
  /** Lines that were read before the user went in, or showed that they are human. What their next page says beside them is being read. */
  readOutside?: ReadonlySet<string> | undefined
  readingInside?: Promise<unknown>
  /** Why it has stayed so, for the user. */
  asGuest?: string
  /** The page on which the user has said no to what a press would have sent. It believes all the same that this counts. */
  refusedAt?: string
  /** The page as it was when they were asked about a press, and as they have agreed to it: it has ticked something by itself meanwhile. */
  setAnew?: { label: string; before: Snapshot; now: Snapshot }
  /** What makes out of the user's words what is to be done. */
  planning?: Promise<void>
  /** Nothing is left to try. */
  isOver?: boolean
  /** There a notice about cookies was in the way of a press, or of whoever plans them. */
  isInWayAt?: string
  /** A notice about cookies lies over the page, and no press has got past it so far. */
  wall?: string | undefined
  /** Since its end: what its page wants to send, and may be a deed. */
  leftWaiting?: ReadonlySet<number>
  /** Why the page could not be read. */
  trouble?: unknown
}

export const beginJob = (message: Message, chat: Chat, run: Run): Job => ({
  ...{ message, chat, run, task: message.lvTask! },
  ...{ note: '', answers: { yes: new Set(), no: new Set(), kinds: new Set() }, passed: new Set() },
  ...{ pressed: new Map(), recent: [] },
})

const patience = {
  reading: 60_000,
  settling: 4000,
  drawing: 150,
  drawn: 2000,
  blanks: 8,
  betweenBlanks: 400,
  answering: 12_000,
  sending: 2000,
}

/** The page as it is once it has come to rest. Null when it is gone: `job.trouble` says why. */
export async function look(job: Job, settling: number = patience.settling): Promise<Snapshot | null> {
  const { task, run } = job
  const { signal } = run.stop
  const { page: before, steps } = run.seen ?? {}
  let isComing = false
  try {
    const read = async (drawnBy = 0): Promise<SnapshotTaken> => {
      const rested = await lvAct102(task, { action: 'waitready', timeoutMs: settling }, { signal }).catch(() => null)
      isComing = rested?.isComing === true
      const hasWaited = run.pageState?.held?.length
      if (!(await answerHeld(job))) job.isOutdated = true
      if (hasWaited && !run.stopped) {
        // What has come of it is only being drawn.
        await pause(patience.drawing, signal)
        return read(job.isOutdated ? 0 : Date.now() + patience.drawn)
      }
      const taken = await lvAct102(task, { action: 'snapshot' }, { ms: patience.reading, signal })
      if (taken.state.held?.length && !run.stopped) return read()
      // A busy computer may take long for that, and what seems undone would be done once more.
      if (Date.now() >= drawnBy || run.stopped || shownOn(taken.snapshot) !== shownOn(run.seen?.page)) return taken
      await pause(patience.drawing, signal)
      return read(drawnBy)
    }
    let { snapshot: seen, state } = await read()
    // One page has gone, and the next one is only coming.
    for (let times = 0; times < patience.blanks && !seen.text && seen.elements.length === 0; times += 1) {
      await pause(patience.betweenBlanks, signal)
      ;({ snapshot: seen, state } = await read())
    }
    // Whoever plans for “Loading…” can only wait, and a slow model takes half a minute to say so. What a page never gets an answer to is no longer `isComing` by then.
    const isSince = steps !== run.performed.length
    const latest = Date.now() + (isSince ? patience.answering : 0)
    const isUnfinished = () => isComing && isOnItsWay(seen, before)
    while (isUnfinished() && Date.now() < latest) {
      await pause(patience.betweenBlanks, signal)
      ;({ snapshot: seen, state } = await read())
    }
    const left = timeToSend(job, seen)
    if (left > 0) {
      await pause(left, signal)
      ;({ snapshot: seen, state } = await read())
    }
    const snapshot = withoutCodes(seen, run.codes)
    lvRememberSnap21(task, snapshot, run)
    run.pageState = state
    return snapshot
  } catch (error) {
    job.trouble = error
    return null
  }
}

/** What is missing there may only come once its page gets an answer to what was put off. */
export async function saysMore(job: Job, page: Snapshot): Promise<boolean> {
  const { run } = job
  if (!run.pageState?.rests) return false
  run.hearsAllAt = page.url
  const now = await look(job)
  return !run.stopped && now !== null && now.text !== page.text
}

/** Words that were typed stand in their field alone: whoever waited for other text would do so at each field of a form. */
const shownOn = (page?: Snapshot) => [page?.text, ...(page?.elements ?? []).map(({ value }) => value)].join('\n')

/** It says nothing new yet, or only that something is on its way: “Searching for hours …”. */
function isOnItsWay(now: Snapshot, before?: Snapshot): boolean {
  const known = new Set(before?.text.split('\n'))
  const news = now.text.split('\n').filter((line) => !known.has(line))
  return news.length === 0 || news.some((line) => line.length < 80 && /\p{L}\s?(?:…|\.{3})$/u.test(line))
}

/**
 * Many a page thanks in the place of a button and sends only a moment later. Whoever has planned or pressed something else by then
 * did so for nothing, and would be asked about that.
 */
function timeToSend({ button, run }: Job, now: Snapshot): number {
  if (!button || run.pageState?.sent?.at(-1)?.id !== button.sentBefore) return 0
  const { label, page, at } = button
  return page.url === now.url && hasTurned(label, page.elements, now.elements) ? at + patience.sending - Date.now() : 0
}
