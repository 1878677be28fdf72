/*
 * Describes calendar, mail and contacts as three separate exports that all sign in through
 * Microsoft. The index turns each export of this file into a service of its own, with its id made
 * from the name, so `outlookCalendar` becomes "outlook-calendar". Renaming an export therefore
 * changes the id, and the lists in the index have to follow.
 */
import type { Leg } from './leg'

/** Three services behind one sign-in and one tile. */
export const outlookCalendar = {
  auth: 'microsoft',
  ops: {
    listEvents: ['r', 'See your calendars and events', 'timeMin', 'timeMax', 'q', 'calendarId'],
    listCalendars: ['r', 'See your calendars and events'],
    getEvent: ['r', 'See your calendars and events', 'eventId*'],
    createEvent: [
      'w',
      'Create and edit events',
      'title*',
      'start*',
      'end',
      'location',
      'description',
      'attendees',
      'calendarId',
    ],
    updateEvent: [
      'w',
      'Create and edit events',
      'eventId*',
      'title',
      'start',
      'end',
      'location',
      'description',
      'attendees',
    ],
    deleteEvent: ['w', 'Delete events', 'eventId*'],
  },
  destructive: ['deleteEvent'],
} as const satisfies Leg

/**
 * Unlike the `send` of `gmail`, this one can't do without a `subject`.
 */
export const outlookMail = {
  auth: 'microsoft',
  ops: {
    searchMessages: ['r', 'Search and read your mail', 'q', 'per_page'],
    /** By its id, or by words that find it. */
    getMessage: ['r', 'Search and read your mail', 'id*'],
    countUnread: ['r', 'Search and read your mail'],
    send: ['w', 'Send mail', 'to*', 'subject*', 'body*', 'cc', 'bcc', 'replyTo'],
  },
} as const satisfies Leg

/**
 * Both operations read, and only the search needs an argument.
 */
export const outlookContacts = {
  auth: 'microsoft',
  ops: {
    searchContacts: ['r', 'See your contacts', 'query*'],
    listContacts: ['r', 'See your contacts'],
  },
} as const satisfies Leg
