import { limitsNow, spentToday } from '#browser/live/budget'
import { lvLine5 } from '#browser/task/narration'
import type { BrowserTask, Run } from '#browser/task/task-record'
import type { Message } from '#core/records'
import { pause } from '#relay/deadline'

/** Hosted browsers have a share for each day, and places for so many pages at once. */

const usual = { cap: 1000, wait: 45_000 }
const waits = { shortest: 3000, longest: 60_000 }

/** Told before anything is opened, where some of it is used. Why nothing may be opened any more, or nothing. */
export async function tellBudget(message: Message): Promise<string> {
  const limits = await limitsNow()
  if (!limits) return ''
  const { budgetUsed77: used = 0, budget, limits: time } = limits
  const cap = budget?.cap ?? usual.cap
  if (spentToday(limits))
    return budget
      ? `Couldn't start: today's browser budget is almost used up (${used} of ${cap} actions). It resets at 03:00.`
      : `Couldn't start: today's free browser time is almost used up (${Math.round(time?.usedBrowserTimeSeconds ?? 0)} of 600 seconds). It resets at 03:00.`
  if (budget && used > 0) {
    const left = Math.max(0, cap - used)
    lvLine5(message, `Browser budget today: ${used} of ${cap} actions used — ${left} left. It resets at 03:00.`)
  }
  return ''
}

export const isFull = (why: string): boolean => /as many pages open/i.test(why)

/** Another page may close soon. False where the reason is another one. */
export async function waitForPlace(message: Message, run: Run, why: string): Promise<boolean> {
  if (!isFull(why) && !/429|rate limit|no browser engine/i.test(why)) return false
  const told = Number(/retryAfter\s*[=:]?\s*(\d+)/i.exec(why)?.[1])
  const wait = told ? Math.min(Math.max(told, waits.shortest), waits.longest) : usual.wait
  lvLine5(
    message,
    `The browsers are busy right now (rate limit) - waiting ${Math.round(wait / 1000)} seconds and trying once more.`,
  )
  await pause(wait, run.stop.signal).catch(() => undefined)
  return !run.stopped
}

/** Why nothing more may be done in the browser today. Empty when it may, or when nobody can say. */
export async function lvBudgetSpent82(task: BrowserTask): Promise<string> {
  if (task.mcMode19) return ''
  const limits = await limitsNow()
  return limits ? spentToday(limits) : ''
}
