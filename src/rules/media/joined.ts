/** Pieces one behind the other, as bytes or as the samples of a recording. */
export function joined<Whole extends { set(piece: ArrayLike<number>, at: number): void }>(
  Kind: new (length: number) => Whole,
  pieces: readonly ArrayLike<number>[],
): Whole {
  const whole = new Kind(pieces.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const piece of pieces) {
    whole.set(piece, at)
    at += piece.length
  }
  return whole
}
