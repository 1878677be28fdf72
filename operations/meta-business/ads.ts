/*
 * Offers the operations on ad accounts, from checking a connection to lists, insights, labels,
 * rules and leads. Each one reads an unknown input, answers with a refusal as soon as something is
 * lacking, and only then hands a request to an adapter. Lists go through listOfAds into
 * paginateMetaCursorR19, which loads page after page; single requests go through ads(), and the
 * report job calls its own adapter. Some functions call nothing and just check or describe data.
 * No state is kept here, so the caller has to bring the session and the cursor each time.
 */
import { adapterOf } from '#operations/kit/adapters'
import { numberFrom, numberWithin, textFrom } from '#operations/kit/read'
import {
  ads,
  asSent,
  call,
  clean,
  cursorFrom,
  type Input,
  id,
  invalid,
  isConfirmed,
  mapError,
  missing,
  notReady,
  type Operation,
  type Result,
  ready,
  result,
  sessionFrom,
  span,
  text,
  unconfirmed,
  word,
} from '#operations/meta-business/frame'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * Checks the connection through an adapter and hands the session back for later calls. Only a
 * reference and a version pass through here, never a token.
 */
const initMetaAdsApiR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const session = { connectionRef: id(input.connectionRef), apiVersion: text(input.apiVersion, 40) }
  if (!session.connectionRef || !session.apiVersion) {
    return invalid('A Worker-issued connection reference and API version are required.')
  }
  // Asked before the call, so that an absent adapter gets a message different from that of a check
  // that failed.
  if (!adapterOf(adapters, 'verifyMetaConnectionReference')) {
    return missing('The Worker-issued account connection reference is not verified.')
  }
  const request = { ...session, credentialRemainsInWorker: true }
  const absent = 'The account connection could not be verified.'
  const verified = await call(adapters, 'verifyMetaConnectionReference', request, absent)
  if (!verified.ok) return verified
  const terms = { tokenHeldBy: 'Worker', callsVia: 'relay', generatedOperationTableRequired: true }
  return ready('api-session-ready', { ...session, ...terms })
}

/** Page by page in one direction; by itself only when that is asked for, and never without an end. */
export const paginateMetaCursorR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const session = sessionFrom(input)
  // Paging relies on a session that the caller got earlier; without one no adapter is looked up.
  if (!session) return invalid('Initialise the account connection before paging.')
  // Both adapters must be there before the first page, although only fetchMetaCursorPage is called
  // by name in this function.
  const names = ['resolveGeneratedMetaOperation', 'fetchMetaCursorPage']
  if (!names.every((name) => adapterOf(adapters, name))) {
    return missing('The generated operation table and the cursor-page relay adapter are not available.')
  }
  // Because of `||`, an empty or missing direction means 'next', while an unknown word is refused
  // and not quietly replaced.
  const direction = word(input.direction || 'next', ['next', 'previous'], 10)
  if (!direction) return invalid('Choose the next or previous page.')
  const operation = text(input.operation, 120)
  if (!operation) return invalid('A list operation is required.')
  // Between 1 and 20 pages, with 1 when nothing usable is told. Rounding up turns 2.5 into 3 and
  // can't pass 20, since the bounds are whole numbers.
  const mostPages = Math.ceil(numberWithin(input.maxPages, 1, 20, 1))
  const limit = numberWithin(input.pageSize, 1, 100, 50)
  const params = isRecord(input.params) ? asSent(input.params) : {}
  const items: unknown[] = []
  const pages: { count: number; cursor: string | null }[] = []
  let cursor = cursorFrom(input.cursor)
  for (;;) {
    // Asked again before each page, not once for the walk. A refusal on a later page ends
    // everything, and the items gathered so far are not returned.
    const refusal = await notReady(input, operation, adapters)
    if (refusal) return refusal
    // On the first page the cursor may be empty; the key is then left out of the request
    // altogether instead of being sent blank.
    const request = { ...session, operation, params, direction, ...(cursor && { cursor }), limit, relayOnly: true }
    const page = await call(adapters, 'fetchMetaCursorPage', request, 'The cursor page could not be loaded.')
    // A failed page is the answer for the whole walk, so the caller gets no partial list along
    // with it.
    if (!page.ok) return page
    const data = recordOf(page.data)
    // The list may come under either name. `??` keeps an empty `items` as it is, and the slice
    // holds the promised limit even if a page brings more than was asked for.
    const found = listOf(data.items ?? data.data).slice(0, limit)
    items.push(...found)
    // Notes the cursor this page was loaded with, not the one it leads to; a first page without a
    // cursor gets null.
    pages.push({ count: found.length, cursor: cursor || null })
    const nextCursor = cursorFrom(data.nextCursor ?? data.next) || null
    const previousCursor = cursorFrom(data.previousCursor ?? data.previous) || null
    const ahead = direction === 'next' ? nextCursor : previousCursor
    // The cursors are those of the page loaded last, whereas the items come from all pages in the
    // order of loading. When walking backwards, the items of an earlier page therefore stand after
    // those of a later one.
    const walk = { items, nextCursor, previousCursor, pageCount: pages.length }
    // Up to 2,000 items: an envelope would keep fewer.
    if (input.autoPage !== true || !ahead) return ready('page-loaded', { ...walk, pages, complete: !ahead })
    // With autoPage and maxPages 3, the walk stops here after the third page if a cursor is still
    // left. `complete` is false then, and the returned cursor lets the caller go on from there.
    if (pages.length >= mostPages) return ready('page-limit-reached', { ...walk, complete: false })
    cursor = ahead
  }
}

/**
 * What a list operation has to tell. `params` answers null when the input isn't enough, and
 * `needs` is then the message.
 */
interface List {
  needs: string
  operation: string | ((input: Input) => string)
  params: (input: Input) => object | null
}

/**
 * Makes an operation out of a List description. Only the session and the paging settings are
 * copied from the input; whatever else a list needs has to be put into its `params`.
 */
const listOfAds =
  ({ needs, operation, params }: List): Operation =>
  async (given, adapters) => {
    const input = recordOf(given)
    // Runs before the operation name is built, so a name that depends on the input is only made
    // from input already accepted.
    const asked = params(input)
    if (!asked) return invalid(needs)
    const { apiSession, cursor, direction, autoPage, maxPages, pageSize } = input
    const walk = { apiSession, cursor, direction, autoPage, maxPages, pageSize }
    const name = typeof operation === 'string' ? operation : operation(input)
    return paginateMetaCursorR19({ ...walk, operation: name, params: asked }, adapters)
  }

const adObjects = ['campaigns', 'adsets', 'ads'] as const
const adObject = ({ objectType }: Input) => word(objectType, adObjects, 30)

/**
 * The pattern checks the shape, the round trip checks the calendar. '2024-02-30' fits the pattern
 * but either rolls over into March or gives no date, for which toJSON() is null; neither starts
 * with the same day. The Z matters because toJSON() writes UTC, and local time could shift the
 * day.
 */
const isDay = (day: string): boolean =>
  /^\d{4}-\d{2}-\d{2}$/.test(day) && new Date(`${day}T00:00:00Z`).toJSON()?.startsWith(day) === true

/**
 * Both days have the same width with the year first, so comparing them as strings compares them in
 * time. A range of a single day is allowed.
 */
export function buildMetaInsightsDateRangeR19(given?: unknown): Result {
  if (!isRecord(given)) return invalid('A date range is required.')
  const [since, until] = [text(given.since, 10), text(given.until, 10)]
  if (!isDay(since) || !isDay(until) || since > until) return invalid('Choose a valid start and end date.')
  // No increment means one day. The whole-number test also catches NaN, which the two comparisons
  // after it would let through.
  const increment = numberFrom(given.timeIncrement ?? 1)
  if (!Number.isInteger(increment) || increment < 1 || increment > 90) {
    return invalid('The date increment must be between one and ninety days.')
  }
  return ready('date-range-ready', { time_range: { since, until }, time_increment: increment })
}

const hasBreakdowns = (input: Input): boolean => listOf(input.breakdowns).length > 0

const getMetaAdInsightsR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const adId = id(input.adId)
  if (!adId) return invalid('An ad id is required.')
  if (hasBreakdowns(input)) {
    return missing('Breakdown calls stay blocked until the field-selection operation table is verified.')
  }
  // Cut to the first 50 fields without an error, so a longer list loses its tail.
  const fields = listOf(input.fields).slice(0, 50)
  const params = {
    adId,
    level: 'ad',
    dateRange: input.dateRange ?? {},
    fields: fields.map((field) => text(field, 100)),
  }
  return ads(input, 'ads.insights.ad', params, adapters)
}

/** A long report is a job like any other: what runs it also keeps, polls and undoes it. */
const runAsyncMetaInsightsJobR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const accountId = id(input.accountId)
  if (!accountId) return invalid('An ad account id is required.')
  if (!isConfirmed(given)) return unconfirmed('Confirm before starting this report job.')
  // A missing range becomes an empty record and fails with the message about start and end dates.
  // The refusal of the builder is passed on unchanged.
  const range = buildMetaInsightsDateRangeR19(input.dateRange ?? {})
  if (!range.ok) return range
  if (hasBreakdowns(input)) {
    return missing('The generated field-selection operation table is not verified; breakdown jobs remain blocked.')
  }
  // This job calls its adapter directly and not through ads(), so the readiness check has to stand
  // here.
  const refusal = await notReady(input, 'ads.insights.async-job', adapters)
  if (refusal) return refusal
  // The report carries the range as the builder checked it, not as it was given. `breakdowns` can
  // be an empty list because input with breakdowns has already been turned away.
  const request = {
    accountId,
    ...sessionFrom(input),
    report: { dateRange: range.data, fields: listOf(input.fields).slice(0, 50), breakdowns: [] },
    jobModel: 'existing-build-job-with-manifest-budget-and-pre-write-undo',
    stages: ['run', 'poll', 'download'],
    confirmed: true,
    noNewJobStore: true,
  }
  const absent = 'The existing build-job integration for report run, poll and download is not verified.'
  return call(adapters, 'runInsightsBuildJob', request, absent)
}

const manageMetaAdLabelsR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const adId = id(input.adId)
  const action = word(input.action, ['list', 'add', 'remove', 'filter'])
  if (!adId || !action) return invalid('Choose an ad and a label action.')
  const params = { adId, labelId: id(input.labelId), label: text(input.label, 120) }
  // 'list' and 'filter' only read and pass without a yes; 'add' and 'remove' need both a label and
  // a confirmation.
  const requiresConfirmation = action === 'add' || action === 'remove'
  // An id that is none is dropped, and the removal would go out without saying of what.
  if (requiresConfirmation && !params.labelId && !params.label) return invalid('Choose an ad and a label action.')
  const confirmed = isConfirmed(given)
  if (requiresConfirmation && !confirmed) return unconfirmed('Confirm before changing an ad label.')
  // The operation name is safe to build from `action` because word() has narrowed it to the four
  // listed actions.
  return ads(input, `ads.labels.${action}`, params, adapters, { requiresConfirmation, confirmed })
}

const getMetaReachEstimateR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const accountId = id(input.accountId)
  // Targeting may be left out, which is sent as null; if it is told, it must be a record.
  const targeting = input.targeting ?? null
  if (!accountId || (targeting !== null && !isRecord(targeting))) {
    return invalid('An ad account and targeting details are required.')
  }
  return ads(input, 'ads.reachestimate', { accountId, targeting }, adapters)
}

const listMetaAdRulesAndHistoryR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const accountId = id(input.accountId)
  if (!accountId) return invalid('An ad account id is required.')
  // The rule id is optional and isn't checked. The keys from span() come last and would win over
  // one of the same name.
  const params = { accountId, ruleId: id(input.ruleId), includeHistory: true, ...span(input) }
  return ads(input, 'ads.rules.list-and-history', params, adapters)
}

/** Who computes the proof, and that neither it nor the secret ever comes here. */
export function buildMetaAppSecretProofContractR19(given?: unknown): Result {
  const connectionRef = id(recordOf(given).connectionRef)
  if (!connectionRef) return invalid('A Worker-owned account connection reference is required.')
  // Nothing is computed or called here; the answer only describes who does the work, for the
  // connection named.
  return ready('worker-contract-ready', {
    operation: 'meta-app-secret-proof',
    connectionRef,
    algorithm: 'HMAC-SHA256',
    message: 'access-token',
    appSecretLocation: 'Worker KV secret',
    computeLocation: 'Worker only',
    appSecretSentToApp: false,
    proofReturnedToApp: false,
  })
}

const syncMetaLeadStatusR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const lead = { leadId: id(input.leadId), adId: id(input.adId), status: text(input.status, 80) }
  // One empty field is enough to refuse, since an update without its lead, ad or status would say
  // too little.
  if (Object.values(lead).includes('')) return invalid('A Meta lead, ad and new lead status are required.')
  // Comes before the confirmation, so nobody is asked to agree to something that won't be sent.
  // The answer counts as a success with `synced` false: a caller has to look at `synced` to know
  // whether anything went out.
  if (input.origin !== 'meta') {
    return result(true, 'ignored-origin', { synced: false }, 'This lead did not come from the connected service.')
  }
  if (!isConfirmed(given)) return unconfirmed('Confirm before sending this lead-status change.')
  const params = { ...lead, changedFields: input.changedFields ?? {}, origin: 'meta' }
  // Can be stated as fixed values only because the unconfirmed case has returned above.
  const agreed = { requiresConfirmation: true, confirmed: true }
  return ads(input, 'leads.conversion-status.update', params, adapters, agreed)
}

export function buildRecordChangeTriggerR19(given?: unknown): Result {
  const input = recordOf(given)
  const recordId = id(input.recordId)
  const action = word(input.action, ['create', 'update'])
  if (!recordId || !action || !Array.isArray(input.changedFields)) {
    return invalid('A record, change type and changed-field list are required.')
  }
  // The list is cut to 100 before blanks are dropped: 120 entries with 10 blanks among the first
  // 100 leave 90, and later ones don't move up.
  const changedFields = input.changedFields.slice(0, 100).map((field) => text(field, 100))
  return ready('trigger-ready', {
    recordId,
    action,
    changedFields: changedFields.filter(Boolean),
    triggerTarget: 'verified-record-change-caller',
    automaticDispatchEnabled: false,
    requiresConfirmedOriginFilter: true,
  })
}

export function filterMetaOriginLeadsR19(given?: unknown): Result {
  const { leads: all } = recordOf(given)
  if (!Array.isArray(all)) return invalid('A lead list is required.')
  // `source` counts only where `origin` is empty. A lead with origin 'import' and source 'meta' is
  // left out, while 'Meta' in capitals is kept.
  const isOurs = (lead: unknown) => isRecord(lead) && textFrom(lead.origin || lead.source).toLowerCase() === 'meta'
  const leads = all.filter(isOurs).map(clean)
  // Counted against the list as given, so entries that aren't records are among the excluded: five
  // given and three kept makes two.
  return ready('filtered', { leads, excluded: all.length - leads.length })
}

export const adsAndLeads = {
  initMetaAdsApiR19,
  paginateMetaCursorR19,
  listMetaAdObjectsR19: listOfAds({
    needs: 'Choose campaigns, ad sets or ads.',
    operation: (input) => `ads.list.${adObject(input)}`,
    // Uses the same reading of objectType as the operation name above, so an unknown type is
    // refused before it could end up in a name.
    params: (input) => (adObject(input) ? recordOf(input.params) : null),
  }),
  listMetaLeadFormsR19: listOfAds({
    needs: 'An ad id is required.',
    operation: 'ads.leads.list',
    params: (input) => (id(input.adId) ? { adId: id(input.adId), ...span(input) } : null),
  }),
  listMetaLeadsForAdR19: listOfAds({
    needs: 'An ad id is required.',
    operation: 'ads.leads.list',
    params: ({ adId }) => (id(adId) ? { adId: id(adId), includeStage: true, includeCreatedTime: true } : null),
  }),
  listMetaAdsPixelsR19: listOfAds({
    needs: 'An ad account id is required.',
    operation: 'ads.pixels.list',
    params: ({ accountId, includePixelCode }) =>
      id(accountId) ? { accountId: id(accountId), includePixelCode: includePixelCode === true } : null,
  }),
  getMetaAdInsightsR19,
  buildMetaInsightsDateRangeR19,
  runAsyncMetaInsightsJobR19,
  manageMetaAdLabelsR19,
  getMetaReachEstimateR19,
  listMetaAdRulesAndHistoryR19,
  buildMetaAppSecretProofContractR19,
  // Wrapped so that only the error is handed on, whatever else an operation is called with.
  mapMetaAdsApiErrorR19: (error?: unknown): Result => mapError(error),
  syncMetaLeadStatusR19,
  buildRecordChangeTriggerR19,
  filterMetaOriginLeadsR19,
}
