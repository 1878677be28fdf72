/*
 * Runs the operations of the assembled object against scripted adapters and checks both the answer
 * and the calls that were recorded. Each recorded call is a pair of adapter name and payload,
 * which is why the tests read index 1 of the last one. An empty record proves that a refusal came
 * before any connection was asked. Cases that need no connection pass no adapters.
 */
import { expect, test } from 'vitest'
import { scripted } from '#operations/kit/double.fixture'
import { IntegCoreR19 } from '#operations/meta-business/library'

/**
 * Both must be exactly true for isConfirmed; a truthy 1 is refused further down.
 */
const yes = { confirmed: true, userGesture: true }
/**
 * The operation table has to say yes first, or relay returns before callRelayLeg and the scripted
 * answer is never seen.
 */
const relay = (answer: unknown = { ok: true }) =>
  scripted({ resolveWorkerOperation: { ok: true }, callRelayLeg: answer })

// Without a status of its own, a good answer becomes 'completed', and its result stands in for the
// absent data. The string 'true' is not true, so the second case fails, keeps its status and falls
// back to the words given for an absent adapter.
test.each([
  [
    { ok: true, result: { email: 'a', name: 'b' } },
    { status: 'completed', data: { name: 'b' } },
  ],
  [
    { ok: 'true', status: 'odd' },
    { ok: false, status: 'odd', message: 'The relay call adapter is not available.' },
  ],
  [new Error('x'), { status: 'connection-error' }],
])('a service that answers %j', async (answer, expected) => {
  const { adapters } = relay(answer)
  expect(await IntegCoreR19.readWhatsAppComplianceStatusR19({ wabaId: 'w' }, adapters)).toMatchObject(expected)
})

/**
 * The id of 200 characters must arrive whole, while the blanks around the number are trimmed.
 */
const message = { phoneNumberId: 'p'.repeat(200), to: ' +49 1 ', text: 'Hi' }
/**
 * Inside a carousel this nests deeper than the 7 levels that clean copies, so it arrives whole
 * only because asSent has no such limit.
 */
const card = { components: [{ type: 'header', parameters: [{ type: 'image', image: { id: 'i' } }] }] }
const carousel = { templateName: 't', language: 'en', components: [{ type: 'carousel', cards: [card] }] }
// Null in the last column means refused with nothing called. The id ending in '/x' would look
// valid if it were cut at 180 characters, hence it is refused and not shortened. A quantity of
// null has to stay null, the email of a profile has to survive, and 'list' completes without a
// confirmation because it changes nothing.
test.each([
  ['sendWhatsAppTextR19', message, 'approval-required', null],
  ['sendWhatsAppTextR19', { ...message, ...yes, phoneNumberId: `${'p'.repeat(180)}/x` }, 'invalid-input', null],
  ['sendWhatsAppTextR19', { ...message, ...yes, text: 'x'.repeat(4001) }, 'invalid-input', null],
  ['sendWhatsAppTextR19', { ...message, ...yes }, 'completed', { ...message, to: '+49 1' }],
  ['sendWhatsAppTemplateR19', { ...message, ...yes, ...carousel }, 'completed', carousel],
  ['syncMetaPromotionsR19', { catalogId: 'c', promotions: Array(201).fill({}), ...yes }, 'invalid-input', null],
  ['manageWhatsAppQrCodesR19', { phoneNumberId: 'p', action: 'delete', ...yes }, 'invalid-input', null],
  [
    'manageWhatsAppBusinessProfileR19',
    {
      phoneNumberId: 'p',
      action: 'update',
      profile: { email: 'a@b.example', websites: ['http://a', 'https://B'] },
      ...yes,
    },
    'completed',
    { phoneNumberId: 'p', action: 'update', profile: { email: 'a@b.example', websites: ['https://b/'] } },
  ],
  [
    'syncMetaInventoryChangeR19',
    { catalogId: 'c', retailerId: 'r', quantity: null, price: 9.5, currency: 'usd', ...yes },
    'completed',
    { catalogId: 'c', retailerId: 'r', quantity: null, price: 9.5, currency: 'USD' },
  ],
  [
    'manageMetaCatalogProductsR19',
    { catalogId: 'c', action: 'delete', productId: 'p'.repeat(200), ...yes },
    'completed',
    { catalogId: 'c', productId: 'p'.repeat(200), product: null },
  ],
  [
    'manageMetaCatalogProductsR19',
    { catalogId: 'c', action: 'list' },
    'completed',
    { catalogId: 'c', productId: '', product: null },
  ],
] as const)('%s(%j): %s', async (name, input, status, params) => {
  const { adapters, calls } = relay()
  expect((await IntegCoreR19[name](input, adapters)).status).toBe(status)
  // The leg is the last call, as relay asks the operation table before it.
  if (params) expect(calls.at(-1)![1]).toMatchObject({ params, credentialsStayInWorker: true })
  else expect(calls).toEqual([])
})

const event = { user: 'u', event_id: 'e', channel: 'c', ts: '1' }
// The command counts in any case but only as a whole word: '!MUTE now' mutes, '!muted' is passed
// on as plain text without the mention. A mention alone keeps its text. Without a mention, or with
// a bot_id, nothing is called.
test.each([
  [{ ...event, text: '<@b> !MUTE now' }, 'setSlackThreadMode', { muted: true, thread: '1' }],
  [{ ...event, text: '<@b> !muted' }, 'processSlackBotMessage', { text: '!muted' }],
  [{ ...event, text: '<@b>' }, 'processSlackBotMessage', { text: '<@b>' }],
  [{ ...event, text: 'hi' }, null, null],
  [{ ...event, text: '<@b> hi', bot_id: 'x' }, null, null],
])('the message %j goes to %s', async (event, name, payload) => {
  const { adapters, calls } = scripted({ setSlackThreadMode: { ok: true }, processSlackBotMessage: { ok: true } })
  const input = { event, verifiedWebhook: true, botUserId: 'b' }
  // An ignored event is still a success, not an error.
  expect((await IntegCoreR19.handleSlackBotEventR19(input, adapters)).ok).toBe(true)
  expect(calls.map(([name]) => name)).toEqual(name ? [name] : [])
  if (payload) expect(calls[0]![1]).toMatchObject(payload)
})

test('a customer leaves as digests alone', async () => {
  // Has the 64 hex digits that holdsPersonalData accepts under em.
  const em = 'f7d54c22dda5b1780276601cd005909b70543fc4a6ba72d735b4cb9bbb611f01'
  const hashed = await IntegCoreR19.buildHashedCustomerDataR19({ email: ' Anna@Example.com ' })
  expect(hashed).toMatchObject({ status: 'hashed', data: { userData: { em } } })
  const { adapters, calls } = scripted({
    readConsentState: { ok: true, data: { granted: true, consentRef: 'c1' } },
    resolveWorkerOperation: { ok: true },
    callRelayLeg: { ok: true },
  })
  // Complete and confirmed, so each refused variant below fails for the one thing it changes.
  const base = { pixelId: 'p', eventName: 'Lead', eventTime: 5, eventId: 'e', actionSource: 'website', ...yes }
  const send = (more: object) => IntegCoreR19.sendCapiEventR19({ ...base, userData: { em }, ...more }, adapters)
  const dispatch = (event: object) => IntegCoreR19.dispatchWithConsentR19({ event, ...yes }, adapters)
  // Looking through an object that holds itself overflows the stack; holdsPersonalData then
  // answers true, so it counts as personal.
  const round: Record<string, unknown> = {}
  round.self = round
  const refused = await Promise.all([
    send({ userData: { em: 'anna@example.com' } }),
    send({ userData: { userEmail: em } }),
    send({ eventTime: null }),
    send({ confirmed: 1 }),
    dispatch({ userData: { em: 'anna@example.com' } }),
    dispatch(round),
  ])
  expect(refused.map(({ ok }) => ok)).toEqual(Array(6).fill(false))
  // Not even the consent state was read.
  expect(calls).toEqual([])
  expect((await send({})).ok).toBe(true)
  expect(calls.at(-1)![1]).toMatchObject({ params: { userData: { em }, consentReference: 'c1' }, confirmed: true })
  // Only true itself grants consent; 'yes' does not.
  const refusing = { ...adapters, readConsentState: () => ({ ok: true, data: { granted: 'yes', consentRef: 'c1' } }) }
  expect((await IntegCoreR19.dispatchWithConsentR19({ event: {}, ...yes }, refusing)).status).toBe('consent-required')
})

// ' a ' is trimmed to 'a' and so repeats the first id. 30 February has the right shape but is no
// day, and the last range ends before it starts.
test.each([
  ['buildStandardMetaEventR19', { eventName: 'purchase' }, 'Choose a recognised standard event name.'],
  ['buildCustomMetaEventR19', { eventName: 'a' }, 'Use a valid custom event name.'],
  ['buildMultiPixelDispatchR19', { pixelIds: ['a', ' a '], eventName: 'x' }, 'Pixel ids must be unique valid ids.'],
  ['buildCapiCustomDataR19', { value: -1 }, 'The event value must be zero or greater.'],
  ['applyLimitedDataUseR19', { country: 0, state: 1000 }, 'Use valid numeric state and country codes.'],
  ['buildMetaInsightsDateRangeR19', { since: '2026-02-30', until: '2026-03-01' }, 'Choose a valid start and end date.'],
  ['buildMetaInsightsDateRangeR19', { since: '2026-03-02', until: '2026-03-01' }, 'Choose a valid start and end date.'],
] as const)('%s(%j) is refused', (name, input, message) => {
  // Not awaited, since these builders answer at once.
  expect(IntegCoreR19[name](input)).toMatchObject({ ok: false, message })
})

test('a list is walked page by page, so far and no further', async () => {
  const apiSession = { connectionRef: 'r', apiVersion: 'v20.0' }
  // Five pages, 0 to 4, each holding its own cursor as the id, so the joined ids show the path
  // walked.
  const page = ({ cursor = '0' }: { cursor?: string }) => ({
    ok: true,
    data: { items: [{ id: cursor, email: 'x' }], next: cursor === '4' ? '' : `${Number(cursor) + 1}` },
  })
  // A table that names no method counts as GET, so no confirmation is needed.
  const { adapters, calls } = scripted({
    verifyMetaConnectionReference: { ok: true },
    resolveGeneratedMetaOperation: { ok: true },
    fetchMetaCursorPage: page,
  })
  const walk = async (more: object) => {
    const answer = await IntegCoreR19.listMetaAdObjectsR19({ apiSession, objectType: 'ads', ...more }, adapters)
    const { items, complete, nextCursor } = answer.data as {
      items: { id: string }[]
      complete: boolean
      nextCursor: string
    }
    // Joins every value, so an email left in an item would show up as 'x'.
    return [answer.status, items.map((item) => Object.values(item)).join(''), complete, nextCursor]
  }
  // Without autoPage one page is read, whatever maxPages says.
  expect(await walk({ maxPages: 20 })).toEqual(['page-loaded', '0', false, '1'])
  expect(await walk({ maxPages: 3, autoPage: true })).toEqual(['page-limit-reached', '012', false, '3'])
  expect(await walk({ maxPages: 9, autoPage: true, cursor: '3' })).toEqual(['page-loaded', '34', true, null])
  // 1 + 3 + 2 pages, each with three calls: the connection and the operation are checked again
  // before every fetch.
  expect(calls).toHaveLength(3 * 6)
  // The method in the table decides, so this unconfirmed listing is held back as a change.
  const changing = { ...adapters, resolveGeneratedMetaOperation: () => ({ ok: true, data: { method: 'DELETE' } }) }
  const list = { apiSession, operation: 'ads.delete' }
  expect((await IntegCoreR19.paginateMetaCursorR19(list, changing)).status).toBe('approval-required')
})

// A label id may hold no blank, but a label's name may.
test.each([
  [{ action: 'remove', labelId: 'Summer sale' }, 'invalid-input'],
  [{ action: 'remove', label: 'Summer sale' }, 'completed'],
  [{ action: 'list' }, 'completed'],
])('the labels of an ad, asked for %j: %s', async (input, status) => {
  const { adapters, calls } = scripted({
    verifyMetaConnectionReference: { ok: true },
    resolveGeneratedMetaOperation: { ok: true },
    callRelayLeg: { ok: true },
  })
  const ad = { apiSession: { connectionRef: 'r', apiVersion: 'v20.0' }, adId: 'a', ...yes }
  expect((await IntegCoreR19.manageMetaAdLabelsR19({ ...ad, ...input }, adapters)).status).toBe(status)
  // Looks for the leg alone, as the checks before it are calls too.
  expect(calls.some(([name]) => name === 'callRelayLeg')).toBe(status === 'completed')
})

// Codes count as numbers even when they come as strings. 404 matches no rule and gets the general
// words.
test.each([
  [{ code: '4', subcode: '2390008' }, 'rate-limited', 'WhatsApp is busy. Try again shortly.'],
  [{ status: 503 }, 'service-unavailable', 'The service is temporarily unavailable.'],
  [{ status: 404 }, 'request-failed', 'The service could not complete that request.'],
])('the error %j: %s', (error, status, message) => {
  expect(IntegCoreR19.mapWhatsAppConnectorErrorR19(error)).toMatchObject({ status, message })
})

test('only leads of the service itself go back to it', async () => {
  // The case of 'META' doesn't matter. The web lead and the bare 7 make up the 2 excluded, and the
  // phone is gone from the one kept.
  const leads = [{ source: 'META', phone: '1', id: 1 }, { origin: 'web' }, 7]
  expect(IntegCoreR19.filterMetaOriginLeadsR19({ leads }).data).toEqual({
    leads: [{ source: 'META', id: 1 }],
    excluded: 2,
  })
  // Passed without adapters: an ignored lead is settled before a connection is needed, and counts
  // as ok.
  const lead = { leadId: 'l', adId: 'a', status: 'won', origin: 'Meta', ...yes }
  expect(await IntegCoreR19.syncMetaLeadStatusR19(lead)).toMatchObject({ ok: true, status: 'ignored-origin' })
})
