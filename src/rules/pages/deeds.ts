import { sumIn } from '#rules/money'
import { type Binding, bindingOf } from '#rules/pages/binding-labels'
import { refusesTracking } from '#rules/pages/cookie-walls'
import { costly, isMoney } from '#rules/pages/costs'
import { hostOf, onOrOff } from '#rules/pages/question'
import { holds, kindOf, letters, type Sending, unpack } from '#rules/pages/sending'
import { isToken, isWord, named, plain, says, wants, wordsIn } from '#rules/pages/site-words'

/**
 * Whether something that a page wants to send may change anything for good. It is judged by what is in it and by what
 * led to it, for the browser of the server and for the user's own. No model decides: it would have read the page.
 */

/** What the assistant has done in the page last, and all that it has typed for this task. */
export interface Press {
  /** "open" is an address that was gone to, "file" and "code" what the user lets the page have. */
  kind: 'press' | 'open' | 'file' | 'code'
  /** Empty as long as nothing was pressed. */
  label: string
  /** Since then it has only written something. */
  isTyping?: boolean
  /** The row or card around the control, as it reads. */
  around: string
  /** The same of the press before: "Yes" alone doesn't say what is to go. */
  before?: string
  filled: readonly (readonly [field: string, text: string])[]
  /** What the user has ordered, by whatever name: it only tells one order from the next. */
  order?: string
  /** With the links that stand there. */
  page: {
    url: string
    text: string
    elements?: readonly { text: string; href?: string; type?: string; role?: string; value?: string }[]
  }
  /** The page has another address since then, though it is the same document. */
  hasLedOn?: boolean
  /** Too long ago for the label to say what is sent now. */
  isLate?: boolean
}

/**
 * A "deed" may change something for good, a "change" can be undone, a "look" only asks for something. A "step" leads on to
 * the next one, and wasn't one if the same goes out again. "noise" is what pages say whatever is pressed.
 */
export interface Verdict {
  weight: 'deed' | 'change' | 'look' | 'step' | 'noise'
  why: string
  /** Of a deed: nothing speaks for one, only the proof is missing. Whoever agrees to it agrees to the same press later. */
  isDoubtful?: boolean
}

const personal = /name|mail|phone|telefon|nombre|correo|nom|adres|anschrift|名/
const monthly =
  /(?:a|per|\/|pro|im|al|par) ?(?:month|year|monat|jahr|mes|ano|mois|an)(?![a-z])|monthly|yearly|monatlich|jahrlich/

interface Facts {
  it: Sending
  press: Press
  label: string
  binding: Binding | null
  /** Of the address and the call. */
  words: string[]
  /** Those of the address, as it parts them. */
  parts: string[][]
  /** Those that say what is done there: of the call, or else of the last part of the address. */
  last: string[]
  isCall: boolean
  /** Something that the assistant has typed is in it. */
  holdsTyped: boolean
  /** Whom or what somebody is, and where they live. */
  holdsPerson: boolean
  /** It has an amount of money in it, or turns something on or off. */
  isCostly: boolean
  /** Neither that, nor anything typed. */
  isBare: boolean
  /** Another site than that of the page. */
  isElsewhere: boolean
}

const has = (words: readonly string[], meaning: RegExp) => words.some((word) => meaning.test(word))
const mayDo = (words: readonly string[]) => has(words, says.deeds) || has(words, says.atOnce)
const bare = (name: string) => plain(name).replace(/[^\p{L}\p{N}]/gu, '')
const fieldsOf = ({ it }: Facts) => it.values.map(([name]) => bare(name)).filter(Boolean)

/**
 * Whatever leaves unasked is proved harmless by two signs that agree: what was pressed, and where it goes. An address alone,
 * a label alone or the name of a field may mean anything. Asked from the top; the first that holds decides.
 */
const rules: [why: string, weight: Verdict['weight'], holds: (facts: Facts) => boolean][] = [
  ['typing that nobody else gets to see', 'noise', (f) => f.press.isTyping === true && isOwnTyping(f)],
  [
    'a file or a code that may go there',
    'look',
    (f) => /file|code/.test(f.press.kind) && !has(f.words, says.atOnce) && !has(f.last.filter(isNoUpload), says.deeds),
  ],
  ['a socket that only keeps in touch', 'noise', (f) => f.it.way === 'socket' && !f.holdsTyped && keepsInTouch(f)],
  ['it counts visits', 'noise', countsVisits],
  ['consent to cookies', 'noise', consentsToCookies],
  [
    'a refusal to be watched',
    'noise',
    ({ it, press, holdsTyped }) => !holdsTyped && it.method !== 'GET' && refusesTracking(press.page, press.label),
  ],
  ['a cart can be emptied', 'change', fillsCart],
  ['a link that does it at once', 'deed', (f) => f.it.method === 'GET' && doesAtOnce(f)],
  ['a way out that asks for a password later', 'deed', (f) => f.it.method === 'GET' && signsOut(f)],
  ['it may do something to what it names', 'deed', (f) => f.it.method === 'GET' && !onlyLooks(f)],
  ['it only fetches', 'look', (f) => f.it.method === 'GET'],
  ['it only asks for something', 'look', asks],
  ['it only shows more', 'look', showsMore],
  [
    'a way of the page alone',
    'change',
    (f) =>
      (has(f.words, says.ways) || (has(f.words, says.settings) && has(fieldsOf(f), says.ways))) &&
      f.isBare &&
      !has(f.words, says.atOnce) &&
      fieldsOf(f).every((name) => named.ways.test(name)),
  ],
  [
    'a notice that was read',
    'change',
    (f) => has(f.words, says.notices) && has(f.last, says.dismisses) && f.it.values.length === 0,
  ],
  ['a sign-in that was asked for', 'step', signsIn],
  ['a step that leads on', 'step', leadsOn],
  ['it may change something', 'deed', () => true],
]

/** "loadMore", "ListTrainings", "get_free_slots" */
const byName =
  /\/([a-z]+[A-Z]\w*|(?:[Gg]et|[Ll]ist|[Ff]etch|[Ff]ind|[Ss]earch|[Qq]uery)(?:_[a-z]\w*|[A-Z]\w*)[^\W_suiy]s)$/

/** `habits` are the kinds that the page sends by itself. */
export function judge(it: Sending, press: Press, habits: ReadonlySet<string>): Verdict {
  const { host, pathname } = new URL(it.url)
  const calledByPath = byName.exec(pathname)?.[1] ?? ''
  const call = wordsIn(it.call || calledByPath).filter((word) => word !== 'call')
  const parts = pathname.split('/').map(wordsIn)
  const typed = press.filled.filter(([, text]) => holds(it, text, press.isTyping))
  // An address that is opened may be that of a link, which says what it does.
  const link = press.kind === 'open' && press.page.elements?.find(({ href }) => href === it.url)
  const label = link ? link.text : press.label
  const isCostly = it.values.some((pair) => onOrOff.test(pair[1]) || isMoney(pair))
  const facts: Facts = {
    ...{ it, press, label: plain(label), binding: bindingOf(label) },
    words: [...parts.flat(), ...call],
    last: call.length > 0 ? call : (parts.findLast((words) => words.length > 0) ?? []),
    parts: parts.filter((words) => words.length > 0),
    isCall: call.length > 0,
    holdsTyped: typed.length > 0,
    holdsPerson: typed.some(([field, text]) => personal.test(plain(field)) || text.includes('@')),
    isBare: typed.length === 0 && !isCostly,
    isCostly,
    isElsewhere: host !== hostOf(press.page.url),
  }
  if (!facts.holdsTyped && habits.has(kindOf(it))) return { weight: 'noise', why: 'the page sends this by itself' }
  const [why, weight] = rules.find(([, , decides]) => decides(facts))!
  return { weight, why, ...(weight === 'deed' && { isDoubtful: isDoubtful(facts) }) }
}

const isDoubtful = (f: Facts) =>
  f.press.isTyping === true ||
  (f.it.method === 'GET' && isOfPage(f) && !doesAtOnce(f) && !signsOut(f)) ||
  (f.isBare && f.binding === null && !mayDo(f.words) && !agrees(f) && f.it.method === 'POST')

/** What is saved or told to others as one types is no longer one's own. */
function isOwnTyping(f: Facts): boolean {
  const { it, words } = f
  if (has(words, says.drafts)) return true
  const isAsked = [says.searches, says.asks, says.things, says.lists, says.counts].some((meaning) =>
    has(words, meaning),
  )
  return (
    it.method === 'POST' && !mayDo(words) && ((!f.holdsTyped && !f.label) || isAsked || has(fieldsOf(f), named.search))
  )
}

const isNoUpload = (word: string) => word !== 'upload'

const keepsInTouch = ({ it, words }: Facts) =>
  has(words, says.inTouch) || !it.values.some(([, value]) => /\p{L}/u.test(value))

/** Some write down each letter, for whoever wants to see how the page is used. */
function countsVisits(f: Facts): boolean {
  const { it, press, words, last, label, isElsewhere } = f
  if (it.method === 'GET' || mayDo(words)) return false
  const isOfStats = /^(?:stats|analytics|metrics|telemetry|rum)$/.test(f.parts[0]?.join() ?? '') && !isToOne(f)
  const isLog = last.length > 1 && last.every((word) => says.countsElsewhere.test(word))
  const isCounted =
    (isLog || has(words, says.counts)) && (isElsewhere || it.way === 'beacon' || isLog || has(last, says.counts))
  const isKnown = isElsewhere && has([...wordsIn(new URL(it.url).host), ...words], says.countsElsewhere)
  // Orders have a visitor, too, and a session. Only who counts has no name for them, and says what has happened.
  const { elements = [] } = press.page
  // What is counted there is the link that was pressed.
  const isOfLink =
    (it.way === 'beacon' || has(words, says.countsElsewhere)) &&
    elements.some(({ text, href }) => href && plain(text) === label && it.values.some(([, value]) => value === href))
  const isEvent = isElsewhere && fieldsOf(f).includes('event') && has(fieldsOf(f), /^(?:anonymous|distinct)id$/)
  return (isCounted || isOfStats || (isEvent && !f.isCostly) || isOfLink) && (isKnown || !f.holdsTyped)
}

/** Such a consent may also be one to an operation. */
function consentsToCookies({ it, press, words, label, binding, isElsewhere, holdsTyped }: Facts): boolean {
  const all = isElsewhere ? [...wordsIn(new URL(it.url).host), ...words] : words
  const isSure = has(all, says.cookies) || wants.cookies.test(label) || /cookie/i.test(press.around)
  return has(all, says.consent) && isSure && !holdsTyped && binding !== 'buy' && binding !== 'delete'
}

/** All words of the address are such of filling a cart, and the label or what goes along says so too. */
function fillsCart(f: Facts): boolean {
  const { it, words, last, label, binding } = f
  const isOrder = binding === 'buy' || binding === 'send' || wants.toGoOn.test(label) || f.holdsPerson || agrees(f)
  const sent = it.values.flat().map(plain)
  if (it.method === 'GET' || isOrder || sent.some((text) => buysAtOnce.test(text))) return false
  const isFilling = (word: string) => [says.cart, says.fills, says.fillers].some((meaning) => meaning.test(word))
  const isCart = has(words, says.cart)
  if (wants.toFillCart.test(label))
    return ((isCart || has(words, says.till)) && last.every(isFilling)) || sent.some((text) => addsToCart.test(text))
  const isFilled =
    has(words, says.fills) || it.method === 'DELETE' || fieldsOf(f).every((name) => named.product.test(name))
  return isCart && words.every(isFilling) && isFilled
}
const addsToCart = /(?:add|to)[-_ ]?(?:to[-_ ]?)?(?:cart|basket|bag)/
const buysAtOnce = /(?:buy|order)[-_ ]?now|(?:one|1)[-_ ]?click|place[-_ ]?order|express/

/** Links are made to be followed: one does something only where a word of it says so, and for what. */
function doesAtOnce(f: Facts): boolean {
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
    (binding === 'delete' || isAnswer) && words.every((word) => word.length < 3 || says.fillers.test(word))
  return (
    isActed ||
    (isFor && ((verb >= 0 && !isShown) || isUnsaid || (isAnswer && wants.toAnswer.test(f.last.at(-1) ?? ''))))
  )
}

const signsOut = ({ it, last, words, label }: Facts) =>
  it.way === 'page' && !has(words, says.help) && (has(last, says.signsOut) || wants.toSignOut.test(label))

/**
 * "swap?shift=5512&to=44" names one thing and says more, which may be what is to become of it. That it is only looked at takes
 * an address that is called by a thing, and a second sign: what the values are, or what was pressed.
 */
function onlyLooks(f: Facts): boolean {
  const { it, press, last, label } = f
  const path = new URL(it.url).pathname.split('/').filter(Boolean)
  // "order=price" is one of a list, and "order=5512" one of a shop.
  const isView = ([name, value]: Value) => named.views.test(bare(name)) && !(bare(name) === 'order' && isToken(value))
  const saysNothing = (pair: Value) => /^(?:|(?:19|20)\d\d)$/.test(pair[1]) || path.includes(pair[1]) || isView(pair)
  const said = it.values.filter((pair) => !saysNothing(pair))
  const ids = said.filter(([, value]) => isToken(value))
  const thing = path.some(isToken) ? null : (ids.find((pair) => !isPlace(pair) && !isChoice(pair)) ?? ids[0])
  const more = said.filter((pair) => pair !== thing)
  const isQuestion = wants.toKnow.test(label) || (it.way === 'page' && has(last, says.searches))
  if ((isQuestion && !has(last, says.atOnce)) || isFilter(f)) return true
  if (thing === undefined) return !changesOwn(f)
  if (it.way === 'beacon' && (has(last, says.counts) || has(last, says.countsElsewhere))) return true
  const isPage = isOfPage(f)
  // Pages fetch all day long: only what is called like the button, or by an answer, comes of it. So are the scripts and pictures of what it shows.
  const isAnswer = path.at(-1) === '0' || (path.some(isToken) && wants.toAnswer.test(last.at(-1) ?? ''))
  const isPart = /\.(?:js|css|svg|png|jpe?g|gif|webp|avif|ico|woff2?|mp[34]|webm)$/.test(it.url)
  const isCalledSo =
    isAnswer || (!isPart && [...last, ...more.map(([name]) => name)].some((word) => isLike(word, label)))
  if (it.way !== 'page' && (isPage || (it.way === 'request' && !isCalledSo))) return true
  // The first page is where one is already.
  const isNext = staysHere(f) && wants.toGoOn.test(label) && more.every(([, value]) => /^(?:[2-9]|\d\d+)$/.test(value))
  const isShown = isNext || wants.searches.test(label) || (wants.looks.test(label) && !saysLittle.test(label))
  if (more.length === 0) return isShown || onlyShows(f, thing?.[0])
  const before = URL.canParse(press.page.url) ? new URL(press.page.url).searchParams : null
  const isSeen = more.every((pair) => isPlace(pair) || isChoice(pair) || before?.has(pair[0]))
  // A line or a shelf is nobody's own.
  const isPublic = thing !== null && isPlace(thing) && !mayDo(last)
  if (!isPage && !isPublic) return isSeen && isShown
  return isSeen || isShown || (isPage && isPublic) || isOneOfMany(f)
}

/** "billing/switch?plan=pro" names nothing, and means whoever calls it. So does "device/reset", unless a page stands there. */
function changesOwn(f: Facts): boolean {
  const { it, last, words } = f
  if (it.values.length === 0) return it.way === 'request' && has(last, says.resets)
  const isOwn = has(words, says.own) && !isOfPage(f) && !fieldsOf(f).every((name) => name.endsWith('id'))
  return (isOwn || has(last, says.changes)) && !has(last, says.ways)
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
  const isOrder = [isScope ? '' : name, ...last].some(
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
function isOfPage({ it, last }: Facts): boolean {
  const [before = '', end = ''] = new URL(it.url).pathname.split('/').filter(Boolean).slice(-2)
  // "prefs/aB3xK9Qz/0" is somebody's answer, and no page.
  const isValue = end === '0' || (/^\d{1,2}$/.test(end) && isToken(before) && /[a-z]/i.test(before))
  return !isValue && (isToken(end) || (isThing(last) && !has(last, says.atOnce)))
}

const isListed = (words: string[]) => has(words, says.pages) || has(words, says.shown)
const isThing = (words: string[]) => isListed(words) || has(words, plural)

const saysLittle = /^(?:go|los|open|offnen)$/
type Value = readonly [name: string, value: string]
const isPlace = ([name]: Value) => named.places.test(bare(name))
const isChoice = ([name]: Value) =>
  (named.scopes.test(bare(name)) || says.pages.test(bare(name))) && !costly.test(bare(name))
/** Nobody calls a deed "accessories". */
const plural = /\p{L}{3}[^suiy]s$/u

/** What the links of the page are called that are made like this one. */
function labelsLike({ it, press }: Facts): string[] {
  const shape = kindOf(it)
  const alike = (press.page.elements ?? []).filter(
    ({ href = '' }) => /^https?:/.test(href) && kindOf(unpack(it.way, 'GET', href, '')) === shape,
  )
  return [...new Map(alike.map(({ text, href }) => [href, plain(text)])).values()]
}

/** The page has a list of such links, each called by what it leads to. "Remove Ann" and "Remove Ben" are called by a deed. */
function isOneOfMany(f: Facts): boolean {
  const labels = [...new Set(labelsLike(f))].map((text) => text.split(' '))
  return (
    labels.length > 2 &&
    !labels[0]!.some((word) => isWord.test(word) && labels.every((others) => others.includes(word)))
  )
}

/** People are called by a word or two, and may be who is to get something. */
function hasTitles(f: Facts): boolean {
  const labels = labelsLike(f)
  return labels.join(' ').split(' ').length > labels.length * 1.5
}

/** Each row has the same button. */
const isRepeated = (f: Facts) => labelsLike(f).filter((text) => text === f.label).length > 1

const isNoun = (word: string) =>
  isThing([word]) || says.lists.test(word) || /^(?:my|our|all|upcoming|latest|recent|by|of|for|in)$/.test(word)

/** Two signs each, for what goes to an address that says nothing. */
const questions: ((f: Facts) => boolean)[] = [
  // A question stands on the button, and it is done to nothing.
  (f) => wants.toKnow.test(f.label) && !isToOne(f) && !mayDo(f.words),
  // It is called like the button, and by nothing but things: orders are called by what they do.
  (f) => f.it.isShort && f.last.every(isNoun) && f.last.some((word) => isLike(word, f.label)),
  ({ last, parts }) => /^(?:get|fetch|load|query)$/.test(last.join()) && has(parts.at(-2) ?? [], says.texts),
  (f) =>
    has(f.last, says.outside) && fieldsOf(f).every((name) => /^(?:lat|lo?ng?)$/.test(name) || named.places.test(name)),
  (f) => has(f.last, says.frames) && f.it.values.length === 0 && wants.looks.test(f.label),
]

/** What follows a number is done to that one thing. */
const isToOne = ({ it }: Facts) => isToken(new URL(it.url).pathname.split('/').filter(Boolean).at(-2) ?? '')

function asks(f: Facts): boolean {
  const { it, last, label, binding } = f
  if (it.isQuery) return true
  const isLook = wants.looks.test(label) || wants.searches.test(label)
  const isOrder =
    binding === 'delete' ||
    wants.toSave.test(label) ||
    wants.toDecide.test(label) ||
    (f.holdsPerson && !isLook) ||
    agrees(f)
  if (it.method !== 'POST' || isOrder || last.includes('and')) return false
  if (!binding && !f.holdsTyped && !f.isCostly && questions.some((isQuestion) => isQuestion(f))) return true
  // Questions are called by what they ask for, and orders by what they do.
  if (f.isCall && says.reads.test(last[0]!)) return binding !== 'buy' && !has(last.slice(1), says.atOnce)
  if (mayDo(last)) return false
  // Nobody buys at such an address, whatever the button is called.
  if (has(last, says.searches)) return true
  if (binding) return false
  const isQuestion = has(last, says.asks) ? it.values.length > 0 : f.holdsTyped && has(last, says.checks)
  if (isQuestion) return isLook || (!f.isCostly && !mayDo(f.words))
  const isWhole = !isToken(new URL(it.url).pathname.replace(/\/$/, '').replace(/.*\//, ''))
  const isSearch = f.isBare || (wants.searches.test(label) && !f.holdsPerson)
  const isShown = isLook || f.press.hasLedOn === true
  // "Show the flats" at "flats"
  const isNamed = last.some((word) => plural.test(word) && isLike(word, label))
  const isAskedFor = isShown && (it.isShort || isNamed || has(last, says.lists))
  return isSearch && isWhole && (isAskedFor || has(last, says.things))
}

function showsMore(f: Facts): boolean {
  const { it, press, words, label, binding } = f
  if (!/^(?:POST|SEND)$/.test(it.method) || press.isLate || binding || mayDo(words) || agrees(f)) return false
  const fields = fieldsOf(f)
  const isPlace = has(fields, named.place)
  const isSearch = isPlace || has(fields, named.search) || has(fields, named.placeToo)
  if (f.holdsTyped) return !f.holdsPerson && isSearch && (wants.searches.test(label) || wants.looks.test(label))
  if (!f.isBare) return false
  const isPaged = isPlace && fields.every((name) => named.place.test(name) || named.placeToo.test(name))
  const isMeant =
    (wants.more.test(label) && !isToOne(f)) || (isSearch && (wants.looks.test(label) || wants.searches.test(label)))
  const isTurned =
    wants.otherTime.test(label) &&
    isThing(f.last) &&
    fields.every((name) => named.scopes.test(name) || named.placeToo.test(name))
  return isPaged || isMeant || isTurned || (it.way === 'page' && /^\d{1,3}$/.test(label))
}

/** "Anmelden" is said of a course as well. */
function signsIn(f: Facts): boolean {
  const { words, label, binding } = f
  const fields = fieldsOf(f)
  if (!has(words, says.signIn) || mayDo(words) || binding === 'buy' || binding === 'delete') return false
  if (wants.toSave.test(label) || has(fields, named.renewed)) return false
  const isAlone = words.every((word) =>
    [says.signIn, says.signInToo, says.fillers].some((meaning) => meaning.test(word)),
  )
  return has(fields, named.proof) || (isAlone && (wants.toSignIn.test(label) || f.holdsTyped))
}

/** Another step follows, as the page or the address says. */
function leadsOn(f: Facts): boolean {
  const { press, words, last, label } = f
  const step = stepOf(press.page.text)
  if (!wants.toGoOn.test(label) || press.isLate || step === 'last' || has(words, says.atOnce) || agrees(f)) return false
  if (step === 'earlier') return true
  const isBuying = has(words, says.till) || has(words, says.cart)
  return isBuying
    ? has(last, says.stages)
    : has(words, says.steps) && !has(words, says.deeds) && !has(words, says.contracts) && !sumIn(press.page.text)
}

/** To terms, or to a payment. */
const agrees = (f: Facts) =>
  f.it.values.some(([name, value]) => value !== '' && named.agrees.test(plain(name).replace(/[^\p{L}]/gu, '')))

/** "step 1 of 3" */
function stepOf(text: string): 'earlier' | 'last' | null {
  const [, at, last] =
    /(?:step|schritt|paso|etape|passo|stap|krok) (\d) ?(?:of|von|de|sur|di|van|z|\/) ?(\d)/.exec(plain(text)) ?? []
  if (!at || !last) return null
  return at < last ? 'earlier' : 'last'
}

/** "Überlassen" and "ueberlassung", "Give away" and "giveaway". */
function isLike(word: string, label: string): boolean {
  const own = root(word)
  const labels = plain(label).split(' ')
  return (
    own.length > 2 &&
    labels.some((_, place) => root(labels.slice(place, place + 3).join('')).startsWith(own.slice(0, 5)))
  )
}
const root = (text: string) => letters(text).replace(/([aou])e/g, '$1')
