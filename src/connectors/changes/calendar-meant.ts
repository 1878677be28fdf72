import type { Read, Write } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { serviceCalled } from '#connectors/changes/service-meant'
import { ownMeant, type Shared } from '#connectors/changes/shared-thing-meant'
import { thingsNamed, whichOne } from '#connectors/changes/thing-meant'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { is, said } from '#wishes/said'

/** "Family", "Familie" and "Familienkalender" are one. */
const sameBeginning = 5

function alike(all: readonly Shared[], wanted: string): Shared[] {
  const exact = thingsNamed(all, wanted)
  if (exact.length > 0) return exact
  const words = wanted.toLowerCase().match(/\p{Script=Han}+|[\p{L}\p{N}]{3,}/gu) ?? []
  const isMeant = (name: string) =>
    words.some((word) => name.startsWith(word.slice(0, sameBeginning)) || (name.length > 2 && word.includes(name)))
  return all.filter(({ name }) => (name.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).some(isMeant))
}

/** Those of an account that a name may mean, beside the user's own. */
export async function calendarsCalled(read: Read, wanted: string): Promise<Shared[]> {
  if (!wanted || wanted === 'primary') return []
  const { result } = await read('listCalendars')
  return alike(calendarsIn(result), wanted)
}

const calendarsIn = (result: unknown): Shared[] =>
  listOf(recordOf(result).items)
    .map(recordOf)
    .map(({ id, summary, owner }) => ({ id: textOf(id), name: textOf(summary), owner: textOf(owner) }))

/** Whoever shares a calendar may call it "My calendar" as well. */
const saysMine = (wanted: string) =>
  said(wanted).pieces.every((piece) => is(piece, 'own', 'little', 'calendar', 'accounts'))

/** "My calendar", "primary" and "Google Calendar" name none of several, and the user's own is meant. */
const isOwn = (wanted: string, order: string) =>
  said(wanted).known === 1 || serviceCalled(wanted) !== wanted || !order.toLowerCase().includes(wanted.toLowerCase())

/**
 * The calendar that an order names, beside the user's own one: where a family looks, nobody finds what was put elsewhere.
 * A text asks which one is meant, and null says that the user has gone on instead.
 */
export async function calendarNamed(write: Write): Promise<Shared | string | null | undefined> {
  const { values, said, words, read } = write
  const wanted = textOf(values.calendarId ?? values.calendar).trim()
  if (!wanted || wanted === 'primary') return undefined
  const { ok, result, error, detail } = await read('listCalendars')
  if (!ok) return failureIn(words, error, detail)
  const all = listOf(recordOf(result).items).map(recordOf)
  const things = calendarsIn(result)
  const ofUser = things.filter(({ owner }) => !owner)
  const like = [...new Set([...alike(ofUser, wanted), ...alike(things, wanted)])]
  if (saysMine(wanted) && like.every(({ owner }) => owner)) return undefined
  const meant = await ownMeant(write, wanted, like)
  if (meant === null || typeof meant === 'string') return meant
  const [calendar, ...others] = meant
  if (others.length > 0) return whichOne(words, 'calendar', wanted, meant)
  const own = all.find(({ primary, isDefaultCalendar }) => primary || isDefaultCalendar)
  if (calendar) return calendar.id === own?.id ? undefined : calendar
  if (isOwn(wanted, said)) return undefined
  return things.length > 1
    ? whichOne(words, 'calendar', wanted, things)
    : words('write.none', { what: 'calendar', name: wanted })
}
