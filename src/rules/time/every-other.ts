import { isRecord } from '#rules/record'
import { DAY_MS, type Day, dayOf, dayText, weekdayOf } from '#rules/time/calendar'

/**
 * "Every other Tuesday": of the days, weeks or months on which a rule fires, only each so many. "Every Tuesday from June" is each one,
 * from that day.
 */
export interface Step {
  count: number
  of: 'day' | 'week' | 'month'
  /** The first day, as "2026-06-09". The others are counted from it. */
  from: string
}

const most = { day: 400, week: 60, month: 60 }

/** Null for anything else. */
export function readStep(value: unknown): Step | null {
  const { count, of, from } = isRecord(value) ? value : {}
  const unit = of === 'day' || of === 'week' || of === 'month' ? of : null
  const isCount = Number.isInteger(count) && Number(count) > 0 && unit !== null && Number(count) <= most[unit]
  return isCount && typeof from === 'string' && dayOf(from) ? { count: Number(count), of: unit, from } : null
}

/** Weeks are counted from Monday to Sunday. */
const placeOf = (day: Day, of: Step['of']): number => {
  if (of === 'month') return day.y * 12 + day.mo
  const days = Date.parse(dayText(day)) / DAY_MS
  return of === 'day' ? days : (days - weekdayOf(day) + 1) / 7
}

/** Where nothing comes before its first day, there is no need to look. */
export function startOf(step: Step | null, today: Day): Day {
  const first = step && dayOf(step.from)
  return first && dayText(first) > dayText(today) ? first : today
}

export function isOnStep(step: Step | null, day: Day): boolean {
  const first = step && dayOf(step.from)
  if (!first) return true
  return dayText(day) >= step.from && (placeOf(day, step.of) - placeOf(first, step.of)) % step.count === 0
}
