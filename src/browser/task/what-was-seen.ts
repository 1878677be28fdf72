import { footOf } from '#browser/task/foot-of-site'
import { lineOf, linesOf, type PageLine } from '#browser/task/page-lines'
import type { BrowserTask, Came, Performed, Run, Snapshot } from '#browser/task/task-record'
import { countDeeds, hasWorked, isSameSite, mainOf, placeOf } from '#browser/task/what-was-sent'
import { sumIn } from '#rules/money'
import { daysNamed } from '#rules/pages/calendar-days'
import { dateOrderOn } from '#rules/pages/date-order'
import { hostOf, isIn } from '#rules/pages/question-before-sending'
import { cut, inPlainDigits, oneLine } from '#rules/text'
import type { HeldSending, SentSending } from '#rules/wire/live-view-routes'

/**
 * What is known for certain of a task, whatever its planner or a page may claim: what has left its pages, which lines have
 * come since, and what of an answer stands on a page that was seen.
 */

const longest = { text: 60_000, kept: 4000, line: 200 }
const most = { lines: 5, news: 16, answer: 1000, presses: 4, frames: 6 }

export const formsOn = (page: Snapshot) => [
  ...linesOf(page, page.text).lines.map(({ form }) => form),
  ...page.elements.map(({ text }) => lineOf(text).form),
]

/** All that had been shown before the latest deed. */
export function pastOf(run: Run): Set<string> {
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
  const isThere = isSameSite(hostOf(page.url), hostOf(task.finalSnapUrl21 ?? ''))
  const hints = page.elements.flatMap(({ placeholder = '' }) => placeholder)
  task.dateOrder = dateOrderOn([page.text, ...hints].join('\n'), isThere ? task.dateOrder : undefined)
  if (page.url !== task.finalSnapUrl21) delete task.comesBackTo
  if (page.text) task.finalSnapText21 = page.text.slice(0, longest.text)
  if (page.url) task.finalSnapUrl21 = page.url
  for (const frame of [...(page.behind ?? []), ...(page.framed ?? [])]) {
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
  // The shop below its bank may give an order up that is paid for.
  const behind = newsOn({ ...page, text: textBehind(page), elements: [] }, run, known, most.news)
  const moved = movedTo(page, run, run.pressedOn?.get(deeds))
  const unmoved = new Set([...known].filter((form) => !moved.has(form)))
  const now = [...newsOn(page, run, unmoved, most.answer), ...behind]
  // “Saturday was full: come on Sunday, 17 January” may stand there for two seconds. All else is true only as the page says it in the end.
  const passed =
    run.answers?.get(answered.id)?.filter((line) => !now.includes(line) && daysNamed(line).length > 0) ?? []
  const all = [...now, ...passed]
  if (all.length > 0) run.answers = new Map([...(run.answers ?? []), [answered.id, all]])
  const here = new Set(linesOf(page, page.text).lines.map(({ form }) => form))
  const gone = [...known].filter((form) => !here.has(form))
  const said = lines.filter((line) => !ticksOn(line, known) && !writesItself(line, gone))
  answered.shows = (said.length > 0 ? said : lines).slice(0, most.lines).map(asTold)
  answered.shownAt = isSameSite(answered.to, host) ? undefined : host
}

/**
 * “Booked: Sunday, 20 June” may thank for a Saturday, and that Sunday have stood among other days before. So whoever reads what a site answers also hears of what
 * has come to another place since the press, or stands below something new, and is neither a row that can still be pressed nor the foot of the site.
 */
function movedTo(page: Snapshot, run: Run, before?: Snapshot): ReadonlySet<string> {
  if (!before) return new Set()
  const [old, now] = [before, page].map((one) => linesOf(one, one.text).lines.map(({ form }) => form)) as [
    string[],
    string[],
  ]
  const [here, known] = [new Set(now), new Set(old)]
  const places = new Map<string, number[]>()
  for (const [at, form] of old.entries()) places.set(form, [...(places.get(form) ?? []), at])
  const foot = new Set(footOf(before, run).map(({ form }) => form))
  // “Take 18:00” beside “Take 17:00”
  const button = withoutFigures(formOf(run.performed.findLast(({ kind }) => kind === 'click')?.text ?? ''))
  const canBePressed = (form: string) => button !== '' && ` ${withoutFigures(form)}`.endsWith(` ${button}`)
  const mayAnswer = (form: string, at: number) => !known.has(now[at - 1]!) && !foot.has(form) && !canBePressed(form)
  const isWhereItWas = (from: number, at: number) =>
    from === 0 || here.has(old[from - 1]!) || (old[from + 1] === now[at + 1] && !mayAnswer(old[from]!, at))
  return new Set(now.filter((form, at) => !places.get(form)?.some((from) => isWhereItWas(from, at))))
}

/** What the pages say on which this one lies as a window. */
const textBehind = ({ behind = [] }: Snapshot) => behind.map(({ text }) => text).join('\n')
export const withBehind = (page: Snapshot): Snapshot =>
  page.behind ? { ...page, text: [page.text, textBehind(page)].join('\n') } : page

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
  const isDeed = run.sending?.deeds === deeds && run.sending.weight === 'deed'
  const weight = isDeed ? 'deed' : sending.weight
  run.sending = { deeds, past: new Set([...past, ...(run.shownAtYes ?? [])]), weight }
  // Some of it leaves only after the page was read.
  for (const press of task.came ?? []) if (press.deeds === deeds) press.sentAs = weight
  const isElsewhere = !isSameSite(sending.to, hostOf(run.seen?.page.url ?? ''))
  // What only seems to ask may still be all that a press has sent, but says nothing about the next one.
  const others = (task.sent ?? []).filter(({ weight, outcome }) => weight === 'deed' || outcome === 'done')
  task.sent = [...others, { ...sending, deeds, isElsewhere }].slice(-20)
}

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
  const ours = new Set(page.isQuestion ? [...page.headings, ...page.elements.map(({ text }) => text)].map(formOf) : [])
  const isOld = ({ text, form }: PageLine) =>
    ours.has(form) || past.has(form) || (!sumIn(text) && !isTyped(form) && hasOnlyCounted(form, counted))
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
  newsOn(now, run, new Set(formsOn(before)), most.lines).map(asTold)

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
export const formOf = (text: string) => lineOf(text).form
