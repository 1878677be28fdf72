import { state } from '#core/state'
import { findRecords } from '#memory/find-record'
import { isSecretNote, liveNotes } from '#memory/notes'
import { type Mark, type Piece, said } from '#wishes/said'
import type { Found, Order, Wish } from '#wishes/wish'

/** What can become of a record that is there. Some ways need a text: the new name, the new day, the next step. */
type Ways<Change> = Readonly<Record<string, (text: string | undefined) => Change>>

interface Kind {
  records(): readonly { id: string; title: string }[]
  ways: Ways<unknown>
  order(id: string, way: string, text?: string): Order
}

function kind<Change extends object>(
  records: Kind['records'],
  ways: Ways<Change>,
  order: (id: string, change: Change) => Order,
): Kind {
  return { records, ways, order: (id, way, text) => order(id, ways[way]!(text)) }
}

type Changed<Name extends 'goal104' | 'tracked104' | 'idea105' | 'note105'> = NonNullable<Order[Name]>

const kinds: readonly Kind[] = [
  kind<Changed<'goal104'>>(
    () => state.goals104.list,
    {
      rename: (title) => ({ action: 'rename', title }),
      describe: (description) => ({ action: 'update_description', description }),
      postpone: (timeframe) => ({ action: 'extend', timeframe }),
      step: (subgoal) => ({ action: 'add_subgoal', subgoal }),
      reopen: () => ({ action: 'reopen' }),
    },
    (goal, change) => ({ intent: 'goal_action', goal104: { goal, ...change } }),
  ),
  kind<Changed<'tracked104'>>(
    () => state.tracked104.list,
    {
      log: (entry) => ({ action: 'log', entry }),
      block: (entry) => ({ action: 'blocked', entry }),
      postpone: (due) => ({ action: 'reschedule', due }),
      reopen: () => ({ action: 'reopen' }),
    },
    (item, change) => ({ intent: 'tracked_action', tracked104: { item, ...change } }),
  ),
  kind<Changed<'note105'>>(
    // No model is shown one with a secret.
    () => liveNotes(state.notes74).filter((note) => !isSecretNote(note)),
    {
      rename: (text) => ({ action: 'rename', text }),
      move: (where) => ({ action: 'move', where }),
      copy: (where) => ({ action: 'copy', where }),
    },
    (note, change) => ({ intent: 'note_action', note105: { note, ...change } }),
  ),
  kind<Changed<'idea105'>>(
    () => state.ideas105.list,
    {
      build: () => ({ action: 'build' }),
      publish: () => ({ action: 'publish' }),
      unpublish: () => ({ action: 'unpublish' }),
      like: () => ({ action: 'feedback', feedback: 'like' }),
      dislike: () => ({ action: 'feedback', feedback: 'dislike' }),
    },
    (idea, change) => ({ intent: 'idea_action', idea105: { idea, ...change } }),
  ),
]

/** What a model orders for the one goal, task, note or idea of that name. Null where several may be meant, or none. */
function changeOf({ what = '', way = '', text }: Found): Order | null {
  const isIdle = ({ marks }: Piece) =>
    ['little', 'goal', 'task', 'notes', 'idea'].some((mark) => marks.has(mark as Mark))
  const name = said(what).pieces.flatMap((piece) => (isIdle(piece) ? [] : piece.text))
  const [only, ...others] = kinds.flatMap((kind) =>
    Object.hasOwn(kind.ways, way) ? findRecords(kind.records(), name.join(' ')).map(({ id }) => ({ kind, id })) : [],
  )
  return only && others.length === 0 ? only.kind.order(only.id, way, text || undefined) : null
}

const mostNamed = 12
const titles = () => kinds.flatMap((kind) => kind.records().map(({ title }) => title))

export const recordChange: Wish = {
  name: 'edit',
  told: {
    what: 'name of a goal, task, note or idea that is there',
    way: 'rename, describe, postpone, step, log, block, reopen, move, copy, build, publish, unpublish, like or dislike',
    text: 'its new name, day, step or place',
  },
  isThere: () => titles().length > 0,
  names: () => titles().slice(0, mostNamed),
  signs: ['rename goal', 'rename notes', 'rename idea', 'move goal', 'move task', 'move notes', 'publish idea'],
  isPossible: (found) => changeOf(found) !== null,
  offer: 'Change it',
  order: (found) => changeOf(found)!,
}
