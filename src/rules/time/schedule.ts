import { cut, safely, textOf } from '#rules/text'
import {
  addDays,
  clockText,
  type Day,
  dayOf,
  daysInMonth,
  dayText,
  instantIn,
  partsIn,
  type WallTime,
  wallText,
  weekdayOf,
} from '#rules/time/calendar'
import { isOnStep, readStep, type Step, startOf } from '#rules/time/every-other'

/** When something fires, in the wall-clock time of a zone that is kept beside the rule. */
export type ScheduleRule =
  | { kind: 'once'; at: WallTime }
  /** Monday is 1; ascending. */
  | ({ kind: 'weekly'; time: string; days: number[]; step?: Step; place?: number } & Skipping)
  | ({ kind: 'monthly'; monthly_day: number; time: string; step?: Step } & Skipping)
  /**
   * `between` is a window of each day. One that ends before it starts runs on into the next day. Without one it is counted from `start`, or from
   * midnight.
   */
  | ({ kind: 'interval'; every_minutes: number; between: [string, string] | null; start?: string } & Skipping)

interface Skipping {
  /** The days on which it doesn't come, as "2026-12-28". */
  skips?: string[]
  /** Its last time, as "2026-12-28 08:00". */
  until?: string
}

/** A rule as it was stored, perhaps long ago: its fields tell what it is when its kind does not. */
export interface StoredRule extends Partial<WallTime> {
  kind?: string
  at?: WallTime | null
  time?: string | null
  days?: number[] | string | null
  monthly_day?: number | null
  every_minutes?: number | null
  between?: readonly [string, string] | null
  start?: string | null
  step?: Step | null
  /** Only the first of these weekdays in each month, or the second; -1 is the last. */
  place?: number | null
  skips?: string[] | null
  until?: string | null
  /** Of what comes at no hour: "startup" when the app opens, "idle" when the user has been quiet for so long. */
  after_minutes?: number | null
  at_most_every_minutes?: number | null
}

/** What a model read out of the user's words, unchecked. */
export type RuleArguments = Partial<
  Record<
    | 'every_minutes'
    | 'between'
    | 'start'
    | 'monthly_day'
    | 'time'
    | 'days'
    | 'step'
    | 'place'
    | 'at'
    | 'on'
    | 'after_minutes'
    | 'skips'
    | 'until',
    unknown
  >
>

const MINUTE_MS = 60_000
const EVERY_DAY = [1, 2, 3, 4, 5, 6, 7]
const USUAL_TIME = '09:00'

export function parseHhmm(text: unknown): { h: number; m: number } {
  const [, h, m] = /^(\d{1,2})[:.](\d{2})$/.exec(textOf(text).trim()) ?? []
  if (!h || Number(h) > 23 || Number(m) > 59) throw new Error(`'${textOf(text)}' is not a time of day (HH:MM)`)
  return { h: Number(h), m: Number(m) }
}

/** Weekday numbers out of a list or a text such as "1, 3 and 5". Nothing at all means every day. */
export function parseDays(value: unknown): number[] {
  const numbers = (Array.isArray(value) ? value : (textOf(value).match(/\d+/g) ?? [])).map(Number)
  const days = EVERY_DAY.filter((day) => numbers.includes(day))
  if (days.length) return days
  if (String(value ?? '').trim()) throw new Error('days are numbers 1-7, where 1 is Monday')
  return [...EVERY_DAY]
}

/** The number of a weekday's short English name: 1 for "Mon". */
export function _isoDay(name: string): number {
  return ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'].indexOf(name) + 1
}

export { partsIn as _tzParts } from '#rules/time/calendar'

/** The first time that the rule fires after `now`, or null when it never does again. Throws on a malformed rule. */
export function nextFire(rule: StoredRule | null | undefined, now: number, zone: string): number | null {
  if (!rule || typeof rule !== 'object') return null
  for (const moment of formOf(rule)?.moments(rule, now, zone) ?? []) {
    if (moment <= now) continue
    if (rule.until && clockText(moment, zone) > rule.until) return null
    if (!rule.skips?.includes(dayText(partsIn(moment, zone)))) return moment
    // On with the next day: what comes every five minutes would be looked at hundreds of times.
    const next = addDays(partsIn(moment, zone), 1)
    return nextFire(rule, instantIn({ ...next, h: 0, mi: 0 }, zone) - 1, zone)
  }
  return null
}

const spans = [1, 24, 8 * 24, 40 * 24, Number.POSITIVE_INFINITY].map((hours) => hours * 60 * MINUTE_MS)

/** The latest time from `since` to `now` at which the rule has fired: after a time without service, only that one counts. */
export function lastFire(rule: StoredRule | null | undefined, since: number, now: number, zone: string): number | null {
  // Backwards in growing steps, since every five minutes of a year would be many.
  for (const span of spans) {
    const start = Math.max(since - 1, now - span)
    let latest: number | null = null
    for (let at = nextFire(rule, start, zone); at !== null && at <= now; at = nextFire(rule, at, zone)) latest = at
    if (latest !== null || start < since) return latest
  }
  return null
}

/** Whether nothing comes after its first time. */
export function isOnce(rule: StoredRule | null | undefined): boolean {
  const form = rule && formOf(rule)
  return form ? form.kind === 'once' : !rule?.kind
}

/** A series that has come for the last time is from then on what came once: it is closed as such. */
export function ruleAfter(rule: StoredRule | null, firedAt: number, zone: string): StoredRule | null {
  if (!rule?.until || isOnce(rule) || nextFire(rule, firedAt, zone)) return rule
  return { kind: 'once', at: partsIn(firedAt, zone) }
}

const formOf = (rule: StoredRule) => forms.find(({ kind, field }) => rule.kind === kind || isGiven(rule[field]))

interface RuleForm {
  kind: ScheduleRule['kind']
  field: 'at' | 'every_minutes' | 'monthly_day' | 'time'
  /** In order, from the day or month of `now` on; it may begin with some that have passed. */
  moments(rule: StoredRule, now: number, zone: string): Iterable<number>
}

const forms: readonly RuleForm[] = [
  { kind: 'once', field: 'at', moments: (rule, _, zone) => [instantIn(rule.at ?? (rule as WallTime), zone)] },
  { kind: 'interval', field: 'every_minutes', moments: intervalMoments },
  { kind: 'monthly', field: 'monthly_day', moments: monthlyMoments },
  { kind: 'weekly', field: 'time', moments: weeklyMoments },
]

function* intervalMoments(rule: StoredRule, now: number, zone: string): Generator<number> {
  const step = Math.max(5, Number(rule.every_minutes) || 5) * MINUTE_MS
  const [from, to] = (rule.between ?? [rule.start || '00:00']).map(parseHhmm)
  const start = { h: from!.h, mi: from!.m }
  const end = to ? { h: to.h, mi: to.m } : { ...start, h: start.h + 24 }
  const overnight = start.h * 60 + start.mi > end.h * 60 + end.mi ? 1 : 0
  const today = partsIn(now, zone)
  // Yesterday's window may still be open.
  for (let days = -1; days <= 7; days += 1) {
    const opens = instantIn({ ...addDays(today, days), ...start }, zone)
    const closes = instantIn({ ...addDays(today, days + overnight), ...end }, zone)
    const next = opens + step * Math.max(0, Math.floor((now - opens) / step) + 1)
    if (next <= closes) yield next
  }
}

function* monthlyMoments(rule: StoredRule, now: number, zone: string): Generator<number> {
  const day = Math.min(31, Math.max(1, Number(rule.monthly_day) || 1))
  const { h, m: mi } = parseHhmm(rule.time || USUAL_TIME)
  const step = readStep(rule.step)
  const { y, mo } = startOf(step, partsIn(now, zone))
  for (let month = mo; month <= mo + 13 * (step?.count ?? 1); month += 1) {
    const date = addDays({ y, mo: month, d: Math.min(day, daysInMonth(y, month)) }, 0)
    if (isOnStep(step, date)) yield instantIn({ ...date, h, mi }, zone)
  }
}

function* weeklyMoments(rule: StoredRule, now: number, zone: string): Generator<number> {
  const { h, m: mi } = parseHhmm(rule.time || USUAL_TIME)
  const weekdays = parseDays(rule.days)
  const step = readStep(rule.step)
  const today = startOf(step, partsIn(now, zone))
  const place = placeIn(rule.place)
  // A month may begin right after its first Monday was due.
  for (let days = 0; days <= (place ? 70 : 7 * ((step?.count ?? 0) + 1)); days += 1) {
    const day = addDays(today, days)
    if (weekdays.includes(weekdayOf(day)) && isOnStep(step, day) && (!place || isPlaced(day, place)))
      yield instantIn({ ...day, h, mi }, zone)
  }
}

/** Null for anything else. */
const placeIn = (value: unknown) => [1, 2, 3, 4, -1].find((place) => place === Number(value)) ?? null

export const isPlaced = ({ y, mo, d }: Day, place: number): boolean =>
  place > 0 ? Math.ceil(d / 7) === place : d > daysInMonth(y, mo) - 7

/** Models fill fields that they have no use for with an empty text. */
function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null && value !== ''
}

/** Everything is checked here: a rule that is stored can fire. */
export function ruleFromArgs(args: RuleArguments | null | undefined): ScheduleRule {
  const rule = endlessRule(args)
  if (rule.kind === 'once') return rule
  const skips = Array.isArray(args?.skips) ? args.skips.filter((day) => dayOf(textOf(day))) : []
  const until = textOf(args?.until)
  return { ...rule, ...(skips.length > 0 && { skips }), ...(until && momentOf(until) && { until }) }
}

function endlessRule(args: RuleArguments | null | undefined): ScheduleRule {
  const { every_minutes, between, monthly_day, time, days, at } = args ?? {}
  const step = readStep(args?.step)
  if (isGiven(every_minutes)) {
    const minutes = Number(every_minutes)
    if (!(minutes >= shortest)) throw new Error(`every_minutes must be at least ${shortest}`)
    return {
      kind: 'interval',
      every_minutes: minutes,
      between: [between].flat().some(isGiven) ? windowOf(between) : null,
      ...(isGiven(args?.start) && { start: timeText(args!.start) }),
    }
  }
  if (isGiven(monthly_day)) {
    const day = Number(monthly_day)
    if (!(day >= 1 && day <= 31)) throw new Error('monthly_day is 1-31')
    if (!isGiven(time)) throw new Error('a monthly routine needs a time (HH:MM)')
    return { kind: 'monthly', monthly_day: day, time: timeText(time), ...(step && { step }) }
  }
  const place = placeIn(args?.place)
  if (isGiven(time))
    return {
      kind: 'weekly',
      time: timeText(time),
      days: parseDays(days),
      ...(step && { step }),
      ...(place && { place }),
    }
  if (isGiven(at)) return { kind: 'once', at: momentOf(at) }
  throw new Error(
    "say when: 'at' for once, 'time' (+ 'days') to repeat, 'monthly_day' + 'time', 'every_minutes' (+ 'between'), or on = startup | idle",
  )
}

/** In minutes. */
const shortest = 5

/** What is wanted more often than it can come, as often as it can. All else is given back as it is. */
export const slowed = (args: RuleArguments): RuleArguments =>
  Number(args.every_minutes || shortest) < shortest ? { ...args, every_minutes: shortest } : args

/** Several times of one thing are several rules: a list of hours, moments or days of the month stands for as many. */
export function rulesFromArgs(args: RuleArguments): ScheduleRule[] {
  const several = (['time', 'at', 'monthly_day', 'place'] as const).find((name) => Array.isArray(args[name]))
  if (!several) return [ruleFromArgs(args)]
  const all = args[several] as unknown[]
  const begins = several === 'time' && readStep(args.step)
  // "Every 3 hours from tomorrow at 8" comes at two only in the night after.
  const stepOf = (one: unknown) =>
    begins && begins.count === 1 && textOf(one) < textOf(all[0])
      ? { ...begins, from: dayAfter(begins.from) }
      : args.step
  return all.flatMap((one) => rulesFromArgs({ ...args, [several]: one, step: stepOf(one) }))
}

const dayAfter = (day: string): string => dayText(addDays(dayOf(day)!, 1))

function timeText(time: unknown): string {
  parseHhmm(time)
  return textOf(time)
}

function windowOf(between: unknown): [string, string] {
  const [start, end] = Array.isArray(between) ? between : [between]
  return [timeText(start), timeText(end)]
}

function momentOf(at: unknown): WallTime {
  const found = /^(\d{4})-(\d{2})-(\d{2})[ T](\d{2}):(\d{2})(?::(\d{2}))?$/.exec(textOf(at))
  if (!found) throw new Error("'at' must be 'YYYY-MM-DD HH:MM'")
  const [y, mo, d, h, mi, s] = found.slice(1).map(Number)
  return { y: y!, mo: mo!, d: d!, h: h!, mi: mi!, ...(s && { s }) }
}

/** One short line, such as "at 08:00 on days 1,3 (1=Mon)". */
export function describeRule(rule: StoredRule | null | undefined): string {
  if (rule?.kind === 'once' && rule.at) return `once at ${wallText(rule.at)}`
  if (rule?.until) return `${describeRule({ ...rule, until: null })}, until ${rule.until}`
  const step = readStep(rule?.step)
  if (step?.count === 1) return `${describeRule({ ...rule, step: null })}, from ${step.from}`
  if (step) return `${describeRule({ ...rule, step: null })}, each ${step.count} ${step.of}s from ${step.from}`
  if (rule?.kind === 'monthly') return `on day ${rule.monthly_day} of every month at ${rule.time}`
  if (rule?.kind === 'interval')
    return `every ${rule.every_minutes} min${rule.between ? `, ${rule.between[0]}-${rule.between[1]}` : ''}`
  if (rule?.place)
    return `${describeRule({ ...rule, place: null })}, ${rule.place > 0 ? `number ${rule.place}` : 'the last'} of each month`
  if (rule?.kind === 'weekly') return `at ${rule.time} on days ${rule.days ?? EVERY_DAY} (1=Mon)`
  return ''
}

/** As the relay lists it: also what comes at no hour, where it can tell when that is. */
export function describeTask(rule: StoredRule | null | undefined): string {
  return rule?.kind === 'startup' ? 'when the assistant starts' : describeRule(rule)
}

export interface QuietHours {
  start?: string
  end?: string
}

/** "22:00-07:00" as minutes of the day. */
export function validateQuietHours106(text: string): { start: number; end: number } | null {
  const [from, to, ...more] = text.trim().split('-')
  if (!from || !to || more.length > 0 || /\s/.test(text.trim())) return null
  const [start, end] = [from, to].map((time) =>
    safely(() => {
      const { h, m } = parseHhmm(time)
      return h * 60 + m
    }, null),
  )
  return typeof start === 'number' && typeof end === 'number' && start !== end ? { start, end } : null
}

/** A window that ends before it starts runs overnight; one that ends as it starts is the whole day. */
export function inQuietHours(now: number, hours: QuietHours | null | undefined, zone: string): boolean {
  if (!hours?.start || !hours.end) return false
  const [start, end] = [hours.start, hours.end].map(parseHhmm).map(({ h, m }) => h * 60 + m)
  const shown = partsIn(now, zone)
  const minute = shown.h * 60 + shown.mi
  return start! < end! ? start! <= minute && minute < end! : minute >= start! || minute < end!
}

const deliveries = ['voice', 'panel', 'silent'] as const

export interface TaskBudget {
  minutes: number
  rounds: number
  deliver: (typeof deliveries)[number]
}

/** The budget of a background task, with the usual values where none or bad ones are given. */
export function taskBudgetClamps(budget?: Record<string, unknown> | null): Record<string, unknown> & TaskBudget {
  const within = (value: unknown, usual: number, most: number) => Math.min(most, Math.max(1, Number(value) || usual))
  return {
    ...budget,
    minutes: within(budget?.minutes, 10, 720),
    rounds: within(budget?.rounds, 40, 400),
    deliver: deliveries.find((delivery) => delivery === budget?.deliver) ?? 'voice',
  }
}

export interface Routine {
  id?: string
  enabled?: unknown
  name?: string
  kind?: string
  rule?: StoredRule | null
  nextTs?: number | null
  text?: string
}

export interface RoutineRow {
  id: string | undefined
  on: boolean
  name: string
  kind: string
  description: string
  next: number | null
  text: string
}

/** A routine as lists show it. */
export function routineRow(given?: Routine | null): RoutineRow {
  const routine = given ?? {}
  return {
    id: routine.id,
    on: Boolean(routine.enabled),
    name: cut(textOf(routine.name), 80),
    kind: routine.kind || '',
    description: describeRule(routine.rule),
    next: routine.nextTs || null,
    text: cut(textOf(routine.text), 70),
  }
}
