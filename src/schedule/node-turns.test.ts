/*
 * Checks how long a question waits for a node to accept it, with fetch replaced and all timers
 * faked. A node that accepts in time gives its reply and stays in the live list; one that stays
 * silent has its request aborted, yields null and drops out of that list.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { state as fleet } from '#relay/nodes'
import { answerAtNode86 } from '#schedule/node-turns'
import { freshState } from '../../tests/support/fresh-state'

const node = 'https://node.test'
const reply = 'Because of the air.'

beforeEach(() => {
  freshState()
  vi.useFakeTimers()
  fleet.cfg.nodes = [node]
  fleet.live = [node]
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  fleet.cfg.nodes = []
  fleet.live = []
})

test.each([
  ['seven seconds', 7000, reply, [node]],
  ['for ever', Number.POSITIVE_INFINITY, null, []],
])('a node that takes %s to say yes', async (_, takes, found, live) => {
  // Set by the abort listener alone, so it tells a request that was called off from one that was
  // merely ignored.
  let isGivenUp = false
  vi.stubGlobal('fetch', async (address: string, { method, signal }: RequestInit = {}) => {
    if (address.endsWith('/health')) throw new TypeError('away')
    if (method !== 'POST') return Response.json({ status: 'completed', result: reply })
    return new Promise((answer, fail) => {
      if (Number.isFinite(takes)) setTimeout(() => answer(Response.json({ id: 'job_1' })), takes)
      signal?.addEventListener('abort', () => {
        isGivenUp = true
        fail(signal.reason)
      })
    })
  })
  const question = { messages: [{ role: 'user', content: 'Why is the sky blue?' }], model: '', pin: false } as const
  const answer = answerAtNode86({ ...question, node }, 'c1', 'm1', { stop: null })
  // Long enough for both rows: 7 seconds plus the 1-second pause before the result is read, or the
  // 10-second limit.
  await vi.advanceTimersByTimeAsync(12_000)
  expect(await answer).toBe(found)
  // Another one is asked only when this one knows that nobody waits for it.
  expect([isGivenUp, fleet.live]).toEqual([found === null, live])
})
