import {
  addDays,
  type Day,
  daysInMonth,
  dayText,
  hourText,
  instantIn,
  isRealDay,
  partsIn,
  twoDigits,
  type WallTime,
  weekdayOf,
} from '#rules/time/calendar'
import { hourOf, type Said, type SpokenTime } from '#rules/time/said-time'
import { isPlaced, type RuleArguments } from '#rules/time/schedule'
import { parts } from '#rules/time/time-words'

/**
 * The arguments of a rule for what was said, with a list of times where several hours were named. Null when it names a day
 * but no time that can be meant, or a time that never comes. "At five" is five in the afternoon, and "at eight" the next
 * eight o'clock.
 */
export function ruleArgumentsOf({ said, ...where }: SpokenTime, now: number, zone: string): RuleArguments | null {
  const { moreClocks = [], times, ...whole } = said
  const one = times ? inTurn(whole, times) : whole
  if (!one || (times && one.every === 'day' && times !== moreClocks.length + 1)) return null
  const { weekdays = [] } = said
  if (!said.every && weekdays.length > 1) {
    // The hour of the one is that of the others, also where one of them is today.
    const hour = moreClocks.length === 0 && hourOf(said)
    const same = { ...said, ...(hour && { clock: { ...hour, isExact: true }, part: undefined }) }
    const days = weekdays.map((day) => ruleArgumentsOf({ said: { ...same, weekdays: [day] }, ...where }, now, zone)?.at)
    return days.every(Boolean) ? { at: days.flat().sort() } : null
  }
  if (moreClocks.length === 0) return withOneHour(one, now, zone)
  const clocks = [said.clock!, ...moreClocks].map((clock, place) => {
    // "At 8, 14 and 20" begins in the morning, also in the afternoon: hours are named in their order.
    const next = moreClocks[place]
    return next?.isExact && clock.h < next.h && clock.h + 12 >= next.h ? { ...clock, isExact: true } : clock
  })
  // "At 8 and 20" is the morning and the evening, and "at 8 and at 9" one after the other.
  const all = clocks.map((clock) => ruleArgumentsOf({ said: { ...one, clock }, ...where }, now, zone))
  const field = all[0]?.time ? 'time' : 'at'
  // "At 8 and at 8 tomorrow" has two days.
  const isApart = new Set(all.map((args) => args?.[field])).size === all.length
  return isApart && all.every((args) => args?.[field]) ? { ...all[0], [field]: all.map((args) => args![field]) } : null
}

/**
 * "Twice a month" is on the 1st and the 15th where no days are named. Null where others are than were counted. The hours of
 * "twice a day" nobody can choose for the user.
 */
function inTurn(said: Said, times: number): Said | null {
  const { every, weekdays, dates } = said
  const named = weekdays ?? dates
  if (named) return named.length === times ? said : null
  const spread = (days: number) => Array.from({ length: times }, (_, place) => 1 + Math.floor((place * days) / times))
  if (every === 'week') return { ...said, weekdays: spread(7) }
  return every === 'month' ? { ...said, dates: spread(28) } : said
}

/** Where no more than one hour was said. */
function withOneHour(said: Said, now: number, zone: string): RuleArguments | null {
  const today = partsIn(now, zone)
  const { from, ...rest } = said
  if (from) {
    const start = dateOf(from, today)
    if (!start) return null
    if (dayText(start) <= dayText(today)) return withOneHour(rest, now, zone)
    // As if it were said on the evening before.
    const args = withOneHour(rest, instantIn({ ...start, h: 0, mi: 0 }, zone) - 1, zone)
    return args && !args.at ? { step: { count: 1, of: 'day', from: dayText(start) }, ...args } : null
  }
  if (said.everyMinutes) {
    // "Drops every 2 hours today" ends tonight.
    const until = said.plusDays === 0 ? `${dayText(today)} 23:59` : ''
    const start = hourOf(said)
    return { every_minutes: said.everyMinutes, ...(start && { start: hourOfDay(start) }), ...(until && { until }) }
  }
  if (said.fromNow !== undefined) return { at: momentIn(said.fromNow, said.fullDays ?? 0, now, zone) }
  const isToCome = (time: WallTime) => instantIn(time, zone) > now
  return said.every ? onSuchDays(said, today, isToCome) : once(said, today, isToCome)
}

type IsToCome = (time: WallTime) => boolean

/** "Every Monday", "on the 1st of each month" */
function onSuchDays(said: Said, today: WallTime, isToCome: IsToCome): RuleArguments | null {
  const hour = hourOf(said) ?? morning
  const time = hourOfDay(hour)
  if (said.places) return { time, days: said.weekdays, place: oneOrAll(said.places) }
  if (said.dates) return { monthly_day: oneOrAll(said.dates.map(ofEachMonth)), time }
  if (said.step) return stepped(said, said.step, isToCome({ ...today, ...hour }) ? today : addDays(today, 1), time)
  if (said.every === 'month') return said.date?.d ? { monthly_day: ofEachMonth(said.date.d), time } : null
  return { time, days: said.weekdays ?? everyDay }
}

function once(said: Said, today: WallTime, isToCome: IsToCome): RuleArguments | null {
  const time = hourOf(said)
  // "Tomorrow at noon", said at half past midnight, is after the night's sleep.
  const awake = said.plusDays === 1 && today.h < nightEnds ? { ...today, ...(time ?? morning) } : null
  if (awake && isToCome(awake)) return at(today, awake)
  const date = dateOf(said, today)
  if (date === null) return null
  // "Tonight at two", said at half past midnight, is in this night.
  const soon = date === undefined && time && time.h >= 24 ? { ...today, h: time.h - 24, mi: time.mi } : null
  if (soon && isToCome(soon)) return at(today, soon)
  if (date && dayText(date) !== dayText(today)) return at(date, time ?? morning)
  if (!time) return null
  const next = nextToday(said, time, today, isToCome)
  if (next) return at(today, next)
  if (said.weekdays) return at(addDays(today, 7), time)
  // "Today 0:00", said in the evening, is the midnight to come. "Today at nine" that has passed is for the user to settle.
  const isMidnight = said.plusDays === 0 && time.h === 0
  return date && !isMidnight ? null : at(addDays(today, 1), time)
}

/** When it still comes today. Null where that has passed. */
function nextToday(
  { clock, part, weekdays }: Said,
  time: typeof morning,
  today: WallTime,
  isToCome: IsToCome,
): typeof morning | null {
  // Who says "Monday at nine" on a Monday evening means no hour of that evening, which would be "tonight".
  const mayBeEither = clock && !clock.isExact && part === undefined && !weekdays
  const times = mayBeEither ? [clock.h, clock.h + 12].map((h) => ({ h, mi: clock.mi })) : [time]
  // Who is up at four speaks of this morning: "at quarter to five". At one, they may still be going to bed.
  const earliest = today.h >= 3 ? 0 : 6
  const next = times.find((one) => one.h < 24 && one.h >= earliest && isToCome({ ...today, ...one }))
  if (next) return next
  if (isToCome({ ...today, ...time })) return time
  return clock || weekdays ? null : laterIn(part, today)
}

/** "Tonight" is still this night when its usual hour has passed: at the next full hour that leaves some time until then. */
function laterIn(part: number | undefined, { h, mi }: Pick<WallTime, 'h' | 'mi'>): typeof morning | null {
  const ends = part === parts.afternoon ? 18 : part === parts.evening || part === parts.night ? 24 : 0
  const next = h + (mi < 45 ? 1 : 2)
  return next <= ends ? { h: next, mi: 0 } : null
}

const morning = { h: parts.morning, mi: 0 }
const nightEnds = 4
const everyDay = [1, 2, 3, 4, 5, 6, 7]
const oneOrAll = (all: readonly number[]) => (all.length > 1 ? all : all[0])
/** In a shorter month the 31st is its last day. */
const ofEachMonth = (day: number) => (day < 0 ? 31 : day)

/** "Every other Tuesday" begins with the coming one, and "every two weeks" on the first day that is left. */
function stepped({ every, weekdays, date }: Said, count: number, next: Day, time: string): RuleArguments | null {
  if (every === 'month') {
    const from = date ? dateOf({ date }, next) : next
    return from
      ? { monthly_day: date?.d ? ofEachMonth(date.d) : from.d, time, step: { count, of: every, from: dayText(from) } }
      : null
  }
  const days = weekdays ?? (every === 'week' ? [weekdayOf(next)] : everyDay)
  const from = everyDay.map((more) => addDays(next, more - 1)).find((day) => days.includes(weekdayOf(day)))
  return from && every ? { time, days, ...(count > 1 && { step: { count, of: every, from: dayText(from) } }) } : null
}

/** "18:00" where nothing but an hour was said: that of "7 in the evening", or else the one that is closest to the former time. */
export function timeOnOldDay({ said }: SpokenTime, former: number, zone: string): string | null {
  const { clock, part, ...more } = said
  if (Object.keys(more).length > 0) return null
  // "In the evening" is that of its day, too.
  const hour = clock && part === undefined ? hourCloseTo(clock, former, zone) : hourOf(said)
  if (!hour) return null
  // "One at night" is on the day after.
  return hour.h >= 24 ? null : hourOfDay(hour)
}

/** "At six" is in the morning where it was at seven before. From nine, "at three" is in the afternoon: few get up for it in the night. */
export function hourCloseTo(clock: NonNullable<Said['clock']>, former: number, zone: string): typeof clock {
  const old = partsIn(former, zone)
  const distance = (h: number) => Math.abs(h * 60 + clock.mi - old.h * 60 - old.mi) * (h < dawn ? asNight : 1)
  const [first, other] = [clock.h % 24, (clock.h + 12) % 24] as const
  const isFirst = distance(first) < distance(other) || (distance(first) === distance(other) && first > dawn)
  return { ...clock, h: clock.isExact || isFirst ? first : other, isExact: true }
}

const dawn = 6
/** From nine, “half 5” is in the afternoon like five, and from eight, five may still be in the morning. */
const asNight = 2.9

/** "One at night" is the 25th hour of the day before. */
const hourOfDay = ({ h, mi }: Pick<WallTime, 'h' | 'mi'>) => hourText({ h: h % 24, mi })
const at = (day: Day, time: Pick<WallTime, 'h' | 'mi'>): RuleArguments => ({
  at: `${dayText(addDays(day, Math.floor(time.h / 24)))} ${hourOfDay(time)}`,
})

/** To the nearest minute, but for the few minutes of an egg: "in 1 minute" is in sixty seconds. */
function momentIn(minutes: number, fullDays: number, now: number, zone: string): string {
  if (minutes < exactBelow) {
    const at = now + minutes * 60_000
    const soon = partsIn(at, zone)
    return `${dayText(soon)} ${hourOfDay(soon)}:${twoDigits(Math.floor(at / 1000) % 60)}`
  }
  const days = Math.floor(fullDays)
  const start = partsIn(now + (minutes - days * 1440) * 60_000 + 30_000, zone)
  return `${dayText(addDays(start, days))} ${hourOfDay(start)}`
}

const exactBelow = 5

/** Undefined when no day was named, null when there is no such day. */
export function dateOf({ weeksLater = 0, ...said }: Said, today: Day): Day | null | undefined {
  const day = dayNamed(said, today)
  return day && addDays(day, 7 * weeksLater)
}

function dayNamed(
  { plusDays, plusMonths, weekdays, places, isNext, isComing, isNextWeek, date, weekdayOfDate }: Said,
  today: Day,
): Day | null | undefined {
  if (plusDays !== undefined) return addDays(today, plusDays)
  if (plusMonths !== undefined) return monthsAhead(today, plusMonths, date?.d)
  if (weekdays && places) return nextPlaced(weekdays, places[0]!, today)
  if (weekdays && isNextWeek) return addDays(today, 7 - weekdayOf(today) + weekdays[0]!)
  if (weekdays) {
    const ahead = (weekdays[0]! - weekdayOf(today) + 7) % 7
    // On a Thursday, nobody calls tomorrow "next Friday".
    return addDays(today, isNext && ahead < (isComing ? 1 : 2) ? ahead + 7 : ahead)
  }
  if (!date) return undefined
  const { d = 1 } = date
  if (d < 0) return lastDayOf(date, today)
  if (weekdayOfDate) return nextSuch(date, weekdayOfDate, today)
  if (!date.mo) {
    const mo = d >= today.d ? today.mo : today.mo + 1
    return d <= daysInMonth(today.y, mo) ? addDays({ y: today.y, mo, d }, 0) : null
  }
  const inYear = (y: number) => ({ y, mo: date.mo!, d })
  const found = date.y
    ? inYear(date.y)
    : [today.y, today.y + 1].map(inYear).find((day) => dayText(day) >= dayText(today))
  return found && isRealDay(found) ? found : null
}

/** "In a month", and "the 5th of next month", where that has such a day. */
function monthsAhead(today: Day, months: number, d?: number): Day | null {
  if (!d || d < 0) return monthsLater(d ? { ...today, d: 31 } : today, months)
  const day = { ...monthsLater({ ...today, d: 1 }, months), d }
  return isRealDay(day) ? day : null
}

/** "Friday the 13th" is the next one that there is. Null for "Monday 19 January" in a year in which that is a Tuesday. */
function nextSuch({ y, mo, d }: Partial<Day>, weekday: number, today: Day): Day | null {
  const months = Array.from({ length: mo ? 12 : mostMonths }, (_, ahead) => monthsLater({ ...today, d: 1 }, ahead))
  const days = months.map((one) => ({ ...one, y: y || one.y, d: d! })).filter((one) => !mo || one.mo === mo)
  const isMeant = (day: Day) =>
    isRealDay(day) && weekdayOf(day) === weekday && (Boolean(y) || dayText(day) >= dayText(today))
  return days.find(isMeant) ?? null
}
/** There is one in each stretch of so many. */
const mostMonths = 14

/** "On the last day of May", or of this month. */
function lastDayOf({ y, mo: named }: Partial<Day>, today: Day): Day {
  const mo = named ?? today.mo
  const year = y || (mo < today.mo ? today.y + 1 : today.y)
  return { y: year, mo, d: daysInMonth(year, mo) }
}

/** "The last Friday of the month" may be over: then it's that of the next one. */
function nextPlaced(weekdays: readonly number[], place: number, today: Day): Day | null {
  for (let days = 0; days < 70; days += 1) {
    const day = addDays(today, days)
    if (weekdays.includes(weekdayOf(day)) && isPlaced(day, place)) return day
  }
  return null
}

/** A month after the 31st is the last day of a shorter one. */
export function monthsLater({ y, mo, d }: Day, months: number): Day {
  const [year, month] = [y + Math.floor((mo - 1 + months) / 12), ((mo - 1 + months) % 12) + 1]
  return { y: year, mo: month, d: Math.min(d, daysInMonth(year, month)) }
}
