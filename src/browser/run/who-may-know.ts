import { isErrand } from '#browser/errands'
import { plansDeed, wantsChange } from '#browser/task/what-was-seen'
import type { BrowserTask } from '#chats/browser-cards'

/** Their own words order something there, or name the sign-ins, before any page has had a say. Who is to “look up parcel 7741” only reads. */
export function isForThemselves(task: BrowserTask): boolean {
  const { isForUser, profile107, goals = [], goalsOverflow76 = [], instruction = '' } = task
  const whole = { ...task, goals: [...goals, ...goalsOverflow76] }
  return Boolean(isForUser || profile107) || wantsChange(whole) || (plansDeed(whole) && isErrand(instruction))
}

/**
 * The sites that may learn there who the user is. Where they lead elsewhere, the server goes on as nobody. Without a list all may: where something is
 * ordered, a page leads on to whoever is paid, whose window has to know the one below it. Only what the assistant opens by itself stays apart there.
 */
export const mayKnow = (task: BrowserTask, opens: boolean): readonly string[] | undefined =>
  opens || !isForThemselves(task) ? (task.knownAt ?? []) : undefined
