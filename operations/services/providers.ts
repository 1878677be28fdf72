/*
 * Builds the one frozen object through which outside callers reach the models. Many functions are
 * passed on untouched; a few are wrapped to fix an argument or to keep failures from reaching the
 * app. The two circuit functions come from a set made here, so the state they share belongs to
 * these callers alone. Three groups made elsewhere are spread in, and the whole is frozen at the
 * end.
 */
import { providerRelayChat76 } from '#models/backup-services'
import { UNIFIED_CATALOG76 } from '#models/catalogue'
import { circuitGroup85, classifyError72, createCircuits } from '#models/failures'
import { unifiedLegAvailable76, unifiedModelLeg76 } from '#models/is-set-up'
import { providerBroken, providerCurious, providerOstrel, providerPrexzy } from '#models/keyless'
import { providerCustom85 } from '#models/own-endpoint'
import { customConfigured85, customDisplayName85 } from '#models/own-endpoint-settings'
import { providerPollinations, providerPollinationsStream } from '#models/pollinations'
import { routeFast76 } from '#models/propose-intent'
import { providerUnified76, providerUnifiedStream76 } from '#models/relay-chat'
import type { AdapterServices, ModelCall, ModelMessage, RelayOptions } from '#models/types'
import { connectedServices } from '#operations/services/connected'
import { ownModels } from '#operations/services/own-models'
import { providerRoutes } from '#operations/services/provider-routes'

type Services = Partial<AdapterServices>

/** Callers from outside keep to circuits of their own: what fails for them rests for nobody else. */
const { circuitOpen85, noteCircuit85 } = createCircuits()
/**
 * Gives a `noteWalkLegsDown76` that does nothing, so that legs which fail in an outside call
 * aren't noted for the app. The caller's services are spread last: one who brings a function of
 * that name gets it used.
 */
const apart = (services?: Services): Services => ({ noteWalkLegsDown76: () => undefined, ...services })

/**
 * Where two entries share a name, the later one holds, so the order of the spreads counts and
 * `providerRoutes` has the last word.
 */
const providers = {
  providerPollinations,
  providerPollinationsStream,
  // Fixes the sixth argument at 'chat', which outside callers therefore can't choose. Their
  // services come sixth here and are moved to the seventh place.
  providerRelayChat76: (
    route: string,
    model: string,
    messages: ModelMessage[],
    signal?: AbortSignal,
    internal?: boolean,
    services?: Services,
  ): Promise<string> => providerRelayChat76(route, model, messages, signal, internal, 'chat', services),
  providerOstrel,
  providerBroken,
  providerCurious,
  providerPrexzy,
  UNIFIED_CATALOG76,
  unifiedLegAvailable76,
  unifiedModelLeg76,
  // This call and its streaming twin below hand their services through `apart`; the other entries
  // don't.
  providerUnified76: (
    messages: ModelMessage[],
    options?: RelayOptions,
    signal?: AbortSignal,
    services?: Services,
  ): Promise<string> => providerUnified76(messages, options, signal, apart(services)),
  providerUnifiedStream76: (
    messages: ModelMessage[],
    onText: ModelCall['onText'],
    options?: RelayOptions,
    signal?: AbortSignal,
    services?: Services,
  ): Promise<string> => providerUnifiedStream76(messages, onText, options, signal, apart(services)),
  providerCustom85,
  ...ownModels,
  ...connectedServices,
  customConfigured85,
  customDisplayName85,
  routeFast76,
  classifyError72,
  circuitGroup85,
  circuitOpen85,
  noteCircuit85,
  ...providerRoutes,
}

/** The ways to the models under their published names, for callers that know them by name alone. */
export const Providers: Readonly<typeof providers> = Object.freeze(providers)
