import { bearsOut } from '#browser/run/ask-model'
import { borneOut } from '#browser/run/borne-out-by-pages'
import { begunBy } from '#browser/run/bound-by-signing-in'
import type { Job } from '#browser/run/one-run'
import { anyDeed, tellingOf } from '#browser/run/shown-after-presses'
import type { Came } from '#browser/task/task-record'
import { hasGoneOut, isMereWay, openBefore, toldOf, wantsDeed } from '#browser/task/what-was-sent'

const mostPresses = 4

/** A task may end in the middle. Then no model has read yet what its presses have done, and the report has to tell that. */
export async function hearPresses(job: Job): Promise<void> {
  const { task, run } = job
  await hearOutcomes(job)
  if (run.seen && !task.isSaidDone && toldOf(task).some(hasGoneOut)) await borneOut(job, run.seen.page, [], [], [])
  if (wantsDeed(task)) return
  // The user only wanted to know something, and the answer came with a deed: “You have 120 points. Your card has been renewed just now, 12 €.”
  for (const press of toldOf(task))
    if (press.hasDone && isMereWay(press, task))
      press.begun = await (press.sentAs ? doneBy(job, press) : begunBy(job, press.lines))
}

/**
 * Of several presses for one order, finds out which have done it. “Nothing is booked yet”, after the first, isn't told beside the booking. But of two tickets,
 * both are.
 */
async function hearOutcomes(job: Job): Promise<void> {
  const open = openBefore(job.task).slice(-mostPresses)
  const shown = open.map(({ label, shows = [] }, at) => `After press ${at + 1}, of “${label}”:\n${shows.join('\n')}`)
  const claims = open.flatMap((_, at) => [
    `After press ${at + 1} nothing was done yet: it was still to be confirmed, paid or filled in.`,
    `After press ${at + 1} something was ordered, booked or sent for good.`,
  ])
  const said = await bearsOut(job, shown.join('\n\n'), claims)
  for (const [at, one] of open.entries()) {
    const [isOpen, isDone] = said?.slice(2 * at) ?? []
    if (isOpen !== isDone) one.outcome = isDone ? 'done' : 'open'
  }
}

/** The lines that tell of a deed after a press that a model had read as harmless. Without an answer, all that the page has said. */
async function doneBy(job: Job, { label, lines }: Came): Promise<string[]> {
  const told = tellingOf(lines)
  const claims = told.map((line) => `“${line}” says that something has just been ${anyDeed} for the user.`)
  const said = await bearsOut(job, `After “${label}” was pressed:\n${told.join('\n')}`, claims)
  return told.filter((_, place) => said?.[place] !== false)
}
