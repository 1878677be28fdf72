/*
 * Builds, checks and sends conversion events. The builders only compute: they return a Result, and
 * larger ones are put together from smaller ones, with buildDeduplicatedEventPairR19 giving the
 * event id that the halves share. The senders first settle input, confirmation and hashed customer
 * data, then go through send(), which asks for consent and hands the payload to the relay. The
 * Pixel installation has an adapter of its own. No state is kept, so a caller who wants the same
 * event id again has to pass it in.
 */
import { adapterOf } from '#operations/kit/adapters'
import { numberFrom, textFrom } from '#operations/kit/read'
import {
  asSent,
  call,
  consent,
  cursorFrom,
  digestOf,
  holdsPersonalData,
  type Input,
  id,
  invalid,
  isConfirmed,
  missing,
  newEventId,
  type Operation,
  type Result,
  ready,
  relay,
  text,
  unconfirmed,
  word,
} from '#operations/meta-business/frame'
import { isRecord, listOf, recordOf } from '#rules/record'

export const standardEvents = [
  'PageView',
  'ViewContent',
  'AddToCart',
  'Purchase',
  'CompleteRegistration',
  'Lead',
  'Search',
  'InitiateCheckout',
  'AddPaymentInfo',
  'AddToWishlist',
  'Subscribe',
  'Contact',
  'CustomizeProduct',
  'Donate',
  'FindLocation',
  'Schedule',
  'StartTrial',
  'SubmitApplication',
]

const sources = ['website', 'app', 'phone_call', 'chat', 'physical_store', 'system_generated']

/**
 * Date.now() counts milliseconds; event times here are whole seconds.
 */
const secondsNow = (): number => Math.floor(Date.now() / 1000)

/**
 * 0 and false count as given, which a plain truth test would miss.
 */
const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== ''

/** The first of several answers that says no; else what they say together. */
function firstRefusal(...answers: readonly Result[]): Result | undefined {
  // The order of the arguments decides which message the user sees when several answers refuse.
  return answers.find(({ ok }) => !ok)
}

export const buildHashedCustomerDataR19: Operation = async (given) => {
  if (!isRecord(given)) return invalid('Customer details are required.')
  const email = text(given.email, 320).toLowerCase()
  const phone = text(given.phone, 80).toLowerCase()
  if (!email && !phone) return invalid('Provide an email address or phone number to hash.')
  // A detail that is missing leaves no key at all. Hashing an empty string would give a digest
  // that looks valid and is the same for everybody.
  const userData = { ...(email && { em: digestOf(email) }), ...(phone && { ph: digestOf(phone) }) }
  const how = { algorithm: 'SHA-256', normalisation: 'lowercase-and-trim', rawValuesRetained: false }
  return ready('hashed', { userData, ...how })
}

const buildAdvancedMatchingDataR19: Operation = (given) => {
  const { email, phone } = recordOf(given)
  // Passes on just these two fields, so nothing else in the input reaches the hashing step.
  return buildHashedCustomerDataR19({ email, phone })
}

export function buildBrowserEventIdentifiersR19(given?: unknown): Result {
  if (!isRecord(given)) return invalid('Browser event identifiers are required.')
  // Identifiers that are absent are skipped, but one that is there and comes back empty from
  // cursorFrom() refuses the whole answer. With a good fbp and a null fbc, only fbp is returned.
  const ids = ['fbp', 'fbc'].filter((name) => isGiven(given[name])).map((name) => [name, cursorFrom(given[name])])
  if (ids.some(([, value]) => !value)) return invalid('A browser identifier contains invalid characters.')
  return ready('identifiers-ready', { ...Object.fromEntries(ids), readFromBrowserByCaller: true, noCookieWrite: true })
}

/** One event, told by the browser and by the server: under one id, so that it counts once. */
export function buildDeduplicatedEventPairR19(given?: unknown): Result {
  const eventName = text(recordOf(given).eventName, 100)
  if (!eventName) return invalid('An event name is required.')
  // A usable id is kept, otherwise a new one is made. Two calls without an id therefore give two
  // different ids: call once and hand the result to both the browser and the server.
  const eventId = id(recordOf(given).eventId) || newEventId()
  const event = { eventName, eventId }
  // Both halves are the same object, so changing one of them later would change the other too.
  return ready('dedup-pair-ready', { eventId, browserPixel: event, serverCapi: event, sameEventId: true })
}

export function buildSharedEventIdR19(given?: unknown): Result {
  const pair = buildDeduplicatedEventPairR19(given)
  if (!pair.ok) return pair
  // Reads the id from the finished pair instead of making one, so all three id fields hold the
  // same value.
  const { eventId, eventName } = recordOf(recordOf(pair.data).browserPixel)
  return ready('shared-id-ready', { eventId, eventName, browserEventId: eventId, serverEventId: eventId })
}

export function normaliseActionSourceR19(given?: unknown): Result {
  // Takes either a record with actionSource or the bare value itself.
  const actionSource = word(isRecord(given) ? given.actionSource : given, sources, 40)
  return actionSource
    ? ready('valid', { actionSource })
    : invalid('Choose website, app, phone call, chat, physical store or system-generated.')
}

export function buildCapiCustomDataR19(given?: unknown): Result {
  if (!isRecord(given)) return invalid('Custom event details are required.')
  const data: Input = {}
  // Unlike isGiven(), this counts an empty string as told. An empty currency is thus refused below
  // and not silently dropped.
  const has = (name: string) => given[name] !== undefined && given[name] !== null
  if (has('value')) {
    data.value = numberFrom(given.value)
    // NaN would pass the comparison with zero, so it is caught first; 0 is a valid value.
    if (!Number.isFinite(data.value) || (data.value as number) < 0) {
      return invalid('The event value must be zero or greater.')
    }
  }
  if (has('currency')) {
    data.currency = text(given.currency, 3).toUpperCase()
    // Checked after the capitals are made, so 'eur' is accepted as 'EUR'.
    if (!/^[A-Z]{3}$/.test(data.currency as string)) return invalid('Use a three-letter currency code.')
  }
  if (has('contentIds')) {
    if (!Array.isArray(given.contentIds)) return invalid('Content ids must be a list.')
    data.content_ids = given.contentIds
      .slice(0, 100)
      .map((one) => text(one, 180))
      .filter(Boolean)
  }
  if (has('contentType')) {
    data.content_type = word(given.contentType, ['product', 'product_group'], 30)
    if (!data.content_type) return invalid('Choose product or product group.')
  }
  if (has('orderId')) data.order_id = id(given.orderId)
  return ready('custom-data-ready', data)
}

/**
 * Custom data is optional: a missing one becomes an empty record, for which the builder answers
 * with empty data and no refusal.
 */
const customData = (input: unknown): Result => buildCapiCustomDataR19(recordOf(input).customData ?? {})

export function buildStandardMetaEventR19(given?: unknown): Result {
  if (!word(recordOf(given).eventName, standardEvents, 100)) {
    return invalid('Choose a recognised standard event name.')
  }
  const pair = buildDeduplicatedEventPairR19(given)
  // recordOf() keeps a bare string from being taken for the source, which normaliseActionSourceR19
  // would otherwise allow.
  const source = normaliseActionSourceR19(recordOf(given))
  const refusal = firstRefusal(pair, source)
  if (refusal) return refusal
  const { eventId, browserPixel, serverCapi } = recordOf(pair.data)
  const { eventName } = recordOf(browserPixel)
  const halves = { browserEvent: browserPixel, serverEvent: serverCapi }
  return ready('event-ready', { eventName, eventId, ...recordOf(source.data), ...halves })
}

export function buildCustomMetaEventR19(given?: unknown): Result {
  // A letter and then 1 to 99 letters, digits or underscores: 'Trial_2' passes, while 'A' is too
  // short and '2Trial' starts with a digit.
  if (!/^[A-Za-z]\w{1,99}$/.test(text(recordOf(given).eventName, 100))) return invalid('Use a valid custom event name.')
  const pair = buildDeduplicatedEventPairR19(given)
  const custom = customData(given)
  const refusal = firstRefusal(pair, custom)
  if (refusal) return refusal
  return ready('event-ready', { ...recordOf(recordOf(pair.data).browserPixel), customData: custom.data })
}

export function buildMultiPixelDispatchR19(given?: unknown): Result {
  const asked = listOf(recordOf(given).pixelIds)
  if (asked.length === 0 || asked.length > 20) return invalid('Choose between one and twenty Pixel ids.')
  const pixelIds = asked.map(id)
  // Compared after id() has run, so two spellings that come out alike count as duplicates. For
  // '11' twice the set holds one entry against a list of two, and the dispatch is refused;
  // otherwise one Pixel would get the event twice.
  if (pixelIds.includes('') || new Set(pixelIds).size < pixelIds.length) {
    return invalid('Pixel ids must be unique valid ids.')
  }
  const pair = buildDeduplicatedEventPairR19(given)
  if (!pair.ok) return pair
  const event = recordOf(recordOf(pair.data).browserPixel)
  return ready('dispatch-ready', { pixelIds, ...event, oneBrowserEventPerPixel: true, sharedEventId: true })
}

/**
 * The score looks for exactly these names, with underscores, and not for the camel-case names used
 * elsewhere here.
 */
const required = ['event_name', 'event_time', 'event_id', 'action_source', 'user_data']

/** Advice before an event is sent; it holds nothing back. */
export function scoreCapiEventQualityR19(given?: unknown): Result {
  if (!isRecord(given)) return invalid('An event payload is required.')
  const missingFields = required.filter((name) => !isGiven(given[name]))
  const issues = missingFields.map((field) => ({
    field,
    status: 'missing',
    suggestion: 'Add this event field before sending.',
  }))
  // Raw details add an issue but don't lower the score: an event with all five fields still gets
  // 100, so the issues have to be read as well.
  if (holdsPersonalData(given.user_data)) {
    const suggestion = 'Hash customer details before sending.'
    issues.push({ field: 'user_data', status: 'raw-value-blocked', suggestion })
  }
  // The share of required fields present, in percent: with only event_id missing, 4 of 5 gives 80.
  const score = Math.round((100 * (required.length - missingFields.length)) / required.length)
  return ready('quality-scored', { score, missingFields, issues, scoreIsPreflightOnly: true })
}

const buildClientCapiPayloadR19: Operation = async (given) => {
  if (!isRecord(given)) return invalid('Event details are required.')
  const hashed = await buildHashedCustomerDataR19(given)
  // Hashing runs in any case, but its refusal counts only if an email or phone was given. An event
  // without customer details can still be built, while details that can't be used stop it.
  const hasDetails = isGiven(given.email) || isGiven(given.phone)
  const pair = buildDeduplicatedEventPairR19(given)
  const ids = buildBrowserEventIdentifiersR19(given)
  const custom = customData(given)
  const source = normaliseActionSourceR19(given)
  const refusal = firstRefusal(...(hasDetails ? [hashed] : []), pair, ids, custom, source)
  if (refusal) return refusal
  // A missing time, or one that reads as 0 or NaN, falls back to the current second. The digests
  // and the browser identifiers are merged into one userData. Nothing is sent from here.
  return ready('payload-ready', {
    ...recordOf(recordOf(pair.data).serverCapi),
    eventTime: numberFrom(given.eventTime) || secondsNow(),
    ...recordOf(source.data),
    userData: { ...recordOf(recordOf(hashed.data).userData), ...recordOf(ids.data) },
    customData: custom.data,
    rawCustomerDataRetained: false,
    relaySendRequired: true,
  })
}

export function applyLimitedDataUseR19(given?: unknown): Result {
  if (!isRecord(given)) return invalid('Data-processing options are required.')
  // null stands for 0 in both codes; any other value has to read as a whole number from 0 to 999.
  const [country, state] = [given.country, given.state].map((code) => (code === null ? 0 : numberFrom(code)))
  if (![country, state].every((code) => Number.isInteger(code) && code! >= 0 && code! <= 999)) {
    return invalid('Use valid numeric state and country codes.')
  }
  // Only an explicit false turns the restriction off. If `enabled` is missing, 'LDU' is set.
  return ready('ldu-ready', {
    dataProcessingOptions: given.enabled === false ? [] : ['LDU'],
    dataProcessingOptionsCountry: country,
    dataProcessingOptionsState: state,
  })
}

/** After a yes of the user and the recorded consent of whoever is measured. */
async function send(input: unknown, adapters: unknown, operation: string, params: object): Promise<Result> {
  const agreed = await consent(input, adapters)
  // Without consent data there is nothing to send with, and the answer of consent() becomes the
  // answer of the sender.
  if (!agreed.data) return agreed
  // The consent is spread last, so its keys win over those of the same name in the event.
  const payload = asSent({ ...params, ...agreed.data })
  // The confirmation is stated here, not checked. Each sender therefore has to test isConfirmed()
  // before it calls send(), and a new one must do the same.
  return relay('meta_capi', operation, payload, adapters, { requiresConfirmation: true, confirmed: true })
}

/** Only digests: an event without customer details at all isn't one of a customer. */
const isHashed = (userData: unknown): boolean => isRecord(userData) && !holdsPersonalData(userData)

const sendCapiEventR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const pixelId = id(input.pixelId)
  const eventName = text(input.eventName, 100)
  // A blank time becomes NaN and is refused, so that it can't be read as a number. This sender
  // doesn't fall back to the current time.
  const eventTime = textFrom(input.eventTime).trim() ? numberFrom(input.eventTime) : Number.NaN
  // Missing user data passes this test of shape but not isHashed() further down, which answers
  // with the message about hashes.
  const isOfUser = input.userData === undefined || input.userData === null || isRecord(input.userData)
  if (!pixelId || !eventName || !Number.isFinite(eventTime) || !isOfUser) {
    return invalid('A Pixel id, event name, event time and hashed user data are required.')
  }
  if (!isConfirmed(given)) return unconfirmed('Confirm before sending this event.')
  if (!isHashed(input.userData)) {
    return invalid('Use valid SHA-256 customer hashes only. Raw email and phone values are not accepted.')
  }
  const eventId = id(input.eventId)
  // No new id is made here: it wouldn't match the one the browser used, and the event would count
  // twice.
  if (!eventId) return invalid('A shared event id is required.')
  const actionSource = word(input.actionSource, sources, 40)
  if (!actionSource) return invalid('Choose a supported event source.')
  const custom = customData(input)
  if (!custom.ok) return custom
  const event = { pixelId, eventName, eventTime, eventId, userData: input.userData, customData: custom.data }
  // Without options an empty list is sent, so the field is there in any case.
  const dataProcessingOptions = input.dataProcessingOptions ?? []
  return send(input, adapters, 'sendEvent', { ...event, actionSource, dataProcessingOptions })
}

const rawValues = 'Raw email and phone values cannot be included in an event.'

const sendCapiTestEventR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const test = { pixelId: id(input.pixelId), testEventCode: text(input.testEventCode, 100) }
  if (!test.pixelId || !test.testEventCode) return invalid('A Pixel id and test-event code are required.')
  if (!isConfirmed(given)) return unconfirmed('Confirm before sending a test event.')
  // The event is passed on whole and not rebuilt field by field, so it is searched for personal
  // data first.
  if (holdsPersonalData(input.event)) return invalid(rawValues)
  return send(input, adapters, 'sendTestEvent', { ...test, event: input.event ?? {}, viewOnlyResult: true })
}

const sendOrderCapiEventR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const order = { pixelId: id(input.pixelId), orderId: id(input.orderId) }
  if (!order.pixelId || !order.orderId) {
    return invalid('An order, Pixel id and hashed customer data are required.')
  }
  // Stands before the confirmation, so the user isn't asked to agree to a purchase event that
  // would be refused anyway.
  if (!isHashed(input.hashedUserData)) return invalid('Only valid SHA-256 customer hashes can be sent.')
  if (!isConfirmed(given)) return unconfirmed('Confirm before sending the purchase event.')
  const custom = customData(input)
  if (!custom.ok) return custom
  // Name and source are fixed for an order. Without an eventId each call makes a new one, so a
  // caller who repeats a send has to pass the id of the first try for both to count as one event.
  return send(input, adapters, 'sendOrderEvent', {
    ...order,
    eventName: 'Purchase',
    eventTime: numberFrom(input.eventTime) || secondsNow(),
    eventId: id(input.eventId) || newEventId(),
    actionSource: 'system_generated',
    userData: input.hashedUserData,
    customData: custom.data,
  })
}

const dispatchWithConsentR19: Operation = async (given, adapters) => {
  if (!isRecord(given)) return invalid('An event payload is required.')
  if (!isConfirmed(given)) return unconfirmed('Confirm before sending this event.')
  if (holdsPersonalData(given.event)) return invalid(rawValues)
  // The purpose is set here and can't be chosen by the caller.
  const event = { event: given.event ?? {}, purpose: 'marketing-measurement' }
  return send(given, adapters, 'sendConsentGatedEvent', event)
}

const buildMetaPixelInstallSnippetR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const pixelId = id(input.pixelId)
  if (!pixelId) return invalid('A Pixel id is required.')
  if (!isConfirmed(given)) return unconfirmed('Confirm before installing the Pixel.')
  const absent = 'The approved Pixel installer and live-fire check are not available.'
  // The same message serves for an absent adapter and, through call(), for an installation that
  // doesn't succeed.
  if (!adapterOf(adapters, 'buildAndVerifyPixelInstall')) return missing(absent)
  // Conditions for the adapter to keep, such as firing only after consent and checking that the
  // Pixel fires before reporting success. They are sent along with the request; this function
  // doesn't enforce them itself.
  const demands = {
    previewFirst: true,
    remoteLoadsMustUseApprovedPixelRuntime: true,
    verifyFireBeforeSuccess: true,
    consentModeRequired: true,
    doNotFireBeforeConsent: true,
    noAppSecret: true,
    confirmed: true,
  }
  const request = { pixelId, installTarget: text(input.installTarget, 180), ...demands }
  return call(adapters, 'buildAndVerifyPixelInstall', request, absent)
}

export const conversions = {
  buildHashedCustomerDataR19,
  buildAdvancedMatchingDataR19,
  buildBrowserEventIdentifiersR19,
  buildDeduplicatedEventPairR19,
  buildSharedEventIdR19,
  normaliseActionSourceR19,
  buildCapiCustomDataR19,
  buildStandardMetaEventR19,
  buildCustomMetaEventR19,
  buildMultiPixelDispatchR19,
  scoreCapiEventQualityR19,
  buildClientCapiPayloadR19,
  applyLimitedDataUseR19,
  sendCapiEventR19,
  sendCapiTestEventR19,
  sendOrderCapiEventR19,
  dispatchWithConsentR19,
  buildMetaPixelInstallSnippetR19,
}
