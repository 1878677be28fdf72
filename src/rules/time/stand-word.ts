import type { SayTime } from '#rules/says'

/** Our own words for how a thing stands, as they are kept. */
const stands = {
  Status: 'stand.status',
  Gate: 'stand.gate',
  'Arrival gate': 'stand.arrivalGate',
  Cancelled: 'stand.cancelled',
  Diverted: 'stand.diverted',
  Delay: 'stand.delay',
  Connection: 'stand.connection',
  none: 'stand.none',
  yes: 'stand.yes',
  'in time': 'stand.inTime',
  'looks missed': 'stand.looksMissed',
} as const
const isOwn = (text: string): text is keyof typeof stands => Object.hasOwn(stands, text)

/** What a service has said stays as it is. */
export function standWord(text: string, say: SayTime): string {
  const [, count, time] = /^(\d+) minutes(?:, (\d\d:\d\d.*))?$/.exec(text) ?? []
  if (count) return time ? say('news.minutesLate', { count, time }) : say('news.minutes', { count })
  return isOwn(text) ? say(stands[text]) : text
}
