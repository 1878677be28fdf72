import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { Refused } from './service'

/** One of the calendars or lists of an account. The first thing that people have there is their own. */
export interface Holder {
  id: string
  name: string
  isOwn: boolean
  /** Whoever has shared it, and reads what is put there. */
  owner?: string
}

interface Held {
  items?: unknown
  incomplete_results?: unknown
}

/** Microsoft takes no more requests for one mailbox at once. */
const mostAtOnce = 4

/**
 * What all of them hold, in the order of time. Each thing tells within which one it lies, unless that is the user's own.
 * One that can't be read hides nothing of the others, and is named: nobody should take its silence for a free day.
 */
export async function itemsWithin(holders: readonly Holder[], read: (id: string) => Promise<Held>, most = 2000) {
  const answers: { holder: Holder; held?: Held; trouble?: unknown }[] = []
  for (let done = 0; done < holders.length; done += mostAtOnce) {
    const some = holders.slice(done, done + mostAtOnce).map((holder) =>
      read(holder.id).then(
        (held) => ({ holder, held }),
        // Calendars of others stay on the list when they are gone.
        (trouble: unknown) => (isAbsent(trouble) ? { holder, held: {} } : { holder, trouble }),
      ),
    )
    answers.push(...(await Promise.all(some)))
  }
  const missed = answers.filter(({ held }) => !held)
  const isFault = ({ trouble }: { trouble?: unknown }) =>
    !(trouble instanceof Refused) || trouble.code === 'token_invalid'
  const fault = missed.find(isFault) ?? (missed.length === answers.length ? missed[0] : undefined)
  if (fault) throw fault.trouble
  const all = answers.flatMap(({ holder, held }) => listOf(held?.items).map((item) => inside(holder, recordOf(item))))
  const items = [...new Map(all.reverse().map((item) => [sameIn(item), item])).values()]
    .reverse()
    .sort((one, other) => startOf(one).localeCompare(startOf(other)))
  const isCut = items.length > most || answers.some(({ held }) => held?.incomplete_results === true)
  return {
    items: items.slice(0, most),
    ...(isCut && { incomplete_results: true }),
    ...(missed.length > 0 && { unread: missed.map(({ holder }) => holder.name) }),
  }
}

const isAbsent = (trouble: unknown) => trouble instanceof Refused && trouble.code === 'not_found'

const inside = ({ id, name, isOwn, owner }: Holder, item: Record<string, unknown>): Record<string, unknown> => ({
  ...item,
  within: isOwn ? { id } : { id, name, ...(owner && { owner }) },
})

/** Whoever is invited from one of their calendars to another has an event in both. */
const sameIn = ({ iCalUID, iCalUId = iCalUID, id, ...item }: Record<string, unknown>) =>
  `${textOf(iCalUId || id)} ${startOf(item)}`

/** All are told by the same clock. */
function startOf({ start }: Record<string, unknown>): string {
  const { dateTime, date } = recordOf(start)
  return textOf(dateTime ?? date).slice(0, 16)
}
