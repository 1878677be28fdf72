export type Line = <Result>(work: () => Result | Promise<Result>) => Promise<Result>

/**
 * For work that must go one after another, such as questions to the user or changes of one record. The first begins at
 * once. What fails rejects for its own caller alone: the next in line begins all the same.
 */
export function inLine(): Line {
  let last: Promise<unknown> = Promise.resolve()
  let places = 0
  return (work) => {
    const begin = async () => {
      try {
        return await work()
      } finally {
        places -= 1
      }
    }
    places += 1
    const done = places > 1 ? last.then(begin) : begin()
    last = done.catch(() => undefined)
    return done
  }
}

/** A line for each name: work on one record never waits for another's. */
export function inLines(): <Result>(name: string, work: () => Result | Promise<Result>) => Promise<Result> {
  const lines = new Map<string, { next: Line; waiting: number }>()
  return async (name, work) => {
    const line = lines.get(name) ?? { next: inLine(), waiting: 0 }
    lines.set(name, line)
    line.waiting += 1
    try {
      return await line.next(work)
    } finally {
      line.waiting -= 1
      if (line.waiting === 0) lines.delete(name)
    }
  }
}

interface WriteChain {
  write<Result>(key: string, operation: () => Promise<Result>): Promise<Result>
}

/** The same for programs from outside, for which no name at all is one too. */
export function createWriteChain(): WriteChain {
  const next = inLines()
  return { write: (key, operation) => next(String(key ?? '') || 'default', operation) }
}
