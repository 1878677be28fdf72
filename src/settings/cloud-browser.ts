import { LV_BASE102, RELAY65 } from '#relay/deployment'
import { DAY_MS } from '#rules/time/calendar'

/** A browser on the user's own server may be used for as long as they like; one that others run may not. */
export function hasCloudBrowser(): boolean {
  const [browser, relay] = [LV_BASE102, RELAY65].map((base) => new URL(base, location.href).host)
  return browser !== relay
}

/** What is counted by day begins anew at midnight in Greenwich: at three in the morning in Nairobi. */
export function dayChange(now: number = Date.now()): string {
  const midnight = Math.ceil(now / DAY_MS) * DAY_MS
  return new Date(midnight).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })
}
