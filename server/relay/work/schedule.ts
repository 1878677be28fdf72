import { randomUUID } from 'node:crypto'
import { cut, messageOf, safely } from '#rules/text'
import { CLAIM_MS } from '#rules/time/commitments'
import { isOnce, lastFire, nextFire, type StoredRule } from '#rules/time/schedule'
import type { Claim, ClosedTask, DueTask, FullTask, TaskChange, TaskRow, TaskToKeep } from '#rules/wire/task-routes'
import { nextChange, openPast } from '../../old-copies'
import type { Store } from '../../store'
import { keepTable } from '../../tables'
import {
  closesWhenTold,
  dueTask,
  type FiredTask,
  firedTask,
  fullTask,
  indexes,
  listedTask,
  type Owner,
  type Row,
  ruleOf,
  table,
} from './task-rows'

export type Firing = Pick<FiredTask, 'id' | 'firedAt'>

/** What a task has done by itself. Without `tells` nobody hears of this firing; `result` is told instead of its text. */
export interface Run {
  tells: boolean
  result?: string
  /** It needn't run again: what is still to be told waits for its reader, and then the task is over. */
  isLast?: boolean
}

export interface Schedule {
  /** Begins to fire, and takes up what an earlier process has not finished. */
  start(): void
  stop(): void
  /**
   * Open pages ask for what is due by themselves; this is for all other ways to tell somebody. After a restart it hears once
   * more of what is still due.
   */
  whenFired(listener: (task: FiredTask) => unknown): void
  /** Whether the user can't know of this firing yet: no page that is being looked at has told it. */
  isUntold(firing: Firing): boolean
  /** A page of this user that is being looked at has asked lately what is due. */
  isWatched(owner: Owner): boolean
  /** The user has been told outside of any page. It stays due until it stands in its chat. */
  shown(firing: Firing): void
  /** Tasks of this kind are work of the relay. What throws three times in a row is paused. Its result replaces an untold one. */
  runs(kind: string, work: (task: FiredTask) => Promise<Run>): void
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

const MINUTE_MS = 60_000
/** A one-off that no page has asked for by then was missed: the user hears when it was due. */
const missedAfter = 60 * MINUTE_MS
/** The clocks of devices and of this machine may differ by this. */
const clocksDiffer = 2 * MINUTE_MS
/** Pages ask once a minute. */
const watchedMs = 70_000
/** While the relay was away, the device that has made a task may have told it, and says so when it next asks. */
const untilReported = 70_000
const rememberedMs = 90 * 24 * 60 * MINUTE_MS
const mostFailures = 3
const mostTasks = 1000
const longestExtra = 200_000

/**
 * The tasks of all users, and the clock that fires them. A firing is written down before anybody hears of it, and stays
 * due until a page reports it, so that neither a crash nor a restart loses one.
 */
export function openSchedule(store: Store): Schedule {
  keepTable(store, 'tasks', [table, indexes, 'alter table tasks add column isKnown integer not null default 0'])
  const past = openPast(store, 'tasks', 'change')
  const isMine = "(install = @install or (user <> '' and user = @user))"
  const mine = store.prepare<[Owner], Row>(`select * from tasks where ${isMine} order by rowid`)
  const waiting = store.prepare<[Owner], Row>(`select * from tasks where phase = 'due' and ${isMine} order by rowid`)
  const one = store.prepare<[Owner & { id: string }], Row>(`select * from tasks where id = @id and ${isMine}`)
  // A backup may bring the copies of one device to another that is paired with it.
  const sent = store.prepare<[Owner & { localId: string }], Row>(
    `select * from tasks where localId = @localId and ${isMine} order by phase = 'gone'`,
  )
  const byId = store.prepare<[string], Row>('select * from tasks where id = ?')
  const ready = store.prepare<[number], Row>('select * from tasks where nextFire <= ? order by nextFire')
  const tooEarly = store.prepare<[number], Row>("select * from tasks where lastRun > ? and phase <> 'gone'")
  const justFired = store.prepare<[number], Row>("select * from tasks where phase = 'due' and firedAt > ?")
  const unfinished = store.prepare<[], Row>("select * from tasks where phase = 'running'")
  const soonest = store.prepare<[], number | null>('select min(nextFire) from tasks').pluck()
  const latest = store.prepare<[Owner], number>(`select max(change) from tasks where ${isMine}`).pluck()
  const forget = store.prepare<[number]>("delete from tasks where phase = 'gone' and deliveredAt < ?")
  const counted = nextChange('tasks', 'change')
  const add = store.prepare<[Partial<Row> & { now: number }]>(
    `insert into tasks (id, install, user, localId, kind, rule, tz, text, name, extra, quiet, enabled, nextFire, change)
     values (@id, @install, @user, @localId, @kind, @rule, @tz, @text, @name, @extra, @quiet, @enabled, @nextFire, ${counted})`,
  )
  const hand = store.prepare(
    `update tasks set install = @install, user = @user, change = ${counted} where install = @from`,
  )

  /** Whoever looks at the list hears of it, unless the patch concerns nobody else. */
  function update(id: string, patch: Partial<Row>, isNews = true): void {
    const values = Object.keys(patch).map((name) => `${name} = @${name}`)
    const all = [...values, ...(isNews ? [`change = ${counted}`] : [])].join(', ')
    store.prepare(`update tasks set ${all} where id = @id`).run({ ...patch, id, now: Date.now() })
  }

  /** What has been deleted, or told for the last time, can't be read here any more. */
  function close(id: string, how: ClosedTask['how']): void {
    const bare = { text: '', name: '', extra: '{}', result: '', lastResult: '', nextFire: null }
    update(id, { ...bare, phase: 'gone', status: how, deliveredAt: Date.now() })
  }

  const listeners: ((task: FiredTask) => unknown)[] = []
  const workers = new Map<string, (task: FiredTask) => Promise<Run>>()
  const beginners = new Map<string, (task: FiredTask) => Promise<void>>()

  function fireOne(row: Row, now: number): void {
    const [firedAt, nextFire] = timesOf(row, now)
    const phase = workers.has(row.kind) ? 'running' : 'due'
    const isBeingTold = row.holder && now - row.heldAt < clocksDiffer
    const result = phase === 'running' && row.phase === 'due' && !isBeingTold ? row.result : ''
    const anew = { seenAt: null, holder: '', heldAt: 0, isKnown: 0, result, status: '', missedAt: 0 }
    update(row.id, { ...anew, phase, firedAt, nextFire, lastRun: now, runs: row.runs + 1 })
  }

  const fireReady = store.transaction(() => {
    const rows = ready.all(Date.now())
    for (const row of rows) fireOne(row, Date.now())
    return rows.map(({ id }) => byId.get(id)!)
  })

  let latestNow = Number.POSITIVE_INFINITY

  /**
   * A clock that was ahead for a moment, as after a start without a network, has fired what was still to come, and has
   * everything else wait for a time far off. Once it is right, each task gets the time that it would have had.
   */
  function followClock(now: number): void {
    const isSetBack = now < latestNow - clocksDiffer
    latestNow = now
    if (!isSetBack) return
    for (const row of tooEarly.all(now + clocksDiffer)) {
      const isStillToCome = row.phase === 'due' && row.firedAt! > now
      // A one-off that was told already, however early, isn't told again; one that has a time keeps it.
      const next = !isOnce(ruleOf(row)) ? nextTime(row, now) : isStillToCome ? row.firedAt : row.nextFire
      const untold = isStillToCome && { phase: 'told' as const, status: '', missedAt: 0 }
      update(row.id, { nextFire: row.enabled ? next : null, lastRun: now, ...untold })
    }
  }

  /** Also done by whoever asks for something, so that nobody sees the schedule of a minute ago. */
  function fire(): void {
    followClock(Date.now())
    for (const row of fireReady.immediate()) void begin(row)
  }

  /** What has to follow each firing. */
  const begin = async (row: Row) => (row.phase === 'running' ? work(row) : tell(row))

  function tell(row: Row): void {
    for (const listener of listeners) {
      try {
        listener(firedTask(row))
      } catch (error) {
        console.error('Telling that a task has fired:', error)
      }
    }
  }

  async function work(row: Row): Promise<void> {
    const isOver = () => {
      const now = store.open ? byId.get(row.id) : undefined
      return now?.phase !== 'running' || now.firedAt !== row.firedAt
    }
    try {
      const { tells, result = '', isLast } = (await workers.get(row.kind)?.(firedTask(row))) ?? { tells: true }
      if (isOver()) return
      if (isLast && !tells) return close(row.id, 'removed')
      const last = isLast && { rule: JSON.stringify({ kind: 'once', at: row.firedAt }), nextFire: null }
      update(row.id, { phase: tells ? 'due' : 'told', result, lastResult: cut(result, 200), failCount: 0, ...last })
      // Nobody is called twice for the same news.
      if (tells && !(result && result === row.result)) tell(byId.get(row.id)!)
      else if (!tells && closesWhenTold(row)) close(row.id, 'done')
    } catch (error) {
      if (isOver()) return
      const failCount = row.failCount + 1
      const isPaused = failCount >= mostFailures
      const lastResult = cut(`${isPaused ? 'paused: ' : ''}${messageOf(error)}`, 200)
      const paused = isPaused ? { enabled: 0, status: 'paused', nextFire: null } : {}
      update(row.id, { phase: 'told', failCount, lastResult, ...paused })
    }
  }

  let timer: NodeJS.Timeout | undefined

  /** After a minute at the latest it looks again: the machine may have slept, or its clock been set. */
  function arm(): void {
    clearTimeout(timer)
    const wait = (soonest.get() ?? Number.POSITIVE_INFINITY) - Date.now()
    timer = setTimeout(tick, Math.min(MINUTE_MS, Math.max(0, wait)))
    // Its tests run in a page, whose timers are mere numbers.
    timer.unref?.()
  }

  function tick(): void {
    try {
      fire()
    } catch (error) {
      console.error('Firing tasks:', error)
    }
    arm()
  }

  const users = new Map<string, string>()
  const rekey = store.prepare('update tasks set user = @user where install = @install and user <> @user')

  /** Pairing gives a device another key: its tasks go with it, and whoever was shut out sees them no more. */
  function followUser({ install, user }: Owner): void {
    if (!user || users.get(install) === user) return
    rekey.run({ install, user })
    users.set(install, user)
  }

  /** By user, when a page was last looked at. */
  const watched = new Map<string, number>()
  const nameOf = ({ install, user }: Owner) => user || install

  const find = (owner: Owner, id: string) => one.get({ ...owner, id })
  const findOpen = (owner: Owner, id: string) => {
    const row = find(owner, id)
    return row && row.phase !== 'gone' ? row : null
  }

  let startedAt = 0

  const schedule: Schedule = {
    start() {
      startedAt = Date.now()
      for (const row of unfinished.all()) void work(row)
      for (const row of justFired.all(Date.now() - missedAfter)) tell(row)
      tick()
    },
    stop: () => clearTimeout(timer),
    whenFired: (listener) => void listeners.push(listener),
    runs: (kind, worker) => void workers.set(kind, worker),
    whenKept: (kind, beginner) => void beginners.set(kind, beginner),

    isUntold({ id, firedAt }) {
      const row = byId.get(id)
      const isOpen = row?.phase !== 'gone' || row.status === 'told'
      return row?.firedAt === firedAt && isOpen && !row.isKnown
    },
    isWatched: (owner) => (watched.get(nameOf(owner)) ?? 0) > Date.now() - watchedMs,
    shown({ id, firedAt }) {
      const row = byId.get(id)
      if (row?.firedAt === firedAt && row.phase === 'due') update(id, { seenAt: row.seenAt ?? Date.now() }, false)
    },

    keep(owner, task) {
      const known = task.localId && sent.get({ ...owner, localId: task.localId })
      if (known) return fullTask(known)
      forget.run(Date.now() - rememberedMs)
      const nextFire = firstFire(task.rule, task.tz, task.scheduledAt)
      const open = mine.all(owner).filter(({ phase }) => phase !== 'gone')
      if (open.length >= mostTasks) throw new Error('There are too many tasks already. Remove some first.')
      const { kind, tz, text, name = '', extra = {}, quiet = false, localId = '', enabled = true } = task
      const id = `task_${randomUUID().replaceAll('-', '')}`
      const texts = { rule: JSON.stringify(task.rule), extra: JSON.stringify(extra) }
      if (texts.extra.length > longestExtra) throw new Error('This task carries too much to be kept.')
      add.run({
        id,
        ...owner,
        localId,
        kind,
        tz,
        text,
        name,
        ...texts,
        quiet: Number(quiet),
        enabled: Number(enabled),
        nextFire: enabled ? nextFire : null,
        now: Date.now(),
      })
      arm()
      const row = byId.get(id)!
      const beginner = enabled && beginners.get(kind)
      if (beginner) beginner(firedTask(row)).catch((error: unknown) => console.error('Beginning a task:', error))
      return fullTask(row)
    },

    list(owner) {
      fire()
      const rows = mine.all(owner)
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
      const row = findOpen(owner, id)
      return row && fullTask(row)
    },

    change(owner, id, patch) {
      const row = find(owner, id)
      if (!row) return null
      // Whoever ticks a reminder that has come is through with it, and so is the relay.
      if (row.phase === 'gone') return patch.done ? fullTask(row) : null
      const { text = row.text, name = row.name, tz = row.tz, rule = ruleOf(row) } = patch
      const enabled = patch.enabled ?? Boolean(row.enabled)
      if (patch.done && isOnce(rule)) {
        close(id, 'done')
        return { ...fullTask(row), enabled: false, nextFire: null }
      }
      // What repeats goes along with its user: what has come before is still to be told.
      const isElsewhere = patch.tz !== undefined && patch.rule === undefined && !isOnce(rule)
      const hasNewTime = !isElsewhere && [patch.rule, patch.tz, patch.scheduledAt].some((given) => given !== undefined)
      const isResumed = enabled && !row.enabled
      let next = row.nextFire
      if (hasNewTime) next = firstFire(rule, tz, patch.scheduledAt)
      else if (isResumed || (isElsewhere && (next ?? 0) > Date.now())) next = nextFire(rule, Date.now(), tz)
      update(id, {
        ...{ text, name, tz, rule: JSON.stringify(rule), enabled: Number(enabled), nextFire: enabled ? next : null },
        ...(isResumed && { status: '', failCount: 0 }),
        // What was still to be told belongs to the time before.
        ...((hasNewTime || patch.done || !enabled) && { phase: 'told', missedAt: 0, isKnown: 1 }),
      })
      arm()
      return fullTask(byId.get(id)!)
    },

    remove(owner, id) {
      const row = find(owner, id)
      if (row && row.phase !== 'gone') close(id, 'removed')
      return row ? true : null
    },

    async run(owner, id) {
      fire()
      const row = findOpen(owner, id)
      if (!row) return null
      if (row.phase !== 'running') {
        fireOne({ ...row, nextFire: Date.now() }, Date.now())
        // A paused one stays paused, and every other keeps its time.
        update(id, { nextFire: row.nextFire })
        await begin(byId.get(id)!)
      }
      return { tells: byId.get(id)?.phase === 'due' }
    },

    due(owner, isSeen, known = 0) {
      // What fires now is as new as what the device knows.
      const isBehind = schedule.isBehind(known)
      followUser(owner)
      fire()
      const now = Date.now()
      if (isSeen) watched.set(nameOf(owner), now)
      for (const row of waiting.all(owner).filter(({ seenAt }) => seenAt === null)) {
        update(row.id, { seenAt: now }, false)
        // What has come of it is told, however late.
        const isMissed = closesWhenTold(row) && !row.result && now - row.firedAt! > missedAfter
        const lastResult = 'skipped: the window passed while the app was closed'
        if (isMissed) update(row.id, { status: 'missed', missedAt: row.firedAt!, lastResult })
      }
      const tasks = waiting.all(owner).filter(({ status }) => status !== 'missed')
      return { tasks: tasks.map(dueTask), version: schedule.version(owner), isBehind }
    },
    version: (owner) => latest.get(owner) ?? 0,
    isBehind: (known) => past.isLost(known),

    claim(owner, id, firedAt, page, isSeen) {
      fire()
      const holder = `${owner.install} ${page}`
      let row = find(owner, id)
      const isNext = row?.nextFire && Math.abs(row.nextFire - firedAt) < clocksDiffer
      // The clock of the device is a little ahead.
      if (isNext && row!.nextFire! - Date.now() < clocksDiffer) {
        fireOne(row!, row!.nextFire!)
        row = find(owner, id)
        void begin(row!)
      }
      if (!row) return null
      if (row.phase === 'gone' || !row.enabled) return 'told'
      if (row.phase === 'running' || !row.firedAt || firedAt > row.firedAt + clocksDiffer) return 'later'
      if (row.phase === 'told' || firedAt < row.firedAt - clocksDiffer) return 'told'
      const mayBeTold = row.install !== owner.install && row.firedAt < startedAt
      if (mayBeTold && Math.abs(Date.now() - startedAt) < untilReported) return 'held'
      if (row.holder && row.holder !== holder && Date.now() - row.heldAt < CLAIM_MS) return 'held'
      update(id, { holder, heldAt: Date.now(), ...(isSeen && { isKnown: 1 }) }, false)
      return 'yours'
    },

    noticed(owner, id, firedAt) {
      const row = findOpen(owner, id)
      if (row && Math.abs((row.firedAt ?? 0) - firedAt) < clocksDiffer) update(id, { isKnown: 1 }, false)
      return row && true
    },

    delivered(owner, id, firedAt) {
      const row = find(owner, id)
      if (!row) return null
      const isOlder = firedAt && row.firedAt && firedAt < row.firedAt - clocksDiffer
      if (row.phase === 'gone' || row.phase === 'running' || isOlder) return true
      if (closesWhenTold(row)) close(id, 'told')
      else if (row.phase === 'due') update(id, { phase: 'told', deliveredAt: Date.now() })
      return true
    },

    give(install, to) {
      hand.run({ ...to, from: install, now: Date.now() })
      users.delete(install)
    },

    acknowledge(owner, id) {
      const row = find(owner, id)
      // Its report was lost. What no page has told yet stays due.
      if (row?.phase === 'due' && row.holder) return schedule.delivered(owner, id)
      return row ? true : null
    },
  }
  return schedule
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

/** After a time without service only the latest firing counts. A rule that can't be read any more fires once, then rests. */
function timesOf(row: Row, now: number): [firedAt: number, nextFire: number | null] {
  const meant = row.nextFire!
  const rule = ruleOf(row)
  if (isOnce(rule)) return [meant, null]
  return [safely(() => lastFire(rule, meant, now, row.tz), null) ?? meant, nextTime(row, now)]
}

const nextTime = (row: Row, now: number) => safely(() => nextFire(ruleOf(row), now, row.tz), null)
