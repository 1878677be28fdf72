/*
 * Gathers constants, pure rules, upload helpers and the calls to the providers from several
 * modules into one object, under the names that callers know. Entries that need no services are
 * handed over as they are. The ones that do are built by `copyOf`: such a function takes the
 * caller's services as one more argument behind its own, picks the set of calls made from them or
 * from the page's, and passes on the rest. The choice is made anew at each call, so one caller's
 * services never stay for the next.
 */
import { type RouteCalls, routeCalls } from '#models/routes/calls'
import { type GivenServices, pageServices, servicesFrom } from '#models/routes/services'
import * as uploads from '#models/routes/upload-index'
import * as failures from '#operations/rules/failures'
import * as tokens from '#operations/rules/tokens'
import { serialiseChat } from '#operations/services/chain'
import { createDeepSeekStreamTranslator } from '#rules/wire/messages-answer'
import { serialiseDeepSeekMessages, toolInputForWire, validateToolPairing } from '#rules/wire/messages-history'
import { buildDeepSeekBody, DS_EFFORT_COPY, DS_MAX_TOKENS_CAP } from '#rules/wire/messages-request'
import * as catalogue from '#rules/wire/provider-catalogue'
import { classifyDeepSeekError, requestIdOf, retryAfterMs } from '#rules/wire/provider-failures'
import { resolveDeepSeekOptions, snapshotCall, validateRouteSet } from '#rules/wire/provider-options'
import { DS_PURPOSE_ALLOWLIST, purposeFor } from '#rules/wire/provider-routes'

/** Where a call takes its caller's services, behind all that it is told. */
type Published<Name extends keyof RouteCalls> = (
  ...given: [...Partial<Parameters<RouteCalls[Name]>>, services?: GivenServices]
) => ReturnType<RouteCalls[Name]>

/**
 * `place` is the index at which the services stand, and so also the number of arguments that the
 * call itself gets. It has to fit the parameters of the named call: with 3, arguments 0 to 2 are
 * passed on and argument 3 is read as services. Too small a number would take a real argument for
 * services and drop it from the call.
 */
function copyOf<Name extends keyof RouteCalls>(name: Name, place: number): Published<Name> {
  return (...given: unknown[]) => {
    // Found by position alone: whoever gives services but leaves out an earlier argument has to
    // write undefined in its place.
    const own = given[place] as GivenServices | undefined
    // The page's services are asked for here, at the call, and not while this module loads.
    const calls = routeCalls(own ? servicesFrom(own) : pageServices())
    const call = calls[name] as (...told: unknown[]) => ReturnType<RouteCalls[Name]>
    // Cut off at `place`, so that the services don't reach the call as an argument of its own.
    return call(...given.slice(0, place))
  }
}

/** The provider routes under their published names. */
export const providerRoutes = {
  DS_MAX_TOKENS_CAP,
  DS_BUILTIN_CATALOG: catalogue.DS_BUILTIN_CATALOG,
  DS_RETRYABLE_CODES: failures.DS_RETRYABLE_CODES,
  DS_PURPOSE_ALLOWLIST,
  DS_EFFORT_COPY,
  buildDeepSeekBody,
  classifyDeepSeekError,
  normalizeFailure: failures.normalizeFailure,
  retryAfterMs,
  requestIdOf,
  retryDelayMs: failures.retryDelayMs,
  retryDelayFor: failures.retryDelayFor,
  isRetryableCode: failures.isRetryableCode,
  deepSeekImageTokens: tokens.deepSeekImageTokens,
  deepSeekRequestImageDimensions: tokens.deepSeekRequestImageDimensions,
  priceTextBlock: tokens.priceTextBlock,
  priceMessage: tokens.priceMessage,
  estimateTurnTokens: tokens.estimateTurnTokens,
  deriveTurnTokenUsage: tokens.deriveTurnTokenUsage,
  gateModel: catalogue.gateModel,
  semverGte: catalogue.semverGte,
  resolveCatalog: catalogue.resolveCatalog,
  modalitiesFor: catalogue.modalitiesFor,
  validateToolPairing,
  toolInputForWire,
  serialiseDeepSeekMessages,
  createDeepSeekStreamTranslator,
  validUploadRecord: uploads.validUploadRecord,
  commitUpload: uploads.commitUpload,
  removeUploads: uploads.removeUploads,
  reusableUpload: uploads.reusableUpload,
  resolveDeepSeekOptions,
  validateRouteSet,
  snapshotCall,
  decodeBadge: catalogue.decodeBadge,
  warnOnce: uploads.warnOnce,
  purposeFor,
  serialiseChat,
  createUploadBackoff: uploads.createUploadBackoff,
  memoryUploadStore: uploads.memoryUploadStore,
  // Callers give the database factory inside an object, while the upload index takes it bare. With
  // no argument at all, undefined is handed on.
  openUploadDb: ({ indexedDB }: { indexedDB?: IDBFactory } = {}): Promise<uploads.UploadStore> =>
    uploads.openUploadDb(indexedDB),
  providerDeepSeek: copyOf('providerDeepSeek', 3),
  providerDeepSeekStream: copyOf('providerDeepSeekStream', 4),
  providerOpenAIChat: copyOf('providerOpenAIChat', 4),
  providerAnthropicChat: copyOf('providerAnthropicChat', 4),
  listModels: copyOf('listModels', 1),
  refreshListModels: copyOf('refreshListModels', 1),
  deepseekSearch: copyOf('deepseekSearch', 2),
  deepseekFetch: copyOf('deepseekFetch', 2),
}
