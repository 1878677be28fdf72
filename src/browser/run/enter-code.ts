import { showQuestion } from '#browser/run/ask-for-leave'
import { type Job, look } from '#browser/run/one-run'
import { lvDoAction76 } from '#browser/run/one-step'
import { codeAsked, codeButton } from '#browser/task/code-fields'
import { CODE_MARK } from '#browser/task/code-store'
import { lvCodePeek107, waitForCode } from '#browser/task/codes'
import { lvLine5 } from '#browser/task/narration'
import type { PlannedStep, Snapshot } from '#browser/task/task-record'
import { pause } from '#relay/deadline'
import { lvHost102 } from '#rules/pages/browser-address'

const patience = { looks: 4, between: 1000 }

/** The page still asks for it after a while. */
async function isRefused(job: Job, url: string): Promise<boolean> {
  for (let count = 0; count < patience.looks && !job.run.stopped; count += 1) {
    const now = await look(job)
    if (!now || now.url !== url || !codeAsked(now, true)) return false
    await pause(patience.between, job.run.stop.signal).catch(() => undefined)
  }
  return !job.run.stopped
}

/**
 * Enters the code that the user has shared, and sends it on: it may be worth nothing a minute later. False when there is
 * none, or the page doesn't show where it belongs; then the planner hears of it.
 */
export async function enterCode(job: Job, page: Snapshot): Promise<boolean> {
  const { message, run, task } = job
  if (!lvCodePeek107(message)) return false
  const asked = codeAsked(page, true)
  if (!asked || asked.isPayment) {
    job.note = `${job.note}\nThe user has sent the sign-in code. Type ${CODE_MARK} where it belongs: the app puts the code in its place.`
    return false
  }
  const [field] = asked.fields
  const act = async (step: PlannedStep, on: Snapshot) =>
    lvLine5(message, await lvDoAction76(task, step, { message, run, page: on }))
  run.entersCode = true
  job.isOutdated = false
  try {
    await act({ action: 'type', element: field!.i, text: CODE_MARK }, page)
    // Many pages go on by themselves with the last digit.
    const now = run.stopped ? null : await look(job)
    // The user has seen what it would do there, and doesn't want that.
    if (job.isOutdated) return true
    const button = now && now.url === page.url && codeButton(now, field!)
    if (button && !run.stopped) {
      await act({ action: 'click', element: button.i }, now)
      if ((await isRefused(job, page.url)) && !job.isOutdated) {
        const why = 'The site did not accept that code.'
        lvLine5(message, why)
        waitForCode(message, lvHost102(page.url))
        showQuestion(message, `${why} `)
      }
    }
  } catch {
    return false
  } finally {
    run.entersCode = false
  }
  return true
}
