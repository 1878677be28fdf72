import type { Generation } from '#core/generation'
import { late } from '#core/late'
import { servicesFor } from '#models/adapter-services'
import type { AdapterServices, ModelCall } from '#models/types'
import { VERSION } from '#rules/version'
import type { CatalogueEntry } from '#rules/wire/provider-catalogue'

/** What the calls to providers use of the app. */
export interface RouteServices
  extends Pick<AdapterServices, 'relayHeaders65' | 'genSignal' | 'toolsBody48' | 'purposeFor'> {
  deepseekFetch76: AdapterServices['relayFetch76']
  /** Whether the relay holds the key of a route. Only a plain no stands in the way. */
  keyConfigured(route: string): boolean | undefined
  appVersion: string
  routeTable(): Readonly<Record<string, object>>
  modelCache: Map<string, Listing>
}

/** What a route has offered, and when. */
export interface Listing {
  entries: CatalogueEntry[]
  at: number
}

const modelCache: RouteServices['modelCache'] = new Map()

/** The page's own. Callers within the app may bring some along. */
export function pageServices(given?: Partial<AdapterServices>): RouteServices {
  const { relayHeaders65, genSignal, toolsBody48, purposeFor, relayFetch76 } = servicesFor(given)
  return {
    relayHeaders65,
    genSignal,
    toolsBody48,
    purposeFor,
    deepseekFetch76: relayFetch76,
    keyConfigured: (route) => late.dsKeyConfigured20?.(route),
    appVersion: VERSION.app,
    routeTable: () => late.providersRoutes20?.() ?? {},
    modelCache,
  }
}

/** What a caller from outside hands over instead. */
export interface GivenServices
  extends Pick<RouteServices, 'deepseekFetch76' | 'relayHeaders65'>,
    Partial<Pick<RouteServices, 'genSignal' | 'toolsBody48' | 'appVersion' | 'modelCache'>> {
  /** One word for whichever route is called. */
  keyConfigured?: boolean
  routeTable?: Readonly<Record<string, object>>
}

export function servicesFrom(given: GivenServices): RouteServices {
  // Kept on the caller's own record, where the next call finds it.
  given.modelCache ??= new Map()
  return {
    ...given,
    purposeFor: pageServices().purposeFor,
    genSignal: given.genSignal ?? (() => undefined),
    toolsBody48: given.toolsBody48 ?? (() => ({})),
    keyConfigured: () => given.keyConfigured,
    appVersion: given.appVersion ?? '5.0.0',
    routeTable: () => given.routeTable ?? {},
    modelCache: given.modelCache,
  }
}

/** What every call to a provider may bring. */
export interface CallOptions {
  model?: string
  maxTokens?: number
  tools?: unknown[]
  purpose?: string
  /** Gets the whole text so far with each piece. */
  onText?: (text: string) => void
  onSign?: ModelCall['onSign']
  onAtWork?: ModelCall['onAtWork']
  /** The turn that it is made for. */
  generation?: Generation | null
}
