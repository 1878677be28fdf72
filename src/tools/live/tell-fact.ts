import { timesIn } from '#rules/asks/reminder-asks'
import { begunLarge, withoutAccents } from '#rules/text'
import { dayOf, weekdayOf } from '#rules/time/calendar'
import { withHalfOfDay } from '#rules/time/half-of-day'
import { parts } from '#rules/time/time-words'
import type { Listener } from '#rules/time/when-words'
import type { Located } from '#tools/live/places'
import type { WeatherKind } from '#tools/live/weather'
import { type Day, degrees, type Hour, type Reading, type Units } from '#tools/live/weather-text'
import { toolsSays } from '#tools/says'

/**
 * What a service has said in numbers. The app tells it by itself, in the language of the user: a model may well deny having
 * it, or name another number.
 */
export type Fact = Price | Clock | Weather

export interface Price {
  kind: 'price'
  /** "Apple (AAPL)", or the money of which there are `many`. */
  what: string
  many?: number
  /** What it is worth, each with its currency. An index counts in points. */
  is: readonly (readonly [amount: number, currency: string])[]
  change?: number | null
  /** In seconds. */
  at?: number | null
}

export interface Clock {
  kind: 'clock'
  located: Located
  at: number
}

export interface Weather {
  kind: 'weather'
  of: WeatherKind
  located: Located
  units: Units
  now: Reading
  days: readonly Day[]
  hours: readonly Hour[]
}

export interface Reader extends Listener {
  tongue: string
  /** It may name the day or the hour that is wanted. */
  question: string
}

/** Nothing where the question wants more than a few lines can hold. */
export function tellFact(fact: Fact, reader: Reader): string {
  if (fact.kind === 'price') return priceLine(fact, reader)
  return fact.kind === 'clock' ? clockLine(fact, reader) : weatherLines(fact, reader)
}

/** The numbers that an answer may name, besides those of the question. Temperatures are in Celsius. */
export function numbersOf(fact: Fact): number[] {
  if (fact.kind === 'price') return [...fact.is.map(([amount]) => amount), fact.many ?? 1, fact.change ?? 0]
  if (fact.kind === 'clock') return []
  const { now, days, hours } = fact
  return [
    ...[now.temperature, now.feels],
    ...days.flatMap(({ tempMinC, tempMaxC }) => [tempMinC, tempMaxC]),
    ...hours.map(({ tempC }) => tempC),
  ].filter((value) => typeof value === 'number')
}

function priceLine({ many, is, change, at, ...fact }: Price, { locale, zone, tongue }: Reader): string {
  const what = begunLarge(toolsSays({ tongue }).retell('fact', fact.what))
  const number = (value: number, most = 2) =>
    value.toLocaleString(
      locale,
      Math.abs(value) < 1 ? { maximumSignificantDigits: 4 } : { maximumFractionDigits: most },
    )
  const head = many === undefined ? `${what}: ` : `${number(many, 8)} ${what} = `
  const worth = is.map(([amount, currency]) => `**${number(amount)}${currency && ` ${currency}`}**`).join(' = ')
  const moved = typeof change === 'number' && `${change < 0 ? '−' : '+'}${number(Math.abs(change))} %`
  const when = { day: 'numeric', month: 'short', hour: 'numeric', minute: '2-digit', timeZone: zone } as const
  const beside = [moved, at && withHalfOfDay(new Intl.DateTimeFormat(locale, when).format(at * 1000))].filter(Boolean)
  return `${head}${worth}${beside.length > 0 ? ` (${beside.join('; ')})` : ''}`
}

function clockLine({ located, at }: Clock, reader: Reader): string {
  const timeZone = located.place!.zone
  const time = withHalfOfDay(new Intl.DateTimeFormat(reader.locale, { timeStyle: 'short', timeZone }).format(at))
  const day = new Intl.DateTimeFormat(reader.locale, { weekday: 'long', day: 'numeric', month: 'long', timeZone })
  return [`${nameOf(located, reader)}: **${time}** (${day.format(at)})`, others(located, reader)]
    .filter(Boolean)
    .join('\n\n')
}

function weatherLines({ located, units, of, now, ...ahead }: Weather, reader: Reader): string {
  const words = (english: string) => toolsSays(reader).retell('fact', english)
  const skyIn = (sky: string) => sky && (words(sky) === sky ? sky.toLowerCase() : words(sky))
  const own = (value: number) =>
    degrees(Math.round(value) || 0, units)
      .replace('-', '−')
      .replace('°', ' °')
  const { isAmerican } = units
  const wet = (humidity?: number | null) => humidity != null && words(`${Math.round(humidity)}% humidity`)
  const current = [
    `**${own(now.temperature)}**`,
    skyIn(now.sky),
    now.feels !== undefined && words(`feels like ${own(now.feels)}`),
    now.wind !== undefined &&
      words(`wind ${isAmerican ? `${Math.round(now.wind * 0.621371)} mph` : `${Math.round(now.wind)} km/h`}`),
    wet(now.humidity),
  ]
  const range = ({ tempMinC: low, tempMaxC: high }: Day) =>
    low !== null && high !== null && `**${own(low) === own(high) ? own(low) : words(`${own(low)} to ${own(high)}`)}**`
  const chance = ({ precipProb, condition }: Day) =>
    precipProb !== null &&
    words(`${Math.round(precipProb)}% chance of ${condition.startsWith('Snow') ? 'snow' : 'rain'}`)
  const names = new Intl.DateTimeFormat(reader.locale, {
    weekday: 'long',
    day: 'numeric',
    month: 'short',
    timeZone: 'UTC',
  })
  const line = (day: Day, hours = '') =>
    `${names.format(Date.parse(day.date))}${hours}: ${joined([range(day), skyIn(day.condition), chance(day), isOne && wet(day.humidity)])}`
  const hours = of === 'hourly' ? hoursAsked(reader.question, ahead) : []
  const days = of === 'now' ? ahead.days.slice(0, 1) : daysAsked(reader.question, ahead.days)
  const [first, last] = [hours[0], hours.at(-1)]
  // A list of days is read at a glance.
  const isOne = of !== 'now' && (hours.length > 0 || days.length === 1)
  if (of === 'hourly' && !(first && last)) return ''
  const lines =
    first && last
      ? [line(inOne(hours), `, ${first.time.slice(11, 16)}–${last.time.slice(11, 13)}:59`)]
      : days.map((day) => line(day))
  const place = `${nameOf(located, reader)}: `
  const head = of === 'now' ? place + joined(current) : lines.length === 1 ? place + lines.shift() : place.trim()
  const list = lines.map((one) => `- ${one}`).join('\n')
  return [head, list, others(located, reader)].filter(Boolean).join('\n\n')
}

const weekend = /week-?end|wochenende|fin de semana|fine settimana|fim de semana|周末|週末|주말/i

/** Whether a question says of which days it is. */
export const namesDay = (question: string): boolean => weekend.test(question) || timesIn(question).length > 0

/** "On Saturday", "tomorrow", "in three days". Without any, all that are known. */
function daysAsked(question: string, days: readonly Day[]): readonly Day[] {
  const times = timesIn(question).map(({ said }) => said)
  const weekdays = times.flatMap((said) => said.weekdays ?? [])
  const away = times.flatMap(({ plusDays, fullDays }) => plusDays ?? fullDays ?? [])
  const free = weekend.test(question) ? weekendOf(days, nextOne.test(question)) : []
  const asked = days.filter(
    (day, at) => away.includes(at) || free.includes(day) || weekdays.includes(weekdayOf(dayOf(day.date)!)),
  )
  if (asked.length === 0) return days
  const [first, last] = [days.indexOf(asked[0]!), days.indexOf(asked.at(-1)!) + 1]
  const isStretch = asked.length > free.length && asked.length > 1
  if (upTo.test(question)) return days.slice(isStretch ? first : 0, last)
  return onwards.test(question) ? days.slice(first, isStretch ? last : undefined) : asked
}

/** "Until Sunday" is each day up to then, and "from tomorrow" each one from then on. */
const upTo =
  /(?<!\p{L})(?:until|till?|through|up to|between|bis|zwischen|hasta|entre|jusqu['’]?(?:à|au)|fino a|até)(?!\p{L})|[直到至]/iu
const onwards =
  /(?<!\p{L})(?:from|starting|ab(?=\s+\p{L})|desde|[aà] partir d(?:e|u|a|o|el)|dal?)(?!\p{L})|从|開始|开始/iu

const nextOne = /next|nächst|kommend|próxim|prochain|prossim|下个?周/i

/** On a Sunday, the Saturday after it belongs to the next one. */
function weekendOf(days: readonly Day[], isNext: boolean): readonly Day[] {
  const isFree = ({ date }: Day) => weekdayOf(dayOf(date)!) >= 6
  const start = isNext && isFree(days[0]!) ? days.findIndex((day) => !isFree(day)) : 0
  const ahead = days.slice(start)
  const first = ahead.findIndex(isFree)
  return ahead.slice(first).filter((day, at) => first >= 0 && at < 2 && isFree(day))
}

/** "This evening" lasts from three hours before its middle until three hours after it. */
function hoursAsked(question: string, { days, hours }: Pick<Weather, 'days' | 'hours'>): readonly Hour[] {
  const [time] = timesIn(question)
  const { clock, part } = time?.said ?? {}
  const middle = part ?? clock?.h
  if (middle === undefined) return []
  // "At five" is said of the afternoon.
  const hour = clock && !clock.isExact && middle < 8 ? middle + 12 : middle
  const around = clock ? 0 : 3
  const asked = daysAsked(question, days)
  const { date } = (asked.length < days.length && asked[0]) || days[0]!
  const there = hours.filter((one) => {
    return one.time.startsWith(date) && Math.abs(Number(one.time.slice(11, 13)) - hour) <= around
  })
  // Who asks about this evening at eleven wants to know how it goes on.
  const isLate = there.length === 0 && part !== undefined && part >= parts.evening && hours[0]?.time.startsWith(date)
  return isLate ? hours.slice(0, 3) : there
}

const joined = (parts: readonly (string | false | undefined)[]) => parts.filter(Boolean).join(', ')

/** An evening, as people speak of it: from the coldest hour to the warmest, with the sky of the wettest and the air as it is on the whole. */
function inOne(hours: readonly Hour[]): Day {
  const known = hours.flatMap(({ tempC }) => tempC ?? [])
  const wet = hours.flatMap(({ humidity }) => humidity ?? [])
  const wettest = hours.reduce((one, other) => ((other.precipProb ?? 0) > (one.precipProb ?? 0) ? other : one))
  return {
    date: hours[0]!.time.slice(0, 10),
    tempMinC: known.length > 0 ? Math.min(...known) : null,
    tempMaxC: known.length > 0 ? Math.max(...known) : null,
    precipProb: wettest.precipProb,
    humidity: wet.length > 0 ? wet.reduce((sum, one) => sum + one, 0) / wet.length : null,
    condition: wettest.condition,
  }
}

/** "Wien, Österreich" for who has asked for "wien". */
function nameOf({ place, name = '', behind = [] }: Located, { tongue }: Reader): string {
  const { name: known, region, countryCode, country } = place!
  const folded = (text: string) => withoutAccents(text).toLowerCase()
  const isSame = !name || folded(name) === folded(known)
  const typed =
    name === name.toLowerCase()
      ? name.replace(/(?<![\p{L}'’])\p{L}(?=\p{L}{2})/gu, (letter) => letter.toUpperCase())
      : name
  const land = countryCode && new Intl.DisplayNames([tongue], { type: 'region', fallback: 'none' }).of(countryCode)
  return [isSame ? known : typed, behind.length > 0 && region, land || country].filter(Boolean).join(', ')
}

const others = ({ others: more }: Located, { tongue }: Reader) =>
  more.length > 0 &&
  toolsSays({ tongue }).retell('fact', `There is also ${more.map(({ called }) => called).join('; ')}.`)

/** Why there is no such fact, by what a model is told of it. */
const misses: readonly (readonly [RegExp, string])[] = [
  [/^No place was found with the name “(.+)”\.$/, 'I found no place called “<1>”.'],
  [/^It is not known where the user is\./, 'Which town are you in?'],
  [
    /^(?:Weather providers are|The weather service has) /,
    'I can’t look up the weather right now. Please ask again in a few minutes.',
  ],
  [
    /^The service that knows the time zones /,
    'I can’t look up the time there right now. Please ask again in a few minutes.',
  ],
  [
    /^(?:Crypto providers are|The price service) /,
    'I can’t look up prices right now. Please ask again in a few minutes.',
  ],
]

/** What is said in place of a fact that could not be had. Nothing where something else has gone wrong. */
export function tellMiss(told: string, tongue: string): string {
  const [says, line = ''] = misses.find(([says]) => says.test(told)) ?? []
  return toolsSays({ tongue }).retell(
    'fact',
    line.replace('<1>', () => says!.exec(told)?.[1] ?? ''),
  )
}
