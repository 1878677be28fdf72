/*
 * Sends calls through the app's own relay routes while the services behind it are faked, and
 * compares the text that people would read. `run` does this in a fixed order: it keeps a key,
 * prepares the hosts' answers, makes the call, and words the result or the failure. Most cases are
 * rows of one table; two further tests look at the requests themselves and at a hint about how far
 * a search reached. `world` and `app` are shared by the helpers, so a test has to set both before
 * it calls `run` or `ask`.
 */
import { expect, test } from 'vitest'
import { errLine113 } from '#connectors/failure-in-words'
import { formatResult115, inWords } from '#connectors/result-for-people'
import { type LocalApp, localApp } from '../../../tests/support/local-app'
import { type Answer, type AskedOutside, type OutsideWorld, outsideWorld } from '../../../tests/support/outside-world'

/**
 * The answers by host. A function can answer by path and can also test the request: where it
 * replies with a 404 to one that is not as expected, the wording no longer matches and the row
 * fails.
 */
type Says = Record<string, Answer | ((asked: AskedOutside) => Answer)>

/**
 * Replaced at the start of each test, so requests recorded by one are not seen by the next. The
 * helpers read it when they are called and not when they are defined.
 */
let world: OutsideWorld
/**
 * Built from the settings of `world`, which therefore has to exist first.
 */
let app: LocalApp
/**
 * Sent with the key and with the call alike, so that both requests come from the same install and
 * the kept key belongs to the one who calls.
 */
const headers = { 'X-Vexo-Install': 'ins_ann', 'X-Vexo-Secret': 'secret of ann' }
/**
 * Some fakes compare what they receive with this value, which shows that the kept key is the one
 * used outside.
 */
const key = 'the-key-of-ann-1234'

/**
 * Reads the body whatever the status is, so a refusal comes back as an object too. Callers look at
 * its `ok`.
 */
const ask = async (path: string, body: object) =>
  (await app.ask(`/relay/api/connectors/${path}`, { headers, body })).json()

/** What people read of it, as the app words it. */
async function run(call: string, params: object, says: Says): Promise<string> {
  // "facebook.listPages" is the service "facebook" and its operation "listPages".
  const [service, op] = call.split('.')
  const isApp = service === 'uber'
  // Uber signs in as an app, with an ID and a secret packed into one JSON text. The other services
  // here take a single key.
  const typed = isApp ? JSON.stringify({ clientId: 'id-of-ann', clientSecret: 'secret' }) : key
  // The customer ID goes beside the key and turns up again in the path that the delivery row
  // expects. For other services the spread of `false` adds nothing.
  const kept = await ask('key', { service, key: typed, ...(isApp && { extras: { customerId: 'cus_1' } }) })
  // Stops here when the key was not kept. Otherwise the call would fail later, with a wording that
  // hides the cause.
  expect(kept).toMatchObject({ ok: true })
  // The answers are set after the key was kept, so a row describes just what its call needs. The
  // cast is there because `Object.entries` gives plain strings, while `says` wants a host with a
  // dot in it.
  for (const [host, answer] of Object.entries(says)) world.says(host as `${string}.${string}`, answer)
  const answer = await ask('call', { service, op, params })
  // Success and failure both end as text, so a row can expect either one in the same column.
  return answer.ok ? formatResult115(service!, op!, answer.result) : errLine113(answer)
}

/**
 * Fakes Facebook's graph host from a list of endings. An ending is compared with the method and
 * path together: "/me/accounts" fits whatever stands before it, while "GET /v23.0/5" fits that
 * request and not a POST to "/v23.0/5/messages".
 */
const graph = (answers: Record<string, Answer>) => ({
  'graph.facebook.com': ({ path, method }: AskedOutside) => {
    // The first ending that fits wins, in the order in which the row lists them.
    const found = Object.keys(answers).find((end) => `${method} ${path}`.endsWith(end))
    // A request that no row foresaw gets a 404, so it shows up as a failure instead of passing
    // unnoticed.
    return found ? answers[found]! : { status: 404 }
  },
})
/**
 * What a Page answers about itself, with a token of its own. Posting as the Page needs that token,
 * so rows that publish list this answer first.
 */
const owner = { access_token: 'the-key-of-the-page', id: '5' }
/**
 * Shared by the rows for a flight and for an airport's board. The origin has two codes, and the
 * expected text shows the shorter one, NBO.
 */
const flight = {
  ident: 'KQ100',
  fa_flight_id: 'KQ100-1',
  origin: { code: 'HKJK', code_iata: 'NBO' },
  destination: { code_iata: 'LHR' },
  status: 'Scheduled',
  estimated_out: '2026-12-24T20:35:00Z',
}

// A row holds the call, its parameters, the hosts' answers and the exact text expected. The rows
// with `{}` as answers expect a refusal that needs no host. Some fakes echo the request in their
// answer, which puts it to the test: in the row for page 2 the event's name is made from the
// query, and reads "1 2027-01-02T15:00:00Z" because pages are counted from 0 outside and 18:00 at
// +03:00 is 15:00 in UTC.
test.each<[string, object, Says, string]>([
  [
    'facebook.listPages',
    {},
    graph({ '/me/accounts': { data: [{ id: '5', name: 'Cakes', category: 'Bakery', fan_count: 1234 }] } }),
    '• Cakes — Bakery — 1,234 fans — ID 5',
  ],
  [
    'facebook.getPage',
    { pageId: 'cakes' },
    graph({ '/me/accounts': { data: [{ id: '5', name: 'Cakes', about: 'Baked daily', followers_count: 1300 }] } }),
    '{\n  "name": "Cakes",\n  "about": "Baked daily",\n  "followers": "1,300 followers",\n  "id": "5"\n}',
  ],
  [
    'facebook.getPage',
    { pageId: '77' },
    graph({ '/me/accounts': { data: [] }, 'GET /v23.0/77': { id: '77', name: 'Boats' } }),
    '{\n  "name": "Boats",\n  "id": "77"\n}',
  ],
  [
    'instagram.getTaggedMedia',
    {},
    {
      'graph.instagram.com': {
        data: [
          {
            ...{ id: '9', caption: 'Ice at the lake', username: 'ben', timestamp: '2026-12-25T09:15:00+0000' },
            permalink: 'https://www.instagram.com/p/abc/',
          },
        ],
      },
    },
    '• Ice at the lake — by @ben — 2026-12-25 09:15 — ID 9 — https://www.instagram.com/p/abc/',
  ],
  [
    'facebook.publishPageReel',
    { pageId: '5', mediaUrl: 'https://files.example/a.mp4' },
    {
      ...graph({ 'GET /v23.0/5': owner, 'POST /v23.0/5/video_reels': { video_id: '77', success: true } }),
      'rupload.facebook.com': { success: true },
    },
    '{\n  "id": "77",\n  "published": true\n}',
  ],
  [
    'facebook.pageBestPosts',
    { pageId: '5' },
    graph({
      'GET /v23.0/5': owner,
      '/5/posts': {
        data: [
          { id: '5_1', message: 'Quiet', shares: { count: 1 } },
          { id: '5_2', message: 'Loud', reactions: { summary: { total_count: 9 } } },
        ],
      },
    }),
    '• Loud — reactions: 9, comments: 0, shares: 0 — ID 5_2\n• Quiet — reactions: 0, comments: 0, shares: 1 — ID 5_1',
  ],
  [
    'facebook.addReaction',
    { objectId: '5_2', reactionType: 'LOVE' },
    {},
    'That action is not available for this service.',
  ],
  [
    'facebook.listPages',
    {},
    { 'graph.facebook.com': { status: 400, text: '{"error":{"message":"Session has expired","code":190}}' } },
    'The sign-in for that service has expired — reconnect it in its Settings row.',
  ],
  [
    'instagram.getPostInsights',
    { mediaId: '9' },
    { 'graph.instagram.com': { data: [{ name: 'reach', title: 'Accounts reached', values: [{ value: 31 }] }] } },
    '• Accounts reached — 31',
  ],
  [
    'instagram.listConversations',
    { query: 'Ben open' },
    {
      'graph.instagram.com': ({ path }) =>
        path.endsWith('/me')
          ? { user_id: '5', username: 'cakes' }
          : {
              data: [
                {
                  participants: {
                    data: [
                      { id: '5', username: 'cakes' },
                      { id: '77', username: 'ben' },
                    ],
                  },
                  messages: {
                    data: [
                      { id: 'm2', message: 'We open at 9.', from: { id: '5', username: 'cakes' } },
                      {
                        ...{ id: 'm1', message: 'Are you open?', from: { id: '77', username: 'ben' } },
                        created_time: '2026-12-24T09:12:00+0000',
                      },
                    ],
                  },
                },
              ],
            },
    },
    '• ben — Are you open? — 2026-12-24 09:12 — ID 77',
  ],
  ['instagram.updateMedia', { mediaId: '9', caption: 'New' }, {}, 'That action is not available for this service.'],
  [
    'threads.getProfile',
    {},
    {
      'graph.threads.net': ({ path }) =>
        path.endsWith('/threads_insights')
          ? { data: [{ name: 'followers_count', total_value: { value: 1300 } }] }
          : { id: '7', username: 'ann' },
    },
    JSON.stringify({ id: '7', username: 'ann', followers_count: 1300 }, null, 2),
  ],
  [
    'threads.getThreads',
    {},
    { 'graph.threads.net': ({ query }) => ({ data: query.access_token === key ? [{ text: 'Hello' }] : [] }) },
    '• Hello',
  ],
  [
    'tessie.listVehicles',
    {},
    {
      'api.tessie.com': {
        results: [{ vin: 'V1', last_state: { display_name: 'Blue', charge_state: { battery_level: 60 } } }],
      },
    },
    '• Blue — V1 — 60 %',
  ],
  [
    'tessie.commandVehicle',
    { vin: 'V1', command: 'honk' },
    { 'api.tessie.com': { result: false, reason: 'asleep' } },
    'The service refused that (asleep).',
  ],
  [
    'tessie.rawGet',
    { path: '/V1/Command/unlock' },
    { 'api.tessie.com': { result: true } },
    'That action is not available for this service.',
  ],
  [
    'tessie.rawGet',
    { path: 'vehicles' },
    { 'api.tessie.com': { fleet: [{ vin: 'V1', last_state: { tokens: ['t'], state: 'online' } }] } },
    '{\n  "fleet": [\n    {\n      "vin": "V1",\n      "last_state": {\n        "state": "online"\n      }\n    }\n  ]\n}',
  ],
  [
    'tailscale.getDevices',
    {},
    {
      'api.tailscale.com': {
        devices: [{ name: 'nas', os: 'linux', advertisedRoutes: ['10.0.0.0/8'], enabledRoutes: [] }],
      },
    },
    '• nas — linux\nRoutes:\n• 10.0.0.0/8 — through nas, not approved',
  ],
  [
    'places.getPhotos',
    { place: 'Café Central' },
    {
      'places.googleapis.com': ({ path, headers, query }) => {
        // The key has to arrive in Google's own header; without it the row ends in a refusal.
        if (headers['x-goog-api-key'] !== key) return { status: 403 }
        // Looked at before the field mask, because the request for the picture itself is answered
        // without one.
        if (path.endsWith('/media')) {
          // In "/v1/places/ChIJ_central_in_vienna/photos/REF/media" the part at index 5 is REF,
          // since the leading slash makes the first part empty.
          return { photoUri: `https://photos.example/${path.split('/')[5]}?w=${query.maxWidthPx}` }
        }
        // Without them Google tells nothing.
        if (!headers['x-goog-fieldmask']) return { status: 400 }
        // A name is no ID, so the place is searched for first, and the ID found here leads to the
        // request for its details.
        if (path === '/v1/places:searchText') return { places: [{ id: 'ChIJ_central_in_vienna' }] }
        // The photo's name is itself a path, on which the request ending in "/media" is built. Its
        // author has to be credited in the text.
        const photo = { name: 'places/ChIJ_central_in_vienna/photos/REF', authorAttributions: [{ displayName: 'Ann' }] }
        return { displayName: { text: 'Café Central' }, photos: [photo] }
      },
    },
    '• Café Central, photo by Ann',
  ],
  [
    'places.getPlace',
    { place: 'ChIJ_central_in_vienna' },
    {
      'places.googleapis.com': ({ headers }) =>
        headers['x-goog-fieldmask']?.includes('reviews')
          ? {
              displayName: { text: 'Café Central' },
              ...{ rating: 4.3, userRatingCount: 210 },
              reviews: [{ text: { text: 'The best cake' }, authorAttribution: { displayName: 'Ann' }, rating: 5 }],
            }
          : { status: 400 },
    },
    '{\n  "name": "Café Central",\n  "rating": "4.3 of 5, from 210 people",\n  "whatPeopleSay": [\n    "“The best cake” — Ann (5 of 5)"\n  ]\n}',
  ],
  [
    'duffel.getSeatMaps',
    { offerId: 'off_1' },
    {
      'api.duffel.com': ({ path, query }) => {
        // The offer has to be named in the query. A wrong path or ID gives a 404 in place of
        // seats.
        if (path !== '/air/seat_maps' || query.offer_id !== 'off_1') return { status: 404 }
        // The services are the rest of the arguments, so a seat without them gets an empty list
        // and counts as taken.
        const seat = (designator: string, ...available_services: object[]) => ({
          ...{ type: 'seat', designator, available_services },
        })
        // One element for each case: a seat with a price, a taken seat, something that is no seat,
        // and a seat that costs nothing. The expected text names 12A and 12C and skips the two
        // between them.
        const elements = [
          seat('12A', { total_amount: '20.00', total_currency: 'EUR' }),
          seat('12B'),
          { type: 'lavatory' },
          seat('12C', { total_amount: '0.00', total_currency: 'EUR' }),
        ]
        // Wrapped as deeply as Duffel does it: cabins, rows, sections, and then the elements.
        return { data: [{ cabins: [{ cabin_class: 'economy', rows: [{ sections: [{ elements }] }] }] }] }
      },
    },
    'economy: 12A 20.00 EUR, 12C free of charge',
  ],
  [
    'duffel.getOrder',
    { orderId: 'ord_1' },
    {
      'api.duffel.com': {
        data: {
          ...{ booking_reference: 'RZPNX8', total_amount: '90.80', total_currency: 'EUR', owner: { name: 'Lake Air' } },
          ...{ payment_status: { awaiting_payment: true }, cancelled_at: null, slices: [] },
        },
      },
    },
    'Reserved, not paid yet: Lake Air, 90.80 EUR, reference RZPNX8',
  ],
  [
    'duffel.getCancellationQuote',
    { orderId: 'ord_1' },
    {
      'api.duffel.com': ({ path, body }) => {
        // The order's ID has to be sent inside `data`, where Duffel expects the content of a
        // request.
        const isQuote = path === '/air/order_cancellations' && (body.data as { order_id: string }).order_id === 'ord_1'
        return isQuote ? { data: { refund_amount: '60.00', refund_currency: 'EUR' } } : { status: 404 }
      },
    },
    'Cancelling this booking would give back 60.00 EUR. Nothing has been cancelled.',
  ],
  [
    'flightaware.getDisruptions',
    { entityType: 'Airline', time_period: 'today' },
    {
      'aeroapi.flightaware.com': ({ path, query }) => {
        // "Airline" has to be in small letters in the path, while the period goes into the query
        // as it was given.
        if (path !== '/aeroapi/disruption_counts/airline' || query.time_period !== 'today') return { status: 404 }
        // The airline with fewer delays and cancellations stands first here and last in the
        // expected text, so the row also tests the sorting.
        const entities = [
          { entity_name: 'Hill Air', cancellations: 0, delays: 3, total: 50 },
          { entity_name: 'Lake Air', entity_id: 'LKA', cancellations: 2, delays: 9, total: 80 },
        ]
        // The two totals lie beside the list and become a line of their own above the airlines.
        return { entities, total_delays_worldwide: 900, total_cancellations_worldwide: 40 }
      },
    },
    '• Worldwide — 900 delayed and 40 cancelled\n• Lake Air — 9 delayed and 2 cancelled of 80 flights\n• Hill Air — 3 delayed and 0 cancelled of 50 flights',
  ],
  [
    'duffel.listBagServices',
    { offerId: 'off_1' },
    {
      'api.duffel.com': {
        data: {
          available_services: [
            {
              id: 'ase_1',
              type: 'baggage',
              metadata: { type: 'checked', maximum_weight_kg: 23 },
              total_amount: '30.00',
              total_currency: 'EUR',
            },
            { id: 'ase_2', type: 'seat' },
          ],
        },
      },
    },
    '• checked bag — up to 23 kg — 30.00 EUR — ID ase_1',
  ],
  [
    'flightaware.getFlight',
    { ident: 'KQ100' },
    { 'aeroapi.flightaware.com': { flights: [flight] } },
    '• KQ100 — NBO → LHR — Scheduled — leaves 2026-12-24 20:35 UTC — ID KQ100-1',
  ],
  [
    'flightaware.getAirport',
    { airportId: 'NBO' },
    {
      'aeroapi.flightaware.com': ({ path }) => {
        // An airport takes several requests. The board is told apart by the end of its path, and
        // its one departure is the "1 flight" of the text.
        if (path.endsWith('/flights')) return { scheduled_departures: [flight] }
        // Delays and weather may be missing without spoiling the answer: their 404 is read as
        // nothing to report, which gives "0 delays listed".
        return /delays|weather/.test(path) ? { status: 404 } : { name: 'Nairobi' }
      },
    },
    'Nairobi — 0 delays listed, 1 flight on the board.',
  ],
  [
    'ticketmaster.searchEvents',
    { keyword: 'jazz', size: '' },
    {
      'app.ticketmaster.com': ({ query }) => ({
        _embedded: {
          events: [
            {
              id: 'E1',
              name: `${query.keyword} ${query.size}`,
              dates: { start: { localDate: '2027-01-02', localTime: '20:00:00' } },
              priceRanges: [{ min: 30, max: 120, currency: 'USD' }],
              url: 'https://tickets.example/E1',
              _embedded: { venues: [{ name: 'Club', city: { name: 'Oslo' } }] },
            },
            { id: 'E2', name: 'Late', priceRanges: [{ min: 15, currency: 'EUR' }] },
          ],
        },
      }),
    },
    '• jazz 10 — $30.00 – $120.00 — 2027-01-02 20:00 — Club, Oslo — ID E1 — https://tickets.example/E1\n• Late — from €15.00 — ID E2',
  ],
  [
    'ticketmaster.searchEvents',
    { page: 2, startDateTime: '2027-01-02T18:00:00+03:00' },
    {
      'app.ticketmaster.com': ({ query }) => ({
        _embedded: { events: [{ name: `${query.page} ${query.startDateTime}` }] },
      }),
    },
    '• 1 2027-01-02T15:00:00Z',
  ],
  [
    'ticketmaster.getTopPicks',
    { eventId: 'E1', quantity: '3' },
    {
      'app.ticketmaster.com': ({ path, query }) => {
        // A query holds text, so the quantity is compared with "3" and not with a number.
        if (path !== '/top-picks/v1/events/E1' || query.quantity !== '3') return { status: 404 }
        // A pick names its offer by ID, and the price lies in the embedded list. o1 stands first
        // and has no price, so taking the first offer instead of the one named would show. Three
        // tickets at 85.50 make 256.50, and "fees included" comes from `allInclusivePricing`.
        return {
          picks: [{ section: '101', row: 'C', seats: ['7', '8', '9'], offers: ['o2'] }],
          _embedded: { offer: [{ id: 'o1' }, { id: 'o2', totalPrice: 85.5, currency: 'USD' }] },
          eventDetails: { name: 'Jazz', allInclusivePricing: true },
        }
      },
    },
    'Best seat picks for Jazz (3 tickets):\nSection 101, Row C, Seats 7, 8, 9 — $85.50 a ticket ($256.50 for 3 tickets), fees included',
  ],
  [
    'facebook.publishPageVideoStory',
    { pageId: '5', videoId: '9' },
    {
      ...graph({
        'GET /v23.0/5': owner,
        'GET /v23.0/9': { source: 'https://files.example/a.mp4' },
        'POST /v23.0/5/video_stories': { video_id: '77', success: true, post_id: '5_77' },
      }),
      'rupload.facebook.com': { success: true },
    },
    '{\n  "id": "5_77",\n  "success": true\n}',
  ],
  [
    'uber.createDelivery',
    { pickupAddress: 'A', dropoffAddress: 'B', pickupName: 'Ann', pickupPhone: '+1', dropoffName: 'Ben' },
    { 'auth.uber.com': { access_token: 'token' } },
    'Something is missing from that request (dropoffPhone).',
  ],
  [
    'uber.createDelivery',
    {
      ...{ pickupAddress: 'A', dropoffAddress: 'B', pickupName: 'Ann', pickupPhone: '+1' },
      ...{ dropoffName: 'Ben', dropoffPhone: '+2', manifest: 'Cake' },
    },
    {
      'auth.uber.com': { access_token: 'token' },
      'api.uber.com': ({ body }) => ({ id: `${body.dropoff_name} gets ${JSON.stringify(body.manifest_items)}` }),
    },
    '{\n  "id": "Ben gets [{\\"name\\":\\"Cake\\",\\"quantity\\":1,\\"size\\":\\"small\\"}]"\n}',
  ],
  [
    'uber.getDelivery',
    { deliveryId: 'del_1' },
    {
      'auth.uber.com': ({ body }) => ({ access_token: `token of ${body.client_id}` }),
      'api.uber.com': ({ path, headers }) => ({ id: `${path} ${headers.authorization}` }),
    },
    '{\n  "id": "/v1/customers/cus_1/deliveries/del_1 Bearer token of id-of-ann"\n}',
  ],
  [
    'ifttt.triggerEvent',
    { event: 'lights on', value1: 'red' },
    {
      'maker.ifttt.com': ({ path, body }) => ({
        text: `Fired ${decodeURIComponent(path.split('/')[2]!)} with ${body.value1}`,
      }),
    },
    'Fired lights on with red',
  ],
  [
    'ifttt.getStatus',
    {},
    {
      'status.ifttt.com': {
        status: { description: 'All Systems Operational' },
        incidents: [],
      },
    },
    'IFTTT status: All Systems Operational. No open incidents.',
  ],
  [
    'postiz.listIntegrations',
    {},
    { 'api.postiz.com': [{ id: 'c1', name: 'Cakes', identifier: 'x' }] },
    '• Cakes — x — ID c1',
  ],
])('%s %j', async (call, params, says, text) => {
  // A new world and app for each row, in this order, since the app is built from the world's
  // settings.
  world = await outsideWorld()
  app = localApp(world.settings)
  // Compares the whole text, so line breaks, dashes and the order of the parts count as well.
  expect(await run(call, params, says)).toBe(text)
})

test('a Page speaks with its own key, and a link is opened without any', async () => {
  world = await outsideWorld()
  app = localApp(world.settings)
  // The Page is read first, which yields its token, and then the message is posted. Both answers
  // are needed for the call to come through.
  const says = graph({ 'GET /v23.0/5': owner, 'POST /v23.0/5/messages': { message_id: 'm1' } })
  await run('facebook.sendMessenger', { pageId: '5', recipientId: '8', text: 'Hi' }, says)
  // The last request is the message itself, sent after the one that fetched the token.
  const { body, headers } = world.asked.at(-1)!
  // The token is the Page's and not the key that was typed in, which is the point of this half of
  // the test.
  expect([headers.authorization, body]).toEqual([
    'Bearer the-key-of-the-page',
    { recipient: { id: '8' }, messaging_type: 'RESPONSE', message: { text: 'Hi' } },
  ])

  // The address that the share link stands for. The fake hides it, encoded, in the `next` of a
  // sign-in page.
  const there = 'https://www.facebook.com/cakes/posts/123'
  // The link leads to the sign-in page, which says no more than "Log in". The answer has to name
  // the address found in `next` and not the page where the visit ended.
  const shared = await run(
    'facebook.resolveShareLink',
    { url: 'https://www.facebook.com/share/p/x' },
    {
      'www.facebook.com': ({ path }) =>
        path.startsWith('/share')
          ? { status: 302, headers: { Location: `https://www.facebook.com/login/?next=${encodeURIComponent(there)}` } }
          : { text: 'Log in' },
    },
  )
  // A text given to `toMatch` has to occur somewhere in the result, so what follows the dash is
  // left open. The post's number is the last part of the address.
  expect(shared).toMatch(`That link opens: ${there} (post 123) — it lands on`)
  // A key is kept for Facebook at this point, and still the request for the link goes out without
  // it.
  expect(world.asked.at(-1)!.headers.authorization).toBeUndefined()
  // This host begins like Facebook's but ends in another domain, so it has to be turned down. No
  // answers are prepared, as the refusal comes without them.
  expect(await run('facebook.resolveShareLink', { url: 'https://facebook.com.example' }, {})).toMatch('approved list')
})

// Ten messages fill what is read of one talk, so older ones may exist, and the answer says how far
// the search reached. With nine the talk was seen to its end, and "Nothing was found." is the full
// truth.
test.each([
  [10, 'refund', 'Nothing was found. Only the latest 10 messages of the latest 25 talks can be searched.'],
  [9, 'refund', 'Nothing was found.'],
])('of a Page with %i messages, who looks for “%s” reads: %s', async (count, query, told) => {
  world = await outsideWorld()
  app = localApp(world.settings)
  const from = { id: '77', name: 'Ben' }
  // The messages all read "Hello", so a search for "refund" finds none of them and just their
  // number makes the difference.
  const messages = { data: Array.from({ length: count }, (_, id) => ({ id: `m${id}`, message: 'Hello', from })) }
  // The Page comes with its token in the list of accounts, so its talks can be read without asking
  // for the Page by itself.
  const pages = { '/me/accounts': { data: [{ ...owner, name: 'Cakes' }] } }
  // `graph` gives an object with the host as its key, while `says` takes the host and the answer
  // apart, so the function is taken out by name.
  world.says(
    'graph.facebook.com',
    graph({ ...pages, '/5/conversations': { data: [{ participants: { data: [from] }, messages }] } })[
      'graph.facebook.com'
    ],
  )
  // Goes through `ask` instead of `run`, because `inWords` needs the raw result beside its
  // formatted text and `run` gives back the text alone.
  await ask('key', { service: 'facebook', key })
  const { result } = await ask('call', { service: 'facebook', op: 'listMessages', params: { query } })
  // The hint belongs to the final wording, so the result passes through both steps before it is
  // compared.
  expect(inWords(result, formatResult115('facebook', 'listMessages', result))).toBe(told)
})
