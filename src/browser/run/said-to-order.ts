import { bindingAmong, own as ownLines } from '#browser/run/also-agreed'
import { isOnlySecond, isSaidBy } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { withOwn } from '#browser/run/silent-lines'
import { confirmationOn, wishIn } from '#browser/task/quotes'
import type { PlannedStep, Sent, Snapshot } from '#browser/task/task-record'
import { isEndOf } from '#browser/task/what-was-seen'
import { isTaken, saidTo, sentBy, wantsDeed } from '#browser/task/what-was-sent'
import { cut, oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

/** What a site has said to an order: is it done, or does it still hang on something? */

/** In letters. */
const mostText = 3000
/** In lines. The fifth small thing that comes along may be followed by another day, and a report with more is read by nobody. */
const most = { told: 5, catches: 10 }

/** Whether the site has taken the order for good. What it has said to that is kept for the report, with any catch in it. */
export async function isConfirmedBy(job: Job, page: Snapshot, step: PlannedStep, last: Sent): Promise<boolean> {
  const line = confirmationOn(job.task, job.run, page, step, last)
  const isTold = saidTo(last).some((one) => isEndOf(one, line) || (one.length > 10 && isEndOf(line, one)))
  if (line && !isTold) last.shows = [line, ...(last.shows ?? [])].slice(0, most.told)
  const catches = last.weight === 'deed' ? await catchesIn(job, last, step) : []
  const others = last.shows?.filter((told) => !catches.some((one) => one.startsWith(told.slice(0, 80)))) ?? []
  if (catches.length > 0)
    Object.assign(last, {
      hasCatch: !(await isOnlyDrawn(job, catches)),
      shows: [...others.slice(0, Math.max(1, most.told - catches.length)), ...catches],
    })
  // Where the site has said nothing at all, as behind many a switch, that it took the order is enough.
  return (line !== '' && catches.length === 0) || !last.shows?.length || isAsWanted(job, last.shows)
}

/**
 * The lines by which the order isn't simply done: “only once you have called us” at the end of long thanks, or “Status: waiting list” on a receipt. Without a
 * model there are none.
 */
async function catchesIn(job: Job, last: Sent, { catches = '' }: PlannedStep): Promise<string[]> {
  const said = job.run.answers?.get(last.id) ?? []
  // The latest plan has answered this already (`thanksToRead`), unless the page has said more since.
  const named = job.thanks?.said === said.join('\n') ? job.thanks.read(catches) : null
  if (named) return said.filter((line) => named.has(line)).slice(0, most.catches)
  const which = (numbered: string) => `${onThanks(job, last, numbered)}
Which of them say ${aCatch}
Answer with their numbers alone, such as “3, 17”, or with “none”.`
  return said.length > 0 ? (await bindingAmong(job, said, which)).lines.slice(0, most.catches) : []
}

/**
 * “Green: the seat is yours. Yellow: you are on the list.” stands there for everybody, and only a lamp tells which of it holds. Then the report says to look
 * there.
 */
const isOnlyDrawn = (job: Job, lines: readonly string[]) =>
  isOnlySecond(
    job,
    `A web page says this to an order:
${untrusted(lines.join('\n'), 'page')}
First: do these words alone tell what has come of it?
Second: do they name several things that may have come of it, so that only a colour, a lamp or a sign on the page tells which?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`,
  )

const onThanks = ({ task }: Job, { question }: Sent, numbered: string) =>
  `A user has ordered “${cut(oneLine(wishIn(task)), 300)}” in a web page, and was asked about this:
${untrusted(question, 'page')}
These are the lines that its site has shown since, in whatever language:
${untrusted(numbered, 'page')}`
const aCatch =
  'that it was refused, that they only wait for it on a list, that they lose it or it doesn’t hold unless they do something more, that they have also joined, ordered or paid something else than they were asked about, or that one of several things has come of it, where only a colour or a sign there tells which? Thanks don’t count, nor does what comes to them by itself, or is only offered.'

/** The same question, put to the planner together with its next plan, which is usually the last one. That saves a slow model a question. */
export function thanksToRead(job: Job): string {
  const last = wantsDeed(job.task) && isTaken(job.task) ? sentBy(job.task).at(-1) : undefined
  const said = (last?.weight === 'deed' && job.run.answers?.get(last.id)) || []
  job.thanks = undefined
  if (!last || said.length === 0 || said.join('').length > mostText) return ''
  const { numbered, read } = withOwn(said, ownLines)
  job.thanks = { said: said.join('\n'), read }
  return `${onThanks(job, last, numbered)}
Which of them say ${aCatch} “done” names their numbers as well: "catches":"3, 17".`
}

/** Whether these lines say that the order went through, in whatever words. */
export const isAsWanted = (job: Job, lines: readonly string[]): Promise<boolean> =>
  isSaidBy(
    job,
    lines,
    `This went through, and is neither refused nor still to be confirmed by the user: what they have ordered with “${wishIn(job.task)}”`,
  )
