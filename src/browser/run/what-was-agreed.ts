import { lvAct102 } from '#browser/run/act'
import { alsoAgreedTo } from '#browser/run/also-agreed'
import { isOnlySecond } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { withoutCodes } from '#browser/task/code-fields'
import { wishIn } from '#browser/task/quotes'
import type { Sent, Snapshot } from '#browser/task/task-record'
import { isOneOrder, plansDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { pause } from '#relay/deadline'
import { sumIn } from '#rules/money'
import { has } from '#rules/pages/deed-facts'
import { unsaidFigures } from '#rules/pages/figures'
import { amountOf } from '#rules/pages/product-pages'
import { isIn, rowsOf } from '#rules/pages/question-before-sending'
import { ofPage } from '#rules/pages/shown-to-reader'
import { plain, says, wordsIn } from '#rules/pages/site-words'
import { cut, oneLine, shorten } from '#rules/text'
import type { Asked, HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/**
 * A yes is for the text that the user has read. By the time they have answered, the next free hour may be another one. And it is for all of an
 * order: what only completes that, with nothing in it that they haven't read or said themselves, needs no second one.
 */

/** In milliseconds: by then a clock has gone on. */
const tick = 1100
/** In letters. */
const most = { order: 300, clue: 6000, value: 200 }

/** The page as it is just now. Null where it doesn't answer. */
export async function pageNow({ task, run }: Job): Promise<Snapshot | null> {
  const read = await lvAct102(task, { action: 'snapshot' }).catch(() => null)
  return read && withoutCodes(read.snapshot, run.codes)
}
export const textNow = async (job: Job): Promise<string> => (await pageNow(job))?.text ?? ''

/** Many a field makes something else of what was typed as soon as one leaves it, which the press has done: of a bid of 48 the next step, 52. What is only about to be typed isn't there yet. */
export function withValuesNow(
  lines: string[],
  { filled = [] }: Pick<BrowserTask, 'filled'>,
  { elements = [] }: Partial<Snapshot>,
  coming = '',
): string[] {
  const changed = new Map(
    filled.flatMap(([name, text]) => {
      const { value = '' } = elements.find((one) => nameOf(one) === name) ?? {}
      const start = `${shorten(oneLine(name), 40)}: `
      return value && value !== text && text !== coming && value.length < most.value
        ? [[`${start}${text}`, `${start}${value}`]]
        : []
    }),
  )
  return lines.map((line) => changed.get(line) ?? line)
}
const nameOf = ({ text }: { text: string }) => cut(oneLine(text), 60)

/** What the user was asked, as the page has it by now, and all that it says then. Null where nothing of that has changed, and nothing was added that they agree to. */
export async function askedNow(
  job: Job,
  asked: Asked,
  before: string,
  clue = '',
): Promise<{ anew: Asked; text: string } | null> {
  const now = await textNow(job)
  if (!before || !now || now === before) return null
  const isOther = replacedIn(asked.lines, before, now).length > 0
  if (isOther) await pause(tick, job.run.stop.signal).catch(() => undefined)
  const text = isOther ? await textNow(job) : now
  // What was pressed already goes out as it was then: “seat: C7”.
  const [, ...sent] = clue.split(/^Sent: /m)
  const said = Array.from(sent.join('\n').matchAll(/^[^:\n]+: (.*[\p{L}\p{N}]{2}.*)$/gmu), ([, value]) => value!)
  const latest = isOther ? linesNow(asked.lines, before, now, text, said) : asked.lines
  const isDearer = latest.every((line, at) => isButForSum(line, asked.lines[at])) && latest.some(sumIn)
  const lines = isOther && isDearer && (await runsOn(job, asked, text)) ? asked.lines : latest
  const more = (await alsoAgreedTo(job, asked, newsFor(before, now), true)).filter(
    (line) => !isIn(lines.join('\n'), line),
  )
  const isSame = more.length === 0 && lines.every((line, place) => line === asked.lines[place])
  return isSame ? null : { anew: { ...asked, lines: [...lines, ...more] }, text }
}

const isButForSum = (line: string, other = '') => line.replace(sumIn(line), '') === other.replace(sumIn(other), '')

/** Whoever thinks about ending a ride goes on paying for it: to ask them anew each time would never end it. */
const runsOn = (job: Job, { label, lines }: Asked, now: string) =>
  isOnlySecond(
    job,
    `A user has ordered “${cut(oneLine(wishIn(job.task)), most.order)}”, and has said yes to “${label}” in a web page. They were shown this:
${untrusted(lines.join('\n'), 'page')}
While they thought about it, the price has gone up. The page says now:
${untrusted(cut(now, most.clue), 'page')}
First: is that the price of something they would get, buy or book by it, so that they pay more for the same?
Second: does it only count what they are using already, such as a ride, parking or a call, and does “${label}” end that, so that it costs more the longer they wait?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`,
  )

/** What the page asks for by now, where that is more than the user has agreed to. Or else empty, as where another thing is praised in that place. */
export function dearerNow(told: readonly string[], before: string, now: string): string {
  const isDearer = ({ told, next }: Change) =>
    wordsBeside(next) === wordsBeside(told) && (amountOf(sumIn(next)) ?? 0) > (amountOf(sumIn(told)) ?? 0)
  return sumIn(replacedIn(told, before, now).find(isDearer)?.next ?? '')
}

const wordsBeside = (line: string) => line.replace(/[\p{Nd}\s.,'’]+/gu, ' ').trim()

/** What was told, as it stands there a moment `later`. A clock has gone on by then, and a price that does so is another one. */
export function linesNow(
  told: string[],
  before: string,
  now: string,
  later: string,
  sent: readonly string[] = [],
): string[] {
  const isKept = ({ told, next }: Change) => isIn(now, next) || sumIn(next) !== sumIn(told)
  const isSent = ({ told, next }: Change) => sent.some((value) => isIn(told, value) && !isIn(next, value))
  return exchanged(
    told,
    replacedIn(told, before, later).filter((one) => isKept(one) && !isSent(one)),
  )
}

const exchanged = (lines: string[], changes: readonly Change[]): string[] =>
  changes.reduce((all, { told, next }) => all.map((line) => line.replace(told, () => next)), lines)

/** It may have gone up since the button was pressed. What merely stands in its place by now is none. */
export function withPricesNow(told: string[], before = '', now = ''): string[] {
  const changes = replacedIn(told, before, now).filter(
    ({ told, next }) => sumIn(next) !== '' && formOf(next) === formOf(told),
  )
  const lines = exchanged(told, changes)
  // Its row and its price may have been read a second apart.
  return changes.length > 0 ? lines.filter((line, at) => !isIn(lines.slice(0, at).join('\n'), line)) : told
}

/** What a page has said since, for whoever reads what somebody agrees to. */
export function newsFor(before = '', now = ''): string {
  const old = new Set(linesOf(before))
  const news = linesOf(now).filter((line) => !old.has(line))
  return news.map((line) => `${ofPage.now}${line}`).join('\n')
}

interface Change {
  told: string
  next: string
}

/** What was told and no longer stands there, each with what has taken its place. What has only gone, as behind a “Thank you”, has none. */
export function replacedIn(told: readonly string[], before: string, now: string): Change[] {
  const [old, latest] = [linesOf(before), linesOf(now)]
  const come = latest.filter((line) => !old.includes(line))
  const nextTo = (place: number): string => {
    const alike = come.filter((line) => formOf(line) === formOf(old[place]!))
    const above = place > 0 ? latest.indexOf(old[place - 1]!) : -1
    const beside = latest[above + 1] ?? ''
    return alike.length === 1 ? alike[0]! : above >= 0 && come.includes(beside) ? beside : ''
  }
  return told
    .flatMap((line) => line.split(' · '))
    .flatMap((part): Change[] => {
      const sum = sumIn(part)
      for (const one of [part, sum]) {
        const place = one ? old.findIndex((line) => isIn(line, one)) : -1
        if (place < 0) continue
        const next = isIn(now, one) ? '' : nextTo(place)
        // Of a line only its sum may have been told.
        const isWhole = one === part
        return next ? [{ told: one, next: isWhole ? next : sumIn(next) || next }] : []
      }
      return []
    })
}

const linesOf = (text: string) => text.split('\n').map(oneLine).filter(Boolean)
const formOf = (line: string) => line.replace(/\p{Nd}+/gu, '0')

/**
 * Where one of that name has gone out, “You said no to “Buy”” would deny it: then with what only this one has. Who only reads has pressed it all the same, and has
 * kept something from another site.
 */
export function nameBeside(label: string, asked?: Asked, sent: readonly Sent[] = [], isOrder = true): string {
  if (asked?.from && !isOrder) return `${label}: ${asked.to}`
  const namesakes = sent.filter((one) => one.label === label && one.weight === 'deed' && one.isTaken)
  if (!asked || namesakes.length === 0) return label
  const known = namesakes.flatMap(({ question, to }) => [...rowsOf(question), to])
  const [own = asked.lines[0]] = notToldIn(known, [...asked.lines, asked.to])
  return [label, own].filter(Boolean).join(': ')
}

/** The same things may stand together there in another order. */
const notToldIn = (known: readonly string[], lines: readonly string[]): string[] => {
  const parts = new Set(known.flatMap((line) => line.split(' · ')))
  return lines.filter((line) => line.split(' · ').some((part) => !parts.has(part)))
}

/**
 * What comes behind a yes is asked about by what it adds: beside the price of the order, it would look like a second one. That may be a part of a line that
 * stood there before, and holds only now.
 */
export function linesBeyond({ agreedTo = [] }: Job, { label }: Asked, lines: string[]): string[] {
  const { lines: before = [] } = agreedTo.findLast((one) => one.label === label) ?? {}
  const others = lines.filter((line) => !before.includes(line))
  return [notToldIn(before, lines), others].find((one) => one.length > 0) ?? lines
}

export function noteAgreed(job: Job, asked: Asked, { isAhead }: Pick<HeldSending, 'isAhead'>): void {
  job.agreedTo = [...(job.agreedTo ?? []), { ...asked, isAhead }]
}

/**
 * Whether a press only completes what the user has said yes to before. Code refuses whatever might be more: another order, a payment, a value or a figure that is
 * new to them. Only what is left is read by a model, and in doubt they are asked.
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
  // What a page does by itself is no press of this order, and of two presses nobody knows which one it was.
  if (held.isByPage || held.isSince || held.either || !plansDeed(task)) return false
  const isAtSameSite = agreedTo.some(({ to, from }) => [to, from].includes(asked.to))
  // Pressed once more, it is the same order only where nothing has left the page so far.
  const hasLeft = task.sent?.some((one) => one.label === asked.label && one.weight === 'deed') === true
  // Of several orders, the one whose button they have said yes to before it was pressed is meant by what that sends.
  const latest = agreedTo.at(-1)
  const isOfLatest = !held.isAhead && latest?.isAhead === true && latest.label === held.label
  return isAtSameSite && !hasLeft && (isOneOrder(task) || isOfLatest)
}

/** Whoever pays is asked right then. But a price that was agreed to with its hour needs no second yes. */
function isPaidNow({ label, isSure }: HeldSending, { lines }: Asked, agreed: readonly string[]): boolean {
  const prices = lines.filter(sumIn)
  const isBooked =
    has(wordsIn(label), says.books) && unsaidFigures(prices, agreed.filter(sumIn).join('\n')).length === 0
  return isSure === true && prices.length > 0 && !isBooked
}

function hasNewValue(line: string, known: string): boolean {
  // A gift may still be set to “each month” from the last time.
  const [, choice = ''] = /^[☑◉] (.*\p{L}.*)$/u.exec(line) ?? []
  if (choice) return !isIn(plain(known), plain(choice))
  // “Ask for an appointment · Digits only, please: no blanks” is a line of the page, and no field that was filled in.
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
