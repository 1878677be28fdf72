import { randomUUID } from 'node:crypto'
import { CLAIM_MS } from '#rules/time/commitments'
import { isOnce, nextFire, type StoredRule } from '#rules/time/schedule'
import {
  type Claim,
  type ClosedTask,
  closedForMs,
  type DueTask,
  type FullTask,
  type TaskChange,
  type TaskRow,
  type TaskToKeep,
} from '#rules/wire/task-routes'
import type { Store } from '../../store'
import { clocksDiffer, missedAfter, openTaskClock, type TaskClock } from './fire-tasks'
import { openStoredTasks } from './stored-tasks'
import {
  closesWhenTold,
  dueTask,
  type FiredTask,
  firedTask,
  fullTask,
  listedTask,
  type Owner,
  type Row,
  ruleOf,
} from './task-rows'

export type Firing = Pick<FiredTask, 'id' | 'firedAt'>

export interface Schedule extends Pick<TaskClock, 'start' | 'stop' | 'whenFired' | 'runs'> {
  /** Whether the user can't know of this firing yet: no page that is being looked at has told it. */
  isUntold(firing: Firing): boolean
  /** A page of this user that is being looked at has asked lately what is due. */
  isWatched(owner: Owner): boolean
  /** The user has been told outside of any page. It stays due until it stands in its chat. */
  shown(firing: Firing): void
  /** What has to be done for a task of this kind as soon as it is there. Nobody waits for it. */
  whenKept(kind: string, work: (task: FiredTask) => Promise<void>): void
  /** Throws a sentence for the user when the task could never fire; so does `change`. */
  keep(owner: Owner, task: TaskToKeep): FullTask
  list(owner: Owner): { tasks: TaskRow[]; closed: ClosedTask[] }
  /** Null for an unknown task, here and below. */
  get(owner: Owner, id: string): FullTask | null
  change(owner: Owner, id: string, patch: TaskChange): FullTask | null
  remove(owner: Owner, id: string): true | null
  /** Fires it now, whatever its time, and waits for what the relay does for it. Answers whether there is something to tell. */
  run(owner: Owner, id: string): Promise<{ tells: boolean } | null>
  /** `isSeen`, here and below: the user looks at the page that asks. `known` is the version that it has followed last. */
  due(owner: Owner, isSeen?: boolean, known?: number): { tasks: DueTask[]; version: number; isBehind: boolean }
  version(owner: Owner): number
  /** It works with an old copy of its data, in which that version never was. */
  isBehind(known: number): boolean
  /** Of all pages of all devices, one may tell it. */
  claim(owner: Owner, id: string, firedAt: number, page: string, isSeen?: boolean): Claim | null
  /** A page has said that it waits in another chat. */
  noticed(owner: Owner, id: string, firedAt: number): true | null
  /** This firing, or the latest one, has been told. */
  delivered(owner: Owner, id: string, firedAt?: number): true | null
  /** All that a device has made belongs to another one from now on. */
  give(install: string, to: Owner): void
  /** The user has answered in the chat where it was told. */
  acknowledge(owner: Owner, id: string): true | null
}

/** Pages ask once a minute. */
const watchedMs = 70_000
/** While the relay was away, the device that has made a task may have told it, and says so when it next asks. */
const untilReported = 70_000
const mostTasks = 1000
const longestExtra = 200_000

/** The tasks of all users, as their pages ask for them. `fire-tasks.ts` is the clock, and `stored-tasks.ts` the table. */
export function openSchedule(store: Store): Schedule {
  const tasks = openStoredTasks(store)
  const clock = openTaskClock(store, tasks)
  const beginners = new Map<string, (task: FiredTask) => Promise<void>>()
  const users = new Map<string, string>()

  /** Pairing gives a device another key: its tasks go with it, and whoever was shut out sees them no more. */
  function followUser(owner: Owner): void {
    const { install, user } = owner
    if (!user || users.get(install) === user) return
    tasks.followUser(owner)
    users.set(install, user)
  }

  /** By user, when a page was last looked at. */
  const watched = new Map<string, number>()
  const nameOf = ({ install, user }: Owner) => user || install

  let startedAt = 0

  const schedule: Schedule = {
    start() {
      startedAt = Date.now()
      clock.start()
    },
    stop: clock.stop,
    whenFired: clock.whenFired,
    runs: clock.runs,
    whenKept: (kind, beginner) => void beginners.set(kind, beginner),

    isUntold({ id, firedAt }) {
      const row = tasks.byId(id)
      const isOpen = row?.phase !== 'gone' || row.status === 'told'
      return row?.firedAt === firedAt && isOpen && !row.isKnown
    },
    isWatched: (owner) => (watched.get(nameOf(owner)) ?? 0) > Date.now() - watchedMs,
    shown({ id, firedAt }) {
      const row = tasks.byId(id)
      if (row?.firedAt === firedAt && row.phase === 'due') tasks.update(id, { seenAt: row.seenAt ?? Date.now() }, false)
    },

    keep(owner, task) {
      const known = task.localId && tasks.sentAs(owner, task.localId)
      if (known) return fullTask(known)
      tasks.forget(Date.now() - closedForMs)
      const fresh = freshRow(task)
      const open = tasks.of(owner).filter(({ phase }) => phase !== 'gone')
      if (open.length >= mostTasks) throw new Error('There are too many tasks already. Remove some first.')
      tasks.add({ ...fresh, ...owner })
      clock.arm()
      const row = tasks.byId(fresh.id)!
      const beginner = row.enabled && beginners.get(row.kind)
      if (beginner) beginner(firedTask(row)).catch((error: unknown) => console.error('Beginning a task:', error))
      return fullTask(row)
    },

    list(owner) {
      clock.fire()
      const rows = tasks.of(owner)
      const gone = rows.filter(({ phase }) => phase === 'gone')
      return {
        tasks: rows.filter(({ phase }) => phase !== 'gone').map((row) => listedTask(row, owner)),
        closed: gone.map(({ id, deliveredAt, status }) => ({
          id,
          closedAt: deliveredAt!,
          how: status as ClosedTask['how'],
        })),
      }
    },

    get(owner, id) {
      const row = tasks.findOpen(owner, id)
      return row && fullTask(row)
    },

    change(owner, id, patch) {
      const row = tasks.find(owner, id)
      if (!row) return null
      // Whoever ticks a reminder that has come is through with it, and so is the relay.
      if (row.phase === 'gone') return patch.done ? fullTask(row) : null
      const { rule = ruleOf(row) } = patch
      if (patch.done && isOnce(rule)) {
        tasks.close(id, 'done')
        return { ...fullTask(row), enabled: false, nextFire: null }
      }
      tasks.update(id, changed(row, patch))
      clock.arm()
      return fullTask(tasks.byId(id)!)
    },

    remove(owner, id) {
      const row = tasks.find(owner, id)
      if (row && row.phase !== 'gone') tasks.close(id, 'removed')
      return row ? true : null
    },

    async run(owner, id) {
      clock.fire()
      const row = tasks.findOpen(owner, id)
      if (!row) return null
      if (row.phase !== 'running') {
        clock.fireOne({ ...row, nextFire: Date.now() }, Date.now())
        // A paused one stays paused, and every other keeps its time.
        tasks.update(id, { nextFire: row.nextFire })
        await clock.begin(tasks.byId(id)!)
      }
      return { tells: tasks.byId(id)?.phase === 'due' }
    },

    due(owner, isSeen, known = 0) {
      // What fires now is as new as what the device knows.
      const isBehind = schedule.isBehind(known)
      followUser(owner)
      clock.fire()
      const now = Date.now()
      if (isSeen) watched.set(nameOf(owner), now)
      for (const row of tasks.waiting(owner).filter(({ seenAt }) => seenAt === null)) {
        tasks.update(row.id, { seenAt: now }, false)
        // What has come of it is told, however late.
        const isMissed = closesWhenTold(row) && !row.result && now - row.firedAt! > missedAfter
        const lastResult = 'skipped: the window passed while the app was closed'
        if (isMissed) tasks.update(row.id, { status: 'missed', missedAt: row.firedAt!, lastResult })
      }
      const open = tasks.waiting(owner).filter(({ status }) => status !== 'missed')
      return { tasks: open.map(dueTask), version: schedule.version(owner), isBehind }
    },
    version: (owner) => tasks.version(owner),
    isBehind: (known) => tasks.isLost(known),

    claim(owner, id, firedAt, page, isSeen) {
      clock.fire()
      const holder = `${owner.install} ${page}`
      let row = tasks.find(owner, id)
      const isNext = row?.nextFire && Math.abs(row.nextFire - firedAt) < clocksDiffer
      // The clock of the device is a little ahead.
      if (isNext && row!.nextFire! - Date.now() < clocksDiffer) {
        clock.fireOne(row!, row!.nextFire!)
        row = tasks.find(owner, id)
        void clock.begin(row!)
      }
      if (!row) return null
      const standing = standingOf(row, firedAt)
      if (standing !== 'due') return standing
      const mayBeTold = row.install !== owner.install && row.firedAt! < startedAt
      if (mayBeTold && Math.abs(Date.now() - startedAt) < untilReported) return 'held'
      if (row.holder && row.holder !== holder && Date.now() - row.heldAt < CLAIM_MS) return 'held'
      tasks.update(id, { holder, heldAt: Date.now(), ...(isSeen && { isKnown: 1 }) }, false)
      return 'yours'
    },

    noticed(owner, id, firedAt) {
      const row = tasks.findOpen(owner, id)
      if (row && Math.abs((row.firedAt ?? 0) - firedAt) < clocksDiffer) tasks.update(id, { isKnown: 1 }, false)
      return row && true
    },

    delivered(owner, id, firedAt) {
      const row = tasks.find(owner, id)
      if (!row) return null
      const isOlder = firedAt && row.firedAt && firedAt < row.firedAt - clocksDiffer
      if (row.phase === 'gone' || row.phase === 'running' || isOlder) return true
      if (closesWhenTold(row)) tasks.close(id, 'told')
      else if (row.phase === 'due') tasks.update(id, { phase: 'told', deliveredAt: Date.now() })
      return true
    },

    give(install, to) {
      tasks.give(install, to)
      users.delete(install)
    },

    acknowledge(owner, id) {
      const row = tasks.find(owner, id)
      // Its report was lost. What no page has told yet stays due.
      if (row?.phase === 'due' && row.holder) return schedule.delivered(owner, id)
      return row ? true : null
    },
  }
  return schedule
}

function freshRow(task: TaskToKeep) {
  const { kind, tz, text, name = '', extra = {}, quiet = false, localId = '', enabled = true } = task
  const next = firstFire(task.rule, tz, task.scheduledAt)
  const texts = { rule: JSON.stringify(task.rule), extra: JSON.stringify(extra) }
  if (texts.extra.length > longestExtra) throw new Error('This task carries too much to be kept.')
  return {
    id: `task_${randomUUID().replaceAll('-', '')}`,
    ...{ localId, kind, tz, text, name, ...texts },
    ...{ quiet: Number(quiet), enabled: Number(enabled), nextFire: enabled ? next : null },
  }
}

function changed(row: Row, patch: TaskChange): Partial<Row> {
  const { text = row.text, name = row.name, tz = row.tz, rule = ruleOf(row) } = patch
  const enabled = patch.enabled ?? Boolean(row.enabled)
  // What repeats goes along with its user: what has come before is still to be told.
  const isElsewhere = patch.tz !== undefined && patch.rule === undefined && !isOnce(rule)
  const hasNewTime = !isElsewhere && [patch.rule, patch.tz, patch.scheduledAt].some((given) => given !== undefined)
  const isResumed = enabled && !row.enabled
  let next = row.nextFire
  if (hasNewTime) next = firstFire(rule, tz, patch.scheduledAt)
  else if (isResumed || (isElsewhere && (next ?? 0) > Date.now())) next = nextFire(rule, Date.now(), tz)
  return {
    ...{ text, name, tz, rule: JSON.stringify(rule), enabled: Number(enabled), nextFire: enabled ? next : null },
    ...(isResumed && { status: '', failCount: 0 }),
    // What was still to be told belongs to the time before.
    ...((hasNewTime || patch.done || !enabled) && { phase: 'told', missedAt: 0, isKnown: 1 }),
  }
}

/** Of the firing that a page speaks of. */
function standingOf(row: Row, firedAt: number): 'told' | 'later' | 'due' {
  if (row.phase === 'gone' || !row.enabled) return 'told'
  if (row.phase === 'running' || !row.firedAt || firedAt > row.firedAt + clocksDiffer) return 'later'
  return row.phase === 'told' || firedAt < row.firedAt - clocksDiffer ? 'told' : 'due'
}

/** Null for what has no time: a promise without one, and what the app starts by itself. */
function firstFire(rule: StoredRule | null, zone: string, scheduledAt?: number): number | null {
  const now = Date.now()
  const at: unknown = rule?.at
  // The moment was settled when the task was made; the rule isn't read again.
  const next = scheduledAt ?? (typeof at === 'number' ? at : nextFire(rule, now, zone))
  if (rule && isOnce(rule) && !(next && next > now - clocksDiffer)) throw new Error('Pick a time in the future.')
  return next
}
