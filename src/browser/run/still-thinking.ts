import { type Job, look } from '#browser/run/one-run'
import { lvLine5 } from '#browser/task/narration'
import { lineOf } from '#browser/task/page-lines'
import { quotesOn, wholeLines } from '#browser/task/quotes'
import type { PlannedStep, Snapshot } from '#browser/task/task-record'
import { pause } from '#relay/deadline'

/** "Thinking…", in any language. Of a headline that was cut short more is left. */
const atWork = /^[^\p{N}]{2,30}(?:…|\.{3})$/u
const looks = { most: 20, gap: 1000, all: 30_000 }

/** Some pages count their dots. */
const withoutDots = (line: string) => lineOf(line.replace(/[.…\s]+$/, '')).form

/**
 * Whoever quotes no more than "Thinking…" has no answer yet. True once the page has gone on from there, and is to be read anew. What
 * stays for so long is all that the page has to say.
 */
export async function hasGoneOn(job: Job, page: Snapshot, step: PlannedStep): Promise<boolean> {
  const { message, task, run } = job
  const quotes = wholeLines(page, quotesOn(task, run, page, { ...step, answer: '' }))
  if (quotes.length === 0 || !quotes.every((quote) => atWork.test(quote))) return false
  run.hearsAllAt = page.url
  lvLine5(message, 'Waiting for the answer to appear…')
  const lines = quotes.map(withoutDots)
  // A page that never comes to rest makes each look a long one.
  const end = Date.now() + looks.all
  for (let times = 0; times < looks.most && Date.now() < end && !run.stopped; times += 1) {
    await pause(looks.gap, run.stop.signal).catch(() => undefined)
    const now = await look(job)
    const left = new Set(now?.text.split('\n').map(withoutDots))
    if (!lines.some((line) => left.has(line))) return true
  }
  return false
}
