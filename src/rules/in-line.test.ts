import { expect, test } from 'vitest'
import { inLine } from '#rules/in-line'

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
  expect(log).toEqual(['a begins'])
  const others = [work('b'), work('c')]
  await expect(first).rejects.toThrow('a')
  await Promise.all(others)
  expect(log).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'c begins', 'c ends'])
})
