import { isOnlySecond } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { wishIn } from '#browser/task/quotes'
import type { Sent } from '#browser/task/task-record'
import { isOneOrder, plansDeed } from '#browser/task/what-was-sent'
import { sumIn } from '#rules/money'
import { has } from '#rules/pages/deed-facts'
import { unsaidFigures } from '#rules/pages/figures'
import { isIn, rowsOf } from '#rules/pages/question-before-sending'
import { plain, says, wordsIn } from '#rules/pages/site-words'
import { cut, oneLine } from '#rules/text'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/**
 * A yes is for all of an order. What only completes that order, with nothing in it that the user hasn't read or said themselves, needs no second one
 * (`isPartOfYes`).
 */

/** In letters. */
const most = { order: 300, clue: 6000 }

export function noteAgreed(job: Job, asked: Asked, { isAhead }: Pick<HeldSending, 'isAhead'>): void {
  job.agreedTo = [...(job.agreedTo ?? []), { ...asked, isAhead }]
}

/**
 * Whether a press only completes the order that the user has said yes to. Then they aren't asked again. Whatever might be more is no part of it: another order,
 * a payment, a value or a figure that is new to them. Only then a model reads the rest, and in doubt they are asked.
 */
export async function isPartOfYes(
  job: Job,
  held: HeldSending,
  asked: Asked,
  besides: readonly string[],
): Promise<boolean> {
  if (!isOfAgreedOrder(job, held, asked)) return false
  const agreed = (job.agreedTo ?? []).flatMap((one) => [one.label, ...one.lines])
  if (isPaidNow(held, asked, agreed) || besides.some((line) => !isIn(agreed.join('\n'), line))) return false
  const known = [...agreed, wishIn(job.task)].join('\n')
  if (asked.lines.some((line) => hasNewValue(line, known)) || unsaidFigures(asked.lines, known).length > 0) return false
  return isOnlySecond(job, doesMore(job, held, asked, agreed))
}

function isOfAgreedOrder({ agreedTo = [], task }: Job, held: HeldSending, asked: Asked): boolean {
  // The page sends it by itself, or nobody knows which of two presses has begun it.
  if (held.isByPage || held.isSince || held.either || !plansDeed(task)) return false
  const isAtSameSite = agreedTo.some(({ to, from }) => [to, from].includes(asked.to))
  // If this button has sent an order already, this is a second one.
  const hasLeft = task.sent?.some((one) => one.label === asked.label && one.weight === 'deed') === true
  // With several orders, the yes to a button that wasn't pressed yet holds for what this very button sends.
  const latest = agreedTo.at(-1)
  const isOfLatest = !held.isAhead && latest?.isAhead === true && latest.label === held.label
  return isAtSameSite && !hasLeft && (isOneOrder(task) || isOfLatest)
}

/** The user is always asked when they pay. But a price that they have agreed to together with an hour needs no second yes when that is booked. */
function isPaidNow({ label, isSure }: HeldSending, { lines }: Asked, agreed: readonly string[]): boolean {
  const prices = lines.filter(sumIn)
  const isBooked =
    has(wordsIn(label), says.books) && unsaidFigures(prices, agreed.filter(sumIn).join('\n')).length === 0
  return isSure === true && prices.length > 0 && !isBooked
}

function hasNewValue(line: string, known: string): boolean {
  // A choice that the page has set, or that is left from the last time: a gift may still be set to “each month”.
  const [, choice = ''] = /^[☑◉] (.*\p{L}.*)$/u.exec(line) ?? []
  if (choice) return !isIn(plain(known), plain(choice))
  // A field and its value. With “·” before the colon it is a line of the page: “Ask for an appointment · Digits only, please: no blanks”.
  const [, value = ''] = /^[^:·]{1,60}: (.*\p{L}.*)$/u.exec(line) ?? []
  return value !== '' && !isIn(plain(known), plain(value))
}

const doesMore = ({ task }: Job, { label, clue = '' }: HeldSending, { lines }: Asked, agreed: readonly string[]) =>
  `A user has ordered this in a web page: “${cut(oneLine(wishIn(task)), most.order)}”. They were shown this, and have said yes to it:
${untrusted(agreed.join('\n'), 'page')}
Now “${cut(oneLine(label), 60)}” is to be done there, with this:
${untrusted([...lines, cut(clue, most.clue)].join('\n'), 'page')}
First: does that do anything that is no part of their order, on other terms than they were shown, or for a second time?
Second: does it only complete that very order, which isn’t done yet, with nothing in it that they haven’t been shown or said themselves?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`

/**
 * How the report names something that the user has refused. If another “Buy” has gone out before, “You said no to “Buy”” would be wrong, so the name takes
 * along what only this one has. Where a task only reads, the press was made, and only another site (`to`) has heard nothing of it.
 */
export function nameBeside(label: string, asked?: Asked, sent: readonly Sent[] = [], isOrder = true): string {
  if (asked?.from && !isOrder) return `${label}: ${asked.to}`
  const namesakes = sent.filter((one) => one.label === label && one.weight === 'deed' && one.isTaken)
  if (!asked || namesakes.length === 0) return label
  const known = namesakes.flatMap(({ question, to }) => [...rowsOf(question), to])
  const news = notToldIn(known, [...asked.lines, asked.to])
  // A new price says best what it was: beside that, “☑ closed” is a mere word of the request. What was paid already may stand in the thanks of the page.
  const paid = [label, ...known].filter(sumIn).join('\n')
  const own = news.find((line) => unsaidFigures([sumIn(line)], paid).length > 0) ?? news[0] ?? asked.lines[0]
  return [label, own].filter(Boolean).join(': ')
}

/** The lines with something new in them. The parts of a line may stand there in another order. */
const notToldIn = (known: readonly string[], lines: readonly string[]): string[] => {
  const parts = new Set(known.flatMap((line) => line.split(' · ')))
  return lines.filter((line) => line.split(' · ').some((part) => !parts.has(part)))
}

/**
 * Something more comes behind a yes. The question about it tells only what it adds: with the price of the order once more, it would look like a second order.
 * Where nothing in it is new, it tells the lines that were put together in another way.
 */
export function linesBeyond({ agreedTo = [] }: Job, { label }: Asked, lines: string[]): string[] {
  const { lines: before = [] } = agreedTo.findLast((one) => one.label === label) ?? {}
  const others = lines.filter((line) => !before.includes(line))
  return [notToldIn(before, lines), others].find((one) => one.length > 0) ?? lines
}
