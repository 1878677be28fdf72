import { placeOf } from '#rules/pages/browser-address'
import { judge, type Verdict } from '#rules/pages/needs-yes'
import { kindOf, type Sending } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import { canBeTakenBack, isRecent, type Presses } from './begun-by'
import { type Cause, onlyLeads } from './causes'
import type { ReadFirst } from './read-first'
import type { Weighed } from './waiting-questions'
import type { Departures } from './what-has-left'
import type { Refusals } from './what-was-refused'

/** What has happened in the page so far. */
interface Past extends Pick<ReadFirst, 'isAlone'> {
  addressNow(): string
  habits: Habits
  presses: Presses
  departures: Departures
  refusals: Refusals
}

interface Judged extends Verdict {
  /** The page has another address since that press. */
  hasLedOn: boolean
  /** It would weigh less had the page another address by now. */
  mayChange: boolean
}

/** How much something weighs that has come of that press. */
export function judgeAfter(cause: Cause, { request, content, sentAt }: Weighed, past: Past): Judged {
  const { addressNow, habits, presses, departures, refusals } = past
  const isOfPage = past.isAlone(cause)
  const hasLedOn = !cause.isKept && !isOfPage && placeOf(addressNow()) !== placeOf(cause.page.url)
  // The page before may still be trying to send what was refused there.
  const isOld = onlyLeads(cause) && refusals.findAlike(content, kindOf(request)) !== undefined
  const isLongAgo = !canBeTakenBack(cause.at, sentAt) && !presses.isSilent(cause) && !isOfPage
  const age = { isLate: !isRecent(cause.at, sentAt), isLongAgo }
  const judgeIf = (hasLedOn: boolean) => judge(request, { ...cause, ...age, hasLedOn: hasLedOn && !isOld }, habits)
  const verdict = asRead(judgeIf(hasLedOn), cause, request)
  // The same step once more, after another press: it wasn't one that leads on.
  const isRepeated = verdict.weight === 'step' && (departures.before(content)?.pressedAt ?? cause.at) !== cause.at
  const weight = isRepeated ? 'deed' : verdict.weight
  const mayChange = weight === 'deed' && !isRepeated && !cause.isKept && !hasLedOn && !isOfPage
  return {
    ...{ ...verdict, weight, hasLedOn },
    // A chat beside a form says with each “Next” that somebody is there. So it is read before the user is asked.
    ...(isRepeated && { isOpen: true, isSuspect: true }),
    mayChange: mayChange && (isOld || judgeIf(true).weight !== 'deed'),
  }
}

/** Somebody may read the page first. Where nothing speaks for a deed but what stands there, that decides. */
function asRead(judged: Verdict, { isUnread, isByPage, isTyping }: Cause, { method }: Sending): Verdict {
  if (judged.weight !== 'deed') return judged
  const isDoubtful = (isByPage && judged.isDoubtful) || (isTyping && method === 'GET' && !judged.isSuspect)
  if (isUnread && isDoubtful) return { weight: 'look', why: judged.why }
  return isByPage ? { ...judged, isOpen: true, isToShow: true } : judged
}
