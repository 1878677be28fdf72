import { userZone } from '#core/zone'
import { type Adapters, adapterOf } from '#operations/kit/adapters'
import { type Given, textFrom } from '#operations/kit/read'
import { ask, refuse, safeId, text } from '#operations/ui-r16/frame'
import { listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { addDays, dayOf, instantIn } from '#rules/time/calendar'

/** What one does with a long list, whoever draws it. */

/** Without one of its ends, a range is open there. Days are compared as they are written. */
export interface DateRange {
  start: string
  end: string
  valid: boolean
}

export function rangeOf(start: string, end: string): DateRange {
  return { start, end, valid: !start || !end || start <= end }
}

export interface HistoryFilter {
  /** True when the new range can hold anything. */
  setRange: (start: unknown, end: unknown) => boolean
  getRange: () => DateRange
  filter: (items: unknown) => unknown[]
}

/** Keeps what is of the days from one date to another, both included, by the user's own calendar. */
export function createDateRangeHistoryFilterR16(options?: Given<'start' | 'end' | 'getTimestamp'>): HistoryFilter {
  const timeOf = adapterOf(options, 'getTimestamp') ?? ((item) => recordOf(item).at)
  const read = (start: unknown, end: unknown) => rangeOf(text(start, 10), text(end, 10))
  const given = recordOf(options)
  let range = read(given.start, given.end)
  return {
    setRange: (start, end) => {
      range = read(start, end)
      return range.valid
    },
    getRange: () => ({ ...range }),
    filter: (items) => {
      if (!range.valid) return []
      const first = range.start ? midnight(range.start, 0) : Number.NEGATIVE_INFINITY
      const after = range.end ? midnight(range.end, 1) : Number.POSITIVE_INFINITY
      const isWithin = (item: unknown) => {
        const at = safely(() => momentOf(timeOf(item)), Number.NaN)
        return at >= first && at < after
      }
      return listOf(items).slice(0, 50_000).filter(isWithin)
    },
  }
}

/** In milliseconds; NaN for what is no time. A day alone is the user's own, or the one that comes so many days later. */
export function momentOf(time: unknown, daysLater = 0): number {
  if (time instanceof Date || typeof time === 'number') return Number(time)
  const text = textFrom(time).trim()
  return dayOf(text) ? midnight(text, daysLater) : Date.parse(text)
}

/** When a day begins, or the one that comes so many days later. What is no day never comes. */
function midnight(text: string, later: number): number {
  const day = dayOf(text)
  return day ? instantIn({ ...addDays(day, later), h: 0, mi: 0 }, userZone()) : Number.NaN
}

export interface BulkSelection {
  toggle: (id: unknown, checked: unknown) => boolean
  setAll: (checked: unknown) => void
  clear: () => void
  list: () => string[]
  count: () => number
  run: (action: unknown, adapters?: Adapters | null, confirmed?: unknown) => unknown
}

export function createBulkActionSelectionR16(options?: Given<'ids'>): BulkSelection {
  const ids = listOf(recordOf(options).ids).slice(0, 10_000)
  const known = new Set(ids.map((id) => safeId(id)).filter(Boolean))
  const selected = new Set<string>()
  const clear = () => selected.clear()
  return {
    toggle: (given, checked) => {
      const id = textFrom(given)
      if (!known.has(id)) return false
      if (checked) selected.add(id)
      else selected.delete(id)
      return true
    },
    setAll: (checked) => {
      clear()
      if (checked) for (const id of known) selected.add(id)
    },
    clear,
    list: () => [...selected],
    count: () => selected.size,
    run: (action, adapters, confirmed) => {
      if (confirmed !== true) return refuse('DENIED', 'Confirm before applying this action.')
      if (typeof action !== 'string' || !safeId(action)) return refuse('INVALID', 'Choose a valid action.')
      return ask(adapters, 'runBulkLibraryHistoryAction', action, [...selected])
    },
  }
}
