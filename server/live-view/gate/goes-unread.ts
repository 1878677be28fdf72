import type { Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { readsAsWords } from '#rules/pages/site-words'
import type { Cause } from './causes'
import { maySayWho, tellsWhoIsShown } from './given-away'

/**
 * While somebody is there who can read, whatever a page sends waits until they have read what stands there. This is the whole list of what
 * doesn't, in the server's browser and in the user's own Chrome. Beside each stands why somebody who knows it gains nothing by it. What never
 * comes this far is listed in `README.md`.
 */
const unread: readonly [why: string, holds: (one: Judged) => boolean][] = [
  // What the page says by then of those who stay is read with what it says by itself.
  [
    'its site could have told it beforehand: the very same twice before, or numbers that go on as they did',
    ({ isForetold, isPress }) => isForetold && isPress,
  ],
  // By its parts a site learns that its page was opened, and knows that already by the address, which was read. That somebody is still there it
  // knows by the connection, as long as anything is on its way.
  [
    'a part of a page that is still loading, and tells nothing that was chosen before',
    ({ cause, request, isLoading, isOfChoice }) =>
      cause.isByPage === true && isLoading && !isOfChoice && isPart(cause, request),
  ],
  // Another site is asked it only once somebody has read what the press does, or agreed to it (`announced.ts`).
  ['the question whether a press may send something', ({ request, isPress }) => isPress && request.isAhead === true],
]

interface Judged {
  cause: Cause
  request: Sending
  /** Nobody has typed anything for it, nor does the page do it by itself. */
  isPress: boolean
  isForetold: boolean
  isLoading: boolean
  isOfChoice: boolean
}

/** One more thing goes without being asked about: what comes when nothing stands there that nobody has read (`read-first.ts`). */
export const goesUnread = (one: Judged): boolean => unread.some(([, holds]) => holds(one))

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
