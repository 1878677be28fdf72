import { isUsable } from '#connectors/records'
import { deviceDataRead150 } from '#core/device-data'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import type { CalendarEntry, Contact } from '#rules/records/device-data'
import { dayText, partsIn } from '#rules/time/calendar'

/** Contacts and the coming week lie on the device as well, also on one that has signed in nowhere. */
const kept = { gcontacts: 'contacts', gcal: 'calendar' } as const

const hasCopy = (tile: string): boolean =>
  Object.hasOwn(kept, tile) && state.deviceData150[kept[tile as keyof typeof kept]].length > 0

/** Whether anything of it can be told, be it asked itself or not. */
export function isReadable(tile: string): boolean {
  return isUsable(tile) || hasCopy(tile)
}

export function hasAnyCopy(): boolean {
  return Object.keys(kept).some(hasCopy)
}

/** What the copy says in place of the service, in the service's form, and how far it goes. */
export function copyOf(service: string, op: string, params: object): { result: unknown; note: string } | null {
  const found = deviceDataRead150(service, op, params)
  if (!found.hit) return null
  const rows = [found.data].flat()
  const records = rows.flatMap((row) => {
    if (!('emails' in row)) return []
    const [email, phone] = [row.emails.join(', '), row.phones.join(', ')]
    return [{ fields: { Name: row.name, ...(email && { Email: email }), ...(phone && { Phone: phone }) } }]
  })
  const day = dayText(partsIn(state.deviceData150.updatedAt, userZone()))
  const reach = service === 'gcal' ? ' It holds the seven days from then on, and nothing else.' : ''
  return {
    result: service === 'gcal' ? { items: rows.map(asEvent) } : { records },
    note: `[From the copy that this device saved on ${day}.${reach}]`,
  }
}

/** Its times as well, so that it is told like any other event, with whoever has invited the user to it. */
function asEvent(row: Contact | CalendarEntry): object {
  if ('emails' in row) return row
  const timeOf = (time: string) => ({ [time.includes('T') ? 'dateTime' : 'date']: time })
  return { ...row, start: timeOf(row.start), end: timeOf(row.end) }
}
