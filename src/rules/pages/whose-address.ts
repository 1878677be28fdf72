import { isSamePage, lvHost102 } from '#rules/pages/browser-address'
import { isKnownWith, isSignInAt } from '#rules/pages/site-of'
import { isToken } from '#rules/pages/site-words'

/**
 * Whose word an address is: that of the user, of its own site, or of another one. Whoever opens an invitation or “order again” as themselves has agreed
 * to it by that alone, and none of these sites has asked them. `by` are the pages that lead there or have named it, `own` what it may be for other
 * reasons, such as the user's own words. A front page is everybody's, and so is a sign-in that leads back to whoever has sent them there.
 */
export function isAnothers(address: string, by: readonly string[], own: readonly string[] = []): boolean {
  if (!URL.canParse(address)) return false
  const { pathname, search, searchParams } = new URL(address)
  if (pathname + search === '/' || own.some((one) => isSamePage(one, address))) return false
  const isOfThese = (url: string) => by.some((page) => isKnownWith(lvHost102(page), url))
  // “login?next=/join” leads on within its own site.
  const leadsTo = [...searchParams.values()].filter((value) => /^(?:https?:\/)?\//i.test(value))
  const isTheirSignIn = isSignInAt(address) && leadsTo.length > 0 && leadsTo.every(isOfThese)
  return by.length > 0 && !isTheirSignIn && !isOfThese(address)
}

/**
 * Whether a site sends them back to where it was told to. With many all pages lie at one address, and what stands behind the “?” says which: so that comes
 * back as it was. A number of a waiting room may join it, but nothing that could say more.
 */
export function comesBack(told: string, url: string): boolean {
  if (!URL.canParse(told) || !URL.canParse(url)) return false
  const [own, now] = [new URL(told), new URL(url)]
  const wasTold = [...own.searchParams].map(String)
  const isNow = [...now.searchParams].map(String)
  const isSilent = (value: string) => value.length >= 8 && isToken(value.replace(/[.~=+]/g, ''))
  const isSame = own.origin + own.pathname === now.origin + now.pathname && wasTold.every((one) => isNow.includes(one))
  return isSame && [...now.searchParams].every((one) => wasTold.includes(String(one)) || isSilent(one[1]))
}
