import { userZone } from '#core/zone'
import { isHour, timeIn, timesIn } from '#rules/asks/reminder-asks'
import { wordsShared } from '#rules/language/titles'
import { partsIn } from '#rules/time/calendar'
import { isOnce } from '#rules/time/schedule'
import { isInPart } from '#rules/time/time-words'
import { comesOn, dayOfList } from '#schedule/day-asked-for'
import { backOn } from '#schedule/last-day-said'
import { isOfEachDay, partSaid } from '#schedule/one-day-of-series'
import { type Reminder, reminderNamed } from '#schedule/reminders-here'
import { isNamed, nameOf, remindersCalled, titled, waiting } from '#schedule/which-reminder'
import { saying, sayingOf } from '#wishes/patterns'
import { folded, is, says, said as words } from '#wishes/said'
import type { Found, Order } from '#wishes/wish'

/** "Skip banjo today", and not "skip the runs until further notice" */
export const skipsOnce = (clause: string, what: string): boolean =>
  clause
    .split(/[,;.!]\s/)
    .some(
      (part) =>
        says(part, 'skip') &&
        words(part).pieces.every((piece) => piece.marks.size > 0 || wordsShared(piece.text, what) > 0),
    )

/**
 * "Cancel the tablets in the evening", of what comes each day at 8 and 20, leaves those of the morning, and "no tablets tonight" those of tomorrow.
 * Where none comes in the evening, the user sees that.
 */
export function ofPartSaid(found: Found, clause: string): Found | null {
  const time = partSaid(clause)
  const { part, ...more } = time?.said ?? {}
  const those = remindersCalled(nameOf(found.what)).flatMap(({ id }) => reminderNamed(id) ?? [])
  const isSeries = those.length > 0 && those.every(({ rule, nextTs }) => nextTs && !isOnce(rule))
  if (!time || part === undefined || Object.keys(more).length > 0 || !isSeries) return null
  const [one, ...others] = those.filter(({ nextTs }) => isInPart(part, partsIn(nextTs!, userZone()).h))
  const isAlways = isOfEachDay(time, clause)
  if (!one) return isAlways ? { ...found, way: 'show' } : null
  return others.length > 0 ? null : { ...found, what: one.localId, ...(!isAlways && { way: 'skip once' }) }
}

/**
 * "Crossing patrol at 8:15", "Crossing patrol at 12" and "Crossing patrol at 3:10" are one thing to whoever says "no patrol next week". Null where an hour was
 * named, or it is said of the one that has just come.
 */
export function atEachHour(
  order: NonNullable<Order['reminderOrder']>,
  what: string,
  clause: string,
): Order['reminderOrder'] | null {
  const one = reminderNamed(order.task)
  const name = one ? titled(one).title : what
  const isOfAll = order.wants === 'pause' || order.wants === 'resume' || (order.wants === 'skip' && order.when)
  // What a capable model has written tells it all.
  const said = clause || what
  if (!isOfAll || !isNamed(name, said) || timesIn(said).some((time) => time.said.clock)) return null
  const [first, ...others] = thoseOfEachHour(name)
  return first && others.length > 0 ? { ...order, task: first, along: others } : null
}

export function thoseOfEachHour(name: string): string[] {
  const thing = withoutHour(nameOf(name))
  const those = waiting().filter((one) => !isOnce(one.rule) && withoutHour(titled(one).title) === thing)
  return [...new Map(those.map((one) => [titled(one).title, one.localId])).values()]
}

/** Of “Crossing patrol at 8:15” what it is. */
const withoutHour = (title: string): string => {
  const last = timesIn(title).at(-1)
  const isBehind = last && isHour(last) && last.end === title.trimEnd().length
  return folded(isBehind ? title.slice(0, last.start).trim() : title.trim())
}

/** "This Friday only" */
export function onlyDay(clause: string): string {
  const time = isOnly.test(clause) ? timeIn(clause) : null
  const isDay = time && !time.said.every && !time.said.clock && !isOfEachDay(time, clause)
  return isDay ? clause.slice(time.start, time.end) : ''
}
const isOnly = saying('onlyThen')

export const onlyThen: RegExp = new RegExp(
  `(?<!\\p{L})(?:${sayingOf('forThen')}) (${sayingOf('thatTime')})(?!\\p{L})`,
  'iu',
)

/** All but what shows, moves, rewords or resumes one: the reminder then doesn't come, or comes now. */
export const endedBy: Readonly<Record<string, readonly string[]>> = {
  ...{ delete: ['take', 'wipe', 'drop', 'quit'], pause: ['stop', 'finish'], done: ['done', 'ticks', 'finish'] },
  ...{ skip: ['skip'], 'skip once': ['skip'], run: ['run', 'start'] },
}

/** "Delete my reminders" means more than the one that was spoken of last. Of the Italian word only its article tells. */
export const isOfMany = ({ take, planned = '', what, all }: Found, clause: string) =>
  take !== undefined &&
  planned !== '' &&
  !what &&
  !all &&
  (/(?:s|en)$/i.test(planned) || (/^promemoria$/i.test(planned) && !/(?<!\p{L})(?:il|quel|questo) /iu.test(clause)))

/** "Skip tomorrow's", "skip the news on Friday": once, where it comes again and again. */
export function skipped(what: string, last?: Reminder): Order['reminderOrder'] | null {
  // With its verb: "till tomorrow" alone takes leave.
  const back = backOn(`skip ${what}`)
  const time = back ? null : timeIn(what)
  const left = back?.rest.replace(/^skip\s*/, '') ?? what
  const untimed = time ? `${what.slice(0, time.start)} ${what.slice(time.end).replace(/^['’]s(?!\p{L})/u, '')}` : left
  // "The next rent reminder" is the one that comes next of these.
  const next = words(untimed).pieces.filter((piece) => is(piece, 'onward'))
  const rest = next.reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, untimed.trim())
  const isIt = words(rest).pieces.every((piece) => is(piece, 'little', 'it', 'planned', 'remind', 'please', 'end'))
  const when = back?.when ?? (time ? what.slice(time.start, time.end) : '')
  const day = time && dayOfList(when)
  const isThen = ({ rule }: Reminder) => isOnce(rule) === false && (!day || comesOn(day, rule) !== null)
  const series = waiting().filter(isThen).map(titled)
  const named = isIt ? series.filter(({ id }) => id === last?.localId) : remindersCalled(nameOf(rest))
  // "Skip Friday" may be said of a training plan.
  const [only, ...others] = isIt && named.length === 0 && says(rest, 'planned') ? series : named
  return only && others.length === 0 ? { wants: 'skip', task: only.id, ...(when && { when }) } : null
}
