import { sumIn } from '#rules/money'
import { placeOf } from '#rules/pages/browser-address'
import { isHour, namesDay } from '#rules/pages/calendar-days'
import { refusesTracking } from '#rules/pages/cookie-walls'
import { isWhole, pricesIn, pricesShown, withBefore } from '#rules/pages/costs'
import { formOf, isChoice, isSeat, isShowing, speaksOfDeed } from '#rules/pages/deed-facts'
import { hasTurned } from '#rules/pages/page-controls'
import type { Press } from '#rules/pages/press'
import { headingOf, isControl, isIn, notIn, onlyGoesOn } from '#rules/pages/question-before-sending'
import { holds, kindOf, type Sending } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import { setOn } from '#rules/pages/set-choices'
import { siteOf } from '#rules/pages/site-of'
import { isToken, isWord, plain, wants } from '#rules/pages/site-words'
import { oneLine } from '#rules/text'
import { formOf as formOfLine, linesIn } from './said-lines'
import { countOf, type Refused } from './what-was-refused'

/** What a page sends comes of something that was pressed there, or in a page before it. */
export type Cause = Press & {
  at: number
  /** What comes of it now was with a worker or in the storage of the site meanwhile: whoever sends it wasn't asked for that. */
  isKept?: boolean
  /** It has only led to a page, which sends this by itself. Whoever reads it may know that it does nothing. */
  isByPage?: true
  /** When that page has come. */
  arrivedAt?: number
  /** Its page sends this as it is left, and may say by now what that does. */
  isParting?: true
  /** The press before may as well have begun it: both stand in the label. */
  either?: readonly [earlier: string, latest: string]
  /** Somebody has read what it does before it was made, be it only as the page stood then, or agreed to it. */
  isForeseen?: 'read' | 'seen' | 'agreed'
  /** Of an entry of a list: what was pressed before it. It is no step on the way to the next press. */
  beforeList?: Cause | undefined
  /** What stood in the fields when it was pressed, where something was typed since. */
  filledBefore?: Press['filled']
}

/** What a press has left in the storage of its site, and the next page may send. */
export interface KeptAway {
  cause: Cause
  text: string
  isCookie?: boolean
}

/** With what has led there. What stood there before the latest press has nothing to do with it. */
export function ledTo(now: Press, latest: Press | undefined): Press {
  // Whoever opens the address of another site begins anew there.
  const isElsewhere = latest?.kind === 'open' && siteOf(latest.page.url) !== siteOf(now.page.url)
  if (!latest || isElsewhere || refusesTracking(latest.page, latest.label)) return now
  const { page, label, around, after = '' } = latest
  const isSame = page.url === now.page.url
  // An open list shows what all of its entries cost, and by now what was chosen stands in its field.
  const cost = isInList(label, now.page) ? (latest.costBefore ?? []) : costUpTo(latest, now.page.isQuestion)
  const known = {
    ...now,
    costBefore: cost,
    about: aboutOf(latest, now),
    chosen: chosenUpTo(latest, isSign(now) ? '' : now.label, isSame),
    setBefore: setUpTo(latest, now.page),
    ...(isOnWay(label) && latest.thing && { thing: latest.thing }),
    ofRow: onlyGoesOn(label) || isInList(label, now.page) ? (latest.ofRow ?? '') : '',
  }
  if (isSame && notIn(page.text, (now.around || now.label).split(' · ')).length === 0) return known
  const { headings = [] } = now.page
  const isOld = (heading: string) => page.headings?.includes(heading) === true
  // The last one is nearest to what has come since, and the first one is often the name of the site.
  const old = isSame ? headings.filter(isOld).reverse() : headings.filter(isOld)
  return {
    ...known,
    // "3.8 m" says nothing without what it belongs to.
    before: isSame && !onlyLeads(latest) && isWord.test(around) ? rowBefore(latest, now) : '',
    after: onlyGoesOn(label) ? after : label,
    ...(!isOnWay(label) && { thing: label }),
    ofRow: known.ofRow || rowOf(latest),
    page: { ...now.page, headings: [...headings.filter((one) => !isOld(one)), ...old] },
  }
}

/** What is drawn there beside all that is known of the page. */
export function newsIn(words: string, { label, page, around, painted, filled }: Press): string {
  const typed = filled.map(([, text]) => text)
  const before = [page.text, page.painted, painted, around.replaceAll(' · ', '\n'), ...typed].join('\n')
  const known = new Set(linesIn(before).map(formOfLine))
  const news = linesIn(words).filter((line) => !known.has(formOfLine(line)))
  if (news.length === 0) return ''
  // What comes up within a line was read by itself. The same words within a longer line may mean something else there.
  const parts = [...linesIn(before), label].sort((one, other) => other.length - one.length)
  const isMore = (line: string) => isWord.test(parts.reduce((left, part) => left.replace(part, ' '), line))
  return news.filter(isMore).join('\n')
}

/** What stands there now of what was pressed. "Continue" and "Show the map" are no things, and a menu stays one. */
function aboutOf(latest: Press, { page, filled }: Press): string {
  const { label, about = '', isGuide } = latest
  const isThing = !isOnWay(label) && !isShowing(plain(label)) && isWord.test(label)
  if (isThing && isIn(page.text, label) && !isControl(page, label)) return label
  // From a lamp the menu leads to "Contact".
  const isLeft = isGuide === true && onlyLeads(latest) && !isIn(page.text, about)
  // A window of the browser doesn't say what the form behind it is about.
  const behind = page.isQuestion && filled.length > 0 ? headingOf(latest) : ''
  // “Judo for children” stood above “Go on” or “Sign up”, and the form behind that has only “Your details”.
  const isFirst = onlyGoesOn(label) && !latest.thing && !latest.after
  const isToForm = page.url !== latest.page.url && (isFirst || (speaksOfDeed(label) && filled.length > 0))
  // What stands above both is the name of the site.
  const own = latest.page.headings?.filter((one) => !page.headings?.includes(one)) ?? []
  const over = isToForm && !rowOf(latest) ? headingOf({ ...latest, page: { ...latest.page, headings: own } }) : ''
  const above = isStepOf(page, over) ? lineUnder(over, latest.page.text) : over
  return isLeft ? '' : about || behind || above
}

/** “1. Class” is followed by “2. You”, and says less than the line below it. */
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

/** “Reserve” stands beside each book: the form that it opens may name none of them. */
function rowOf({ label, around, page }: Press): string {
  const alike = page.elements?.filter(({ text }) => text === label) ?? []
  // “Contact” stands above each page and below it, and leads to the same.
  const isOneOf = new Set(alike.map(({ href }, place) => href || place)).size > 1
  return isOneOf && isWord.test(around) && !isOnWay(label) ? around : ''
}

/** A list is opened by a press, and an entry chosen by another one. */
const isInList = (label: string, { elements = [] }: Press['page']) =>
  elements.some(
    ({ type, role, text, value }) => (type === 'select-one' || role === 'combobox') && [text, value].includes(label),
  )

/** A day, an hour or a seat is chosen on the way to an order, as "Next" is pressed. */
const isOnWay = (label: string) => isChoice(plain(label)) || onlyGoesOn(label)

/**
 * It is often told before the last step of a form, before a day has hours, before the site asks whether one is sure, or in the row
 * that has led to the form.
 */
function costUpTo(latest: Press, isAsked = false): readonly string[] {
  const { label, around, page, costBefore } = latest
  if (!isOnWay(label) && !isAsked) return sumIn(around) && isWhole(around) ? [around] : []
  return withBefore(pricesShown(pricesIn(page, label), latest, false).slice(-mostPrices), costBefore)
}
const mostPrices = 3

/** Whoever leafs through lamps by “›” buys the one that lies there now, and not the one before. */
function rowBefore({ label, around, page }: Press, now: Press): string {
  if (isCountedOn(around, now.page.text)) return ''
  const there = countOf(label, now.page.elements)
  const isStillThere = label !== now.label && there > 0 && there >= countOf(label, page.elements)
  // The name of the one before may stand somewhere else all the same.
  return isStillThere && notIn(now.page.text, around.split(' · ')).length > 0 ? '' : around
}

/** “Adult £12.00 2” is “Adult £12.00 3” by now. */
const isCountedOn = (line: string, text: string) => {
  const [form, forms] = [line, text].map((one) => one.replace(/\p{Nd}+/gu, '0')) as [string, string]
  return !isIn(text, line) && isIn(forms, form)
}

/** A form in several steps sends also what was set there from the start, and its last one may say nothing of that. */
function setUpTo({ label, page, setBefore = [] }: Press, now: Press['page']): readonly string[] {
  if (!isOnWay(label)) return []
  const here = label && onlyGoesOn(label) ? setOn({ elements: page.elements ?? [] }) : []
  const there = [now.text, ...setOn({ elements: now.elements ?? [] })].join('\n')
  const all = [...setBefore, ...here].filter((line) => !isIn(there, line.replace(/^[☑◉] |^.*: /, '')))
  return [...new Set(all)].slice(-mostSet)
}
const mostSet = 6

/** "+" may be called "Add 1", and is no day. */
const isSign = ({ label, page }: Press) =>
  page.elements?.some(({ text, ariaLabel }) => ariaLabel === label && /^[+＋−–-]$/.test(text)) === true

/** Another day takes the place of the one before, and an hour doesn't. In a table its day may stand beside it. */
function chosenUpTo(latest: Press, next: string, isSamePage: boolean): string[] {
  const { label, around, chosen = [] } = latest
  const before = isOnWay(label) || isSamePage ? chosen : []
  const isDayOpen = isHour(label) && ![label, ...before].some(namesDay)
  const day = isDayOpen ? around.split(' · ').filter((part) => part.length < 40 && namesDay(part)) : []
  const all = [...before, ...day, ...(isChoice(plain(label)) && !isSign(latest) ? [label] : [])]
  return all.filter((one, place) => ![...all.slice(place + 1), next].some((later) => takesPlace(later, one)))
}
/** "ke 30" is written like "klo 6", "1 child" comes with "2 adults", and one may take two seats. */
function takesPlace(later: string, one: string): boolean {
  const isWhen = isHour(one) || namesDay(one)
  const isSameThing = isWhen || plain(later).replace(/\d/g, '') === plain(one).replace(/\d/g, '')
  return formOf(later) === formOf(one) && isHour(later) === isHour(one) && isSameThing && !isSeat(plain(one))
}

export const isOfSite = ({ page }: Cause, { url }: Sending) =>
  URL.canParse(page.url) && new URL(page.url).host === new URL(url).host

/** Its words, or all its numbers where it has none. */
export function isKeptIn(text: string, { values }: Sending): boolean {
  const said = values.map(([, value]) => value).filter(Boolean)
  const words = said.filter((value) => /\p{L}{3}|\p{Lo}/u.test(value) && !isToken(value))
  return words.length > 0
    ? words.some((value) => text.includes(value))
    : said.length > 0 && said.every((value) => text.includes(value))
}

/** What is told of something that has left. */
export const whatOf = ({ url }: Sending, { label, at }: Cause) => ({ label, to: new URL(url).host, pressedAt: at })

/** The text that was typed last, where that is what was done. */
export const typedBy = ({ isTyping, isScrolled, filled }: Press): string | undefined =>
  isScrolled ? 'on' : isTyping ? filled.at(-1)?.join(' ') : undefined

/** To another page, which it has nothing to say to. */
export const onlyLeads = ({ kind, label, isNoLink, page }: Press) => {
  const isLink = (href = '') => /^https?:/.test(href) && placeOf(href) !== placeOf(page.url)
  const leads = () => page.elements?.some(({ text, href }) => text === label && isLink(href)) === true
  return kind === 'open' || (!isNoLink && leads())
}

/** What is sent after it was begun before: a link leads on, and "Undo" comes too late. */
export const beginsNothing = (one: Cause) =>
  onlyLeads(one) || one.isOnNothing === true || wants.toTakeBack.test(plain(one.label))

/**
 * The page may have sent nothing yet for an earlier press: it thanks in the place of its control, as long as it can be taken
 * back. The later control, or the menu that has led to it, stood there already, so it is no step on the way from the earlier one, and
 * names no deed itself.
 */
export function mayHaveBegun(earlier: Cause, latest: Cause, guidesSince: readonly Cause[], it: Sending): boolean {
  const isGone = hasTurned(earlier.label, earlier.page.elements, latest.page.elements)
  const isBeside = [latest, ...guidesSince].some(({ label }) => countOf(label, earlier.page.elements) > 0)
  const isWay = earlier.isGuide || onlyGoesOn(earlier.label) || wants.cookies.test(plain(earlier.label))
  const before = new Set(earlier.filled.map(([, text]) => text))
  const holdsNews = latest.filled.some(([, text]) => !before.has(text) && holds(it, text))
  return isBeside && (isGone || latest.isGuide === true) && !isWay && !holdsNews && !speaksOfDeed(latest.label)
}

/** It answers a wall that asks about them. */
export const isAboutCookies = ({ label, page }: Cause): boolean =>
  wants.cookies.test(plain(label)) || refusesTracking(page, label)

/** Those that begin with a line are of who counts visits, unless they say a word, and a long mix of signs only knows the visitor again. */
export function isChoiceKept({ text, isCookie }: KeptAway): boolean {
  const [, value = ''] = /^[^=]*=([^;]*)/.exec(text) ?? []
  const isCount = /^\s*_/.test(text) && !/^[\p{Ll}-]{2,}$/u.test(value)
  return isCookie === true && !isCount && !(isToken(value) && value.length > 5)
}

/** Some fields are saved as soon as they are left, and whatever was pressed before has nothing to do with it. */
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
