/** How documents and workbooks differ in their look at what is no element. */
interface Rules {
  /** A section of raw text may hold tags of its own. */
  hasSections?: boolean
}

/** Whether all tags are closed in their order. It looks at nothing else. */
export function isWellFormed(text: string, { hasSections = false }: Rules = {}): boolean {
  const open: string[] = []
  const passed: [start: string, end: string, skip: number][] = [
    ['<!--', '-->', 4],
    ...(hasSections ? [['<![CDATA[', ']]>', 9] as [string, string, number]] : []),
    ['<?', '?>', 2],
    ['<!', '>', 2],
  ]
  for (let at = text.indexOf('<'); at >= 0; at = text.indexOf('<', at)) {
    const other = passed.find(([start]) => text.startsWith(start, at))
    const end = other ? text.indexOf(other[1], at + other[2]) : text.indexOf('>', at)
    if (end < 0) return false
    if (!other && !closes(text.slice(at + 1, end).trim(), open, hasSections)) return false
    at = end + (other?.[1].length ?? 1)
  }
  return open.length === 0
}

function closes(tag: string, open: string[], isTrimmed: boolean): boolean {
  const nameOf = (body: string) => body.split(/\s/, 1)[0]!
  if (tag.startsWith('/')) return open.pop() === nameOf(isTrimmed ? tag.slice(1).trim() : tag.slice(1))
  if (!tag.endsWith('/')) open.push(nameOf(tag))
  return true
}
