import { userZone } from '#core/zone'
import { safely } from '#rules/text'
import { DAY_MS, dayText, partsIn } from '#rules/time/calendar'
import { nextFire } from '#rules/time/schedule'
import { cameLately, setOf, type Task, taskOfCopy, wholeOf } from '#schedule/tasks'

/** One time of something that comes again and again, or at several hours. */
export interface ThisTime {
  one: Task
  /** When it comes, or has come. */
  at: number
  isAhead: boolean
  /** It has come today, and nobody has said yet what became of it. */
  isOpen?: true
}

/**
 * Which time "done" and "not today" speak of. Who says "took it" at two minutes past eight means the pill of eight, and that
 * of the evening has to come all the same. What has come today and wasn't ticked goes first, then what comes later today, if it
 * is nearer, or what comes days apart: the bins of Friday may be out on Thursday. All else means what is over.
 */
export function thisTime(task: Task): ThisTime {
  const now = Date.now()
  const times = allTimes(task)
  const last = times.map((one) => ({ one, at: cameAt(one), isAhead: false })).reduce(later)
  const next = times.map((one) => ({ one, at: comesAt(one), isAhead: true })).reduce((a, b) => (b.at < a.at ? b : a))
  const ticked = Math.max(...times.map(({ copy }) => copy?.lastDoneAt ?? 0))
  if (last.at > ticked && isOfToday(last.at)) return { ...last, isOpen: true }
  // What comes every two hours can't leave out one of them.
  const isOneOfMany = Boolean(next.one.copy?.rule?.every_minutes)
  const isNearer = next.at - now < now - Math.max(last.at, ticked)
  const isNext = isOfToday(next.at) || (last.at <= ticked && comesDaysApart(next))
  return isNext && isNearer && !isOneOfMany ? next : last
}

function comesDaysApart({ one, at }: ThisTime): boolean {
  const after = Number.isFinite(at) && safely(() => nextFire(one.copy?.rule, at, userZone()), null)
  return Boolean(after) && Number(after) - at > 1.5 * DAY_MS
}

const later = (one: ThisTime, other: ThisTime) => (other.at > one.at ? other : one)

/**
 * With those of its hours that have come for the last time. Of these, none knows of what is still to come. Of two hours of each day, one may be meant
 * alone: "the morning drops".
 */
function allTimes(task: Task): Task[] {
  const set = setOf(task)
  const lately = set ? cameLately().filter((one) => setOf(one) === set) : []
  const { localId = '', delivered } = task.copy ?? {}
  const all = [task, delivered ? taskOfCopy(localId) : null].flatMap((one) => (one ? wholeOf(one) : []))
  return [...new Map([...lately, ...all.toReversed()].map((one) => [one.id, one])).values()]
}

/** Whichever device has told it. It may still wait in another chat. */
function cameAt({ row, copy, nextTs }: Task): number {
  const waitsSince = nextTs && nextTs <= Date.now() ? nextTs : 0
  // A relay that slept at night runs yesterday's in the morning, and that is none of today.
  const ranAt = waitsSince ? 0 : (row?.firedAt ?? copy?.serverStatus147?.lastRun ?? 0)
  return Math.max(
    waitsSince,
    copy?.deliveredAt ?? 0,
    copy?.nudgedAt ?? 0,
    // "Again in ten minutes", and "done" after five: that is said of what had come.
    copy?.extra?.putOffAt ?? 0,
    ranAt,
  )
}

function comesAt({ copy, nextTs }: Task): number {
  const now = Date.now()
  const at = nextTs && nextTs > now ? nextTs : safely(() => nextFire(copy?.rule, now, userZone()), null)
  return copy?.delivered ? Number.POSITIVE_INFINITY : (at ?? Number.POSITIVE_INFINITY)
}

/** The pill of ten in the evening is taken at midnight, too. */
const nightMs = 4 * 3_600_000
const dayAt = (at: number) => dayText(partsIn(at - nightMs, userZone()))
export const isOfToday = (at: number): boolean => Number.isFinite(at) && dayAt(at) === dayAt(Date.now())
