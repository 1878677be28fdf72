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
