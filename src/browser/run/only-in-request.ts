import type { Job } from '#browser/run/one-run'
import { plansDeed } from '#browser/task/what-was-sent'
import { isIn } from '#rules/pages/question-before-sending'
import type { HeldSending } from '#rules/wire/live-view-routes'

/** What the user has to see in a question though it stands nowhere on the page: only the request has it. */

/** All that leaves together, each with its address and what goes along. */
export const sendingsIn = (clue = ''): string[][] =>
  clue
    .replace(/^Agreed to before: .*$/m, '')
    .split(/^Sent: /m)
    .slice(1)
    .map((one) => one.trim().split('\n'))

/** Values that go along and were neither typed nor shown: “order: credit card” behind a search. At most two. */
export function saysAlong(clue = '', isOneOfMany = false): string[] {
  const [told = ''] = clue.split(/^Sent: /m)
  const along = sendingsIn(clue).flatMap(([, ...lines]) => lines)
  // Of several requests, “table: 5” tells which one this is, so it is told even where “Tables 4 and 5” stands on the page.
  const news = along.filter((line) => isOneOfMany || !isIn(told, line.replace(/^[^:]*: /, '')))
  // “…” stands for a key, of which only the name says anything. So these come last.
  return news.toSorted((one, other) => Number(one.endsWith('…')) - Number(other.endsWith('…'))).slice(0, 2)
}

/** A model has read the press as harmless, and then its request as a deed. Only the address explains that: “giftcards/redeem” behind “Check balance”. */
export function onlyReason(
  { task, readAhead }: Job,
  { label, clue = '', isAhead, isByPage, isGivenAway, isMore }: HeldSending,
): string[] {
  // More of an order that was agreed to. Without its address, the question would look like the first one.
  if (isMore) return Array.from(clue.matchAll(/^Sent: \S+ ([^/]+\/.+)$/gm), ([, address]) => address!).slice(0, 1)
  const isRead = readAhead?.done === `${label}\n` && ![isAhead, isByPage, isGivenAway].some(Boolean) && !plansDeed(task)
  if (!isRead) return []
  return Array.from(clue.matchAll(/^Sent: \S+ ([^/]+\/.+)/gm), ([, address]) => address!).slice(0, 2)
}
