import { type BrowserSays, browserSays, quotes } from '#browser/says'
import { sentencesIn, standsIn } from '#browser/task/borne-out'
import { reasonIn, taskLine } from '#browser/task/line-words'
import { wishIn } from '#browser/task/quotes'
import type { BrowserTask, Came, Sent } from '#browser/task/task-record'
import { orderedIn, withoutThanks } from '#browser/task/what-was-ordered'
import { isEndOf } from '#browser/task/what-was-seen'
import {
  hasAnswered,
  hasGoneElsewhere,
  hasGoneOut,
  hasLedOn,
  isLeftOver,
  isMereWay,
  isOfSite,
  isOneOrder,
  isTaken,
  isWay,
  saidTo,
  sentBy,
  toldOf,
  wantsDeed,
} from '#browser/task/what-was-sent'
import { momentOf } from '#core/when'
import { literal, withoutStrokes } from '#rules/language/literal'
import { sumIn } from '#rules/money'
import { agreedPrice, dearerIn } from '#rules/pages/agreed-price'
import { lvHost102 } from '#rules/pages/browser-address'
import { withMonths } from '#rules/pages/date-order'
import { lvScrub14 } from '#rules/pages/engine-names'
import { isIn, rowsOf } from '#rules/pages/question-before-sending'
import { isKnownWith } from '#rules/pages/site-of'
import { oneLine } from '#rules/text'

/**
 * What the chat is told at the end of a task: first what nobody wanted, then what was wanted, an answer or what a site has said
 * to an order, and then what is to be known of it. Where a site may have taken something, nobody is asked to try again.
 */
export const replyOf = (task: BrowserTask): string =>
  withMonths([begunBy(task), outcomeOf(task)].filter(Boolean).join('\n\n'), task.dateOrder, browserSays(task).tongue)

function outcomeOf(task: BrowserTask): string {
  const { status, instruction = '', doubtful = [] } = task
  const words = browserSays(task)
  const isDeed = wantsDeed(task)
  const told = whatHasCome(task, words)
  const { done, came, before, answer, hasSlip } = told
  if (status === 'completed' && done.length === 0) return pageOpened(task, words)
  const isOver = status === 'failed' || done.length === 0
  const why = status === 'completed' ? '' : reasonOf(task, words, done.length === 0)
  const isUnsent = isDeed && sentBy(task).length === 0 && !before
  const isUnconfirmed = status === 'partly' && isDeed && !why
  // “Please look there” means the site of the order, so what was read elsewhere since comes behind it.
  const apart = isUnconfirmed && hasGoneElsewhere(task) ? answer || told.shown : ''
  return [
    ...done.filter((one) => one !== apart),
    isOver && [words('report.failed', { wish: instruction }), why].filter(Boolean).join(' '),
    isUnsent && came.length === 0 && unsentIn(task, words),
    isUnconfirmed && unconfirmedIn(task, isUnsent && !came.some(hasLedOn), words),
    apart,
    !isOver &&
      status === 'partly' &&
      !isUnconfirmed &&
      words('report.partly', { why: why || words('report.unfinished') }),
    doubtful.length > 0 && words('report.doubtful', { figures: doubtful.join(', ') }),
    task.isGuest && words('report.guest'),
    status === 'completed' ? refusedIn(task, words) : takenBeforeIn(task, words),
    givenIn(task, words),
    task.othersWaiting,
    isOver && mayTryAgain(task, told) && nextStep(task, words),
    answer && !isDeed && !hasSlip && sourceOf(task),
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** Nothing was to be done but to open a page. A file that was saved has a message of its own. */
const pageOpened = (task: BrowserTask, words: BrowserSays): string =>
  task.downloads76?.length
    ? taskLine(task, 'Done')
    : words('report.opened', { wish: task.instruction ?? '', address: literal(addressOf(task)) })

/** Empty where another sentence has said so already: that the order hangs on something, or that its site hasn't answered. */
function unconfirmedIn(task: BrowserTask, isUnseen: boolean, words: BrowserSays): string {
  const last = sentBy(task).at(-1)
  const isToldAlready = last?.hasCatch || (last?.isTaken === false && !last.status)
  return isToldAlready ? '' : words(isUnseen ? 'report.unseen' : 'report.unconfirmed')
}

/** Who has said no to an order may believe that its site knows nothing of them. */
function givenIn(task: BrowserTask, words: BrowserSays): string {
  if (!wantsDeed(task)) return ''
  const orders = (task.sent ?? []).filter(({ weight, isTaken }) => weight === 'deed' && isTaken)
  const given = (task.given ?? []).filter((one) => !orders.some((order) => isOfSite(order, `https://${one.to}/`)))
  return Array.from(new Set(given.map(({ to }) => to)), (to) => {
    const own = new Set(given.flatMap((one) => (one.to === to ? one.text : [])))
    return words('report.given', { to, words: quotes([...own], words).join(', ') })
  }).join(' ')
}

function takenBeforeIn({ takenBefore = [] }: BrowserTask, words: BrowserSays): string {
  const what = takenBefore.map((one) => namedIn(one, words)).join(', ')
  return what && words('report.before', { what })
}

/** Only where nothing can have been done yet: who tries again might order twice. */
function mayTryAgain(task: BrowserTask, { came, before }: WhatHasCome): boolean {
  const isDeed = wantsDeed(task)
  const hasLeft = sentBy(task).some((one) => one.isTaken || !one.status)
  const hasDone = came.some((one) => isDeed || one.hasDone)
  // The site has heard more than anybody knows of, and the user has refused none of it.
  const mayBeDone = isDeed && task.hasSaidMore && !task.declined?.length
  return !hasLeft && !hasDone && !mayBeDone && !before && !task.begun && !task.takenBefore?.length
}

interface WhatHasCome {
  /** Each as it is told, in its order. */
  done: string[]
  came: Came[]
  /** It was done before this task. */
  before: string
  answer: string
  /** What the planner has pointed to, in the words of the pages. */
  shown: string
  /** Something was done that nobody wanted. */
  hasSlip: boolean
}

function whatHasCome(task: BrowserTask, words: BrowserSays): WhatHasCome {
  const { answer: said = '', doneBefore } = task
  const isDeed = wantsDeed(task)
  const before = doneBefore && sentBy(task).length === 0 ? doneAlready(doneBefore, task, words) : ''
  const all = before ? [] : cameOf(task)
  // What a page shows in this browser alone answers nothing. Where it says that something was done, what it has only fetched may have done it.
  const came = all.filter((one) => isDeed || hasGoneOut(one) || task.hasSaidMore || one.hasDone)
  const ofKind = (...kinds: Kind[]) => came.filter((one) => kinds.includes(kindOf(one, task)))
  const lines = said && !task.isCut ? [] : linesToTell(task, ofKind('worked', 'unsure'))
  const shown = foundIn(lines, task, words)
  // What is left of an answer may be half of such a line.
  const isHalf = lines.some((line) => line.includes(said))
  const orders = ordersToTell(task, came, Boolean((!isHalf && said) || shown))
  const sent = orders.map((one) => sendingOf(one, task, words, orders))
  const isToldBefore = isDeed && orders.some((one) => saidTo(one).includes(said))
  const answer = isHalf || isToldBefore ? '' : said
  const tell = (kind: Kind) => ofKind(kind).map((one) => cameAs(one, kind, task, words))
  const told = isDeed
    ? [before, ...sent, ...tell('worked'), ...tell('unsure'), answer || shown]
    : [...tell('slip'), answer, shown, ...tell('unsure'), ...tell('way'), ...sent]
  const hasSlip = ofKind('slip').length > 0
  // Who has bought two tickets hears of both, though their site has said the same.
  const isFirst = (line: string, at: number) => sent.includes(line) || told.indexOf(line) === at
  return { done: told.filter((line, at) => line && isFirst(line, at)), came, before, answer, shown, hasSlip }
}

/** What was only the way to an answer is no news, and neither is a link that led to the next press. */
function ordersToTell(task: BrowserTask, came: readonly Came[], isAnswered: boolean): Sent[] {
  const isDeed = wantsDeed(task)
  const isSlip = ({ deeds }: Sent) => !isDeed && came.some((press) => press.deeds === deeds)
  const isOfAnswer = (one: Sent) => !isDeed && isAnswered && (isWay(one) || hasAnswered(one.shows, task))
  return sentBy(task).filter(
    (one, place, all) => !isSlip(one) && !isOfAnswer(one) && !isStep(one, all.slice(place + 1), task),
  )
}

/** A draft that was saved before the order is no second one. Of several orders, only what has led to the next press is a step. */
function isStep(one: Sent, later: readonly Sent[], task: BrowserTask): boolean {
  // What has only led to an order that the user has said no to is none of it.
  const isWayToNo = (one.weight === 'look' && one.outcome !== 'done') || (one.hasLedToNo && task.status !== 'completed')
  if (isWayToNo && wantsDeed(task) && task.declined?.length) return true
  if (isLeftOver(one, task)) return false
  const isSilent = one.isTaken && saidTo(one).length === 0
  const mayBe = one.isLink ? later.length > 0 : isSilent && later.some(({ to, isTaken }) => isTaken && to === one.to)
  return mayBe && (isOneOrder(task) || one.hasLedOn === true)
}

/** What has come of merely going in as the user. */
function begunBy(task: BrowserTask): string {
  const words = browserSays(task)
  const lines = task.begun?.map(({ to, says }) => words('report.begun', { to, words: quoted(says, words) })) ?? []
  return lines.join('\n\n')
}

/** The user hasn't let out what would have done it, or nobody knows of anything that would. */
function unsentIn(
  { host = '', mcMode19, hasSaidMore, given, sent = [], declined = [] }: BrowserTask,
  words: BrowserSays,
): string {
  if (!mcMode19 && !hasSaidMore && !given && sent.length === 0) return words('report.nothingSent', { to: host })
  return mcMode19 || declined.length === 0 ? words('report.unseen') : ''
}

/**
 * What a task that was stopped leaves behind. What has gone out after a yes isn't taken back by that, and nobody has read yet what its
 * links have done. What only asks and what only leads to a place of the site is none of it.
 */
export function leftBy(stopped: BrowserTask): string {
  const task = { ...stopped, status: 'cancelled' as const }
  const words = browserSays(task)
  const orders = sentBy(task).filter(({ weight, isTaken, status }) => weight === 'deed' && (isTaken || !status))
  const isOpen = (one: Came) => hasGoneOut(one) && !one.isPlace && !one.sentAs
  const tell = (one: Came) =>
    (one.hasDone ? (['slip'] as const) : (['way', 'unsure'] as const))
      .map((kind) => cameAs(one, kind, task, words))
      .join(' ')
  return [
    begunBy(task),
    ...orders.map((one) => sendingOf(one, task, words, orders)),
    ...toldOf(task).filter(isOpen).map(tell),
    givenIn(task, words),
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** What its pages tell of presses that have sent nothing to speak of. Where an order has left, or the answer quotes them, that says enough. */
function cameOf(task: BrowserTask): Came[] {
  const told = toldOf(task)
  // Who has said no to the order has seen what stands there, and no mere place of the site has carried it out.
  const isIdle = (one: Came) => one.hasDone === false || (one.hasDone === undefined && one.isPlace)
  // Nor has anything where there was no need for it.
  const isOpen = (one: Came) =>
    sentBy(task).length === 0 && !task.isConfirmed && !(isIdle(one) && task.declined?.length)
  if (wantsDeed(task)) return told.filter((one) => one.hasDone || (one === told.at(-1) && isOpen(one)))
  // What the user has said yes to on the way to the answer is no news either.
  return told.filter((one) => !hasAnswered(one.lines, task) || (one.hasDone && one.sentAs !== 'deed'))
}

type Kind = 'slip' | 'way' | 'worked' | 'unsure'

function kindOf(one: Came, task: BrowserTask): Kind {
  if (!one.hasDone) return 'unsure'
  if (wantsDeed(task)) return 'worked'
  return isMereWay(one, task) && !one.begun?.length ? 'way' : 'slip'
}

function cameAs({ label, from, url, lines, begun }: Came, kind: Kind, task: BrowserTask, words: BrowserSays): string {
  const said = (begun?.length ? begun : lines).slice(0, mostLines)
  const host = lvHost102(url)
  const what = label && words('report.quote', { words: literal(label) })
  if (kind === 'way') return words('report.way', { what })
  if (kind === 'unsure' || kind === 'worked') return saidBy(host, said, task, words)
  const to = sayerOf(said[0] ?? '', host, task)
  return words('report.slip', { to, words: quoted(said, words), what, where: linkTo(from) })
}
const mostLines = 3

function doneAlready(
  { at, to, says }: NonNullable<BrowserTask['doneBefore']>,
  task: BrowserTask,
  words: BrowserSays,
): string {
  const line = words('report.doneBefore', { to, when: momentOf(at, task) })
  return says.length > 0 ? `${line} ${words('report.says', { words: quoted(says, words) })}` : line
}

/** What a page shows in a frame of another site, that one says. */
const sayerOf = (line: string, host: string, { framed = [] }: BrowserTask) =>
  framed.findLast(({ text }) => `\n${text}`.includes(`\n${line}`))?.host ?? host

/** Each site has said its own: the price of one shop is no word of the next. */
function foundIn(lines: readonly string[], task: BrowserTask, words: BrowserSays): string {
  const { finalSnapUrl21: url = '', host = '', finds = [] } = task
  const here = lvHost102(url) || host
  const sitesOf = (line: string) => {
    const sites = finds.flatMap(({ text, site }) => (text === line ? [site] : []))
    return sites.length > 0 ? sites.map((site) => (site && !isKnownWith(site, url) ? site : here)) : [here]
  }
  return Array.from(new Set(lines.flatMap(sitesOf)), (site) => {
    const own = lines.filter((line) => sitesOf(line).includes(site))
    return saidBy(site, own, task, words)
  }).join(' ')
}

/** Behind “Sent to …”, which has named a site already, “It says” is enough. */
function saidBy(host: string, lines: readonly string[], task: BrowserTask, words: BrowserSays, named = ''): string {
  const sayers = new Map<string, string[]>()
  for (const line of lines) {
    const sayer = sayerOf(line, host, task)
    sayers.set(sayer, [...(sayers.get(sayer) ?? []), line])
  }
  return Array.from(sayers, ([sayer, said], place) => {
    const what = { words: quoted(said, words) }
    return place === 0 && sayer === named
      ? words('report.says', what)
      : words('report.pageSays', { to: sayer, ...what })
  }).join(' ')
}

export const quoted = (lines: readonly string[], says: BrowserSays): string => quotes(lines, says).join(' ')

/** Among others a press has its name: what was sent before was told with that, and of a step it says what was done. */
function sendingOf(one: Sent, task: BrowserTask, words: BrowserSays, all: readonly Sent[] = [one]): string {
  const before = all.slice(0, all.indexOf(one))
  const { to, weight, status, isTaken, isLink, shownAt = to } = one
  const lines = withoutThanks(saidTo(one))
  const known = [...lines, ...before.flatMap(({ question }) => rowsOf(question))]
  const own = isTaken && wantsDeed(task) ? orderedIn(one, known, wishIn(task)) : ''
  const isStep = isLeftOver(one, task) && one !== all.at(-1)
  const isNamed = isStep || (isTaken && before.length > 0 && !own)
  const ordered = [isNamed && one.label, own].filter(Boolean).join(' · ')
  const { unsaid, note } = isTaken ? priceOf(one, lines, ordered, task, words) : { unsaid: '', note: '' }
  // “You pay there” stands in “Total: 96 €, you pay there”, too.
  const others = ordered.split(' · ').filter((part) => !isIn(unsaid, part))
  const what = ordered && [...others, unsaid].filter(Boolean).join(' · ')
  const price = note || (unsaid && !what ? words('report.price', { words: quoted([unsaid], words) }) : '')
  // Of an order to which its page says nothing, it is all that is known that it has left.
  const isShown = isLink && (lines.length > 0 || !wantsDeed(task))
  if ((isShown || weight === 'look') && isTaken)
    return lines.length > 0 ? [saidBy(shownAt, lines, task, words), price].filter(Boolean).join(' ') : ''
  // Its server may have failed on the way, and its page says what has become of the order.
  const isOpen = !isTaken && !status && lines.length > 0
  const outcome =
    isTaken || isOpen
      ? words('report.sent', { to, what: what && quoted([what], words) })
      : status
        ? words('report.refused', { to })
        : words('report.silent', { to })
  return [outcome, saidBy(shownAt, lines, task, words, to), price, isOpen && words('report.unconfirmed')]
    .filter(Boolean)
    .join(' ')
}

/** Where the site has named none of it in the end, or more. */
function priceOf(
  { question, label }: Sent,
  lines: readonly string[],
  ordered: string,
  task: BrowserTask,
  words: BrowserSays,
): { unsaid: string; note: string } {
  const price = agreedPrice(question, label, wishIn(task))
  const more = dearerIn(lines, price)
  if (more)
    return {
      unsaid: '',
      note: words('report.dearer', { words: quoted([price], words), more: quoted([more], words) }),
    }
  const isNamed = [...lines, ordered].some((line) => sumIn(line) && price.includes(sumIn(line)))
  return { unsaid: isNamed ? '' : price, note: '' }
}

/** Where no answer of the planner's holds, there are still the words that it has pointed to. */
function linesToTell(task: BrowserTask, came: Came[]): string[] {
  const { found14 = [], answer = '', instruction = '', sent = [], doneBefore, declined = [] } = task
  const told = wantsDeed(task) ? sent.flatMap(({ shows = [], says }) => [...shows, says]) : []
  const said = [...told, ...came.flatMap(({ lines }) => lines.slice(0, mostLines)), ...(doneBefore?.says ?? [])].join(
    '\n',
  )
  // Half a line may stand there, and the answer be in the other half.
  const isTold = (line: string) =>
    said.includes(line) ||
    told.some((one) => one.length > 10 && isEndOf(line, one)) ||
    (answer !== '' && sentencesIn(line).every((one) => standsIn(one, `${answer}\n${instruction}`)))
  // "Atlas: until 13 January · Prolong": what was refused is no word about it.
  const withoutRefused = (line: string) =>
    declined.reduce(
      (left, label) => (left.endsWith(` ${label}`) ? left.slice(0, -label.length).replace(/[\s|·•/]+$/, '') : left),
      line,
    )
  const lines = found14.filter((line) => !isTold(line)).map(withoutRefused)
  return [...new Set(lines)].slice(-7)
}

/** “Order”, of the question about it, or else the first of what it lists. */
const namedIn = (question: string, says: BrowserSays) =>
  says('report.quote', {
    words: literal(withoutStrokes((/^“([^”]+)”/.exec(question) ?? /\n- (.+)/.exec(question))?.[1] ?? question)),
  })

const troubles = /couldn|failed|stuck|not answering|busy|stopped unexpectedly/i
/** What the page said is no reason of ours. */
const ofPage = /^(?:Found: |✓ )/

function reasonOf(task: BrowserTask, words: BrowserSays, isAll: boolean): string {
  const { declined = [], stayed, invalidCompletionReason14: known = '', failReason, lines = [] } = task
  const kept =
    stayed && !isTaken(task) ? words('report.stayed', { what: words('report.quote', { words: literal(stayed) }) }) : ''
  const others = kept ? declined.filter((label) => label !== stayed) : declined
  if (kept || declined.length > 0) return [refusedIn({ ...task, declined: others }, words), kept].join(' ').trim()
  // The planner gives its reason in the user's language.
  if (known) return literal(taskLine(task, oneLine(known))).replace(/([^.!?。！？])$/, '$1.')
  const line =
    isAll && failReason !== 'not verified' && lines.findLast((one) => troubles.test(one) && !ofPage.test(one))
  return line ? reasonIn(task, lvScrub14(oneLine(line))) : ''
}

/** Whatever an answer may claim beside it. */
function refusedIn({ declined = [], risen, sent = [] }: BrowserTask, words: BrowserSays): string {
  const quoted = (label: string) => words('report.quote', { words: literal(label) })
  // The site has stumbled over it, and may have taken it all the same: they have only said no to a second time.
  const isUnclear = (name: string) =>
    sent.some(({ label, weight, status, isTaken }) => label === name && weight === 'deed' && status === 0 && !isTaken)
  const refused = [...new Set(declined)].filter((label) => label !== risen?.what && !isUnclear(label))
  return [
    refused.length > 0 && words('report.declined', { what: refused.map(quoted).join(', ') }),
    risen && words('report.risen', { what: quoted(risen.what), price: literal(risen.price) }),
  ]
    .filter(Boolean)
    .join(' ')
}

const nextSteps: [RegExp, 'again' | 'otherAddress' | 'extension' | 'tomorrow' | 'anew'][] = [
  [/^blocked$/, 'otherAddress'],
  [/^mychrome$/, 'extension'],
  [/budget spent/i, 'tomorrow'],
  [/^(?:no session|crashed)$/, 'anew'],
]

/** What the user can do after a failure. */
function nextStep({ failReason }: BrowserTask, words: BrowserSays): string {
  const [, name = 'again'] = nextSteps.find(([reason]) => reason.test(failReason ?? '')) ?? []
  return words(`report.${name}`)
}

const bare = (url: string) => url.replace(/^https?:\/\//, '').replace(/\/$/, '')
const addressOf = ({ finalSnapUrl21, url = '', host = '' }: BrowserTask) => bare(finalSnapUrl21 || url) || host

/** Where it stands, to look it up. */
const sourceOf = ({ finalSnapUrl21, url = '' }: BrowserTask) => linkTo(finalSnapUrl21 || url)

/** A bracket would end its words, as a stroke would that was cut off from its sign. */
function linkTo(url: string): string {
  const address = url.replace(/[[\]\s]/g, encodeURIComponent)
  // Round ones end the address, and that function leaves them as they are.
  const target = address.replaceAll('(', '%28').replaceAll(')', '%29')
  return /^https?:/.test(url) ? `[${literal(bare(address).slice(0, 80))}](${target})` : ''
}
