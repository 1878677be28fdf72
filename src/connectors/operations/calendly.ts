import type { Leg } from './leg'

/** A meeting and a kind of meeting go by their ids, as the lists tell them. */
export const calendly = {
  auth: 'apikey',
  keyHint: 'A personal access token from Calendly → Integrations → API & webhooks.',
  destructive: ['cancelEvent'],
  ops: {
    listEvents: ['r', 'View your meetings', 'from', 'to', 'limit'],
    getEvent: ['r', 'View your meetings', 'eventId*'],
    listInvitees: ['r', 'View your meetings', 'eventId*'],
    listEventTypes: ['r', 'View when you can be booked', 'limit'],
    listFreeTimes: ['r', 'View when you can be booked', 'type*', 'from'],
    createBookingLink: ['w', 'Make links by which others book you', 'type*'],
    cancelEvent: ['w', 'Cancel meetings', 'eventId*', 'message'],
  },
} as const satisfies Leg
