/** Divides room among texts: each gets its part, and what a short one leaves goes to the longer ones. */
export function sharesOf(lengths: readonly number[], room: number): number[] {
  const shares: number[] = []
  let [left, waiting] = [room, lengths.length]
  for (const [place, length] of [...lengths.entries()].sort(([, one], [, other]) => one - other)) {
    const part = Math.floor(left / waiting)
    shares[place] = part
    left -= Math.min(length, part)
    waiting -= 1
  }
  return shares
}
