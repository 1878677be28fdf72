import { late } from '#core/late'
import { state as fleet, relayBases76 } from '#relay/nodes'
import { legOfModel } from '#rules/wire/models-by-service'

/** Which service has a model, and whether it can be asked at all. */

export interface Availability {
  available: boolean
  /** Shown beside a model that can't be picked. */
  reason: string
}

const reasons: Readonly<Record<string, string>> = { openrouter: 'no key yet', workersai: 'not switched on yet' }

/** Only a leg that the relay reports as missing is out: of any other, asking it will tell. */
export function unifiedLegAvailable76(leg: string, providers?: Readonly<Record<string, unknown>>): Availability {
  const available = providers?.[leg] !== false
  return { available, reason: available ? '' : (reasons[leg] ?? 'not set up yet') }
}

/**
 * Whether the page may ask a service by itself. One that neither the relay nor a node has would only cost time, and a
 * relay with a model of the user's own passes words on itself: only when that model is down, not when it is slow.
 */
export function isSetUp(leg: string): boolean {
  return relayBases76().some((base) => {
    const providers = fleet.health[base]?.providers
    return providers?.local !== true && unifiedLegAvailable76(leg, providers).available
  })
}

/**
 * The relay's own model is served for a key: it orders what the user means. A small one at home errs every day, so there the words of the message
 * have their say beside it.
 */
export function isCapable(): boolean {
  const [base = ''] = relayBases76()
  return fleet.health[base]?.providers?.keyed === true
}

/** The leg that serves a model. An own model that has not passed its test has none, so nobody can choose it. */
export function unifiedModelLeg76(model: string): string | null {
  const leg = legOfModel(model)
  if (leg) return leg
  const ref = late.vaultRefOfModel87?.(model)
  return ref && late.vaultModelVerified87?.(ref) ? 'vault87' : null
}
