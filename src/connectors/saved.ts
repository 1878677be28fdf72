import { aboutOwnServer } from '#connectors/about-own-server'
import type { CustomConnector } from '#connectors/records'
import type { Fields } from '#core/fields'
import { isRecord, map, rowsLike } from '#core/readers'
import type { Connector } from '#core/records'

interface Saved {
  connectors76: Connectors
}

/** By the name of the service. Under “custom” lies the list of the user's own servers, which has none of a record's fields. */
type Connectors = Record<string, Connector> & { custom?: Connector & CustomConnector[] }

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  connectors76: { first: () => ({}), read: readConnectors, reset: true },
}

const readOwnServers = rowsLike(() => ({ id: '', name: '', url: '', authMode: '' }))

/** By their id, and among them the list of the user's own. */
function readConnectors(value: unknown): Connectors | undefined {
  const known: Connectors | undefined = map(value)
  if (known && isRecord(value) && Array.isArray(value.custom)) {
    const servers = readOwnServers(value.custom)!.filter(({ id }) => id)
    Object.assign(known, { custom: servers.map((one) => ({ ...one, ...aboutOwnServer(one.authMode) })) })
  }
  return known
}
