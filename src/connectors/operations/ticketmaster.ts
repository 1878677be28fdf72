import type { Leg } from './leg'

/** Concerts, games and plays. */
export const ticketmaster = {
  auth: 'apikey',
  keyHint:
    'Your Ticketmaster Discovery API key (free from developer.ticketmaster.com). It searches events and reads their details. For the best free seats, Ticketmaster has to open its Top Picks API for the key.',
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
      'locale',
    ],
    getEvent: ['r', 'View a Ticketmaster event', 'eventId*'],
    getTopPicks: [
      'r',
      'View the best free seats and their prices',
      'eventId*',
      'quantity',
      'ticketTypeId',
      'priceLevels',
      'areas',
      'sections',
      'prices',
      'selection',
      'sort',
    ],
  },
} as const satisfies Leg
