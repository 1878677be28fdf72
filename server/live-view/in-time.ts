/** Null when it fails, or takes longer. */
export function inTime<T>(work: Promise<T>, milliseconds: number): Promise<T | null> {
  return new Promise((done) => {
    const timer = setTimeout(done, milliseconds, null)
    const end = (value: T | null) => {
      clearTimeout(timer)
      done(value)
    }
    work.then(end, () => end(null))
  })
}
