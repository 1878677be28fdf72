/** Callers know this failure by its words. */
export const TIMED_OUT = 'timeout'

/**
 * Settles as the promise does, or fails when the time has passed. A given controller is aborted at that moment
 * also when the answer's head has come: the time bounds the whole exchange, its body included.
 */
export function withTimeout<T>(promise: Promise<T>, ms: number, controller?: AbortController | null): Promise<T> {
  return new Promise((resolve, reject) => {
    setTimeout(() => {
      controller?.abort()
      reject(new Error(TIMED_OUT))
    }, ms)
    promise.then(resolve, reject)
  })
}

/** One request's own abort, linked to the caller's, that can tell running out of time from being stopped. */
export interface Deadline {
  signal: AbortSignal
  timedOut(): boolean
  /** The answer has begun, so the clock stops; the caller's abort still reaches the body. */
  met(): void
}

export function deadline(ms: number, caller?: AbortSignal | null): Deadline {
  const controller = new AbortController()
  let late = false
  const timer = setTimeout(() => {
    late = true
    controller.abort()
  }, ms)
  const met = () => clearTimeout(timer)
  const stop = () => {
    met()
    controller.abort(caller?.reason)
  }
  if (caller?.aborted) stop()
  else caller?.addEventListener('abort', stop, { once: true, signal: controller.signal })
  return { signal: controller.signal, timedOut: () => late, met }
}
