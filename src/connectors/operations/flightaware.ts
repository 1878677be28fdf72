import type { Leg } from './leg'

/** Where flights are. */
export const flightaware = {
  auth: 'apikey',
  keyHint: 'Your FlightAware AeroAPI key. The free Personal tier allows 500 calls a month.',
  ops: {
    getFlight: ['r', "View a flight's live status", 'ident*', 'start', 'end'],
    getSchedules: [
      'r',
      'View flight schedules',
      'dateStart*',
      'dateEnd*',
      'origin',
      'destination',
      'airline',
      'flight_number',
    ],
    getCanonicalFlight: ['r', "View a flight's canonical details", 'ident*'],
    getPosition: ['r', "View a flight's live position", 'flightId*'],
    getTrack: ['r', "View a flight's track", 'flightId*'],
    getRouteMap: ['r', "View a flight's route and map", 'flightId*'],
    searchFlights: ['r', 'Search airborne flights', 'query*'],
    getAirport: ['r', "View an airport's flights, delays and weather", 'airportId*'],
    getAirportForecast: ['r', "View an airport's weather forecast", 'airportId*'],
    getOperator: ['r', "View an airline's flights", 'operatorId*'],
    getHistory: ['r', "View a flight's history", 'flightId*', 'start', 'end'],
    getAircraftBlocked: ['r', 'View aircraft tracking blocks', 'ident*'],
    getDisruptions: ['r', 'View delayed and cancelled flights', 'entityType*', 'entityId', 'time_period'],
    createFlightIntent: ['w', 'File a flight intent', 'ident*', 'body*'],
  },
} as const satisfies Leg
