/** A day of the calendar, wherever it is lived. `mo` is 1 to 12. */
export interface Day {
  y: number
  mo: number
  d: number
}

/** What calendar and clock on the wall show. */
export interface WallTime extends Day {
  /** 0 to 23. */
  h: number
  mi: number
  /** Only of what is so near that they count: the egg of three minutes. */
  s?: number
}

export interface ZoneParts extends WallTime {
  /** "Mon" to "Sun". */
  wd: string
}

/** For what was stored before zones were. */
export const DEFAULT_ZONE = 'Africa/Nairobi'

const zoneNow = { name: '', askedAt: 0 }
const second = 1000

/** To ask the platform takes longer than all that is reckoned with it. A device travels, but is where it was a second ago. */
export function deviceZone(): string {
  const now = Date.now()
  if (!zoneNow.name || Math.abs(now - zoneNow.askedAt) > second) {
    zoneNow.name = Intl.DateTimeFormat().resolvedOptions().timeZone || DEFAULT_ZONE
    zoneNow.askedAt = now
  }
  return zoneNow.name
}

/** Browsers that hide where they are say UTC, and so do many servers: nobody is there. */
export function isPlace(zone: string): boolean {
  return !/^(?:UTC|GMT|Etc\/.*)$/.test(zone)
}

export const DAY_MS = 86_400_000

export function isRealDay(day: Day): boolean {
  const { y, mo, d } = addDays(day, 0)
  return y === day.y && mo === day.mo && d === day.d
}

export function daysInMonth(y: number, mo: number): number {
  return addDays({ y, mo: mo + 1, d: 0 }, 0).d
}

/** What lies beyond the end of a month or year runs on into the next: 31 June and 0 days more are 1 July. */
export function addDays({ y, mo, d }: Day, days: number): Day {
  const date = new Date(utcOf({ y, mo, d: d + days }))
  return { y: date.getUTCFullYear(), mo: date.getUTCMonth() + 1, d: date.getUTCDate() }
}

/** Monday is 1, Sunday 7. */
export function weekdayOf(day: Day): number {
  return new Date(utcOf(day)).getUTCDay() || 7
}

/** "2026-06-10". As texts, days sort by time. */
export function dayText({ y, mo, d }: Day): string {
  return `${String(y).padStart(4, '0')}-${twoDigits(mo)}-${twoDigits(d)}`
}

/** The day of a text such as "2026-06-10"; null when there is no such day. */
export function dayOf(text: string): Day | null {
  const [, y, mo, d] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text)?.map(Number) ?? []
  const day = { y: y!, mo: mo!, d: d! }
  return y && isRealDay(day) ? day : null
}

/** "2026-06-10 14:30" or "2026-06-10T14:30", as a clock on the wall shows it. A day alone begins at midnight. */
export function wallTimeOf(text: string): WallTime | null {
  const day = dayOf(text.slice(0, 10))
  const [, h = 0, mi = 0] = (/^.{10}[T ](\d\d):(\d\d)/.exec(text) ?? []).map(Number)
  return day && { ...day, h, mi }
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}

/** "14:30" */
export function hourText({ h, mi }: Pick<WallTime, 'h' | 'mi'>): string {
  return `${twoDigits(h)}:${twoDigits(mi)}`
}

/** "2026-06-10 14:30" */
export function wallText(wall: WallTime): string {
  return `${dayText(wall)} ${hourText(wall)}`
}

/** The same, as the clocks of a zone show an instant. */
export function clockText(instant: number, zone: string): string {
  return wallText(partsIn(instant, zone))
}

/** Throws on a zone that the platform does not know. */
export function partsIn(instant: number, zone: string): ZoneParts {
  const parts = Object.fromEntries(
    formatterOf(zone)
      .formatToParts(instant)
      .map(({ type, value }) => [type, value]),
  )
  return {
    y: Number(parts.year),
    mo: Number(parts.month),
    d: Number(parts.day),
    h: Number(parts.hour),
    mi: Number(parts.minute),
    wd: parts.weekday!,
  }
}

/**
 * The instant at which the clocks of a zone show this time. Of a time that they show twice, when they are put back, it
 * is the first. A time that they skip, when they are put forward, comes as much later as they skip.
 */
export function instantIn(wall: WallTime, zone: string): number {
  const utc = utcOf(wall, wall.h, wall.mi)
  const offsets = [offsetAt(utc - DAY_MS, zone), offsetAt(utc + DAY_MS, zone)]
  const first = utc - Math.max(...offsets)
  const minute = offsetAt(first, zone) === utc - first ? first : utc - Math.min(...offsets)
  return minute + (wall.s ?? 0) * 1000
}

/** How far the clocks of a zone are ahead of UTC. */
function offsetAt(instant: number, zone: string): number {
  const shown = partsIn(instant, zone)
  return utcOf(shown, shown.h, shown.mi) - instant
}

/** Not `Date.UTC`, which takes the years 0 to 99 for 1900 to 1999. */
function utcOf({ y, mo, d }: Day, h = 0, mi = 0): number {
  const date = new Date(0)
  date.setUTCFullYear(y, mo - 1, d)
  return date.setUTCHours(h, mi)
}

/** Kept, since making one costs far more than a date that it formats. */
const formatters = new Map<string, Intl.DateTimeFormat>()

function formatterOf(zone: string): Intl.DateTimeFormat {
  const kept = formatters.get(zone)
  if (kept) return kept
  const formatter = new Intl.DateTimeFormat('en-US', {
    timeZone: zone,
    hourCycle: 'h23',
    weekday: 'short',
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  })
  formatters.set(zone, formatter)
  return formatter
}
