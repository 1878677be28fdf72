import { setTimeout as pause } from 'node:timers/promises'

/**
 * A slow model serves one request at a time. What nobody waits for stands back for what people ask: it begins in a quiet
 * moment, and when a question comes meanwhile it is broken off, and begins anew once that is answered.
 */
export interface Line {
  /** Somebody asks and waits. What it gives is to be called at the end; whoever hangs up has left as well. */
  enter(signal?: AbortSignal): () => void
  /** `restMs` is how long it has to have been quiet. */
  standBack<Found>(work: (signal: AbortSignal) => Promise<Found>, signal: AbortSignal, restMs?: number): Promise<Found>
}

/** A message takes several calls, one after another. */
const usualQuiet = 4000
const longestRest = 30_000

export function openLine(quietMs: number = usualQuiet): Line {
  let waiting = 0
  // A machine at home may set its clock back by days: nothing is to wait for that.
  let lastLeft = Number.NEGATIVE_INFINITY
  const standing = new Set<AbortController>()

  async function quiet(signal: AbortSignal, restMs: number): Promise<void> {
    for (;;) {
      signal.throwIfAborted()
      const rest = lastLeft + restMs - performance.now()
      if (waiting === 0 && rest <= 0) return
      await pause(waiting > 0 ? restMs : rest, undefined, { signal, ref: false })
    }
  }

  return {
    enter(signal) {
      waiting += 1
      for (const work of standing) work.abort()
      let isIn = true
      const leave = () => {
        if (!isIn) return
        isIn = false
        waiting -= 1
        lastLeft = performance.now()
      }
      signal?.addEventListener('abort', leave, { once: true })
      return leave
    },
    async standBack(work, signal, restMs = quietMs) {
      // A task in the browser asks again and again, and each work that begins in between costs the model what it has in mind of it.
      for (let rest = restMs; ; rest = Math.min(2 * rest, longestRest)) {
        await quiet(signal, rest)
        const cut = new AbortController()
        standing.add(cut)
        try {
          return await work(AbortSignal.any([signal, cut.signal]))
        } catch (error) {
          if (signal.aborted || !cut.signal.aborted) throw error
        } finally {
          standing.delete(cut)
        }
      }
    },
  }
}
