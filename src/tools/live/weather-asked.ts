import type { LiveAsk } from '#rules/asks/live-asks'
import { timesIn } from '#rules/asks/reminder-asks'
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
const ofHours =
  /(?<!\p{L})(?:(?:next|coming) (?:[\p{L}\d]+ )?hours?|(?:nächsten?|kommenden) (?:[\p{L}\d]+ )?stunden?|próximas (?:[\p{L}\d]+ )?horas|(?:[\p{L}\d]+ )?prochaines (?:[\p{L}\d]+ )?heures|prossime (?:[\p{L}\d]+ )?ore)(?!\p{L})|(?:接下来|未来).{0,4}小时/iu
/** "7 day forecast", "over the next days", "for the rest of the week" */
const ofDays =
  /(?<!\p{L})(?:forecasts?|days|\d+[\s-]day|week-?ends?|rest of the (?:week|month)|outlook|\p{L}*vorhersage|tagen?|wochenende|rest der woche|restliche woche|pronóstico|días|fin de semana|fim de semana|fine settimana|resto de la semana|prévisions?|jours|reste de la semaine|previsioni|giorni|resto della settimana|previsão|dias|resto da semana)(?!\p{L})|预报|(?:[几\d一二三四五六七十]|未来.{0,3})天/iu
const ofNow =
  /(?<!\p{L})(?:now|currently|at the moment|jetzt|gerade|grad|aktuell|ahora|actualmente|maintenant|en ce moment|adesso|ora|agora)(?!\p{L})|现在|目前/iu
