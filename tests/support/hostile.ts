import { expect } from 'vitest'

/** Pieces on which patterns that go back over what they have read take minutes: beginnings without an end. */
const pieces = [
  ...'a 0 . - _ = " \' < > ( [ { / : @ ` # \\'.split(' '),
  ...[' ', '\n', '\t', 'é', '字', '😀', '\u0301'],
  ...'a. a- a= ." =" :" <a "a" a:// ://a @a: ]('.split(' '),
]

/** Work that grows with the square of the length takes half a minute on this much, work that grows evenly some ms. */
const LENGTH = 250_000

/** For a rule that reads text from outside: long texts of anything must take it no noticeable time. */
export function expectQuick(rule: (text: string) => unknown, ownPieces: readonly string[] = []): void {
  for (const piece of [...ownPieces, ...pieces]) {
    const text = piece.repeat(Math.ceil(LENGTH / piece.length))
    const start = performance.now()
    rule(text)
    rule(`${text}!`)
    expect(performance.now() - start, `milliseconds for many ${JSON.stringify(piece)}`).toBeLessThan(1500)
  }
}
