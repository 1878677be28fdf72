/**
 * For work that must never run twice at once, such as asking for what is due. A call during a run asks for one more run
 * after it, with what was given last, and settles with that one.
 */
export function neverTwice<Given extends unknown[]>(
  work: (...given: Given) => Promise<unknown>,
): (...given: Given) => Promise<void> {
  let running: Promise<void> | null = null
  let next: { given: Given; done: Promise<void> } | null = null
  const run = async (given: Given) => {
    try {
      await work(...given)
    } finally {
      running = null
    }
  }
  return (...given) => {
    if (!running) {
      running = run(given)
      return running
    }
    if (next) {
      next.given = given
      return next.done
    }
    const wanted = { given, done: Promise.resolve() }
    const begin = () => {
      next = null
      running = run(wanted.given)
      return running
    }
    wanted.done = running.then(begin, begin)
    next = wanted
    return wanted.done
  }
}
