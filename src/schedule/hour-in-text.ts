import { timesIn } from '#rules/asks/reminder-asks'
import { contentWords104 } from '#rules/language/titles'
import { twoDigits } from '#rules/time/calendar'
import { says } from '#wishes/said'

interface Hour {
  h: number
  mi: number
}

const halfDay = 720
const minutesOf = ({ h, mi }: Hour) => h * 60 + mi
const isSameOnDial = (one: number, other: number) => (one - other) % halfDay === 0

/**
 * "Dentist at 9:15, leave now", once "the dentist has moved to 10:15": the hour of the appointment goes along with its reminder. "The shop opens
 * at 9" stays so, though whoever reads it wants to be reminded at 10.
 */
export function withHourMoved(text: string, old: Hour, now: Hour, message: string): string {
  const [own, ...others] = timesIn(text).filter(({ said }) => said.clock)
  if (!own || others.length > 0) return text
  const before = minutesOf(own.said.clock!)
  const then = (before + minutesOf(now) - minutesOf(old) + 2 * halfDay) % (2 * halfDay)
  const heard = clocksAt(message, then)[0]?.[0]
  const span = text.slice(own.start, own.end)
  // "Dentist 12 June at 10": the day stays.
  const [there, ...more] = clocksAt(span, before)
  if (!heard || !there || more.length > 0 || (isSameOnDial(before, minutesOf(old)) && !speaksOfThing(message, text)))
    return text
  const isSameHalf = Math.floor(before / halfDay) === Math.floor(then / halfDay)
  const half = isSameHalf && !halves.test(heard) ? (halves.exec(there[0])?.[0] ?? '') : ''
  const start = own.start + there.index
  return text.slice(0, start) + heard + half + text.slice(start + there[0].length)
}

const halves = /\s?[ap]\.?m\b\.?/i

/** As somebody has written it. */
function clocksAt(text: string, time: number): RegExpExecArray[] {
  const [hour, minutes] = [Math.floor(time / 60), time % 60]
  const hours = [hour, hour % 12 || 12].join('|')
  const end = minutes > 0 ? `[:.h]${twoDigits(minutes)}` : '(?:[:.h]00)?'
  const written = new RegExp(`(?<![\\d:.,])0?(?:${hours})${end}(?:\\s?[ap]\\.?m\\b)?(?!\\d|[:.,]\\d)`, 'gi')
  return [...text.matchAll(written)]
}

/** "The dentist has moved", and not "the dentist reminder" */
function speaksOfThing(message: string, text: string): boolean {
  const words = contentWords104(text)
  return !says(message, 'remind', 'alarm', 'planned') && [...contentWords104(message)].some((word) => words.has(word))
}
