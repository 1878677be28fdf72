import { change } from '#memory/change-with-undo'
import { memorySays } from '#memory/says'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { dueIn } from '#understand/branches/due'
import { offer } from '#understand/branches/which-record'
import { askFor } from '#understand/lacks'
import type { Order } from '#wishes/wish'

/** Goals and tasks have a title, a state and a day: both are made in this way. */
interface NewRecord<T> {
  kind: 'goal' | 'task'
  title: string
  /** One that is there already in other words. */
  similar: T | undefined
  /** Makes a second one all the same. */
  again: Order
  existing(found: T): Order
  /** The day that a model has read. */
  due: string | undefined
  make(due: string): T | null
  told(made: T): string
}

export async function createRecord<T extends { title: string; status: string; type?: string }>(
  asked: Asked,
  names: Parameters<typeof change>[0],
  { kind, title, similar, again, existing, due: proposed, make, told }: NewRecord<T>,
): Promise<Dispatch> {
  const { chat, text, said } = asked
  const says = memorySays(said)
  if (!title)
    return askFor(asked, says('whatName', { kind, title }), kind === 'task' ? 'tracked104.item' : 'goal104.goal')
  if (similar) {
    const { title: name, status, type } = similar
    return offer(chat, says('similar', { kind, title: name, status, type }), [
      { label: says('anyway', { kind }), text: says('another', { kind, title }), order: again, isYes: true },
      { label: says('useIt'), text: says('existing', { kind, title: name }), order: existing(similar) },
    ])
  }
  const due = await dueIn(chat, text, title, proposed, kind)
  const made: { record: T | null } = { record: null }
  const isKept = change(
    names,
    () => (made.record ? says('saved', { kind, title: made.record.title }) : ''),
    () => {
      made.record = make(due)
    },
    undefined,
    said,
  )
  return say(chat, made.record && isKept ? told(made.record) : says('notSaved', { kind }))
}
