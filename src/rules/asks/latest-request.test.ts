/*
 * Follows a hold through its life: it is tied to the id of the request it was set for, blocks that
 * one, and is dropped once another request has taken its place.
 */
import { expect, test } from 'vitest'
import {
  clearStaleHold,
  createRequest,
  type HoldState,
  requestAuthorisesWork,
  setHoldForCurrent,
} from '#rules/asks/latest-request'

test('a hold stops its own request and no later one', () => {
  const state: HoldState = { currentRequest20: createRequest(1000, () => 0.25) }
  expect(requestAuthorisesWork(state)).toBe(true)
  // An empty reason is stored as "hold".
  expect(setHoldForCurrent(state, '')).toBe(true)
  expect(state.currentRequest20).toMatchObject({ status: 'hold', holdReason: 'hold' })
  expect(clearStaleHold(state)).toBe(false)
  expect(requestAuthorisesWork(state)).toBe(false)

  // The time is the same as before, so only the other random value makes this a new id.
  state.currentRequest20 = createRequest(1000, () => 0.75)
  expect(requestAuthorisesWork(state)).toBe(true)
  expect(clearStaleHold(state)).toBe(true)
  expect(state.holdRequest20).toBeNull()
  expect(clearStaleHold(state)).toBe(false)
})

// "constructor" would be found on a plain object used as a lookup table, but not in a Set.
test.each([
  ['ready', true],
  ['running', true],
  ['failed', false],
  ['constructor', false],
])('a request that is %s may work: %s', (status, may) => {
  expect(requestAuthorisesWork({ currentRequest20: { id: 'a', status } } as HoldState)).toBe(may)
})

// Writing to the frozen state throws, and that too has to come out as false.
test.each([null, undefined, {}, { currentRequest20: null }, Object.freeze({ currentRequest20: { id: 'a' } })])(
  'with the state %j nothing is held or allowed',
  (state) => {
    expect(setHoldForCurrent(state as HoldState, 'cancel_build')).toBe(false)
    expect(clearStaleHold(state as HoldState)).toBe(false)
    expect(requestAuthorisesWork(state as HoldState)).toBe(false)
  },
)
