import { numberFrom, numberWithin, textFrom } from '#operations/kit/read'
import { digestOf, tooLong } from '#operations/meta-business/frame'
import {
  call,
  callR19,
  clean,
  denied,
  type Input,
  id,
  invalid,
  isReading,
  isVersion,
  methodOf,
  missing,
  type Operation,
  plainText,
  type Result,
  ready,
  refuse,
  result,
  sessionFrom,
  text,
  texts,
} from '#operations/meta-sdk/frame'
import {
  buildMetaFieldSelectionR20,
  buildSafeMetaDebugRequestR20,
  getMetaInsightsWithActionBreakdownsR20,
  mostCalls,
} from '#operations/meta-sdk/graph'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * Requests as the SDKs for Java, PHP and Ruby shape them. Most are shapes alone: what would change something says that
 * it is a request only, and nothing sends it.
 */

const notConnected = 'A verified account connection is required.'
const patterns = { asyncCallPattern: 'runMetaApiAsyncR20', rateLimitPolicy: 'applyMetaRateLimitPolicyR20' }

export function buildJavaApiContextR20(given?: unknown): Result {
  const input = recordOf(given)
  const session = sessionFrom(input)
  if (!session) return missing('A Worker-issued account connection is required.')
  if (input.token || input.appSecret || input.app_secret) {
    return denied('Credentials must remain in the Worker; pass only the connection reference.')
  }
  const { connectionRef, apiVersion } = session
  const held = { tokenHeldByWorker: true, appSecretProofComputedByWorker: true }
  const apiContext = { connectionRef, apiVersion, debug: input.debug === true, ...held, ...patterns }
  return ready('java-context-ready', { apiContext, credentialValuesIncluded: false })
}

export function buildPhpApiContextR20(given?: unknown): Result {
  const context = buildJavaApiContextR20(given)
  if (!context.ok) return context
  const appId = id(recordOf(given).appId, 120)
  if (!appId) return invalid('A public application id is required.')
  return ready('php-context-ready', {
    apiContext: recordOf(context.data).apiContext,
    appId,
    phpFactory: 'Api::init',
    appSecretProofComputedByWorker: true,
    tokenHeldByWorker: true,
    batchPattern: 'batchMetaApiCallsR20',
    ...patterns,
  })
}

/** Against the caller's own catalogue: the words change with each version of the service. */
export function validateJavaCampaignEnumsR20(given?: unknown): Result {
  if (!isRecord(given)) return invalid('Campaign enum values are required.')
  const { statuses, objectives } = recordOf(given.enumCatalogue)
  if (!Array.isArray(statuses) || !Array.isArray(objectives)) {
    return missing('The verified campaign enum catalogue has not been supplied.')
  }
  const [status, objective] = [text(given.status, 80), text(given.objective, 100)]
  if (!statuses.includes(status) || !objectives.includes(objective)) {
    return invalid('Choose a recognised campaign status and objective.')
  }
  return ready('campaign-enums-valid', { status, objective, validatedAgainst: 'supplied-enum-catalogue' })
}

/** No more pages at once than an answer holds: what lies beyond its 500 items would be passed over by the cursor. */
function page(adapters: unknown, input: Input): Promise<Result> {
  const pageSize = numberWithin(input.pageSize, 1, 100, 50)
  const maxPages = numberWithin(input.maxPages, 1, Math.floor(500 / pageSize), 1)
  return callR19(adapters, 'paginateMetaCursorR19', { ...input, pageSize, maxPages })
}

const pageJavaApiNodeListR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const apiSession = sessionFrom(input)
  const operation = id(input.operation)
  if (!apiSession || !operation) return invalid('A verified operation and account connection are required.')
  const { params, maxPages, pageSize, autoPage } = input
  const walk = await page(adapters, {
    apiSession,
    operation,
    params: clean(params ?? {}),
    cursor: text(input.cursor, 1000),
    direction: input.direction === 'previous' ? 'previous' : 'next',
    autoPage: autoPage === true,
    maxPages,
    pageSize,
  })
  if (!walk.ok) return walk
  const { items, nextCursor, previousCursor, pageCount } = recordOf(walk.data)
  const [next, previous] = [text(nextCursor, 1000), text(previousCursor, 1000)]
  const data = {
    items: listOf(items),
    nextCursor: next || null,
    previousCursor: previous || null,
    hasNext: next !== '',
    hasPrevious: previous !== '',
    cursorObjectMethods: ['next', 'previous'],
    pageCount: numberFrom(pageCount) || 1,
  }
  return result(true, walk.status, data, walk.message)
}

/** The lists that hang on a campaign or an account. */
const edge =
  (owner: string, edges: Readonly<Record<string, string>>, needs: string, more: (input: Input) => object): Operation =>
  async (given, adapters) => {
    const input = recordOf(given)
    const ownerId = id(input[owner])
    const name = text(input.edge, 20)
    if (!ownerId || !Object.hasOwn(edges, name)) return invalid(needs)
    const { apiSession, cursor, direction, maxPages, pageSize, autoPage } = input
    const walk = { apiSession, cursor, direction, maxPages, pageSize, autoPage: autoPage === true }
    return page(adapters, { ...walk, operation: edges[name], params: { [owner]: ownerId, ...more(input) } })
  }

const faults = [
  ['The service is busy. Try again shortly.', (code: number, http: number) => code === 4 || http === 429],
  [
    'This connection does not have permission for that action.',
    (code: number, http: number) => code === 138006 || http === 401 || http === 403,
  ],
  ['The service is temporarily unavailable.', (_: number, http: number) => http >= 500],
] as const

export function mapJavaApiExceptionR20(given?: unknown): Result {
  const error = recordOf(given)
  const [code, subcode, http] = [error.apiErrorCode, error.apiErrorSubcode, error.status].map(numberFrom) as number[]
  const row = faults.findIndex(([, holds]) => holds(code!, http!))
  const known = (number: number | undefined) => (Number.isFinite(number) ? number : null)
  return refuse(
    row === 0 ? 'rate-limited' : 'request-failed',
    faults[row]?.[0] ?? 'The service could not complete that request.',
    {
      apiErrorCode: known(code),
      apiErrorSubcode: known(subcode),
      apiErrorMessage: plainText(error.apiErrorMessage || error.message, 500),
      errorUserTitle: plainText(error.errorUserTitle, 160),
      responseSummary: error.responseBody ?? error.responseSummary ?? {},
      retryable: code === 4 || http === 429 || http! >= 500,
    },
  )
}

export function mapPhpApiExceptionR20(given?: unknown): Result {
  const { code, subcode, status, message, errorUserTitle, responseBody } = recordOf(given)
  const error = { apiErrorCode: code, apiErrorSubcode: subcode, apiErrorMessage: message }
  return mapJavaApiExceptionR20({ ...error, status, errorUserTitle, responseBody })
}

export function buildJavaCreateCampaignRequestR20(given?: unknown): Result {
  const input = recordOf(given)
  const accountId = id(input.accountId)
  const [name, objective] = [text(input.name, 180), text(input.objective, 100)]
  if (!accountId || !name || !objective) return invalid('An account, campaign name and objective are required.')
  const params = { name, objective, status: text(input.status || 'PAUSED', 40) }
  const terms = { requestOnly: true, liveCreateEnabled: false, endpointPathNotSupplied: true }
  return ready('campaign-create-pattern-ready', { operation: 'campaign.create', accountId, params, ...terms })
}

const isOptionalRecord = (value: unknown): boolean => value === undefined || value === null || isRecord(value)

export function buildJavaDeliveryEstimateRequestR20(given?: unknown): Result {
  const input = recordOf(given)
  const accountId = id(input.accountId)
  const goal = text(input.optimizationGoal, 80)
  if (!accountId || !goal || !isOptionalRecord(input.targeting)) {
    return invalid('An account, optimisation goal and targeting details are required.')
  }
  const shape = {
    operation: 'ads.reachestimate',
    accountId,
    optimization_goal: goal,
    targeting: input.targeting ?? null,
  }
  return ready('delivery-estimate-pattern-ready', { ...shape, validateBeforeSend: true, liveCallMade: false })
}

export function buildPhpBatchRequestR20(given?: unknown): Result {
  const asked = listOf(recordOf(given).calls)
  if (asked.length === 0 || asked.length > mostCalls) return invalid('Provide between one and fifty batch calls.')
  const calls = asked.map((one) => ({
    operation: id(recordOf(one).operation),
    method: methodOf(one),
    params: recordOf(one).params ?? {},
  }))
  if (!calls.every(({ operation, method }) => operation && isReading(method))) {
    return denied('This SDK batch pattern accepts read-only calls only.')
  }
  const terms = { executeOnce: true, perCallResult: true, maxCalls: mostCalls, sharedPattern: 'batchMetaApiCallsR20' }
  return ready('php-batch-pattern-ready', { type: 'BatchRequest', calls, ...terms, liveExecuted: false })
}

export function buildPhpVideoUploadPlanR20(given?: unknown): Result {
  const input = recordOf(given)
  const [accountId, fileRef] = [id(input.accountId), id(input.fileRef, 240)]
  const sizeBytes = numberFrom(input.sizeBytes)
  if (!accountId || !fileRef || !(sizeBytes > 0)) {
    return invalid('An account, uploaded file reference and file size are required.')
  }
  const plan = { edge: `/${accountId}/advideos`, upload: 'chunked-resumable', fileRef, sizeBytes }
  const terms = { sessionRequired: true, requestOnly: true, liveUploadEnabled: false }
  return ready('video-upload-pattern-ready', { ...plan, ...terms })
}

/** Customers as digests; who they are stays here. */
const buildPhpCustomAudienceR20: Operation = async (given) => {
  const people = listOf(recordOf(given).records)
  if (people.length === 0) return invalid('Audience records are required.')
  const refusal = tooLong(people, 500)
  if (refusal) return refusal
  const fields = { em: 'email', ph: 'phone', external_id: 'externalId' }
  const records = people.map((person) =>
    Object.fromEntries(
      Object.entries(fields).flatMap(([name, field]) => {
        const value = recordOf(person)[field] ?? null
        return value === null ? [] : [[name, digestOf(textFrom(value).trim().toLowerCase())]]
      }),
    ),
  )
  if (records.some((record) => Object.keys(record).length === 0)) {
    return invalid('Each audience record needs at least one supported identifier.')
  }
  const terms = { rawIdentifiersRetained: false, rawIdentifiersSent: false }
  return ready('hashed-audience-ready', { schema: Object.keys(fields), records, ...terms })
}

const getPhpAdsInsightsR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const apiSession = sessionFrom(input)
  const accountId = id(input.accountId)
  if (!apiSession || !accountId) return invalid(notConnected)
  const { dateRange, datePreset, breakdowns } = input
  const fields = input.fields ?? ['account_id', 'impressions', 'clicks', 'spend', 'actions']
  const asked = { apiSession, accountId, dateRange, datePreset, fields, actionBreakdowns: breakdowns }
  return getMetaInsightsWithActionBreakdownsR20(asked, adapters)
}

export function buildPhpPageFeedRequestR20(given?: unknown): Result {
  const pageId = id(recordOf(given).pageId)
  const message = text(recordOf(given).message, 2000)
  if (!pageId || !message) return invalid('A Page id and post text are required.')
  const refusal = tooLong(recordOf(given).message, 2000)
  if (refusal) return refusal
  const shape = { operation: 'page.feed.create', pageId, method: 'POST', params: { message, published: false } }
  const terms = { requestOnly: true, livePostEnabled: false, endpointPathNotSupplied: true }
  return ready('page-feed-pattern-ready', { ...shape, ...terms })
}

interface Reader {
  adapter: string
  absent: string
  /** What is read, or what is wrong with the question. */
  read: (input: Input) => object | Result
}

const isRefusal = (value: object): value is Result => 'ok' in value

const reader =
  ({ adapter, absent, read }: Reader): Operation =>
  async (given, adapters) => {
    const input = recordOf(given)
    const request = read(input)
    if (isRefusal(request)) return request
    const session = sessionFrom(input)
    if (!session) return missing(notConnected)
    return call(adapters, adapter, { ...request, session, relayOnly: true }, absent)
  }

const business = (input: Input, include: readonly string[], more: object = {}) => {
  const businessId = id(input.businessId)
  return businessId ? { businessId, include, ...more, readOnly: true } : invalid('A business id is required.')
}

export function buildRubyObjectMutationRequestR20(given?: unknown): Result {
  const input = recordOf(given)
  const action = text(input.action, 20)
  const objectId = id(input.objectId)
  if (!objectId || !['update', 'delete'].includes(action)) {
    return invalid('Choose an object and an update or delete pattern.')
  }
  const isUpdate = action === 'update'
  const shape = { objectId, action, method: isUpdate ? 'POST' : 'DELETE', params: (isUpdate && input.params) || {} }
  return ready('ruby-mutation-pattern-ready', { ...shape, requestOnly: true, liveMutationEnabled: false })
}

export function buildRubyAdCreativeSpecR20(given?: unknown): Result {
  const input = recordOf(given)
  const [page_id, image_hash] = [id(input.pageId), id(input.imageHash)]
  if (!page_id || !image_hash || !isOptionalRecord(input.linkData)) {
    return invalid('A Page, link details and image reference are required.')
  }
  const story = { page_id, link_data: input.linkData ?? null, image_hash }
  const terms = { requestOnly: true, liveCreativeCreationEnabled: false }
  return ready('creative-pattern-ready', { object_story_spec: story, ...terms })
}

export function buildRubyCustomAudienceRulesR20(given?: unknown): Result {
  const asked = listOf(recordOf(given).rules)
  if (asked.length === 0) return invalid('At least one audience rule is required.')
  const refusal = tooLong(asked, 100)
  if (refusal) return refusal
  const rules = asked.map((rule) => {
    const { event, operator, windowDays, value } = recordOf(rule)
    const about = { event: id(event, 100), operator: text(operator, 30), windowDays: numberFrom(windowDays) }
    return { ...about, value: value ?? null }
  })
  const isSound = ({ event, operator, windowDays }: (typeof rules)[number]) =>
    event &&
    ['equals', 'contains', 'greater-than', 'less-than', 'exists'].includes(operator) &&
    Number.isInteger(windowDays) &&
    windowDays >= 1 &&
    windowDays <= 180
  if (!rules.every(isSound)) return invalid('Check the event rules, operators and time windows.')
  const terms = { dsl: 'add_rule', containsRawCustomerIdentifiers: false, sendEnabled: false }
  return ready('audience-rules-ready', { rules, ...terms })
}

const resolveRubyApiVersionR20: Operation = async (given, adapters) => {
  if (!isRecord(given)) return invalid('An SDK release is required.')
  const apiVersion = text(given.apiVersion, 40)
  if (!isVersion(apiVersion)) return invalid('Choose a valid connector API version.')
  const sharedPatterns = [
    'buildMetaFieldSelectionR20',
    'runMetaApiAsyncR20',
    'applyMetaRateLimitPolicyR20',
    'pinMetaGraphApiVersionR20',
  ]
  const scope = { overridePerCall: given.overridePerCall === true, scope: 'connector-schema-only' }
  const absent = 'The connector schema API-version pin is not verified.'
  return call(adapters, 'resolveSchemaApiVersion', { apiVersion, ...scope, sharedPatterns }, absent)
}

export const serverRequests = {
  buildJavaApiContextR20,
  validateJavaCampaignEnumsR20,
  pageJavaApiNodeListR20,
  buildJavaFieldRequestR20: (given?: unknown): Result => {
    const { objectType, fields } = recordOf(given)
    return buildMetaFieldSelectionR20({ objectType, fields })
  },
  mapJavaApiExceptionR20,
  setJavaApiDebugModeR20: (given?: unknown): Result => {
    const { enabled, requestSummary, responseSummary } = recordOf(given)
    return buildSafeMetaDebugRequestR20({ enabled: Boolean(enabled), requestSummary, responseSummary })
  },
  buildJavaCreateCampaignRequestR20,
  readJavaCampaignEdgesR20: edge(
    'campaignId',
    { ads: 'campaign.getAds', adsets: 'campaign.getAdSets' },
    'Choose a campaign and its ads or ad sets edge.',
    ({ effectiveStatus, fields }) => ({
      effective_status: texts(effectiveStatus, 20, 40),
      fields: listOf(fields).slice(0, 50),
    }),
  ),
  buildJavaDeliveryEstimateRequestR20,
  buildPhpApiContextR20,
  pagePhpCursorR20: pageJavaApiNodeListR20,
  buildPhpBatchRequestR20,
  mapPhpApiExceptionR20,
  buildPhpVideoUploadPlanR20,
  buildPhpCustomAudienceR20,
  getPhpAdsInsightsR20,
  buildPhpPageFeedRequestR20,
  readPhpBusinessTreeR20: reader({
    adapter: 'readMetaBusinessTree',
    absent: 'The generated business-tree read operation is not verified.',
    read: (input) => {
      const fields = listOf(input.fields).slice(0, 50)
      return business(input, ['owned-ad-accounts', 'owned-pages', 'instagram-accounts'], { fields })
    },
  }),
  findRubyMetaObjectR20: reader({
    adapter: 'findMetaObjectById',
    absent: 'The generated object lookup operation is not verified.',
    read: (input) => {
      const object = { objectType: text(input.objectType, 40), id: id(input.id) }
      return object.id && ['ad-account', 'campaign'].includes(object.objectType)
        ? { ...object, lazyEdges: true, readOnly: true }
        : invalid('Choose an account or campaign and its id.')
    },
  }),
  readRubyMetaObjectFieldsR20: reader({
    adapter: 'readRubyMetaObject',
    absent: 'The generated object-read operation is not verified.',
    read: (input) => {
      const selection = buildMetaFieldSelectionR20(input)
      const { objectType, fields } = recordOf(selection.data)
      return selection.ok ? { objectType, fields, objectId: id(input.objectId) } : selection
    },
  }),
  buildRubyObjectMutationRequestR20,
  readRubyAdAccountEdgesR20: edge(
    'accountId',
    { campaigns: 'ads.list.campaigns', adsets: 'ads.list.adsets' },
    'Choose an account and its campaigns or ad sets edge.',
    ({ effectiveStatus }) => ({ effective_status: texts(effectiveStatus, 30, 40) }),
  ),
  readRubyBusinessOwnedObjectsR20: reader({
    adapter: 'readRubyBusinessTree',
    absent: 'The generated Ruby business-tree read operation is not verified.',
    read: (input) => business(input, ['owned-ad-accounts', 'owned-pages']),
  }),
  buildRubyAdCreativeSpecR20,
  buildRubyCustomAudienceRulesR20,
  resolveRubyApiVersionR20,
}
