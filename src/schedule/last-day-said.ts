import { userZone } from '#core/zone'
import { isHour, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { numberWords } from '#rules/records/amounts'
import { textOf } from '#rules/text'
import {
  addDays,
  clockText,
  type Day,
  dayOf,
  dayText,
  instantIn,
  partsIn,
  wallTimeOf,
  weekdayOf,
} from '#rules/time/calendar'
import { monthAheadIn } from '#rules/time/periods'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { lastFire, nextFire, type RuleArguments, rulesFromArgs, type StoredRule } from '#rules/time/schedule'
import { from } from '#rules/time/time-reader'
import { dayOfList } from '#schedule/day-asked-for'
import { saying, sayingOf } from '#wishes/patterns'
import { folded, is, said } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/**
 * "Every day at 8 for a week", "um 8 und 20 Uhr bis Freitag", "aujourd'hui et demain": each of a few times is kept by itself, and can be
 * moved alone. Of more, the rule has an end. Null where none was said.
 */
export function untilLastDay(
  given: RuleArguments,
  message: string,
  thing: string,
  now: number,
): { times: RuleArguments; rest: string } | null {
  const end = endIn(message, now)
  // "To order food for 7 days"
  if (!end || thing.toLowerCase().includes(end.said.trim().toLowerCase())) return null
  const zone = userZone()
  const today = dayText(partsIn(now, zone))
  const rules = rulesFromArgs(given)
  const first = [given.at].flat().map(textOf).toSorted()[0] ?? ''
  // "Monday and Wednesday 19:00 until 20 January", as the time alone: who names an end a week ahead means each of them.
  const isLong = first !== '' && 'day' in end && first.slice(0, aDate) <= dayText(addDays(end.day, -7))
  const isEach = isLong && isTimeAlone(message.replace(end.said, ' '))
  const series = rules.map((rule): StoredRule | null => {
    if (rule.kind !== 'once') return rule
    // Of "today and tomorrow", many a small model gives only the hours of today.
    const isHalf = end.isOfBoth && dayText(rule.at) === today
    const days = isEach ? { days: [weekdayOf(rule.at)] } : {}
    return isHalf || isEach
      ? { kind: 'weekly', time: clockText(instantIn(rule.at, zone), zone).slice(11), ...days }
      : null
  })
  if (series.includes(null)) return null
  const over = 'span' in end ? endOfSpan(series, end.span, now) : overAt(end)
  // "Wednesday", said on one, may be that of next week.
  const at = series.flatMap((rule) => timesBefore(rule, now, over)).filter((one) => end.isOfBoth || one >= first)
  if (at.length === 0) return null
  const last = () => Math.max(...series.map((rule) => lastFire(rule, now, over - 1, zone) ?? 0))
  const rest = message.replace(end.said, ' ').replace(season, '')
  if (at.length <= most) return { times: { at: at.toSorted() }, rest }
  const [time, ...hours] = new Set(series.map((rule) => rule?.time))
  if (isEach && (!time || hours.length > 0)) return null
  const whole = isEach
    ? { time: time!, days: rules.flatMap((rule) => (rule.kind === 'once' ? weekdayOf(rule.at) : [])) }
    : given
  const times = { ...whole, until: clockText(last(), zone) }
  return { times, rest }
}
const most = 14
/** "Every winter night til the end of February": the end says when that is over. */
const season = /(?<!\p{L})(?:winter|summer|spring|autumn|fall|sommer|frühlings|herbst)\s?(?=\p{L})/giu
/** “2027-01-10” */
const aDate = 10
const isTimeAlone = (text: string) =>
  said(text).pieces.every((piece) => is(piece, 'time', 'and', 'little', 'end', 'onto'))

/** "Every day at 9", of "every day at 9 for a week", and null where none is said beside its time: "… to order food for 7 days". */
export function withoutLastDay(text: string): string | null {
  const end = endIn(text, Date.now())
  if (!end) return null
  const at = text.indexOf(end.said)
  const [before, after] = [text.slice(0, at).trimEnd(), text.slice(at + end.said.length).trimStart()]
  const isBeside = timesIn(before).at(-1)?.end === before.length || timesIn(after)[0]?.start === 0
  return isBeside ? `${before} ${after}`.trim() : null
}

/** Without "ten weeks", of "…, ten weeks" and "6 jours à partir de ce midi": a model has reckoned when that is over. "Every 2 days" stays. */
export const withoutLength = (text: string): string =>
  text
    .replace(season, '')
    .replace(lengthBehind, '')
    .replace(length, (said, count: string) => (numberWords.has(count.toLowerCase()) || Number(count) > 0 ? ' ' : said))

/** "Until Saturday", said of what comes already, and what else is said of its time. */
export function lastDayOf(text: string): { day: Day; rest: string } | null {
  const end = endIn(text, Date.now())
  return end && 'day' in end ? { day: end.day, rest: text.replace(end.said, ' ').trim() } : null
}

/** "No more drops after tomorrow": until then they come as ever. */
export function untilAfter(text: string): string {
  for (const { 0: lead, index } of text.matchAll(afterThen)) {
    const from = index + lead.length
    // "The day after tomorrow" is one day.
    if (timesIn(text).some(({ start, end }) => start < from && end > from)) continue
    const end = dayBehind(text, lead, index, Date.now())
    // "After tomorrow's appointment", "after work on Friday"
    const isOfThing =
      end && (/^['’]s(?!\p{L})/u.test(text.slice(index + end.said.length)) || !wholeTime(end.said.slice(lead.length)))
    if (end && 'day' in end && !isOfThing) return `until ${dayText(end.day)}`
  }
  return ''
}

/** "Skip it till Monday", "not today and tomorrow": the day on which it comes again, and what else is said. */
export function backOn(text: string): { day: Day; from: number; when: string; rest: string } | null {
  const end = endIn(text, Date.now()) ?? monthIn(text)
  if (!end || !('day' in end)) return null
  const day = end.isOfBoth ? addDays(end.day, 1) : end.day
  const rest = text.replace(end.said, ' ').trim()
  const first = firstDayIn(rest)
  const when = `${first ? `from ${dayText(partsIn(first, userZone()))} ` : ''}until ${dayText(day)}`
  return { day, from: first ?? Date.now(), when, rest }
}

/** "School's off from Saturday til the 4th": until then it comes as ever. */
function firstDayIn(text: string): number | null {
  const before = ({ start }: SpokenTime) => folded(text.slice(0, start).trim().split(/\s+/).at(-1)!)
  const first = timesIn(text).find((time) => from.test(before(time)))
  const day = first ? dayOfList(text.slice(first.start, first.end)) : null
  return day && day.from > Date.now() ? day.from : null
}

/** "Off until January": it comes again on the first of it. */
function monthIn(text: string): End | null {
  const today = partsIn(Date.now(), userZone())
  for (const { 0: lead, index } of text.matchAll(untilThen)) {
    const [name = ''] = /^\p{L}+/u.exec(text.slice(index + lead.length)) ?? []
    const day = name && dayOf(monthAheadIn(name, today)?.from ?? '')
    if (day && dayText(day) > dayText(today)) return { day, said: lead + name }
  }
  return null
}

/** Nothing comes from then on. */
function overAt({ day, at = '' }: { day: Day; at?: string }): number {
  const last = wallTimeOf(at)
  return last ? instantIn(last, userZone()) + 1 : instantIn({ ...addDays(day, 1), h: 0, mi: 0 }, userZone())
}

/** Three days of pills are three, also where the hour of today is over. */
function endOfSpan(series: readonly (StoredRule | null)[], { days, months }: Span, now: number): number {
  const zone = userZone()
  const first = partsIn(Math.min(...series.flatMap((rule) => nextFire(rule, now, zone) ?? [])), zone)
  return instantIn({ ...first, ...addDays({ ...first, mo: first.mo + months }, days) }, zone)
}

function timesBefore(rule: StoredRule | null, now: number, over: number): string[] {
  const zone = userZone()
  const found: string[] = []
  for (let next = nextFire(rule, now, zone); next && next < over; next = nextFire(rule, next, zone))
    if (found.push(clockText(next, zone)) > most) break
  return found
}

type Span = Record<'days' | 'months', number>
/** `at` is the moment of its last day after which nothing comes, where an hour was named. */
type End = { said: string; isOfBoth?: true } & ({ day: Day; at?: string } | { span: Span })

/** “For ten days”, of “Take one each morning, for ten days.” */
function _lengthSaid(text: string): string {
  const end = endIn(text, Date.now())
  return end && 'span' in end ? end.said.trim() : ''
}

/**
 * The last day that a message names for what comes again and again, and the words that do. "I've had this cough for 3 days, …" and "…, we forgot
 * it for two weeks" tell of something else, and "…, bis morgen!" takes leave.
 */
function endIn(message: string, now: number): End | null {
  for (const part of message.split(pause)) {
    const end = lastDayIn(part, now)
    const rest = end && part.replace(end.said, ' ').replace(only, ' ')
    if (end && (timesIn(rest!).length > 0 || isToldAsOrder(rest!) || saysNothing(rest!))) return end
  }
  return null
}
/** The full stops of "bis 22.7." and "bis 22. Juli" are part of the day. */
const pause =
  /(?:[,;!?]|(?<!\d\.\d{1,2}|\d(?=\.\s(?:jan|jän|feb|m[aä]r|apr|ma[ij]|jun|jul|aug|sep|o[kc]t|nov|de[csz])))\.)+(?:\s+|$)/i
const only = saying('only', 'giu')
const saysNothing = (text: string) => said(text).pieces.every((piece) => is(piece, 'and', 'little', 'please', 'end'))

function lastDayIn(message: string, now: number): End | null {
  const today = partsIn(now, userZone())
  const [both] = todayAndTomorrow.exec(message) ?? []
  if (both) return { day: addDays(today, 1), said: both, isOfBoth: true }
  const { 0: span = '', groups = {} } = forDays.exec(message) ?? {}
  const { count = groups.many ?? '', unit = groups.units ?? '' } = groups
  const many = numberWords.get(count.toLowerCase()) ?? Number(count)
  const [days, months] = /^m/i.test(unit) ? [0, many] : [many * (/^[ws]/i.test(unit) ? 7 : 1), 0]
  if (span && many > 0) return { span: { days, months }, said: span }
  // "Every 4 hours from 8 to 20 until Friday" has two of them. That of "Montag bis Freitag" tells on which days it comes.
  for (const { 0: lead, index } of message.matchAll(untilThen)) {
    const isSpanOfWeek =
      endsInWeekday(message.slice(0, index).trimEnd()) && !isDate.test(message.slice(index + lead.length))
    const end = isSpanOfWeek ? null : dayBehind(message, lead, index, now)
    if (end) return end
  }
  return null
}

/** "From Friday until 2027-01-01" ends then. */
const isDate = /^\d{4}-\d{2}-\d{2}/

function endsInWeekday(text: string): boolean {
  const last = timesIn(text).at(-1)
  return last?.end === text.length && last.said.weekdays !== undefined && !last.said.clock
}

function dayBehind(message: string, lead: string, index: number, now: number): End | null {
  // "Hasta el 22/7" needs its article to be a day.
  const rest = message.slice(index)
  const time = hourOfToday(message.slice(0, index), lead, rest) ?? timesIn(rest)[0]
  // "Every day until Friday at 8" comes at eight, and "every day at 8 until Friday at 18:00" has its hour already.
  const isWhole = time && (!time.said.clock || (!isHour(time) && timesIn(message.slice(0, index)).some(hasHour)))
  const isNear = isWhole && time.start < lead.length + nearest
  const last = isNear ? dayOfList(rest.slice(0, time.end)) : null
  if (!last || (isBye(lead, message) && time!.said.plusDays === 1)) return null
  const at = time!.said.clock ? textOf(ruleArgumentsOf(time!, now, userZone())?.at) : ''
  return { day: partsIn(last.from, userZone()), ...(at && { at }), said: rest.slice(0, time!.end) }
}

/** "Every 2 hours til 8 tonight" is over then. "Every 2 hours until 6 pm" comes so each day. */
function hourOfToday(before: string, lead: string, rest: string): SpokenTime | null {
  const [each, ...others] = timesIn(before)
  if (!each?.said.everyMinutes || others.length > 0 || /\d/.test(before.slice(each.end))) return null
  const words =
    rest
      .slice(lead.length)
      .match(/^\S+(?: \S+){0,2}/)?.[0]
      .split(' ') ?? []
  const times = words.map((_, at) => wholeTime(words.slice(0, words.length - at).join(' ')))
  const found = times.find((time) => time?.said.clock && time.said.part !== undefined && isHour(time))
  return found ? { said: { ...found.said, plusDays: 0 }, start: lead.length, end: lead.length + found.end } : null
}
const hasHour = ({ said: { clock, everyMinutes } }: SpokenTime) => clock !== undefined || everyMinutes !== undefined
const isBye = (lead: string, part: string) => /^[^\p{L}]*$/u.test(part.slice(0, part.indexOf(lead)))
/** "Until this Friday" */
const nearest = 6

const todayAndTomorrow = saying('todayAndTomorrow')
const units =
  'days?|tage?n?|d[ií]as?|jours?|giorn[io]|weeks?|wochen?|semanas?|semaines?|settiman[ae]|months?|monate?n?|mois|m[eê]s(?:es|[ei])?'
const lengthBehind = new RegExp(`[,;(]\\s*[\\p{L}\\d]+ (?:${units})[\\s).!]*$`, 'iu')
const length = new RegExp(
  `(?<!\\p{L}|(?:every|each|alle|jede|cada|tou(?:s|tes) les|ogni) )([\\p{L}\\d]+) (?:${units})(?!\\p{L})`,
  'giu',
)
const forDays = new RegExp(
  `(?<!\\p{L})(?:(?:for|für|durante|pendant|pour|per|por) (?:(?:the next|die nächsten|los próximos|les|i prossimi|os próximos) )?(?<count>[\\p{L}\\d]+) (?<unit>${units})|(?<many>[\\p{L}\\d]+) (?<units>${units}) lang)(?!\\p{L})`,
  'iu',
)
const afterThen = new RegExp(`(?<!\\p{L})(?:${sayingOf('afterThen')})\\s`, 'giu')
const untilThen = new RegExp(`(?<!\\p{L})(?:${sayingOf('untilThen')})\\s`, 'giu')
