/*
 * Runs the suggestion checks against small sets of records at one fixed moment and compares what
 * waits in the queue afterwards. Each test fills the lists of the context through the same
 * functions that create real goals and items, then runs a pass. The later tables ask only for the
 * decision and the format of a delivery and need no feed.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Feed, Goal, TrackedItem } from '#core/records'
import { decideDelivery149, pickFormat149, recheckDraft149 } from '#memory/facts/whether-to-tell'
import {
  acceptQueue104,
  pendingQueue104,
  runScaffoldPass104,
  type ScaffoldContext,
  shownDrafts,
  skipQueue104,
} from '#memory/feed/suggestions'
import { createGoal104, updateGoal104 } from '#memory/goals/goals'
import { completeTracked104, createTracked104, type NewItem } from '#memory/lists/to-dos'
import { emptyFeed } from '#rules/records/life-records'
import { DAY_MS } from '#rules/time/calendar'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

/**
 * Months count from 0, so this is 10 March. Noon leaves room on both sides: a clock change of an
 * hour can't move a step of whole days into another date.
 */
const now = new Date(2026, 2, 10, 12).getTime()
const ago = (days: number) => now - days * DAY_MS

let feed: Feed
let context: ScaffoldContext & { goals: Goal[]; tracked: TrackedItem[] }
// The helpers below add to these very lists and the tests move nowMs on, so each test needs a new
// context.
beforeEach(() => {
  feed = emptyFeed()
  context = { goals: [], tracked: [], mirror: [], lifeLog: [], nowMs: now }
})
/**
 * 14 days is exactly the least rest at which a goal counts as quiet.
 */
const goal = (title: string, days = 14) => createGoal104({ list: context.goals }, { title }, ago(days)) as Goal
const item = (given: NewItem, days = 0) => createTracked104({ list: context.tracked }, given, ago(days))!
/**
 * This runs a pass, so it also fills the queue. With two pending drafts of one kind, the later
 * title wins.
 */
const found = () => {
  runScaffoldPass104(feed, context)
  return Object.fromEntries(pendingQueue104(feed).map(({ scaffold, title }) => [scaffold, title]))
}

test('a goal that rests is brought up once a day, and the user sees it once', () => {
  const bike = goal('Save for a bike')
  // "Save" is one of the money words and the goal has no parent, so both the money and the
  // projects check find it.
  expect(runScaffoldPass104(feed, context)).toEqual({ added: 2, skipped: 0 })
  expect(runScaffoldPass104(feed, context)).toEqual({ added: 0, skipped: 2 })
  expect(runScaffoldPass104(feed, { ...context, nowMs: now + DAY_MS })).toEqual({ added: 2, skipped: 0 })
  const title = 'No progress on "Save for a bike" in two weeks'
  expect(pendingQueue104(feed).slice(0, 2)).toMatchObject([
    { scaffold: 'money', title, subjectKey: bike.id },
    { scaffold: 'projects', title, subjectKey: bike.id },
  ])
  // Two kinds on two days make four pending drafts, all with the goal's id as their subject, so
  // one is shown and accepting it settles all four.
  expect(shownDrafts(feed)).toHaveLength(1)
  acceptQueue104(feed, shownDrafts(feed)[0]!, 'letter')
  expect(pendingQueue104(feed)).toEqual([])
})

test('a kind that was stopped never comes again, for each of the reasons that speak of the kind', () => {
  goal('Paint the fence')
  found()
  expect(skipQueue104(feed, shownDrafts(feed)[0]!, 'already_handled')).toEqual([])
  // Without the next day the skipped draft would still block its kind, since a repeat is looked
  // for among settled drafts too.
  context.nowMs += DAY_MS
  expect(found()).toHaveProperty('projects')
  expect(skipQueue104(feed, shownDrafts(feed)[0]!, 'preferences')).toEqual(['projects'])
  context.nowMs += DAY_MS
  // The one that is skipped is the muted kind itself, which counts although its check isn't run.
  expect(runScaffoldPass104(feed, context)).toEqual({ added: 0, skipped: 1 })
})

test('reservations, deliveries and reminders are brought up by their days', () => {
  // 17 March is the seventh day from now, the last that still counts for the week, and it lies
  // within the 14 days of a trip too.
  item({ title: 'Hotel', type: 'reservation', due: '2026-03-17' })
  item({ title: 'Call Ana', type: 'reminder', due: '2026-03-13' })
  // It has been quiet for 7 days and was due yesterday, so two kinds speak of it.
  item({ title: 'Lamp', type: 'delivery', due: '2026-03-09' }, 7)
  item({ title: 'Taxes', due: '2026-03-10' })
  // One day too late for the week: the three that are due are the hotel, the call and the taxes.
  item({ title: 'Visa', due: '2026-03-18' })
  expect(found()).toEqual({
    loved_ones: '"Call Ana" is coming up',
    places: '"Hotel" is in the next week',
    shopping: 'Still waiting on "Lamp"?',
    tracking: '"Lamp" went past its date',
    trip: 'A trip is coming up: "Hotel"',
    week_ahead: '3 things due this week',
  })
})

test('logged spending and health are brought up by their weeks, and promises once they are due', () => {
  // The last seven days hold 30 and the seven before hold 20. The amount given as text has to
  // count as a number, or there would be nothing to compare with.
  context.lifeLog = [
    { kind: 'budget', amount: 30, at: ago(2) },
    { kind: 'budget', amount: '20', at: ago(8) },
    { kind: 'health', at: ago(10) },
  ]
  context.mirror = [{ kind: 'commitment', nextTs: ago(1), text: 'Send the keys', localId: 'l1' }]
  expect(found()).toEqual({
    health: 'A health note from last week',
    money: 'Spending is up this week',
    work_follow_through: 'You said you would: "Send the keys"',
  })
})

test('a suggestion is out of date when what it is about has changed', () => {
  // Created today, so it isn't quiet, and the only finding is that goal and task are the same
  // thing.
  const plan = goal('Renew my passport', 0)
  const task = item({ title: 'Passport: renew it' })
  found()
  const draft = pendingQueue104(feed)[0]!
  expect([draft.subjectKey, recheckDraft149(draft, context)]).toEqual([`${plan.id}+${task.id}`, null])
  completeTracked104(task, '', now)
  expect(recheckDraft149(draft, context)).toBe('already_handled')
  updateGoal104(plan, { muted: true }, now)
  // The task is still done here, so a muted goal has to outweigh a finished task.
  expect(recheckDraft149(draft, context)).toBe('preferences')
  // This subject is no record's id and no check has the name "none", so nothing can bear the draft
  // out any more.
  expect(recheckDraft149({ ...draft, subjectKey: 'health-log', scaffold: 'none' }, context)).toBe('moot')
})

// Rows with several flags fix which one wins: for a reminder, done comes before muted.
// "constructor" is a name that plain objects inherit, and it has to be treated like any unknown
// kind.
test.each([
  [{ kind: 'reminder', subjectDone: true, subjectMuted: true }, 'skip already_handled'],
  [{ kind: 'reminder', signalGone: true }, 'send requested'],
  [{ kind: 'draft', subjectMuted: true, signalGone: true }, 'skip preferences'],
  [{ kind: 'draft' }, 'send changed'],
  [{ kind: 'hook-post' }, 'skip unconfirmed'],
  [{ kind: 'hook-post', hasTarget: true }, 'send requested'],
  [{ kind: 'job-result', subjectDone: true }, 'send ready_for_decision'],
  [{ kind: 'timeframe-end' }, 'send time_sensitive'],
  [{ kind: 'constructor' }, 'send requested'],
])('%j: %s', (given, outcome) => {
  const { decision, reason } = decideDelivery149(given)
  expect(`${decision} ${reason}`).toBe(outcome)
})

test('only a long result is a letter', () => {
  // 600 characters are still a text, and a reminder stays one beyond that.
  const of = (kind: string, length: number) => pickFormat149({ kind, body: 'x'.repeat(length) })
  expect([of('job-result', 600), of('job-result', 601), of('reminder', 601)]).toEqual(['text', 'letter', 'text'])
})
