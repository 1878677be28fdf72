/*
 * Keeps the state of a finished job's result and guards the commit of staged outputs.
 * `createDelivery` closes over one record that its methods check and then change, so the order of
 * calls decides the answers: claiming is optional, and handing out or withdrawing ends the path.
 * `twoPhaseCommit` keeps its state on the staged object itself. Refusals come back as values with
 * a reason.
 */
import { isRecord } from '#rules/record'
import { cut, textOf } from '#rules/text'

/** So much of a result travels with its notice. */
export const DELIVERY_INLINE_CAP = 2048

/** So often may a result that waits wake someone. */
export const DELIVERY_WAKE_CAP = 5

export interface DeliveryRecord {
  jobId: string | null
  inline: string
  truncated: boolean
  /** Someone has claimed the result and will come for it. */
  awaited: boolean
  claimedBy: string | null
  /**
   * Milliseconds or whatever else the given clock counts in; null until the first claim.
   */
  claimedAt: number | null
  handedOut: boolean
  handedTo: string | null
  wakeBudget: number
  /** Why it was taken back. */
  withdrawn: string | null
}

type Refusal = { ok: false; reason: string }

export interface Delivery {
  /**
   * The live record, not a copy: its fields change with later calls.
   */
  readonly record: DeliveryRecord
  claim(claimer?: string): { ok: true } | Refusal
  handOut(claimer?: string): { ok: true; text: string; truncated: boolean } | Refusal
  withdraw(reason?: string): { ok: true } | Refusal
  wake(): { ok: true; remaining: number } | Refusal
}

/** The result of a finished job, which is handed out exactly once. */
export function createDelivery(
  jobId: string | null | undefined,
  result: { text?: unknown } | null | undefined,
  clock: () => number,
): Delivery {
  // Anything but a string counts as an empty result, so a delivery can be made even from null.
  const text = typeof result?.text === 'string' ? result.text : ''
  const record: DeliveryRecord = {
    jobId: jobId ?? null,
    inline: cut(text, DELIVERY_INLINE_CAP),
    truncated: text.length > DELIVERY_INLINE_CAP,
    awaited: false,
    claimedBy: null,
    claimedAt: null,
    handedOut: false,
    handedTo: null,
    wakeBudget: DELIVERY_WAKE_CAP,
    withdrawn: null,
  }
  const refuse = (reason: string): Refusal => ({ ok: false, reason })

  return {
    record,
    // A later claim replaces an earlier one, so the last claimer holds the result. Each claim also
    // refills the wake budget.
    claim(claimer) {
      if (record.handedOut) return refuse('already handed out')
      if (record.withdrawn !== null) return refuse(`withdrawn: ${record.withdrawn}`)
      record.claimedBy = textOf(claimer) || 'user'
      record.claimedAt = clock()
      record.awaited = true
      record.wakeBudget = DELIVERY_WAKE_CAP
      return { ok: true }
    },
    // Without a claim anyone may take the result; with one, only the claimer. The checks run
    // before any field changes, so a refused attempt leaves the record as it was.
    handOut(claimer) {
      const taker = textOf(claimer) || 'user'
      if (record.handedOut) return refuse(`already handed out to ${record.handedTo}`)
      if (record.withdrawn !== null) return refuse(`withdrawn: ${record.withdrawn}`)
      if (record.claimedBy !== null && record.claimedBy !== taker) return refuse('held for another claimer')
      record.handedOut = true
      record.handedTo = taker
      record.awaited = false
      return { ok: true, text: record.inline, truncated: record.truncated }
    },
    // Refused after handing out, just as handing out is refused after this, so these methods never
    // set both marks. A claim does not prevent it.
    withdraw(reason) {
      if (record.handedOut) return refuse('already handed out')
      record.withdrawn = textOf(reason) || 'withdrawn'
      record.awaited = false
      return { ok: true }
    },
    // Counts down from five: the fifth call leaves 0 and still succeeds, the sixth is refused
    // until a claim refills the budget.
    wake() {
      if (record.wakeBudget <= 0) return refuse('wake budget spent')
      record.wakeBudget -= 1
      return { ok: true, remaining: record.wakeBudget }
    },
  }
}

export interface Staged {
  closed?: boolean
  committed?: boolean
}

/**
 * `discarded` is set only when the deciding result failed, which tells that case from an output
 * that is missing or already closed.
 */
export type Commit<Output> = { ok: true; staged: Output } | { ok: false; reason: string; discarded?: true }

/** Commits an output once the result that decides has succeeded. From then on nothing more is taken in. */
export function twoPhaseCommit<Output extends object>(
  staged: Output & Staged,
  succeeded: boolean,
): Commit<Output & Staged> {
  if (!isRecord(staged)) return { ok: false, reason: 'nothing is staged' }
  // Comes before the look at success, so a closed output is refused either way and never reported
  // as discarded.
  if (staged.closed) return { ok: false, reason: 'input is closed from staging onward' }
  if (!succeeded) {
    const reason = 'authoritative tool result did not succeed — capture discarded, input reopened'
    return { ok: false, reason, discarded: true }
  }
  // Marks the caller's own object. The next call with it finds `closed` set, which is what limits
  // an output to one commit.
  return { ok: true, staged: Object.assign(staged, { closed: true, committed: true }) }
}
