/** How many signs at the end are looked at. Small models come to repeat a sentence, a list or a whole page. */
const window = 20_000

interface Least {
  length: number
  copies: number
}

/** Where a text that ends in the same words again and again begins to repeat them. -1 when it doesn't. */
export function repeatsFrom(text: string, { length, copies }: Least): number {
  const end = text.slice(-window)
  const last = end.length - 1
  // Read backwards: for each stretch at the end, how much of it comes again right before.
  const again = new Uint32Array(end.length + 1)
  let same = 0
  let found = { signs: 0, period: 0 }
  for (let at = 1; at <= last; at += 1) {
    while (same > 0 && end[last - at] !== end[last - same]) same = again[same]!
    if (end[last - at] === end[last - same]) same += 1
    again[at + 1] = same
    const period = at + 1 - same
    if (period * copies <= at + 1) found = { signs: at + 1, period }
  }
  return found.signs < length ? -1 : text.length - found.signs + found.period
}
