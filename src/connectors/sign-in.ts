import { connFind76 } from '#connectors/find-connector'
import { legsOfTile, type TileLeg } from '#connectors/operation-tables'
import { connectorRecord, serverHasKey } from '#connectors/records'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'

/** `readsOnly`: to change something there takes a key. */
interface AtPage {
  by: 'google' | 'microsoft' | 'own'
  provider: string
  service: string
  readsOnly?: true
}

/** How a connector lets us in. With a provider the user signs in at its page; `own` is the service's own one. */
export type SignIn =
  | AtPage
  /** Typed on its detail screen: one key, or the credentials of an app. */
  | { by: 'key' | 'credentials' }
  /** The server has a key of its own. */
  | { by: 'server' }
  | { by: 'nothing' }

/** The one place that knows it. Whoever wants to show, start or check a connection asks here. */
export function signInOf(id: string): SignIn {
  const entry = connFind76(id)
  if (entry && 'provider' in entry && entry.provider === 'google') {
    return { by: 'google', provider: 'google', service: id }
  }
  // Where a tile has several services, the first one stands for all.
  const first = legsOfTile(id).find((leg) => Object.keys(legIn(leg).ops).length > 0)
  if (!first) return { by: 'nothing' }
  const { service } = first
  switch (legIn(first).auth) {
    case 'google':
      return { by: 'google', provider: 'google', service }
    case 'microsoft':
      return { by: 'microsoft', provider: 'microsoft', service }
    case 'oauth':
      return { by: 'own', provider: service, service }
    case 'apikey':
      return (isSignedIn(id) && pageBeside(first)) || { by: 'key' }
    case 'oauth_s2s':
      return { by: 'credentials' }
    case 'firecrawl':
      return { by: 'server' }
  }
}

/** Where users can do so instead of typing a key. */
function pageBeside(leg: TileLeg): AtPage | null {
  const { service } = leg
  return legIn(leg).signsInToRead ? { by: 'own', provider: service, service, readsOnly: true } : null
}

/** Or is about to. A key comes without all that. */
function isSignedIn(id: string): boolean {
  const { state, scopeLevel, keyFingerprint } = connectorRecord(id) ?? {}
  return !keyFingerprint && (state === 'pending' || scopeLevel !== undefined)
}

/** The page where the user can sign in, whether or not a key would do as well. */
export function signInPage(id: string): AtPage | null {
  const way = signInOf(id)
  if ('provider' in way) return way
  const [leg] = legsOfTile(id)
  return leg ? pageBeside(leg) : null
}

/** Where a key is asked for: the page that would do as well, once whoever runs the server has set it up. */
export function pageInstead(id: string): AtPage | null {
  const page = signInPage(id)
  return page?.readsOnly && fleet.health[RELAY65]?.signIns?.includes(page.provider) ? page : null
}

const legIn = ({ module, service }: TileLeg) => module.LEGS[service]!

export function connConnectable76(id: string): boolean {
  return signInOf(id).by !== 'nothing'
}

/** The provider doesn't know this server yet, or the server lacks the key. Until it has told, nobody is turned away. */
export function needsSetUp(id: string): boolean {
  const way = signInOf(id)
  if (way.by === 'server') return serverHasKey(id) === false
  const known = fleet.health[RELAY65]?.signIns
  return 'provider' in way && known !== undefined && !known.includes(way.provider)
}

/** Whether the app can do anything with it, once it is connected. */
export function connHasLegs112(id: string): boolean {
  return legsOfTile(id).length > 0
}
