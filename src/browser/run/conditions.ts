import { lvProfile77 } from '#browser/live/open-page'
import { endSession, newSession } from '#browser/live/session'
import { lvAct } from '#browser/live/worker'
import { isSentence } from '#browser/run/also-agreed'
import { isOnlySecond } from '#browser/run/ask-model'
import { notebookOf, pageOf, readingsOf, urlNow } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { wallIn } from '#browser/run/only-the-user'
import { type AskedAlong, pickLines, withOwn } from '#browser/run/silent-lines'
import { wishIn } from '#browser/task/quotes'
import { deadline, untilStopped } from '#relay/deadline'
import { isUnlisted } from '#rules/language/languages'
import { sumIn } from '#rules/money'
import { actsWhenOpened, mayBeOfOne } from '#rules/pages/acting-links'
import { bindingOf } from '#rules/pages/binding-labels'
import { isSamePage } from '#rules/pages/browser-address'
import { asNobody } from '#rules/pages/browser-profiles'
import { isMoney, isSum } from '#rules/pages/costs'
import { has } from '#rules/pages/deed-facts'
import { isIn, notIn, sentenceEnd } from '#rules/pages/question-before-sending'
import { siteOf } from '#rules/pages/site-of'
import { plain, says, wants, wordsIn } from '#rules/pages/site-words'
import { hidden, isWord, withoutNotes } from '#rules/pages/what-changed'
import { isFrontPage } from '#rules/pages/whose-address'
import { oneLine } from '#rules/text'
import type { Asked, PageElement } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/** In milliseconds, in lines and in pixels. */
const most = {
  reading: 10_000,
  settling: 2000,
  lines: 12,
  prices: 60,
  away: 600,
  unnamed: 300,
  links: 3,
  cell: 40,
  beside: 3,
}

/**
 * What a free trial costs later often stands behind a link “Conditions” alone, or behind the second of two. These pages are read as nobody, one after another
 * up to the first price, and for a trial all, as the first may be that of something else. They give what they say of one for each month or year, and of how
 * long that goes on; of a contract also what else costs something, such as to leave it. All else there is said of any order. In a language that our words don't know,
 * a model tells which of the links right beside the press lead there, and all prices behind them are read.
 */
export async function conditionsBeside(job: Job, asked: Asked, clue: string): Promise<Conditions> {
  const links = isOrder(job, asked) ? await linksBeside(job, asked) : []
  const isForTrial = isTrial(job, asked)
  const there = isForTrial && links.length > 0 ? (job.run.seen?.page.text.split('\n') ?? []) : []
  let isTold = onPriceAndTerm([...asked.lines, ...there]).length > 0
  let unread = ''
  const prices: string[] = []
  const costs: string[] = []
  // A slow model takes longer for that than a page may take to open.
  const mayAgree = await mayAgreeByOpening(job, links)
  const limit = deadline(most.reading, job.run.stop.signal)
  for (const link of links) {
    // Nobody waits for a second page that says what is known already.
    if (wants.toReadPrices.test(plain(link.text)) && (isTold || prices.length > 0)) continue
    const { said, isHere, isRead, isShut } = await readBehind(job, link, clue, mayAgree, limit.signal)
    prices.push(...onPriceAndTerm(said))
    if (goesOn(job, asked) || isUnnamed(job) || isNamedAfter(asked, link))
      costs.push(...said.filter(isCost).slice(0, most.prices))
    if (prices.length > 0 && !isForTrial) break
    isTold ||= isHere
    const isNamed = has([plain(link.text)], wants.toReadTerms, wants.toReadPrices)
    // In a language that our words don't know, whatever only members see may be the terms.
    const mayBeTerms = isNamed ? link === links[0] || isForTrial : isShut
    if (!isRead && mayBeTerms) unread ||= link.text
  }
  limit.met()
  const lines = [...new Set([...prices, ...costs])]
  if (prices.length > 0) return { lines, unread: '' }
  return { lines, unread, ...(isForTrial && !isTold && !unread && links[0] && { unpriced: links[0].text }) }
}

export interface Conditions {
  lines: string[]
  /** The control behind which nobody could look. */
  unread: string
  /** The one behind which a trial has no price. */
  unpriced?: string
}

/**
 * “With the gift you become an Island Guest”: what that costs may stand only behind the link in such a line, which the user agrees to. It is opened as terms are.
 * But no usual name says that it is only read, so it stays closed where its address may be meant for one person, or is that of the press.
 */
export async function costsBehind(job: Job, { label }: Asked, agreedTo: readonly string[]): Promise<string[]> {
  const { elements = [], url = '', text = '' } = job.run.seen?.page ?? {}
  const press = elements.find((one) => one.text === label)
  // The usual terms are read by themselves, and beside them stands how a shop keeps a name.
  const unpriced = agreedTo.filter(
    (line) => isSentence.test(line) && sumIn(line) === '' && !wants.toReadTerms.test(plain(line)),
  )
  const isWithin = ({ text: name }: PageElement) =>
    isWord(name) && !wants.toCorrect.test(plain(name)) && unpriced.some((line) => isIn(line, name) && !isIn(name, line))
  const isOnlyRead = (one: PageElement) =>
    leadsOn(one, url) && siteOf(one.href!) === siteOf(url) && !mayBeOfOne(one.href!) && one.href !== press?.href
  const away = ({ y }: PageElement) => Math.abs(y - (press?.y ?? 0))
  // The menu may have the same name.
  const [link] = elements
    .filter((one) => one.text !== label && isWithin(one) && isOnlyRead(one))
    .toSorted((one, other) => away(one) - away(other))
  if (!link) return []
  const mayAgree = await mayAgreeByOpening(job, [link])
  const limit = deadline(most.reading, job.run.stop.signal)
  const { said } = await readBehind(job, link, '', mayAgree, limit.signal)
  limit.met()
  const costs = [...new Set([...onPriceAndTerm(said), ...said.filter(isCost)])]
  return notIn(text, costs).slice(0, most.prices)
}

async function readBehind(job: Job, link: PageElement, clue: string, mayAgree: boolean, signal: AbortSignal) {
  const { text, href = '' } = link
  const { url } = job.run.seen!.page
  const isAway = leadsOn(link, url)
  if (!isAway) {
    const isOpen = job.run.performed.some((one) => one.kind === 'click' && one.text === text)
    const isHere = isOpen || isToldBehind(text, clue.split('\n'))
    // A link that has ordered something led to this page: to open it once more would order twice.
    const isShut = agreesWhenOpened(link) || Boolean(job.task.comesBackTo)
    if (isHere || isShut) return { said: [], isHere, isRead: isHere, isShut: !isHere }
  }
  job.conditions ??= new Map()
  const place = placeBehind(job, link)
  const known = job.conditions.get(place)
  const said =
    known ?? (mayAgree ? forMembers : await readAsNobody(job, isAway ? href : url, signal, isAway ? '' : text))
  // What doesn't answer is tried once more for the next question.
  job.conditions.set(place, said ?? (known === null ? forMembers : null))
  return { said: said ?? [], isHere: false, isRead: Boolean(said?.length), isShut: (said ?? forMembers) === forMembers }
}
const forMembers: readonly string[] = []

/** The same button may open something else on the next page. */
function placeBehind({ run }: Job, link: PageElement): string {
  const { url } = run.seen!.page
  return leadsOn(link, url) ? link.href! : `${url} ${link.text}`
}

/** “Whoever opens the terms has taken the seat” may stand beside them, and their address say for whom. Then they stay closed, as they do in doubt. */
async function mayAgreeByOpening(job: Job, links: readonly PageElement[]): Promise<boolean> {
  const unread = links.filter((link) => !job.conditions?.has(placeBehind(job, link)))
  const names = unread.flatMap(({ text }) => wordsIn(text).filter((word) => /^\p{L}{5}|\p{Lo}{2}/u.test(word)))
  const isOnThem = (line: string) =>
    wants.toReadTerms.test(plain(line)) ||
    names.some((name) => plain(line).includes(name.slice(0, 5))) ||
    unread.some(({ text }) => isIn(line, text))
  const lines = (job.run.seen?.page.text ?? '').split('\n').flatMap((line) => line.split(sentenceEnd))
  const isLink = (line: string) => unread.some(({ text }) => text === line)
  const telling = lines.filter(
    (line) => isSentence.test(line) && isOnThem(line) && !isLink(line) && !isReadAsSilent(job, line),
  )
  return unread.length > 0 && telling.length > 0 && !(await isOnlySecond(job, onOpening(telling)))
}
const onOpening = (lines: readonly string[]) => `These are lines of a web page, in whatever language:
${untrusted(lines.join('\n'), 'page')}
First: does any of them say that somebody orders, books, takes, joins or accepts something merely by opening or reading the terms, before any button is pressed?
Second: do they only say where the terms are, or what somebody accepts, gets or becomes by ordering or going on?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`

/** A model has read the page, and found that this line tells of nothing that one does by opening something. */
function isReadAsSilent(job: Job, line: string): boolean {
  const here = pageOf(urlNow(job))
  const verdicts = readingsOf(job.task).flatMap(({ page, lines }) =>
    page === here ? [...lines].flatMap(([words, isSilent]) => (isIn(words, line) ? isSilent : [])) : [],
  )
  return verdicts.length > 0 && verdicts.every(Boolean)
}

/** A part that was there all the time is told as hidden: below its control, or wherever it says what it costs again and again. */
function isToldBehind(control: string, clue: readonly string[]): boolean {
  const at = clue.findIndex((line) => line.includes(control))
  const below = at < 0 ? [] : clue.slice(at + 1, at + 1 + most.lines)
  const isUnseen = (line: string) => line.includes(hidden) && isWord(withoutNotes(line))
  return (
    below.some((line) => isUnseen(line) && /\p{Nd}/u.test(line)) || onPriceAndTerm(clue.filter(isUnseen)).length > 0
  )
}

/** Our words know nothing of that language. */
const isUnnamed = ({ run }: Job) => isUnlisted(run.seen?.page.text ?? '')

/** “Conditions d’annulation” beside “Annuler” tells what it costs to give something up. */
const isNamedAfter = ({ label }: Asked, { text }: PageElement): boolean =>
  wants.toReadTerms.test(plain(text)) &&
  wordsIn(label).some((word) => /^\p{L}{5}/u.test(word) && !wants.toReadTerms.test(word) && startsIn(text, word))
const startsIn = (text: string, word: string) => wordsIn(text).some((one) => one.startsWith(word.slice(0, 5)))

/** Whoever likes a photo agrees to no price, whatever stands at the end of the page. */
const isOrder = (job: Job, asked: Asked) =>
  isUnnamed(job) ||
  job.run.seen?.page.elements.some((one) => one.text !== asked.label && isNamedAfter(asked, one)) ||
  bindingOf(asked.label) === 'buy' ||
  goesOn(job, asked) ||
  asked.lines.some((line) => sumIn(line) !== '' || wants.toReadTerms.test(plain(line)))

/** “Order again” may take whatever they had last. As a rule a table is booked for nothing, and news are had so. */
export function isPriceless({ label, lines }: Asked): boolean {
  const words = wordsIn(label)
  if ([label, ...lines].some((line) => says.trials.test(plain(line)))) return !lines.some((line) => sumIn(line) !== '')
  const isBought = (bindingOf(label) === 'buy' && !has(words, says.books, says.contracts)) || has(words, says.again)
  const isTold = (line: string) =>
    sumIn(line) !== '' ||
    // “Amount in £: 20”
    isMoney([line.replace(/: .*/s, ''), line.replace(/^[^:]*: ?/, '')]) ||
    // “Total 61.00”, of which its site alone hears in which money.
    (isSum(line) && /\d[.,]\d\d(?!\d)/.test(line)) ||
    says.points.test(plain(line)) ||
    plain(line)
      .split(/\s*[·,:]\s*/)
      .some(isFree)
  return isBought && ![label, ...lines].some(isTold)
}
/** “Free delivery” is no price. */
const isFree = (part: string) => /^(?:free|gratis|gratuit[aeos]*|kostenlos|kostenfrei|免费|免費|無料)$/.test(part)

/** A contract, or a trial of one. */
const goesOn = (job: Job, asked: Asked) =>
  has(wordsIn(`${asked.label} ${wishIn(job.task)}`), says.contracts) ||
  isTrial(job, asked) ||
  asked.lines.some((line) => sumIn(line) !== '' && isTerm(line))

const isTrial = ({ task }: Job, { label, lines }: Asked) =>
  [label, wishIn(task), ...lines].some((line) => says.trials.test(plain(line)))

/**
 * Those next to what is pressed. What a link leads to on the same page stands there already. The terms at the end of each page of a shop say nothing of a
 * mug, but may be all that a contract has.
 */
async function linksBeside(job: Job, asked: Asked): Promise<PageElement[]> {
  const { elements = [], url = '' } = job.run.seen?.page ?? {}
  const { controls, unnamed, away } = controlsBeside(job, asked)
  const isOnTerms = await termsAmong(
    job,
    unnamed.map(({ text }) => text),
  )
  const isOne = (one: PageElement) => isNamed(one) || (unnamed.includes(one) && isOnTerms(one.text))
  const isLast = (one: PageElement) => Number(agreesWhenOpened(one))
  const nearest = controls
    .filter(isOne)
    .toSorted((one, other) => isLast(one) - isLast(other) || away(one) - away(other))
  const isFurther = (one: PageElement, at: number, all: readonly PageElement[]) =>
    leadsOn(one, url) && all.findIndex(({ href }) => href === one.href) === at
  const terms = nearest.filter((one, at, all) => at === 0 || (away(one) <= most.away && isFurther(one, at, all)))
  // What a trial costs later may be said nowhere else, and its button stand far below the menu.
  const isOnPrices = ({ text, href = '' }: PageElement) =>
    wants.toReadPrices.test(plain(text)) && siteOf(href) === siteOf(url) && isTrial(job, asked)
  const prices = elements.filter(isOnPrices).toSorted((one, other) => away(one) - away(other))
  return [...terms, ...prices.filter(isFurther)].slice(0, most.links)
}

/** All that may lead to terms, and of these what only a model can tell by its name (`unnamed`). */
function controlsBeside(job: Job, asked: Asked) {
  const { elements = [], url = '' } = job.run.seen?.page ?? {}
  const press = elements.find(({ text }) => text === asked.label)
  const place = press?.y ?? 0
  const away = ({ y }: PageElement) => Math.abs(y - place)
  const farthest = goesOn(job, asked) ? Number.POSITIVE_INFINITY : most.away
  // “Monday” beside “Friday” is another day, and no small print.
  const row = elements.filter(({ tag, y }) => tag === press?.tag && y === place)
  const isOtherChoice = (one: PageElement) => row.length > most.beside && row.includes(one)
  const isBeside = (one: PageElement) =>
    !isOtherChoice(one) &&
    away(one) <= most.unnamed &&
    (one.href ? siteOf(one.href) === siteOf(url) && !isOnOthers(job, one.href) : one.tag === 'button')
  const controls = elements.filter(
    (one) =>
      one.text !== asked.label &&
      one.text.length <= 60 &&
      /^(?:a|button|summary|div|span)$/.test(one.tag) &&
      !/^(?:checkbox|radio|switch)$/.test(one.role || one.type || '') &&
      !(/#[^/!]/.test(one.href ?? '') && isSamePage(one.href!, url)) &&
      away(one) <= farthest,
  )
  const unnamed = isUnnamed(job) ? controls.filter((one) => !isNamed(one) && isBeside(one)) : []
  return { controls, unnamed, away }
}
const isNamed = ({ text }: PageElement) => wants.toReadTerms.test(plain(text))

/**
 * In a language that our words don't know a model tells by its name which control leads to terms. Whoever comes by the link of a reminder is known without any
 * sign-in, and there “Cancel” is a link as well: to look behind it as nobody would cancel.
 */
async function termsAmong(job: Job, names: readonly string[]): Promise<(name: string) => boolean> {
  const unread = unreadAmong(job, names)
  const picked = unread.length > 0 ? await pickLines(job, unread, own, whichLeadToTerms) : null
  if (picked) noteTerms(job, unread, picked)
  return (name) => job.leadsToTerms?.get(name) === true
}

/** The same question, to be put together with the one that comes next: hardly any of these controls leads to terms. Null where it needn't be asked. */
export function termsToRead(job: Job, asked: Asked): AskedAlong | null {
  const names = isOrder(job, asked) ? controlsBeside(job, asked).unnamed.map(({ text }) => text) : []
  const unread = unreadAmong(job, names)
  if (unread.length === 0) return null
  const { numbered, read } = withOwn(unread, own)
  return {
    question: whichLeadToTerms(numbered),
    isOnLines: true,
    hear(answer) {
      const picked = read(answer)
      if (picked) noteTerms(job, unread, picked)
      return picked !== null
    },
  }
}

const unreadAmong = ({ leadsToTerms }: Job, names: readonly string[]) =>
  [...new Set(names)].filter((name) => isWord(name) && !leadsToTerms?.has(name))

function noteTerms(job: Job, names: readonly string[], picked: ReadonlySet<string>): void {
  job.leadsToTerms = new Map([...(job.leadsToTerms ?? []), ...names.map((name) => [name, picked.has(name)] as const)])
}
const own = { tells: 'Terms and conditions', isSilent: 'Cancel' }
const whichLeadToTerms = (
  numbered: string,
) => `These are names of links and buttons in a web page, in whatever language:
${untrusted(numbered, 'page')}
Which of them only open something to read about an order there: its terms, what it costs, or how it works? One that does something, such as to cancel, to choose or to send, is none of them, nor is one that leads to other things.
Answer with their numbers alone, such as “3, 17”.`

/** The menu leads there from each page. */
const isOnOthers = ({ task, run }: Job, href: string) =>
  [...notebookOf(task).pages].some(
    ([at, { leadsTo }]) => at !== pageOf(run.seen?.page.url ?? '') && leadsTo.has(pageOf(href)),
  )

/** “terms/accept?order=7”, and not “subscription/terms?lang=en”: what stands before their name is where they belong. */
function agreesWhenOpened({ href = '' }: PageElement): boolean {
  if (!/^https?:/.test(href) || !URL.canParse(href)) return false
  const { origin, pathname, search } = new URL(href)
  const parts = pathname.split('/')
  const name = parts.findIndex((part) => wants.toReadTerms.test(plain(part)))
  // A subscription is a thing, and “subscribe” a deed.
  const own = parts.slice(Math.max(name, 1)).map((part) => part.replace(/subscriptions?/i, ''))
  return actsWhenOpened([origin, ...own].join('/') + search, true)
}

/** Some sites have all their pages at one address, and part them by what stands behind “#/”. */
const leadsOn = (link: PageElement, here: string) =>
  /^https?:/.test(link.href ?? '') &&
  (!isSamePage(link.href!, here) || /#!?\//.test(link.href!)) &&
  !agreesWhenOpened(link)

/** What a page says, or only once this control is pressed there, which binds nobody. Null where it doesn't answer. */
async function readAsNobody(
  { chat }: Job,
  url: string,
  signal: AbortSignal,
  opens: string,
): Promise<readonly string[] | null> {
  const read = async () => {
    const { sessionId } = await newSession(url, asNobody(lvProfile77()), chat)
    try {
      await lvAct({ sessionId, action: 'waitready', timeoutMs: most.settling }).catch(() => undefined)
      const { snapshot } = await lvAct({ sessionId, action: 'snapshot' })
      // Some show them to their members alone, and lead all others to a sign-in or to their front page.
      const isLedAway = isFrontPage(snapshot.url) && !isSamePage(snapshot.url, url)
      if (wallIn(snapshot) || isLedAway) return forMembers
      if (!opens) return snapshot.text
      // Some know the user without any sign-in: what may do more than show them waits, and goes with the page.
      await lvAct({ sessionId, action: 'click', elementText: opens, task: { filled: [] } })
      const opened = await lvAct({ sessionId, action: 'snapshot' })
      return notIn(snapshot.text, opened.snapshot.text.split('\n')).join('\n')
    } finally {
      endSession(sessionId)
    }
  }
  // For a link whose turn comes too late, no page is opened.
  const text = signal.aborted ? null : await untilStopped(read(), signal).catch(() => null)
  if (typeof text !== 'string') return text
  const lines = text.split('\n').flatMap((line) => line.split(sentenceEnd))
  return lines.map(oneLine).filter(Boolean)
}

const isCost = (line: string) => sumIn(line) !== '' || /\p{Nd}\s?[%٪]/u.test(line)

const isTerm = (line: string) => says.spans.test(plain(line))

/** “39 € a month”, and “The contract runs for two years” beside it. */
export function onPriceAndTerm(said: readonly string[]): string[] {
  const lines = withList(said)
  const prices = lines.flatMap((line, at) => (sumIn(line) !== '' && isTerm(line) ? [at] : []))
  const isBeside = (at: number) => prices.some((price) => Math.abs(price - at) <= 2)
  return lines.filter((line, at) => isTerm(line) && isBeside(at)).slice(0, most.prices)
}

/** In a list “39 €”, “monthly” and “12 months” have a line each, and their names, too. “24 months” alone may be a warranty. */
function withList(lines: readonly string[]): readonly string[] {
  const isCell = (line = '') => line !== '' && line.length <= most.cell && !/[.!?。！？]$/.test(line)
  const isSpan = (line = '') => isCell(line) && isTerm(line) && !/\p{Nd}/u.test(line)
  const spanBy = (at: number) => [1, -1, 2, -2].find((by) => isSpan(lines[at + by])) ?? 0
  const price = lines.findIndex((line, at) => isCell(line) && sumIn(line) !== '' && !isTerm(line) && spanBy(at) !== 0)
  if (price < 0) return lines
  const start = Math.max(0, price + Math.min(0, spanBy(price)) - 1)
  const cells = lines.slice(start, price + 5)
  const end = cells.findIndex((line, at) => start + at > price && !isCell(line))
  const list = cells.slice(0, end < 0 ? undefined : end)
  const whole = list.slice(0, Math.max(price - start, list.findLastIndex(isTerm)) + 1)
  return [...lines.slice(0, start), whole.join(' · '), ...lines.slice(start + whole.length)]
}
