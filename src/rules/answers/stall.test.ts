/*
 * Checks the stall deadline, the session moves, the backoff and the holding of jobs without
 * waiting for a clock, since times go in as plain numbers. The session test walks a new session
 * along `ways` to the state in question and tries the names of all states from there, so a
 * forbidden move is checked as well as an allowed one.
 */
import { expect, test } from 'vitest'
import {
  createSessionState,
  keepStrong,
  reconnectBackoff,
  SESSION_STATES,
  type StallRecord,
  singleDelivery,
  stallArm,
  stallClear,
} from '#rules/answers/stall'

test('a running deadline is never pushed forward, a cleared one begins anew', () => {
  // Armed at 1000 with the usual 30,000, the deadline is 31,000. The second call, at 11,000, would
  // give 41,000 if it started the wait again.
  const record: StallRecord = { deadline: null }
  expect(stallArm(record, 1000)).toBe(31_000)
  expect(stallArm(record, 11_000)).toBe(31_000)
  stallClear(record)
  expect(record.deadline).toBeNull()
  expect(stallArm(record, 11_000)).toBe(41_000)
  expect(stallArm({ deadline: null, limitMs: 55_000 }, 0)).toBe(55_000)
  expect(stallArm(null, 0)).toBeNull()
})

/** A way to each state. */
const ways = {
  closed: [],
  connecting: ['connecting'],
  active: ['connecting', 'active'],
  interrupted: ['connecting', 'active', 'interrupted'],
  reconnecting: ['connecting', 'active', 'interrupted', 'reconnecting'],
  failed: ['connecting', 'failed'],
}

test.each([
  ['closed', ['connecting']],
  ['connecting', ['active', 'failed', 'closed']],
  ['active', ['interrupted', 'failed', 'closed']],
  ['interrupted', ['reconnecting', 'failed', 'closed']],
  ['reconnecting', ['active', 'failed', 'closed']],
  ['failed', ['connecting', 'closed']],
] as const)('from "%s" a session moves only to %j', (from, allowed) => {
  // Two names that are no state, the second one inherited by every plain object, must be refused
  // like a forbidden move.
  const reached = [...SESSION_STATES, 'paused', 'constructor'].filter((next) => {
    const session = createSessionState()
    expect(ways[from].every((step) => session.set(step))).toBe(true)
    const moved = session.set(next)
    expect(session.state).toBe(moved ? next : from)
    expect(session.reset() && session.state).toBe('closed')
    return moved
  })
  expect(reached.sort()).toEqual([...allowed].sort())
})

// The rest is 15,000 doubled per trip, so two trips already reach the limit of 60,000; a negative
// number or NaN counts as no trip.
test.each([
  [-1, 15_000],
  [Number.NaN, 15_000],
  [1, 30_000],
  [2, 60_000],
  [10, 60_000],
])('after %d trips a provider rests %i ms', (trips, rest) => {
  expect(reconnectBackoff(trips)).toBe(rest)
})

test('a job is held until it settles, however it ends', async () => {
  const jobs = new Set<unknown>()
  const done = Promise.resolve()
  const failed = Promise.reject(new Error('no'))
  const release = keepStrong(jobs, 'job')
  keepStrong(jobs, done)
  keepStrong(jobs, failed)
  expect(jobs.size).toBe(3)
  // A rejection has to release its job as well. The string has no `then`, so it stays until
  // `release` is called.
  await expect(failed).rejects.toThrow('no')
  await done
  expect([...jobs]).toEqual(['job'])
  release()
  expect(jobs.size).toBe(0)
})

test('a reply has one way', () => {
  expect([{ turnOpen: true }, { turnOpen: false }, null].map(singleDelivery)).toEqual(['relay', 'direct', 'direct'])
})
