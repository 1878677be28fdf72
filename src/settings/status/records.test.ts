/*
 * Checks how records are kept and decided, on small stores made in each test. Spies stand for
 * whoever waits for an answer.
 */
import { expect, test, vi } from 'vitest'
import type { Approval, ListOf, TaskRun } from '#core/records'
import { decideApproval105, recordApproval105, recordRun105, runsForTask105 } from '#settings/status/records'

test('one decision, and only one', () => {
  const store: ListOf<Approval> = { list: [] }
  const [first, second] = [vi.fn(() => true), vi.fn(() => true)]
  const asked = recordApproval105(store, { kind: 'connection-disconnect105', title: 'connection-disconnect105' }, first)
  const other = recordApproval105(store, {}, second)
  decideApproval105(store, asked.id, 'allowed')
  // The second decision gives back the same record, unchanged.
  expect(decideApproval105(store, asked.id, 'denied')).toBe(asked)
  // Anything but the exact word `allowed` denies, even `allow`.
  decideApproval105(store, other.id, 'allow')
  expect([asked.status, other.status]).toEqual(['allowed', 'denied'])
  expect([first.mock.calls, second.mock.calls]).toEqual([[['allow']], [['deny']]])
})

test('what is allowed after a reload says that nothing went ahead', () => {
  const store: ListOf<Approval> = { list: [] }
  // No resolver is given and the record has no lasting kind, so allowing it reaches nobody and
  // marks it late.
  const { id } = recordApproval105(store, { id: 'ap105-1' })
  expect([id, decideApproval105(store, id, 'allowed')!.late]).toEqual(['ap105-1', true])
})

test('the history keeps the newest two hundred runs', () => {
  const store: ListOf<TaskRun> = { list: [] }
  // Makes 201 runs, 0 to 200, so the first one drops out.
  for (let task = 0; task <= 200; task++) recordRun105(store, { taskId: task })
  expect([store.list.length, store.list[0]!.taskId, runsForTask105(store, 0), runsForTask105(store, 1).length]).toEqual(
    [200, '200', [], 1],
  )
})
