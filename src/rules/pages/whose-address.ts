import { isSamePage, lvHost102 } from '#rules/pages/browser-address'
import { bare, has } from '#rules/pages/deed-facts'
import { isKnownWith, isSignInAt } from '#rules/pages/site-of'
import { inOwnLetters, isKey, isToken, named, says, wordsIn } from '#rules/pages/site-words'

/**
 * Whose word an address is: that of the user, of its own site, or of another one. Whoever opens an invitation or “order again” as themselves has agreed
 * to it by that alone, and none of these sites has asked them. `by` are the pages that lead there or have named it, `own` what it may be for other
 * reasons, such as the user's own words. A front page is everybody's, and so is a sign-in that leads back to whoever has sent them there.
 */
export const isAnothers = (address: string, by: readonly string[], own: readonly string[] = []): boolean =>
  URL.canParse(address) &&
  by.length > 0 &&
  !isFrontPage(address) &&
  !own.some((one) => isSamePage(one, address)) &&
  !signsInFor(by, address) &&
  !isOfThese(by, address)

export function isFrontPage(address: string): boolean {
  const { pathname, search } = new URL(address)
  return pathname + search === '/'
}

const isOfThese = (pages: readonly string[], address: string) =>
  pages.some((page) => isKnownWith(lvHost102(page), address))

/**
 * “login?next=/join” leads on within its own site, as “next=join” does. Some don't say there where they lead back to: that is for who `isLetIn` already, and
 * so is what such a site only gives back to whoever has asked. What they want to know of somebody may have an address for its name.
 */
export function signsInFor(pages: readonly string[], address: string, isLetIn = false): boolean {
  const { searchParams } = new URL(address)
  const leadsTo = [...searchParams].flatMap(([name, value]) => {
    const isGivenBack = isLetIn && value.startsWith('/') && searchParams.has(besideGivenBack.get(name) ?? '')
    if (isGivenBack || isMereName.test(name)) return []
    if (/^(?:https?:\/)?\//i.test(value)) return value
    return named.leadsOn.test(bare(name)) && isPlace.test(value) ? `https://${value}` : []
  })
  return isSignInAt(address) && (isLetIn || leadsTo.length > 0) && leadsTo.every((one) => isOfThese(pages, one))
}
const isMereName = /^(?:scope|audience|resource|acr_values)$/
const besideGivenBack = new Map([
  ['RelayState', 'SAMLRequest'],
  ['state', 'redirect_uri'],
])
/** “join” or “quiz.example/in”, and neither “1” nor what is written in signs. */
const isPlace = /^(?:[a-z][a-z-]*[/?.]|(?!(?:true|yes|false|none)$)[a-z-]{3,}$)/

/** A queue, or who asks about cookies, is told where to lead whoever comes: they are only on the way to that site. */
export const isOnTheWay = (address: string, to: string): boolean =>
  URL.canParse(address) &&
  !isKnownWith(lvHost102(to), address) &&
  [...new URL(address).searchParams.values()].some((told) => /^https?:/i.test(told) && isKnownWith(lvHost102(to), told))

/** “again?order=41” and “buy/7” by their own words, but not “buy/thanks?order=7”: there all is done. */
export function ordersMore(address: string): boolean {
  const { pathname, searchParams } = new URL(address)
  const parts = pathname.split('/').map(wordsIn)
  const last = parts.findLast((words) => words.length > 0) ?? []
  const isDeed = has(parts.flat(), says.atOnce, says.again) && !has(last, says.ends)
  return isDeed || [...searchParams.keys()].some(isAgain)
}
/**
 * Where a shop hasn't told whoever is paid (`to`) how they come back, that leads to where all is done, to what the shop has named itself, as “orders/41”, or to
 * a mere place of it, as “kesz?p=41”, where the number is that of the payment. That somebody has to read first: “liitu/kuld” is one that joins. Any other page
 * may be a further order, whatever it is called.
 */
export function endsOrder(address: string, to: string): boolean | 'once read' {
  const parts = partsOf(address)
  const words = parts.flatMap(wordsIn)
  const isNamed = parts.some((part) => isToken(part) && partsOf(to).includes(part))
  const isPlace = !new URL(address).pathname.split('/').some(isToken) && !mayActAtOnce(address)
  return !ordersMore(address) && (has(words, says.ends) || isNamed || (isPlace && 'once read'))
}
function partsOf(address: string): string[] {
  const { pathname, searchParams } = new URL(address)
  return [...pathname.split('/'), ...searchParams.values()]
}
const isAgain = (name: string) => has(wordsIn(name), says.again)

/**
 * “join?i=77”: by its own words something may be done as soon as it's opened, and “i/77” has none that would say what it is. That proves nothing, and only makes
 * somebody look there first. A long name is the heading of an article.
 */
export function mayActAtOnce(address: string): boolean {
  const all = [...partsOf(address), ...new URL(address).searchParams.keys()].filter(Boolean)
  const saysWhat = (part: string) => (isToken(part) ? /[a-z]{3}[-_][a-z]{3}/i : /\p{L}{3}/u).test(inOwnLetters(part))
  const isMute = all.some(isToken) && !all.some(saysWhat)
  if (isMute) return true
  const parts = all.map(wordsIn)
  const acts = (words: string[]) => words.length < 4 && has(words, says.joins, says.books, says.atOnce, says.again)
  return parts.some(acts)
}

/** A link out of a letter has a key in it, by which its site knows who has got it, wherever it is opened. */
export const tellsWhoComes = (address: string): boolean =>
  URL.canParse(address) &&
  partsOf(address)
    .flatMap((part) => part.split('.'))
    .some(isKey)

/** So may a shorter one out of a message, though as often it is the number of a thing. Whoever reads what a press does there has to reckon with that. */
export const mayTellWhoComes = (address: string): boolean => URL.canParse(address) && partsOf(address).some(isToken)

/**
 * Whether a site sends them back to where it was told to. With many all pages lie at one address, and what stands behind the “?” says which: so that comes
 * back as it was. Only who has something to tell there, such as the number of a payment, may add it.
 */
export function comesBack(told: string, url: string, mayAdd = false): boolean {
  if (!URL.canParse(told) || !URL.canParse(url)) return false
  const [own, now] = [new URL(told), new URL(url)]
  const [wasTold, isNow] = [own, now].map(({ searchParams }) => [...searchParams].map(String)) as [string[], string[]]
  const isSame = own.origin + own.pathname === now.origin + now.pathname && wasTold.every((one) => isNow.includes(one))
  // “Accept” may be the way back itself.
  const isNews = ([name]: [string, string]) => mayAdd && !own.searchParams.has(name) && !isAgain(name)
  return isSame && [...now.searchParams].every((one) => wasTold.includes(String(one)) || isNews(one))
}
