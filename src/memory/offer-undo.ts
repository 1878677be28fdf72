import { save } from '#core/storage'
import { offerUndo } from '#kit/undo'
import { memorySays } from '#memory/says'

const most = 2

/** Says what is no longer remembered, with the way back beside it: a model has decided, and models err. */
export function offerBack(forgotten: readonly string[], ways: readonly (() => void)[], said: string): void {
  const more = forgotten.length > most ? `; … (${forgotten.length})` : ''
  const what = `${forgotten.slice(0, most).join('; ')}${more}`
  const goBack = () => {
    for (const way of ways.toReversed()) way()
    save()
  }
  const words = memorySays(said)
  offerUndo(words('forgotten', { what }), goBack, {
    back: words('remembered', { what, clause: '', isOwn: false }),
    deletes: true,
    said,
  })
}
