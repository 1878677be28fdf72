/**
 * The one place that swallows a failure: the work is worth trying, and the app goes on without it.
 * It logs what was tried; in tests such a failure fails the test.
 */
export function guard<T>(tried: string, work: () => Promise<T>, otherwise: T): Promise<T>
export function guard<T>(tried: string, work: () => T, otherwise: T): T
export function guard<T>(tried: string, work: () => T | Promise<T>, otherwise: T): T | Promise<T> {
  const fail = (error: unknown): T => {
    if (!isStop(error)) failureLog.report(tried, error)
    return otherwise
  }
  try {
    const result = work()
    return result instanceof Promise ? result.catch(fail) : result
  } catch (error) {
    return fail(error)
  }
}

/** The user's Stop ends work; it is no failure. */
export function isStop(error: unknown): boolean {
  // A browser's own errors are no `Error` of another frame.
  return (error as Error | null | undefined)?.name === 'AbortError'
}

export const failureLog: { report(tried: string, error: unknown): void } = {
  report(tried, error) {
    console.warn(`[Vexora] ${tried} failed:`, error)
  },
}
