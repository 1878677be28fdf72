/*
 * Pins the published names of R3 in their order, then checks under a faked clock that the rules
 * bound to the time read it when they are called. The second test stops time at 5000, runs rule
 * after rule on a few shared records, and moves on past the claim time to see the same task and
 * job grow stale. Real timers return after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { R3 } from '#operations/rules/r3'
import type { ScheduledTask } from '#rules/time/schedule-commit'

afterEach(() => vi.useRealTimers())

/** Renaming one of these breaks callers that no compiler checks. */
const published = `
  VERSION JOB_STATES jobTransition JOB_EVENT_TYPES JOB_EVENT_CAP jobEvent FINISH_BOUNDS checkFinish _cutAtSentence
  boundFinish nextJobGen jobGen genChanged noProgress SHELF_CAP shelfPush _foldName shelfFind SECRET_PATH_RE isSecretPath
  _normPath _inRoot classifyCommand _decodeIPv4 isPrivateAddress _rawHost checkUrl decide commitmentRecord isCommitment
  commitmentDone CLAIM_MS claimDue claimExpired publish publishEntry disposeEntry createGateSession DELIVERY_INLINE_CAP
  DELIVERY_WAKE_CAP createDelivery STOP_RULE resolveStopReason twoPhaseCommit finishEnvelope createTodoList
  createPlanFold commitScheduledAt collapseLatestOnly markReceipt markExecuted checkConcurrency planSteps`

test('outside callers find each rule by its name', () => {
  // Splitting at runs of whitespace makes line breaks in the list irrelevant, but order counts:
  // string keys keep the order in which the object literal lists them.
  expect(Object.keys(R3)).toEqual(published.trim().split(/\s+/))
  expect(R3.VERSION.app).toBe('7.0.191')
})

test('rules that need a clock get the real one', () => {
  // Has to come before the rules run: a gate session or delivery is handed the function Date.now
  // itself, and one made earlier would hold on to the real function.
  vi.useFakeTimers({ now: 5000 })
  const job = { status: 'building', activity: [] }
  R3.jobEvent(job, 'tool')
  expect(R3.noProgress(job).lastEventAt).toBe(5000)
  expect(R3.shelfPush([], {})[0]?.at).toBe(5000)
  const commitment = R3.commitmentRecord('run')
  expect(commitment).toMatchObject({ createdAt: 5000, tz: expect.stringMatching(/./) })
  expect(R3.commitmentDone(commitment).lastDoneAt).toBe(5000)
  const task = R3.claimDue({}, 'c_1')
  expect(R3.claimExpired(task)).toBe(false)
  const delivery = R3.createDelivery('j1')
  delivery.claim()
  expect(delivery.record.claimedAt).toBe(5000)
  const gate = R3.createGateSession()
  gate.decideChecked({ kind: 'run', target: 'sudo ls' })
  // The latch is keyed by kind and target, joined by a newline.
  expect(gate.latch.get('run\nsudo ls')?.at).toBe(5000)
  const scheduled: ScheduledTask = {}
  R3.markReceipt(scheduled, 4000)
  R3.markExecuted(scheduled)
  expect(scheduled.delivery?.receipts?.[0]).toMatchObject({ at: 5000, executedAt: 5000 })
  expect(R3.checkConcurrency({})).toEqual({ ok: true, updatedAt: 5000 })

  // The clock now stands one millisecond past the claim made at 5000, and the job's last event is
  // just as old.
  vi.advanceTimersByTime(R3.CLAIM_MS + 1)
  expect(R3.claimExpired(task)).toBe(true)
  expect(R3.noProgress(job).stalled).toBe(true)
})
