import { lastSaid } from '#chats/messages/latest-answer'
import { stillAsked } from '#chats/messages/still-asked'
import type { Chat, Message } from '#core/records'
import { timeOfAsking } from '#core/running'
import { userZone } from '#core/zone'
import { exceptedDates, exceptedDays, hoursOfRhythm } from '#rules/asks/asked-hours'
import { eventIn } from '#rules/asks/event-asks'
import {
  calledPlainly,
  isRelative,
  namesSeconds,
  nearestTime,
  reminderIn,
  type SpokenReminder,
  timeIn,
  timesIn,
  wholeTime,
  withoutSeconds,
} from '#rules/asks/reminder-asks'
import { tongueOf } from '#rules/language/languages'
import { recordOf } from '#rules/record'
import { begunLarge, textOf } from '#rules/text'
import { addDays, dayText, instantIn, partsIn, twoDigits, type WallTime, wallText } from '#rules/time/calendar'
import { hourOf, isSameOnDial, type SpokenTime } from '#rules/time/said-time'
import { hourCloseTo, ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce } from '#rules/time/schedule'
import { withoutBlanksInEnglish } from '#rules/time/without-blanks'
import {
  cameAbove,
  cameJustNow,
  inAWhile,
  isOnlyTold,
  justSet,
  minutesAsBefore,
  spokenOf,
} from '#schedule/correct-last-reminder'
import { withoutLastDay } from '#schedule/last-day-said'
import type { Reminder } from '#schedule/reminders-here'
import { argumentsOf, sleepsNow, timeOf } from '#schedule/time-of-model'
import { isQuestion, saysOnly, withoutSigh } from '#wishes/answers'
import { isChore, tellsOfMe } from '#wishes/chores'
import { saying, sayingOf } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { is, saidWithin, says, said as words } from '#wishes/said'
import { namesOutside } from '#wishes/services'
import { bareThing } from '#wishes/things'
import { verbs } from '#wishes/told'
import type { Found } from '#wishes/wish'

/** "Morning!", below what was missed overnight. After "When?" it says when. */
const greets = (what: string, chat?: Chat): boolean =>
  mayGreet(what) && lastSaid(chat)?.id20?.startsWith('due-') === true

function mayGreet(what: string): boolean {
  const { part, ...more } = wholeTime(what)?.said ?? {}
  return part !== undefined && Object.keys(more).length === 0 && /^\s*\p{L}+\W*$/u.test(what)
}

/**
 * The thing and the time that an order names, in the user's words or in the columns of a model. The text is empty where it
 * names nothing. Null where the words alone don't tell it.
 */
function asked({ time, what = '', alarm, again }: Found, chat?: Chat, clause = ''): SpokenReminder | null {
  if (time !== undefined) return writtenByModel(time, what, clause, chat)
  const answer = answerToQuestion(what, chat)
  if (answer) return answer
  const last = (spokenOf(chat) ?? (chat && cameJustNow()))?.text ?? ''
  return again ? onceMore(what, last, chat) : saidNow(what, { last, alarm, clause }, chat)
}

function writtenByModel(time: string, what: string, clause: string, chat?: Chat): SpokenReminder {
  // "At 6", behind "When should I remind you?": a small model leaves out of what.
  const { untimed = '', untold = null } = time && what ? {} : askedBefore(time || what, chat)
  const args = time ? argumentsOf(time, what, clause, timeOfAsking(chat)) : untold
  return { text: calledPlainly(bareThing(what)) || untimed, args }
}

/** "At 6", behind "When should I remind you?", or "the bins", behind "What shall I remind you of?" */
function answerToQuestion(what: string, chat?: Chat): SpokenReminder | null {
  const { untimed, untimedEach = '', untold } = askedBefore(what, chat)
  const time = untimed && !greets(what, chat) ? (wholeTime(`${untimedEach} ${what}`) ?? wholeTime(what)) : null
  if (untimed && time) return { text: untimed, args: ruleArgumentsOf(time, timeOfAsking(chat), userZone()) }
  return untold && isOnlyThing(what) ? { text: bareThing(what), args: untold } : null
}

/** "Again in ten minutes" */
function onceMore(what: string, last: string, chat?: Chat): SpokenReminder | null {
  const minutes = minutesAsBefore(what, chat)
  const next = reminderIn(minutes ? `in ${minutes} min` : what || inAWhile, timeOfAsking(chat), userZone())
  // "Again in half an hour, for him" names none: a model knows what.
  if (next?.text && saysOnly(next.text, 'person', 'little') && says(next.text, 'person')) return null
  // "Again to call Ann in ten minutes" names another thing than the one that came last.
  const isNamed = next?.text && !pointsBack(next.text) && !isAside(next.text, what)
  return next?.args ? { text: isNamed ? next.text : last, args: next.args } : null
}

interface Beside {
  /** What the reminder before it is for. */
  last: string
  /** The word for it, as "timer". */
  alarm: string | undefined
  clause: string
}

/** "Call mum at 5", "that at 5" */
function saidNow(what: string, { last, alarm, clause }: Beside, chat?: Chat): SpokenReminder | null {
  const [now, zone] = [timeOfAsking(chat), userZone()]
  const isAlarm = alarm !== undefined && !timers.test(alarm) && (sleepsNow.test(clause || what) ? 'nap' : true)
  const isInSeconds = timesIn(what).length === 0 && namesSeconds(what)
  const plain = (isInSeconds ? withoutSeconds(what) : what).replace(/的$/, '')
  const spoken =
    reminderIn(plain, now, zone, isAlarm) ??
    reminderIn(plain.replace(article, ''), now, zone, isAlarm) ??
    (alarm ? spanIn(plain, now, zone) : null)
  // "Remind me of that", behind an answer, is said of the answer, and not of what came before it.
  const isOfAnswer = !spokenOf(chat) && lastSaid(chat) !== undefined
  if (!spoken || (pointsBack(spoken.text) && (!last || isOfAnswer)) || saysOnly(spoken.text, 'again')) return null
  const thing = isThing(spoken.text, what, alarm) ? spoken.text : alarm ? labelOf(alarm) : ''
  // Nothing comes to the second, so its minutes are asked for.
  return { text: pointsBack(spoken.text) ? last : thing, args: isInSeconds ? null : spoken.args }
}

/** "Remind me at 5" leaves nothing but little words. Of "good night, wake me at seven" and "I'm off to bed, wake me at seven" nobody wants to hear the rest. */
const isThing = (text: string, what: string, alarm?: string): boolean =>
  text !== '' &&
  (!saysOnly(text, 'and', 'little') || isDeed.test(what)) &&
  !isAside(text, what) &&
  !(alarm && (wholeTime(text) || tellsOfMe(text) || saysOnly(text, 'bye')))

/**
 * What a reminder lacks is asked, and that question stays open while others are answered in words: for a time alone, "on the 3rd", and for what is
 * plainly to be done. Where the last answer asks or tells of another reminder, it is said to that.
 */
export function askedBefore(said: string, chat?: Chat): Partial<Message> {
  const last: Partial<Message> = lastSaid(chat) ?? {}
  if (lacksPart(last) || tellsReminder(last) || /[?？]\s*$/.test(last.content ?? '')) return last
  const isTime = wholeTime(said) !== null && !mayGreet(said)
  if (!isTime && !isOnlyThing(said)) return last
  const open = stillAsked(chat, lacksPart, tellsReminder)
  if (!isTime && !isChore(words(said).pieces) && !hasOnlyWaited(said, open, chat)) return last
  return open?.[isTime ? 'untimed' : 'untold'] ? open : last
}
/** "What shall I remind you of?" – "Hang on" – “Sure.” – "Put the bins out" */
function hasOnlyWaited(
  said: string,
  asked?: Message,
  { messages }: Pick<Chat, 'messages'> = { messages: [] },
): boolean {
  const since = messages.slice(asked ? messages.indexOf(asked) : messages.length).filter(({ role }) => role === 'user')
  return since.length > 0 && since.every(({ content }) => saysOnly(content, 'holds') || content.includes(said))
}
const lacksPart = ({ untimed, untold }: Partial<Message>) => untimed !== undefined || untold !== undefined
const tellsReminder = ({ reminderId, id20 }: Partial<Message>) =>
  reminderId !== undefined || id20?.startsWith('due-') === true

/** After "What shall I remind you of?": "never mind", "nein" and "I told you, the dentist" say more than a thing, or none. */
export function isOnlyThing(what: string): boolean {
  const { pieces } = words(what)
  const isMore = pieces.some((piece) => is(piece, 'no', 'not', 'mend', 'holds', 'quit', 'thanks', 'bye'))
  const isIdle = isQuestion(what) || tellsOfMe(what) || saysOnly(what, 'yes', 'praise', 'little')
  return !isMore && !isIdle && timesIn(what).length === 0
}

/** "To get up" is something to do, though of little words alone. */
const isDeed = /(?<!\p{L})to (?:get|be|go|have|do) \p{L}/iu

/** "At 8 then, I'll text him from the bus" and "in 10 min, estoy viendo una serie" tell why, and not of what to remind. */
function isAside(text: string, what: string): boolean {
  const bare = text.replace(/^(?:then|dann|entonces|alors|allora|então)[\s,]+/iu, '')
  const before = what.slice(0, Math.max(0, what.toLowerCase().lastIndexOf(bare.toLowerCase())))
  return tellsOfMe(bare) && /[,;.–-]\s*(?:and|but|und|aber|y|pero|et|mais|e|ma|mas)?\s*$/iu.test(before)
}

/** "Call mum, she worries": what stands behind the thing tells of somebody, and a model knows what of it belongs there. */
export const tellsBesideThing = (text: string): boolean => besideThing.test(text)
const besideThing =
  /(?:[,;]\s*(?:(?:and|but)\s)?|\sand\s)(?:s?he|they)(?:['’](?:s|re|ll|d|ve))?\s\p{L}|[,;]\s*(?:er|sie|él|ella|elle|ela)\s\p{L}/iu

/**
 * "Cake's in, remind me in 40 minutes" and "infornate, avvisami tra 20 minuti" tell why, and what is to be done then a model
 * knows. "Call mum, remind me at 5" says it.
 */
export function tellsWhy(clause: string): boolean {
  const { pieces } = words(clause)
  const wish = pieces.findIndex((piece) => is(piece, 'remind'))
  const before = pieces.slice(0, Math.max(0, wish))
  const isOpen = before.some((piece) => !is(piece, 'please', 'end', 'and', 'time', 'little', 'could', 'when'))
  return isOpen && !before.some((piece) => is(piece, 'time')) && !isChore(before)
}

/**
 * "The plumber comes on Friday at 2, remind me in the morning": the one time is that of the event, and the other when to be
 * reminded of it. "On Friday remind me at five" has one in two pieces.
 */
export function joinsTwo(clause: string, what: string = ''): boolean {
  const times = timesIn(clause)
  const [first, ...others] = times
  if (!first || others.length === 0 || timesIn(what).length >= times.length) return false
  const before = saidWithin(clause.slice(0, first.start), clause)
  return first.said.clock !== undefined || before.some((piece) => is(piece, 'tells'))
}

/** "Timer 8 Minuten für die Nudeln" and "a timer for the pasta, 9 minutes": a span needs no "in" there. */
function spanIn(plain: string, now: number, zone: string): SpokenReminder | null {
  // "Weck mich eine Stunde vorher" isn't in an hour.
  const isBare = timesIn(plain).length === 0 && !isRelative(plain)
  const { time, left = '' } = (isBare && nearestTime(plain)) || {}
  const [before = '', behind = ''] = left ? plain.split(left) : []
  const span = `${before}${behind}`.trim()
  return time?.said.fromNow && span ? reminderIn(`in ${span} ${left.replace(/,$/, '')}`, now, zone) : null
}

/** "When I open the app, remind me to stretch" comes at no hour. What is to be found out or written then is a routine. */
export function ofEvent(clause: string): (SpokenReminder & { kind: 'say' | 'task' }) | null {
  const event = eventIn(clause)
  const { pieces } = words(event?.rest ?? '')
  const [first, next] = pieces.filter(({ marks }) => !marks.has('please') && !marks.has('end'))
  if (!event || !first || !next || says(event.rest, 'not')) return null
  if (first.marks.has('remind')) return { kind: 'say', text: bareThing(event.rest.slice(first.end)), args: event.args }
  const isWork = asksForWords.some((mark) => mark !== 'asks' && first.marks.has(mark))
  return isWork ? { kind: 'task', text: bareThing(event.rest), args: event.args } : null
}

/** "Call Ben at 5" and "jeden 15. die Miete": an hour or a date, and what is to be done or thought of then. */
export function ofChore(clause: string, chat?: Chat): SpokenReminder | null {
  const time = timeIn(clause)
  const { pieces } = words(clause)
  if (/[?？]/.test(clause) || namesCode.test(clause)) return null
  const named = pieces.filter((piece) => !is(piece, 'time', 'end', 'please', 'article', 'own'))
  // "Every year, eh" names none.
  const isDated = time?.said.every === 'month' && (time.said.date || time.said.dates)
  const isThing = named.length === 1 && !is(named[0], ...verbs) && isDated
  if (!time || !(isThing || (isChore(pieces) && pieces.some((piece) => is(piece, 'ahead', 'every'))))) return null
  const [now, zone] = [timeOfAsking(chat), userZone()]
  // "Dar de comer al gato" and "bring it to the garage" hold words that lead to a thing elsewhere.
  return (
    reminderIn(clause, now, zone) ?? reminderIn(`${clause.slice(0, time.end)}: ${clause.slice(time.end)}`, now, zone)
  )
}

/**
 * "Same again tomorrow", "y el jueves también", said of a reminder: another one of it, at its hour where none is named. "Tomorrow, same time" may
 * move one that is still to come.
 */
export function ofSame(whole: string, chat?: Chat): SpokenReminder | null {
  // What waits above this chat would still come in its own: that one is moved, and no other set.
  if (cameAbove(chat)) return null
  const message = withoutReason(withoutSigh(whole))
  const last = lastSaid(chat)?.isListed ? undefined : spokenOf(chat)
  const bare = message.replace(alike, '')
  const clause = bare.replace(sameTime, ' ')
  const { pieces } = words(clause)
  const hasCome = clause !== bare && last !== undefined && (last.delivered || timeOf(last) <= Date.now())
  const isMore = hasCome || bare !== message || pieces.some((piece) => is(piece, ...sameAgain))
  const isNothingElse = pieces.every((piece) => is(piece, ...sameAgain, 'time', 'clock', 'little', 'please', 'end'))
  const times = isMore && isNothingElse ? inOne(timesIn(clause)) : []
  const isDay = ({ said }: SpokenTime) => (hasDay(said) || said.clock !== undefined) && !said.every
  if (!last?.text || !isOnce(last.rule) || times.length === 0 || !times.every(isDay) || /[?？]/.test(clause))
    return null
  // "Oh no, Monday again" only sighs. "No, Monday" is one piece.
  if (words(whole).pieces.some((piece) => is(piece, 'no') || /^no[\s,]/i.test(piece.text))) return null
  const [now, zone, then] = [timeOfAsking(chat), userZone(), timeOf(last)]
  if (!Number.isFinite(then)) return null
  const { h, mi, ...day } = partsIn(then, zone)
  const clock = { h, mi, isExact: true, isNamed: true }
  const each = times.map((time) => {
    const { said } = time
    if (hasDay(said)) return ruleArgumentsOf({ ...time, said: { clock, ...said } }, now, zone)?.at
    // "Anche alle 20" is on the same day.
    const sameDay = { ...day, ...hourCloseTo(said.clock!, then, zone) }
    if (instantIn(sameDay, zone) > now) return wallText(sameDay)
    return said.clock!.isExact ? ruleArgumentsOf(time, now, zone)?.at : wallText(nextOnDial(said.clock!, now, zone))
  })
  const [at, ...others] = each.flatMap((one) => one ?? [])
  return at ? { text: last.text, args: { at: others.length > 0 ? [at, ...others] : at } } : null
}

/** "Again at 6", once the syrup of ten in the evening was given, is at six in the morning. */
function nextOnDial({ h, mi }: Pick<WallTime, 'h' | 'mi'>, now: number, zone: string): WallTime {
  const today = partsIn(now, zone)
  const those = [h % 12, (h % 12) + 12, (h % 12) + 24].map((hour) => ({
    ...addDays(today, Math.floor(hour / 24)),
    ...{ h: hour % 24, mi },
  }))
  return those.find((one) => instantIn(one, zone) > now)!
}

/** "She's out, tomorrow same time" */
function withoutReason(message: string): string {
  const [same = '', ...others] = message.split(/[,;.!–—]\s+/).toReversed()
  return others.length > 0 && others.every(isOnlyTold) && sameTime.test(same) ? same : message
}

const sameTime = saying('sameTime')
/** "Mañana igual", and not "igual mañana", which is a maybe. */
const alike = new RegExp(`(?<=\\s)(?:${sayingOf('alike')})[\\s.!]*$`, 'iu')

/** "Donnerstag auch, da aber um 17 Uhr" is one time in two pieces. */
function inOne(times: SpokenTime[]): SpokenTime[] {
  const [day, hour, ...others] = times.toSorted((one, other) => Number(hasDay(other.said)) - Number(hasDay(one.said)))
  const isOne = day && hour && !day.said.clock && hasDay(day.said) && !hasDay(hour.said)
  if (!isOne) return times
  return others.length === 0 ? [{ ...day, said: { ...hour.said, ...day.said } }] : []
}

const sameAgain = ['same', 'too', 'again'] as const

/** "loadUsers", "poll()", "read_all". An "iPhone" is charged, and "eBay" paid. */
const namesCode = /(?<!\p{L})\p{Ll}{2,}\p{Lu}|\w\(\)|\w_\w|`/u

/** The reminder behind which another one is told: in the same message, or with "and one with Tom at 12" right after its answer. */
export function lastBefore(clause: string, chat?: Chat): Reminder | undefined {
  // By the same message, since nobody has written anything behind it. "Vitamins done, and remind me to buy new ones at 5" has set none of these.
  if (chat?.messages.at(-1)?.reminderId) {
    const last = spokenOf(chat)
    const { ts = 0 } = chat.messages.findLast(({ role }) => role === 'user') ?? {}
    return (last?.createdAt ?? 0) >= ts ? last : undefined
  }
  return is(words(clause).pieces[0], 'and') && !says(clause, 'remind', 'alarm') ? justSet(chat) : undefined
}

/**
 * "At 3 call Ben and at 8 feed the cat": hours are named in their order, so that eight isn't this morning. "Tomorrow at 9 … and at 10 …" are
 * both tomorrow, and what is said behind "every day at 9" comes as often.
 */
export function afterLast(spoken: SpokenReminder, clause: string, chat?: Chat, written = clause): SpokenReminder {
  const { nextTs, rule } = lastBefore(clause, chat) ?? {}
  const { clock, ...more } = timeIn(written)?.said ?? {}
  // "On Monday at 10 … and today at 14": a model may leave out the day that was said.
  const isDated =
    written !== clause && timesIn(clause).some(({ said }) => isSameOnDial(said.clock, clock) && hasDay(said))
  const given = textOf(spoken.args?.at)
  // "16:00" alone, as a model may write it
  const hourAlone = /^\d{1,2}[:.]\d{2}$/.test(given) ? timeIn(given) : null
  const at = hourAlone ? textOf(ruleArgumentsOf(hourAlone, timeOfAsking(chat), userZone())?.at) : given
  if (!nextTs || !at || !clock || isDated || Object.keys(more).length > 0) return spoken
  const whole = partsIn(nextTs, userZone())
  // "At midnight … and at 11:30pm": both are in one night, which begins on the day before.
  const isOfNight = whole.h < nightEnds && Number(at.slice(11, 13)) >= nightBegins
  const last = isOfNight ? { ...whole, ...addDays(whole, -1), h: whole.h + 24 } : whole
  const isEach = isOnce(rule) === false && Boolean(rule?.time)
  const isOfLaterDay = isEach || at.slice(0, 10) < dayText(last)
  if (!isOfLaterDay && !at.startsWith(dayText(last))) return spoken
  // Behind three o'clock, "at two" is no two in the night.
  // "Tomorrow at 6:15 …, and at 6:40 …" are both in the morning.
  const after = 60 * (clock.h - last.h) + clock.mi - last.mi
  const isRightAfter = !clock.isExact && after > 0 && after < 60
  const hour = isOfLaterDay ? (isRightAfter ? clock.h : hourOf({ clock })!.h) : Number(at.slice(11, 13))
  const isLater = !clock.isExact && hour < last.h && hour + 12 > last.h && hour + 12 < 23
  const time = `${twoDigits(isLater ? hour + 12 : hour)}${at.slice(13)}`
  if (!isEach) return { ...spoken, args: { ...spoken.args, at: `${dayText(last)} ${time}` } }
  const { days, monthly_day, step, place } = rule!
  const often = Object.entries({ days, monthly_day, step, place }).filter(([, value]) => value)
  return { ...spoken, args: { ...Object.fromEntries(often), time } }
}

const [nightBegins, nightEnds] = [18, 4]

const hasDay = ({ date, weekdays, plusDays, every }: SpokenTime['said']) =>
  Boolean(date || weekdays || every) || plusDays !== undefined

const article = /^(?:an?(?! las?\s)|the|einen?|den|una?|la|el|une?|le)\s/i
const timers = /tim|tempor|cron|minut|count|cuenta|rebours|计时|定时|倒计/i

/** "Set an alarm" is called "Alarm", and "Réveille-moi" in its own language too. */
function labelOf(alarm: string): string {
  const [, wakes] = waking.find(([word]) => word.test(alarm)) ?? []
  const name = wakes ?? /\p{L}{5,}$|\p{Script=Han}+$/u.exec(alarm.replace(/s$/, ''))?.[0] ?? 'alarm'
  return name.replace(/^./u, (first) => first.toUpperCase())
}
const waking: readonly [RegExp, string][] = [
  [/réveill|acord/i, 'alarme'],
  [/desp(?:iért|iert|ertar)/i, 'alarma'],
  [/svegli(?!a$|e$)/i, 'sveglia'],
]

/** "Every hour, but not at night", "every day except on Sundays", "every Thursday, but not on 11 November" */
export function withExceptions(found: Found, read: (found: Found) => SpokenReminder | null): SpokenReminder | null {
  // A model has a column for the time.
  const column = found.time === undefined ? 'what' : 'time'
  const given = found[column] ?? ''
  const said = (column === 'time' && withoutBlanksInEnglish(given)) || given
  // "Every 2 hours until 6pm" may be meant for today alone: then it's easily ended, and what never came would be missed.
  const hours = hoursOfRhythm(said)
  const within = hours && read({ ...found, [column]: hours.rest })
  if (within && recordOf(within.args).every_minutes) {
    return { ...within, args: { ...within.args, between: hours.between } }
  }
  const single = exceptedDates(said, Date.now(), userZone())
  const series = single && read({ ...found, [column]: single.rest })
  if (series?.args && !recordOf(series.args).at) return { ...series, args: { ...series.args, skips: single!.skips } }
  const except = exceptedDays(said)
  const daily = except && read({ ...found, [column]: except.rest })
  const { days } = recordOf(daily?.args)
  const left = Array.isArray(days) ? days.filter((day) => !except?.days.includes(day)) : []
  return daily && left.length > 0 ? { ...daily, args: { ...daily.args, days: left } } : read(found)
}

/** "Every day at 9 for a week": when it ends is read with the order (`last-day-said.ts`). */
function untilSaid(found: Found, read: (found: Found) => SpokenReminder | null): SpokenReminder | null {
  const { what = '', time } = found
  const reminder = read(found)
  if (reminder || time !== undefined) return reminder
  const rest = withoutLastDay(what)
  const series = rest === null ? null : read({ ...found, what: rest })
  return series?.args && !('at' in series.args) ? series : null
}

export function reminderOf(found: Found, chat?: Chat, clause: string = ''): SpokenReminder | null {
  const reminder = untilSaid(found, (one) => withExceptions(one, (each) => asked(each, chat, clause)))
  // "Except on holidays" is more than a rule can hold, and "in Todoist" wants it kept there.
  const isLeftOver =
    found.time === undefined && reminder && (isExcept.test(reminder.text) || namesOutside(reminder.text))
  return isLeftOver || !reminder ? null : { ...reminder, text: withoutOf(reminder.text, clause) }
}

/** "Me lembra do remédio" is of "Remédio". Whoever is to be reminded to "do the dishes" writes no Portuguese. */
function withoutOf(text: string, clause: string): string {
  const bare = text.replace(ofThe[tongueOf(clause)] ?? '', '')
  return bare === text ? text : begunLarge(bare)
}
const ofThe: Readonly<Record<string, RegExp>> = {
  pt: /^d[oa]s? (?=\S)/i,
  it: /^(?:(?:del(?:l[aeo])?|dei|degli) |dell['’])(?=\S)/i,
  es: /^del (?=\S)/i,
}
const isExcept =
  /^(?:,\s*)?(?:(?:but |aber |pero |mais |ma |mas )?(?:not|never|except|nicht|nie|außer|ausser|no|nunca|salvo|excepto|pas|jamais|sauf|tranne|eccetto|non|mai|exceto|não|menos)(?!\p{L})|除了)/iu

/** Orders that are answered in words: given for each day, they make a routine. */
export const asksForWords = ['words', 'show', 'search', 'sky', 'asks'] as const
