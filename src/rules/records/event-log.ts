/*
 * Keeps a chat's history as a numbered list that grows through `append`, and computes the rest
 * from that list on demand: the model's messages, the transcript, the work counts and a reader's
 * position. `snapshot` gives the saved form, which `reviveEventLog` turns back into a live log
 * with current type names. A seed's records are taken in unchecked, so the readers guard against
 * malformed ones. Appending, summaries and syncing all rest on the last numeric `seq`.
 */
import { safely, textOf } from '#rules/text'

export interface EventRecord {
  /** Grows by one with each record. */
  seq: number
  at: number
  type: string
  /** Any JSON value; what it holds depends on the type. */
  data: unknown
}

/** The saved form of a chat's log. */
export interface EventSnapshot {
  kind: 'event-log'
  /** Oldest first. */
  records: EventRecord[]
  /** How many older records the cap has removed. */
  dropped: number
  /** Kept and dropped. */
  total: number
}

export interface ModelMessage {
  role: unknown
  content: unknown
}

export interface TranscriptLine extends ModelMessage {
  at: number
}

/** Records are only ever added. A summary stands beside the rows that it sums up. */
export interface EventLog {
  kind: 'event-log'
  records: EventRecord[]
  dropped: number
  readonly total: number
  readonly kept: number
  append(type?: string, data?: unknown): EventRecord
  snapshot(): EventSnapshot
  deriveRequest(): ModelMessage[]
  deriveTranscript(): TranscriptLine[]
  shadowSummary(text?: string): EventRecord
}

/** A log to read: the live one or its snapshot. */
export type ReadableLog = Pick<EventSnapshot, 'records'> | null | undefined

export const EVENT_TYPE_MAP132: Readonly<Record<string, string>> = {
  'tool-result': 'message.part.delta',
  message: 'message.part.delta',
  'permission.asked': 'permission.asked',
  'permission.replied': 'permission.replied',
  'question.asked': 'question.asked',
  'question.replied': 'question.replied',
  'question.rejected': 'question.rejected',
  'todo.updated': 'todo.updated',
  'session.updated': 'session.updated',
}

export function mapEventType132(type: string): string {
  // Looks only at own keys, so a type such as "constructor" comes back as it is and not as an
  // inherited function.
  return Object.hasOwn(EVENT_TYPE_MAP132, type) ? EVENT_TYPE_MAP132[type]! : type
}

export function createEventLog(
  seed: { records?: unknown; dropped?: unknown } | null | undefined,
  clock: () => number,
): EventLog {
  return {
    kind: 'event-log',
    records: Array.isArray(seed?.records) ? [...seed.records] : [],
    dropped: typeof seed?.dropped === 'number' ? seed.dropped : 0,
    // Computed on each read, so it can't drift from its parts: 3 kept and 2 dropped give 5. Like
    // the methods it needs `this`, so they must be called on the log.
    get total() {
      return this.records.length + this.dropped
    },
    get kept() {
      return this.records.length
    },
    append(type, data) {
      // The number follows the last one in the list, not the list's length, so numbering continues
      // after older records were removed: with 7 and 8 kept, the next is 9. Missing data becomes
      // null, while 0 and false stay.
      const record = { seq: watermarkCursor(this) + 1, at: clock(), type: type || 'note', data: data ?? null }
      this.records.push(record)
      return record
    },
    snapshot() {
      // The array is copied, so later appends don't reach the snapshot, but the records in it are
      // the same objects as in the log.
      return { kind: this.kind, records: [...this.records], dropped: this.dropped, total: this.total }
    },
    deriveRequest() {
      return requestOf(this.records)
    },
    deriveTranscript() {
      return this.records.flatMap(transcriptOf)
    },
    shadowSummary(text) {
      // The cursor is read before `append` runs, so `upToSeq` names the last record before the
      // summary: after record 7 it is 7, and the summary itself becomes 8.
      return this.append('summary', { text: text ?? '', upToSeq: watermarkCursor(this) })
    },
  }
}

/** A stored log, with the names that its records have today. What is no log becomes an empty one. */
export function reviveEventLog(snapshot: unknown, clock: () => number): EventLog {
  const stored = (snapshot ?? {}) as Partial<EventSnapshot>
  if (stored.kind !== 'event-log' || !Array.isArray(stored.records)) return createEventLog(null, clock)
  const records = stored.records.map((record) =>
    typeof record?.type === 'string' ? { ...record, type: mapEventType132(record.type) } : record,
  )
  return createEventLog({ records, dropped: stored.dropped }, clock)
}

/**
 * A live log may hold "message" while a revived one holds the renamed type, so both count.
 */
const isMessage = (record: EventRecord) => record?.type === 'message' || record?.type === 'message.part.delta'

/** The fields of a record's data, none when it has no record there. */
function dataOf(record: EventRecord): Record<string, unknown> {
  return record?.data && typeof record.data === 'object' ? (record.data as Record<string, unknown>) : {}
}

function requestOf(records: readonly EventRecord[]): ModelMessage[] {
  // The search runs from the end, so a later system text replaces earlier ones. The one found goes
  // first in the request, wherever it stood in the log.
  const system = records.findLast((record) => record?.type === 'system' && typeof dataOf(record).text === 'string')
  const messages = records.flatMap((record) => {
    const { role, content } = dataOf(record)
    if (isMessage(record) && role) return [{ role, content: content ?? '' }]
    return record?.type === 'tool-result' && record.data ? [{ role: 'tool', content: textOf(content) }] : []
  })
  return system ? [{ role: 'system', content: dataOf(system).text }, ...messages] : messages
}

function transcriptOf(record: EventRecord): TranscriptLine[] {
  const { role, content, note } = dataOf(record)
  if (isMessage(record) && record.data) return [{ role, content: content ?? '', at: record.at }]
  return record?.type === 'job' && note ? [{ role: 'system', content: textOf(note), at: record.at }] : []
}

const jobStates = ['advertised', 'started', 'resolved']

/** Lists everything that is wrong with a log, not only the first thing. */
export function validateEventLog(log: unknown): { ok: boolean; violations: string[] } {
  const violations: string[] = []
  try {
    // Pushed one at a time so that what was found before a throw is still reported; spreading the
    // generator into one `push` would lose it.
    for (const violation of violationsOf((log ?? {}) as Partial<EventSnapshot>)) violations.push(violation)
  } catch (error) {
    violations.push(`$: validator failed: ${(error as Error).message}`)
  }
  return { ok: violations.length === 0, violations }
}

function* violationsOf({ records, dropped, total }: Partial<EventSnapshot>): Generator<string> {
  if (!Array.isArray(records)) {
    yield '$: not an event log'
    return
  }
  const sum = records.length + (dropped ?? 0)
  if (total !== undefined && total !== sum) yield `$: kept + dropped (${sum}) !== total (${total})`

  let previous = 0
  const jobs = new Map<unknown, unknown[]>()
  for (const record of records as EventRecord[]) {
    const seq = record?.seq
    const { ref, jobId, state } = dataOf(record)
    if (!(typeof seq === 'number' && seq > previous)) yield `seq ${seq}: not strictly increasing`
    // Moves on even after a complaint, so one misplaced number isn't held against the records
    // behind it: 1, 5, 3, 4 complains of 3 alone.
    if (typeof seq === 'number') previous = seq
    if (typeof ref === 'number' && ref >= seq) yield `seq ${seq}: reference points forwards (ref ${ref})`
    if (record?.type !== 'job' || !jobId) continue
    if (!jobs.has(jobId)) jobs.set(jobId, [])
    if (state) jobs.get(jobId)!.push(state)
  }
  // Runs after the loop because a job's states have to be complete and in log order before they
  // are judged.
  for (const [job, states] of jobs) yield* jobViolations(job, states)
  for (const record of records as EventRecord[]) {
    const { manifest, filesWritten } = dataOf(record)
    if (record?.type !== 'build-finish' || !Array.isArray(manifest) || (filesWritten ?? null) === null) continue
    if (filesWritten !== manifest.length)
      yield `seq ${record.seq}: files-written (${filesWritten}) !== manifest length (${manifest.length})`
  }
}

function* jobViolations(job: unknown, states: unknown[]): Generator<string> {
  let highest = 0
  for (const state of states) {
    const rank = jobStates.indexOf(state as string)
    if (rank < 0) yield `job ${job}: unknown state ${state}`
    else if (rank < highest) yield `job ${job}: state moved backwards (${states.join(' -> ')})`
    // An unknown state ranks -1 and leaves the highest as it was. Advertised, resolved, started
    // rank 0, 2, 1, so the last is a step back; repeating a state or skipping one isn't.
    highest = Math.max(highest, rank)
  }
  if (states.at(-1) === 'started') yield `job ${job}: left started, never resolved`
}

export interface WorkCounts {
  handled: number
  claimedButDropped: number
  cancelledBeforeStart: number
}

const outcomes = new Map<unknown, keyof WorkCounts>([
  ['handled', 'handled'],
  ['claimed-dropped', 'claimedButDropped'],
  ['cancelled-before-start', 'cancelledBeforeStart'],
])
/**
 * A function, so that the total and each job get counters of their own; one shared object would
 * mix them up.
 */
const noWork = (): WorkCounts => ({ handled: 0, claimedButDropped: 0, cancelledBeforeStart: 0 })

/** What was really done, counted from the log each time; work outside a job counts under "chat". */
export function foldConsumedWork(log: ReadableLog): WorkCounts & { byJob: Record<string, WorkCounts> } {
  const all = noWork()
  const jobs = new Map<string, WorkCounts>()
  for (const record of recordsOf(log)) {
    if (record?.type !== 'work') continue
    const { jobId, outcome } = dataOf(record)
    const job = textOf(jobId) || 'chat'
    const counts = jobs.get(job) ?? noWork()
    // Stored before the outcome is looked up, so a job whose outcomes are all unknown still
    // appears, with zeros.
    jobs.set(job, counts)
    const counter = outcomes.get(outcome)
    if (!counter) continue
    all[counter] += 1
    counts[counter] += 1
  }
  return { ...all, byJob: Object.fromEntries(jobs) }
}

function recordsOf(log: ReadableLog): EventRecord[] {
  return Array.isArray(log?.records) ? log.records : []
}

/** The number of the last record, 0 when there is none. */
export function watermarkCursor(log: ReadableLog): number {
  return recordsOf(log).findLast((record) => typeof record?.seq === 'number')?.seq ?? 0
}

/** The records after a cursor. A gap says that some between the two are no longer kept. */
export function syncSince(log: ReadableLog, cursor: number): { records: EventRecord[]; cursor: number; gap: boolean } {
  if (!Array.isArray(log?.records)) return { records: [], cursor: 0, gap: true }
  const records = log.records.filter((record) => record?.seq > cursor)
  // With cursor 4 and records 7 and 8 left, the first isn't 5, so there is a gap. When nothing is
  // newer, none is reported.
  return { records, cursor: watermarkCursor(log), gap: records.length > 0 && records[0]!.seq !== cursor + 1 }
}

export function protectFirstRecord(log: ReadableLog): { ok: true } | { ok: false; reason: string } {
  return safely(
    () => {
      const first = log!.records[0] as (EventRecord & { shadowed?: unknown; replaced?: unknown }) | undefined
      // The flags are looked for on the record itself, not in its `data`, and must be exactly
      // true; an empty log passes.
      const changed = first?.shadowed === true || first?.replaced === true
      return changed ? { ok: false, reason: 'first record was shadowed' } : { ok: true }
    },
    { ok: false, reason: 'first-record check failed' },
  )
}
