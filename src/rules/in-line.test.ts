/*
 * Checks the order of queued work through a log that the work itself writes. The first test puts
 * everything in one line, the second uses a line for each key.
 */
import { expect, test } from 'vitest'
import { createWriteChain, inLine } from '#rules/in-line'

test('each begins when the one before has ended, also when that has failed', async () => {
  const next = inLine()
  const log: string[] = []
  const work = (name: string, fails = false) =>
    next(async () => {
      log.push(`${name} begins`)
      await Promise.resolve()
      log.push(`${name} ends`)
      if (fails) throw new Error(name)
    })
  const first = work('a', true)
  // Nothing has been awaited yet: the first work runs up to its own `await` before `next` returns.
  expect(log).toEqual(['a begins'])
  const others = [work('b'), work('c')]
  await expect(first).rejects.toThrow('a')
  await Promise.all(others)
  expect(log).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'c begins', 'c ends'])
})

test('writes under one key wait for each other, failed ones too', async () => {
  const chain = createWriteChain()
  const log: string[] = []
  let release = () => {}
  const gate = new Promise<void>((open) => {
    release = open
  })
  const first = chain.write('c1', async () => {
    await gate
    log.push('first')
    throw new Error('full')
  })
  const second = chain.write('c1', async () => log.push('second'))
  // This is awaited while "c1" still stands at the gate. If both keys shared one line, it would
  // wait for a `release` that comes only afterwards, and the test would hang.
  await chain.write('c2', async () => log.push('other'))
  release()
  await expect(first).rejects.toThrow('full')
  await second
  expect(log).toEqual(['other', 'first', 'second'])
})
