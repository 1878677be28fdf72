import { leads } from '#browser/run/ask-what-it-does'
import type { Job } from '#browser/run/one-run'
import { namesCode } from '#browser/task/code-fields'
import { isOneOrder, isTaken, plansDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { refusesTracking } from '#rules/pages/cookie-walls'
import { namesDeed } from '#rules/pages/deed-facts'
import { isPressed } from '#rules/pages/press'
import { isIn, onlyGoesOn } from '#rules/pages/question-before-sending'
import { ofPage } from '#rules/pages/shown-to-reader'
import { named, plain } from '#rules/pages/site-words'
import { unreadLine } from '#rules/pages/what-changed'
import type { HeldSending } from '#rules/wire/live-view-routes'

/** What becomes of a press, or of what a page wants to send, whatever a model would read there. */

/** The user is asked: a model would not see enough, or whom the order is for is about to be sent. */
export const isAskedAnyway = (job: Job, held: HeldSending, clue: string): boolean =>
  held.isSure === true || isHalfRead(job, held, clue) || sendsWhoItIsFor(job.task, held, clue)

const isPress = ({ asked }: HeldSending) => asked?.way === 'press'
const isToSend = (held: HeldSending) =>
  isPress(held) && (namesDeed(held.label) || onlyGoesOn(held.label) || held.asked?.does === 'sends')

/**
 * The page, or what it sends, is so long that some of it couldn't be read. Of a request that the page sends by itself this counts only where the page gave no
 * text at all, as on a busy computer. A plain link does no harm.
 */
const isHalfRead = ({ task }: Job, held: HeldSending, clue: string) =>
  !held.isPage &&
  !plansDeed(task) &&
  !leads.test(clue) &&
  (saysNothingNow.test(clue) ||
    (!held.isByPage && (isPress(held) ? clue : clue.replace(/^.*?^Sent: /ms, '')).includes(unreadLine)))

const saysNothingNow = new RegExp(`^${ofPage.now}${unreadLine}$(?!.*^${ofPage.now})`, 'ms')

/**
 * An order: the button is named after a deed, and a name or an address that was typed for the user goes along. Not so what is only ticked, such as “Bank transfer”
 * or “I agree”: many a shop is told the whole form each time, to reckon the sum.
 */
function sendsWhoItIsFor(task: BrowserTask, held: HeldSending, clue: string): boolean {
  // “Send code” goes before the order.
  if (!plansDeed(task) || !isPressed(held) || !namesDeed(held.label) || isTicked(clue) || namesCode(held.label))
    return false
  const [, ...sent] = clue.split(/^Sent: (?!GET )/m)
  const isPersonal = (field: string) => named.person.test(plain(field)) || named.home.test(plain(field))
  return (task.filled ?? []).some(([field, text]) => text !== '' && isPersonal(field) && isIn(sent.join('\n'), text))
}

/**
 * “[☐ {HERE}] Bank transfer”, or one of several of which another is set: “[☑ Card] | [☐ Bank transfer {HERE}]”. A button that stays pressed by itself, such as
 * “[☐ Join {HERE}]”, may well be the order.
 */
function isTicked(clue: string): boolean {
  const lines = clue.split('\n')
  const at = lines.findIndex((line) => ticked.test(line))
  const beside = lines.slice(Math.max(0, at - 1), at + 2).map((line) => line.replace(ticked, ''))
  return at >= 0 && (/\[[☐☑] ?\{[^{}]*HERE\}\]/.test(lines[at]!) || beside.some((line) => /\[☑ \p{L}/u.test(line)))
}
const ticked = /\[[☐☑][^[\]{}]*\{[^{}]*HERE\}\]/

/**
 * The press may be made unread, because all that it sends is held and asked about then. This is how orders go: only the request tells all that is in them, such
 * as “ten weeks” behind an hour. The exceptions are presses that may send nothing, or send it by a way that nobody can hold.
 */
export function isAskedLater({ task, run }: Job, held: HeldSending, clue: string): boolean {
  if (!plansDeed(task)) return false
  if (!isPress(held)) return true
  // The order has left, and this press is no part of it. What it leaves in the browser may be sent by the next visit. But the very same button may order anew.
  const isAnew = task.sent?.some((one) => one.weight === 'deed' && one.label === held.label && !one.isLink)
  if (isOneOrder(task) && isTaken(task) && !isAnew) return false
  // In the user's own Chrome (`mcMode19`) some ways lead past the gate, and so does hanging up. An answer about cookies stays in the browser, and “Reject all” may cost a day's pass.
  if (task.mcMode19 || held.mayHangUp || (run.seen && refusesTracking(run.seen.page, held.label))) return false
  const isSwitch = (line: string) => /^[☐☑] /.test(line) && line.slice(2) === held.label
  return isToSend(held) || (!leads.test(clue) && !held.asked?.lines.some(isSwitch))
}

/** The same where no model answers. The server's browser holds all that leaves it; the user's own Chrome only what a form or a link sends. */
export const isHeldLater = ({ task }: Job, held: HeldSending, clue: string): boolean =>
  leads.test(clue) || (!held.mayHangUp && (!task.mcMode19 || !isPress(held) || isToSend(held)))
