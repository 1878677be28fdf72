import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { endOf } from '#rules/pages/browser-address'
import { refusesTracking } from '#rules/pages/cookie-walls'
import { isMoney } from '#rules/pages/costs'
import {
  agrees,
  bare,
  type Facts,
  has,
  isPriced,
  isSeat,
  mayDo,
  means,
  promiseOf,
  speaksOfOrder,
} from '#rules/pages/deed-facts'
import { doesAtOnce, isOfPage, leadsToPlace, onlyReads, signsOut } from '#rules/pages/harmless-links'
import {
  consentsToCookies,
  countsVisits,
  isOwnTyping,
  keepsInTouch,
  renewsSignIn,
  tellsTime,
} from '#rules/pages/mere-noise'
import { hostOf, notIn, onOrOff } from '#rules/pages/question-before-sending'
import { holds, isMadeUp, isMutation, isOfKit, letters, type Sending, type Value } from '#rules/pages/read-request'
import type { Habits } from '#rules/pages/sent-all-the-time'
import { siteOf } from '#rules/pages/site-of'
import { isToken, isWord, named, plain, says, wants, wordsIn } from '#rules/pages/site-words'
import { bindsPlainly, isMadeToShow, mayBeDeed, sendsMany } from '#rules/pages/unclear-requests'

/**
 * Whether something that a page wants to send may change anything for good. It is judged by what is in it and by what
 * led to it, for the browser of the server and for the user's own. No model decides: it would have read the page. Where nothing speaks for
 * a deed, one may only spare the user a question.
 */

/** What the assistant has done in the page last, and all that it has typed for this task. */
export interface Press {
  /** "open" is an address that was gone to, "file" and "code" what the user lets the page have. */
  kind: 'press' | 'open' | 'file' | 'code'
  /** Empty as long as nothing was pressed. */
  label: string
  /** Since then it has only written something. */
  isTyping?: boolean
  /** It has only read on in the page. */
  isScrolled?: true
  /** What was typed, or read on to, after it. The page may say more by then. */
  since?: Press & { at: number }
  /** An entry of a list, which stands among what was filled in. */
  isListed?: true
  /** It was a key, and no control had the keys. */
  isOnNothing?: boolean
  /** The control is made to show something: it belongs to a menu, or opens a part of the page. */
  isGuide?: boolean
  /** The row or card around the control, as it reads. */
  around: string
  /** The same of the press before: "Yes" alone doesn't say what is to go. */
  before?: string
  /** What was pressed to get to this control, as far as its label says something. */
  after?: string
  /** The last of these that was neither a day, an hour or a seat, nor a mere step. */
  thing?: string
  /** What stands near it, and is no text of the page. */
  painted?: string
  /** All that stood there, as somebody saw it, right before it was to be made: whoever reads what it does is shown that. */
  shown?: string | undefined
  /** Where its control lies in its page, for whoever reads that again. */
  place?: { name: string; box: readonly [x: number, y: number, width: number, height: number] }
  /** It lies on a picture or a drawing, or is one. */
  isPictured?: true
  /** It stood out of sight, and the page was read on as far as that. */
  isFurtherOn?: true
  /** Somebody can read what stands there, and nothing comes of the press before they have. */
  isUnread?: true
  /** The thing that was pressed on the way there, such as one of a list. */
  about?: string
  /** The row that has opened this form, where others have a button of the same name. */
  ofRow?: string
  /** The day, the hour or the seat that was pressed on the way there. */
  chosen?: readonly string[]
  /** The prices on the page before, where one has only gone on since. */
  costBefore?: readonly string[] | undefined
  /** What was set in the steps before, and stands nowhere any more: “When: each month”. */
  setBefore?: readonly string[]
  filled: readonly (readonly [field: string, text: string])[]
  /** What the user has ordered, by whatever name: it only tells one order from the next. */
  order?: string
  /** With the links that stand there. */
  page: {
    url: string
    title?: string
    text: string
    /** What somebody reads there beside that: a style has written it, or it is drawn. */
    painted?: string
    /** The site asks something in a window of the browser, and of the page nothing can be seen. */
    isQuestion?: true
    /** Those that have come with the latest press first. */
    headings?: readonly string[]
    elements?: readonly {
      text: string
      ariaLabel?: string
      href?: string
      type?: string
      role?: string
      value?: string
      form?: string
    }[]
  }
  /** That of the control, as its page names it. */
  form?: string | undefined
  /** The page has another address since then, though it is the same document. */
  hasLedOn?: boolean
  /** Too long ago for the label to say what is sent now. */
  isLate?: boolean
  /** Something has come of it, what can be taken back for some seconds is done by now, and what the page fetches since is its own affair. */
  isLongAgo?: boolean
}

/**
 * A "deed" may change something for good, a "change" can be undone, a "look" only asks for something. A "step" leads on to
 * the next one, and wasn't one if the same goes out again. "noise" is what pages say whatever is pressed.
 */
export interface Verdict {
  weight: 'deed' | 'change' | 'look' | 'step' | 'noise'
  why: string
  /** Of a deed: nothing speaks for one, only the proof is missing. Whoever agrees to it agrees to the same press later. */
  isDoubtful?: true
  /** Of a deed: whoever reads the page may know that it only looks something up. */
  isOpen?: true
  /** Some word speaks for a deed: what somebody has read of it holds for nothing else. */
  isSuspect?: true
  /** Then that would be the rule. */
  isToShow?: true
}

/** A letter that is opened is marked so. */
const isSeen = /(?:^|\$)(?:is_?)?(?:seen|read|unread|viewed)$/i

/**
 * Whoever reads the page is asked about all of it, and once where two signs agree that it is harmless: what was pressed, and where it goes. An address
 * alone, a label alone or the name of a field may mean anything. Only for a link one of them is enough, where no word of it does something at
 * once. After a yes, what is noise counts as no part of the order. Asked from the top; the first that holds decides.
 */
const rules: [why: string, weight: Verdict['weight'], holds: (facts: Facts) => boolean][] = [
  ['the question whether something may be sent', 'look', ({ it }) => it.isAhead === true],
  ['typing that nobody else gets to see', 'noise', (f) => f.press.isTyping === true && isOwnTyping(f)],
  [
    'a file or a code that may go there',
    'look',
    (f) => /file|code/.test(f.press.kind) && !has(f.words, says.atOnce) && !has(f.last.filter(isNoUpload), says.deeds),
  ],
  ['a socket that only keeps in touch', 'noise', keepsInTouch],
  ['an old sign-in is made new', 'noise', renewsSignIn],
  ['the page draws itself anew', 'noise', (f) => f.it.call === '$refresh' && !setsAnew(f.it)],
  ['how long somebody was there', 'noise', tellsTime],
  ['it counts visits', 'noise', countsVisits],
  ['consent to cookies', 'noise', consentsToCookies],
  [
    'a refusal to be watched',
    'noise',
    ({ press, holdsTyped }) => !holdsTyped && refusesTracking(press.page, press.label),
  ],
  ['a cart can be emptied', 'change', fillsCart],
  ['a seat that is only held until it is paid', 'change', holdsSeat],
  ['a link that does it at once', 'deed', (f) => f.it.method === 'GET' && doesAtOnce(f)],
  ['a way out that asks for a password later', 'deed', (f) => f.it.method === 'GET' && signsOut(f)],
  ['a search', 'look', searches],
  [
    'nobody has read what comes of it',
    'deed',
    (f) => f.it.method === 'GET' && !(f.it.way === 'page' ? leadsToPlace(f) : onlyReads(f)),
  ],
  ['it only fetches', 'look', (f) => f.it.method === 'GET'],
  ['it only asks for something', 'look', asks],
  ['a sign-in that was asked for', 'step', signsIn],
  ['a step that leads on', 'step', leadsOn],
  ['it may change something', 'deed', () => true],
]

/** With the order to draw a part once more its page may tell what has changed there since: “plan: for a year”. */
function setsAnew({ values }: Sending): boolean {
  const start = values.findIndex(([name]) => name === 'updates')
  const end = values.findIndex(([name], at) => at > start && name === 'calls')
  const set = start < 0 ? [] : values.slice(start, end < 0 ? undefined : end)
  return set.some(([name, value]) => value !== '' && !/^(?:type|id|method)$/.test(name))
}

/** "loadMore", "ListTrainings", "get_free_slots" */
const byName =
  /\/([a-z]+[A-Z]\w*|(?:[Gg]et|[Ll]ist|[Ff]etch|[Ff]ind|[Ss]earch|[Qq]uery)(?:_[a-z]\w*|[A-Z]\w*)[^\W_suiy]s)$/

export function judge(sent: Sending, press: Press, habits: Pick<Habits, 'foretell'>): Verdict {
  const it = isFollowed(sent, press) ? { ...sent, way: 'page' as const } : sent
  const { host, pathname } = new URL(it.url)
  const calledByPath = byName.exec(pathname)?.[1] ?? ''
  const call = wordsIn(it.call || calledByPath).filter((word) => word !== 'call')
  const parts = pathname.split('/').map(wordsIn)
  const typed = press.filled.filter(([, text]) => holds(it, text, press.isTyping))
  // An address that is opened may be that of a link, which says what it does.
  const link = press.kind === 'open' && press.page.elements?.find(({ href }) => href === it.url)
  const label = link ? link.text : press.label
  const promise = promiseOf({ ...press, label })
  const isCostly = it.values.some(
    (pair) => (onOrOff.test(pair[1]) && !isSeen.test(pair[0]) && !isOfKit(pair[0])) || isMoney(pair),
  )
  const facts: Facts = {
    ...{ it, press, label: plain(label), binding: bindingOf(label), promise },
    words: [...parts.flat(), ...call],
    last: call.length > 0 ? call : (parts.findLast((words) => words.length > 0) ?? []),
    parts: parts.filter((words) => words.length > 0),
    isCall: call.length > 0,
    fields: it.values.map(([name]) => bare(name)).filter(Boolean),
    holdsTyped: typed.length > 0,
    holdsPerson: typed.some(([field, text]) => named.person.test(plain(field)) || text.includes('@')),
    isBare: typed.length === 0 && !isCostly,
    isCostly,
    isElsewhere: host !== hostOf(press.page.url),
  }
  // Where a page goes is never what it says all the time.
  if (!facts.holdsTyped && it.way !== 'page' && habits.foretell(it))
    return { weight: 'noise', why: 'the page sends this by itself' }
  // Many kits let several calls go at once, and one of them may do something.
  const called = (call: string): Facts => {
    const last = wordsIn(call)
    const isQuery = /Query$/.test(call)
    return { ...facts, it: { ...it, call, isQuery }, words: [...parts.flat(), ...last], last, isCall: true }
  }
  const found = [facts, ...(it.alsoCalled ?? []).map(called)].map((one) => rules.find(([, , decides]) => decides(one))!)
  const [why, known] = found.find(([, weight]) => weight === 'deed') ?? found[0]!
  const weight = ordersInWords(facts, known === 'noise') ? 'deed' : known
  if (weight !== 'deed') return { weight, why }
  const isOpen = !bindsPlainly(facts)
  const isSuspect = !isOpen || mayBeDeed(facts)
  return {
    ...{ weight, why },
    ...(isDoubtful(facts) && { isDoubtful: true }),
    ...(isOpen && { isOpen }),
    ...(isSuspect ? { isSuspect } : isMadeToShow(facts) && { isToShow: true }),
  }
}

/** Many pages fetch the page where a link leads, and show it without being left. */
const isFollowed = ({ method, url, isMarkup }: Sending, { label, hasLedOn, page }: Press) =>
  isMarkup &&
  method === 'GET' &&
  !hasLedOn &&
  page.elements?.some(({ text, href }) => href === url && text === label) === true

/**
 * An address for searches or visits may be told “book room 3 for two nights”, in words that neither stand on the page nor were typed. Who counts visits has
 * many that mean nothing.
 */
function ordersInWords({ it, press: { label, around, filled, page } }: Facts, isNoise: boolean): boolean {
  if (it.method === 'GET' || siteOf(it.url) !== siteOf(page.url)) return false
  const mayOrder = ([, value]: Value) => {
    const words = value.split(/\s+/).filter((word) => /\p{L}{2}/u.test(word)).length
    const isSentence = (words > 3 || /\p{Lo}{6}/u.test(value)) && !isOfBrowser.test(value)
    return ((isSentence && !isNoise) || (words > 1 && speaksOfOrder(value))) && !isGraph.test(value)
  }
  const orders = it.values.filter(mayOrder).map(([, value]) => value)
  const known = [label, around, ...filled.flat(), page.title, page.text]
  return orders.length > 0 && notIn(known.join('\n'), orders).length > 0
}

const isGraph = /^\s*(?:#[^\n]*\n\s*)*(?:query|mutation|subscription|fragment|\{)/
/** What it calls itself, and how it writes the time. */
const isOfBrowser = /^(?:Mozilla\/\d|\w{3} \w{3} \d\d \d{4} \d\d:\d\d:\d\d GMT)/

const isDoubtful = (f: Facts) =>
  f.press.isTyping === true ||
  (f.it.method === 'GET' && isOfPage(f) && !doesAtOnce(f) && !signsOut(f)) ||
  (f.isBare && f.binding === null && !mayDo(f.words) && !agrees(f) && f.it.method === 'POST')

/**
 * What is sent, and only asks for something: the button says so, and so does where it goes, or what goes along. Any other may be as harmless, but
 * whoever reads the page has to look twice.
 */
function asks(f: Facts): boolean {
  if (isQuestion(f.it)) return true
  return (
    f.it.method === 'POST' &&
    f.promise === 'look' &&
    (has(f.last, says.searches, says.asks, says.things) || has(f.fields, named.search, named.place)) &&
    !wants.toGetOne.test(f.label) &&
    !mayDo(f.words) &&
    !f.holdsPerson &&
    !f.isCostly &&
    !agrees(f)
  )
}

/** GraphQL that can change nothing. */
const isQuestion = ({ method, isQuery, values }: Sending) =>
  method !== 'DELETE' &&
  isQuery &&
  values.some(([name, value]) => name === 'query' && value.includes('{') && !isMutation(value))

/** A form with one field whose word stands in the next address, and nothing beside it but what the page adds by itself. */
function searches({ it, press, label, words, holdsTyped, holdsPerson, isCostly }: Facts): boolean {
  const isMeant = wants.searches.test(label) || wants.looks.test(label) || label === 'enter'
  const said = it.values.filter(([name, value]) => value !== '' && !isMadeUp(name, value) && !/token/i.test(name))
  const isOne = press.filled.length === 1 && said.length === 1 && said[0]![1].length < 60
  const isHarmless = holdsTyped && !holdsPerson && !isCostly && !mayDo(words)
  return it.method === 'GET' && it.way === 'page' && isMeant && isOne && isHarmless
}

const isNoUpload = (word: string) => word !== 'upload'

/** All words of the address are such of filling a cart, and the label or what goes along says so too. */
function fillsCart(f: Facts): boolean {
  const { it, words, last, label, binding } = f
  const isOrder = binding === 'buy' || binding === 'send' || wants.toGoOn.test(label) || f.holdsPerson || agrees(f)
  const sent = it.values.flat().map(plain)
  if (isOrder || sent.some((text) => buysAtOnce.test(text)) || isWholeCart(f)) return false
  const isFilling = (word: string) => means(word, says.cart, says.fills, says.fillers)
  const isCart = has(words, says.cart)
  if (wants.toFillCart.test(label))
    return ((isCart || has(words, says.till)) && last.every(isFilling)) || sent.some((text) => addsToCart.test(text))
  // "direkt: 1" may pay for it at once.
  const isFilled = it.values.every(([field, value]) => {
    const name = bare(field).replace(/\d+$/, '')
    const isNamed = named.product.test(name) || says.fills.test(name) || isPlaceInIt.test(name)
    return name === '' || isNamed || isMadeUp(field, value) || wordsIn(field).every(isFilling)
  })
  return isCart && words.every(isFilling) && isFilled
}
const isPlaceInIt = /^(?:pos|code|codigo|kode?)$/
const addsToCart = /(?:add|to)[-_ ]?(?:to[-_ ]?)?(?:cart|basket|bag)/
const buysAtOnce = /(?:buy|order)[-_ ]?now|(?:one|1)[-_ ]?click|place[-_ ]?order|express|^auto[-_ ]?pay/
/** Of one thing that is taken out again, the user knows which. */
const isWholeCart = ({ it, last }: Facts) =>
  it.method === 'DELETE' &&
  it.values.length === 0 &&
  last.every((word) => says.cart.test(word)) &&
  !isToken(endOf(it.url))

/** “F7” goes to "seats/hold", and there is still a button to pay for it. */
function holdsSeat({ it, press, label, words, isElsewhere }: Facts): boolean {
  const isOfSeat = ([name, value]: Value) =>
    letters(value) === letters(label) || isMadeUp(name, value) || (name.endsWith('id') && isToken(value))
  const isToPay = ({ text }: { text: string }) => bindingOf(text) === 'buy' || wants.toGoOn.test(plain(text))
  return (
    it.method !== 'GET' &&
    it.method !== 'DELETE' &&
    !isElsewhere &&
    isSeat(label) &&
    has(words, says.holds) &&
    it.values.every(isOfSeat) &&
    isPriced(press) &&
    press.page.elements?.some(isToPay) === true
  )
}

/** "Anmelden" is said of a course as well, and a course has sessions: whoever signs in has typed something, or has a password. */
function signsIn(f: Facts): boolean {
  const { it, press, words, label, binding, fields } = f
  if (!has(words, says.signIn) || mayDo(words) || binding === 'buy' || binding === 'delete') return false
  if (wants.toSave.test(label) || sumIn(press.label) || has(fields, named.renewed)) return false
  const isAlone = words.every((word) => means(word, says.signIn, says.signInToo, says.fillers))
  const hasPassword = it.values.some(([name, value]) => value !== '' && named.secret.test(bare(name)))
  const hasCode = f.holdsTyped && fields.includes('code') && has(words, says.signInAlone)
  // "sessions" with a number is a course.
  const isToThing =
    !has(words, says.signInAlone) && it.values.some(([name, value]) => bare(name) === 'id' && isToken(value))
  return hasPassword || hasCode || (f.holdsTyped && isAlone && !isToThing && !isOnList(f))
}

/** Where somebody comes along, their name is told, or a thing and its day. Whoever signs in has typed all that there is. */
const isOnList = ({ it, press }: Facts) => {
  const isSaid = (text: string) => isWord.test(text) && !isToken(text)
  const isChosen = ([name, value]: Value) =>
    isSaid(value) &&
    !isMadeUp(name, value) &&
    !onOrOff.test(value) &&
    !/token|lang|locale/i.test(name) &&
    !named.ways.test(bare(name)) &&
    !press.filled.some(([, text]) => letters(text) === letters(value))
  return (
    it.values.some(isChosen) ||
    press.filled.some(([field, text]) => named.person.test(plain(field)) && isSaid(text) && !text.includes('@'))
  )
}

/** Another step follows, as the page or the address says. */
function leadsOn(f: Facts): boolean {
  const { press, words, last, label } = f
  const step = stepOf(press.page.text)
  if (!wants.toGoOn.test(label) || press.isLate || step === 'last' || has(words, says.atOnce) || agrees(f)) return false
  if (sendsMany(f)) return false
  if (step === 'earlier') return true
  const isBuying = has(words, says.till, says.cart)
  return isBuying
    ? has(last, says.stages)
    : has(last, says.steps) &&
        (f.holdsTyped || has(words, says.drafts)) &&
        !has(words, says.deeds, says.contracts) &&
        !isPriced(press)
}

/** "step 1 of 3" */
function stepOf(text: string): 'earlier' | 'last' | null {
  const [, at, last] =
    /(?:step|schritt|paso|etape|passo|stap|krok) (\d) ?(?:of|von|de|sur|di|van|z|\/) ?(\d)/.exec(plain(text)) ?? []
  if (!at || !last) return null
  return at < last ? 'earlier' : 'last'
}
