import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { contentWords104 } from '#rules/language/titles'
import { wordsOf103 } from '#rules/language/words'
import { addDays, type Day, twoDigits, weekdayOf } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import type { ScheduleRule } from '#rules/time/schedule'
import { saying } from '#wishes/patterns'
import { is, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import { mine } from '#wishes/told-by-others'

interface Hour {
  h: number
  mi: number
}

const halfDay = 720
const minutesOf = ({ h, mi }: Hour) => h * 60 + mi
const isSameOnDial = (one: number, other: number) => (one - other) % halfDay === 0

/**
 * "Dentist at 9:15, leave now", once "the dentist has moved to 10:15": the hour of the appointment goes along with its reminder. "The shop opens
 * at 9" stays so, though whoever reads it wants to be reminded at 10.
 */
export function withHourMoved(text: string, old: Hour & Partial<Day>, now: Hour, message: string): string {
  // "The plumber comes between 10 and 12", who now comes at 14:00
  const [hours] = between.exec(text) ?? []
  if (hours) {
    const isOther = clocksAt(message, minutesOf(now)).length > 0 && speaksOfThing(message, text)
    return isOther ? text.replace(hours, '').trim() || text : text
  }
  const [own, ...others] = timesIn(text).filter(({ said }) => said.clock)
  if (others.length > 0) return withHoursNamed(text, old, now, message)
  if (!own || isOfNextDay(own)) return text
  const before = minutesOf(own.said.clock!)
  if (before !== minutesOf(old) && isOfOtherDay(own, old)) return text
  const span = text.slice(own.start, own.end)
  // "Dentist 12 June at 10": the day stays.
  const [there, ...more] = clocksAt(span, before)
  if (!there || more.length > 0) return text
  const start = own.start + there.index
  const withHour = (hour: string) => text.slice(0, start) + hour + text.slice(start + there[0].length)
  const shifted = (before + minutesOf(now) - minutesOf(old) + 2 * halfDay) % (2 * halfDay)
  if (isLate(text, message, minutesOf(now) - minutesOf(old)))
    return withHour(asWrittenBefore(there[0], shifted)).replace(/(?<=\d):(\d\d)h(?!\p{L})/u, 'h$1')
  const then = hourOfThing(text, { before, old, now }, message) ?? shifted
  const written = clocksAt(message, then)[0]?.[0]
  const heard = written ?? inFigures(message, then)
  if (!heard || (isSameOnDial(before, minutesOf(old)) && !speaksOfThing(message, text))) return text
  const isSameHalf = Math.floor(before / halfDay) === Math.floor(then / halfDay)
  const half = written && isSameHalf && !halves.test(heard) ? (halves.exec(there[0])?.[0] ?? '') : ''
  // "Meeting with Ann, 15:00" doesn't become "Meeting with Ann, 16".
  const isBare = /^\d+$/.test(heard) && !half && /:\d\d$/.test(there[0]) && text.slice(0, start).endsWith(', ')
  const hour = isBare ? `${twoDigits(Math.floor(then / 60))}:${twoDigits(then % 60)}` : heard
  return withHour(hour + half)
}

/**
 * "The flight's at 16:25, so we leave at 1", of "Leave at 11 for the flight at 14:25": each hour that is named anew, by a word that stands before it
 * there, and before no other. "So we're off at 1" names that by the hour alone, as it has moved as far as the reminder.
 */
function withHoursNamed(text: string, old: Hour, now: Hour, message: string): string {
  const there = hoursWithWords(text)
  const named = hoursWithWords(message).filter(({ before }) => !says(before, 'remind', 'alarm', 'planned'))
  const spokenOf = there.map((hour) => {
    const others = there.filter((one) => one !== hour).map(({ before }) => before)
    const own = [...contentWords104(hour.before)].filter(
      (word) => !others.some((one) => contentWords104(one).has(word)),
    )
    const [then, ...more] = named.filter(({ before }) => own.some((word) => contentWords104(before).has(word)))
    const places = own.map((word) => (then ? wordsOf103(then.before).lastIndexOf(word) : -1))
    return { hour: more.length === 0 ? then : undefined, near: Math.max(-1, ...places) }
  })
  // "Lena says 11, so I leave at 10": the word next to it tells whose hour that is.
  const isNearest = ({ hour, near }: (typeof spokenOf)[number]) =>
    spokenOf.every((one) => one.hour !== hour || one.near <= near)
  const byWords = spokenOf.map((one) => (isNearest(one) ? one.hour : undefined))
  const by = minutesOf(now) - minutesOf(old)
  const byHour = ({ time }: (typeof there)[number]) => {
    const then = (time + by + 2 * halfDay) % (2 * halfDay)
    const isFree = ({ index }: RegExpExecArray) => !byWords.some((one) => one?.start === index)
    return by === 0 || isSameOnDial(then, minutesOf(now)) ? undefined : clocksAt(message, then).find(isFree)?.[0]
  }
  const isAny = byWords.some((one) => one !== undefined)
  return there.reduceRight((left, hour, at) => {
    const then = byWords[at]?.written ?? (isAny ? byHour(hour) : undefined)
    return then ? left.slice(0, hour.start) + then + left.slice(hour.end) : left
  }, text)
}

/** Each hour as it is written, with what stands between it and the one before. */
function hoursWithWords(text: string) {
  let last = 0
  return timesIn(text).flatMap(({ start, end, said: { clock, moreClocks } }) => {
    const [hour] = clock && !moreClocks ? clocksAt(text.slice(start, end), minutesOf(clock)) : []
    if (!hour) return []
    const at = start + hour.index
    const before = text.slice(last, at)
    // "Um 16 Uhr"
    last = end
    return { before, written: hour[0], time: minutesOf(clock!), start: at, end: at + hour[0].length }
  })
}

/**
 * "The flight's an hour late", of "Leave for the airport, they land at 1": they land as much later as the reminder comes. Whoever is late themselves
 * moves no flight, and the school ends when it does.
 */
function isLate(text: string, message: string, by: number): boolean {
  const isOfUser = said(message).pieces.some((piece) => is(piece, 'own') && !mine.test(piece.text))
  const isDelayed = says(message, 'delayed') && (comesByClock.test(text) || speaksOfThing(message, text))
  if (isOfUser || !(isDelayed || isPutBack(message, text))) return false
  const words = message.split(/[\s,;.!?]+/)
  const spans = words.flatMap((_, at) => [1, 2, 3, 4, 5].map((count) => words.slice(at, at + count).join(' ')))
  return spans.some((span) => wholeTime(span)?.said.fromNow === by)
}
const comesByClock = saying('mayBeLate')

/** "The appointment's an hour later now", "Kessler comes half an hour later", and not "an hour later, please": that is said of the reminder. */
function isPutBack(message: string, text: string): boolean {
  const plain = message.replace(/['’]s(?!\p{L})/gu, ' is')
  const isOfThing = speaksOfThing(plain, text) || (says(plain, 'calendar') && says(plain, 'tells'))
  return says(plain, 'later') && isOfThing && !says(plain, 'please') && !isToldAsOrder(plain)
}

/** “5:30pm” becomes “6:15pm”, “17h40” “18h40”, “1” “2”, and “12” “13:00”. */
function asWrittenBefore(hour: string, then: number): string {
  const [, h = '', between = ':', mi = '', half = ''] = /^(\d+)(?:([:.h])(\d\d)?)?(.*)$/.exec(hour) ?? []
  const [hours, minutes] = [Math.floor(then / 60), then % 60]
  const isFirst = !half && Number(h) <= 12 && hours > 12
  const shown = half ? hours % 12 || 12 : hours
  const rest = mi || minutes > 0 || isFirst ? between + twoDigits(minutes) : between.replace(':', '')
  return `${h.startsWith('0') ? twoDigits(shown) : shown}${rest}${half.replace(/[ap]/i, hours < 12 ? 'a' : 'p')}`
}

/**
 * "She takes another train, it gets in at 16:05. Make it 15:45": one is the hour of the reminder, and the other that of the train. "I have to be back
 * by 2" is said of neither.
 */
function hourOfThing(
  text: string,
  { before, old, now }: { before: number; old: Hour; now: Hour },
  message: string,
): number | undefined {
  const aheadOf = (reminder: Hour, time: number) => (time - minutesOf(reminder) + 2 * halfDay) % halfDay
  const parts = message.split(/[,;.!?](?=\s)|\n/)
  const isOfThing = (part: string, at: number) =>
    speaksOfThing(part, text) || (tellsOfOthers(part) && speaksOfThing(parts[at - 1] ?? '', text))
  const told = parts
    .filter(isOfThing)
    .flatMap((part) => timesIn(part).flatMap(({ said: { clock } }) => (clock ? minutesOf(clock) : [])))
    .filter((time) => aheadOf(now, time) > 0 && !isSameOnDial(time, before))
  const [time, ...others] = new Set(told)
  const isAhead = time !== undefined && aheadOf(now, time) <= halfDay / 2 && aheadOf(old, before) <= halfDay / 2
  return isAhead && others.length === 0 ? minutesOf(now) + aheadOf(now, time) : undefined
}

/** "16:30", of "it's been put back to half 4". At 18 is never at six in the morning. */
function inFigures(message: string, time: number): string | undefined {
  const isSaid = timesIn(message).some(
    ({ said: { clock } }) =>
      clock && (minutesOf(clock) === time || (clock.h <= 12 && isSameOnDial(minutesOf(clock), time))),
  )
  return isSaid ? `${Math.floor(time / 60)}:${twoDigits(time % 60)}` : undefined
}

/**
 * "He has moved it to 16:00", of "Physio at 15:00" that came half an hour before: that is the hour of the appointment, and its reminder still
 * comes before it. Whoever has reckoned already names another hour than the message.
 */
export function aheadAsBefore(
  rule: ScheduleRule,
  text: string,
  old: Hour & Partial<Day>,
  message: string,
): ScheduleRule {
  const [own, ...others] = timesIn(text).filter(({ said }) => said.clock)
  // "Haircut at 4" is at 16:00.
  const isAhead = own && others.length === 0 && !isOfNextDay(own) && !isOfOtherDay(own, old)
  const ahead = isAhead ? (minutesOf(own.said.clock!) - minutesOf(old) + 2 * halfDay) % halfDay : 0
  if (rule.kind !== 'once' || ahead === 0 || ahead > halfDay / 2) return rule
  const then = minutesOf(rule.at)
  // "Dentist, 15:00" is told before the dentist, and not at four.
  // "Physio is 2.30, not 2": whoever moves it to two has reckoned already.
  if (isSameOnDial(then, minutesOf(own!.said.clock!))) return rule
  const isTooLate = /, \d\d:\d\d$/.test(text) && then >= minutesOf(old) + ahead
  const isOfThing = isTooLate || speaksOfThing(message, text) || tellsOfOthers(message)
  if (clocksAt(message, then).length === 0 || !isOfThing || namesLater(message, then, minutesOf(old) + ahead))
    return rule
  const at = (then - ahead + 2 * halfDay) % (2 * halfDay)
  const day = then < ahead ? addDays(rule.at, -1) : rule.at
  return { ...rule, at: { ...rule.at, ...day, h: Math.floor(at / 60), mi: at % 60 } }
}

/**
 * "She takes the one at 19:10, so I leave at 18:30": the appointment has an hour of its own there, and the other is that of the reminder. "It's at 5
 * now, I'm free till 6" tells that of the appointment first.
 */
function namesLater(message: string, then: number, former: number): boolean {
  const clocks = timesIn(message).flatMap(({ said: { clock } }) => (clock ? minutesOf(clock) : []))
  const before = clocks.slice(
    0,
    Math.max(
      0,
      clocks.findIndex((one) => isSameOnDial(one, then)),
    ),
  )
  const isLater = (one: number) => (one - then + 2 * halfDay) % halfDay <= halfDay / 2
  return before.some((one) => isLater(one) && !isSameOnDial(one, former))
}

/** "Tomorrow at 10 Lola gets her jab" comes the evening before, at an hour of its own. */
const isOfNextDay = ({ said }: SpokenTime): boolean => Boolean(said.plusDays)

/** "Empty the cupboard, the plumber comes on Thursday at 8", on Wednesday evening */
const isOfOtherDay = ({ said: { weekdays, every } }: SpokenTime, { y, mo, d }: Partial<Day>): boolean =>
  !every && weekdays !== undefined && y !== undefined && !weekdays.includes(weekdayOf({ y, mo: mo!, d: d! }))

/** "They moved it to 5", "it's at 5 now" */
const tellsOfOthers = (message: string): boolean =>
  !says(message, 'remind', 'alarm', 'planned') && (is(said(message).pieces[0], 'person') || says(message, 'changed'))

const end = String.raw`(?:las? |les? )?(?:\d{1,2}(?:[:.h]\d\d)?(?:\s?(?:[ap]\.?m\b\.?|uhr|h)(?!\p{L}))?|noon|midday|mittag|mediodía|midi|mezzogiorno|meio-dia)`
const between = new RegExp(
  `\\s(?:between|from|zwischen|von|entre|desde|de|tra|fra|dalle|das) ${end}\\s?(?:and|to|till|until|und|bis|y|a|hasta|et|à|e|alle|às|-|–)\\s?${end}(?![\\p{L}\\d])`,
  'iu',
)

const halves = /\s?[ap]\.?m\b\.?/i

/** As somebody has written it. */
function clocksAt(text: string, time: number): RegExpExecArray[] {
  const [hour, minutes] = [Math.floor(time / 60), time % 60]
  const hours = [hour, hour % 12 || 12].join('|')
  const end = minutes > 0 ? `[:.h]${twoDigits(minutes)}` : '(?:[:.h]00|h(?![\\p{L}\\d]))?'
  const written = new RegExp(`(?<![\\d:.,])0?(?:${hours})${end}(?:\\s?[ap]\\.?m\\b)?(?!\\d|[:.,]\\d)`, 'giu')
  return [...text.matchAll(written)]
}

/** "The dentist has moved", and not "the dentist reminder" */
export function speaksOfThing(message: string, text: string): boolean {
  const words = contentWords104(text)
  return !says(message, 'remind', 'alarm', 'planned') && [...contentWords104(message)].some((word) => words.has(word))
}
