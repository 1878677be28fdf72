import type { Leg } from './leg'

/** Times are "2026-05-01", "2026-05-01 09:30", which means the clock of whoever asks, or any time with its offset. */
export const gcal = {
  auth: 'google',
  ops: {
    listEvents: ['r', 'See your calendars and events', 'timeMin', 'timeMax', 'q', 'calendarId', 'maxResults'],
    listCalendars: ['r', 'See your calendars and events'],
    listInstances: ['r', 'See your calendars and events', 'eventId*', 'calendarId'],
    getEvent: ['r', 'See your calendars and events', 'eventId*', 'calendarId'],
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
      'calendarId',
    ],
    deleteEvent: ['w', 'Delete events', 'eventId*', 'calendarId'],
    clearCalendar: ['w', 'Delete events', 'calendarId*'],
  },
  destructive: ['deleteEvent', 'clearCalendar'],
} as const satisfies Leg
