/*
 * Runs firstAnswer through a local relay against a simulated outside world, and checks who
 * answers, after how many attempts, and why the others missed. Sources from one helper differ in
 * service and options, while each test sets how the services behave. The relay's health is shared
 * state that decides whether a source can be asked, so it is emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { state } from '#relay/nodes'
import { recordOf } from '#rules/record'
import { firstAnswer, nobodyAnswered, outside, type Source } from '#tools/outside/sources'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { outsideWorld } from '../../../tests/support/outside-world'

afterEach(() => {
  vi.unstubAllGlobals()
  state.health = {}
})

const price = (
  name: 'coingecko' | 'ostrel' | 'github' | 'wttr',
  more: Partial<Source<string>> = {},
): Source<string> => ({
  name,
  ask: outside(name, '/price', { query: { ids: 'bitcoin' } }),
  // Without a price this is an empty string, which counts as "nothing" and leads on to the next
  // source.
  read: (answer) => String(recordOf(recordOf(answer).bitcoin).usd ?? ''),
  ...more,
})

test('the first source that knows something answers, and the others say why they didn’t', async () => {
  const world = await outsideWorld()
  reachLocalRelay(world.settings)
  world.says('github', { status: 403 })
  // Four sources are asked, yet attempts is 1: it counts the tries of the last source alone.
  expect(await firstAnswer([price('ostrel'), price('github'), price('wttr'), price('coingecko')])).toEqual({
    found: '67890.5',
    from: 'coingecko',
    attempts: 1,
    misses: [
      { source: 'ostrel', why: 'refused', status: 404 },
      { source: 'github', why: 'refused', status: 403 },
      { source: 'wttr', why: 'nothing', status: 200 },
    ],
  })
})

test('a source without an address costs no request, and one that fails is asked again if it should be', async () => {
  const world = await outsideWorld()
  reachLocalRelay(world.settings)
  const answer = await fetch(`${location.origin}/relay/health`)
  // Has to be set before a source is built, because outside reads the health at that moment and
  // not when asked.
  state.health = { [`${location.origin}/relay`]: await answer.json() }
  expect(price('ostrel').ask).toBeNull()
  // The 503 counts as unreachable and is asked again; the second request brings the price, so two
  // of the three tries are used.
  world.says('github', () => (world.asked.length === 1 ? { status: 503 } : { bitcoin: { usd: 3 } }))
  const looked = await firstAnswer([price('ostrel'), price('github', { tries: 3 })])
  expect(looked).toMatchObject({ found: '3', attempts: 2, misses: [] })
})

test('tells silence, trouble and a used-up allowance from nothing found', async () => {
  const world = await outsideWorld()
  reachLocalRelay(world.settings)
  world.says('coingecko', { behaves: 'silent' })
  world.says('github', { status: 429 })
  world.says('wttr', 'no JSON')
  // The short limit ends the silent source, 429 means a used-up allowance, and a body that can't
  // be parsed counts as unreachable.
  const looked = await firstAnswer([price('coingecko', { ms: 100 }), price('github'), price('wttr')])
  expect(looked.misses.map(({ why }) => why)).toEqual(['timeout', 'used up', 'unreachable'])
  expect(nobodyAnswered(looked)).toBe(true)
  // Already aborted, so the loop ends before its first source and no miss is noted.
  const stop = AbortSignal.abort()
  expect(await firstAnswer([price('github')], stop)).toMatchObject({ found: null, misses: [] })
})
