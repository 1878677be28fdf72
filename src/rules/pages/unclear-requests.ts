import { sumIn } from '#rules/money'
import { dayIn } from '#rules/pages/calendar-days'
import { costly, isMoney, ofRange } from '#rules/pages/costs'
import {
  bare,
  type Facts,
  isBesideDeed,
  isCard,
  isChoice,
  isLastChoice,
  isPriced,
  mayDo,
  means,
  orders,
  plural,
  speaksOfDeed,
  speaksOfOrder,
} from '#rules/pages/deed-facts'
import { doesAtOnce, isBesideContract, isSaidOfAll, signsOut } from '#rules/pages/harmless-links'
import { looksUp, namesDeed } from '#rules/pages/named-deeds'
import { onOrOff } from '#rules/pages/question-before-sending'
import { isMadeUp, letters, type Value } from '#rules/pages/read-request'
import { isToken, isWord, plain, wants } from '#rules/pages/site-words'

/**
 * No list has the words of all languages for "show". So whoever can read the page tells whether something only looks something up, and here
 * stands all that the user is asked about whatever that one says.
 */
const certain: readonly [why: string, holds: (f: Facts) => boolean][] = [
  ['its control says what it does', saysDeed],
  ['its site is told to do something', namesDeed],
  ['money goes along', paysSomething],
  ['something is switched on or off', (f) => f.isCostly && !hasOnlySettings(f) && !looksUp(f)],
  [
    'somebody is named, or hears something',
    (f) => f.holdsTyped && !isLookedUp(f) && !looksUp(f) && !isSearchField(f) && !isOfList(f),
  ],
  // They may as well sell something, or switch it off.
  [
    'of mere numbers nobody can tell',
    (f) => f.it.method === 'SEND' && !f.it.values.some(([, value]) => isWord.test(value)),
  ],
  ['the last step of what costs something', isLastStep],
]

export function isOpenQuestion(f: Facts): boolean {
  const { it, press, label, words } = f
  const isFetched = it.method === 'GET'
  // Many fields look up what one types, at an address that is called by that in any language.
  if (press.isTyping) return it.way !== 'page' && (isFetched || isLookedUp(f)) && !f.holdsPerson && !namesDeed(f)
  const isPressed = press.kind === 'press' || (press.kind === 'open' && label !== '')
  if (!isPressed || wants.toAnswer.test(label)) return false
  // "Book a table" is as a rule called so because a form is behind it.
  if (isFetched && it.way === 'page')
    return (
      !doesAtOnce(f) && !signsOut(f) && !(f.holdsTyped && mayDo(words)) && !(isLastChoice(label) && isAmongDeeds(f))
    )
  return !certain.some(([, holds]) => holds(f))
}

/** “Book” in the menu of a site shows where one can. */
function saysDeed(f: Facts): boolean {
  const { it, press, label, binding } = f
  if (means(label, wants.toSave, wants.toDecide)) return true
  const isBinding =
    binding === 'delete' || (binding !== null && !(press.isGuide && f.isBare) && !(looksUp(f) && f.holdsTyped))
  const isOrder = (isBinding || (it.method !== 'GET' && orders(label))) && !toRead.test(label) && !mayName(f)
  // “Up to 50 €” is one of a filter.
  return isOrder || (sumIn(press.label) !== '' && !isCard(press.label) && !looksUp(f))
}

/** A sum that was typed to reckon with it, or the highest price of a filter, is paid by nobody. */
function paysSomething(f: Facts): boolean {
  const isTyped = (value: string) => f.press.filled.some(([, text]) => letters(text) === letters(value))
  const isAsked = ([name, value]: Value) => looksUp(f) && (ofRange.test(name) || isTyped(value))
  return f.it.values.some((pair) => isMoney(pair) && !isAsked(pair))
}

/** An hour or a seat is taken by a press, and "Next" may be what orders. */
function isLastStep({ it, press, label }: Facts): boolean {
  return it.method !== 'GET' && isPriced(press) && (isLastChoice(label) || wants.toGoOn.test(label))
}

/**
 * A postcode or the name of a pier is typed to learn something, and whoever reads the page knows it. Who somebody is, what they write to others and
 * what they pay is asked about in any case.
 */
const isLookedUp = (f: Facts): boolean =>
  // Over a socket people talk to each other, too.
  (/^P/.test(f.it.method) || (f.it.method === 'SEND' && f.press.isTyping === true)) &&
  f.holdsTyped &&
  !f.holdsPerson &&
  (!f.isCostly || hasOnlySettings(f)) &&
  f.press.filled.every(([, text]) => text.length < 60 && !isSentence.test(text))
const isSentence = /(?:\p{L}+\P{L}+){4}\p{L}|\p{Lo}{12}/u

/** What is chosen in a list are words of the page, and who reads it knows what they do. */
const isOfList = ({ press, holdsPerson }: Facts): boolean => press.filled.at(-1)?.[1] === press.label && !holdsPerson

/**
 * "all: true" and "exact: false" only say how something is answered. What is turned on or off by itself is called by its state, or by what it
 * costs.
 */
const hasOnlySettings = (f: Facts): boolean =>
  f.it.values.every(
    (pair) =>
      !isMoney(pair) &&
      !(!f.isElsewhere && onOrOff.test(pair[1]) && (costly.test(plain(pair[0])) || isState.test(bare(pair[0])))),
  )
const isState =
  /^(?:(?:is)?(?:on|off|open|closed|active|enabled?|disabled?|locked|armed)|power|state|status|value|checked|lock|unlock|private|public|published|shared)$/

/** What reads like an order is the name of something to read there: "Claim status", "Rent and deposit". */
const toRead =
  /^fragen (?:&|und) antworten$|^(?:bid|call|checkout|claim|hire|join|lock|rent|swap|transfer|vote) (?:history|status|rules|rates|results|conditions|policy|deadline|fees)$|^rent (?:and|&) (?:deposit|bills|costs|fees|charges)$/

/**
 * “Post office hours” and “Order of the knots” name what is shown, and only who reads the page tells them from “Buy flowers”. An order says
 * by some number what it is for.
 */
const mayName = ({ label, it }: Facts): boolean =>
  (isNamesake.test(label) ||
    ((label.match(/\p{L}{3,}/gu) ?? []).length > 2 && plural.test(label.split(' ').at(-1)!))) &&
  it.values.every(([name, value]) => !/^[\d.,:TZ-]+$/.test(value) || isMadeUp(name, value))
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

/** An entry of a menu, or a tab. */
const isInMenu = ({ it, press, label }: Facts) =>
  press.isGuide === true ||
  // Old web forms name the control.
  it.values.some(([name, value]) => name === '__EVENTTARGET' && /(?:mnu|menu)/i.test(value)) ||
  press.page.elements?.some(
    ({ text, role = '' }) => plain(text) === label && /^(?:tab|menuitem|treeitem)$/.test(role),
  ) === true

const isLink = ({ press, label }: Facts) =>
  press.page.elements?.some(({ text, href }) => plain(text) === label && Boolean(href)) === true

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
