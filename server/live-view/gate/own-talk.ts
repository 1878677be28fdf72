import { holds, type Sending } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import { siteOf } from '#rules/pages/site-of'
import { headersTold } from '#rules/pages/what-is-sent'
import { isAtOnce, type Presses } from './begun-by'
import { type Cause, isAboutCookies, type KeptAway, onlyLeads } from './causes'
import { isVisit, namesPlace } from './read-before'
import type { Departures } from './what-has-left'

/**
 * What a page says by itself, whatever is pressed there: that it is still open, how far somebody has read, whether there is news. A slow model would read
 * nothing else if it had to read each of these.
 *
 * `isForetold` says what need not be read at all. `mayRest` and `isOldTalk` say what may wait unread, because the page goes on without an answer.
 */
export interface OwnTalk {
  /** The page says this all the time. */
  isHabitual(it: Sending): boolean
  /** Nothing that was typed or chosen for this press goes along. */
  hasNothingOf(cause: Cause, it: Sending): boolean
  /** Both: its site could have told beforehand what it hears by this. */
  isForetold(cause: Cause, it: Sending): boolean
  /** The same, whichever page of its site says it. */
  isOfSite(cause: Cause, it: Sending): boolean
  mayRest(source: Source & { isByPage: boolean; isLate: boolean }, it: Sending): boolean
  /** Another site has heard the same before, but for its numbers. */
  isOldTalk(source: Source, it: Sending): boolean
}

/** What a request comes of. */
interface Source {
  cause: Cause
  /** The user has said yes to the press before. */
  isSince: boolean
}

interface Surroundings {
  presses: Presses
  habits: Habits
  departures: Departures
  addressNow(): string
  /** Its pages fetch this again and again by themselves. */
  isBeat(request: Sending): boolean
}

export function openOwnTalk({ presses, habits, departures, addressNow, isBeat }: Surroundings): OwnTalk {
  // A new header or cookie may say something new, however usual all else is.
  const isHabitual = (it: Sending) => headersTold(it).length === 0 && habits.foretell(it)
  const hasNothingOf = (cause: Cause, it: Sending) =>
    headersTold(it).length === 0 &&
    !presses.takesAlong(cause, it) &&
    !cause.filled.some(([, text]) => holds(it, text, cause.isTyping))

  /** The cookie that says “no tracking” goes along with each request from then on, and orders nothing. */
  const isOfRefusal = (line: string) =>
    presses.kept().some((away) => away.isCookie && isAboutCookies(away.cause) && cookieIn(away) === line)

  return {
    isHabitual,
    hasNothingOf,
    isForetold: (cause, it) => isHabitual(it) && hasNothingOf(cause, it),
    isOfSite: (cause, it) => habits.isOfSite(it) && hasNothingOf(cause, it),
    mayRest({ cause, isByPage, isSince, isLate }, it) {
      // The press has refused cookies, and a model has read that it does no more. Nothing is lost where the site never hears of it.
      if (/^(?:read|seen)$/.test(cause.isForeseen ?? '') && !isByPage && it.way !== 'page' && isAboutCookies(cause))
        return true
      const isFetched = it.method === 'GET' && headersTold(it).every(isOfRefusal) && isBeat(it)
      // A press sends at once what it is for. This comes later, and the page has fetched it all the time.
      if (isFetched && !isSince && !isAtOnce(cause.at)) return true
      // An order that leaves only as its page is left counts for an earlier press. So beside such a message, any order since the latest press will do.
      const hasOrdered = departures.hasOrdered(cause.at) || (it.way === 'beacon' && departures.hasDeeds())
      const isCounter = !isByPage && !isSince && isVisit(cause, it, addressNow())
      // Until the order of this press has left, this may be the order, unless it only tells another site where somebody is.
      if ((isSince || !isByPage) && !hasOrdered && !isCounter) return false
      // Some sites take an order by a message whose answer no page hears. Who only counts visits names the page.
      if (it.way === 'beacon') return namesPlace(cause, it, addressNow())
      const isOfPage = cause.isByPage === true || onlyLeads(cause)
      // The user only wants to know something, and by now the page has fetched what it shows.
      if (isByPage && isLate && !isSince && cause.isForAnswer && it.way !== 'page') return true
      return isByPage && (isSince || isOfPage) && isFetched
    },
    // The page's own site has to get its messages: only by those that left can one tell how their numbers go on.
    isOldTalk: ({ cause, isSince }, it) =>
      !isSince && it.way !== 'page' && siteOf(it.url) !== siteOf(cause.page.url) && habits.hasSaid(it),
  }
}

/** The cookie as `headersTold` writes it. */
export const cookieIn = ({ text }: KeptAway): string => text.replace(/;.*/s, '').replace('=', ': ')
