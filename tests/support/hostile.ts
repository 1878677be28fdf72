import { expect, vi } from 'vitest'
import { processorTime } from './pace'

/** Pieces on which patterns that go back over what they have read take minutes: beginnings without an end. */
const pieces = [
  ...'a 0 . - _ = " \' < > ( [ { / : @ ` # \\'.split(' '),
  ...[' ', '\n', '\t', 'é', '字', '😀', '\u0301'],
  ...'a. a- a= ." =" :" <a "a" a:// ://a @a: ]('.split(' '),
]

const LENGTH = 60_000
/**
 * Work that grows with the square of the length takes longer, and work that grows evenly some ms. A process that has
 * served hundreds of test files reads ten times more slowly, which is no fault: there it takes up to a second.
 */
const MOST_MS = 2500

// A test that waits for its turn on a busy machine has not failed.
vi.setConfig({ testTimeout: 120_000 })

/** For a rule that reads text from outside: long texts of anything must take it no noticeable time. */
export function expectQuick(rule: (text: string) => unknown, ownPieces: readonly string[] = []): void {
  for (const piece of [...ownPieces, ...pieces]) {
    const text = piece.repeat(Math.ceil(LENGTH / piece.length))
    expectLittleWork(() => [rule(text), rule(`${text}!`)], `many ${JSON.stringify(piece)}`)
  }
}

export function expectLittleWork(work: () => unknown, what = 'this', most: number = MOST_MS): void {
  expect(leastTime(work, most), `milliseconds of work for ${what}`).toBeLessThan(most)
}

/** What is slow once may only have met a cold or a busy machine. */
function leastTime(work: () => unknown, most: number): number {
  let least = processorTime(work)
  for (let again = 0; again < 8 && least >= most; again++) {
    // What an earlier test has left to tidy up, or a busy machine, is over soon.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200)
    least = Math.min(least, processorTime(work))
  }
  return least
}
