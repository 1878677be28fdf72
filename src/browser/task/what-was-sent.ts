import type { BrowserTask, Came, Performed, Run, Sent, Snapshot, TaskGoal } from '#browser/task/task-record'
import { sumIn } from '#rules/money'
import { lvHost102 } from '#rules/pages/browser-address'
import { isLastChoice } from '#rules/pages/deed-facts'
import { hostOf, isIn, onlyGoesOn, partsOf, rowsOf } from '#rules/pages/question-before-sending'
import { plain } from '#rules/pages/site-words'
import { isQuestion } from '#wishes/answers'
import { isToldAsOrder } from '#wishes/told'

const mostLines = 5

/** How often something was done in the page that may have changed it, with the last of these steps. */
export function countDeeds(
  { performed, returnedAfter = Infinity, deedsBefore = 0 }: Run,
  last = performed.length,
): number {
  const deeds = performed.slice(0, last + 1).filter(({ kind }) => kind !== 'wait' && kind !== 'screenshot')
  return deedsBefore + deeds.length + Number(returnedAfter <= last)
}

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

/** Of all that one press has sent, the first that went to the page's own site: what else goes along only keeps in touch. */
export function mainOf(sent: readonly Sent[]): Sent[] {
  const rank = ({ weight, isElsewhere, isShown }: Sent) =>
    Number(weight === 'look') * 4 + Number(!!isElsewhere) * 2 + Number(!!isShown)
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
const hasLedTo = (one: Sent, { question, label }: Pick<Sent, 'question' | 'label'>) =>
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
  const isSure = (one: Sent) => ofPress(sent, one).some(({ isShown }) => !isShown)
  return deeds.filter((one, place) => {
    if (one.outcome === 'done') return true
    const later = deeds.slice(place + 1)
    const taken = later.filter(({ isTaken }) => isTaken)
    if (!isSure(one)) return !(taken.some(isSure) || (one.hasLedOn && later.length > 0))
    const isWay = one.isElsewhere ? later.length > 0 : isOneOrder(task) && taken.length > 0
    const isSaidAgain = taken.some((other) => isSaidIn(one, other) || isTakenBy(one, other))
    if (isWay && ((isSaidAgain && onlyGoesOn(one.label)) || taken.some((other) => hasLedTo(one, other)))) return false
    return isLeftOver(one, task) || !(one.hasLedOn && isWay && (isSaidAgain || !sumIn(one.question)))
  })
}

/** What was taken for an order that hasn't gone through: who gives up Wednesday for a Thursday that is full by then has neither. */
export const isLeftOver = (one: Sent, { status }: BrowserTask): boolean =>
  /^(?:partly|failed|cancelled)$/.test(status ?? '') && one.isTaken && isDeed(one) && !one.isLink && !isNext(one)
/** “Next”, also where a choice may have sent it as well. */
const isNext = ({ label }: Sent) => onlyGoesOn(label.replace(/^.* \/ /, ''))

/**
 * The user says no to this, and has read in the question all that “Next” has brought: then that was only the way there, unless something holds by it already. So
 * may what was taken for a look-up, whatever its button is called.
 */
export const waysTo = (refused: Pick<Sent, 'question' | 'label'>, { sent = [] }: BrowserTask): Sent[] =>
  sent.filter(
    (one) => (isNext(one) && hasLedTo(one, refused)) || (one.weight === 'look' && !one.isLink && one.shows?.length),
  )

/** What a task has sent, as far as it is worth telling: orders, or else what was read as a mere look-up where an order was wanted. */
export function sentBy(task: BrowserTask): Sent[] {
  const { sent = [] } = task
  const all = mainOf(sent.filter(isDeed))
  const isToldLater = (one: Sent, later: Sent) => (one.outcome === 'open' && later.isTaken) || isSameThing(one, later)
  const deeds = all.filter((one, place) => !all.slice(place + 1).some((later) => isToldLater(one, later)))
  if (deeds.length > 0) return withoutWays(deeds, task)
  return wantsDeed(task) ? sent.slice(-1) : []
}

/** Nothing has gone out but what was read as a mere look-up. */
export const hasOnlyLooked = (task: BrowserTask): boolean => sentBy(task).every(({ weight }) => weight === 'look')

/** Only the words of its site tell whether the first of these was done as well, or the next one has taken its place. */
export function openBefore(task: BrowserTask): Sent[] {
  const taken = mainOf((task.sent ?? []).filter((one) => isDeed(one) && one.isTaken && one.label !== ''))
  const told = sentBy(task)
  return taken.filter((one, place) => {
    const later = taken.slice(place + 1)
    const isAnew = later.some(({ label, to }) => label === one.label && to === one.to)
    return later.length > 0 && Boolean(one.shows?.length) && (isAnew || told.includes(one))
  })
}
/** What was taken for a look-up may have booked something, as its site says. */
const isDeed = ({ weight, outcome }: Sent) => weight === 'deed' || outcome === 'done'

/** It is told once, as it was answered last. But “Accept” may stand beside each duty: then the row of the one isn't in the question about the other. */
function isSameThing(one: Sent, later: Sent): boolean {
  if (one.outcome === 'done' && later.isTaken) return false
  const isOrder =
    one.isTaken && later.isTaken && one.label !== '' && !onlyGoesOn(one.label) && typedIn(one).length === 0
  const rows = rowsOf(later.question)
  const isOther = isOrder && rowsOf(one.question).some((row) => !/^[☑☐◉]/.test(row) && !rows.includes(row))
  return one.label === later.label && one.to === later.to && !isOther
}

/** Since something was done there last, or since that step, more has left the page than what only seems to ask. */
export const hasSentSince = ({ sent = [] }: BrowserTask, run: Run, step?: number): boolean =>
  sent.some(({ weight, deeds = 0, isShown }) => weight !== 'look' && !isShown && deeds >= countDeeds(run, step))

/** A page that only seems to have asked something may have counted a click, and tell its site the rest never. */
export const isTaken = (task: BrowserTask): boolean =>
  sentBy(task).some((one) => one.isTaken && isDeed(one) && !(task.declined?.length && isDraft(one)))
/** Saved while one typed, it is no order to whose end the user has said no. */
const isDraft = ({ label, isLink }: Sent) => label === '' && !isLink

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
export const isWay = ({ weight, isLink, isShown }: Sent): boolean => weight !== 'deed' || Boolean(isLink || isShown)

/**
 * What has only been looked up for the answer, or is a mere place of the site that has brought it. A model may err that takes it for a deed, and so
 * may whoever took it for a look: it is named, and warned of only where single lines say what has begun.
 */
export const isMereWay = ({ sentAs, isPlace, lines }: Came, task: BrowserTask): boolean =>
  (sentAs === 'look' || (isPlace === true && !sentAs)) && hasAnswered(lines, task)

/** Among these lines are those that the answer comes from. */
export const hasAnswered = (lines: readonly string[] = [], { found14 = [] }: BrowserTask): boolean =>
  lines.some((line) => found14.some((quote) => line.includes(quote)))

/** What its site has said to it: on the page, or else in the answer itself. */
export function saidTo({ shows = [], says, status, isTaken }: Sent): string[] {
  // A page may thank for what its site has refused.
  const isRefused = Boolean(status) && !isTaken
  return shows.length > 0 && !(isRefused && says) ? shows : says.split('\n').filter(Boolean)
}

export const hasWorked = ({ hasDone }: Came) => hasDone === true

/** The latest that a site has taken, and what it has said to that. */
export function lastTaken(task: BrowserTask): { to: string; says: string[] } | undefined {
  const sent = isTaken(task) ? sentBy(task).findLast((one) => one.isTaken) : undefined
  if (sent) return { to: sent.to, says: saidTo(sent) }
  const press = toldOf(task).findLast(hasWorked)
  return press && { to: lvHost102(press.url), says: press.lines.slice(0, mostLines) }
}

/** Also before the task was begun anew: nobody wants it a second time. */
export function allTaken({ sent = [], came = [], takenBefore = [] }: BrowserTask): string[] {
  const asked = sent.flatMap(({ isTaken, question }) => (isTaken && question) || [])
  const unasked = came.filter(hasWorked).map(({ label, lines }) => `“${label}”: ${lines.join(' ')}`)
  return [...takenBefore, ...asked, ...unasked]
}

/** It has gone there, or that site has answered it: the till of many a shop is another one. */
export const isOfSite = ({ to, shownAt = to }: Sent, url: string): boolean =>
  [to, shownAt].some((one) => isSameSite(one, hostOf(url)))

/** The page that was seen last is of no site that has got something. */
export function hasGoneElsewhere(task: BrowserTask): boolean {
  const { finalSnapUrl21: url = '' } = task
  const left = sentBy(task)
  return url !== '' && left.length > 0 && !left.some((one) => isOfSite(one, url))
}

/** Whoever has gone on to an address of another site reads of something else there, however much that has confirmed. */
export function hasLeftSite(sent: Sent, run: Run, { url }: Snapshot): boolean {
  const isSince = ({ kind }: Performed, at: number) => kind === 'navigate' && countDeeds(run, at) > (sent.deeds ?? 0)
  return !isOfSite(sent, url) && run.performed.some(isSince)
}

export const isSameSite = (one: string, other: string) =>
  `.${one}`.endsWith(`.${other}`) || `.${other}`.endsWith(`.${one}`)

/** It has brought another page of the site, or the same one anew, and not only other words on it. */
export const hasLedOn = ({ from, url, isLink }: Came): boolean => isLink === true || placeOf(from) !== placeOf(url)
/** Else what its page shows is true of this browser alone. */
export const hasGoneOut = (press: Came): boolean => hasLedOn(press) || press.sentAs !== undefined
export const placeOf = (url: string) => url.replace(/#.*/, '')

/** Whether a press would send the same as `one` has. What was typed for something else since, as to sign in anew, still stands in its question. */
export function isOnceMore(
  one: Pick<Sent, 'label' | 'question'>,
  { label, question }: Pick<Sent, 'label' | 'question'>,
  sent: readonly Pick<Sent, 'label' | 'question'>[] = [],
): boolean {
  const own = rowsOf(one.question)
  const others = sent.filter((other) => other.label !== label).flatMap((other) => rowsOf(other.question))
  const rows = rowsOf(question)
  const isOwn = (row: string) => own.includes(row)
  return one.label === label && rows.some(isOwn) && rows.every((row) => isOwn(row) || others.includes(row))
}
