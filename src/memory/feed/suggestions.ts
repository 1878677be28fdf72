import type { Feed, FeedDraft, Goal, TrackedItem } from '#core/records'
import { longest } from '#memory/feed/feed'
import { isOpen, lastEntryAt104 } from '#memory/lists/to-dos'
import { daysAfter, todayKey104, validDay } from '#memory/log/days'
import { timedId } from '#rules/ids'
import { titlesMatch104 } from '#rules/language/titles'
import { type DeliveryFormat, type DeliveryReason, emptyDraft } from '#rules/records/life-records'
import { cut, quoted, safely } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

/**
 * Suggestions that come from the user's records alone: their titles, dates and counts. No message is read for them, and
 * no model is asked.
 */

const mostPending = 50
const keptDays = 30
const reason = 'Suggested from your goals and tracked items.'

/** Everything that a check may look at. */
export interface ScaffoldContext {
  goals: readonly Goal[]
  tracked: readonly TrackedItem[]
  mirror: readonly Planned[]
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
  subjectKey: string
}

type Check = (now: ScaffoldContext) => Finding | null | undefined

const quietDays = (record: Goal | TrackedItem, now: number) =>
  Math.floor((now - lastEntryAt104(record as TrackedItem)) / DAY_MS)

const isDueWithin = ({ due }: TrackedItem, days: number, now: number) => {
  const today = todayKey104(now)
  return validDay(due) !== '' && due >= today && due <= daysAfter(today, days)
}
const isPastDue = ({ due }: TrackedItem, now: number) => validDay(due) !== '' && due < todayKey104(now)

const isAlive = ({ status, muted }: Goal) => status === 'active' && !muted

/** The first open item of a kind that fits. */
const item =
  (
    type: TrackedItem['type'],
    fits: (item: TrackedItem, now: number) => boolean,
    title: (quoted: string) => string,
    body: string,
  ): Check =>
  ({ tracked, nowMs }) => {
    const found = tracked.find((one) => one.type === type && isOpen(one) && fits(one, nowMs))
    return found && { title: title(`"${quoted(found.title)}"`), body, subjectKey: found.id }
  }

const fortnight = 14

const quietGoal =
  (kind: string, fits: (goal: Goal) => boolean): Check =>
  ({ goals, nowMs }) => {
    const found = goals.find((goal) => isAlive(goal) && fits(goal) && quietDays(goal, nowMs) >= fortnight)
    return (
      found && {
        title: `No progress on "${quoted(found.title)}" in two weeks`,
        body: `This ${kind}goal has had no progress note in two weeks. A small step today, or a later start?`,
        subjectKey: found.id,
      }
    )
  }

const named = (words: string) => {
  const list = words.split(', ')
  return ({ title }: Goal) => list.some((word) => title.toLowerCase().includes(word))
}
const health = named('health, doctor, clinic, exercise, run, walk, sleep, weight, diet, medicine, hospital')
const money = named('money, save, saving, budget, debt, spend, spending, salary, pay')

const healthLog: Check = ({ lifeLog, nowMs }) => {
  const entries = lifeLog.filter(({ kind }) => kind === 'health')
  const latest = Math.max(...entries.map(({ at }) => at))
  if (entries.length === 0 || nowMs - latest < 7 * DAY_MS) return null
  return {
    title: 'A health note from last week',
    body: 'You logged a health note over a week ago and nothing followed it. Anything to add, or is it settled?',
    subjectKey: 'health-log',
  }
}

const spending: Check = ({ lifeLog, nowMs }) => {
  const spent = (from: number, to: number) =>
    lifeLog
      .filter(({ kind, at }) => kind === 'budget' && nowMs - at < to * DAY_MS && nowMs - at >= from * DAY_MS)
      .reduce((sum, { amount }) => sum + (Number(amount) || 0), 0)
  const before = spent(7, 14)
  if (before <= 0 || spent(Number.NEGATIVE_INFINITY, 7) <= before) return null
  return {
    title: 'Spending is up this week',
    body: 'Your logged spending this week is higher than last week. Anything to trim, or is it a one-off?',
    subjectKey: 'money-week',
  }
}

const sameThing: Check = ({ goals, tracked }) => {
  for (const goal of goals.filter(isAlive)) {
    const twin = tracked.find((one) => isOpen(one) && titlesMatch104(goal.title, one.title))
    if (twin) {
      return {
        title: `"${quoted(goal.title)}" and "${quoted(twin.title)}" look like the same thing`,
        body: 'A goal and a tracked item share the same words. They may be one commitment written twice — combine them, or keep both?',
        subjectKey: `${goal.id}+${twin.id}`,
      }
    }
  }
  return null
}

const weekAhead: Check = ({ tracked, nowMs }) => {
  const due = tracked.filter((one) => isOpen(one) && isDueWithin(one, 7, nowMs))
  if (due.length < 3) return null
  const names = due.slice(0, 3).map(({ title }) => title)
  const more = due.length > 3 ? `; and ${due.length - 3} more` : ''
  return {
    title: `${due.length} things due this week`,
    body: `This week holds: ${names.join('; ')}${more}. Want to line them up in order?`,
    subjectKey: `week-${todayKey104(nowMs)}`,
  }
}

const promise: Check = ({ mirror, nowMs }) => {
  const found = mirror.find(({ kind, done, nextTs }) => kind === 'commitment' && !done && nextTs && nextTs < nowMs)
  return (
    found && {
      title: `You said you would: "${quoted(cut(found.text ?? '', 80))}"`,
      body: 'This commitment came due and is still open. Done, or does it need more time?',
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
        (title) => `Follow up on ${title}`,
        'This reminder went past its date a week ago with no update. Worth a quick check-in, or should it wait?',
      ),
    ],
  },
  health: { name: 'Health', checks: [healthLog, quietGoal('health ', health)] },
  loved_ones: {
    name: 'Days that are coming up',
    checks: [
      item(
        'reminder',
        (one, now) => isDueWithin(one, 3, now),
        (title) => `${title} is coming up`,
        'This is due in the next three days. Is there someone to check in with before then?',
      ),
    ],
  },
  mix_ups: { name: 'Things that are there twice', checks: [sameThing] },
  money: { name: 'Money', checks: [spending, quietGoal('money ', money)] },
  places: {
    name: 'Reservations of the week',
    checks: [
      item(
        'reservation',
        (one, now) => isDueWithin(one, 7, now),
        (title) => `${title} is in the next week`,
        'A reservation is coming up. Anything to prepare before you go?',
      ),
    ],
  },
  projects: { name: 'Goals without progress', checks: [quietGoal('', ({ parentId }) => !parentId)] },
  shopping: {
    name: 'Deliveries without news',
    checks: [
      item(
        'delivery',
        (one, now) => quietDays(one, now) >= 7,
        (title) => `Still waiting on ${title}?`,
        'This delivery has had no update in a week. Has it arrived, or is it still on its way?',
      ),
    ],
  },
  tracking: {
    name: 'Late deliveries',
    checks: [
      item(
        'delivery',
        isPastDue,
        (title) => `${title} went past its date`,
        'This delivery is past the date you expected it. Did it arrive?',
      ),
    ],
  },
  trip: {
    name: 'Trips',
    checks: [
      item(
        'reservation',
        (one, now) => isDueWithin(one, 14, now),
        (title) => `A trip is coming up: ${title}`,
        'This reservation is within two weeks. A quick list of what to pack or sort out first?',
      ),
    ],
  },
  week_ahead: { name: 'The week ahead', checks: [weekAhead] },
  work_follow_through: { name: 'What you said you would do', checks: [promise] },
}

export function scaffoldName(id: string): string {
  return Object.hasOwn(scaffolds, id) ? scaffolds[id]!.name : id
}

/** What a check finds now. A record that it can't read finds nothing. */
export function findFor(id: string, now: ScaffoldContext): Finding | null {
  const checks = Object.hasOwn(scaffolds, id) ? scaffolds[id]!.checks : []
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
  store.queue = store.queue.filter(
    ({ status, createdAt }) => status === 'pending' || now - createdAt < keptDays * DAY_MS,
  )
  const isKnown = store.queue.some(
    (one) => one.scaffold === given.scaffold && one.subjectKey === given.subjectKey && one.dayKey === dayKey,
  )
  const body = cut(given.body.trim(), longest.body)
  if (isKnown || pendingQueue104(store).length >= mostPending || !body) return null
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
  return store.queue.filter(({ status }) => status === 'pending')
}

/** Several checks may speak of one record: the user hears of it once. */
export function shownDrafts(store: Feed): FeedDraft[] {
  const latest = new Map(pendingQueue104(store).map((draft) => [draft.subjectKey, draft]))
  return [...latest.values()]
}

const alike = (store: Feed, { subjectKey }: FeedDraft) =>
  pendingQueue104(store).filter((one) => one.subjectKey === subjectKey)

/** Once it has been delivered. */
export function acceptQueue104(store: Feed, draft: FeedDraft, format: DeliveryFormat): void {
  for (const one of alike(store, draft)) {
    Object.assign(one, { format, status: 'accepted', decision149: 'send', decisionReason149: 'requested' })
  }
}

/** Reasons that speak of the kind, not of this one suggestion. */
const stopsKind: readonly DeliveryReason[] = ['not_useful_now', 'preferences']

/** The kinds that it has stopped for good. */
export function skipQueue104(store: Feed, draft: FeedDraft, why: DeliveryReason): string[] {
  const skipped = alike(store, draft)
  for (const one of skipped) {
    Object.assign(one, { status: 'skipped', skipReason: why, decision149: 'skip', decisionReason149: why })
  }
  // Some kinds say the same in the same words: of those none may bring it again.
  const sameWords = skipped.filter(({ title }) => title === draft.title)
  const kinds = stopsKind.includes(why) ? sameWords.map(({ scaffold }) => scaffold) : []
  store.taste.mutedScaffolds = [...new Set([...store.taste.mutedScaffolds, ...kinds])]
  return kinds
}
