import { sumIn } from '#rules/money'
import { endOf } from '#rules/pages/browser-address'
import { dayIn } from '#rules/pages/calendar-days'
import { costly, isMoney } from '#rules/pages/costs'
import {
  bare,
  type Facts,
  has,
  isBesideDeed,
  isCard,
  isChoice,
  isLastChoice,
  isPriced,
  isToOne,
  mayDo,
  means,
  orders,
  plural,
  speaksOfDeed,
  speaksOfOrder,
} from '#rules/pages/deed-facts'
import { doesAtOnce, isBesideContract, isSaidOfAll, isShowing, signsOut } from '#rules/pages/harmless-links'
import { onOrOff } from '#rules/pages/question-before-sending'
import { isMadeUp, isMutation } from '#rules/pages/read-request'
import { isToken, isWord, plain, says, wants } from '#rules/pages/site-words'

/**
 * No list has the words of all languages for "show". So where nothing speaks for a deed, whoever can read the page may tell
 * that it only looks something up.
 */
export function isOpenQuestion(f: Facts): boolean {
  const { it, press, label, binding, words } = f
  const isPressed = press.kind === 'press' || (press.kind === 'open' && label !== '')
  const isFetched = it.method === 'GET'
  // Many fields look up what one types, at an address that is called by that in any language.
  if (press.isTyping)
    return (
      press.isUnread === true && it.way === 'request' && (isFetched || isLookedUp(f)) && !f.holdsPerson && !mayDo(words)
    )
  if (!isPressed || wants.toAnswer.test(label)) return false
  // "Book a table" is as a rule called so because a form is behind it.
  if (isFetched && it.way === 'page')
    return (
      !doesAtOnce(f) && !signsOut(f) && !(f.holdsTyped && mayDo(words)) && !(isLastChoice(label) && isAmongDeeds(f))
    )
  // “Book” in the menu of a site shows where one can.
  const isSearch =
    has(f.last, says.searches) ||
    (f.promise !== 'deed' && has(f.last, says.asks)) ||
    (f.promise === 'look' && f.holdsTyped && !wants.toGetOne.test(label))
  const isBinding =
    binding === 'delete' || (binding !== null && !(press.isGuide && f.isBare) && !(isSearch && f.holdsTyped))
  const isOrder = (isBinding || (!isFetched && orders(label))) && !toRead.test(label) && !mayName(f)
  const isSaid = isOrder || (sumIn(press.label) !== '' && !isCard(press.label))
  if (isSaid || means(label, wants.toSave, wants.toDecide)) return false
  // "step/3" is one of a form.
  const isStep = has(f.last, says.steps) && wants.toGoOn.test(label) && !has(words, says.contracts)
  const isOfOne = !isStep && (isToOne(f) || isToken(endOf(it.url)))
  const isAsking = /.{6}[?？]\s*$/u.test(press.label)
  const isChange = it.values.some(([name, value]) => name === 'query' && isMutation(value))
  // Over a socket one subscribes to what is new.
  const isDeedThere = (word: string) => it.method !== 'SEND' || word !== 'subscribe'
  // A reply is sent to "replies", and "replies/batch" is called by what is done with them.
  // So is what "ReviewsPage" shows: a call that does something has a word for that beside it.
  const isKind = (word: string) =>
    press.isUnread === true && plural.test(word) && (!f.last.includes(word) || (f.isCall && f.last.length > 1))
  const doing = (isSearch ? f.last : words).filter((word) => isDeedThere(word) && !isKind(word))
  const isDone = mayDo(doing) || (isOfOne && !isFetched && !isAsking && !isSearch)
  const isTicked = isBoxOf(f)
  const isMethod = /^(?:GET|POST|SEND)$/.test(it.method) || (isTicked && /^(?:PUT|PATCH)$/.test(it.method))
  if (!isMethod || isDone || isChange) return false
  // Of mere numbers nobody can tell: they may as well sell something, or switch it off.
  if (it.method === 'SEND' && !it.values.some(([, value]) => isWord.test(value))) return false
  if (isSearchField(f) || (isSearch && f.holdsTyped && !f.holdsPerson)) return true
  // What is chosen in a list are words of the page, and who reads it knows what they do.
  const isOfList = press.filled.at(-1)?.[1] === press.label
  const isCostly = f.isCostly && !(press.isUnread === true && hasOnlySettings(f))
  const isChosen = press.isUnread === true && isOfList && !isCostly && !f.holdsPerson
  const isLast = !isFetched && isPriced(press) && (isLastChoice(label) || wants.toGoOn.test(label))
  const isBare = (!f.holdsTyped && !isCostly) || isLookedUp(f)
  if (!isChosen && (!isBare || isLast)) return false
  if (press.isLate || isForCart(f) || isShowing(label)) return true
  // Who reads all that stands there tells them apart. And what a script fetches hardly ever does anything.
  return (
    press.isUnread === true ||
    !isAmongDeeds(f) ||
    ((isFetched || isGuide(f) || dayIn(label) !== null) && !isLastChoice(label))
  )
}

/**
 * A postcode or the name of a pier is typed to learn something, and whoever reads the page knows it. Who somebody is, what they write to others and
 * what they pay is asked about in any case.
 */
const isLookedUp = ({ it, press, holdsTyped, holdsPerson, isCostly }: Facts): boolean =>
  press.isUnread === true &&
  it.method === 'POST' &&
  holdsTyped &&
  !holdsPerson &&
  !isCostly &&
  press.filled.every(([, text]) => text.length < 60 && !isSentence.test(text))
const isSentence = /(?:\p{L}+\P{L}+){4}\p{L}|\p{Lo}{12}/u

/** A box that was ticked is told by its state, and who reads its name knows what that does: “With a balcony” or “Renew each year”. */
const isBoxOf = ({ press, label }: Facts): boolean =>
  press.isUnread === true &&
  press.page.elements?.some(
    ({ type = '', role = '', text }) => /^(?:checkbox|radio|switch)$/.test(role || type) && plain(text) === label,
  ) === true

/**
 * "all: true" and "exact: false" only say how something is answered. What is turned on or off by itself is called by its state, or by what it
 * costs.
 */
const hasOnlySettings = (f: Facts): boolean =>
  f.it.values.every(
    (pair) =>
      !isMoney(pair) && !(onOrOff.test(pair[1]) && (costly.test(plain(pair[0])) || isState.test(bare(pair[0])))),
  )
const isState =
  /^(?:(?:is)?(?:on|off|open|closed|active|enabled?|disabled?|locked|armed)|power|state|status|value|checked|lock|unlock)$/

/** What reads like an order is the name of something to read there: "Claim status", "Rent and deposit". */
const toRead =
  /^(?:bid|call|checkout|claim|hire|join|lock|rent|swap|transfer|vote) (?:history|status|rules|rates|results|conditions|policy|deadline|fees)$|^rent (?:and|&) (?:deposit|bills|costs|fees|charges)$/

/**
 * “Post office hours” and “Order of the knots” name what is shown, and only who reads the page tells them from “Buy flowers”. An order says
 * by some number what it is for.
 */
const mayName = ({ press, label, it }: Facts): boolean =>
  press.isUnread === true &&
  (isNamesake.test(label) ||
    ((label.match(/\p{L}{3,}/gu) ?? []).length > 2 && plural.test(label.split(' ').at(-1)!))) &&
  it.values.every(([name, value]) => !/^[\d.,]+$/.test(value) || isMadeUp(name, value))
/** “Book club” is a thing, as “Order form” is, and “Book now” is none. */
const isNamesake =
  /^(?:book|order|post|request|register|transfer|vote|call|claim|rent|lock|clock|bid|swap) (?!(?:now|all|here|online|today|it|this|these|that|the|an?|my|your|our|for|with|both|one|two|three|me|us)(?![a-z]))[a-z]{3,}$/

/**
 * The page speaks of ordering, booking or money there, or was led there by that: a mere name may do it. A day is looked at before
 * an hour of it is booked, so with a day only what stands right beside it counts, and not what it costs. Nor has a menu that
 * fetches something to do with the prices below it.
 */
const isAmongDeeds = ({ it, press, label }: Facts) =>
  dayIn(label) === null && !(press.isGuide && it.method === 'GET' && !isLastChoice(label))
    ? isBesideDeed(press) ||
      (press.page.headings ?? []).slice(0, 3).some(speaksOfDeed) ||
      (isLastChoice(label) && isPriced(press))
    : speaksOfOrder(press.around)

/**
 * By its place on the page, or as a day: that such a control does more than show something is rare, unless one pays or books right
 * there.
 */
export const isMadeToShow = (f: Facts): boolean =>
  (isPlainLink(f) && !isBesideContract(f)) || ((isInMenu(f) || dayIn(f.label) !== null) && !isAmongDeeds(f))

/** To an address that says nothing but what it is called. */
const isPlainLink = (f: Facts) =>
  f.it.method === 'GET' && isLink(f) && !isChoice(f.label) && !isSaidOfAll(f) && !namesOne(f)

/** "swap?shift=5512" */
const namesOne = ({ it }: Facts) =>
  [...new URL(it.url).pathname.split('/'), ...it.values.map(([, value]) => value)].some(isToken)

/** An entry of a menu, a tab, or a link that stays where it is. */
const isGuide = (f: Facts) => isInMenu(f) || isLink(f)

const isInMenu = ({ it, press, label }: Facts) =>
  press.isGuide === true ||
  // Old web forms name the control.
  it.values.some(([name, value]) => name === '__EVENTTARGET' && /(?:mnu|menu)/i.test(value)) ||
  press.page.elements?.some(
    ({ text, role = '' }) => plain(text) === label && /^(?:tab|menuitem|treeitem)$/.test(role),
  ) === true

const isLink = ({ press, label }: Facts) =>
  press.page.elements?.some(({ text, href }) => plain(text) === label && Boolean(href)) === true

/** So many of a thing, and no word of how it is paid or sent. */
const isForCart = ({ it, words }: Facts) =>
  has(words, says.cart) && !has(words, says.till) && it.values.some(([, value]) => /^\d{1,3}$/.test(value))

/** One short thing was typed, and nothing goes along but what the page adds by itself. */
export function isSearchField({ it, press, holdsTyped, holdsPerson, isCostly }: Facts): boolean {
  // "query { days(place: $q) }" only says how it is answered.
  const isForm = (name: string, value: string) => name === 'query' && value.includes('{')
  const said = it.values.filter(
    ([name, value]) => value !== '' && !isMadeUp(name, value) && !/token/i.test(name) && !isForm(name, value),
  )
  const isOne = press.filled.length === 1 && said.length === 1 && said[0]![1].length < 60
  return holdsTyped && isOne && !holdsPerson && !isCostly
}
