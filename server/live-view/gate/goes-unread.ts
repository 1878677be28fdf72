import type { Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { readsAsWords } from '#rules/pages/site-words'
import type { Cause } from './causes'
import { maySayWho, tellsWhoIsShown } from './given-away'
import { leavesUnread } from './leaves-unread'

interface Judged {
  cause: Cause
  request: Sending
  /** It comes of a press. Nothing was typed for it, and the page doesn't send it by itself. */
  isPress: boolean
  isForetold: boolean
  isLoading: boolean
  isOfChoice: boolean
}

/**
 * These leave at once, even while a model is reading the press. What was read before leaves unread too, but only where the page says nothing new
 * (`read-before.ts`).
 */
export const goesUnread = ({ cause, request, isPress, isForetold, isLoading, isOfChoice }: Judged): boolean =>
  // Only behind a press that was read as harmless: else a message that has left before may say which hour was touched. Where the page sends it by itself, a
  // line such as “who stays has booked” has to be read with it.
  leavesUnread(
    'what its site could have told beforehand',
    isForetold && isPress && /^(?:read|seen)$/.test(cause.isForeseen ?? ''),
  ) ||
  leavesUnread(
    'a part of a page that is still loading',
    cause.isByPage === true && isLoading && !isOfChoice && isPart(cause, request),
  ) ||
  // The gate answers this question in place of the other site, which is asked only once the request itself may go (`announced.ts`).
  leavesUnread('the question whether something may be sent', isPress && request.isAhead === true)

/** A part that any page is made of: scripts, styles and pictures, or what it gets from other sites without telling them who is there. */
function isPart({ page }: Cause, request: Sending): boolean {
  const { method, url, values } = request
  const { pathname } = new URL(url)
  return (
    method === 'GET' &&
    ((siteOf(page.url) !== siteOf(url) && !tellsWhoIsShown(request, page) && !maySayWho(request)) ||
      (/\.(?:m?js|css|woff2?|ttf)$/.test(pathname) && !values.some((pair) => readsAsWords(pair[1] || pair[0]))) ||
      (values.length === 0 && /\.(?:svg|png|jpe?g|gif|webp|avif|ico|mp[34]|webm)$/.test(pathname)))
  )
}
