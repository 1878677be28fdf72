import { expect, vi } from 'vitest'
import { processorTime } from './pace'

/** Pieces on which patterns that go back over what they have read take minutes: beginnings without an end. */
const pieces = [
  ...'a 0 . - _ = " \' < > ( [ { / : @ ` # \\'.split(' '),
  ...[' ', '\n', '\t', 'é', '字', '😀', '\u0301'],
  ...'a. a- a= ." =" :" <a "a" a:// ://a @a: ]('.split(' '),
]

/** Work that grows with the square of the length takes most of a second on this much, work that grows evenly some ms. */
const LENGTH = 40_000
const MOST_MS = 500

// A test that waits for its turn on a busy machine has not failed.
vi.setConfig({ testTimeout: 120_000 })

/** For a rule that reads text from outside: long texts of anything must take it no noticeable time. */
export function expectQuick(rule: (text: string) => unknown, ownPieces: readonly string[] = []): void {
  for (const piece of [...ownPieces, ...pieces]) {
    const text = piece.repeat(Math.ceil(LENGTH / piece.length))
    expectLittleWork(() => [rule(text), rule(`${text}!`)], `many ${JSON.stringify(piece)}`)
  }
}

/** What is slow once may only have met a cold or a busy machine. */
export function expectLittleWork(work: () => unknown, what = 'this'): void {
  let spent = processorTime(work)
  for (let again = 0; again < 8 && spent >= MOST_MS; again++) {
    // What an earlier test has left to tidy up, or a busy machine, is over soon.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500)
    spent = processorTime(work)
  }
  expect(spent, `milliseconds of work for ${what}`).toBeLessThan(MOST_MS)
}
