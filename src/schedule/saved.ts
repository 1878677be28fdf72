/*
 * Describes the schedule's part of the saved state: its types are merged into the shared `State`,
 * and `fields` pairs each key with its first value and its reader.
 */
import { emptyList, type Fields, off, record, rows } from '#core/fields'
import type { Approval, AutoReplyRule, Hook, ListOf, TaskRun, Watch } from '#core/records'
import { normApproval105, normRun105, normWatch105, readRecords } from '#rules/records/status-records'

interface Saved {
  approvals105: ListOf<Approval>
  runs105: ListOf<TaskRun>
  watches105: ListOf<Watch>
  hooks147: { list: Hook[]; logs: unknown[] }
  autoReplyRules127: AutoReplyRule[]
  pushEnabled153: boolean
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  approvals105: { first: emptyList, read: (value) => readRecords(value, normApproval105, Date.now()) },
  runs105: {
    first: emptyList,
    // The clock is asked inside the arrow, so records are judged by the time of reading, not of
    // import.
    read: (value) => readRecords(value, normRun105, Date.now()),
    changesByItself: true,
  },
  watches105: { first: emptyList, read: (value) => readRecords(value, normWatch105, Date.now()) },
  hooks147: record({ list: [], logs: [] }, 'list'),
  autoReplyRules127: rows,
  pushEnabled153: off,
}
