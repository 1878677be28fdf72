/*
 * Prepares and requests what an app on a phone needs: events, sign-in, profile, sharing, purchases
 * and gaming. The synchronous functions check their input and return a description, with nothing
 * sent. The asynchronous ones build a request, with terms for the receiver as flags, and hand it
 * to a named adapter through `call`, along with a sentence for when that adapter is absent. The
 * token check is the exception, since it has to see the raw answer first. Sharing to a thread
 * builds on the same content check that callers can use alone. Nothing is remembered between
 * calls.
 */
import { adapterOf, ask } from '#operations/kit/adapters'
import { numberFrom, numberWithin } from '#operations/kit/read'
import { standardEvents } from '#operations/meta-business/conversions'
import {
  call,
  cleanRecord,
  entire,
  id,
  invalid,
  isConfirmed,
  missing,
  type Operation,
  plainText,
  type Result,
  readAnswer,
  ready,
  refuse,
  text,
  texts,
  unconfirmed,
} from '#operations/meta-sdk/frame'
import { isRecord, listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'

/**
 * Looks at the beginning only, in either case; it doesn't show that the rest is a well-formed
 * address.
 */
const isHttps = (address: string): boolean => /^https:\/\//i.test(address)
/**
 * A check of form, not of existence: three capital letters pass whether or not such a currency
 * exists.
 */
const isCurrency = (code: string): boolean => /^[A-Z]{3}$/.test(code)
/**
 * Upper case comes before the check, so `eur` is accepted as `EUR`.
 */
const currencyFrom = (value: unknown): string => text(value, 3).toUpperCase()

/**
 * There are two paths: `append`, also taken when no action is given, queues one event, while
 * `flush` asks the relay to send a batch of those waiting.
 */
const manageMetaAppEventsR20: Operation = async (given, adapters) => {
  if (!isRecord(given)) return invalid('An app event action is required.')
  const action = text(given.action || 'append', 20).toLowerCase()
  if (action === 'flush') {
    const terms = { scheduledFlush: true, retryAutomatically: false, credentialsRemainInWorker: true }
    const absent = 'The relay event batch sender is not verified.'
    const batch = { maxEvents: numberWithin(given.maxEvents, 1, 100, 50), ...terms }
    return call(adapters, 'flushMetaAppEventsThroughRelay', batch, absent)
  }
  if (action !== 'append') return invalid('Choose append or flush.')
  const eventName = text(given.eventName, 80)
  // The name starts with a letter, followed by letters, digits, `_`, `.` or `-`. `level_2` passes;
  // `2nd` and `level up` don't.
  if (!/^[A-Za-z][\w.-]*$/.test(eventName)) return invalid('A valid event name is required.')
  const params = cleanRecord(given.params)
  // Measured on the cleaned params, in characters of their JSON text and not in bytes.
  if (JSON.stringify(params).length > 8000) return invalid('The event is too large.')
  const time = numberFrom(given.timestamp)
  // A time that can't be read becomes the present moment instead of failing the event.
  const occurredAt = Number.isFinite(time) ? time : Date.now()
  const event = { eventName, params, occurredAt, schemaVersion: 1, noRawCredentials: true }
  const terms = { relayOnly: true, noLocalNewStore: true, noCredentials: true }
  return call(adapters, 'queueMetaAppEvent', { event, ...terms }, 'The relay-backed app-event queue is not verified.')
}

/**
 * Goes by the names of the keys, in any case and on one level only: `access_token` and `tokenType`
 * both count. This is why the token check below asks twice, once for the answer and once for what
 * it wraps.
 */
const namesCredential = (value: unknown): boolean =>
  Object.keys(recordOf(value)).some((name) => /token|secret|password/i.test(name))

/** How a token stands. One that comes along is refused with all that came with it. */
const manageMetaTokenLifecycleR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const connectionRef = id(input.connectionRef)
  if (!connectionRef) return invalid('A Worker-issued connection reference is required.')
  // The adapter is fetched directly instead of through `call`, because its answer has to be
  // searched for credentials before `readAnswer` makes a result of it.
  const inspect = adapterOf(adapters, 'inspectWorkerTokenLifecycle')
  if (!inspect) return missing('The secure token lifecycle adapter is not connected.')
  // Anything but an exact `refresh` only inspects, so an unknown action can't start a renewal.
  const action = input.action === 'refresh' ? 'refresh-if-expiring' : 'inspect'
  const request = { connectionRef, action, keepTokenInWorker: true, returnToken: false, logToken: false }
  return ask(
    inspect,
    [request],
    (answer) => {
      // The payload may lie under `data` or `result`; `result` counts only where `data` is null or
      // undefined. `{ access_token: 'x' }` is caught at the top level, `{ data: { tokenType: 'x' }
      // }` one level down.
      const { data, result } = recordOf(answer)
      return namesCredential(answer) || namesCredential(data ?? result)
        ? refuse('credential-boundary-violation', 'The secure connection returned a credential to the app.')
        : readAnswer(answer, 'The secure token lifecycle adapter is not available.')
    },
    () => refuse('connection-error', 'The secure connection could not be checked.'),
  )
}

/** As little as possible first, and what was declined one at a time, with a reason. */
export function buildMetaLoginPermissionRequestR20(given?: unknown): Result {
  const input = recordOf(given)
  const initialPermissions = texts(input.minimumPermissions, 30, 100).filter(Boolean)
  // Takes just the first declined permission; the others have to wait for a request of their own.
  const [declined] = texts(input.declinedPermissions, 30, 100).filter(Boolean)
  const reason = plainText(input.reason, 500)
  // A reason is demanded only if something was declined. A first request can do without one, but
  // never without a minimum permission.
  if (initialPermissions.length === 0 || (declined && !reason)) {
    return invalid('Start with the minimum permissions; give a reason for each declined permission requested again.')
  }
  // With a minimum of `a` and `b` and a declined `c`, the next permission is `c`; with nothing
  // declined it is `a`. No permission has been asked of the user yet, as `permissionsRequested`
  // says.
  return ready('permission-request-ready', {
    initialPermissions,
    requestOneDeclinedAtATime: true,
    nextPermission: declined ?? initialPermissions[0],
    reason: declined ? reason : null,
    permissionsRequested: false,
    loginAdapterRequired: true,
  })
}

/**
 * Sign-in is left to the system browser. If its adapter is absent the user gets the sentence
 * below; there is no way back to an embedded view.
 */
const openMetaCustomTabLoginR20: Operation = async (given, adapters) => {
  const request = {
    connectionRef: id(recordOf(given).connectionRef),
    launchSurface: 'chrome-custom-tabs-or-system-browser',
    embeddedWebViewAllowed: false,
    appReceivesToken: false,
  }
  const absent = 'System-browser sign-in is not connected; embedded WebView sign-in is not allowed.'
  return call(adapters, 'openSystemBrowserAuth', request, absent)
}

const loadCurrentMetaProfileR20: Operation = async (_given, adapters) => {
  const request = {
    profileFields: ['name', 'pictureUrl'],
    cacheResult: true,
    credentialsRemainInSecureStore: true,
  }
  const absent = 'The native profile service is not part of the site build.'
  const found = await call(adapters, 'loadCurrentMetaProfileNative', request, absent)
  if (!found.ok) return found
  const { name, pictureUrl, cached } = recordOf(found.data)
  const picture = entire(pictureUrl, 2048)
  // The profile is built anew from three fields, so whatever else the native side returns stays
  // behind. A picture that isn't on https becomes an empty string and doesn't fail the profile.
  const profile = { name: plainText(name, 120), pictureUrl: isHttps(picture) ? picture : '', cached: cached === true }
  return ready('profile-ready', profile)
}

/** What can be shared, by its kind: what is handed on, or what is wrong with it. */
const kinds: Readonly<Record<string, (content: Record<string, unknown>) => object | string>> = {
  link: ({ url: address }) => {
    // `new URL` throws on text it can't parse, and also on a relative address, as no base is
    // given. `safely` turns that into null, so it ends as a sentence for the user.
    const url = safely(() => new URL(entire(address, 2048)), null)
    if (!url) return 'Use a valid secure link.'
    // An `http:` address parses but stops here, and so does one that carries a user name or
    // password. What is handed on is `href`, the parser's normalized form, not the text as typed.
    return url.protocol === 'https:' && !url.username && !url.password ? { url: url.href } : 'Use a secure link.'
  },
  photo: (content) => media(content),
  video: (content) => media(content),
  'camera-effect': ({ effectRef }) =>
    id(effectRef) ? { effectRef: id(effectRef) } : 'A camera effect reference is required.',
  'open-graph-object': ({ objectType, objectRef }) =>
    id(objectType, 120) && id(objectRef)
      ? { objectType: id(objectType, 120), objectRef: id(objectRef) }
      : 'An Open Graph object type and reference are required.',
}

/**
 * Serves photos and videos alike. The reference may be an id or an https link, and the very text
 * that was checked is handed on.
 */
function media({ mediaRef }: Record<string, unknown>): object | string {
  const reference = entire(mediaRef, 240)
  return id(reference, 240) || isHttps(reference)
    ? { mediaRef: reference }
    : 'Choose an uploaded media item or secure link.'
}

export function buildMetaShareContentR20(given?: unknown): Result {
  if (!isRecord(given)) return invalid('Share content is required.')
  const type = text(given.type, 40)
  // Without `Object.hasOwn` a type of `constructor` would find the function that every plain
  // object inherits, and it would be called as a reader.
  const read = Object.hasOwn(kinds, type) ? kinds[type] : undefined
  if (!read) return invalid('Choose a supported share type.')
  const content = read(given)
  // A reader tells failure by its return type: a string is the message for the user, an object is
  // the content. No reader returns a `type` of its own, so the spread leaves the checked one in
  // place.
  return typeof content === 'string' ? invalid(content) : ready('share-content-ready', { type, ...content })
}

/**
 * Each row holds the name given in the result, the capability that opens the way, and the adapter
 * that takes it. The order of the rows is the order of trying.
 */
const ways = [
  ['native-dialog', 'nativeDialog', 'openNativeShareDialog'],
  ['web-dialog', 'webDialog', 'openWebShareDialog'],
  ['feed-post', 'feedPost', 'createFeedShare'],
] as const

/** From the gentlest way on. A dialog that the user closes ends it: nothing is posted instead. */
const chooseMetaShareFallbackR20: Operation = async (given, adapters) => {
  const { capabilities, content } = recordOf(given)
  if (!isRecord(capabilities)) return invalid('Share capabilities are required.')
  // Stays the answer if no capability is exactly `true`; otherwise each failed attempt replaces
  // it.
  let last = missing('No supported share method is available on this device.')
  for (const [method, flag, adapter] of ways) {
    if (capabilities[flag] !== true) continue
    // Asked inside the loop, so it concerns the feed post alone and the dialogs come first without
    // it. If the web dialog fails and the feed post is next, an unconfirmed caller gets the
    // request to confirm, not the dialog's error.
    if (method === 'feed-post' && !isConfirmed(given)) return unconfirmed('Confirm before sharing to the feed.')
    const request = { content: content ?? {}, choice: method, userConfirmed: true, platformChosenByCapability: true }
    last = await call(adapters, adapter, request, 'The selected share method is not connected in this build.')
    if (last.ok) return ready('shared', { method, result: last.data })
    // Other failures go on to the next row, and the last of them is returned when no row is left.
    if (last.status === 'cancelled') return last
  }
  return last
}

export function chooseMetaShareApiOrDialogR20(given?: unknown): Result {
  if (!isRecord(given)) return invalid('Share capabilities are required.')
  // Silent sharing takes both the permission and the wish. With the permission alone the dialog is
  // chosen, provided that there is one. This only picks the method and shares nothing.
  const isSilent = given.publishPermission === true && given.silentShareRequested === true
  if (!isSilent && given.dialogAvailable !== true) {
    return missing(
      'A user-confirmed share dialog is not available, and silent sharing permission has not been confirmed.',
    )
  }
  return ready('share-method-selected', {
    method: isSilent ? 'share-api' : 'share-dialog',
    publishPermissionRequired: isSilent,
    userDialogRequired: !isSilent,
  })
}

const shareToMessengerThreadR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // A thread takes the same kinds of content under the same checks as other sharing. Absent
  // content becomes an empty record, which is then refused for having no supported type.
  const content = buildMetaShareContentR20(input.content ?? {})
  if (!content.ok) return content
  const request = { threadRef: id(input.threadRef), content: content.data, userConfirmed: true }
  const absent = 'Messenger sharing requires a native shell that is not included in this site build.'
  return call(adapters, 'openNativeMessengerDialog', request, absent)
}

const captureMetaInstallReferrerR20: Operation = async (_given, adapters) => {
  const request = { firstRunOnly: true, rawReferrerReturnedToUi: false }
  const absent = 'The native install-referrer bridge is not part of this site build.'
  const found = await call(adapters, 'readPlayInstallReferrer', request, absent)
  if (!found.ok) return found
  const { attributed, sourceClass } = recordOf(found.data)
  // The result is made of these two fields, so a raw referrer sent beside them goes no further.
  // Any truthy `attributed` counts as yes.
  const about = { attributed: Boolean(attributed), sourceClass: plainText(sourceClass, 80) }
  return ready('referrer-checked', { ...about, rawReferrerExposed: false })
}

const resolveMetaDeferredDeepLinkR20: Operation = async (given, adapters) => {
  // Judging the destination is left to the native service, which is told to return only a
  // validated one.
  const request = { initialLink: entire(recordOf(given).initialLink, 2048), returnOnlyValidatedDestination: true }
  const absent = 'Deferred install links require a native app-link service that is not included in this site build.'
  return call(adapters, 'resolveNativeDeferredLink', request, absent)
}

const recordMetaPurchaseEventR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const [transactionRef, productRef] = [id(input.transactionId), id(input.productId)]
  const amount = numberFrom(input.amount)
  const currency = currencyFrom(input.currency)
  // `!(amount > 0)` also refuses NaN, which `amount <= 0` would let through, because every
  // comparison with NaN is false.
  if (!transactionRef || !productRef || !(amount > 0) || !isCurrency(currency)) {
    return invalid('A transaction, amount, currency and product are required.')
  }
  const purchase = { eventName: 'Purchase', transactionRef, amount, currency, productRef }
  // This code keeps no list of past purchases. It's for the adapter to recognize a repeat, by
  // `transactionRef`.
  const terms = { oncePerTransaction: true, relayOnly: true, noRawCustomerData: true }
  const absent = 'The transaction-safe purchase event adapter is not verified.'
  return call(adapters, 'recordPurchaseEventOnce', { ...purchase, ...terms }, absent)
}

export function buildMetaAggregatedEventMeasurementR20(given?: unknown): Result {
  if (!isRecord(given)) return invalid('An event declaration is required.')
  const events = listOf(given.events).map((event) => {
    const { eventName, priority, value, currency } = recordOf(event)
    // The value is optional: if it isn't a finite number, the spread below adds no `value` key at
    // all.
    const worth = numberFrom(value)
    return {
      eventName: text(eventName, 80),
      priority: numberFrom(priority),
      ...(Number.isFinite(worth) && { value: worth }),
      currency: currencyFrom(currency),
    }
  })
  // Priorities are whole numbers from 1 to 8, so 0, 1.5 and 9 fail. The currency may be empty, but
  // one that is given must have the right form.
  const isSound = ({ eventName, priority, currency }: (typeof events)[number]) =>
    eventName && Number.isInteger(priority) && priority >= 1 && priority <= 8 && (!currency || isCurrency(currency))
  // One unsound event refuses the whole list, so no shortened configuration is returned. `every`
  // is true for an empty list, hence the separate check of the length.
  if (events.length === 0 || events.length > 8 || !events.every(isSound)) {
    return invalid('Provide up to eight valid conversion events with priorities.')
  }
  const terms = { attributionMode: 'aggregated-event-measurement', configurationOnly: true, noEventSent: true }
  return ready('aem-config-ready', { events, ...terms })
}

export function buildMetaMarketingKitEventR20(given?: unknown): Result {
  const input = recordOf(given)
  const eventName = text(input.eventName, 80)
  if (!standardEvents.includes(eventName)) return invalid('Choose a supported standard event.')
  // `||` replaces 0 as well as NaN with the present time, where the app event above replaces only
  // what isn't finite.
  const eventTime = numberFrom(input.eventTime) || Date.now()
  const event = { eventName, params: input.params ?? {}, eventTime }
  // A description only: `sent` is false, and the caller is told that consent is required.
  return ready('marketing-event-ready', { ...event, requiresConsent: true, sent: false })
}

const manageMetaGamingServicesR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const action = text(input.action, 40)
  if (!['tournament-create', 'score-post', 'leaderboard-read'].includes(action)) {
    return invalid('Choose a supported gaming action.')
  }
  // Reading the leaderboard is the one action of the three that needs no confirmation, as it
  // changes nothing.
  if (action !== 'leaderboard-read' && !isConfirmed(given)) {
    return unconfirmed('Confirm before changing a tournament or score.')
  }
  const request = { action, payload: input.payload ?? {}, confirmed: true }
  const absent = 'Gaming Services require a native shell that is not included in this site build.'
  return call(adapters, 'callNativeGamingServices', request, absent)
}

/**
 * The library spreads this group after `graph` and `schemas`, so a name added here would replace
 * the same name there.
 */
export const mobile = {
  manageMetaAppEventsR20,
  manageMetaTokenLifecycleR20,
  buildMetaLoginPermissionRequestR20,
  chooseMetaShareFallbackR20,
  buildMetaShareContentR20,
  loadCurrentMetaProfileR20,
  manageMetaGamingServicesR20,
  buildMetaAggregatedEventMeasurementR20,
  openMetaCustomTabLoginR20,
  captureMetaInstallReferrerR20,
  recordMetaPurchaseEventR20,
  shareToMessengerThreadR20,
  chooseMetaShareApiOrDialogR20,
  resolveMetaDeferredDeepLinkR20,
  buildMetaMarketingKitEventR20,
}
