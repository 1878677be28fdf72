/*
 * Checks how a one-off moment is settled, which missed occurrence fires, how receipts and runs are
 * recorded, and when a writer is refused. Several of the functions change the task they are given,
 * so the tests look at the object afterwards as well as at the answer. Refusals are returned with
 * a reason, not thrown, and moments are passed in as plain numbers.
 */
import { expect, test } from 'vitest'
import {
  checkConcurrency,
  collapseLatestOnly,
  commitScheduledAt,
  markExecuted,
  markReceipt,
  type ScheduledTask,
} from '#rules/time/schedule-commit'

test.each([
  [7000, 7000],
  ['7000', 7000],
  ['tomorrow', undefined],
  [0, undefined],
  [-5, undefined],
  [Number.POSITIVE_INFINITY, undefined],
])('the moment %j of a one-off task is settled as %j', (instant, scheduledAt) => {
  const task: ScheduledTask = {}
  const refusal = { ok: false, reason: 'scheduledAt needs a future instant' }
  // The expected value also picks the answer: undefined stands for a refusal, which must leave the
  // task without a moment.
  expect(commitScheduledAt(task, instant)).toEqual(scheduledAt ? { ok: true } : refusal)
  expect(task.scheduledAt).toBe(scheduledAt)
})

test('after downtime only the latest occurrence fires', () => {
  const reason = 'collapsed: only the latest fires after downtime'
  // Out of order on purpose: 300 fires though it comes first, and the skipped ones come back
  // sorted.
  const [late, early, middle] = [{ at: 300 }, { at: 100 }, { at: 200 }]
  expect(collapseLatestOnly([late, early, middle])).toEqual({
    fire: [late],
    skipped: [
      { at: 100, reason },
      { at: 200, reason },
    ],
  })
  expect(collapseLatestOnly([early])).toEqual({ fire: [early], skipped: [] })
  expect(collapseLatestOnly(null)).toEqual({ fire: [], skipped: [] })
})

test('a delivery is one thing, the task having run another', () => {
  const task: ScheduledTask = { delivery: { pruned: true } }
  expect(markExecuted(task, 'm1', 1)).toEqual({ ok: false, reason: 'no receipt to execute' })
  for (const id of ['m1', 'm2', undefined]) expect(markReceipt(task, 900, id, 1000)).toEqual({ ok: true })
  expect(task.delivery?.earlierRecordsUnavailable).toBe(true)
  expect(markExecuted(task, 'm1', 2000)).toEqual({ ok: true })
  // An id that no receipt has still counts as a run: it lands on the receipt without an id, and
  // "m2" stays unexecuted.
  expect(markExecuted(task, 'unknown', 3000)).toEqual({ ok: true })
  expect(task.delivery?.receipts).toEqual([
    { occurrenceAt: 900, messageId: 'm1', at: 1000, executed: true, executedAt: 2000 },
    { occurrenceAt: 900, messageId: 'm2', at: 1000, executed: false },
    { occurrenceAt: 900, messageId: null, at: 1000, executed: true, executedAt: 3000 },
  ])
})

test('a writer that has read an older state is turned away', () => {
  const task: ScheduledTask = {}
  expect(checkConcurrency(task, null, 1000)).toEqual({ ok: true, updatedAt: 1000 })
  // The clock still reads 1000, so the stamp moves to 1001. Otherwise the next writer, who also
  // read 1000, would go unnoticed.
  expect(checkConcurrency(task, 1000, 1000)).toEqual({ ok: true, updatedAt: 1001 })
  expect(checkConcurrency(task, 1000, 5000)).toEqual({
    ok: false,
    code: 'schedule_conflict',
    reason: 'task changed since it was read',
  })
  expect(task.updatedAt).toBe(1001)
})

test('no task, and one that is damaged, are answers', () => {
  const refusal = { ok: false, reason: 'no task' }
  expect([commitScheduledAt(null, 1), markReceipt(null, 1, 'm', 1), checkConcurrency(null, null, 1)]).toEqual([
    refusal,
    refusal,
    refusal,
  ])
  expect(markExecuted(null, 'm', 1)).toEqual({ ok: false, reason: 'no receipt to execute' })
  expect(markReceipt({ delivery: { receipts: {} as never } }, 1, 'm', 1).ok).toBe(false)
})
