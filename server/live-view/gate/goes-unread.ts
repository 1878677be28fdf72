import type { Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { readsAsWords } from '#rules/pages/site-words'
import type { Cause } from './causes'
import { maySayWho, tellsWhoIsShown } from './given-away'
import { leavesUnread } from './leaves-unread'

interface Judged {
  cause: Cause
  request: Sending
  /** Nobody has typed anything for it, nor does the page do it by itself. */
  isPress: boolean
  isForetold: boolean
  isLoading: boolean
  isOfChoice: boolean
}

/** What doesn't even wait for whoever reads the press. What comes when nothing stands there that nobody has read goes as well (`read-before.ts`). */
export const goesUnread = ({ cause, request, isPress, isForetold, isLoading, isOfChoice }: Judged): boolean =>
  // What the page says by then of those who stay is read with what it says by itself.
  leavesUnread('what its site could have told beforehand', isForetold && isPress) ||
  leavesUnread(
    'a part of a page that is still loading',
    cause.isByPage === true && isLoading && !isOfChoice && isPart(cause, request),
  ) ||
  // Another site is asked it only once somebody has read what the press does, or agreed to it (`announced.ts`).
  leavesUnread('the question whether something may be sent', isPress && request.isAhead === true)

/** Without its scripts and styles a page has nothing to say, each has pictures, and much comes from others. */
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
