import { lastSaid } from '#chats/latest-answer'
import type { Chat } from '#core/records'
import { timeOfAsking } from '#core/running'
import { userZone } from '#core/zone'
import { exceptedDays, hoursOfRhythm } from '#rules/asks/asked-hours'
import { eventIn } from '#rules/asks/event-asks'
import {
  argumentsFor,
  calledPlainly,
  isHour,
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
import { amountsIn } from '#rules/records/amounts'
import { begunLarge, textOf } from '#rules/text'
import { dayText, hourText, instantIn, partsIn, twoDigits, wallText } from '#rules/time/calendar'
import { hourCloseTo, ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce, nextFire, type RuleArguments, rulesFromArgs } from '#rules/time/schedule'
import { hourOf, isSameOnDial, type SpokenTime } from '#rules/time/spoken-time'
import { parts } from '#rules/time/time-words'
import { cameJustNow, inAWhile, isOnlyTold, justSet, minutesAsBefore, spokenOf } from '#schedule/correct-last-reminder'
import { withoutLastDay } from '#schedule/last-day-said'
import type { Reminder } from '#schedule/reminders-here'
import { saysOnly, withoutSigh } from '#wishes/answers'
import { isChore, tellsOfMe } from '#wishes/chores'
import { saying, sayingOf, sayingOnly } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { folded, is, type Piece, saidWithin, says, said as words } from '#wishes/said'
import { namesOutside } from '#wishes/services'
import { bareThing } from '#wishes/things'
import { verbs } from '#wishes/told'
import type { Found } from '#wishes/wish'

/** "Morning!", below what was missed overnight. After "When?" it says when. */
function greets(what: string, chat?: Chat): boolean {
  const { part, ...more } = wholeTime(what)?.said ?? {}
  const isAsked = !lastSaid(chat)?.id20?.startsWith('due-')
  return part !== undefined && Object.keys(more).length === 0 && /^\s*\p{L}+\W*$/u.test(what) && !isAsked
}

/**
 * The thing and the time that an order names, in the user's words or in the columns of a model. The text is empty where it
 * names nothing.
 */
function asked({ time, what = '', alarm, again }: Found, chat?: Chat, clause = ''): SpokenReminder | null {
  const [now, zone] = [timeOfAsking(chat), userZone()]
  if (time !== undefined) return { text: calledPlainly(bareThing(what)), args: argumentsOf(time, what, clause, now) }
  const { untimed, untimedEach = '', untold } = lastSaid(chat) ?? {}
  const answer = untimed && !greets(what, chat) ? (wholeTime(`${untimedEach} ${what}`) ?? wholeTime(what)) : null
  if (untimed && answer) return { text: untimed, args: ruleArgumentsOf(answer, now, zone) }
  if (untold && timesIn(what).length === 0) return { text: bareThing(what), args: untold }
  const last = (spokenOf(chat) ?? (chat && cameJustNow()))?.text ?? ''
  if (again) {
    const minutes = minutesAsBefore(what, chat)
    const next = reminderIn(minutes ? `in ${minutes} min` : what || inAWhile, now, zone)
    // "Again to call Ann in ten minutes" names another thing than the one that came last.
    const isNamed = next?.text && !pointsBack(next.text) && !isAside(next.text, what)
    return next?.args ? { text: isNamed ? next.text : last, args: next.args } : null
  }
  const isAlarm = alarm !== undefined && !timers.test(alarm)
  const isInSeconds = timesIn(what).length === 0 && namesSeconds(what)
  const plain = (isInSeconds ? withoutSeconds(what) : what).replace(/的$/, '')
  const spoken =
    reminderIn(plain, now, zone, isAlarm) ??
    reminderIn(plain.replace(article, ''), now, zone, isAlarm) ??
    (alarm ? spanIn(plain, now, zone) : null)
  if (!spoken || (pointsBack(spoken.text) && !last) || saysOnly(spoken.text, 'again')) return null
  // "Remind me at 5" says nothing of what, whatever came before.
  // "I'm off to bed, wake me at seven"
  const isNamed =
    spoken.text &&
    (!saysOnly(spoken.text, 'and', 'little') || isDeed.test(what)) &&
    !isAside(spoken.text, what) &&
    !(alarm && (wholeTime(spoken.text) || tellsOfMe(spoken.text)))
  const text = pointsBack(spoken.text) ? last : isNamed ? spoken.text : alarm ? labelOf(alarm) : ''
  // Nothing comes to the second, so its minutes are asked for.
  return { text, args: isInSeconds ? null : spoken.args }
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
  const { time, left = '' } = (timesIn(plain).length === 0 && nearestTime(plain)) || {}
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
    return instantIn(sameDay, zone) > now ? wallText(sameDay) : ruleArgumentsOf(time, now, zone)?.at
  })
  const [at, ...others] = each.flatMap((one) => one ?? [])
  return at ? { text: last.text, args: { at: others.length > 0 ? [at, ...others] : at } } : null
}

/** "She's out, tomorrow same time" */
function withoutReason(message: string): string {
  const [same = '', ...others] = message.split(/[,;.!–—]\s+/).toReversed()
  return others.length > 0 && others.every(isOnlyTold) && sameTime.test(same) ? same : message
}

/** What is done or told has no next time any more, and was to come all the same. */
const timeOf = ({ nextTs, rule, tz = userZone() }: Reminder): number =>
  nextTs ?? nextFire(rule, 0, tz) ?? Number.POSITIVE_INFINITY

const sameTime = saying('sameTime')
/** "Mañana igual", and not "igual mañana", which is a maybe. */
const alike = new RegExp(`(?<=\\s)(?:${sayingOf('alike')})[\\s.!]*$`, 'iu')

/** "Tomorrow, same time" is the hour and the thing of the one that was spoken of, where a model has made a thing of these words. */
export function withLastHour<Given extends Found>(found: Given, chat?: Chat): Given {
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
  // Set by the same message, since nobody has written anything behind it.
  if (chat?.messages.at(-1)?.reminderId) return spokenOf(chat)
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
  const last = partsIn(nextTs, userZone())
  const isEach = isOnce(rule) === false && Boolean(rule?.time)
  const isOfLaterDay = isEach || at.slice(0, 10) < dayText(last)
  if (!isOfLaterDay && !at.startsWith(dayText(last))) return spoken
  // Behind three o'clock, "at two" is no two in the night.
  const hour = isOfLaterDay ? hourOf({ clock })!.h : Number(at.slice(11, 13))
  const isLater = !clock.isExact && hour < last.h && hour + 12 > last.h && hour + 12 < 23
  const time = `${twoDigits(isLater ? hour + 12 : hour)}${at.slice(13)}`
  if (!isEach) return { ...spoken, args: { ...spoken.args, at: `${dayText(last)} ${time}` } }
  const { days, monthly_day, step, place } = rule!
  const often = Object.entries({ days, monthly_day, step, place }).filter(([, value]) => value)
  return { ...spoken, args: { ...Object.fromEntries(often), time } }
}

const hasDay = ({ date, weekdays, plusDays, every }: SpokenTime['said']) =>
  Boolean(date || weekdays || every) || plusDays !== undefined

/** "Am 1.", "el 5 a las 9", "dia 5": in a column for the time that is no hour. */
const dayAlone =
  /^(?:am|le|el(?: d[ií]a)?|il(?: giorno)?|(?:no )?dia) (\d{1,2})\.?(?=$|,? (?:um|à|a las?|alle|às|as|at|\d{1,2}(?:[:.]\d\d|h))(?!\p{L}))/iu

const saysHour = (clause: string, hour: number): boolean => timesIn(clause).some(({ said }) => said.clock?.h === hour)

/** As a model writes it. What no rule can hold is left out here, and told to the user. */
function argumentsOf(written: string, thing: string, clause: string, now: number): RuleArguments | null {
  // "2026-12-13T09:00:00"
  const time = written
    .trim()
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
  if (!nearest || (isDateLeft && !nearest.time.said.every)) return time ? { at: time } : null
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
  const at = all.findIndex(({ said }) => isSameOnDial(said.clock, clock))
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
  if (clock.h <= 12 && (heard?.part !== undefined || heard?.clock?.isNamed))
    return { ...time, said: { ...time.said, clock: heard.clock!, part: heard.part } }
  if (/\d:\d\d/.test(text)) return { ...time, said: { ...time.said, clock: { ...clock, isExact: true } } }
  return ordersAlarm(clause, thing) ? { ...time, said: { ...time.said, part: parts.morning } } : time
}

const isAnd = (between: string) =>
  words(between).pieces.every((piece) => is(piece, 'and', 'little')) && /\S/.test(between)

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
  if (isHeard && part === undefined && !same?.clock?.isExact) return written
  const meant = same?.clock ?? { ...clock, isExact: part === undefined }
  const said = { clock: meant, ...(part !== undefined && { part }) }
  const { at } = ruleArgumentsOf({ ...time, said }, Date.now(), userZone()) ?? {}
  return written.replace(/\d?\d:\d\d/, (hour) => textOf(at).slice(11) || hour)
}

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

/** "Every hour, but not at night", "every day except on Sundays" */
function withExceptions(found: Found, read: (found: Found) => SpokenReminder | null): SpokenReminder | null {
  // A model has a column for the time.
  const column = found.time === undefined ? 'what' : 'time'
  const said = found[column] ?? ''
  // "Every 2 hours until 6pm" may be meant for today alone: then it's easily ended, and what never came would be missed.
  const hours = hoursOfRhythm(said)
  const within = hours && read({ ...found, [column]: hours.rest })
  if (within && recordOf(within.args).every_minutes) {
    return { ...within, args: { ...within.args, between: hours.between } }
  }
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

export const routineOf = (found: Found): SpokenReminder | null => withExceptions(found, routine)

/** "Tell me to feed the cat": the user does it, and the app has nothing to find out. */
export const toldToDo: RegExp =
  /^(?:\S+ (?:you|tu) )?(?:tell (?:me|us) to|dis-moi de|dimmi di|me (?:diga|fale?|diz) (?:para|pra))\s+/i
/** There, what is to be done has no form of its own. */
const saidToDo = /^sage? (?:mir|uns)\s?,? (?:dass ich|ich soll)\s|^dime que\s/i

/** Orders that are answered in words: given for each day, they make a routine. */
const asksForWords = ['words', 'show', 'search', 'sky', 'asks'] as const

function routine({ what = '', time = '' }: Found): SpokenReminder | null {
  const event = eventIn(time)
  if (event) return { text: bareThing(what), args: event.args }
  const [only, ...others] = timesIn(time || what).filter(({ said }) => said.every || said.everyMinutes)
  // Six is an hour for news and weather, where a reminder means the evening.
  if (only?.said.clock?.h === 6) only.said.part ??= 9
  const args = only && others.length === 0 ? ruleArgumentsOf(only, Date.now(), userZone()) : null
  if (!args) return null
  if (time) return { text: bareThing(what), args }
  const text = bareThing(`${what.slice(0, only!.start)} ${what.slice(only!.end)}`.replace(/\s+/g, ' ').trim())
  const first = words(text).pieces.find(({ marks }) => !marks.has('please') && !marks.has('end'))
  // "Write to Ann that I swim every Tuesday", "a story about a cat that comes home at 8 each evening": there it is told of.
  const before = what.slice(0, only!.start)
  // "Tell me that every Monday" only points to what was told.
  const holdsText = saying('itsText').test(before) && !pointsBack(text.split(' ').at(-1)!)
  if (/[:;]/.test(before) || holdsText || says(before, 'tells', 'about')) return null
  // "What was the film where he forgets everything every day?" asks once, and "Thursdays at 7 is choir" not at all.
  const isOnce = first?.marks.has('asks') && (only!.start > 0 || first.marks.has('tells'))
  const isOfList = is(first, 'put', 'take') && says(text, 'list')
  // "Tuesdays at 7 is choir, always remind me an hour before" has the hour of the choir.
  if (says(text, 'remind') || saidToDo.test(text)) return null
  return !isOnce && (isOfList || asksForWords.some((mark) => first?.marks.has(mark))) ? { text, args } : null
}
