import { timesIn } from '#rules/asks/reminder-asks'
import { begunLarge } from '#rules/text'
import {
  addDays,
  clockText,
  dayText,
  instantIn,
  partsIn,
  type WallTime,
  wallTimeOf,
  weekdayOf,
} from '#rules/time/calendar'
import type { ScheduleRule } from '#rules/time/schedule'
import { shortZones, zoneCalled } from '#rules/time/zones'

/** "9 Tokyo time", "3pm EST": whose clock is meant. */
export interface HourElsewhere {
  place: string
  /** Where its name tells it by itself. Any other place has to be looked up. */
  zone?: string
  /** In small letters it may be no place at all: "12 lunch time". */
  mayBeNone: boolean
  /** Where the words for it stand in the text. */
  start: number
  end: number
}

const name = String.raw`(?<place>\p{Lu}[\p{L}.'-]*\p{L}(?:\s\p{Lu}[\p{L}.'-]+){0,2}|\p{Ll}[\p{L}'-]+(?:\s\p{Ll}[\p{L}'-]+){0,2})`
const offset = String.raw`(?:UTC|GMT)\s?[+−-]\s?\d{1,2}(?::?\d\d)?`
/** What follows an hour. The first that fits counts. */
const ways = [
  new RegExp(`^(?<place>${offset})(?![\\p{L}\\d])`, 'u'),
  /^(?<place>[A-Z][A-Za-z]+(?:\/[A-Z][\w-]+){1,2})(?![\p{L}\d])/u,
  new RegExp(`^(?<place>${Object.keys(shortZones).join('|')})(?: time)?(?![\\p{L}\\d])`, 'u'),
  new RegExp(`^(?:local time (?:in |at )|time in )${name}`, 'u'),
  new RegExp(`^${name}(?: local)? time(?!\\p{L})`, 'u'),
  new RegExp(
    `^(?:à l')?(?:hora|heure|ora|horário)(?: locale?)? (?:de l'|de la |de |di |do |da |d'|en |à |a )${name}`,
    'u',
  ),
  new RegExp(`^(?:Ortszeit (?:in )?|Zeit in )${name}`, 'u'),
  // "New Yorker Zeit"
  /^(?<place>\p{Lu}\p{L}+(?:\s\p{Lu}\p{L}+)?)er (?:Orts)?[Zz]eit/u,
]
/** These count only where they are known to name a clock: "hora española", "japanischer Zeit", "Ostküstenzeit". */
const knownWays = [
  /^(?:hora|heure|ora|horário) (?<place>\p{L}+)/u,
  /^(?<place>\p{L}+?)(?:[tn]?er|e)? ?(?:Orts)?[Zz]eit(?!\p{L})/u,
  /^(?<place>\p{Lu}{2})-Zeit/u,
]
/** "3pm est", "5pm Eastern". */
const shortBehindHalf = new RegExp(
  `^(?:${Object.keys(shortZones).join('|')}|[CM]T|(?:eastern|pacific|central|mountain)(?=$|[.,;)!?]|\\s(?:on|to|for|with|and|that|about|tomorrow|today|next|this|every)(?!\\p{L})))(?!(?<=utc|gmt)\\s?[+−-]\\d|[\\p{L}\\d])`,
  'iu',
)
const beforeHour = [
  /(?<place>\p{Script=Han}{2,4})时间(?=.{0,8}[\d一二三四五六七八九十]+[点:：])/u,
  /(?<place>\p{Lu}[\p{L}.'-]*\p{L}(?:\s\p{Lu}[\p{L}.'-]+){0,2}) time,?(?=\s(?:at )?\d)/u,
]

const hour =
  /\d(?:\s?(?:[ap]\.?m\.?|o'?clock|uhr|h(?:rs|oras|eures)?))?(?![\p{L}\d:.]\d?)|(?<!\p{L})(?:noon|midnight|mittags?|mitternacht|mediodía|midi|minuit)(?!\p{L})/giu

/** Whose clock a text names beside an hour. Null where it is the user's own. */
export function hourElsewhere(message: string): HourElsewhere | null {
  const text = message.replaceAll('’', "'")
  // "9 tomorrow morning New York time" names it behind the day.
  const ends = [
    ...timesIn(text).map(({ end }) => end),
    ...[...text.matchAll(hour)].map(({ 0: { length }, index }) => index + length),
  ]
  for (const end of new Set(ends.sort((one, other) => other - one))) {
    const gap = /^,?\s+\(?(?:in\s+)?|^\(/.exec(text.slice(end))?.[0].length ?? 0
    if (gap === 0) continue
    const found = namedAt(text, end + gap)
    if (found) return found
  }
  const before = beforeHour.map((way) => way.exec(text)).find(Boolean)
  return before ? placed(before, 0) : null
}

/** Of "11:00 (UTC+1)" the time, which is then read like any other. */
export const withoutPlace = (text: string, { start, end }: Pick<HourElsewhere, 'start' | 'end'>): string =>
  `${text.slice(0, start)}${text.slice(end)}`.replace(/[\s,()]+$/, '').trim()

function namedAt(text: string, start: number): HourElsewhere | null {
  const rest = text.slice(start)
  const isBehindHalf = /(?:\d\s?[ap]\.?m\.?|noon|midnight),?\s+\(?$/i.test(text.slice(0, start))
  const [half] = (isBehindHalf && shortBehindHalf.exec(rest)) || []
  if (half)
    return {
      place: half.length > 4 ? begunLarge(half) : half.toUpperCase(),
      zone: zoneCalled(zoneWord(half))!,
      mayBeNone: false,
      start,
      end: start + half.length,
    }
  for (const way of ways) {
    const found = way.exec(rest)
    if (found) return placed(found, start)
  }
  const known = knownWays.map((way) => way.exec(rest)).find((found) => found && zoneCalled(found.groups!.place!))
  return known ? placed(known, start, true) : null
}

const zoneWord = (short: string) => ({ ct: 'CST', mt: 'MST' })[short.toLowerCase()] ?? short

function placed({ 0: { length }, index, groups }: RegExpExecArray, before: number, isOfPeople = false): HourElsewhere {
  const said = groups!.place!
  const zone = zoneCalled(said)
  const start = before + index
  // "japanischer Zeit" and "new york time" are told as people write a place.
  const place = zone && (isOfPeople || /^\p{Ll}/u.test(said)) ? zone.replace(/^.*\//, '').replaceAll('_', ' ') : said
  return { place, ...(zone && { zone }), mayBeNone: !zone && !/^\p{Lu}/u.test(place), start, end: start + length }
}

/**
 * The same rule by the clock of the user. Null where no rule says that: the first Monday of a month there may begin on a
 * Sunday here.
 */
export function ruleFromElsewhere(rule: ScheduleRule, there: string, here: string, now: number): ScheduleRule | null {
  const ownClock = (at: WallTime) => clockText(instantIn(at, there), here)
  if (rule.kind === 'once') return { kind: 'once', at: wallTimeOf(ownClock(rule.at))! }
  const today = partsIn(now, here)
  const moved = (hour: string) => {
    const [h, mi] = hour.split(':').map(Number) as [number, number]
    const [day, time] = ownClock({ ...today, h, mi }).split(' ') as [string, string]
    return { time, days: Math.round((Date.parse(day) - Date.parse(dayText(today))) / 86_400_000) }
  }
  if (rule.kind === 'interval') {
    const between = rule.between?.map((hour) => moved(hour).time) as [string, string] | undefined
    return { ...rule, between: between ?? null }
  }
  const { time, days } = moved(rule.time)
  if (days === 0) return { ...rule, time }
  if (rule.kind === 'monthly' || rule.step || rule.place) return null
  const shifted = rule.days.map((day) => weekdayOf(addDays({ y: 2024, mo: 1, d: day }, days)))
  return { ...rule, time, days: shifted.sort((one, other) => one - other) }
}
