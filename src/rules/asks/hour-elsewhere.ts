import { addDays, type Day, dayText, instantIn, partsIn, twoDigits, weekdayOf } from '#rules/time/calendar'
import type { ScheduleRule } from '#rules/time/schedule'

/** "9 Tokyo time", "3pm EST": whose clock is meant. */
export interface HourElsewhere {
  place: string
  /** Where its name tells it by itself. Any other place has to be looked up. */
  zone?: string
  /** In small letters it may be no place at all: "12 lunch time". */
  mayBeNone: boolean
}

const zones: Readonly<Record<string, string>> = {
  ...{ UTC: 'UTC', GMT: 'UTC', BST: 'Europe/London', CET: 'Europe/Berlin', CEST: 'Europe/Berlin', JST: 'Asia/Tokyo' },
  ...{ ET: 'America/New_York', EST: 'America/New_York', EDT: 'America/New_York' },
  ...{ CST: 'America/Chicago', CDT: 'America/Chicago', MST: 'America/Denver', MDT: 'America/Denver' },
  ...{ PT: 'America/Los_Angeles', PST: 'America/Los_Angeles', PDT: 'America/Los_Angeles' },
}

const hour = String.raw`(?<=\d\s?(?:[AaPp]\.?[Mm]\.?|o'clock|[Uu]hr|h(?:rs|oras|eures)?)?,?\s+(?:in\s+)?)`
const name = String.raw`(?<place>\p{Lu}[\p{L}.'-]+(?:\s\p{Lu}[\p{L}.'-]+){0,2}|\p{Ll}[\p{L}'-]{2,}(?:\s\p{Ll}[\p{L}'-]+){0,2})`
const ways = [
  new RegExp(`${hour}${name} time(?!\\p{L})`, 'u'),
  new RegExp(`${hour}(?:hora|heure|ora|horário|(?:en |à l')heure) (?:de |di |do |da |d')${name}`, 'u'),
  new RegExp(`${hour}(?:Ortszeit |Zeit )(?:in )?${name}`, 'u'),
  // "New Yorker Zeit"
  new RegExp(`${hour}(?<place>\\p{Lu}\\p{L}+(?:\\s\\p{Lu}\\p{L}+)?)er (?:Orts)?[Zz]eit`, 'u'),
  /(?<place>\p{Script=Han}{2,4})时间(?=.{0,8}[\d一二三四五六七八九十]+[点:：])/u,
]
const short = new RegExp(`${hour}(?:${Object.keys(zones).join('|')})(?![\\p{L}\\d])`, 'u')
const shortBehindHalf = new RegExp(`(?<=\\d\\s?[ap]m )(?:${Object.keys(zones).join('|')})(?![\\p{L}\\d])`, 'iu')

export function hourElsewhere(message: string): HourElsewhere | null {
  const [named] = short.exec(message) ?? shortBehindHalf.exec(message) ?? []
  if (named) return { place: named.toUpperCase(), zone: zones[named.toUpperCase()]!, mayBeNone: false }
  const place = ways.map((way) => way.exec(message)?.groups?.place).find(Boolean)
  return place ? { place, mayBeNone: !/^\p{Lu}/u.test(place) } : null
}

/**
 * The same rule by the clock of the user. Null where no rule says that: the first Monday of a month there may begin on a
 * Sunday here.
 */
export function ruleFromElsewhere(rule: ScheduleRule, there: string, here: string, now: number): ScheduleRule | null {
  const today = partsIn(now, here)
  const moved = (day: Day, time: string) => {
    const [h, mi] = time.split(':').map(Number) as [number, number]
    const { h: hours, mi: minutes, ...own } = partsIn(instantIn({ ...day, h, mi }, there), here)
    const days = Math.round((Date.parse(dayText(own)) - Date.parse(dayText(day))) / 86_400_000)
    return { time: `${twoDigits(hours)}:${twoDigits(minutes)}`, days }
  }
  if (rule.kind === 'once') {
    const { h, mi, ...day } = rule.at
    const { time, days } = moved(day, `${h}:${mi}`)
    const [hours, minutes] = time.split(':').map(Number) as [number, number]
    return { kind: 'once', at: { ...addDays(day, days), h: hours, mi: minutes } }
  }
  if (rule.kind === 'interval') {
    const between = rule.between?.map((time) => moved(today, time).time) as [string, string] | undefined
    return { ...rule, between: between ?? null }
  }
  const { time, days } = moved(today, rule.time)
  if (days === 0) return { ...rule, time }
  if (rule.kind === 'monthly' || rule.step || rule.place) return null
  const shifted = rule.days.map((day) => weekdayOf(addDays({ y: 2024, mo: 1, d: day }, days)))
  return { ...rule, time, days: shifted.sort((one, other) => one - other) }
}
