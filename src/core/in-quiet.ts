import { untilQuiet } from '#core/running'
import { inLine } from '#rules/in-line'

const next = inLine()

/** A question that is being asked just now, for those who wonder what keeps their model busy. */
export interface QuietWork {
  what: string
  since: number
  /** It isn't asked again either. */
  stop(): void
}

let current: QuietWork | null = null

const ofQuietWork = new WeakSet<AbortSignal>()

/** Whether nobody waits for what this signal ends. Other devices may share the model, and their questions go first. */
export const isQuietWork = (stop: AbortSignal | undefined): boolean => stop !== undefined && ofQuietWork.has(stop)

export function quietWork(): QuietWork | null {
  return current
}

/**
 * For questions to a model that nobody waits for. On the user's own machine one model serves everything, so they come
 * one after another, while no turn is running, and make room for the next turn: what that has ended is asked again
 * after it, for as long as it is wanted. `what` tells the user of it, as in "Naming a chat".
 */
export async function inQuiet<Result>(
  what: string,
  ask: (stop: AbortSignal) => Promise<Result>,
  isWanted: () => boolean = () => true,
): Promise<Result | null> {
  const stopped = new AbortController()
  while (isWanted()) {
    const done = await next(async () => {
      const turn = await untilQuiet()
      if (!isWanted()) return null
      const stop = AbortSignal.any([turn, stopped.signal])
      ofQuietWork.add(stop)
      current = { what, since: Date.now(), stop: () => stopped.abort() }
      try {
        return { result: await ask(stop), isCut: stop.aborted }
      } finally {
        current = null
      }
    })
    // Whoever asked has other ways to an answer, and is to take none of them.
    stopped.signal.throwIfAborted()
    if (done && !done.isCut) return done.result
  }
  return null
}
