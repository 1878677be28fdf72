import type { PageState } from '#rules/pages/page-state'
import { DAY_MS } from '#rules/time/calendar'
import type { StoredRule } from '#rules/time/schedule'

/** What the relay takes and gives for work that goes on while the app is closed: tasks with a time, pages to watch, and jobs. */

/**
 * POST `/watch/look` takes `{url, wish}`, reads the page as a watch does, and remembers it for one that begins now. It gives
 * `{ok, state, title, price, stock}`.
 */
export interface WatchLook {
  ok: boolean
  state: PageState
  title: string
  price: string
  stock: string
}

/**
 * POST `/scheduler/tasks` keeps something that is to be done at its time, and gives `{ok, task: FullTask}`. A device that
 * sends it once more, with the same `localId`, gets the same task. All tasks belong to the device that has made them and
 * to those that are paired with it.
 */
export interface TaskToKeep {
  /** "task", "watch" and "publish" are work; everything else is told. */
  kind: string
  rule: StoredRule | null
  /** The zone of the rule's times. */
  tz: string
  text: string
  name?: string
  /** Given back as it came. `chatId` is the chat that it is told in. */
  extra?: Record<string, unknown>
  quiet?: boolean
  /** The moment of a one-off, in milliseconds since 1970, as are all times here. */
  scheduledAt?: number
  /** Its id on the device. */
  localId?: string
  /** False for one that waits until the user lets it begin. */
  enabled?: boolean
}

/** PATCH `/scheduler/tasks/ID` takes these and gives `{ok, task}`. `done` closes a promise, or its latest time. */
export interface TaskChange extends Partial<Pick<TaskToKeep, 'text' | 'name' | 'rule' | 'tz' | 'scheduledAt'>> {
  enabled?: boolean
  done?: boolean
}

/** GET `/scheduler/tasks/ID` gives it as `{ok, task}`. */
export interface FullTask {
  id: string
  /** Its id on the device that has made it; empty for what has no copy there. */
  localId: string
  enabled: boolean
  kind: string
  rule: StoredRule | null
  tz: string
  text: string
  name: string
  extra: Record<string, unknown>
  quiet: boolean
  nextFire: number | null
}

/** How a task has gone so far. */
export interface TaskRuns {
  /** "paused" by the relay itself after failures, "missed" for a one-off that nobody was there for; else empty. */
  status: string
  lastResult: string
  lastRun: number
  runs: number
  failCount: number
  missedAt: number
}

/** GET `/scheduler/tasks` gives `{ok, tasks, closed}`. */
export interface TaskRow extends TaskRuns {
  id: string
  localId: string
  /** The device that asks has made it, and no other one. */
  isOwn: boolean
  on: boolean
  name: string
  textPreview: string
  kind: string
  /** Its rule in words. */
  description: string
  /** Empty from relays that don't tell it. */
  tz: string
  chatId: string
  /** What several tasks have in common that are one thing to the user. */
  set: string
  firedAt: number | null
  nextFire: number | null
}

/** For so long the relay still says that a task is over. */
export const closedForMs: number = 90 * DAY_MS

/** A task that is over: told for the last time, or deleted, perhaps from another device. */
export interface ClosedTask {
  id: string
  closedAt: number
  how: 'told' | 'done' | 'removed'
}

/**
 * GET `/scheduler/due` gives `{ok, tasks, version}`: what has fired and was not reported by POST `…/ID/delivered`
 * `{firedAt}`. The version is another one as soon as the list of tasks has changed. With `?version=` as it was followed last,
 * `isBehind` tells that the relay works with an old copy of its data, and no longer knows what was so then. Each change with
 * `?version=` gives the new version too, unless the relay is behind.
 */
export interface DueTask {
  id: string
  localId: string
  chatId: string
  kind: string
  /** The time that was meant, also when the relay was late. */
  firedAt: number
  text: string
  name: string
  /** What came of it, when the relay has done it by itself. */
  result?: string
}

/**
 * POST `/scheduler/tasks/ID/claim` takes `{firedAt, holder, isSeen}` and gives `{ok, claim}`, so that of all devices and
 * tabs one tells a firing: it's "yours" for a while, "held" by another one, "told" already, or still to come. Unless the
 * user looks at that page, or POST `…/ID/noticed` `{firedAt}` says that it was mentioned, the devices that want it get a
 * notification too. `/scheduler/due?seen=1` tells that the user looks at the page.
 */
export type Claim = 'yours' | 'held' | 'told' | 'later'

/**
 * POST `/jobs` takes `{type, payload, idempotency_key}` and gives the `JobRow`. The relay works on it while the app is
 * closed, and then keeps what has come of it for a week. A job belongs to the device that has sent it. GET
 * `/jobs?since=&limit=` gives `{jobs: JobRow[]}`, POST `/jobs/ID/wait` the row once it is over, after 25 seconds at the
 * latest, and DELETE `/jobs/ID` `{ok}`.
 */
export interface JobToDo {
  /** "research" and "file" are answered by a model, and so is "turn", for which somebody waits. */
  type: string
  payload: Record<string, unknown>
}
export type JobStatus = 'submitted' | 'running' | 'completed' | 'failed' | 'expired'
export interface JobRow {
  id: string
  type: string
  status: JobStatus
  /** Grows with each change of any job. */
  updated_at: number
  /** Why it has failed. */
  error: string
  chatId: string
}

/** GET `/jobs/ID/result`. With `?seen=1` the user looks at the page that asks, so no notification is needed. */
export interface JobResult {
  status: JobStatus
  result: string
  payload: Record<string, unknown>
  error: string
  /** What a model has written by now, and another number as long as it is at work. */
  soFar: string
  signs: number
}
