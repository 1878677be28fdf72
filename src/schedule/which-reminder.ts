import { lastSaid, namesLast } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { localeOf, momentOf } from '#core/when'
import { userZone } from '#core/zone'
import { findMeant } from '#memory/find-record'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timeIn, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { wordsShared } from '#rules/language/titles'
import { partsIn } from '#rules/time/calendar'
import { isOnce } from '#rules/time/schedule'
import { isInPart } from '#rules/time/time-words'
import { cameAbove, cameJustNow, cameMeanwhile, justSet, spokenOf } from '#schedule/correct-last-reminder'
import { comesOn, type DayOfList, dayOfList } from '#schedule/day-asked-for'
import { lastDayOf } from '#schedule/last-day-said'
import { cameWithin, type Reminder, reminderNamed, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { firstOf, folded, is, type Piece, says, said as words } from '#wishes/said'
import { nameIn } from '#wishes/things'
import type { Found, ThingThere } from '#wishes/wish'

/**
 * By what it is about, or by its hour: "the one at 18:00", and of two that are called the same "fold the dough 15:40". "Probe" is
 * the one that has just come, and no "Probefahrt".
 */
export function remindersCalled(name: string, isMoved = false): { id: string }[] {
  const own = waiting().find(({ localId }) => localId === name)
  if (own) return [titled(own)]
  const isMeant = (one: Reminder) => !isMoved || !isLongOver(one)
  const there = waiting().filter(isMeant).map(titled)
  const closest = findMeant([...there, ...cameWithin().filter(isMeant).map(titled)], name)
  if (isMoved && closest.length === 0) return remindersCalled(name)
  const named = closest.filter((one) => there.includes(one) && isAllOf(name, one.title))
  // "The one at 6" isn't about "6 eggs".
  const isHourAlone = isAllOf(name, '')
  if (named.length < 2 && !isHourAlone) return named
  const { clock: hour, part, ...ofDay } = (timeIn(name) ?? timeIn(`at ${name}`))?.said ?? {}
  const isThen = (add: number) => (one: Reminder) => {
    const { h, mi } = partsIn(one.nextTs ?? 0, userZone())
    return hour && one.nextTs && mi === hour.mi && h === hour.h + add
  }
  const isOfName = ({ localId }: Reminder) => named.some(({ id }) => id === localId)
  // "The alarm at 6:00" may be at 18:00, where there is none in the morning.
  const hours = hour ? [isThen(0), ...(hour.isExact ? [] : [isThen(12)])] : []
  const all = [
    ...hours.map((is) => waiting().filter(isOfName).filter(is)),
    ...(isHourAlone ? hours : []).map((is) => waiting().filter(is)),
  ]
  const then = (all.find(({ length }) => length > 0) ?? []).map(titled)
  if (then.length > 0) return then
  // "The morning one", "my pills, evening"
  const isOfPart = ({ nextTs }: Reminder) =>
    part !== undefined && Boolean(nextTs) && isInPart(part, partsIn(nextTs!, userZone()).h)
  const ofPart = hour || Object.keys(ofDay).length > 0 ? [] : waiting().filter(isOfPart)
  const those = named.length > 0 ? ofPart.filter(isOfName) : ofPart
  if (those.length > 0) return those.map(titled)
  if (named.length > 0 || hour) return named
  // "Wednesday's reminder"
  const day = dayOfList(name.replace(/['’]?s(?= |$)/u, ''))
  return day ? waiting().flatMap((one) => (comesOn(day, one.rule) === null ? [] : titled(one))) : []
}

/** Of "the rent reminder" and "el recordatorio del alquiler" what it is about. */
export function nameOf(what?: string): string {
  const name = withoutOf(nameIn(what))
  const kind = firstOf(words(name).pieces, 'little', 'own')
  const rest = is(kind, 'planned') ? name.slice(kind!.end).trim() : ''
  const about = withoutOf(nameIn(rest))
  return about === rest ? name : about
}
const withoutOf = (name: string) =>
  name.replace(/^(?:(?:el|la|le|il|o)\s+)?(?:(?:del|della|dello|delle|du|des|do|da|vo[mn])(?!\p{L})\s*|dell['’])/iu, '')
export const titled = ({ localId, text, name }: Reminder) => ({ id: localId, title: text || name || '' })
export const waiting = () => schedulerMirrorRead20().filter(({ done, delivered }) => !done && !delivered)
/** All that somebody may still speak of. */
export const waitingOrCame = () => [...waiting(), ...cameWithin()]

/** "Monday's pickup" is known by its day. What comes several times is one. */
export function withTimes(): ThingThere[] {
  const all = waitingOrCame()
  return [...new Map(all.toReversed().map((one) => [titled(one).title, one])).entries()]
    .toReversed()
    .map(([title, { nextTs }]) => ({ title, when: nextTs ? withWeekday(nextTs) : '' }))
}

/** "Friday, tomorrow at 9:00": on Thursday, too, people speak of "the Friday one". */
function withWeekday(at: number): string {
  const moment = momentOf(at)
  const weekday = new Intl.DateTimeFormat(localeOf(), { weekday: 'long', timeZone: userZone() }).format(at)
  return moment.toLowerCase().includes(weekday.toLowerCase()) ? moment : `${weekday}, ${moment}`
}

/**
 * "10 more": a model that calls the alarm by a name of its own means the one that was told last, unless that is done. Whoever "took it with coffee"
 * is through with no reminder for Saturday, though that was the last one set.
 */
export function asToldLast(name: string, way: string, clause: string, chat?: Chat): string {
  const isThere = findMeant(waitingOrCame().map(titled), name).length > 0
  const last = spokenOf(chat)
  const isLast = !isNamed(name, clause) && !isThere && !last?.done && !isRatherOther(name, last)
  const hasCome = last?.delivered || (last?.nextTs ?? Number.POSITIVE_INFINITY) <= Date.now()
  // "No more gym until January" leaves out none of Lou's calls: that one came once, and is over.
  const isOver = name !== '' && leavesOut.test(way) && hasCome && isOnce(last?.rule)
  return (isLast && !isOver && (hasCome || !endsOne.test(way)) && last?.localId) || name
}
const leavesOut = /^(?:skip|pause)/
const endsOne = /^(?:done|skip|delete)/

/** "Maths homework" is as much "Do my maths hw" as the French homework that was spoken of last. */
export function isRatherOther(name: string, last?: Reminder): boolean {
  const shared = (one?: Reminder) => (one ? wordsShared(titled(one).title, name) : 0)
  return waiting().some((one) => one.localId !== last?.localId && shared(one) >= Math.max(1, shared(last)))
}

export function isNamed(name: string, clause: string): boolean {
  // "That one" is whatever was spoken of, and "the second one" tells its place alone.
  const isPointing = (piece: Piece) => is(piece, 'little', 'it', 'end') || ordinalIn(piece.text) !== null
  if (words(nameOf(name)).pieces.every(isPointing)) return false
  const said = folded(clause)
  // "The accountant" isn't said by "Wednesday then".
  const telling = folded(nameOf(name)).match(/[\p{L}\p{N}]{3,}/gu) ?? []
  return telling.some((word) => said.includes(word.slice(0, 5)))
}

/** "Drop the second one", and "tomorrow rather at quarter past", where two are called the same. */
export function twinMeant({ what = '', time = '', way }: Found, clause: string, chat?: Chat): Reminder | undefined {
  const those = remindersCalled(nameOf(what)).flatMap(({ id }) => reminderNamed(id) ?? [])
  const isTwin = those.length > 1 && those.every((one) => titled(one).title === titled(those[0]!).title)
  if (!isTwin) return undefined
  // "His dad takes Thursday", for which a model has written "school run on Thursday".
  const day = dayNamed(what)
  const isOfName = folded(titled(those[0]!).title).includes(folded(day))
  const named = isOfName ? undefined : onlyOn(dayOfList(day), those)
  // Of what is moved, a model writes the new time there.
  const told = named ?? (way === 'delete' ? onlyOn(dayOfList(time), those) : undefined)
  if (told) return told
  const place = ordinalIn(clause)
  // "The last pill is on Friday" says when they end, and not which of them.
  if (place === null || (place < 0 && lastDayOf(time))) return twinOfDay(those, time, clause, chat)
  const inOrder = those.sort((one, other) => (one.nextTs ?? 0) - (other.nextTs ?? 0))
  return inOrder.at(place < 0 ? place : place - 1)
}

/** The one that comes on the day that is named. "Make it Friday" and "Friday instead" are said of the last one, and keep its hour. */
function twinOfDay(those: readonly Reminder[], time: string, clause: string, chat?: Chat): Reminder | undefined {
  const day = dayOfList(dayNamed(clause))
  if (!day || says(clause, 'it')) return undefined
  const { clock } = wholeTime(time)?.said ?? {}
  const last = partsIn(spokenOf(chat)?.nextTs ?? 0, userZone())
  if (time && (!clock || (clock.h === last.h && clock.mi === last.mi))) return undefined
  return onlyOn(day, those)
}

function onlyOn(day: DayOfList | null, those: readonly Reminder[]): Reminder | undefined {
  const [only, ...others] = those.filter(({ rule }) => day && isOnce(rule) && comesOn(day, rule) !== null)
  return others.length === 0 ? only : undefined
}

/** "And on Wednesday at 8 already", which names nothing: the only one that comes then. */
export const onlyOfDay = (clause: string): string => {
  const day = dayNamed(clause)
  // "She cancelled Fridays", without its apostrophe
  const one = onlyOn(dayOfList(day) ?? dayOfList(day.replace(/s$/u, '')), waiting())
  return one ? titled(one).title : ''
}

/** "Den morgen" is that of tomorrow, though "den Morgen" alone would be a part of the day. Empty where no day is named. */
function dayNamed(clause: string): string {
  const isDay = (text: string) =>
    timesIn(text).some(({ said }) => said.plusDays !== undefined || said.weekdays !== undefined || Boolean(said.date))
  const named = timesIn(clause).map(({ start, end }) => clause.slice(start, end))
  return named.flatMap((text) => [text, text.replace(/^\S+\s/, '')]).find(isDay) ?? ''
}

/**
 * "And the one on Wednesday", which names nothing else: the one that comes then. Where several do, its day is all that is known, and the user is
 * asked, whichever a model has picked. Whoever cancels their flight on Friday means no reminder of that day.
 */
export function meantByDay(clause: string): string {
  const named = dayNamed(clause)
  const day = named && dayOfList(named)
  const namesNothing = (piece: Piece) =>
    is(piece, 'little', 'it', 'time', 'when', 'take', 'not', 'no', 'planned', 'alarm', 'too', 'end', 'asks', 'please')
  if (!day || !words(clause).pieces.every(namesNothing)) return ''
  const those = waiting().filter(({ rule }) => comesOn(day, rule) !== null)
  const [one, ...others] = those
  if (!one || those.some(({ rule }) => !isOnce(rule))) return ''
  return others.length === 0 ? one.localId : named
}

/** By its place in the list right above, or as "it", where the words name nothing else: what has come since then, or was just set. */
export function pointedTo(clause: string, chat?: Chat): Reminder | undefined {
  const place = ordinalIn(clause)
  if (place !== null) {
    const rows = namesLast(chat).split('\n')
    const listed = rows.flatMap(
      (row) => (/^[-*\d]/.test(row) && waiting().find((one) => row.includes(titled(one).title))) || [],
    )
    return listed.length > 1 ? listed.at(place < 0 ? place : place - 1) : undefined
  }
  const isKnown = ({ marks, text }: Piece) => marks.size > 0 || wholeTime(text) !== null
  return words(clause).pieces.every(isKnown) ? (cameAbove(chat) ?? justSet(chat)) : undefined
}

/** "The 8 o'clock one and make it half past" says more than which one is meant. */
export const isAllOf = (name: string, title: string): boolean =>
  words(name).pieces.every(
    (piece) =>
      is(piece, 'time', 'amount', 'little', 'all', 'it', 'planned', 'remind', 'alarm', 'ticks', 'please', 'end') ||
      folded(title).includes(folded(piece.text).slice(0, 4)),
  )

/**
 * What came hours ago, and was never ticked. Whoever moves a reminder means one that is still to come, or has just come: a series always is, though
 * nobody has ticked it last week.
 */
const isLongOver = ({ delivered, deliveredAt, nextTs, rule }: Reminder) =>
  isOnce(rule) && Date.now() - ((delivered ? deliveredAt : nextTs) || Date.now()) > 3 * 3_600_000

/** Another one is called the same, or it is the same at another hour. */
export function hasTwin(id: string): boolean {
  const title = titled(reminderNamed(id)!).title
  return waiting().filter((one) => titled(one).title === title).length > 1
}

/** "Five more minutes" and "I'm up" are said of the alarm that has just rung, and not of that for Friday, which is called the same. */
function isOfThatJustCame(name: string, wants: string, when: string): boolean {
  const last = cameJustNow()
  const isOfNow = wants === 'done' || (wants === 'change' && wholeTime(when)?.said.fromNow !== undefined)
  return isOfNow && last !== undefined && folded(titled(last).title) === folded(name)
}

/** The reminder that is meant where none is named. "Done" and "later" alone are said of what has just come, or of a promise. */
export function meantUnnamed(
  { what, move, later, done }: Found,
  chat?: Chat,
): { last?: Reminder | undefined; hasCome: boolean } {
  const spoken = spokenOf(chat)
  const meanwhile = (done || later) && !what && !move && !spoken ? cameMeanwhile(chat) : undefined
  const last = spoken ?? meanwhile
  const isDue = lastSaid(chat)?.id20?.startsWith('due-')
  return { last, hasCome: Boolean(meanwhile || cameAbove(chat) || last?.kind === 'commitment' || isDue) }
}

/** Of several, the name remains, and the user is asked. */
export function taskCalled(
  name: string,
  wants: string,
  when: string,
  last?: Reminder,
): { task: string; isOneHour: boolean } {
  const named = isOfThatJustCame(name, wants, when)
    ? [titled(cameJustNow()!)]
    : remindersCalled(name, wants === 'change' || wants === 'reword')
  const [one, ...others] = named
  if (one && others.length === 0) {
    return { task: one.id, isOneHour: name !== titled(reminderNamed(one.id)!).title && hasTwin(one.id) }
  }
  return { task: name ? (one ? name : '') : (last?.localId ?? ''), isOneHour: false }
}
