import type { Parameters } from '#connectors/ask-service'
import { fewerWords } from '#connectors/fewer-words'
import { userZone } from '#core/zone'
import { isHour, timesIn } from '#rules/asks/reminder-asks'
import { addDays, type Day, dayOf, dayText, partsIn } from '#rules/time/calendar'
import { aheadIn, comingIn, monthAheadIn, periodIn } from '#rules/time/periods'
import { dayOfList } from '#schedule/day-asked-for'
import { says } from '#wishes/said'

export interface Search {
  about: string
  params: Parameters
}

/** "Booking code Lisbon flight" may stand nowhere as a whole. */
export const searchesFor = (words: string, name: string, more: Parameters = {}): Search[] =>
  fewerWords(words).map((about) => ({ about, params: { ...more, [name]: about } }))

/** The days that a question names, or else those of the model's words; otherwise all that is coming. */
export const daysOf = (words: string, question: string): Parameters => daysIn(question) ?? daysIn(words) ?? {}

const today = (): Day => partsIn(Date.now(), userZone())
const speaksOfPast = (text: string) => says(text, 'past', 'last', 'been')

/** "When is the parents' evening?" names none, and of several days all are listed. */
function daysIn(text: string): Parameters | null {
  const before = speaksOfPast(text) ? pastIn(text) : null
  if (before) return before
  const [day, ...others] = timesIn(text).filter((time) => !isHour(time))
  const stretch = stretchIn(text, comingIn)
  if (stretch) return stretch
  const span = day && others.length === 0 ? dayOfList(text.slice(day.start, day.end)) : null
  const moment = (at: number) => new Date(at).toISOString()
  return span ? { timeMin: moment(span.from), timeMax: moment(span.to) } : day ? {} : null
}

/** "Next week", "in March": the whole of it. */
export function stretchIn(text: string, ahead: typeof aheadIn = aheadIn): Parameters | null {
  const isDay = timesIn(text).some((time) => !isHour(time))
  const period = ahead(text, today()) ?? (isDay ? null : monthAheadIn(text, today()))
  return period && { timeMin: period.from, timeMax: `${period.to} 23:59` }
}

/** "Did I put it down for Tuesday?" may be said of the last one and of the next: both are looked at. */
function pastIn(text: string): Parameters | null {
  const period = periodIn(text, today())
  if (!period || period.to >= dayText(today())) return null
  const last = period.from === period.to ? dayText(addDays(dayOf(period.to)!, 7)) : period.to
  return { timeMin: period.from, timeMax: `${last} 23:59` }
}

/** "When was my last haircut?" */
export const mayBeLongAgo = (words: string, question: string): boolean =>
  speaksOfPast(question) && !('timeMin' in daysOf(words, question))

/** What holds the words: on the days of a question if it names some, and else from now on, or for a year back. */
export function inCalendar(words: string, question: string): Search[] {
  const yearAgo = { timeMin: dayText(addDays(today(), -365)) }
  return searchesFor(words, 'q', mayBeLongAgo(words, question) ? yearAgo : daysOf(words, question))
}
