/*
 * Pins down how failures are judged and how long a failing leg rests. Error values go through the
 * classifier and the network check, reply bodies through the relay reader, and outcomes into the
 * circuits, whose rests are then probed by moving a fake clock. The circuits are shared by the
 * whole module, so they have to be emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  circuit85,
  circuitOpen85,
  classifyError72,
  endShortRests,
  isNetworkShaped72,
  lastTurnNetworkFailed20,
  noteCircuit85,
  noteWalkLegsDown76,
  providerFailure,
  relayFailure,
} from '#models/failures'
import type { Attempt } from '#models/types'

// Rests are compared with Date.now(), which the fake timers hold still until a test moves them.
// The records are deleted one by one because the circuit functions keep hold of this very object.
beforeEach(() => {
  vi.useFakeTimers()
  for (const group of Object.keys(circuit85)) delete circuit85[group]
})
afterEach(() => void vi.useRealTimers())

const aborted = (fields = {}) => Object.assign(new DOMException('timeout', 'AbortError'), fields)

// The first matching case decides, so several rows carry signs that contradict each other.
// MODEL_RETIRED with status 503 is terminal because that code is looked at before the status,
// while RATE_LIMITED with 503 is transient because the status comes before that code. "retry
// after" takes the quota rule out, which leaves status 500 to decide.
test.each([
  [aborted({ code72: 'BUDGET_EXCEEDED' }), 'transient'],
  [providerFailure('x', { code72: 'MODEL_RETIRED', status: 503, retryable72: true }), 'terminal'],
  [providerFailure('x', { code72: 'ALL_LEGS_EXHAUSTED', status: 503 }), 'terminal'],
  [providerFailure('Your quota is used up', { status: 500 }), 'terminal'],
  [providerFailure('quota: retry after 5 s', { status: 500 }), 'transient'],
  [providerFailure('x', { status: 403, retryable72: true }), 'terminal'],
  [providerFailure('x', { status: 500, retryable72: false }), 'terminal'],
  [providerFailure('empty', { retryable72: true }), 'terminal'],
  [providerFailure('notice'), 'terminal'],
  [providerFailure('x', { status: 429, retryable72: true }), 'terminal'],
  [providerFailure('RATE_LIMITED', { status: 503, code72: 'RATE_LIMITED' }), 'transient'],
  [providerFailure('RATE_LIMITED', { code72: 'RATE_LIMITED' }), 'terminal'],
  [providerFailure('FREE_LIMIT', { code72: 'FREE_LIMIT', status: 404 }), 'transient'],
  [providerFailure('rate', { retryable72: true }), 'terminal'],
  [new Error('liveview: http 502'), 'transient'],
  [providerFailure('http 404', { status: 404, retryable72: true }), 'terminal'],
  [providerFailure('busy', { retryable72: true }), 'transient'],
  [new TypeError('Failed to fetch'), 'transient'],
  [new TypeError('Load failed'), 'transient'],
  [providerFailure('Curious'), 'transient'],
  [providerFailure('streamclosed'), 'terminal'],
  ['The network is gone', 'transient'],
  [undefined, 'terminal'],
])('%s is %s', (error, expected) => {
  expect(classifyError72(error)).toBe(expected)
})

test('the connection is told apart from the service', () => {
  const network = [new TypeError('x'), aborted(), providerFailure('x', { status: 500 })]
  expect([...network, providerFailure('nonode', { nodeRouting76: true })].every(isNetworkShaped72)).toBe(true)
  // A 429 is an answer from the service, so the way there was fine.
  expect([null, providerFailure('empty'), providerFailure('x', { status: 429 })].some(isNetworkShaped72)).toBe(false)
})

test('a turn has failed on the network only when each service was out of reach', () => {
  const after = (...attempts: Partial<Attempt>[]) => lastTurnNetworkFailed20({ attempts72: attempts } as never)
  expect(after({ outcome: 'transient', net20: true }, { outcome: 'skipped' })).toBe(true)
  expect(after({ outcome: 'transient', net20: true }, { outcome: 'terminal', net20: false })).toBe(false)
  // Skipped attempts are filtered out, and every() is true for an empty list, so the length check
  // is what keeps this turn from counting.
  expect(after({ outcome: 'skipped' })).toBe(false)
  expect(lastTurnNetworkFailed20(null)).toBe(false)
})

test('the relay reports a failure in its body, whatever the status', () => {
  const legs = [{ leg: 'zai', code: 'RATE_LIMITED' }]
  const body = { status: 'provider_error', code: 'PROVIDER_DOWN', retryable: true, kind: '', legs, soonestReset: 5 }
  expect(relayFailure({ ...body, retries: [1, 2] }, 200)?.retries72).toEqual([1, 2])
  expect(relayFailure({ ...body, retries: 2 }, 200)).not.toHaveProperty('retries72')
  expect(relayFailure(body, 200)).toMatchObject({
    message: 'PROVIDER_DOWN',
    status: 200,
    code72: 'PROVIDER_DOWN',
    retryable72: true,
    legs72: legs,
    soonestReset72: 5,
  })
  // A field of the wrong type is dropped, not converted, and without a code the message falls back
  // to the status word.
  expect(relayFailure({ status: 'provider_error', retryable: 'no' }, 500)).toMatchObject({ message: 'provider_error' })
  expect(relayFailure({ choices: [] }, 200)).toBeNull()
})

const seconds = (count: number) => vi.advanceTimersByTime(count * 1000)
const fail = (times: number) => {
  // The strikes go in under the stream's id while the tests ask about 'pollinations', as both
  // share one group.
  for (let count = 0; count < times; count += 1) noteCircuit85('pollinations-stream', 'transient', '', 'timeout')
}

test('a failing service rests longer each time, until it answers', () => {
  // The third strike starts a rest and sets the strikes back to 0, so two more failures in the
  // next round change nothing yet. A rest is over at its very last millisecond: after 14 of 15
  // seconds the circuit is open, after 15 it is not.
  for (const rest of [15, 30, 60, 60]) {
    fail(2)
    expect(circuitOpen85('pollinations')).toBe(false)
    fail(1)
    seconds(rest - 1)
    expect(circuitOpen85('pollinations')).toBe(true)
    seconds(1)
    expect(circuitOpen85('pollinations')).toBe(false)
  }
  // An answer also clears the count of earlier rests, so the next one lasts 15 seconds again
  // instead of 60.
  noteCircuit85('pollinations', 'ok')
  fail(3)
  seconds(15)
  expect(circuitOpen85('pollinations')).toBe(false)
})

// A spent budget rests ten minutes, other final failures three. The rows with 0 speak of a single
// reply or of other legs and leave the circuit as it was.
test.each([
  ['x', 'PROVIDER_AUTH', 180],
  ['x', 'BUDGET_EXCEEDED', 600],
  ['empty', '', 0],
  ['notice', '', 0],
  ['x', 'ALL_LEGS_EXHAUSTED', 0],
])('a final failure "%s" %s rests %i seconds', (message, code, rest) => {
  noteCircuit85('zai', 'terminal', code, message)
  if (rest) seconds(rest - 1)
  expect(circuitOpen85('zai')).toBe(rest > 0)
  seconds(1)
  expect(circuitOpen85('zai')).toBe(false)
})

test('a pause ends short rests and forgets strikes, but leaves long rests alone', () => {
  fail(3)
  noteCircuit85('zai', 'terminal')
  noteCircuit85('gemini', 'transient')
  endShortRests()
  expect(circuitOpen85('pollinations')).toBe(false)
  expect(circuit85.gemini).toMatchObject({ fails: 0 })
  expect(circuitOpen85('zai')).toBe(true)
  // The rest of 180 seconds now has 65 left. That is exactly the limit for a short rest, and only
  // longer ones are spared.
  seconds(115)
  endShortRests()
  expect(circuitOpen85('zai')).toBe(false)
})

test('legs that the relay has found down for long rest here as well', () => {
  noteWalkLegsDown76([
    { leg: 'pollinations', code: 'BUDGET_EXCEEDED' },
    { id: 'zai', code: 'PROVIDER_AUTH' },
    { leg: 'gemini', code: 'RATE_LIMITED' },
    { leg: 'constructor', code: 'PROVIDER_AUTH' },
    { code: 'PROVIDER_AUTH' },
    null,
  ])
  // Anything but a list is ignored, so the rests noted above stay as they are.
  noteWalkLegsDown76('nonsense')
  expect(['pollinations', 'zai', 'gemini', 'toString'].map(circuitOpen85)).toEqual([true, true, false, false])
})
