import { copyOf } from '#core/copy-and-compare'
import { join } from '#core/join'
import { type State, state } from '#core/state'
import { save } from '#core/storage'
import { hearByHand } from '#core/whose-words'
import { notify20 } from '#kit/notices'
import { offerUndo } from '#kit/undo'

type Name = keyof State

/**
 * Changes what is saved, and gives the way back. Going back takes away this change alone: what was changed since, here or
 * in another tab, stays.
 */
export function revertible(names: readonly Name[], work: () => unknown): () => void {
  const copy = () => copyOf(Object.fromEntries(names.map((name) => [name, state[name]])))
  const before = copy()
  work()
  const after = copy()
  return () => {
    join(state, after, before)
    save()
  }
}

/**
 * For a change by hand or in a chat: it is stored, shown and told, with Undo. Words that depend on what came of it are
 * asked for afterwards; empty ones say that nothing has changed. `also` ends what goes with it, such as check-ins, and gives
 * the way back of that. `said` is what the user has said, if it was in a chat. False when it could not be stored.
 */
export function change(
  names: readonly Name[],
  words: string | (() => string),
  work: () => unknown,
  also?: () => Promise<(() => unknown) | null> | undefined,
  said = '',
): boolean {
  const goBack = revertible(names, work)
  const notice = typeof words === 'string' ? words : words()
  if (!notice) return true
  if (!said) hearByHand(names)
  const isKept = save()
  const ended = isKept ? also?.() : undefined
  const goBackWithIt = async () => {
    goBack()
    await (await ended)?.()
  }
  if (isKept) offerUndo(notice, also ? goBackWithIt : goBack, { said, ...(!also && { isNoted: true }) })
  else notify20('fail', 'Could not save this on this device.')
  return isKept
}
