import { sumIn } from '#rules/money'
import { dayIn, isHour, meansDay } from '#rules/pages/calendar-days'
import { costly, holdsPrice, ofRange } from '#rules/pages/costs'
import {
  bare,
  besides,
  type Facts,
  fieldsOf,
  has,
  isBesideDeed,
  isChoice,
  isLedThere,
  isLike,
  isListed,
  isThing,
  mayDo,
  plural,
  speaksOfDeed,
  speaksOfOrder,
} from '#rules/pages/deed-facts'
import { kindOf, kindOfLink, type Sending } from '#rules/pages/read-request'
import { isToken, isWord, named, plain, says, wants, wordsIn } from '#rules/pages/site-words'

/** Links are made to be followed, and pages fetch all day long. Which of them do something, and which only show it? */

const monthly =
  /(?:(?<![a-z])(?:a|per|pro|im|al|par)|\/) ?(?:month|year|monat|jahr|mes|ano|mois|an)(?![a-z])|monthly|yearly|monatlich|jahrlich/

/** One does something at once only where a word of it says so, and for what. */
export function doesAtOnce(f: Facts): boolean {
  const { it, press, words, parts, label, binding } = f
  const isFor = f.holdsTyped || it.values.length > 0 || new URL(it.url).pathname.split('/').some(isToken)
  if (it.way === 'page' && ((isFor && monthly.test(plain(press.around))) || f.holdsPerson)) return true
  if (has(words, says.help)) return false
  const isAnswer = wants.toAnswer.test(label)
  // "Cancel" with "status=cancelled", and not the list of all that were.
  const isNamed = has(wordsIn(label), says.atOnce) && fieldsOf(f).some((name) => /id$|^n[or]$/.test(name))
  const isActed = it.values.some(
    ([name, value]) =>
      (/^(?!0|false|no$)./.test(value) && (says.atOnce.test(plain(name)) || /^send(?:en)?$/.test(plain(name)))) ||
      (named.action.test(plain(name)) &&
        (isAnswer || wants.toAnswer.test(plain(value)) || has(wordsIn(value), says.atOnce))) ||
      (isNamed && has(wordsIn(value), says.atOnce)),
  )
  const verb = parts.findIndex((part) => part.length <= 3 && has([part[0]!, part.at(-1)!], says.atOnce))
  const isShown = verb >= 0 && has(parts.slice(verb + 1).flat(), says.shown)
  // "/u/9f2k" says nothing, but its label does.
  const isUnsaid =
    (binding === 'delete' || isAnswer) &&
    words.every((word) => (word.length < 3 || says.fillers.test(word)) && !says.channels.test(word))
  return (
    isActed ||
    // "Yes" at "offers/march/yes"
    (isAnswer && it.way === 'page' && wants.toAnswer.test(f.last.at(-1) ?? '')) ||
    (isFor && ((verb >= 0 && !isShown) || isUnsaid || (isAnswer && wants.toAnswer.test(f.last.at(-1) ?? ''))))
  )
}

export const signsOut = ({ it, last, words, label }: Facts) =>
  it.way === 'page' && !has(words, says.help) && (has(last, says.signsOut) || wants.toSignOut.test(label))

/**
 * "swap?shift=5512&to=44" names one thing and says more, which may be what is to become of it. That it is only looked at takes
 * an address that is called by a thing, and a second sign: what the values are, or what was pressed.
 */
export function onlyLooks(f: Facts): boolean {
  const { it, press, last, label } = f
  const path = new URL(it.url).pathname.split('/').filter(Boolean)
  const saysNothing = (pair: Value) => /^(?:|(?:19|20)\d\d)$/.test(pair[1]) || path.includes(pair[1]) || isView(pair)
  const said = it.values.filter((pair) => !saysNothing(pair))
  const ids = said.filter(([, value]) => isToken(value))
  const thing = path.some(isToken) ? null : (ids.find((pair) => !isPlace(pair) && !isScope(pair)) ?? ids[0])
  const more = said.filter((pair) => pair !== thing)
  const hasLedThere = it.way !== 'page' && (press.hasLedOn === true || isLedThere(f)) && !mayDo(f.words) && !f.binding
  if (wants.toKnow.test(label) || isFilter(f) || hasLedThere) return true
  if (thing === undefined) return !changesOwn(f) && (it.way === 'page' || isPlainlyRead(f))
  if (it.way === 'beacon' && (has(last, says.counts) || has(last, says.countsElsewhere))) return true
  const isPage = isOfPage(f)
  // Pages fetch all day long: only what is called like the button, or by an answer, comes of it. So are the scripts and pictures of what it shows.
  const isAnswer = path.some(isToken) && wants.toAnswer.test(last.at(-1) ?? '')
  const isCalledSo =
    isAnswer || (!isPart(it.url) && [...last, ...more.map(([name]) => name)].some((word) => isLike(word, label)))
  if (it.way !== 'page' && (isPage || (it.way !== 'beacon' && !isCalledSo)) && !holdsPrice(it, press.page))
    return isPlainlyRead(f)
  // The first page is where one is already.
  const isNext = staysHere(f) && wants.toGoOn.test(label) && more.every(([, value]) => /^(?:[2-9]|\d\d+)$/.test(value))
  const isShown = isNext || isShowing(label)
  if (more.length === 0) return isShown || onlyShows(f, thing?.[0])
  const before = URL.canParse(press.page.url) ? new URL(press.page.url).searchParams : null
  const isSeen = more.every((pair) => isPlace(pair) || isScope(pair) || before?.has(pair[0]))
  // A line or a shelf is nobody's own.
  const isPublic = thing !== null && isPlace(thing) && !mayDo(last)
  if (!isPage && !isPublic) return isSeen && isShown
  return isSeen || isShown || (isPage && isPublic) || isOneOfMany(f)
}

/**
 * Nobody knows the verbs of all languages: "/deng/guan" turns off a light. So what a page fetches after a press has to show that
 * it only reads: by what the address or the button is called, or by going to a file or another site.
 */
function isPlainlyRead(f: Facts): boolean {
  const { it, press, label, last, words } = f
  return (
    press.isLate === true ||
    isFile(it) ||
    isOfOthers(f) ||
    isThing(last) ||
    readers.some((meaning) => has(last, meaning)) ||
    [says.byItself, says.channels, says.outside, says.searches, says.cart].some((meaning) => has(words, meaning)) ||
    lookers.some((wish) => wish.test(label) && !saysLittle.test(label)) ||
    isNamedAlone(f) ||
    it.values.some(([name]) => ofRange.test(name)) ||
    ((it.way === 'beacon' || (isOfPage(f) && it.values.length > 0)) && it.values.every(isView))
  )
}
const lookers = [wants.looks, wants.searches, wants.more, wants.toKnow, wants.toAsk, wants.otherTime]
/** "Show times" */
export const isShowing = (label: string): boolean =>
  [wants.looks, wants.searches].some((wish) => wish.test(label)) && !saysLittle.test(label)
const readers = [
  ...[says.reads, says.searches, says.asks, says.things, says.lists, says.texts, says.frames, says.notices],
  ...[says.counts, says.signsOfLife, says.signIn, says.cart, says.own],
]

/** "Oak table" at "api/table/5512" */
function isNamedAlone({ label, words }: Facts): boolean {
  const [thing = '', ...before] = label.split(' ').reverse()
  const own = words.filter((word) => !says.fillers.test(word))
  return before.length > 0 && own.length === 1 && isLike(own[0]!, thing)
}

/** "api.a.example" is still the site of "www.a.example". */
const isOfOthers = ({ it, press }: Facts) => URL.canParse(press.page.url) && siteOf(it.url) !== siteOf(press.page.url)
const siteOf = (url: string) => new URL(url).hostname.split('.').slice(-2).join('.')

const isPart = (url: string) => /\.(?:js|css|svg|png|jpe?g|gif|webp|avif|ico|woff2?|mp[34]|webm)$/.test(url)
/** Of a certain size, or a certain version. Scripts that are told more may do something, and programs of the server anyhow. */
function isFile({ url, values }: Sending): boolean {
  const [, kind = ''] = /\.([a-z][a-z\d]{1,10})$/i.exec(new URL(url).pathname) ?? []
  if (/^(?:js|json)$/.test(kind)) return values.length < 2
  return kind !== '' && !/^(?:php\d?|[aj]spx?|do|cgi|pl|cfm|action|html?|xhtml|rpc)$/.test(kind)
}

/** "billing/switch?plan=pro" names nothing, and means whoever calls it. So does "device/reset", unless a page stands there. */
function changesOwn(f: Facts): boolean {
  const { it, last, words } = f
  if (it.values.length === 0) return it.way === 'request' && has(last, says.resets)
  const isOwn = has(words, says.own) && !isOfPage(f) && !fieldsOf(f).every((name) => name.endsWith('id'))
  return (isOwn || has(last, says.changes)) && !has(last, says.ways)
}

/**
 * "18" at "s?d=18" may show a day, or book it: neither says what comes of it. So may a day at "absences/ann/2027-01-07", which tells
 * the school. Only where the address is called by what stands there, or like the label, or is that of the page itself, it shows it:
 * unless a price or "Book" stands beside it.
 */
export function whatIsUnsaid(f: Facts): 'all' | 'deed' | 'word' | null {
  const { it, press, words, label, parts } = f
  const path = new URL(it.url).pathname.split('/').filter(Boolean)
  const isPager = wants.toGoOn.test(label) || /^\d+$/.test(label)
  const isMere = isPager || isChoice(label) || !isWord.test(label)
  // "p" is a page, a post or a place.
  const isSaid = (pair: Value) => pair[1] !== '' && !(isView(pair) && (pair[0].length > 1 || isPager || !isMere))
  const said = it.values.filter(isSaid)
  const isOne = path.some((part) => /\d|^.$/.test(part)) && !(isPager && it.values.length > 0)
  // Of an address that stands nowhere in the page, the user may have told.
  if (it.way !== 'page' || (press.kind === 'open' && !label) || isShowing(label)) return null
  const names = [...words, ...said.map(([name]) => name)]
  if (!isMere && (press.isGuide || lookers.some((wish) => wish.test(label)))) return null
  // "Take a number for tomorrow" at "queue"
  if (said.length === 0 && !isOne)
    return isPhrase.test(label) && !words.some((word) => says.help.test(word) || isLike(word, label)) ? 'word' : null
  if (!isMere && (isTitle.test(label) || has(names, isWord))) return isStrange(f) ? 'word' : null
  // A number is one of the cats, and a day none of the absences.
  const isNumbered = /^[a-z]?\d+$/i.test(path.at(-1) ?? '')
  // "Next" may also be the last step of a form, at "trip?w=18&k=2".
  const isStill =
    staysHere(f) && !isHour(label) && (!wants.toGoOn.test(label) || said.every(([name]) => isWord.test(name)))
  const isTold = (part: string[]) =>
    isListed(part) ||
    (isNumbered && has(part, plural)) ||
    (isStill && has(part, isWord)) ||
    readers.some((meaning) => has(part, meaning))
  if (!parts.some(isTold) && !names.some((word) => isLike(word, label))) return 'all'
  // Things to buy are called by a word, and stand beside a price as well.
  const isBlank = wants.toGoOn.test(label) || !(isWord.test(label) || sumIn(label))
  return (isBlank && isBesideDeed(press)) || isTaken(f) ? 'deed' : null
}
/**
 * Nobody has a list of the verbs of all languages. So where no list has a word of what an address ends with, it may be that for what
 * is done there: unless each of many such links is called by what it leads to.
 */
const isStrange = (f: Facts) =>
  f.binding === null &&
  f.last.some((word) => isWord.test(word)) &&
  ![isOneOfMany, isTab, staysHere].some((isPlain) => isPlain(f)) &&
  !f.last.some(isKnown)
const isKnown = (word: string) =>
  plural.test(word) || Object.values(says).some((meaning) => meaning !== says.fillers && meaning.test(word))
/** A chapter is read and a seat is taken, as is whatever has a number where the page lets people book. */
const isTaken = ({ press, label }: Facts) =>
  /\p{Nd}/u.test(label) &&
  isChoice(label) &&
  (has(wordsIn(label), says.seats) ||
    (isHour(label) && speaksOfDeed(press.page.text)) ||
    besides(press).some(speaksOfOrder))
const isPhrase = /(?:\p{L}{2}.*\P{L}){3}\p{L}{2}/u
const isTitle = /(?:\p{L}{3}.*\P{L}){3}\p{L}{3}|\p{Lo}{8}/u

/**
 * A day that opens a window of its own, or for which a script only fetches something, shows what is free then, where the address says
 * nothing but that day. A page that comes in place of this one may as well have taken it.
 */
export function showsDay(f: Facts): boolean {
  const { it, press, label, words } = f
  const tellsDay = (word: string) =>
    word.length < 3 || meansDay(word) || [says.fillers, ...readers].some((meaning) => meaning.test(word))
  // Many pages fetch a link ahead as soon as it is pointed at.
  const isLink = press.page.elements?.some(({ href }) => href === it.url) === true
  const isFetched = it.way === 'request' && !isLink && words.every(tellsDay)
  const isShown = it.method === 'GET' && (it.isWindow || isFetched) && f.isBare && !f.isElsewhere
  const day = isShown ? dayIn(label) : null
  if (day === null || mayDo(words) || speaksOfOrder(press.around)) return false
  const parts = new URL(it.url).pathname.split('/').filter((part) => /\d/.test(part))
  const said = [...parts, ...it.values.map(([, value]) => value)].join('-')
  const [, number = ''] = /^(?:20\d\d-?\d\d?-?)?(\d\d?)$/.exec(said) ?? []
  return number !== '' && (day === 0 || Number(number) === day)
}

/** "3 rooms" at "flats?rooms=3" */
function isFilter(f: Facts): boolean {
  const [, many] =
    /^(?:(?:for|up to|over|under|from|fur|bis|ab|uber|unter|pour|para|hasta|desde|per|fino a) )?(\d{1,3})\+? \p{L}+$/u.exec(
      f.label,
    ) ?? []
  const isOne = new URL(f.it.url).pathname.split('/').some(isToken)
  return staysHere(f) && !isOne && !f.binding && f.it.values.some(([, value]) => value === many)
}

/**
 * "swap?shift=5512" says nothing more than what it is about. It only shows that if the address is called by the thing, and the
 * label isn't called like the address: "Swap" is an order. `name` is that of the value, where there is one.
 */
function onlyShows(f: Facts, name = ''): boolean {
  const { it, last, words, label } = f
  // Behind "Apply" at "apply?job=5" stands a form, which asks when it is sent.
  const isForm = last.some((word) => says.forms.test(word) && isLike(word, label))
  if (isForm || isTab(f) || has(words, says.help) || has(last, says.ways) || has(last, says.searches)) return true
  const isScope = named.places.test(bare(name)) || named.scopes.test(bare(name))
  // "storm-hits-coast", but not "mark-as-done".
  const isDated = /\/(?:19|20)\d\d\/\d\d?\//.test(it.url)
  const isTitled = last.length > (isDated ? 1 : 2) && !mayDo(last) && !says.fills.test(last[0]!) && !isRepeated(f)
  // Filters stay where the page is, and are many. So are things that have nothing but a number, or a title.
  const isOne = staysHere(f) || /^(?:id|n[or]|num|p)$/.test(bare(name)) || (hasTitles(f) && !mayDo(last))
  const isList = isOneOfMany(f)
  const isOfThing =
    isOfPage(f) || isTitled || last.length === 0 || has(last, says.reads) || last.some((word) => isLike(name, word))
  if (!isOfThing && !isScope && !(isList && isOne)) return false
  const isNumbered = label.match(/\d+/g)?.some((number) => it.url.includes(number))
  // A town or a colour of it is nobody's own.
  const isPublic = (named.places.test(bare(name)) || /^variant/.test(bare(name))) && !mayDo(last)
  const isOrder =
    !isPublic &&
    [isScope ? '' : name, ...last].some(
      (word) => isLike(word, label) && !isListed([word]) && (isRepeated(f) || !has([word], plural)),
    )
  return isList || isTitled || isNumbered || !(isOrder || (isRepeated(f) && !isThing(last)))
}

/** "Dates | Venue | Material" of one course, and not "Reply | Archive | Snooze". */
function isTab({ it, press, words }: Facts): boolean {
  const [parent, own] = parentOf(it.url)
  if (!parent.split('/').some(isToken)) return false
  const beside = (press.page.elements ?? []).flatMap(({ href = '' }) => {
    const [place, name] = URL.canParse(href) ? parentOf(href) : ['', '']
    return place === parent && name !== own ? [wordsIn(name)] : []
  })
  return (
    beside.length > 1 && beside.some(isThing) && ![words, ...beside].some((one) => mayDo(one) || has(one, says.changes))
  )
}

function parentOf(url: string): [place: string, name: string] {
  const { origin, pathname } = new URL(url)
  const parts = pathname.split('/').filter(Boolean)
  return [[origin, ...parts.slice(0, -1)].join('/'), parts.at(-1) ?? '']
}

const staysHere = ({ it, press }: Facts) =>
  URL.canParse(press.page.url) && new URL(press.page.url).pathname === new URL(it.url).pathname

/** The address is called by what stands there. */
export function isOfPage({ it, last }: Facts): boolean {
  const [before = '', end = ''] = new URL(it.url).pathname.split('/').filter(Boolean).slice(-2)
  // "prefs/aB3xK9Qz/0" is somebody's answer, and no page.
  const isValue =
    end === '0' ||
    (end === 'stop' && isToken(before)) ||
    (/^\d{1,2}$/.test(end) && isToken(before) && /[a-z]/i.test(before))
  return !isValue && (isToken(end) || (isThing(last) && !has(last, says.atOnce)))
}

const saysLittle = /^(?:go|los|open|offnen)$/
type Value = readonly [name: string, value: string]
const isPlace = ([name]: Value) => named.places.test(bare(name))
/** "order=price" is one of a list, and "order=5512" one of a shop. */
const isView = ([name, value]: Value) => named.views.test(bare(name)) && !(bare(name) === 'order' && isToken(value))
const isScope = ([name]: Value) =>
  (named.scopes.test(bare(name)) || says.pages.test(bare(name))) && !costly.test(bare(name))

/** What the links of the page are called that are made like this one. */
function labelsLike({ it, press }: Facts): string[] {
  const kind = kindOf(it)
  const alike = (press.page.elements ?? []).filter(({ href }) => kindOfLink(href) === kind)
  return [...new Map(alike.map(({ text, href }) => [href, plain(text)])).values()]
}

/** The page has a list of such links, each called by what it leads to. */
const isOneOfMany = (f: Facts) => namesLike(f).length > 2 && !isSaidOfAll(f)

/** "Remove Ann" and "Remove Ben" are called by what is done to them. */
export function isSaidOfAll(f: Facts): boolean {
  const [first = [], ...others] = namesLike(f).map((text) => text.split(' '))
  return others.length > 0 && first.some((word) => isWord.test(word) && others.every((one) => one.includes(word)))
}
const namesLike = (f: Facts) => [...new Set(labelsLike(f))]

/** People are called by a word or two, and may be who is to get something. */
function hasTitles(f: Facts): boolean {
  const labels = labelsLike(f)
  return labels.join(' ').split(' ').length > labels.length * 1.5
}

/** Each row has the same button. */
const isRepeated = (f: Facts) => labelsLike(f).filter((text) => text === f.label).length > 1
