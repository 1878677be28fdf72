import { namesUnit } from '#rules/records/amounts'
import type { Day } from '#rules/time/calendar'
import type { Said } from '#rules/time/said-time'
import { clockIn, leadOfHour } from '#rules/time/spoken-hours'
import {
  amount,
  isStretch,
  month,
  number,
  type Reader,
  type Step,
  skipOn,
  week,
  weekdays,
} from '#rules/time/time-reader'
import { beforeMonthAlone } from '#rules/time/time-words'

/** "Monday and Wednesday". Without an "and" it may be another word, as the "mon" of "mardi mon cours". */
function comingWeekdays(reader: Reader): number[] {
  if (reader.isBare && isStretch(reader)) return weekdays(reader)
  const found = [reader.take('weekday')!]
  const listed: number[] = []
  let end = reader.at
  while (listed.length < 7) {
    const isAfterComma = reader.pieces[reader.at]?.isAfterComma
    const isJoined = reader.take('and') !== null
    skipOn(reader)
    const day = isAfterComma || isJoined ? reader.take('weekday') : null
    if (day === null) break
    listed.push(day)
    if (!isJoined) continue
    found.push(...listed.splice(0))
    end = reader.at
  }
  reader.at = end
  return found
}

/** "Next", "la semaine prochaine", "the week after next", "übernächste Woche": how many ahead, and 0 for this one. */
function nextOf(reader: Reader, isNamed: () => boolean): number | null {
  const before = reader.at
  skipOn(reader)
  const named = reader.take('next')
  const ahead = isNamed() ? (named ?? afterNext(reader) ?? reader.take('next')) : null
  if (ahead === null) reader.at = before
  return ahead
}

/** "The Friday after next", and no "after next week" */
function afterNext(reader: Reader): 2 | null {
  const isNamed = reader.pieces[reader.at]?.form === 'after' && reader.look('next', 1) === 1
  if (!isNamed || (['unit', 'weekday', 'months', 'month'] as const).some((sense) => reader.look(sense, 2) !== null))
    return null
  reader.at += 2
  return 2
}

/** "next week", "of next week", "de la semaine prochaine" */
const weekAhead = (reader: Reader): number => {
  const { at } = reader
  const ahead = nextOf(reader, () => reader.take('unit') === week) ?? 0
  if (ahead === 0) reader.at = at
  return ahead
}

/** "Next month", "of next month", "du mois prochain" */
function monthAhead(reader: Reader): number | null {
  const before = reader.at
  if (beforeMonth.test(reader.pieces[reader.at]?.form ?? '')) reader.at += 1
  const ahead = nextOf(reader, () => reader.take('ofMonth') !== null || reader.take('months') === 1)
  if (ahead === null) reader.at = before
  return ahead
}
const beforeMonth = /^(?:du|do|im|in)$/

/** Months of languages in which nobody says "Juni 10". */
const dayStandsFirst =
  /^(?:januar|jänner|februar|feber|märz|mai|juni|juli|oktober|okt|dezember|dez|janvier|février|avril|juin|juillet|août|septembre|octobre|novembre|décembre|gennaio|febbraio|aprile|maggio|giugno|luglio|settembre|ottobre|dicembre)$/

/** "El 14", "le 14" and "dia 14", where English and German have "14th" and "14." */
const leadsToDate = /^(?:am|el|el d[ií]a|le|il|dia|no dia)$/

const monthAlone = new RegExp(`^(?:${beforeMonthAlone})$`)

/** "Can't tonight, tomorrow at 11" has two times, and the second is in the morning. */
export const ofToday: RegExp =
  /^(?:this |ton(?:ight|ite)$|2nite$|heute |esta |ce soir$|sta(?:sera|notte|mattina)$|hoje |今)/
const refuses = /^(?:not|nicht|no|pas|non|não)$/

/** "on Friday", "tomorrow", "24 December", "next Monday" */
export const day: Step = (reader) => {
  reader.begin()
  const { said } = reader
  if (said.plusDays !== undefined || said.plusMonths || said.weekdays || said.date || said.fromNow) return false
  const { form } = reader.pieces[reader.at - 1] ?? {}
  const isOfToday = said.part !== undefined && ofToday.test(form ?? '')
  // "Not this evening, Friday at 8"
  if (isOfToday && refuses.test(reader.pieces[reader.at - 2]?.form ?? '')) return false
  const plus = said.every || (isOfToday && reader.look('day') !== 0) ? null : reader.take('day')
  if (plus !== null) {
    said.plusDays = plus
    return true
  }
  skipOn(reader)
  const isLed = leadsToDate.test(reader.pieces[reader.at - 1]?.form ?? '') && reader.at > reader.accepted
  const weeks = weekAhead(reader)
  if (weeks > 0) {
    const { at } = reader
    skipOn(reader)
    const found = reader.look('weekday') === null ? [] : comingWeekdays(reader)
    if (found.length > 0) Object.assign(said, { weekdays: found, ...inWeek(weeks) })
    else {
      reader.at = at
      said.plusDays = 7 * weeks
    }
    return true
  }
  // "Next month on the 5th"
  const months = monthAhead(reader)
  if (months !== null) {
    skipOn(reader)
    const date = dateIn(reader, true)
    if (date?.d && !date.mo) Object.assign(said, { date, plusMonths: months })
    return said.date !== undefined
  }
  const which = reader.take('next')
  if (reader.look('weekday') !== null) {
    const lead = which ? reader.pieces[reader.at - 1]!.form : ''
    Object.assign(said, {
      weekdays: comingWeekdays(reader),
      isNext: Boolean(which),
      ...(which === 0 && { isThis: true }),
      ...(coming.test(lead) && { isComing: true }),
    })
    // "el lunes que viene", "lundi prochain"
    if (/^(?:que |pr[oó])/.test(reader.pieces[reader.at]?.form ?? '')) said.isNext = reader.take('next') === 1
    // "下周二" is never in this week.
    const ahead = (lead.startsWith('下') && which) || weekAhead(reader)
    if (ahead) Object.assign(said, inWeek(ahead))
    // "Übernächsten Freitag"
    else if (which === 2 || afterNext(reader)) Object.assign(said, { isNext: true, isComing: true, weeksLater: 1 })
    else if (said.weekdays!.length === 1) dateBehind(reader, said.weekdays![0]!)
    return true
  }
  // "On Christmas Day" is a day, "Christmas presents" are none.
  const feast = reader.look('feast') ?? 0
  if (feast < 0 || (feast > 0 && (reader.isBare || reader.at > reader.accepted))) {
    reader.at += 1
    said.date = { mo: Math.floor(Math.abs(feast) / 100), d: Math.abs(feast) % 100 }
    return true
  }
  const date = dateIn(reader, isLed)
  if (date) said.date = date
  const ahead = date && !date.mo ? monthAhead(reader) : null
  if (ahead !== null) said.plusMonths = ahead
  return date !== null
}

const coming = /^(?:coming|kommenden)$/
const inWeek = (ahead: number): Partial<Said> => ({ isNextWeek: true, ...(ahead > 1 && { weeksLater: ahead - 1 }) })

/** "Thursday week", "tomorrow fortnight", "a week on Thursday", "Donnerstag in einer Woche", "jeudi en huit" */
export const weeksLater: Step = (reader) => {
  reader.begin()
  const { said, pieces } = reader
  if (Object.keys(said).length === 0) {
    // "For a week on Thursday" tells how long.
    const first = reader.at
    const weeks = pieces[first - 1]?.form === 'for' ? null : wholeWeeks(reader)
    // "A week from today", "two weeks from Friday"
    const isFrom = weeks !== null && pieces[reader.at]?.form === 'from'
    if (isFrom) reader.at += 1
    const weekday = isFrom ? reader.look('weekday') : reader.look('on') === null ? null : reader.look('weekday', 1)
    if (weeks === null || (reader.look('day') ?? weekday) === null) return false
    reader.accepted = reader.at
    if (day(reader)) return addWeeks(said, weeks)
    reader.accepted = first
    return false
  }
  const isDay = (said.plusDays ?? -1) >= 0 || said.weekdays?.length === 1
  if (!isDay || said.every || said.isNextWeek || said.weeksLater || said.clock) return false
  const weeks = ofDayBefore[pieces[reader.at]?.form ?? '']
  if (weeks) reader.at += 1
  const ahead = weeks ?? (reader.take('in') === null ? null : wholeWeeks(reader))
  // "Monday in two weeks" may be either of two.
  return !/^(?:weeks?|days)$/.test(pieces[reader.at - 1]!.form) || weeks ? addWeeks(said, ahead) : false
}
const ofDayBefore: Readonly<Record<string, number>> = { week: 1, fortnight: 2 }

function addWeeks(said: Said, weeks: number | null): boolean {
  if (weeks === null) return false
  if (said.plusDays === undefined) said.weeksLater = weeks
  else said.plusDays += 7 * weeks
  return true
}

/** "In two weeks", "in acht Tagen", "en quinze": eight and fifteen days count the first one, too. */
function wholeWeeks(reader: Reader): number | null {
  if (reader.look('number') !== null && /^(?:huit|quinze)$/.test(reader.pieces[reader.at]!.form)) {
    if (reader.look('unit', 1) === null) return Math.floor(reader.take('number')! / 7)
  }
  const days = (amount(reader) ?? 0) / 1440
  return days % 7 === 0 || days === 8 || days === 15 ? Math.floor(days / 7) || null : null
}

/** "Tuesday 19 January" and "Friday the 22nd at two" say which of these days is meant. */
function dateBehind(reader: Reader, weekday: number): void {
  const { at, said } = reader
  skipOn(reader)
  const isOrdinal = reader.pieces[reader.at]?.isOrdinal || reader.look('ordinal') !== null
  const date = dateIn(reader, true)
  const end = reader.at
  // "Friday 6 at school" has an hour, and "Friday 22 at 14:00" a date and an hour.
  const isDate = date && (date.mo || isOrdinal || clockIn(reader, false, true) !== null)
  reader.at = isDate ? end : at
  if (!isDate) return
  Object.assign(said, { date, weekdayOfDate: weekday })
  delete said.weekdays
  delete said.isNext
}

/** "Every day next week", "nächste Woche jeden Tag": it is over on Sunday. */
export const eachOfNextWeek: Step = (reader) => {
  reader.begin()
  const { every, step, from, plusDays, weekdays = [1, 2, 3, 4, 5, 6, 7] } = reader.said
  const isEach = (every === 'day' || every === 'week') && !step && !from
  if (!isEach || !(plusDays === 7 || weekAhead(reader) === 1)) return false
  Object.assign(reader.said, { weekdays, isNextWeek: true })
  delete reader.said.every
  delete reader.said.plusDays
  return true
}

/** "Monday to Friday next week" is said of five days, and "Monday to Friday" of each week. */
export function isStretchOfNextWeek(reader: Reader): boolean {
  const before = reader.at
  reader.at += isStretch(reader) ? 3 : 0
  const isNext = reader.at > before && weekAhead(reader) === 1
  reader.at = before
  return isNext
}

/** "24 December", "the 3rd", "2027-01-19" */
function dateIn(reader: Reader, isLed: boolean): Partial<Day> | null {
  if (reader.look('ordinal') !== null) return dateByOrdinal(reader)
  const written = reader.pieces[reader.at]?.date
  if (written) {
    reader.at += 1
    return written
  }
  const date = reader.look('month') === null ? dayFirst(reader, isLed) : monthFirst(reader)
  if (!date?.mo) return date
  // "14 de marzo de 2027", "14 marzo del 2027"
  const ahead = /^del?$/.test(reader.pieces[reader.at]?.form ?? '') ? 1 : 0
  const y = reader.look('number', ahead) ?? 0
  if (y <= 2000) return date
  reader.at += ahead + 1
  return { ...date, y }
}

/** "Call Ann first" names no day, "on the first of every month" does. */
function dateByOrdinal(reader: Reader): Partial<Day> | null {
  const d = reader.take('ordinal')!
  skipOn(reader)
  const mo = reader.take('month')
  if (mo !== null) return { d, mo }
  const isMonthly = reader.look('every') === month || reader.said.every === 'month'
  return isMonthly || isOfMonth(reader) || reader.take('ofMonth') !== null ? { d } : null
}

/** "December 24" */
function monthFirst(reader: Reader): Partial<Day> | null {
  const [before, name] = [-1, 0].map((ahead) => reader.pieces[reader.at + ahead]?.form ?? '')
  const mo = reader.take('month')!
  reader.take('on')
  const d = number(reader)
  // "Bis Juni 10 km" and "bis Juni 10 Bücher" count things.
  const isCounted = reader.look('unit') !== null || namesUnit(reader.pieces[reader.at]?.form ?? '')
  const isOther = isCounted || monthAlone.test(before!) || dayStandsFirst.test(name!)
  return d === null || d > 31 || isOther ? null : { d, mo }
}

/** "24 December", and "the 24th" without its month */
function dayFirst(reader: Reader, isLed: boolean): Partial<Day> | null {
  const isOrdinal = reader.pieces[reader.at]?.isOrdinal
  const d = number(reader)
  if (d === null || d > 31) return null
  skipOn(reader)
  const mo = reader.take('month')
  if (mo !== null) return { d, mo }
  const isDated = isOrdinal || reader.look('every') === month || (isLed && (endsAsDate(reader) || isOfMonth(reader)))
  return isDated ? { d } : null
}

function isOfMonth(reader: Reader): boolean {
  const { at } = reader
  const isNamed = monthAhead(reader) !== null
  reader.at = at
  return isNamed
}

/** "Le 14 à 11h" is a date, and "le 14 juillet" another. "Les 14" are things. */
function endsAsDate(reader: Reader): boolean {
  const [before, behind] = [reader.pieces[reader.at - 1]?.form ?? '', reader.pieces[reader.at]]
  // In "Freitag um 10:30" the word before the hour is a number in Portuguese alone.
  const isBeforeHour = (/^\d/.test(before) && behind?.clock !== undefined) || leadOfHour(reader, true) !== null
  // "Mejor el 13" is a day, where the hour would be "a la 1".
  return reader.said.clock !== undefined || isBeforeHour || (reader.isBare && behind === undefined)
}
