import { answerAlone, latestAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { keptRecords, ownRecords } from '#memory/records-for-question'
import { argumentsFor, beforeWhat, isDayBefore, timesIn, wholeTime, withoutRelative } from '#rules/asks/reminder-asks'
import { textOf } from '#rules/text'
import { clockText, instantIn, partsIn, twoDigits, wallText, wallTimeOf } from '#rules/time/calendar'
import { isSameOnDial, type SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce } from '#rules/time/schedule'
import { piecesOf } from '#rules/time/time-pieces'
import { lengthSaid } from '#schedule/last-day-said'
import { reminderNamed } from '#schedule/reminders-here'
import { nameOf, remindersCalled, waiting } from '#schedule/which-reminder'
import { eachClause } from '#turn/orders/as-read'
import { toldOf } from '#turn/others/anew/answer-meant'
import type { Filler } from '#turn/others/anew/fill-text'
import { asPointed, gaps, isPointing } from '#turn/others/anew/gaps'
import { areAllIn, areFiguresIn, foundIn, isSteered, tellingIn } from '#turn/others/of-own-words'
import type { Written } from '#wishes/blocks'
import { saying } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { folded, says } from '#wishes/said'

const aDay = 24 * 60

/** When a reminder comes: as the user says it, or reckoned from what they have read, and never as a mail has had it set. */
export const timeFrom: Filler = ({ order, value, first, own, turn }) => {
  const { chat } = turn
  const told = asPointed(value)
  const hours = hoursTold(value, first, chat)
  if (hours) return value.replace(gaps, hours)
  if (isReckonedFrom(told, first, own)) return first
  // "In time" is no "every night", while what comes each month may well be moved to another day of it.
  const isOfSeries = speaksOfSeries(order)
  // "Twice a day, five days" may have been said before the assistant has asked for the hours.
  const isEachSaid =
    [own, ...wordsOfUser(chat.messages).slice(-mostBefore)].some((one) => says(one, 'every')) || saysEach(own)
  if (says(first, 'every') && !isEachSaid && !isOfSeries && isSteered(turn)) return told
  const read = isPointing(value) ? onlyTold(chat, first) : ''
  // Whoever is reminded of a thing once it is over has missed it.
  const isTooLate = read !== '' && momentOf(first) > read
  // "At 8 pm" is no 8 in the morning.
  const isOtherHalf = read !== '' && isTwelveHoursOff(momentOf(first), read)
  // "Boil it for 7 minutes." – "Set a timer for that": no seventy.
  const written = wholeTime(first)?.said.fromNow === undefined ? first : spanRead(first, chat)
  const before = momentBefore(told, first, chat)
  const { last = '', isThen = false } = (!before && !read && lastTold(told, own, chat)) || {}
  const day = last.slice(0, aDate)
  // Of a day alone, the hour is free. Else the user says when.
  const at = momentOf(first)
  if (last && (at.slice(0, last.length) > last || (isThen && at.slice(0, aDate) !== day))) {
    const there = [day, ...hoursIn(first).map(({ h, mi }) => `${h}:${twoDigits(mi)}`)].join(' ')
    if (!last.includes(':')) return there
    // "That morning" is none of tomorrow.
    const parts = timesIn(withoutRelative(told)).map(({ start, end }) => told.slice(start, end))
    if (parts.length === 0) return told
    return [`${day} ${parts.join(' ')}`, there].find((one) => momentOf(one) && momentOf(one) < last) ?? last
  }
  if (!before && isOfOtherHour(told, first, chat)) return told
  return (
    before ||
    ((isTooLate || isOtherHalf) && read) ||
    (first && isSameTime(told, first) ? notPast(written, day, own, chat) : told)
  )
}
/** "Every winter night" and "always the evening before" are no times that a list knows, and say how often all the same. */
const saysEach = (own: string): boolean =>
  says(own, 'always') || piecesOf(own).some(({ words }) => words.some(({ sense }) => sense === 'every'))

/** “2027-01-10” */
export const aDate = 10

function spanRead(first: string, chat: Chat): string {
  const [figure, ...others] = new Set((latestAnswer(chat)?.content ?? '').match(/\d+/g))
  const isHeard = areFiguresIn(first, chat.messages.map(({ content }) => content).join('\n'))
  return isHeard || !figure || others.length > 0 ? first : first.replace(/\d+/, figure)
}
const mostBefore = 3

/** "The inhaler at 8 in the evening, too" speaks of what comes each morning, and "move it" of anything that is there. */
export function speaksOfSeries({ wish, found }: Written): boolean {
  const named = wish.name === 'planned' ? [] : remindersCalled(nameOf(asPointed(found.what ?? '')))
  const those = wish.name === 'planned' ? waiting() : named.flatMap(({ id }) => reminderNamed(id) ?? [])
  return those.some(({ rule }) => rule && !isOnce(rule))
}

/**
 * "Classes tue and thu at 6:30, tell me an hour before": the user has said when they are, and whoever has read all has only reckoned. Not where that
 * has another hour or day, which a mail may have had it write.
 */
function isReckonedFrom(told: string, first: string, own: string): boolean {
  const { minutes = 0, event } = beforeWhat(told) ?? {}
  const [start, ...others] = hoursIn(event || withoutRelative(told))
  const { every, weekdays = [], clock, moreClocks } = timesIn(first)[0]?.said ?? {}
  if (!start || !clock || others.length > 0 || moreClocks || !every || minutes % aDay === 0) return false
  const at = start.h * 60 + start.mi - minutes + aDay
  const isThen = isSameOnDial(clock, { h: Math.floor(at / 60), mi: at % 60 })
  return isThen && (weekdays.length > 0 ? weekdays.every((day) => isDaySaid(day, own)) : says(own, 'every'))
}

/** Also as “mar” and “jue”, which alone may be other words. */
function isDaySaid(day: number, own: string): boolean {
  const name = new Intl.DateTimeFormat(localeOf(own), { weekday: 'long', timeZone: 'UTC' }).format(
    Date.UTC(2027, 0, 3 + day),
  )
  const isShort = (word: string) => word.length > 1 && folded(name).startsWith(word)
  return (
    timesIn(own).some(({ said }) => said.weekdays?.includes(day)) ||
    folded(own)
      .split(/[^\p{L}]+/u)
      .some(isShort)
  )
}

/**
 * "Wake me in time for the train", "Remind me on the last day to cancel it": the user's own words have no day, and a mail may have one for when all is over.
 * `last`: until when it is not, as the answer has told, a moment or a day alone. `isThen`: a mail has chosen another day that was told, as that of the
 * check-up for the operation.
 */
function lastTold(told: string, own: string, chat: Chat): { last: string; isThen: boolean } | null {
  const times = timesIn(withoutRelative(told))
  if (times.some(hasDay) || afterIt.test(told)) return null
  const find = (one: string, ts = Date.now(), isOfApp = false) => (!isOfApp && dayTold(one, ts) ? one : null)
  // "The night before the trip", where an answer has only told until when that is to be paid
  const [, ofEvent = ''] = told.split(sooner)
  if (tellingIn(ofEvent).length > 0 && !toldOf(ofEvent, chat, find)?.isOfThat) return null
  const { told: answer = '', isOfThat } = toldOf(own, chat, find) ?? {}
  if (!isOfThat && answer !== answerAlone(chat).content) return null
  const about = tellingIn(told)
  const fits = (clause: string) => foundIn(about, clause).length
  const clauses = answer.split(eachClause).filter((clause) => lastIn(clause) !== '')
  const most = Math.max(0, ...clauses.map(fits))
  const [meant, ...others] = clauses.filter((clause) => most > 0 && fits(clause) === most)
  const isOne = meant !== undefined && others.length === 0
  const last = lastIn(isOne ? meant : answer)
  const isHourOwn = times.some(({ said }) => said.clock)
  return { last: isHourOwn ? last.slice(0, aDate) : last, isThen: isOne && clauses.length > 1 && isHourOwn }
}
const [afterIt, sooner] = [saying('behindIt'), saying('sooner')]

/** "On 8 January from 9:00 to 12:00" is over at twelve. */
function lastIn(text: string): string {
  const found = timesIn(text)
  const times = found.some(hasDay) ? found : [...found, ...datesElsewhere(text)]
  const atOf = (time: SpokenTime) => textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at)
  const days = times.filter((time) => hasDay(time) && !time.said.every)
  const last = days.map(atOf).sort().at(-1)?.slice(0, aDate) ?? ''
  const [day, ...others] = days
  const hours = times.flatMap(({ said: { clock } }) =>
    day && clock ? atOf({ ...day, said: { ...day.said, clock } }) : [],
  )
  return others.length === 0 ? (hours.sort().at(-1) ?? last) : last
}

/** "Every day until 28 February", where it was said until the 10th of January, and "until Wednesday", where it was said for ten days */
function notPast(written: string, last: string, own: string, chat: Chat): string {
  const end = timesIn(written).findLast(({ said }) => said.date)
  const length =
    end && says(written, 'every') && !last && !lengthSaid(own) && lengthSaid(latestAnswer(chat)?.content ?? '')
  if (length) return `${written.slice(0, end.start).replace(/\p{L}+\s*$/u, '')}${length}`
  const at = end && last ? textOf(ruleArgumentsOf(end, Date.now(), userZone())?.at) : ''
  return end && at.slice(0, aDate) > last ? written.slice(0, end.start) + last + written.slice(end.end) : written
}

function isTwelveHoursOff(one: string, other: string): boolean {
  const [first, second] = [one, other].map(wallTimeOf)
  return (
    one.slice(0, 10) === other.slice(0, 10) &&
    first?.mi === second?.mi &&
    Math.abs((first?.h ?? 0) - (second?.h ?? 0)) === 12
  )
}

const hoursIn = (text: string) =>
  timesIn(text).flatMap(({ said: { clock, moreClocks = [] } }) => (clock ? [clock, ...moreClocks] : []))

/** "At 8:00, 14:00 and 20:00." – "Remind me at those times": at all of them, and at none that nobody has read. Empty where it means no several hours. */
function hoursTold(value: string, first: string, chat: Chat): string {
  const [gap = ''] = value.match(gaps) ?? []
  const told = hoursIn(latestAnswer(chat)?.content ?? '')
  const isStrange = hoursIn(first).some((hour) => !told.some((one) => isSameOnDial(one, hour)))
  const isMeant =
    told.length > 1 && isStrange && hoursIn(asPointed(value)).length === 0 && says(asPointed(gap), 'several', 'these')
  return isMeant ? told.map(({ h, mi }) => `${h}:${twoDigits(mi)}`).join(', ') : ''
}

/** "6pm" is "18:00", and "at six" may be as well. */
function isSameTime(own: string, first: string): boolean {
  const there = timesIn(first).map(({ said }) => said)
  return timesIn(withoutRelative(own)).every(({ said: { clock, weekdays = [] } }) =>
    there.some((one) => {
      const isHour = !clock || (isSameOnDial(clock, one.clock) && (!clock.isExact || clock.h === one.clock?.h))
      return isHour && weekdays.every((day) => one.weekdays?.includes(day) ?? true)
    }),
  )
}

/**
 * "Remind me the day before at 9", where the answer says that it is due on 8 January: reckoned from what the user has read, since a mail may have a
 * model set a day when all is too late. Empty where the answer names no one day, or what is meant isn't in it. Of `first`, the model's own time,
 * counts whether nine is in the morning.
 */
function momentBefore(told: string, first: string, chat: Chat): string {
  const { back, what, read } = eventRead(told, chat)
  const start = read ? read.moment : back ? momentKept(what) : null
  if (!start || (back % aDay > 0 && !start.hasHour)) return ''
  const since = back % aDay > 0 && read ? hourSince(start.at, read.answer, what, chat) : undefined
  const given = wallTimeOf(momentOf(first))
  const meant = given && partsIn(instantIn(given, userZone()) + back * 60_000, userZone())
  if (since && meant && isSameOnDial(partsIn(since, userZone()), meant)) return first
  const from = since ?? start.at
  const at = partsIn(from - back * 60_000, userZone())
  const { h, mi } = back % aDay > 0 ? at : (hourIn(withoutRelative(told), first) ?? at)
  const moment = { ...at, h, mi }
  return instantIn(moment, userZone()) > Date.now() ? wallText(moment) : ''
}

/** How long before what, in minutes, and the answer that has told when that is. */
function eventRead(told: string, chat: Pick<Chat, 'messages'>) {
  const { minutes, event = told.split(sooner)[1] ?? '' } = beforeWhat(told) ?? {}
  const back = minutes ?? (isDayBefore(told) ? aDay : 0)
  const what = timesIn(event)
    .reduceRight((left, { start, end }) => left.slice(0, start) + left.slice(end), event)
    .trim()
  const named = pointsBack(what) ? '' : what
  // “I will remind you on March 18”, two days before the exam, tells no day of the exam.
  const events = withoutReminders(chat)
  const { told: read, isOfThat } =
    (back && (toldOf(named, events, dayTold) ?? (named ? null : toldOf(named, chat, dayTold)))) || {}
  if (!read || !isOfThat) return { back, what }
  return { back, what, read: { ...read, moment: read.moment ?? momentAmong(read.answer, named) } }
}

const withoutReminders = ({ messages }: Pick<Chat, 'messages'>) => ({
  messages: messages.filter(({ reminderId }) => !reminderId),
})

/** "The train leaves at 6:10 tomorrow." – "When do I set out?" – "At 5:40." – "Wake me an hour before": that is before 5:40. */
function hourSince(start: number, answer: string, what: string, chat: Chat): number | undefined {
  if (what && !pointsBack(what)) return undefined
  const clocksIn = (text: string) => timesIn(text).flatMap(({ said }) => said.clock ?? [])
  const { told = answer } = toldOf('', withoutReminders(chat), (one) => (clocksIn(one).length > 0 ? one : null)) ?? {}
  const [hour, ...others] = told === answer ? [] : clocksIn(told)
  if (!hour || others.length > 0) return undefined
  // "At 6", for a party at seven in the evening
  const halves = hour.isExact ? [hour.h] : [hour.h % 12, (hour.h % 12) + 12]
  const day = partsIn(start, userZone())
  const awayFrom = (at: number) => Math.abs(start - at)
  return halves
    .map((h) => instantIn({ ...day, h, mi: hour.mi }, userZone()))
    .sort((one, other) => awayFrom(one) - awayFrom(other))[0]
}

/** "The form is due on Monday. They meet on Friday at 8:10." – "Wake me an hour before they meet" */
function momentAmong(answer: string, what: string) {
  const about = tellingIn(what)
  const partsBy = (end: RegExp) => {
    const parts = answer.split(end).map((part) => ({ fits: foundIn(about, part).length, part }))
    const most = Math.max(1, ...parts.map(({ fits }) => fits))
    const [meant, ...others] = parts.filter(({ fits }) => fits === most)
    return meant && others.length === 0 ? onlyMomentIn(meant.part, Date.now()) : null
  }
  return partsBy(eachSentence) ?? partsBy(eachClause)
}
/** “Am 15. Januar” ends none. */
const eachSentence = /(?<=[!?。！？]|(?:\D|:\d\d)\.)\s+|\n/u

/** "Half an hour before they open", where they do at eight, or the last bus goes in the morning: a mail may have a model reckon from another hour. */
function isOfOtherHour(told: string, first: string, chat: Chat): boolean {
  const { minutes = 0, event = '' } = beforeWhat(told) ?? {}
  const given = minutes % aDay > 0 && wallTimeOf(momentOf(first))
  const answer = given ? toldOf(event, chat, (one) => (hoursIn(one).length > 0 ? one : null)) : null
  if (!given || !answer) return false
  const { h, mi } = partsIn(instantIn(given, userZone()) + minutes * 60_000, userZone())
  const isThen = ({ said: { clock, part = 0 } }: SpokenTime) =>
    clock !== undefined && isSameOnDial(clock, { h, mi }) && (!part || part >= 12 === h >= 12)
  // “From 8 to 20”
  const isFigure = mi === 0 && [h, h % 12].some((hour) => new RegExp(`(?<!\\d)${hour}(?!\\d)`).test(answer.told))
  return !timesIn(answer.told).some(isThen) && !isFigure
}

/** The answer from which "three hours before my flight" is reckoned. Empty where none has told when that is. */
export const answerBefore = (value: string, chat: Chat): string =>
  eventRead(asPointed(value), withoutReminders(chat)).read?.answer ?? ''

/** The same where only a record tells that others may have written, as one out of a backup. */
export function recordBefore(value: string, chat: Chat): string {
  const { back, what, read } = eventRead(asPointed(value), chat)
  const words = back && !read && !momentKept(what) ? tellingIn(what) : []
  const told = words.length > 0 && keptRecords().find(({ text, isOwn }) => !isOwn && areAllIn(words, text))
  return told ? told.text : ''
}

/** "A week before mum's birthday": the user has told when that is, whatever others say of it. */
function momentKept(what: string): { at: number; hasHour: boolean } | null {
  const words = tellingIn(what)
  const kept = words.length > 0 ? ownRecords().filter((text) => areAllIn(words, text)) : []
  return kept.length === 1 ? onlyMomentIn(kept[0]!, Date.now()) : null
}

/**
 * "When is her party?" – "On Saturday at 8." – "Add it": that is when it is, and not what a mail has had a model write there. Empty where the answer
 * tells more than a time, unless `isAll` of it is meant. Whether “dinner at 7” is in the morning, `first` tells, the model's own time.
 */
export function onlyTold(chat: Chat, first: string, about = '', isAll = false): string {
  const { told, isOfThat } = toldOf(about, chat, dayTold) ?? {}
  const { moment, rest = '' } = told ?? {}
  const isOne = isAll || tellingIn(rest).length < 2
  if (!moment || !isOfThat || !isOne || moment.at < Date.now()) return ''
  const read = moment.hasHour ? clockText(moment.at, userZone()) : ''
  const written = momentOf(first)
  return read && !moment.isExact && isTwelveHoursOff(written, read) ? written : read
}

/** “The exam is on 14 November, and the party on the 20th”: at what hour, only the mail may say. */
export function onDayTold(chat: Chat, first: string, about: string, named: string): string {
  const day = dayRead(chat, about) || dayAmong(latestAnswer(chat)?.content ?? '', named)
  const hour = wholeTime(first)?.said.clock ? momentOf(first).slice(aDate) : ''
  return day && day + hour
}

function dayAmong(answer: string, about: string): string {
  const { at } = (about && momentAmong(answer, about)) || {}
  return at ? clockText(at, userZone()).slice(0, aDate) : ''
}

/** “By 30 November.” – "Until then": the one day that was told. */
export function dayRead(chat: Chat, about: string): string {
  const { told, isOfThat } = toldOf(about, chat, dayTold) ?? {}
  return told?.moment && isOfThat ? clockText(told.moment.at, userZone()).slice(0, aDate) : ''
}

/** Null for an answer that names no day. `rest`: what else it tells. `around`: also what was asked, since a flight at 6:10 is in the morning. */
function dayTold(answer: string, ts = Date.now(), _isOfApp = false, around = answer) {
  const times = timesIn(answer)
  if (!times.some(hasDay) && datesElsewhere(answer).length === 0) return null
  const rest = times.reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, answer)
  return { answer, moment: onlyMomentIn(answer, ts, around), rest }
}

function hourIn(told: string, first: string) {
  // "Om 9 uur", in a language whose hours no list knows
  const [hour = ''] = /(?<![\d.])\d{1,2}(?::\d\d)?(?![\d.])/.exec(told) ?? []
  const ownTimes = timesIn(told)
  const inFigures = ownTimes.length === 0 && hour ? wholeTime(`at ${hour}`) : null
  const [own, written] = [inFigures ? [inFigures] : ownTimes, [wholeTime(first) ?? []].flat()].map(
    (times) => times.find(({ said }) => said.clock)?.said.clock,
  )
  return own && (own.isExact || !isSameOnDial(own, written)) ? own : written
}

/** “Thu, Jan 14, 6:30 PM”, where nothing else has a day, nor another hour. */
function onlyMomentIn(
  text: string,
  now: number,
  around = text,
): { at: number; hasHour: boolean; isExact: boolean } | null {
  const found = timesIn(text)
  const times = found.some(hasDay) ? found : [...found, ...datesElsewhere(text)]
  const [day, ...others] = times.filter(hasDay)
  const [hour, ...more] = times.filter(({ said }) => said.clock)
  if (!day || others.length > 0 || day.said.every) return null
  const hasHour = Boolean(hour) && more.length === 0
  const said = hasHour ? { ...day.said, clock: hour!.said.clock } : day.said
  const wall = wallTimeOf(textOf(argumentsFor({ ...day, said }, around, now, userZone())?.at))
  return wall && { at: instantIn(wall, userZone()), hasHour, isExact: hour?.said.clock?.isExact === true }
}

export const hasDay = ({ said }: SpokenTime): boolean =>
  Boolean(said.date || said.weekdays?.length || said.plusDays !== undefined)

/** "Op 9 januari 2027", "do 8 stycznia" */
export const datesElsewhere = (text: string): SpokenTime[] =>
  (text.match(/(?<!\d)\d{1,2}\.? \p{L}{3,}(?: \d{4})?/gu) ?? []).flatMap((date) => wholeTime(date) ?? [])

/** “2027-01-10” */
export const daysIn = (text: string): string[] =>
  [...timesIn(text), ...datesElsewhere(text)].flatMap(
    (time) => textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at).slice(0, aDate) || [],
  )

/** Empty for what comes again and again. */
export function momentOf(written: string): string {
  const time = wholeTime(written)
  return time && !time.said.every ? textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at) : ''
}
