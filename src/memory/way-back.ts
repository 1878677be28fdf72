import { save } from '#core/storage'
import { offerUndo } from '#kit/undo'

const most = 2

/** Says what is no longer remembered, with the way back beside it: a model has decided, and models err. */
export function offerBack(forgotten: readonly string[], ways: readonly (() => void)[]): void {
  const more = forgotten.length > most ? ` and ${forgotten.length - most} more` : ''
  const what = `${forgotten.slice(0, most).join('; ')}${more}`
  const goBack = () => {
    for (const way of ways.toReversed()) way()
    save()
  }
  offerUndo(`No longer remembered: ${what}`, goBack, undefined, `Remembered again: ${what}`)
}
