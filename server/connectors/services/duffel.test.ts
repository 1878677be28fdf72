/*
 * Drives `duffel.searchFlights` with faked answers from Duffel and checks both ends of it.
 * `search` gives back the offer requests that went out, for the tests on travellers, days and
 * hours. The last test supplies real-looking offers and compares the written lines, so filtering,
 * sorting and wording are tested together.
 */
import { expect, test } from 'vitest'
import type { AskedOutside } from '../../../tests/support/outside-world'
import { tried } from '../tried.fixture'

/**
 * `number` is split after two letters: "LA310" becomes carrier LA and flight 310, as Duffel sends
 * them apart. The carrier's name stays "Lake Air" whatever the code.
 */
const flight = (day: string, from: string, to: string, number: string, hours = ['14:20', '20:25']) => ({
  segments: [
    {
      ...{ origin: { iata_code: from }, destination: { iata_code: to } },
      ...{ departing_at: `${day}T${hours[0]}:00`, arriving_at: `${day}T${hours[1]}:00` },
      ...{ marketing_carrier: { iata_code: number.slice(0, 2), name: 'Lake Air' } },
      marketing_carrier_flight_number: number.slice(2),
    },
  ],
})
type Slice = { origin: string; destination: string; departure_date: string }

/** What is asked of the airlines, which have nothing to offer. */
async function search(params: Record<string, unknown>) {
  // Requests take their answers from the list in turn. The largest search here sends five, so
  // twelve empty answers are enough.
  const { result, asked } = await tried('duffel.searchFlights', params, {
    'GET /places/suggestions': { data: [{ type: 'city', iata_code: 'NBO' }] },
    'POST /air/offer_requests': Array.from({ length: 12 }, () => ({ data: { offers: [] } })),
  })
  return { result, requests: requestsOf(asked) }
}

/**
 * Leaves out the place lookups, which would otherwise be counted as searches.
 */
const requestsOf = (asked: readonly AskedOutside[]) =>
  asked.filter(({ path }) => path === '/air/offer_requests').map(({ body }) => body.data as Record<string, unknown>)

/**
 * The day lies far ahead because days before today are dropped from a flexible search.
 */
const trip = { origin: 'NBO', destination: 'DXB', date: '2099-01-05' }

test('each traveller is priced as who they are', async () => {
  // Numbers arrive as text, as JSON text and as plain numbers, and have to come out alike. Five
  // connections are cut down to two.
  const family = { adults: '2', childAges: '[4, 9]', infants: 1, cabin: 'Business', maxConnections: 5 }
  const { requests } = await search({ ...trip, ...family })
  expect(requests).toMatchObject([
    {
      passengers: [{ type: 'adult' }, { type: 'adult' }, { age: 4 }, { age: 9 }, { type: 'infant_without_seat' }],
      ...{ cabin_class: 'business', max_connections: 2 },
    },
  ])
})

test('a child without an age costs what one of five does, and the answer says so', async () => {
  // The place and the day are given in words here, so the request has to show the code and the
  // date they stand for.
  const { result, requests } = await search({ ...trip, origin: 'Nairobi', date: '5 January 2099', children: 1 })
  expect(requests).toMatchObject([
    { passengers: [{ type: 'adult' }, { age: 5 }], slices: [{ origin: 'NBO', departure_date: '2099-01-05' }] },
  ])
  expect(result).toContain('The price is for a child of 5')
})
test('other days and hours are looked at where they will do', async () => {
  const hours = { departWindow: 'after 5pm', arriveWindow: 'before 23:30', returnWindow: 'afternoon' }
  const { requests } = await search({ ...trip, flexDays: 1, returnDate: '2099-01-12', ...hours })
  // A trip is reduced to the last two digits of its dates, so "04,11" leaves on the 4th and
  // returns on the 11th.
  const days = requests.map(({ slices }) => (slices as Slice[]).map(({ departure_date: day }) => day.slice(-2)).join())
  // Sorted, because the order of requests sent side by side is not what is tested. The pairs are
  // the three possible trips; "05" and "12" alone are the single tickets.
  expect(days.sort()).toEqual(['04,11', '05', '05,12', '06,13', '12'])
  // The way home has no arrival window, since `arriveWindow` belongs to the way out.
  expect(requests.find(({ slices }) => (slices as Slice[]).length === 2)!.slices).toMatchObject([
    { departure_time: { from: '17:00', to: '23:59' }, arrival_time: { from: '00:00', to: '23:30' } },
    { departure_time: { from: '12:00', to: '18:00' } },
  ])
})

test('offers name their flights and terms, and what would be cheaper', async () => {
  // Leaving `allowed` out gives terms of `null`, the case in which nobody has told whether a
  // refund is possible.
  const offer = (id: string, total_amount: string, slices: object[], allowed?: boolean) => ({
    ...{ id, total_amount, total_currency: 'EUR', owner: { name: 'Lake Air' }, slices },
    ...{
      expires_at: '2099-01-01T10:30:00Z',
      conditions: { refund_before_departure: allowed === undefined ? null : { allowed } },
    },
  })
  const [out, home] = [flight('2099-01-05', 'NBO', 'DXB', 'LA310'), flight('2099-01-12', 'DXB', 'NBO', 'LA311')]
  // Two of these five fit. off_1 is not refundable, off_4 costs more than 800, and off_7 flies as
  // XY: its name contains "la", but a wish of two letters is compared with codes alone.
  const both = [
    offer('off_1', '410.50', [out, home], false),
    offer('off_3', '700.00', [out, home]),
    offer('off_2', '620.00', [out, home], true),
    offer('off_4', '900.00', [out, home], true),
    offer('off_7', '300.00', [flight('2099-01-05', 'NBO', 'DXB', 'XY1')], true),
  ]
  const asked = { ...trip, returnDate: '2099-01-12', refundable: true, maxPrice: 800, airlines: 'la' }
  // The trip there and back is asked for first, then the way out and the way home, and the answers
  // stand in that order.
  const { result } = await tried('duffel.searchFlights', asked, {
    'POST /air/offer_requests': [
      { data: { offers: both } },
      { data: { offers: [offer('off_5', '250.00', [out], true)] } },
      { data: { offers: [offer('off_6', '260.00', [home], true)] } },
    ],
  })
  const ways = '2099-01-05: NBO 14:20 → DXB 20:25, LA310, direct — 2099-01-12: DXB 14:20 → NBO 20:25, LA311, direct'
  // off_2 comes before off_3 by price, although it was listed after it. The warning counts off_3,
  // whose terms are unknown, and the total of five leaves out the offers for single tickets.
  expect(String(result).split('\n')).toEqual([
    `• 620.00 EUR, Lake Air — ${ways} — refundable — offer ends 2099-01-01 10:30 UTC — ID off_2`,
    `• 700.00 EUR, Lake Air — ${ways} — offer ends 2099-01-01 10:30 UTC — ID off_3`,
    expect.stringMatching(/^Cheaper as two tickets: 250\.00 EUR.* — 510\.00 EUR total, saving 110\.00 EUR\.$/),
    expect.stringContaining('stands alone'),
    'Refund terms could not be checked on 1 offer — confirm before booking.',
    '(5 offers checked in total.)',
  ])
})
