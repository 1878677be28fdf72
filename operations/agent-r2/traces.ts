/*
 * Follows a run from its start to its export. Traces and spans are plain records of the caller:
 * they are created running, changed in place when they end, and then copied, compacted or redacted
 * for others to see. Exports pass through redaction before and after a processor, and count as
 * done only when the receiver confirms them. The rest turns events, rows and errors into short
 * records for logs, dashboards and retry decisions.
 */
import { newId } from '#core/ids'
import {
  callable,
  clean,
  copy,
  demand,
  failing,
  isConfirmed,
  memberOf,
  mostEntries,
  newest,
  type Refusal,
  reasonOf,
  redact,
  refuse,
  timeFrom,
  wholeCopy,
  wholeNumber,
} from '#operations/agent-r2/frame'
import { adapterOf, ask } from '#operations/kit/adapters'
import { copier } from '#operations/kit/copy'
import { type Given, textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

/** When the steps of a run began and how they ended. What was said in them never leaves with a trace. */

const endings = ['completed', 'failed', 'cancelled'] as const

/**
 * While a record is running, endedAt is null. Both fields change together in end, which is the one
 * place here that closes a record.
 */
interface Timed {
  id: string
  startedAt: number
  endedAt: number | null
  status: 'running' | (typeof endings)[number]
}

export interface Span extends Timed {
  parentId: string | null
  kind: string
  attributes: Record<string, unknown>
}

export interface Trace extends Timed {
  runId: string
  metadata: Record<string, unknown>
  spans: Span[]
}

/**
 * The common start of traces and spans, with the kind as prefix of the identifier.
 */
const begun = (kind: string): Timed => ({
  id: newId(`${kind}-`, 8),
  startedAt: Date.now(),
  endedAt: null,
  status: 'running',
})

export function createTraceR2(runId: unknown, metadata?: unknown): Trace {
  return { ...begun('trace'), runId: clean(runId, 180), metadata: redact(recordOf(metadata)), spans: [] }
}

/** The span is added to the trace, which belongs to the caller. */
export function createDefaultSpanR2(trace: unknown, kind?: unknown, parentId?: unknown, attributes?: unknown): Span {
  // The parent isn't looked up in the trace; its identifier is taken as given, and an empty one
  // makes a top-level span.
  demand(isRecord(trace), 'A trace')
  const span: Span = {
    ...begun('span'),
    parentId: clean(parentId, 180) || null,
    kind: clean(kind, 80) || 'operation',
    attributes: redact(recordOf(attributes)),
  }
  // The same object is put into the trace and returned, so finishing the returned span shows in
  // the trace. A trace without a list of spans gets a new one.
  if (Array.isArray(trace.spans)) trace.spans.push(span)
  else trace.spans = [span]
  return span
}

/** False, and nothing changed, when it has ended already. */
export function finishTraceSpanR2(span: unknown, status?: unknown, attributes?: unknown): boolean {
  // Ending has to succeed before the attributes are touched, so those that arrive for an ended
  // span are dropped. Otherwise new attributes win over old ones of the same name, and the joined
  // record is redacted again.
  if (!isRecord(span) || !end(span, status)) return false
  if (isRecord(attributes)) span.attributes = redact({ ...recordOf(span.attributes), ...attributes })
  return true
}

/** Steps that are still open end with it, in the same way. */
export function finishTraceR2(trace: unknown, status?: unknown): boolean {
  if (!isRecord(trace) || !end(trace, status)) return false
  // The trace's own status is passed on, not the argument, because end may have replaced an
  // unknown one. Spans that ended earlier keep their time and status.
  for (const span of listOf(trace.spans)) if (isRecord(span)) end(span, trace.status)
  return true
}

/**
 * The first ending wins: a second call changes nothing and answers false. A missing or unknown
 * status counts as completed.
 */
function end(timed: Record<string, unknown>, status: unknown): boolean {
  if (timed.endedAt) return false
  timed.endedAt = Date.now()
  timed.status = endings.find((ending) => ending === status) ?? 'completed'
  return true
}

/** With `isCompact`, each span has the number of its children in place of its attributes. */
export function compactTraceR2(trace: unknown, isCompact?: unknown): Record<string, unknown> {
  const whole = copy(recordOf(trace))
  // Without isCompact, or without a list of spans, the copy goes back with its attributes still in
  // it.
  if (!isCompact || !Array.isArray(whole.spans)) return whole
  const spans = whole.spans.map(recordOf)
  // One pass counts the children by parent, so the spans needn't be searched again for each one.
  // With a at the top and b and c below it, the map holds 1 for null and 2 for a; a gets 2, b and
  // c get 0.
  const children = new Map<unknown, number>()
  for (const { parentId } of spans) children.set(parentId, (children.get(parentId) ?? 0) + 1)
  const compact = spans.map(({ id, parentId, kind, startedAt, endedAt, status }) => {
    return { id, parentId, kind, startedAt, endedAt, status, childCount: children.get(id) ?? 0 }
  })
  return { ...whole, spans: compact }
}

const withoutContent = copier({
  ...wholeCopy,
  unsafe: [],
  secret: '[content redacted]',
  // The pattern covers the whole name in any case: Output is hidden, outputTokens is not.
  isSecret: (name) => /^(?:input|output|content|prompt|message|body|text)$/i.test(name),
})

/**
 * Only a literal false keeps the content, and even then the trace has gone through redact.
 */
export function redactTraceR2(trace: unknown, hidesContent?: unknown): unknown {
  const redacted = redact(trace ?? {})
  return hidesContent === false ? redacted : withoutContent(redacted).value
}

/** Each processor gets a copy; one that answers nothing leaves the trace as it was. */
export function processTraceR2(trace: unknown, processors: unknown): unknown {
  // Processors run in order, each on the result of the one before, starting from a trace without
  // content. An entry that isn't a function is passed over.
  return listOf(processors).reduce(
    (current, processor) => redact(callable(processor)?.(copy(current)) ?? current),
    redactTraceR2(trace),
  )
}

/** Whatever the processor adds, no content and no secret leaves. */
export function prepareRedactedExportR2(trace: unknown, processor?: unknown): unknown {
  // The first pass keeps content from the processor itself, the second catches what it adds. Any
  // falsy answer falls back to the first result, including changes the processor made to it in
  // place.
  const redacted = redactTraceR2(trace)
  return redactTraceR2(callable(processor)?.(redacted) || redacted)
}

/**
 * A call that merely ends without an error isn't enough; its answer has to confirm the sending.
 */
const isSent = (answer: unknown): boolean => answer === true || isConfirmed(answer)
const notConfigured = 'Trace export is not configured.'

/** Sends the oldest records of the caller's queue; they are taken from it once the exporter has confirmed them. */
export async function flushTraceBatchR2(
  queue: unknown,
  exporter: unknown,
  limit?: unknown,
): Promise<{ ok: true; sent: number; remaining: number } | Refusal> {
  const waiting = listOf(queue)
  const batch = waiting.slice(0, wholeNumber(limit, mostEntries, 1, mostEntries)).map(redact)
  // An empty queue is a success even without an exporter, since this comes before the exporter is
  // looked for.
  if (batch.length === 0) return { ok: true, sent: 0, remaining: 0 }
  const send = callable(exporter)
  if (!send) return refuse('trace_exporter_missing', notConfigured)
  return ask<{ ok: true; sent: number; remaining: number } | Refusal>(
    send,
    [batch],
    (answer) => {
      if (!isSent(answer)) return refuse('trace_flush_unconfirmed', 'The trace batch was not confirmed as sent.')
      // Until here the queue is untouched, so a failed or unconfirmed batch can be sent again.
      // Records added meanwhile stand behind the batch and stay: of 250 with a batch of 100, 150
      // remain. Removal goes by count from the front, so one flush must end before the next begins
      // on the same queue.
      waiting.splice(0, batch.length)
      return { ok: true, sent: batch.length, remaining: waiting.length }
    },
    failing('trace_flush_failed'),
  )
}

export async function exportTraceToBackendR2(
  trace: unknown,
  backend: unknown,
  options?: Given<'processor'>,
): Promise<{ ok: true } | Refusal> {
  // The payload is prepared before the backend is looked up, so the processor runs even when there
  // is nowhere to send to.
  const payload = prepareRedactedExportR2(trace, recordOf(options).processor)
  const send = adapterOf(backend, 'export')
  if (!send) return refuse('trace_backend_missing', notConfigured)
  return ask<{ ok: true } | Refusal>(
    send,
    [payload],
    (answer) =>
      isSent(answer) ? { ok: true } : refuse('trace_export_unconfirmed', 'The trace export was not confirmed.'),
    failing('trace_export_failed'),
  )
}

export interface SessionMetrics {
  sessions: number
  completed: number
  failed: number
  durationMs: number
  meanDurationMs: number
}

/** From rows with `ok` and `durationMs`. What doesn't say that it went well, didn't. */
export function summariseSessionMetricsR2(rows: unknown): SessionMetrics {
  const sessions = listOf(rows)
  const completed = sessions.filter(isConfirmed).length
  // Rows without a finite duration of at least 0 still count as sessions, but not for the mean.
  // Durations of 100, 201 and null give a sum of 301 and a mean of 150.5, rounded to 151. With no
  // durations the divisor is 1 and the mean 0.
  const times = sessions
    .map((row) => recordOf(row).durationMs)
    .filter((time): time is number => Number.isFinite(time) && (time as number) >= 0)
  const durationMs = times.reduce((sum, time) => sum + time, 0)
  const meanDurationMs = Math.round(durationMs / (times.length || 1))
  return { sessions: sessions.length, completed, failed: sessions.length - completed, durationMs, meanDurationMs }
}

/**
 * Keyed by event type. A type that isn't here reads "Work updated", while its own name stays in
 * kind.
 */
const summaries: Readonly<Record<string, string>> = {
  run_started: 'Work started',
  handoff_started: 'Work passed to another agent',
  tool_started: 'A tool started',
  tool_completed: 'A tool finished',
  approval_required: 'Waiting for approval',
  run_paused: 'Work paused',
  run_resumed: 'Work resumed',
  run_completed: 'Work completed',
  run_failed: 'Work failed',
}

export interface StatusLine {
  at: number
  kind: string
  summary: string
  detail: string
  status: string
}

export function humaniseAgentEventR2(event: unknown): StatusLine {
  const { at, type, detail, status } = recordOf(event)
  const kind = clean(type, 80)
  return {
    at: timeFrom(at) ?? Date.now(),
    kind,
    summary: memberOf(summaries, kind) ?? 'Work updated',
    detail: clean(redact(detail), 300),
    status: clean(status, 60),
  }
}

export interface DashboardSnapshot {
  version: 1
  generatedAt: number
  traces: unknown[]
  runs: { id: string; status: string; startedAt: number | null; endedAt: number | null; events: StatusLine[] }[]
  metrics: SessionMetrics
  /** For whoever shows it: the traces themselves are whole. */
  compact: boolean
}

export function buildOperatorDashboardSnapshotR2(
  traces: unknown,
  runs: unknown,
  options?: Given<'compact'>,
): DashboardSnapshot {
  const rows = listOf(runs).map((run) => {
    const { id, status, startedAt, endedAt, events } = recordOf(run)
    return {
      id: clean(id, 180),
      status: clean(status, 60),
      startedAt: timeFrom(startedAt),
      endedAt: timeFrom(endedAt),
      events: newest(listOf(events), 30).map(humaniseAgentEventR2),
    }
  })
  // A run that still goes on has neither succeeded nor failed.
  const ended = rows.filter(({ status }) => endings.some((ending) => ending === status))
  // The metrics cover all ended runs, even those that newest leaves out of the list. One
  // completed, one cancelled and one running give two sessions, one completed and one failed. A
  // run that lacks a start or an end has no duration.
  return {
    version: 1,
    generatedAt: Date.now(),
    traces: newest(listOf(traces)).map((trace) => redactTraceR2(trace)),
    runs: newest(rows),
    metrics: summariseSessionMetricsR2(
      ended.map(({ status, startedAt, endedAt }) => ({
        ok: status === 'completed',
        durationMs: startedAt && endedAt ? endedAt - startedAt : null,
      })),
    ),
    compact: recordOf(options).compact === true,
  }
}

const levels = ['debug', 'info', 'warn', 'error'] as const

export interface LogRecord {
  at: number
  level: (typeof levels)[number]
  event: string
  fields: Record<string, unknown>
}

export function createStructuredLogRecordR2(level: unknown, event: unknown, fields?: unknown): LogRecord {
  // Case doesn't matter, so WARN becomes warn. An unknown level such as fatal is logged as info.
  const given = textFrom(level).toLowerCase()
  return {
    at: Date.now(),
    level: levels.find((name) => name === given) ?? 'info',
    event: clean(event, 120),
    fields: redact(recordOf(fields)),
  }
}

export interface RunFailure {
  category: 'cancelled' | 'transient' | 'permanent'
  retryable: boolean
  message: string
  code: string
}

/** Whether it is worth trying again. Errors come from everywhere, so their words have to tell. */
export function classifyRunFailureR2(error: unknown): RunFailure {
  // An error without a code is known by its name, and without either as unknown.
  const { code: given, name } = recordOf(error)
  const code = clean(given || name || 'unknown', 100).toLowerCase()
  const message = reasonOf(error) || 'The run failed.'
  const told = `${code} ${message.toLowerCase()}`
  // The words may stand anywhere in the code or the message: a code of 503 is transient, one of
  // 400 alone permanent.
  const retryable = /network|offline|timeout|temporar|overload|503|502|429/.test(told)
  // Cancelling is looked for first, but retryable is worked out apart from it: "network request
  // aborted" is cancelled and retryable at once.
  const category = /abort|cancel/.test(told) ? 'cancelled' : retryable ? 'transient' : 'permanent'
  return { category, retryable, message, code }
}
