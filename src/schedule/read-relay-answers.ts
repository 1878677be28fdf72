/*
 * Describes the relay's answers about tasks by example: each sample object names the fields and
 * the values that stand in for lacking ones. Single records go through shape, lists through
 * rowsLike, and a claim has to be one of four words.
 */
import { oneOf, type Reader, rowsLike, shape } from '#core/readers'
import type { Claim, ClosedTask, DueTask, FullTask, JobRow, TaskRow, WatchLook } from '#rules/wire/task-routes'

/** What the relay says of tasks, read where it comes in: what an answer lacks is as in one that says nothing. */

export const readTask: Reader<FullTask> = shape(() => ({
  ...{ id: '', localId: '', enabled: true, kind: '', rule: null, tz: '', text: '', name: '' },
  ...{ extra: {}, quiet: false, nextFire: null },
}))

/**
 * A row that doesn't say whose it is isn't taken for one's own, as isOwn falls back to false.
 */
export const readRows: Reader<TaskRow[]> = rowsLike(() => ({
  ...{ id: '', localId: '', isOwn: false, on: true, name: '', textPreview: '', kind: '', description: '', tz: '' },
  ...{ chatId: '', set: '', firedAt: null, nextFire: null, status: '', lastResult: '', lastRun: 0, runs: 0 },
  ...{ failCount: 0, missedAt: 0 },
}))

export const readClosed: Reader<ClosedTask[]> = rowsLike(() => ({ id: '', closedAt: 0, how: 'removed' }))

/**
 * Here firedAt falls back to 0, in readRows to null, so a check for null tells something only
 * there.
 */
export const readDue: Reader<DueTask[]> = rowsLike(() => ({
  ...{ id: '', localId: '', chatId: '', kind: '', firedAt: 0, text: '', name: '' },
}))

export const readClaim: Reader<Claim> = oneOf<Claim>('yours', 'held', 'told', 'later')

export const readLook: Reader<WatchLook> = shape(() => ({ ok: false, state: 'empty', title: '', price: '', stock: '' }))

export const readJob: Reader<JobRow> = shape(() => ({
  ...{ id: '', type: '', status: 'submitted', updated_at: 0, error: '', chatId: '' },
}))
