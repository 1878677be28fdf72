import type { Chat } from '#core/records'
import { timeOfAsking } from '#core/running'
import { userZone } from '#core/zone'
import { askedHours } from '#rules/asks/asked-hours'
import { hourElsewhere } from '#rules/asks/hour-elsewhere'
import {
  argumentsFor,
  isHour,
  isRelative,
  laterHour,
  namesSeconds,
  saysMoreOfTime,
  timeIn,
  timerTime,
  timesIn,
  toWake,
  wholeTime,
  withoutRelative,
} from '#rules/asks/reminder-asks'
import { isForeign } from '#rules/language/languages'
import { recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'
import { hourText, partsIn, type WallTime, wallTimeOf, weekdayOf } from '#rules/time/calendar'
import { isSameOnDial, type SpokenTime } from '#rules/time/said-time'
import {
  nextFire,
  type RuleArguments,
  rulesFromArgs,
  type ScheduleRule,
  type StoredRule,
  slowed,
} from '#rules/time/schedule'
import { clarifyTime, parseDateExpression } from '#rules/time/times-of-models'
import { replacedBy } from '#schedule/correct-last-reminder'
import { untilLastDay, withoutLength } from '#schedule/last-day-said'
import { ordersAlarm, sleepsNow } from '#schedule/time-of-model'
import { clausesOf } from '#wishes/clauses'
import { saying, sayingOf } from '#wishes/patterns'
import { is, isFiller, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Order } from '#wishes/wish'

declare module '#wishes/intents' {
  interface Understanding {
    reminderMeant?: ReminderMeant
  }
}

/**
 * What a message says of a reminder beside its thing and its time. It is read once, here, and travels with the order: whoever
 * carries that out reads the message no more, and can't take "the alarm clock wants buying" for an alarm.
 */
export interface ReminderMeant {
  /** It is to wake somebody, who hears no line in a chat. */
  isAlarm?: true
  /** "I will run on Friday": it stays open until it is done. */
  isPromise?: true
  /** More was said of its time than can be kept. */
  isMore?: true
  /** Why it has no time: whole minutes are needed, or one that is still to come. */
  lacks?: 'minutes' | 'future'
  /** How often it is to come, where its hour is missing. */
  each?: string
  /** When it is to come, in words of a model that no list knows. */
  unread?: string
  /** The words that name the clock of another place. */
  clock?: { said: string; isOfHour: boolean }
  /** The morning was taken, and this may have been meant. */
  laterHour?: string
  /** The one in whose place it comes, by its id on this device. */
  replaces?: string
}

interface Given {
  kind?: string
  text?: string
  args?: RuleArguments | Record<string, unknown> | null
}

/** `isOfWords`: its time was read from the words, and nothing more is in them. `written`: that time as a model has written it. */
export function orderOf(
  { kind = 'say', text = '', args }: Given,
  clause: string,
  isOfWords = false,
  chat?: Chat,
  written = '',
): Order {
  const fact = timesIn(clause).length === 0 && factIn(clause)
  if (fact) return { intent: 'chat', memory: { action: 'remember', what: fact } }
  const given = recordOf(args)
  const { times, isMore } = timeToKeep({ kind, text, given, clause, isOfWords, written }, timeOfAsking(chat))
  const isKept = ([name]: [string, unknown]) =>
    !(timeFields as readonly string[]).includes(name) || name in (times ?? {})
  const kept = Object.fromEntries(Object.entries(given).filter(isKept))
  const isPromise = kind !== 'task' && commitmentLike20(clause)
  const replaces = kind !== 'task' && !isPromise ? replacedBy(text, clause, chat)?.localId : undefined
  const meant: ReminderMeant = {
    ...(wakes(clause, text) && { isAlarm: true }),
    ...(isPromise && { isPromise }),
    ...(isMore && { isMore }),
    ...(times ? besideTime(times, clause, text, isOfWords, written) : insteadOfTime(clause, written)),
    ...(replaces && { replaces }),
  }
  return {
    intent: 'schedule_reminder',
    schedule: { kind, text, args: { ...kept, ...times } },
    ...(Object.keys(meant).length > 0 && { reminderMeant: meant }),
    ...(isOfWords && { timeFromWords: true }),
  }
}

interface Ordered extends Required<Pick<Given, 'kind' | 'text'>> {
  given: Record<string, unknown>
  clause: string
  isOfWords: boolean
  written: string
}

/** With the day on which it ends, and whether more was said of its time than that. */
function timeToKeep(
  { kind, text, given, clause, isOfWords, written }: Ordered,
  now: number,
): { times: RuleArguments | null; isMore: boolean } {
  const isRead = !isOfWords && !isForeign(clause)
  const message = isRead ? (ordersAlarm(clause, text) ? timerTime(clause) : clause) : ''
  const asked = given.on ? given : timesOf(message, given, text, ordersAlarm(clause, text), now)
  const wanted = kind === 'task' ? asked : countedFromNow(asked, now)
  const mayEnd = wanted && !wanted.on && readRules(wanted)
  const until = mayEnd ? untilLastDay(wanted, isOfWords ? clause : message, text, Date.now()) : null
  if (until) return { times: until.times, isMore: !given.step && !isOfWords && saysMoreOfTime(until.rest, text, true) }
  // "Até quarta" may be a fourth, and "til torsdag" is Danish: the model has understood when it ends.
  const asWritten = mayEnd ? untilLastDay(wanted, written, text, Date.now()) : null
  const times = asWritten?.times ?? (wanted && slowed(wanted))
  // "Tuesdays. Brown one this week, green next": whoever has written "every 2 weeks" has understood it.
  if (given.step || given.on) return { times, isMore: false }
  const rest = asWritten ? withoutLength(message) : message
  return { times, isMore: (times !== wanted && !asWritten) || saysMoreOfTime(rest, text, Boolean(times?.at)) }
}

function besideTime(
  times: RuleArguments,
  clause: string,
  text: string,
  isOfWords: boolean,
  written: string,
): ReminderMeant {
  // "When it's 9 in Vancouver" is "9:00 Vancouver time" to whoever has understood it.
  const clock = clockIn(written, times) ?? clockIn(clause, times)
  const later = isOfWords && typeof times.at === 'string' && laterHour(clause, text, Date.now(), userZone())
  return { ...(clock && { clock }), ...(later && { laterHour: later }) }
}

/** Why it has none, and what was said of it all the same. */
function insteadOfTime(clause: string, written: string): ReminderMeant {
  const each = timeIn(clause)
  const lacks = namesSeconds(clause) ? 'minutes' : namesHourOfToday(clause) ? 'future' : undefined
  return {
    ...(lacks && { lacks }),
    ...(written && isForeign(clause) && { unread: written }),
    ...(each?.said.every && { each: clause.slice(each.start, each.end) }),
  }
}

/** "Syrup every 6 hours", said at ten past nine: nobody takes the next one at noon. What comes each hour comes on the hour. */
function countedFromNow(given: RuleArguments | null, now: number): RuleArguments | null {
  const isRare = Number(given?.every_minutes) >= leastApart && ![given?.between].flat().some(Boolean)
  return isRare ? { start: hourText(partsIn(now, userZone())), ...given } : given
}
const leastApart = 120

/** Whether it is to wake somebody. Nobody sleeps while the eggs boil. */
export const wakes = (clause: string, thing: string): boolean => ordersAlarm(clause, thing) && !timers.test(clause)
const timers = /timer|temporizador|minuteur|countdown|cuenta atrás|rebours|计时|定时|倒计/i

/** "At 9 Tokyo time" is midnight in London. A model may have reckoned it already. */
function clockIn(clause: string, times: RuleArguments): ReminderMeant['clock'] | null {
  if (!hourElsewhere(clause)) return null
  const spoken = timeIn(clause)
  const heard = spoken?.said.clock
  const rules = readRules(times) as StoredRule[] | null
  const { between } = rules?.[0] ?? {}
  const isAsSaid = between
    ? String(between) === String(askedHours(clause)?.between)
    : isSameOnDial(hourOf(rules?.[0]), heard)
  return isAsSaid ? { said: clause, isOfHour: rules?.length === 1 && spoken !== null && isHour(spoken) } : null
}

export function hourOf({ at, time }: StoredRule = {}): Pick<WallTime, 'h' | 'mi'> {
  const [h = 0, mi = 0] = (time ?? '').split(':').map(Number)
  return at ?? { h, mi }
}

/** "Denk dran, dass ich keinen Knoblauch vertrage" tells something for good, and nobody wants to be reminded of it. */
function factIn(text: string): string | null {
  const what = toKeep
    .exec(text)
    ?.groups?.what?.replace(/,\s*(?:nicht vergessen|don['’]t forget|no lo olvides|ok(?:ay)?|ja)\W*$/i, '')
  return what && !duty.test(what) ? what : null
}
const toKeep =
  /^(?:bitte |please |por favor,? )?(?:denk (?:bitte )?(?:dran|daran)|remember|don['’]t forget|vergiss nicht|recuerda|no olvides|n['’]oublie pas)[, ]+(?:dass|that|que|qu['’])\s*(?<what>(?:ich|i|i['’]m|mein\p{L}*|my|yo|mi|soy|je|j['’]|mon|ma)(?!\p{L}).+)$/iu
const duty =
  /(?<!\p{L})(?:muss|soll|sollte|will|have to|need to|must|should|want to|tengo que|debo|dois|faut)(?!\p{L})/iu

export const timeFields = [
  'at',
  'time',
  'days',
  'step',
  'place',
  'monthly_day',
  'every_minutes',
  'between',
  'start',
  'until',
  'skips',
] as const

/**
 * What a model has written exactly is taken as written. The message is read where it gave no time, one that has passed, or
 * only an hour; and where it gave one moment for what is to come again and again.
 */
function timesOf(
  message: string,
  args: Record<string, unknown>,
  thing: string,
  isAlarm: boolean,
  now: number,
): RuleArguments | null {
  const zone = userZone()
  const given = Object.fromEntries(timeFields.flatMap((name) => (args[name] ? [[name, args[name]]] : [])))
  const isExact = [given.at ?? []].flat().every((at) => /^\d{4}-\d{2}-\d{2} \d{2}:\d{2}(?::\d{2})?$/.test(textOf(at)))
  const heard = isRelative(message) ? null : timeIn(message)
  const each = isExact ? eachBefore(message, textOf(given.at)) : null
  if (each) return argumentsFor(each, thing, now, zone)
  const isEach = heard && (heard.said.every || heard.said.everyMinutes) && !isOfOthers(message, heard)
  const isLess = given.at && isEach && !wantsNextAlone(message) && !asksWhenAgain(message, heard)
  if (isExact && !isLess && Object.keys(given).length > 0 && isToCome(given)) return given
  const written = isExact ? null : wholeTime(textOf(given.at))
  // "Every day at half six", for which a model has written "today 6:30": how often was said, and which half six it has understood.
  // "No, just Mondays and Thursdays" names no hour, and the model has that of before.
  const hours = new Set(isExact ? [given.at].flat().map((at) => textOf(at).slice(11, 16)) : [])
  const [hour = '', minute] = hours.size === 1 ? [...hours][0]!.split(':') : []
  const clock = { h: Number(hour), mi: Number(minute), isExact: true }
  const isThatHour = !heard?.said.clock || isSameOnDial(clock, heard.said.clock)
  if (hour && heard?.said.every && !heard.said.moreClocks && isThatHour)
    return argumentsFor({ ...heard, said: { ...heard.said, clock } }, thing, now, zone)
  const asked = withHour(heard, written) ?? written
  const spoken = asked && isAlarm ? { ...asked, said: toWake(asked, now, zone, sleepsNow.test(message)) } : asked
  const found = spoken && argumentsFor(spoken, thing, now, zone)
  const between = given.between ?? askedHours(message)?.between
  if (found) return { ...(found.every_minutes ? { between } : {}), ...found }
  if (given.at && !isExact) {
    const date = parseDateExpression(clarifyTime(given.at), now, zone)
    if (date) given.at = date
    else delete given.at
  }
  return Object.keys(given).length > 0 ? given : null
}

/**
 * "Swimming every Wednesday at 4, half an hour before would be good", for which a model has written the next Wednesday at 15:30: it comes as often as
 * the swimming.
 */
function eachBefore(message: string, at: string): SpokenTime | null {
  const times = isRelative(message) ? timesIn(withoutRelative(message)) : []
  const [event, ...others] = times.toSorted((one, other) => Number(isHour(one)) - Number(isHour(other)))
  const { every, weekdays = [] } = event?.said ?? {}
  const written = wallTimeOf(at)
  const isOfIt = written && (weekdays.length === 0 || weekdays.includes(weekdayOf(written)))
  // "Donnerstags hat Ida um 17 Uhr Turnen" has its hour in another piece.
  if (!event || !every || !isOfIt || others.length > 1 || !others.every(isHour)) return null
  return { ...event, said: { ...event.said, clock: { h: written.h, mi: written.mi, isExact: true } } }
}

/** "Every 6 hours, tell me the next one": that is all it asks for. "Every Monday, starting with the next one" and "every evening for the next 4 days" are all of them. */
const wantsNextAlone = (message: string): boolean =>
  clausesOf(message).some((clause) => {
    const { pieces } = said(clause)
    const next = pieces.findIndex((piece) => is(piece, 'onward'))
    const rest = pieces.slice(next + 1)
    return (
      next >= 0 && isToldAsOrder(clause) && timesIn(clause).length === 0 && rest.every((piece) => isFiller(piece.text))
    )
  })

/** "No more than every 6 hours, tell me when he can have more". "She eats every 3 hours, tell me when it's time" wants each of them. */
const asksWhenAgain = (message: string, { said: { everyMinutes } }: SpokenTime): boolean =>
  everyMinutes !== undefined &&
  said(message).pieces.some(
    (piece, at, pieces) =>
      is(piece, 'remind', 'tell') &&
      asksWhen.test(`${piece.text} ${pieces[at + 1]?.text ?? ''}`) &&
      mayAgain.test(message.slice(piece.end)),
  )
const asksWhen = new RegExp(`\\s(?:${sayingOf('ifOrWhen')})(?!\\p{L})`, 'iu')
const mayAgain = saying('couldItBe')

/** "They close early on Wednesdays. Put it back" tells why, and not how often. */
function isOfOthers(message: string, { start }: SpokenTime): boolean {
  const [before = ''] = message
    .slice(0, start)
    .split(/[.!?;]/)
    .slice(-1)
  return tellsOfOthers.test(before) && !says(before, 'remind', 'alarm')
}
const tellsOfOthers =
  /(?<!\p{L})(?:they|she|he|it|sie|er|ils?|elles?|on|ellos|ellas|loro|lui|lei|eles|elas)(?:['’]\p{L}+)? \p{L}{3,}/iu

/** "18:00" says which six o'clock is meant, and the message on which day. */
function withHour(heard: SpokenTime | null, written: SpokenTime | null): SpokenTime | null {
  const clock = written?.said.clock
  return heard && clock && clock.h > 12 ? { ...heard, said: { ...heard.said, clock } } : heard
}

function isToCome(given: RuleArguments): boolean {
  const rules = readRules(given)
  return rules !== null && !rules.some(isOver)
}

/** Null for what is no time. */
export const readRules = (args: RuleArguments): ScheduleRule[] | null => safely(() => rulesFromArgs(args), null)

/** "Today at nine" is left without a time when that has been. */
const namesHourOfToday = (text: string) => timesIn(text).some(({ said }) => said.plusDays === 0 && said.clock)

/** Such a reminder would never come. */
export const isOver = (rule: StoredRule): boolean => rule.kind === 'once' && !nextFire(rule, Date.now(), userZone())

const promise = /^\s*(?:please\s+)?(?:i will|i need to|i have to|i must|i'm going to|im going to|i am going to)\b/i
const refusal = /^\s*(?:please\s+)?i will\s+(?:not|never)\b/i

/** The user's own words decide whether something is a promise of theirs; a model only proposes it. */
export function commitmentLike20(text: string): boolean {
  return promise.test(text) && !refusal.test(text)
}
