/**
 * Puts something else in the place of each tag, from a "<" to the next ">". It only ever goes forward: a pattern would
 * read the rest of the page again for each "<" that nothing closes.
 */
export function replaceTags(text: string, replacement: (tag: string) => string): string {
  let result = ''
  let done = 0
  for (let start = text.indexOf('<'); start >= 0; start = text.indexOf('<', done)) {
    const end = text.indexOf('>', start)
    if (end < 0) break
    result += text.slice(done, start) + replacement(text.slice(start, end + 1))
    done = end + 1
  }
  return result + text.slice(done)
}
