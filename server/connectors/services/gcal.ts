import type { gcal as leg } from '#connectors/operations/gcal'
import { asNumber, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { type Holder, itemsWithin } from '../all-calendars-and-lists'
import { allPages } from '../google'
import { asSignedIn, idNamed } from '../named'
import { type Api, at, type Parameters, type Path, Refused, type Service } from '../service'
import { later, spanOf, type Typed, timeIn, typedEnd, usualEnd } from '../times'
import { asList, filled } from '../values'

const shown =
  `id,summary,description,location,status,updated,start,end,attendees(email,displayName,responseStatus,self),
  organizer(email,displayName,self),hangoutLink,htmlLink,recurrence,recurringEventId,iCalUID`.replace(/\s+/g, '')
const inList = { fields: `nextPageToken,timeZone,items(${shown})` }
const mostEvents = 2000
/** A daily stand-up alone takes five of them each week. */
const mostComing = 250

const calendarIn = (api: Api, { calendarId }: Parameters) =>
  idNamed(calendarId || 'primary', /^primary$|@/, () => calendars(api))

async function calendars(api: Api) {
  // Not every account tells whose a calendar is, and a field that isn't there may not be asked for by its name.
  const query = { maxResults: 250, fields: 'nextPageToken,items' }
  const { items } = await allPages(api, at`/users/me/calendarList`, query, 'items')
  const all = listOf(items).map(recordOf)
  const user = textOf(all.find(({ primary }) => primary)?.id)
  return {
    items: all.map((calendar) => {
      const { id, summary, summaryOverride, timeZone, primary, selected, accessRole } = calendar
      const owner = user && ownerOf(calendar, user)
      return filled({ id, summary: summaryOverride || summary, timeZone, primary, selected, accessRole, owner })
    }),
  }
}

/** Nobody for the user's own. Whoever shares a calendar may also make others its owners, so that says nothing of whose it is. */
function ownerOf({ id, dataOwner, accessRole }: Record<string, unknown>, user: string): string {
  const address = textOf(id)
  const isSomebody = !/[#@][^@]*calendar\.google\.com$/.test(address)
  const owner = textOf(dataOwner) || (isSomebody ? address : accessRole === 'owner' ? user : '?')
  return owner === user ? '' : owner
}

/** Those that the user has switched on, and that say more than when somebody is busy. */
async function calendarsShown(api: Api) {
  const all = listOf((await calendars(api)).items).map(recordOf)
  const own = all.find(({ primary }) => primary)
  const others = all.filter((one) => one !== own && one.selected && one.accessRole !== 'freeBusyReader')
  const holders = [
    { id: 'primary', name: textOf(own?.summary), isOwn: true },
    ...others.map(({ id, summary, owner }) => ({
      ...{ id: textOf(id), name: textOf(summary), isOwn: false, owner: textOf(owner) },
    })),
  ]
  return { holders, zone: api.zone ?? own?.timeZone }
}

/** Of one calendar, or of all that the user looks at. */
async function events(api: Api, asked: Parameters) {
  const most = Math.min(asNumber(asked.maxResults) || (asked.timeMax ? mostEvents : mostComing), mostEvents)
  if (asked.calendarId) return eventsIn(api, await calendarIn(api, asked), asked, most, api.zone)
  const { holders, zone } = await calendarsShown(api)
  return itemsWithin(holders, (id) => eventsIn(api, id, asked, most, zone), most)
}

/**
 * All of a span; of what has no end, the next few hundred. Repeated events are listed each time that they happen, and one of
 * another zone as the user's own clocks show it.
 */
async function eventsIn(api: Api, calendar: string, asked: Parameters, most: number, timeZone: unknown) {
  const span = spanOf(asked.timeMin || new Date().toISOString(), asked.timeMax)
  const query = { singleEvents: true, orderBy: 'startTime', timeMin: span.from, timeMax: span.to, q: asked.q, timeZone }
  const path = at`/calendars/${calendar}/events`
  const found = await allPages(api, path, { ...query, ...inList, maxResults: Math.min(most, 250) }, 'items', most)
  return { ...found, items: listOf(found.items).filter(span.holds) }
}

const inZone = ({ zone: timeZone }: Api) => ({ timeZone })
const isId = /^\w{20,}$/

/**
 * An event is known in its own calendar alone, and whoever has only read its id or its name doesn't say which one that
 * is. What isn't found there has changed nothing.
 */
async function withEvent(
  api: Api,
  { eventId, calendarId }: Parameters,
  use: (event: Path, within: Pick<Holder, 'id'>) => Promise<unknown>,
): Promise<unknown> {
  const inOne = async (within: Pick<Holder, 'id'>, id: string) => use(at`/calendars/${within.id}/events/${id}`, within)
  const calendar = { id: await calendarIn(api, { calendarId }) }
  if (!isId.test(textOf(eventId).trim())) {
    const found = await events(api, { calendarId, q: eventId })
    const id = await idNamed(eventId, isId, async () => found)
    const { within } = recordOf(listOf(found.items).find((event) => recordOf(event).id === id))
    return inOne(within ? { ...recordOf(within), id: textOf(recordOf(within).id) } : calendar, id)
  }
  const id = textOf(eventId).trim()
  let places: Pick<Holder, 'id'>[] = [calendar]
  for (let at = 0; ; at += 1) {
    try {
      return await inOne(places[at]!, id)
    } catch (error) {
      const isAbsent = error instanceof Refused && error.code === 'not_found'
      if (!isAbsent || calendarId) throw error
      if (at === 0) places = (await calendarsShown(api)).holders
      if (at === places.length - 1) throw error
    }
  }
}

export const gcal: Service<typeof leg> = {
  base: 'https://www.googleapis.com/calendar/v3',
  headers: asSignedIn,
  ops: {
    listEvents: events,
    listCalendars: calendars,
    getEvent: (api, asked) =>
      withEvent(api, asked, async (event, within) => {
        const told = recordOf(await api.get(event, { fields: shown, ...inZone(api) }))
        return { ...told, within }
      }),
    listInstances: (api, asked) =>
      withEvent(api, asked, async (event, { id: calendar }) => {
        const { id, recurringEventId } = recordOf(await api.get(event))
        const path = at`/calendars/${calendar}/events/${recurringEventId ?? id}/instances`
        return allPages(api, path, { ...inList, ...inZone(api), timeMin: new Date().toISOString() }, 'items', 250)
      }),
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
    updateEvent: (api, asked) =>
      withEvent(api, asked, async (path, { id: calendar }) => {
        const event = recordOf(await api.get(path))
        const start = timeIn(asked.start)
        const end = typedEnd(asked.end) ?? (start && asLongAs(event, start))
        const there = listOf(event.attendees)
        const isThere = ({ email }: { email: string }) => there.some((guest) => recordOf(guest).email === email)
        const guests = [...there, ...guestsIn(asked).filter((guest) => !isThere(guest))]
        const times = await written(api, calendar, { start, end })
        return api.patch(
          path,
          { ...wordsIn(asked), ...times, ...(guests.length > there.length && { attendees: guests }) },
          { sendUpdates: guests.length > 0 ? 'all' : 'none' },
        )
      }),
    deleteEvent: (api, asked) => withEvent(api, asked, (event) => api.delete(event, { sendUpdates: 'all' })),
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
