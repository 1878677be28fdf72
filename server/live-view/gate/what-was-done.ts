import { rowsLike } from '#core/readers'
import { isSamePage, lvHost102 } from '#rules/pages/browser-address'
import { isSignInAt } from '#rules/pages/site-of'
import { isFrontPage } from '#rules/pages/whose-address'

/**
 * The links that have ordered something. “Renew” may be a mere link, and to open its address once more would renew twice. So only a press opens it again, or
 * the user who types this very address. This holds over new pages, new tasks and restarts. To go back or to reload leads to the page before it.
 */
export interface LinksDone {
  /** The user has agreed to what that link does, and it has led there. */
  note(url: string, before: string): void
  /** Its answer has only led on to another page. So nobody comes back to this address, and it needn't be kept. */
  forget(url: string): void
  /** The page to open in place of this address: the one before, if it has ordered something. */
  pageFor(url: string): string
}

export interface LinkDone {
  url: string
  before: string
}

const most = 200
const rowsOf = rowsLike<LinkDone>(() => ({ url: '', before: '' }))

export function openLinksDone(
  kept: unknown = [],
  keep: (all: readonly LinkDone[]) => void = () => undefined,
): LinksDone {
  let all: readonly LinkDone[] = rowsOf(kept) ?? []
  const without = (url: string) => all.filter((one) => !isSamePage(one.url, url))
  const change = (now: readonly LinkDone[]) => {
    all = now.slice(-most)
    keep(all)
  }
  const pageFor = (url: string) => all.find((one) => isSamePage(one.url, url))?.before ?? url
  return {
    note(url, from) {
      // The page before may be such a link itself, and then its own page before counts. From another site, the front page is taken.
      const before = lvHost102(from) === lvHost102(url) ? pageFor(from) : new URL('/', url).href
      if (isFrontPage(url) || isSignInAt(url) || isSamePage(before, url)) return
      change([...without(url), { url, before }])
    },
    forget(url) {
      if (pageFor(url) !== url) change(without(url))
    },
    pageFor,
  }
}
