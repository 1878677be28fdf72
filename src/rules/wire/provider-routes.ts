/*
 * Holds the vocabulary of provider routes and turns stored settings of any shape into a usable
 * configuration. Reading starts from a fresh set of defaults and overwrites only what proves
 * valid, so damaged input costs no more than the damaged parts. Small helpers give undefined for a
 * bad value, and the caller then puts the default in its place.
 */
import { isRecord, recordOf } from '#rules/record'

/**
 * `as const` keeps the exact words, from which the type of a route's `api` is derived. A new word
 * here is at once accepted by the checks and by that type.
 */
const apis = ['deepseek', 'openai', 'anthropic', 'openai-compatible'] as const
/** How much a model thinks before it answers. */
export const DS_EFFORTS = ['off', 'low', 'high', 'max'] as const
/**
 * Has no `g` flag, and must not get one: shared by several callers, it would then remember its
 * last position between tests.
 */
const routeName = /^[a-z][a-z0-9-]*$/

/**
 * Typed as plain strings so that `includes` can be asked about words that aren't known yet.
 */
export const DS_ROUTE_APIS: readonly string[] = apis
export const DS_ROUTE_KEY_RE20: RegExp = routeName

/** What the relay is told that a request is for. */
export const DS_PURPOSE_ALLOWLIST: readonly string[] = ['chat', 'compaction', 'title', 'search', 'fetch', 'translate']

/**
 * Anything unknown, or no string at all, counts as "chat" instead of failing.
 */
export function purposeFor(purpose?: unknown): string {
  return typeof purpose === 'string' && DS_PURPOSE_ALLOWLIST.includes(purpose) ? purpose : 'chat'
}

/** An error that callers tell apart by its code. */
export function dsErr(code: string, message: string = ''): Error & { code: string } {
  // Without a message the code stands in for it, so the error is never blank.
  return Object.assign(new Error(message || code), { code })
}

export type Effort = (typeof DS_EFFORTS)[number]

export interface ProviderRoute {
  api: (typeof apis)[number]
  baseURL: string
  model: string
  displayName: string
  reasoningEffort: Effort
}

export interface ProvidersConfig {
  /** Always names one of `routes`. */
  activeRoute: string
  routes: Record<string, ProviderRoute>
  deepseek: { model: string; effort: Effort }
  webSearch: { provider: 'tavily' | 'deepseek' }
  webFetch: { provider: 'jina' | 'deepseek' }
  translator: { provider: 'bing' | 'google' | 'deepseek' }
}

const usualRoute = 'deepseek-official'

/**
 * Builds new objects at each call. `validateProvidersConfig20` writes into the result, and a
 * shared constant would carry one caller's settings over to the next.
 */
export function defaultProvidersConfig20(): ProvidersConfig {
  return {
    activeRoute: usualRoute,
    routes: {
      [usualRoute]: {
        api: 'deepseek',
        baseURL: 'https://api.deepseek.com/anthropic',
        model: 'deepseek-flash',
        displayName: 'DeepSeek',
        reasoningEffort: 'off',
      },
      openai: {
        api: 'openai',
        baseURL: 'https://api.openai.com/v1',
        model: 'gpt-4o-mini',
        displayName: 'OpenAI',
        reasoningEffort: 'off',
      },
      anthropic: {
        api: 'anthropic',
        baseURL: 'https://api.anthropic.com/v1',
        model: 'claude-sonnet-4-5',
        displayName: 'Anthropic',
        reasoningEffort: 'off',
      },
    },
    deepseek: { model: 'deepseek-flash', effort: 'off' },
    webSearch: { provider: 'tavily' },
    webFetch: { provider: 'jina' },
    translator: { provider: 'bing' },
  }
}

/** A whole, valid configuration from anything: one bad stored route never takes the good ones with it. */
export function validateProvidersConfig20(raw: unknown): ProvidersConfig {
  const config = defaultProvidersConfig20()
  if (!isRecord(raw)) return config
  const routes = readRoutes(raw.routes)
  // Valid stored routes replace the default ones as a whole and aren't merged with them: if only
  // `mine` is good, `openai` and `anthropic` are gone. Without a single good one the defaults
  // stay.
  if (Object.keys(routes).length > 0) config.routes = routes
  const names = Object.keys(config.routes)
  // Must run after the routes are settled. A stored name wins if its route survived, then the
  // usual route if it is still there, and otherwise the first one. There is always a first, since
  // an empty set never replaces the defaults.
  if (typeof raw.activeRoute === 'string' && names.includes(raw.activeRoute)) config.activeRoute = raw.activeRoute
  else if (!names.includes(config.activeRoute)) config.activeRoute = names[0]!
  if (isRecord(raw.deepseek)) {
    const { model, effort } = raw.deepseek
    // Model and effort are judged apart, so a bad effort doesn't cost a good model.
    config.deepseek.model = filled(model) ?? config.deepseek.model
    config.deepseek.effort = oneOf(DS_EFFORTS, effort) ?? config.deepseek.effort
  }
  config.webSearch.provider = oneOf(['tavily', 'deepseek'], recordOf(raw.webSearch).provider) ?? 'tavily'
  config.webFetch.provider = oneOf(['jina', 'deepseek'], recordOf(raw.webFetch).provider) ?? 'jina'
  config.translator.provider = oneOf(['bing', 'google', 'deepseek'], recordOf(raw.translator).provider) ?? 'bing'
  return config
}

function readRoutes(raw: unknown): Record<string, ProviderRoute> {
  const routes: Record<string, ProviderRoute> = {}
  if (!isRecord(raw)) return routes
  for (const [name, route] of Object.entries(raw)) {
    if (!routeName.test(name) || !isRecord(route)) continue
    const api = oneOf(apis, route.api)
    const model = filled(route.model)
    // These two have no sensible default, so a route without them is skipped. The other fields are
    // filled in: the name serves as display name, and a missing address becomes an empty string.
    if (!api || !model) continue
    routes[name] = {
      api,
      baseURL: filled(route.baseURL) ?? '',
      model,
      displayName: filled(route.displayName) ?? name,
      reasoningEffort: oneOf(DS_EFFORTS, route.reasoningEffort) ?? 'off',
    }
  }
  return routes
}

/**
 * An empty string counts as missing, so that it gives way to the default.
 */
const filled = (value: unknown): string | undefined => (typeof value === 'string' && value ? value : undefined)
/**
 * Returns the word from the list, not the value given, which lends it the narrow type without a
 * cast. Case counts: "Off" isn't "off".
 */
const oneOf = <const T extends string>(allowed: readonly T[], value: unknown): T | undefined =>
  allowed.find((word) => word === value)
