import { expect, vi } from 'vitest'
import { processorTime } from './pace'

/** Pieces on which patterns that go back over what they have read take minutes: beginnings without an end. */
const pieces = [
  ...'a 0 . - _ = " \' < > ( [ { / : @ ` # \\'.split(' '),
  ...[' ', '\n', '\t', 'é', '字', '😀', '\u0301'],
  ...'a. a- a= ." =" :" <a "a" a:// ://a @a: ]('.split(' '),
]

/** What takes longer on this much is looked at closely. */
const LENGTH = 40_000
const NOTICED_MS = 500
/** Work that grows with the square of a length of hundreds of thousands takes many times as long. */
const MOST_MS = 2500

// A test that waits for its turn on a busy machine has not failed.
vi.setConfig({ testTimeout: 120_000 })

/**
 * For a rule that reads text from outside: long texts of anything must take it no noticeable time. A process that has
 * served hundreds of test files reads ten times more slowly, so growth decides: on twice as much, work that grows evenly
 * takes twice as long, and work that grows with the square four times.
 */
export function expectQuick(rule: (text: string) => unknown, ownPieces: readonly string[] = []): void {
  for (const piece of [...ownPieces, ...pieces]) {
    const reading = (length: number) => {
      const text = piece.repeat(Math.ceil(length / piece.length))
      return () => [rule(text), rule(`${text}!`)]
    }
    if (processorTime(reading(LENGTH)) < NOTICED_MS) continue
    const what = `many ${JSON.stringify(piece)}`
    const whole = leastTime(reading(LENGTH), NOTICED_MS)
    if (whole < NOTICED_MS) continue
    expect(whole, `milliseconds of work for ${what}`).toBeLessThan(MOST_MS)
    expect(whole / leastTime(reading(LENGTH / 2)), `times the work for twice as ${what}`).toBeLessThan(3)
  }
}

export function expectLittleWork(work: () => unknown, what = 'this'): void {
  expect(leastTime(work, MOST_MS), `milliseconds of work for ${what}`).toBeLessThan(MOST_MS)
}

/** What is slow once may only have met a cold or a busy machine. */
function leastTime(work: () => unknown, enough = 0): number {
  let least = processorTime(work)
  for (let again = 0; again < 8 && least >= enough; again++) {
    // What an earlier test has left to tidy up, or a busy machine, is over soon.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200)
    least = Math.min(least, processorTime(work))
  }
  return least
}
