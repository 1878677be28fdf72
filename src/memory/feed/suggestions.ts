/*
 * Runs a table of small checks over goals, tracked items, plans and the life log, and keeps what
 * they find as drafts in the feed's queue. runScaffoldPass104 goes through the kinds, findFor
 * takes the first finding of each, and enqueueDraft104 decides whether it may wait. A draft stays
 * pending until acceptQueue104 or skipQueue104 settles it, along with the other pending drafts of
 * the same subject. Skipping can also mute kinds in the store's taste, which the next pass reads
 * before it runs a check. The store is changed in place throughout.
 */
import type { Chat, Feed, FeedDraft, Goal, TrackedItem } from '#core/records'
import { longest } from '#memory/feed/feed'
import { isOpen, lastEntryAt104 } from '#memory/lists/to-dos'
import { daysAfter, todayKey104, validDay } from '#memory/log/days'
import { type MemorySays, memorySays } from '#memory/says'
import { timedId } from '#rules/ids'
import { titlesMatch104 } from '#rules/language/titles'
import { type DeliveryFormat, type DeliveryReason, emptyDraft } from '#rules/records/life-records'
import { cut, quoted, safely } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

/**
 * Suggestions that come from the user's records alone: their titles, dates and counts. No message is read for them, and
 * no model is asked.
 */

/** They are kept in English, as the screen is. A chat is told them in its own language. */
const says = memorySays('')
/**
 * Only keys that begin with "suggestion." fit, so a misspelled one fails when types are checked.
 */
type Sentence = Extract<Parameters<MemorySays>[0], `suggestion.${string}`>

export function suggestionFor(chat: Chat, text: string): string {
  return memorySays(chat).retell('suggestion', text)
}

const mostPending = 50
/**
 * Counted from when a draft was created, not from when it was settled.
 */
const keptDays = 30
const reason = 'Suggested from your goals and tracked items.'

/** Everything that a check may look at. */
export interface ScaffoldContext {
  goals: readonly Goal[]
  tracked: readonly TrackedItem[]
  mirror: readonly Planned[]
  /**
   * The amount may be of any type, so it has to go through Number before it is added up.
   */
  lifeLog: readonly { kind: string; amount?: unknown; at: number }[]
  nowMs: number
}

/** What is planned for a certain time, as the device keeps it. */
interface Planned {
  kind?: string | undefined
  done?: boolean | undefined
  nextTs?: number | null | undefined
  text?: string | undefined
  localId?: string | undefined
  workerId?: string | null | undefined
}

interface Finding {
  title: string
  body: string
  /**
   * A record's id, two ids joined by "+", or a fixed word. Within a kind it tells repeats of a
   * day, and across kinds it groups the drafts that speak of one thing.
   */
  subjectKey: string
}

type Check = (now: ScaffoldContext) => Finding | null | undefined

/**
 * Whole days, rounded down: 13 days and 23 hours are 13, and not yet a fortnight.
 */
const quietDays = (record: Goal | TrackedItem, now: number) =>
  Math.floor((now - lastEntryAt104(record as TrackedItem)) / DAY_MS)

const isDueWithin = ({ due }: TrackedItem, days: number, now: number) => {
  const today = todayKey104(now)
  // Days written like 2026-03-17 sort as text just as they do as dates. Both ends count: with 7
  // days from 10 March, the 10th and the 17th are in.
  return validDay(due) !== '' && due >= today && due <= daysAfter(today, days)
}
/**
 * An empty day would sort before today, so without the first test each item without a date would
 * be late. What is due today isn't late yet.
 */
const isPastDue = ({ due }: TrackedItem, now: number) => validDay(due) !== '' && due < todayKey104(now)

const isAlive = ({ status, muted }: Goal) => status === 'active' && !muted

/** The first open item of a kind that fits. */
const item =
  (
    type: TrackedItem['type'],
    fits: (item: TrackedItem, now: number) => boolean,
    title: Sentence,
    body: Sentence,
  ): Check =>
  ({ tracked, nowMs }) => {
    // The first in the order of the list, not the most urgent. As long as it fits, those behind it
    // aren't brought up by this check.
    const found = tracked.find((one) => one.type === type && isOpen(one) && fits(one, nowMs))
    return found && { title: says(title, { title: quoted(found.title) }), body: says(body), subjectKey: found.id }
  }

const fortnight = 14

const quietGoal =
  (body: Sentence, fits: (goal: Goal) => boolean): Check =>
  ({ goals, nowMs }) => {
    // A goal has to pass all three tests, so one that is muted or no longer active is left alone
    // however long it has rested.
    const found = goals.find((goal) => isAlive(goal) && fits(goal) && quietDays(goal, nowMs) >= fortnight)
    return (
      found && {
        title: says('suggestion.quietGoal', { title: quoted(found.title) }),
        body: says(body),
        subjectKey: found.id,
      }
    )
  }

const named = (words: string) => {
  const list = words.split(', ')
  // The words are looked for anywhere in the title, in lower case: "Running shoes" holds "run".
  return ({ title }: Goal) => list.some((word) => title.toLowerCase().includes(word))
}
const health = named('health, doctor, clinic, exercise, run, walk, sleep, weight, diet, medicine, hospital')
const money = named('money, save, saving, budget, debt, spend, spending, salary, pay')

const healthLog: Check = ({ lifeLog, nowMs }) => {
  const entries = lifeLog.filter(({ kind }) => kind === 'health')
  const latest = Math.max(...entries.map(({ at }) => at))
  // The latest of no entries is -Infinity, which would look endlessly old, so an empty log has to
  // be ruled out by its length.
  if (entries.length === 0 || nowMs - latest < 7 * DAY_MS) return null
  return {
    title: says('suggestion.healthNote'),
    body: says('suggestion.healthNoteBody'),
    subjectKey: 'health-log',
  }
}

const spending: Check = ({ lifeLog, nowMs }) => {
  // The younger end is part of the span and the older one isn't, so an entry of exactly 7 days ago
  // belongs to the week before and none is counted twice. An amount that can't be read adds 0.
  const spent = (from: number, to: number) =>
    lifeLog
      .filter(({ kind, at }) => kind === 'budget' && nowMs - at < to * DAY_MS && nowMs - at >= from * DAY_MS)
      .reduce((sum, { amount }) => sum + (Number(amount) || 0), 0)
  const before = spent(7, 14)
  // With nothing spent the week before there is no comparison. The lower bound of -Infinity lets
  // entries dated ahead of now count for this week. Equal sums find nothing.
  if (before <= 0 || spent(Number.NEGATIVE_INFINITY, 7) <= before) return null
  return {
    title: says('suggestion.spending'),
    body: says('suggestion.spendingBody'),
    subjectKey: 'money-week',
  }
}

const sameThing: Check = ({ goals, tracked }) => {
  // Goals are tried in their order and the first with an open twin is taken, so one pass reports
  // one pair at most.
  for (const goal of goals.filter(isAlive)) {
    const twin = tracked.find((one) => isOpen(one) && titlesMatch104(goal.title, one.title))
    if (twin) {
      return {
        title: says('suggestion.twice', { title: quoted(goal.title), other: quoted(twin.title) }),
        body: says('suggestion.twiceBody'),
        subjectKey: `${goal.id}+${twin.id}`,
      }
    }
  }
  return null
}

const weekAhead: Check = ({ tracked, nowMs }) => {
  const due = tracked.filter((one) => isOpen(one) && isDueWithin(one, 7, nowMs))
  if (due.length < 3) return null
  const names = due
    .slice(0, 3)
    .map(({ title }) => title)
    .join('; ')
  // Five due items give three names and 2 more, exactly three give 0 and so the shorter sentence.
  const more = due.length - 3
  return {
    title: says('suggestion.week', { count: due.length }),
    body: says(more > 0 ? 'suggestion.weekBodyMore' : 'suggestion.weekBody', { names, more }),
    subjectKey: `week-${todayKey104(nowMs)}`,
  }
}

const promise: Check = ({ mirror, nowMs }) => {
  // A plan without a time, or with 0, is never overdue.
  const found = mirror.find(({ kind, done, nextTs }) => kind === 'commitment' && !done && nextTs && nextTs < nowMs)
  return (
    found && {
      title: says('suggestion.promise', { title: quoted(cut(found.text ?? '', 80)) }),
      body: says('suggestion.promiseBody'),
      subjectKey: found.localId || found.workerId || 'commitment',
    }
  )
}

/** In the order in which they are run. The name is what the user reads of a kind that was stopped. */
const scaffolds: Record<string, { name: string; checks: Check[] }> = {
  connections: {
    name: 'Reminders to follow up',
    checks: [
      item(
        'reminder',
        (one, now) => isPastDue(one, now) && quietDays(one, now) >= 7,
        'suggestion.followUp',
        'suggestion.followUpBody',
      ),
    ],
  },
  health: { name: 'Health', checks: [healthLog, quietGoal('suggestion.quietHealthBody', health)] },
  loved_ones: {
    name: 'Days that are coming up',
    checks: [item('reminder', (one, now) => isDueWithin(one, 3, now), 'suggestion.soon', 'suggestion.soonBody')],
  },
  mix_ups: { name: 'Things that are there twice', checks: [sameThing] },
  money: { name: 'Money', checks: [spending, quietGoal('suggestion.quietMoneyBody', money)] },
  places: {
    name: 'Reservations of the week',
    checks: [item('reservation', (one, now) => isDueWithin(one, 7, now), 'suggestion.booked', 'suggestion.bookedBody')],
  },
  projects: {
    name: 'Goals without progress',
    checks: [quietGoal('suggestion.quietGoalBody', ({ parentId }) => !parentId)],
  },
  shopping: {
    name: 'Deliveries without news',
    checks: [item('delivery', (one, now) => quietDays(one, now) >= 7, 'suggestion.waiting', 'suggestion.waitingBody')],
  },
  tracking: {
    name: 'Late deliveries',
    checks: [item('delivery', isPastDue, 'suggestion.late', 'suggestion.lateBody')],
  },
  trip: {
    name: 'Trips',
    checks: [item('reservation', (one, now) => isDueWithin(one, 14, now), 'suggestion.trip', 'suggestion.tripBody')],
  },
  week_ahead: { name: 'The week ahead', checks: [weekAhead] },
  work_follow_through: { name: 'What you said you would do', checks: [promise] },
}

export function scaffoldName(id: string): string {
  // Only the table's own keys count. An inherited name such as "constructor" would otherwise be
  // taken for a kind.
  return Object.hasOwn(scaffolds, id) ? scaffolds[id]!.name : id
}

/** What a check finds now. A record that it can't read finds nothing. */
export function findFor(id: string, now: ScaffoldContext): Finding | null {
  const checks = Object.hasOwn(scaffolds, id) ? scaffolds[id]!.checks : []
  // The order within a kind matters: while the health log has a finding, a quiet health goal isn't
  // looked for.
  for (const check of checks) {
    const found = safely(() => check(now), null)
    if (found) return found
  }
  return null
}

/** Looks at everything once. Each check adds one suggestion at most, and none twice a day. */
export function runScaffoldPass104(store: Feed, now: ScaffoldContext): { added: number; skipped: number } {
  const count = { added: 0, skipped: 0 }
  for (const id of Object.keys(scaffolds)) {
    const isMuted = store.taste.mutedScaffolds.includes(id)
    const found = isMuted ? null : findFor(id, now)
    // A kind that finds nothing is in neither count. One that is muted, or whose finding the queue
    // refuses, is skipped.
    if (found && enqueueDraft104(store, { ...found, scaffold: id }, now.nowMs)) count.added += 1
    else if (found || isMuted) count.skipped += 1
  }
  return count
}

/** Null when it was suggested today, or when too many wait already. */
export function enqueueDraft104(
  store: Feed,
  given: Pick<FeedDraft, 'scaffold' | 'title' | 'body' | 'subjectKey'>,
  now: number,
): FeedDraft | null {
  const dayKey = todayKey104(now)
  // Pending drafts stay whatever their age. Settled ones have to outlast their day at least, since
  // the search for repeats below reads them.
  store.queue = store.queue.filter(
    ({ status, createdAt }) => status === 'pending' || now - createdAt < keptDays * DAY_MS,
  )
  // The status isn't looked at, so what was accepted or skipped today isn't brought up again until
  // the day changes.
  const isKnown = store.queue.some(
    (one) => one.scaffold === given.scaffold && one.subjectKey === given.subjectKey && one.dayKey === dayKey,
  )
  const body = cut(given.body.trim(), longest.body)
  // The limit holds for all kinds together. A body that is blank after trimming is refused, while
  // a blank title only becomes "Note".
  if (isKnown || pendingQueue104(store).length >= mostPending || !body) return null
  // The order of the spreads matters: what is given replaces the empty defaults, and the trimmed
  // title and body replace what was given.
  const draft: FeedDraft = {
    ...emptyDraft(),
    ...given,
    id: timedId('q104-', 6, now, Math.random),
    title: cut(given.title.trim(), longest.title) || 'Note',
    body,
    reason,
    dayKey,
    createdAt: now,
  }
  store.queue.push(draft)
  return draft
}

export function pendingQueue104(store: Feed): FeedDraft[] {
  // The list is new but the drafts are the store's own, so a change to one of them changes the
  // queue.
  return store.queue.filter(({ status }) => status === 'pending')
}

/** Several checks may speak of one record: the user hears of it once. */
export function shownDrafts(store: Feed): FeedDraft[] {
  // A later draft replaces the earlier one of its subject but keeps its place. Of A1, B1 and A2,
  // this leaves A2, then B1.
  const latest = new Map(pendingQueue104(store).map((draft) => [draft.subjectKey, draft]))
  return [...latest.values()]
}

/**
 * The subject alone decides, so drafts of other kinds and earlier days are among them, as long as
 * they are pending.
 */
const alike = (store: Feed, { subjectKey }: FeedDraft) =>
  pendingQueue104(store).filter((one) => one.subjectKey === subjectKey)

/** Once it has been delivered. */
export function acceptQueue104(store: Feed, draft: FeedDraft, format: DeliveryFormat): void {
  // Were only the given draft settled, an older one of the same subject would come up in its
  // place.
  for (const one of alike(store, draft)) {
    Object.assign(one, { format, status: 'accepted', decision149: 'send', decisionReason149: 'requested' })
  }
}

/** Reasons that speak of the kind, not of this one suggestion. */
const stopsKind: readonly DeliveryReason[] = ['not_useful_now', 'preferences']

/** The kinds that it has stopped for good. */
export function skipQueue104(store: Feed, draft: FeedDraft, why: DeliveryReason): string[] {
  // Has to be collected before the loop, which ends the pending state that this search goes by.
  const skipped = alike(store, draft)
  for (const one of skipped) {
    Object.assign(one, { status: 'skipped', skipReason: why, decision149: 'skip', decisionReason149: why })
  }
  // Some kinds say the same in the same words: of those none may bring it again.
  const sameWords = skipped.filter(({ title }) => title === draft.title)
  // A quiet goal about money has the same title under "money" and "projects", so both are stopped.
  // "places" and "trip" word the same reservation differently, so there only the kind of the given
  // draft is.
  const kinds = stopsKind.includes(why) ? sameWords.map(({ scaffold }) => scaffold) : []
  // A kind that waits from two days is in the list twice, and the set stores it once.
  store.taste.mutedScaffolds = [...new Set([...store.taste.mutedScaffolds, ...kinds])]
  return kinds
}
