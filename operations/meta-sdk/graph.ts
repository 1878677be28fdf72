/*
 * Sends Graph requests through adapters, and settles field choices, usage advice, debug summaries
 * and delete shapes without any call. The operations that use a session check the input and the
 * connection first, then that the adapters exist, and look the operation up before the real
 * request goes out. Batches accept reading only. A single call may change something if it is
 * confirmed and isn't meant for Ads, and that rule is applied once to the method the caller names
 * and again to the one the lookup reports.
 */
import { numberFrom } from '#operations/kit/read'
import {
  call,
  callR19,
  denied,
  entire,
  has,
  id,
  invalid,
  isConfirmed,
  isPath,
  isReading,
  methodOf,
  missing,
  type Operation,
  type Result,
  ready,
  services,
  sessionFrom,
  text,
  texts,
  unconfirmed,
} from '#operations/meta-sdk/frame'
import { isRecord, listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'

/**
 * The bound in isBatch and also the limit told to the adapters. The messages spell out "fifty" and
 * have to change with it.
 */
export const mostCalls = 50

/** Each stands for itself; a batch is refused whole when one of them would change something. */
function batchFrom(given: unknown): { operation: string; method: string; path: string; params: unknown }[] | null {
  const items = listOf(given).map((item) => {
    const { operation, path, params } = recordOf(item)
    // A path over 500 characters becomes empty and then fails isPath, so it is refused instead of
    // pointing elsewhere after a cut. An item without a method counts as GET.
    return { operation: id(operation), method: methodOf(item), path: entire(path, 500), params: params ?? {} }
  })
  // For an empty list every is true and an empty batch would pass, so callers run isBatch first.
  return items.every(({ operation, method, path }) => operation && isReading(method) && isPath(path)) ? items : null
}

const isBatch = (given: unknown): boolean => {
  const { length } = listOf(given)
  return length > 0 && length <= mostCalls
}

const batchMetaApiCallsR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  if (!isBatch(input.calls)) return invalid('Provide between one and fifty batch calls.')
  const session = sessionFrom(input)
  if (!session) return missing('A verified account connection is required.')
  const calls = batchFrom(input.calls)
  if (!calls) return denied('This batch accepts verified read-only requests only.')
  // Looking for both adapters before calling the first avoids verifying a batch that couldn't be
  // sent afterwards.
  if (!has(adapters, 'verifyGeneratedMetaOperationSet', 'executeMetaReadBatch')) {
    return missing('The generated operation table and read-only batch relay are not verified.')
  }
  const { apiVersion, connectionRef } = session
  // The batch items name no service, so the operations are checked against the whole list of
  // services.
  const set = { services, operations: calls.map(({ operation }) => operation), apiVersion, connectionRef }
  const known = await call(adapters, 'verifyGeneratedMetaOperationSet', set)
  if (!known.ok) return known
  const batch = { calls, session, maxBatch: mostCalls, relayOnly: true, credentialsRemainInWorker: true }
  return call(adapters, 'executeMetaReadBatch', batch)
}

const batchMetaGraphRequestsR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  if (!isBatch(input.requests)) return invalid('Provide between one and fifty Graph requests.')
  const requests = batchFrom(input.requests)
  if (!requests) return denied('This browser batch accepts verified read-only requests only.')
  const terms = { maxCalls: mostCalls, perRequestResults: true, credentialsRemainInSecureStore: true }
  const absent = 'The native Graph request batch bridge is not included in this site build.'
  return call(adapters, 'executeNativeGraphRequestBatch', { requests, ...terms }, absent)
}

/** What stands against a call with this method, if anything. */
function objection(service: string, method: string, input: unknown): Result | null {
  // Reading passes without confirmation, for Ads too. The Ads refusal comes before the question of
  // confirmation, so nobody is asked to confirm a change that would be denied anyway.
  if (isReading(method)) return null
  if (service === 'meta_ads') return denied('Live Ads write operations are not offered.')
  return isConfirmed(input) ? null : unconfirmed('Confirm before sending this change.')
}

const runMetaApiAsyncR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // The length limit is lifted because the name is looked up as a whole.
  const operation = id(input.operation, Number.POSITIVE_INFINITY)
  if (!operation) return invalid('A verified operation name is required.')
  const session = sessionFrom(input)
  if (!session) return missing('A verified account connection is required.')
  const service = text(input.service, 40)
  if (!services.includes(service)) return invalid('Choose a supported connector service.')
  // An absent method becomes GET and "post" becomes POST, so the list below needs capitals only.
  const method = methodOf(input)
  if (!['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'].includes(method)) {
    return invalid('The request method is not supported.')
  }
  // A first check on the method the caller names, which spares the lookup for a change that can't
  // go ahead.
  const refusal = objection(service, method, input)
  if (refusal) return refusal
  if (!has(adapters, 'resolveGeneratedMetaOperation', 'callMetaSdkOperation')) {
    return missing('The generated operation table and relay caller are not verified.')
  }
  const { apiVersion } = session
  const known = await call(adapters, 'resolveGeneratedMetaOperation', { service, operation, apiVersion })
  if (!known.ok) return known
  // What the operation really does counts, not what the caller calls it.
  const real = recordOf(known.data).method ? methodOf(known.data) : method
  // A call sent as GET whose operation resolves to POST passes the first check but stops here: for
  // Ads it is denied, elsewhere it needs confirmation.
  const second = objection(service, real, input)
  if (second) return second
  // The method sent is the one just checked, not the one the caller named.
  const request = { service, operation, params: input.params ?? {}, session, method: real }
  return call(adapters, 'callMetaSdkOperation', { ...request, promiseResult: true, relayOnly: true })
}

export function buildMetaFieldSelectionR20(given?: unknown): Result {
  if (!isRecord(given)) return invalid('An object type and field list are required.')
  const objectType = id(given.objectType, 80)
  // The names are trimmed before duplicates and empty ones drop out, so ['id', ' id', ''] becomes
  // ['id']. Only the first 100 entries are read.
  const fields = [...new Set(texts(given.fields, 100, 100))].filter(Boolean)
  // One bad name refuses the whole list. Letters, digits and underscores are allowed after a first
  // letter, so "*" and a nested "a{b}" both fail.
  if (!objectType || fields.length === 0 || !fields.every((field) => /^[A-Za-z]\w*$/.test(field))) {
    return invalid('Choose explicit field names; wildcard fields are not allowed.')
  }
  return ready('fields-ready', { objectType, fields, wildcardAllowed: false })
}

export function buildSafeMetaDebugRequestR20(given?: unknown): Result {
  if (!isRecord(given)) return invalid('A request summary is required.')
  const enabled = given.enabled === true
  // The summaries pass only when enabled is literally true. Their masking happens in ready, which
  // cleans the data of each result, so it must not be bypassed.
  return ready('debug-policy-ready', {
    enabled,
    request: enabled ? (given.requestSummary ?? {}) : null,
    response: enabled ? (given.responseSummary ?? {}) : null,
    includeHeaders: false,
    includeCredentials: false,
    includeRawBody: false,
    redactionAlwaysOn: true,
  })
}

const usageFields = ['call_count', 'total_cputime', 'total_time']

function usageFrom(header: unknown): Record<string, number> | null {
  // A header may come as JSON text or already parsed. Text that can't be parsed ends as null and
  // so counts as no usage.
  const parsed = typeof header === 'string' ? safely(() => JSON.parse(header) as unknown, null) : header
  // Values are held between 0 and 100: a call_count of 120 becomes 100 and one of -5 becomes 0.
  // Those that aren't finite numbers are dropped.
  const told = usageFields
    .map((name) => [name, numberFrom(recordOf(parsed)[name])] as const)
    .filter(([, value]) => Number.isFinite(value))
    .map(([name, value]) => [name, Math.min(100, Math.max(0, value))])
  // Null instead of an empty record lets the caller see that nothing was recognised.
  return told.length > 0 ? Object.fromEntries(told) : null
}

/**
 * The highest threshold must stay first, because find takes the first one that fits: in rising
 * order a peak of 95 would stop at 50 and get 10 seconds instead of 60.
 */
const delays = [
  [90, 60_000],
  [75, 30_000],
  [50, 10_000],
] as const

/** Advice; nobody waits or tries again by it alone. */
export function applyMetaRateLimitPolicyR20(given?: unknown): Result {
  if (!isRecord(given)) return invalid('Usage headers are required.')
  const headers = recordOf(given.headers)
  const appUsage = usageFrom(headers['x-app-usage'] ?? headers['X-App-Usage'])
  const accountUsage = usageFrom(headers['x-ad-account-usage'] ?? headers['X-Ad-Account-Usage'])
  if (!appUsage && !accountUsage) return missing('No recognised usage information was returned.')
  // At least one of the two has a value by now; without the check above, Math.max would get no
  // arguments and give -Infinity. With peaks of 40 and 80 the result is 80, which passes over 90,
  // meets 75 and advises 30 seconds. Below 50 the delay is 0.
  const peak = Math.max(...Object.values({ ...appUsage }), ...Object.values({ ...accountUsage }))
  const recommendedDelayMs = delays.find(([from]) => peak >= from)?.[1] ?? 0
  const advice = { appUsage, accountUsage, recommendedDelayMs, retryAutomatically: false, maximumAutomaticRetries: 0 }
  return ready('rate-limit-policy-ready', advice)
}

/**
 * Describes a deletion and calls nothing; the flags tell the receiver that it is only a shape.
 */
export function buildMetaDeleteEdgeRequestR20(given?: unknown): Result {
  const objectId = id(recordOf(given).objectId)
  const objectType = text(recordOf(given).objectType, 30)
  if (!objectId || !['campaign', 'adset', 'ad'].includes(objectType)) return invalid('Choose an ad object and its id.')
  const shape = { pattern: 'object.delete', method: 'DELETE', objectType, objectId }
  return ready('delete-pattern-ready', { ...shape, requestOnly: true, liveDeleteEnabled: false, noRelayCall: true })
}

export function defineMetaBrowserBundleContractR20(given?: unknown): Result {
  return ready('bundle-contract-ready', {
    format: 'UMD',
    globalName: id(recordOf(given).globalName || 'VexoraMetaSdk', 80),
    commonJs: true,
    browserGlobal: true,
    noBundlerRuntimeRequired: true,
    bundleProduced: false,
    generatedOnlyByVerifiedBuild: true,
  })
}

const usualFields = ['account_id', 'campaign_name', 'impressions', 'clicks', 'spend', 'actions']

export const getMetaInsightsWithActionBreakdownsR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const accountId = id(input.accountId)
  const session = sessionFrom(input)
  if (!accountId || !session) return invalid('A verified account and date range are required.')
  // The usual fields step in only when none were given. An empty list is still refused by the
  // selection, whose answer is returned unchanged.
  const selection = buildMetaFieldSelectionR20({ objectType: 'ad_account', fields: input.fields ?? usualFields })
  if (!selection.ok) return selection
  const breakdowns = texts(input.actionBreakdowns, 20, 80).filter(Boolean)
  if (breakdowns.length === 0 || !breakdowns.every((name) => /^[A-Za-z]\w*$/.test(name))) {
    return invalid('Choose valid action breakdown fields.')
  }
  const range = await callR19(adapters, 'buildMetaInsightsDateRangeR19', input.dateRange ?? {})
  if (!range.ok) return range
  if (!has(adapters, 'resolveGeneratedMetaOperation', 'callMetaInsights')) {
    return missing('The generated account-insights operation and relay call are not verified.')
  }
  const asked = { service: 'meta_ads', operation: 'ads.insights.account' }
  const { apiVersion } = session
  const known = await call(adapters, 'resolveGeneratedMetaOperation', { ...asked, apiVersion })
  // A failed lookup is itself the refusal. If the lookup names no method it counts as GET; any
  // method that isn't reading is denied here even when confirmed, since the service is Ads.
  const refusal = known.ok ? objection(asked.service, methodOf(known.data), input) : known
  if (refusal) return refusal
  const preset = text(input.datePreset, 80)
  // Order matters in this record: the date range is spread after the preset, so a date_preset it
  // holds wins, while the checked fields, breakdowns and session come later and can't be replaced
  // by it.
  return call(adapters, 'callMetaInsights', {
    ...asked,
    accountId,
    ...(preset && { date_preset: preset }),
    ...recordOf(range.data),
    fields: recordOf(selection.data).fields,
    action_breakdowns: breakdowns,
    session,
    relayOnly: true,
  })
}

export const graph = {
  batchMetaApiCallsR20,
  batchMetaGraphRequestsR20,
  buildSafeMetaDebugRequestR20,
  runMetaApiAsyncR20,
  buildMetaFieldSelectionR20,
  defineMetaBrowserBundleContractR20,
  applyMetaRateLimitPolicyR20,
  buildMetaDeleteEdgeRequestR20,
  getMetaInsightsWithActionBreakdownsR20,
}
