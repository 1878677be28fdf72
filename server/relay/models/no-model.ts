import { type ServerSays, serverSays } from '../../says'
import type { LegFailure, ModelFailure } from './failures'
import { type Leg, LOCAL } from './model-addresses'
import { listModels } from './model-server'

/**
 * What the user can do where no model answers. `set` are the servers that were named where Vexora is started; another one
 * was connected on the page.
 */
export async function howToConnect(
  legs: readonly Leg[],
  set: readonly Leg[],
  failures: readonly LegFailure[],
  language: string,
  signal: AbortSignal,
): Promise<string> {
  const say = serverSays(language)
  const all = failures.flatMap(({ leg: id, failure }) => {
    const leg = legs.find((leg) => leg.id === id)
    return leg ? { leg, isOnPage: !set.includes(leg), failure } : []
  })
  const findings = [...new Set(await Promise.all(all.map((one) => findingFor(one, say, signal))))].join(' ')
  // A server that is there, or was, wants no other in its place.
  const isConnected = ({ leg, isOnPage, failure }: Finding) =>
    isOnPage || failure.code === 'PROVIDER_AUTH' || (failure.code === 'MODEL_NOT_ALLOWED' && leg.model !== '')
  const last = say('model.last')
  if (all.some(isConnected)) return `${findings}\n\n${last}`
  // Whoever writes files for the server has read how, and a phone has none.
  return [`${say('model.notConnected')} ${findings}`.trim(), say('model.ways', { onPage }), last].join('\n\n')
}

interface Finding {
  leg: Leg
  /** It was connected on the page, and not where Vexora is started. */
  isOnPage: boolean
  failure: ModelFailure
}

const onPage = '[Settings → Models](vexora://models)'

/** What stands in the way, with the place where it is put right. */
async function findingFor({ leg, isOnPage, failure }: Finding, say: ServerSays, signal: AbortSignal): Promise<string> {
  const { url, model } = leg
  const isLocal = leg.id === LOCAL
  const place = (name: string) => (isOnPage ? onPage : `\`${isLocal ? 'MODEL' : leg.id.toUpperCase()}_${name}\``)
  if (failure.finding === 'stranger') return say('model.stranger', { url, place: place('URL') })
  if (failure.finding === 'no handshake')
    return say('model.wrongKind', { url, other: url.startsWith('https') ? 'http' : 'https', place: place('URL') })
  // Nobody has named it: it was only tried.
  if (failure.code === 'PROVIDER_DOWN' && isLocal && !leg.isSet && !isOnPage) return ''
  if (failure.code === 'PROVIDER_DOWN')
    return [say('model.silent', { url }), isOnPage && say('model.startOne', { onPage })].filter(Boolean).join(' ')
  if (failure.code === 'PROVIDER_AUTH') return say('model.refused', { url, place: place('KEY') })
  if (failure.code !== 'MODEL_NOT_ALLOWED') return ''
  if (!model) return say('model.empty', { url })
  const offered = await listModels(leg, signal).catch(() => [])
  const others = offered.slice(0, 10).map((name) => `\`${name}\``)
  const missing = isOnPage
    ? say('model.goneModel', { url, model })
    : say('model.noModel', { url, model, place: place(isLocal ? 'NAME' : 'MODEL') })
  return others.length > 0 ? `${missing} ${say('model.offers', { names: others.join(', '), onPage })}` : missing
}
