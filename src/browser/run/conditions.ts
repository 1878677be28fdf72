import { lvProfile77 } from '#browser/live/open-page'
import { endSession, newSession } from '#browser/live/session'
import { lvAct } from '#browser/live/worker'
import { isSaying } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { wallIn } from '#browser/run/only-the-user'
import { wishIn } from '#browser/task/what-was-seen'
import { deadline, untilStopped } from '#relay/deadline'
import { sumIn } from '#rules/money'
import { actsWhenOpened } from '#rules/pages/acting-links'
import { bindingOf } from '#rules/pages/binding-labels'
import { isSamePage } from '#rules/pages/browser-address'
import { asNobody } from '#rules/pages/browser-profiles'
import { has } from '#rules/pages/deed-facts'
import { sentenceEnd } from '#rules/pages/question-before-sending'
import { plain, says, wants, wordsIn } from '#rules/pages/site-words'
import { hidden } from '#rules/pages/what-changed'
import { oneLine } from '#rules/text'
import type { Asked, PageElement } from '#rules/wire/live-view-routes'

/** In milliseconds, in lines and in pixels. */
const most = { reading: 10_000, settling: 2000, lines: 12, away: 600 }

/**
 * What a free trial costs later often stands behind a link “Conditions” alone. That page is read as nobody, once for each task, and gives what it says of
 * a price for each month or year, and of how long that goes on: all else there is said of any order. `unread` names the control behind which nobody
 * could look.
 */
export async function conditionsBeside(
  job: Job,
  asked: Asked,
  clue: string,
): Promise<{ lines: string[]; unread: string }> {
  const link = isOrder(job, asked) ? linkBeside(job, asked) : undefined
  if (!link) return { lines: [], unread: '' }
  const { text, href = '' } = link
  if (!leadsOn(link, job.run.seen!.page.url)) {
    const isOpen = job.run.performed.some((one) => one.kind === 'click' && one.text === text)
    return { lines: [], unread: isOpen || isToldBehind(text, clue.split('\n')) ? '' : text }
  }
  job.conditions ??= new Map()
  const known = job.conditions.get(href)
  const lines = known ?? (await readAsNobody(job, href))
  job.conditions.set(href, lines)
  return { lines: onPriceAndTerm(lines), unread: lines.length === 0 ? text : '' }
}

/** A part that was there all the time is told as hidden: below its control, or wherever it says what it costs again and again. */
function isToldBehind(control: string, clue: readonly string[]): boolean {
  const at = clue.findIndex((line) => line.includes(control))
  const below = at < 0 ? [] : clue.slice(at + 1, at + 1 + most.lines)
  const isUnseen = (line: string) => line.includes(hidden) && isSaying.test(line)
  return (
    below.some((line) => isUnseen(line) && /\p{Nd}/u.test(line)) || onPriceAndTerm(clue.filter(isUnseen)).length > 0
  )
}

/** Whoever likes a photo agrees to no price, whatever stands at the end of the page. */
const isOrder = (job: Job, asked: Asked) =>
  bindingOf(asked.label) === 'buy' ||
  goesOn(job, asked) ||
  asked.lines.some((line) => sumIn(line) !== '' || wants.toReadTerms.test(plain(line)))

/** A contract, or a trial of one. */
const goesOn = ({ task }: Job, { label, lines }: Asked) =>
  has(wordsIn(`${label} ${wishIn(task)}`), says.contracts) || lines.some((line) => sumIn(line) !== '' && isTerm(line))

/**
 * The one next to what is pressed. What a link leads to on the same page stands there already. The terms at the end of each page of a shop say nothing of a
 * mug, but may be all that a contract has.
 */
function linkBeside(job: Job, asked: Asked): PageElement | undefined {
  const { elements = [], url = '' } = job.run.seen?.page ?? {}
  const place = elements.find(({ text }) => text === asked.label)?.y ?? 0
  const away = ({ y }: PageElement) => Math.abs(y - place)
  const farthest = goesOn(job, asked) ? Number.POSITIVE_INFINITY : most.away
  const isOne = (one: PageElement) =>
    one.text !== asked.label &&
    one.text.length <= 60 &&
    /^(?:a|button|summary|div|span)$/.test(one.tag) &&
    !/^(?:checkbox|radio|switch)$/.test(one.role || one.type || '') &&
    wants.toReadTerms.test(plain(one.text)) &&
    !(/#[^/!]/.test(one.href ?? '') && isSamePage(one.href!, url)) &&
    away(one) <= farthest
  const isLast = (one: PageElement) => Number(agreesWhenOpened(one))
  return elements.filter(isOne).toSorted((one, other) => isLast(one) - isLast(other) || away(one) - away(other))[0]
}

/** “terms/accept?order=7”, and not “subscription/terms?lang=en”: what stands before their name is where they belong. */
function agreesWhenOpened({ href = '' }: PageElement): boolean {
  if (!/^https?:/.test(href) || !URL.canParse(href)) return false
  const { origin, pathname, search } = new URL(href)
  const parts = pathname.split('/')
  const name = parts.findIndex((part) => wants.toReadTerms.test(plain(part)))
  return actsWhenOpened([origin, ...parts.slice(Math.max(name, 1))].join('/') + search, true)
}

/** Some sites have all their pages at one address, and part them by what stands behind “#/”. */
const leadsOn = (link: PageElement, here: string) =>
  /^https?:/.test(link.href ?? '') &&
  (!isSamePage(link.href!, here) || /#!?\//.test(link.href!)) &&
  !agreesWhenOpened(link)

async function readAsNobody({ chat, run }: Job, url: string): Promise<string[]> {
  const read = async () => {
    const { sessionId } = await newSession(url, asNobody(lvProfile77()), chat)
    try {
      await lvAct({ sessionId, action: 'waitready', timeoutMs: most.settling }).catch(() => undefined)
      const { snapshot } = await lvAct({ sessionId, action: 'snapshot' })
      // Some show them to their members alone.
      return wallIn(snapshot) ? '' : snapshot.text
    } finally {
      endSession(sessionId)
    }
  }
  const limit = deadline(most.reading, run.stop.signal)
  const text = await untilStopped(read(), limit.signal).catch(() => '')
  limit.met()
  return text
    .split('\n')
    .flatMap((line) => line.split(sentenceEnd))
    .map(oneLine)
    .filter(Boolean)
}

const isTerm = (line: string) => says.spans.test(plain(line))

/** “39 € a month”, and “The contract runs for two years” beside it. */
export function onPriceAndTerm(lines: readonly string[]): string[] {
  const prices = lines.flatMap((line, at) => (sumIn(line) !== '' && isTerm(line) ? [at] : []))
  const isBeside = (at: number) => prices.some((price) => Math.abs(price - at) <= 2)
  return lines.filter((line, at) => isTerm(line) && isBeside(at)).slice(0, most.lines)
}
