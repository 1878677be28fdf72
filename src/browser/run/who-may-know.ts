import { isErrand } from '#browser/errands'
import { plansDeed, wantsChange } from '#browser/task/what-was-seen'
import type { BrowserTask } from '#chats/browser-cards'

/** Their own words order something there, or name the sign-ins, before any page has had a say. */
export const isForThemselves = (task: BrowserTask): boolean =>
  Boolean(task.isForUser || task.profile107) || isOrdered(task)

/** Who is to “look up parcel 7741” only reads. */
export function isOrdered(task: BrowserTask): boolean {
  const { goals = [], goalsOverflow76 = [], instruction = '' } = task
  const whole = { ...task, goals: [...goals, ...goalsOverflow76] }
  return wantsChange(whole) || (plansDeed(whole) && isErrand(instruction))
}
