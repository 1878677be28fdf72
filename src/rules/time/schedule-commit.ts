import { isRecord } from '#rules/record'
import { messageOf, safely } from '#rules/text'

/** A delivery that was seen to arrive, which is not yet the task having run. */
export interface Receipt {
  /** The time of the occurrence, as the caller names it. */
  occurrenceAt: unknown
  messageId: string | null
  at: number
  executed: boolean
  executedAt?: number
}

export interface DeliveryLog {
  receipts?: Receipt[]
  /** Older receipts were removed to save room. */
  pruned?: unknown
  earlierRecordsUnavailable?: boolean
}

export interface ScheduledTask {
  /** The moment of a one-off task: settled once, never worked out again. */
  scheduledAt?: number
  updatedAt?: number
  delivery?: DeliveryLog
}

type Refusal = { ok: false; reason: string }
type Answer = { ok: true } | Refusal

export function commitScheduledAt(task: ScheduledTask | null | undefined, instant: unknown): Answer {
  return change(task, (kept) => {
    const moment = Number(instant)
    if (!Number.isFinite(moment) || moment <= 0) return { ok: false, reason: 'scheduledAt needs a future instant' }
    kept.scheduledAt = moment
    return { ok: true }
  })
}

export interface Collapsed<Occurrence> {
  fire: Occurrence[]
  skipped: { at: number; reason: string }[]
}

/** After a time without service only the latest of the missed occurrences fires. */
export function collapseLatestOnly<Occurrence extends { at?: number }>(
  occurrences: readonly Occurrence[] | null | undefined,
): Collapsed<Occurrence> {
  const timeOf = ({ at }: Occurrence) => Number(at) || 0
  return safely(
    () => {
      const missed = [...(occurrences ?? [])].sort((one, other) => timeOf(one) - timeOf(other))
      const fire = missed.splice(-1)
      const reason = 'collapsed: only the latest fires after downtime'
      return { fire, skipped: missed.map((occurrence) => ({ at: timeOf(occurrence), reason })) }
    },
    { fire: [], skipped: [] },
  )
}

export function markReceipt(
  task: ScheduledTask | null | undefined,
  occurrenceAt: unknown,
  messageId: string | null | undefined,
  now: number,
): Answer {
  return change(task, (kept) => {
    kept.delivery ??= {}
    kept.delivery.receipts ??= []
    kept.delivery.receipts.push({ occurrenceAt, messageId: messageId ?? null, at: now, executed: false })
    if (kept.delivery.pruned) kept.delivery.earlierRecordsUnavailable = true
    return { ok: true }
  })
}

/** Marks the receipt of that message, or the newest one when the message is not known. */
export function markExecuted(
  task: ScheduledTask | null | undefined,
  messageId: string | null | undefined,
  now: number,
): Answer {
  return change(task ?? {}, ({ delivery }) => {
    const receipts = delivery?.receipts ?? []
    const receipt = receipts.find((one) => one.messageId === messageId) ?? receipts.at(-1)
    if (!receipt) return { ok: false, reason: 'no receipt to execute' }
    receipt.executed = true
    receipt.executedAt = now
    return { ok: true }
  })
}

export type WriteCheck = { ok: true; updatedAt: number } | (Refusal & { code?: 'schedule_conflict' })

/** Asked before a task is changed: a writer that has read an older state of it is turned away. */
export function checkConcurrency(
  task: ScheduledTask | null | undefined,
  expected: number | string | null | undefined,
  now: number,
): WriteCheck {
  return change<WriteCheck>(task, (kept) => {
    const current = Number(kept.updatedAt) || 0
    if (expected !== undefined && expected !== null && Number(expected) !== current)
      return { ok: false, code: 'schedule_conflict', reason: 'task changed since it was read' }
    kept.updatedAt = Math.max(now, current + 1)
    return { ok: true, updatedAt: kept.updatedAt }
  })
}

/** Tasks come from stores of many ages: one that cannot be changed is an answer, never a crash. */
function change<Result>(
  task: ScheduledTask | null | undefined,
  work: (task: ScheduledTask) => Result,
): Result | Refusal {
  if (!isRecord(task)) return { ok: false, reason: 'no task' }
  try {
    return work(task)
  } catch (error) {
    return { ok: false, reason: messageOf(error) }
  }
}
