import { hash76 } from '#rules/hash'
import { stretchesBetween } from '#rules/text-changes'

/**
 * One text of two that have both been changed since they were the same: what either side has added is in it, at its place,
 * and what either has taken out is not. `former` are the hashes of the lines that both began with; without them nothing
 * counts as taken out.
 */
export function joinLines(mine: string, theirs: string, former: readonly string[]): string {
  const sides = [theirs, mine].map((text) => changesIn(text.split('\n'), former))
  const known = new Map(mine.split('\n').map((line) => [hash76(line), line]))
  const joined: string[] = []
  for (let place = 0; place <= former.length; place += 1) {
    const [first = [], second = []] = sides.map(({ added }) => added.get(place))
    joined.push(...bothOf(first, second))
    const line = known.get(former[place]!)
    if (line !== undefined && !sides.some(({ gone }) => gone.has(place))) joined.push(line)
  }
  return joined.join('\n')
}

/** What one has of the other already, as after a join that was only half stored, isn't added again. */
function bothOf(first: readonly string[], second: readonly string[]): readonly string[] {
  const [shorter, longer] = first.length < second.length ? [first, second] : [second, first]
  return shorter.every((line, place) => line === longer[place]) ? longer : [...first, ...second.filter(isNewTo(first))]
}

const isNewTo = (lines: readonly string[]) => (line: string) => !line.trim() || !lines.includes(line)

function changesIn(lines: readonly string[], former: readonly string[]) {
  const gone = new Set<number>()
  const added = new Map<number, string[]>()
  for (const { old, now } of stretchesBetween(former, lines.map(hash76))) {
    added.set(old[0], lines.slice(...now))
    for (let place = old[0]; place < old[1]; place += 1) gone.add(place)
  }
  return { gone, added }
}
