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

/** The caller's signal together with a clock of its own, so that running out of time and being stopped differ. */
export interface Deadline {
  signal: AbortSignal
  timedOut(): boolean
  /** What was waited for has come, so the clock stops; the caller's abort still reaches the body. */
  met(): void
}

export function deadline(ms: number, caller?: AbortSignal | null): Deadline {
  const clock = new AbortController()
  const signal = caller ? AbortSignal.any([caller, clock.signal]) : clock.signal
  let late = false
  const timer = setTimeout(() => {
    late = !signal.aborted
    clock.abort()
  }, ms)
  return { signal, timedOut: () => late, met: () => clearTimeout(timer) }
}

/** Settles as the promise does, or fails as soon as the signal is aborted, also when the work itself goes on. */
export function untilStopped<T>(promise: Promise<T>, signal?: AbortSignal | null): Promise<T> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal?.reason)
    const done = () => signal?.removeEventListener('abort', stop)
    void promise.then(resolve, reject).then(done)
    if (signal?.aborted) stop()
    else signal?.addEventListener('abort', stop, { once: true })
  })
}

export function pause(ms: number, signal?: AbortSignal | null): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const rest = new Promise<void>((wake) => {
    timer = setTimeout(wake, ms)
  })
  return untilStopped(rest, signal).finally(() => clearTimeout(timer))
}
