import { newId } from '#core/ids'

/** The points of the way from a message to what is done about it: */
export interface TracePoints {
  /** the attempt begins, */
  A: { promptVersion: string; promptHasDescribeFirst: boolean; promptHasDescribeFirstExample: boolean }
  /** a leg has answered, or failed, */
  B: { provider: string; responseLen: number; outcome: string }
  /** its answer was read as JSON, */
  C: { parsed: boolean; reason: string }
  /** the checks have spoken, */
  D: { intent: string; ok: boolean; reason: string }
  /** also on a wish to describe first, */
  E: { invoked: true; defaulted: boolean }
  /** the message is understood or not, */
  F: { intent: string; reason: string }
  /** what was not understood is tried otherwise, */
  G: { ran: true; fallthrough: boolean }
  /** and the turn goes on. */
  H: { handled: boolean }
}

/** For developers alone: codes and counts of one turn, never words of the message. */
export interface Trace {
  id: string
  records: ({ id: string; point: keyof TracePoints; at: number } & Record<string, unknown>)[]
}

declare module '#core/generation' {
  interface Generation {
    trace35?: Trace
  }
}

declare global {
  interface Window {
    /** Of the turn that has spoken last. */
    __describeFirstTrace35?: Trace['records']
  }
}

export function newDescribeFirstTraceId35(): string {
  return newId('dft35-')
}

export function newTrace(): Trace {
  const trace: Trace = { id: newDescribeFirstTraceId35(), records: [] }
  window.__describeFirstTrace35 = trace.records
  return trace
}

export function logDescribeFirstTrace35<Point extends keyof TracePoints>(
  trace: Trace | undefined,
  point: Point,
  detail: TracePoints[Point],
): void {
  if (!trace) return
  const record = { id: trace.id, point, at: Date.now(), ...detail }
  trace.records.push(record)
  window.__describeFirstTrace35 = trace.records
  console.info(`[DESCRIBE_FIRST_TRACE_35] ${JSON.stringify(record)}`)
}
