import { hasKey, providersRoutes20 } from '#assistant/provider-settings'
import { readDevice, writeDevice } from '#core/device-store'
import { isRecord, text } from '#core/readers'
import { unifiedLegAvailable76 } from '#models/is-set-up'
import type { LegHealth } from '#models/model-facts'
import { customConfigured85 } from '#models/own-endpoint-settings'
import { askServer, offeredModels } from '#relay/connected-server'
import { RELAY65 } from '#relay/deployment'
import { state as fleet, probeNodes76 } from '#relay/nodes'
import { listOf, recordOf } from '#rules/record'
import { atProvider, canTalk, legOfModel, nameAtOwnServer, OWN_SERVER } from '#rules/wire/models-by-service'
import type { CatalogueEntry } from '#rules/wire/provider-catalogue'

/** What the relay has last said of the models that are there, so that a list of them never waits for it. */
export interface KnownModels {
  /** Which services are set up. Without a word of the relay, nobody knows. */
  services: LegHealth | null
  /** Of the connected server. */
  address: string
  hasKey: boolean
  /** The one that answers unless another is chosen. */
  usual: string
  names: string[]
  /** What the providers offer whose keys the relay holds, by route. */
  provided: Record<string, string[]>
}

const key = 'vexora_models_known'

/** Read once, since a list asks for each of its rows. */
let known: KnownModels | undefined

export function knownModels(): KnownModels {
  known ??= readDevice(key, (value) => {
    const stored = isRecord(value) ? value : {}
    const names = Array.isArray(stored.names) ? stored.names.filter((name) => typeof name === 'string') : []
    return {
      services: isRecord(stored.services) ? (stored.services as LegHealth) : null,
      address: text(stored.address) ?? '',
      hasKey: stored.hasKey === true,
      usual: text(stored.usual) ?? '',
      names,
      provided: Object.fromEntries(
        Object.entries(recordOf(stored.provided)).map(([route, list]) => [route, listOf(list).map(String)]),
      ),
    }
  })
  const said = fleet.health[RELAY65]
  return { ...known, services: said ? (said.providers ?? {}) : known.services }
}

/** @internal For tests, which begin anew. */
export function forgetKnownModels(): void {
  known = undefined
}

/** The relay is Vexora's own server: it names what is set up, and the rest is of no use here. */
export function hasOwnRelay(): boolean {
  return knownModels().services?.[OWN_SERVER] === true
}

/** Each answer shows as soon as it is there. False when nobody has answered. */
export async function askForModels(changed: () => void): Promise<boolean> {
  const learn = (news: Partial<KnownModels>) => {
    const before = JSON.stringify(knownModels())
    known = { ...knownModels(), ...news }
    if (JSON.stringify(known) === before) return
    writeDevice(key, known)
    changed()
  }
  const services = probeNodes76().then(() => {
    const said = fleet.health[RELAY65]
    if (said) learn({ services: said.providers ?? {} })
    return said !== undefined
  })
  const connected = askServer('model').then((model) => {
    if (!model?.ok) return false
    const { url, name, hasKey, isThere } = model
    // The models of a server that is no longer the connected one are gone, and so are those of one that isn't there.
    const isSame = url === knownModels().address && isThere !== false
    learn({ address: url, usual: name, hasKey, ...(!isSame && { names: [] }) })
    return true
  })
  // A server that is at work may list nothing, and its models are still there.
  const offered = connected.then(async (isThere) => {
    const names = isThere ? await offeredModels('model') : []
    if (names.length > 0) learn({ names: names.filter(canTalk) })
  })
  const provided = services.then(async (isThere) => {
    if (isThere) learn({ provided: await modelsOfProviders() })
  })
  const answers = await Promise.all([services, connected, offered, provided])
  return answers[0] || answers[1]
}

async function modelsOfProviders(): Promise<KnownModels['provided']> {
  const routes = Object.entries(providersRoutes20()).filter(([, route]) => hasKey(route))
  if (routes.length === 0) return {}
  const { listModels } = await import('#models/routes/page')
  const lists = routes.map(async ([name, route]) => {
    const usual = { id: route.model } as CatalogueEntry
    const models = await listModels({ ...route, name, models: [usual] })
    return [name, models.map(({ id }) => id).filter(canTalk)] as const
  })
  return Object.fromEntries(await Promise.all(lists))
}

/** Why a chosen model can't answer now, or nothing when it can, as far as anybody knows. */
export function whyMissing(id: string): string {
  const leg = legOfModel(id)
  if (id.startsWith('vault87:')) return ''
  if (!leg) return 'no longer offered'
  if (leg === 'custom') return customConfigured85() ? '' : 'not set up yet'
  const { services, names } = knownModels()
  const provided = atProvider(id)
  if (provided) {
    const route = providersRoutes20()[provided.route]
    return !route ? 'no longer offered' : hasKey(route) ? '' : 'without a key on the server'
  }
  if (leg === OWN_SERVER)
    return names.length === 0 || names.includes(nameAtOwnServer(id)) ? '' : 'no longer on your server'
  const { available, reason } = unifiedLegAvailable76(leg, services ?? undefined)
  return available ? '' : reason || 'not switched on'
}
