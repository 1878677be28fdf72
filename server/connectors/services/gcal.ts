import type { gcal as leg } from '#connectors/legs/gcal'
import { listOf, recordOf } from '#rules/record'
import { allPages } from '../google'
import { asSignedIn, idNamed } from '../named'
import { type Api, at, type Parameters, type Path, type Service } from '../service'
import { later, spanOf, type Typed, timeIn, typedEnd, usualEnd } from '../times'
import { asList, asNumber, filled } from '../values'

const shown =
  `id,summary,description,location,status,updated,start,end,attendees(email,displayName,responseStatus,self),
  organizer(email,displayName),hangoutLink,htmlLink,recurrence,recurringEventId`.replace(/\s+/g, '')
const inList = { fields: `nextPageToken,timeZone,items(${shown})` }
const most = 2000

const calendarIn = (api: Api, { calendarId }: Parameters) =>
  idNamed(calendarId || 'primary', /^primary$|@/, () => calendars(api))

const calendars = (api: Api) =>
  allPages(
    api,
    at`/users/me/calendarList`,
    { maxResults: 250, fields: 'nextPageToken,items(id,summary,timeZone,primary,accessRole)' },
    'items',
  )

/** All of a span; of what has no end, the next fifty. Repeated events are listed each time that they happen. */
async function events(api: Api, asked: Parameters) {
  const span = spanOf(asked.timeMin || new Date().toISOString(), asked.timeMax)
  const limit = Math.min(asNumber(asked.maxResults) || (asked.timeMax ? most : 50), most)
  const query = {
    singleEvents: true,
    orderBy: 'startTime',
    timeMin: span.from,
    timeMax: span.to,
    q: asked.q,
    ...inZone(api),
  }
  const path = at`/calendars/${await calendarIn(api, asked)}/events`
  const found = await allPages(api, path, { ...query, ...inList, maxResults: Math.min(limit, 250) }, 'items', limit)
  return { ...found, items: listOf(found.items).filter(span.holds) }
}

/** An event of another zone is told as the user's own clocks show it. */
const inZone = ({ zone: timeZone }: Api) => ({ timeZone })

async function eventIn(api: Api, { eventId, calendarId }: Parameters): Promise<Path> {
  const calendar = await calendarIn(api, { calendarId })
  const coming = () => events(api, { calendarId: calendar, q: eventId })
  return at`/calendars/${calendar}/events/${await idNamed(eventId, /^\w{20,}$/, coming)}`
}

export const gcal: Service<typeof leg> = {
  base: 'https://www.googleapis.com/calendar/v3',
  headers: asSignedIn,
  ops: {
    listEvents: events,
    listCalendars: calendars,
    getEvent: async (api, asked) => api.get(await eventIn(api, asked), { fields: shown, ...inZone(api) }),
    async listInstances(api, asked) {
      const { id, recurringEventId } = recordOf(await api.get(await eventIn(api, asked)))
      const path = at`/calendars/${await calendarIn(api, asked)}/events/${recurringEventId ?? id}/instances`
      return allPages(api, path, { ...inList, ...inZone(api), timeMin: new Date().toISOString() }, 'items', 250)
    },
    async createEvent(api, asked) {
      const start = timeIn(asked.start)!
      const calendar = await calendarIn(api, asked)
      const times = await written(api, calendar, { start, end: typedEnd(asked.end) ?? usualEnd(start) })
      const guests = guestsIn(asked)
      return api.post(
        at`/calendars/${calendar}/events`,
        { ...wordsIn(asked), ...times, ...(guests.length > 0 && { attendees: guests }) },
        // Whoever is invited hears of it.
        { sendUpdates: guests.length > 0 ? 'all' : 'none' },
      )
    },
    async updateEvent(api, asked) {
      const path = await eventIn(api, asked)
      const event = recordOf(await api.get(path))
      const start = timeIn(asked.start)
      const end = typedEnd(asked.end) ?? (start && asLongAs(event, start))
      const there = listOf(event.attendees)
      const isThere = ({ email }: { email: string }) => there.some((guest) => recordOf(guest).email === email)
      const guests = [...there, ...guestsIn(asked).filter((guest) => !isThere(guest))]
      const times = await written(api, await calendarIn(api, asked), { start, end })
      return api.patch(
        path,
        { ...wordsIn(asked), ...times, ...(guests.length > there.length && { attendees: guests }) },
        { sendUpdates: guests.length > 0 ? 'all' : 'none' },
      )
    },
    deleteEvent: async (api, asked) => api.delete(await eventIn(api, asked), { sendUpdates: 'all' }),
    /** Google knows this only of the calendar that comes with the account. */
    clearCalendar: async (api, asked) => api.post(at`/calendars/${await calendarIn(api, asked)}/clear`),
  },
}

function wordsIn({ title, location, description }: Parameters) {
  return filled({ summary: title, location, description })
}

const guestsIn = ({ attendees }: Parameters) => (asList(attendees) ?? []).map((email) => ({ email: String(email) }))

/** Moved events keep their length. */
function asLongAs(event: Record<string, unknown>, start: Typed): Typed {
  const [from, to] = [event.start, event.end].map((time) => {
    const { dateTime, date } = recordOf(time)
    return { isDay: !dateTime, at: Date.parse(String(dateTime ?? date)) }
  })
  return from!.isDay === 'day' in start && to!.at > from!.at ? later(start, to!.at - from!.at) : usualEnd(start)
}

/** As Google takes times. What a clock shows needs its zone beside it: the user's own, or else that of the calendar. */
async function written(api: Api, calendar: string, times: { start: Typed | null; end: Typed | null }) {
  const given = Object.entries(times).filter((entry): entry is [string, Typed] => entry[1] !== null)
  const isAsked = !api.zone && given.some(([, time]) => 'wall' in time)
  const path = at`/calendars/${calendar}/events`
  const told = isAsked ? recordOf(await api.get(path, { maxResults: 1, fields: 'timeZone' })) : {}
  const timeZone = api.zone ?? told.timeZone
  // An event that was a whole day keeps that, unless it is taken away.
  return Object.fromEntries(
    given.map(([name, time]) => [
      name,
      'day' in time
        ? { date: time.day, dateTime: null, timeZone: null }
        : 'wall' in time
          ? { dateTime: `${time.wall}:00`, timeZone, date: null }
          : { dateTime: time.moment, date: null },
    ]),
  )
}
