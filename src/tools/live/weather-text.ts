/*
 * Writes weather numbers as English lines for the current reading, a day, an hour or an alert.
 * Values come in as Celsius and km/h and are converted at the moment of writing, as Units asks.
 * Each line is built as a list of pieces in which an unknown value becomes false or '', and those
 * are filtered out before joining.
 */
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** By the codes of the World Meteorological Organization. */
const skies: readonly (readonly [words: string, ...codes: number[]])[] = [
  ['Clear', 0],
  ['Mainly clear', 1],
  ['Partly cloudy', 2],
  ['Overcast', 3],
  ['Fog', 45, 48],
  ['Drizzle', 51, 53, 55],
  ['Freezing drizzle', 56, 57],
  ['Rain', 61, 63, 65],
  ['Freezing rain', 66, 67],
  ['Snow', 71, 73, 75, 77],
  ['Rain showers', 80, 81, 82],
  ['Snow showers', 85, 86],
  ['Thunderstorm', 95],
  ['Thunderstorm with hail', 96, 99],
]

/**
 * Codes are compared without conversion: 63 gives "Rain", but the string "63" gives '', as does an
 * unknown code. The callers leave an empty sky out of their lines.
 */
export function skyOf(code: unknown): string {
  return skies.find(([, ...codes]) => codes.includes(code as number))?.[0] ?? ''
}

export interface Units {
  isAmerican: boolean
}

export interface Reading {
  place: string
  temperature: number
  feels?: number
  sky: string
  humidity?: number
  wind?: number
}

const rounded = (value: number) => Number(value.toFixed(1))

/**
 * Fahrenheit is rounded to whole degrees, Celsius is written as it comes: 3.5 becomes "38°F" or
 * "3.5°C".
 */
export function degrees(celsius: number, { isAmerican }: Units): string {
  return isAmerican ? `${Math.round(celsius * 1.8 + 32)}°F` : `${celsius}°C`
}

function wind(kmh: number, { isAmerican }: Units): string {
  return isAmerican ? `${rounded(kmh * 0.621371)} mph` : `${kmh} km/h`
}

export function currentText({ place, temperature, feels, sky, humidity, wind: kmh }: Reading, units: Units): string {
  return [
    `Weather in ${place}:`,
    `- Temperature: ${degrees(temperature, units)}`,
    feels !== undefined && `- Feels like: ${degrees(feels, units)}`,
    sky && `- Condition: ${sky}`,
    humidity !== undefined && `- Humidity: ${humidity}%`,
    kmh !== undefined && `- Wind: ${wind(kmh, units)}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * Null means not known and is left out of the line, while a zero is a real value and is written.
 */
export interface Day {
  date: string
  tempMinC: number | null
  tempMaxC: number | null
  precipProb: number | null
  windKmh?: number | null
  humidity?: number | null
  condition: string
}

export function dayLine(
  { date, tempMinC, tempMaxC, precipProb, windKmh, humidity, condition }: Day,
  units: Units,
): string {
  // A low of 0 becomes "0°C", which is truthy, so a day at freezing point keeps its range. The
  // range needs both ends.
  const [low, high] = [tempMinC, tempMaxC].map((value) => (value === null ? '' : degrees(value, units)))
  // Takes the unit off the lower end: 1 and 5 become "1 to 5°C".
  const range = low && high && `${low.replace(/°.$/, '')} to ${high}`
  const chance = precipProb !== null && `${precipProb}% chance of ${isCold(condition)}`
  const pieces = [range, condition, chance, windKmh != null && `wind up to ${wind(windKmh, units)}`, wet(humidity)]
  return `- ${date}: ${pieces.filter(Boolean).join(', ')}`
}

const wet = (humidity?: number | null) => humidity != null && `${humidity}% humidity`
/**
 * Gives a word, not a boolean. It covers "Snow" and "Snow showers"; "Freezing rain" counts as
 * rain.
 */
const isCold = (condition: string) => (condition.startsWith('Snow') ? 'snow' : 'rain')

export interface Hour {
  time: string
  tempC: number | null
  precipProb: number | null
  windKmh?: number | null
  humidity?: number | null
  condition: string
}

export function hourLine({ time, tempC, precipProb, windKmh, humidity, condition }: Hour, units: Units): string {
  const pieces = [
    tempC !== null && degrees(tempC, units),
    condition,
    precipProb !== null && `${precipProb}% rain`,
    windKmh != null && `wind ${wind(windKmh, units)}`,
    wet(humidity),
  ]
  return `- ${time.replace('T', ' ')}: ${pieces.filter(Boolean).join(', ')}`
}

/**
 * Without an event the result is '', which lets the caller drop the alert. The first 16 characters
 * of the expiry hold date and minutes, so "2026-06-10T18:00:00-05:00" becomes "until 2026-06-10
 * 18:00".
 */
export function alertText(properties: unknown): string {
  const { event, severity, headline, instruction, expires, areaDesc } = recordOf(properties)
  if (!event) return ''
  const until = expires ? `until ${textOf(expires).slice(0, 16).replace('T', ' ')}` : ''
  return `- ${[event, severity, areaDesc, headline, instruction, until].map(textOf).filter(Boolean).join('; ')}`
}
