import { lv102 } from '#browser/live/record'
import { lvAct102 } from '#browser/run/act'
import { creditGoals } from '#browser/run/verdict'
import { getSession } from '#browser/sessions'
import { lvRememberSnap21, lvVerifyEligible19, seenUntilSent } from '#browser/task/ask-goals'
import { isDone } from '#browser/task/checklist'
import { withoutCodes } from '#browser/task/code-fields'
import { offersUndo } from '#browser/task/happened'
import { isAtWork, isLive } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { linesOf } from '#browser/task/page-lines'
import { type BrowserTask, invalidateLiveviewTask20, lvTaskSave5, type Run, type Snapshot } from '#browser/task/record'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { pause } from '#relay/deadline'

/** What comes after the last step: an answer that may still arrive, and a page that nobody needs any more. */

interface Window {
  looks: number
  gap: number
  /** Once the page has come to rest. */
  restingGap: number
}

const windows = {
  long: { looks: 9, gap: 4000, restingGap: 1200 },
  usual: { looks: 4, gap: 3500, restingGap: 1000 },
} satisfies Record<string, Window>

const readingMs = 60_000
const longestUndo = 15_000

/**
 * Looks at the page until it proves what is still open. Many a site answers seconds after it was asked, and the longest
 * wait is for these, once in a run. True once everything is proved.
 */
export async function lvVerifyPoll19(message: Message, run: Run): Promise<boolean> {
  const task = message.lvTask!
  const isLong = !run.verifyWaited19 && lvVerifyEligible19(task, run)
  const { looks, gap, restingGap } = isLong ? windows.long : windows.usual
  if (isLong) {
    run.verifyWaited19 = true
    lvLine5(message, 'Waiting for the answer to appear…')
  }
  const end = Date.now() + (looks - 1) * gap
  const deeds = run.performed.length
  let more = 0
  for (let look = 1; !run.stopped; look += 1) {
    const page = await read(task, run)
    if (run.stopped) return false
    let isOld = false
    if (page) {
      const signature = signatureOf(page)
      // It was waited for already, and nothing has come since.
      isOld = look === 1 && !isLong && run.settledPoll76 === true && signature === run.pollSig76
      run.settledPoll76 = signature === run.pollSig76
      run.pollSig76 = signature
      lvRememberSnap21(task, page, run)
      creditGoals(message, page)
    }
    // Nothing more comes before the user has answered.
    if (run.pageState?.held?.length) return false
    if (isDone(task)) return true
    if (isOld) return rested(run, deeds)
    if (page && offersUndo(page) && Date.now() < end + longestUndo) more += 1
    const isResting = Boolean(run.settledPoll76)
    // A page that says nothing yet looks as if it were at rest: there only the time counts.
    const isSilent = isLong && !(page && hasNews(task, page))
    if (isSilent ? Date.now() >= end : look >= looks + more) return rested(run, deeds)
    await pause(isResting ? restingGap : gap, run.stop.signal).catch(() => undefined)
  }
  return false
}

function rested(run: Run, deeds: number): false {
  run.restedAfter = deeds
  return false
}

async function read(task: BrowserTask, run: Run): Promise<Snapshot | null> {
  const patience = { ms: readingMs, signal: run.stop.signal }
  const taken = await lvAct102(task, { action: 'snapshot' }, patience).catch(() => null)
  return taken && withoutCodes(taken.snapshot, run.codes)
}

const signatureOf = ({ url, text }: Snapshot) => [url, text.length, text.slice(0, 200), text.slice(-200)].join('|')

const enoughNews = 40

/** The page has said something since the question went out, beside the question itself. */
function hasNews(task: BrowserTask, page: Snapshot): boolean {
  const { lines } = seenUntilSent(task)
  const news = linesOf(page, page.text).lines.filter(({ form }) => !lines.has(form))
  return news.slice(1).reduce((sum, { form }) => sum + form.length, 0) >= enoughNews
}

const idleMs = 600_000
const timers = new WeakMap<Message, ReturnType<typeof setTimeout>>()

/**
 * The page of a task stays when it has ended, still signed in, for whatever the user wants there next. When nobody has
 * used it for ten minutes it is closed.
 */
export function lvCloseTaskSession14(message: Message, ms: number = idleMs): void {
  clearTimeout(timers.get(message))
  if (!isLive(message.lvTask)) return
  const close = () => guard('Closing a page that nobody uses', () => closeIdle(message), undefined)
  timers.set(message, setTimeout(close, ms))
}

function closeIdle(message: Message): void {
  const task = message.lvTask!
  // It may be at work again, and then arms this anew at its end.
  if (isAtWork(message.lvTask) || !isLive(message.lvTask)) return
  const { sessionId } = task
  const isTaken = Object.values(state.chats).some(({ messages }) =>
    messages.some(({ lvTask: other }) => other !== task && other?.sessionId === sessionId && isLive(other)),
  )
  // A newer task has it, and decides.
  if (isTaken) return
  const unused = Date.now() - (getSession(sessionId!)?.lastActiveAt ?? 0)
  const isLookedAt = lv102.open && lv102.sessionId === sessionId && !document.hidden
  if (unused < idleMs || isLookedAt) {
    lvCloseTaskSession14(message, Math.max(idleMs - unused, idleMs / 10))
    return
  }
  invalidateLiveviewTask20(message)
  task.sessionClosed14 = true
  lvLine5(
    message,
    task.mcMode19
      ? 'The browser tab is still open in your Chrome — the next instruction opens a fresh tab there.'
      : 'The browser sat idle for a while, so I closed it to save your daily browser time - the next instruction opens a fresh one.',
  )
  lvTaskSave5(message)
}
