import type { ticketmaster as leg } from '#connectors/legs/ticketmaster'
import { recordOf } from '#rules/record'
import { listed } from '../entries'
import { type Api, at, type Path, type Query, type Service } from '../service'
import { rowsOf } from '../values'

export const ticketmaster: Service<typeof leg> = {
  base: 'https://app.ticketmaster.com/discovery/v2',
  headers: () => ({}),
  probe: (api) => read(api, at`/events.json`, { size: 1 }),
  ops: {
    async searchEvents(api, wanted) {
      const answer = recordOf(await read(api, at`/events.json`, { size: 10, ...filled(wanted) }))
      return listed(recordOf(answer._embedded).events, shown)
    },
    getEvent: (api, { eventId }) => read(api, at`/events/${`${eventId}.json`}`, {}),
  },
}

function shown({ name, dates, _embedded }: Record<string, unknown>) {
  const { localDate, localTime } = recordOf(recordOf(dates).start)
  const [venue = {}] = rowsOf(recordOf(_embedded).venues)
  const place = [venue.name, recordOf(venue.city).name].filter(Boolean).join(', ')
  return { title: name, subject: [localDate, String(localTime ?? '').slice(0, 5)].join(' ').trim(), summary: place }
}

const filled = (wanted: Query) => Object.fromEntries(Object.entries(wanted).filter(([, value]) => value))

/** Ticketmaster takes its key in the address. */
function read(api: Api, path: Path, query: Query): Promise<unknown> {
  return api.get(path, { ...query, apikey: api.credential.key })
}
