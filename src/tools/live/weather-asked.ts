import type { LiveAsk } from '#rules/asks/live-asks'
import { timesIn } from '#rules/asks/reminder-asks'
import { saying } from '#wishes/patterns'
import { said } from '#wishes/said'

/** Of the weather, the service has more than what it is like now. */
export function kindOfWeather(text: string): LiveAsk['type'] {
  const times = timesIn(text)
  const [time] = times
  const { marks } = said(text)
  if (marks.has('alert')) return 'weather-alerts'
  const isOfHours = time?.said.part !== undefined || time?.said.clock || time?.said.everyMinutes === 60
  if (marks.has('hourly') || isOfHours || ofHours.test(text)) return 'weather-hourly'
  if (ofDays.test(text) && !ofNow.test(text) && !isOfToday(times)) return 'weather-forecast'
  const isNow = isOfToday(times) || (!time && (!marks.has('when') || ofNow.test(text)))
  return isNow && !marks.has('later') ? 'weather' : 'weather-forecast'
}

/** "Today and tomorrow" is of more. */
const isOfToday = (times: ReturnType<typeof timesIn>) =>
  times.length > 0 && times.every(({ said }) => said.plusDays === 0)

/** "In the next three hours", "in den nächsten Stunden" */
const ofHours = saying('hoursAhead')
/** "7 day forecast", "over the next days", "for the rest of the week" */
const ofDays = saying('daysAhead')
const ofNow = saying('now')
