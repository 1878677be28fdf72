import { lvAct102 } from '#browser/run/act'
import { alsoAgreedTo } from '#browser/run/also-agreed'
import { isOnlySecond } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { withoutCodes } from '#browser/task/code-fields'
import { wishIn } from '#browser/task/quotes'
import type { Snapshot } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import { pause } from '#relay/deadline'
import { sumIn } from '#rules/money'
import { amountOf } from '#rules/pages/product-pages'
import { isIn } from '#rules/pages/question-before-sending'
import { setOn } from '#rules/pages/set-choices'
import { ofPage } from '#rules/pages/shown-to-reader'
import { cut, linesIn, oneLine, shorten } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/**
 * A yes is for the text that the user has read. By the time they answer, the page may say something else: a price has gone up, or the next free hour is another
 * one. Here the text of a question is compared with the page as it is now. `askedNow` says whether they have to be asked again.
 */

/** In milliseconds. A clock has gone on by then, and a price hasn't. */
const tick = 1100
/** In letters. */
const most = { order: 300, text: 6000, value: 200 }

/** The page as it is just now. Null where it doesn't answer. */
export async function pageNow({ task, run }: Job): Promise<Snapshot | null> {
  const read = await lvAct102(task, { action: 'snapshot' }).catch(() => null)
  return read && withoutCodes(read.snapshot, run.codes)
}
export const textNow = async (job: Job): Promise<string> => (await pageNow(job))?.text ?? ''

/**
 * The values of fields as they are now. Many a field changes what was typed as soon as it is left: it makes 52, the next step, of a bid of 48. `coming` is only
 * about to be typed, so the field can't have it yet.
 */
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

/**
 * What the user was asked, as it stands on the page now, with all that the page says. Null where nothing of it has changed, and the page has added nothing that
 * they would agree to as well.
 */
export async function askedNow(
  job: Job,
  asked: Asked,
  before: Pick<Snapshot, 'text' | 'elements'>,
  clue = '',
): Promise<{ anew: Asked; text: string; now: Snapshot } | null> {
  const now = await pageNow(job)
  if (!before.text || !now?.text) return null
  // What waits to leave still says what it said when it was pressed, such as “seat: C7”, whatever the page shows by now.
  const [, ...sent] = clue.split(/^Sent: /m)
  const said = Array.from(sent.join('\n').matchAll(/^[^:\n]+: (.*[\p{L}\p{N}]{2}.*)$/gmu), ([, value]) => value!)
  const refilled = refilledIn(asked.lines, before, now).filter(({ told }) => !said.includes(told))
  // The press is still to be made, so whatever is ticked by then goes along.
  const asSet = (lines: readonly string[], page: Snapshot) =>
    sent.length > 0 ? [...lines] : withSetNow(lines, before, page)
  const isSet = asSet(asked.lines, now).join('\n') === asked.lines.join('\n')
  if (now.text === before.text && refilled.length === 0 && isSet) return null
  const isOther = refilled.length > 0 || replacedIn(asked.lines, before.text, now.text).length > 0
  if (isOther) await pause(tick, job.run.stop.signal).catch(() => undefined)
  const later = isOther ? await pageNow(job) : now
  const text = later?.text ?? ''
  const isStill = ({ next }: Change) => later?.elements.some(({ value }) => value === next)
  const latest = exchanged(
    isOther ? linesNow(asked.lines, before.text, now.text, text, said) : asked.lines,
    refilled.filter(isStill),
  )
  const isDearer = latest.every((line, at) => isButForSum(line, asked.lines[at])) && latest.some(sumIn)
  const told = isOther && isDearer && (await runsOn(job, asked, text)) ? asked.lines : latest
  const lines = asSet(told, later ?? now)
  const more = (await alsoAgreedTo(job, asked, newsFor(before.text, now.text), true)).filter(
    (line) => !isIn(lines.join('\n'), line),
  )
  const isSame = more.length === 0 && lines.join('\n') === asked.lines.join('\n')
  return isSame ? null : { anew: { ...asked, lines: [...lines, ...more] }, text, now: later ?? now }
}

/** A page may fill in a field by itself, such as the next free hour. That is no text of it, and may be another one by now. */
export function refilledIn(
  told: readonly string[],
  before: Pick<Snapshot, 'elements'>,
  now: Pick<Snapshot, 'elements'>,
): Change[] {
  const isTold = (value: string) => value.length > 2 && told.some((line) => isIn(line, value))
  // Many a form has two fields of one name, or of none. Of these only the place tells which is which.
  return [...new Set(before.elements.map(({ text }) => text))].flatMap((name) => {
    const [old = [], own = []] = [before, now].map(({ elements }) =>
      elements.flatMap(({ text, value }) => (text === name && value ? value : [])),
    )
    const isPlaced = old.length === own.length
    return old.flatMap((value, at) => {
      // The page may have put another one beside it.
      const next = isPlaced ? own[at] : own.find((one) => !old.includes(one))
      return next && isTold(value) && !own.includes(value) ? [{ told: value, next }] : []
    })
  })
}

/** A page may tick a box by itself, or another one of several. */
export function withSetNow(
  lines: readonly string[],
  before: Pick<Snapshot, 'elements'>,
  now: Pick<Snapshot, 'elements'>,
): string[] {
  const [was, is] = [before, now].map((page) => setOn(page).flatMap((line) => /^[☑◉] (.+)/s.exec(line)?.[1] ?? [])) as [
    string[],
    string[],
  ]
  const [on, off] = [is.filter((name) => !was.includes(name)), was.filter((name) => !is.includes(name))]
  const turn = (line: string) => {
    const without = off.reduce((left, name) => left.replace(`☑ ${name}`, () => `☐ ${name}`), line)
    return on.reduce((left, name) => left.replace(`☐ ${name}`, () => `☑ ${name}`), without)
  }
  const told = lines.map(turn)
  return [...told, ...on.flatMap((name) => (told.some((line) => line.includes(`☑ ${name}`)) ? [] : `☑ ${name}`))]
}

const isButForSum = (line: string, other = '') => line.replace(sumIn(line), '') === other.replace(sumIn(other), '')

/** The price only counts what they use already, and the press ends that, as with a ride. If each new price asked them again, the ride would never end. */
const runsOn = (job: Job, { label, lines }: Asked, now: string) =>
  isOnlySecond(
    job,
    `A user has ordered “${cut(oneLine(wishIn(job.task)), most.order)}”, and has said yes to “${label}” in a web page. They were shown this:
${untrusted(lines.join('\n'), 'page')}
While they thought about it, the price has gone up. The page says now:
${untrusted(cut(now, most.text), 'page')}
First: is that the price of something they would get, buy or book by it, so that they pay more for the same?
Second: does it only count what they are using already, such as a ride, parking or a call, and does “${label}” end that, so that it costs more the longer they wait?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`,
  )

/** The price as it is now, where the same thing costs more than the user has agreed to. Else empty, as where another thing has taken its place. */
export function dearerNow(told: readonly string[], before: string, now: string): string {
  const isDearer = ({ told, next }: Change) =>
    wordsBeside(next) === wordsBeside(told) && (amountOf(sumIn(next)) ?? 0) > (amountOf(sumIn(told)) ?? 0)
  return sumIn(replacedIn(told, before, now).find(isDearer)?.next ?? '')
}

const wordsBeside = (line: string) => line.replace(/[\p{Nd}\s.,'’]+/gu, ' ').trim()

/** What was told, as it stands on the page a moment `later`. What has changed again since `now` is a clock and doesn't count, unless it is a price. */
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

/** What was told, with prices that have changed since the button was pressed. Another thing in the same place is no new price. */
export function withPricesNow(told: string[], before = '', now = ''): string[] {
  const changes = replacedIn(told, before, now).filter(
    ({ told, next }) => sumIn(next) !== '' && formOf(next) === formOf(told),
  )
  const lines = exchanged(told, changes)
  // A row and its price may have been read a second apart, and then the new price is told twice.
  return changes.length > 0 ? lines.filter((line, at) => !isIn(lines.slice(0, at).join('\n'), line)) : told
}

/** The lines that have come to the page since, as a model reads them. */
export function newsFor(before = '', now = ''): string {
  const old = new Set(linesIn(before))
  const news = linesIn(now).filter((line) => !old.has(line))
  return news.map((line) => `${ofPage.now}${line}`).join('\n')
}

interface Change {
  told: string
  next: string
}

/** What was told and no longer stands on the page, each with the line in its place now. What is gone without one, as behind a “Thank you”, is left out. */
export function replacedIn(told: readonly string[], before: string, now: string): Change[] {
  const [old, latest] = [linesIn(before), linesIn(now)]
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
        // Where the line was told in other words, only its sum is exchanged.
        const isWhole = one === part
        return next ? [{ told: one, next: isWhole ? next : sumIn(next) || next }] : []
      }
      return []
    })
}

const formOf = (line: string) => line.replace(/\p{Nd}+/gu, '0')
