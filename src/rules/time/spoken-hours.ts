import { namesUnit } from '#rules/records/amounts'
import { type Clock, hourOf } from '#rules/time/said-time'
import { isInEnglish } from '#rules/time/time-pieces'
import { number, onDay, type Reader, type Step, wholeDays } from '#rules/time/time-reader'

/** "at five", "5 pm", "um halb sechs", "a las cinco y media", "下午三点" */
export const clock: Step = (reader) => {
  reader.begin()
  const { said } = reader
  const days = wholeDays(said.fromNow, said.fullDays)
  if (said.clock || (said.fromNow && days === null) || said.everyMinutes) return false
  // "Tomorrow around eight" is an hour, "around eight people" are guests.
  const isOfDay = [said.plusDays, said.plusMonths, said.weekdays, said.date, said.part].some((one) => one !== undefined)
  const isNear = isOfDay && reader.take('around') !== null
  const found = clockIn(reader, reader.isBare || isNear, isOfDay || said.every !== undefined)
  if (!found) return false
  said.clock = found
  return days === null || onDay(said, days)
}

/** "at 8, 14 and 20" */
export const moreClocks: Step = (reader) => {
  reader.begin()
  const { said, pieces } = reader
  if (!said.clock) return false
  if (minutesBehind(reader)) return true
  const isJoined = reader.take('and') !== null || pieces[reader.at]?.isAfterComma
  if (isJoined && ofOwnPart(reader)) return true
  const found = isJoined ? clockIn(reader, reader.isBare || said.every !== undefined, true) : null
  // "At 8 and 20 minutes later" counts minutes, and "at 7 on weekdays and 10 on weekends" has other days.
  const isOfOtherDays = said.every === 'week' && (reader.look('every') ?? reader.look('eachWeekday')) !== null
  // "…, 12 April to 31 May" has no hour in it.
  const isOther = (['unit', 'month'] as const).some((name) => reader.look(name) !== null) || isOfOtherDays
  // "At 8 tonight and at 8 tomorrow morning" are two times.
  const hasDay = [said.part, said.plusDays, said.weekdays].some((one) => one !== undefined)
  const isOnNext = hasDay && (reader.look('day') ?? reader.look('weekday')) !== null
  if (!found || isOther || isOnNext) return false
  said.moreClocks = [...(said.moreClocks ?? []), found]
  return true
}

/** "Alle 5 e 20", "a las ocho y diez" are one time. "Ogni giorno alle 8 e 20" may be two. */
function minutesBehind(reader: Reader): boolean {
  const { said, at, pieces } = reader
  const [joint, , next] = [0, 1, 2].map((ahead) => pieces[at + ahead]?.form ?? '')
  const mi = /^[ey]$/.test(joint!) ? reader.look('number', 1) : null
  const isOpen = said.clock?.mi === 0 && !said.moreClocks && !said.every
  // "Alle 5 e 20 euro", "a las 5 y 20 personas"
  const isCounted = /^\p{L}{4,}/u.test(next!) || namesUnit(next!)
  if (!isOpen || !mi || mi % 5 > 0 || mi >= 60 || isCounted) return false
  said.clock = { ...said.clock!, mi }
  reader.at += 2
  return true
}

/**
 * "At 7 in the morning and 7 in the evening", "morgens um 7 und abends um 8": each hour has a part of the day of its own. "At 7 and 8 in the evening"
 * are both in the evening, and eleven isn't before seven there.
 */
function ofOwnPart(reader: Reader): boolean {
  const { said, at } = reader
  const { clock, part: given } = said
  const ahead = reader.take('part')
  const hour = clockIn(reader, true, true)
  // "At 9 in the morning and 3 evening dresses"
  const isTold = /\s|s$|\p{Script=Han}/u.test(reader.pieces[reader.at]?.form ?? '')
  const part = ahead ?? (hour && isTold ? reader.take('part') : null)
  const next = hour && part !== null ? inPart(hour, part) : null
  const isShared = given === undefined && !clock!.isNamed && ahead === null
  const both = isShared && part !== null ? inPart(clock!, part) : null
  const first = both && next && minuteOf(both) < minuteOf(next) ? both : inPart(clock!, given)
  if (!first || !next) {
    reader.at = at
    return false
  }
  delete said.part
  said.clock = first
  said.moreClocks = [...(said.moreClocks ?? []), next]
  return true
}
const minuteOf = ({ h, mi }: Clock) => h * 60 + mi

/** As on a dial of 24 hours. Null where it would be on the next day. */
function inPart(clock: Clock, part?: number): Clock | null {
  const { h, mi } = hourOf({ clock, ...(part !== undefined && { part }) })!
  return h < 24 ? { h, mi, isExact: true, isNamed: true } : null
}

/** "ten to six", "20 past 5", "fünf vor halb acht": the first number counts minutes. */
function nearHour(reader: Reader, minutes: number): Hour | null {
  const start = reader.at
  const form = reader.pieces[start]?.form ?? ''
  const isBefore = form === 'to' || form === 'vor'
  // "At 8 to 9" is a stretch of time.
  if (!(isBefore || form === 'past' || form === 'nach') || minutes > 29 || (form === 'to' && minutes % 5 > 0))
    return null
  reader.at += 1
  const half = reader.take('beforeHour') ?? 0
  const h = number(reader)
  if (h !== null && h > 0 && h <= 24 && reader.look('unit') === null)
    return { h, before: null, after: half + (isBefore ? -minutes : minutes) }
  reader.at = start
  return null
}

/** "las cinco menos diez", "8 heures moins 10" */
function lessMinutes(reader: Reader): number | null {
  const start = reader.at
  if (!/^(?:menos|moins|meno)$/.test(reader.pieces[start]?.form ?? '')) return null
  reader.at += 1
  const minutes = number(reader)
  if (minutes !== null && minutes < 30) return -minutes
  reader.at = start
  return null
}

/** "À 9h" and "às 9" are often typed without their accent. Behind no day, "a 5h massage" takes five hours in English. */
export function leadOfHour(reader: Reader, isOfDay: boolean): number | null {
  const { pieces, at } = reader
  const isBare = /^as?$/.test(pieces[at]?.form ?? '')
  const isWritten = pieces[at + 1]?.clock !== undefined || reader.look('oclock', 2) !== null
  const isTyped = isBare && (isOfDay || (isWritten && !isInEnglish(pieces)))
  const next = reader.pieces[reader.at + 1]
  const isHour = next?.clock !== undefined || reader.look('number', 1) !== null
  const isSpan = reader.look('unit', 2) !== null && reader.look('oclock', 2) === null
  return reader.look('at') ?? (isTyped && isHour && !isSpan ? 24 : null)
}

/** In words. A long row of numbers is no list of hours. */
const longestList = 30

/** "Todo dia 7 e 19h", "morgen 7 und 19 Uhr": what tells an hour stands behind the last one alone. */
function leadsToHour(reader: Reader): boolean {
  const { at, accepted } = reader
  const isJoined = reader.take('and') !== null || reader.pieces[at]?.isAfterComma
  const isHour =
    isJoined === true &&
    at - accepted < longestList &&
    clockIn(reader, false, true) !== null &&
    reader.look('unit') === null
  reader.at = at
  return isHour
}

/** "At 1845", "tomorrow 0630", "morgen 2200 Uhr". "At 1500 euros" and "tomorrow 1500 steps" tell amounts. */
function clockWithoutColon(reader: Reader, isLed: boolean, isOfDay: boolean): Clock | null {
  const { form = '', withoutColon } = reader.pieces[reader.at] ?? {}
  const next = reader.pieces[reader.at + 1]?.form ?? ''
  const isHour = reader.look('oclock', 1) !== null || reader.look('unit', 1) === 60
  const isTold = isLed || reader.isBare || (isOfDay && (isHour || form.startsWith('0')))
  const isAmount = !isHour && (reader.look('unit', 1) !== null || /^[%€$£¥]/.test(next) || namesUnit(next))
  const isHouse = reader.pieces.slice(reader.at + 2, reader.at + 5).some((piece) => street.test(piece.form))
  // "To look at 2024 taxes"
  const isYear = !isHour && withoutColon?.h === 20 && withoutColon.mi > 0 && withoutColon.mi < 30 && isThing.test(next)
  if (!withoutColon || !isTold || isAmount || isHouse || isYear) return null
  reader.at += isHour ? 2 : 1
  return { ...withoutColon, isExact: true }
}
const isThing = /^(?!(?:that|dass|para|pour|please|bitte|today|tonight|tomorrow|heute|morgen)$)\p{L}{4,}$/u
/** "At 1845 Main Street": elsewhere the number stands behind the street. */
const street = /^(?:street|st|road|rd|avenue|ave|lane|drive|boulevard|blvd)$/

/** "Wake me half six", as it is said in Britain. "Half two apples" and "a half, 6 times" are amounts. */
function halfAlone(reader: Reader): number | null {
  const { pieces, at } = reader
  const [before, half, hour, next] = [-1, 0, 1, 2].map((ahead) => pieces[at + ahead])
  if (half?.form !== 'half' || hour?.isAfterComma || isAmount.test(before?.form ?? '')) return null
  const h = reader.look('number', 1) ?? 0
  const isAlone = !next || next.isAfterComma || leadsOn.test(next.form)
  if (h < 1 || h > 12 || !isAlone) return null
  reader.at += 1
  return 30
}
const isAmount = /^(?:an?|the|one|and|other|in|by|\d+)$/
const leadsOn = /^(?:to|for|on|today|tonight|tomorrow|tmrw|please|pls|then|and)$/

/** An hour with its minutes, however it is said. `isBare`: a number alone is one. `isOfDay`: a day or its part was named before. */
export function clockIn(reader: Reader, isBare = reader.isBare, isOfDay = false): Clock | null {
  const lead = leadOfHour(reader, isOfDay)
  const isLed = lead !== null
  if (isLed) reader.at += 1
  const joined = clockWithoutColon(reader, isLed, isOfDay)
  if (joined) return joined
  // "The evening one" is a thing of the evening.
  if (!isLed && isOfDay && isOneOfThem(reader)) return null
  const hour = hourIn(reader, lead)
  if (!hour || hour.h > 24 || isInDate(reader)) return null
  const { clock, isTold } = withWhatFollows(reader, hour, isLed)
  return isTold || isLed || isBare || (isOfDay && leadsToHour(reader)) ? clock : null
}

interface Hour {
  h: number
  /** "Half past six" has its minutes before it, "6:30" in it. Null where they may still follow. */
  before: number | null
  /** Those of "ten to six": none follow. */
  after?: number
  isExact?: boolean
}

/** "six", "half past six", "ten to six", "6:30" */
function hourIn(reader: Reader, lead: number | null): Hour | null {
  const before = reader.take('beforeHour') ?? halfAlone(reader)
  const written = reader.pieces[reader.at]?.clock
  if (written) {
    reader.at += 1
    return { h: written.h, before: (before ?? 0) + written.mi, isExact: written.isExact || lead === 24 }
  }
  const h = number(reader)
  if (h === null) return null
  return ((lead !== null || isOfDial(reader)) && before === null && nearHour(reader, h)) || { h, before }
}

/**
 * "It's 20 past 5 now" and "it's twenty to eleven" need no "at", nor does "ten to nine tonight" where nothing stands before it: "the meeting, ten to twelve
 * today" lasts two hours. "Ten to twelve people" are guests, and "5 to 9 tonight" is a shift.
 */
function isOfDial({ pieces, at }: Reader): boolean {
  const [before, minutes, form, , next] = [-2, -1, 0, 1, 2].map((ahead) => pieces[at + ahead]?.form ?? '')
  const isOfDay = /^\p{L}/u.test(minutes!) && before === '' && /^(?:tonight|tomorrow|today)$/.test(next!)
  return form === 'past' || (form === 'to' && (isOfDay || /^(?:it['’]?s|s|is)$/.test(before!)))
}

/** "six o'clock", "las seis y media", "6 Uhr 15", "6 pm". `isTold`: nobody would take it for a mere number. */
function withWhatFollows(reader: Reader, hour: Hour, isLed: boolean): { clock: Clock; isTold: boolean } {
  const { h, before } = hour
  const isHour = reader.take('oclock') !== null
  const after = hour.after ?? reader.take('afterHour') ?? lessMinutes(reader)
  const half = reader.take('half')
  const isNamed = half !== null
  const isWhole = before === null && after === null
  const alone = isWhole && (isHour || isLed) ? minutesAlone(reader) : null
  const all = h * 60 + (before ?? 0) + (after ?? alone ?? 0)
  // "6 Uhr 15" is read from a timetable.
  const isExact = hour.isExact || isNamed || h > 12 || h === 0 || (isHour && alone !== null)
  const clock = { h: Math.floor(all / 60) + toHalf(h, half), mi: ((all % 60) + 60) % 60, isExact, isNamed }
  return { clock, isTold: before !== null || hour.after !== undefined || isHour || isNamed }
}

/** "De 22 de junho a 6 de julho" */
const isInDate = (reader: Reader): boolean =>
  /^d[ei]$/.test(reader.pieces[reader.at]?.form ?? '') && reader.look('month', 1) !== null

/** "five thirty", "17 Uhr 30" */
function minutesAlone(reader: Reader): number | null {
  const minutes = reader.look('number')
  const isCounted = reader.pieces[reader.at]?.isAfterComma || reader.look('unit', 1) !== null
  if (minutes === null || minutes < 10 || minutes > 59 || isCounted) return null
  number(reader)
  if (reader.pieces[reader.at]?.form === '分') reader.at += 1
  return minutes
}

/** Hours between what a dial shows and the half of the day that was named: "12 am" is 0, and "5 pm" is 17. */
function toHalf(h: number, half: number | null): number {
  if (half === 12 && h < 12) return 12
  return half === 0 && h === 12 ? -12 : 0
}

const isOneOfThem = (reader: Reader): boolean =>
  reader.pieces[reader.at]?.form === 'one' && !reader.pieces[reader.at]!.isAfterComma && reader.look('half', 1) === null
