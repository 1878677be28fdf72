import { lacksModel } from '#assistant/provider-settings'
import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { isAble } from '#models/abilities'
import {
  earliestUp,
  isDayBefore,
  isHour,
  namesSeconds,
  type SpokenReminder,
  tellsDuty,
  timeIn,
  timesIn,
  wholeTime,
} from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { contentWords104 } from '#rules/language/titles'
import { partsIn } from '#rules/time/calendar'
import { isOnce } from '#rules/time/schedule'
import { beforeEvent, isOfUnknownDay } from '#schedule/before-event'
import {
  comesAnew,
  eachWeekend,
  isForWeekendsToo,
  movedInstead,
  otherHourFor,
  replacedBy,
  spokenOf,
} from '#schedule/correct-last-reminder'
import { eachByItself, onEachDay, withoutCount } from '#schedule/each-by-itself'
import { asksAloud, howItComes } from '#schedule/how-it-comes'
import { isOfDayBefore } from '#schedule/list-reminders'
import { likeLast } from '#schedule/one-more'
import { orderOf, readRules } from '#schedule/reminder-meant'
import {
  afterLast,
  askedBefore,
  isOnlyThing,
  joinsTwo,
  lastBefore,
  ofChore,
  ofEvent,
  ofSame,
  reminderOf,
  tellsBesideThing,
  tellsWhy,
} from '#schedule/reminder-said'
import type { Reminder } from '#schedule/reminders-here'
import { isWrittenExactly, movedAsWritten, withoutDayMadeUp, withTimeMeant } from '#schedule/time-of-model'
import { waiting } from '#schedule/which-reminder'
import { saysOnly } from '#wishes/answers'
import { isChore, isNotToBeForgotten } from '#wishes/chores'
import { isStillTalk, leansOnTalk } from '#wishes/leans-on-talk'
import { eachSayingOf, saying, sayingFirst, sayingOf, sayingOnly } from '#wishes/patterns'
import { folded, is, isThe, type Piece, says, said as words } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Found, Order, Wish } from '#wishes/wish'

/** What a reminder is seldom told besides. */
export const more = {
  chat: 'another chat to tell it in',
  quiet: 'hours of silence, as 22:00-07:00',
  aloud: 'yes, where it is to be read aloud',
}

export const newReminder: Wish = {
  name: 'reminder',
  // "Quarter past 4", copied from the message: that tells whether somebody is to be woken then.
  tellsAll: ({ time = '' }) => isWrittenExactly(time),
  told: { time: 'as “tomorrow 18:00” or “every month on the 1st 9:00”', what: 'what' },
  more,
  isCommon: true,
  quotes: () => ['time', 'what'],
  keeps: 'deeds',
  offer: 'Set a reminder',
  isThere: () => isAble('reminders'),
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
  isDoneBy: isForWeekendsToo,
  apart: onEachDay,
  isSure(given, clause, chat) {
    if (given.head) return Boolean(given.time && reminderOf(given, chat, clause)?.args)
    if (ofEvent(clause)) return ofEvent(clause)!.kind === 'say'
    if (ofChore(clause, chat) || ofSame(clause, chat) || (given.remind && beforeEvent(clause, chat))) return true
    // "To fill in the log" wants nothing written down besides, as "…, note it" does.
    if (given.count && !isApartFrom(given.count, clause)) return false
    // "Set two alarms": for when, a model asks.
    if (given.alarm && withoutCount(clause)) return false
    const found = withoutHow(given)
    const reminder = reminderOf(found, chat)
    if (!reminder || isOfOneThere(clause) || (movesOne(clause) && waiting().length > 0)) return false
    if (doubts.some((isOpen) => isOpen(reminder, found, clause))) return false
    if (found.alarm) return reminder.args !== null || namesSeconds(found.what ?? '')
    const { untimed, untold } = askedBefore(found.what ?? '', chat)
    const isOrdered =
      found.time !== undefined ||
      found.remind ||
      (found.again && reminder.text && isAgain(clause) && !greetsAgain(clause, chat)) ||
      isNotToBeForgotten(found)
    // "Monday is my birthday" answers no "When?".
    const isAnswer = untimed ? reminder.text === untimed : untold && isOnlyThing(found.what ?? '')
    return Boolean(isOrdered || isAnswer)
  },
  leavesOpen(given, clause, chat) {
    const { untimed, untold } = askedBefore(clause, chat)
    const found = withoutHow(given)
    if (untimed || untold || found.alarm || lacksModel() || ofSame(clause, chat)) return false
    // "The day before" names no hour, and the party is at four.
    if (beforeEvent(clause, chat)) return tellsWhy(clause) || isDayBefore(clause)
    if (isOfDayBefore(clause, chat) || isOfUnknownDay(clause) || mayBeTonight(clause)) return true
    const ofLater = ofEvent(clause)
    if (!ofLater && tellsWhy(clause)) return true
    const { text = '' } = ofLater ?? reminderOf(found, chat) ?? {}
    // "Nite b4 at 8"
    if (isStillTalk(text) || isDayBefore(text)) return true
    const isInTalk = (chat?.messages.length ?? 0) > 1
    // "Remind me of the number on Friday then": the answer before tells which number, and which Friday.
    if (isInTalk && (concludes.test(clause) || agreesToThing(clause, text, chat))) return true
    return (isInTalk || text.includes(',')) && (!text || (!found.again && leansOnTalk(text, clause)))
  },
  isPart: (found, clause, chat) => reminderOf(withoutHow(found), chat, clause)?.text === '',
  // "When I haven't written for an hour" refuses nothing.
  needsNoOrder: (_, clause, chat) =>
    Boolean(
      ofEvent(clause) ||
        ofChore(clause, chat) ||
        ofSame(clause, chat) ||
        askedBefore(clause, chat).untimed ||
        askedBefore(clause, chat).untold,
    ),
  // "Wake me up before you go-go" names no time, and the one that a model gives it is its own.
  isMeant: ({ time }, message) => !ends(message) && (!time || timesIn(message).length > 0 || namesSpan(message)),
  namesItself: (message) => says(message, 'alarm', 'remind'),
  isPossible: (found, message, chat) =>
    !asksNeedlessly(found, message, chat) &&
    (says(message, 'remind', 'alarm') || isToldAsOrder(message) || !isOnlyTalk(found.what)),
  order(given, clause, chat) {
    const found = withTimeMeant(withoutHow(given), clause, chat)
    const { time = '', what = '' } = found
    const weekly = eachWeekend(found, clause, chat)
    if (weekly) return { intent: 'schedule_action', reminderOrder: { wants: 'change', ...weekly } }
    const hour = withoutDayMadeUp(time, clause)
    const same = hour === time ? undefined : replacedBy(what, clause, chat)
    // "Call dad at 7 instead", after something else: its words alone tell what is to be done, and when.
    const chore = found.time === undefined ? ofChore(clause, chat) : null
    const named = time ? what : (chore?.text ?? '')
    const moved =
      (named && movedInstead(named, clause, chat)) ||
      (same && isSameThing(what, same) ? same : undefined) ||
      (time && seriesMeant(found, clause, chat))
    if (moved) {
      const said = chore && timeIn(clause)
      const when = said ? clause.slice(said.start, said.end) : movedAsWritten(hour, clause)
      return { intent: 'schedule_action', reminderOrder: { wants: 'change', task: moved.localId, when } }
    }
    const spoken = found.time === undefined && (ofEvent(clause) ?? ofSame(clause, chat) ?? chore)
    // "And one with Tom at 2", for which a model writes "today 2:00", is on the day of the one before.
    const asWritten = spoken || reminderOf(found, chat, clause) || { text: what, args: null }
    // "And at 12.15 I need to ring Neil's mum" is a thing of its own, and today where a model has read that.
    const goesOn = chat?.messages.at(-1)?.reminderId || likeLast(asWritten, clause, chat) !== asWritten
    const asHeard = hour !== time && lastBefore(clause, chat) && goesOn ? { ...found, time: hour } : found
    const heard = spoken || reminderOf(asHeard, chat, clause) || { text: what, args: null }
    const told = likeLast(heard, clause, chat)
    return create(afterLast(told, clause, chat, asHeard.time), 'say', found, clause, chat)
  },
}

export function create({ text, args }: SpokenReminder, kind: string, found: Found, clause: string, chat?: Chat): Order {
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
  return orderOf({ kind, text, args: { ...args, ...extra } }, clause, time === undefined, chat, time)
}

/** What leaves open when a reminder comes or what it is of, though its words are those of one: a model reads these. */
const doubts: readonly ((reminder: SpokenReminder, found: Found, clause: string) => boolean)[] = [
  // "Kevin wrote "can you bring it back on Sunday?", remind me": the time was cut out of what he says.
  ({ text }) => (text.match(/["“”„«»]/g)?.length ?? 0) % 2 === 1,
  // "Yoga lun 19 e gio 20, ogni settimana": no hour was read, and these may be two.
  ({ text }, { time = '' }, clause) =>
    (text.match(bareHour)?.length ?? 0) > 1 &&
    !lacksModel() &&
    ![time, clause].some((one) => timesIn(one).some(({ said }) => said.clock)),
  // "Wake me on Friday in time": for what, and so when, the talk tells.
  ({ text }) => inTime.test(text),
  // "Eye drops every 4 hours, the next ones at 6": what these are stands before them.
  ({ text }) => says(text, 'onward') && saysOnly(text, 'onward', 'article', 'it', 'little'),
  // "Tell me when I have to stop eating": that stands in the letter, and who has read it needn't ask for it.
  ({ args }, { time, what = '' }, clause) =>
    time === undefined && args === null && tellsDuty(what) && asksWhen(clause, what) && !lacksModel(),
  // "…, and how long do eggs take?"
  (_, __, clause) => /[?？]\s*$/.test(clause) && !says(clause, 'could', 'yes'),
  ({ text }, { time, what }, clause) => time === undefined && (joinsTwo(clause, what) || ofItsDay.test(text)),
  (_, { time, what = '' }, clause) => time === undefined && joinsDate(what, clause),
  ({ text }, { time }) => time === undefined && judgesIt.test(text),
  ({ text }, { time, alarm }) => time === undefined && !alarm && tellsBesideThing(text),
  // "Zet een wekker om 7:30": what the words beside it say, no list knows.
  ({ text }, { alarm }, clause) => Boolean(alarm) && sharesWords(text, clause) && isUnlisted(clause) && !lacksModel(),
  ({ text }, { alarm }, clause) => Boolean(alarm) && isToldBefore(text, clause),
]

/** "Call mum when I get home" has its “when” behind what is to be done. */
const asksWhen = (clause: string, duty: string): boolean =>
  ifOrWhen.test(clause.slice(0, Math.max(0, clause.toLowerCase().indexOf(duty.toLowerCase()))))
const ifOrWhen = saying('ifOrWhen')

/** What only wakes somebody has a name that nobody has said. */
const sharesWords = (text: string, clause: string): boolean =>
  folded(text)
    .split(' ')
    .some((word) => folded(clause).split(' ').includes(word))

/** "Dentist thurs 10, remind me at 9" is at ten on Thursday, and on no Thursday the 10th, which may be months away. */
const joinsDate = (what: string, clause: string): boolean =>
  timesIn(what).some(
    ({ said: { weekdayOfDate, date }, start, end }) =>
      weekdayOfDate !== undefined && !date?.mo && date!.d! <= 12 && !clause.includes(what.slice(start, end)),
  )

/** “Lun 19 e gio 20”, and not “2 eggs and 3 onions” */
const bareHour = new RegExp(
  `(?<=\\p{L}{2} )(?:1?\\d|2[0-4])(?=[,;.!?]?$|[,;.!?]\\s|\\s(?:${sayingOf('and')})\\s)`,
  'giu',
)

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

/** "Out loud tomorrow at nine to call Ann" is no part of what is to be done. */
function withoutHow<Given extends Found>(found: Given): Given {
  return found.what ? { ...found, what: howItComes(found.what).rest } : found
}

/** At two in the night, "half past four" is soon for a nurse on duty, and in the afternoon for whoever goes to bed. */
function mayBeTonight(clause: string): boolean {
  const time = timeIn(clause)
  const { h, mi } = partsIn(Date.now(), userZone())
  const { clock } = time?.said ?? {}
  const isBare = time && isHour(time) && clock && !clock.isExact && time.said.part === undefined
  return Boolean(isBare && h < 3 && clock.h < 6 && clock.h * 60 + clock.mi > h * 60 + mi)
}

/** "The oven man" is called so, and comes once. "No, it's Hanna I need to ring" makes another thing of it. */
const isSameThing = (what: string, one: Reminder): boolean =>
  isOnce(one.rule) && [...contentWords104(what)].every((word) => folded(one.text ?? '').includes(folded(word)))

/**
 * "Every day at 8" – "Mondays and Thursdays will do", for which a model orders the same for these two days: what comes again and again still does, and is
 * only moved.
 */
function seriesMeant(found: Found, clause: string, chat?: Chat): Reminder | undefined {
  const { what = '' } = found
  const { args } = reminderOf(found, chat, clause) ?? {}
  const rules = (args && readRules(args)) || []
  const last = replacedBy(what, clause, chat) ?? comesAnew(what, rules, chat)
  const isSeries = last !== undefined && isOnce(last.rule) === false
  const isMoved = isSeries && rules.length > 0 && rules.every(isOnce)
  return isMoved ? last : last ? undefined : otherHourFor(what, rules, chat)
}

/**
 * "Bin platt, leg mich hin. Weck mich um 5" names no alarm, and tells that it is five in the afternoon: a model reads that. "Good night, wake me at 5"
 * says nothing of it.
 */
function isToldBefore(what: string, clause: string): boolean {
  const { text, pieces } = words(clause)
  const alarm = pieces.find((piece) => is(piece, 'alarm'))
  const [lead = ''] = /^.*[,;.!…](?=\s)/su.exec(text.slice(0, alarm?.start)) ?? []
  const { clock, part } = timeIn(text.slice(lead.length))?.said ?? {}
  const isOpen = clock !== undefined && !clock.isExact && !part && clock.h >= earliestUp && !forTheNight.test(lead)
  const tells = pieces.some((piece) => piece.end <= lead.length && piece.marks.size === 0)
  return (what !== '' && folded(lead).includes(folded(what))) || (isOpen && tells)
}

const forTheNight = saying('forTheNight')

const isApartFrom = (last: string, clause: string): boolean =>
  /[,;.!–-]\s*(?:(?:and|und|y|et|e|please|bitte)\s+)?$/iu.test(clause.slice(0, clause.lastIndexOf(last)))

/** "They're on. 35 min" */
const namesSpan = (message: string): boolean =>
  message.split(/[.,;!?]+\s+/).some((part) => wholeTime(part)?.said.fromNow !== undefined)

/** "Il 20 è il compleanno di Sara, ricordamelo alle 9" and "tomorrow's the deadline, remind me at 10": the hour is of that day. */
const ofItsDay =
  /^(?:(?:il|el|le|der|am|the|(?:o )?dia) \d{1,2}(?![\d:])|(?:today|tonight|tomorrow)['’]?s (?:the|my|our|a) )/iu

/** "A nudge at nine would be good": nothing to be reminded of. */
const judgesIt = sayingFirst('wouldBe')
const inTime = sayingOnly('inTime')

/** "The bins again on Monday" and "again, in one minute", and not "answer the nursery, Mia is back again on Monday" */
function isAgain(clause: string): boolean {
  const [lead = '', ...rest] = clause.split(/[,;]\s*/)
  const isTimeAlone = () => saysOnly(lead, 'again') && wholeTime(rest.join(', ').replace(/[.!]+$/, '')) !== null
  return (rest.length === 0 || isTimeAlone()) && !says(clause, 'write', 'tells')
}

/** "Hello again", below what has come, puts nothing off. */
function greetsAgain(clause: string, chat?: Chat): boolean {
  const message = wholeOf(clause, chat)
  const [greeting = ''] = greets.exec(message) ?? []
  const rest = message.slice(greeting.length)
  return greeting !== '' && rest.startsWith(' ') && saysOnly(rest, 'again')
}
const greets = sayingFirst('welcomes')

/** The clause has lost its "OK" and its "hey". */
function wholeOf(clause: string, chat?: Chat): string {
  const last = chat?.messages.at(-1)
  return (last?.role === 'user' && last.content) || clause
}

/** "Remind me about the needle on Friday instead", and not "to clean the coop instead" */
const movesOne = (clause: string) => takesPlaceOf.test(clause) && ofOneThere.test(clause)
const ofOneThere = /(?<!\p{L})(?:about (?:the|my)|an d(?:ie|en|as)|del?|della?|du|d[ao]) \p{L}/iu
const takesPlaceOf = saying('instead')
const concludes = new RegExp(`\\s(?:${eachSayingOf('atThatTime')})[\\s.!]*$`, 'iu')

/** "OK, remind me of the money on the 20th": what for, the answer before tells. */
function agreesToThing(clause: string, thing: string, chat?: Chat): boolean {
  const [first] = words(wholeOf(clause, chat)).pieces
  const telling = words(thing).pieces.filter((piece) => !is(piece, 'little', 'article', 'end'))
  return is(first, 'yes', 'praise') && telling.length === 1 && telling[0]!.marks.size === 0
}

/**
 * "That's why I always carry that card", of which a weak model makes a reminder for no hour: nobody who has only told something wants to be asked
 * when. "Need to ring the bank" is to be done, and so is what goes on from a reminder.
 */
function asksNeedlessly({ time = '', what = '' }: Found, message: string, chat?: Chat): boolean {
  // "20 perc múlva" is read as a whole alone.
  const times = [wholeTime(time) ?? [], timesIn(time), timesIn(message)].flat()
  const isTimed = times.some(({ said: { clock, fromNow } }) => clock || fromNow)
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
