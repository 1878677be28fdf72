import type { Job } from '#browser/run/one-run'
import { saidIn } from '#browser/run/silent-lines'
import { plansDeed } from '#browser/task/what-was-sent'
import { tellsDeed } from '#rules/pages/acting-links'
import { isLastChoice, speaksOfDeed } from '#rules/pages/deed-facts'
import { searchField } from '#rules/pages/page-controls'
import { ofPage, saysMoreOn } from '#rules/pages/shown-to-reader'
import { plain } from '#rules/pages/site-words'
import type { HeldSending } from '#rules/wire/live-view-routes'

/**
 * No model answers. Then only a plain link counts as a look, or what a page fetches to show itself, and only where neither the name nor a line there speaks of
 * an order or of money.
 */
export function readByWords(
  job: Job,
  { label, clue = '', isByPage, isSince, isPage }: HeldSending,
): 'look' | 'unknown' {
  const isOpened = (isByPage || /^Opened: /.test(clue)) && !isSince
  const isHour = plansDeed(job.task) && isLastChoice(plain(label))
  const isPlain = (isPage && !isHour && !saysMoreThanLink(job, clue)) || (isOpened && !/^Sent: (?!GET )/m.test(clue))
  // The mere name of another control says nothing of this one: every shop has a button that buys.
  const isMore = saysMoreOn(job.run.seen?.page ?? {})
  const told = clue.split('\n').filter((line) => !isOfPage(line) || isMore(wordsOf(line)))
  return isPlain && ![label, ...saidIn(told)].some(speaksOfDeed) ? 'look' : 'unknown'
}

/** A form takes along what was typed, which may be an order unless it is a search. Some addresses name a deed, as “unsubscribe?u=ann” does. */
function saysMoreThanLink({ task, run }: Job, clue: string): boolean {
  const search = run.seen && searchField(run.seen.page)?.value
  const typed = (task.filled ?? []).flatMap(([, text]) => (text && text !== search ? `: ${text}` : []))
  return clue
    .split(/^Sent: GET /m)
    .slice(1)
    .some((one) => {
      const [address, ...along] = one.trim().split('\n')
      const values = along.map((line) => line.replace(': ', '=')).join('&')
      return (
        tellsDeed(`https://${address}?${values}`, true) || along.some((line) => typed.some((it) => line.endsWith(it)))
      )
    })
}

/** The line was said by a page. All others tell what was done, or what is sent. */
export const isOfPage = (line: string): boolean => Object.values(ofPage).some((start) => line.startsWith(start))
/** Without “The page says: ” and the like. */
export const wordsOf = (line: string): string => line.replace(/^[A-Z][a-z ]+: /, '')
