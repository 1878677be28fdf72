import { endOf, placeOf } from '#rules/pages/browser-address'
import { dayIn } from '#rules/pages/calendar-days'
import { type Facts, has, isLike, isToOne, mayDo, means, orders, plural } from '#rules/pages/deed-facts'
import { isView } from '#rules/pages/harmless-links'
import { isMutation } from '#rules/pages/read-request'
import { isToken, says, wants } from '#rules/pages/site-words'

/**
 * Whether something that is sent names a deed itself, by its method, its address or what is called there. Many a word there only says where that
 * is, as in "book/api/prices", or what is shown, as in "snow/report".
 */
export function namesDeed(f: Facts): boolean {
  const { it, parts, isCall, last } = f
  if (it.method === 'DELETE' || replacesMore(f) || isDoneToOne(f)) return true
  if (it.values.some(([name, value]) => name === 'query' && isMutation(value))) return true
  // "orders/v2"
  const own = parts.map(withoutFillers).filter((part) => part.length > 0)
  const end = isCall ? last : (own.at(-1) ?? last)
  const before = isCall ? own.at(-1) : own.at(-2)
  // What stands farther away says where it is. "subscribe/gold" is done, and "book/prices" is not.
  const isPlace = (word: string) => plural.test(word) || end.every(isRead)
  // "Booking/calendar" with a mere day may show it.
  const isOfDay = f.isBare && dayIn(f.label) !== null && end.every((word) => isRead(word) || says.pages.test(word))
  const isDoneBefore =
    !looksUp(f) && !isOfDay && before?.some((word) => !end.includes(word) && mayDo([word]) && !isPlace(word))
  return isDoneBefore === true || end.some((word) => mayDo([word]) && !isShownBy(word, end, f))
}

const withoutFillers = (part: string[]) => part.filter((word) => !says.fillers.test(word))
const isRead = (word: string) =>
  means(word, says.lists, says.files, says.frames, says.texts, says.things, says.shown, says.searches, says.asks)

/** It sounds like a deed, and is the name of something to read or to look at. */
function isShownBy(word: string, end: readonly string[], f: Facts): boolean {
  const { it, label, isBare, isCall, words } = f
  // Over a socket one subscribes to what is new, and "ReviewsPage" shows them.
  if ((it.method === 'SEND' && word === 'subscribe') || (isCall && end.length > 1 && plural.test(word))) return true
  // "Condition report" and "Schedule 2026". Nobody writes a review without a word.
  const isName = label.endsWith(` ${word}`) && f.binding === null && !orders(label)
  if (isBare && (isName || (says.pages.test(word) && !isLike(word, label)))) return true
  // "setTab", "markAsRead", "culture/set"
  const others = (end.length > 1 ? end : words).filter((one) => one !== word && !says.fillers.test(one))
  const isOfView = (one: string) =>
    means(one, says.frames, says.lists, says.ways, says.settings, says.byItself, says.players)
  return (
    says.anything.test(word) &&
    others.length > 0 &&
    (others.some((one) => says.seen.test(one)) || others.every(isOfView))
  )
}

/** By its method alone nobody knows what is replaced: most keep how a page is shown. A plan or who may see it is more. */
const replacesMore = ({ it, last }: Facts): boolean =>
  /^(?:PUT|PATCH)$/.test(it.method) && has(last, says.contracts, says.ofOne, /^tarif+e?$/)

/**
 * "envelope/7f21" is one thing, and "seat/12/take" does something to it. "match/551/stats" only shows something of it, and many pages ask
 * themselves.
 */
function isDoneToOne(f: Facts): boolean {
  const { it, press, last, words, label, promise } = f
  const isStep = has(last, says.steps) && wants.toGoOn.test(label) && !has(words, says.contracts)
  // What is chosen in a list is told at once to whoever has the next one.
  const isAsked = looksUp(f) || press.isListed || /.{6}[?？]\s*$/u.test(press.label)
  if (it.method === 'GET' || isStep || isAsked) return false
  if (isToken(endOf(it.url))) return placeOf(it.url) !== placeOf(press.page.url)
  // "Player profile" at "player/5/profile", "Show hidden replies" at "posts/5/show-hidden". "events/5/seats" gets one more.
  const isPage = (word: string) => says.pages.test(word) || isRead(word)
  const isNamed = it.values.length === 0 && last.every((word) => isRead(word) || (isPage(word) && isLike(word, label)))
  const isSaid =
    promise === 'look' && (/^(?:show|view|see|get|list|load|fetch)$/.test(last[0] ?? '') || last.every(isPage))
  return isToOne(f) && !isForeign(f) && !isNamed && !isSaid && !(last.every(isRead) && it.values.every(isView))
}

/** "apteki/17/telefon": no list has the words of all languages, and whoever reads the page knows what is done there. */
const isForeign = ({ parts, last }: Facts): boolean =>
  ![...last, ...(parts.at(-2) ?? [])].some((word) => means(word, ...Object.values(says)))

/** It goes to what is called by that, or a button says so. */
export const looksUp = (f: Facts): boolean =>
  !f.holdsPerson &&
  (has(f.last, says.searches) ||
    (f.binding === null && !orders(f.label) && has(f.last, says.asks)) ||
    (f.promise === 'look' && f.holdsTyped && !wants.toGetOne.test(f.label)))
