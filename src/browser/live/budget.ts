import { sentences } from '#browser/live/sentences'
import type { BrowserLimits } from '#rules/live-view-routes'

/** Other workers than ours say less. */
export type Limits = { [Part in keyof BrowserLimits]?: Partial<BrowserLimits[Part]> }

const usual = { cap: 1000, refuseAt: 900, seconds: 540 }

/** Why no page is opened any more today; empty while there is something left. */
export function spentToday({ budgetUsed77: used, budget, limits, engines }: Limits): string {
  if (typeof used === 'number' && budget) {
    const { refuseAt = usual.refuseAt, cap = usual.cap } = budget
    return used >= refuseAt ? sentences.actionsSpent(used, cap) : ''
  }
  const seconds = limits?.usedBrowserTimeSeconds ?? 0
  const canStandIn = Object.values({ ...limits?.engines, ...engines }).some(Boolean)
  return seconds > usual.seconds && !canStandIn ? sentences.secondsSpent(seconds) : ''
}
