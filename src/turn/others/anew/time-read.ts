import { wordsOfUser } from '#chats/others-words'
import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { beforeWhat, timesIn, wholeTime, withoutRelative } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { textOf } from '#rules/text'
import { twoDigits } from '#rules/time/calendar'
import { saysEachElsewhere } from '#rules/time/other-tongues'
import { isSameOnDial, type SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce } from '#rules/time/schedule'
import { piecesOf } from '#rules/time/time-pieces'
import { reminderNamed } from '#schedule/reminders-here'
import { nameOf, remindersCalled, waiting } from '#schedule/which-reminder'
import type { Filler } from '#turn/others/anew/fill-text'
import { asPointed } from '#turn/others/anew/gaps'
import { isSteered } from '#turn/others/of-own-words'
import type { Written } from '#wishes/blocks'
import { folded, says } from '#wishes/said'

/**
 * "An hour before my flight": whoever has read all knows when that is. A mail may have had it write another hour, so the reminder names everybody who had a say
 * (`withTellers`). What the user has said of the time themselves stays.
 */
export const timeFrom: Filler = ({ order, value, first, own, turn }) => {
  const told = asPointed(value)
  // "In time" is no "every night", while what comes each month may well be moved to another day of it.
  const isNewSeries = says(first, 'every') && isSteered(turn) && !speaksOfSeries(order)
  const isEachSaid = () =>
    areDaysSaid(first, own) || [own, ...wordsOfUser(turn.chat.messages).slice(-mostBefore)].some(saysEach)
  return first && (!isNewSeries || isEachSaid()) ? withOwnTime(first, told) : told
}
/** "Twice a day, five days" may have been said before the assistant has asked for the hours. */
const mostBefore = 3

/** "Every winter night" and "always the evening before" are no times that a list knows, and say how often all the same. */
const saysEach = (own: string): boolean =>
  says(own, 'every', 'always') ||
  (isUnlisted(own) && saysEachElsewhere(own)) ||
  piecesOf(own).some(({ words }) => words.some(({ sense }) => sense === 'every'))

/** "Classes tue and thu", also as “mar y jue”, which alone may be other words */
function areDaysSaid(first: string, own: string): boolean {
  const days = timesIn(first).flatMap(({ said }) => said.weekdays ?? [])
  const { format } = new Intl.DateTimeFormat(localeOf(own), { weekday: 'long', timeZone: 'UTC' })
  const words = folded(own).split(/[^\p{L}]+/u)
  const isSaid = (name: string) => words.some((word) => word.length > 1 && folded(name).startsWith(word))
  return days.length > 0 && days.every((day) => isSaid(format(Date.UTC(2027, 0, 3 + day))))
}

/** "The inhaler at 8 in the evening, too" speaks of what comes each morning, and "move it" of anything that is there. */
export function speaksOfSeries({ wish, found }: Written): boolean {
  const named = wish.name === 'planned' ? [] : remindersCalled(nameOf(asPointed(found.what ?? '')))
  const those = wish.name === 'planned' ? waiting() : named.flatMap(({ id }) => reminderNamed(id) ?? [])
  return those.some(({ rule }) => rule && !isOnce(rule))
}

/** "The day before at 6pm" is at 18:00, whatever day that is. In "Classes at 6:30, tell me an hour before", the hour is that of the classes. */
function withOwnTime(first: string, told: string): string {
  const there = timesIn(first).map(({ said }) => said)
  const own = timesIn(withoutRelative(told)).map(({ said }) => said)
  const isDay = own.every(({ weekdays = [] }) =>
    there.some((one) => weekdays.every((day) => one.weekdays?.includes(day) ?? true)),
  )
  const [clock] = own.flatMap((one) => one.clock ?? [])
  const isHour = there.some((one) => isSameOnDial(clock, one.clock) && (!clock?.isExact || clock.h === one.clock?.h))
  if (!isDay) return told
  if (!clock || isHour || (beforeWhat(told)?.minutes ?? 0) % aDay > 0) return first
  const day = momentOf(first).slice(0, aDate)
  return day ? `${day} ${clock.h}:${twoDigits(clock.mi)}` : told
}
const aDay = 24 * 60

/** “2027-01-10” */
export const daysIn = (text: string): string[] =>
  [...timesIn(text), ...datesElsewhere(text)].flatMap((time) => momentAt(time).slice(0, aDate) || [])
const aDate = 10

/** "Op 9 januari 2027", "do 8 stycznia" */
const datesElsewhere = (text: string): SpokenTime[] =>
  (text.match(/(?<!\d)\d{1,2}\.? \p{L}{3,}(?: \d{4})?/gu) ?? []).flatMap((date) => wholeTime(date) ?? [])

/** Empty for what comes again and again. */
export function momentOf(written: string): string {
  const time = wholeTime(written)
  return time && !time.said.every ? momentAt(time) : ''
}

const momentAt = (time: SpokenTime): string => textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at)
