/** Lets go of the oldest, in the order in which they were put in. What is to count as new is taken out before it is put in again. */
export function keepLatest(all: Set<unknown> | Map<unknown, unknown>, most: number): void {
  for (const oldest of all.keys()) {
    if (all.size <= most) return
    all.delete(oldest)
  }
}
