/*
 * Three calls come while the first run is still going: that run fails, and the other two share one
 * later run that gets `third`, so `second` is never given to the work.
 */
import { expect, test } from 'vitest'
import { neverTwice } from '#rules/never-twice'

test('calls during a run come to one more run, also after a failure', async () => {
  const runs: string[] = []
  let atOnce = 0
  const poll = neverTwice(async (name: string) => {
    atOnce += 1
    expect(atOnce).toBe(1)
    runs.push(name)
    await Promise.resolve()
    atOnce -= 1
    if (name === 'first') throw new Error('away')
  })
  const calls = [poll('first'), poll('second'), poll('third')]
  expect((await Promise.allSettled(calls)).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled'])
  await poll('fourth')
  expect(runs).toEqual(['first', 'third', 'fourth'])
})
