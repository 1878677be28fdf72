/*
 * Looks up the weather for a place and answers with text and, where the source is a known service,
 * a link to it. The name is first turned into a place; warnings then go to a service of their own,
 * while other questions go through a list of sources, Open-Meteo by coordinates first and the rest
 * by the name of the city. A source's reader gives null when the reply holds no usable weather.
 * Numbers stay in Celsius and km/h, and units matter just for the written lines. Open-Meteo's
 * answer also carries those numbers as a fact, which tell-fact.ts can put into the user's
 * language.
 */
import { userZone } from '#core/zone'
import { regionOf, usesFahrenheit } from '#rules/language/region'
import { asNumber, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { jsonText } from '#tools/live/json-text'
import { alsoCalledSo, findPlace, homeTown, type Located, type Place, whichTown } from '#tools/live/places'
import {
  alertText,
  currentText,
  type Day,
  dayLine,
  type Hour,
  hourLine,
  type Reading,
  skyOf,
  type Units,
} from '#tools/live/weather-text'
import type { ToolAnswer } from '#tools/look-ups'
import { firstAnswer, type Miss, outside, type Source } from '#tools/outside/sources'

export type WeatherKind = 'now' | 'forecast' | 'hourly' | 'alerts'

/**
 * tellMiss in tell-fact.ts recognises this text, the next one and the one about an unknown place
 * by their wording. A change here has to be made in its patterns too.
 */
const weatherDown = 'Weather providers are unreachable right now. Try again in a minute.'
const weatherUsedUp = 'The weather service has used up its free allowance for now.'
export const noSuchPlace = 'No place was found with the name'

/**
 * What the weather is at a place, and will be. Without one it is where the user lives, and where no such place is found, it
 * is where the talk was before.
 */
export async function weather(
  asked: string,
  kind: WeatherKind,
  signal?: AbortSignal,
  before?: string,
): Promise<ToolAnswer> {
  const city = asked.trim() || homeTown()
  if (!city) return { text: whichTown, status: 'empty' }
  const located = await findPlace(city, signal)
  const { place, miss } = located
  // Just a search that found nothing ends here. After any other miss the place may well exist, so
  // the sources that take a city's name are still tried.
  if (!place && miss?.why === 'nothing') {
    const nowhere = `${noSuchPlace} “${city}”.`
    // The earlier place is looked up without a before of its own, so this goes one level deep at
    // most.
    const there = before ? await weather(before, kind, signal) : undefined
    // Having sources is the mark of a proper answer. Failures have none, nor do the raw replies of
    // the collections, and in those cases the user just hears that the place wasn't found.
    if (!there?.sources) return { text: nowhere, status: 'empty' }
    const text = `${there.text}\n\n${nowhere} The user had asked about ${before} before.`
    return { text, sources: there.sources }
  }
  // A forecast names no warning, and would read as if there was none.
  if (kind === 'alerts') return place ? warnings(place, signal) : failed(miss ? [miss] : [])
  const units = { isAmerican: usesFahrenheit(regionOf(userZone(), navigator.languages)) }
  // Open-Meteo needs coordinates, so it is left out when the place could not be looked up.
  const { found, misses } = await firstAnswer(
    [...(place ? [forecast(located, place, kind, units)] : []), ...elsewhere(city, kind, units)],
    signal,
  )
  // The miss from the search for the place is passed along, so that a used-up allowance there is
  // reported as well.
  return found ?? failed([...(miss ? [miss] : []), ...misses])
}

function failed(misses: readonly Miss[]): ToolAnswer {
  const isUsedUp = misses.some(({ why }) => why === 'used up')
  return { text: isUsedUp ? weatherUsedUp : weatherDown, status: 'unavailable' }
}

/**
 * These names are read back in readNow, daysIn and hoursIn. A name changed or dropped here turns
 * into a missing value there, not into an error.
 */
const now = 'temperature_2m,relative_humidity_2m,apparent_temperature,weather_code,wind_speed_10m'
const daily =
  'temperature_2m_max,temperature_2m_min,precipitation_probability_max,weather_code,wind_speed_10m_max,relative_humidity_2m_mean'
const hourly = 'temperature_2m,relative_humidity_2m,precipitation_probability,weather_code,wind_speed_10m'

/** One request brings all that a question may be about. */
function forecast(located: Located, place: Place, kind: WeatherKind, units: Units): Source<ToolAnswer> {
  const { latitude, longitude, called } = place
  // Three days are enough for the hours too: even at 23:00 about 49 are left, and the last one
  // seldomer keeps is 45 hours ahead.
  const days = kind === 'forecast' ? 7 : 3
  // With the zone set to auto, times come back in the local time of the place, without an offset.
  // They can therefore be compared with hereAndNow as plain text.
  const query = { latitude, longitude, current: now, daily, timezone: 'auto', forecast_days: days }
  return {
    name: 'Open-Meteo',
    ask: outside('forecast', '/v1/forecast', { query: kind === 'hourly' ? { ...query, hourly } : query }),
    read: (said) => {
      const answer = recordOf(said)
      const reading = readNow(recordOf(answer.current), called)
      const today = hereAndNow(answer).slice(0, 10)
      const days = daysIn(recordOf(answer.daily))
      // The fact gets all of these hours, while the text gets the thinned-out list from seldomer.
      const hours = kind === 'hourly' ? hoursIn(answer) : []
      const lines =
        kind === 'hourly'
          ? seldomer(hours).map((hour) => hourLine(hour, units))
          : days.map((day) => dayLine({ ...day, date: named(day.date, today) }, units))
      // A question about now can do without a list of days; the other kinds are no use without
      // their lines.
      if (!reading || (kind !== 'now' && lines.length === 0)) return null
      const time = textOf(recordOf(answer.current).time).replace('T', ' ')
      const others = alsoCalledSo(located)
      const text = [
        `1. ${currentText(reading, units)}`,
        time && `- Measured: ${time}, local time there`,
        lines.length > 0 && (kind === 'hourly' ? '\nNext hours:' : '\nNext days:'),
        ...lines,
        others && `\n${others}`,
      ]
      const url = `https://open-meteo.com/en/docs?latitude=${latitude}&longitude=${longitude}`
      return {
        text: text.filter(Boolean).join('\n'),
        sources: [{ n: 1, url, title: `Open-Meteo: ${called}`, snippet: `Weather data of ${time}`, isMeasured: true }],
        fact: { kind: 'weather', of: kind, located, units, now: reading, days, hours },
      }
    },
  }
}

/** A reading that can't be true is never shown. */
function plausible(reading: Reading): Reading | null {
  // NaN fails both comparisons, so a reading without a temperature is refused here too. Humidity
  // may be missing, but not lie outside 0 to 100.
  const { temperature, humidity } = reading
  const isWet = humidity === undefined || (humidity >= 0 && humidity <= 100)
  return temperature >= -50 && temperature <= 60 && isWet ? reading : null
}

function readNow(current: Record<string, unknown>, place: string): Reading | null {
  return plausible({
    place,
    temperature: asNumber(current.temperature_2m) ?? Number.NaN,
    feels: asNumber(current.apparent_temperature),
    sky: skyOf(current.weather_code),
    humidity: asNumber(current.relative_humidity_2m),
    wind: asNumber(current.wind_speed_10m),
  })
}

/**
 * Turns a gap or a list that is too short into null, and keeps a zero.
 */
const at = (list: unknown, index: number) => asNumber(listOf(list)[index]) ?? null

/**
 * The service sends one list for each value, not one record for each day. The same index in all of
 * them belongs to the same day.
 */
function daysIn(from: Record<string, unknown>): Day[] {
  return listOf(from.time).map((date, index) => ({
    date: textOf(date),
    tempMinC: at(from.temperature_2m_min, index),
    tempMaxC: at(from.temperature_2m_max, index),
    precipProb: at(from.precipitation_probability_max, index),
    windKmh: at(from.wind_speed_10m_max, index),
    humidity: at(from.relative_humidity_2m_mean, index),
    condition: skyOf(listOf(from.weather_code)[index]),
  }))
}

/** Models count days badly. */
function named(date: string, today: string): string {
  const time = Date.parse(date)
  if (Number.isNaN(time)) return date
  // Both dates are read as midnight UTC, so the difference is in whole days. From 2026-06-10 to
  // 2026-06-11 it is 1, which gives "2026-06-11 (tomorrow, Thursday)". From 2 on there is no such
  // word, and the weekday stands alone.
  const away = Math.round((time - Date.parse(today)) / 86_400_000)
  const weekday = new Intl.DateTimeFormat('en', { weekday: 'long', timeZone: 'UTC' }).format(time)
  return `${date} (${[['today', 'tomorrow'][away], weekday].filter(Boolean).join(', ')})`
}

/** From now on. */
function hoursIn(answer: Record<string, unknown>): Hour[] {
  const from = recordOf(answer.hourly)
  // Thirteen characters reach as far as the hour, as in "2026-06-10T14". At 14:35 the entry for
  // 14:00 is thus still kept, and text in this form sorts by time.
  const first = hereAndNow(answer).slice(0, 13)
  const hours = listOf(from.time).map((time, index): Hour => {
    return {
      time: textOf(time),
      tempC: at(from.temperature_2m, index),
      precipProb: at(from.precipitation_probability, index),
      windKmh: at(from.wind_speed_10m, index),
      humidity: at(from.relative_humidity_2m, index),
      condition: skyOf(listOf(from.weather_code)[index]),
    }
  })
  return hours.filter(({ time }) => time.slice(0, 13) >= first)
}

/** Each hour of the next twelve, and every third until tomorrow night. */
const seldomer = (hours: readonly Hour[]) => hours.filter((_, ahead) => ahead < 12 || ahead % 3 === 0).slice(0, 24)

/** By the clocks of that place. */
function hereAndNow(answer: unknown): string {
  // Moves the moment by the offset and writes it as if it were UTC: 22:30 UTC with 7200 seconds
  // gives 00:30 of the next day. The "Z" at the end is therefore not true, and callers cut out
  // just the date or the hour.
  const shift = asNumber(recordOf(answer).utc_offset_seconds) ?? 0
  return new Date(Date.now() + shift * 1000).toISOString()
}

/** When Open-Meteo can't be reached. */
function elsewhere(city: string, kind: WeatherKind, units: Units): Source<ToolAnswer>[] {
  // The collections are asked about the present alone; for other kinds there is no request. Their
  // replies are passed on as JSON, without the check for plausible values or a change of units.
  const raw = (name: 'broken' | 'ostrel', path: string): Source<ToolAnswer> => ({
    name,
    ask: kind === 'now' ? outside(name, path, { query: { city } }) : null,
    read: (said) => {
      const text = jsonText(said, 1500)
      return text ? { text } : null
    },
  })
  return [
    {
      name: 'wttr.in',
      ask: outside('wttr', `/${encodeURIComponent(city)}`, { query: { format: 'j1' } }),
      read: (said) => {
        const [current] = listOf(recordOf(said).current_condition).map(recordOf)
        const [area] = listOf(recordOf(said).nearest_area).map(recordOf)
        // This service wraps its texts as [{ value: "…" }]. A missing list gives ''.
        const first = (list: unknown) => textOf(recordOf(listOf(list)[0]).value)
        // The country is added just where the area has a name; otherwise the city stands as it was
        // asked for.
        const reading = plausible({
          place: [first(area?.areaName) || city, first(area?.areaName) && first(area?.country)]
            .filter(Boolean)
            .join(', '),
          temperature: asNumber(current?.temp_C) ?? Number.NaN,
          feels: asNumber(current?.FeelsLikeC),
          sky: first(current?.weatherDesc),
          humidity: asNumber(current?.humidity),
          wind: asNumber(current?.windspeedKmph),
        })
        const days = daysElsewhere(listOf(recordOf(said).weather).map(recordOf)).map((day) => dayLine(day, units))
        if (!reading || (kind !== 'now' && days.length === 0)) return null
        const url = `https://wttr.in/${encodeURIComponent(city)}`
        // There is no fact in this answer, so its numbers are in the text alone.
        return {
          text: [`1. ${currentText(reading, units)}`, days.length > 0 && '\nNext days:', ...days]
            .filter(Boolean)
            .join('\n'),
          sources: [{ n: 1, url, title: `wttr.in: ${reading.place}`, isMeasured: true }],
        }
      },
    },
    raw('broken', '/api/tools/weather'),
    raw('ostrel', '/tools/weather'),
  ]
}

/** The first is today, by the clocks of that place. */
function daysElsewhere(days: Record<string, unknown>[]): Day[] {
  return days.map((day) => dayElsewhere(day, textOf(days[0]?.date)))
}

function dayElsewhere({ date, mintempC, maxtempC, hourly }: Record<string, unknown>, today: string): Day {
  const hours = listOf(hourly).map(recordOf)
  // The middle entry stands for the whole day: of eight entries three hours apart it is the fifth,
  // at 12:00. Without entries the condition is ''.
  const noon = hours[Math.floor(hours.length / 2)]
  // Hours without a number are dropped and zeros kept, then the highest chance counts for the day.
  // The check for an empty list matters, as Math.max of nothing is -Infinity.
  const chances = hours.flatMap(({ chanceofrain }) => asNumber(chanceofrain) ?? [])
  return {
    date: named(textOf(date), today),
    tempMinC: asNumber(mintempC) ?? null,
    tempMaxC: asNumber(maxtempC) ?? null,
    precipProb: chances.length > 0 ? Math.max(...chances) : null,
    condition: textOf(recordOf(listOf(noon?.weatherDesc)[0]).value).trim(),
  }
}

async function warnings(
  { called, countryCode, latitude, longitude }: Place,
  signal?: AbortSignal,
): Promise<ToolAnswer> {
  const head = `Weather alerts for ${called}:`
  // Other countries are answered without a request. The answer has no sources, so weather won't
  // use it for the earlier place either.
  if (countryCode !== 'US') {
    return { text: `${head} weather alerts are only available in the United States.`, status: 'empty' }
  }
  const service: Source<{ lines: string[] }> = {
    name: 'National Weather Service',
    ask: outside('alerts', '/alerts/active', {
      query: { point: `${latitude},${longitude}` },
      accept: 'application/geo+json',
    }),
    // No alerts is still an answer: the record is there with empty lines and is told as "None is
    // active now." A service that gave no answer goes to failed instead, so silence isn't taken
    // for calm weather.
    read: (said) => ({
      lines: listOf(recordOf(said).features).flatMap((feature) => alertText(recordOf(feature).properties) || []),
    }),
  }
  const { found, misses } = await firstAnswer([service], signal)
  if (!found) return failed(misses)
  const url = `https://forecast.weather.gov/MapClick.php?lat=${latitude}&lon=${longitude}`
  const lines = found.lines.length > 0 ? found.lines.slice(0, 10) : ['- None is active now.']
  return { text: [`1. ${head}`, ...lines].join('\n'), sources: [{ n: 1, url, title: 'National Weather Service' }] }
}
