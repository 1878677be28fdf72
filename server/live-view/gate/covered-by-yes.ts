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

/** A page may send one order in several ways, or tell its shop that it is paid. For which of that does the yes hold that the user has said last? */

/** What a page wants, as the user would be asked about it. */
export interface Wish {
  request: Sending
  content: string
  told: Told
  asked: Asked
  /** Of the page where it was pressed. */
  headings: readonly string[]
  isCount?: true
  /** Somebody has read all of it before. */
  isKnown?: true
  /** More comes of that press, and nobody has read which of it is the order. */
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
}

interface Past {
  departures: Pick<Departures, 'hasDeeds'>
  hands: Pick<Hands, 'wasAt'>
}

/**
 * The latest yes holds for this too, once for each kind of thing that is said. “more”: somebody has to read what goes along, as where one address
 * serves for everything, and is told that all is done.
 */
export function coveredBy(
  latestYes: Yes | null,
  { request, content, told, asked, headings, isCount, isKnown, isOneOfMany }: Wish,
  { departures, hands }: Past,
): 'all' | 'more' | null {
  const way = wayFor(request, content)
  if (isCount && latestYes?.pressedAt === told.pressedAt) return 'all'
  if (latestYes?.pressedAt !== told.pressedAt) return null
  if (latestYes.ways.includes(way)) return isNextOfList(request, latestYes) ? 'more' : null
  const isThereAgain = latestYes.ways.some((one) => one.startsWith(`${wayOf(content)}\n`))
  const { values } = latestYes
  // “with: C9” may be a second thing, and tells nobody which. Many a form is sent whole, once to be summed up and once to be ordered.
  if (isThereAgain && request.values.some(([, value]) => /\p{Nd}/u.test(value) && !values.has(value))) return null
  // Many a site counts the click before it books.
  const isWithIt = latestYes.isShown || latestYes.others.includes(request)
  const isSame = latestYes.question === told.question || (isWithIt && isOfPress(latestYes.asked, asked, headings))
  const isPaid = completes(latestYes.asked, asked) || (hands.wasAt(asked.to) && bringsBack(latestYes.asked, asked))
  // Once an order is through, most shops fetch how it stands, at an address that is called by it in any language. And many a page tells with each press
  // that somebody is there.
  const isBeside = saysNothing(request) || (departures.hasDeeds() && mayBeItsState(request, latestYes))
  if (!isSame && !isPaid) return isBeside ? 'more' : null
  latestYes.ways.push(way)
  const isRead = isPaid || isPress(request) || latestYes.others.includes(request)
  // Of what is only fetched, its address may say all there is to say.
  const saysAll = () => !saysMore(request, latestYes.question) && !(latestYes.isShown && saysNumber(request, latestYes))
  const isToldAll = isKnown === true || (request.method !== 'GET' && !isOneOfMany && saysAll())
  return !isThereAgain && (isRead || isToldAll) ? 'all' : 'more'
}

/**
 * Many a shop sends each dish of a basket by itself. The next one says nothing but what stands in the question, and names something there that hasn't been
 * sent yet: the soup goes out once.
 */
function isNextOfList({ method, values }: Sending, yes: Yes): boolean {
  const news = values.filter(
    ([, value]) => isWordOrNumber.test(value) && !yes.values.has(value) && !isMoment(value) && !isKey(value),
  )
  // Many a site calls Eva Brandt “brandt”.
  const said = yes.asked.lines.join('\n').toLowerCase()
  const names = news.map(([, value]) => value.toLowerCase())
  const isNext = method !== 'GET' && names.some((name) => isWord.test(name)) && notIn(said, names).length === 0
  if (isNext) yes.values = new Set([...yes.values, ...news.map(([, value]) => value)])
  return isNext
}
const isWordOrNumber = /[\p{L}\p{N}]/u

/** But for where it goes, when, and what is empty, as a draft is once it was posted. */
export const saysNothing = (it: Sending): boolean =>
  !isPress(it) &&
  it.method !== 'GET' &&
  whatIsSent(it, { text: '' })
    .slice(1)
    .every((line) => /:(?: …)?$/.test(line))

/** A long key may be that of the hour that was pressed. */
export const saysOnlyWhen = (it: Sending): boolean =>
  saysNothing(it) &&
  it.values.length > 0 &&
  it.values.every(([, value]) => isMoment(value)) &&
  !/\d/.test(new URL(it.url).pathname)

/** Who has agreed to a press before it was made knows nothing of what goes along: “tariff: 3”. */
function saysNumber({ values }: Sending, { question }: Yes): boolean {
  // A line with many numbers only lists them: “1 basic, 2 silver, 3 gold”.
  const lines = question.split('\n').filter((line) => (line.match(/\d+/g)?.length ?? 0) < 3)
  const isTold = (number: string) =>
    number.length > 4 ? letters(question).includes(number) : isIn(lines.join('\n'), number)
  return values.some(([, value]) => /^\d{1,12}$/.test(value) && Number(value) > 1 && !isMoment(value) && !isTold(value))
}

export const wayFor = (it: Sending, content: string) => `${wayOf(content)}\n${kindOf(it)}`

/** It is only to be made (`foresee`). */
export const isPress = ({ method }: Sending) => method === aPress
const isSameSite = (one: string, other: string) => siteOf(`https://${one}`) === siteOf(`https://${other}`)

/**
 * In most shops the payment stands in the frame of a provider. Once that has the money, the shop itself sends the order: whoever says no
 * then has paid for nothing. It names nothing that the question about the payment hasn't named.
 */
function completes(paid: Asked, { label, lines, to, from }: Asked): boolean {
  const isOwn = from === '' || isSameSite(to, from)
  // The frame may stand at "pay.shop.example", too.
  const isPaidElsewhere = paid.from !== '' && paid.to !== to
  return isOwn && isPaidElsewhere && paid.label === label && lines.every((line) => paid.lines.includes(line))
}
/** Or it stands at a site of its own, which then sends them back to the shop, and that tells it. */
const bringsBack = (paid: Asked, { label, lines, to, from }: Asked): boolean =>
  paid.to === from && to !== from && paid.label === label && lines.every((line) => paid.lines.includes(line))
/** The user has said yes to what the press does, whatever that sends, as long as nothing is in it that they weren't told. */
function isOfPress(agreed: Asked, { to, from, does, lines }: Asked, headings: readonly string[]): boolean {
  const said = agreed.lines.join('\n')
  const isHeading = (line: string) => headings.includes(line) && !speaksOfDeed(line)
  // What isn't ticked adds nothing, unless it was so when they agreed. And a site may write a number in full: "+358 40 123 4567".
  const isOff = (line: string) => line.startsWith('☐ ') && !said.includes(`☑${line.slice(1)}`)
  const isNumber = (line: string) => /^[^:]*: [+\d\s()/.-]{7,}$/.test(line) && unsaidFigures([line], said).length === 0
  // “5 €” is sent as "sum: 5". Of several sums it may be another one.
  const sums = new Set(agreed.lines.flatMap((line) => line.split(' · ').map(digitsOf)).filter(Boolean))
  const isSum = (line: string) => {
    const [, name = '', value = ''] = /^([^:]*): ([\d.,]+)$/.exec(line) ?? []
    return sums.size === 1 && isMoney([name, value]) && unsaidFigures([value], [...sums].join()).length === 0
  }
  const isSaid = (line: string) =>
    [agreed.lines.includes(line), isHeading(line), isNumber(line), isSum(line)].includes(true) ||
    notIn(said, line.split(' · ')).length === 0
  const news = lines.filter((line) => !isSaid(line) && !isOff(line))
  // "☐ Friday" may be called "eats: false" by its site.
  const isTurned = agreed.lines.some((line) => isSwitch.test(line) && line.slice(2) === agreed.label)
  const isOwnSwitch = isTurned && news.length === 1 && isSwitch.test(news[0]!) && !maySayMore(news[0]!.slice(2))
  // What was typed goes to no other site for that.
  return isSameSite(agreed.to, does === 'sends' ? to : from || to) && (news.length === 0 || isOwnSwitch)
}
const digitsOf = (line: string) => sumIn(line).replace(/[.,]00(?!\d)|\D/g, '')
const isSwitch = /^[☐☑] /
const mayBeItsState = (request: Sending, { asked }: Pick<Yes, 'asked'>): boolean =>
  request.method === 'GET' &&
  request.way === 'request' &&
  isSameSite(asked.to, new URL(request.url).host) &&
  !request.values.some(isMoney)
