/*
 * Checks and settles what a provider call works with: its options, the catalogue in them, the set
 * of routes, and a snapshot of the chosen route. Options go through their checks in a fixed order,
 * and the first failure is thrown as an error with a code; only then are defaults filled in and
 * the result frozen. Route sets are judged without throwing, and the answer carries the code and
 * the sentence instead. Catalogue entries and routes are both checked down to their first fault,
 * which is worded to follow the name of the entry or route.
 */
import { type Cases, firstMatch } from '#rules/first-match'
import { isRecord, listOf, recordOf } from '#rules/record'
import { messageOf, textOf } from '#rules/text'
import { DS_DEFAULT_MAX_TOKENS, DS_DEFAULT_MODEL, DS_MAX_TOKENS_CAP, effortOf } from '#rules/wire/messages-request'
import { type Catalogue, DS_BUILTIN_CATALOG } from '#rules/wire/provider-catalogue'
import {
  DS_ROUTE_APIS,
  DS_ROUTE_KEY_RE20,
  defaultProvidersConfig20,
  dsErr,
  type Effort,
} from '#rules/wire/provider-routes'

export const DS_ROUTE_KEY_RE: RegExp = DS_ROUTE_KEY_RE20
export const DS_STREAM_IDLE_MS = 300_000
export const DS_FILES_TIMEOUT_MS = 20_000
export const DS_FILE_EXPIRES_MIN_S = 3600
export const DS_FILE_EXPIRES_MAX_S = 2_592_000
export const DS_QUOTA_CLEANUP_BATCH = 100

/** How long a provider keeps a picture, and how long before that it counts as gone. */
export const DS_FILE_LIFE_S = 604_800
export const DS_FILE_MARGIN_S = 3600
const mostCleanedUp = 1000
/**
 * JavaScript timers hold their delay as a signed 32-bit number. A greater one would fire almost at
 * once instead of late.
 */
const longestTimer = 2_147_483_647

export interface RouteOptions {
  baseURL: string
  model: string
  effort: Effort
  maxTokens: number
  catalog: Catalogue
  streamIdleTimeoutMs: number
  filesApiTimeoutMs: number
  fileExpiresAfterSeconds: number
  fileRefreshMarginSeconds: number
  fileQuotaCleanupBatch: number
}

/**
 * Effort is any string here, because it comes unchecked and is narrowed to `Effort` only while the
 * options are settled.
 */
export interface GivenOptions extends Partial<Omit<RouteOptions, 'effort'>> {
  effort?: string
  thinkingDisabled?: boolean
}

/**
 * Both ends are included, and fractions fail: 3600.5 is no valid expiry.
 */
const isWithin = (value: unknown, least: number, most: number): boolean =>
  Number.isSafeInteger(value) && (value as number) >= least && (value as number) <= most

/**
 * Unlike `isWithin` this lets fractions through, so 0.5 ms is accepted, while 0 and Infinity are
 * not.
 */
const isTimer = (value: unknown): boolean =>
  Number.isFinite(value) && Number(value) > 0 && Number(value) <= longestTimer

const timers = ['streamIdleTimeoutMs', 'filesApiTimeoutMs'] as const

/** Settles one call's options. A change of the settings reaches the next call only. */
export function resolveDeepSeekOptions(given: GivenOptions = {}): Readonly<RouteOptions> {
  // Asks whether the key is there, not whether it has a value. An explicit `baseURL: undefined` is
  // therefore checked and refused, while a missing one gets the default.
  const has = (name: keyof GivenOptions) => name in given
  const insist = (isFine: boolean, message: string, code = 'INVALID_REQUEST') => {
    if (!isFine) throw dsErr(code, message)
  }
  insist(
    !has('baseURL') || isPlainAddress(given.baseURL),
    'The DeepSeek base URL must be plain http(s) with no credentials, query, or fragment.',
  )
  const effort = effortOf(given.effort)
  if (!effort) throw dsErr('UNSUPPORTED_REASONING_EFFORT', `Unknown reasoning effort: ${given.effort}.`)
  insist(!given.thinkingDisabled || effort === 'off', 'Thinking disabled with a non-off effort is not allowed.')
  // Settled before the margin, whose upper limit depends on it: with the usual 604,800 a given
  // margin may be 604,799 at most.
  const expiry = has('fileExpiresAfterSeconds') ? given.fileExpiresAfterSeconds! : DS_FILE_LIFE_S
  insist(
    isWithin(expiry, DS_FILE_EXPIRES_MIN_S, DS_FILE_EXPIRES_MAX_S),
    'File expiry must be between 3600 and 2592000 seconds.',
  )
  insist(
    !has('fileRefreshMarginSeconds') || isWithin(given.fileRefreshMarginSeconds, 0, expiry - 1),
    'The file refresh margin must be non-negative and below the expiry.',
  )
  insist(
    !has('fileQuotaCleanupBatch') || isWithin(given.fileQuotaCleanupBatch, 1, mostCleanedUp),
    'The quota cleanup batch must be between 1 and 1000.',
  )
  for (const name of timers) {
    insist(!has(name) || isTimer(given[name]), `The timeout ${name} must be a positive finite number.`)
  }
  // Anything but an array gives way to the built-in catalogue. An empty array is kept, and then
  // the call has no models.
  const catalog = Array.isArray(given.catalog) ? given.catalog : DS_BUILTIN_CATALOG
  const problem = problemOf(catalog)
  if (problem) throw dsErr('INVALID_REQUEST', problem)
  // Freezing reaches only the top level. The catalogue's array is copied so that adding or
  // removing entries in the caller's array doesn't change this call, but the entries themselves
  // stay shared. An empty `model` falls back to the default, and `maxTokens` is cut to a whole
  // number and capped, so 999,999 becomes 256,000.
  return Object.freeze({
    baseURL: given.baseURL ?? defaultProvidersConfig20().routes['deepseek-official']!.baseURL,
    model: given.model || DS_DEFAULT_MODEL,
    effort,
    maxTokens:
      typeof given.maxTokens === 'number'
        ? Math.min(DS_MAX_TOKENS_CAP, Math.trunc(given.maxTokens))
        : DS_DEFAULT_MAX_TOKENS,
    catalog: [...catalog] as Catalogue,
    streamIdleTimeoutMs: given.streamIdleTimeoutMs ?? DS_STREAM_IDLE_MS,
    filesApiTimeoutMs: given.filesApiTimeoutMs ?? DS_FILES_TIMEOUT_MS,
    fileExpiresAfterSeconds: expiry,
    fileRefreshMarginSeconds: given.fileRefreshMarginSeconds ?? DS_FILE_MARGIN_S,
    fileQuotaCleanupBatch: given.fileQuotaCleanupBatch ?? DS_QUOTA_CLEANUP_BATCH,
  })
}

/**
 * `canParse` has to come first, since `new URL` throws on text that it can't read.
 */
function isWebAddress(text: unknown): text is string {
  return typeof text === 'string' && URL.canParse(text) && /^https?:$/.test(new URL(text).protocol)
}

function isPlainAddress(text: unknown): boolean {
  if (!isWebAddress(text)) return false
  const { username, password } = new URL(text)
  // Looks for the signs in the text itself, because a bare "?" or "#" at the end leaves `search`
  // and `hash` of a parsed URL empty.
  return !username && !password && !/[?#]/.test(text)
}

const isPositive = (value: unknown): boolean => isWithin(value, 1, Number.MAX_SAFE_INTEGER)
/**
 * Only undefined and null count as left out; 0, an empty string and false are given values and get
 * checked.
 */
const isGiven = (value: unknown): boolean => value !== undefined && value !== null
const isNamed = (value: unknown): value is string => typeof value === 'string' && value !== ''

type Entry = Record<string, unknown>

/** What is wrong with an entry of a catalogue, said behind "Catalog entry <id>". */
const entryFaults: Cases<Entry, string> = [
  [({ name }) => !isNamed(name), 'needs a non-empty name.'],
  [({ ctx }) => !isPositive(ctx), 'needs a positive context window.'],
  [({ maxTokens }) => !isPositive(maxTokens), 'needs a positive max output.'],
  [({ modalities }) => listOf(modalities).length === 0, 'needs at least one modality.'],
  [(entry) => strangeModality(entry) !== undefined, 'has an unknown modality: '],
  [
    ({ modalities, imagePixelBudget }) => isGiven(imagePixelBudget) && !listOf(modalities).includes('image'),
    'is text-only and cannot carry an image budget.',
  ],
  [
    ({ imagePixelBudget: budget }) => isGiven(budget) && budget !== 'low' && !isPositive(budget),
    'has a bad image pixel budget.',
  ],
  [
    ({ systemPromptUpdate: update }) => isGiven(update) && update !== 'in-history',
    'has an unknown system-prompt update mode.',
  ],
  [
    ({ toolUpdate: update }) => isGiven(update) && update !== 'in-history' && update !== 'addition-only',
    'has an unknown tool-update mode.',
  ],
  [({ imageDetail }) => isGiven(imageDetail), 'uses imageDetail, which is not supported.'],
]

/**
 * Serves twice: the table asks whether there is a strange modality, and `problemOf` then puts it
 * into the message.
 */
function strangeModality({ modalities }: Entry): unknown {
  return listOf(modalities).find((each) => each !== 'text' && each !== 'image')
}

/**
 * Gives the first problem as a sentence, or an empty string when there is none.
 */
function problemOf(catalogue: readonly unknown[]): string {
  const seen = new Set<string>()
  for (const entry of catalogue) {
    // The id comes before all else, as the other messages name the entry by it.
    if (!isRecord(entry) || !isNamed(entry.id)) return 'Every catalog entry needs a non-empty id.'
    const { id } = entry
    if (seen.has(id)) return `Two catalog entries share one id: ${id}.`
    seen.add(id)
    const fault = firstMatch(entryFaults, entry)
    // A fault that ends in ": " is unfinished and wants the strange modality behind it, as in "has
    // an unknown modality: smell." A new fault in the table must not end this way unless it means
    // the same.
    if (fault?.endsWith(': ')) return `Catalog entry ${id} ${fault}${strangeModality(entry)}.`
    if (fault) return `Catalog entry ${id} ${fault}`
  }
  return ''
}

export type RouteSetResult = { ok: true } | { ok: false; code: string; error: string }

/** Looks at a whole set of routes at once, so that a bad one never takes the place of the one in use. */
export function validateRouteSet(routes?: unknown): RouteSetResult {
  const refuse = (code: string, error: string) => ({ ok: false, code, error }) as const
  try {
    // No set at all counts as an empty one and is accepted.
    for (const [name, route] of Object.entries(routes ?? {})) {
      if (!DS_ROUTE_KEY_RE.test(name)) {
        const rule = 'Route names are lowercase letters, digits and hyphens, starting with a letter.'
        return refuse('UNSTORABLE_PROVIDER_ID', `Route name ${name} is not allowed. ${rule}`)
      }
      const fault = faultOf(route)
      if (fault) return refuse('INVALID_REQUEST', `Route ${name} ${fault}`)
    }
    return { ok: true }
  } catch (error) {
    // If reading a route throws, as a getter may, the caller still receives a refusal and no
    // exception.
    return refuse('INVALID_REQUEST', messageOf(error))
  }
}

/** Undefined for a route without fault. */
function faultOf(route: unknown): string | undefined {
  if (!isRecord(route)) return 'is not an object.'
  const { api, baseURL, models, modelOverrides, reasoningEffort } = route
  // The cast only satisfies the compiler: a value that is no string simply isn't found in the
  // list.
  if (!DS_ROUTE_APIS.includes(api as string)) {
    return `has an unknown api: ${textOf(api)}. The apis are ${DS_ROUTE_APIS.join(', ')}.`
  }
  if (isGiven(baseURL) && !isWebAddress(baseURL)) return 'has a bad base URL.'
  // Whether they are given counts, not whether they hold something, so an empty list beside an
  // empty map is refused too.
  if (isGiven(models) && isGiven(modelOverrides)) {
    return 'has both models and modelOverrides — use one or the other, never both.'
  }
  const ids = listOf(models).map((model) => recordOf(model).id)
  if (!ids.every(isNamed)) return 'has a model without an id.'
  // `indexOf` finds the first place of an id, so an id that stands anywhere else than there is a
  // repetition.
  const twice = ids.find((id, place) => ids.indexOf(id) !== place)
  if (twice) return `lists model ${twice} twice.`
  const unknown = Object.keys(recordOf(modelOverrides)).find((id) => !DS_BUILTIN_CATALOG.some((one) => one.id === id))
  // Compared with undefined because an empty string is a possible key, and it must be refused as
  // well. An "openai-compatible" route may serve models that the built-in catalogue can't know.
  if (unknown !== undefined && api !== 'openai-compatible') return `overrides an unknown model: ${unknown}.`
  return isGiven(reasoningEffort) && !isRecord(reasoningEffort) ? 'has a bad reasoningEffort map.' : undefined
}

export interface CallSnapshot {
  routeName: string
  route: Readonly<Record<string, unknown>> | undefined
  model: string
  /**
   * The route's own `keyRef`, or else the name of the route. Empty when no route was found.
   */
  keyRef: string
  reasoningEffort: string
  at: number
}

/** What a call works with from its start to its end, whatever is changed in the settings meanwhile. */
export function snapshotCall(
  routes: Readonly<Record<string, object>> | null | undefined,
  routeName?: string,
  model?: string,
  reasoningEffort?: string,
): Readonly<CallSnapshot> {
  const name = String(routeName ?? '')
  // Own properties only, or a name such as "constructor" would find something that every object
  // inherits.
  const found = routes && Object.hasOwn(routes, name) ? routes[name] : undefined
  // Copied before it is frozen, so that the settings stay changeable. The copy is shallow: objects
  // inside the route are still shared with them.
  const route = isRecord(found) ? Object.freeze({ ...found }) : undefined
  return Object.freeze({
    routeName: name,
    route,
    model: String(model ?? ''),
    keyRef: route ? String(route.keyRef || name) : '',
    reasoningEffort: String(reasoningEffort || 'off'),
    at: Date.now(),
  })
}
