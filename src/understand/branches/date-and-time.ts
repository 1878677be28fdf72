/*
 * Takes today's calendar day in the user's zone, shifts it by at most one day, and posts the date
 * and the present time to the chat.
 */
import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { formatDateTimeAnswer20 } from '#models/date-and-rules'
import { addDays, partsIn, twoDigits } from '#rules/time/calendar'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { understandSays } from '#understand/says'

/** From the device's clock alone. */
export function tellTime({ chat, said, understanding }: Asked): Promise<Outcome> {
  const which = understanding.datetime?.which ?? 'now'
  const today = partsIn(Date.now(), userZone())
  const { y, mo, d } = addDays(today, which === 'tomorrow' ? 1 : which === 'yesterday' ? -1 : 0)
  // The day is rebuilt as midnight UTC, so it must be formatted in UTC too: in New York, midnight
  // UTC on 5 March would read as 4 March.
  const form = new Intl.DateTimeFormat(localeOf(said), { dateStyle: 'full', timeZone: 'UTC' })
  const about = {
    answer: formatDateTimeAnswer20(which),
    ...{ date: form.format(Date.UTC(y, mo - 1, d)), hour: today.h, minutes: twoDigits(today.mi) },
  }
  return say(chat, understandSays(said)(which === 'today' ? 'now' : which, about))
}
