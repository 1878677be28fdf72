import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted, toldTongue } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { addDays, DAY_MS, type Day, dayText, instantIn, partsIn, weekdayOf } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import { dayOfList } from '#schedule/day-asked-for'
import { speaksOfThing } from '#schedule/hour-in-text'
import { folded, said } from '#wishes/said'

/**
 * "Wish Ben luck, his test is on 9 February", once "it's the 11th": the day of the test goes along with its reminder. "The shop closes on Monday"
 * stays so, though whoever reads it wants to be reminded on Sunday.
 */
export function withDayMoved(text: string, old: number, now: number, message: string): string {
  const [former, next] = [partsIn(old, userZone()), partsIn(now, userZone())]
  const shift = Math.round((startOf(next) - startOf(former)) / DAY_MS)
  const [own, ...others] = timesIn(text).filter(namesDay)
  if (!own?.said.date && isUnlisted(text)) return withWeekdayElsewhere(text, former, shift, message)
  const span = own && text.slice(own.start, own.end)
  const day = span && dayOfList(span)
  if (!day || shift === 0 || others.length > 0 || Math.abs(day.from - old) > longestAhead) return text
  const read = partsIn(day.from, userZone())
  // "Thursday" is the one after the reminder, and not the next one from today.
  const before = own.said.date ? read : addDays(former, (weekdayOf(read) - weekdayOf(former) + 7) % 7)
  const then = addDays(before, shift)
  // "Tell me on Tuesday, on Wednesday I'm in London" says why the reminder leaves its day, and nothing of the dentist on Thursday.
  const isLeft = (part: string) => dayText(then) === dayText(former) && (names(part, next) || tellsOfOther(part, text))
  // "It's the 11th" and "the trip is on Tuesday now" say which day it is.
  const isSaid = message.split(/[,;.!?–—]+\s+/).some((part) => names(part, then) && !isLeft(part))
  const isOfReminder = dayText(before) === dayText(former) && !speaksOfThing(message, text)
  return isSaid && !isOfReminder
    ? text.slice(0, own.start) + inOtherDays(span, before, then, localeOf(text)) + text.slice(own.end)
    : text
}
const longestAhead = 15 * DAY_MS

/** "Monteur komt dinsdag", once "hij komt woensdag pas": the platform knows what the days are called where no list does. */
function withWeekdayElsewhere(text: string, former: Day, shift: number, message: string): string {
  const form = new Intl.DateTimeFormat(toldTongue(text) ?? 'en', { weekday: 'long', timeZone: 'UTC' })
  // "Środa" is "w środę".
  const stems = sundayToSaturday.map((day) => folded(form.format(day)).slice(0, -1))
  const dayOf = (word: string) =>
    stems.findIndex((stem) => folded(word).startsWith(stem) && word.length <= stem.length + 1)
  const [own, ...others] = (text.match(/\p{L}+/gu) ?? []).filter((word) => dayOf(word) >= 0)
  if (!own || others.length > 0) return text
  const then = (((dayOf(own) + shift) % 7) + 7) % 7
  const said = (message.match(/\p{L}+/gu) ?? []).find((word) => dayOf(word) === then)
  // "Maandag ben ik weg, doe maar zondag" says why the reminder leaves its day.
  return said && then !== weekdayOf(former) % 7 ? text.replace(own, said) : text
}
const sundayToSaturday = [1, 2, 3, 4, 5, 6, 7].map((day) => Date.UTC(2023, 0, day))

const names = (message: string, day: Day): boolean =>
  new RegExp(`(?<![\\d:.,/-])0?${day.d}(?![\\d:]|[.,]\\d|\\s?h(?!\\p{L}))`, 'iu').test(message) ||
  timesIn(message).some(({ said: { weekdays = [] } }) => weekdays.includes(weekdayOf(day)))

/** "I'm in London then", and neither "it's then" nor "the dentist is then" */
function tellsOfOther(part: string, text: string): boolean {
  const own = said(part).pieces.filter(({ marks }) => marks.size === 0)
  return own.length > 0 && own.every((piece) => !folded(text).includes(folded(piece.text)))
}

const startOf = (day: Day) => instantIn({ ...day, h: 0, mi: 0 }, userZone())

const namesDay = ({ said: { date, weekdays, every } }: SpokenTime) => !every && Boolean(date || weekdays)

/** "Monday 9 February" with the names and the number of another day. */
function inOtherDays(span: string, before: Day, then: Day, locale: string): string {
  const nameOf = (day: Day, form: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(locale, { ...form, timeZone: userZone() }).format(startOf(day))
  const named = [{ weekday: 'long' } as const, { month: 'long' } as const].reduce((left, form) => {
    const name = new RegExp(`(?<!\\p{L})${literal(nameOf(before, form))}(?!\\p{L})`, 'iu')
    return left.replace(name, nameOf(then, form))
  }, span)
  const number = new RegExp(`(?<![\\d:.,/-])0?${before.d}(st|nd|rd|th|er)?(?![\\d:/-]|[.,]\\d|\\s?h)`, 'i')
  // "9 Feb" of what is in March by now would be another day still.
  if (before.mo !== then.mo && number.test(span) && !named.includes(nameOf(then, { month: 'long' }))) return span
  return named.replace(number, (_, ending) => `${then.d}${ending ? ordinalEnd(then.d) : ''}`)
}

const ordinalEnd = (day: number): string =>
  ({ one: 'st', two: 'nd', few: 'rd' })[new Intl.PluralRules('en', { type: 'ordinal' }).select(day) as 'one'] ?? 'th'
