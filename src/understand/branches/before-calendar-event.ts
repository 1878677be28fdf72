import { connectorCall } from '#connectors/ask-service'
import { eventsFound, waysToFind } from '#connectors/changes/event-meant'
import type { Read } from '#connectors/changes/row'
import { calendars } from '#connectors/changes/there-to-change'
import { thingsNamed } from '#connectors/changes/thing-meant'
import { mayReadUnasked } from '#connectors/general-reads'
import { userZone } from '#core/zone'
import { beforeWhat } from '#rules/asks/reminder-asks'
import { clockText, hourText, instantIn, partsIn, wallTimeOf } from '#rules/time/calendar'

/**
 * "Remind me 10 minutes before the budget meeting": when that is stands in the user's calendar. Undefined where it has none of that name, or several.
 */
export async function momentBeforeEvent(text: string): Promise<{ before: string; hour: string } | undefined> {
  const { minutes = 0, event = '' } = beforeWhat(text) ?? {}
  if (!event) return undefined
  const found = await Promise.all(
    calendars()
      .filter(mayReadUnasked)
      .map((service) => startsOf(service, event)),
  )
  const [at, ...others] = new Set(found.flat())
  const before = at && others.length === 0 ? at - minutes * 60_000 : 0
  const zone = userZone()
  return before > Date.now() ? { before: clockText(before, zone), hour: hourText(partsIn(at!, zone)) } : undefined
}

/** Of what repeats the next one is meant. A stranger's invitation may be called like the user's own appointment. */
async function startsOf(service: string, event: string): Promise<number[]> {
  const read: Read = (op, params = {}) => connectorCall(service, op, params, { isLook: true })
  for (const way of waysToFind(event)) {
    const events = await eventsFound(read, way, event, { values: {}, said: event, op: 'updateEvent' })
    const coming = thingsNamed(events, event).flatMap(({ name, start, series, isUnanswered }) => {
      // What lasts all day has no hour.
      const begins = start.length > 10 ? wallTimeOf(start) : null
      const at = begins ? instantIn(begins, userZone()) : 0
      return at > Date.now() && !isUnanswered ? { at, series: series || `${name} ${start}` } : []
    })
    const first = coming.toSorted((one, other) => one.at - other.at)
    if (first.length > 0)
      return first
        .filter((one, at) => first.findIndex((other) => other.series === one.series) === at)
        .map(({ at }) => at)
  }
  return []
}
