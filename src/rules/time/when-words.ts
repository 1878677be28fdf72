import type { SayTime } from '#rules/says'
import {
  addDays,
  DAY_MS,
  type Day,
  dayOf,
  dayText,
  hourText,
  instantIn,
  partsIn,
  type WallTime,
  weekdayOf,
} from '#rules/time/calendar'
import { readStep, type Step } from '#rules/time/every-other'
import { withHalfOfDay } from '#rules/time/half-of-day'
import { isOnce, nextFire, parseDays, parseHhmm, type StoredRule } from '#rules/time/schedule'

/** For whom a time is put into words. */
export interface Listener {
  now: number
  zone: string
  /** Such as "de-AT". */
  locale: string
}

/** With the words around days and hours. The platform knows the names of both. */
export interface Told extends Listener {
  say: SayTime
  /** It may be read on another day, when “tomorrow” would be wrong. */
  isDated?: true
}

/** The names of days and months go with the words around them. */
function namesOf({ locale, say: { tongue } }: Told): string {
  if (locale.toLowerCase().startsWith(tongue)) return locale
  return tongue === 'en' ? 'en-GB' : tongue
}

/** The platform joins Korean days with a word that only letters of offices have. */
const inList = (names: readonly string[], told: Told): string =>
  told.say.tongue === 'ko' ? names.join(', ') : new Intl.ListFormat(namesOf(told)).format(names)

/**
 * When something comes, as people say it: "tomorrow at 9:00", "every day at 8:00 and 20:00", "jeden Montag um 18:30". One
 * thing may have several rules. Empty where there is no time.
 */
export function whenInWords(given: readonly (StoredRule | null | undefined)[], told: Told): string {
  const rules = given.filter((rule) => rule !== null && rule !== undefined)
  const moments = rules.filter(isOnce).map((rule) => instantIn(rule.at ?? (rule as WallTime), told.zone))
  const { daily, others } = inSeries(moments, told)
  const { weekly, rest } = inWeeks(others, told)
  const once = rest.map((at): Time => ({ day: dayInWords(at, told), hour: hourOf(at, told) }))
  const again = alikeButForDay([...daily, ...weekly, ...rules.filter((rule) => !isOnce(rule))]).map((alike): Time => {
    const [day, hour, next] = repeated(alike, told)
    return { day, hour, next, until: alike[0]!.until }
  })
  const each = byDay([...once, ...again]).map((day) => dayWithHours(day, told))
  return inList(each, told)
}

/** All of it in words, but for the day that a series ends with. */
interface Time {
  /** "tomorrow", "every day" */
  day: string
  hour?: string | undefined
  /** The day on which a series comes next, where its words don't tell it. */
  next?: string | undefined
  until?: string | null | undefined
}

interface DayWithHours extends Omit<Time, 'hour'> {
  hours: string[]
}

/** "The 1st and the 15th" are two rules and one thing to say. They come by their hour, then by their place in the month. */
function alikeButForDay(rules: readonly StoredRule[]): StoredRule[][] {
  const groups = new Map<string, StoredRule[]>()
  // "From tomorrow at eight, every 6 hours" comes at two only in the night after, and first comes tomorrow.
  const first = rules
    .flatMap(({ step }) => (readStep(step)?.count === 1 ? readStep(step)! : []))
    .toSorted((one, other) => (one.from < other.from ? -1 : 1))[0]
  const inOrder = rules
    .map((rule) => (readStep(rule.step)?.count === 1 ? { ...rule, step: first! } : rule))
    .toSorted((one, other) => minuteOf(one) - minuteOf(other) || placeOf(one) - placeOf(other))
  for (const rule of inOrder) {
    const { monthly_day: day, place, skips: _, ...same } = rule
    const key = JSON.stringify([Boolean(day), Boolean(place), same])
    groups.set(key, [...(groups.get(key) ?? []), rule])
  }
  return [...groups.values()]
}

/** What comes on the same day is told with it once. */
function byDay(times: readonly Time[]): DayWithHours[] {
  const days = new Map<string, DayWithHours>()
  for (const { hour, ...time } of times) {
    if (!time.day) continue
    const key = time.day + (time.until ?? '')
    const known = days.get(key) ?? { ...time, hours: [] }
    days.set(key, { ...known, hours: [...known.hours, ...(hour ? [hour] : [])] })
  }
  return [...days.values()]
}

/** "Every Monday at 8:00 and 20:00 until 3 May (next on 2 March)" */
function dayWithHours({ day, hours, next, until }: DayWithHours, told: Told): string {
  const at = hours.length > 0 ? told.say('when.dayAt', { day, hours: inList(hours, told) }) : day
  const when = until ? told.say('when.until', { when: at, date: dateOf(until.slice(0, 10), told) }) : at
  return next ? `${when} (${told.say('when.next', { day: next })})` : when
}

/**
 * "Every day at 9:00 until 7 January": of a week of pills each is kept by itself, so that it can be moved alone, and nobody wants to read seven
 * times. What comes on fewer days, or was left out of them, is told one by one.
 */
function inSeries(moments: readonly number[], { now, zone }: Told): { daily: StoredRule[]; others: number[] } {
  const runs: { time: string; first: string; last: string; next: string; all: number[] }[] = []
  for (const at of moments.toSorted((one, other) => one - other)) {
    const there = partsIn(at, zone)
    const [time, last, next] = [hourText(there), dayText(there), dayText(addDays(there, 1))]
    const run = runs.find((one) => one.time === time && one.next === last)
    if (run) Object.assign(run, { last, next, all: [...run.all, at] })
    else runs.push({ time, first: last, last, next, all: [at] })
  }
  const long = runs.filter(({ all }) => all.length >= leastDays)
  // Of two hours a day, that of this morning may be over.
  const isFromNow = long.every(({ all }) => all[0]! < now + DAY_MS)
  const isAlike = isFromNow || long.every(({ first }) => first === long[0]!.first)
  const told = isAlike ? long : []
  return {
    daily: told.map(({ time, first, last }) => ({
      ...{ kind: 'weekly', time, until: `${last} 23:59` },
      ...(!isFromNow && { step: { count: 1, of: 'day', from: first } }),
    })),
    others: runs.flatMap((run) => (told.includes(run) ? [] : run.all)).sort((one, other) => one - other),
  }
}
const leastDays = 3

/** "Every Monday and Wednesday at 19:00 until 20 January" is kept in the same way, each time by itself. */
function inWeeks(moments: readonly number[], { now, zone }: Told): { weekly: StoredRule[]; rest: number[] } {
  const runs: { time: string; day: number; all: number[] }[] = []
  for (const at of moments) {
    const there = partsIn(at, zone)
    const [time, day] = [hourText(there), weekdayOf(there)]
    const isNext = (one: (typeof runs)[number]) =>
      dayText(addDays(partsIn(one.all.at(-1)!, zone), 7)) === dayText(there)
    const run = runs.find((one) => one.time === time && one.day === day && isNext(one))
    if (run) run.all.push(at)
    else runs.push({ time, day, all: [at] })
  }
  const long = runs.filter(({ all }) => all.length >= leastDays && all[0]! < now + 7 * DAY_MS)
  const last = Math.max(...long.map(({ all }) => all.at(-1)!))
  const isAlike = long.every(({ time, all }) => time === long[0]!.time && all.at(-1)! > last - 7 * DAY_MS)
  if (long.length === 0 || !isAlike) return { weekly: [], rest: [...moments] }
  const days = long.map(({ day }) => day).sort()
  return {
    weekly: [{ kind: 'weekly', time: long[0]!.time, days, until: `${dayText(partsIn(last, zone))} 23:59` }],
    rest: moments.filter((at) => !long.some(({ all }) => all.includes(at))),
  }
}

/** "Every Thursday at 18:30 (not on 11 November)": said where that was ordered, and not in each list. */
export function withDaysLeftOut(when: string, skips: readonly string[], told: Told): string {
  const runs: Record<'first' | 'last', string>[] = []
  for (const day of skips) {
    const run = runs.at(-1)
    if (run && dayText(addDays(dayOf(run.last)!, 1)) === day) run.last = day
    else runs.push({ first: day, last: day })
  }
  const form = new Intl.DateTimeFormat(namesOf(told), { day: 'numeric', month: 'long', timeZone: 'UTC' })
  const days = runs.map(({ first, last }) => form.formatRange(Date.parse(first), Date.parse(last)))
  return days.length > 0 ? told.say('when.except', { when, days: inList(days, told) }) : when
}

/** "yesterday at 17:00", "on Friday at 9:00", "on 3 May 2027 at 9:00" */
export const momentInWords = (at: number, told: Told): string =>
  told.say('when.dayAt', { day: dayInWords(at, told), hours: hourOf(at, told) })

/** "tomorrow", "on Friday", "on 3 May 2027" */
export function dayInWords(at: number, told: Told): string {
  const { now, zone, say, isDated } = told
  const [day, today] = [partsIn(at, zone), partsIn(now, zone)]
  const apart = [-1, 0, 1].find((days) => dayText(addDays(today, days)) === dayText(day))
  const name = namesOf(told)
  // "Tomorrow", read at half past midnight, may be the day that has just begun.
  const isOpen = apart === 1 && partsIn(now, zone).h < 4
  if (apart !== undefined && !isOpen && !isDated)
    return new Intl.RelativeTimeFormat(name, { numeric: 'auto' }).format(apart, 'day')
  const inForm = (form: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(name, { ...form, timeZone: zone }).format(at)
  // Of a day that is over, "on Tuesday" would be read as the coming one.
  const isNear = utcOf(day) > utcOf(today) && utcOf(day) - utcOf(today) < 7 * 86_400_000
  if (isNear && !isDated) return say('when.onWeekday', { day: inForm({ weekday: 'long' }) })
  // In Chinese it stands behind the date, where no hour is read after it.
  const hasWeekday = isDated && say.tongue !== 'zh'
  const isFar = day.y !== today.y && Math.abs(utcOf(day) - utcOf(today)) > halfAYear
  return say('when.onDate', {
    date: inForm({
      ...(hasWeekday && { weekday: 'long' }),
      day: 'numeric',
      month: 'long',
      ...(isFar && { year: 'numeric' }),
    }),
  })
}

function dateOf(day: string, told: Told): string {
  const isOfThisYear = day.startsWith(String(partsIn(told.now, told.zone).y))
  const year = isOfThisYear ? undefined : 'numeric'
  const form = new Intl.DateTimeFormat(namesOf(told), { day: 'numeric', month: 'long', year, timeZone: 'UTC' })
  return form.format(Date.parse(day))
}

const halfAYear = 182 * 86_400_000
const utcOf = ({ y, mo, d }: Day) => Date.UTC(y, mo - 1, d)

const hourForm = { hour: 'numeric', minute: '2-digit' } as const

function hourOf(at: number, told: Told): string {
  return withHalfOfDay(new Intl.DateTimeFormat(namesOf(told), { ...hourForm, timeZone: told.zone }).format(at))
}

/** What the clock on the wall shows, whatever the day. */
function clockTime(text: string | null | undefined, told: Told): string {
  const { h, m } = parseHhmm(text || '09:00')
  return hourOf(Date.UTC(2024, 0, 1, h, m), { ...told, zone: 'UTC' })
}

function minuteOf({ time }: StoredRule): number {
  const { h, m } = parseHhmm(time || '00:00')
  return h * 60 + m
}

/** Within its month. The last of its weekdays comes behind the fourth. */
const placeOf = ({ monthly_day: day, place }: StoredRule) => Number(day) || (place === -1 ? 5 : (place ?? 0))

/** Rules that differ in nothing but their day of the month: "on the 1st and 15th", "every first and third Tuesday". */
function repeated(rules: readonly StoredRule[], told: Told): [days: string, time?: string, next?: string] {
  const { say } = told
  const rule = rules[0]!
  const list = (names: readonly string[]) => inList(names, told)
  const { kind, every_minutes: minutes, between, monthly_day: day, time } = rule
  if (kind === 'startup') return [say('when.atStart')]
  if (kind === 'idle') return [say('when.quiet', { span: lasting(rule.after_minutes ?? 0, told) })]
  if (minutes) {
    const every =
      Number(minutes) === 60 ? say('when.hourly') : say('when.each', { span: lasting(Number(minutes), told) })
    const [from, to] = (between ?? []).map((time) => time && clockTime(time, told))
    if (from && to) return [say('when.between', { every, from, to })]
    const next = rule.start ? nextFire(rule, told.now, told.zone) : null
    return [every, undefined, next ? momentInWords(next, told) : '']
  }
  const at = clockTime(time, told)
  const step = readStep(rule.step)
  if (step?.count === 1) {
    // "Every Monday from June" is told with its first day, until that is there.
    const isAhead = step.from > dayText(partsIn(told.now, told.zone))
    const each = rules.map((one) => ({ ...one, step: null }))
    return [repeated(each, told)[0], at, isAhead ? nextDay(rule, told) : '']
  }
  if (step) return [everyFew(rule, step, told), at, step.count === 12 ? '' : nextDay(rule, told)]
  if (day) {
    const each = rules.map(({ monthly_day }) => Number(monthly_day))
    if (each.every((one) => one === 31)) return [say('when.lastDay'), at]
    const days = list(each.map((day) => say('when.dayOfMonth', { day })))
    return [say('when.monthly', { count: each.length, days }), at]
  }
  if (!time) return ['']
  const days = parseDays(rule.days)
  if (rule.place) {
    const places = rules.map(({ place }) => say(`when.place.${numbered.find((one) => one === place) ?? 'last'}`))
    return [say('when.placed', { which: list(places), day: weekdayNames(days, told) }), at]
  }
  if (days.length === 7) return [say('when.everyDay'), at]
  if (days.join() === '1,2,3,4,5') return [say('when.workdays'), at]
  return [say('when.weekly', { days: weekdayNames(days, told) }), at]
}

const numbered = [1, 2, 3, 4] as const

function weekdayNames(days: readonly number[], told: Told): string {
  const name = new Intl.DateTimeFormat(namesOf(told), { weekday: 'long', timeZone: 'UTC' })
  // The first of January 2024 was a Monday.
  return inList(
    days.map((one) => name.format(Date.UTC(2024, 0, one))),
    told,
  )
}

/** "Every 2 weeks on Tuesday", "every 3 days", "every year on 5 May" */
function everyFew({ days, monthly_day: day }: StoredRule, { count, of: unit, from }: Step, told: Told): string {
  const { say } = told
  const stepped = (count: number, of: string) => say('when.stepped', { span: amountOf(count, of, told), unit: of })
  if (unit === 'month' && count % 12 === 0) {
    const years = count === 12 ? say('when.yearly') : stepped(count / 12, 'year')
    const date = new Intl.DateTimeFormat(namesOf(told), { day: 'numeric', month: 'long', timeZone: 'UTC' })
    return `${years} ${say('when.onDate', { date: date.format(Date.parse(from)) })}`
  }
  const every = stepped(count, unit)
  if (unit === 'day') return every
  return unit === 'week'
    ? say('when.steppedOnWeekday', { every, days: weekdayNames(parseDays(days), told) })
    : say('when.steppedOnDay', { every, day: Number(day) })
}

/** Nobody can tell which Tuesday it is. */
function nextDay(rule: StoredRule, told: Told): string {
  const at = nextFire(rule, told.now, told.zone)
  return at ? dayInWords(at, told) : ''
}

function lasting(minutes: number, told: Told): string {
  const isHours = minutes >= 60 && minutes % 60 === 0
  return isHours ? amountOf(minutes / 60, 'hour', told) : amountOf(minutes, 'minute', told)
}

const amountOf = (count: number, unit: string, told: Told) =>
  new Intl.NumberFormat(namesOf(told), { style: 'unit', unit, unitDisplay: 'long' }).format(count)
