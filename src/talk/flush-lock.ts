/** One message at a time leaves the offline queue: the next one when the turn of the one before has ended. */
let taken = false

export function holdFlush(held: boolean): void {
  taken = held
}

export function isFlushHeld(): boolean {
  return taken
}
