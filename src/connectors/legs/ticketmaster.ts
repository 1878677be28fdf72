import type { Leg } from './leg'

/** Concerts, games and plays. */
export const ticketmaster = {
  label: 'Ticketmaster',
  auth: 'apikey',
  keyHint:
    'Your Ticketmaster Discovery API key (free from developer.ticketmaster.com). It searches events and reads their details.',
  ops: {
    searchEvents: [
      'r',
      'Search Ticketmaster events',
      'keyword',
      'city',
      'stateCode',
      'countryCode',
      'classificationName',
      'startDateTime',
      'endDateTime',
      'size',
      'page',
      'sort',
    ],
    getEvent: ['r', 'View a Ticketmaster event', 'eventId*'],
  },
} as const satisfies Leg
