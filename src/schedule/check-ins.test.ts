/*
 * Plans and cancels check-ins on a fresh state with the clock held at one evening, and reads the
 * outcome from the reminders kept on this device. The records go into the shared state first,
 * since scheduling and cancelling look them up there by id. The last test also takes the relay
 * away and goes through Undo.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { latestUndo } from '#kit/undo'
import { change } from '#memory/change-with-undo'
import { createGoal104, deleteGoal104 } from '#memory/goals/goals'
import { createTracked104 } from '#memory/lists/to-dos'
import {
  cancelGoalJobs104,
  cancelTrackedJobs104,
  scheduleGoalCheckin104,
  scheduleTrackedCheckin104,
} from '#schedule/check-ins'
import { keepReminder } from '#schedule/reminders'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  // 20:30 UTC is already 22:30 in Vienna, so the next nine o'clock is on 1 July, at 07:00 UTC.
  // Timers stay real, as only Date is faked.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-30T20:30:00Z') })
  freshState()
  openPage()
  state.longTerm.tz = 'Europe/Vienna'
  reachLocalRelay({})
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/**
 * A missing nextTs is passed on as it is, because toISOString throws on an invalid date.
 */
const planned = () =>
  schedulerMirrorRead20().map(({ text, nextTs, workerOk }) => [
    text,
    nextTs && new Date(nextTs).toISOString(),
    workerOk,
  ])

test('goals and tracked things are asked about at nine, until they are reached', async () => {
  const goal = createGoal104(state.goals104, { title: 'Run' }, Date.now())
  const item = createTracked104(state.tracked104, { title: 'Parcel' }, Date.now())
  if (typeof goal === 'string' || !item) throw new Error('nothing was made')
  await scheduleGoalCheckin104(goal.id)
  await scheduleTrackedCheckin104(item.id)
  expect(planned()).toEqual([
    ['Check in on "Run"', '2026-07-01T07:00:00.000Z', true],
    ['Check in on "Parcel"', '2026-07-01T07:00:00.000Z', true],
  ])
  expect(item.jobId).toBe(schedulerMirrorRead20()[1]!.localId)
  await cancelGoalJobs104(goal.id)
  expect(planned()).toHaveLength(1)
  await cancelTrackedJobs104(item.id)
  // A muted goal is turned away before anything is kept, so the list stays empty.
  goal.muted = true
  await scheduleGoalCheckin104(goal.id)
  expect(planned()).toEqual([])
})

test('a goal is asked about in its own language', async () => {
  const goal = createGoal104(state.goals104, { title: 'Bis zum Sommer Gitarre spielen lernen' }, Date.now())
  if (typeof goal === 'string') throw new Error('nothing was made')
  // With no chat text to go by, the title decides the language.
  await scheduleGoalCheckin104(goal.id)
  expect(planned()[0]![0]).toBe('Wie läuft es mit „Bis zum Sommer Gitarre spielen lernen“?')
})

test('what is done needs no reminder of the same name any more', async () => {
  const item = createTracked104(state.tracked104, { title: 'Ring the bank' }, Date.now())!
  const at = { y: 2026, mo: 7, d: 1, h: 10, mi: 0 }
  // Neither carries a trackedId104: the first is found by its text, which equals the title once
  // folded, and sharing "Ring" is not enough.
  for (const text of ['Ring the bank', 'Ring Ann'])
    await keepReminder({ kind: 'reminder', rule: { kind: 'once', at }, text, chatId: null })
  await cancelTrackedJobs104(item.id)
  expect(planned().map(([text]) => text)).toEqual(['Ring Ann'])
})

test('they end at once, also while the relay is away, and Undo brings them back with what they belong to', async () => {
  const goal = createGoal104(state.goals104, { title: 'Run' }, Date.now())
  if (typeof goal === 'string') throw new Error('nothing was made')
  await scheduleGoalCheckin104(goal.id)
  const before = planned()
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('away')))
  change(
    ['goals104'],
    'Goal deleted',
    () => deleteGoal104(state.goals104, goal.id),
    () => cancelGoalJobs104(goal.id),
  )
  // Nothing is awaited before this, since cancelling forgets the copies before it turns to the
  // relay.
  expect([planned(), state.goals104.list]).toEqual([[], []])
  reachLocalRelay({})
  await latestUndo()!.goBack()
  expect(planned()).toEqual(before)
  // planned leaves out goalId, by which alone a goal's check-in is found again to cancel it.
  expect(schedulerMirrorRead20()[0]!.goalId).toBe(state.goals104.list[0]!.id)
})
