import { cut, messageOf, safely } from '#rules/text'
import { isOnce, lastFire, nextFire } from '#rules/time/schedule'
import type { Store } from '../../store'
import type { StoredTasks } from './stored-tasks'
import { closesWhenTold, type FiredTask, firedTask, type Row, ruleOf } from './task-rows'

/** What a task has done by itself. Without `tells` nobody hears of this firing; `result` is told instead of its text. */
export interface Run {
  tells: boolean
  result?: string
  /** It needn't run again: what is still to be told waits for its reader, and then the task is over. */
  isLast?: boolean
}

/**
 * The clock of all tasks. A firing is written down before anybody hears of it, and stays due until a page reports it, so that
 * neither a crash nor a restart loses one.
 */
export interface TaskClock {
  /** Begins to fire, and takes up what an earlier process has not finished. */
  start(): void
  stop(): void
  /** Another task may come first now. */
  arm(): void
  /** Fires what is due. Also done by whoever asks for something, so that nobody sees the schedule of a minute ago. */
  fire(): void
  /** Fires this one. What has to follow is left to `begin`. */
  fireOne(row: Row, now: number): void
  /** What has to follow a firing: its work, or that somebody is told. */
  begin(row: Row): Promise<void>
  /**
   * Open pages ask for what is due by themselves; this is for all other ways to tell somebody. After a restart it hears once
   * more of what is still due.
   */
  whenFired(listener: (task: FiredTask) => unknown): void
  /** Tasks of this kind are work of the relay. What throws three times in a row is paused. Its result replaces an untold one. */
  runs(kind: string, work: (task: FiredTask) => Promise<Run>): void
}

const MINUTE_MS = 60_000
/** A one-off that no page has asked for by then was missed: the user hears when it was due. */
export const missedAfter: number = 60 * MINUTE_MS
/** The clocks of devices and of this machine may differ by this. */
export const clocksDiffer: number = 2 * MINUTE_MS
const mostFailures = 3

export function openTaskClock(store: Store, tasks: StoredTasks): TaskClock {
  const listeners: ((task: FiredTask) => unknown)[] = []
  const workers = new Map<string, (task: FiredTask) => Promise<Run>>()

  function fireOne(row: Row, now: number): void {
    const [firedAt, nextFire] = timesOf(row, now)
    const phase = workers.has(row.kind) ? 'running' : 'due'
    const isBeingTold = row.holder && now - row.heldAt < clocksDiffer
    const result = phase === 'running' && row.phase === 'due' && !isBeingTold ? row.result : ''
    const anew = { seenAt: null, holder: '', heldAt: 0, isKnown: 0, result, status: '', missedAt: 0 }
    tasks.update(row.id, { ...anew, phase, firedAt, nextFire, lastRun: now, runs: row.runs + 1 })
  }

  const fireReady = store.transaction(() => {
    const rows = tasks.ready(Date.now())
    for (const row of rows) fireOne(row, Date.now())
    return rows.map(({ id }) => tasks.byId(id)!)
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
    for (const row of tasks.firedAfter(now + clocksDiffer)) {
      const isStillToCome = row.phase === 'due' && row.firedAt! > now
      // A one-off that was told already, however early, isn't told again; one that has a time keeps it.
      const next = !isOnce(ruleOf(row)) ? nextTime(row, now) : isStillToCome ? row.firedAt : row.nextFire
      const untold = isStillToCome && { phase: 'told' as const, status: '', missedAt: 0 }
      tasks.update(row.id, { nextFire: row.enabled ? next : null, lastRun: now, ...untold })
    }
  }

  function fire(): void {
    followClock(Date.now())
    for (const row of fireReady.immediate()) void begin(row)
  }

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
      const now = store.open ? tasks.byId(row.id) : undefined
      return now?.phase !== 'running' || now.firedAt !== row.firedAt
    }
    try {
      const run = (await workers.get(row.kind)?.(firedTask(row))) ?? { tells: true }
      if (!isOver()) noteRun(row, run)
    } catch (error) {
      if (!isOver()) noteFailure(row, error)
    }
  }

  function noteRun(row: Row, { tells, result = '', isLast }: Run): void {
    if (isLast && !tells) return void tasks.close(row.id, 'removed')
    const last = isLast && { rule: JSON.stringify({ kind: 'once', at: row.firedAt }), nextFire: null }
    const told = { phase: tells ? 'due' : 'told', result, lastResult: cut(result, 200), failCount: 0 } as const
    tasks.update(row.id, { ...told, ...last })
    // Nobody is called twice for the same news.
    if (tells && !(result && result === row.result)) tell(tasks.byId(row.id)!)
    else if (!tells && closesWhenTold(row)) tasks.close(row.id, 'done')
  }

  function noteFailure(row: Row, error: unknown): void {
    const failCount = row.failCount + 1
    const isPaused = failCount >= mostFailures
    const lastResult = cut(`${isPaused ? 'paused: ' : ''}${messageOf(error)}`, 200)
    const paused = isPaused ? { enabled: 0, status: 'paused', nextFire: null } : {}
    tasks.update(row.id, { phase: 'told', failCount, lastResult, ...paused })
  }

  let timer: NodeJS.Timeout | undefined

  /** After a minute at the latest it looks again: the machine may have slept, or its clock been set. */
  function arm(): void {
    clearTimeout(timer)
    timer = setTimeout(tick, Math.min(MINUTE_MS, Math.max(0, tasks.nextFire() - Date.now())))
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

  return {
    start() {
      for (const row of tasks.unfinished()) void work(row)
      for (const row of tasks.dueSince(Date.now() - missedAfter)) tell(row)
      tick()
    },
    stop: () => clearTimeout(timer),
    arm,
    fire,
    fireOne,
    begin,
    whenFired: (listener) => void listeners.push(listener),
    runs: (kind, worker) => void workers.set(kind, worker),
  }
}

/** After a time without service only the latest firing counts. A rule that can't be read any more fires once, then rests. */
function timesOf(row: Row, now: number): [firedAt: number, nextFire: number | null] {
  const meant = row.nextFire!
  const rule = ruleOf(row)
  if (isOnce(rule)) return [meant, null]
  return [safely(() => lastFire(rule, meant, now, row.tz), null) ?? meant, nextTime(row, now)]
}

const nextTime = (row: Row, now: number) => safely(() => nextFire(ruleOf(row), now, row.tz), null)
