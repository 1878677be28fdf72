/*
 * Turns a loosely worded flight wish into offer requests to Duffel and the answers into lines of
 * text. `searchFlights` settles airports, days, hours and travellers first, then asks for the
 * nearby days side by side and, for a return trip, for two single tickets as well. Offers are
 * filtered by `fits`, sorted by price and written by `offerLine`, which uses `wayOf` for the
 * route. Input that cannot be understood throws before an offer is requested.
 */
import { nearestTime } from '#rules/asks/reminder-asks'
import { asNumber, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { addDays, dayOf, dayText, partsIn, twoDigits, wallText } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { type Api, at, type Parameters, Refused } from '../service'
import { asFlag, asList, filled, parsed, rowsOf, wanted } from '../values'

/** What airlines offer, for whoever travels, as they have asked for it. Nothing is reserved by asking. */

type Offer = Record<string, unknown>

const cabins = ['economy', 'premium_economy', 'business', 'first']
const mostShown = 10
/**
 * Counts adults, children and infants together; `passengersIn` throws above it.
 */
const mostTravellers = 9

/** The cheapest first, and below them what was found out besides. */
export async function searchFlights(api: Api, asked: Parameters): Promise<string> {
  const [origin, destination] = await Promise.all([
    airport(api, asked.origin, 'origin'),
    airport(api, asked.destination, 'destination'),
  ])
  // Compared after the lookup, because "Nairobi" and "NBO" can turn out to be the same code.
  if (origin === destination) throw wanted('two different airports')
  const [there, back] = [
    dayIn(asked.date, 'date', api.zone),
    asked.returnDate ? dayIn(asked.returnDate, 'returnDate', api.zone) : '',
  ]
  // The arrival window applies to the way out alone; the way home has a departure window and
  // nothing more.
  const out = { origin, destination, ...windows(asked.departWindow, asked.arriveWindow) }
  const home = { origin: destination, destination: origin, ...windows(asked.returnWindow) }
  // Kept between 0 and 3 whole days, so 2.8 counts as 2 and 9 as 3. With 3 there are at most seven
  // searches for the trip.
  const days = daysAround(there, Math.min(3, Math.max(0, Math.floor(asNumber(asked.flexDays) ?? 0))))
  const { passengers, note } = passengersIn(asked)
  const search = (slices: readonly object[]) => offersFor(api, { ...asked, passengers }, slices)
  // Both dates move by the same number of days, which keeps the length of the stay: 5 to 12
  // January with -1 becomes 4 to 11 January.
  const slicesOn = (apart: number) => [
    { ...out, departure_date: moved(there, apart) },
    ...(back ? [{ ...home, departure_date: moved(back, apart) }] : []),
  ]
  // Single tickets are looked up for the asked days and not for the days around them. That adds
  // two requests to a return trip and none to a one-way one.
  const [found, single] = await Promise.all([
    Promise.all(days.map((apart) => search(slicesOn(apart)))),
    back ? Promise.all(slicesOn(0).map((slice) => search([slice]))) : [],
  ])
  const all = found.flat()
  const fitting = byPrice(all.filter((offer) => fits(offer, asked)))
  const shown = fitting.slice(0, mostShown)
  // The price limit is lifted here because it holds for the whole trip; `twoTickets` checks it
  // against the sum. A way without a fitting offer leaves `undefined` in its place.
  const ways = single.map((offers) => byPrice(offers.filter((offer) => fits(offer, { ...asked, maxPrice: '' })))[0])
  // Counts just the offers that are shown, since the warning is about what the reader sees.
  const isUnsure = asFlag(asked.refundable) === true ? shown.filter((offer) => refundOf(offer) === undefined).length : 0
  const lines = [
    ...shown.map((offer) => `• ${offerLine(offer, api.zone)}`),
    shown.length === 0 && `No flights found for that search (${all.length} offers checked).`,
    twoTickets(fitting[0], ways, asked),
    isUnsure > 0 &&
      `Refund terms could not be checked on ${isUnsure} ${isUnsure === 1 ? 'offer' : 'offers'} — confirm before booking.`,
    all.length > shown.length && shown.length > 0 && `(${all.length} offers checked in total.)`,
    note,
  ]
  // Lines that do not apply are `false` or empty, and drop out here.
  return lines.filter(Boolean).join('\n')
}

async function offersFor(api: Api, asked: Parameters, slices: readonly object[]): Promise<Offer[]> {
  // "Premium Economy" becomes "premium_economy". A cabin that is not in the list leaves the field
  // undefined.
  const cabin_class = cabins.find((name) => name === textOf(asked.cabin).toLowerCase().replace(/\W+/g, '_'))
  const stops = asNumber(asked.maxConnections)
  // Silence has to stay undefined, because 0 would ask for direct flights alone. Numbers are kept
  // between 0 and 2, so 5 becomes 2.
  const max_connections = stops === undefined ? undefined : Math.min(2, Math.max(0, Math.floor(stops)))
  const data = filled({ slices, passengers: asked.passengers, cabin_class, max_connections })
  // `return_offers` brings the offers in this same answer, so no second request has to fetch them.
  const found = await api.post(at`/air/offer_requests`, { data }, { return_offers: true, supplier_timeout: 20_000 })
  return rowsOf(recordOf(recordOf(found).data).offers)
}

/** Children pay by their age, and the smallest sit on a lap. */
function passengersIn({ adults, children, childAges, infants }: Parameters) {
  // Ages may come as a list, as JSON text such as "[4, 9]", or as plain text that is split into a
  // list.
  const given = typeof childAges === 'string' ? (parsed(childAges) ?? asList(childAges)) : childAges
  // An age that is no number gives an empty list, which `flatMap` drops.
  const ages = [given].flat().flatMap((age) => asNumber(age) ?? [])
  const count = Math.max(0, Math.floor(asNumber(children) ?? 0))
  // Three children with one age leave two unsaid, who are priced as 5. When there are more ages
  // than children, the ages decide.
  const unsaid = Math.max(0, count - ages.length)
  // At least one adult travels, even when 0 is given.
  const passengers = [
    ...Array.from({ length: Math.max(1, Math.floor(asNumber(adults) ?? 1)) }, () => ({ type: 'adult' })),
    ...[...ages, ...Array<number>(unsaid).fill(5)].map((age) => ({ age })),
    ...Array.from({ length: Math.max(0, Math.floor(asNumber(infants) ?? 0)) }, () => ({ type: 'infant_without_seat' })),
  ]
  if (passengers.length > mostTravellers) throw wanted(`at most ${mostTravellers} travellers`)
  const note =
    unsaid > 0 && `The price is for ${unsaid === 1 ? 'a child' : 'children'} of 5: tell me the ages for theirs.`
  return { passengers, note }
}

/** Also "12 March", which is the next one. */
function dayIn(value: unknown, name: string, zone = 'UTC'): string {
  const text = textOf(value).trim()
  // A full timestamp is cut to its day, so "2027-01-05T10:00" passes as well.
  if (dayOf(text.slice(0, 10))) return text.slice(0, 10)
  const { time } = nearestTime(text) ?? {}
  // Words are read against the present moment in the user's zone. `at` may be one time or a list,
  // and the first is taken; if nothing was understood, `day` is empty and the next line throws.
  const day = time && textOf([ruleArgumentsOf(time, Date.now(), zone)?.at].flat()[0]).slice(0, 10)
  if (!day) throw wanted(`${name} as YYYY-MM-DD`)
  return day
}

/**
 * `day` must be a real YYYY-MM-DD, as `dayIn` returns it. One day after 2027-01-31 is 2027-02-01.
 */
const moved = (day: string, apart: number) => dayText(addDays(dayOf(day)!, apart))

/** The day itself first, and none that has passed. */
function daysAround(day: string, flexible: number): number[] {
  // 2 gives -1, 1, -2, 2: the nearest days come first.
  const all = Array.from({ length: flexible }, (_, place) => [-(place + 1), place + 1]).flat()
  const today = new Date().toISOString().slice(0, 10)
  // Days written as YYYY-MM-DD sort as text in the order of time, so a plain comparison is enough.
  // Today is taken in UTC.
  return [0, ...all.filter((apart) => moved(day, apart) >= today)]
}

const hours: Readonly<Record<string, readonly [string, string]>> = {
  morning: ['05:00', '12:00'],
  afternoon: ['12:00', '18:00'],
  evening: ['17:00', '23:59'],
  night: ['20:00', '23:59'],
}

/** "08:00-12:00", "after 17:00", "before noon", "morning" */
function hoursIn(value: unknown): { from: string; to: string } | undefined {
  // Noon becomes digits first, so that "before noon" is read like "before 12:00".
  const text = textOf(value)
    .trim()
    .toLowerCase()
    .replace(/\bnoon\b/, '12:00')
  if (!text) return undefined
  // A part of the day counts only when the text holds no clock time: "morning, 8:00-9:00" gives
  // 08:00 to 09:00.
  const part = Object.keys(hours).find((name) => text.includes(name))
  const times = Array.from(text.matchAll(/(\d{1,2})(?::(\d\d))?\s*(am|pm)?/g), ([, hour, minute = '00', half]) => {
    // 5pm is 5 + 12 = 17, 12pm is 0 + 12 = 12, and 12am is 0. Without am or pm the hour is taken
    // modulo 24.
    const h = (Number(hour) % (half ? 12 : 24)) + (half === 'pm' ? 12 : 0)
    return `${twoDigits(h)}:${minute}`
  })
  const [first, second] = times
  if (first && second) return { from: first, to: second }
  // One time is the end after "before", "until", "by" or a leading dash, and the start otherwise.
  // "before 23:30" runs from 00:00, and "after 5pm" runs from 17:00 to 23:59.
  if (first) return /before|until|by|^-/.test(text) ? { from: '00:00', to: first } : { from: first, to: '23:59' }
  if (!part) throw wanted('hours such as 08:00-12:00')
  const [from, to] = hours[part]!
  return { from, to }
}

/**
 * A wish that is empty has an undefined window, which sets no hours.
 */
const windows = (leaves: unknown, lands?: unknown) =>
  filled({ departure_time: hoursIn(leaves), arrival_time: hoursIn(lands) })

/** What no airline is asked for, and its offers tell. Refund terms that nobody has told stay in, and are named. */
function fits(offer: Offer, { airlines, maxPrice, refundable }: Parameters): boolean {
  const wantedOnes = (asList(airlines) ?? []).map((name) => textOf(name).toLowerCase())
  // The carrier that sells the flight comes before the one that flies it.
  const carriers = segmentsOf(offer).map((segment) => recordOf(segment.marketing_carrier ?? segment.operating_carrier))
  const isWanted = ({ iata_code, name }: Record<string, unknown>) =>
    // "LA" is a code, and stands in "Lake Air" as well.
    wantedOnes.some(
      (one) => textOf(iata_code).toLowerCase() === one || (one.length > 2 && textOf(name).toLowerCase().includes(one)),
    )
  // A missing limit becomes 0, and 0 means no limit.
  const limit = asNumber(maxPrice) ?? 0
  // One flight with another airline is enough to rule an offer out when airlines are named.
  return (
    (wantedOnes.length === 0 || carriers.every(isWanted)) &&
    (limit <= 0 || Number(offer.total_amount) <= limit) &&
    (asFlag(refundable) !== true || refundOf(offer) !== false)
  )
}

const refundOf = ({ conditions }: Offer): boolean | undefined => {
  const { allowed } = recordOf(recordOf(conditions).refund_before_departure)
  // Three outcomes: true, false, and undefined for terms that were not told. `fits` drops just the
  // false ones, and `searchFlights` counts the undefined ones for its warning.
  return typeof allowed === 'boolean' ? allowed : undefined
}

const segmentsOf = ({ slices }: Offer) => rowsOf(slices).flatMap(({ segments }) => rowsOf(segments))
/**
 * Amounts come as text, where "1000.00" would sort before "410.50", so they are compared as
 * numbers. `toSorted` leaves the given list as it was.
 */
const byPrice = (offers: readonly Offer[]) =>
  offers.toSorted((one, other) => Number(one.total_amount) - Number(other.total_amount))

/** Two single tickets may cost less than one there and back. */
function twoTickets(whole: Offer | undefined, ways: readonly (Offer | undefined)[], { maxPrice }: Parameters): string {
  const [there, back] = ways
  // A one-way search has no `ways` and ends here. Amounts in different currencies cannot be added
  // up.
  if (!there || !back || there.total_currency !== back.total_currency) return ''
  const total = Number(there.total_amount) + Number(back.total_amount)
  // With no fitting return ticket there is nothing to compare with, and the pair is offered by
  // itself. A return ticket in another currency cannot be compared, so the pair is held back.
  const isDearer = whole && (whole.total_currency !== there.total_currency || total >= Number(whole.total_amount))
  if (isDearer || total > (asNumber(maxPrice) || Number.POSITIVE_INFINITY)) return ''
  // 250.00 and 260.00 make 510.00, which against a return ticket of 620.00 saves 110.00.
  const saving = whole ? `, saving ${(Number(whole.total_amount) - total).toFixed(2)} ${whole.total_currency}` : ''
  return `Cheaper as two tickets: ${offerLine(there)} + ${offerLine(back)} — ${total.toFixed(2)} ${there.total_currency} total${saving}.\nEach of the two stands alone: if one flight is cancelled, the other ticket is not refunded for it.`
}

/** "410.50 EUR, Lake Air — 2027-01-05: NBO 23:10 → DXB 05:15 (2027-01-06), LA310, direct — until 14:30 — ID off_1" */
export function offerLine(offer: Offer, zone?: string): string {
  const { owner, total_amount: price, total_currency: currency, slices, expires_at: end, id } = offer
  // A missing or unreadable time parses to NaN, which counts as false, so the line leaves the
  // ending out.
  const ending = Date.parse(textOf(end))
  const until = ending ? partsIn(ending, zone || 'UTC') : null
  const refund = refundOf(offer)
  return [
    `${price} ${currency}, ${recordOf(owner).name}`,
    ...rowsOf(slices).map(wayOf),
    refund !== undefined && (refund ? 'refundable' : 'not refundable'),
    until && `offer ends ${wallText(until)}${zone ? '' : ' UTC'}`,
    id && `ID ${id}`,
  ]
    .filter(Boolean)
    .join(' — ')
}

/** "2027-01-05: NBO 14:20 → DXB 20:25, KQ310, 1 stop" */
export function wayOf({ segments }: Record<string, unknown>): string {
  const all = listOf(segments).map(recordOf)
  const [first, last] = [recordOf(all[0]), recordOf(all.at(-1))]
  const [leaves, lands] = [textOf(first.departing_at), textOf(last.arriving_at)]
  const code = (place: unknown) => textOf(recordOf(place).iata_code)
  // Each change between two flights is a stop, so three segments have two.
  const stops = all.length - 1
  const how = stops === 0 ? 'direct' : `${stops} ${stops === 1 ? 'stop' : 'stops'}`
  // The times are cut from the text without converting zones: "2027-01-05T14:20:00" gives
  // 2027-01-05 and 14:20. The day of landing is added in brackets when it differs from the day of
  // leaving.
  const isLater = lands.slice(0, 10) !== leaves.slice(0, 10)
  const end = `${code(last.destination)} ${lands.slice(11, 16)}${isLater ? ` (${lands.slice(0, 10)})` : ''}`
  const way = `${leaves.slice(0, 10)}: ${code(first.origin)} ${leaves.slice(11, 16)} → ${end}`
  return [way, all.map(flightOf).filter(Boolean).join(' + '), how].filter(Boolean).join(', ')
}

/** By which it is found again, and watched. */
function flightOf(segment: Record<string, unknown>): string {
  const { marketing_carrier, marketing_carrier_flight_number, operating_carrier, flight_number } = segment
  const number = textOf(marketing_carrier_flight_number ?? flight_number ?? segment.operating_carrier_flight_number)
  // "LA" and "310" make LA310. Without a number the result is empty, and `wayOf` leaves it out.
  return number && `${textOf(recordOf(marketing_carrier ?? operating_carrier).iata_code)}${number}`
}

/** People name cities, which have codes as well as their airports. */
async function airport(api: Api, place: unknown, name: string): Promise<string> {
  const query = textOf(place).trim()
  // Three capitals are taken as a code without a request; "nbo" in small letters is looked up.
  if (/^[A-Z]{3}$/.test(query)) return query
  const [found] = rowsOf(recordOf(await api.get(at`/places/suggestions`, { query })).data)
  if (!found) throw new Refused('invalid_request', { missing: `${name}: there is no airport called ${query}` })
  // The city's code comes first because it covers its several airports, as LON does Heathrow and
  // Gatwick.
  return textOf(found.iata_city_code || found.iata_code)
}
