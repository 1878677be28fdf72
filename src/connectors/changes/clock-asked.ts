import type { Write } from '#connectors/changes/row'
import { asCalendarsTake, newTime, onClock, showsClock } from '#connectors/changes/times-asked'
import { listener } from '#core/when'
import { userZone } from '#core/zone'
import { hourElsewhere, withoutPlace } from '#rules/asks/hour-elsewhere'
import { nearestTime } from '#rules/asks/reminder-asks'
import { tellingOf } from '#rules/language/languages'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { instantIn, wallTimeOf } from '#rules/time/calendar'
import { withHalfOfDay } from '#rules/time/half-of-day'
import { isSameOnDial } from '#rules/time/said-time'
import type { Listener } from '#rules/time/when-words'
import { zoneCalled } from '#rules/time/zones'
import { clockThere } from '#tools/live/clock-there'

/** Whose clock the times of an order go by, where it isn't the user's own. */
export interface ClockAsked {
  place: string
  zone: string
}

/**
 * Finds out by whose clock an order means its times, and takes the words for it out of them, so that the rest is read like
 * any other time. Undefined where nobody could tell.
 */
export async function clockAsked({ values, said }: Write, ...inputs: string[]): Promise<ClockAsked | null | undefined> {
  let asked: ClockAsked | null = null
  for (const input of inputs) {
    // As calendars themselves write it.
    const { dateTime, date, timeZone } = recordOf(values[input])
    if (dateTime || date) values[input] = dateTime || date
    if (timeZone) values.timeZone ??= timeZone
    const text = textOf(values[input])
    const there = await clockThere(text)
    if (!there) continue
    const { place, zone } = there
    if (!zone) return undefined
    values[input] = withoutPlace(text, there)
    asked ??= { place, zone }
  }
  asked ??= zoneGiven(values)
  const first = inputs.find((input) => values[input])
  if (!asked && first && isAsSaid(textOf(values[first]), said)) {
    const there = await clockThere(said)
    if (there && !there.zone) return undefined
    if (there) asked = { place: there.place, zone: there.zone! }
  }
  return asked?.zone === userZone() ? null : asked
}

/** One time of an order, by the user's own clock. `now` is the one that it changes. Empty where it can't be told. */
export async function timeAsked(write: Write, input: string, now: string = ''): Promise<string> {
  const { values, said } = write
  const clock = await clockAsked(write, input)
  if (clock === undefined) return ''
  const [here, zone] = [userZone(), clock?.zone ?? userZone()]
  const time = now ? newTime(values[input], onClock(now, here, zone), said, zone) : asCalendarsTake(values[input], zone)
  const own = onClock(time, zone, here)
  if (clock) values.clock = hourThere(own, clock, listener(tellingOf(said, write.chat.messages)))
  return own
}

/** Many a model names the zone beside the time. */
function zoneGiven({ timeZone, timezone, time_zone, tz, zone }: Write['values']): ClockAsked | null {
  const given = [timeZone, timezone, time_zone, tz, zone].map(textOf).find(Boolean) ?? ''
  const known = zoneCalled(given)
  return known ? { place: given.replace(/^.*\//, '').replaceAll('_', ' '), zone: known } : null
}

/** Whether a time still has the hour that was said by another clock. A model may have reckoned it already. */
function isAsSaid(value: string, said: string): boolean {
  const there = hourElsewhere(said)
  const clockOf = (text: string) => nearestTime(text)?.time.said.clock
  if (!there || (/^\d{4}-/.test(value) && !showsClock(value))) return false
  const hours = [...said.slice(0, there.start).matchAll(/\d{1,2}(?:[:.h]\d\d)?\s?(?:[ap]\.?m\.?|h|uhr)?(?!\p{L})/giu)]
  const [spoken, given] = [clockOf(hours.at(-1)?.[0] ?? '12:00'), clockOf(value.replace('T', ' '))]
  return isSameOnDial(spoken, given)
}

/** "New York: 9:00", behind the user's own time. */
export function hourThere(time: string, { place, zone }: ClockAsked, { locale, zone: here }: Listener): string {
  const wall = showsClock(time) ? wallTimeOf(time) : null
  if (!wall) return ''
  const form = new Intl.DateTimeFormat(locale, { hour: 'numeric', minute: '2-digit', timeZone: zone })
  return `${place}: ${withHalfOfDay(form.format(instantIn(wall, here)))}`
}
