import type { Fields } from '#core/fields'
import { isRecord, map } from '#core/readers'
import type { Connector } from '#core/records'

interface Saved {
  connectors76: Record<string, Connector>
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  connectors76: { first: () => ({}), read: readConnectors, reset: true },
}

/** By their id, and among them the list of the user's own. */
function readConnectors(value: unknown): Record<string, Connector> | undefined {
  const known: Record<string, Connector> | undefined = map(value)
  if (known && isRecord(value) && Array.isArray(value.custom)) {
    Object.assign(known, { custom: value.custom.filter(isRecord) })
  }
  return known
}
