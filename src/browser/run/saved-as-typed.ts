import type { Job } from '#browser/run/one-run'
import { sendingsIn } from '#browser/run/only-in-request'
import { plansDeed } from '#browser/task/what-was-sent'
import { isIn } from '#rules/pages/question-before-sending'
import { letters } from '#rules/pages/read-request'
import { withAnyNumbers } from '#rules/pages/what-changed'
import type { HeldSending } from '#rules/wire/live-view-routes'

/** What a model has read as harmless while a form was filled in: what the page said, and what was sent. */
export interface SavedForm {
  said: readonly string[]
  sent: readonly string[]
}

/**
 * Many a form saves each field as it is typed, and a slow model would read each of them for ten seconds. Once it has found that harmless, the next field goes the
 * same way without it, as long as the page says nothing new and its site gets nothing but what was typed. The user is still asked about the button of the form.
 */
export function isNextField(job: Job, held: HeldSending, clue: string, lines: readonly string[]): boolean {
  const { savedForm, task } = job
  if (!savedForm || !isSaved(job, held, clue)) return false
  const typed = new Set((task.filled ?? []).map(([, text]) => letters(text)))
  const known = savedForm.said.join('\n')
  const isTyped = (line: string) => typed.has(letters(line.replace(/^[^:]*:/, ''))) || /:$/.test(line)
  return (
    lines.map(formIn(job)).every((line) => !/[\p{L}\p{N}]/u.test(line) || isIn(known, line)) &&
    sendingsIn(clue).every(([way = '', ...values]) =>
      [way, ...values.filter((line) => !isTyped(line))].every((line) => savedForm.sent.includes(line)),
    )
  )
}

export function noteSaved(job: Job, held: HeldSending, clue: string, lines: readonly string[]): void {
  if (isSaved(job, held, clue)) job.savedForm = { said: lines.map(formIn(job)), sent: sendingsIn(clue).flat() }
}

const isSaved = ({ task }: Job, { isAhead, isByPage, isSince, isPictured, isGivenAway }: HeldSending, clue: string) =>
  plansDeed(task) && clue.startsWith('Typed: ') && ![isAhead, isByPage, isSince, isPictured, isGivenAway].some(Boolean)

/** What stands in a field was typed there, and says nothing of what it does. */
const formIn =
  ({ task: { filled = [] } }: Job) =>
  (line: string): string =>
    withAnyNumbers(filled.reduce((left, [, text]) => (text ? left.replace(text, '') : left), line))
      .replace(/\[[\s…]*\]/g, '')
      .trim()
