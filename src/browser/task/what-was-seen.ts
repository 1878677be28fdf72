import { linesLike, sentencesIn } from '#browser/task/borne-out'
import { lineOf, linesOf, type PageLine } from '#browser/task/page-lines'
import type {
  BrowserTask,
  Came,
  Performed,
  PlannedStep,
  Run,
  Sent,
  Snapshot,
  TaskGoal,
} from '#browser/task/task-record'
import { literal } from '#rules/language/literal'
import { sumIn } from '#rules/money'
import { lvHost102 } from '#rules/pages/browser-address'
import { dateOrderOn } from '#rules/pages/date-order'
import { isLastChoice } from '#rules/pages/deed-facts'
import { hostOf, isIn, onlyGoesOn, partsOf, rowsOf } from '#rules/pages/question-before-sending'
import { plain } from '#rules/pages/site-words'
import { cut, inPlainDigits, oneLine } from '#rules/text'
import type { HeldSending, SentSending } from '#rules/wire/live-view-routes'
import { isQuestion } from '#wishes/answers'
import { isToldAsOrder } from '#wishes/told'

/**
 * What is known for certain of a task, whatever its planner or a page may claim: what has left its pages, which lines have
 * come since, and what of an answer stands on a page that was seen.
 */

const longest = { text: 60_000, kept: 4000, line: 200, quote: 300, passage: 12_000 }
const most = { lines: 5, news: 16, answer: 60, presses: 4, frames: 6 }

/** How often something was done in the page that may have changed it, with the last of these steps. */
function countDeeds({ performed, returnedAfter = Infinity, deedsBefore = 0 }: Run, last = performed.length): number {
  const deeds = performed.slice(0, last + 1).filter(({ kind }) => kind !== 'wait' && kind !== 'screenshot')
  return deedsBefore + deeds.length + Number(returnedAfter <= last)
}

const formsOn = (page: Snapshot) => [
  ...linesOf(page, page.text).lines.map(({ form }) => form),
  ...page.elements.map(({ text }) => lineOf(text).form),
]

/** All that had been shown before the latest deed. */
function pastOf(run: Run): Set<string> {
  run.past ??= new Set()
  if (run.seen && !run.seen.isPast && run.seen.deeds !== countDeeds(run)) {
    const { page } = run.seen
    for (const form of formsOn(page)) run.past.add(form)
    run.read ??= new Map()
    for (const line of linesOf(page, page.text).lines) run.read.set(line.form, { ...line, host: hostOf(page.url) })
    run.wasAt = page.url
    run.pressedOn = new Map([...(run.pressedOn ?? []), [countDeeds(run), page] as const].slice(-most.presses))
    run.seen.isPast = true
  }
  return run.past
}

/** “Renew” may be a mere link: whoever opens its page once more has renewed twice. */
export const addressAgain = ({ comesBackTo, finalSnapUrl21, url = '' }: BrowserTask): string =>
  comesBackTo || finalSnapUrl21 || url

/** Keeps the page as it was seen last, and what it has said to that which was sent there. */
export function lvRememberSnap21(task: BrowserTask, page: Snapshot, run?: Run): void {
  const dateOrder = dateOrderOn(page.text)
  if (dateOrder || !isSameSite(hostOf(page.url), hostOf(task.finalSnapUrl21 ?? ''))) task.dateOrder = dateOrder
  if (page.url !== task.finalSnapUrl21) delete task.comesBackTo
  if (page.text) task.finalSnapText21 = page.text.slice(0, longest.text)
  if (page.url) task.finalSnapUrl21 = page.url
  for (const frame of page.framed ?? []) {
    const others = task.framed?.filter((one) => one.text !== frame.text) ?? []
    task.framed = [...others, frame].slice(-most.frames)
  }
  if (!run) return
  const past = pastOf(run)
  const deeds = countDeeds(run)
  run.news ??= new Map()
  const news = formsOn(page).filter((form) => !past.has(form))
  run.news.set(deeds, new Set([...(run.news.get(deeds) ?? []), ...news]))
  if (run.refusedAfter === deeds) notePretence(task, run, deeds)
  else noteCome(task, run, page, deeds)
  run.seen = { page, deeds, steps: run.performed.length }
  if (task.sent?.some((one) => one.isLink && one.weight === 'deed' && one.deeds === deeds)) task.comesBackTo = run.wasAt
  const answered = run.sending?.deeds === deeds && mainOf(task.sent ?? []).findLast((one) => one.deeds === deeds)
  if (!answered) return
  const host = hostOf(page.url)
  const known = run.sending?.past ?? past
  // After a reload nobody knows what of it is new.
  if (known.size === 0) return
  const lines = newsOn(page, run, known, most.answer)
  // “Sorry, somebody else was quicker” may stand there for two seconds.
  if (lines.length > 0) run.answers = new Map([...(run.answers ?? []), [answered.id, lines]])
  const here = new Set(linesOf(page, page.text).lines.map(({ form }) => form))
  const gone = [...known].filter((form) => !here.has(form))
  const said = lines.filter((line) => !ticksOn(line, known) && !writesItself(line, gone))
  answered.shows = (said.length > 0 ? said : lines).slice(0, most.lines).map(asTold)
  answered.shownAt = isSameSite(answered.to, host) ? undefined : host
}

/** “28 people are here · 23:50:11” has stood there with other figures all the time, and is no word about an order. */
function ticksOn(line: string, known: ReadonlySet<string>): boolean {
  const shape = withoutFigures(formOf(line))
  const isAlike = (form: string) => withoutFigures(form) === shape
  return /\d/.test(line) && [...known].filter(isAlike).length > 2
}
/** “We mend your bi”: many a headline comes letter by letter, and is another one each time. */
function writesItself(line: string, gone: readonly string[]): boolean {
  const form = formOf(line)
  const start = form.slice(0, Math.max(12, form.length / 2))
  return gone.filter((one) => one.startsWith(start)).length > 2
}
export const withoutFigures = (form: string) => form.replace(/\d+/g, '#')

/**
 * The user hasn't said yes to what the page wants to send. What the press has shown that has begun it isn't true, and something else may
 * have been pressed since. Where either of two presses may have begun it, what the latest has shown is true only where its control still
 * stands there: it would say that it has done something.
 */
export function noteRefusal(
  task: BrowserTask,
  run: Run,
  [pressed, latest]: readonly string[] = [],
  { isByPage, asked }: Pick<HeldSending, 'isByPage' | 'asked'> = {},
): void {
  // Who has only read on has a page before them that pretends nothing.
  if (countDeeds(run) === 0) return
  const page = run.seen?.page
  const hasLed = isByPage === true && page !== undefined && placeOf(page.url) !== placeOf(run.wasAt ?? '')
  // Nor does a page pretend anything that was only opened, or read on.
  if (page && (hasLed || asked?.way === 'open' || asked?.way === 'scroll')) return void noteOfPage(task, run, page)
  run.refusedAfter = countDeeds(run)
  run.beforeRefusal ??= new Set(pastOf(run))
  const place = run.performed.findLastIndex(
    ({ text }, at) => text === pressed && (latest === undefined || at < run.performed.length - 1),
  )
  run.pageBeforeNo ??= run.pressedOn?.get(place < 0 ? run.refusedAfter : countDeeds(run, place))
  if (pressed && place >= 0) {
    const deeds = countDeeds(run, place)
    notePretence(task, run, deeds)
    const isStill = run.seen?.deeds === run.refusedAfter && run.seen.page.elements.some(({ text }) => text === latest)
    if (latest === undefined || isStill) run.refusedAfter = deeds
  }
  notePretence(task, run, run.refusedAfter)
}

/** The press has really led to this page. Only what that says from now on may be pretence. */
function noteOfPage(task: BrowserTask, run: Run, page: Snapshot): void {
  const past = pastOf(run)
  for (const form of formsOn(page)) past.add(form)
  run.refusedAfter = countDeeds(run)
  run.news?.delete(run.refusedAfter)
  run.beforeRefusal = new Set(past)
  run.pageBeforeNo = page
  notePretence(task, run, run.refusedAfter)
}

/** Many a page thanks before its site has heard of anything. Nothing of that is true. */
function notePretence(task: BrowserTask, run: Run, after: number): void {
  const pretended = new Set([...(run.pretended ?? []), ...(run.news?.get(after) ?? [])])
  run.pretended = pretended
  task.came = task.came?.filter(({ deeds }) => deeds !== after)
  task.found14 = task.found14?.filter((line) => !pretended.has(formOf(line)))
}

/** The page without what it only pretends. */
export const withoutPretence = (page: Snapshot, { pretended }: Run): Snapshot => without(pretended, page)
/** The same for an order that has gone out: without the thanks that came before it did. */
export const withoutEarlyThanks = (page: Snapshot, { shownEarly }: Run): Snapshot => without(shownEarly, page)

function without(forms: ReadonlySet<string> | undefined, page: Snapshot): Snapshot {
  if (!forms?.size) return page
  const left = linesOf(page, page.text).lines.filter(({ form }) => !forms.has(form))
  return { ...page, text: left.map(({ text }) => text).join('\n') }
}

/** All that this page and those of its site before have said, but for what they have only pretended. */
export function linesRead(page: Snapshot, run: Run): PageLine[] {
  const { lines } = linesOf(page, page.text)
  const host = hostOf(page.url)
  const here = new Set(lines.map(({ form }) => form))
  const before = [...(run.read?.values() ?? [])].filter((line) => line.host === host && !here.has(line.form))
  return [...lines, ...before].filter(({ form }) => !run.pretended?.has(form))
}

/** Something that a page wanted to send has stayed there. Whatever anybody says of a deed isn't so then. */
export const isHeldBack = ({ declined = [], stayed }: BrowserTask, run: Run): boolean =>
  declined.length > 0 || stayed !== undefined || run.refusedAfter !== undefined

/** Differs once anything more is held back. */
export const heldBackIn = ({ declined = [], stayed = '' }: BrowserTask, { refusedAfter }: Run): string =>
  [declined.length, refusedAfter, stayed].join(' ')

/** A page answers to the latest press since it was read before, and may go on with that. */
function noteCome(task: BrowserTask, run: Run, page: Snapshot, deeds: number): void {
  const { came = [] } = task
  const isSame = run.seen?.deeds === deeds
  const press = isSame ? undefined : run.performed.slice(run.seen?.steps).findLast(({ kind }) => presses.includes(kind))
  const one = isSame ? came.find((other) => other.deeds === deeds) : undefined
  const { label = press?.text, from = run.wasAt ?? '' } = one ?? {}
  if (label === undefined) return
  const isLink = one?.isLink ?? (/^https?:/.test(press?.href ?? '') && placeOf(press!.href!) !== placeOf(from))
  const lines = newsOn(page, run, pastOf(run), most.news, true).map(asTold)
  const sentAs = run.sending?.deeds === deeds ? run.sending.weight : undefined
  const isPlace = isPlaceOf(page, label)
  const told = { label: cut(oneLine(label), 60), from, url: page.url, lines }
  const now: Came = { ...one, ...told, deeds, sentAs, isLink, isPlace }
  task.came = [...came.filter((other) => other !== one), ...(lines.length > 0 ? [now] : [])].slice(-most.presses)
}
/** A page that has the name of its link, or the same link in its menu. One that has booked an hour has an hour to name. */
function isPlaceOf({ url, title, headings = [], elements }: Snapshot, label: string): boolean {
  const isNamed = (text: string) => formOf(text) === formOf(label)
  const isThere = elements.some(({ text, href = '' }) => placeOf(href) === placeOf(url) && isNamed(text))
  return !/\d/.test(inPlainDigits(label)) && !url.includes('?') && (isThere || [title, ...headings].some(isNamed))
}
const presses: readonly Performed['kind'][] = ['click', 'key', 'navigate']

/** Once a task has ended, only the beginning of its last page is of use, for questions about it. */
export function forgetPages(task: BrowserTask): void {
  task.finalSnapText21 = task.finalSnapText21?.slice(0, longest.kept)
  delete task.framed
  if (task.came) task.came = task.came.filter(hasWorked)
}

/**
 * The user has just said yes to what the page wants to send. Many a page thanks before: of all that it shows by now nothing is an
 * answer of its site. After a reload nobody knows what has stood there when it was pressed.
 */
export function noteYes(run: Run, page: Snapshot): void {
  const [past, forms] = [pastOf(run), formsOn(page)]
  run.shownAtYes = new Set([...(run.shownAtYes ?? []), ...forms])
  // After a reload they may all have stood there before.
  if (past.size > 0) run.shownEarly = new Set([...(run.shownEarly ?? []), ...forms.filter((form) => !past.has(form))])
}

/** Something has left the page, or its site has answered to it. */
export function noteSending(task: BrowserTask, run: Run, sending: SentSending): void {
  const known = task.sent?.find(({ id }) => id === sending.id)
  if (known) return void Object.assign(known, sending)
  // Of what only seems to ask just the latest is kept. The page still tells of the others, and they are none of the latest press.
  run.noted ??= new Set()
  if (run.noted.has(sending.id)) return
  run.noted.add(sending.id)
  // The user has said yes after all.
  if (sending.weight === 'deed') task.declined = task.declined?.filter((label) => label !== sending.label)
  const past = pastOf(run)
  const deeds = countDeeds(run)
  const label = formOf(sending.label)
  if (run.sending && run.sending.deeds !== deeds && past.has(label) && !run.sending.past.has(label))
    for (const one of task.sent ?? []) one.hasLedOn ||= one.deeds === run.sending.deeds
  const before = run.sending?.deeds === deeds ? weights.indexOf(run.sending.weight) : weights.length
  const weight = weights[Math.min(before, weights.indexOf(sending.weight))]!
  run.sending = { deeds, past: new Set([...past, ...(run.shownAtYes ?? [])]), weight }
  // Some of it leaves only after the page was read.
  for (const press of task.came ?? []) if (press.deeds === deeds) press.sentAs = weight
  const isElsewhere = !isSameSite(sending.to, hostOf(run.seen?.page.url ?? ''))
  // What only seems to ask may still be all that a press has sent, but says nothing about the next one.
  const others = (task.sent ?? []).filter(({ weight }) => weight === 'deed' || weight === 'change')
  task.sent = [...others, { ...sending, deeds, isElsewhere }].slice(-20)
}

const isSameSite = (one: string, other: string) => `.${one}`.endsWith(`.${other}`) || `.${other}`.endsWith(`.${one}`)

/** It has brought another page of the site, or the same one anew, and not only other words on it. */
export const hasLedOn = ({ from, url, isLink }: Came): boolean => isLink === true || placeOf(from) !== placeOf(url)
/** Else what its page shows is true of this browser alone. */
export const hasGoneOut = (press: Came): boolean => hasLedOn(press) || press.sentAs !== undefined
export const placeOf = (url: string) => url.replace(/#.*/, '')

/**
 * The lines that have come since something was sent, or since the latest deed. What stands on controls is no news, but that of a
 * press may be all that has changed: "Follow" is called "Following" then.
 */
function newsOn(page: Snapshot, run: Run, past: ReadonlySet<string>, count: number, isPress = false): string[] {
  const typed = run.performed.flatMap(({ kind, text }) => (kind === 'type' ? formOf(text) : []))
  const labels = new Set([...page.elements.flatMap(({ text, value = '' }) => [text, value].map(formOf)), ...typed])
  const longestFirst = [...labels].filter(Boolean).sort((one, other) => other.length - one.length)
  // A menu is a line of several of them.
  const isLabel = (form: string) => {
    if (labels.has(form)) return true
    const rest = longestFirst.reduce((left, label) => (left ? left.replaceAll(label, ' ') : left), form)
    return !isWord.test(rest)
  }
  // A counter stands on the page of the press, too. “Order 50817” was there an hour ago, and 50818 is the next one.
  const pressedOn = run.pressedOn?.get(run.sending?.deeds ?? countDeeds(run))
  const counted = countedIn(pressedOn ? formsOn(pressedOn) : past)
  const isTyped = (form: string) => typed.some((one) => /\d{3}/.test(one) && isIn(form, one))
  const isOld = ({ text, form }: PageLine) =>
    past.has(form) || (!sumIn(text) && !isTyped(form) && hasOnlyCounted(form, counted))
  const news = linesOf(page, page.text).lines.filter((line) => isWord.test(line.form) && !isOld(line))
  const said: PageLine[] = []
  for (const line of news) {
    if (!isLabel(line.form)) said.push(line)
    if (said.length === count) break
  }
  const labelled = isPress || said.length === 0 ? news.filter((line) => !said.includes(line)) : []
  const pressed = run.performed.findLast(({ kind }) => kind === 'click')?.text ?? ''
  return [...said, ...labelled].slice(0, count).map(({ text }) => behindButton(text, pressed, past))
}

/** “Message Send Thank you.”: in many a form the answer comes up in the line of its button. But “Renewed until Friday.” is one by itself. */
function behindButton(line: string, label: string, past: ReadonlySet<string>): string {
  const place = label ? line.indexOf(` ${label} `) : -1
  const end = place + label.length + 2
  return place > 0 && past.has(formOf(line.slice(0, end))) && /\p{L}.*[.!。！]$/u.test(line) ? line.slice(end) : line
}
/** Or all of it. */
export const isEndOf = (line: string, end: string): boolean => ` ${line}`.endsWith(` ${end}`)
const asTold = (line: string) => cut(line, longest.line)

/** What a page says by itself since it was seen last, also where that has stood there before. */
export const newsSince = (run: Run, before: Snapshot, now: Snapshot): string[] =>
  newsOn(now, run, new Set(formsOn(before)), most.lines, true).map(asTold)

/**
 * "12 Hill Road. Visitors: 12,907" counts on at every look, whatever was done: one of its long numbers is a little different. A
 * room has a shorter one, and a year is none: what was renewed is good for another one.
 */
function hasOnlyCounted(form: string, counted: ReadonlyMap<string, number[]>): boolean {
  const now = countsIn(form)
  const before = counted.get(form.replace(count, '#')) ?? []
  const others = now.flatMap((one, place) =>
    one === before[place] ? [] : [Math.abs(one - (before[place] ?? 0)) / one],
  )
  return others.length === 1 && others[0]! < 0.1
}
const countedIn = (past: Iterable<string>) =>
  new Map(Array.from(past).flatMap((form) => (/\d{3}/.test(form) ? [[form.replace(count, '#'), countsIn(form)]] : [])))
const countsIn = (form: string) => form.match(count)?.map((written) => Number(written.replace(/\D/g, ''))) ?? []
const count = /(?<!\d|\d[.,'’ ])(?!(?:19|20)\d\d(?!\d))(?:\d{4,}|\d{1,3}(?:[.,'’ ]\d{3})+)(?!\d)/g

const isWord = /[\p{L}\p{N}]/u
const formOf = (text: string) => lineOf(text).form

/** Something is to be different there afterwards: whoever has planned the task has said so. */
export const wantsChange = ({ goals = [] }: BrowserTask) => goals.some(isChange)
const isChange = ({ changes, check }: TaskGoal) => changes || check?.type === 'order'
export const isOneOrder = ({ goals = [] }: BrowserTask): boolean => goals.filter(isChange).length < 2

/**
 * Also a form that is only to be sent. Until it is, nobody knows whether it does more than search, but whoever asks “When does my parcel come?” has
 * ordered nothing, whatever a plan expects.
 */
export const plansDeed = (task: BrowserTask): boolean =>
  wantsChange(task) || (Boolean(task.goals?.some(({ check }) => check?.type === 'submitted')) && !onlyAsks(task))
function onlyAsks({ instruction = '' }: BrowserTask): boolean {
  const said = instruction.replace(/\(?https?:\S+/g, ' ').trim()
  // “Send them a message: are you open on Sunday?”
  return isQuestion(said) && !isToldAsOrder(said)
}

export function wantsDeed(task: BrowserTask): boolean {
  const { sent = [] } = task
  const hasOnlyAsked = sent.length > 0 && sent.every(({ weight }) => weight === 'look')
  return wantsChange(task) || (plansDeed(task) && !hasOnlyAsked)
}

const weights: Sent['weight'][] = ['deed', 'change', 'step', 'look']

/** Of all that one press has sent, the first that went to the page's own site: what else goes along only keeps in touch. */
function mainOf(sent: readonly Sent[]): Sent[] {
  const rank = ({ weight, isElsewhere, isDoubtful }: Sent) =>
    weights.indexOf(weight) * 4 + Number(!!isElsewhere) * 2 + Number(!!isDoubtful)
  return sent.filter((one) => {
    const all = ofPress(sent, one)
    const best = Math.min(...all.map(rank))
    return one === all.find((other) => rank(other) === best)
  })
}

const ofPress = (sent: readonly Sent[], one: Sent) =>
  one.deeds === undefined ? [one] : sent.filter(({ deeds }) => deeds === one.deeds)

/** "Name: Ann Lee" */
const typedIn = ({ question }: Sent) => rowsOf(question).filter((row) => /^[^:\n]+: ./.test(row) && !sumIn(row))

/** What was typed for the one stands in the question about the other. A summary may call it "Ann Lee, 4 m". */
function isSaidIn(one: Sent, other: Sent): boolean {
  const rows = rowsOf(other.question)
  const isSummedUp = (value: string) => /\p{L}{3}|\p{Lo}|\d{4}/u.test(value) && isIn(other.question, value)
  return typedIn(one).some((row) => rows.includes(row) || isSummedUp(row.slice(row.indexOf(': ') + 2)))
}

/** A seat or an hour, which the other takes for the very same price. */
function isTakenBy(one: Sent, other: Sent): boolean {
  const [own, parts] = [partsOf(one.question), partsOf(other.question)]
  const isPaidThere = own.filter((part) => sumIn(part)).every((part) => parts.includes(part))
  return isLastChoice(plain(one.label)) && parts.includes(one.label) && isPaidThere
}

/** A summary: the other was asked about all that the one has shown, or merely says “OK” to all that was typed for it. */
const hasLedTo = (one: Sent, { question, label }: Sent) =>
  [one.shows ?? [], onlyGoesOn(label) ? typedIn(one) : []].some(
    (lines) => lines.length > 1 && lines.every((line) => isIn(question, line)),
  )

/**
 * One order may take several questions to its site, of which only the last is news: nothing speaks for a deed in the others, or
 * the page has gone on from there. What has cost something is told in any case, unless the next one says again what was typed or
 * chosen: then it was a summary, or a seat that is only booked now.
 */
function withoutWays(deeds: Sent[], task: BrowserTask): Sent[] {
  const { sent = [] } = task
  const isSure = (one: Sent) => ofPress(sent, one).some(({ isDoubtful }) => !isDoubtful)
  return deeds.filter((one, place) => {
    const later = deeds.slice(place + 1)
    const taken = later.filter(({ isTaken }) => isTaken)
    if (!isSure(one)) return !(taken.some(isSure) || (one.hasLedOn && later.length > 0))
    const isWay = one.isElsewhere ? later.length > 0 : isOneOrder(task) && taken.length > 0
    const isSaidAgain = taken.some((other) => isSaidIn(one, other) || isTakenBy(one, other))
    if (isWay && ((isSaidAgain && onlyGoesOn(one.label)) || taken.some((other) => hasLedTo(one, other)))) return false
    return !(one.hasLedOn && isWay && (isSaidAgain || !sumIn(one.question)))
  })
}

/** What a task has sent, as far as it is worth telling: orders, or else what can be undone, or else what only seemed to ask. */
export function sentBy(task: BrowserTask): Sent[] {
  const { sent = [] } = task
  const of = (wanted: Sent['weight']) => sent.filter(({ weight }) => weight === wanted)
  // The same thing is told once, as it was answered last.
  const deeds = new Map(mainOf(of('deed')).map((one) => [`${one.label} ${one.to}`, one]))
  if (deeds.size > 0) return withoutWays([...deeds.values()], task)
  const last = of('change').at(-1) ?? (wantsDeed(task) ? (of('step').at(-1) ?? of('look').at(-1)) : undefined)
  return last ? [last] : []
}

/** Since something was done there last, or since that step, more has left the page than what only seems to ask. */
export const hasSentSince = ({ sent = [] }: BrowserTask, run: Run, step?: number): boolean =>
  sent.some(({ weight, deeds = 0, isShown }) => weight !== 'look' && !isShown && deeds >= countDeeds(run, step))

/** A page that only seems to have asked something may have counted a click, and tell its site the rest never. */
export const isTaken = (task: BrowserTask): boolean =>
  sentBy(task).some((one) => one.isTaken && one.weight !== 'look' && !(task.declined?.length && isOnTheWay(one)))
/** A step, and a draft that was saved while one typed, are no order to whose end the user has said no. */
const isOnTheWay = ({ weight, label, isLink }: Sent) => weight === 'step' || (label === '' && !isLink)

/**
 * What else has come of its presses, as its pages tell it: a mere link may have booked something, and who only asks wants to know
 * of any deed. Where nobody knows, any of them may have.
 */
export function toldOf(task: BrowserTask): Came[] {
  const { came = [], sent = [], declined = [] } = task
  const isOrder = wantsDeed(task)
  const isSent = (press: Came) => sent.some(({ weight, deeds }) => weight === 'deed' && deeds === press.deeds)
  // Many a page thanks at once, and asks its site only later.
  const others = came.filter((press) => !declined.includes(press.label) && !(isOrder && isSent(press)))
  // Of an order that is what was wanted.
  if (isOrder && others.some(hasWorked)) return others.filter(hasWorked)
  // A model that errs must not deny an order that the next page thanks for: it would be given twice.
  const mayHave = (press: Came) => press.hasDone !== false || (isOrder && press === others.at(-1) && hasLedOn(press))
  return others.filter(mayHave)
}

/** Its site has said no to some of it. */
export const isTurnedDown = (task: BrowserTask): boolean =>
  sentBy(task).some(({ weight, status, isTaken }) => weight === 'deed' && status && !isTaken)

/** What was only the way to an answer, as a link, a filter or a consent. */
export const isWay = ({ weight, isLink, isDoubtful }: Sent): boolean =>
  weight !== 'deed' || Boolean(isLink || isDoubtful)

/**
 * What has only been looked up for the answer, or is a mere place of the site that has brought it. A model may err that takes it for a deed, and so
 * may whoever took it for a look: it is named, and warned of only where single lines say what has begun.
 */
export const isMereWay = ({ sentAs, isPlace, lines }: Came, task: BrowserTask): boolean =>
  (sentAs === 'look' || sentAs === 'step' || (isPlace === true && !sentAs)) && hasAnswered(lines, task)

/** Among these lines are those that the answer comes from. */
export const hasAnswered = (lines: readonly string[] = [], { found14 = [] }: BrowserTask): boolean =>
  lines.some((line) => found14.some((quote) => line.includes(quote)))

/** What its site has said to it: on the page, or else in the answer itself. */
export function saidTo({ shows = [], says, status, isTaken }: Sent): string[] {
  // A page may thank for what its site has refused.
  const isRefused = Boolean(status) && !isTaken
  return shows.length > 0 && !(isRefused && says) ? shows : says.split('\n').filter(Boolean)
}

const hasWorked = ({ hasDone }: Came) => hasDone === true

/** The latest that a site has taken, and what it has said to that. */
export function lastTaken(task: BrowserTask): { to: string; says: string[] } | undefined {
  const sent = isTaken(task) ? sentBy(task).findLast((one) => one.isTaken) : undefined
  if (sent) return { to: sent.to, says: saidTo(sent) }
  const press = toldOf(task).findLast(hasWorked)
  return press && { to: lvHost102(press.url), says: press.lines.slice(0, most.lines) }
}

/** Also before the task was begun anew: nobody wants it a second time. */
export function allTaken({ sent = [], came = [], takenBefore = [] }: BrowserTask): string[] {
  const asked = sent.flatMap(({ isTaken, question }) => (isTaken && question) || [])
  const unasked = came.filter(hasWorked).map(({ label, lines }) => `“${label}”: ${lines.join(' ')}`)
  return [...takenBefore, ...asked, ...unasked]
}

const isOfSite = ({ to, shownAt = to }: Sent, url: string) => [to, shownAt].some((one) => isSameSite(one, hostOf(url)))

/** The page that was seen last is of no site that has got something. */
export function hasGoneElsewhere(task: BrowserTask): boolean {
  const { finalSnapUrl21: url = '' } = task
  const left = sentBy(task)
  return url !== '' && left.length > 0 && !left.some((one) => isOfSite(one, url))
}

/** Whoever has gone on to an address of another site reads of something else there, however much that has confirmed. */
function hasLeftSite(sent: Sent, run: Run, { url }: Snapshot): boolean {
  const isSince = ({ kind }: Performed, at: number) => kind === 'navigate' && countDeeds(run, at) > (sent.deeds ?? 0)
  return !isOfSite(sent, url) && run.performed.some(isSince)
}

/**
 * The sentence with which the site bears out the end of a task: it has come since something was sent, and it is quoted, or
 * was expected. Who quotes "Your message" out of "Your message could not be sent" has left out most of it.
 */
export function confirmationOn(
  task: BrowserTask,
  run: Run,
  page: Snapshot,
  { proofs = [] }: PlannedStep,
  sent?: Sent,
): string {
  const isElsewhere = sent !== undefined && hasLeftSite(sent, run, page)
  const past = isElsewhere ? new Set() : (run.sending?.past ?? pastOf(run))
  const expected = (task.goals ?? []).flatMap(({ check }) => (check?.type !== 'url' && check?.pattern) || [])
  const words = [...proofs.map(({ quote }) => quote), ...expected].map(formOf).filter(Boolean)
  const said = isElsewhere ? saidTo(sent) : [...page.text.split('\n'), ...page.elements.map(({ text }) => text)]
  for (const line of said) {
    if (past.has(formOf(line))) continue
    const sentences = [line, ...sentencesIn(line)]
    const isMeant = (sentence: string) => {
      const form = formOf(sentence)
      return words.some((quote) => quote.includes(form) || (form.includes(quote) && quote.length * 2 >= form.length))
    }
    if (line.trim() && sentences.some(isMeant)) return cut(line.trim(), longest.line)
  }
  return ''
}

/**
 * What the planner quotes, as far as it stands on the page, or else all the lines that the plan was after, or the one that its
 * answer is most like. A title answers nothing, unless it has come with the latest deed.
 */
export function quotesOn(task: BrowserTask, run: Run, page: Snapshot, step: PlannedStep): string[] {
  const { proofs = [], answer = '' } = step
  const { form, lines } = linesOf(page, page.text)
  const past = pastOf(run)
  // Nor does the menu say anything to an order.
  const menu = wantsDeed(task) && isTaken(task) ? page.elements.flatMap(({ href, text }) => (href ? [text] : [])) : []
  const titles = new Set([page.title, ...(page.headings ?? []), ...menu].map(formOf))
  const says = (words: string) => !titles.has(words) || (past.size > 0 && !past.has(words))
  const quotes = proofs
    .map(({ quote }) => quote.trim())
    .filter((quote) => {
      const words = formOf(quote)
      return words.length > 1 && form.includes(words) && says(words)
    })
  const wanted = (task.goals ?? []).flatMap(
    ({ check }) => (check?.type === 'text' && formOf(check.pattern ?? '')) || [],
  )
  const found = wanted.map((words) => lines.find((line) => line.form.includes(words) && says(line.form))?.text ?? '')
  const isFound = found.length > 0 && found.every(Boolean)
  const told =
    quotes.length > 0
      ? quotes
      : isFound
        ? found
        : linesLike(
            answer,
            lines.filter((line) => says(line.form)),
            1,
          )
  return [...new Set(told)].map((text) => cut(text, longest.quote))
}

/** The lines in which these words stand: half a sentence may say the opposite of the whole. */
export function wholeLines(page: Snapshot, quotes: readonly string[]): string[] {
  const { lines } = linesOf(page, page.text)
  const found = quotes.map((quote) => lines.find(({ form }) => form.includes(formOf(quote)))?.text ?? quote)
  return [...new Set(found)].map((text) => cut(text, longest.quote))
}

/** The text that the planner wants to have shown whole, as it stands on the page. */
export function passageOn(page: Snapshot, { from = '', to = '' }: PlannedStep): string {
  const { lines } = linesOf(page, page.text)
  const [first, last] = [formOf(from), formOf(to)]
  // A question may have the same words as its answer, which stands behind it.
  const start = first ? lines.findLastIndex(({ form }) => form.includes(first)) : -1
  const end = last && start >= 0 ? lines.findIndex(({ form }, place) => place >= start && form.includes(last)) : -1
  const texts = end < 0 ? [] : lines.slice(start, end + 1).map(({ text }) => literal(cut(text, longest.passage)))
  return cut(texts.join('\n\n'), longest.passage)
}

const allSeen = (run: Run, page: Snapshot): string => [...pastOf(run), ...formsOn(page), lvHost102(page.url)].join('\n')

/** All that was shown; after an order, only what came of it. */
export function seenBy(task: BrowserTask, run: Run, page: Snapshot): string {
  const after = wantsDeed(task) && isTaken(task) ? run.sending?.past : undefined
  if (!after) return allSeen(run, page)
  return [...formsOn(page).filter((form) => !after.has(form)), lvHost102(page.url)].join('\n')
}

export const wishIn = ({ instruction, instructions145 = [] }: BrowserTask): string =>
  [instruction, ...instructions145.map(({ text }) => text)].join('\n')

/** Small numbers may be counts, unless they are money. */
const checked =
  /\d+(?:[.,:’'\u00a0\u202f]\d+)+|\d{2,}|(?<=[$€£¥]\s?)\d|\d(?=\s?(?:[$€£¥%元円]|(?:euros?|eur|dollars?|usd|pounds?|chf|francs?)(?![a-z])))/i

/** Figures that stand on no page, and that the user hasn't said: they may have been worked out. */
export function doubtfulIn(answer: string, task: BrowserTask, run: Run, page: Snapshot): string[] {
  const typed = run.performed.flatMap(({ kind, text }) => (kind === 'type' ? text : []))
  // What an order has cost stood there before it went out.
  const known = [allSeen(run, page), formOf([wishIn(task), ...typed].join('\n'))].join('\n')
  const groups = new Set(known.match(/\d+/g))
  const joined = known.replace(/(?<=\d)[.,:’'\s](?=\d)/g, '')
  // "10 pm" stands there as "22:00".
  const isKnown = (group: string) =>
    [group, `0${group}`, Number(group) < 12 && `${Number(group) + 12}`].some((form) => form && groups.has(form))
  const stands = (figure: string) => figure.split(/\D/).every(isKnown) || joined.includes(figure.replace(/\D/g, ''))
  return [...new Set(inPlainDigits(answer).match(new RegExp(checked, 'gi')))].filter((figure) => !stands(figure))
}
