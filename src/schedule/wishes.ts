import { lacksModel } from '#assistant/provider-settings'
import { lastSaid, namesLast } from '#chats/latest-answer'
import { calendars } from '#connectors/changes/there-to-change'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { localeOf, momentOf } from '#core/when'
import { userZone } from '#core/zone'
import { findMeant, isPlainlyMeant } from '#memory/find-record'
import { orderOf as recordOrder, recordsCalled } from '#memory/record-kinds'
import { isAble } from '#models/abilities'
import { addressesSaid } from '#rules/asks/address-said'
import { ordinalIn } from '#rules/asks/follow-ups'
import {
  beforeWhat,
  isHour,
  isJustLater,
  namesSeconds,
  type SpokenReminder,
  shiftOf,
  timeIn,
  timesIn,
  wholeTime,
  withoutRelative,
} from '#rules/asks/reminder-asks'
import { watchIn } from '#rules/asks/watch-asks'
import { isUnlisted } from '#rules/language/languages'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { escapePattern } from '#rules/phrases'
import { serviceName } from '#rules/services'
import { begunLarge } from '#rules/text'
import { clockText, hourText, partsIn } from '#rules/time/calendar'
import { isOnce, type RuleArguments } from '#rules/time/schedule'
import { flightIn } from '#rules/time/service-watches'
import { isSameOnDial } from '#rules/time/spoken-time'
import { isInPart } from '#rules/time/time-words'
import { watchUrlFromText106 } from '#rules/time/watched-pages'
import { beforeTold } from '#schedule/before-told'
import {
  cameAbove,
  cameJustNow,
  cameMeanwhile,
  inAWhile,
  justSet,
  minutesOfTimer,
  movedInstead,
  putRight,
  replacedBy,
  spokenOf,
  wantsNewOne,
} from '#schedule/correct-last-reminder'
import { comesOn, type DayOfList, dayOfList, spanOfList } from '#schedule/day-asked-for'
import { eachByItself } from '#schedule/each-by-itself'
import { asksAloud, howItComes } from '#schedule/how-it-comes'
import { isOfEachDay, leftOutOf, partSaid } from '#schedule/one-day-of-series'
import { likeLast } from '#schedule/one-more'
import { orderOf } from '#schedule/reminder-meant'
import {
  afterLast,
  joinsTwo,
  lastBefore,
  movedAsWritten,
  ofChore,
  ofEvent,
  ofSame,
  reminderOf,
  routineOf,
  tellsBesideThing,
  tellsWhy,
  toldToDo,
  withLastHour,
} from '#schedule/reminder-said'
import { cameWithinDay, type Reminder, reminderNamed, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { isOfBuild, rule } from '#schedule/rule-said'
import { newTimeTold } from '#schedule/time-put-right'
import { isDoneOf, isQuestion, saysOnly, tellsDone, withoutSigh } from '#wishes/answers'
import { isChore, isNotToBeForgotten } from '#wishes/chores'
import { isStillTalk, leansOnTalk } from '#wishes/leans-on-talk'
import { firstOf, folded, is, isThe, type Piece, says, said as words } from '#wishes/said'
import { flightWatched, ownFlight, servicesNamed, watchesFlight } from '#wishes/services'
import { bareThing, nameIn } from '#wishes/things'
import { isToldAsOrder } from '#wishes/told'
import type { Found, Order, ThingThere, Wish } from '#wishes/wish'

declare module '#core/records' {
  interface Message {
    /** The reminder that an answer speaks of, by its id on this device. */
    reminderId?: string
    /** It was only listed there: "no, every day" puts nothing right that was just set. */
    isListed?: true
    /** What is planned for a day or more was shown: "and Thursday?" asks for the next. */
    listsDay?: true
    /** By how many minutes it was put off just now. */
    putOffBy?: number
    /** An answer that asks when to remind of this, and one that asks what to remind of then. */
    untimed?: string
    /** How often it is to come, as the user has put it: "twice a day". */
    untimedEach?: string
    untold?: RuleArguments
    /** An answer that asks for the page to watch, with the order that named none. */
    watchedNowhere?: string
  }
}

/** Of "the rent reminder" and "el recordatorio del alquiler" what it is about. */
function nameOf(what?: string): string {
  const name = withoutOf(nameIn(what))
  const kind = firstOf(words(name).pieces, 'little', 'own')
  const rest = is(kind, 'planned') ? name.slice(kind!.end).trim() : ''
  const about = withoutOf(nameIn(rest))
  return about === rest ? name : about
}
const withoutOf = (name: string) =>
  name.replace(/^(?:(?:el|la|le|il|o)\s+)?(?:(?:del|della|dello|delle|du|des|do|da|vo[mn])(?!\p{L})\s*|dell['’])/iu, '')
const titled = ({ localId, text, name }: Reminder) => ({ id: localId, title: text || name || '' })
const waiting = () => schedulerMirrorRead20().filter(({ done, delivered }) => !done && !delivered)

/** "Monday's pickup" is known by its day. What comes several times is one. */
function withTimes(): ThingThere[] {
  const all = [...waiting(), ...cameWithinDay()]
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

/** "Add eggs to mondays list" is for the list of that day, and "on mondays list my tasks" comes each time: a model knows. */
const listOfDay = /(?<!\p{L})(?:to|on|onto|off|from)\s+\p{L}+days\s+(?:list|notes?)(?!\p{L})/iu

/** "By two hours", "back another hour" */
const byHowMuch =
  /^(?:(?:by|back(?: by)?|um|de|di)\s|d['’]\s?)(?:(another|noch|weitere|otr[ao]s?|encore|altr[aeio]|outr[ao]s?|mais)\s)?(.+)$/i

/** Of "the dentist to Tuesday", the name and the new time. Where another time is left over, a model reads it. */
function moved(said: string, verb = ''): { name: string; when: string } | null {
  const found = movedTo(said.replace(just, ' '), says(verb, 'putOff'))
  return found && timesIn(found.name).length === 0 && !/\d$/.test(found.name) ? found : null
}
const just =
  /,?\s+(?:just|only|nur|solo|sólo|só|juste|seulement)\s+(?:(?:for|für|por|per|para|pour)\s+)?(?=\p{L}+\W*$)/iu

function movedTo(what: string, isPutOff: boolean): { name: string; when: string } | null {
  for (const { index } of what.matchAll(/(?<!\S)(?=\S)|(?<=\p{Script=Han})(?=\p{Script=Han})/gu)) {
    const rest = what.slice(index)
    const [, more, amount = ''] = byHowMuch.exec(rest) ?? []
    const span = more && !wholeTime(amount) ? `an ${amount}` : amount
    // "Push it back two hours" counts from its hour, and not from now.
    if (wholeTime(span)?.said.fromNow) return { name: nameOf(what.slice(0, index)), when: `${span} later` }
    // "Postpone it an hour", and not "make it an hour"
    if (isPutOff && /^(?!in\s)\S+\s\S+$/i.test(rest) && wholeTime(rest)?.said.fromNow)
      return { name: nameOf(what.slice(0, index)), when: `${rest} later` }
    // "À 22h" is an hour, and "22h" alone a span.
    const when = wholeTime(rest) ? rest : rest.replace(/^(?:to|auf|a|à|for|für|por)\s/i, '')
    if (wholeTime(when) || shiftOf(when)) return { name: nameOf(what.slice(0, index)), when }
  }
  return null
}

/** "What do I have tomorrow?" With a calendar connected, a model looks there too. */
function isOfReminders(clause: string): boolean {
  const { marks } = words(clause)
  const hasCalendar = calendars().length > 0
  // "What's coming up?" names no day.
  const isOfAll = marks.has('planned') && marks.has('agenda') && !hasCalendar
  return isOfAll || (dayOfList(clause) !== null && (marks.has('planned') || !hasCalendar))
}

/** "Cancel the dentist appointment", "Set the title to Alarm": there may be a reminder of that name too. */
const isOfOther = (clause: string) => says(clause, 'site', 'calendar', 'part') && !says(clause, 'planned')

/** "10 more": a model that calls the alarm by a name of its own means the one that was told last, unless that is done. */
function asToldLast(name: string, clause: string, chat?: Chat): string {
  const isThere = findMeant([...waiting(), ...cameWithinDay()].map(titled), name).length > 0
  const last = spokenOf(chat)
  const isLast = !isNamed(name, clause) && !isThere && !last?.done && !isRatherOther(name, last)
  return (isLast && last?.localId) || name
}

/** "Maths homework" is as much "Do my maths hw" as the French homework that was spoken of last. */
function isRatherOther(name: string, last?: Reminder): boolean {
  const shared = (one?: Reminder) => (one ? wordsShared(titled(one).title, name) : 0)
  return waiting().some((one) => one.localId !== last?.localId && shared(one) >= Math.max(1, shared(last)))
}

function isNamed(name: string, clause: string): boolean {
  // "That one" is whatever was spoken of, and "the second one" tells its place alone.
  const isPointing = (piece: Piece) => is(piece, 'little', 'it', 'end') || ordinalIn(piece.text) !== null
  if (words(nameOf(name)).pieces.every(isPointing)) return false
  const said = folded(clause)
  // "The accountant" isn't said by "Wednesday then".
  const telling = folded(nameOf(name)).match(/[\p{L}\p{N}]{3,}/gu) ?? []
  return telling.some((word) => said.includes(word.slice(0, 5)))
}

/**
 * "Make it Saturday" is said of the reminder that was just set, "the first one" of those that were just listed, and "stop the
 * pills for today" ends no series, whatever a model makes of them.
 */
function asSaid(found: Found, clause: string, chat?: Chat): Found {
  const { what = '', way = '' } = found
  if (!way || way === 'show') return found
  const ofPart = way === 'delete' ? ofPartSaid(found, clause) : null
  if (ofPart) return ofPart
  // Of "both" each order has its own name.
  const isOpen = !says(clause, 'several', 'all') && !isNamed(what, clause)
  const twin = twinMeant(found, clause, chat)
  // A model that names what is there has understood it: "he texted, it's nine now".
  const there = [...waiting(), ...cameWithinDay()].map(titled)
  const isThere =
    there.some(({ title }) => folded(title) === folded(nameOf(what))) ||
    isPlainlyMeant(findMeant(there, nameOf(what)), there, nameOf(what))
  const ofDay = way === 'delete' && isOpen && !twin ? meantByDay(clause) : ''
  const pointed = isOpen && !twin && !isThere && !ofDay ? pointedTo(clause, chat) : undefined
  const isOther =
    pointed !== undefined &&
    (!what || (findMeant([titled(pointed)], nameOf(what)).length === 0 && !isRatherOther(what, pointed)))
  const name = twin?.localId ?? (ofDay || (isOther ? titled(pointed).title : what))
  const those = { ...found, what: name }
  // "Skip banjo today": a weak model pauses it, and it would never come again.
  if (way === 'pause' && skipsOnce(clause, what) && !says(clause, 'stop')) return { ...those, way: 'skip once' }
  const day = way === 'delete' ? (onlyThen.exec(clause)?.[1] ?? onlyDay(clause)) : ''
  return day ? { ...those, way: 'skip once', time: /^(?:this|die|est|cet|que|des)/i.test(day) ? '' : day } : those
}

/** "Skip banjo today", and not "skip the runs until further notice" */
const skipsOnce = (clause: string, what: string): boolean =>
  clause
    .split(/[,;.!]\s/)
    .some(
      (part) =>
        says(part, 'skip') &&
        words(part).pieces.every((piece) => piece.marks.size > 0 || wordsShared(piece.text, what) > 0),
    )

/**
 * "Cancel the tablets in the evening", of what comes each day at 8 and 20, leaves those of the morning, and "no tablets tonight" those of tomorrow.
 * Where none comes in the evening, the user sees that.
 */
function ofPartSaid(found: Found, clause: string): Found | null {
  const time = partSaid(clause)
  const { part, ...more } = time?.said ?? {}
  const those = remindersCalled(nameOf(found.what)).flatMap(({ id }) => reminderNamed(id) ?? [])
  const isSeries = those.length > 0 && those.every(({ rule, nextTs }) => nextTs && !isOnce(rule))
  if (!time || part === undefined || Object.keys(more).length > 0 || !isSeries) return null
  const [one, ...others] = those.filter(({ nextTs }) => isInPart(part, partsIn(nextTs!, userZone()).h))
  const isAlways = isOfEachDay(time, clause)
  if (!one) return isAlways ? { ...found, way: 'show' } : null
  return others.length > 0 ? null : { ...found, what: one.localId, ...(!isAlways && { way: 'skip once' }) }
}

/** "Drop the second one", and "tomorrow rather at quarter past", where two are called the same. */
function twinMeant({ what = '', time = '' }: Found, clause: string, chat?: Chat): Reminder | undefined {
  const those = remindersCalled(nameOf(what)).flatMap(({ id }) => reminderNamed(id) ?? [])
  const isTwin = those.length > 1 && those.every((one) => titled(one).title === titled(those[0]!).title)
  if (!isTwin) return undefined
  // "His dad takes Thursday", for which a model has written "school run on Thursday".
  const day = dayNamed(what)
  const isOfName = folded(titled(those[0]!).title).includes(folded(day))
  const named = isOfName ? undefined : onlyOn(dayOfList(day), those)
  if (named) return named
  const place = ordinalIn(clause)
  if (place === null) return twinOfDay(those, time, clause, chat)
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
function meantByDay(clause: string): string {
  const named = dayNamed(clause)
  const day = named && dayOfList(named)
  const namesNothing = (piece: Piece) =>
    is(piece, 'little', 'it', 'time', 'when', 'take', 'not', 'planned', 'alarm', 'too', 'end', 'asks', 'please')
  if (!day || !words(clause).pieces.every(namesNothing)) return ''
  const those = waiting().filter(({ rule }) => comesOn(day, rule) !== null)
  const [one, ...others] = those
  if (!one || those.some(({ rule }) => !isOnce(rule))) return ''
  return others.length === 0 ? one.localId : named
}

/** By its place in the list right above, or as "it", where the words name nothing else. */
function pointedTo(clause: string, chat?: Chat): Reminder | undefined {
  const place = ordinalIn(clause)
  if (place !== null) {
    const rows = namesLast(chat).split('\n')
    const listed = rows.flatMap(
      (row) => (/^[-*\d]/.test(row) && waiting().find((one) => row.includes(titled(one).title))) || [],
    )
    return listed.length > 1 ? listed.at(place < 0 ? place : place - 1) : undefined
  }
  const isKnown = ({ marks, text }: Piece) => marks.size > 0 || wholeTime(text) !== null
  return words(clause).pieces.every(isKnown) ? justSet(chat) : undefined
}

/** "This Friday only" */
function onlyDay(clause: string): string {
  const time = isOnly.test(clause) ? timeIn(clause) : null
  const isDay = time && !time.said.every && !time.said.clock && !isOfEachDay(time, clause)
  return isDay ? clause.slice(time.start, time.end) : ''
}
const isOnly = /(?<!\p{L})(?:only|just|nur|solo|sólo|solamente|juste|seulement|soltanto|só|apenas)(?!\p{L})|只|仅/iu

const onlyThen =
  /(?<!\p{L})(?:for|just|only|für|nur|por|solo|sólo|para|pour|juste|seulement|per|só) (today|tonight|tomorrow|this time|heute|morgen|diesmal|dieses mal|hoy|mañana|esta vez|aujourd['’]hui|ce soir|demain|cette fois|oggi|stasera|domani|questa volta|hoje|amanhã|desta vez)(?!\p{L})/iu

/** "Push it to 11, just tonight" */
const onlyOnce =
  /(?<!\p{L})(?:(?:just|only)(?: for)? (?:today|tonight|tomorrow|now|once)|(?:just |only )?(?:this (?:once|time)|for once)|(?:today|tonight|tomorrow|once) only|ausnahmsweise|(?:dies(?:es )?mal|nur (?:für )?(?:heute|morgen|einmal|jetzt))|(?:solo|sólo|só)(?: (?:por|para|per))? (?:hoy|mañana|esta (?:noche|vez)|oggi|domani|stasera|questa volta|hoje|amanhã|esta noite|desta vez)|(?:juste|seulement)(?: pour)? (?:aujourd['’]hui|ce soir|demain|cette fois)|(?:por )?esta vez|(?:per )?questa volta|(?:pour )?cette fois|desta vez|就这次|只今[天晚])(?!\p{L})/iu

const changes: Readonly<Record<string, string>> = {
  ...{ move: 'Move the reminder', done: 'Mark it done', pause: 'Pause the reminder', delete: 'Delete the reminder' },
  ...{ skip: 'Skip it this time', 'skip once': 'Skip it this time' },
}

/** All but what shows, moves, rewords or resumes one: the reminder then doesn't come, or comes now. */
const endedBy: Readonly<Record<string, readonly string[]>> = {
  ...{ delete: ['take', 'wipe'], pause: ['stop', 'finish'], done: ['done', 'ticks', 'finish'] },
  ...{ skip: ['skip'], 'skip once': ['skip'], run: ['run', 'start'] },
}

const ways: Readonly<Record<string, NonNullable<Order['reminderOrder']>['wants']>> = {
  ...{ done: 'done', pause: 'pause', delete: 'remove', move: 'change', reword: 'reword', show: 'list' },
  'move once': 'change',
  ...{ resume: 'resume', run: 'run', skip: 'skip', 'skip once': 'skip' },
}

/** As models write them by themselves: what isn't known would only show the reminder. */
const otherWays: Readonly<Record<string, string>> = {
  ...{ cancel: 'delete', remove: 'delete', list: 'show', complete: 'done', finish: 'done' },
  ...{ postpone: 'move', reschedule: 'move', snooze: 'move once' },
}

/** "Push the Swahili goal out by two months": many a model takes whatever has a date for a reminder. */
const waysOfRecords: Readonly<Record<string, string>> = {
  ...{ move: 'postpone', 'move once': 'postpone', reword: 'rename', delete: 'delete' },
}

/** "The 8 o'clock one and make it half past" says more than which one is meant. */
const isAllOf = (name: string, title: string): boolean =>
  words(name).pieces.every(
    (piece) =>
      is(piece, 'time', 'amount', 'little', 'all', 'it', 'planned', 'remind', 'alarm', 'ticks', 'please', 'end') ||
      folded(title).includes(folded(piece.text).slice(0, 4)),
  )

/** What came hours ago, and was never ticked. Whoever moves a reminder means one that is still to come, or has just come. */
const isLongOver = ({ delivered, deliveredAt, nextTs }: Reminder) =>
  Date.now() - ((delivered ? deliveredAt : nextTs) || Date.now()) > 3 * 3_600_000

/**
 * By what it is about, or by its hour: "the one at 18:00", and of two that are called the same "fold the dough 15:40". "Probe" is
 * the one that has just come, and no "Probefahrt".
 */
function remindersCalled(name: string, isMoved = false): { id: string }[] {
  const own = waiting().find(({ localId }) => localId === name)
  if (own) return [titled(own)]
  const isMeant = (one: Reminder) => !isMoved || !isLongOver(one)
  const there = waiting().filter(isMeant).map(titled)
  const closest = findMeant([...there, ...cameWithinDay().filter(isMeant).map(titled)], name)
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

/** "Which reminders do I have in March?", and neither "Can I get a reminder at 9?" nor "Should I stop those of Monday?" */
const asksOfSpan = (clause: string, chat?: Chat) =>
  goesOnFromDay(clause, chat) ||
  (isQuestion(clause) &&
    says(clause, 'planned') &&
    !says(clause, 'put', 'take', 'move', 'mend', 'stop', 'make', 'becomes') &&
    !timeIn(clause)?.said.clock &&
    spanOfList(clause) !== null)

/** What the user had said before this message. */
function saidBeforeLast(chat: Chat | undefined, clause: string): string {
  const said = chat?.messages.flatMap(({ role, content }) => (role === 'user' ? content : [])) ?? []
  return said.at(said.at(-1)?.includes(clause) ? -2 : -1) ?? ''
}
const asksOfDay = (text: string): boolean => isQuestion(text) && says(text, 'agenda') && spanOfList(text) !== null

/** "And Thursday?", "und nächste Woche?", right after what is planned for tomorrow was shown */
const goesOnFromDay = (clause: string, chat?: Chat): boolean =>
  (lastSaid(chat)?.listsDay === true || asksOfDay(saidBeforeLast(chat, clause))) &&
  (isQuestion(clause) || is(words(clause).pieces[0], 'and')) &&
  words(clause).pieces.every((piece) => is(piece, 'and', 'little', 'time', 'when', 'agenda', 'planned', 'end')) &&
  calendars().length === 0 &&
  !timeIn(clause)?.said.clock &&
  spanOfList(clause) !== null

/** "Delete my reminders" means more than the one that was spoken of last. Of the Italian word only its article tells. */
const isOfMany = ({ take, planned = '', what, all }: Found, clause: string) =>
  take !== undefined &&
  planned !== '' &&
  !what &&
  !all &&
  (/(?:s|en)$/i.test(planned) || (/^promemoria$/i.test(planned) && !/(?<!\p{L})(?:il|quel|questo) /iu.test(clause)))

/** "Skip tomorrow's", "skip the news on Friday": once, where it comes again and again. */
function skipped(what: string, last?: Reminder): Order['reminderOrder'] | null {
  const time = timeIn(what)
  const untimed = time ? `${what.slice(0, time.start)} ${what.slice(time.end).replace(/^['’]s(?!\p{L})/u, '')}` : what
  // "The next rent reminder" is the one that comes next of these.
  const next = words(untimed).pieces.filter((piece) => is(piece, 'onward'))
  const rest = next.reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, untimed.trim())
  const isIt = words(rest).pieces.every((piece) => is(piece, 'little', 'it', 'planned', 'remind', 'please', 'end'))
  const when = time ? what.slice(time.start, time.end) : ''
  const day = dayOfList(when)
  const isThen = ({ rule }: Reminder) => isOnce(rule) === false && (!day || comesOn(day, rule) !== null)
  const series = waiting().filter(isThen).map(titled)
  const named = isIt ? series.filter(({ id }) => id === last?.localId) : remindersCalled(nameOf(rest))
  // "Skip Friday" may be said of a training plan.
  const [only, ...others] = isIt && named.length === 0 && says(rest, 'planned') ? series : named
  return only && others.length === 0 ? { wants: 'skip', task: only.id, ...(when && { when }) } : null
}

/** Another one is called the same, or it is the same at another hour. */
function hasTwin(id: string): boolean {
  const title = titled(reminderNamed(id)!).title
  return waiting().filter((one) => titled(one).title === title).length > 1
}

/** "He needs no evening pill any more", moved to "every day 8:00": it comes then already, and that is no evening. */
function isOneOfSeveral(what: string, time = ''): boolean {
  const clock = wholeTime(time)?.said.clock
  const hours = remindersCalled(nameOf(what)).map(({ id }) => reminderNamed(id)?.rule?.time)
  return clock !== undefined && hours.length > 1 && hours.includes(hourText(clock))
}

/** "Five more minutes" and "I'm up" are said of the alarm that has just rung, and not of that for Friday, which is called the same. */
function isOfThatJustCame(name: string, wants: string, when: string): boolean {
  const last = cameJustNow()
  const isOfNow = wants === 'done' || (wants === 'change' && wholeTime(when)?.said.fromNow !== undefined)
  return isOfNow && last?.delivered === true && folded(titled(last).title) === folded(name)
}

/** What has got another time is still to come, though a weak model would delete it. */
function asMoved(found: Found, clause: string): Found {
  const [one, ...others] = found.way === 'delete' ? remindersCalled(nameOf(found.what)) : []
  const time = one && others.length === 0 ? newTimeTold(clause, reminderNamed(one.id)?.nextTs) : null
  return time ? { ...found, way: 'move', time } : found
}

/** What is to become of something that is planned. Null where nothing of that name is. */
function planned(found: Found, chat?: Chat): Order['reminderOrder'] | null {
  const { what = '', way = '', time = '', all, skip, take, move, later, alarm } = found
  if (all) return { wants: 'clear' }
  // "Cancel the next rent reminder" ends no series.
  const once = skip || (take && says(what, 'onward')) ? skipped(what, spokenOf(chat)) : null
  if (once || skip) return once
  const { last, hasCome } = meantUnnamed(found, chat)
  const change = newTimeIn(found, hasCome)
  if ((move || later) && !change) return null
  // "No, I need that every day" puts right what was just set, and nothing that was only listed.
  if (says(move ?? '', 'no') && lastSaid(chat)?.isListed) return null
  const wants = ways[way] ?? (change ? 'change' : wantsIn(found))
  if (wants === 'list') return what && !way ? null : { wants, ...(what && { task: nameOf(what) }) }
  const { name, when } = change ?? { name: nameOf(what || alarm), when: time }
  const { task, isOneHour } = taskCalled(name, wants, when, last)
  if (!task || (wants === 'done' && !name && !hasCome)) return null
  if (wants === 'reword') return time ? { wants, task, text: begunLarge(time) } : null
  const minutes = wants === 'change' && task === last?.localId ? minutesOfTimer(when, chat) : null
  return {
    wants,
    task,
    ...(way === 'move once' && { isOneTime: true as const }),
    ...(isOneHour && { isOneHour }),
    ...(wants === 'change' && { when: minutes ? `in ${minutes} minutes` : when }),
    ...(wants === 'skip' && time && { when: time }),
  }
}

/** The reminder that is meant where none is named. "Done" and "later" alone are said of what has just come, or of a promise. */
function meantUnnamed(
  { what, move, later, done }: Found,
  chat?: Chat,
): { last?: Reminder | undefined; hasCome: boolean } {
  const spoken = spokenOf(chat)
  const meanwhile = (done || later) && !what && !move && !spoken ? cameMeanwhile(chat) : undefined
  const last = spoken ?? meanwhile
  const isDue = lastSaid(chat)?.id20?.startsWith('due-')
  return { last, hasCome: Boolean(meanwhile || cameAbove(chat) || last?.kind === 'commitment' || isDue) }
}

function newTimeIn({ what = '', move, later }: Found, hasCome: boolean): { name: string; when: string } | null {
  if (move) return moved(what, move)
  if (!later) return null
  return !what && hasCome && isJustLater(later) ? { name: '', when: inAWhile } : moved(`${what} ${later}`)
}

const wantsIn = ({ done, stop, resume, take }: Found) =>
  done ? 'done' : stop ? 'pause' : resume ? 'resume' : take ? 'remove' : 'list'

/** Of several, the name remains, and the user is asked. */
function taskCalled(name: string, wants: string, when: string, last?: Reminder): { task: string; isOneHour: boolean } {
  const named = isOfThatJustCame(name, wants, when)
    ? [titled(cameJustNow()!)]
    : remindersCalled(name, wants === 'change' || wants === 'reword')
  const [one, ...others] = named
  if (one && others.length === 0) {
    return { task: one.id, isOneHour: name !== titled(reminderNamed(one.id)!).title && hasTwin(one.id) }
  }
  return { task: name ? (one ? name : '') : (last?.localId ?? ''), isOneHour: false }
}

/** "Die Erinnerung um 8 kannst du löschen", and whatever else becomes of "the reminder" */
const isOfOneThere = (clause: string) =>
  words(clause).pieces.some(
    (piece, at, pieces) => is(piece, 'planned') && (says(clause, 'take', 'stop') || isThe(pieces[at - 1])),
  )

/** "Turn off the alarm tomorrow" sets none, and "Build a countdown" or "Make a page with a countdown" wants an app. */
function ends(message: string): boolean {
  const lead = words(message).pieces.find(
    ({ marks }) => !marks.has('please') && !marks.has('end') && !marks.has('time'),
  )
  const isApp = lead?.marks.has('make') && says(message, 'app', 'sheet')
  return isApp || (['take', 'stop', 'finish', 'quit', 'build'] as const).some((mark) => lead?.marks.has(mark))
}

/** What a reminder is seldom told besides. */
const more = {
  chat: 'another chat to tell it in',
  quiet: 'hours of silence, as 22:00-07:00',
  aloud: 'yes, where it is to be read aloud',
}

/** "Out loud tomorrow at nine to call Ann" is no part of what is to be done. */
function withoutHow<Given extends Found>(found: Given): Given {
  return found.what ? { ...found, what: howItComes(found.what).rest } : found
}

/** "Tablets every day at 8 and at 20": a small model writes the first hour alone, and nobody would take those of the evening. */
function withAllHours<Given extends Found>(found: Given, clause: string): Given {
  const { every, clock, moreClocks } = wholeTime(found.time ?? '')?.said ?? {}
  const [told, ...others] = timesIn(clause).filter(({ said }) => said.clock)
  const isCut = every && clock && !moreClocks && told?.said.every && told.said.moreClocks && others.length === 0
  const isOne = [told?.said.clock, ...(told?.said.moreClocks ?? [])].some((one) => isSameOnDial(one, clock))
  return isCut && isOne ? { ...found, time: clause.slice(told.start, told.end) } : found
}

/** "Order the cake, two days before", right after the birthday */
function besideLast(found: Found, chat?: Chat): Found {
  const { nextTs } = justSet(chat) ?? {}
  const minutes = found.time && nextTs ? shiftOf(found.time) : null
  if (!nextTs || !minutes) return found
  return { ...found, time: clockText(nextTs + minutes * 60_000, userZone()) }
}

/**
 * "An hour before the dentist", and "30 min before" right after something was set: when that is, is known here. Many a small model takes it for
 * "in an hour".
 */
function beforeEvent(clause: string, chat?: Chat): { time: string; of: string; what: string } | null {
  const { minutes, event, thing: own } = beforeWhat(clause) ?? {}
  // "The meeting is tomorrow at 3, remind me half an hour before" speaks of no earlier one.
  if (!minutes || (!event && namesItsEvent(clause))) return null
  const called = (name: string) => remindersCalled(nameOf(name)).map(({ id }) => reminderNamed(id))
  // "Before the flight to check in", and neither "before the trip to Rome"
  const isMore = event && called(event).length === 0 && timesIn(event).length === 0
  const [name = '', ...toDo] = isMore ? event.split(purpose) : [event]
  const thing = own || toDo.join(' ')
  const those = name ? called(name) : [justSet(chat)]
  const [one, ...others] = those
  if (
    !one?.nextTs ||
    others.length > 0 ||
    hasTwin(one.localId) ||
    !isOnce(one.rule) ||
    one.nextTs - minutes * 60_000 < Date.now()
  )
    return null
  const textAt = (at: number) => clockText(at, userZone())
  const of = titled(one).title
  return { time: textAt(one.nextTs - minutes * 60_000), of, what: thing || `${of}, ${textAt(one.nextTs).slice(11)}` }
}

function namesItsEvent(clause: string): boolean {
  const { pieces } = words(clause)
  const wish = pieces.findIndex((piece) => is(piece, 'remind', 'planned', 'alarm'))
  const isTold = pieces.slice(0, Math.max(0, wish)).some(({ marks }) => marks.size === 0)
  return isTold || timesIn(withoutRelative(clause)).length > 0
}

const purpose = /\s(?:to|para|pra|pour|per)\s/iu

/** A model that has reckoned the hour itself may know more: "two hours before we have to leave". */
function besideEvent(found: Found, clause: string, chat?: Chat): Found {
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

/** At two in the night, "half past four" is soon for a nurse on duty, and in the afternoon for whoever goes to bed. */
function mayBeTonight(clause: string): boolean {
  const time = timeIn(clause)
  const { h, mi } = partsIn(Date.now(), userZone())
  const { clock } = time?.said ?? {}
  const isBare = time && isHour(time) && clock && !clock.isExact && time.said.part === undefined
  return Boolean(isBare && h < 3 && clock.h < 6 && clock.h * 60 + clock.mi > h * 60 + mi)
}

/** "They need me at 9:10 instead" names no day, and a model that orders a reminder for it writes "today 9:10". */
function withoutDayMadeUp(time: string, clause: string): string {
  const { said } = wholeTime(time) ?? {}
  const isOfToday = said?.plusDays === 0 && said.clock !== undefined
  const heard = timesIn(clause)
  const [hour = ''] = /\d{1,2}:\d\d$/.exec(time) ?? []
  return isOfToday && hour && heard.length > 0 && heard.every(isHour) ? hour : time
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

/** "The oven man" is called so, and comes once. "No, it's Hanna I need to ring" makes another thing of it. */
const isSameThing = (what: string, one: Reminder): boolean =>
  isOnce(one.rule) && [...contentWords104(what)].every((word) => folded(one.text ?? '').includes(folded(word)))

function create({ text, args }: SpokenReminder, kind: string, found: Found, clause: string, chat?: Chat): Order {
  // A model at home has no columns for these.
  const wish = words(clause).pieces.find((piece) => is(piece, 'remind', 'alarm'))
  const [before, behind] = [clause.slice(0, wish?.start ?? 0), clause.slice(wish?.end ?? 0)]
  // "In the Garden chat, remind me tomorrow …"
  const how = { ...howItComes(before.replace(/[,，\s]+$/, '')).how, ...howItComes(behind.trim()).how }
  const { time, chat: place = how.chat, quiet, aloud = how.aloud ?? asksAloud(clause) } = found
  const extra = {
    ...(place && { deliverChat: place }),
    ...(quiet && { quietHours: quiet }),
    ...(aloud && { speak: true }),
  }
  return orderOf({ kind, text, args: { ...args, ...extra } }, clause, time === undefined, chat)
}

/** The address or the number of a flight alone, where the app has just asked for it. */
function placeGiven(clause: string, chat?: Chat): Partial<Order> | null {
  const wanted = lastSaid(chat)?.watchedNowhere
  if (!wanted) return null
  const ident = ownFlight(wanted) ? flightIn(clause, true) : ''
  const [address = ident, ...others] = addressesSaid(clause)
  const isPart = ({ text }: Piece) => ident.includes(text.replace(/\s/g, '').toUpperCase())
  const isAlone = words(ident ? clause : clause.replace(address, ' ')).pieces.every(
    (piece) => is(piece, 'little', 'please', 'end', 'yes', 'flight') || isPart(piece),
  )
  if (!address || others.length > 0 || !isAlone) return null
  if (ident) return { schedule105: { action: 'watch', watchTarget: `${ident}, ${wanted}` } }
  return { watchOrder: { ...watchIn(wanted, Date.now(), userZone()), url: watchUrlFromText106(address) } }
}

/** "Notify me if flight KQ100 is delayed": nobody knows when that will be. */
function isForNewsOfFlight(clause: string): boolean {
  const { pieces, marks } = words(clause)
  const at = pieces.findIndex((piece) => is(piece, 'remind'))
  const wish = pieces[at]
  const isFirst = wish !== undefined && pieces.slice(0, at).every((piece) => is(piece, 'please', 'end', 'could'))
  const rest = pieces.slice(at + 1).filter((piece) => !is(piece, 'please'))
  const isOne = !rest.slice(1, -1).some((piece) => is(piece, 'and', 'end', 'time'))
  const isOnNews = onNews.test(clause.slice(wish?.start).replace(/[,\s]+/g, ' '))
  return isFirst && isOne && isOnNews && marks.has('delayed') && flightWatched(clause) !== ''
}

/** "Tell me when there's something new in Notion": nothing else is said, and the service is there. */
function isForNewsAtService(clause: string): boolean {
  const [id, ...others] = servicesNamed(clause)
  const rest = id ? clause.replace(new RegExp(escapePattern(serviceName(id)), 'i'), ' ') : ''
  return (
    others.length === 0 &&
    state.connectors76[id ?? '']?.state === 'connected' &&
    // "Remind me about the new Notion" asks for none.
    says(rest, 'newly') &&
    says(rest, 'whatever') &&
    says(rest, 'remind', 'watch') &&
    saysOnly(rest, 'remind', 'watch', 'once', 'whatever', 'newly', 'there', 'own', 'little')
  )
}

const onNews =
  /^(?:\S+ ){1,4}(?:if|when|once|as soon as|wenn|falls|sobald|si|cuando|en cuanto|quand|dès que|se|quando|appena|assim que) /i

/** "What's on tomorrow?" "Remind me at ten to mow the lawn, then": an hour of that day, and not of tonight. */
function isOfDayBefore(clause: string, chat?: Chat): boolean {
  const [only, ...others] = timesIn(clause).map(({ said }) => said)
  if (!only?.clock || others.length > 0 || Object.keys(only).length > 1) return false
  const before = saidBeforeLast(chat, clause)
  return isQuestion(before) && timesIn(before).some(({ said }) => Boolean(said.plusDays || said.weekdays || said.date))
}

const isApartFrom = (last: string, clause: string): boolean =>
  /[,;.!–-]\s*(?:(?:and|und|y|et|e|please|bitte)\s+)?$/iu.test(clause.slice(0, clause.lastIndexOf(last)))

const isThere = () => isAble('reminders')

const isSpokenLately = (chat: Chat): boolean =>
  chat.messages.slice(-latest).some(({ reminderId, isListed }) => reminderId && !isListed && reminderNamed(reminderId))
/** The message itself, and two exchanges before it. */
const latest = 5

/** "They're on. 35 min" */
const namesSpan = (message: string): boolean =>
  message.split(/[.,;!?]+\s+/).some((part) => wholeTime(part)?.said.fromNow !== undefined)

/** "Il 20 è il compleanno di Sara, ricordamelo alle 9" and "tomorrow's the deadline, remind me at 10": the hour is of that day. */
const ofItsDay =
  /^(?:(?:il|el|le|der|am|the|(?:o )?dia) \d{1,2}(?![\d:])|(?:today|tonight|tomorrow)['’]?s (?:the|my|our|a) )/iu

/** "A nudge at nine would be good": nothing to be reminded of. */
const judgesIt = /^(?:would be|wäre|sería|serait|sarebbe|seria)(?!\p{L})/iu

/** "The bins again on Monday" and "again, in one minute", and not "answer the nursery, Mia is back again on Monday" */
function isAgain(clause: string): boolean {
  const [lead = '', ...rest] = clause.split(/[,;]\s*/)
  const isTimeAlone = () => saysOnly(lead, 'again') && wholeTime(rest.join(', ').replace(/[.!]+$/, '')) !== null
  return (rest.length === 0 || isTimeAlone()) && !says(clause, 'write', 'tells')
}

/** "Remind me about the needle on Friday instead", and not "to clean the coop instead" */
const movesOne = (clause: string) => takesPlaceOf.test(clause) && ofOneThere.test(clause)
const ofOneThere = /(?<!\p{L})(?:about (?:the|my)|an d(?:ie|en|as)|del?|della?|du|d[ao]) \p{L}/iu
const takesPlaceOf =
  /(?<!\p{L})(?:instead|stattdessen|lieber|en vez|en su lugar|mejor|plutôt|à la place|invece|piuttosto|em vez|ao invés)(?!\p{L})/iu

/**
 * "That's why I always carry that card", of which a weak model makes a reminder for no hour: nobody who has only told something wants to be asked
 * when. "Need to ring the bank" is to be done, and so is what goes on from a reminder.
 */
function asksNeedlessly({ time = '', what = '' }: Found, message: string, chat?: Chat): boolean {
  const isTimed = [time, message].some((text) => timesIn(text).some(({ said: { clock, fromNow } }) => clock || fromNow))
  if (isTimed || spokenOf(chat) || isUnlisted(message) || isToldAsOrder(message)) return false
  return (
    !says(message, 'remind', 'alarm', 'know', 'aim', 'begs', 'time', 'when', 'chore', 'yes') &&
    !isChore(words(what).pieces)
  )
}

/** "No, sorry, the 13th" and "Thursday was fine" hold nothing to be reminded of, though a weak model finds it there. */
function isOnlyTalk(what = ''): boolean {
  const { pieces } = words(what)
  const isTalk = (piece: Piece) =>
    is(piece, 'no', 'not', 'mend', 'been', 'praise', 'thanks', 'please') && !is(piece, 'repair')
  // "It" alone may be anything.
  return pieces.some(isTalk) && pieces.every((piece) => isTalk(piece) || is(piece, 'little', 'end'))
}

export const wishes: Wish[] = [
  {
    name: 'background',
    brief: '',
    told: { question: 'what is to be answered or found out while the user is away' },
    signs: ['away'],
    isThere: () => late.askInBackground !== undefined,
    isMeant: (_, message) => says(message, 'away'),
    isOwnAnswer: true,
    act: async ({ question = '' }, chat) => (await late.askInBackground?.(question, chat)) ?? true,
  },
  {
    name: 'planned',
    brief: 'reminders there',
    told: {
      what: 'which reminder',
      way: 'show, move, move once, reword, skip once, done (this time alone), pause, resume, run or delete (for good)',
      time: 'new time, the day to skip, or new words',
    },
    settles: (found) => (otherWays[found.way ?? ''] ? { ...found, way: otherWays[found.way!]! } : found),
    pointsTo: 'what',
    asksWhich: true,
    ends({ way = '' }) {
      const by = endedBy[way]
      return by && { by, of: 'what' }
    },
    quotes: ({ way }) => (way === 'reword' ? ['time'] : []),
    reads: ({ way }) => way === 'show',
    isHarmless: ({ way }) => way !== 'delete' && way !== 'run' && way !== 'reword',
    // "Is a reminder the same as an alarm?" asks for none of them.
    isMeant: ({ way }, message) => way !== 'show' || says(message, 'own', 'show', 'time', 'when', 'agenda', 'there'),
    // "It's sourdough", of the bread that is to come out, is only told: a reminder keeps its words, unless some of them are meant.
    isPossible({ way, what = '', time = '' }, message, chat) {
      // "When should I remind you?" – "Never mind": there is none yet that could go.
      if (way === 'delete' && lastSaid(chat)?.untimed) return findMeant(waiting().map(titled), nameOf(what)).length > 0
      return (
        way !== 'reword' ||
        isToldAsOrder(message) ||
        says(message, 'no', 'not', 'mend', 'rename', 'changed', 'move') ||
        wordsShared(what, time) > 0
      )
    },
    offer: ({ way = '' }) => changes[way] ?? 'Change the reminder',
    names: () => Array.from(new Set([...waiting(), ...cameWithinDay()].map(({ text = '' }) => text))),
    unmet(found, clause, chat) {
      const { what = '', way = '' } = found
      const name = nameOf(what)
      const there = [...waiting(), ...cameWithinDay()].map(titled)
      const isKnown =
        isAllOf(name, '') ||
        asToldLast(name, clause, chat) !== name ||
        isPlainlyMeant(findMeant(there, name), there, name) ||
        remindersCalled(name).length === 1 ||
        recordsCalled(what, waysOfRecords[way] ?? '').length > 0
      return isKnown
        ? null
        : { names: [name], there: withTimes(), meant: ([title = what]) => ({ ...found, what: title }) }
    },
    isThere,
    // "Can you make it 10 instead", after a question between
    isNear: (chat, message) => spokenOf(chat) !== undefined || (says(message, 'move', 'mend') && isSpokenLately(chat)),
    isAtHand({ what = '', way = '' }) {
      const last = ['done', 'skip once'].includes(way) ? cameJustNow() : undefined
      // "Practice banjo", of "Practice banjo for 15 minutes"
      const [named, ...others] = findMeant([...waiting(), ...cameWithinDay()].map(titled), nameOf(what))
      const isOnly = named !== undefined && others.every(({ title }) => title === named.title)
      return last !== undefined && !last.done && isOnly && named.title === titled(last).title
    },
    signs: [
      'planned show',
      'planned take',
      'planned drop',
      'planned move',
      'planned stop',
      'planned skip',
      'planned asks',
      'watch asks',
    ],
    sure: [
      ...['= planned time when show asks ?', '= agenda time when planned ?'],
      ...[
        'show? planned!',
        'asks planned!',
        'take all planned',
        'take what planned',
        'take planned what',
        'take planned',
        'take what',
        'take alarm',
      ],
      ...[
        'take it? again?',
        'move what planned onto? what',
        'move planned what',
        'move? move it? what',
        'what later',
        'later',
      ],
      ...[
        'yes? done what?',
        'what done',
        'skip it',
        'skip what',
        'skip planned what',
        'skip what planned what?',
        'stop it',
        'stop what planned?',
        'stop planned what',
        'resume it',
        'resume what planned?',
        'resume planned what',
      ],
      '*',
    ],
    isSure: (found, clause, chat) =>
      putRight(clause, chat) !== null ||
      asksOfSpan(clause, chat) ||
      (planned(found, chat) !== null &&
        !isOfMany(found, clause) &&
        // "All of them 10 minutes earlier": which they are, a model knows.
        !((found.move ?? found.later) !== undefined && says(clause, 'all')) &&
        !(found.move !== undefined && wantsNewOne(clause)) &&
        (found.place === undefined ? !isOfOther(clause) : isOfReminders(clause))),
    needsNoOrder: (found, clause, chat) =>
      putRight(clause, chat) !== null ||
      asksOfSpan(clause, chat) ||
      planned(found, chat)?.wants === 'list' ||
      // "No, at ten"
      (found.move !== undefined && Boolean(lastSaid(chat)?.reminderId) && wholeTime(found.what ?? '') !== null) ||
      (found.later !== undefined && !moved(`${found.what} ${found.later}`)?.name) ||
      (found.done !== undefined &&
        tellsDone(clause) &&
        isDoneOf(clause, reminderNamed(planned(found, chat)?.task)?.text ?? '')),
    order: (told, clause, chat) => {
      const given = asSaid(asMoved(told, clause), clause, chat)
      const { way = '', what = '' } = given
      const another = way === 'move' ? ofSame(withoutSigh(clause).split(/[,;.]\s/)[0]!, chat) : null
      // "And Friday too, they always lose it": a weak model moves the one of Thursday.
      if (another) return create(another, 'say', {}, clause, chat)
      const isPutOff = way.startsWith('move') && isJustLater(given.time || clause) && cameJustNow() !== undefined
      const time = isPutOff
        ? inAWhile
        : isOneOfSeveral(what, given.time)
          ? given.time!
          : movedAsWritten(timeForSeries(given, clause, chat), clause)
      const found = { ...given, ...(time && { time }) }
      const correction = way ? null : putRight(clause, chat)
      if (!way && asksOfSpan(clause, chat))
        return { intent: 'schedule_action', reminderOrder: { wants: 'list', when: clause } }
      if (correction) return { intent: 'schedule_action', reminderOrder: correction }
      const there = planned(found, chat)
      const ofDay = there?.wants === 'remove' ? leftOutOf(reminderNamed(there.task), clause) : null
      if (ofDay) return { intent: 'schedule_action', reminderOrder: ofDay }
      // "Ask me again in 15" is said of the reminder that has just come, though there is a task of that name.
      const last = cameJustNow()
      const hasCome = last !== undefined && findMeant([titled(last)], nameOf(what)).length > 0 && !says(clause, 'task')
      const ofRecord = there || hasCome ? '' : (waysOfRecords[way] ?? '')
      if (what && !hasCome && recordsCalled(what, ofRecord).length > 0) return recordOrder(what, ofRecord, time)
      // A model may name what isn't there: then the answer says so.
      const order = there ?? { wants: ways[way] ?? 'list', task: asToldLast(what, clause, chat), when: time }
      if (order.wants === 'list' && spanOfList(clause))
        return { intent: 'schedule_action', reminderOrder: { ...order, when: clause } }
      const isOneTime = order.wants === 'change' && onlyOnce.test(clause)
      return { intent: 'schedule_action', reminderOrder: isOneTime ? { ...order, isOneTime } : order }
    },
  },
  {
    name: 'reminder',
    told: { time: 'as “tomorrow 18:00” or “every month on the 1st 9:00”', what: 'what' },
    more,
    isCommon: true,
    quotes: () => ['time', 'what'],
    keeps: 'deeds',
    offer: 'Set a reminder',
    isThere,
    signs: ['remind', 'alarm', 'chore ahead'],
    sure: [
      'remind? again what?',
      'what again',
      'remind what count',
      'remind what?',
      'know what',
      'what remind what?',
      'alarm what',
      'what alarm what?',
      '*',
    ],
    heads: ['= remind time sought'],
    repeated: eachByItself,
    isSure(given, clause, chat) {
      if (given.head) return Boolean(given.time && reminderOf(given, chat, clause)?.args)
      if (ofEvent(clause)) return ofEvent(clause)!.kind === 'say'
      if (ofChore(clause, chat) || ofSame(clause, chat) || (given.remind && beforeEvent(clause, chat))) return true
      // "To fill in the log" wants nothing written down besides, as "…, note it" does.
      if (given.count && !isApartFrom(given.count, clause)) return false
      const found = withoutHow(given)
      const reminder = reminderOf(found, chat)
      if (!reminder || isOfOneThere(clause) || (movesOne(clause) && waiting().length > 0)) return false
      // "…, and how long do eggs take?"
      if (/[?？]\s*$/.test(clause) && !says(clause, 'could', 'yes')) return false
      if (found.time === undefined && (joinsTwo(clause, found.what) || ofItsDay.test(reminder.text))) return false
      if (found.time === undefined && judgesIt.test(reminder.text)) return false
      if (found.alarm) return reminder.args !== null || namesSeconds(found.what ?? '')
      if (found.time === undefined && tellsBesideThing(reminder.text)) return false
      const { untimed, untold } = lastSaid(chat) ?? {}
      const isOrdered =
        found.time !== undefined ||
        found.remind ||
        (found.again && reminder.text && isAgain(clause)) ||
        isNotToBeForgotten(found)
      // "Monday is my birthday" answers no "When?".
      const isAnswer = untimed ? reminder.text === untimed : untold && timesIn(found.what ?? '').length === 0
      return Boolean(isOrdered || isAnswer)
    },
    leavesOpen(given, clause, chat) {
      const { untimed, untold } = lastSaid(chat) ?? {}
      const found = withoutHow(given)
      if (untimed || untold || found.alarm || lacksModel() || ofSame(clause, chat)) return false
      if (beforeEvent(clause, chat)) return tellsWhy(clause)
      if (isOfDayBefore(clause, chat) || mayBeTonight(clause)) return true
      const ofLater = ofEvent(clause)
      if (!ofLater && tellsWhy(clause)) return true
      const { text = '' } = ofLater ?? reminderOf(found, chat) ?? {}
      if (isStillTalk(text)) return true
      return (
        ((chat?.messages.length ?? 0) > 1 || text.includes(',')) &&
        (!text || (!found.again && leansOnTalk(text, clause)))
      )
    },
    // "When I haven't written for an hour" refuses nothing.
    needsNoOrder: (_, clause, chat) =>
      Boolean(
        ofEvent(clause) ||
          ofChore(clause, chat) ||
          ofSame(clause, chat) ||
          lastSaid(chat)?.untimed ||
          lastSaid(chat)?.untold,
      ),
    // "Wake me up before you go-go" names no time, and the one that a model gives it is its own.
    isMeant: ({ time }, message) => !ends(message) && (!time || timesIn(message).length > 0 || namesSpan(message)),
    namesItself: (message) => says(message, 'alarm', 'remind'),
    isPossible: (found, message, chat) =>
      !asksNeedlessly(found, message, chat) &&
      (says(message, 'remind', 'alarm') || isToldAsOrder(message) || !isOnlyTalk(found.what)),
    order(given, clause, chat) {
      const own = withAllHours(withLastHour(withoutHow(given), chat), clause)
      const ahead = beforeTold(own, clause, chat)
      const found = ahead === own ? besideEvent(besideLast(own, chat), clause, chat) : ahead
      const { time = '', what = '' } = found
      const hour = withoutDayMadeUp(time, clause)
      const same = hour === time ? undefined : replacedBy(what, clause, chat)
      const moved = (time && movedInstead(what, clause, chat)) || (same && isSameThing(what, same) ? same : undefined)
      if (moved) {
        const when = movedAsWritten(hour, clause)
        return { intent: 'schedule_action', reminderOrder: { wants: 'change', task: moved.localId, when } }
      }
      const spoken = found.time === undefined && (ofEvent(clause) ?? ofSame(clause, chat) ?? ofChore(clause, chat))
      // "And one with Tom at 2", for which a model writes "today 2:00", is on the day of the one before.
      const asHeard = hour !== time && lastBefore(clause, chat) ? { ...found, time: hour } : found
      const told = likeLast(spoken || reminderOf(asHeard, chat, clause)!, clause, chat)
      return create(afterLast(told, clause, chat, asHeard.time), 'say', found, clause, chat)
    },
  },
  {
    name: 'routine',
    brief: '',
    told: {
      time: 'when, as “every day 7:00”, “when I open the app” or “when a build is done”',
      what: 'what to find out, write or add each time',
    },
    more,
    keeps: 'deeds',
    offer: 'Do it each time',
    isThere,
    signs: ['every words', 'every search', 'every show', 'every sky', 'every list'],
    sure: ['*'],
    isSure: (found, clause) =>
      !listOfDay.test(clause) && (ofEvent(clause)?.kind === 'task' || routineOf(found) !== null),
    // Without a time that comes again, the user is asked for one.
    order(found, clause, chat) {
      const event = ofEvent(clause)
      if (event) return create(event, event.kind, {}, clause, chat)
      if (isOfBuild(found.time ?? '')) {
        return { intent: 'chat', own: { wish: rule.name, found: { event: found.time, what: found.what } } }
      }
      const text = bareThing(found.what)
      const order = routineOf(found) ?? { text, args: null }
      const duty = order.text.replace(toldToDo, '')
      return duty === order.text
        ? create(order, 'task', found, clause, chat)
        : create({ ...order, text: begunLarge(duty) }, 'say', found, clause, chat)
    },
  },
  rule,
  {
    name: 'watch',
    brief: '',
    told: {
      site: 'page, flight, mail or connected service to watch',
      what: 'what to tell of it, such as a price below 300',
    },
    offer: 'Watch it',
    isThere,
    signs: [
      'watch',
      'watch site',
      'watch mail',
      'remind price site',
      'remind site',
      'remind repo',
      'remind mail',
      'remind auto',
      'tell auto',
      'remind once',
      'tell once',
      'tell changes site',
    ],
    sure: ['watch what? site what?', 'remind what? price what? site what?', 'watch what', '*'],
    // "I want to know when flight KQ100 lands"
    isNear: (_, message) =>
      ((says(message, 'remind', 'tell', 'watch', 'count') || (says(message, 'delayed') && !isQuestion(message))) &&
        (flightWatched(message) !== '' || ownFlight(message))) ||
      (says(message, 'remind', 'watch') && servicesNamed(message).length > 0),
    isSure: ({ site, watch, what = '' }, clause, chat) =>
      placeGiven(clause, chat) !== null ||
      site !== undefined ||
      (watch ? flightWatched(clause) !== '' || watchesFlight(what) : isForNewsOfFlight(clause)) ||
      isForNewsAtService(clause),
    needsNoOrder: (_, clause, chat) => placeGiven(clause, chat) !== null,
    // Who writes a block has understood whose mail is meant, and the words may not tell it.
    order: ({ site = '', what = '' }, clause, chat) => ({
      intent: 'schedule_action',
      schedule105: { action: 'watch', watchTarget: [site, what].filter(Boolean).join(', ') || clause },
      ...placeGiven(clause, chat),
    }),
  },
]
