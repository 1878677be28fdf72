import { whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { exceptedDates, exceptedDays, hoursOfRhythm } from '#rules/asks/asked-hours'
import { ruleFromElsewhere } from '#rules/asks/hour-elsewhere'
import { shiftOf, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import {
  addDays,
  clockText,
  DAY_MS,
  type Day,
  dayText,
  instantIn,
  isRealDay,
  partsIn,
  weekdayOf,
} from '#rules/time/calendar'
import { isSameOnDial, type SpokenTime } from '#rules/time/said-time'
import { hourCloseTo, monthsLater, ruleArgumentsOf, timeOnOldDay } from '#rules/time/said-to-rule'
import { isOnce, ruleFromArgs, type ScheduleRule, type StoredRule, slowed } from '#rules/time/schedule'
import { parts } from '#rules/time/time-words'
import { lastDayOf } from '#schedule/last-day-said'
import { scheduleSays } from '#schedule/says'
import type { Task } from '#schedule/tasks'
import { daysOf } from '#understand/branches/one-time'
import { saying } from '#wishes/patterns'
import { is, says, said as words } from '#wishes/said'

/** When something comes that was there already, after "make it six", "not on Sundays" or "an hour later". */

/** "Make it every Friday" leaves the hour as it is, and "every two weeks" the day too. "Tomorrow at six" may have no day before it. */
function asBefore(
  spoken: SpokenTime | null,
  { old, at: former, zone, hasCome, isAlarm, isAgain }: Former,
): SpokenTime | null {
  const { every, clock, part, weekdays, plusDays, date } = spoken?.said ?? {}
  if (!spoken || !(every || clock)) return spoken
  const { h, mi, ...day } = partsIn(former, zone)
  // Who gets up at nine gets up in the morning at a quarter past six, too.
  if (isAlarm && h < 12 && clock && part === undefined)
    return { ...spoken, said: { ...spoken.said, part: parts.morning } }
  // "Ask me again tomorrow at ten", when it has come at nine in the evening: that is another day, and begins in the morning. Who names the same hour
  // once more means no "tomorrow" alone, and too early is better than too late. "At seven again" is the hour at which it came.
  const isOtherDay = Boolean(plusDays || weekdays || date)
  if (isOtherDay && clock && (isSameOnDial(clock, { h, mi }) ? h >= 12 && !(isAgain && former <= Date.now()) : hasCome))
    return spoken
  const close = clock ? hourCloseTo(clock, former, zone) : { h, mi, isExact: true }
  // "Friday at six" is in the morning where it was at seven, but not where it was at eleven. Of “lieber halb 7” a model may write “tomorrow” as well, where it
  // comes tomorrow anyway.
  const isOnItsDay = () => isOtherDay && textOf(ruleArgumentsOf(spoken, Date.now(), zone)?.at).startsWith(dayText(day))
  // "Every day 6:30", of what comes each day at nine, is "make it half past six".
  const isOnSameDays = () => {
    const args = every && old && !isOnce(old) ? ruleArgumentsOf(spoken, Date.now(), zone) : null
    return args?.days !== undefined && String(daysOf(ruleFromArgs(args))) === String(daysOf(old))
  }
  const isKept = Math.abs(close.h - h) <= 2 || isOnItsDay() || isOnSameDays()
  const hour = part === undefined && isKept && { clock: close }
  const sameDay = every === 'week' && !weekdays && { weekdays: [weekdayOf(day)] }
  return { ...spoken, said: { ...spoken.said, ...hour, ...sameDay } }
}

/** "Make it six" leaves the day as it is. A sentence says why there is no such time. */
export function newRule(
  task: Task,
  written: string,
  said: string,
  there?: string,
  message: string = '',
): ScheduleRule | string {
  // “Lieber am 12.” is “12.” to many a model, and no hour.
  const when = /^\d{1,2}\.$/.test(written.trim()) ? `am ${written}` : written
  const isAgain = says(message, 'again', 'same') || sameTime.test(message)
  const zone = there ?? userZone()
  const read = ruleIn(task, when.replace(shortWeekday, '$1-feira'), said, zone, isAgain)
  const rule = saysThisDay(`${when} ; ${message}`) || !task.nextTs ? read : inItsWeek(read, when, task.nextTs, zone)
  if (typeof rule === 'string') return rule
  const meant = there ? ruleFromElsewhere(rule, there, userZone(), Date.now()) : rule
  if (!meant) return scheduleSays(said)('unclearTime', { said: when })
  // What was done already today, or put off to a time of its own, doesn't come once more at the new hour.
  const { skips, until } = task.copy?.rule ?? {}
  return meant.kind === 'once'
    ? meant
    : { ...(skips && { skips }), ...(until && { until: `${until.slice(0, 10)} 23:59` }), ...meant }
}

const sameTime = saying('sameTime')

/** "It's been moved to Sunday", of what was to come on Saturday in a week: that is the day after it, and not tomorrow. */
function inItsWeek(rule: ScheduleRule | string, when: string, former: number, zone: string): ScheduleRule | string {
  const { weekdays, isNext, date, every } = wholeTime(when)?.said ?? {}
  if (typeof rule === 'string' || rule.kind !== 'once' || weekdays?.length !== 1 || isNext || date || every) return rule
  const at = instantIn(rule.at, zone)
  const weeks = Math.round((former - at) / (7 * DAY_MS))
  if (weeks < 1 || weeks > mostWeeks) return rule
  return ruleFromArgs({ at: `${dayText(addDays(rule.at, 7 * weeks))} ${clockText(at, zone).slice(11)}` })
}
/** "Make it the 25th", of what was to come on the 20th of next month, is five days later. */
function inItsMonth(spoken: SpokenTime | null, { old, at: former, zone }: Former): SpokenTime | null {
  const { date: { d = 0, mo } = {}, plusMonths, every } = spoken?.said ?? {}
  if (!spoken || d <= 0 || mo || plusMonths !== undefined || every || isOnce(old) === false) return spoken
  const distance = (day: Day) => Math.abs(instantIn({ ...day, h: 12, mi: 0 }, zone) - former)
  const monthBefore = { ...addDays({ ...partsIn(former, zone), d: 1 }, -1), d: 1 }
  const [nearest] = [0, 1, 2]
    .map((months) => ({ ...monthsLater(monthBefore, months), d }))
    .filter((day) => isRealDay(day) && dayText(day) >= dayText(partsIn(Date.now(), zone)))
    .sort((one, other) => distance(one) - distance(other))
  return nearest ? { ...spoken, said: { ...spoken.said, date: nearest } } : spoken
}

/** "To this Sunday", and not "move this meeting to Sunday" */
const saysThisDay = (text: string): boolean =>
  thisWeek.test(text) ||
  Array.from(text.matchAll(thisOne)).some(([, next]) => wholeTime(`${next} 10:00`)?.said.weekdays !== undefined)
const thisOne =
  /(?<!\p{L})(?:this|diese[nrs]?|est[ea]|ce|cette|quest[oa]|deze|denna|denne|tę|ten|эт[оу]|bu)\s(\p{L}+)/giu
const thisWeek = /(?:[这這本]个?|今)[周週]|이번 ?주/u
/** Further away, who names a weekday may as well want it soon. */
const mostWeeks = 3

/** "Quinta" may be the fifth elsewhere, and is a Thursday where something is moved to it. */
const shortWeekday = /^(segunda|terça|quarta|quinta|sexta)$/i

/** What comes now, and when it would have come next. */
interface Former {
  old: StoredRule | null | undefined
  at: number
  zone: string
  /** It comes no more by itself. */
  hasCome: boolean
  /** It is called so, and wakes somebody. */
  isAlarm?: boolean
  /** The message wants it as it was. */
  isAgain?: boolean
}

function ruleIn(task: Task, when: string, said: string, zone: string, isAgain = false): ScheduleRule | string {
  const { copy, nextTs } = task
  const old = copy?.rule
  const unclear = scheduleSays(said)('unclearTime', { said: when })
  const single = isOnce(old) === false ? exceptedDates(when, Date.now(), zone) : null
  if (single) {
    const rule = single.rest ? ruleIn(task, single.rest, said, zone, isAgain) : old!
    return typeof rule === 'string' ? rule : ruleFromArgs({ ...rule, skips: [...(old?.skips ?? []), ...single.skips] })
  }
  const except = exceptedDays(when)
  if (except)
    return withoutDays(except.rest ? ruleIn(task, except.rest, said, zone, isAgain) : old, except.days) ?? unclear
  const last = isOnce(old) === false ? lastDayOf(when) : null
  if (last) {
    const rule = last.rest ? ruleIn(task, last.rest, said, zone, isAgain) : old!
    return typeof rule === 'string' ? rule : ruleFromArgs({ ...rule, until: `${dayText(last.day)} 23:59` })
  }
  const hours = old?.every_minutes ? hoursOfRhythm(when) : null
  if (hours) {
    const minutes = wholeTime(hours.rest)?.said.everyMinutes ?? old?.every_minutes
    return ruleFromArgs({ ...old, every_minutes: minutes, between: hours.between })
  }
  const now = Date.now()
  const shift = shiftOf(when)
  if (shift) return shiftedRule(old, Math.max(nextTs ?? now, now), shift, said)
  const isAlarm = words(task.title).pieces.every((piece) => is(piece, 'alarm', 'little'))
  const former = { old, at: nextTs ?? copy?.postedFiredAt20 ?? now, zone, hasCome: !nextTs, isAlarm, isAgain }
  const spoken = asBefore(inItsMonth(wholeTime(when), former), former)
  if (!spoken) return startingThen(former, when) ?? unclear
  // What comes once can't be put on two days.
  const isOfDays = !spoken.said.every && (spoken.said.weekdays?.length ?? 0) > 1
  if (isOfDays && old?.kind !== 'weekly') return unclear
  const sameHour = onNamedDays(former, spoken)
  if (sameHour) return sameHour
  const isToday = spoken.said.part !== undefined && thisEvening.test(when)
  const time = isToday ? null : timeOnOldDay(spoken, former.at, zone)
  try {
    return time ? atHour(former, spoken, time) : (onOtherDay(former, spoken) ?? staysSo(old!, said))
  } catch {
    return unclear
  }
}

/** "Not on Sundays" leaves the hour as it is. */
function withoutDays(rule: StoredRule | string | null | undefined, without: readonly number[]): ScheduleRule | null {
  if (!rule || typeof rule === 'string') return null
  const days = daysOf(rule).filter((day) => !without.includes(day))
  return days.length > 0 ? ruleFromArgs({ ...rule, days }) : null
}

/** "Only from January" leaves all else as it is, and "from Monday 19:00" the days alone. */
function startingThen({ old, at: former, zone }: Former, when: string): ScheduleRule | null {
  const start = old && !isOnce(old) ? wholeTime(`every day ${when}`) : null
  const step = start?.said.from && ruleArgumentsOf(start, Date.now(), zone)?.step
  if (!step) return null
  const { every: _, from: __, ...said } = start.said
  const time = timeOnOldDay({ ...start, said }, former, zone) ?? old?.time
  return ruleFromArgs({ ...old, time, at: null, step: { ...step, ...old?.step, from: recordOf(step).from } })
}

/** "Make it nine from tomorrow", where a model has written "every day 9:00" alone. Until then it comes as before. */
export function startingAsSaid(rule: ScheduleRule | string, when: string, message: string): ScheduleRule | string {
  if (typeof rule === 'string' || rule.kind !== 'weekly' || wholeTime(when)?.said.from) return rule
  const days = timesIn(message).filter(({ said }) => said.plusDays || said.date)
  // "À partir de" are three words.
  const said = days.flatMap(({ start, end }) => {
    const before = message
      .slice(0, start)
      .split(/(?<=\s)/)
      .slice(-3)
    return before.map((_, at) => before.slice(at).join('') + message.slice(start, end))
  })
  const start = said.find((text) => wholeTime(`every day ${text}`)?.said.from)
  const begun = start ? startingThen({ old: rule, at: 0, zone: userZone(), hasCome: false }, start) : null
  return begun ? ruleFromArgs({ ...begun, time: rule.time }) : rule
}

/** "Make that Saturday", and no word of an hour: the one that it has. */
function onNamedDays({ old, at: former, zone }: Former, spoken: SpokenTime): ScheduleRule | null {
  const { weekdays: days, isNext, ...others } = spoken.said
  if (!days || isNext || Object.keys(others).length > 0) return null
  if (old?.kind === 'weekly') return ruleFromArgs({ ...old, days })
  // It may be Saturday already.
  const { h, mi } = partsIn(former, zone)
  const then = { ...spoken.said, clock: { h, mi, isExact: true } }
  const { at } = ruleArgumentsOf({ ...spoken, said: then }, Date.now(), zone) ?? {}
  return at && (!old || isOnce(old)) ? ruleFromArgs({ at }) : null
}

/** Null where it comes again and again: that doesn't end because it was given another day. */
function onOtherDay({ old, at: former, zone }: Former, spoken: SpokenTime): ScheduleRule | null {
  const args = ruleArgumentsOf(spoken, Date.now(), zone)
  const { clock, part, fromNow, weekdays, isNext } = spoken.said
  if (!old || isOnce(old) || !args?.at) {
    // "To Saturday" leaves the hour as it is.
    const isDayAlone = args?.at && !clock && part === undefined && !fromNow
    const sameHour = { at: textOf(args?.at).slice(0, 10) + clockText(former, zone).slice(10) }
    return ruleFromArgs(isDayAlone ? sameHour : slowed(args ?? {}))
  }
  return old.kind === 'weekly' && weekdays && !isNext
    ? ruleFromArgs({ ...old, time: textOf([args.at].flat()[0]).slice(11), days: weekdays })
    : null
}

/** On its old day, unless that hour is over there. */
function atHour({ old, at: former, zone }: Former, spoken: SpokenTime, time: string): ScheduleRule {
  if (old && !isOnce(old)) return ruleFromArgs({ ...old, at: null, time })
  const day = partsIn(former, zone)
  const [h, mi] = time.split(':').map(Number)
  const now = Date.now()
  const isPast = instantIn({ ...day, h: h!, mi: mi! }, zone) <= now
  return ruleFromArgs(isPast ? ruleArgumentsOf(spoken, now, zone) : { at: `${dayText(day)} ${time}` })
}

/** "Seven tonight" is another day than "seven in the evening". */
const thisEvening =
  /(?<!\p{L})(?:this|ton(?:ight|ite)|2nite|heute|esta|cet?(?:te)?|questa|sta(?:sera|notte|mattina)|hoje)(?!\p{L})|今/iu

export const staysSo = (series: StoredRule, said: string) =>
  scheduleSays(said)('staysSo', { when: whenOf(series, said) })

function shiftedRule(
  old: StoredRule | null | undefined,
  from: number,
  minutes: number,
  said: string,
): ScheduleRule | string {
  const at = from + minutes * 60_000
  if (at <= Date.now()) return scheduleSays(said)('keepsTime')
  const [then, before] = [clockText(at, userZone()), clockText(from, userZone())]
  if (old?.every_minutes) return staysSo(old, said)
  if (!old || isOnce(old)) return ruleFromArgs({ at: then })
  // A series keeps its days, so "two days later" would change nothing.
  const isSameDay = then.slice(0, 10) === before.slice(0, 10)
  return isSameDay ? ruleFromArgs({ ...old, at: null, time: then.slice(11) }) : staysSo(old, said)
}
