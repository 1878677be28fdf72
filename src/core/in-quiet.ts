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
 * once the user pauses for longer than before, for as long as it is wanted. Between messages that follow each other a slow
 * model would only begin anew each time. `what` tells the user of it, as in "Naming a chat".
 */
export async function inQuiet<Result>(
  what: string,
  ask: (stop: AbortSignal) => Promise<Result>,
  isWanted: () => boolean = () => true,
): Promise<Result | null> {
  const stopped = new AbortController()
  let pause = 0
  while (isWanted()) {
    await untilQuietFor(pause)
    const done = await next(async () => {
      const turn = await untilQuiet()
      if (!isWanted()) return null
      const stop = AbortSignal.any([turn, stopped.signal])
      ofQuietWork.add(stop)
      const since = Date.now()
      current = { what, since, stop: () => stopped.abort() }
      stop.addEventListener('abort', () => (pause = 2 * (pause + Date.now() - since)))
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

/** Settles when no turn has been running for so long. */
async function untilQuietFor(ms: number): Promise<void> {
  for (let isLeft = ms > 0; isLeft; ) {
    const turn = await untilQuiet()
    isLeft = await new Promise<boolean>((settle) => {
      const timer = setTimeout(() => settle(false), ms)
      turn.addEventListener('abort', () => settle(true))
      turn.addEventListener('abort', () => clearTimeout(timer))
    })
  }
}
