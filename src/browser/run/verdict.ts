import { lvLine5 } from '#browser/task/narration'
import { type BrowserTask, lvRt5, type PlannedStep, type Run, type Snapshot, type TaskGoal } from '#browser/task/record'
import { lvGoalMet5, quotedGoals } from '#browser/task/verify'
import type { Message } from '#core/records'
import { cut } from '#rules/text'

/** What the page proves is done, and the card says so. */
export function creditGoals(message: Message, page: Snapshot): void {
  const task = message.lvTask!
  for (const goal of task.goals ?? [])
    if (goal.state !== 'done' && lvGoalMet5(goal, page, task.instruction ?? '', task, lvRt5.get(message)))
      credit(message, goal)
}

/** The planner says that nothing is left: what it quotes is looked up in the page. */
export function creditQuotes(message: Message, run: Run, page: Snapshot, step: PlannedStep): void {
  for (const [goal, quote] of quotedGoals(message.lvTask!, run, page, step)) {
    credit(message, goal)
    lvLine5(message, `Found: ${quote}`)
  }
  if (step.answer) message.lvTask!.answer = cut(step.answer, 2000)
}

function credit(message: Message, goal: TaskGoal): void {
  goal.state = 'done'
  lvLine5(message, `✓ ${goal.desc}`)
}

/** How the task has ended: done only where a page has proved it. */
export function giveVerdict(message: Message): void {
  const { line, ...news } = verdictOf(message.lvTask!)
  Object.assign(message.lvTask!, news)
  lvLine5(message, line)
}

type Verdict = Pick<BrowserTask, 'status' | 'failReason' | 'invalidCompletionReason14'> & { line: string }

function verdictOf(task: BrowserTask): Verdict {
  const { goals = [], navVerified20, invalidCompletionReason14: known } = task
  const open = goals.filter(({ state }) => state !== 'done')
  const done = goals.length - open.length
  if (done > 0 && open.length === 0) {
    if (navVerified20?.ok && !task.goalsOverflow76?.length)
      return {
        ...{ status: 'completed', failReason: null, invalidCompletionReason14: '' },
        line: 'Completed — everything you asked for is done and verified on the page.',
      }
    const reason = known || navVerified20?.reason || 'The requested destination was not verified.'
    return {
      ...{ status: 'partly', failReason: reason, invalidCompletionReason14: reason },
      line: `Partially complete — ${reason}`,
    }
  }
  const why = known ? ` ${known[0]!.toUpperCase()}${known.slice(1).replace(/[.]?$/, '.')}` : ''
  if (done > 0) {
    const missing = open.map(({ desc }) => desc).join('; ')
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
