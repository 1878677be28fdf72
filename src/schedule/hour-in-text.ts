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
  const heard = hourIn(message, then)
  if (!heard || (isSameOnDial(before, minutesOf(old)) && !speaksOfThing(message, text))) return text
  const isSameHalf = Math.floor(before / halfDay) === Math.floor(then / halfDay)
  const said = text
    .slice(own.start, own.end)
    .replace(written, (_, half = '') => heard + (isSameHalf && !halves.test(heard) ? half : ''))
  return text.slice(0, own.start) + said + text.slice(own.end)
}

const written = /\d{1,2}(?:[:.h]\d\d)?(\s?[ap]\.?m\b\.?)?/i
const halves = /[ap]\.?m/i

/** As the user has written it. */
function hourIn(message: string, time: number): string {
  const [hour, minutes] = [Math.floor(time / 60), time % 60]
  const hours = [hour, hour % 12 || 12].join('|')
  const end = minutes > 0 ? `[:.h]${twoDigits(minutes)}` : '(?:[:.h]00)?'
  const found = new RegExp(`(?<![\\d:.,])0?(?:${hours})${end}(?:\\s?[ap]\\.?m\\b)?(?!\\d|[:.,]\\d)`, 'i').exec(message)
  return found?.[0] ?? ''
}

/** "The dentist has moved", and not "the dentist reminder" */
function speaksOfThing(message: string, text: string): boolean {
  const words = contentWords104(text)
  return !says(message, 'remind', 'alarm', 'planned') && [...contentWords104(message)].some((word) => words.has(word))
}
