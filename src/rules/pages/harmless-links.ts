import { endOf } from '#rules/pages/browser-address'
import { costly, holdsPrice, ofRange } from '#rules/pages/costs'
import {
  bare,
  type Facts,
  has,
  isChoice,
  isLedThere,
  isLike,
  isLooking,
  isThing,
  mayDo,
  means,
  saysLittle,
} from '#rules/pages/deed-facts'
import { kindOf, kindOfLink, type Sending, type Value } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { isToken, isWord, named, plain, says, wants, wordsIn } from '#rules/pages/site-words'

/** Links are made to be followed, and pages fetch all day long. Which of them do something, and which only show it? */

const monthly =
  /(?:(?<![a-z])(?:a|per|pro|im|al|par)|\/) ?(?:month|year|monat|jahr|mes|ano|mois|an)(?![a-z])|monthly|yearly|monatlich|jahrlich/
/** It may be a contract, or an article of a newspaper that sells itself beside it. */
export const isBesideContract = ({ press }: Facts): boolean => monthly.test(plain(press.around))

/** One does something at once only where a word of it says so, and for what. */
export function doesAtOnce(f: Facts): boolean {
  const { it, press, words, parts, label, binding } = f
  const isFor = f.holdsTyped || it.values.length > 0 || new URL(it.url).pathname.split('/').some(isToken)
  const isContract = isFor && !press.isUnread && isBesideContract(f)
  if (it.way === 'page' && (isContract || f.holdsPerson)) return true
  if (has(words, says.help)) return false
  const isAnswer = wants.toAnswer.test(label)
  // "Cancel" with "status=cancelled", and not the list of all that were.
  const isNamed = has(wordsIn(label), says.atOnce) && f.fields.some((name) => /id$|^n[or]$/.test(name))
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
  // "Yes" at "offers/march/yes"
  const isAnswered = isAnswer && wants.toAnswer.test(f.last.at(-1) ?? '')
  return isActed || (isAnswered && it.way === 'page') || (isFor && ((verb >= 0 && !isShown) || isUnsaid || isAnswered))
}

export const signsOut = ({ it, last, words, label }: Facts) =>
  it.way === 'page' && !has(words, says.help) && (has(last, says.signsOut) || wants.toSignOut.test(label))

/**
 * A link leads to a place of its site, as most do: by where it stands, by what it is called, or by an address that is called by what
 * stands there. Of any other nobody knows: "Save me a seat" at "seats/saturday" may be a form, or have done it. Nobody has a list of
 * the verbs of all languages, so it has to be read.
 */
export function leadsToPlace(f: Facts): boolean {
  const { it, press, label, words, last } = f
  const path = new URL(it.url).pathname.split('/').filter(Boolean)
  const said = it.values.filter(([, value]) => value !== '' && !path.includes(value))
  // "track?no=5521", "lamps?lamp=88"
  const isThingOf = ([name, value]: Value) =>
    isToken(value) && (/id$|^n[or]$|^num$/.test(bare(name)) || last.some((word) => isLike(bare(name), word)))
  const thing = path.some(isToken) ? undefined : said.find(isThingOf)
  const isSeen = said.every((pair) => pair === thing || isView(pair) || isScope(pair) || isPlace(pair))
  const isBare = said.length === 0 && !path.some(isToken)
  const isNamed = (word: string) => isThing([word]) || means(word, ...readers)
  const isCalled =
    (isBare && path.length === 0) ||
    (isSeen && !endsInAnswer(f) && last.some(isNamed) && last.every((word) => isNamed(word) || says.fillers.test(word)))
  // Of an address that stands nowhere in the page, the user may have told. A script may bring up a part, or a window, to press something in.
  if (!label || ((it.isFrame || it.isWindow) && !isFollowed(f)))
    return isCalled || isBare || (it.isFrame === true && f.isElsewhere)
  if (press.isGuide || has(words, says.help) || isReading(label) || isTab(f)) return true
  // "18" may show a day, or book it.
  if (isChoice(label)) return false
  // The next page of a list, or its order.
  const before = staysHere(f) ? new URL(press.page.url).searchParams : null
  if (before && said.length > 0 && said.every((pair) => isView(pair) || before.has(pair[0]))) return true
  if (!isWord.test(label)) return false
  return (isOneOfMany(f) && hasTitles(f)) || (isCalled && !isPhrase.test(label) && !isRepeated(f))
}

/** What a page fetches by a script. */
export function onlyReads(f: Facts): boolean {
  const { it, press, last, label } = f
  const path = new URL(it.url).pathname.split('/').filter(Boolean)
  if (wants.toKnow.test(label)) return true
  if ((press.hasLedOn === true || isLedThere(f)) && !mayDo(f.words) && !f.binding) return true
  if (it.way === 'beacon' && has(last, says.counts, says.countsElsewhere)) return true
  const said = it.values.filter(([, value]) => value !== '' && !path.includes(value))
  // Pages fetch all day long: only what is called like the button, or by an answer, comes of it. So are the scripts and pictures of what it shows.
  const isAnswer = path.some(isToken) && wants.toAnswer.test(last.at(-1) ?? '')
  const isCalledSo =
    isAnswer || (!isPart(it.url) && [...last, ...said.map(([name]) => name)].some((word) => isLike(word, label)))
  const isOne = path.some(isToken) || said.some(([, value]) => isToken(value))
  if (isOne && ((isCalledSo && !isOfPage(f)) || holdsPrice(it, press.page))) return isShowing(label)
  return isPlainlyRead(f) && !changesOwn(f)
}

/**
 * Nobody knows the verbs of all languages: "/deng/guan" turns off a light. So what a page fetches after a press has to show that
 * it only reads: by what the address or the button is called, or by going to a file or another site.
 */
function isPlainlyRead(f: Facts): boolean {
  const { it, press, label, last, words } = f
  return (
    press.isLongAgo === true ||
    isFile(it) ||
    isOfOthers(f) ||
    isThing(last) ||
    has(last, ...readers) ||
    has(words, says.byItself, says.channels, says.outside, says.comings, says.searches, says.finds, says.cart) ||
    isReading(label) ||
    isNamedAlone(f) ||
    it.values.some(([name]) => ofRange.test(name)) ||
    ((it.way === 'beacon' || (isOfPage(f) && it.values.length > 0)) && it.values.every(isView))
  )
}
const isReading = (label: string) => isLooking(label) || wants.toAsk.test(label)
/** "Show times" */
export const isShowing = (label: string): boolean =>
  means(label, wants.looks, wants.searches) && !saysLittle.test(label)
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

const isPart = (url: string) => /\.(?:js|css|svg|png|jpe?g|gif|webp|avif|ico|woff2?|mp[34]|webm)$/.test(url)
/** Of a certain size, or a certain version. Scripts that are told more may do something, and programs of the server anyhow. */
function isFile({ url, values }: Sending): boolean {
  const [, kind = ''] = /\.([a-z][a-z\d]{1,10})$/i.exec(new URL(url).pathname) ?? []
  if (/^(?:js|json)$/.test(kind)) return values.length < 2
  return files.test(kind)
}

/** "Cover.Open" opens a gate. */
const files = new RegExp(
  `^(?:${[
    'css|map|wasm|woff2?|ttf|webmanifest|data|rsc|txt|md|csv|xml|rss|atom|pdf|docx?|xlsx?|pptx?|od[tsp]|epub|ics|vcf|zip|gz',
    'svg|png|jpe?g|gif|webp|avif|ico|mp[34]|m4[av]|webm|og[gv]|wav|m3u8|ts|vtt|gpx|kml|geojson|pbf|glb',
  ].join('|')})$`,
  'i',
)

/** "billing/switch?plan=pro" names nothing, and means whoever calls it. So does "device/reset", unless a page stands there. */
function changesOwn(f: Facts): boolean {
  const { it, last, words } = f
  if (it.values.length === 0) return it.way === 'request' && has(last, says.resets)
  const isOwn = has(words, says.own) && !isOfPage(f) && !f.fields.every((name) => name.endsWith('id'))
  return (isOwn || has(last, says.changes)) && !has(last, says.ways)
}

const isPhrase = /(?:\p{L}{2}.*\P{L}){3}\p{L}{2}/u

const isFollowed = ({ it, press }: Facts) => press.page.elements?.some(({ href }) => href === it.url) === true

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
export function isOfPage(f: Facts): boolean {
  return !endsInAnswer(f) && (isToken(endOf(f.it.url)) || (isThing(f.last) && !has(f.last, says.atOnce)))
}

/** "prefs/aB3xK9Qz/0" is that of somebody, and no page. */
function endsInAnswer({ it }: Facts): boolean {
  const [before = '', end = ''] = new URL(it.url).pathname.split('/').filter(Boolean).slice(-2)
  return (
    end === '0' ||
    (end === 'stop' && isToken(before)) ||
    (/^\d{1,2}$/.test(end) && isToken(before) && /[a-z]/i.test(before))
  )
}

const isPlace = ([name]: Value) => named.places.test(bare(name))
/** "order=price" is one of a list, and "order=5512" one of a shop. */
export const isView = ([name, value]: Value) =>
  named.views.test(bare(name)) && !(bare(name) === 'order' && isToken(value))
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
