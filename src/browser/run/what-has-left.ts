import { lvAct102 } from '#browser/run/act'
import type { Job } from '#browser/run/one-run'
import { tellPlanner } from '#browser/run/tell-planner'
import { askedWithoutCodes } from '#browser/task/code-fields'
import { lvLine5 } from '#browser/task/narration'
import { noteSending } from '#browser/task/what-was-seen'
import { pause } from '#relay/deadline'
import { cut } from '#rules/text'
import type { SentSending } from '#rules/wire/live-view-routes'

/**
 * What has left the page of a task, and what its site has answered to that: this alone tells whether something was done. `task.unclear` has the
 * numbers of all that went out after a yes and has no answer so far.
 */

const patience = { answer: 10_000, between: 150 }

export function noteSent(job: Job): void {
  const { task, run } = job
  const { sent = [], stayed, hasSaidMore } = run.pageState ?? {}
  if (hasSaidMore) task.hasSaidMore = true
  if (stayed && stayed.label !== task.stayed) {
    task.stayed = stayed.label
    const name = cut(stayed.label, 60)
    tellPlanner(job, `The page sends nothing without “${name}”, which the user hasn't said yes to. It stays so.`)
  }
  // What had left this page before the task came to it is none of its doing.
  run.sentBefore ??= new Set(sent.map(({ id }) => id))
  for (const one of sent) noteOne(job, askedWithoutCodes(one, run.codes), run.sentBefore.has(one.id))
}

function noteOne(job: Job, sending: SentSending, isFromBefore: boolean): void {
  const { task, run } = job
  const { id, label, weight, status, isTaken } = sending
  const known = task.sent?.find((one) => one.id === id)
  // The user had said yes to the press before it was made, so nothing has asked about what it sends.
  const isNewDeed = weight === 'deed' && !isFromBefore && !known
  if (isNewDeed && !task.unclear?.includes(id)) task.unclear = [...(task.unclear ?? []), id]
  const isOpen = task.unclear?.includes(id) === true
  if (isFromBefore && !isOpen) return
  const isUnanswered = isOpen && status === 0 && !isTaken
  if (isUnanswered && known?.status !== 0)
    tellPlanner(job, `Nobody knows whether “${cut(label, 60)}” went through. Look for that before it is pressed again.`)
  noteSending(task, run, { ...sending, question: job.askedAnew?.get(id) ?? sending.question })
  // The site may have got it all the same, so it stays open.
  if (!isOpen || status === null || isUnanswered) return
  task.unclear = task.unclear!.filter((one) => one !== id)
  tellAnswer(job, sending, status)
}

function tellAnswer(job: Job, { label, isTaken, isShown }: SentSending, status: number): void {
  if (isTaken || isShown) {
    // The page itself may never say so, and the planner would press it again.
    if (isTaken && !isShown && label)
      tellPlanner(job, `The site has taken “${cut(label, 60)}”, so it isn't pressed for that again.`)
    return
  }
  const line = status >= 400 ? `The site has refused it (error ${status}).` : 'The site has refused it.'
  lvLine5(job.message, line)
  tellPlanner(job, line)
}

/** Waits until the site has answered to what went out after a yes. */
export async function untilTaken(job: Job, ms: number = patience.answer): Promise<void> {
  const { task, run } = job
  const isPending = () => run.pageState?.sent?.some(({ id, status }) => task.unclear?.includes(id) && status === null)
  for (const end = Date.now() + ms; isPending() && !run.stopped && Date.now() < end; ) {
    await pause(patience.between, run.stop.signal).catch(() => undefined)
    await lvAct102(task, { action: 'ping' }, { signal: run.stop.signal }).catch(() => undefined)
    noteSent(job)
  }
}
