import { rowsLike } from '#core/readers'
import { isSamePage, lvHost102 } from '#rules/pages/browser-address'
import { isSignInAt } from '#rules/pages/site-of'
import { isFrontPage } from '#rules/pages/whose-address'

/**
 * “Renew” may be a mere link: whoever opens its address once more has renewed twice. So as the user only a press opens that again, or
 * whoever writes this very address, over new pages, new tasks and restarts. Whoever just wants the page back gets the one before.
 */
export interface LinksDone {
  /** The user has agreed to what that link does, and it has led there. */
  note(url: string, before: string): void
  /** It has only led on to another page, so nobody comes back to it. */
  forget(url: string): void
  /** Where somebody gets who only comes back to that address. */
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
      // From one of them the next may have been pressed, and another site has no page of this one.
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
