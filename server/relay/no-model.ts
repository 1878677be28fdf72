import type { LegFailure, ModelFailure } from './failures'
import { type Leg, LOCAL } from './model-addresses'
import { listModels } from './model-server'
import { type Words, wordsIn } from './no-model-words'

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
  const words = wordsIn(language)
  const all = failures.flatMap(({ leg: id, failure }) => {
    const leg = legs.find((leg) => leg.id === id)
    return leg ? { leg, isOnPage: !set.includes(leg), failure } : []
  })
  const findings = [...new Set(await Promise.all(all.map((one) => findingFor(one, words, signal))))].join(' ')
  // A server that is there, or was, wants no other in its place.
  const isConnected = ({ leg, isOnPage, failure }: Finding) =>
    isOnPage || failure.code === 'PROVIDER_AUTH' || (failure.code === 'MODEL_NOT_ALLOWED' && leg.model !== '')
  const { notConnected, ways, key, name, finally: last } = words
  if (all.some(isConnected)) return `${findings}\n\n${last}`
  return `${notConnected} ${findings}

${ways(onPage)}

\`\`\`ini
MODEL_URL=https://models.example/v1
MODEL_KEY=${key}
MODEL_NAME=${name}
\`\`\`

${last}`
}

interface Finding {
  leg: Leg
  /** It was connected on the page, and not where Vexora is started. */
  isOnPage: boolean
  failure: ModelFailure
}

const onPage = '[Settings → Models](vexora://models)'

/** What stands in the way, with the place where it is put right. */
async function findingFor({ leg, isOnPage, failure }: Finding, words: Words, signal: AbortSignal): Promise<string> {
  const { url, model } = leg
  const isLocal = leg.id === LOCAL
  const place = (name: string) => (isOnPage ? onPage : `\`${isLocal ? 'MODEL' : leg.id.toUpperCase()}_${name}\``)
  if (failure.finding === 'stranger') return words.stranger(url, place('URL'))
  if (failure.finding === 'no handshake')
    return words.wrongKind(url, url.startsWith('https') ? 'http' : 'https', place('URL'))
  if (failure.code === 'PROVIDER_DOWN')
    return [words.silent(url), isOnPage && words.startOne(onPage)].filter(Boolean).join(' ')
  if (failure.code === 'PROVIDER_AUTH') return words.refused(url, place('KEY'))
  if (failure.code !== 'MODEL_NOT_ALLOWED') return ''
  if (!model) return words.empty(url)
  const offered = await listModels(leg, signal).catch(() => [])
  const others = offered.slice(0, 10).map((name) => `\`${name}\``)
  const missing = isOnPage ? words.goneModel(url, model) : words.noModel(url, model, place(isLocal ? 'NAME' : 'MODEL'))
  return others.length > 0 ? `${missing} ${words.offers(others.join(', '), onPage)}` : missing
}
