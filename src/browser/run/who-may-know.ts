import { isErrand } from '#browser/errands'
import { plansDeed, wantsChange } from '#browser/task/what-was-seen'
import type { BrowserTask } from '#chats/browser-cards'

/** Their own words order something there, or name the sign-ins, before any page has had a say. Who is to “look up parcel 7741” only reads. */
export function isForThemselves(task: BrowserTask): boolean {
  const { isForUser, profile107, goals = [], goalsOverflow76 = [], instruction = '' } = task
  const whole = { ...task, goals: [...goals, ...goalsOverflow76] }
  return Boolean(isForUser || profile107) || wantsChange(whole) || (plansDeed(whole) && isErrand(instruction))
}

/** The sites that may learn there who the user is, also in an order. Where they lead elsewhere, the server goes on as nobody. */
export const mayKnow = ({ knownAt = [] }: BrowserTask): string[] => knownAt
