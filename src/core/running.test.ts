/*
 * Checks which turn a stop reaches, and what aborts the signal of a request.
 */
import { expect, test } from 'vitest'
import { genEnd81, genSignal, genStart, genStop, isAnswering, newestGeneration } from '#core/running'

test('Stop ends the newest turn of a chat, and the older one is next', () => {
  const first = genStart('a')
  const second = genStart('a')
  const elsewhere = genStart('b')
  genStop('a')
  expect([second.stopped, second.controller.signal.aborted, first.stopped]).toEqual([true, true, false])
  expect(newestGeneration('a')).toBe(first)
  // `second` has already ended by being stopped, so this must leave `first` in place for the next
  // stop.
  genEnd81(second)
  genStop('a')
  expect([first.stopped, isAnswering('a'), elsewhere.stopped]).toEqual([true, false, false])
  genStop('a')
  genEnd81(elsewhere)
  expect(isAnswering('b')).toBe(false)
})

test('a request ends with its own turn or with its time', () => {
  const generation = genStart('a')
  expect(genSignal()).toBeUndefined()
  expect(genSignal(20_000)?.aborted).toBe(false)
  genStop('a')
  // Aborted at once, long before the 20 seconds are over, because its turn was stopped.
  expect(genSignal(20_000, generation)?.aborted).toBe(true)
})
