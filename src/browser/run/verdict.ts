import { lvTaskNeedsResult10 } from '#browser/task/needs-result'
import type { BrowserTask } from '#browser/task/task-record'
import { hasOnlyLooked, isTaken, isTurnedDown, sentBy, toldOf, wantsDeed } from '#browser/task/what-was-sent'
import type { Message } from '#core/records'

type Verdict = Pick<BrowserTask, 'status' | 'failReason' | 'invalidCompletionReason14'> & { line: string }

/** Notes in the task how it has ended, and gives the line that says so. */
export function giveVerdict({ lvTask }: Message): string {
  const task = lvTask!
  const { line, ...news } = verdictOf(task)
  Object.assign(task, news)
  if (task.status === 'completed') for (const goal of task.goals ?? []) goal.state = 'done'
  return line
}

function verdictOf(task: BrowserTask): Verdict {
  const { invalidCompletionReason14: known = '', goalsOverflow76: [left] = [] } = task
  const isDeed = wantsDeed(task)
  const isUnsent = isDeed && sentBy(task).length === 0
  const doubt = left && `Not done yet: ${left.desc}.`
  if (task.isSaidDone && !doubt && isMet(task)) {
    const isIdle = isUnsent && !toldOf(task).some(({ hasDone }) => hasDone)
    // What they have said no to isn't done, nor what there was no need for.
    const isAll = !task.declined?.length && !isIdle
    return completed(isAll ? 'Completed — everything you asked for is done and verified on the page.' : 'Done')
  }
  // The same order had been taken before.
  if (task.doneBefore && isUnsent) return completed('Done')
  const why = doubt || known
  if (isPartlyMet(task))
    return {
      ...{ status: 'partly', failReason: why || 'not verified', invalidCompletionReason14: why },
      line: `Partially complete — ${why || 'the page has not said that all of it is done.'}`,
    }
  return {
    ...{ status: 'failed', failReason: known || 'not verified' },
    line: known
      ? `Couldn't finish. ${known[0]!.toUpperCase()}${known.slice(1).replace(/[.]?$/, '.')}`
      : "Couldn't finish: I couldn't verify any of the steps on the page, so I'm not calling this done.",
  }
}

const completed = (line: string): Verdict => ({
  ...{ status: 'completed', failReason: null, invalidCompletionReason14: '' },
  line,
})

const hasAnswer = ({ answer, found14, downloads76 }: BrowserTask) =>
  Boolean(answer || found14?.length || downloads76?.length)

/** An order was taken by its site and confirmed, a question has its answer, and a page that was to be opened is open. */
function isMet(task: BrowserTask): boolean {
  if (wantsDeed(task))
    return task.isConfirmed === true && (hasOnlyLooked(task) || (isTaken(task) && !isTurnedDown(task)))
  const isOpened = !lvTaskNeedsResult10(task.instruction ?? '') && task.navVerified20?.ok === true
  return hasAnswer(task) || isOpened
}

function isPartlyMet(task: BrowserTask): boolean {
  const isDeed = wantsDeed(task)
  // Of an order, what was only looked up on the way is no part.
  if (sentBy(task).some(({ isTaken, weight }) => isTaken && !(isDeed && weight === 'look'))) return true
  return isDeed ? task.isSaidDone === true && toldOf(task).length > 0 : hasAnswer(task)
}
