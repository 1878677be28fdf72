import { expect, vi } from 'vitest'

/** Pieces on which patterns that go back over what they have read take minutes: beginnings without an end. */
const pieces = [
  ...'a 0 . - _ = " \' < > ( [ { / : @ ` # \\'.split(' '),
  ...[' ', '\n', '\t', 'é', '字', '😀', '\u0301'],
  ...'a. a- a= ." =" :" <a "a" a:// ://a @a: ]('.split(' '),
]

/** Work that grows with the square of the length takes ten seconds on this much, work that grows evenly some ms. */
const LENGTH = 150_000
const MOST_MS = 2000

// A test that waits for its turn on a busy machine has not failed.
vi.setConfig({ testTimeout: 120_000 })

/** For a rule that reads text from outside: long texts of anything must take it no noticeable time. */
export function expectQuick(rule: (text: string) => unknown, ownPieces: readonly string[] = []): void {
  for (const piece of [...ownPieces, ...pieces]) {
    const text = piece.repeat(Math.ceil(LENGTH / piece.length))
    expectLittleWork(() => [rule(text), rule(`${text}!`)], `many ${JSON.stringify(piece)}`)
  }
}

/** Counts the time of the processor and not that of the clock, which also runs while other programs have their turn. */
export function expectLittleWork(work: () => unknown, what = 'this'): void {
  const start = process.cpuUsage()
  work()
  const { user, system } = process.cpuUsage(start)
  expect((user + system) / 1000, `milliseconds of work for ${what}`).toBeLessThan(MOST_MS)
}
