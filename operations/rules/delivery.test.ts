/*
 * Follows one result through claiming, handing out, withdrawing and waking, and then an output
 * through its commit. The tests call the methods in sequence on one object, since each answer
 * depends on what was called before. Refusals are compared word for word.
 */
import { expect, test } from 'vitest'
import { createDelivery, twoPhaseCommit } from '#operations/rules/delivery'

/**
 * The fixed clock makes `claimedAt` predictable.
 */
const deliver = (text = 'Build finished') => createDelivery('j1', { text }, () => 5000)

test('a result is handed out once', () => {
  const delivery = deliver()
  expect(delivery.handOut()).toEqual({ ok: true, text: 'Build finished', truncated: false })
  expect(delivery.handOut('scheduler')).toEqual({ ok: false, reason: 'already handed out to user' })
  expect(delivery.claim()).toEqual({ ok: false, reason: 'already handed out' })
  expect(delivery.withdraw()).toEqual({ ok: false, reason: 'already handed out' })
})

test('a claimed result waits for its claimer', () => {
  const delivery = deliver()
  expect(delivery.claim('scheduler')).toEqual({ ok: true })
  expect(delivery.record).toMatchObject({ claimedBy: 'scheduler', claimedAt: 5000, awaited: true })
  // With no name given the taker is "user", which is not the scheduler that holds the claim.
  expect(delivery.handOut()).toEqual({ ok: false, reason: 'held for another claimer' })
  expect(delivery.handOut('scheduler').ok).toBe(true)
  expect(delivery.record).toMatchObject({ handedTo: 'scheduler', awaited: false })
})

test('a result that was taken back is given to nobody', () => {
  const delivery = deliver()
  expect(delivery.withdraw().ok).toBe(true)
  expect(delivery.claim()).toEqual({ ok: false, reason: 'withdrawn: withdrawn' })
  // Withdrawing again is allowed and replaces the reason, which later refusals then quote.
  expect(delivery.withdraw('updated').ok).toBe(true)
  expect(delivery.handOut()).toEqual({ ok: false, reason: 'withdrawn: updated' })
})

test('it wakes someone five times, and again after a claim', () => {
  const delivery = deliver()
  const wakes = Array.from({ length: 6 }, () => delivery.wake())
  expect(wakes.map((wake) => (wake.ok ? wake.remaining : wake.reason))).toEqual([4, 3, 2, 1, 0, 'wake budget spent'])
  // A claim refills the budget to five, so the next wake leaves four.
  delivery.claim()
  expect(delivery.wake()).toEqual({ ok: true, remaining: 4 })
})

test('a long result is shortened, and says so', () => {
  expect(deliver('a'.repeat(3000)).handOut()).toEqual({ ok: true, text: 'a'.repeat(2048), truncated: true })
  // Exactly 2048 characters still fit; the mark is set from 2049 on.
  expect(deliver('a'.repeat(2048)).handOut()).toMatchObject({ truncated: false })
  expect(createDelivery(null, null, Date.now).record).toMatchObject({ jobId: null, inline: '' })
})

test('an output is committed after a success, and once', () => {
  const staged = { jobId: 'j1' }
  // A failed result leaves the staged object open, which is why the same object can be committed
  // next. That commit closes it, and the third call is refused.
  expect(twoPhaseCommit(staged, false)).toEqual({
    ok: false,
    reason: 'authoritative tool result did not succeed — capture discarded, input reopened',
    discarded: true,
  })
  expect(twoPhaseCommit(staged, true)).toEqual({ ok: true, staged: { jobId: 'j1', closed: true, committed: true } })
  expect(twoPhaseCommit(staged, true)).toEqual({ ok: false, reason: 'input is closed from staging onward' })
})
