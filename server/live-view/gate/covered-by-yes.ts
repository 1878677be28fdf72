import { sumIn } from '#rules/money'
import { isMoney } from '#rules/pages/costs'
import { speaksOfDeed } from '#rules/pages/deed-facts'
import { unsaidFigures } from '#rules/pages/figures'
import { isIn, notIn } from '#rules/pages/question-before-sending'
import { aPress, isMoment, kindOf, letters, type Sending } from '#rules/pages/read-request'
import { saysMore } from '#rules/pages/sent-unsaid'
import { maySayMore } from '#rules/pages/set-choices'
import { siteOf } from '#rules/pages/site-of'
import { isKey, isWord } from '#rules/pages/site-words'
import { whatIsSent } from '#rules/pages/what-is-sent'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'
import type { Hands } from '../as-whom/who-acts'
import type { Departures, Told } from './what-has-left'
import { wayOf } from './what-was-refused'

/**
 * A page may send one order in several requests, and tell its shop afterwards that it is paid. `coveredBy` says for which of them the latest yes of the user
 * holds.
 */

/** What a page wants, as the user would be asked about it. */
export interface Wish {
  request: Sending
  content: string
  told: Told
  asked: Asked
  /** Of the page where it was pressed. */
  headings: readonly string[]
  isCount?: true
  /** A model has read all of it before. */
  isKnown?: true
  /** More requests come of that press, and no model has read which of them is the order. */
  isOneOfMany?: true
}

/** What they have agreed to. */
export interface Yes extends Pick<HeldSending, 'question' | 'isShown'> {
  asked: Asked
  /** What has waited for the same answer. */
  others: readonly Sending[]
  pressedAt: number
  ways: string[]
  /** All that went along. */
  values: ReadonlySet<string>
  /** They were asked by the gate of a frame. */
  isOfFrame?: true
  /** They have paid, and what they have paid for was ordered. */
  isUsed?: true
}

interface Past {
  departures: Pick<Departures, 'hasDeeds'>
  hands: Pick<Hands, 'wasAt'>
}

/**
 * “all”: the latest yes holds for this too, once for each kind of request. “more”: it belongs to the order, but a model has to read first what goes along.
 * Null: it needs a yes of its own.
 */
export function coveredBy(
  latestYes: Yes | null,
  { request, content, told, asked, headings, isCount, isKnown, isOneOfMany }: Wish,
  { departures, hands }: Past,
): 'all' | 'more' | null {
  const way = wayFor(request, content)
  if (latestYes?.pressedAt !== told.pressedAt) return null
  // Who counts the click was read with the order. What is counted later may order a second thing.
  if (isCount) return latestYes.others.includes(request) ? 'all' : 'more'
  if (latestYes.ways.includes(way)) return isNextOfList(request, latestYes) ? 'more' : null
  const isThereAgain = latestYes.ways.some((one) => one.startsWith(`${wayOf(content)}\n`))
  const { values } = latestYes
  // Many a form is sent twice, once to be summed up and once to be ordered. But with a new value, such as “with: C9”, the second one may order something else.
  if (isThereAgain && request.values.some(([, value]) => /\p{Nd}/u.test(value) && !values.has(value))) return null
  // The yes was for the press itself, or this has waited for the same answer: many a site counts the click before it books.
  const isWithIt = latestYes.isShown || latestYes.others.includes(request)
  const isSame = latestYes.question === told.question || (isWithIt && isOfPress(latestYes.asked, asked, headings))
  const isPaid =
    isPayment(latestYes) &&
    (completes(latestYes.asked, asked) || (hands.wasAt(asked.to) && bringsBack(latestYes.asked, asked)))
  // Once an order has left, most shops fetch how it stands. And many a page tells with each press that somebody is there.
  const isBeside = saysNothing(request) || (departures.hasDeeds() && mayBeItsState(request, latestYes))
  if (!isSame && !isPaid) return isBeside ? 'more' : null
  latestYes.ways.push(way)
  const isRead = isPress(request) || latestYes.others.includes(request)
  // Who has paid gets what they have paid for, and that is one order. Its number went along with the payment.
  const isPaidFor = isPaid && !latestYes.isUsed
  if (isPaid) latestYes.isUsed = true
  const hasNumber = () => (latestYes.isShown === true || isPaid) && saysNumber(request, latestYes)
  // A request that only fetches something says all in its address, which the question may not show. So it never counts as told.
  const saysAll = () => !saysMore(request, latestYes.question) && !hasNumber()
  const isToldAll = isKnown === true || (request.method !== 'GET' && (isPaid ? isPaidFor : !isOneOfMany) && saysAll())
  return !isThereAgain && (isRead || isToldAll) ? 'all' : 'more'
}

/**
 * Many a shop sends each dish of a basket by itself. This is the next one: all that it says stood in the question, and it names something there that hasn't
 * been sent yet. So the soup isn't ordered twice.
 */
function isNextOfList({ method, values }: Sending, yes: Yes): boolean {
  const news = values.filter(
    ([, value]) => isWordOrNumber.test(value) && !yes.values.has(value) && !isMoment(value) && !isKey(value),
  )
  // A site may write “Eva Brandt” as “brandt”.
  const said = yes.asked.lines.join('\n').toLowerCase()
  const names = news.map(([, value]) => value.toLowerCase())
  const isNext = method !== 'GET' && names.some((name) => isWord.test(name)) && notIn(said, names).length === 0
  if (isNext) yes.values = new Set([...yes.values, ...news.map(([, value]) => value)])
  return isNext
}
const isWordOrNumber = /[\p{L}\p{N}]/u

/** Besides its address and the time, all that it says is empty, as a draft is once it was posted. */
export const saysNothing = (it: Sending): boolean =>
  !isPress(it) &&
  it.method !== 'GET' &&
  whatIsSent(it, { text: '' })
    .slice(1)
    .every((line) => /:(?: …)?$/.test(line))

/** Its site hears only when it was sent. A key would be more: it may stand for the hour that was pressed. */
export const saysOnlyWhen = (it: Sending): boolean =>
  saysNothing(it) &&
  it.values.length > 0 &&
  it.values.every(([, value]) => isMoment(value)) &&
  !/\d/.test(new URL(it.url).pathname)

/** It has a number that the user wasn't told, such as “tariff: 3”. That may be so where they have agreed to the press before it was made, or to a payment. */
function saysNumber({ values }: Sending, { question, values: known }: Yes): boolean {
  // A line with many numbers only lists them: “1 basic, 2 silver, 3 gold”.
  const lines = question.split('\n').filter((line) => (line.match(/\d+/g)?.length ?? 0) < 3)
  const isTold = (number: string) =>
    number.length > 4 ? letters(question).includes(number) : isIn(lines.join('\n'), number)
  return values.some(
    ([, value]) =>
      /^\d{1,12}$/.test(value) && Number(value) > 1 && !isMoment(value) && !known.has(value) && !isTold(value),
  )
}

export const wayFor = (it: Sending, content: string) => `${wayOf(content)}\n${kindOf(it)}`

/** This is no request, but a press that is about to be made (`foresee`). */
export const isPress = ({ method }: Sending) => method === aPress
const isSameSite = (one: string, other: string) => siteOf(`https://${one}`) === siteOf(`https://${other}`)

/** Whoever lets another site have their name has paid it nothing. But the frame of a till may only say “Zapłać”, and its shop how much. */
const isPayment = ({ isOfFrame, question, asked }: Yes) =>
  (isOfFrame === true && asked.does !== 'sends') || sumIn(question) !== '' || speaksOfDeed(asked.label)

/**
 * In most shops one pays in the frame of a provider. Once that has the money, the shop itself sends the order. If the user were asked again and said no, they
 * would have paid for nothing. So the yes to the payment holds for the order too, if it names nothing that the question hasn't named.
 */
function completes(paid: Asked, { label, lines, to, from }: Asked): boolean {
  const isOwn = from === '' || isSameSite(to, from)
  // The frame may stand at "pay.shop.example", too.
  const isPaidElsewhere = paid.from !== '' && paid.to !== to
  return isOwn && isPaidElsewhere && paid.label === label && lines.every((line) => paid.lines.includes(line))
}
/** The same where one pays at another site, which then leads back to the shop. */
const bringsBack = (paid: Asked, { label, lines, to, from }: Asked): boolean =>
  paid.to === from && to !== from && paid.label === label && lines.every((line) => paid.lines.includes(line))
/** The user has said yes to what the press does, whatever that sends, as long as nothing is in it that they weren't told. */
function isOfPress(agreed: Asked, { to, from, does, lines }: Asked, headings: readonly string[]): boolean {
  const said = agreed.lines.join('\n')
  const isHeading = (line: string) => headings.includes(line) && !speaksOfDeed(line)
  // A box that isn't ticked adds nothing, unless it was ticked in the question.
  const isOff = (line: string) => line.startsWith('☐ ') && !said.includes(`☑${line.slice(1)}`)
  const isNumber = (line: string) => /^[^:]*: [+\d\s()/.-]{7,}$/.test(line) && unsaidFigures([line], said).length === 0
  // “5 €” may be sent as “sum: 5”. If the question had several sums, that may be another one.
  const sums = new Set(agreed.lines.flatMap((line) => line.split(' · ').map(digitsOf)).filter(Boolean))
  const isSum = (line: string) => {
    const [, name = '', value = ''] = /^([^:]*): ([\d.,]+)$/.exec(line) ?? []
    return sums.size === 1 && isMoney([name, value]) && unsaidFigures([value], [...sums].join()).length === 0
  }
  const isSaid = (line: string) =>
    [agreed.lines.includes(line), isHeading(line), isNumber(line), isSum(line)].includes(true) ||
    notIn(said, line.split(' · ')).length === 0
  const news = lines.filter((line) => !isSaid(line) && !isOff(line))
  // The press was on a switch, which its site may call otherwise: “☐ Friday” may be sent as “eats: false”.
  const isTurned = agreed.lines.some((line) => isSwitch.test(line) && line.slice(2) === agreed.label)
  const isOwnSwitch = isTurned && news.length === 1 && isSwitch.test(news[0]!) && !maySayMore(news[0]!.slice(2))
  // All of that holds only for the same site.
  return isSameSite(agreed.to, does === 'sends' ? to : from || to) && (news.length === 0 || isOwnSwitch)
}
const digitsOf = (line: string) => sumIn(line).replace(/[.,]00(?!\d)|\D/g, '')
const isSwitch = /^[☐☑] /
const mayBeItsState = (request: Sending, { asked }: Pick<Yes, 'asked'>): boolean =>
  request.method === 'GET' &&
  request.way === 'request' &&
  isSameSite(asked.to, new URL(request.url).host) &&
  !request.values.some(isMoney)
