import { LV_BASE102, RELAY65 } from '#relay/deployment'

/** A browser on the user's own server may be used for as long as they like; one that others run may not. */
export function hasCloudBrowser(): boolean {
  const [browser, relay] = [LV_BASE102, RELAY65].map((base) => new URL(base, location.href).host)
  return browser !== relay
}
