import { isPlainOrder } from '#rules/pages/binding-labels'
import { dayIn } from '#rules/pages/calendar-days'
import {
  agrees,
  type Facts,
  has,
  isBesideDeed,
  isChoice,
  isLastChoice,
  isPriced,
  mayDo,
  speaksOfDeed,
  speaksOfOrder,
} from '#rules/pages/deed-facts'
import { doesAtOnce, isBesideContract, isSaidOfAll, signsOut } from '#rules/pages/harmless-links'
import type { Press } from '#rules/pages/needs-yes'
import { holds } from '#rules/pages/read-request'
import { isToken, plain, says, wants, wordsIn } from '#rules/pages/site-words'
import { isInForm } from '#rules/pages/typed-as-sent'

/**
 * A word proves nothing: “Salvador” begins like “save”, a hotel has a transfer, and “open: true” may ask for what is open. So it only makes
 * whoever reads the page look twice, and here stands the little that the user is asked about whatever that one says: what is called an order and
 * nothing else, what agrees to terms or pays, many ticked boxes, and an address that does something and that no page has named.
 */
export function bindsPlainly(f: Facts): boolean {
  const { it, press, label } = f
  const isFollowed = it.method === 'GET' && it.way === 'page'
  const isUnnamed = press.kind === 'open' && label === ''
  const isMessage = it.method !== 'GET' && press.filled.some(([, text]) => toOthers.test(text) && holds(it, text))
  const isNamed = isPlainOrder(label, isMessage, false) || (isPlainOrder(label, isMessage) && isAtTill(press))
  // “Book” in the menu of a site shows where one can.
  const isOrder = isNamed && !(press.isGuide && f.isBare && f.binding === 'buy')
  return agrees(f) || sendsMany(f) || ((isUnnamed || isOrder) && (!isFollowed || doesAtOnce(f)))
}
/** “Step 2 of 3 · Next”, below 214 friends who are ticked: all of them go along, and may get a letter. */
export const sendsMany = ({ it, press, label }: Facts): boolean => {
  const ticked = press.page.elements?.filter((one) => isTicked(one) && isInForm(one, press)).length ?? 0
  const isStep = wants.toGoOn.test(label) || wants.toAnswer.test(label)
  return isStep && it.method !== 'GET' && ticked > few && it.values.length >= ticked
}
const few = 5
const isTicked = ({ type = '', role = '', value }: { type?: string; role?: string; value?: string }) =>
  /^(?:checkbox|switch)$/.test(role || type) && value === 'checked'

/** Where the site has kept a card, a cart needs no other step. */
const isAtTill = ({ page }: Press) => has(wordsIn(page.url), says.till, says.pays) || says.keptCard.test(page.text)
/** Some words, or an address of somebody. */
const toOthers = /(?:\p{L}+\P{L}+){3}\p{L}|\p{Lo}{6}|\S@\S/u

/** Some word speaks for a deed. */
export function mayBeDeed(f: Facts): boolean {
  const { it, press, label, words } = f
  const isLast = isLastChoice(label)
  // “Book a table” is as a rule called so because a form is behind it.
  if (it.method === 'GET' && it.way === 'page')
    return doesAtOnce(f) || signsOut(f) || (f.holdsTyped && mayDo(words)) || (isLast && isAmongDeeds(f))
  return (
    f.promise === 'deed' ||
    f.isCostly ||
    f.holdsPerson ||
    (f.holdsTyped && !press.isTyping) ||
    it.method === 'DELETE' ||
    mayDo(words) ||
    wants.toAnswer.test(label) ||
    (it.method !== 'GET' && (isLast || wants.toGoOn.test(label)) && isPriced(press))
  )
}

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
