/*
 * Follows a gate session through its two memories: the latch, which keeps refusals by kind and
 * target until they are reset, and the escalations, which are recorded with a reason and an
 * approver and can be used once. A caller's second look may tighten a decision but not loosen it,
 * and a used escalation does not lift a refusal.
 */
import { expect, test, vi } from 'vitest'
import { createGateSession } from '#rules/safety/gate-session'
import type { CommandVerdict, GateOperation } from '#rules/safety/safety-gate'

const sudo: GateOperation = { kind: 'run', target: 'sudo ls' }
const list: GateOperation = { kind: 'run', target: 'ls' }
/**
 * The clock stands still at 5000, so latch times and escalation ids can be compared exactly.
 */
const start = () => createGateSession(() => 5000)

test('what was blocked stays blocked until it is reset', () => {
  const session = start()
  const recheck = vi.fn(() => null)
  expect(session.decideChecked(sudo, recheck)).toEqual({
    decision: 'BLOCK',
    reason: 'privilege escalation is never run',
  })
  expect(session.decideChecked(sudo, recheck)).toEqual({
    decision: 'BLOCK',
    reason: 'latched BLOCK: privilege escalation is never run',
  })
  // The count covers both decisions above: refusing twice must not mean looking twice.
  expect(recheck).toHaveBeenCalledOnce()
  // The key is kind, line break, target. The stored reason is the bare one; “latched BLOCK:” is
  // added only in the answer.
  expect([...session.latch]).toEqual([['run\nsudo ls', { reason: 'privilege escalation is never run', at: 5000 }]])
  expect(session.decideChecked(list).decision).toBe('SAFE')

  session.resetLatch('run', 'sudo ls')
  // Still refused, but without the prefix: a reset makes the gate judge afresh, it does not permit
  // anything.
  expect(session.decideChecked(sudo).reason).toBe('privilege escalation is never run')
})

/**
 * This address gets ASK by itself, which gives a “safe” second look something it could wrongly
 * loosen.
 */
const address: GateOperation = { kind: 'fetch', target: 'http://5.6.7.8/' }

// A block without a reason gets a stock one. A second look that throws counts like one that
// returns null: the first decision stands.
test.each<[string, GateOperation, () => CommandVerdict | null, string, string]>([
  ['block', list, () => ({ verdict: 'block', reason: '' }), 'BLOCK', 're-checked at dispatch'],
  ['block with a reason', list, () => ({ verdict: 'block', reason: 'gone' }), 'BLOCK', 'gone'],
  ['safe', address, () => ({ verdict: 'safe', reason: '' }), 'ASK', 'an IP-literal host needs approval'],
  ['nothing', list, () => null, 'SAFE', 'read-only command'],
  [
    'an error',
    list,
    () => {
      throw new Error('no rules')
    },
    'SAFE',
    'read-only command',
  ],
])('a second look can only make the answer stricter: %s', (_, operation, recheck, decision, reason) => {
  const session = start()
  expect(session.decideChecked(operation, recheck)).toEqual({ decision, reason })
  // Only a BLOCK is remembered; ASK and SAFE leave the latch empty.
  expect(session.latch.size).toBe(decision === 'BLOCK' ? 1 : 0)
})

test('another kind or another spelling of the target is another operation', () => {
  const session = start()
  session.decideChecked({ kind: 'fetch', target: 'http://localhost/' })
  expect(session.decideChecked({ kind: 'open', target: 'http://localhost/' }).reason).not.toMatch(/^latched/)
  // The blank at the end is enough for a new key, as targets are not trimmed for the latch.
  expect(session.decideChecked({ kind: 'fetch', target: 'http://localhost/ ' }).reason).not.toMatch(/^latched/)
})

test('an escalation needs a reason and an approver, and serves once', () => {
  const session = start()
  expect(session.escalate(sudo, ' ', 'Ada')).toEqual({ ok: false, reason: 'an escalation needs a justification' })
  expect(session.escalate(sudo, 'update', '')).toEqual({ ok: false, reason: 'an escalation needs an approver' })
  // Number 1, although two requests came before: refused ones use up no number.
  expect(session.escalate(sudo, 'update', 'Ada')).toEqual({ ok: true, id: 'esc-1-5000' })
  expect(session.escalate(null, 'update', 'Ada')).toEqual({ ok: true, id: 'esc-2-5000' })

  // `used` is already true in the record that the first use hands back.
  const record = { id: 'esc-1-5000', op: sudo, justification: 'update', approvedBy: 'Ada', at: 5000, used: true }
  expect(session.useEscalation('esc-1-5000')).toEqual({ ok: true, record })
  expect(session.useEscalation('esc-1-5000')).toEqual({ ok: false, reason: 'escalation already used' })
  expect(session.useEscalation('esc-3-5000')).toEqual({ ok: false, reason: 'no such escalation' })
  expect(session.decideChecked(sudo).decision).toBe('BLOCK')
})
