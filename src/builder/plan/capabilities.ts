import { late } from '#core/late'
import { isAble } from '#models/abilities'

/** What the app can do at this moment, in the order in which models are told. */
const capabilities = {
  browser: () => isAble('browser'),
  terminal: () => isAble('commands'),
  image: () => isAble('pictures'),
  vault: () => late.answerVaultQuery20 !== undefined,
  search: () => isAble('search'),
  weather: () => isAble('search'),
  // Until a server says otherwise.
  backgroundJobs: () => window.__jobsLive132 !== false,
}
type Capability = keyof typeof capabilities

export function getCapabilitySnapshot20(): Record<Capability, boolean> {
  const now = Object.entries(capabilities).map(([name, isThere]) => [name, isThere()])
  return Object.fromEntries(now) as Record<Capability, boolean>
}

/** So that no model denies a tool that is there. */
export function capabilityLine20(): string {
  const names = Object.entries(getCapabilitySnapshot20()).flatMap(([name, isThere]) => (isThere ? [name] : []))
  return `Capabilities available in this app: ${names.join(', ') || 'none'}. Never claim a listed capability is unavailable.`
}
