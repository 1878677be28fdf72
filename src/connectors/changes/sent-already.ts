type Outcome = 'ok' | 'uncertain' | 'denied'

interface Entry {
  outcome: Outcome
  at: number
  /** How it stood before the order left, by which it is seen later whether it has arrived. */
  before?: unknown
}

/** What has become of each change since the page was opened, so that none whose answer was lost is sent twice. */
const ledger = new Map<string, Entry>()

/** The same change has the same key, in whatever order its values were gathered. */
export function ledgerKey127(service: string, op: string, params: Readonly<Record<string, unknown>>): string {
  const sorted = Object.fromEntries(Object.entries(params).sort(([one], [other]) => (one < other ? -1 : 1)))
  return `${service}|${op}|${JSON.stringify(sorted)}`
}

export const ledgerGet127 = (key: string): Entry | undefined => ledger.get(key)

export function ledgerSet127(key: string, outcome: Outcome, before?: unknown): void {
  ledger.set(key, { outcome, at: Date.now(), before })
}

/** Something has changed in what a service allows: what it refused before may be tried again. */
export function forgetRefusedWrites(service: string): void {
  for (const [key, { outcome }] of ledger) {
    if (outcome === 'denied' && key.startsWith(`${service}|`)) ledger.delete(key)
  }
}
