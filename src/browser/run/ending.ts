import { isGuestAt } from '#browser/run/as-user'
import { isSaidBy } from '#browser/run/ask-model'
import { asItIs, borneOut, withNothingElse, withoutDeeds } from '#browser/run/borne-out-by-pages'
import type { Job } from '#browser/run/one-run'
import { isAsWanted, isConfirmedBy } from '#browser/run/said-to-order'
import { untilHeard } from '#browser/run/until-heard'
import { isProven, linesLike, sentencesIn, tokensIn } from '#browser/task/borne-out'
import { lvLine5 } from '#browser/task/narration'
import { lvTaskNeedsResult10 } from '#browser/task/needs-result'
import { lineOf, wordsIn } from '#browser/task/page-lines'
import { confirmationOn, doubtfulIn, passageOn, quotesOn, seenBy, wholeLines, wishIn } from '#browser/task/quotes'
import type { PlannedStep, Snapshot } from '#browser/task/task-record'
import { heldBackIn, isHeldBack, linesRead, withoutEarlyThanks, withoutPretence } from '#browser/task/what-was-seen'
import {
  hasGoneOut,
  hasLedOn,
  hasOnlyLooked,
  isTaken,
  plansDeed,
  sentBy,
  toldOf,
  wantsDeed,
} from '#browser/task/what-was-sent'
import { answersNothing } from '#rules/pages/cookie-walls'
import { cut } from '#rules/text'

const mostLines = 6

/**
 * The planner says that the task is done. Here that is held against the pages, in one of three ways:
 *
 * - `hearAnswer`: the user wants to know something. Only sentences that the pages say as well are kept.
 * - `hearOrder`: an order has left, and its site has taken it. Then the site's own words are the answer.
 * - `hearUnsent`: an order, but nothing was seen to leave.
 *
 * Gives what speaks against it, for the next plan. Empty where all is well, or can't get better.
 */
export async function hearEnd(job: Job, page: Snapshot, step: PlannedStep): Promise<string> {
  const { task, run } = job
  if (task.userNote77) return 'The user has said something new meanwhile.'
  const latest = plansDeed(task) ? await untilHeard(job, page, step) : page
  if (run.stopped) return ''
  Object.assign(task, { isSaidDone: true, answer: '', doubtful: [], isCut: false })
  if (!wantsDeed(task)) return hearAnswer(job, page, latest, step)
  if (isTaken(task)) return hearOrder(job, page, latest, step)
  const now = withoutPretence(withoutEarlyThanks(latest, run), run)
  return hearUnsent(job, now, step, tellFound(job, step, pointedTo(job, now, step)))
}

/** The user wants to know something. */
async function hearAnswer(job: Job, planned: Snapshot, latest: Snapshot, step: PlannedStep): Promise<string> {
  const { task, run } = job
  if (step.did) job.toldOfPresses?.(step.did)
  const now = withoutPretence(latest, run)
  const quotes = pointedTo(job, now, step)
  const found = tellFound(job, step, quotes)
  const said = sentencesOf(step)
  const held = heldBackIn(task, run)
  run.answeredWith = held
  const ways = isHeldBack(task, run) ? [asItIs, withNothingElse, withoutDeeds] : [asItIs, withoutDeeds]
  const kept = await borneOut(job, now, said, quotes, ways)
  // A press on the way may have ordered something by a slip, and its page may send that only now.
  if (!toldOf(task).every(hasGoneOut)) {
    const later = await untilHeard(job, now, step)
    if (!run.stopped && heldBackIn(task, run) !== held) {
      // It did, and was held back. So what the page says of it isn't true, and the answer is judged anew.
      delete run.hasAskedReader
      return hearEnd(job, later, step)
    }
  }
  if (run.stopped) return ''
  const hasResult = keepAnswer(job, now, step, { said, kept, quotes, found })
  task.isGuest = hasResult && (await isGuestAt(job, planned, step))
  if (hasResult || !lvTaskNeedsResult10(task.instruction ?? '')) return ''
  task.isSaidDone = false
  return said.length > 0
    ? 'No words of that answer stand on the page. Quote those that it comes from, go on, or be stuck.'
    : '"done" needs its "answer", with what the user wants to know.'
}

/** The site has taken the order, and what it says to that is the answer. Nothing is sent again, however little it says. */
async function hearOrder(job: Job, planned: Snapshot, latest: Snapshot, step: PlannedStep): Promise<string> {
  const { task, run } = job
  const now = withoutEarlyThanks(latest, run)
  // The page thanked before the user had said yes. So its lines don't come from the site, and only that the order went out is known.
  const isEarly = Boolean(run.shownEarly?.size)
  const quotes = isEarly ? [] : pointedTo(job, now, step)
  const found = tellFound(job, step, quotes)
  const last = sentBy(task).at(-1)!
  task.isConfirmed = await isConfirmedBy(job, now, step, last)
  if (!task.isConfirmed)
    return latest.text === planned.text
      ? ''
      : 'It has been sent, and must not be sent again. The page says more by now: read it.'
  // The report has the site's own words, and the planner adds nothing to them.
  if (last.shows?.length || last.says || isEarly) return ''
  const said = sentencesOf(step)
  const kept = await borneOut(job, now, said, quotes, [asItIs])
  if (run.stopped) return ''
  keepAnswer(job, now, step, { said, kept, quotes, found })
  task.isGuest = false
  return ''
}

/** An order, but nothing was seen to leave. A mere link may have done it, and then the next page of the site says so. */
async function hearUnsent(job: Job, page: Snapshot, step: PlannedStep, quotes: readonly string[]): Promise<string> {
  const { task, run } = job
  if (task.doneBefore || run.refusedAfter !== undefined || !hasOnlyLooked(task)) return ''
  const [last] = sentBy(task)
  if (last) {
    // Only a look-up or the like has left. But a helmet in the cart may be all that was wanted.
    const isDone = last.isTaken && Boolean(last.shows?.length) && (await isAsWanted(job, last.shows!))
    const isByHand = !isDone && hasHelped(job) && quotes.length > 0 && (await isAsWanted(job, quotes))
    if (isByHand) last.shows = [...quotes]
    task.isConfirmed = isDone || isByHand || (await isUncalledFor(job, quotes))
    return ''
  }
  if (confirmationOn(task, run, page, step)) await borneOut(job, page, [], [], [])
  const told = toldOf(task).findLast(hasLedOn)
  task.isConfirmed = told?.hasDone === true || (await isUncalledFor(job, quotes))
  if (task.isConfirmed) return ''
  // The planner mustn't press the same once more, or it would be done twice.
  return told
    ? 'Only a link was followed. Does the page say that all is done? Then say so again, and press nothing twice. Else press what sends it, or be stuck.'
    : 'Nothing has left the page, so its site knows nothing of it, whatever the page says. Press what sends it, or be stuck.'
}

/** Who was asked for the number of their card has often paid in the page, and says no more than “Done”. */
const hasHelped = ({ message, run }: Job): boolean => message.ask76?.done === true || run.returnedAfter !== undefined

/** “If there is a place left, book it”: these lines say that there is none, so nothing had to be done. */
const isUncalledFor = async (job: Job, lines: readonly string[]): Promise<boolean> =>
  lines.length > 0 &&
  isSaidBy(
    job,
    lines,
    `This was ordered for a certain case alone, and by what stands there it isn’t so: “${wishIn(job.task)}”`,
  )

/**
 * Why the planner gives up, without what no page has said. Empty where the page says that all is done: then there is nothing to give up.
 */
export async function hearWhy(job: Job, page: Snapshot, why: string): Promise<string> {
  const { task, run } = job
  // Where an order was refused, the look-ups on the way there say nothing of it.
  const own = sentBy(task).filter(({ weight }) => weight === 'deed' || !task.declined?.length)
  const shows = wantsDeed(task) && isTaken(task) ? own.flatMap((one) => one.shows ?? []) : []
  if (shows.length > 0 && (await isAsWanted(job, shows))) {
    Object.assign(task, { isSaidDone: true, isConfirmed: true })
    return ''
  }
  const sentences = sentencesIn(cut(why, 200))
  const kept = await borneOut(job, page, sentences, [], [withNothingElse, withoutDeeds])
  const known = lineOf([seenBy(task, run, page), wishIn(task)].join(' ')).form
  // Words alone are no proof of a deed: “C4 is reserved” has all its words from “Reserve C4”. So this doesn't hold where something was held back.
  const stands = (one: string) => [...wordsIn(lineOf(one).form)].every((word) => known.includes(word))
  const others = isHeldBack(task, run) ? [] : sentences.filter(stands)
  return (kept.length > 0 ? kept : others).join('').trim()
}

/** The lines that the planner quotes for what it says. */
const pointedTo = ({ task, run }: Job, page: Snapshot, step: PlannedStep): string[] =>
  wholeLines(page, quotesOn(task, run, page, step)).filter((line) => !answersNothing(page, line, wishIn(task)))

/** Shows the lines that answer the user. A plan that only talks may still be about to do something, so its lines are no answer yet. */
function tellFound({ message }: Job, { action }: PlannedStep, quotes: string[]): string[] {
  const found = action === 'talk' ? [] : quotes
  for (const quote of found) lvLine5(message, `Found: ${quote}`)
  return found
}

const sentencesOf = ({ answer = '' }: PlannedStep) => sentencesIn(cut(answer, 2000))

interface Judged {
  /** The sentences of the planner, and those of them that the pages bear out. */
  said: string[]
  kept: string[]
  /** The lines that it has pointed to, and those that count as found. */
  quotes: string[]
  found: string[]
}

/** Keeps the sentences that the pages bear out, and shows lines of the pages in place of the others. False where nothing is left to tell. */
function keepAnswer(job: Job, page: Snapshot, step: PlannedStep, { said, kept, quotes, found }: Judged): boolean {
  const { task, run } = job
  const answer = [kept.join('').trim(), passageOn(page, step)].filter(Boolean).join('\n\n')
  const others = said.filter((one) => !kept.includes(one))
  const isCut = others.length > 0 || toldOf(task).some(({ hasDone }) => !hasDone)
  Object.assign(task, { answer, isCut, doubtful: doubtfulIn(answer, task, run, page, quotes) })
  const hasLines = (step.action !== 'talk' || answer !== '') && quoteFor(job, page, others, found)
  keepToPages(job)
  return answer !== '' || found.length > 0 || hasLines || Boolean(task.downloads76?.length)
}

/** A sentence that was left out may still be true. So the user sees the lines that it may come from: each has words that the lines before it didn't have. */
function quoteFor(
  { message, task, run }: Job,
  page: Snapshot,
  sentences: string[],
  quotes: readonly string[],
): boolean {
  const lines = linesRead(page, run)
  const words = [...tokensIn(lineOf(sentences.join(' ')).form)]
  const found: string[] = []
  while (found.length < mostLines) {
    const known = lineOf([wishIn(task), ...quotes, ...found].join(' ')).form
    const figures = tokensIn(known)
    const isNew = (word: string) => !(/\d/.test(word) ? figures.has(word) : known.includes(word))
    const [line] = linesLike(new Set(words.filter(isNew)), lines, 1)
    if (!line) break
    found.push(line)
  }
  // Hours and seats read best in their order.
  const placeOf = (one: string) => lines.findIndex(({ text }) => text.startsWith(one.slice(0, 80)))
  for (const line of found.sort((one, other) => placeOf(one) - placeOf(other))) lvLine5(message, `Found: ${line}`)
  return found.length > 0
}

/** Something was held back after the planner had told its answer. So only what stands on the page is still told. */
export function keepToPages(job: Job): void {
  const { task, run } = job
  if (!task.answer || !run.seen || !isHeldBack(task, run) || run.answeredWith === heldBackIn(task, run)) return
  const { page } = run.seen
  const texts = linesRead(page, run).map(({ text }) => text)
  const said = sentencesIn(task.answer)
  const kept = said.filter((one) => isProven(one, wishIn(task), texts, true))
  if (kept.length === said.length) return
  Object.assign(task, { answer: kept.join('').trim(), isCut: true })
  quoteFor(
    job,
    page,
    said.filter((one) => !kept.includes(one)),
    task.found14 ?? [],
  )
}
