import { lvAct102 } from '#browser/run/act'
import { type Job, look } from '#browser/run/one-run'
import { lvLine5 } from '#browser/task/narration'
import { confirmationOn } from '#browser/task/quotes'
import type { Performed, PlannedStep, Snapshot } from '#browser/task/task-record'
import { hasSentSince, isTaken } from '#browser/task/what-was-sent'
import { pause } from '#relay/deadline'
import { bindingOf } from '#rules/pages/binding-labels'
import { isChoice } from '#rules/pages/deed-facts'
import { inPlainDigits } from '#rules/text'

/** How often the page is looked at: in all (`unsent`), after something has left (`unsaid`), and before it is made to believe that it is left (`byItself`). */
const looks = { byItself: 3, unsent: 6, unsaid: 3 }
/** In milliseconds, between two looks. */
const gap = 1000
const mostSeconds = 30

/**
 * Looks at the page until its site has said something to the latest press, or nothing more can be expected. Some pages send only after a while, and some sites
 * take their time to answer. Gives the page as it is then.
 */
export async function untilHeard(job: Job, page: Snapshot, step: PlannedStep): Promise<Snapshot> {
  const { message, task, run } = job
  const deeds = run.performed.length
  // Nothing was done since the last wait.
  if (run.restedAfter === deeds) return page
  // Some requests wait unread because a task rarely needs them (`mayRest`). One of them may be the order, so from now on all are read.
  if (!isTaken(task)) run.hearsAllAt = page.url
  let now = page
  let said = ''
  let last = looks.unsent
  let seconds = 0
  let isOut = false
  for (let times = 0; !run.stopped; times += 1) {
    // Only what was sent since the latest press counts, and not a consent before it.
    const hasSent = hasSentSince(task, run)
    // The time for an answer begins when it has left.
    if (hasSent && !isOut) last = times + looks.unsaid
    isOut ||= hasSent
    // Many a page thanks first, and says a moment later what the order depends on. So the same text has to stand there twice.
    if (hasSent && isTaken(task) && confirmationOn(task, run, now, step)) {
      if (said === now.text) return now
      said = now.text
    }
    if (run.refusedAfter !== undefined || times >= last) break
    if (times === 1) lvLine5(message, 'Waiting for the answer to appear…')
    if (times === looks.byItself && !isOut) await hearLastWord(job)
    await pause(gap, run.stop.signal).catch(() => undefined)
    const before = now
    now = (await look(job)) ?? now
    if (isOut || seconds > 0) continue
    seconds = secondsLeft(before.text, now.text)
    if (seconds > 0) last = Math.max(last, times + 1 + seconds + looks.unsaid)
  }
  run.restedAfter = deeds
  return now
}

/** “It leaves in 10 seconds. Undo”: how long that still takes. Without that word only a number that falls is such a time, and not “24 results”. */
function secondsLeft(before: string, now: string): number {
  const [past, here] = [before.split('\n'), now.split('\n')]
  const told = here.flatMap((line) =>
    Array.from(line.matchAll(inSeconds), ([, number = '']) => Number(inPlainDigits(number))),
  )
  const gone = past.filter((line) => !here.includes(line))
  const fallen = here.flatMap((line) => {
    const was = past.includes(line) ? undefined : gone.find((one) => wordsOf(one) === wordsOf(line))
    const numbers = was ? numbersIn(was) : []
    return numbersIn(line).filter((one, at) => one <= mostSeconds && one < (numbers[at] ?? 0))
  })
  return Math.max(0, ...fallen, ...told.filter((one) => one <= mostSeconds))
}

/** “Seconds”, “Sekunden”, “segundos”, “saniye”, “секунд” */
const inSeconds = /(?<![\p{Nd}.,:/])(\p{Nd}{1,2})\s?(?:se[ckg]\p{L}*|saniye|сек\p{L}*|秒|초)(?!\p{L})/giu

const wordsOf = (line: string) => line.replace(/\p{Nd}+/gu, '0')
const numbersIn = (line: string) =>
  (line.match(/(?<![\p{Nd}.,:/])\p{Nd}{1,2}(?![.,:/]?\p{Nd})/gu) ?? []).map((one) => Number(inPlainDigits(one)))

/**
 * Some pages tell their site only when they are left, and until then “Saved” is true in this browser alone. So the page is made to believe that it is being
 * left. That may also hand in a test, so it is done only where a press may be a deed and has sent nothing so far.
 */
async function hearLastWord({ task, run }: Job): Promise<void> {
  const { performed } = run
  // Presses on the pages before don't count: those pages were left.
  const since = performed.findLastIndex(({ kind, href = '' }) => kind === 'navigate' || /^https?:/.test(href))
  const isOpen = (one: Performed, at: number) => at > since && mayBeDeed(one) && !hasSentSince(task, run, at)
  if (!task.mcMode19 && performed.some(isOpen))
    await lvAct102(task, { action: 'lookaway' }, { signal: run.stop.signal }).catch(() => undefined)
}

/** “Count me in” and “Save” may be deeds. A choice such as “112”, or a box that is ticked, is none. */
const mayBeDeed = ({ kind, text, tag }: Performed): boolean =>
  kind === 'click' && (bindingOf(text) !== null || (tag !== 'input' && !isChoice(text)))
