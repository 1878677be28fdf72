/*
 * Pins the behaviour of a log of numbered records: how numbering continues, what a snapshot holds,
 * what is derived from the rows, and how a saved log is revived. Further tests cover the
 * validator, the counts of work per job and catching up from a cursor. Damaged input is expected
 * to give an empty or negative result instead of an exception.
 */
import { expect, test } from 'vitest'
import {
  createEventLog,
  type EventRecord,
  foldConsumedWork,
  protectFirstRecord,
  reviveEventLog,
  syncSince,
  validateEventLog,
  watermarkCursor,
} from '#rules/records/event-log'

/**
 * A constant clock marks appended rows with 7, while rows built by hand carry 1.
 */
const clock = () => 7
const row = (seq: number, type = 'note', data: unknown = null): EventRecord => ({ seq, at: 1, type, data })
const rows = (...seqs: number[]) => seqs.map((seq) => row(seq))
const logOf = (...written: [type: string, data: unknown][]) => {
  const log = createEventLog(null, clock)
  for (const [type, data] of written) log.append(type, data)
  return log
}

test('numbers go on where the last kept record ends', () => {
  const log = createEventLog({ records: rows(8, 9), dropped: 7 }, clock)
  expect(log.append()).toEqual({ seq: 10, at: 7, type: 'note', data: null })
  expect(log.snapshot()).toEqual({ kind: 'event-log', records: log.records, dropped: 7, total: 10 })
  // Whoever drops old rows has to raise the dropped count as well. Here 2 kept and 8 dropped still
  // make 10, so the total doesn't shrink.
  log.records.shift()
  log.dropped += 1
  expect([log.kept, log.total]).toEqual([2, 10])
  expect(createEventLog(null, clock).append('x', 0)).toEqual({ seq: 1, at: 7, type: 'x', data: 0 })
  // Entries that aren't records don't disturb the numbering, which goes on from 4.
  expect(createEventLog({ records: [row(4), null, 'odd'] }, clock).append().seq).toBe(5)
})

test('neither seed nor snapshot shares its list', () => {
  const seed = { records: rows(1) }
  const log = createEventLog(seed, clock)
  const before = log.snapshot()
  log.append()
  expect([seed.records.length, before.records.length]).toEqual([1, 1])
})

test('a summary names the last row before it and removes none', () => {
  const log = logOf(['a', 1], ['b', 2])
  // The summary is itself row 3, so it points to row 2, the last one it covers.
  expect(log.shadowSummary('short').data).toEqual({ text: 'short', upToSeq: 2 })
  expect(log.kept).toBe(3)
  expect(createEventLog(null, clock).shadowSummary().data).toEqual({ text: '', upToSeq: 0 })
})

/**
 * "constructor" is also a property that plain objects inherit, so looking a type up by name must
 * not mistake it for a known one. The last message has no data at all.
 */
const written: [string, unknown][] = [
  ['system', { text: 'old' }],
  ['message', { role: 'user', content: 'Hi' }],
  ['tool-result', { title: 'Fetched', content: 'page' }],
  ['system', { text: 'new' }],
  ['job', { jobId: 'j', state: 'advertised', note: 'Queued' }],
  ['constructor', null],
  ['message', null],
]

test('request and transcript are derived from the rows', () => {
  const log = logOf(...written)
  // Only the latest system text counts, and it comes first although it was written fourth.
  expect(log.deriveRequest()).toEqual([
    { role: 'system', content: 'new' },
    { role: 'user', content: 'Hi' },
    { role: 'tool', content: 'page' },
  ])
  expect(log.deriveTranscript()).toEqual([
    { role: 'user', content: 'Hi', at: 7 },
    { role: 'system', content: 'Queued', at: 7 },
  ])
})

test('a revived log has the names of today', () => {
  // The false total of 99 is not taken over: 7 rows and 3 dropped ones make 10.
  const log = reviveEventLog({ ...logOf(...written).snapshot(), dropped: 3, total: 99 }, clock)
  const delta = 'message.part.delta'
  expect(log.records.map((record) => record.type)).toEqual([
    'system',
    delta,
    delta,
    'system',
    'job',
    'constructor',
    delta,
  ])
  expect(log.total).toBe(10)
  expect(log.deriveRequest().map((message) => message.role)).toEqual(['system', 'user'])
  // The former tool result is now a message part without a role, so it appears in the transcript
  // and no longer in the request.
  expect(log.deriveTranscript()).toContainEqual({ role: undefined, content: 'page', at: 7 })
})

test.each([undefined, { kind: 'feed', records: rows(1) }, { kind: 'event-log', records: {} }, 'event-log'])(
  '%j revives as an empty log',
  (snapshot) => {
    expect(reviveEventLog(snapshot, clock).total).toBe(0)
  },
)

const job = (seq: number, state: string, jobId = 'j1') => row(seq, 'job', { jobId, state })
const backwards = 'job j1: state moved backwards (started -> advertised)'

// Repeating a job state is allowed, going back is not. A job that ends as started is reported as
// unresolved. The file count is compared with the manifest only when there is one. In the last row
// the job id can't be converted to a string, and the exception becomes one more violation after
// those already found.
test.each([
  [{ records: rows(1, 2, 2) }, ['seq 2: not strictly increasing']],
  [{ records: [row(1), null, row(2)] }, ['seq undefined: not strictly increasing']],
  [{ records: rows(1, 2), dropped: 0, total: 3 }, ['$: kept + dropped (2) !== total (3)']],
  [{ records: [row(1, 'x', { ref: 1 })] }, ['seq 1: reference points forwards (ref 1)']],
  [{ records: [job(1, 'started'), job(2, 'advertised')] }, [backwards]],
  [{ records: [job(1, 'advertised'), job(2, 'advertised'), job(3, 'resolved')] }, []],
  [{ records: [job(1, 'started')] }, ['job j1: left started, never resolved']],
  [{ records: [job(1, 'lost')] }, ['job j1: unknown state lost']],
  [
    { records: [row(1, 'build-finish', { manifest: ['a'], filesWritten: 2 })] },
    ['seq 1: files-written (2) !== manifest length (1)'],
  ],
  [{ records: [row(1, 'build-finish', { manifest: ['a'], filesWritten: null })] }, []],
  [null, ['$: not an event log']],
  [
    { records: [row(2), row(1, 'job', { jobId: { toString: 1 }, state: 'started' })] },
    ['seq 1: not strictly increasing', '$: validator failed: Cannot convert object to primitive value'],
  ],
])('%j breaks these rules: %j', (log, violations) => {
  expect(validateEventLog(log)).toEqual({ ok: violations.length === 0, violations })
})

test('done work is counted for each job', () => {
  const work = (outcome: string, jobId?: string): [string, unknown] => ['work', { outcome, jobId: jobId ?? null }]
  // Work without a job is counted under "chat". An outcome that is none of the three counted ones
  // still gives its job an entry of zeros. "__proto__" has to appear as an ordinary key, which
  // plain assignment on a normal object wouldn't achieve.
  const log = logOf(work('handled', 'j1'), work('handled', 'j1'), work('claimed-dropped'), work('started', '__proto__'))
  const counts = foldConsumedWork(log)
  expect(counts).toMatchObject({ handled: 2, claimedButDropped: 1, cancelledBeforeStart: 0 })
  expect(Object.entries(counts.byJob)).toEqual([
    ['j1', { handled: 2, claimedButDropped: 0, cancelledBeforeStart: 0 }],
    ['chat', { handled: 0, claimedButDropped: 1, cancelledBeforeStart: 0 }],
    ['__proto__', { handled: 0, claimedButDropped: 0, cancelledBeforeStart: 0 }],
  ])
  expect(foldConsumedWork(null)).toMatchObject({ handled: 0, byJob: {} })
})

// There is a gap when rows right after the cursor are no longer kept: after 5 the log starts at 8,
// so 6 and 7 are lost. A cursor at the last row misses nothing. The returned cursor is the last
// kept number, or 0 for an empty log.
test.each([
  [[4, 5, 6, 7], 5, [6, 7], false],
  [[8, 9, 10], 5, [8, 9, 10], true],
  [[8, 9, 10], 10, [], false],
  [[], 0, [], false],
])('the rows %j after %i are %j, with a gap: %s', (seqs, cursor, after, gap) => {
  const log = { records: rows(...seqs) }
  expect(syncSince(log, cursor)).toEqual({ records: rows(...after), cursor: seqs.at(-1) ?? 0, gap })
})

test('an unreadable log', () => {
  expect(watermarkCursor(undefined)).toBe(0)
  // A cursor of 5 against a log without rows counts as a gap, and the cursor goes back to 0.
  expect(syncSince({} as never, 5)).toEqual({ records: [], cursor: 0, gap: true })
  expect(protectFirstRecord(null)).toEqual({ ok: false, reason: 'first-record check failed' })
})

test('the first record stays as it was', () => {
  // An empty log passes because it has no first record that could have been changed, whereas an
  // unreadable one fails.
  expect(protectFirstRecord({ records: [] })).toEqual({ ok: true })
  expect(protectFirstRecord({ records: rows(1) })).toEqual({ ok: true })
  const shadowed = { ...row(1), shadowed: true }
  expect(protectFirstRecord({ records: [shadowed] })).toEqual({ ok: false, reason: 'first record was shadowed' })
})
