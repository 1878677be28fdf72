/*
 * Answers questions about flights, airports, operators and disruptions from FlightAware's AeroAPI.
 * Some operations hand the answer on untouched; others use flights, which sets short readable rows
 * beside the raw list. Where several requests are needed they run side by side, and parts that may
 * be lacking go through ifKnown, which turns certain refusals into an empty record. Any other
 * failure ends the whole operation.
 */
import type { flightaware as leg } from '#connectors/operations/flightaware'
import { recordOf } from '#rules/record'
import { listed } from '../entries'
import { type Api, at, type Path, Refused, type Service } from '../service'
import { rowsOf } from '../values'

export const flightaware: Service<typeof leg> = {
  base: 'https://aeroapi.flightaware.com/aeroapi',
  headers: ({ key }) => ({ 'x-apikey': key }),
  // A fixed airport will do as a probe, since it needs nothing from the user but the key.
  probe: (api) => api.get(at`/airports/KJFK`),
  ops: {
    getFlight: async (api, { ident, start, end }) => flights(await api.get(at`/flights/${ident}`, { start, end })),
    async getSchedules(api, { dateStart, dateEnd, origin, destination, airline, flight_number }) {
      const query = { origin, destination, airline, flight_number }
      const { scheduled } = recordOf(await api.get(at`/schedules/${dateStart}/${dateEnd}`, query))
      // These rows read the scheduled times directly, where flights would look for actual and
      // estimated ones first.
      return listed(scheduled, (flight) => ({
        title: flight.ident,
        name: `${placeOf(flight.origin)} → ${placeOf(flight.destination)}`,
        summary: `${minute(flight.scheduled_out)} to ${minute(flight.scheduled_in)}`,
        id: flight.fa_flight_id,
      }))
    },
    getCanonicalFlight: (api, { ident }) => api.get(at`/flights/${ident}/canonical`),
    getPosition: (api, { flightId }) => api.get(at`/flights/${flightId}/position`),
    getTrack: (api, { flightId }) => api.get(at`/flights/${flightId}/track`),
    async getRouteMap(api, { flightId }) {
      // The map is required. A route that isn't known leaves fixes undefined, and the answer then
      // has no route at all.
      const [{ map }, { fixes }] = await Promise.all([
        api.get(at`/flights/${flightId}/map`).then(recordOf),
        ifKnown(api, at`/flights/${flightId}/route`),
      ])
      if (typeof map !== 'string') throw new Refused('not_found')
      // Gives the decoded size without decoding: 8 characters that end in one = are 5 bytes.
      const bytes = Buffer.byteLength(map, 'base64')
      return { map: { base64: map, mime: 'image/png', bytes }, ...(fixes ? { route: { data: fixes } } : {}) }
    },
    searchFlights: async (api, { query }) => flights(await api.get(at`/flights/search`, { query })),
    async getAirport(api, { airportId }) {
      // The airport and its board must arrive or the call fails; delays and weather may be
      // missing.
      const [airport, delays, board, weather] = await Promise.all([
        api.get(at`/airports/${airportId}`),
        ifKnown(api, at`/airports/${airportId}/delays`),
        api.get(at`/airports/${airportId}/flights`).then(recordOf),
        ifKnown(api, at`/airports/${airportId}/weather/observations`),
      ])
      // The order of these names is the order of the rows. Each list is wrapped under the key
      // flights, because that is where the helper looks, and only the readable rows are kept.
      const data = ['departures', 'scheduled_departures', 'arrivals', 'scheduled_arrivals']
      return {
        airport,
        delays: rowsOf(delays.reasons),
        flights: { data: data.flatMap((name) => flights({ flights: board[name] }).data) },
        weather: rowsOf(weather.observations)[0],
      }
    },
    getAirportForecast: (api, { airportId }) => api.get(at`/airports/${airportId}/weather/forecast`),
    async getOperator(api, { operatorId }) {
      const [operator, { scheduled }] = await Promise.all([
        api.get(at`/operators/${operatorId}`),
        api.get(at`/operators/${operatorId}/flights/scheduled`).then(recordOf),
      ])
      return { operator, flights: { data: flights({ flights: scheduled }).data } }
    },
    getHistory: async (api, { flightId, start, end }) => {
      return flights(await api.get(at`/history/flights/${flightId}`, { start, end }))
    },
    getAircraftBlocked: (api, { ident }) => api.get(at`/aircraft/${ident}/blocked`),
    async getDisruptions(api, { entityType: kind, entityId, time_period }) {
      const path = entityId ? at`/disruption_counts/${kind}/${entityId}` : at`/disruption_counts/${kind}`
      const answer = recordOf(await api.get(path, { time_period }))
      // With an entityId the answer itself is the single row. Without one, the worldwide row comes
      // first and the entities follow, the most troubled at the top.
      const counts = entityId ? [answer] : [...worldwide(answer), ...rowsOf(answer.entities).sort(byTrouble)]
      // A total is told only when there is one: 12 delays, 3 cancellations and a total of 200 read
      // "12 delayed and 3 cancelled of 200 flights". The worldwide row has no total and stops
      // after "cancelled".
      return listed(counts, ({ entity_name: name, entity_id: id, cancellations, delays, total }) => ({
        name: name || id || entityId,
        subject: `${delays ?? 0} delayed and ${cancellations ?? 0} cancelled${total ? ` of ${total} flights` : ''}`,
      }))
    },
    createFlightIntent: (api, { ident, body }) => api.post(at`/flights/${ident}/intents`, body),
  },
}

type Counts = Record<string, unknown>

const troubleOf = ({ delays, cancellations }: Counts) => Number(delays ?? 0) + Number(cancellations ?? 0)
/**
 * Subtracting the first from the second puts the largest sum on top. Missing counts weigh 0, so 4
 * delays without a cancellations field score 4.
 */
const byTrouble = (one: Counts, other: Counts) => troubleOf(other) - troubleOf(one)

/** What is told of all flights, beside the single airlines or airports. */
function worldwide({ total_delays_worldwide: delays, total_cancellations_worldwide: cancellations }: Counts): Counts[] {
  // Two zeros still make a row, since they are an answer; only when both counts are absent is
  // there none.
  return delays == null && cancellations == null ? [] : [{ entity_name: 'Worldwide', delays, cancellations }]
}

/** As they come, for what follows a flight, and in lines for whoever reads them. */
function flights(answer: unknown): { flights: unknown; data: object[] } {
  const { flights: all } = recordOf(answer)
  const shown = listed(all, (flight) => {
    // A time that isn't known comes back as an empty string and drops out of the summary, comma
    // included.
    const [leaves, lands] = [timeOf(flight, 'out', 'off'), timeOf(flight, 'in', 'on')]
    return {
      title: flight.ident,
      name: `${placeOf(flight.origin)} → ${placeOf(flight.destination)}`,
      subject: flight.status,
      summary: [leaves && `leaves ${leaves}`, lands && `lands ${lands}`].filter(Boolean).join(', '),
      id: flight.fa_flight_id,
    }
  })
  // The id is left out of the lines but remains in the raw flights.
  const lines = shown.data.map(({ title, name, subject, summary, body }) => ({ title, name, subject, summary, body }))
  return { flights: all, data: lines }
}

/** Some airports have no delays and no weather, and say so as if there were no such airport. */
async function ifKnown(api: Api, path: Path): Promise<Record<string, unknown>> {
  try {
    return recordOf(await api.get(path))
  } catch (error) {
    // Only these two codes become an empty record. Anything else is thrown on, so that a failed
    // request isn't shown as an airport without delays.
    if (error instanceof Refused && ['not_found', 'provider_refused'].includes(error.code)) return {}
    throw error
  }
}

/** At the gate, or else on the runway: as it was, as it is expected, or as it was planned. */
function timeOf(flight: Record<string, unknown>, ...moments: string[]): string {
  // Moments are the outer loop: actual_out, estimated_out, scheduled_out, then actual_off and so
  // on. A planned gate time therefore wins over an actual runway time.
  const names = moments.flatMap((moment) => ['actual', 'estimated', 'scheduled'].map((kind) => `${kind}_${moment}`))
  return minute(names.map((name) => flight[name]).find(Boolean))
}

/**
 * Cuts an ISO time after the minutes, so 14:05:00Z ends as 14:05 UTC. Nothing is converted: the
 * label holds only for times that are given in UTC.
 */
const minute = (time: unknown) => (time ? `${String(time).slice(0, 16).replace('T', ' ')} UTC` : '')

function placeOf(place: unknown): string {
  if (typeof place === 'string') return place
  // A record gives its IATA code, or else its other code, or else a question mark.
  const { code_iata: short, code } = recordOf(place)
  return String(short || code || '?')
}
