import { hasTaken, lvAskShapedTask24 } from '#browser/task/ask-goals'
import { lvCreationRequest10 } from '#browser/task/errand'
import {
  goalsWithAnswer,
  isAskedThere,
  lvAnswerPresent23,
  lvAskGate25,
  lvFoundLineOK25,
  lvUnmetNames24,
} from '#browser/task/evidence'
import { whyNotDone } from '#browser/task/findings'
import { lvLine5 } from '#browser/task/narration'
import type { BrowserTask, PlannedStep, Run, Snapshot, TaskGoal } from '#browser/task/record'
import { lvRt5 } from '#browser/task/runs'
import { goalsBetween, lvLocateImplied17, proofOf, quotedGoals } from '#browser/task/verify'
import type { Message } from '#core/records'
import { cut } from '#rules/text'

const longestFound = 140

/** What the page proves is done, and the card says so. */
export function creditGoals(message: Message, page: Snapshot): void {
  const task = message.lvTask!
  const run = lvRt5.get(message)
  for (const goal of task.goals ?? []) {
    const proof = goal.state === 'done' ? null : proofOf(goal, page, task, run)
    if (!proof) continue
    credit(message, goal)
    const { line = '' } = proof
    // What answers the user, or confirms that something was done, is worth telling.
    const isNews = lvAskShapedTask24(task) || hasTaken(task)
    if (isNews && goal.check?.type !== 'url' && lvFoundLineOK25(task, line))
      lvLine5(message, `Found: ${cut(line, longestFound)}`)
  }
  if (!run) return
  const answers = lvAnswerPresent23(task, run, page, page)
  if (answers.length > 0 && isAskedThere(task, run, page)) {
    task.answerLines26 = answers
    const proved = goalsWithAnswer(task)
    for (const goal of proved) credit(message, goal)
    if (proved.length > 0) lvLine5(message, `Found: ${answers[0]}`)
  }
  for (const goal of lvLocateImplied17(task, run)) credit(message, goal)
  for (const goal of goalsBetween(task, run, page)) credit(message, goal)
}

/** The planner says that nothing is left: what it quotes is looked up in the page. */
export function creditQuotes(message: Message, run: Run, page: Snapshot, step: PlannedStep): void {
  for (const [goal, quote] of quotedGoals(message.lvTask!, run, page, step)) {
    if (goal.state !== 'done') credit(message, goal)
    if (lvFoundLineOK25(message.lvTask!, quote)) lvLine5(message, `Found: ${quote}`)
  }
  if (step.answer) message.lvTask!.answer = cut(step.answer, 2000)
}

function credit(message: Message, goal: TaskGoal): void {
  goal.state = 'done'
  lvLine5(message, `✓ ${goal.desc}`)
}

/** How the task has ended: done only where a page has proved it. */
export function giveVerdict(message: Message): void {
  const task = message.lvTask!
  const run = lvRt5.get(message)
  if (run) for (const goal of lvAskGate25(task, run)) goal.state = 'pending'
  const { line, ...news } = verdictOf(task, run)
  Object.assign(task, news)
  lvLine5(message, line)
}

type Verdict = Pick<BrowserTask, 'status' | 'failReason' | 'invalidCompletionReason14'> & { line: string }

function verdictOf(task: BrowserTask, run?: Run): Verdict {
  const { goals = [], invalidCompletionReason14: known } = task
  const open = goals.filter(({ state }) => state !== 'done')
  const done = goals.length - open.length
  if (done > 0 && open.length === 0) {
    const left = task.goalsOverflow76?.[0]
    const doubt = whyNotDone(task, run) || (left && `Not done yet: ${left.desc}.`)
    if (!doubt)
      return {
        ...{ status: 'completed', failReason: null, invalidCompletionReason14: '' },
        line: 'Completed — everything you asked for is done and verified on the page.',
      }
    const reason = known || doubt
    return {
      ...{ status: 'partly', failReason: reason, invalidCompletionReason14: reason },
      line: lvCreationRequest10(task)
        ? 'Partly done — I reached the site, but could not verify that the requested item was created. The page remains open for you to check.'
        : `Partially complete — ${reason}`,
    }
  }
  const why = known ? ` ${known[0]!.toUpperCase()}${known.slice(1).replace(/[.]?$/, '.')}` : ''
  if (done > 0) {
    const missing = lvUnmetNames24(task).join('; ')
    return {
      ...{ status: 'partly', failReason: known || `not done: ${missing}` },
      line: `Partially complete — ${done} of ${goals.length} steps completed. Not done: ${missing}.${why}`,
    }
  }
  return {
    ...{ status: 'failed', failReason: known || 'not verified' },
    line: why
      ? `Couldn't finish.${why}`
      : "Couldn't finish: I couldn't verify any of the steps on the page, so I'm not calling this done. The last picture stays on the card below.",
  }
}
