import type { Chat } from '#core/records'
import { change } from '#memory/changes'
import { dayFor, type RecordReplies, recordRepliesTo } from '#memory/record-replies'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { dueIn } from '#understand/branches/due'
import { listing, offer, offerSecond } from '#understand/branches/records'
import type { Order } from '#wishes/wish'

/** Goals and tasks have a title, a state and a day: both are told and made in this way. */

export function listAll(
  chat: Chat,
  said: string,
  lines: readonly string[],
  { head, none, place }: { head: string; none: string; place: string },
): Promise<Dispatch> {
  if (lines.length === 0) return say(chat, none)
  return say(chat, listing(head, lines, recordRepliesTo(said)?.more ?? place))
}

/** English has its own sentence for each kind: there it's null. */
export function inOwnWords(
  said: string,
  title: string,
  stateIn: (own: RecordReplies) => string | false,
  day: string | null | undefined,
): string | null {
  const own = recordRepliesTo(said)
  if (!own) return null
  const more = [stateIn(own), day && own.until(dayFor(said, day))].filter(Boolean)
  return more.length > 0 ? `${title} (${more.join(', ')})` : title
}

interface NewRecord<T> {
  title: string
  /** What is asked where it has none. */
  whatName: string
  /** One that is there already in other words. */
  similar: T | undefined
  /** Makes a second one all the same. */
  again: Order
  existing(found: T): Order
  /** The same in English. */
  second(found: T): { line: string; again: { label: string; text: string }; existing: string }
  /** The day that a model has read. */
  due: string | undefined
  dueAsk: Parameters<typeof dueIn>[4]
  make(due: string): T | null
  notice: string
  failed: string
  told(made: T): string
}

export async function createRecord<T extends { title: string }>(
  asked: Asked,
  names: Parameters<typeof change>[0],
  wanted: NewRecord<T>,
): Promise<Dispatch> {
  const { chat, text, said } = asked
  const { title, similar } = wanted
  const own = recordRepliesTo(said)
  if (!title) return say(chat, own?.whatName ?? wanted.whatName)
  if (similar && own) return offerSecond(asked, similar.title, wanted.again, wanted.existing(similar))
  if (similar) {
    const { line, again, existing } = wanted.second(similar)
    return offer(chat, line, [again, { label: 'Use the existing one', text: existing }])
  }
  const due = await dueIn(chat, text, title, wanted.due, wanted.dueAsk)
  const made: { record: T | null } = { record: null }
  const isKept = change(
    names,
    () => (made.record ? (own?.saved(made.record.title) ?? wanted.notice) : ''),
    () => {
      made.record = wanted.make(due)
    },
    undefined,
    said,
  )
  return say(chat, made.record && isKept ? wanted.told(made.record) : (own?.notSaved ?? wanted.failed))
}
