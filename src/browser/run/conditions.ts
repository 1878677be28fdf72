import { lvProfile77 } from '#browser/live/open-page'
import { endSession, newSession } from '#browser/live/session'
import { lvAct } from '#browser/live/worker'
import { isSaying } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import { wallIn } from '#browser/run/only-the-user'
import { wishIn } from '#browser/task/what-was-seen'
import { deadline, untilStopped } from '#relay/deadline'
import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { isSamePage } from '#rules/pages/browser-address'
import { asNobody } from '#rules/pages/browser-profiles'
import { has } from '#rules/pages/deed-facts'
import { sentenceEnd } from '#rules/pages/question-before-sending'
import { plain, says, wants, wordsIn } from '#rules/pages/site-words'
import { hidden } from '#rules/pages/what-changed'
import { oneLine } from '#rules/text'
import type { Asked, PageElement } from '#rules/wire/live-view-routes'

/** In milliseconds, and in lines. */
const most = { reading: 10_000, settling: 2000, lines: 12 }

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
  const link = isOrder(job, asked) ? linkBeside(job, asked.label) : undefined
  if (!link) return { lines: [], unread: '' }
  const { text, href = '' } = link
  if (!leadsOn(link, job.run.seen!.page.url)) {
    // A part that was there all the time is told as hidden, and one that they have opened stands on the page.
    const isThere = clue
      .split('\n')
      .some((line) => line.includes(hidden) && isSaying.test(line) && /\p{Nd}/u.test(line))
    const isOpen = job.run.performed.some((one) => one.kind === 'click' && one.text === text)
    return { lines: [], unread: isThere || isOpen ? '' : text }
  }
  job.conditions ??= new Map()
  const known = job.conditions.get(href)
  const lines = known ?? (await readAsNobody(job, href))
  job.conditions.set(href, lines)
  return { lines: onPriceAndTerm(lines), unread: lines.length === 0 ? text : '' }
}

/** Whoever likes a photo agrees to no price, whatever stands at the end of the page. */
const isOrder = ({ task }: Job, { label, lines }: Asked) =>
  bindingOf(label) === 'buy' ||
  has(wordsIn(`${label} ${wishIn(task)}`), says.contracts) ||
  lines.some((line) => sumIn(line) !== '' || wants.toReadTerms.test(plain(line)))

/** The one next to what is pressed. What a link leads to on the same page stands there already. */
function linkBeside({ run }: Job, label: string): PageElement | undefined {
  const { elements = [], url = '' } = run.seen?.page ?? {}
  const place = elements.find(({ text }) => text === label)?.y ?? 0
  const isOne = ({ text, type = '', tag, href = '' }: PageElement) =>
    text !== label &&
    text.length <= 60 &&
    /^(?:a|button|summary|div|span)$/.test(tag) &&
    !/^(?:checkbox|radio)$/.test(type) &&
    wants.toReadTerms.test(plain(text)) &&
    !(/#[^/!]/.test(href) && isSamePage(href, url))
  return elements.filter(isOne).toSorted((one, other) => Math.abs(one.y - place) - Math.abs(other.y - place))[0]
}

/** Some sites have all their pages at one address, and part them by what stands behind “#/”. */
const leadsOn = ({ href = '' }: PageElement, here: string) =>
  /^https?:/.test(href) && (!isSamePage(href, here) || /#!?\//.test(href))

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

/** “39 € a month”, and “The contract runs for two years” beside it. */
export function onPriceAndTerm(lines: readonly string[]): string[] {
  const isTerm = (line: string) => says.spans.test(plain(line))
  const prices = lines.flatMap((line, at) => (sumIn(line) !== '' && isTerm(line) ? [at] : []))
  const isBeside = (at: number) => prices.some((price) => Math.abs(price - at) <= 2)
  return lines.filter((line, at) => isTerm(line) && isBeside(at)).slice(0, most.lines)
}
