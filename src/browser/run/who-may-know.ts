import { isErrand } from '#browser/errands'
import { plansDeed, sentBy, wantsChange } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { isKnownWith } from '#rules/pages/site-of'

/**
 * Their own words order something there, or name the sign-ins, before any page has had a say. `further` is another address that they have named: once
 * all that they order was taken elsewhere, they only ask something there.
 */
export const isForThemselves = (task: BrowserTask, further = ''): boolean =>
  Boolean(task.isForUser || task.profile107) || (isOrdered(task) && !(further && onlyAsksAt(task, further)))

function onlyAsksAt(task: BrowserTask, url: string): boolean {
  const { goals = [], goalsOverflow76 = [] } = task
  const all = [...goals, ...goalsOverflow76]
  const orders = all.filter((goal) => wantsChange({ goals: [goal] }))
  // One order may take several steps at its site.
  const takers = new Set(sentBy(task).flatMap(({ to, weight, isTaken }) => (weight === 'deed' && isTaken ? to : [])))
  const isAllTaken = orders.length > 0 && takers.size >= orders.length
  return isAllTaken && orders.length < all.length && ![...takers].some((taker) => isKnownWith(taker, url))
}

/** Who is to “look up parcel 7741” only reads. */
export function isOrdered(task: BrowserTask): boolean {
  const { goals = [], goalsOverflow76 = [], instruction = '' } = task
  const whole = { ...task, goals: [...goals, ...goalsOverflow76] }
  return wantsChange(whole) || (plansDeed(whole) && isErrand(instruction))
}
