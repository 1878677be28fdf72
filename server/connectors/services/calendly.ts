/*
 * Reads meetings, invitees, event types and free times from Calendly, makes booking links and
 * cancels meetings. Calendly refers to things by full address, while the results here show short
 * ids, so idOf cuts addresses down on the way out and takes either form on the way in. Where a
 * request needs an address, it is built again from base. Listings of meetings and event types
 * first ask me for the user's address.
 */
import type { calendly as leg } from '#connectors/operations/calendly'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { type Api, at, type Service } from '../service'
import { asRecords, atMost, filled, rowsOf } from '../values'

const base = 'https://api.calendly.com'

export const calendly: Service<typeof leg> = {
  base,
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/users/me`),
  ops: {
    async listEvents(api, { from, to, limit }) {
      const query = {
        user: await me(api),
        status: 'active',
        sort: 'start_time:asc',
        min_start_time: moment(from || Date.now()),
        max_start_time: to && moment(to),
        count: atMost(limit),
      }
      const { collection } = recordOf(await api.get(at`/scheduled_events`, query))
      return { items: rowsOf(collection).map(meeting) }
    },
    getEvent: async (api, { eventId }) =>
      meeting(recordOf(recordOf(await api.get(at`/scheduled_events/${idOf(eventId)}`)).resource)),
    async listInvitees(api, { eventId }) {
      const { collection } = recordOf(await api.get(at`/scheduled_events/${idOf(eventId)}/invitees`))
      return asRecords(collection, ({ name, email, status }) => ({ Name: name, Email: email, Status: status }))
    },
    async listEventTypes(api, { limit }) {
      const query = { user: await me(api), active: true, count: atMost(limit) }
      const { collection } = recordOf(await api.get(at`/event_types`, query))
      return asRecords(collection, ({ name, duration, uri, scheduling_url }) => ({
        Name: name,
        Minutes: duration,
        ID: idOf(uri),
        Link: scheduling_url,
      }))
    },
    async listFreeTimes(api, { type, from }) {
      // They tell of seven days at once, and of none that has begun.
      const start = Math.max(Date.parse(textOf(from)) || 0, Date.now() + 60_000)
      const query = {
        event_type: `${base}/event_types/${idOf(type)}`,
        start_time: moment(start),
        end_time: moment(start + 7 * 86_400_000 - 1000),
      }
      const { collection } = recordOf(await api.get(at`/event_type_available_times`, query))
      return asRecords(collection, ({ start_time, scheduling_url }) => ({ Start: start_time, Link: scheduling_url }))
    },
    // The link is good for one booking, as max_event_count says. Both the owner and its type are
    // sent, since an address alone is not enough here.
    async createBookingLink(api, { type }) {
      const owner = `${base}/event_types/${idOf(type)}`
      const body = { max_event_count: 1, owner, owner_type: 'EventType' }
      const { resource } = recordOf(await api.post(at`/scheduling_links`, body))
      return { url: recordOf(resource).booking_url }
    },
    async cancelEvent(api, { eventId, message }) {
      await api.post(at`/scheduled_events/${idOf(eventId)}/cancellation`, filled({ reason: message }))
      // The answer names the meeting by its short id, even when a full address was given.
      return { cancelled: idOf(eventId) }
    },
  },
}

/**
 * Returns the whole address rather than the id, because the user filter takes it in that form.
 */
async function me(api: Api): Promise<unknown> {
  return recordOf(recordOf(await api.get(at`/users/me`)).resource).uri
}

/** Calendly names everything by its address, whose last step is the id. */
const idOf = (address: unknown) => String(address).split('/').at(-1)!

/**
 * Takes milliseconds or text and gives UTC. A time that can't be read throws a RangeError, so no
 * request is sent with it.
 */
const moment = (time: unknown): string => new Date(time as string | number).toISOString()

function meeting({ name, start_time, end_time, location, uri, status }: Record<string, unknown>): object {
  // An online meeting has a join_url, which is preferred; otherwise the place is shown, if there
  // is one.
  const { join_url, location: place } = recordOf(location)
  return filled({
    summary: name,
    start: { dateTime: start_time },
    end: { dateTime: end_time },
    location: join_url ?? place,
    status,
    id: idOf(uri),
  })
}
