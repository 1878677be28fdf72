import { late } from '#core/late'
import { DAY_MS } from '#rules/time/calendar'

/** Until there is a browser that works for the user, nobody wants to know how long it may. */
export function hasCloudBrowser(): boolean {
  return Boolean(late.hasBrowserTask)
}

/** What is counted by day begins anew at midnight in Greenwich: at three in the morning in Nairobi. */
export function dayChange(now: number = Date.now()): string {
  const midnight = Math.ceil(now / DAY_MS) * DAY_MS
  return new Date(midnight).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })
}
