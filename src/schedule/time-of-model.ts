import type { Chat } from '#core/records'
import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { findMeant } from '#memory/find-record'
import { exceptedDates } from '#rules/asks/asked-hours'
import { eventIn } from '#rules/asks/event-asks'
import {
  argumentsFor,
  isHour,
  isJustLater,
  isRelative,
  nearestTime,
  reminderIn,
  timeIn,
  timesIn,
  toWake,
  wholeTime,
} from '#rules/asks/reminder-asks'
import { latestTongue } from '#rules/language/languages'
import { amountsIn } from '#rules/records/amounts'
import { textOf } from '#rules/text'
import { addDays, dayText, hourText, partsIn, weekdayOf } from '#rules/time/calendar'
import { withHoursInFigures } from '#rules/time/hours-in-words'
import { isSameOnDial, type SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce, nextFire, parseDays, type RuleArguments, rulesFromArgs } from '#rules/time/schedule'
import { from, until } from '#rules/time/time-reader'
import { isInPart, parts } from '#rules/time/time-words'
import { beforeTold, besideEvent, besideLast, isOfUnknownDay } from '#schedule/before-event'
import { cameJustNow, inAWhile, justSet, spokenOf } from '#schedule/correct-last-reminder'
import { withoutLastDay } from '#schedule/last-day-said'
import { partSaid } from '#schedule/one-day-of-series'
import { type Reminder, reminderNamed } from '#schedule/reminders-here'
import { nameOf, remindersCalled, titled, waiting } from '#schedule/which-reminder'
import { saying, sayingOf, sayingOnly } from '#wishes/patterns'
import { folded, is, type Piece, said as words } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * A small model often writes a time that is nearly the one that was said. It is put right here, before anything else is made of it: each step is
 * given what the one before has left.
 */
export function withTimeMeant(found: Found, clause: string, chat?: Chat): Found {
  // "Tomorrow, same time" has neither an hour nor a thing, and all steps below look at both.
  const { time } = found
  const named = withLastHour(
    time
      ? { ...found, time: withPlainEnds(withLength(onDaysSaid(asCopied(inFigures(time, chat), clause), clause))) }
      : found,
    chat,
  )
  // "At 8 and at 20": only the first hour was written.
  const whole = withAllHours(named, clause)
  // "Dentist at 3, remind me 20 minutes before": what the message tells of the dentist goes before what is planned.
  const ahead = beforeTold(whole, clause, chat)
  // "Two days before" is reckoned from the one that was just set, and "an hour before the dentist" from the one of that name.
  return ahead === whole ? besideEvent(besideLast(whole, chat), clause, chat) : ahead
}

/** "5h moins le quart", copied out of "à 5h moins le quart", would be in five hours. */
function asCopied(written: string, clause: string): string {
  const said = timesIn(clause).map(({ start, end }) => clause.slice(start, end))
  return said.find((one) => one.toLowerCase().endsWith(` ${written.trim().toLowerCase()}`)) ?? written
}

/**
 * "Von Montag bis Freitag um 7" is each weekday for good, whatever row of days or last day a model writes, and with "nächste Woche" beside it these
 * are five days. What else the message says of days, a model has read.
 */
function onDaysSaid(written: string, clause: string): string {
  const times = timesIn(clause)
  const dayOf = ({ said }: SpokenTime) => (said.weekdays?.length === 1 ? said.weekdays[0]! : 0)
  const at = times.findIndex((one, place) => {
    const next = times[place + 1]
    const between = next && dayOf(one) && !one.said.clock ? clause.slice(one.end, next.start).trim() : ''
    return between !== '' && dayOf(next!) > dayOf(one) && until.test(folded(between))
  })
  const [hour, ...hours] = written.match(/\d{1,2}:\d\d(?: ?[ap]m)?/giu) ?? []
  if (at < 0 || !hour || hours.length > 0) return written
  const [first, last] = [dayOf(times[at]!), dayOf(times[at + 1]!)]
  const others = times.filter((_, place) => place !== at && place !== at + 1)
  const isNext = times[at]!.said.isNextWeek === true || others.some(({ said }) => said.plusDays === 7)
  const isOther = ({ said }: SpokenTime) => !isHour({ said } as SpokenTime) && said.plusDays !== 7
  const days = timesIn(written).flatMap(({ said }) => said.weekdays ?? (said.every === 'day' ? [first, last] : []))
  const isOfThem = days.length > 1 && days.every((day) => day >= first && day <= last)
  if (others.some(isOther) || !isOfThem) return written
  const stretch = `${weekdayNames[first - 1]} to ${weekdayNames[last - 1]} ${hour}`
  if (isNext) return `next week ${stretch}`
  if (!thisWeek.test(clause)) return stretch
  const today = partsIn(Date.now(), userZone())
  return `${stretch} until ${dayText(addDays(today, (last - weekdayOf(today) + 7) % 7))}`
}
const weekdayNames = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday']
const thisWeek = saying('thisWeek')

/** "Every Tuesday 17:30, 6 times" is over after six weeks, and would else go on for good. */
function withLength(written: string): string {
  const [said = '', count = ''] = countBehind.exec(written) ?? []
  const rest = written.slice(0, written.length - said.length)
  const { every, weekdays = [], clock, moreClocks } = timesIn(rest).find(({ said }) => said.every)?.said ?? {}
  const isOnceEach = clock && !moreClocks && weekdays.length < 2
  return said && every && isOnceEach ? `${rest} for ${count} ${every}s` : written
}
const countBehind = /[,;]?\s+(\d{1,2}) ?(?:x|times|mal|veces|fois|volte|vezes)$/iu

/**
 * "Jeden Montag 19:00 vom 12. April bis 31. Mai": of what comes again and again, the first day and the last are written as in any language. Else it would
 * begin today, and never end.
 */
function withPlainEnds(given: string): string {
  // "Except 20 December to 2 January" has days that are left out.
  if (exceptedDates(given, Date.now(), userZone())) return given
  const written = withBothMonths(given)
  const times = timesIn(written)
  const behind = ({ end }: SpokenTime) => folded(written.slice(end).trim().split(/\s+/)[0]!)
  const begins = ({ said }: SpokenTime) => said.date !== undefined || said.from?.date !== undefined
  const at = times.findIndex((one, at) => begins(one) && isDay(times[at + 1]) && until.test(behind(one)))
  if (at < 0) return written
  // "14. bis 18. Dezember 7:00" are five days.
  const [hour] = /\d{1,2}:\d\d/.exec(written) ?? []
  if (!times.some(({ said }) => said.every))
    return hour && times.length === 2 ? withPlainEnds(`every day ${hour} ${written.replace(hour, '').trim()}`) : written
  const [first, last] = [times[at]!, times[at + 1]!]
  const dayOf = ({ said: { date }, ...one }: SpokenTime) =>
    textOf(ruleArgumentsOf({ ...one, said: { date: date! } }, Date.now(), userZone())?.at).slice(0, 10)
  const end = `until ${dayOf(last)}${written.slice(last.end)}`
  if (first.said.from) return `${written.slice(0, first.end)} ${end}`
  // "Every day 9:00, 12 June" is read as one time.
  const before = isDay(first) ? written.slice(0, first.start) : written.slice(0, first.end).replace(dateBehind, '')
  const words = before.trimEnd().split(' ')
  const head = from.test(folded(words.at(-1)!)) ? words.slice(0, -1) : words
  // It may have begun already.
  const start = dayOf(first) <= dayOf(last) ? `from ${dayOf(first)}` : ''
  return [...head, start, end].filter(Boolean).join(' ')
}
const dateBehind = /[\s,]+(?:\d{1,2}\S*\s+(?:de\s+)?\p{L}+|\p{L}+\s+\d{1,2}\S*)$/u

const isDay = (one?: SpokenTime) => one?.said.date !== undefined && !one.said.every

/** "From 12 to 16 April", "vom 12. bis 16. April": the month is said once. "At 8 until 16 April" begins on no 8 April. */
function withBothMonths(written: string): string {
  const last = timesIn(written).findLast(isDay)
  const before = written.slice(0, last?.start ?? 0)
  const [first = '', day = '', link = ''] = firstOfTwo.exec(before) ?? []
  const month = last ? written.slice(last.start, last.end) : ''
  if (!until.test(folded(link)) || Number(day) >= (last?.said.date?.d ?? 0) || !/^\d{1,2}(?!\d)/.test(month))
    return written
  return `${before.slice(0, -first.length)}${month.replace(/^\d+/, day)} ${link} ${written.slice(last!.start)}`
}
const firstOfTwo =
  /(?<![\d:.,/-]|(?<!\p{L})(?:at|um|a las|alle|às?|om) )(\d{1,2})(?:st|nd|rd|th|\.|º)?\s*(\p{L}+|[-–—])\s*$/u

/** Whoever says "half 7" in Dutch gets up an hour before the English, and a model may well copy it. */
const inFigures = (text: string, { messages }: Pick<Chat, 'messages'> = { messages: [] }): string =>
  withHoursInFigures(text, latestTongue(messages))

/** The same for one that is there and comes at another time. */
export function newTimeMeant(given: Found, heard: string, chat?: Chat): string {
  const [written = '', clause] = [given.time, heard].map((text = '') => inFigures(text, chat)) as [string, string]
  const found: Found = written
    ? { ...given, time: onEachOfDays(withDayRead(written, clause), given, clause, chat) }
    : given
  const { way = '', what = '', time = '' } = found
  // "Later" names no time, and a model makes one up.
  if (way.startsWith('move') && isJustLater(time || clause) && cameJustNow()) return inAWhile
  // Of pills at 8 and at 20, the hour tells which of them stay: it is taken as it stands.
  if (isOneOfSeveral(what, time)) return time
  // "8:30?" moves each of a series, where "today 8:30" would move one. Then it is seen whether the morning was meant.
  return movedAsWritten(timeForSeries(found, clause, chat), written === given.time ? clause : written)
}

/**
 * "Sundays at 8", "la domenica alle 20", for which a model writes "Sunday 20:00": that is said of all that come then, and not of the next one. So is
 * "Thursday half past", right after "every Tuesday and Thursday at 5".
 */
function onEachOfDays(written: string, { what = '' }: Found, clause: string, chat?: Chat): string {
  const { every, weekdays, clock } = wholeTime(written)?.said ?? {}
  if (!weekdays || !clock || every) return written
  const told = timesIn(clause).find(({ said }) => String(said.weekdays) === String(weekdays))
  const days = parseDays(justSet(chat)?.rule?.days)
  // "This Thursday at 6", "Thursday the 17th", "Thursday at 6 this week"
  const isOfOne = ({ said }: SpokenTime) => Boolean(said.date ?? said.isThis ?? said.isNextWeek) || said.isNext === true
  const isThisTime = thisTime.test(clause) || timesIn(clause).some(isOfOne)
  const isOneOfFew = !isThisTime && days.length > 1 && days.length <= few && weekdays.every((day) => days.includes(day))
  const [meant] = remindersCalled(nameOf(what)).map(({ id }) => reminderNamed(id))
  // "Facciamo il lunedì alle 10", of what comes once, is the next one.
  const isSeries = isOnce((meant ?? spokenOf(chat))?.rule) === false
  const isEach = told && (told.said.every === 'week' || (isSeries && beforeEachDay.test(clause.slice(told.start))))
  return isEach || isOneOfFew ? `every ${written}` : written
}
/** Of five or seven, "Friday at 5" may as well be this Friday. */
const few = 3
const thisTime = new RegExp(`(?<!\\p{L})(?:${sayingOf('justOnce', 'thisWeek')})(?!\\p{L})`, 'iu')
const beforeEachDay = new RegExp(`^(?:${sayingOf('beforeEachDay')})\\s`, 'iu')

/** "Tomorrow, same time" is the hour and the thing of the one that was spoken of, where a model has made a thing of these words. */
function withLastHour<Given extends Found>(found: Given, chat?: Chat): Given {
  const { time = '', what = '' } = found
  if (!sameTimeAlone.test(what)) return found
  const last = spokenOf(chat)
  const then = last ? timeOf(last) : Number.POSITIVE_INFINITY
  const { text } = last ?? {}
  // Then the user is asked of what.
  if (!text || !Number.isFinite(then)) return { ...found, what: '' }
  const hour = hourText(partsIn(then, userZone()))
  return { ...found, what: text, time: timeIn(time)?.said.clock ? time : `${time} ${hour}` }
}
const sameTimeAlone = sayingOnly('sameTime')

/** What is done or told has no next time any more, and was to come all the same. */
export const timeOf = ({ nextTs, rule, tz = userZone() }: Reminder): number =>
  nextTs ?? nextFire(rule, 0, tz) ?? Number.POSITIVE_INFINITY

/**
 * "Tablets every day at 8 and at 20": a small model writes the first hour alone, and nobody would take those of the evening. "Morning drops" are for
 * one of them.
 */
function withAllHours<Given extends Found>(found: Given, clause: string): Given {
  const { every, clock, moreClocks } = wholeTime(found.time ?? '')?.said ?? {}
  const [told, ...others] = timesIn(clause).filter(({ said }) => said.clock)
  const isCut = every && clock && !moreClocks && told?.said.every && told.said.moreClocks && others.length === 0
  const isOne = [told?.said.clock, ...(told?.said.moreClocks ?? [])].some((one) => isSameOnDial(one, clock))
  const isOfPart = timesIn(found.what ?? '').some(({ said }) => said.part !== undefined)
  return isCut && isOne && !isOfPart ? { ...found, time: clause.slice(told.start, told.end) } : found
}

/** "He needs no evening pill any more", moved to "every day 8:00": it comes then already, and that is no evening. */
function isOneOfSeveral(what: string, time = ''): boolean {
  const clock = wholeTime(time)?.said.clock
  const hours = remindersCalled(nameOf(what)).map(({ id }) => reminderNamed(id)?.rule?.time)
  return clock !== undefined && hours.length > 1 && hours.includes(hourText(clock))
}

/** "Hmm, 7 is dinner. 8:30?", right after "every weekday at 7", is said of all that come. */
function timeForSeries({ what = '', time = '' }: Found, clause: string, chat?: Chat): string {
  const last = justSet(chat)
  const isOfRun = ({ extra, localId }: Reminder) => extra?.set === last?.extra?.set && localId !== last?.localId
  // "Every day until Sunday" is one for each of them.
  const isSeries = last && (isOnce(last.rule) === false || (last.extra?.set !== undefined && waiting().some(isOfRun)))
  const isIt = isSeries && findMeant([titled(last)], nameOf(what)).length > 0
  // Its hour may stand in another clause.
  return isIt ? withoutDayMadeUp(time, chat?.messages.findLast(({ role }) => role === 'user')?.content ?? clause) : time
}

/** "They need me at 9:10 instead" names no day, and a model that orders a reminder for it writes "today 9:10". */
export function withoutDayMadeUp(time: string, clause: string): string {
  const { said } = wholeTime(time) ?? {}
  const isOfToday = said?.plusDays === 0 && said.clock !== undefined
  const heard = timesIn(clause)
  const [hour = ''] = /\d{1,2}:\d\d$/.exec(time) ?? []
  return isOfToday && hour && heard.length > 0 && heard.every(isHour) ? hour : time
}

/**
 * "Tomorrow 6:00", to which a model moves a reminder, with an hour that nobody takes for the evening. Where the message says "six"
 * alone, the former hour tells which one is meant.
 */
export function movedAsWritten(written: string, clause: string): string {
  const time = wholeTime(written)
  const { clock } = time?.said ?? {}
  if (!time || !clock || clock.isExact || !/\d:\d\d/.test(written)) return written
  const heard = timesIn(clause).map(({ said }) => said)
  const same = heard.find((said) => isSameOnDial(said.clock, clock))
  const { part } = same ?? heard.find((said) => !said.clock) ?? {}
  const isHeard = same !== undefined || (clock.mi === 0 && amountsIn(clause).some(({ value }) => value === clock.h))
  // "In the morning instead, so 8 o'clock" has the part of the day before its hour.
  const apart = partSaid(clause)?.said
  // "I'll drop it off early tomorrow, tell me at six", of what came in the evening
  const isEarly = clock.h < 12 && earlyInDay.test(clause)
  const isOfPart = isEarly || (apart?.part !== undefined && !apart.clock && isInPart(apart.part, clock.h))
  if (isHeard && part === undefined && !same?.clock?.isExact && !isOfPart) return written
  const meant = (!isOfPart && same?.clock) || { ...clock, isExact: isOfPart || part === undefined }
  const said = { clock: meant, ...(part !== undefined && { part }) }
  const { at } = ruleArgumentsOf({ ...time, said }, Date.now(), userZone()) ?? {}
  // "07:30" is in the morning wherever it is read, and "10:30" may be at night: after eight in the evening that would be nearer.
  const asRead = textOf(at)
    .slice(11)
    .replace(/^1[01]:\d\d$/, '$& am')
  return written.replace(/\d?\d:\d\d/, (hour) => asRead || hour)
}

const earlyInDay = saying('earlyInDay')

/** "Am 1.", "el 5 a las 9", "dia 5": in a column for the time that is no hour. */
const dayAlone =
  /^(?:am|le|el(?: d[ií]a)?|il(?: giorno)?|(?:no )?dia) (\d{1,2})\.?(?=$|,? (?:um|à|a las?|alle|às|as|at|\d{1,2}(?:[:.]\d\d|h))(?!\p{L}))/iu

/**
 * "3/7 9:00" and "03/07/2027 9:00": in that column it is a day. Only an American's begins with the month, and of a whole date in English a model may
 * have written either.
 */
const withDayRead = (written: string, clause: string): string =>
  written.trim().replace(slashedDay, (said, one: string, other: string, year?: string) => {
    const isOpen = Number(one) <= 12 && Number(other) <= 12
    if (isOpen && year && navigator.languages[0]?.startsWith('en')) return said
    const isMonthFirst = Number(other) > 12 || (isOpen && localeOf(clause) === 'en-US')
    const [day, month] = isMonthFirst ? [other, one] : [one, other]
    return year ? `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}` : `le ${day}/${month}`
  })
const slashedDay = /^(\d{1,2})\/(\d{1,2})(?:\/(\d{4}))?(?=$|[\s,])/

/**
 * With its hour in figures, or with none. What is copied in the words of the message means what that says, and "Monday to Friday 7:00" may be the days of
 * one week, or of each.
 */
export function isWrittenExactly(time: string): boolean {
  const times = timesIn(time)
  const days = wholeTime(time)?.said.weekdays ?? times.flatMap(({ said }) => said.weekdays ?? [])
  if (days.length > 1) return false
  return time === '' || /\d:\d\d/.test(time) || (times.length > 0 && times.every(({ said }) => !said.clock))
}

const saysHour = (clause: string, hour: number): boolean => timesIn(clause).some(({ said }) => said.clock?.h === hour)

/** As a model writes it. What no rule can hold is left out here, and told to the user. */
export function argumentsOf(written: string, thing: string, clause: string, now: number): RuleArguments | null {
  // Of "every Tuesday 17:30 until 6 January 2028", the year would be an hour. When it ends is read with the order.
  const time = withDayRead(withoutLastDay(written) ?? written, clause)
    .trim()
    // "2026-12-13T09:00:00"
    .replace(/(\d{4}-\d\d-\d\d)T(?=\d)/, '$1 ')
    .replace(/( \d\d:\d\d):\d\d$/, '$1')
    .replace(dayAlone, 'the $1th')
    // "18 h" is the hour of "à 18 h", and two hours of "dans 2 h".
    .replace(/^(\d{1,2})\s?h$/i, (span, hour) => (saysHour(clause, Number(hour)) ? `${hour}:00` : span))
  const event = eventIn(time)
  if (event) return event.args
  // "6:00" may only repeat what was said: without a day, the message itself tells which six is meant.
  if (/^\d{1,2}[:.]\d{2}$/.test(time)) return { at: time }
  // "Two days before the trip" is no "in two days": it takes the day of the trip, and is asked for without one.
  if (isOfUnknownDay(time)) return null
  if (isRelative(time)) return reminderIn(`${time} ${thing}`, now, userZone())?.args ?? null
  const reckon = (one: SpokenTime) => argumentsFor(asWritten(one, time, thing, clause), thing, now, userZone())
  const each = time.split(/\s*[,;]\s*/).map(wholeTime)
  // "Monday 9:00, Wednesday 10:00"
  if (each.length > 1 && each.every((one) => one?.said.clock && !isHour(one) && !one.said.every))
    return { at: each.flatMap((one) => reckon(one!)?.at ?? []) }
  // "Monday, Wednesday 9:00"
  const listed = wholeTime(time) ?? wholeTime(time.replace(/\s*[,;]\s*/g, ' and '))
  const nearest = listed ? { time: listed, left: '' } : nearestTime(time)
  // Of a date that nobody could read the hour alone would be today.
  const isDateLeft = nearest && (/\d/.test(nearest.left) || (isHour(nearest.time) && /\p{L}{4}/u.test(nearest.left)))
  // "Every 3 hours from today 16:30" has its hour already.
  const { every, everyMinutes, clock: begins } = nearest?.time.said ?? {}
  if (!nearest || (isDateLeft && !every && !(everyMinutes && begins))) return time ? { at: time } : null
  const args = reckon(nearest.time)
  const { clock } = nearest.time.said
  // "Today 4:00", written at ten for "om 4 uur": in a language that is read by its model alone, too, that is this afternoon.
  const isPast = args
    ? args.at && !rulesFromArgs(args).every((rule) => nextFire(rule, now, userZone()))
    : clock && new RegExp(`(?<![\\d:.])0?${clock.h}(?!\\d)`).test(clause)
  return (isPast && argumentsFor(nearest.time, thing, now, userZone())) || args
}

/**
 * "Tomorrow 6:40" is in the morning, unless the message has the same hour for the evening. "Tomorrow at 6" only repeats what
 * was said.
 */
function asWritten(time: SpokenTime, text: string, thing: string, clause: string): SpokenTime {
  const { clock, part, moreClocks = [] } = time.said
  if (!clock || part !== undefined) return time
  // "8:00 and 20:00" is morning and evening, whatever "morgens und abends um 8 und 20 Uhr" has before them.
  const all = timesIn(clause)
  const same = all.filter(({ said }) => isSameOnDial(said.clock, clock))
  // "Drops at 9 tonight and 9 tomorrow morning" has each hour on its own day.
  const isOfDay = ({ said }: SpokenTime) => said.plusDays === time.said.plusDays
  const ofDay = all.find((one) => isOfDay(one) && one.said.plusDays && !one.said.clock && one.said.part !== undefined)
  const at = all.indexOf((same.find(isOfDay) ?? ofDay ?? same[0])!)
  const heard = all[at]?.said
  // Nor is the eight of "morning and evening at 8" only that of the evening.
  const isBoth = at > 0 && all[at - 1]!.said.part !== undefined && isAnd(clause.slice(all[at - 1]!.end, all[at]!.start))
  if (isBoth || [...moreClocks, ...(heard?.moreClocks ?? [])].some(({ h }) => h > 12))
    return { ...time, said: { ...time.said, clock: { ...clock, isExact: true } } }
  // "Halb vier" is 15:30, and many a small model writes 16:30.
  const earlier = { ...clock, h: (clock.h + 23) % 24, isExact: true }
  const isHalf = ({ said, start, end }: SpokenTime) =>
    /(?<!\p{L})halb\s/iu.test(clause.slice(start, end)) && isSameOnDial(said.clock, earlier)
  if (!heard && all.some(isHalf)) return { ...time, said: { ...time.said, clock: earlier } }
  const exact = { ...time, said: { ...time.said, clock: { ...clock, isExact: true } } }
  if (clock.h < earliest && (heard?.part ?? 0) >= parts.evening && isReckoned(exact, all[at]!, thing)) return exact
  if (heard && isOfThing(thing, clause, all[at]!)) return exact
  if (clock.h <= 12 && (heard?.part !== undefined || heard?.clock?.isNamed))
    return { ...time, said: { ...time.said, clock: heard.clock ?? clock, part: heard.part } }
  if (/\d:\d\d/.test(text)) return { ...time, said: { ...time.said, clock: { ...clock, isExact: true } } }
  return ordersAlarm(clause, thing)
    ? { ...time, said: toWake(time, Date.now(), userZone(), sleepsNow.test(clause)) }
    : time
}

/** "Book a table for tonight, at 11": the evening is that of the table. */
function isOfThing(thing: string, clause: string, { start, end }: SpokenTime): boolean {
  const heard = clause.slice(start, end).toLowerCase()
  const isHeard = (one: SpokenTime) =>
    !one.said.clock && heard.startsWith(thing.slice(one.start, one.end).toLowerCase())
  return endsWithPurpose.test(clause.slice(0, start)) && timesIn(thing).some(isHeard)
}
const endsWithPurpose = new RegExp(`(?<!\\p{L})(?:${sayingOf('forThen')})\\s+$`, 'iu')

/** "Lying down for a bit, wake me at four": that is this afternoon. */
export const sleepsNow = saying('sleepsNow')

/** Until then it is still the night before. */
const earliest = 5

/**
 * "Tonight at 2", for which a model has written the date of tomorrow, or "tomorrow 2:00": that is the coming night, and not the one after it. "Friday night
 * at 1" is on Saturday, whatever day was written.
 */
function isReckoned(exact: SpokenTime, heard: SpokenTime, thing: string): boolean {
  const [now, zone] = [Date.now(), userZone()]
  const [written, said] = [exact, heard].map((time) => argumentsFor(time, thing, now, zone)?.at)
  const { date, weekdays, plusDays } = heard.said
  const isOfDay = date !== undefined || weekdays !== undefined || plusDays !== undefined
  const isAhead =
    typeof written === 'string' && rulesFromArgs({ at: written }).every((rule) => nextFire(rule, now, zone))
  return isAhead && (!isOfDay || written === said)
}

const isAnd = (between: string) =>
  words(between).pieces.every((piece) => is(piece, 'and', 'little')) && /\S/.test(between)

/**
 * Nobody is woken in the evening. "Set an alarm", and not "the alarm clock wants buying": there the word belongs to what is to be
 * done, together with the one beside it.
 */
export function ordersAlarm(clause: string, thing: string): boolean {
  const own = new Set(words(thing).pieces.flatMap(({ text }) => folded(text).split(' ')))
  const { pieces } = words(clause)
  const telling = pieces.filter((piece) => !is(piece, 'end') && (!is(piece, 'little') || is(piece, 'alarm')))
  const isOwn = (piece: Piece | undefined) =>
    piece !== undefined && !is(piece, 'alarm', 'time') && own.has(folded(piece.text).split(' ')[0]!)
  // "My alarm is broken" orders none.
  const isTold = (piece: Piece) => is(pieces[pieces.indexOf(piece) + 1], 'tells')
  const isOfThing = (at: number) => isOwn(telling[at - 1]) || isOwn(telling[at + 1]) || isTold(telling[at]!)
  return telling.some((piece, at) => is(piece, 'alarm') && (/\s/.test(piece.text) || !isOfThing(at)))
}
