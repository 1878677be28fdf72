import { namesUnit } from '#rules/records/amounts'
import { type Day, dayOf } from '#rules/time/calendar'
import { shownDateAt } from '#rules/time/shown-dates'
import { beforeMonthAlone, longestTimeWord, parts, type Sense, timeWords, type Word } from '#rules/time/time-words'
import { once } from '#rules/worked-out-once'

/** A word, number or time of day within a text. */
interface Piece {
  start: number
  end: number
  /** In small letters. */
  form: string
  words: readonly Word[]
  clock?: { h: number; mi: number; isExact: boolean }
  /** "0630" and "1845": an hour only where one is asked for, else a year, a code or an amount. */
  withoutColon?: { h: number; mi: number }
  date?: Day
  /** "3rd", "5." */
  isOrdinal?: true
  isAfterComma?: true
}

interface Clock {
  h: number
  mi: number
  isExact: boolean
  /** With "am" or "pm". */
  isNamed?: boolean
}

/** "6:40" and "18:40": on a dial the hands stand the same. */
export const isSameOnDial = (one?: Pick<Clock, 'h' | 'mi'>, other?: Pick<Clock, 'h' | 'mi'>): boolean =>
  one !== undefined && other !== undefined && one.h % 12 === other.h % 12 && one.mi === other.mi

/** What was said of a time, before anybody knows what time it is. */
export interface Said {
  fromNow?: number
  /** What of it was said as days and weeks: they keep the time on the clock, and 24 hours don't. */
  fullDays?: number
  plusDays?: number
  plusMonths?: number
  weekdays?: number[]
  isNext?: boolean
  /** "Coming Friday", which may be tomorrow, as "next Friday" isn't. */
  isComing?: true
  /** The day of the week that begins on the coming Monday, and no nearer one. */
  isNextWeek?: true
  /** "Thursday week" is a week behind the coming Thursday. */
  weeksLater?: number
  date?: Partial<Day>
  /** "Tuesday 19 January": the day of the week that the date has to be. */
  weekdayOfDate?: number
  clock?: Clock
  /** Further hours of the same days. */
  moreClocks?: Clock[]
  /** "Twice a day", "three times a week": so many hours or days of each. */
  times?: number
  part?: number
  every?: 'day' | 'week' | 'month'
  everyMinutes?: number
  /** The day before which nothing comes of what comes again and again. */
  from?: Said
  /** Only each so many of these days, weeks or months. */
  step?: number
  /** Which of these weekdays of the month, from the end where it's below zero. */
  places?: number[]
  /** Days of each month, where there are several. */
  dates?: number[]
}

/** A time that a text names, and where. */
export interface SpokenTime {
  said: Said
  start: number
  end: number
}

const letter = /\p{L}/u
/** Chinese puts no blanks between words. */
const isolated = /\p{Script=Han}/u

/** "Mon frère" is no Monday, and "mon evening" and "call Ann mon about it" are. */
const isMy = /^mon\s+(?!(?:morning|noon|afternoon|evening|night)(?!\p{L}))\p{L}/u
const english =
  /(?<![\p{L}'])(?:the|to|at|my|i|with|for|about|and|of|is|from|by|it|this|next|every|remind|call|buy|get)(?![\p{L}'])|\d\s?[ap]m(?!\p{L})/u

/** "Tell me when the sun rises" names no Sunday. */
const shining = /^sun\s+(?:rises?|sets?|shines?|comes|goes|is)(?!\p{L})/u

/** "I sat down" names no Saturday, and "lunch sat with mum" does. */
const sitting = /^sat\s+(?:down|through|beside|next\s+to)(?!\p{L})/u
const seated = /(?<![\p{L}'])(?:i|you|we|they|he|she|who)(?:\s+just)?\s+$/u

/** "Mes clés" are mine, and "el mes que viene" is a month. */
const isMine = /^mes\s+(?!(?:que|pr[oó]ximo|pasado|de|a)(?!\p{L}))\p{L}/u
const spanish = /(?<!\p{L})(?:el|del|al|un|cada|este|ese|todo|\d+)\s+$/u

/**
 * "Swap thursdays shift" is written for "Thursday's shift", and comes once. "On thursdays", "remind me thursdays to …" and "gym tuesdays
 * at 8" come again.
 */
const ofThatDay =
  /^(?:mon|tues|wednes|thurs|fri|satur|sun)days\s+(?!(?:at|and|or|to|from|for|before|after|in|by|with|when|while|if|until|till|that|because|so|but|except|unless|please|is|are|i|we|he|she|they|you|my|our|the|an?|off|on|only|too|as|now|then|about|around|instead|not)(?!\p{L}))(?=\p{L})/u
const eachOfThem = /(?<!\p{L})(?:on|every|each|all|most|some|both|and|or|me|us|only|always|except|is|are|it['’]?s)\s+$/u

/** "Just once" and "once a day" name no hour, and "a las once", "el once de mayo" and "once días" have a number. */
const eleven = /^once\s+(?:de(?:l|\s+la)?|y|menos|horas?|minutos?|d[ií]as?|semanas?|meses|años|en\s+punto)(?!\p{L})/u
const leadsToEleven = /(?<!\p{L})(?:las?|el|los|d[ií]a|en|de|y|cada)\s+$/u

/** In letters. What tells "the sun" from a Sunday stands right before it. */
const longestLead = 40

export function piecesOf(text: string): Piece[] {
  const plain = text.toLowerCase().replaceAll('’', "'")
  const pieces: Piece[] = []
  let at = 0
  let isAfterComma = false
  const isEnglish = once(() => ({ is: english.test(plain) }))
  const take = (length: number, piece: Partial<Piece>) => {
    const form = plain.slice(at, at + length)
    pieces.push({ start: at, end: at + length, form, words: [], ...piece, ...(isAfterComma && { isAfterComma }) })
    at += length
    isAfterComma = false
  }
  while (at < plain.length) {
    const rest = plain.slice(at, at + 40)
    const blank = /^[\s,]+/.exec(rest)
    if (blank) {
      at += blank[0].length
      isAfterComma = blank[0].includes(',')
      continue
    }
    const shown = shownDateAt(rest)
    if (shown) {
      take(shown.length, { date: shown.date })
      continue
    }
    // "2moro" and "2 mal täglich" begin with a digit, and are no numbers.
    const before = plain.slice(Math.max(0, at - longestLead), at)
    const number = /^\d/.test(rest) && formAt(rest) ? null : (slashedDay(rest, before) ?? numberAt(rest))
    if (number) {
      take(number.length, number.piece)
      continue
    }
    const isSun = shining.test(rest) || (/^sun(?!\p{L})/u.test(rest) && /(?<!\p{L})the\s+$/u.test(before))
    const isSitting = sitting.test(rest) || (/^sat(?!\p{L})/u.test(rest) && seated.test(before))
    const isOwn = isMine.test(rest) ? !spanish.test(before) : isMy.test(rest) && !isEnglish().is
    const isOnce = /^once(?!\p{L})/u.test(rest) && !eleven.test(rest) && !leadsToEleven.test(before)
    const form = isOwn || isSun || isSitting || isOnce ? undefined : formAt(rest)
    const isOwner = ofThatDay.test(rest) && /\p{L}\s+$/u.test(before) && !eachOfThem.test(before)
    const isOfOnce = isOwner && !formAt(rest.replace(/^\p{L}+\s+/u, ''))
    if (form) take(form.length, { words: timeWords.get(isOfOnce ? form.slice(0, -1) : form)! })
    // "Mon-Fri"
    else if (rest.startsWith('-') && formAt(rest.slice(1))) take(1, {})
    else take(isolated.test(rest[0]!) ? 1 : (/^[\p{L}\p{M}\p{N}'-]+/u.exec(rest)?.[0].length ?? 1), {})
  }
  return pieces
}

function formAt(rest: string): string | undefined {
  for (let length = Math.min(longestTimeWord, rest.length); length > 0; length -= 1) {
    const form = rest.slice(0, length)
    if (!timeWords.has(form)) continue
    if (isolated.test(form.at(-1)!) || !letter.test(rest[length] ?? '') || isPartOfDay(form, rest)) return form
  }
  return undefined
}

/** "Freitagabend" is "Freitag Abend". */
const isPartOfDay = (day: string, rest: string): boolean =>
  /tag$|^mittwoch$/.test(day) && partBehind.test(rest.slice(day.length))
const partBehind = /^(?:morgen|früh|vormittag|mittag|nachmittag|abend|nacht)(?!\p{L})/u

/**
 * "Le 3/7", "on 22/7", "22/07 9:00", and neither "le 1/2 comprimé" nor "tension 13/8". Only an American begins with the month: "on 7/3" is left to a
 * model.
 */
function slashedDay(rest: string, before: string): { length: number; piece: Partial<Piece> } | null {
  const [said, one = '', other = ''] = /^(\d{1,2})\/(\d{1,2})(?![\d/])/.exec(rest) ?? []
  if (!said || halfOf.test(rest)) return null
  const [first, last] = [Number(one), Number(other)]
  const isPlain = first > 12 && other.startsWith('0')
  const isTold = dayFirst.test(before) || (first > 12 && said !== '24/7' && leadsToDay.test(before))
  const date = isPlain || isTold ? { d: first, mo: last, y: 0 } : { d: last, mo: first, y: 0 }
  const isDay = isPlain || isTold || (last > 12 && leadsToDay.test(before))
  return isDay && date.d > 0 && date.d < 32 && date.mo > 0 && date.mo < 13
    ? { length: said.length, piece: { date } }
    : null
}
const halfOf = /^[123]\/[234]\s(?!(?:alle|vers)(?!\p{L}))\p{L}{3}/u
const dayFirst = /(?<!\p{L})(?:le|au|du|el|al|del|il|dal|d[ií]a|até|hasta)\s+$/u
const leadsToDay = /(?<!\p{L})(?:on|until|till|by|from)\s+$/u

function numberAt(rest: string): { length: number; piece: Partial<Piece> } | null {
  const iso = /^\d{4}-\d{2}-\d{2}(?!\d)/.exec(rest)?.[0]
  const written = /^(\d{1,2})\.\s?(\d{1,2})\.(?:\s?(\d{4}))?/.exec(rest)
  const slashed = /^(\d{1,2})\/(\d{1,2})\/(\d{4})(?!\d)/.exec(rest)
  const clock = /^(\d{1,2})(?:[:.]|\s?h\s?)(\d{2})(?![\d%])/.exec(rest)
  const half = /^\d{1,2}[.,]\d(?=\s?\p{L})/u.exec(rest)?.[0]
  // "3号9点" has no blank between its numbers.
  const plain =
    /^(\d{1,4})(st|nd|rd|th|º|°|er|号|號|日|\.(?=\s(?:\p{L}|\d{1,2}:\d\d)))?(?!(?<![号號日])\d|[.,:/-]\d|[%€$£])/u.exec(
      rest,
    )
  const date = iso ? dayOf(iso) : null
  if (date) return { length: iso!.length, piece: { date } }
  if (written) {
    const [found, d, mo, y] = written
    return { length: found.length, piece: { date: { d: Number(d), mo: Number(mo), y: Number(y ?? 0) } } }
  }
  if (slashed) {
    // Americans begin with the month. Of "3/4/2027" nobody can tell.
    const [one, other, y] = slashed.slice(1).map(Number) as [number, number, number]
    const day = one > 12 ? { d: one, mo: other, y } : other > 12 ? { d: other, mo: one, y } : null
    return { length: slashed[0].length, piece: day ? { date: day } : {} }
  }
  if (half)
    return { length: half.length, piece: { words: [{ sense: 'number', value: Number(half.replace(',', '.')) }] } }
  const [h, mi] = [Number(clock?.[1]), Number(clock?.[2])]
  if (clock && h <= 24 && mi <= 59)
    return { length: clock[0].length, piece: { clock: { h, mi, isExact: rest.startsWith('0') } } }
  if (!plain) return null
  const words: Word[] = [{ sense: 'number', value: Number(plain[1]) }]
  const joined = /^([01]\d|2[0-3])([0-5]\d)$/.exec(plain[0])
  const withoutColon = joined && { h: Number(joined[1]), mi: Number(joined[2]) }
  return {
    length: plain[0].length,
    piece: { words, ...(plain[2] && { isOrdinal: true as const }), ...(withoutColon && { withoutColon }) },
  }
}

/** The longest time that begins with this piece. `isBare` when only a time is expected, so that "6" is one too. */
export function timeFrom(pieces: readonly Piece[], first: number, isBare = false, starts = 0): SpokenTime | null {
  const reader = new Reader(pieces, first, isBare, starts)
  while (steps.some((step) => step(reader))) reader.accept()
  const { plusDays = 0, clock, part, from, every } = reader.said
  // "From Monday" alone is no time of its own.
  if (from && !every) return null
  // "Yesterday" alone tells when something was: only with an hour may it be taken for a time to come.
  if (reader.accepted === first || (plusDays < 0 && !clock && part === undefined)) return null
  return { said: reader.said, start: pieces[first]!.start, end: pieces[reader.accepted - 1]!.end }
}

class Reader {
  said: Said = {}
  fullDays = 0
  /** Up to here everything belongs to the time. */
  accepted: number
  at: number

  constructor(
    readonly pieces: readonly Piece[],
    first: number,
    readonly isBare: boolean,
    /** Behind how many a "from" it stands. */
    readonly starts: number,
  ) {
    this.accepted = first
    this.at = first
  }

  accept(): void {
    this.accepted = this.at
  }

  /** The value of the next piece, when it says such a thing. */
  take(sense: Sense): number | null {
    const value = this.look(sense)
    if (value !== null) this.at += 1
    return value
  }

  look(sense: Sense, ahead = 0): number | null {
    return this.pieces[this.at + ahead]?.words.find((word) => word.sense === sense)?.value ?? null
  }

  /** Each step begins where the last one has ended. */
  begin(): void {
    this.at = this.accepted
  }
}

type Step = (reader: Reader) => boolean

const number: (reader: Reader) => number | null = (reader) => {
  const value = reader.take('number')
  const ones = value !== null && value >= 20 && value % 10 === 0 ? reader.look('number') : null
  if (ones === null || ones > 9) return value
  reader.at += 1
  return value! + ones
}

/** "in 2 hours and 30 minutes" */
const fromNow: Step = (reader) => {
  reader.begin()
  reader.fullDays = 0
  const isLed = reader.take('in') !== null
  // "2200 hrs" is on the clock.
  if (!isLed && reader.pieces[reader.at]?.withoutColon && reader.look('unit', 1) === 60) return false
  let total = amount(reader)
  if (total === null) return false
  for (;;) {
    const before = reader.at
    reader.take('and')
    const more = amount(reader)
    if (more === null) {
      reader.at = before
      break
    }
    total += more
  }
  if (!(reader.take('fromNow') !== null || isLed || reader.isBare)) return false
  // "At eight in three days"
  const before = Object.keys(reader.said)
  if (before.length > 0) {
    const days = before.every((name) => ['clock', 'part'].includes(name)) ? wholeDays(total, reader.fullDays) : null
    return days !== null && onDay(reader.said, days)
  }
  Object.assign(reader.said, { fromNow: total, ...(reader.fullDays > 0 && { fullDays: reader.fullDays }) })
  return true
}

/** What was said in nothing but days and weeks tells a day, and may have an hour of its own. */
const wholeDays = (minutes: number | undefined, fullDays = 0): number | null =>
  minutes && fullDays * 1440 === minutes && Number.isInteger(fullDays) ? fullDays : null

/** "In three days at eight" and "at eight in three days" */
function onDay(said: Said, days: number): true {
  delete said.fromNow
  delete said.fullDays
  said.plusDays = days
  return true
}

const amount = (reader: Reader): number | null => {
  const before = reader.at
  const span = reader.take('span')
  if (span !== null && span >= 1440) reader.fullDays += span / 1440
  if (span !== null) return span
  const count = reader.take('article') ?? number(reader)
  const unit = count === null ? null : reader.take('unit')
  if (unit !== null && unit >= 1440) reader.fullDays += (count! * unit) / 1440
  if (unit !== null) return count! * unit
  reader.at = before
  return null
}

/** "in a month", "in 2 years" */
const monthsFromNow: Step = (reader) => {
  reader.begin()
  const isAlone = Object.keys(reader.said).every((name) => ['clock', 'part'].includes(name))
  const isLed = reader.take('in') !== null
  const count = isAlone ? (reader.take('article') ?? number(reader)) : null
  const months = count === null ? null : reader.take('months')
  if (months === null || !(reader.take('fromNow') !== null || isLed || reader.isBare)) return false
  reader.said.plusMonths = count! * months
  return true
}

/** "every Monday and Friday", "daily", "every 30 minutes", "every month on the 5th" */
const again: Step = (reader) => {
  reader.begin()
  if (reader.said.date) while (reader.look('on') !== null && reader.look('every') === null) reader.at += 1
  const isOpen = !reader.said.every && !reader.said.everyMinutes
  if (isOpen && severalTimes(reader)) return true
  if (isOpen && (byTurns(reader) || ofMonth(reader) || datesOfMonth(reader) || stepped(reader))) return true
  const isDate = reader.look('eachDate') !== null
  const every = reader.take('every')
  if (every === null || reader.said.every || reader.said.everyMinutes) return false
  if (isDate && dateAlone(reader)) return true
  if (every === 1440) reader.said.every = 'day'
  else if (every === 43200) reader.said.every = 'month'
  else if (every === 60) reader.said.everyMinutes = 60
  else if (every === 5) Object.assign(reader.said, { every: 'week', weekdays: [1, 2, 3, 4, 5] })
  else if (every === 2) Object.assign(reader.said, { every: 'week', weekdays: [6, 7] })
  else if (weekly(reader) || monthly(reader)) return true
  else if (reader.look('part') !== null) reader.said.every = 'day'
  else {
    const minutes = amount(reader)
    if (minutes === null || minutes >= 1440) return false
    reader.said.everyMinutes = minutes
  }
  return true
}

/** "De 8 em 8 horas", "de hora em hora", "de dois em dois dias" */
function byTurns(reader: Reader): boolean {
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

/** "On the", "de la". A long row of them leads to nothing, and would be gone through from each of its words. */
function skipOn(reader: Reader): void {
  for (let count = 0; count < mostLeads && reader.take('on') !== null; count += 1);
}
const mostLeads = 8

const isEachMonth = (reader: Reader) => reader.look('every') === month && reader.take('every') !== null
const nth: (reader: Reader) => number | null = (reader) =>
  reader.take('nth') ?? (reader.pieces[reader.at]?.isOrdinal ? number(reader) : null)

/** "First, third and last", "the 1st and the 15th" */
function listed(reader: Reader, first: number | null, read: (reader: Reader) => number | null): number[] {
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
  const days = first === null ? [] : weekdays(reader)
  const isDay = days.length === 0 && reader.take('unit') === 1440
  skipOn(reader)
  const isOfMonth = reader.take('ofMonth') !== null
  const { at } = reader
  if (!isOfMonth && !isLed) skipOn(reader)
  const isEvery =
    isLed || each !== null || ((other !== null || isAny) && (isOfMonth || places.length > 1)) || isEachMonth(reader)
  if (!isOfMonth && each !== null) reader.at = at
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
  const dates = listed(reader, isOn || pieces[at]?.isOrdinal || reader.look('ordinal') !== null ? date() : null, date)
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

const [week, twoWeeks, month] = [10_080, 20_160, 43_200]
function ofSpan(minutes: number): Said {
  if (minutes % month === 0) return { every: 'month', step: minutes / month }
  return minutes % week === 0 ? { every: 'week', step: minutes / week } : { every: 'day', step: minutes / 1440 }
}

function ofCount(reader: Reader): Said | null {
  const ordinal = reader.take('step')
  if (ordinal === null && reader.take('every') !== 0) return null
  const step = ordinal ?? number(reader)
  const months = reader.take('months')
  // "Every year"
  if (months !== null) return months * (step ?? 1) > 1 ? { every: 'month', step: months * (step ?? 1) } : null
  if (step === null || step < 2) return null
  const days = weekdays(reader)
  if (days.length > 0) return { every: 'week', weekdays: days, step }
  const unit = reader.take('unit')
  if (unit === 1440) return step % 7 === 0 ? { every: 'week', step: step / 7 } : { every: 'day', step }
  // "Every other hour", "ogni due ore"
  if (unit === 60 && ordinal !== null) return { everyMinutes: 60 * step }
  return unit === 10_080 ? { every: 'week', step } : null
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
  reader.at = before
  return Boolean(reader.pieces[before]?.isOrdinal) && dateAlone(reader)
}

/** Of "every 15th to pay the rent" the day of each month. "Every 5th word" and "todo dia 2 comprimidos" count things. */
function dateAlone(reader: Reader): boolean {
  const before = reader.at
  const d = number(reader)
  const { at } = reader
  const dates = listed(reader, d, number)
  const isDated = (next = reader.pieces[reader.at]) =>
    !next || next.isAfterComma || next.clock || behindDate.test(next.form) || reader.look('at') !== null
  if (dates.length > 1 && dates.every((one) => one <= 31) && isDated()) {
    Object.assign(reader.said, { every: 'month', dates })
    return true
  }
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
const behindDate = /^(?:to|about|that|an|ans|da?ran|dass|die|das|den|meine?|my|the|de|d|di|da|que|para|pra|pour|per)$/

/** "on Mondays", "dienstags und donnerstags" */
const eachWeek: Step = (reader) => {
  reader.begin()
  const { every, everyMinutes, weekdays: days, plusDays, date } = reader.said
  if (every || everyMinutes || days || date || plusDays !== undefined) return false
  skipOn(reader)
  // "Change Monday to Friday" moves something, and a column for a time holds nothing else.
  if (reader.isBare && from.test(reader.pieces[reader.at]?.form ?? '')) reader.at += 1
  return (reader.look('eachWeekday') !== null || (reader.isBare && isStretch(reader))) && weekly(reader)
}

/** Before the first and the last of some days */
export const from = /^(?:from|von|vom|del?|du|dal?)$/
export const until = /^(?:to|till|until|through|thru|bis|al?|hasta|à|au|jusqu\p{L}*|fino|até|ate|[-–—]|到|至)$/u

/** "Monday to Friday", "lunes a viernes", "Mo–Fr" */
const isStretch = (reader: Reader) =>
  reader.look('weekday') !== null &&
  reader.look('weekday', 2) !== null &&
  until.test(reader.pieces[reader.at + 1]!.form)

function weekdays(reader: Reader): number[] {
  const found: number[] = []
  if (isStretch(reader)) {
    const first = reader.take('weekday')!
    reader.at += 1
    const last = reader.take('weekday')!
    return Array.from({ length: ((last - first + 7) % 7) + 1 }, (_, more) => ((first + more - 1) % 7) + 1)
  }
  for (;;) {
    const before = reader.at
    if (found.length > 0) reader.take('and')
    const day = reader.take('weekday') ?? reader.take('eachWeekday')
    if (day === null) {
      reader.at = before
      return found
    }
    found.push(day)
  }
}

/** "Monday and Wednesday". Without an "and" it may be another word, as the "mon" of "mardi mon cours". */
function comingWeekdays(reader: Reader): number[] {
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

/** "next week", "of next week", "de la semaine prochaine" */
function nextWeek(reader: Reader): boolean {
  const before = reader.at
  skipOn(reader)
  const isNext = reader.take('next') === 1
  if (reader.take('unit') === 10_080 && (isNext || reader.take('next') === 1)) return true
  reader.at = before
  return false
}

/** Months of languages in which nobody says "Juni 10". */
const dayStandsFirst =
  /^(?:januar|jänner|februar|märz|mai|juni|juli|oktober|okt|dezember|dez|janvier|février|avril|juin|juillet|août|septembre|octobre|novembre|décembre|gennaio|febbraio|aprile|maggio|giugno|luglio|settembre|ottobre|dicembre)$/

/** "El 14", "le 14" and "dia 14", where English and German have "14th" and "14." */
const leadsToDate = /^(?:am|el|el d[ií]a|le|il|dia|no dia)$/

const monthAlone = new RegExp(`^(?:${beforeMonthAlone})$`)

/** "on Friday", "tomorrow", "24 December", "next Monday" */
const day: Step = (reader) => {
  reader.begin()
  const { said } = reader
  if (said.plusDays !== undefined || said.plusMonths || said.weekdays || said.date || said.fromNow) return false
  const plus = said.every ? null : reader.take('day')
  if (plus !== null) {
    said.plusDays = plus
    return true
  }
  skipOn(reader)
  const isLed = leadsToDate.test(reader.pieces[reader.at - 1]?.form ?? '') && reader.at > reader.accepted
  if (nextWeek(reader)) {
    const { at } = reader
    skipOn(reader)
    const found = reader.look('weekday') === null ? [] : comingWeekdays(reader)
    if (found.length > 0) Object.assign(said, { weekdays: found, isNextWeek: true })
    else {
      reader.at = at
      said.plusDays = 7
    }
    return true
  }
  const isNext = reader.take('next') === 1
  if (reader.look('weekday') !== null) {
    // "下周二" is never in this week.
    const lead = isNext ? reader.pieces[reader.at - 1]!.form : ''
    const isChinese = lead.startsWith('下')
    Object.assign(said, { weekdays: comingWeekdays(reader), isNext, ...(coming.test(lead) && { isComing: true }) })
    // "el lunes que viene", "lundi prochain"
    if (/^(?:que |pr[oó])/.test(reader.pieces[reader.at]?.form ?? '')) said.isNext = reader.take('next') === 1
    if (nextWeek(reader) || isChinese) said.isNextWeek = true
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
  return date !== null
}

const coming = /^(?:coming|kommenden)$/

/** "Thursday week", "tomorrow fortnight", "a week on Thursday", "Donnerstag in einer Woche", "jeudi en huit" */
const weeksLater: Step = (reader) => {
  reader.begin()
  const { said, pieces } = reader
  if (Object.keys(said).length === 0) {
    // "For a week on Thursday" tells how long.
    const first = reader.at
    const weeks = pieces[first - 1]?.form === 'for' ? null : wholeWeeks(reader)
    const isDay = (reader.look('day') ?? (reader.look('on') === null ? null : reader.look('weekday', 1))) !== null
    if (weeks === null || !isDay) return false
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

/** "24 December", "the 3rd", "2027-01-19" */
function dateIn(reader: Reader, isLed: boolean): Partial<Day> | null {
  const { said } = reader
  // "Call Ann first" names no day, "on the first of every month" does.
  const ordinal = reader.take('ordinal')
  if (ordinal !== null) {
    skipOn(reader)
    const mo = reader.take('month')
    const isMonthly = reader.look('every') === month || said.every === 'month'
    const isOfMonth = mo === null && !isMonthly && reader.take('ofMonth') !== null
    return mo === null && !isMonthly && !isOfMonth ? null : { d: ordinal, ...(mo && { mo }) }
  }
  const written = reader.pieces[reader.at]?.date
  if (written) {
    reader.at += 1
    return written
  }
  const name = reader.pieces[reader.at]?.form ?? ''
  const isAlone = monthAlone.test(reader.pieces[reader.at - 1]?.form ?? '')
  const first = reader.take('month')
  if (first !== null) reader.take('on')
  const isOrdinal = reader.pieces[reader.at]?.isOrdinal
  const d = number(reader)
  if (first === null) skipOn(reader)
  const mo = first ?? reader.take('month')
  // "Bis Juni 10 km" and "bis Juni 10 Bücher" count things.
  const next = reader.pieces[reader.at]?.form ?? ''
  if (first !== null && (isAlone || dayStandsFirst.test(name) || reader.look('unit') !== null || namesUnit(next)))
    return null
  const isMonthly = reader.look('every') === 43_200
  // "Le 14 à 11h" is a date, and "le 14 juillet" another. "Les 14" are things.
  // In "Freitag um 10:30" the word before the hour is a number in Portuguese alone.
  const [before, behind] = [reader.pieces[reader.at - 1]?.form ?? '', reader.pieces[reader.at]]
  const isBeforeHour = (/^\d/.test(before) && behind?.clock !== undefined) || leadOfHour(reader, true) !== null
  // "Mejor el 13" is a day, where the hour would be "a la 1".
  const isWhole = reader.isBare && behind === undefined
  const isDated = isLed && (said.clock !== undefined || isBeforeHour || isWhole)
  if (d === null || d > 31 || (mo === null && !isOrdinal && !isMonthly && !isDated)) return null
  const year = mo ? reader.look('number') : null
  const hasYear = year !== null && year > 2000
  if (hasYear) reader.at += 1
  return { d, ...(mo && { mo }), ...(hasYear && { y: year }) }
}

/** "in the morning", "tonight" */
const partOfDay: Step = (reader) => {
  reader.begin()
  while (reader.look('on') !== null && reader.look('part', 1) !== null) reader.at += 1
  const part = reader.take('part')
  const { said } = reader
  const days = wholeDays(said.fromNow, said.fullDays)
  if (part === null || said.part !== undefined || (said.fromNow && days === null)) return false
  said.part = part
  return days === null || onDay(said, days)
}

/** "at five", "5 pm", "um halb sechs", "a las cinco y media", "下午三点" */
const clock: Step = (reader) => {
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
const moreClocks: Step = (reader) => {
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
  if (!found || isOther) return false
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

/** The hour that is meant on a day of its own. */
export function hourOf({ clock, part }: Said): { h: number; mi: number } | null {
  if (!clock) return part === undefined ? null : { h: part, mi: 0 }
  const { h, mi, isExact, isNamed } = clock
  // "晚上八点十分" is in the evening, however exact it sounds.
  const isOfEvening = !isNamed && part !== undefined && part >= parts.afternoon && h > 0
  if ((isExact && !isOfEvening) || h > 12) return { h, mi }
  if (part !== undefined && part >= parts.evening && h < 5) return { h: h + 24, mi }
  const isLate = part === undefined ? h < 7 : part >= parts.afternoon
  if (part === parts.morning) return { h: h % 12, mi }
  if (h === 12) return { h: isLate && part! >= parts.evening ? 24 : 12, mi }
  return { h: isLate ? h + 12 : h, mi }
}

/** "ten to six", "20 past 5", "fünf vor halb acht": the first number counts minutes. */
function nearHour(reader: Reader, minutes: number): { h: number; minutes: number } | null {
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
    return { h, minutes: half + (isBefore ? -minutes : minutes) }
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

/** Asked of the same text at each "a". */
function isInEnglish(pieces: readonly Piece[]): boolean {
  const known = areEnglish.get(pieces) ?? pieces.some(({ form }) => english.test(form))
  areEnglish.set(pieces, known)
  return known
}
const areEnglish = new WeakMap<readonly Piece[], boolean>()

/** "À 9h" and "às 9" are often typed without their accent. Behind no day, "a 5h massage" takes five hours in English. */
function leadOfHour(reader: Reader, isOfDay: boolean): number | null {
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

function clockIn(reader: Reader, isBare = reader.isBare, isOfDay = false): Clock | null {
  const led = leadOfHour(reader, isOfDay)
  if (led !== null) reader.at += 1
  const isLed = led !== null
  const joined = clockWithoutColon(reader, isLed, isOfDay)
  if (joined) return joined
  // "The evening one" is a thing of the evening.
  if (!isLed && isOfDay && isOneOfThem(reader)) return null
  const before = reader.take('beforeHour')
  const written = reader.pieces[reader.at]?.clock
  if (written) reader.at += 1
  const first = written ? written.h : number(reader)
  const near = !written && isLed && before === null && first !== null ? nearHour(reader, first) : null
  const h = near?.h ?? first
  // "De 22 de junho a 6 de julho"
  const isOfDate = /^d[ei]$/.test(reader.pieces[reader.at]?.form ?? '') && reader.look('month', 1) !== null
  if (h === null || h > 24 || isOfDate) return null
  const isHour = reader.take('oclock') !== null
  const after = near?.minutes ?? reader.take('afterHour') ?? lessMinutes(reader)
  const half = reader.take('half')
  // "five thirty", "17 Uhr 30"
  const more = !written && before === null && after === null && (isHour || isLed) ? reader.look('number') : null
  const isMinute =
    more !== null &&
    !reader.pieces[reader.at]?.isAfterComma &&
    more >= 10 &&
    more <= 59 &&
    reader.look('unit', 1) === null
  if (isMinute) {
    number(reader)
    if (reader.pieces[reader.at]?.form === '分') reader.at += 1
  }
  const isTold = isLed || before !== null || written || isHour || half !== null || isBare
  if (!isTold && !(isOfDay && leadsToHour(reader))) return null
  const minutes = h * 60 + (written?.mi ?? 0) + (before ?? 0) + (after ?? 0) + (isMinute ? more : 0)
  const later = half === null ? 0 : (half === 12 && h < 12 ? 12 : 0) - (half === 0 && h === 12 ? 12 : 0)
  // "6 Uhr 15" is read from a timetable.
  const isWritten24 = (written && led === 24) || (isHour && isMinute)
  const isExact = half !== null || h > 12 || h === 0 || Boolean(written?.isExact || isWritten24)
  return { h: Math.floor(minutes / 60) + later, mi: ((minutes % 60) + 60) % 60, isExact, isNamed: half !== null }
}

const isOneOfThem = (reader: Reader): boolean =>
  reader.pieces[reader.at]?.form === 'one' && !reader.pieces[reader.at]!.isAfterComma && reader.look('half', 1) === null

/** "Every Monday from January", "ab morgen jeden Tag", "tous les lundis à partir du 4 janvier" */
const beginning: Step = (reader) => {
  reader.begin()
  const { said, pieces } = reader
  const isFirst = Object.keys(said).length === 0
  // A start has none of its own, and a row of them would be read from each to the last.
  if (reader.starts > 1 || said.from || !(said.every || isFirst) || !leadsToStart(reader)) return false
  const isMonth = reader.look('month') !== null && reader.look('number', 1) === null
  const named = isMonth ? { from: { date: { mo: reader.take('month')!, d: 1 } } } : startIn(reader)
  // "From Monday to Friday" is a stretch, and "from July to send it" isn't. "Every day from tomorrow until Friday" begins tomorrow.
  const [link, end] = pieces.slice(reader.at, reader.at + 2)
  const isBegun = said.every !== undefined && named?.from !== undefined && !named.from.weekdays
  const isStretch = !isBegun && until.test(link?.form ?? '') && (end?.words.length || end?.date || end?.clock)
  if (!named || isStretch) return false
  Object.assign(said, named)
  return true
}

/** The day, and what else is said there: "From tomorrow every Monday at nine". */
function startIn(reader: Reader): Pick<Said, 'from'> | null {
  const { pieces, at, said } = reader
  const found = at < pieces.length ? timeFrom(pieces, at, true, reader.starts + 1) : null
  if (!found) return null
  const isOfDay = ([name]: [string, unknown]) =>
    startNames.includes(name) || (!found.said.every && weekdayNames.includes(name))
  const parts = Object.entries(found.said)
  const more = parts.filter((part) => !isOfDay(part))
  const isNew = ([name]: [string, unknown]) => goesOn.includes(name) && !(name in said)
  if (more.length === parts.length || !more.every(isNew)) return null
  while (reader.at < pieces.length && pieces[reader.at]!.start < found.end) reader.at += 1
  const from: Said = Object.fromEntries(parts.filter(isOfDay))
  // "From next week" begins on its Monday, whatever day it is said on.
  return { ...Object.fromEntries(more), from: from.plusDays === 7 ? { weekdays: [1], isNextWeek: true } : from }
}
const startNames = ['plusDays', 'plusMonths', 'date']
const weekdayNames = ['weekdays', 'isNext', 'isComing', 'isNextWeek', 'weeksLater']
const goesOn = ['clock', 'part', 'every', 'weekdays', 'step']

function leadsToStart(reader: Reader): boolean {
  const form = () => reader.pieces[reader.at]?.form ?? ''
  if (/^[aà]$/.test(form()) && /^partire?$/.test(reader.pieces[reader.at + 1]?.form ?? '')) reader.at += 2
  else if (/^(?:from|starting|beginning|ab|desde|dès|dal|从)$/.test(form())) reader.at += 1
  else return false
  for (let count = 0; count < mostLeads && behindStart.test(form()); count += 1) reader.at += 1
  return true
}

const behindStart = /^(?:from|on|in|the|with|dem|de|del|du|da|dal|do|am|el|le|il)$/

const steps: readonly Step[] = [
  ...[beginning, again, eachWeek, weeksLater, fromNow, monthsFromNow, day, partOfDay, clock, moreClocks],
]
