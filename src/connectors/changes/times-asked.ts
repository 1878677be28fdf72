import { userZone } from '#core/zone'
import { isHour, nearestTime, shiftOf, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { textOf } from '#rules/text'
import { addDays, clockText, dayOf, dayText, instantIn, partsIn, wallTimeOf, weekdayOf } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { nextFire, ruleFromArgs } from '#rules/time/schedule'
import { saying } from '#wishes/patterns'

const asTyped = /^\d{4}-\d\d-\d\d(?:[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)?$/

/**
 * Also where a model has only written "tomorrow 3pm". Without an hour it's the whole day. Empty where words are left over
 * that may say something else: of "the first Monday of January at 9" the first of January is no part.
 */
export function asCalendarsTake(value: unknown, zone: string = userZone()): string {
  const text = textOf(value).trim()
  if (!text || asTyped.test(text)) return text
  const { time, left = '' } = nearestTime(text.replace(about, '$<at>')) ?? {}
  if (!time) return ''
  const { said } = time
  const hasHour = said.clock || said.fromNow || said.part !== undefined
  const whole = hasHour ? time : { ...time, said: { ...said, clock: hourOfDay(said) } }
  const at = textOf([ruleArgumentsOf(whole, Date.now(), zone)?.at].flat()[0])
  return isSaidOf(at, left) ? at.slice(0, hasHour ? 16 : 10) : ''
}

/** "Around 3", "um ca. 15 Uhr", "at 3 sharp": what stands in a calendar is exact. */
const about =
  /(?<!\p{L})(?<at>(?:at|um|à|alle)\s+)?(?:about|around|approximately|roughly|circa|ca\.?|etwa|ungefähr|gegen|environ|vers|sobre|hacia|verso|sharp|exactly|pünktlich|genau|en punto|pile|starting|from|ab|desde|dès|dalle|a partir de)(?!\p{L})/giu

/** Of "Friday, 1 January" the day of the week says nothing new, as long as it is one. */
function isSaidOf(at: string, left: string): boolean {
  const words = left.match(/[\p{L}\d]+/gu) ?? []
  const day = dayOf(at.slice(0, 10))
  const isThatDay = (word: string) => {
    const { weekdays = [] } = wholeTime(word)?.said ?? {}
    return day !== null && weekdays.length === 1 && weekdays[0] === weekdayOf(day)
  }
  return words.every((word) => little.test(word) || isThatDay(word))
}
const little =
  /^(?:on|at|in|the|to|by|am|um|den|der|dem|uhr|el|la|las|los|le|les|il|o|a|à|de|y|and|und|et|local|time|my|own|all|day|whole|ganztägig|ganztags|todo|día|toute|journée)$/iu

const until =
  /\s*[-–—]\s*|,?\s+(?:to|until|till?|bis|hasta|a|à|alle|até|jusqu'à|for|für|durante|por|pendant|pour|per)\s+(?:las?\s|les\s|um\s|às\s)?/giu

/** "3pm to 4pm", "14–15 Uhr", "at 3 for an hour": the beginning, and what tells the end. */
export function beginningAndEnd(value: unknown): [start: unknown, end: string] {
  const text = textOf(value).trim()
  const isOne = nearestTime(text)?.left === ''
  for (const { 0: joint, index } of isOne ? [] : text.matchAll(until)) {
    const [from, to] = [text.slice(0, index), text.slice(index + joint.length)]
    const [start, end] = [from, to].map((part) => nearestTime(part))
    const isEnd = end && !end.left && (isHour(end.time) || end.time.said.fromNow)
    const clock = start?.time.said.clock ?? (start && start.time.said.part !== undefined)
    if (!isEnd || !clock) continue
    // "2–4pm" begins in the afternoon, and "11–1pm" doesn't.
    const [half = ''] = /(?<=\d\s?)[ap]\.?m\.?/i.exec(to) ?? []
    const isBare = clock !== true && !clock.isExact && clock.h % 12 < (end.time.said.clock?.h ?? 0) % 12
    return [isBare && half ? `${from}${half}` : from, to]
  }
  return [value, '']
}

/** "2026-12-29 09:00", and neither a day nor a moment for the whole world. */
export const showsClock = (time: string): boolean => time.length > 10 && !/(?:Z|[+-]\d\d:?\d\d)$/.test(time.slice(10))

/** What one clock shows when another shows this. A day alone is the same everywhere. */
export function onClock(time: string, from: string, to: string): string {
  const wall = from !== to && showsClock(time) ? wallTimeOf(time) : null
  return wall ? clockText(instantIn(wall, from), to) : time
}

/** Of "every Tuesday at 6". */
export function firstOf(value: unknown, zone: string = userZone()): string {
  const time = wholeTime(textOf(value))
  const args = time && ruleArgumentsOf(time, Date.now(), zone)
  const next = args && nextFire(ruleFromArgs(args), Date.now(), zone)
  return next ? clockText(next, zone) : ''
}

/** Whether an order wants it again and again. */
export const isRepeated = (order: string): boolean => timesIn(order).some(({ said }) => said.every !== undefined)

/** Until midnight it is today; "Friday" means the next one as soon as that of today has begun. */
const hourOfDay = ({ weekdays }: SpokenTime['said']) => ({
  ...(weekdays ? { h: 9, mi: 0 } : { h: 23, mi: 59 }),
  isExact: true,
})

/** The days that an order itself names: "the standup on Wednesday", and not "to Wednesday", which is the new one. */
export function daysSaid(said: string): string[] {
  return timesIn(said)
    .filter((time) => !isHour(time) && !leadsToNew.test(said.slice(0, time.start)))
    .map((time) => asCalendarsTake(said.slice(time.start, time.end)).slice(0, 10))
}

const leadsToNew = /(?<!\p{L})(?:to|onto|auf|al?|au|à|para|pour|per)\s+(?:the |den |el |le |il )?$/iu

/** French writes three o'clock as "3h", and three hours as well. */
const hourAlone = /^(\d{1,2})\s?h$/i

/** "3pm" of that day. Of two hours that may be meant it is the one at which people are up, and "make it 7", of a party at 18:00, stays in the evening. */
function hourOn(day: string, time: SpokenTime, zone: string, isBare: boolean): string {
  const wall = wallTimeOf(day.slice(0, 10))
  const from = isBare && Number(day.slice(11, 13)) >= evening ? { h: 11, mi: 59 } : { h: 6, mi: 0 }
  const at = wall && ruleArgumentsOf(time, instantIn({ ...wall, ...from }, zone), zone)?.at
  return `${day.slice(0, 10)} ${textOf([at].flat()[0]).slice(11, 16)}`
}

const evening = 17

const later = (start: string, minutes: number, zone: string) =>
  clockText(instantIn(wallTimeOf(start)!, zone) + minutes * 60_000, zone)

/**
 * A new time for something that has one: an hour alone keeps its day, and another day its hour. A model that hasn't been
 * told the day writes that of today, so the day counts only where the order or the calendar speaks of one.
 */
export function newTime(value: unknown, now: string, said: string, zone: string = userZone()): string {
  const text = textOf(value).trim().replace(hourAlone, '$1:00')
  if (!text) return ''
  const shift = now.length > 10 ? shiftOf(text) : null
  if (shift) return later(now, shift, zone)
  const { time, left } = nearestTime(text) ?? {}
  if (time && !left && isHour(time)) return hourOn(now, time, zone, /^\d{1,2}$/.test(textOf(value).trim()))
  // "Wednesday, same time" is Wednesday.
  const typed = asCalendarsTake(textOf(value).replace(sameTime, ' '), zone)
  if (typed.length === 10 && now.length > 10) return typed + now.slice(10)
  const today = partsIn(Date.now(), zone)
  const isGuess = typed < dayText(addDays(today, 2))
  const isUnsaid = said !== '' && timesIn(said).every(isHour)
  return typed.length > 10 && isGuess && isUnsaid ? now.slice(0, 10) + typed.slice(10) : typed
}

const sameTime = saying('sameTime', 'giu')

/** An end that lies before the beginning is that of the next day, and "an hour" is how long it takes. */
export function endAfter(start: string, value: unknown, zone: string = userZone()): string {
  const text = textOf(value).trim()
  const [, hour = ''] = hourAlone.exec(text) ?? []
  const isLater = Number(hour) > Number(start.slice(11, 13))
  const minutes = start.length > 10 && !isLater && wholeTime(text)?.said.fromNow
  if (minutes) return later(start, minutes, zone)
  const end = newTime(value, start, '', zone)
  // The day alone, which the beginning has named already.
  if (start.length > 10 && end === start) return ''
  const day = dayOf(start.slice(0, 10))
  const isBefore = end.length > 10 && start.length > 10 && end <= start && end.slice(0, 10) === start.slice(0, 10)
  return isBefore && day ? dayText(addDays(day, 1)) + end.slice(10) : end
}
