/**
 * Whether a pattern covers the whole text. Each "*" stands for anything but the signs in `never`. Every part is looked for
 * once, from left to right: a pattern that somebody has sent cannot hold up the page.
 */
export function wildcardMatches(pattern: string, text: string, never: RegExp): boolean {
  const [first = '', ...parts] = pattern.split('*')
  const last = parts.pop()
  if (last === undefined) return text === first
  if (!text.startsWith(first)) return false
  let end = first.length
  for (const part of parts) {
    const start = text.indexOf(part, end)
    if (start < 0 || never.test(text.slice(end, start))) return false
    end = start + part.length
  }
  const start = text.length - last.length
  return start >= end && text.endsWith(last) && !never.test(text.slice(end, start))
}
