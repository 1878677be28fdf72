import type { Known } from '#browser/run/known-of-press'
import type { Job } from '#browser/run/one-run'
import { sendingsIn } from '#browser/run/only-in-request'
import { saidIn, silentAmong } from '#browser/run/silent-lines'
import { plansDeed } from '#browser/task/what-was-sent'
import { isIn } from '#rules/pages/question-before-sending'
import { letters } from '#rules/pages/read-request'
import { withAnyNumbers } from '#rules/pages/what-changed'
import type { HeldSending } from '#rules/wire/live-view-routes'

/** What a model has read as harmless while a form was filled in: what the page said, and what was sent. */
export interface SavedForm {
  said: readonly string[]
  sent: readonly string[]
  /** Neither a line of its page nor the name of anything that it sends tells of a deed. Else the last field may order what the first one didn't. */
  isSilent?: boolean
  /** The names that were read for that. */
  names?: readonly string[]
}

/**
 * Many a form saves each field as it is typed, and a slow model would read each of them for ten seconds. Once it has found that harmless, the next field goes the
 * same way without it, as long as the page says nothing new, nor anything like “once all is filled in, your place is booked”, and its site gets nothing but what was
 * typed, under names that say no more. The user is still asked about the button of the form.
 */
export async function isNextField(
  job: Job,
  held: HeldSending,
  { clue, lines, whole, before }: Known,
): Promise<boolean> {
  const { savedForm, task } = job
  if (!savedForm || !isSaved(job, held, clue)) return false
  const typed = new Set((task.filled ?? []).map(([, text]) => letters(text)))
  const known = savedForm.said.join('\n')
  const isTyped = (line: string) => typed.has(letters(line.replace(/^[^:]*:/, ''))) || /:$/.test(line)
  const isSame =
    lines.map(formIn(job)).every((line) => !/[\p{L}\p{N}]/u.test(line) || isIn(known, line)) &&
    sendingsIn(clue).every(([way = '', ...values]) =>
      [way, ...values.filter((line) => !isTyped(line))].every((line) => savedForm.sent.includes(line)),
    )
  if (!isSame) return false
  const { isSilent, names = [] } = savedForm
  const news = namesIn(clue).filter((name) => !names.includes(name) && !isLabel(task, name))
  if (isSilent === undefined || (isSilent && news.length > 0)) {
    const unread = [...(isSilent ? [] : whole), ...news.map((name) => `It saves: ${name}`)]
    const silent = await silentAmong(job, unread, before)
    savedForm.isSilent = !job.cannotPick && saidIn(unread).every((line) => silent.has(line))
    savedForm.names = [...names, ...news]
  }
  return savedForm.isSilent === true
}

/** “phone”, and “book_now_for” as well, whatever is typed there. */
const namesIn = (clue: string): string[] => [
  ...new Set(sendingsIn(clue).flatMap(([, ...lines]) => lines.map((line) => line.replace(/:.*/s, '')))),
]
/** The page shows it beside its field, and was read. */
const isLabel = ({ filled = [] }: Job['task'], name: string) =>
  filled.some(([field]) => letters(field) === letters(name))

export function noteSaved(job: Job, held: HeldSending, clue: string, lines: readonly string[]): void {
  if (isSaved(job, held, clue)) job.savedForm = { said: lines.map(formIn(job)), sent: sendingsIn(clue).flat() }
}

const isSaved = ({ task }: Job, { isAhead, isByPage, isSince, isPictured, isGivenAway }: HeldSending, clue: string) =>
  plansDeed(task) && clue.startsWith('Typed: ') && ![isAhead, isByPage, isSince, isPictured, isGivenAway].some(Boolean)

/** What stands in a field was typed there, and says nothing of what it does. Nor does a list below it that offers the same. */
export function formIn({ task: { filled = [] } }: Pick<Job, 'task'>): (line: string) => string {
  // “Ann” may stand in her address as well.
  const typed = filled.flatMap(([, text]) => text || []).sort((one, other) => other.length - one.length)
  return (line) =>
    withAnyNumbers(typed.reduce((left, text) => left.replaceAll(text, ''), line))
      .replace(/\[[\s…]*\]/g, '')
      .trim()
}
