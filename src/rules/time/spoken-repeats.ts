/*
 * Turns phrases of repetition into fields of `reader.said`, such as `every`, `step`, `weekdays`,
 * `dates` and `everyMinutes`. `again` tries the longer patterns first and falls back to the plain
 * meaning of an "every" word, while `eachWeek` takes weekdays that repeat without one. The helpers
 * share the position `reader.at`: a pattern that fits leaves it behind its last word, and one that
 * fails has to put it back, or the next would start in the middle of the phrase.
 */
import type { Said } from '#rules/time/said-time'
import { isStretchOfNextWeek } from '#rules/time/spoken-dates'
import {
  amount,
  from,
  isStretch,
  month,
  number,
  type Reader,
  type Step,
  skipOn,
  twoWeeks,
  week,
  weekdays,
} from '#rules/time/time-reader'

/** "every Monday and Friday", "daily", "every 30 minutes", "every month on the 5th" */
export const again: Step = (reader) => {
  reader.begin()
  // Behind a date, words like "on" are passed over. A piece that can also be read as "every" ends
  // the loop, since it is needed below.
  if (reader.said.date) while (reader.look('on') !== null && reader.look('every') === null) reader.at += 1
  const isOpen = !reader.said.every && !reader.said.everyMinutes
  if (isOpen && severalTimes(reader)) return true
  // These have to come before `take('every')` below: they need the "every" word themselves, and
  // "every 5 May" would otherwise lose it before `eachYear` could look.
  if (isOpen && (byTurns(reader) || ofMonth(reader) || datesOfMonth(reader) || stepped(reader))) return true
  // Looked up while the reader still stands on the word; `take('every')` moves past it.
  const isDate = reader.look('eachDate') !== null
  const every = reader.take('every')
  if (every === null || reader.said.every || reader.said.everyMinutes) return false
  if (isDate && dateAlone(reader)) return true
  if (every === 1440) reader.said.every = 'day'
  else if (every === month) reader.said.every = 'month'
  else if (every === 60) reader.said.everyMinutes = 60
  else if (every === 5) Object.assign(reader.said, { every: 'week', weekdays: [1, 2, 3, 4, 5] })
  else if (every === 2) Object.assign(reader.said, { every: 'week', weekdays: [6, 7] })
  else if (weekly(reader) || monthly(reader)) return true
  else if (reader.look('part') !== null) reader.said.every = 'day'
  else {
    // Only spans below a day become `everyMinutes`: 30 minutes is kept as 30, while 1440 or more
    // is refused here, as days and weeks are counted by `stepped`.
    const minutes = amount(reader)
    if (minutes === null || minutes >= 1440) return false
    reader.said.everyMinutes = minutes
  }
  return true
}

/** "De 8 em 8 horas", "de hora em hora", "de dois em dois dias" */
function byTurns(reader: Reader): boolean {
  // Both halves must carry the same number. "De 8 em 8 horas" gives 8 × 60 = 480, kept as
  // `everyMinutes`; "de dois em dois dias" gives 2 × 1440 = 2880, which `ofSpan` turns into every
  // day with step 2. Unequal numbers leave `minutes` at 0, and the reader goes back.
  const before = reader.at
  const isLed = reader.pieces[reader.at]?.form === 'de'
  if (isLed) reader.at += 1
  const count = isLed ? number(reader) : null
  const each = isLed && count === null ? reader.take('unit') : null
  const isTwice = count !== null || each !== null ? reader.take('in') !== null : false
  const isSame = isTwice && (count === null || number(reader) === count)
  const unit = isSame ? reader.take('unit') : null
  const months = isSame && unit === null ? reader.take('months') : null
  const minutes = (unit ?? 0) * (count ?? 1)
  if (months !== null) Object.assign(reader.said, { every: 'month', step: months * (count ?? 1) })
  else if (minutes > 0) Object.assign(reader.said, minutes < 1440 ? { everyMinutes: minutes } : ofSpan(minutes))
  else reader.at = before
  return reader.at > before
}

/** "Twice a day", "three times a week on Monday, Wednesday and Friday", "twice a month on the 1st and 15th" */
function severalTimes(reader: Reader): boolean {
  const [perDay, perWeek] = [reader.take('perDay'), reader.take('perWeek')]
  const times = perDay ?? perWeek ?? reader.take('perMonth')
  if (times === null) return false
  Object.assign(reader.said, { every: perDay ? 'day' : perWeek ? 'week' : 'month', times })
  // The count is already stored, so what follows is optional. If no weekdays and fewer than two
  // dates are found, the reader returns to this place and leaves the words to later steps.
  const { at } = reader
  skipOn(reader)
  const days = perWeek ? weekdays(reader) : []
  const isDated = !perDay && !perWeek && reader.at > at && reader.look('month') === null
  const dates = isDated ? listed(reader, number(reader), number) : []
  if (days.length > 0) reader.said.weekdays = days
  else if (dates.length > 1) reader.said.dates = dates
  else reader.at = at
  return true
}

/**
 * Looks before it takes, so that an "every" of another kind stays unread.
 */
const isEachMonth = (reader: Reader) => reader.look('every') === month && reader.take('every') !== null
/**
 * A plain number is no place in a month: it has to be an ordinal, as a word or in its written
 * form.
 */
const nth: (reader: Reader) => number | null = (reader) =>
  reader.take('nth') ?? (reader.pieces[reader.at]?.isOrdinal ? number(reader) : null)

/** "First, third and last", "the 1st and the 15th" */
function listed(reader: Reader, first: number | null, read: (reader: Reader) => number | null): number[] {
  // Each further entry needs an "and" or a comma before it. Where nothing readable follows, the
  // reader returns to before the joint, so a trailing "and" stays for the next step. Repeated
  // values are kept.
  const found = first === null ? [] : [first]
  for (let next = first; next !== null && found.length <= mostDates; ) {
    const before = reader.at
    const isAfterComma = reader.pieces[reader.at]?.isAfterComma
    const isJoined = reader.take('and') !== null || isAfterComma
    skipOn(reader)
    next = isJoined ? (reader.take('place') ?? reader.take('step') ?? read(reader)) : null
    if (next === null) reader.at = before
    else found.push(next)
  }
  return found
}
/**
 * Ends the loop on a long row of numbers. The check comes before reading, so a list can reach 32
 * entries but no more.
 */
const mostDates = 31

/** "Every first Monday", "every second and fourth Tuesday", "the first Sunday of every month", "every last day of the month" */
function ofMonth(reader: Reader): boolean {
  const before = reader.at
  skipOn(reader)
  const isLed = isEachMonth(reader)
  if (isLed) skipOn(reader)
  const each = isLed ? null : reader.take('place')
  const other = each === null && !isLed ? reader.take('step') : null
  const isAny = !isLed && each === null && other === null && reader.look('every') === 0 && reader.take('every') !== null
  const first = each ?? other ?? nth(reader)
  const places = listed(reader, first, nth)
  // Weekdays without a place before them are left alone, because `weekly` reads those.
  const days = first === null ? [] : weekdays(reader)
  const isDay = days.length === 0 && reader.take('unit') === 1440
  skipOn(reader)
  const isOfMonth = reader.take('ofMonth') !== null
  const { at } = reader
  if (!isOfMonth && !isLed) skipOn(reader)
  // "Every second Tuesday" alone means every other week and is left to `stepped`. It means a place
  // in the month only with "of the month" or a second place, as in "every second and fourth
  // Tuesday".
  const isEvery =
    isLed || each !== null || ((other !== null || isAny) && (isOfMonth || places.length > 1)) || isEachMonth(reader)
  // Gives back the "on" that was skipped in search of "every month", since `each` needs no such
  // ending.
  if (!isOfMonth && each !== null) reader.at = at
  // A month has a fifth Monday only at times, so places above 4 are refused.
  const isPlaced = days.length > 0 && places.every((place) => place <= 4)
  if (isPlaced && isEvery) Object.assign(reader.said, { every: 'month', places, weekdays: days })
  // "On the last Friday of the month"
  else if (isPlaced && isOfMonth && places.length === 1) Object.assign(reader.said, { places, weekdays: days })
  // "Every first of the month"
  else if (first !== null && days.length === 0 && isEvery && isOfMonth && (isDay || each === 1))
    Object.assign(reader.said, { every: 'month', date: { d: first } })
  else reader.at = before
  return reader.at > before
}

/** "On the 1st and 15th of every month", "jeden Monat am 1. und 15.", "los días 1 y 15 de cada mes" */
function datesOfMonth(reader: Reader): boolean {
  const before = reader.at
  skipOn(reader)
  const isLed = isEachMonth(reader)
  if (isLed) skipOn(reader)
  const isEvery = !isLed && reader.look('every') === 0 && reader.take('every') !== null
  const { at, pieces } = reader
  const isOn = at > before && pieces[at - 1]!.words.some(({ sense }) => sense === 'on')
  const date = () => reader.take('ordinal') ?? number(reader)
  // A list starts only behind an "on" or at an ordinal. Otherwise it stays empty, and mere numbers
  // aren't taken for dates.
  const dates = listed(reader, isOn || pieces[at]?.isOrdinal || reader.look('ordinal') !== null ? date() : null, date)
  // One date alone isn't enough here; `monthly` and `dateAlone` read those. A month's name behind
  // the list makes it dates of that month, not of each.
  const isWhole = dates.length > 1 && dates.every((one) => one <= 31) && reader.look('month') === null
  skipOn(reader)
  const isOfMonth = reader.take('ofMonth') !== null
  if (isWhole && (isLed || isEachMonth(reader) || (isEvery && (isOfMonth || pieces[at]?.isOrdinal))))
    Object.assign(reader.said, { every: 'month', dates })
  else reader.at = before
  return reader.at > before
}

/** "Every other Tuesday", "alle 14 Tage", "every three months", "every year" */
function stepped(reader: Reader): boolean {
  if (oneOfSeveral(reader) || eachYear(reader)) return true
  if (reader.take('weekends') !== null) {
    Object.assign(reader.said, { every: 'week', weekdays: [6, 7], step: 2 })
    return true
  }
  const before = reader.at
  const whole = reader.take('stepped')
  const isSpan = reader.look('every') === 0 && reader.look('span', 1) === twoWeeks
  if (isSpan) reader.at += 2
  // `ofCount` doesn't put the reader back when it finds nothing; the last branch below does it for
  // both.
  const found = whole || isSpan ? ofSpan(whole ?? twoWeeks) : ofCount(reader)
  if (found?.every === 'week' && !found.weekdays) {
    // "Every two weeks on Monday"
    const { at } = reader
    skipOn(reader)
    const days = weekdays(reader)
    if (days.length > 0) found.weekdays = days
    else reader.at = at
  }
  // "Every second Tuesday of the month"
  if (found && reader.look('ofMonth') === null) Object.assign(reader.said, found)
  else reader.at = before
  return reader.at > before
}

/** "Every 5 May", "jeden 24. Dezember", "every May 5th" */
function eachYear(reader: Reader): boolean {
  const before = reader.at
  const isEvery = reader.look('every') === 0 && reader.take('every') !== null
  // The month may stand on either side of the day: "every May 5th" fills `first`, "every 5 May"
  // leaves it null and reads the month afterwards. Both are kept as every 12 months with a full
  // date.
  const first = isEvery ? reader.take('month') : null
  const d = isEvery ? number(reader) : null
  if (d !== null && first === null) skipOn(reader)
  const mo = first ?? (d === null ? null : reader.take('month'))
  if (d === null || mo === null || d > 31) reader.at = before
  else Object.assign(reader.said, { every: 'month', step: 12, date: { d, mo } })
  return reader.at > before
}

/** "Un mardi sur deux", "un martes sí y otro no" */
function oneOfSeveral(reader: Reader): boolean {
  const before = reader.at
  const days = reader.take('number') === 1 ? weekdays(reader) : []
  const step = days.length > 0 ? reader.take('oneOf') : null
  if (step === null) reader.at = before
  else Object.assign(reader.said, { every: 'week', weekdays: days, step })
  return step !== null
}
/**
 * Tries the largest unit first, so a span that fits several is told in the fewest steps: 20160
 * minutes become 2 weeks rather than 14 days, and 4320 become 3 days.
 */
function ofSpan(minutes: number): Said {
  if (minutes % month === 0) return { every: 'month', step: minutes / month }
  return minutes % week === 0 ? { every: 'week', step: minutes / week } : { every: 'day', step: minutes / 1440 }
}

function ofCount(reader: Reader): Said | null {
  const ordinal = reader.take('step')
  if (ordinal === null && reader.take('every') !== 0) return null
  const step = ordinal ?? number(reader)
  // "Every year" has no number, so its 12 months count once and give step 12. A single month gives
  // null and is left to the plain `every` in `again`.
  const months = reader.take('months')
  // "Every year"
  if (months !== null) return months * (step ?? 1) > 1 ? { every: 'month', step: months * (step ?? 1) } : null
  // A step of 1 is no step, and is left to the simpler readings.
  if (step === null || step < 2) return null
  const days = weekdays(reader)
  if (days.length > 0) return { every: 'week', weekdays: days, step }
  const unit = reader.take('unit')
  // 14 days become 2 weeks, and 10 stay days.
  if (unit === 1440) return step % 7 === 0 ? { every: 'week', step: step / 7 } : { every: 'day', step }
  // "Every other hour", "ogni due ore"
  if (unit === 60 && ordinal !== null) return { everyMinutes: 60 * step }
  // Hours with a plain number end here as null; `again` then reads them through `amount`.
  return unit === week ? { every: 'week', step } : null
}

function weekly(reader: Reader): boolean {
  const found = weekdays(reader)
  if (found.length > 0) Object.assign(reader.said, { every: 'week', weekdays: found })
  return found.length > 0
}

/** "Every first of the month", "jeden 5. im Monat", "every 15th" */
function monthly(reader: Reader): boolean {
  const before = reader.at
  const d = reader.take('ordinal') ?? number(reader)
  if (d !== null && d <= 31 && reader.take('ofMonth') !== null) {
    Object.assign(reader.said, { every: 'month', date: { d } })
    return true
  }
  // Without "of the month", only a written ordinal may still be a date. "Every 5" goes on to be
  // read as an amount.
  reader.at = before
  return Boolean(reader.pieces[before]?.isOrdinal) && dateAlone(reader)
}

/** Of "every 15th to pay the rent" the day of each month. "Every 5th word" and "todo dia 2 comprimidos" count things. */
function dateAlone(reader: Reader): boolean {
  const before = reader.at
  const d = number(reader)
  const { at } = reader
  const dates = listed(reader, d, number)
  // The default is evaluated at each call, so the check looks at wherever the reader stands: first
  // behind the whole list, later behind the first number alone.
  const isDated = (next = reader.pieces[reader.at]) =>
    !next || next.isAfterComma || next.clock || behindDate.test(next.form) || reader.look('at') !== null
  if (dates.length > 1 && dates.every((one) => one <= 31) && isDated()) {
    Object.assign(reader.said, { every: 'month', dates })
    return true
  }
  // Back behind the first number, a comma alone would satisfy `isDated`. That is why a longer list
  // of plain numbers, refused above, is ruled out separately below.
  reader.at = at
  // "Todo dia 7, 14 e 19h" lists hours.
  const isHour = dates.length > 2 && !reader.pieces[before]!.isOrdinal
  if (d === null || d > 31 || isHour || !isDated()) {
    reader.at = before
    return false
  }
  Object.assign(reader.said, { every: 'month', date: { d } })
  return true
}
/**
 * Matches the whole word, so a noun such as "word" in "every 5th word" doesn't pass.
 */
const behindDate = /^(?:to|about|that|an|ans|da?ran|dass|die|das|den|meine?|my|the|de|d|di|da|que|para|pra|pour|per)$/

/** "on Mondays", "dienstags und donnerstags" */
export const eachWeek: Step = (reader) => {
  reader.begin()
  const { every, everyMinutes, weekdays: days, plusDays, date } = reader.said
  // Nothing is added to a repetition or a day that is already known. `plusDays` is compared with
  // undefined because 0 is a day too.
  if (every || everyMinutes || days || date || plusDays !== undefined) return false
  skipOn(reader)
  // "Change Monday to Friday" moves something, and a column for a time holds nothing else.
  if (reader.isBare && from.test(reader.pieces[reader.at]?.form ?? '')) reader.at += 1
  const isEach = reader.isBare && isStretch(reader) && !isStretchOfNextWeek(reader)
  // `weekly` stands last because it moves the reader and writes to `said`; the checks before it
  // only look.
  return (reader.look('eachWeekday') !== null || isEach) && weekly(reader)
}
