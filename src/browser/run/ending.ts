import { lvAct102 } from '#browser/run/act'
import { type Job, look } from '#browser/run/job'
import { lvTaskNeedsResult10 } from '#browser/task/errand'
import {
  bornOut,
  confirmationOn,
  hasLedOn,
  isRefuted,
  isTaken,
  isTurnedDown,
  passageOn,
  plansDeed,
  quotesOn,
  sentBy,
  wantsDeed,
  wholeLines,
  withoutClaims,
} from '#browser/task/facts'
import { lvLine5 } from '#browser/task/narration'
import type { BrowserTask, PlannedStep, Run, Snapshot } from '#browser/task/record'
import type { Message } from '#core/records'
import { pause } from '#relay/deadline'
import { cut } from '#rules/text'

const looks = { unsent: 6, unsaid: 3, gap: 1000 }

/**
 * The planner says that nothing is left to do. What it tells is held against what was seen, and kept as far as that bears
 * it out. The answer is what speaks against it, for the next plan; nothing when all is well, or can't get better.
 */
export async function hearEnd(job: Job, page: Snapshot, step: PlannedStep): Promise<string> {
  const { message, task, run } = job
  if (task.userNote77) return 'The user has said something new meanwhile.'
  const now = plansDeed(task) ? await untilSaid(job, await afterLastWord(job, page), step) : page
  if (run.stopped) return ''
  const isDeed = wantsDeed(task)
  Object.assign(task, { isSaidDone: true, answer: '', doubtful: [], isInOwnWords: false })
  const quoted = quotesOn(task, run, now, step)
  const said = cut(step.answer ?? '', 2000).trim()
  const isWrong = isRefuted(said, quoted, task, run, now)
  const quotes = isDeed || isWrong ? wholeLines(now, quoted) : quoted
  for (const quote of quotes) lvLine5(message, `Found: ${quote}`)
  if (isDeed) {
    const line = confirmationOn(task, run, now, step)
    if (!isTaken(task)) {
      if (sentBy(task).length > 0 || task.doneBefore) return ''
      noteShown(task, run, now, line)
      if (run.isRefused) return ''
      // Who is told to press once more would do it twice.
      if (task.mayBeDone)
        return 'Only a link was followed. Does the page say that all is done? Then say so again, and press nothing twice. Else press what sends it, or be stuck.'
      return 'Nothing has left the page, so its site knows nothing of it, whatever the page says. Press what sends it, or be stuck.'
    }
    const last = sentBy(task).at(-1)!
    // Many a switch says nothing when its site has taken it.
    task.isConfirmed = line !== '' || !last.shows?.length
    if (line && !last.shows?.includes(line)) last.shows = [line, ...(last.shows ?? [])].slice(0, 5)
    if (!task.isConfirmed)
      return now.text === page.text
        ? ''
        : 'It has been sent, and must not be sent again. The page says more by now: read it.'
    // What a site says to an order is told in its own words, and nobody adds to them.
    if (last.shows?.length || last.says) return ''
  }
  const passage = passageOn(now, step)
  if (isWrong && !passage) return ''
  const left = sentBy(task)
  const honest = withoutClaims(said, task, run, now)
  const hasBoasted = honest !== said
  // "I've given your notice" is no answer, and the page has one.
  const own = quotes.length > 0 && left.length === 0 ? withoutClaims(honest, task, run, now, true) : honest
  const { isFound, isOwn, doubtful } = bornOut([own, passage].filter(Boolean).join('\n\n'), task, run, now)
  const hasFile = Boolean(task.downloads76?.length)
  const isKnown = isFound || hasFile || passage !== '' || (own !== '' && isOwn && quotes.length > 0)
  // Whoever has made up a deed may have made up what belongs to it.
  const answer = [(isKnown || !hasBoasted) && own, passage].filter(Boolean).join('\n\n')
  // Done is done: it must not be sent once more for the sake of better words.
  if (isDeed) {
    if (doubtful.length === 0) task.answer = answer
    return ''
  }
  // Said in other words than the page's it may be right all the same, unless it only boasts of what has left the page.
  const hasDone = left.some(({ isLink, isDoubtful }) => hasBoasted || (!isLink && !isDoubtful))
  const isInOwnWords = hasBoasted || (answer !== '' && !isKnown)
  if (isKnown || !hasDone) Object.assign(task, { answer, isInOwnWords, doubtful: answer ? doubtful : [] })
  else if (said) task.isSaidDone = false
  const needsResult = lvTaskNeedsResult10(task.instruction ?? '')
  if (hasBoasted && !answer && left.length === 0 && needsResult) {
    task.isSaidDone = false
    return 'Nothing has left the page, so nobody has done what that answer tells. Press what does it, tell what the page says, or be stuck.'
  }
  if (task.doubtful!.length > 0) return `These stand on none of the pages: ${task.doubtful!.join(', ')}. Look again.`
  if (quotes.length > 0 || (answer && isKnown) || hasFile || !needsResult) return ''
  task.isSaidDone = false
  return answer
    ? 'No words of that answer stand on the page. Quote those that it comes from, go on, or be stuck.'
    : '"done" needs its "answer", with what the user wants to know.'
}

function noteShown(task: BrowserTask, run: Run, page: Snapshot, line: string): void {
  Object.assign(task, { onlyShown: line, mayBeDone: line !== '' && hasLedOn(run, page) })
}

/** A planner may give up on a page that says that all is done. */
export function lookBack({ task, run }: Job): void {
  const page = run.seen?.page
  if (!page || !wantsDeed(task) || sentBy(task).length > 0) return
  noteShown(task, run, page, confirmationOn(task, run, page, { action: 'stuck' }))
}

/** Some pages tell their server only when they are left. What they say until then is true of this browser alone. */
async function afterLastWord(job: Job, page: Snapshot): Promise<Snapshot> {
  const { task, run } = job
  const isHeard = run.restedAfter === run.performed.length || task.sent?.some(({ weight }) => weight !== 'look')
  if (isHeard || task.mcMode19) return page
  await lvAct102(task, { action: 'lookaway' }, { signal: run.stop.signal }).catch(() => undefined)
  return (await look(job)) ?? page
}

/** Some pages send only after a while, and some sites take their time with a word about it. */
async function untilSaid(job: Job, page: Snapshot, step: PlannedStep): Promise<Snapshot> {
  const { message, task, run } = job
  const deeds = run.performed.length
  // It was waited for already, and nothing was done since.
  if (run.restedAfter === deeds) return page
  let now = page
  let said = ''
  for (let times = 0; !run.stopped; times += 1) {
    const sent = sentBy(task).at(-1)
    // Many a page thanks first, and says a moment later what it depends on.
    if (sent?.isTaken && confirmationOn(task, run, now, step)) {
      if (said === now.text) return now
      said = now.text
    }
    if (run.isRefused || times >= (sent ? looks.unsaid : looks.unsent)) break
    if (times === 1) lvLine5(message, 'Waiting for the answer to appear…')
    await pause(looks.gap, run.stop.signal).catch(() => undefined)
    now = (await look(job)) ?? now
  }
  run.restedAfter = deeds
  return now
}

type Verdict = Pick<BrowserTask, 'status' | 'failReason' | 'invalidCompletionReason14'> & { line: string }

/** How the task has ended. */
export function giveVerdict({ lvTask }: Message): string {
  const task = lvTask!
  const { line, ...news } = verdictOf(task)
  Object.assign(task, news)
  if (task.status === 'completed') for (const goal of task.goals ?? []) goal.state = 'done'
  return line
}

function verdictOf(task: BrowserTask): Verdict {
  const { isSaidDone, isConfirmed, answer, found14 = [], doubtful = [], instruction = '', navVerified20 } = task
  const { invalidCompletionReason14: known = '', goalsOverflow76: [left] = [] } = task
  const hasAnswer = Boolean(answer) || found14.length > 0 || Boolean(task.downloads76?.length)
  const isOpened = !lvTaskNeedsResult10(instruction) && navVerified20?.ok
  const isMet = wantsDeed(task) ? isTaken(task) && !isTurnedDown(task) && isConfirmed : hasAnswer || isOpened
  const doubt =
    (left && `Not done yet: ${left.desc}.`) ||
    (doubtful.length > 0 && `These stand on none of the pages: ${doubtful.join(', ')}.`)
  if (isSaidDone && isMet && !doubt)
    return {
      ...{ status: 'completed', failReason: null, invalidCompletionReason14: '' },
      line: 'Completed — everything you asked for is done and verified on the page.',
    }
  // Where the same order stands already, nothing had to be sent.
  if (task.doneBefore && wantsDeed(task) && sentBy(task).length === 0)
    return { ...{ status: 'completed', failReason: null, invalidCompletionReason14: '' }, line: 'Done' }
  const why = doubt || known
  if (task.mayBeDone || sentBy(task).some((one) => one.isTaken) || (hasAnswer && !wantsDeed(task)))
    return {
      ...{ status: 'partly', failReason: why || 'not verified', invalidCompletionReason14: why },
      line: `Partially complete — ${why || 'the page has not said that all of it is done.'}`,
    }
  return {
    ...{ status: 'failed', failReason: known || 'not verified' },
    line: known
      ? `Couldn't finish. ${known[0]!.toUpperCase()}${known.slice(1).replace(/[.]?$/, '.')}`
      : "Couldn't finish: I couldn't verify any of the steps on the page, so I'm not calling this done.",
  }
}
