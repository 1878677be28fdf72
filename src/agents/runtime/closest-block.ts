import { distance } from 'fastest-levenshtein'

interface Place {
  start: number
  count: number
}

/** From 0 to 1: how much of a line would stay if it became the other one. */
export function lineSim130(one: string, other: string): number {
  const longer = Math.max(one.length, other.length)
  return longer === 0 ? 1 : 1 - distance(one, other) / longer
}

const leastLikeness = 0.65
/** What a line counts that one of the two blocks lacks, beside a line that stands in both. */
const oddLine = 0.5
/** So many lines are compared with each other at most, which takes a few hundredths of a second. */
const mostComparisons = 30_000

interface Wanted {
  first: string
  last: string
  inner: readonly string[]
  /** In lines: how short and how long a block may be that stands for it. */
  shortest: number
  longest: number
}

/**
 * The block that begins and ends with the same lines as the wanted one, and is most like it in between. `places` tells how
 * many blocks are equally like it, so that no guess is made.
 */
export function closestBlock(file: readonly string[], asked: readonly string[]): (Place & { places: number }) | null {
  const trimmed = file.map((line) => line.trim())
  const lines = asked.map((line) => line.trim())
  const full = lines.filter(Boolean)
  if (full.length < 3) return null
  // In the file the block has its empty lines.
  const height = lines.findLastIndex(Boolean) - lines.findIndex(Boolean) + 1
  const wanted: Wanted = {
    first: full[0]!,
    last: full.at(-1)!,
    inner: full.slice(1, -1),
    shortest: Math.max(1, Math.floor(full.length * 0.75)),
    longest: Math.ceil(height * 1.25),
  }
  const starts = startsOf(trimmed, wanted)
  if (isTooMuch(starts, wanted)) return { start: starts[0]!, count: height, places: starts.length }
  const likenessOf = likenessTable(wanted.inner)
  let best = 0
  let ties: Place[] = []
  for (const start of starts) {
    for (const { score, count } of blocksAt(start, trimmed, wanted, likenessOf, () => best)) {
      if (score > best) ties = []
      if (score >= best) ties.push({ start, count })
      best = Math.max(best, score)
    }
  }
  return ties.length > 0 ? { ...ties[0]!, places: apart(ties) } : null
}

/**
 * Where such a block may begin. In a long list of records that all begin and end alike, only those count that hold half of
 * the lines in between to the letter.
 */
function startsOf(trimmed: readonly string[], wanted: Wanted): number[] {
  const { first, last, inner, shortest, longest } = wanted
  const starts: number[] = []
  for (let start = trimmed.indexOf(first); start >= 0; start = trimmed.indexOf(first, start + 1)) {
    if (trimmed.slice(start + shortest - 1, start + longest).includes(last)) starts.push(start)
  }
  if (!isTooMuch(starts, wanted)) return starts
  const known = new Set(inner)
  let count = 0
  const counts = trimmed.map((line) => (known.has(line) ? ++count : count))
  return starts.filter((start) => {
    const end = Math.min(start + longest, trimmed.length) - 1
    return counts[end]! - counts[start]! >= inner.length / 2
  })
}

function isTooMuch(starts: readonly number[], { inner, longest }: Wanted): boolean {
  const reached = starts.map((start, place) =>
    Math.min(longest, (starts[place + 1] ?? Number.POSITIVE_INFINITY) - start),
  )
  const isOne = starts.length > 0 && starts.at(-1)! - starts[0]! < longest
  return !isOne && reached.reduce((sum, lines) => sum + lines, 0) * inner.length > mostComparisons
}

/** The blocks that begin there, of any length that may be meant, as far as they can be as good as the best so far. */
function* blocksAt(
  start: number,
  trimmed: readonly string[],
  { last, inner, shortest, longest }: Wanted,
  likenessOf: (line: string) => Float64Array,
  best: () => number,
): Generator<{ count: number; score: number }> {
  /** For each full line after the first one: how like it is to each wanted one. */
  const rows: Float64Array[] = []
  const closest = new Float64Array(inner.length)
  for (let count = 2; count <= Math.min(longest, trimmed.length - start); count += 1) {
    const line = trimmed[start + count - 1]!
    if (count >= shortest && line === last) {
      const likeness = closest.reduce((sum, each) => sum + each, 0)
      const atMost = likeness - oddLine * Math.abs(rows.length - inner.length)
      const isLike = likeness / inner.length >= leastLikeness
      if (isLike && atMost >= best()) yield { count, score: sideBySide(rows, inner.length) }
    }
    if (!line) continue
    const row = likenessOf(line)
    rows.push(row)
    for (let place = 0; place < row.length; place += 1) {
      if (row[place]! > closest[place]!) closest[place] = row[place]!
    }
  }
}

/** Equal lines are compared once, however often they stand in the file. */
function likenessTable(wanted: readonly string[]): (line: string) => Float64Array {
  const known = new Map<string, Float64Array>()
  return (line) => {
    const row = known.get(line) ?? Float64Array.from(wanted, (other) => lineSim130(other, line))
    known.set(line, row)
    return row
  }
}

/**
 * How like two blocks are when each line stands for one of the other at most, in the same order. Otherwise a block that is
 * too long, or too short by a line that comes twice, would seem as good as the right one.
 */
function sideBySide(rows: readonly Float64Array[], wanted: number): number {
  let before = Float64Array.from({ length: wanted + 1 }, (_, place) => -oddLine * place)
  for (const row of rows) {
    const now = new Float64Array(wanted + 1)
    now[0] = before[0]! - oddLine
    for (let place = 1; place <= wanted; place += 1) {
      const alone = Math.max(before[place]!, now[place - 1]!) - oddLine
      now[place] = Math.max(before[place - 1]! + row[place - 1]!, alone)
    }
    before = now
  }
  return before[wanted]!
}

/** How many of these don't overlap. */
function apart(places: readonly Place[]): number {
  let [count, end] = [0, 0]
  for (const place of [...places].sort((one, other) => one.start + one.count - other.start - other.count)) {
    if (place.start < end) continue
    count += 1
    end = place.start + place.count
  }
  return count
}
