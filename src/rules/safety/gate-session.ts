/*
 * Wraps decide with memory that lasts as long as the session object. A decision looks in the latch
 * first, then asks the caller's recheck, then decide, and a BLOCK from either of the last two is
 * latched under the operation's kind and target. Escalations live in a map of their own: granting
 * or using one leaves the latch as it is, and only resetLatch removes an entry.
 */
import { type CommandVerdict, decide, type GateDecision, type GateOperation } from '#rules/safety/safety-gate'
import { safely, textOf } from '#rules/text'

export interface Latched {
  reason: string
  /** When it was blocked. */
  at: number
}

export interface Escalation {
  id: string
  op: GateOperation | null
  justification: string
  approvedBy: string
  at: number
  used: boolean
}

/** A look at the operation in the moment it is carried out. Only its "block" counts. */
export type Recheck = (operation: GateOperation) => CommandVerdict | null | undefined

type Refusal = { ok: false; reason: string }

export interface GateSession {
  /** What is blocked for the rest of the session, by kind, line break and target. */
  readonly latch: ReadonlyMap<string, Latched>
  decideChecked(operation: GateOperation, recheck?: Recheck | null): GateDecision
  escalate(operation: GateOperation | null, justification: string, approver: string): { ok: true; id: string } | Refusal
  useEscalation(id: string): { ok: true; record: Escalation } | Refusal
  resetLatch(kind: string, target: string): void
}

/** The safety gate with a memory: what was blocked once stays blocked, whatever is said about it later. */
export function createGateSession(clock: () => number): GateSession {
  const latch = new Map<string, Latched>()
  const escalations = new Map<string, Escalation>()

  function block(key: string, reason: string): GateDecision {
    latch.set(key, { reason, at: clock() })
    return { decision: 'BLOCK', reason }
  }

  return {
    latch,
    decideChecked(operation, recheck) {
      const key = keyOf(operation?.kind, operation?.target)
      const latched = latch.get(key)
      // The stored reason has no prefix, so repeated attempts don't pile up "latched BLOCK:".
      if (latched) return { decision: 'BLOCK', reason: `latched BLOCK: ${latched.reason}` }
      // A recheck that is absent, throws or gives another verdict than "block" settles nothing,
      // and decide still judges.
      const fresh = safely(() => recheck?.(operation), null)
      if (fresh?.verdict === 'block') return block(key, fresh.reason || 're-checked at dispatch')
      const decided = decide(operation)
      return decided.decision === 'BLOCK' ? block(key, decided.reason) : decided
    },
    escalate(operation, justification, approver) {
      if (!textOf(justification).trim()) return { ok: false, reason: 'an escalation needs a justification' }
      if (!approver) return { ok: false, reason: 'an escalation needs an approver' }
      const at = clock()
      // Entries are never removed, so the count keeps ids distinct even within one clock tick: the
      // second one at 1000 is "esc-2-1000".
      const id = `esc-${escalations.size + 1}-${at}`
      escalations.set(id, { id, op: operation ?? null, justification, approvedBy: approver, at, used: false })
      return { ok: true, id }
    },
    useEscalation(id) {
      const record = escalations.get(id)
      if (!record) return { ok: false, reason: 'no such escalation' }
      if (record.used) return { ok: false, reason: 'escalation already used' }
      // Marked before it is handed out, so a second use of the same id is refused.
      record.used = true
      return { ok: true, record }
    },
    resetLatch(kind, target) {
      latch.delete(keyOf(kind, target))
    },
  }
}

/**
 * resetLatch has to build the same key as decideChecked, or the entry would stay.
 */
function keyOf(kind: unknown, target: unknown): string {
  return `${textOf(kind)}\n${textOf(target)}`
}
