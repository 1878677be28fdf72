import type { Job } from '#browser/run/one-run'
import { oneLine } from '#rules/text'

/** Adds a line to what the next plan is told. */
export function tellPlanner(job: Job, text: string): void {
  job.note = [job.note, oneLine(text)].filter(Boolean).join('\n')
}

/** The planner wants again what the user has said no to. It is told so once: if it still wants it after that, it has no other way. */
export function tellItWasRefused(job: Job): void {
  job.isOver = job.hasInsisted
  job.hasInsisted = true
  tellPlanner(job, 'The user has said no to this already. Find another way to what is wanted, or be stuck.')
}

/** The user hasn't said yes to `what`. Null: they have said something else instead, or nothing. */
export function tellItIsNotAllowed(job: Job, answer: false | null, what: string, label: string): void {
  if (answer === null) {
    const [heard, next] = job.answers.isSilent
      ? ["hasn't answered", 'Do what is left, or be stuck.']
      : [
          'has said something else instead, which stands among their latest words',
          'If it changes the task, do that first.',
        ]
    tellPlanner(job, `The user was asked whether to ${what}, and ${heard}. It was not done. ${next}`)
    return
  }
  tellPlanner(
    job,
    `The user said no to this, so it must not be done: ${what}. The page may go on as if it had been: where that is in the way, open
    its address again. Do what is left without it, or be stuck.`,
  )
  const { task } = job
  task.invalidCompletionReason14 = refusalOf(what)
  task.declined = [...(task.declined ?? []), label]
}

/** Why a task ends without having done all, if the user has refused something. */
export const refusalOf = (what: string) => `You didn't want me to ${what}.`
