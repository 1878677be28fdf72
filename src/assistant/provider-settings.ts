import { state } from '#core/state'
import type { RouteInUse } from '#models/types'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { isRecord } from '#rules/record'
import { atProvider } from '#rules/wire/models-by-service'
import { defaultProvidersConfig20, type ProviderRoute, type ProvidersConfig } from '#rules/wire/provider-routes'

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

/** A model is told of a route only when that is how it is asked. */
export function activeProviderLine(pickedModel?: string): string {
  const route = answeringRoute(pickedModel)
  return route ? lineFor(route) : ''
}

function lineFor({ name, displayName, model, reasoningEffort }: RouteInUse): string {
  return `[ACTIVE PROVIDER] Answering through route ${name} (${displayName}), model ${model}, reasoning effort ${reasoningEffort}.`
}

/** The relay has no model to offer, as far as it knows. */
let isModelMissing = false

export function noteModel(isThere: boolean): void {
  isModelMissing = !isThere
}

export function lacksModel(): boolean {
  return isModelMissing
}

/** The relay says that it has no model. Which provider answers instead, if any can? */
export async function findStandIn(): Promise<RouteInUse | null> {
  await refreshProviderHealth20()
  noteModel(false)
  return answeringRoute()
}

/**
 * The route that is asked in the place of the relay's own models: that of the model which was chosen, or any that has its
 * key when there is no other model.
 */
export function answeringRoute(chosenModel: string = ''): RouteInUse | null {
  const { activeRoute, routes } = providersSettings20()
  const chosen = atProvider(chosenModel)
  if (chosen) {
    const route = Object.hasOwn(routes, chosen.route) && routes[chosen.route]
    // Without its key another model answers in its place, as for any other that is gone.
    return route && heldKey(route) !== false ? { ...inUse(chosen.route), model: chosen.name } : null
  }
  const name = isModelMissing && [activeRoute, ...Object.keys(routes)].find((one) => hasKey(routes[one]!))
  return name ? { ...inUse(name), standsIn: true } : null
}

/** Who answers with a model that only its provider has, or nothing for any other. */
export function providerOf(model: string): string {
  const route = atProvider(model)?.route ?? ''
  return providersRoutes20()[route]?.displayName ?? route
}

function inUse(name: string): RouteInUse {
  const { routes, deepseek } = providersSettings20()
  const route = routes[name]!
  return { ...route, name, reasoningEffort: route.api === 'deepseek' ? deepseek.effort : route.reasoningEffort }
}

export function hasKey(route: ProviderRoute): boolean {
  return heldKey(route) === true
}

/** What the relay says of the key. Each way of speaking has one provider behind it. */
export function heldKey({ api }: ProviderRoute): unknown {
  return relayKeys()[api === 'openai-compatible' ? 'openai' : api]
}

/** By provider. Nothing before the relay's first answer. */
export function relayKeys(): Record<string, unknown> {
  return { ...health?.providers, ...relayHealthProviders76() }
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
