import type { Write } from '#connectors/changes/row'
import { userZone } from '#core/zone'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { clockText } from '#rules/time/calendar'

/** By the name of an input: where a thing tells it when it is read again. */
export type Told = Readonly<Record<string, string>>

/** Services write marks, blanks and lines in their own way. */
const signs = (value: unknown): string => textOf(value).replace(/[\s\p{P}\p{S}]+/gu, '')
const fold = (value: unknown): string => (signs(value) || textOf(value).trim()).toLowerCase()

/** Whether all that was sent reads back as it was sent. */
export function isAsSent(there: unknown, { values }: Write, told: Told): boolean {
  const record = thingOf(there)
  return Object.entries(told).every(([input, field]) => {
    const [sent, now] = [textOf(values[input]), textOf(record[field])]
    if (sent === '' || isSame(fold(sent), fold(now))) return true
    if (isDate(sent)) return isThen(sent, now)
    // "Every Friday at 9" stands behind the next day, in the words of the service.
    if (field === 'due') return /^\S+ \(/.test(now) && now !== values.dueNow
    return /^\d+$/.test(now) && Number.parseFloat(sent) === Number(now)
  })
}

/** A page is told as its text, with its title first. */
const thingOf = (there: unknown): Record<string, unknown> =>
  typeof there === 'string' ? { title: there.split('\n', 1)[0], text: there } : recordOf(there)

/** Some cut what is too long for them. */
const isSame = (sent: string, now: string): boolean => sent === now || (now.length > 100 && sent.startsWith(now))

const isDate = (text: string): boolean => /^\d{4}-\d\d-\d\d(?:$|[T ]\d\d:\d\d)/.test(text)

/** To the minute, where an hour was sent. */
function isThen(sent: string, now: string): boolean {
  const here = /^\S+T\S+Z$/.test(now) ? clockText(Date.parse(now), userZone()) : now.replace('T', ' ')
  return here.startsWith(sent.replace('T', ' ').slice(0, 16))
}

/** A task that comes again and again is never done: it is due on another day. */
export function isTickedOff(there: unknown, { before }: Write): boolean {
  const { completed, due } = recordOf(there)
  return there === null || completed === true || (textOf(before) !== '' && textOf(due) !== before)
}

/** Null where the service tells only a part of what stands there. */
export function isWrittenThere(there: unknown, { values }: Write): boolean | null {
  const text = typeof there === 'string' ? there : JSON.stringify(there)
  const mine = fold(values.text)
  if (fold(text.replaceAll('\\n', '\n').replaceAll('\\"', '"')).includes(mine)) return true
  return text.length > manyComments || text.includes('(The page goes on.)') ? null : false
}
const manyComments = 5000
