import { endOf } from '#rules/pages/browser-address'
import { bare, type Facts, has, isLike, isToOne, mayDo, means } from '#rules/pages/deed-facts'
import { hostOf, onOrOff } from '#rules/pages/question-before-sending'
import { isMadeUp, isMutation, type Sending, type Value } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { isToken, isWord, type Meaning, named, plain, says, wants, wordsIn } from '#rules/pages/site-words'

/**
 * What pages say whatever is pressed. No word of an address proves that: "rum" is real user monitoring and a Swedish room,
 * and "envelope" an error report and a contract. So what goes along has to say the same, and
 * a button that speaks of a deed is hardly ever followed by mere noise.
 */

/** Who searches or drafts a letter types for themselves alone. A note that is saved meanwhile is no longer one's own, nor what others see of a message. */
export function isOwnTyping(f: Facts): boolean {
  const { it, words } = f
  // The button before may have begun it, and only now it can't be taken back any more.
  const isOfField = !f.holdsTyped && !f.label
  if (has(words, says.drafts) || (isOfField && has(words, says.signsOfTyping))) return true
  const answers = isOfField ? [says.lists] : f.holdsTyped ? [says.suggests, says.checks] : []
  const isAsked = has(words, says.searches, says.finds, says.asks, says.things, says.counts, ...answers)
  // With “archive” and three numbers, a letter was heard as a short cut.
  const isSign =
    !f.holdsTyped && !f.label && it.values.every(([name, value]) => onOrOff.test(value) || isMadeUp(name, value))
  return it.method === 'POST' && !mayDo(words) && (isSign || isAsked || has(f.fields, named.search))
}

export function keepsInTouch(f: Facts): boolean {
  const { it, label, promise } = f
  if (it.method !== 'SEND' || f.holdsTyped) return false
  if (isOfProtocol(it)) return true
  const said = it.values.flatMap(([, value]) => (/\p{L}/u.test(value) ? [plain(value)] : []))
  const spoken = said.flatMap(wordsIn).filter((word) => isWord.test(word) || says.beats.test(word))
  const isNothingElse = (meaning: Meaning) => spoken.length > 0 && spoken.every((word) => meaning.test(word))
  const isNumbered = it.values.every(([name, value]) => isWord.test(value) || isShort(name))
  if (isNothingElse(says.beats)) return isNumbered && !says.beats.test(label)
  // "scene: focus" is a lamp, and "user: 7" may be put out.
  const isMove = ([name, value]: Value) =>
    isWord.test(value) && !isToken(value)
      ? /^(?:|t|type|event|kind|action|topic)$/.test(bare(name))
      : isShort(name) || /^(?:room|channel|chat|thread)(?:id)?$/.test(bare(name)) || isMadeUp(name, value)
  return (
    promise === '' && isNothingElse(says.moves) && spoken.some((word) => word !== 'user') && it.values.every(isMove)
  )
}

/** "t" and "seq" are no words for what is done. */
const isShort = (name: string) => !/\p{L}{4}|\p{Lo}/u.test(name)

/** Said by what many sites are built with, whatever they are for: that somebody is there, or wants to hear what is new. */
function isOfProtocol({ url, values, call }: Sending): boolean {
  const said = values.filter(([name]) => !new URL(url).searchParams.has(name))
  const valueNamed = (own: string) => said.find(([name]) => name === own)?.[1] ?? ''
  return (
    // Engine.IO answers by a mere number.
    (new URL(url).searchParams.has('EIO') && said.every(([name, value]) => !name && /^\d(?:probe)?$/.test(value))) ||
    /^(?:phx_join|phx_leave|connection_init)$/.test(call) ||
    /^pusher:/.test(valueNamed('event')) ||
    (/^(?:un)?subscribe$/.test(valueNamed('command')) && /Channel$/.test(valueNamed('channel'))) ||
    said.some(([name, value]) => name === 'query' && value.includes('{') && !isMutation(value))
  )
}

/** A page does so before whatever it wants to do. */
export function renewsSignIn(f: Facts): boolean {
  const { it, words } = f
  const said = it.values.filter(([, value]) => value !== '')
  const isOfIt = (word: string) => word === 'refresh' || means(word, says.signIn, says.signInToo, says.fillers)
  return (
    it.method === 'POST' &&
    f.isBare &&
    !isToOne(f) &&
    words.every(isOfIt) &&
    [...words, ...said.map(([, value]) => value)].some((word) => /^refresh(?:_token)?$/.test(word)) &&
    said.every(([name]) => /token|grant|client|device/i.test(name))
  )
}

/** Said when a page is left: which one it was, and a number of seconds or milliseconds. */
export function tellsTime({ it, press, words, isCostly }: Facts): boolean {
  if (it.way !== 'beacon' || it.method === 'GET' || isCostly || mayDo(words) || !URL.canParse(press.page.url))
    return false
  const { href, pathname } = new URL(press.page.url)
  const [pages, others] = [true, false].map((isPage) =>
    it.values.filter(([, value]) => [href, pathname].includes(value) === isPage),
  )
  const [name = '', value = ''] = others![0] ?? []
  return pages!.length > 0 && others!.length === 1 && /^\d{3,8}$/.test(value) && named.times.test(bare(name))
}

/** Some write down each letter, for whoever wants to see how the page is used. */
export function countsVisits(f: Facts): boolean {
  const { it, press, words, last, label, promise } = f
  if (it.method === 'GET' || mayDo(words)) return false
  const isOfOthers = siteOf(it.url) !== siteOf(press.page.url)
  const host = wordsIn(new URL(it.url).host)
  // Orders have a visitor, too, and a session. Only who counts has no name for them, and says what has happened.
  const isEvent =
    it.values.some(([name, value]) => bare(name) === 'event' && happened.test(value)) &&
    has(f.fields, /^(?:anonymous|distinct)id$/) &&
    !f.isCostly
  const isSaidThere = words.some((word) => means(word, says.counts, says.countsElsewhere) && !host.includes(word))
  const isCounter = has(host, says.counters) || (has(host, says.countersToo) && isSaidThere)
  if (isOfOthers && ((isCounter && !mayDo(host)) || isEvent)) return true
  if (has(f.fields, /^dsn$/) && has(f.fields, /^sentat$/)) return true
  const isCounted = has(last, says.counts, says.countsElsewhere) || new URL(it.url).pathname.startsWith('/.well-known/')
  if (f.holdsTyped) return false
  // "Collect" may fetch a parcel all the same.
  if ((isCounted || isEvent) && isReport(f) && !last.some((word) => isLike(word, label))) return true
  if (promise === 'deed' || wants.toAnswer.test(label)) return false
  // What is counted there is the link that was pressed.
  const isOfLink = press.page.elements?.some(
    ({ text, href }) => href && plain(text) === label && it.values.some(([, value]) => value === href),
  )
  // Seats have a place as well.
  const hasPlace =
    ['x', 'y'].every((name) => f.fields.includes(name)) && it.values.some(([, value]) => clicked.test(value))
  return (
    ((it.way === 'beacon' || isCounted) && isOfLink === true) ||
    (!isToken(endOf(it.url)) && (isCounted || hasPlace || tellsClick(f)) && tellsOfVisit(f))
  )
}

/**
 * A report of those who count has the address of the page, and more that an order has no use for: the size of the screen, who has sent
 * the visitor there, how quickly the page came.
 */
function isReport({ it, press }: Facts): boolean {
  if (!URL.canParse(press.page.url)) return false
  const { origin } = new URL(press.page.url)
  // The press may have led to another page meanwhile.
  const isHere = ([name, value]: Value) =>
    `${value}/`.startsWith(`${origin}/`) || (/^\/(?!\/)/.test(value) && /page|path|url|^d?p$/i.test(name))
  const isTechnical = ([name, value]: Value) =>
    named.reports.test(bare(name)) || clicked.test(value) || /^(?:\d{10}|\d{13}|\$\w+|page ?view)$/.test(value)
  const signs = it.values.filter((pair) => !isHere(pair) && isTechnical(pair))
  const more = it.values.filter(([name]) => named.reportsToo.test(bare(name)))
  return it.values.some(isHere) && signs.length > 0 && signs.length + more.length + Number(it.way === 'beacon') > 1
}

/** On what, by its name, and nothing but when. */
const tellsClick = ({ it, label }: Facts) =>
  it.values.some(([, value]) => plain(value) === label) && it.values.some(([, value]) => clicked.test(value))

/**
 * Where somebody is or goes, that they have clicked, and with what kind of screen. Any other word or number may be that of a thing to
 * order.
 */
function tellsOfVisit({ it, press, label }: Facts): boolean {
  const isPlace = (value: string) => /^(?:https?:\/\/|\/(?!\/)[\w/.-]*$)/.test(value)
  const isClick = ([name, value]: Value) =>
    clicked.test(value) || /^clicks?(?:event|count|text|id|[xy])?$/.test(bare(name))
  // How quickly the page was there.
  if (it.values.some(([, value]) => /^(?:lcp|cls|inp|fid|fcp|ttfb)$/i.test(value))) return true
  const isAlong = ([name, value]: Value) =>
    value === '' ||
    plain(value) === label ||
    isMadeUp(name, value) ||
    /^(?:\d{10}|\d{13})$/.test(value) ||
    (named.visits.test(bare(name)) && !isWord.test(value)) ||
    value === hostOf(press.page.url) ||
    // Names of their own begin so, and numbers of theirs are long.
    /^(?:null|\$\w+|(?=.*\d)(?=.*[a-f])[\da-f-]{8,})$/.test(value) ||
    /^(?:page[ _-]?view|view|scroll|load|visible|hidden|json)$/i.test(value)
  return (
    it.values.some((pair) => isPlace(pair[1]) || isClick(pair)) &&
    it.values.every((pair) => isPlace(pair[1]) || isClick(pair) || isAlong(pair))
  )
}
/** "Button Clicked", "$autocapture", and not "yoga-12" */
const happened = /^\$\w+$|(?:ed|view|click|load|start|end)$/i
const clicked = /^(?:(?:button|link)[ _-]?)?(?:click|tap|cli[ck]|cliques?|klick|klik|klikk|клик|点击|クリック)(?:ed)?$/i

/** Such a consent may also be one to an operation. */
export function consentsToCookies({ it, press, words, label, binding, isElsewhere, holdsTyped }: Facts): boolean {
  const all = isElsewhere ? [...wordsIn(new URL(it.url).host), ...words] : words
  // "Accept" may share the contacts as well, and a baker has cookies, too.
  const isOfIt = (word: string) => means(word, says.consent, says.ofConsent, says.settings, says.fillers)
  const isSaid = (value: string) => onOrOff.test(value) || wordsIn(value).every(isOfIt)
  const isNothingElse =
    words.every(isOfIt) && it.values.every(([name, value]) => wordsIn(name).every(isOfIt) && isSaid(value))
  const isAbout = has(all, says.cookies) || /cookie/i.test(press.around)
  // Many sites have somebody else ask for it, who does nothing but that.
  const isOfOthers = isElsewhere && has(all, says.cookies)
  const isSure = wants.cookies.test(label) || (isAbout && (isNothingElse || isOfOthers))
  return has(all, says.consent) && isSure && !holdsTyped && binding !== 'buy' && binding !== 'delete'
}
