/**
 * “🟢: fixed group” says nothing by itself, and yet what a touch on “🟢 18:00” does, where whoever touches the hour of a fixed group has joined it. What explains
 * others has a word in common with them that hardly any other line has, in whatever language. Gives those lines, the rarest word first.
 */
export function explaining(lines: readonly string[], telling: readonly string[]): string[] {
  const counts = new Map<string, number>()
  const stems = new Map([...new Set([...lines, ...telling])].map((line) => [line, stemsOf(line)]))
  for (const all of stems.values()) for (const stem of all) counts.set(stem, (counts.get(stem) ?? 0) + 1)
  const told = new Set(telling.flatMap((line) => [...stems.get(line)!]))
  const rarest = (line: string) =>
    Math.min(...Array.from(stems.get(line)!, (stem) => (told.has(stem) ? counts.get(stem)! : Number.POSITIVE_INFINITY)))
  return lines
    .map((line) => [rarest(line), line] as const)
    .filter(([count]) => count <= mostAlike)
    .sort(([one], [other]) => one - other)
    .map(([, line]) => line)
}
const mostAlike = 10

/** How its words begin, since many change their end. Some languages have no blanks between them. */
const stemsOf = (line: string): Set<string> =>
  new Set(
    (line.toLowerCase().match(/[\p{L}\p{M}]+/gu) ?? []).flatMap((word) =>
      /^\p{Lo}/u.test(word)
        ? Array.from(word.slice(0, -1), (_, at) => word.slice(at, at + 2))
        : word.length > 3
          ? word.slice(0, 4)
          : [],
    ),
  )
