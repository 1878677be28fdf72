/** A stretch in which two texts differ: from which line to which, in each of them. */
export interface Stretch {
  old: readonly [from: number, to: number]
  now: readonly [from: number, to: number]
}

/** Beyond it, two texts count as different from the first difference to the last one. */
const mostComparisons = 4_000_000

/** Where two texts differ. Blanks at the end of a line, which nobody sees, are no difference. */
export function stretchesBetween(before: readonly string[], after: readonly string[]): Stretch[] {
  const [one, other] = [before, after].map((lines) => lines.map((line) => line.trimEnd())) as [string[], string[]]
  let start = 0
  while (start < one.length && start < other.length && one[start] === other[start]) start += 1
  let [end, ending] = [one.length, other.length]
  while (end > start && ending > start && one[end - 1] === other[ending - 1]) [end, ending] = [end - 1, ending - 1]
  const [height, width] = [end - start, ending - start]
  if (height === 0 && width === 0) return []
  if (height * width > mostComparisons) return [{ old: [start, end], now: [start, ending] }]
  const common = commonLines(one.slice(start, end), other.slice(start, ending))
  const found: Stretch[] = []
  let [from, begin] = [0, 0]
  for (const [place, partner] of [...common, [height, width] as const]) {
    if (place > from || partner > begin) {
      found.push({ old: [start + from, start + place], now: [start + begin, start + partner] })
    }
    ;[from, begin] = [place + 1, partner + 1]
  }
  return found
}

/** The longest row of lines that stand in both in the same order, by their places. */
function commonLines(one: readonly string[], other: readonly string[]): [number, number][] {
  const width = other.length + 1
  const lengths = new Uint32Array((one.length + 1) * width)
  for (let row = one.length - 1; row >= 0; row -= 1) {
    for (let column = other.length - 1; column >= 0; column -= 1) {
      const at = row * width + column
      lengths[at] =
        one[row] === other[column] ? lengths[at + width + 1]! + 1 : Math.max(lengths[at + width]!, lengths[at + 1]!)
    }
  }
  const found: [number, number][] = []
  let [row, column] = [0, 0]
  while (row < one.length && column < other.length) {
    const at = row * width + column
    if (one[row] === other[column]) found.push([row++, column++])
    else if (lengths[at + width]! >= lengths[at + 1]!) row += 1
    else column += 1
  }
  return found
}
