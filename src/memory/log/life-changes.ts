import { repaint } from '#core/shows'
import { notify20 } from '#kit/notices'
import { offerUndo } from '#kit/undo'
import {
  type Candidate,
  correctEntry,
  type LifeEntry,
  lifeLog98Add,
  lifeLog98List,
  lifeLog98Remove,
  putBack,
} from '#memory/log/life-log'
import { entryText } from '#memory/log/life-sums'
import { memorySays } from '#memory/says'

/** Changes of the life log, by hand or in a chat: each is shown at once and can be taken back. */

/** All of them or none. `said` is the message that ordered it, here and below. */
export function logEntries(given: readonly Candidate[], said = ''): { entries: LifeEntry[]; error: string } {
  const entries: LifeEntry[] = []
  const takeBack = () => {
    for (const { id } of entries) lifeLog98Remove(id)
    repaint()
  }
  for (const candidate of given) {
    const { entry, error } = lifeLog98Add(candidate)
    if (!entry) {
      takeBack()
      return { entries: [], error }
    }
    entries.push(entry)
  }
  repaint()
  const logged = entries.map((entry) => entryText(entry, said)).join(', ')
  offerUndo(memorySays(said)('saved', { kind: 'entry', title: logged }), takeBack, { said, isNoted: true })
  return { entries, error: '' }
}

/** Why it could not be corrected; empty when it was. */
export function correctLogged(before: LifeEntry, given: Candidate, said = ''): string {
  const { entry, error } = correctEntry(before, given)
  if (!entry) return error
  repaint()
  const now = entryText(entry, said)
  const goBack = () => {
    putBack(before)
    repaint()
  }
  offerUndo(memorySays(said)('entryChanged', { title: now }), goBack, { said, isNoted: true })
  return ''
}

/** With one way back for all of them. */
export function deleteLogged(ids: readonly string[], said = ''): void {
  const gone = lifeLog98List().filter(({ id }) => ids.includes(id) && lifeLog98Remove(id))
  if (gone.length === 0) return void notify20('action', 'That entry is already gone.')
  repaint()
  const goBack = () => {
    for (const entry of gone) putBack(entry)
    repaint()
  }
  const title = gone.map((entry) => entryText(entry, said)).join(', ')
  offerUndo(memorySays(said)('deleted', { kind: 'entry', title }), goBack, { said, isNoted: true, deletes: true })
}

/** As it would come from a form, to change a part of it. */
export function candidateOf(entry: LifeEntry): Candidate {
  return entry.kind === 'budget' ? { ...entry } : { ...entry, unit: entry.unit ?? '' }
}
