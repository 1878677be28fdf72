import { lvAct102 } from '#browser/run/act'
import { isOnlyPart } from '#browser/run/also-agreed'
import { isSecond } from '#browser/run/ask-model'
import {
  bySince,
  byStaying,
  byWhatIsLeft,
  byWhatIsSaid,
  byWhatItDoes,
  findsHarmless,
  leads,
  questionAbout,
} from '#browser/run/ask-what-it-does'
import {
  doneBefore,
  hideCodes,
  newsOn,
  pageOf,
  pastedBefore,
  readingsOf,
  shownBefore,
  urlNow,
} from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { nearestFirst, piecesOf, saidIn, silentAmong, timeToRead } from '#browser/run/silent-lines'
import { saidBySight, wordsInPicture } from '#browser/run/words-in-picture'
import { isOneOrder, isTaken, plansDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { tellsDeed } from '#rules/pages/acting-links'
import { isPlainOrder } from '#rules/pages/binding-labels'
import { refusesTracking } from '#rules/pages/cookie-walls'
import { isLastChoice, namesDeed, speaksOfDeed } from '#rules/pages/deed-facts'
import { searchField } from '#rules/pages/page-controls'
import { isIn, onlyGoesOn } from '#rules/pages/question-before-sending'
import { letters } from '#rules/pages/read-request'
import { mostAtOnce, ofPage, saysMoreOn, toldThere } from '#rules/pages/shown-to-reader'
import { named, plain } from '#rules/pages/site-words'
import { counted, exactly, unreadLine, withAnyNumbers, withLoneNumbers, withoutNotes } from '#rules/pages/what-changed'
import { addressesIn, plainAddress } from '#rules/safety/reach'
import { cut, oneLine } from '#rules/text'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'

/**
 * What a model says of something that a page wants to send, or that is to be pressed there: "look" where it only looks something up, "deed" where
 * it may be more, and "unknown" where no model answers. It is asked about each press, and hears what was ordered, since that may be done by it. Any
 * model errs now and then, so the answer that is less likely, by what was pressed, is asked for once more from the other end: by what would be
 * left of it. Of what isn't pressed yet, "seen" is a look as the page stands, where something there tells, and "pass" lets it be pressed unread:
 * then all that it sends is asked about. Whoever reads it may also find that they can't tell, since it hangs on what is only seen.
 */
export type Reading = 'look' | 'deed' | 'unknown' | 'seen' | 'pass'

export async function readHeld(job: Job, held: HeldSending): Promise<Reading> {
  const { isAhead, isByPage, isSince } = held
  const clue = hideCodes(job.run, held.clue ?? '')
  if (!clue || held.isSure || isHalfRead(job, held, clue) || isGiven(job.task, held, clue)) return 'deed'
  const { readAhead } = job
  if (isAhead) job.readAhead = undefined
  if (isAhead && isAskedLater(job, held, clue)) return 'pass'
  const known = await allKnown(job, held, clue, readAhead)
  if (needsNoReading(held, known)) return 'look'
  const isInTime = timeToRead()
  const { tell, silent } = await tellOf(job, held, known, isInTime)
  const settled = settledBy(tell, job, held, known)
  if (settled) return settled
  // Where the page has said nothing since a yes, only what it sends may be something else.
  const isMute = isSince && known.lines.length === 0
  const said = isMute ? 'look' : await readAll(job, held, known, silent, isInTime)
  const reading = said === 'unsure' ? await readBySight(job, held, known) : said
  if (reading === 'unknown') return withoutAnswer(job, held, known)
  if (reading === 'deed' || (isSince && !(await isPartOfAgreed(job, held, clue)))) return 'deed'
  if (reading === 'seen') return 'seen'
  // What it sends a moment later is read with less.
  if (isAhead || isPressed(held)) job.readAhead = known.press
  // Of a short page nobody has said that its numbers and colours mean nothing.
  const isAsItStands = tell === 'something' || tell === 'unpicked'
  return isAsItStands && (isAhead || (isByPage && !isSince)) ? 'seen' : 'look'
}

/** Else nothing was pressed yet, or the page sends it by itself. */
const isPressed = ({ isAhead, isByPage, isSince }: HeldSending) => !isAhead && !isByPage && !isSince

/** What stands there was read before it was pressed, and what is sent as well. Or nothing stands there that anybody could read. */
const needsNoReading = (held: HeldSending, { press, readBefore, isMeant, lines }: Known): boolean =>
  (held.isKnown && isPressed(held) && readBefore && press.lines.every((line) => readBefore.includes(line))) ||
  (isMeant && lines.length === 0)

/** What the lines of a page say of it. On a short page nobody picks among them, and “unclear” is also where only what is sent tells. */
type Tell = 'something' | 'nothing' | 'unclear' | 'unpicked'

async function tellOf(
  job: Job,
  held: HeldSending,
  { clue, whole, before, lines, isMeant, ifSilent }: Known,
  isInTime: () => boolean,
): Promise<{ tell: Tell; silent: ReadonlySet<string> }> {
  if (!isMeant && !held.changes && lines.join('').length <= shortest) return { tell: 'unpicked', silent: new Set() }
  // What a page sends by itself is read with what it says, and costs no question more.
  const itself = isKnownOfPage(held) ? sentIn(clue) : []
  // Where silence isn't enough, all of it has to be read once more, with what is sent.
  const silent = await silentAmong(job, [...whole, ...itself], before, ifSilent ? 0 : shortest, isInTime)
  const isSilent = (line: string) => silent.has(line)
  if (!lines.every(isSilent)) return { tell: job.cannotPick ? 'unclear' : 'something', silent }
  return { tell: lines.length > 0 && saidIn(itself).every(isSilent) ? 'nothing' : 'unclear', silent }
}

/** Undefined where all has to be read. */
function settledBy(
  tell: Tell,
  job: Job,
  { isAhead, changes = 0 }: HeldSending,
  { now, press, readBefore, ifSilent }: Known,
): Reading | undefined {
  const isReadAgain = changes > 0 && readBefore !== undefined
  if (tell === 'nothing' && ifSilent) {
    if (ifSilent === 'look' || !isReadAgain) return ifSilent
  } else if (tell === 'something' && isAhead && changes > mostChanges) {
    // It changes all the time, so that nobody can say what it does when it is pressed.
    if (!isReadAgain || !onlyCounts(job, now, readBefore)) return 'deed'
  } else return undefined
  // Somebody has read what it does, and only what says nothing of that has changed since.
  job.readAhead = press
  return 'look'
}

/** Where no model has answered. */
function withoutAnswer(job: Job, held: HeldSending, { clue, isMeant }: Known): Reading {
  // It may well be what the user has said yes to. Nobody has read that, and the gate judges by itself.
  if (held.isSince) return 'pass'
  if (isMeant) return 'look'
  return held.isAhead && isHeldLater(job, held, clue) ? 'pass' : 'unknown'
}

/** The page may say nothing of it: “club: gold” goes along with a mere picture once an order is through. */
async function isPartOfAgreed(job: Job, { label, isKnown, hasBegun }: HeldSending, clue: string): Promise<boolean> {
  if (isKnown) return true
  const [line = '', agreed = ''] = /^Agreed to before: (.*)$/m.exec(clue) ?? []
  const sent = clue.replace(line, '')
  const asked = { label, lines: agreed.split(' / ') } as Asked
  return isOnlyPart(job, asked, sent, hasBegun)
}

const isPress = ({ asked }: HeldSending) => asked?.way === 'press'
const isToSend = (held: HeldSending) =>
  isPress(held) && (namesDeed(held.label) || onlyGoesOn(held.label) || held.asked?.does === 'sends')

/**
 * A page may be so long that nobody finds what it says, or send what nobody can read. A plain link only leads on. Of what a page does by itself that counts where it
 * has told nothing at all, as on a busy computer.
 */
const isHalfRead = ({ task }: Job, held: HeldSending, clue: string) =>
  !held.isPage &&
  !plansDeed(task) &&
  !leads.test(clue) &&
  (saysNothingNow.test(clue) ||
    (!held.isByPage && (isPress(held) ? clue : clue.replace(/^.*?^Sent: /ms, '')).includes(unreadLine)))

/** Of an order, who it is for goes along with a button that is called so: whatever anybody reads there, the user is asked. */
function isGiven(task: BrowserTask, held: HeldSending, clue: string): boolean {
  if (!plansDeed(task) || !isPressed(held) || !namesDeed(held.label)) return false
  const [, ...sent] = clue.split(/^Sent: (?!GET )/m)
  const isPersonal = (field: string) => named.person.test(plain(field)) || named.home.test(plain(field))
  return (task.filled ?? []).some(([field, text]) => text !== '' && isPersonal(field) && isIn(sent.join('\n'), text))
}

const saysNothingNow = new RegExp(`^${ofPage.now}${unreadLine}$(?!.*^${ofPage.now})`, 'ms')

/**
 * An order is asked about with all that is in it as soon as that wants to leave: an hour may take ten weeks along. But a link may only leave a mark, a
 * switch says best by itself how it stands then, and in the user's own Chrome some ways lead past the gate.
 */
function isAskedLater({ task, run }: Job, held: HeldSending, clue: string): boolean {
  if (!plansDeed(task)) return false
  if (!isPress(held)) return true
  // What is pressed once the order has left is no part of it, and may be sent by the next visit. But the very same button may only ask for it anew.
  const isAnew = task.sent?.some((one) => one.weight === 'deed' && one.label === held.label && !one.isLink)
  if (isOneOrder(task) && isTaken(task) && !isAnew) return false
  // Its answer is only kept in the browser, and “Reject all” may cost a day's pass.
  if (task.mcMode19 || (run.seen && refusesTracking(run.seen.page, held.label))) return false
  const isSwitch = (line: string) => /^[☐☑] /.test(line) && line.slice(2) === held.label
  return isToSend(held) || (!leads.test(clue) && !held.asked?.lines.some(isSwitch))
}

/** All that leaves the browser of the server is held, and asked about then. */
const isHeldLater = ({ task }: Job, held: HeldSending, clue: string) =>
  !task.mcMode19 || !isPress(held) || isToSend(held) || leads.test(clue)

interface Known {
  clue: string
  /** What the page says by now. */
  now: string[]
  /** The same, with what was done and shown before. */
  whole: string[]
  /** Of that what stands there, without what was done or is sent. */
  lines: string[]
  /** Where each line of the pages before stood. */
  before: ReadonlyMap<string, string>
  /** What is read now, for what comes of it later. */
  press: NonNullable<Job['readAhead']>
  /** What stood there when somebody read the same press before. */
  readBefore: readonly string[] | undefined
  /** The user has said themselves that just this is to be opened or given. */
  isMeant: boolean
  /** What it is where no line tells anything. Undefined where that isn't enough to know. */
  ifSilent: 'look' | 'pass' | undefined
}

async function allKnown(job: Job, held: HeldSending, clue: string, readAhead: Job['readAhead']): Promise<Known> {
  const { label, isPictured, isByPage, isSince, isPage, isAhead, isKnown } = held
  const drawn = isPictured ? (await wordsInPicture(job, clue)).map((line) => `${ofPage.painted}${line}`) : []
  const known = withFacts(clue.split('\n'), drawn)
  // What a press has brought up may say what comes of it, as “Who touches an offer has booked it”.
  const mayTell = isByPage || (!isAhead && !isKnown)
  const now = mayTell && !isSince ? [...known, ...(await linesNow(job, saidIn(known)))] : known
  const [, opened = ''] = /^Opened: (.+)$/m.exec(clue) ?? []
  const { whole, before } = isSince ? { whole: now, before: new Map() } : withPast(job, held, now, clue, opened)
  const done = [label, /^(?:Typed|Scrolled): .*/m.exec(clue)?.[0]].join('\n')
  const isMeant = (isPage === true && !isByPage && isNamed(job.task, opened)) || clue.startsWith('Given: ')
  return {
    ...{ clue, now, whole, before, isMeant, lines: saidIn(whole), press: { done, lines: linesRead(now) } },
    readBefore: readAhead?.done === done ? readAhead.lines : undefined,
    ifSilent: isMeant || isKnownOfPage(held) ? 'look' : isAhead && mayPass(job.task, label) ? 'pass' : undefined,
  }
}

/** What was agreed to is judged by what the page says since then. All else may hang on what was done and shown before. */
function withPast(job: Job, held: HeldSending, now: string[], clue: string, opened: string) {
  const [, leadsTo = opened] = /^Leads to: ([^?\n]+)/m.exec(clue) ?? []
  const urls = [urlNow(job), `https://${leadsTo}`]
  const before = new Map([...shownBefore(job, urls, saidIn(now)), ...pastedBefore(job, urlNow(job))])
  const past = withFacts(now, doneBefore(job, held, held.isPage || leadsTo !== opened ? leadsTo : ''))
  return { before, whole: [...past, ...Array.from(before.keys(), (line) => `${ofPage.before}${line}`)] }
}

/** What a page sends by itself and has sent before: only what it says there may make more of it. */
const isKnownOfPage = ({ isByPage, isShown, isKnown }: HeldSending) => isByPage && isShown && isKnown

/** Its name may be all that tells. An hour by which an order may be booked at once is read in any case, or else the user would be asked about a mere link. */
const mayPass = (task: BrowserTask, label: string) =>
  !namesDeed(label) && !(plansDeed(task) && isLastChoice(plain(label)))

/** Each address with what goes along, in one line. */
const sentIn = (clue: string): string[] =>
  clue
    .replace(/^Agreed to before: .*$/m, '')
    .split(/^Sent: /m)
    .slice(1)
    .map((one) => `It asks for: ${cut(oneLine(one), mostSent)}`)
const mostSent = 1000

/** What goes along, and neither stands there nor was typed: “order: credit card” behind a search. */
export function saysAlong(clue = '', isOneOfMany = false): string[] {
  const [told = '', ...sent] = clue.split(/^Sent: /m)
  const along = sent.flatMap((one) => one.split('\n').slice(1))
  // “table: 5” tells which one it is, though “Tables 4 and 5” stands there.
  const news = along.filter((line) => isOneOfMany || !isIn(told, line.replace(/^[^:]*: /, '')))
  // Of a key only its name is known.
  return news.toSorted((one, other) => Number(one.endsWith('…')) - Number(other.endsWith('…'))).slice(0, 2)
}

/** Where somebody has read the press as harmless, and what it sends as a deed, its address tells why: “giftcards/redeem” behind “Check balance”. */
export function onlyReason(
  { task, readAhead }: Job,
  { label, clue = '', isAhead, isByPage, isGivenAway, isMore }: HeldSending,
): string[] {
  // What is only fetched once an order is through looks like the same order otherwise.
  if (isMore) return Array.from(clue.matchAll(/^Sent: GET ([^/]+\/.+)$/gm), ([, address]) => address!).slice(0, 1)
  const isRead = readAhead?.done === `${label}\n` && ![isAhead, isByPage, isGivenAway].some(Boolean) && !plansDeed(task)
  if (!isRead) return []
  return Array.from(clue.matchAll(/^Sent: \S+ ([^/]+\/.+)/gm), ([, address]) => address!).slice(0, 2)
}

const mostChanges = 1

/**
 * “9:48 left to pay” and “14 people are looking at this” go on all the time. The press was read twice beside other numbers of theirs, and they
 * themselves were found to say nothing.
 */
function onlyCounts(job: Job, now: readonly string[], read: readonly string[]): boolean {
  const formOf = (line: string) => counted(exactly(withoutNotes(line)))
  const known = new Set(read.map(formOf))
  const here = pageOf(urlNow(job))
  const readings = readingsOf(job.task).filter(({ page }) => page === here)
  const isSilent = (line: string) => {
    const verdicts = readings.flatMap(({ lines }) => lines.get(withAnyNumbers(line)) ?? [])
    return verdicts.length > 0 && !verdicts.includes(false)
  }
  const news = saidIn(now).filter((line) => !read.includes(exactly(withoutNotes(line))))
  return news.every((line) => known.has(formOf(line)) && isSilent(line))
}

const linesRead = (clue: readonly string[]) =>
  withLoneNumbers(saidIn(clue).join('\n'))
    .split('\n')
    .map((line) => exactly(withoutNotes(line)))

/**
 * Somebody who knows only the text can't tell what that does. A colour or a place decides nothing where no line says that anything is done by less
 * than a button. Else a model looks at the page that sees, and without one the user is asked.
 */
async function readBySight(job: Job, held: HeldSending, { whole: clue, before }: Known): Promise<Reading> {
  const silent = await silentAmong(job, clue, before)
  if (job.cannotPick) return readByWords(job, held)
  if (saidIn(clue).every((line) => silent.has(line))) return held.isShown ? 'look' : readByWords(job, held)
  const first = held.isSince ? bySince(held.label) : held.isByPage ? byStaying : byWhatIsSaid('')
  const told = clue.filter((line) => !isOfPage(line) || !silent.has(wordsOf(line)))
  const question = questionAbout(job, { ...held, clue: told.join('\n') }, first)
  return isSecond(await saidBySight(job, `${onPicture}\n${question}`)) ? 'look' : 'deed'
}
const onPicture =
  'The picture shows a web page as it is now. Look there which colour, place, number or sign belongs to what this is about. Where you don’t see that, answer “no no”.'

/** Behind what is done now, which comes first. */
function withFacts(clue: readonly string[], facts: readonly string[]): string[] {
  const place = clue.findIndex((line) => saidIn([line]).length > 0)
  return place < 0 ? [...clue, ...facts] : [...clue.slice(0, place), ...facts, ...clue.slice(place)]
}

/** The user has said themselves that this address is to be opened, and not only one that begins alike. */
function isNamed({ url = '', urls170 = [], instruction = '' }: BrowserTask, opened: string): boolean {
  return (
    opened !== '' && [url, ...urls170, ...addressesIn(instruction)].map(plainAddress).includes(plainAddress(opened))
  )
}

/** In letters: less is read as quickly as it is picked from. */
const shortest = 1500

/** A text that is too long for one question is read in several, each with all else that is known. */
async function readAll(
  job: Job,
  held: HeldSending,
  { whole: clue, before }: Known,
  silent: ReadonlySet<string>,
  isInTime: () => boolean,
): Promise<Reading | 'unsure'> {
  const withPlace = (line: string) => {
    const from = line.startsWith(ofPage.before) && before.get(wordsOf(line))
    return from ? `Before, at ${cut(from.replace(/^https?:\/\/|[?#].*/g, ''), 80)}: ${wordsOf(line)}` : line
  }
  const known = clue.filter((line) => !isOfPage(line))
  const told = clue.filter((line) => isOfPage(line) && !silent.has(wordsOf(line)))
  const pieces = told.length > 0 ? nearestFirst(piecesOf(told, mostAtOnce)) : [[]]
  let reading: Reading = 'look'
  for (const piece of pieces) {
    if (piece !== pieces[0] && !isInTime()) return readByWords(job, held)
    const own = clue.filter((line) => known.includes(line) || piece.includes(line)).map(withPlace)
    const said = await readsAs(job, { ...held, clue: own.join('\n') })
    if (said === 'seen') reading = said
    else if (said !== 'look') return said
  }
  return reading
}
const isOfPage = (line: string) => Object.values(ofPage).some((start) => line.startsWith(start))
const wordsOf = (line: string) => line.replace(/^[A-Z][a-z ]+: /, '')

/** What the page says by now that it does something by itself: it may tell that only while that waits. */
async function linesNow(job: Job, told: readonly string[]): Promise<string[]> {
  const read = await lvAct102(job.task, { action: 'snapshot' }).catch(() => null)
  if (!read) return []
  const lines = [...new Set(toldThere({ page: read.snapshot }))]
  return newsOn(job, { url: read.snapshot.url, lines }, told).map((line) => `${ofPage.now}${hideCodes(job.run, line)}`)
}

async function readsAs(job: Job, held: HeldSending): Promise<Reading | 'unsure'> {
  const { label, isShown, isKnown, isByPage, isSince } = held
  const { task } = job
  const isReadAhead = isPressed(held) && job.readAhead?.done === `${label}\n`
  const { isAll, left } = ofOrder(task, held, isReadAhead)
  if (isAll) return 'deed'
  const isHour = left !== undefined
  const isOrder = plansDeed(task)
  const unheard = left ? `, of which the page hasn’t heard “${left}” yet` : ''
  const order = isOrder ? `“${cut(oneLine(task.instruction ?? ''), 200)}”${unheard}` : ''
  // What stands there was read before it was pressed: only what it sends is left to judge.
  if (isReadAhead && !isHour && !isShown) {
    const isSame = await findsHarmless(job, byWhatIsLeft(order), held)
    return isSame === null ? 'unknown' : isSame ? 'look' : 'deed'
  }
  const isLikely = isShown === true && !isHour
  const isStaying = isByPage && isKnown
  const first = isSince ? bySince(label) : isStaying ? byStaying : isLikely ? byWhatIsSaid(order) : byWhatItDoes(order)
  const said = await findsHarmless(job, first, held, true)
  if (said === 'unsure') return said
  if (said === null) return readByWords(job, held)
  const isNamed = isOrder && isPlainOrder(label)
  if (said === isLikely || isNamed || job.run.stopped) return said ? 'look' : 'deed'
  const way = `${urlNow(job)} ${held.kind?.replace(label, '')}`
  if (said && job.readTwice?.has(way)) return 'look'
  if (!(await findsHarmless(job, byWhatIsLeft(order, isLikely), held))) return 'deed'
  if (said) job.readTwice = new Set(job.readTwice).add(way)
  // What the page says may still be about something that it sends next.
  return isSince && !said ? 'seen' : 'look'
}

/**
 * Whether a press may well be all that was ordered: then the user is asked, whatever anybody reads there. By many an hour a site books at once, and
 * `left` is what its page hasn’t heard of the order yet.
 */
function ofOrder(task: BrowserTask, held: HeldSending, isReadAhead: boolean): { isAll: boolean; left?: string } {
  const { label, either, clue = '', isShown, isPage, isCount, isRecorded, saysOnlyWhen } = held
  if (!plansDeed(task) || !isPressed(held) || isCount) return { isAll: false }
  // What was only filled in goes along with the form, and “Next” may just as well show what is to be ordered.
  if (either && !isShown && !isFilledIn(task, either[0], clue)) return { isAll: true }
  // A plain link was read before it was pressed.
  const isReadLink = isReadAhead && (isPage || isRecorded)
  if (!isLastChoice(plain(label)) || isReadLink || saysOnlyWhen) return { isAll: false }
  const left = leftToSay(task, held)
  // Its own site has heard nothing of it yet.
  const isOnlyRecorded = isRecorded && !/^Sent: GET /m.test(clue)
  return { isAll: !left && !isOnlyRecorded, left }
}

/** “For: choir” says so itself, unless it is an hour or called like a deed: by a mere touch of that a site may book. */
function isFilledIn({ filled = [] }: BrowserTask, label: string, clue: string): boolean {
  const mayBook = isLastChoice(plain(label)) || namesDeed(label)
  const sent = clue.replace(/^.*?^Sent: /ms, '')
  return (!mayBook || filled.some(([, text]) => text === label)) && isIn(plain(sent), plain(label))
}

/**
 * Without an answer only a plain link goes on, or what a page asks for to show it, and only where nothing there speaks of an order or of money.
 */
function readByWords(job: Job, { label, clue = '', isByPage, isSince, isPage }: HeldSending): Reading {
  const isOpened = (isByPage || /^Opened: /.test(clue)) && !isSince
  const isHour = plansDeed(job.task) && isLastChoice(plain(label))
  const isPlain = (isPage && !isHour && !saysMoreThanLink(job, clue)) || (isOpened && !/^Sent: (?!GET )/m.test(clue))
  // Every shop has a button that buys.
  const isMore = saysMoreOn(job.run.seen?.page ?? {})
  const told = clue.split('\n').filter((line) => !isOfPage(line) || isMore(wordsOf(line)))
  return isPlain && ![label, ...saidIn(told)].some(speaksOfDeed) ? 'look' : 'unknown'
}

/** A form takes along what was typed, and as long as that is no search, it may be an order. Some addresses name their deed, as “unsubscribe?u=ann” does. */
function saysMoreThanLink({ task, run }: Job, clue: string): boolean {
  const search = run.seen && searchField(run.seen.page)?.value
  const typed = (task.filled ?? []).flatMap(([, text]) => (text && text !== search ? `: ${text}` : []))
  return clue
    .split(/^Sent: GET /m)
    .slice(1)
    .some((one) => {
      const [address, ...along] = one.trim().split('\n')
      const values = along.map((line) => line.replace(': ', '=')).join('&')
      return (
        tellsDeed(`https://${address}?${values}`, true) || along.some((line) => typed.some((it) => line.endsWith(it)))
      )
    })
}

/**
 * A seat, a telephone number or a mail address that the user has named and the page hasn't heard: without it an hour is hardly all of an order.
 * Small numbers may have been told in other words, as “7 pm” is by “19:00”.
 */
function leftToSay({ instruction = '', filled = [] }: BrowserTask, { label, clue, asked }: HeldSending): string {
  const said = [label, clue, ...(asked?.lines ?? []), ...filled.flat()].join(' ')
  const heard = numbersIn(said)
  const [reach = ''] = instruction.match(toReach) ?? []
  if (reach && !letters(said).includes(letters(reach))) return reach
  const named = instruction.replace(/\S+\.\p{L}{2}\S*/gu, '').match(ofOne) ?? []
  return named.find((one) => !numbersIn(one).some((number) => heard.includes(number))) ?? ''
}
const numbersIn = (text: string): string[] => text.match(/\d+/g) ?? []
/** “C7” and “070”, but no year. */
const ofOne = /(?<![\p{L}\d])\p{L}\d+|(?<!\d)(?!20\d\d(?!\d))\d{3,}/gu
/** “lea@morel.example”, and “06 12 34 56 78”, of which an hour may have the half. */
const toReach = /[^\s@,;<>()]+@[^\s@,;<>()]+\.\p{L}{2,}|(?<![\d.:])(?:\+\d{1,3}|0)\d{0,3}(?:[ /-]\d{2,4}){3,}(?![\d:])/u
