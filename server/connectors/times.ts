import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'
import { wanted } from './values'

/** A time as people and programs write it: a day, what a clock shows there, or one moment for the whole world. */
export type Typed = { day: string } | { wall: string } | { moment: string }

const hour = 3_600_000

/** "2026-05-01", "2026-05-01 09:30", or with "Z" or an offset at its end. */
export function timeIn(value: unknown): Typed | null {
  const text = textOf(value).trim()
  if (!text) return null
  const [, day, time] = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d)(?::\d\d(?:\.\d+)?)?)?$/.exec(text) ?? []
  const at = Date.parse(day ? `${day}T${time ?? '00:00'}Z` : text)
  // Without an offset the platform would take this server's own zone.
  if (Number.isNaN(at) || (!day && !/(?:Z|[+-]\d\d:?\d\d)$/i.test(text)))
    throw wanted('a time such as 2026-05-01 09:30')
  if (!day) return { moment: text }
  return time ? { wall: `${day}T${time}` } : { day }
}

/** The same kind of time, so much later. */
export function later(time: Typed, ms: number): Typed {
  if ('moment' in time) return { moment: new Date(Date.parse(time.moment) + ms).toISOString() }
  const wall = new Date(clockOf(time) + ms).toISOString()
  return 'day' in time ? { day: wall.slice(0, 10) } : { wall: wall.slice(0, 16) }
}

/** When an event ends of which only the beginning was said. */
export function usualEnd(start: Typed): Typed {
  return later(start, 'day' in start ? DAY_MS : hour)
}

/** Calendars end a whole day where the next one begins. People name the last day. */
export function typedEnd(value: unknown): Typed | null {
  const end = timeIn(value)
  return end && 'day' in end ? later(end, DAY_MS) : end
}

const clockOf = (time: Typed) => Date.parse('day' in time ? time.day : 'wall' in time ? `${time.wall}Z` : time.moment)

/**
 * From when to when, where a calendar counts by its own clock that nobody here knows: it is asked for a day more on each
 * side, and what it answers, in its own time, tells what was meant.
 */
export function spanOf(from: unknown, to: unknown) {
  const [first, last] = [timeIn(from), timeIn(to)]
  const ask = (time: Typed | null, aside: number) =>
    time && ('moment' in time ? time.moment : new Date(clockOf(time) + aside).toISOString())
  return {
    from: ask(first, -DAY_MS),
    to: ask(last, DAY_MS),
    holds(event: unknown): boolean {
      const { start, end } = recordOf(event)
      return (
        (!first || 'moment' in first || shownIn(end) > wallOf(first)) &&
        (!last || 'moment' in last || shownIn(start) < wallOf(last))
      )
    },
  }
}

const wallOf = (time: { day: string } | { wall: string }) => ('day' in time ? `${time.day}T00:00` : time.wall)

function shownIn(time: unknown): string {
  const { dateTime, date } = recordOf(time)
  return dateTime ? textOf(dateTime).slice(0, 16) : `${textOf(date)}T00:00`
}
