/*
 * Checks how approvals, task runs and watches are filled in from partial or wrong input, how an
 * approval gets its title, and what survives when a stored list is read. The current time is
 * passed in as 9, so a 9 in a result shows that the fallback was used.
 */
import { expect, test } from 'vitest'
import { approvalTitle185, normApproval105, normRun105, normWatch105, readRecords } from '#rules/records/status-records'

// A title equal to its kind counts as none. A kind without a fixed title is made readable:
// "browser-visit107" loses its final digits and its hyphen.
test.each([
  ['browser-visit107', 'browser-visit107', 'Browser visit'],
  [undefined, undefined, 'Approval needed'],
  ['ask', 'Approval', 'Approval'],
  ['ask', 'ask', 'Approval needed'],
  ['connection-disconnect105', 'connection-disconnect105', 'Connection disconnect'],
  ['schedule-run', 'Run scheduled task "Water the plants"', 'Run scheduled task "Water the plants"'],
  ['constructor', undefined, 'Constructor'],
])('a question of the kind %s with the title %s is called "%s"', (kind, title, shown) => {
  expect(approvalTitle185(kind, title)).toBe(shown)
})

test('records get a value for whatever is missing or wrong', () => {
  // An "at" of 0 counts as missing, while a "decidedAt" of 0 stays, as it means undecided.
  expect(normApproval105({ at: 0, status: 'maybe', detail: 'x'.repeat(3000) }, 9)).toMatchObject({
    kind: 'ask',
    at: 9,
    status: 'pending',
    decidedAt: 0,
    detail: 'x'.repeat(2000),
  })
  expect(normRun105({ taskId: 7, outcome: 'exploded' }, 9)).toMatchObject({ taskId: '7', outcome: 'ran', at: 9 })
  expect(normWatch105({}, 9)).toMatchObject({ label: 'Watch', createdAt: 9, alertedAt: 0 })
})

test('a stored list loses what is no record, and keeps what other rooms have added', () => {
  const stored = { list: [{ id: 'a', firing: 5 }, null, 'x'] }
  expect(readRecords(stored, normRun105, 9)!.list).toEqual([expect.objectContaining({ id: 'a', firing: 5 })])
  expect(readRecords({ list: {} }, normRun105, 9)).toBeUndefined()
})
