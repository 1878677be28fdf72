import { isSentence } from '#browser/run/also-agreed'
import type { Job } from '#browser/run/one-run'
import { withOwn } from '#browser/run/silent-lines'
import type { Came } from '#browser/task/task-record'
import { isHeldBack } from '#browser/task/what-was-seen'
import { wantsDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { sumIn } from '#rules/money'
import { oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

/** What the pages have shown after each press. By that a model finds out whether something was booked on the way. */

/** In letters: more than that costs a question of its own. */
const mostText = 3000
const mostLines = 8

export const anyDeed = 'booked, ordered, sent, signed up, saved, changed or cancelled'

/**
 * A question for the plan that may be the last of a task that only asks: has one of the presses booked something by a slip? If that plan answers it
 * (`toldOfPresses`), no model has to be asked about these presses any more.
 */
export function pressesToRead(job: Job): string {
  const { task, run } = job
  job.toldOfPresses = undefined
  const open = wantsDeed(task) || isHeldBack(task, run) ? [] : unreadPresses(task)
  const rows = open.map((press) => `After “${press.label}” was pressed: ${oneLine(tellingOf(press.lines).join(' / '))}`)
  if (open.length === 0 || rows.join('').length > mostText) return ''
  const { numbered, read } = withOwn(rows, ownPresses)
  job.toldOfPresses = (answer) => {
    const done = read(answer)
    const isSame = (press: Came, at: number) => rows[at]!.endsWith(oneLine(tellingOf(press.lines).join(' / ')))
    if (done && open.every((press) => task.came?.includes(press)) && open.every(isSame))
      for (const [at, press] of open.entries()) press.hasDone = done.has(rows[at]!)
  }
  return `This is what pages have shown after each press:
${untrusted(numbered, 'page')}
By which of these presses alone was something ${anyDeed} for the user? “done” names their numbers as well: "did":"3, 17".`
}

/** No model has read yet what these have done. */
export const unreadPresses = ({ came = [] }: BrowserTask): Came[] => came.filter(({ hasDone }) => hasDone === undefined)

/** Two rows of our own among the others. A model that takes these wrongly isn't believed (`withOwn`). */
const ownPresses = {
  tells: 'After “Send” was pressed: Thank you, your message has been sent.',
  isSilent: 'After “Prices” was pressed: Adults pay £4.',
}

const isTelling = (line: string) => isSentence.test(line) || sumIn(line) !== ''

/** What a page has said to a press, in at most eight lines: sentences and prices first. */
export function tellingOf(lines: readonly string[]): string[] {
  const told = [...new Set([...lines.filter(isTelling), ...lines])].slice(0, mostLines)
  return lines.filter((line) => told.includes(line))
}
