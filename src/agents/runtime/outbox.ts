import { isRecord } from '#rules/record'
import { messageOf, textOf } from '#rules/text'

/** The report of a run that has ended. */
export interface OutboxRow {
  /** "outbox-" and the job's id. */
  id: string
  jobId: string
  notification: Record<string, unknown> | null
  state: 'pending' | 'delivered' | 'failed-delivery'
  attempts: number
  at: number
  error?: string
}

/** A list that the caller saves with its other records, or a table. */
export type OutboxStore = { rows: OutboxRow[] } | Pick<Map<string, OutboxRow>, 'set' | 'values'>

export type Delivered =
  | { ok: true }
  | { ok: false; reason: 'no-row' }
  | { ok: false; reason: 'delivery-defect'; error: string; settled: true }

/** A message that carries the row's id is the same one, whoever posts it and however often. */
export type Deliver = (notification: OutboxRow['notification'], rowId: string) => unknown

export interface ReportOutbox {
  readonly store: OutboxStore
  record(jobId: string, notification?: unknown): OutboxRow
  /** A failure is told here and fails no run: that has ended all the same. */
  deliver(row: unknown, deliver: Deliver): Promise<Delivered>
  /** Those that a restart has to deliver. */
  pending(): OutboxRow[]
}

const isRow = (row: unknown): row is OutboxRow => isRecord(row)

/** What is being delivered now, by the rows' ids: the end of a run and a restart may want the same at once. */
const underway = new Map<string, Promise<Delivered>>()

/** Reports are written down before they are delivered, so that none is lost with the page. */
export function createReportOutbox(store: OutboxStore = { rows: [] }): ReportOutbox {
  const all = (): OutboxRow[] => {
    if ('rows' in store) return store.rows
    return typeof store.values === 'function' ? [...store.values()] : []
  }
  const put = (row: OutboxRow) => {
    if (!('rows' in store)) return void store.set?.(row.id, row)
    const place = store.rows.findIndex(({ id }) => id === row.id)
    if (place >= 0) store.rows[place] = row
    else store.rows.push(row)
  }
  const send = async (row: OutboxRow, deliver: Deliver): Promise<Delivered> => {
    const tried = { ...row, attempts: (row.attempts || 0) + 1 }
    try {
      await deliver(row.notification, row.id)
      put({ ...tried, state: 'delivered' })
      return { ok: true }
    } catch (failure) {
      const error = messageOf(failure)
      put({ ...tried, state: 'failed-delivery', error })
      return { ok: false, reason: 'delivery-defect', error, settled: true }
    }
  }
  return {
    store,
    record(job, notification) {
      const jobId = textOf(job)
      const told = isRecord(notification) ? notification : null
      const row: OutboxRow = {
        ...{ id: `outbox-${jobId}`, jobId, notification: told },
        ...{ state: 'pending', attempts: 0, at: Date.now() },
      }
      put(row)
      return row
    },
    async deliver(given, deliver) {
      if (!isRow(given)) return { ok: false, reason: 'no-row' }
      const row = given
      // The caller's copy may be older than what has happened since.
      if (all().some(({ id, at, state }) => id === row.id && at === row.at && state === 'delivered'))
        return { ok: true }
      const sending = underway.get(row.id) ?? send(row, deliver).finally(() => underway.delete(row.id))
      underway.set(row.id, sending)
      return sending
    },
    pending: () => all().filter(({ state }) => state === 'pending'),
  }
}
