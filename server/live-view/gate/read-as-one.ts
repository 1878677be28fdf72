import { isLastChoice } from '#rules/pages/deed-facts'
import { holds, type Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { plain } from '#rules/pages/site-words'
import { type Cause, typedBy } from './causes'
import { saysNothing } from './covered-by-yes'
import type { Weighed } from './waiting-questions'

/** What a press sends within a moment is read as one thing. Here is told which request of it says most, and which only go beside it. */

/** A request as it was when its page has sent it. An answer may take half a minute, and all of this may have changed by then. */
export interface One {
  weighed: Weighed
  /** The page says it all the time. */
  isHabit: boolean
  /** Its site could have told beforehand what it hears by this, whatever was pressed. */
  isForetold: boolean
  /** The same, by what all pages of that site say. */
  isOfSite: boolean
  /** The page was still loading. */
  isLoading: boolean
  /** It may tell something that was chosen on a page before. */
  isOfChoice: boolean
}

/** What a model, or the user, is asked about in one question. */
export interface Together {
  cause: Cause
  /** The page sends it by itself. What the press has sent was read before, so the page may say something else by now. */
  isByPage: boolean
  /** The user has said yes to the press. So only what the page says since then can be something new. */
  isSince: boolean
  /** What stands on the page by now. */
  words: string
  /** Of that, what no model has read for this press before. */
  news: readonly string[]
  /** All that is sent was read before. */
  isKnown: boolean
  /** The page was read before, when it said something else. */
  isAgain: boolean
  /** The page goes through a row of these by itself, and soon nobody will read the next ones. */
  isInRow?: boolean
  /** The page has said something else each time that a model had read it. So nobody can say what this does. */
  isRestless?: boolean
  /** The request that says most. */
  main: One
  others: readonly One[]
}

/** All that waits for the same answer, from the first request until the question is answered, and after that. */
export interface Group
  extends Pick<Together, 'cause' | 'isSince' | 'words' | 'news' | 'isAgain' | 'isKnown' | 'isInRow'> {
  /** What sends it: somebody types or reads on, a press, or the page by itself. */
  phase: 'typing' | 'press' | 'page'
  /** The page sends it long after a press, so nobody waits for it. */
  isLate: boolean
  all: One[]
  /** Those that are asked about, the main one first. Empty until the question is asked. */
  told: One[]
  /** When a model has begun to read it, and how long it took, in milliseconds. */
  askedAt: number
  took: number
  question?: number | undefined
  /** It waits unread, because the page goes on without an answer. */
  isResting?: boolean
  /** What the page said when a model has begun to read a press. If it says something else at the end, that is read as well. */
  stood?: string | Promise<string | null>
  /** The page was being left then. Such a page answers nobody, and `stood` is what it said last. */
  isLeft?: boolean
  /** “read”: it does nothing. “agreed” and “shut”: the user has said yes or no. */
  state: 'waits' | 'agreed' | 'read' | 'shut'
}

/** It goes to another site than that of its page. */
export const isToOthers = ({ page }: Cause, { url }: Sending): boolean => siteOf(page.url) !== siteOf(url)

/** It is only fetched or counted. That is hardly ever the order itself, so a yes to the press says nothing of it. */
export const goesBeside = ({ method, way }: Sending): boolean => method === 'GET' || way === 'beacon'

/** The page is being left for it. Until it is let out or dropped, nobody can ask that page anything. */
export const leavesPage = ({ way, isFrame, isWindow }: Sending): boolean => way === 'page' && !isFrame && !isWindow

/** The page only tells this and waits for no answer. More of it may come while a slow model reads. */
export const isOnlyTold = ({ phase, isSince, all }: Group): boolean =>
  phase === 'page' && !isSince && all.every(({ weighed }) => weighed.request.way === 'beacon')

/** What was typed is sent as soon as it stands there. */
export const isTyped = ({ isTyping, label, filled }: Cause, { weighed: { request } }: One): boolean =>
  isTyping === true && (!label || filled.some(([, text]) => holds(request, text, true)))

/** Each text in a field may do something else, so each is read by itself. All that comes of reading on in a page is one. */
export const keyOf = (phase: Group['phase'], cause: Cause): string =>
  `${phase} ${phase === 'typing' ? `${cause.page.url} ${typedBy(cause)}` : cause.at}`

/** Many a site counts the click first, and sends its form a moment later. Who is asked about the one would then be asked about the other as well. */
export const mayOnlyCount = ({ filled, label }: Cause, all: readonly One[]): boolean =>
  (filled.length > 0 || isLastChoice(plain(label))) && all.every(({ weighed }) => weighed.request.way === 'beacon')

/** What its own site is told says most about a press. What another site is asked for says least. */
export function rankOf({ page }: Cause, { weighed: { request } }: One): number {
  const isOwn = siteOf(page.url) === siteOf(request.url)
  const isSaid = request.way !== 'beacon' && (request.method !== 'GET' || request.way === 'page')
  return Number(isOwn) * 4 + Number(isSaid) * 2 + Number(request.method !== 'GET')
}

/**
 * Behind a yes a page may order a second thing, whatever it says of that. So its own site gets nothing more than the user knows of, but for signs of life,
 * which say nothing but that somebody is there.
 */
export const mayOrderMore = ({ page }: Cause, { weighed: { request }, isHabit, isOfSite }: One): boolean =>
  !isHabit &&
  !isOfSite &&
  request.method !== 'GET' &&
  request.way !== 'beacon' &&
  siteOf(request.url) === siteOf(page.url) &&
  !saysNothing(request)
