import { lacksModel } from '#assistant/provider-settings'
import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { findMeant, isPlainlyMeant } from '#memory/find-record'
import { finish, keptJustNow } from '#memory/lists/task-wishes'
import { isCountedIn } from '#memory/log/latest-logged'
import { orderOf as recordOrder, recordsCalled } from '#memory/record-kinds'
import { isAble } from '#models/abilities'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timeIn, wholeTime } from '#rules/asks/reminder-asks'
import { contentWords104, isOneWord, wordsShared } from '#rules/language/titles'
import { begunLarge } from '#rules/text'
import { isOnce } from '#rules/time/schedule'
import {
  cameAbove,
  cameJustNow,
  cameLately,
  eachWeekend,
  isBesideEvent,
  isForWeekendsToo,
  isOtherNumber,
  justSet,
  minutesOfTimer,
  putRight,
  spokenOf,
  wantsNewOne,
  withThoseAlong,
} from '#schedule/correct-last-reminder'
import { daysOfList, isSpanAlone, spanOfList } from '#schedule/day-asked-for'
import {
  atEachHour,
  endedBy,
  isOfMany,
  ofPartSaid,
  onlyDay,
  onlyThen,
  skipped,
  skipsOnce,
  thoseOfEachHour,
} from '#schedule/end-reminder'
import { backOn, lastDayOf, untilAfter } from '#schedule/last-day-said'
import { asksOfSpan, isOfReminders } from '#schedule/list-reminders'
import { asMoved, moved, newTimeIn, onlyOnce } from '#schedule/move-reminder'
import { leftOutOf } from '#schedule/one-day-of-series'
import { ofSame } from '#schedule/reminder-said'
import { reminderNamed } from '#schedule/reminders-here'
import { create, newReminder } from '#schedule/set-wishes'
import { newTimeMeant } from '#schedule/time-of-model'
import {
  asToldLast,
  isAllOf,
  isNamed,
  isRatherOther,
  meantByDay,
  meantUnnamed,
  nameOf,
  pointedTo,
  remindersCalled,
  taskCalled,
  titled,
  twinMeant,
  waiting,
  waitingOrCame,
  withTimes,
} from '#schedule/which-reminder'
import { isDoneOf, saysOnly, tellsDone, withoutSigh } from '#wishes/answers'
import { saying, sayingFirst } from '#wishes/patterns'
import { folded, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Found, Order, Wish } from '#wishes/wish'

export const reminderThere: Wish = {
  name: 'planned',
  // "Sundays at 8" may be written as "Sunday 20:00", and then only the message tells that each of them is meant.
  // So may "at six" be as "6:00", where the former hour tells which one is meant.
  // "Done" alone may be said of a task that was kept a moment ago.
  tellsAll: ({ way, time = '' }) =>
    way !== 'done' && (way !== 'move' || !(namesOneDay(wholeTime(time)) || mayBeEither(wholeTime(time)))),
  brief: 'reminders there',
  told: {
    what: 'which reminder',
    way: 'show, move, move once, reword, skip once, done (this time alone), pause, resume, run or delete (for good)',
    time: 'new time, “until Friday” for its last day, the day to skip, or new words',
  },
  settles(found) {
    const { way = '', time = '' } = found
    // “End | Friday”: it comes until then. “Delete | until Monday” leaves it out for so long.
    if (way === 'end' && time)
      return { ...found, way: 'move', time: untilAfter(time) || (lastDayOf(time) ? time : `until ${time}`) }
    if (/^(?:delete|cancel|remove|stop)$/.test(way) && lastDayOf(time)) return { ...found, way: 'pause' }
    return otherWays[way] ? { ...found, way: otherWays[way] } : found
  },
  asSaid: endingThen,
  pointsTo: 'what',
  asksWhich: true,
  ends({ way = '' }) {
    const by = endedBy[way]
    return by && { by, of: 'what', ...(['skip once', 'delete'].includes(way) && { which: 'time' }) }
  },
  // What comes but once and is done would be gone before it could come again.
  isDoneBy(found, others, clause) {
    const { way, what = '' } = found
    const isAgain = (one: Found) => one.way?.startsWith('move') === true && wordsShared(one.what ?? '', what) > 0
    const isSingle = () => remindersCalled(nameOf(what)).every(({ id }) => isOnce(reminderNamed(id)?.rule))
    return (way === 'done' && others.some(isAgain) && isSingle()) || isForWeekendsToo(found, others, clause)
  },
  quotes: ({ way }) => (way === 'reword' ? ['time'] : []),
  reads: ({ way }) => way === 'show',
  // All of them are named by a question of its own.
  asksThen: ({ way, what = '' }) => way === 'delete' && says(what, 'all') && isAllOf(nameOf(what), ''),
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
      sharesForm(what, time) ||
      sharesSigns(what, time)
    )
  },
  offer: ({ way = '' }) => changes[way] ?? 'Change the reminder',
  names: () => Array.from(new Set(waitingOrCame().map(({ text = '' }) => text))),
  unmet(found, clause, chat) {
    const { what = '', way = '' } = found
    const name = nameOf(what)
    const there = waitingOrCame().map(titled)
    // "She's had it", of two that have just come: whoever knows both can tell.
    const lately = way === 'done' && !name ? cameLately().map(titled) : []
    const named = ([title = what]: readonly string[]) => ({ ...found, what: title })
    if (lately.length > 1) return { names: ['it'], there: lately, meant: named }
    const isKnown =
      isStillUntimed(found, chat) ||
      isAllOf(name, '') ||
      (way === 'show' && isSpanAlone(name)) ||
      // "The braces on 20 September", of three that are called so: a model is only shown one of them.
      twinMeant(found, clause, chat) !== undefined ||
      asToldLast(name, way, clause, chat) !== name ||
      isPlainlyMeant(findMeant(there, name), there, name) ||
      remindersCalled(name).length === 1 ||
      (isLeftOut(way) && thoseOfEachHour(name).length > 1) ||
      recordsCalled(what, waysOfRecords[way] ?? '').length > 0
    return isKnown ? null : { names: [name], there: withTimes(), meant: named }
  },
  isThere: () => isAble('reminders'),
  // "Can you make it 10 instead", after a question between
  isNear: (chat, message) => spokenOf(chat) !== undefined || (says(message, 'move', 'mend') && isSpokenLately(chat)),
  isAtHand({ what = '', way = '' }, chat) {
    // "Paid it just now" and "he cancelled", right after it was set
    const set = way === 'done' || way === 'delete' ? justSet(chat) : undefined
    const last = set ?? (['done', 'skip once'].includes(way) ? cameJustNow() : undefined)
    if (!nameOf(what)) return last !== undefined && !last.done
    // "Practice banjo", of "Practice banjo for 15 minutes"
    const [named, ...others] = findMeant(waitingOrCame().map(titled), nameOf(what))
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
  // "And to change it in a year", after "Remind me to rinse it every three months", is another thing to do.
  isSure: (found, clause, chat) =>
    !andToDo.test(clause) &&
    ((putRight(clause, chat) !== null && !isOtherNumber(clause, chat)) ||
      asksOfSpan(clause, chat) ||
      (planned(found, chat) !== null &&
        !isDose(found, chat) &&
        !isOtherNumber(clause, chat) &&
        !isOfMany(found, clause) &&
        // "All of them 10 minutes earlier": which they are, a model knows.
        !((found.move ?? found.later) !== undefined && says(clause, 'all')) &&
        !(found.move !== undefined && wantsNewOne(clause)) &&
        !(found.move !== undefined && isBesideEvent(chat) && !lacksModel()) &&
        (found.place === undefined ? !isOfOther(clause) : isOfReminders(clause)))),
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
  order: (told, clause, chat, beside = []) => {
    // "They gave me an appointment, the 14th at 4", for "Call the vet": who has another reminder set for that means what is deleted.
    const isReplaced = beside.some(({ name }) => name === 'reminder')
    const given = asSaid(isReplaced ? told : asMoved(told, clause), clause, chat)
    const { way = '', what = '' } = given
    const kept = way === 'done' && !cameAbove(chat) ? keptJustNow(clause, chat) : undefined
    if (kept) return finish.order!({ what: kept }, clause, chat)
    if (isStillUntimed(given, chat))
      return newReminder.order!({ what: lastSaid(chat)!.untimed!, time: given.time }, clause, chat)
    const ofAll = allMeant(given, clause)
    if (ofAll) return ordered(ofAll)
    const another = way === 'move' ? ofSame(withoutSigh(clause).split(/[,;.]\s/)[0]!, chat) : null
    // "And Friday too, they always lose it": a weak model moves the one of Thursday.
    if (another) return create(another, 'say', {}, clause, chat)
    const time = (way === 'move' && eachWeekend(given, clause, chat)?.when) || newTimeMeant(given, clause, chat)
    if (way === 'show' && isSpanAlone(what)) return ordered({ wants: 'list', when: spanOfList(clause) ? clause : what })
    if (!way && asksOfSpan(clause, chat)) return ordered({ wants: 'list', when: clause })
    const correction = way ? null : putRight(clause, chat)
    if (correction) return ordered(correction)
    // "No, the other one": a model that moves both, one of them back, has told them apart. So has one that deletes this and sets the other.
    const areBoth = isReplaced || beside.some(({ name }) => name === 'planned')
    return ofOne(given, time, clause, chat, areBoth)
  },
}

const andToDo = sayingFirst('andToDo')

/** "When should I remind you?" – "Not now, at 7": many a model moves what isn't there yet. */
const isStillUntimed = ({ way = '', what = '', time = '' }: Found, chat?: Chat): boolean =>
  way.startsWith('move') &&
  wholeTime(time) !== null &&
  Boolean(lastSaid(chat)?.untimed) &&
  findMeant(waitingOrCame().map(titled), nameOf(what)).length === 0

const isLeftOut = (way: string) => way === 'pause' || way === 'skip once'

const ordered = (reminderOrder: NonNullable<Order['reminderOrder']>): Order => ({
  intent: 'schedule_action',
  reminderOrder,
})

/** The order for one that is called so, be it a reminder or another record. */
function ofOne(given: Found, time: string, clause: string, chat: Chat | undefined, isToldApart: boolean): Order {
  const { way = '', what = '', place, words } = given
  const found: Found = { ...given, ...(time && { time }) }
  const named = isToldApart ? planned(found, chat) : notTheLast(planned(found, chat), clause, chat)
  const there = !way && found.later && named?.wants === 'change' ? withThoseAlong(named, chat) : named
  // "Skip Fridays", of what comes each day, is said of all of them.
  const days = there?.wants === 'skip' && timeIn(there.when ?? '')?.said.every ? `skip ${there.when}` : ''
  const told = clause || `skip ${given.time ?? ''}`
  const isOfEach = there?.wants === 'pause' && timeIn(told)?.said.every
  const left = there?.wants === 'remove' || isOfEach ? told : days
  const [one] =
    there && left ? [reminderNamed(there.task) ?? reminderNamed(remindersCalled(there.task ?? '')[0]?.id)] : []
  const ofDay = leftOutOf(one, left)
  if (ofDay) return ordered(ofDay)
  // "Ask me again in 15" is said of the reminder that has just come, though there is a task of that name.
  const last = cameJustNow()
  const hasCome = last !== undefined && findMeant([titled(last)], nameOf(what)).length > 0 && !says(clause, 'task')
  const ofRecord = there || hasCome ? '' : (waysOfRecords[way] ?? '')
  if (what && !hasCome && recordsCalled(what, ofRecord).length > 0) return recordOrder(what, ofRecord, time)
  // A model may name what isn't there: then the answer says so.
  const next = way === 'reword' && time ? { text: begunLarge(time) } : { when: time }
  const ofEach = there && atEachHour(there, what, clause)
  if (ofEach) return ordered(ofEach)
  const order = there ?? { wants: ways[way] ?? 'list', task: asToldLast(what, way, clause, chat), ...next }
  if (order.wants === 'list' && (spanOfList(clause) || daysOfList(clause).length > 1))
    return ordered({ ...order, when: clause })
  if (order.wants !== 'change') return ordered(order)
  const isOnce = onlyOnce.test(clause) && { isOneTime: true as const }
  return ordered({ ...order, ...(place && { place }), ...(words && { text: words }), ...isOnce })
}

const namesOneDay = (time: ReturnType<typeof wholeTime>): boolean =>
  time?.said.weekdays?.length === 1 && time.said.clock !== undefined && !time.said.every

const mayBeEither = (time: ReturnType<typeof wholeTime>): boolean =>
  time?.said.clock !== undefined && !time.said.clock.isExact && time.said.clock.h <= 12

/** "Delete all my routines": whether those, the reminders or both are meant, the words tell. */
function allMeant({ all, take, what = '', way = '', time }: Found, clause: string): Order['reminderOrder'] | null {
  const wants = all || (take && !way) ? 'clear' : waysOfAll[way]
  if (!wants) return null
  const isOfAll = (says(what, 'all') || manyTasks.test(what)) && saysOnly(what, 'all', 'planned', 'remind', 'little')
  if (!all && !isOfAll) return null
  // "Delete all reminders of tomorrow" leaves the others.
  if (!all && wants === 'clear' && (time || spanOfList(clause))) return null
  return { wants, task: !all && says(what, 'planned') ? what : clause }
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

/** "Done", of the insulin whose doses are logged: this one is to be logged as well, which only a model knows to do. */
function isDose(found: Found, chat?: Chat): boolean {
  const { wants, task } = (found.done !== undefined && planned(found, chat)) || {}
  return wants === 'done' && !lacksModel() && isCountedIn(reminderNamed(task)?.text ?? '')
}

const theOther = saying('theOther')
const manyTasks = saying('manyTasks')

/** "Delete the other reminder", "make the first one 5": it isn't the one that was spoken of last. Where that leaves several, the user is asked which. */
function notTheLast(order: Order['reminderOrder'] | null, clause: string, chat?: Chat): typeof order {
  const last = spokenOf(chat)?.localId
  if (!order || !last || order.task !== last) return order
  const there = waiting().map(({ localId }) => localId)
  const [other, ...more] = there.filter((id) => id !== last)
  if (theOther.test(clause)) return { ...order, task: other && more.length === 0 ? other : '' }
  const place = ordinalIn(clause.replace(order.when ?? '', ''))
  const set = (chat?.messages ?? []).flatMap(({ reminderId = '' }) => (there.includes(reminderId) ? reminderId : []))
  const each = [...new Set(set)]
  // "Both asleep. Last one, thank god", of what has just come, is no place among those to come.
  // "No, that's Christmas Day, the 24th" is a date.
  if (place === null || place > each.length || each.length < 2 || !there.includes(last) || pointedTo(clause, chat))
    return order
  return { ...order, task: each.at(place < 0 ? place : place - 1) ?? '' }
}

/**
 * "Make it Saturday" is said of the reminder that was just set, "the first one" of those that were just listed, and "stop the
 * pills for today" ends no series, whatever a model makes of them.
 */
function asSaid(found: Found, clause: string, chat?: Chat): Found {
  const { what = '', way = '' } = found
  if (!way || way === 'show') return found
  const ending = endingThen(found, clause)
  if (ending !== found) return ending
  const ofPart = way === 'delete' ? ofPartSaid(found, clause) : null
  if (ofPart) return ofPart
  // Of "both" each order has its own name.
  const isOpen = !says(clause, 'several', 'all') && !isNamed(what, clause)
  const twin = twinMeant(found, clause, chat)
  // A model that names what is there has understood it: "he texted, it's nine now".
  const there = waitingOrCame().map(titled)
  const isThere =
    there.some(({ title }) => folded(title) === folded(nameOf(what))) ||
    isPlainlyMeant(findMeant(there, nameOf(what)), there, nameOf(what))
  const ofDay = way === 'delete' && isOpen && !twin ? meantByDay(clause) : ''
  const pointed = isOpen && !twin && !isThere && !ofDay ? pointedTo(clause, chat) : undefined
  const isOther =
    pointed !== undefined &&
    // "Give Biscuit his tablet" is no bag that was packed ten minutes ago.
    (!what ||
      (!pointed.done && findMeant([titled(pointed)], nameOf(what)).length === 0 && !isRatherOther(what, pointed)))
  const name = twin?.localId ?? (ofDay || (isOther ? titled(pointed).title : what))
  const those = { ...found, what: name }
  // "Skip it till Monday" neither moves one time nor ends all of them.
  const mayComeBack = isLeftOut(way) || (way.startsWith('move') && says(clause, 'skip'))
  const back = mayComeBack ? (backOn(clause) ?? backOn(found.time ?? '')) : null
  if (back) return { ...those, way: 'skip once', time: back.when }
  // "Skip banjo today": a weak model pauses it, and it would never come again.
  if (way === 'pause' && skipsOnce(clause, what) && !says(clause, 'stop')) return { ...those, way: 'skip once' }
  const day = way === 'delete' ? (onlyThen.exec(clause)?.[1] ?? onlyDay(clause)) : ''
  return day ? { ...those, way: 'skip once', time: /^(?:this|die|est|cet|que|des)/i.test(day) ? '' : day } : those
}

/** "Cancel the dentist appointment", "Set the title to Alarm": there may be a reminder of that name too. */
const isOfOther = (clause: string) => says(clause, 'site', 'calendar', 'part') && !says(clause, 'planned')

const changes: Readonly<Record<string, string>> = {
  ...{ move: 'Move the reminder', done: 'Mark it done', pause: 'Pause the reminder', delete: 'Delete the reminder' },
  ...{ skip: 'Skip it this time', 'skip once': 'Skip it this time', run: 'Run it now' },
}

const waysOfAll: typeof ways = { delete: 'clear', pause: 'pauseAll', resume: 'resumeAll' }

const ways: Readonly<Record<string, NonNullable<Order['reminderOrder']>['wants']>> = {
  ...{ done: 'done', pause: 'pause', delete: 'remove', move: 'change', reword: 'reword', show: 'list' },
  'move once': 'change',
  ...{ resume: 'resume', run: 'run', skip: 'skip', 'skip once': 'skip' },
}

/** As models write them by themselves: what isn't known would only show the reminder. */
const otherWays: Readonly<Record<string, string>> = {
  ...{
    cancel: 'delete',
    remove: 'delete',
    end: 'delete',
    stop: 'delete',
    list: 'show',
    complete: 'done',
    finish: 'done',
  },
  ...{ postpone: 'move', reschedule: 'move', change: 'move', snooze: 'move once' },
}

/** "No more drops after tomorrow": a model that deletes them now would take those of tomorrow as well. */
function endingThen(found: Found, clause: string): Found {
  const those = found.way === 'delete' ? remindersCalled(nameOf(found.what)) : []
  const isSeries = those.length > 0 && those.every(({ id }) => !isOnce(reminderNamed(id)?.rule))
  const last = isSeries && (untilAfter(clause) || untilAfter(found.time ?? ''))
  return last ? { ...found, way: 'move', time: last } : found
}

/** "Push the Swahili goal out by two months": many a model takes whatever has a date for a reminder. */
const waysOfRecords: Readonly<Record<string, string>> = {
  ...{ move: 'postpone', 'move once': 'postpone', reword: 'rename', delete: 'delete' },
}

const wantsIn = ({ done, stop, resume, take }: Found) =>
  done ? 'done' : stop ? 'pause' : resume ? 'resume' : take ? 'remove' : 'list'

const isSpokenLately = (chat: Chat): boolean =>
  chat.messages.slice(-latest).some(({ reminderId, isListed }) => reminderId && !isListed && reminderNamed(reminderId))
/** The message itself, and two exchanges before it. */
const latest = 5

/** "2 tablets" and "1 tablet" */
const sharesForm = (one: string, other: string): boolean =>
  [...contentWords104(one)].some((word) => [...contentWords104(other)].some((form) => isOneWord(word, form)))

/** Chinese leaves no room between its words. */
const sharesSigns = (one: string, other: string): boolean =>
  Array.from(one.matchAll(/(?=(\p{Script=Han}{2}))/gu)).some(([, signs]) => other.includes(signs!))
