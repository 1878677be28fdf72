import type { Read, Write } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { serviceCalled } from '#connectors/changes/service-meant'
import { type Thing, thingsNamed, whichOne } from '#connectors/changes/thing-meant'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { said } from '#wishes/said'

/** "Family", "Familie" and "Familienkalender" are one. */
const sameBeginning = 5

function alike(all: readonly Thing[], wanted: string): Thing[] {
  const exact = thingsNamed(all, wanted)
  if (exact.length > 0) return exact
  const words = wanted.toLowerCase().match(/\p{Script=Han}+|[\p{L}\p{N}]{3,}/gu) ?? []
  const isMeant = (name: string) =>
    words.some((word) => name.startsWith(word.slice(0, sameBeginning)) || (name.length > 2 && word.includes(name)))
  return all.filter(({ name }) => (name.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).some(isMeant))
}

/** Those of an account that a name may mean, beside the user's own. */
export async function calendarsCalled(read: Read, wanted: string): Promise<Thing[]> {
  if (!wanted || wanted === 'primary') return []
  const { result } = await read('listCalendars')
  return alike(calendarsIn(result), wanted)
}

const calendarsIn = (result: unknown): Thing[] =>
  listOf(recordOf(result).items)
    .map(recordOf)
    .map(({ id, summary }) => ({ id: textOf(id), name: textOf(summary) }))

/** "My calendar", "primary" and "Google Calendar" name none of several, and the user's own is meant. */
const isOwn = (wanted: string, order: string) =>
  said(wanted).known === 1 || serviceCalled(wanted) !== wanted || !order.toLowerCase().includes(wanted.toLowerCase())

/**
 * The calendar that an order names, beside the user's own one: where a family looks, nobody finds what was put elsewhere.
 * A text asks which one is meant.
 */
export async function calendarNamed({ values, said, words, read }: Write): Promise<Thing | string | undefined> {
  const wanted = textOf(values.calendarId ?? values.calendar).trim()
  if (!wanted || wanted === 'primary') return undefined
  const { ok, result, error, detail } = await read('listCalendars')
  if (!ok) return failureIn(words, error, detail)
  const all = listOf(recordOf(result).items).map(recordOf)
  const things = calendarsIn(result)
  const [calendar, ...others] = alike(things, wanted)
  if (others.length > 0) return whichOne(words, 'calendar', wanted, [calendar!, ...others])
  const own = all.find(({ primary, isDefaultCalendar }) => primary || isDefaultCalendar)
  if (calendar) return calendar.id === own?.id ? undefined : calendar
  if (isOwn(wanted, said)) return undefined
  return things.length > 1
    ? whichOne(words, 'calendar', wanted, things)
    : words('write.none', { what: 'calendar', name: wanted })
}
