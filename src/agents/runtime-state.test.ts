/*
 * Checks what the chats' runtime does when it is reached by a chat's id: the doorbell, the steps
 * put aside, the report outbox and the queue for writes to one file. The tests put flows into the
 * shared map by hand, and the functions under test find them there. Map and state outlive a test,
 * so both are reset before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { r6DoorbellDrain20, r6MutationQueueFor20, r6OutboxFor20, r6ParkedComplete20 } from '#agents/builds-in-step'
import { createDoorbell, createInterrupt } from '#agents/runtime/doorbell'
import { createBuildInbox } from '#agents/runtime/inbox'
import { createParkedSteps } from '#agents/runtime/jobs'
import { type ChatFlow, r6Flow20 } from '#agents/runtime-state'
import { late } from '#core/late'
import { state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  r6Flow20.clear()
})

/**
 * The bell drains through the lookup by id, so the flow has to be in the map before anything
 * rings. What is in `more` replaces the defaults.
 */
function flowOf(chatId: string, more: Partial<ChatFlow> = {}): ChatFlow {
  const bell = createDoorbell((scope) => r6DoorbellDrain20(chatId, scope))
  const flow = { interrupt: createInterrupt(), inbox: createBuildInbox(''), bell, buildBusy: false, ...more }
  r6Flow20.set(chatId, flow)
  return flow
}

test('whoever rings while a chat builds is let in when the run has ended', async () => {
  const drain = vi.fn(async () => undefined)
  Object.assign(late, { r6DrainInbox20: drain })
  const tick = () => new Promise((done) => setTimeout(done))
  const flow = flowOf('a', { buildBusy: true })
  flow.bell.wake('input')
  await tick()
  r6DoorbellDrain20('unknown')
  expect(drain).not.toHaveBeenCalled()
  flow.buildBusy = false
  flow.bell.wake('steer')
  await tick()
  // One call and not two: the 'input' ring from the time of the build is not made up for, so it
  // takes a new ring after the run.
  expect(drain.mock.calls).toEqual([['a', 'steer']])
})

test.each([
  ['of a chat without a run', 'unknown', 'a.js', null],
  ['where nothing was ever put aside', 'empty', 'a.js', null],
  ['that was not put aside', 'a', 'b.js', { ok: false, reason: 'not-parked' }],
  ['that was', 'a', 'a.js', { ok: true, notified: true }],
])('a file %s is done: %s, %s', (_, chatId, path, answer) => {
  const told = vi.fn()
  flowOf('empty')
  flowOf('a', { parked: createParkedSteps() }).parked?.park('a.js', null, told)
  expect(r6ParkedComplete20(chatId, path)).toEqual(answer)
  expect(told.mock.calls).toMatchObject(answer?.ok ? [[{ state: 'done', result: 'done' }]] : [])
})

test('a report that one has written down waits for all, also when another tab has changed the list meanwhile', async () => {
  const row = r6OutboxFor20().record('job', { to: 'a' })
  expect(r6OutboxFor20().pending()).toEqual([row])
  // Puts a copy in place of the list while the delivery is under way, so `row` is no longer the
  // object in the state. The mark "delivered" must still reach the row with that id.
  const deliver = () => {
    state.r6OutboxRows20 = structuredClone(state.r6OutboxRows20)
  }
  expect(await r6OutboxFor20().deliver(row, deliver)).toEqual({ ok: true })
  expect(state.r6OutboxRows20).toMatchObject([{ id: 'outbox-job', state: 'delivered' }])
})

test('two chats that write the same file take turns, also when the first one fails', async () => {
  const seen: string[] = []
  const first = r6MutationQueueFor20().run('a.js', async () => {
    await null
    seen.push('first')
    throw new Error('full')
  })
  const second = r6MutationQueueFor20().run('a.js', () => seen.push('second'))
  await expect(first).rejects.toThrow('full')
  // `push` returns the new length, so 2 proves that the second write ran after the first had
  // failed.
  expect([await second, seen]).toEqual([2, ['first', 'second']])
})
