import { wordsOfUser } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { ordinalIn } from '#rules/asks/follow-ups'
import {
  beforeWhat,
  isDayBefore,
  timesIn,
  wholeTime,
  withoutDayBefore,
  withoutRelative,
} from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { textOf } from '#rules/text'
import {
  DAY_MS,
  dayOf,
  dayText,
  hourText,
  instantIn,
  partsIn,
  twoDigits,
  type WallTime,
  wallText,
  wallTimeOf,
  weekdayOf,
} from '#rules/time/calendar'
import { aheadElsewhere, isOnlyItsEnd, saysEachElsewhere } from '#rules/time/other-tongues'
import { hourOf, isSameOnDial, type SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce } from '#rules/time/schedule'
import { piecesOf } from '#rules/time/time-pieces'
import { parts, timeWords } from '#rules/time/time-words'
import { lastDayOf } from '#schedule/last-day-said'
import { reminderNamed } from '#schedule/reminders-here'
import { nameOf, remindersCalled, waiting } from '#schedule/which-reminder'
import { asPointed, gaps, hasGap, isPointing, isThat, isThen } from '#turn/others/anew/gaps'
import { answerRead, answersOf, readJustNow } from '#turn/others/anew/read-here'
import type { Filler, Gap } from '#turn/others/anew/values/fill-text'
import { eachPart, hasDay, spansIn, timesByDay, timesToldIn, withWholeTimes } from '#turn/others/anew/values/told-times'
import { toldOf } from '#turn/others/anew/which-line/answer-meant'
import { foundIn, isSteered, tellingIn } from '#turn/others/of-own-words'
import type { Written } from '#wishes/blocks'
import { saying } from '#wishes/patterns'
import { folded, says } from '#wishes/said'

/**
 * "An hour before my flight": whoever has read all knows when that is. A mail may have had it write another hour, so the reminder names everybody who had a say
 * (`withTellers`). What the user has said of the time themselves stays.
 */
export const timeFrom: Filler = (gap) => {
  const { order, value, first, own, turn } = gap
  const end = lastDayTold(value, first, turn.chat)
  if (end) return end
  const told = asPointed(value)
  // "In time" is no "every night", while what comes each month may well be moved to another day of it.
  const isNewSeries = says(first, 'every') && isSteered(turn) && !speaksOfSeries(order)
  const isEachSaid = () =>
    areDaysSaid(first, own) || [own, ...wordsOfUser(turn.chat.messages).slice(-mostBefore)].some(saysEach)
  return first && (!isNewSeries || isEachSaid()) ? asTold(withOwnTime(first, told), gap) : told
}

/** "Every morning at 8, until <then>": the last day is one that an answer has told. */
function lastDayTold(value: string, first: string, chat: Chat): string {
  const dated = (day: string) => value.replace(gaps, () => day)
  if (!hasGap(value) || !lastDayOf(dated(dayText(partsIn(Date.now(), userZone()))))) return ''
  const written = lastDayOf(first)
  const { told: days = [] } =
    toldOf('', chat, (answer, ts, isOfApp) => (!isOfApp && timesTold(answer, ts)?.days) || null) ?? {}
  const day = written && days.includes(dayText(written.day)) ? dayText(written.day) : days.length === 1 ? days[0] : ''
  return day ? dated(day) : ''
}

/**
 * "Three hours before my flight" and "on that day" are held against the answer that has told when that is: whoever leaves too late has missed it. Where a model has
 * written another time, it is reckoned anew.
 */
function asTold(written: string, gap: Gap): string {
  const [, day = ''] = /^every (\p{L}+day(?: .*)?)$/iu.exec(written) ?? []
  if (!day) return onceAsTold(written, gap)
  // "Every Monday an hour before" is so on the next one, too.
  const once = onceAsTold(day, gap)
  return once === day ? written : withTimeOf(once, written, areDaysSaid(written, gap.own))
}

/** "Every week", of a class on Wednesdays, is on no other day that the first order has. */
function withTimeOf(once: string, written: string, isDaySaid: boolean): string {
  const at = wallTimeOf(momentOf(once))
  const [clock] = timesIn(written).flatMap(({ said }) => said.clock ?? [])
  if (!at || !clock) return once
  const day = Intl.DateTimeFormat('en', { weekday: 'long', timeZone: 'UTC' }).format(instantIn(at, 'UTC'))
  return (isDaySaid ? written : written.replace(/\p{L}+day/iu, day.toLowerCase())).replace(/\d{1,2}:\d\d/, hourText(at))
}

function onceAsTold(written: string, gap: Gap): string {
  const { value, own, lines, turn } = gap
  // "And water the flowers at 5", after a letter: “<it>” says nothing of when that is, and the message itself points to no other day.
  // “한 시간 전” tells it itself.
  const isBare = isThat(value) && !isThen(asPointed(value)) && beforeElsewhere(asPointed(value)) === null
  const told = isBare ? own : asPointed(value)
  const only = lines ? '' : timeMeant(gap)
  if (only) return only
  const at = wallTimeOf(momentOf(written.replace(eachYear, '')))
  const before = beforeWhat(told) ?? beforeElsewhere(told) ?? beforeWhat(askedBefore(gap))
  const span = before ? null : spanAsTold(written, told, gap)
  if (span !== null) return span
  // "Vor dem Zug nach Linz" is no time after it.
  if (!at || (!before && (behindIt.test(told) || isSaidWhole(own, at)))) return written
  const event = eventIn(told, before, isBare, gap)
  const { named, minutes, place, isExact, isOfDays } = event
  const answers = { messages: answersFor(gap) }
  const { told: read, isOfThat } = toldOf(named, answers, timesOf(event)) ?? {}
  if (!read || !(lines || isOfThat || (isExact && isOfLatest(event.name, turn.chat))))
    return isTooLate(at, own, turn.chat) ? told : written
  const days = daysMeant(told, read.days)
  // "Put it in the diary, and remind me the day before" speaks of both days.
  if (isBare && !lines && days.includes(dayText(at))) return written
  const { clocks } = read
  // Whoever is reminded of the class itself wants that before it begins, and at no hour of another one.
  const start = isOfDays && minutes === 0 && clocks.length === 1 && isOfThingAlone(gap) ? clocks[0] : undefined
  if (fits(at, event, read) && (!start || hourText(at) <= hourText(start))) return written
  const [clock = start] = start ? [] : isOfDays || ((place || minutes === 0) && clocks.length === 0) ? [at] : clocks
  // Of several, none is that of the first order: the user is asked when.
  if (!isExact || !clock || days.length > 1 || (!isOfDays && clocks.length > 1)) return told
  const { h, mi } = clock
  const moment = instantIn({ ...(dayOf(days[0] ?? '') ?? at), h, mi }, userZone()) - minutes * 60_000
  // “On Monday from 8:30”, on a Monday at ten
  const isOver = moment < Date.now() && timesIn(told).some(({ said }) => said.weekdays)
  const next = isOver ? moment + 7 * DAY_MS : moment
  return `${eachYear.exec(written)?.[0] ?? ''}${wallText(partsIn(next, userZone()))}`
}

/** "Move the dentist to that", “darauf”, “那时”: the one time that the answer tells, day and hour. Empty where the user has said more of it. */
function timeMeant({ order, value, own, turn }: Gap): string {
  const told = asPointed(value)
  const isAhead = [told, own].some((one) => beforeWhat(one) ?? beforeElsewhere(one) ?? (isDayBefore(one) || null))
  // "Move the reminder" says of itself nothing of when, and it may come an hour before.
  const isOpen = own.includes(told) && (isPointing(value) || isThatHour(told))
  if (order.wish.name !== 'planned' || !isOpen || isAhead || timesIn(own).length > 0) return ''
  const all = timesTold(withWholeTimes(answerRead(turn.chat)))
  const there = thoseMeant(order.found.what).flatMap(({ nextTs }) => (nextTs ? partsIn(nextTs, userZone()) : []))
  const [days, clocks] = [
    newOf(all?.days ?? [], (day) => there.some((one) => dayText(one) === day)),
    newOf(all?.clocks ?? [], (clock) => there.some((one) => hourText(one) === hourText(clock))),
  ]
  const [day, clock] = [dayOf(days[0] ?? ''), clocks[0]]
  return day && clock && days.length + clocks.length === 2 ? wallText({ ...day, h: clock.h, mi: clock.mi }) : ''
}

/** “From the 5th at 9 to the 10th at 14:00”: of two, it is the one when the reminder doesn't come yet. */
const newOf = <T>(told: readonly T[], isThere: (one: T) => boolean): readonly T[] =>
  told.length > 1 ? told.filter((one) => !isThere(one)) : told

const thoseMeant = (what = '') => remindersCalled(nameOf(asPointed(what))).flatMap(({ id }) => reminderNamed(id) ?? [])

/**
 * “ذكرني قبل ذلك بساعتين”: no list knows how each language says "before". But nobody is reminded of a visit when it is over, so they are asked when.
 */
function isTooLate(at: WallTime, own: string, chat: Chat): boolean {
  const { days = [], clocks = [] } = timesTold(withWholeTimes(answerRead(chat))) ?? {}
  const [day, clock] = [dayOf(days[0] ?? ''), clocks[0]]
  if (!isUnlisted(own) || timesIn(own).length > 0 || days.length !== 1 || !day || clocks.length > 1) return false
  const { h, mi } = clock ?? { h: 23, mi: 59 }
  return instantIn(at, userZone()) > instantIn({ ...day, h, mi }, userZone())
}

/** "Remind me of it every week": the user has said neither an hour nor anything else that is to be done. */
const isOfThingAlone = ({ order, own }: Gap): boolean =>
  isPointing(order.found.what ?? '') && timesIn(own).every(({ said }) => !said.clock && said.part === undefined)

/** “The later one”, of two that were told */
function answersFor({ lines, own, turn }: Gap): Message[] {
  const asAnswer = (content: string): Message => ({ role: 'assistant', content, ts: Date.now() })
  if (lines) return lines.map(({ text, time = text }) => asAnswer(time))
  // What was put into the calendar just now tells when it is.
  const told = turn.chat.messages.map((one) =>
    /^gcal \| createEvent\b/m.test(one.ordered ?? '') ? withoutOrder(one) : one,
  )
  // "Read the mail, and tell me two hours before", "an hour before the party", of a file that came with these words
  const read = readJustNow(own, turn)
  return read ? [...told, asAnswer(read)] : told
}

const withoutOrder = ({ ordered: _, ...message }: Message): Message => message

/** "Rather the one on Saturday", of a tour, an hour before which it was to come */
function askedBefore({ order, own, lines, turn }: Gap): string {
  const isAsBefore = order.wish.name === 'planned' || says(own, 'too', 'same')
  return isAsBefore && lines ? (wordsOfUser(turn.chat.messages).at(-2) ?? '') : ''
}

/** "When the eggs are done": null where no answer has told another span. */
function spanAsTold(written: string, told: string, gap: Gap): string | null {
  const span = wholeTime(written)?.said.fromNow
  const what = asPointed(gap.order.found.what ?? '')
  const spans = span ? toldOf(what, { messages: answersFor(gap) }, spansTold)?.told : undefined
  if (!spans || spans.includes(span!)) return null
  return spans.length === 1 ? `in ${spans[0]} minutes` : told
}

/** What a time is reckoned from. */
interface Occasion {
  /** As it is named behind “before”. */
  name: string
  /** By which it is looked for in the answers. */
  named: string
  /** What is to be done. */
  thing: string
  /** So long before it. */
  minutes: number
  /** "The second one", of three appointments, is its hour as well. */
  place: number | null
  /** "In time for the train" is any time before it. */
  isExact: boolean
  /** Only its day matters. */
  isOfDays: boolean
}

function eventIn(told: string, before: ReturnType<typeof beforeWhat>, isBare: boolean, gap: Gap): Occasion {
  const { order, value, lines } = gap
  const { minutes = isDayBefore(told) ? aDay : 0, event = '' } = before ?? {}
  // "The day before at 5pm" names nothing.
  const name = minutes % aDay === 0 && wholeTime(event)?.said.clock ? '' : event
  const isTime = (word: string) => timeWords.has(word) || (isDayBefore(told) && /\d/.test(word))
  // “Every week <then>” names nothing.
  const open = isBare ? told : asPointed(value.replace(gaps, (gap) => (isPointing(gap) ? ' ' : gap)))
  const about = tellingIn(withoutDayBefore(open))
    .filter((word) => !isTime(word))
    .join(' ')
  // "Remind me of the party a day before"
  const thing = tellingIn(asPointed(order.found.what ?? '')).join(' ')
  const place = about || name || hasOwnTime(told) ? null : ordinalIn(told)
  // "When the doors open": of one day, that hour was chosen.
  const isHourSaid = timesIn(told).some(({ said }) => said.clock)
  const isOfHour =
    minutes === 0 && !isHourSaid && (isThatHour(told) || lines?.some(({ text, time = text }) => time !== text))
  return {
    ...{ name, thing, minutes, place, named: name || (!before && about) || thing },
    isExact: lines !== null || minutes > 0 || (!isBare && isPointing(value)) || !about,
    isOfDays: minutes % aDay === 0 && !place && !isOfHour,
  }
}

/** "At that time", “a esa hora”, and no "on that day" */
const isThatHour = (told: string): boolean => isThen(told) || says(told, 'clock')

/** What an answer tells of it. */
const timesOf =
  ({ named, minutes, isOfDays }: Occasion) =>
  (shown: string, ts?: number, isOfApp?: boolean, around: string = ''): TimesTold | null => {
    if (isOfApp) return null
    const answer = withWholeTimes(shown)
    const days = timesByDay(answer)
    const there = naming(named, days) || answer
    const read = timesTold(there, ts, around)
    // “Piano at 14:00, and violin at 16:30”
    const beside = timesTold(naming(named, there.split(eachPart)), ts)
    if (read && beside?.clocks.length) read.clocks = beside.clocks
    return read && (minutes === 0 || !isOfDays || read.days.length > 0) ? read : null
  }

/** "Before it ends", "antes de que llegue": what the latest answer tells of may be meant. */
function isOfLatest(event: string, chat: Chat): boolean {
  // “За годину до цього”: in most languages no list knows how “that” is said.
  if (!event || (isUnlisted(event) && isThat(`<${event}>`))) return true
  const last = chat.messages[answersOf(chat).at(-1) ?? -1]?.content ?? ''
  return (says(event, 'it', 'person') || /^que \p{L}+$/u.test(event)) && timesTold(withWholeTimes(last)) !== null
}

/** "When it opens on Wednesday", of “Monday and Wednesday 8 to 12” */
function daysMeant(told: string, days: readonly string[]): readonly string[] {
  const weekdays = timesIn(told).flatMap(({ said }) => said.weekdays ?? [])
  const named = days.filter((day) => weekdays.includes(weekdayOf(dayOf(day)!)))
  return named.length > 0 ? named : days
}

/** Whether a time is so long before what was told. */
function fits(at: WallTime, { minutes, isExact, isOfDays }: Occasion, { days, clocks }: TimesTold): boolean {
  const meant = partsIn(instantIn(at, userZone()) + minutes * 60_000, userZone())
  const isDay = (day: string) => (isExact ? day === dayText(meant) : day >= dayText(meant))
  const isAtHour = (clock: Pick<WallTime, 'h' | 'mi'>) =>
    isExact ? isOfDays || isSameOnDial(clock, meant) : hourText(clock) >= hourText(meant)
  return (clocks.length === 0 || clocks.some(isAtHour)) && (days.length === 0 || days.some(isDay))
}
const eachYear = /^every year on /i

/** "Half an hour before", "at that time", right below an answer that tells one time alone: whether that is right, the user sees there. */
export function isReckonedFrom(answer: string, written: string, value: string): boolean {
  const told = asPointed(value)
  const before = beforeWhat(told) ?? beforeElsewhere(told)
  const minutes = before?.minutes ?? (isDayBefore(told) ? aDay : isThatHour(told) ? 0 : null)
  const { days = [], clocks = [] } = timesTold(withWholeTimes(answer)) ?? {}
  const at = wallTimeOf(momentOf(written))
  if (minutes === null || !at || days.length !== 1 || clocks.length !== 1) return false
  const isOfIt = foundIn(tellingIn(before?.event ?? ''), answer).length === tellingIn(before?.event ?? '').length
  const moment = partsIn(instantIn(at, userZone()) + minutes * 60_000, userZone())
  return isOfIt && dayText(moment) === days[0] && hourText(moment) === hourText(clocks[0]!)
}

/** "I'll pick it up on the 7th, tell me at 8": both are the user's own words, whatever day the letter has. */
function isSaidWhole(own: string, at: WallTime): boolean {
  const times = timesIn(own)
  const isDay = times.some((time) => hasDay(time) && momentAt(time).startsWith(dayText(at)))
  return isDay && times.some(({ said }) => said.clock !== undefined && isSameOnDial(said.clock, at))
}

/** Where an hour is told as well, that may be what a model has reckoned with. */
function spansTold(answer: string, _: number | undefined, isOfApp: boolean): number[] | null {
  const spans = isOfApp || timesIn(answer).some(({ said }) => said.clock) ? [] : spansIn(answer)
  return spans.length > 0 ? spans : null
}

/**
 * "Een half uur voor de les", "godzinę przed lekcją": as “over een half uur” and “za godzinę” are read.
 * Only of what was read before: “een timer van een uur voor de pasta” is before nothing.
 */
export function beforeElsewhere(said: string): ReturnType<typeof beforeWhat> {
  for (const [span, lead] of spansElsewhere) {
    const [, told = '', event = ''] = span.exec(said) ?? []
    const words = told.split(/\s+/)
    const spans = [4, 3, 2, 1].map((count) => wholeTime(`${lead} ${words.slice(-count).join(' ')}`)?.said.fromNow)
    const at = spans.findIndex((one) => one !== undefined)
    const minutes = spans[at]
    if (minutes && isOnlyItsEnd(words.slice(0, at - spans.length).join(' '))) return null
    if (minutes) return { minutes, event, thing: '' }
  }
  const ahead = aheadElsewhere(said)
  return ahead && { ...ahead, thing: '' }
}
const spansElsewhere = [
  [
    /^(.*?(?:uur|uren|minuten|dag|dagen|week|weken)) (?:voor|voordat|eerder|ervoor|(?:van )?tevoren)(?!\p{L}) ?(?:de |het |mijn )?(.*)$/iu,
    'over',
  ],
  [/^(.*?(?:godzin\p{L}*|minut\p{L}*|dni|tygodni\p{L}*)) (?:przed|wcześniej)(?!\p{L}) ?(.*)$/iu, 'za'],
  [/^(.*?(?:hodin\p{L}*|minut\p{L}*|dn[íy]|týdn\p{L}*)) (?:před|pred|předem)(?!\p{L}) ?(.*)$/iu, 'za'],
  [/^(.*?(?:tim\p{L}+|minut\p{L}*|dag\p{L}*|veck\p{L}+|uger?)) (?:före|innan|før|tidigare)(?!\p{L}) ?(.*)$/iu, 'om'],
] as const

const behindIt = saying('behindIt')

/** "Segunda" is a Monday as well. */
const hasOwnTime = (told: string): boolean => timesIn(told).some(({ said }) => said.clock ?? said.weekdays)

/** Of several times those beside what the user has named. Empty where it stands beside none. */
function naming(named: string, parts: readonly string[]): string {
  const timed = parts.filter((part) => timesIn(part).length > 0)
  const fits = timed.map((part) => foundIn(tellingIn(named), part).length)
  const most = Math.max(...fits)
  return most > 0 ? timed.filter((_, at) => fits[at] === most).join(', ') : ''
}

/** "Tonight", "at 5", "until Saturday": that moment the user has named in this very message, and no letter. */
export function isMomentSaid(written: string, own: string, isDayAlone = false): boolean {
  const at = wallTimeOf(momentOf(written))
  return timesIn(own).some((time) => {
    const moment = momentAt(time)
    const { clock, part, fromNow } = time.said
    if (!at || !moment.startsWith(dayText(at))) return false
    if (clock) return isSameOnDial(clock, at)
    return isDayAlone || part !== undefined || (fromNow !== undefined && moment === momentOf(written))
  })
}

export interface TimesTold {
  days: string[]
  clocks: Pick<WallTime, 'h' | 'mi'>[]
}

/**
 * The days and hours that an answer tells, also each clause by itself. Null where it tells none. “At 12:15”, said to "When do we leave on Sunday?", is on
 * that day.
 */
export function timesTold(answer: string, ts: number = Date.now(), asked: string = ''): TimesTold | null {
  const texts = [answer, ...answer.split(eachPart)]
  const spoken = texts.flatMap(timesToldIn)
  const dates = spoken.some(hasDay) ? [] : datesElsewhere(answer)
  const times = [...spoken, ...dates, ...hoursElsewhere(answer)].filter(({ said }) => said.fromNow === undefined)
  const dayAt = (time: SpokenTime) => momentAt(time, ts).slice(0, aDate)
  const dated = times.flatMap((time) => (time.said.date && dayOf(dayAt(time))) || [])
  // “On Thursday, 19 November” is one day.
  const isSaidTwice = ({ said: { date, weekdays } }: SpokenTime) =>
    !date && dated.some((day) => weekdays?.includes(weekdayOf(day)))
  const days = times.filter((time) => hasDay(time) && !isSaidTwice(time)).map(dayAt)
  // “At noon” is an hour, and “in the morning” is none.
  const hours = times.flatMap(({ said }) => (said.clock || said.part === parts.noon ? (hourOf(said) ?? []) : []))
  const clocks = [...new Map(hours.map((hour) => [`${hour.h}:${hour.mi}`, hour])).values()]
  if (days.length + clocks.length === 0) return null
  const ofQuestion = days.length === 0 && asked ? timesTold(withWholeTimes(asked), ts)?.days : undefined
  return { days: ofQuestion ?? [...new Set(days)].filter(dayOf), clocks }
}

/** "Twice a day, five days" may have been said before the assistant has asked for the hours. */
const mostBefore = 3

/** "Every winter night" and "always the evening before" are no times that a list knows, and say how often all the same. */
const saysEach = (own: string): boolean =>
  says(own, 'every', 'always') ||
  (isUnlisted(own) && saysEachElsewhere(own)) ||
  piecesOf(own).some(({ words }) => words.some(({ sense }) => sense === 'every'))

/** "Classes tue and thu", also as “mar y jue”, which alone may be other words */
function areDaysSaid(first: string, own: string): boolean {
  const days = timesIn(first).flatMap(({ said }) => said.weekdays ?? [])
  const { format } = new Intl.DateTimeFormat(localeOf(own), { weekday: 'long', timeZone: 'UTC' })
  const words = folded(own).split(/[^\p{L}]+/u)
  const isSaid = (name: string) => words.some((word) => word.length > 1 && folded(name).startsWith(word))
  return days.length > 0 && days.every((day) => isSaid(format(Date.UTC(2027, 0, 3 + day))))
}

/** "The inhaler at 8 in the evening, too" speaks of what comes each morning, and "move it" of anything that is there. */
export function speaksOfSeries({ wish, found }: Written): boolean {
  const those = wish.name === 'planned' ? waiting() : thoseMeant(found.what)
  return those.some(({ rule }) => rule && !isOnce(rule))
}

/** "The day before at 6pm" is at 18:00, whatever day that is. In "Classes at 6:30, tell me an hour before", the hour is that of the classes. */
function withOwnTime(first: string, told: string): string {
  const there = timesIn(first).map(({ said }) => said)
  const own = timesIn(withoutRelative(told)).map(({ said }) => said)
  const isDay = own.every(({ weekdays = [] }) =>
    there.some((one) => weekdays.every((day) => one.weekdays?.includes(day) ?? true)),
  )
  const [clock] = own.flatMap((one) => one.clock ?? [])
  const isHour = there.some((one) => isSameOnDial(clock, one.clock) && (!clock?.isExact || clock.h === one.clock?.h))
  if (!isDay) return told
  if (!clock || isHour || (beforeWhat(told)?.minutes ?? 0) % aDay > 0) return first
  const day = momentOf(first).slice(0, aDate)
  return day ? `${day} ${clock.h}:${twoDigits(clock.mi)}` : told
}
const aDay = 24 * 60

/** “2027-01-10” */
export const daysIn = (text: string): string[] =>
  [...timesIn(text), ...datesElsewhere(text)].flatMap((time) => momentAt(time).slice(0, aDate) || [])
const aDate = 10

/** "Op 9 januari 2027", "do 8 stycznia" */
const datesElsewhere = (text: string): SpokenTime[] =>
  (text.match(/(?<!\d)\d{1,2}\.? (?:de )?\p{L}{3,}(?: \d{4})?/gu) ?? []).flatMap((date) => wholeTime(date) ?? [])

/** "På fredag kl. 15", "w sobotę o 16" */
const hoursElsewhere = (text: string): SpokenTime[] =>
  (
    text.match(/(?<!\p{L})(?:\p{L}{1,2} )?\p{L}{3,} (?:kl\.?|klockan|klokken|om|o) \d{1,2}(?:[:.]\d\d)?(?!\d)/gu) ?? []
  ).flatMap((time) => wholeTime(time.replace('kl. ', 'kl ')) ?? [])

/** Empty for what comes again and again. */
export function momentOf(written: string, now: number = Date.now()): string {
  const time = wholeTime(written)
  if (!time || time.said.every) return ''
  // Beside a date in figures, “5:00” is no hour of the afternoon.
  const [, day = '', hour = ''] = /^(\d{4}-\d\d-\d\d) (\d{1,2}:\d\d)$/.exec(written.trim()) ?? []
  const dated = wallTimeOf(`${day} ${hour.padStart(5, '0')}`)
  return dated && instantIn(dated, userZone()) > now ? wallText(dated) : momentAt(time, now)
}

const momentAt = (time: SpokenTime, now: number = Date.now()): string =>
  textOf(ruleArgumentsOf(time, now, userZone())?.at)
