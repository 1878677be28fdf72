import { sumIn } from '#rules/money'
import { placeOf } from '#rules/pages/browser-address'
import { isHour, isMonth, namesDay } from '#rules/pages/calendar-days'
import { refusesTracking } from '#rules/pages/cookie-walls'
import { isWhole, placeOfPress, pricesIn, pricesShown, withBefore, withoutOtherTiles } from '#rules/pages/costs'
import { formOf, isChoice, isSeat, isShowing, speaksOfDeed } from '#rules/pages/deed-facts'
import { hasTurned } from '#rules/pages/page-controls'
import type { Press } from '#rules/pages/press'
import {
  headingOf,
  isControl,
  isIn,
  linesOf,
  nearestHeadings,
  notIn,
  onlyGoesOn,
  turnedTo,
} from '#rules/pages/question-before-sending'
import { holds, kindOf, type Sending } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import { maySayMore, setOn } from '#rules/pages/set-choices'
import { siteOf } from '#rules/pages/site-of'
import { isToken, isWord, plain, says, wants } from '#rules/pages/site-words'
import { oneLine } from '#rules/text'
import { formOf as formOfLine, linesIn } from './said-lines'
import { countOf, type Refused } from './what-was-refused'

/** The press that a request comes of, in its page or in one before, with all that a question about it has to tell. */
export type Cause = Press & {
  at: number
  /** The request has waited with a worker or in the storage of the site. So it may be sent long after the press, and by another page. */
  isKept?: boolean
  /** The press has only led to a page, and that page sends this by itself. */
  isByPage?: true
  /** When that page has come. */
  arrivedAt?: number
  /** The page sends this as it is being left. */
  isParting?: true
  /** The press before may have begun it just as well. Then the label has both names. */
  either?: readonly [earlier: string, latest: string]
  /** Before the press was made, a model has read that it does nothing (“seen”: as the page stood then), or the user has agreed to it. */
  isForeseen?: 'read' | 'seen' | 'agreed'
  /** For an entry that was chosen in a list: the press before it. The entry itself is no step on the way to the next press. */
  beforeList?: Cause | undefined
  /** What stood in the fields when it was pressed, where something was typed since. */
  filledBefore?: Press['filled']
}

/** What a press has stored in the browser, and a later page may send. */
export interface KeptAway {
  cause: Cause
  text: string
  isCookie?: boolean
}

/**
 * A press together with what has led to it. “Book now” alone says nothing: the lamp, the day and the price may have been chosen some presses before. `latest`
 * is the press before, which has the same of those before it.
 */
export function ledTo(now: Press, latest: Press | undefined): Press {
  // To open the address of another site is a new beginning.
  const isElsewhere = latest?.kind === 'open' && siteOf(latest.page.url) !== siteOf(now.page.url)
  if (!latest || isElsewhere || refusesTracking(latest.page, latest.label)) return now
  const { page, label, around, after = '' } = latest
  const isSame = page.url === now.page.url
  // An open list shows the prices of all its entries. So only the prices from before count.
  const cost = isInList(label, now.page) ? (latest.costBefore ?? []) : costUpTo(latest, now.page)
  const isSet = isSetInRow(latest, now)
  const known = {
    ...now,
    costBefore: cost,
    about: aboutOf(latest, now),
    chosen: chosenUpTo(latest, isSign(now) ? '' : now.label, isSame).map((one) => calledNow(one, page, now.page)),
    picked: pickedUpTo(latest, now),
    ...((isSet || countOf(now.label, page.elements) === 0) && { isOpened: true as const }),
    setBefore: setUpTo(latest, now.page),
    ...(isOnWay(label) && latest.thing && { thing: latest.thing }),
    ofRow: isSet || onlyGoesOn(label) || isInList(label, now.page) ? (latest.ofRow ?? '') : '',
    ...(isSet && { after }),
  }
  if (isSame && notIn(page.text, (now.around || now.label).split(' · ')).length === 0) return known
  const { headings = [] } = now.page
  const isOld = (heading: string) => page.headings?.includes(heading) === true
  // New headings come first. Of the old ones the last is the nearest, and the first is often the name of the site.
  const old = isSame ? headings.filter(isOld).reverse() : headings.filter(isOld)
  return {
    ...known,
    // The row of the press before: “3.8 m” says nothing without it.
    before: isSame && !onlyLeads(latest) && isWord.test(around) ? rowBefore(latest, now) : '',
    after: isSet || onlyGoesOn(label) ? after : label,
    ...(!isOnWay(label) && { thing: label }),
    ofRow: known.ofRow || rowOf(latest),
    page: { ...now.page, headings: [...headings.filter((one) => !isOld(one)), ...old] },
  }
}

/** The lines in `words` that are new, as against all that is known of the page. */
export function newsIn(words: string, { label, page, around, painted, filled }: Press): string {
  const typed = filled.map(([, text]) => text)
  const before = [page.text, page.painted, painted, around.replaceAll(' · ', '\n'), ...typed].join('\n')
  const known = new Set(linesIn(before).map(formOfLine))
  const news = linesIn(words).filter((line) => !known.has(formOfLine(line)))
  if (news.length === 0) return ''
  // A line may be put together from known parts, and then it is nothing new.
  const parts = [...linesIn(before), label].sort((one, other) => other.length - one.length)
  const isMore = (line: string) => isWord.test(parts.reduce((left, part) => left.replace(part, ' '), line))
  return news.filter(isMore).join('\n')
}

/** The thing that the form is about: what was pressed on the way there, if the page still has its name. “Continue” and “Show the map” are no things. */
function aboutOf(latest: Press, { page, filled }: Press): string {
  const { label, about = '', isGuide } = latest
  const isThing = !isOnWay(label) && !isShowing(plain(label)) && isWord.test(label)
  if (isThing && isIn(page.text, label) && !isControl(page, label)) return label
  // The menu has led away from the thing, as from a lamp to “Contact”.
  const isLeft = isGuide === true && onlyLeads(latest) && !isIn(page.text, about)
  // The site asks something in a window of the browser, which doesn't say what the form behind it is about.
  const behind = page.isQuestion && filled.length > 0 ? headingOf(latest) : ''
  // The form may only say “Your details”. Then the heading above “Go on” or “Sign up” tells what it is for: “Judo for children”.
  const isFirst = onlyGoesOn(label) && !latest.thing && !latest.after
  const isToForm = page.url !== latest.page.url && (isFirst || (speaksOfDeed(label) && filled.length > 0))
  // A heading that both pages have is the name of the site.
  const own = latest.page.headings?.filter((one) => !page.headings?.includes(one)) ?? []
  const over = isToForm && !rowOf(latest) ? headingOf({ ...latest, page: { ...latest.page, headings: own } }) : ''
  const above = isStepOf(page, over) ? lineUnder(over, latest.page.text) : over
  return isLeft ? '' : about || behind || above
}

/** The heading is a numbered step, such as “1. Class”, and this page has the next one. Then the line below it says more. */
function isStepOf({ headings = [] }: Press['page'], heading: string): boolean {
  const numbered = /^(\D{0,12})(\d{1,2})(?=[.:)/ ])/u
  const [, name, number] = numbered.exec(heading) ?? []
  return headings.some((one) => {
    const [, other, next] = numbered.exec(one) ?? []
    return number !== undefined && other === name && Number(next) > Number(number)
  })
}
function lineUnder(heading: string, text: string): string {
  const lines = text.split('\n').map(oneLine).filter(Boolean)
  return lines[lines.indexOf(oneLine(heading)) + 1] ?? ''
}

/** The row of the button, where others have a button of the same name. “Reserve” may open a form that doesn't say which book it is for. */
function rowOf({ label, around, page }: Press): string {
  const alike = page.elements?.filter(({ text }) => text === label) ?? []
  // Two links of one name that lead to the same page count as one, such as “Contact” at the top and the bottom.
  const isOneOf = new Set(alike.map(({ href }, place) => href || place)).size > 1
  return isOneOf && isWord.test(around) && !isOnWay(label) ? around : ''
}

/** “Reserve” in a row has opened a form, and there “Without a driver” was chosen, or one more: the form is still about that row. */
const isSetInRow = (latest: Press, { label, page: { elements = [] } }: Press): boolean =>
  Boolean(latest.ofRow && latest.isOpened) &&
  label !== latest.after &&
  (isSign(latest) || elements.some(({ text, value = '' }) => text === latest.label && /^(?:un)?checked$/.test(value)))

/** The press has opened a list. To choose an entry takes another press. */
const isInList = (label: string, { elements = [] }: Press['page']) =>
  elements.some(
    ({ type, role, text, value }) => (type === 'select-one' || role === 'combobox') && [text, value].includes(label),
  )

/** It is a step on the way to an order: a day, an hour or a seat, or “Next”. */
const isOnWay = (label: string) => isChoice(plain(label)) || onlyGoesOn(label)

/** The prices that were told on the way. The last step of a form often has none, nor has the question whether one is sure. */
function costUpTo(latest: Press, next: Press['page']): readonly string[] {
  const { label, around, page, costBefore } = latest
  if (hasTurnedOff(latest, next) && !next.isQuestion) return costBefore ?? []
  if (!isOnWay(label) && !next.isQuestion) return sumIn(around) && isWhole(around) ? [around] : []
  const shown = pricesShown(pricesIn(page, label), latest, false)
  // Of what lies behind a question of the site nothing is gone.
  const taken = next.isQuestion ? shown : withoutOtherTiles(shown, latest, next)
  return withBefore(taken.slice(-mostPrices), costBefore)
}
const mostPrices = 3

/** An extra was on, and is no more. Some pages turn it on again, and one that has gone may have led on to its order. */
const hasTurnedOff = (press: Press, { elements = [] }: Press['page']) => {
  const there = elements.filter(({ text, value }) => text === press.label && value)
  return turnedTo(press).startsWith('☐') && there.length > 0 && !there.some(({ value }) => value === 'checked')
}

/**
 * The row of the press before, if it still says what this one is about. Not where that press has only led on to the next thing, such as “›” to the next lamp.
 */
function rowBefore(latest: Press, now: Press): string {
  const { label, page } = latest
  const around = hasTurnedOff(latest, now.page) ? latest.around.replace(label, () => `☐ ${label}`) : latest.around
  if (isCountedOn(around, now.page.text)) return ''
  const there = countOf(label, now.page.elements)
  const isStillThere = label !== now.label && there > 0 && there >= countOf(label, page.elements)
  // The control is still there, but some words of its row are gone: another thing has taken the place.
  return isStillThere && notIn(now.page.text, around.split(' · ')).length > 0 ? '' : around
}

/** Only a number in the line has changed since: “Adult £12.00 2” is “Adult £12.00 3” by now. */
const isCountedOn = (line: string, text: string) => {
  const [form, forms] = [line, text].map((one) => one.replace(/\p{Nd}+/gu, '0')) as [string, string]
  return !isIn(text, line) && isIn(forms, form)
}

/** The boxes and fields that were set in earlier steps of a form, also by the page itself. The last step sends them, and may not show them. */
function setUpTo({ label, page, setBefore = [] }: Press, now: Press['page']): readonly string[] {
  if (!isOnWay(label)) return []
  const here = label && onlyGoesOn(label) ? setOn({ elements: page.elements ?? [] }) : []
  const there = [now.text, ...setOn({ elements: now.elements ?? [] })].join('\n')
  const all = [...new Set([...setBefore, ...here])].filter((line) => !isIn(there, line.replace(/^[☑◉] |^.*: /, '')))
  // Of thirty questions one may ask how often it comes.
  const tells = (line: string) => sumIn(line) !== '' || says.spans.test(plain(line)) || maySayMore(line)
  const kept = all.toSorted((one, other) => Number(tells(one)) - Number(tells(other))).slice(-mostSet)
  return all.filter((line) => kept.includes(line))
}
const mostSet = 6

/** A mere “+” or “−”, which may be called “Add 1” for those who can't see it. So its number is no day. */
const isSign = ({ label, page }: Press) =>
  page.elements?.some(({ text, ariaLabel }) => ariaLabel === label && /^[+＋−–-]$/.test(text)) === true

/**
 * The days, hours and seats that were pressed on the way. A new day takes the place of the one before. In a table, the day of an hour may only stand in its
 * row.
 */
function chosenUpTo(latest: Press, next: string, isSamePage: boolean): string[] {
  const { label, around, chosen = [] } = latest
  const before = isOnWay(label) || isSamePage ? chosen : []
  const isDayOpen = isHour(label) && ![label, ...before].some(namesDay)
  const day = isDayOpen ? around.split(' · ').filter((part) => part.length < 40 && namesDay(part)) : []
  const all = [...before, ...day, ...(isChoice(plain(label)) && !isSign(latest) ? [withMonth(latest)] : [])]
  return all.filter((one, place) => ![...all.slice(place + 1), next].some((later) => takesPlace(later, one)))
}
/** A “9” stands in each of two months that lie side by side. But below “Guests” a “2” is how many come. */
function withMonth(press: Press): string {
  const { label, around, page } = press
  const parts = around.split(' · ')
  const month = /^\p{Nd}{1,2}$/u.test(label) && parts.find(isMonth)
  if (!month) return label
  const lines = linesOf(page)
  const place = placeOfPress(lines, press)
  const [nearest] = parts.toSorted((one, other) => lines.lastIndexOf(other, place) - lines.lastIndexOf(one, place))
  if (parts.length > 1 && (nearest !== month || countOf(label, page.elements) > 1)) return label
  const isFirst = /[月월]$/.test(month)
  return isFirst ? `${month}${label}${month.endsWith('月') ? '日' : '일'}` : `${label} ${month}`
}

/**
 * Of what was chosen there, all that is set by now, each with its own heading: two questions may have the answer “None”. What was set in earlier steps is known by
 * `setUpTo`.
 */
function pickedUpTo(latest: Press, now: Press): Press['picked'] {
  const { page } = now
  const labels = [...(latest.picked ?? []).map(([, label]) => label), latest.label]
  const radios = page.elements?.filter(({ type, role }) => [type, role].includes('radio')) ?? []
  const lines = linesOf(page)
  const headingOver = (one: (typeof radios)[number]) => {
    const alike = radios.filter(({ text }) => text === one.text)
    const places = lines.flatMap((line, at) => (isIn(line, one.text) ? at : []))
    if (alike.length > 1 && alike.length !== places.length) return ''
    const end = alike.length > 1 ? places[alike.indexOf(one)]! + 1 : undefined
    const upTo = { ...page, text: lines.slice(0, end).join('\n') }
    return nearestHeadings({ ...now, label: one.text, page: upTo })[0] ?? ''
  }
  const isPicked = ({ text, value }: (typeof radios)[number]) => value === 'checked' && labels.includes(text)
  return radios.filter(isPicked).map((one) => [headingOver(one), one.text])
}

/** “1 guest” opens a window to set how many come, and is called “2 guests” from then on. The control before it is still the same. */
function calledNow(label: string, before: Press['page'], now: Press['page']): string {
  const [old = [], controls = []] = [before, now].map(({ elements = [] }) => elements.map(({ text }) => text))
  const place = old.indexOf(label)
  const isOther = isHour(label) || namesDay(label) || isSeat(plain(label))
  // “Room 12” may be no button any more where “Room 14” is offered beside it.
  if (place < 0 || isOther || isIn(now.text, label)) return label
  const next = controls[place > 0 ? controls.indexOf(old[place - 1]!) + 1 : 0] ?? ''
  const [one, other] = [startsIn(label), startsIn(next)]
  const isSame = one !== '' && other !== '' && (one.startsWith(other) || other.startsWith(one))
  return isSame && !old.includes(next) && /\p{Nd}/u.test(next) ? next : label
}
/** With another number, many a word has another ending, and “1 child” may have come behind it. */
const startsIn = (label: string) => (plain(label).match(/\p{L}+/gu) ?? []).map((word) => word.slice(0, 2)).join(' ')

/** Only the same kind of thing takes the place of the one before. “1 child” comes with “2 adults”, and one may take two seats. */
function takesPlace(later: string, one: string): boolean {
  const isWhen = isHour(one) || namesDay(one)
  const isSameThing = isWhen || plain(later).replace(/\d/g, '') === plain(one).replace(/\d/g, '')
  return formOf(later) === formOf(one) && isHour(later) === isHour(one) && isSameThing && !isSeat(plain(one))
}

export const isOfSite = ({ page }: Cause, { url }: Sending) =>
  URL.canParse(page.url) && new URL(page.url).host === new URL(url).host

/** The request says something that stands in this stored text: one of its words, or all its numbers where it has no words. */
export function isKeptIn(text: string, { values }: Sending): boolean {
  const said = values.map(([, value]) => value).filter(Boolean)
  const words = said.filter((value) => /\p{L}{3}|\p{Lo}/u.test(value) && !isToken(value))
  return words.length > 0
    ? words.some((value) => text.includes(value))
    : said.length > 0 && said.every((value) => text.includes(value))
}

/** What is told of something that has left. */
export const whatOf = ({ url }: Sending, { label, at }: Cause) => ({ label, to: new URL(url).host, pressedAt: at })

/** The text that was typed last, if that was the latest thing done. “on”: the page was read on. */
export const typedBy = ({ isTyping, isScrolled, filled }: Press): string | undefined =>
  isScrolled ? 'on' : isTyping ? filled.at(-1)?.join(' ') : undefined

/** It is a link to another page, or an address that was opened. So the press itself sends nothing. */
export const onlyLeads = ({ kind, label, isNoLink, page }: Press) => {
  const isLink = (href = '') => /^https?:/.test(href) && placeOf(href) !== placeOf(page.url)
  const leads = () => page.elements?.some(({ text, href }) => text === label && isLink(href)) === true
  return kind === 'open' || (!isNoLink && leads())
}

/** Such a press begins nothing itself. What is sent after it was begun before: a link only leads on, and “Undo” may come too late. */
export const beginsNothing = (one: Cause) =>
  onlyLeads(one) || one.isOnNothing === true || wants.toTakeBack.test(plain(one.label))

/**
 * A request may come of an earlier press instead of the latest. Some pages thank at once where the control was, and send only once the press can't be taken
 * back any more. It may be so if the latest control stood there already, so that it is no next step, and names no deed itself.
 */
export function mayHaveBegun(earlier: Cause, latest: Cause, guidesSince: readonly Cause[], it: Sending): boolean {
  const isGone = hasTurned(earlier.label, earlier.page.elements, latest.page.elements)
  const isBeside = [latest, ...guidesSince].some(({ label }) => countOf(label, earlier.page.elements) > 0)
  const isWay = earlier.isGuide || onlyGoesOn(earlier.label) || wants.cookies.test(plain(earlier.label))
  const before = new Set(earlier.filled.map(([, text]) => text))
  const holdsNews = latest.filled.some(([, text]) => !before.has(text) && holds(it, text))
  return isBeside && (isGone || latest.isGuide === true) && !isWay && !holdsNews && !speaksOfDeed(latest.label)
}

/** The press has answered a question about cookies. */
export const isAboutCookies = ({ label, page }: Cause): boolean =>
  wants.cookies.test(plain(label)) || refusesTracking(page, label)

/**
 * A cookie that may say what was chosen. One that begins with “_” counts visits, unless its value is a word. A long mix of letters and digits only knows the
 * visitor again.
 */
export function isChoiceKept({ text, isCookie }: KeptAway): boolean {
  const [, value = ''] = /^[^=]*=([^;]*)/.exec(text) ?? []
  const isCount = /^\s*_/.test(text) && !/^[\p{Ll}-]{2,}$/u.test(value)
  return isCookie === true && !isCount && !(isToken(value) && value.length > 5)
}

/** The request has a text that was typed since the latest press. So the field saves itself, and the press has nothing to do with it. */
export function savesItself({ isTyping, filled, filledBefore = filled }: Cause, it: Sending): boolean {
  const texts = new Set(filledBefore.map(([, text]) => text))
  return isTyping === true && filled.some(([, text]) => !texts.has(text) && holds(it, text, true))
}

export function refusedOf(cause: Cause, it: Sending, content: string, habits: Habits): Refused {
  const { label, either, around, page, at } = cause
  const [method, address] = kindOf(it).split(' ')
  const own = habits.kinds().filter((kind) => kind.startsWith(`${method} ${address} `))
  const site = new URL(page.url || it.url).origin
  return { content, label, row: around, at, own, site, ...(either && { either }) }
}
