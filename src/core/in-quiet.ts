import { untilQuiet } from '#core/running'
import { inLine } from '#rules/in-line'

const next = inLine()

/**
 * For questions to a model that nobody waits for. On the user's own machine one model serves everything, so they come
 * one after another, while no turn is running, and make room for the next turn: what that has ended is asked again
 * after it, for as long as it is wanted.
 */
export async function inQuiet<Result>(
  ask: (stop: AbortSignal) => Promise<Result>,
  isWanted: () => boolean = () => true,
): Promise<Result | null> {
  while (isWanted()) {
    const done = await next(async () => {
      const stop = await untilQuiet()
      return isWanted() ? { result: await ask(stop), isCut: stop.aborted } : null
    })
    if (done && !done.isCut) return done.result
  }
  return null
}
