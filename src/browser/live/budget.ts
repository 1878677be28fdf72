import { sentences } from '#browser/live/sentences'
import { lvPost5 } from '#relay/live-view'
import { lvHost102 } from '#rules/pages/browser-address'
import type { Limits } from '#rules/wire/live-view-routes'

const patienceMs = 10_000

/** Where plain words are searched for. Null until the worker has said so, empty when it searches nowhere. */
let search: string | null = null

/** What the worker says of today. Null when it says nothing. */
export async function limitsNow(): Promise<Limits | null> {
  const limits = await lvPost5('/limits', null, patienceMs).catch(() => null)
  search = limits?.browser?.search ?? search
  return limits
}

const names: Record<string, string> = { 'duckduckgo.com': 'DuckDuckGo' }

/** The name of the search page: null and empty as above. */
export function searchName(): string | null {
  const host = search && lvHost102(search).replace(/^www\./, '')
  return host ? (names[host] ?? host) : host
}

const usual = { cap: 1000, refuseAt: 900, seconds: 540 }

/** What is used up for today. */
export function usedUp({ budgetUsed77: used, budget, limits, engines }: Limits): 'actions' | 'seconds' | null {
  if (typeof used === 'number' && budget) return used >= (budget.refuseAt ?? usual.refuseAt) ? 'actions' : null
  const canStandIn = Object.values({ ...limits?.engines, ...engines }).some(Boolean)
  return (limits?.usedBrowserTimeSeconds ?? 0) > usual.seconds && !canStandIn ? 'seconds' : null
}

/** Why no page is opened any more today; empty while there is something left. */
export function spentToday(told: Limits): string {
  const what = usedUp(told)
  if (what === 'actions') return sentences.actionsSpent(told.budgetUsed77!, told.budget?.cap ?? usual.cap)
  return what === 'seconds' ? sentences.secondsSpent(told.limits?.usedBrowserTimeSeconds ?? 0) : ''
}
