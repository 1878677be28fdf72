import { state } from '#core/state'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { defaultProvidersConfig20, type ProviderRoute, type ProvidersConfig } from '#rules/provider-routes'
import { isRecord } from '#rules/record'

/** How long the relay's word on its keys is good. */
const DS_HEALTH_MAX_AGE_MS = 300_000
const healthMs = 10_000

/** The routes as they are used. Whoever changes them calls `save()`; a call under way keeps the ones it began with. */
export function providersSettings20(): ProvidersConfig {
  state.providersConfig20 ??= defaultProvidersConfig20()
  return state.providersConfig20
}

export function providersRoutes20(): Record<string, ProviderRoute> {
  return providersSettings20().routes
}

/** Tells the model which route is set up, and which model this chat has picked instead. */
export function providerContextLine20(pickedModel?: string): string {
  const { activeRoute, deepseek } = providersSettings20()
  const route = providersRoutes20()[activeRoute]!
  const effort = route.api === 'deepseek' ? deepseek.effort : route.reasoningEffort
  const line = `[ACTIVE PROVIDER] Answering through route ${activeRoute} (${route.displayName}), model ${route.model}, reasoning effort ${effort}.`
  return pickedModel ? `${line} This chat picked model ${pickedModel} for the free walk.` : line
}

/** Nothing is answered through a route whose key the relay doesn't hold, so no model is told that it is. */
export function activeProviderLine(pickedModel?: string): string {
  const key = keyOf(providersSettings20().activeRoute)
  return key && relayHealthProviders76()[key] === false ? '' : providerContextLine20(pickedModel)
}

let health: { providers: Record<string, unknown>; at: number } | null = null
let refreshing: Promise<void> | null = null

/** Asks the relay which keys it holds. It never fails: what was known stays. */
export function refreshProviderHealth20(): Promise<void> {
  refreshing ??= askRelay().finally(() => {
    refreshing = null
  })
  return refreshing
}

/** Whether the relay holds the key of a route. Undefined when nobody knows, which never stands in a call's way. */
export function dsKeyConfigured20(route: string): boolean | undefined {
  if (!health || Date.now() - health.at > DS_HEALTH_MAX_AGE_MS) {
    void refreshProviderHealth20()
    return undefined
  }
  const held = health.providers[keyOf(route) ?? '']
  return typeof held === 'boolean' ? held : undefined
}

/** What the relay has last said of its services, to whoever looked after the connection. */
export function relayHealthProviders76(): Record<string, boolean> {
  return fleet.health[RELAY65]?.providers ?? {}
}

/** The relay's name for the key that a route needs. Of routes of the user's own it knows none. */
function keyOf(route: string): string | undefined {
  return ['deepseek', 'openai', 'anthropic'].find((key) => (key === 'deepseek' ? route.startsWith(key) : route === key))
}

async function askRelay(): Promise<void> {
  try {
    const response = await withTimeout(fetch(`${RELAY65}/health`), healthMs)
    const answer: unknown = response.ok ? await response.json() : null
    if (isRecord(answer) && isRecord(answer.providers)) health = { providers: answer.providers, at: Date.now() }
  } catch {
    // No verdict until it answers again.
  }
}
