import type { Chat } from '#core/records'
import { timeOfAsking } from '#core/running'
import { userZone } from '#core/zone'
import {
  beforeWhat,
  isHour,
  isRelative,
  shiftOf,
  timeIn,
  timesIn,
  toWake,
  wholeTime,
  withoutRelative,
} from '#rules/asks/reminder-asks'
import { contentWords104 } from '#rules/language/titles'
import { begunLarge, textOf } from '#rules/text'
import { clockText, DAY_MS, instantIn, partsIn, wallTimeOf } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce } from '#rules/time/schedule'
import { justSet } from '#schedule/correct-last-reminder'
import { reminderNamed } from '#schedule/reminders-here'
import { hasTwin, nameOf, remindersCalled, titled } from '#schedule/which-reminder'
import { isQuestion, saysOnly } from '#wishes/answers'
import { is, said, says } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * "Dentist on Thursday at 15:00, remind me 20 minutes before" is one reminder at 14:40 that tells the hour of the dentist. Many a model sets one for
 * each of the two times, or takes that of the dentist.
 */
export function beforeTold(found: Found, clause: string, chat?: Chat): Found {
  const { time = '', what = '' } = found
  const now = timeOfAsking(chat)
  const heard = time && what ? eventIn(clause, now) : null
  if (!heard) return found
  const event = isOfMorning(time, heard) ? { at: halfDayBefore(heard.at), before: halfDayBefore(heard.before) } : heard
  const written = isRelative(time) ? event.before : momentOf(time, now, clause)
  if (written !== event.at && written !== event.before) return found
  // "The wedding of 11" tells it, too.
  const [hour, minutes] = event.at.slice(11).split(':').map(Number)
  const isTold =
    timesIn(what).some(({ said }) => said.clock) || (minutes === 0 && what.split(/\D+/).includes(`${hour}`))
  return { ...found, time: event.before, what: isTold ? what : `${what}, ${event.at.slice(11)}` }
}

interface Event {
  at: string
  before: string
}

/**
 * "The flour comes on Monday at 5, remind me a quarter of an hour before", for which a model writes "2026-12-14 4:45": with a whole date, that is no
 * 16:45. At three in the night nothing comes.
 */
function isOfMorning(time: string, { at, before }: Event): boolean {
  const [, hour = ''] = /^\d{4}-\d\d-\d\d 0?(\d):\d\d$/.exec(time) ?? []
  const isLate = [at, before].every((one) => Number(one.slice(11, 13)) >= 12)
  return Number(hour) >= earliest && isLate && momentInFigures(time) === halfDayBefore(before)
}
const earliest = 4
const momentInFigures = (time: string) => time.replace(/ (?=\d:)/, ' 0')
const halfDayBefore = (moment: string) =>
  moment.replace(/(?<= )\d\d/, (hour) => String(Number(hour) - 12).padStart(2, '0'))

/** When it is, and when it is to be told. "At three and 20 minutes before" wants both. */
function eventIn(clause: string, now: number): Event | null {
  const { minutes, event = '' } = beforeWhat(clause) ?? {}
  const isOfTold = event === '' || saysOnly(event, 'remind')
  const time = minutes && isOfTold ? timeIn(withoutRelative(clause)) : null
  if (!time?.said.clock || time.said.every || joinsBoth(clause)) return null
  const at = momentSaid(time, now, clause)
  const start = wallTimeOf(at)
  if (!start) return null
  const before = instantIn(start, userZone()) - minutes! * 60_000
  return before > now ? { at, before: clockText(before, userZone()) } : null
}

/** "Two days before my exam at 9": the hour is said, and only who knows the exam can tell of which day. */
export function isOfUnknownDay(clause: string): boolean {
  const { minutes = 0, event = '' } = beforeWhat(clause) ?? {}
  const times = timesIn(withoutRelative(clause))
  return event !== '' && minutes * 60_000 >= DAY_MS && times.length > 0 && times.every(isHour)
}

const joinsBoth = (clause: string): boolean => {
  const { pieces } = said(withoutRelative(clause))
  const last = pieces.findLast((piece) => !is(piece, 'end'))
  return is(last, 'and', 'too')
}

function momentOf(time: string, now: number, clause: string): string {
  const spoken = wholeTime(time)
  return spoken ? momentSaid(spoken, now, clause).slice(0, 16) : time
}

/** "Train goes 5.52 tomorrow, wake me an hour before": nobody is woken for the one in the afternoon. */
function momentSaid(time: SpokenTime, now: number, clause: string): string {
  const said = says(clause, 'alarm') ? toWake(time, now, userZone()) : time.said
  return textOf(ruleArgumentsOf({ ...time, said }, now, userZone())?.at)
}

/** "Order the cake, two days before", right after the birthday */
export function besideLast(found: Found, chat?: Chat): Found {
  const { nextTs } = justSet(chat) ?? {}
  const minutes = found.time && nextTs ? shiftOf(found.time) : null
  if (!nextTs || !minutes) return found
  return { ...found, time: clockText(nextTs + minutes * 60_000, userZone()) }
}

/** A model that has reckoned the hour itself may know more: "two hours before we have to leave". */
export function besideEvent(found: Found, clause: string, chat?: Chat): Found {
  const { time, what = '' } = found
  const own = time === undefined || !wholeTime(time)?.said.clock ? beforeEvent(clause, chat) : null
  if (!own) {
    // "Half an hour before the match" isn't in half an hour: the user is asked when.
    const { minutes, event } = beforeWhat(clause) ?? {}
    const isFromNow = event && minutes === wholeTime(time ?? '')?.said.fromNow
    return isFromNow ? { ...found, time: '' } : found
  }
  // "Meeting", of "Meeting with Ann"
  const there = contentWords104(own.of)
  const isOfEvent = time === undefined || [...contentWords104(what)].every((word) => there.has(word))
  return { ...found, time: own.time, what: isOfEvent ? own.what : what }
}

/**
 * "An hour before the dentist", and "30 min before" right after something was set: when that is, is known here. Many a small model takes it for
 * "in an hour".
 */
export function beforeEvent(clause: string, chat?: Chat): { time: string; of: string; what: string } | null {
  const { minutes, lead = '', ...told }: Partial<NonNullable<ReturnType<typeof beforeWhat>>> = beforeWhat(clause) ?? {}
  // "Remind me of the jab an hour before" is about that, whatever was set last.
  const { event, thing: own }: Named = told.event || told.thing ? told : namedBefore(lead)
  // "The meeting is tomorrow at 3, remind me half an hour before" speaks of no earlier one.
  if (!minutes || (!event && (namesItsEvent(clause) || asksFirst(clause, chat)))) return null
  const called = (name: string) => remindersCalled(nameOf(name)).map(({ id }) => reminderNamed(id))
  // "Before the flight to check in", and neither "before the trip to Rome"
  const isMore = event && called(event).length === 0 && timesIn(event).length === 0
  const [name = '', ...toDo] = isMore ? event.split(purpose) : [event]
  const thing = own || toDo.join(' ')
  const those = name ? called(name) : [justSet(chat)]
  const [one, ...others] = those
  const at = one?.nextTs ? toldIn(one.text ?? '', one.nextTs) : 0
  if (!one || others.length > 0 || hasTwin(one.localId) || !isOnce(one.rule) || at - minutes * 60_000 < Date.now())
    return null
  const textAt = (at: number) => clockText(at, userZone())
  const of = titled(one).title.replace(hourBehind, '')
  return { time: textAt(at - minutes * 60_000), of, what: thing || `${of}, ${textAt(at).slice(11)}` }
}

interface Named {
  event?: string
  thing?: string
}

/** "Remind me of the jab …", "Remind me to take the X-ray …" */
function namedBefore(lead: string): Named {
  const { pieces } = said(lead)
  const rest = lead.slice(pieces.find((piece) => is(piece, 'remind', 'alarm'))?.end ?? lead.length).trim()
  if (contentWords104(rest).size === 0) return { event: '', thing: '' }
  const [purpose = ''] = /^(?:to|zu|para|pra|pour|per)\s+/iu.exec(rest) ?? []
  return purpose
    ? { event: '', thing: begunLarge(rest.slice(purpose.length)) }
    : { event: rest.replace(ofThing, ''), thing: '' }
}
const ofThing = /^(?:of|about|ans?|de[l]?|du|di|del\p{L}+|d[ao])\s+/iu

/** "Yoga, 22:00" comes an hour before that itself, and “10 minutes before yoga” is at ten to ten. */
function toldIn(text: string, comesAt: number): number {
  const [, h, mi] = hourBehind.exec(text) ?? []
  const at = h ? instantIn({ ...partsIn(comesAt, userZone()), h: Number(h), mi: Number(mi) }, userZone()) : comesAt
  return at < comesAt ? at + DAY_MS : at
}
const hourBehind = /, (\d\d):(\d\d)$/

/** "When is training? Remind me an hour before": only whoever answers that knows of when. */
function asksFirst(clause: string, chat?: Chat): boolean {
  const { content = '' } = chat?.messages.findLast(({ role }) => role === 'user') ?? {}
  const at = content.indexOf(clause)
  return isQuestion(at < 0 ? content : content.slice(0, at)) || /[?？]\s+\S/.test(clause)
}

function namesItsEvent(clause: string): boolean {
  const { pieces } = said(clause)
  const wish = pieces.findIndex((piece) => is(piece, 'remind', 'planned', 'alarm'))
  const isTold = pieces.slice(0, Math.max(0, wish)).some(({ marks }) => marks.size === 0)
  return isTold || timesIn(withoutRelative(clause)).length > 0
}

/** Of “the party to get balloons”, what comes before what is to be done. */
export const purpose = /\s(?:to|ans?|para|pra|pour|per)\s/iu
