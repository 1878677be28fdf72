/** The same function, which doesn't work out again what it was lately asked of a text. */
export function remembered<T>(work: (text: string) => T, most = 300): (text: string) => T {
  const known = new Map<string, T>()
  return (text) => {
    if (known.has(text)) return known.get(text)!
    if (known.size >= most) known.clear()
    const found = work(text)
    known.set(text, found)
    return found
  }
}

/** What is made when it is first asked for, and then kept: a page that begins waits for nothing that it may never need. */
export function once<T extends object>(make: () => T): () => T {
  let made: T | undefined
  return () => {
    made ??= make()
    return made
  }
}
