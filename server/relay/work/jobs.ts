/*
 * Keeps jobs in a table and works through them in the background. `add` writes a row and calls
 * `next`, which picks what may begin; `run` does it, writes the outcome and calls `next` again.
 * The table holds what must outlive the process, while the maps in `openJobs` hold what belongs to
 * it: running work, progress and waiting requests. Nothing runs before `start`, and a kind
 * registered after that is noticed only at the next round.
 */
import { randomUUID } from 'node:crypto'
import { cut, messageOf, textOf } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'
import type { JobResult, JobRow, JobStatus, JobToDo } from '#rules/wire/task-routes'
import type { Store } from '../../store'
import { record, stored } from '../../stored'
import { keepTable } from '../../tables'
import type { Owner } from './task-rows'

/** Work that goes on while the app is closed. */
export interface Job extends JobToDo, Owner {
  id: string
}

export interface FinishedJob extends Job {
  status: 'completed' | 'failed'
  result: string
}

/**
 * The signal is aborted when the job is removed or expires, or when the relay stops. Work that
 * ignores it after a removal or an expiry runs on for nothing, since its result is then dropped.
 */
interface Work {
  /** Somebody sits there and waits, so it begins at once, whatever else is being done. */
  isAwaited?: boolean
  /** Gives what the user is to read. A `Hopeless` isn't tried again. `goesOn` hears what stands there so far. */
  run(job: Job, signal: AbortSignal, goesOn: (text: string) => void): Promise<string>
}

/** Its words are for people. */
export class Hopeless extends Error {}

export interface Jobs {
  /** Begins with what waits, and with what an earlier process has not finished. */
  start(): void
  stop(): void
  /** Kinds that nobody does are only registered: the page works on them itself. */
  does(type: string, work: Work): void
  whenOver(listener: (job: FinishedJob) => void): void
  /** The same key gives the same job. Throws a sentence for people. */
  add(owner: Owner, job: JobToDo, key: string): JobRow
  /** What has changed since then, in this order. */
  list(install: string, since: number, most: number): JobRow[]
  get(install: string, id: string): (JobRow & Omit<JobResult, 'status'>) | null
  /** As soon as the job is over, or after this time. */
  wait(install: string, id: string, milliseconds: number): Promise<void>
  remove(install: string, id: string): boolean
}

interface Row extends Owner {
  id: string
  type: string
  payload: string
  status: JobStatus
  result: string
  error: string
  /**
   * Counts the pauses already used, and is the index of the next one in `pauses`.
   */
  tries: number
  /**
   * In milliseconds since 1970; the default of 0 means that the job may begin at once.
   */
  nextTry: number
  createdAt: number
  /**
   * Rises with every write, even within one millisecond: if the latest is 1000 and the clock still
   * says 1000, the next change gets 1001. A page that asks for what is later than 1000 therefore
   * doesn't miss it.
   */
  changedAt: number
}

const minute = 60_000
/** Whoever has given the order would hardly know of it any more. */
const worksFor = 6 * 60 * minute
/**
 * Counted from the last change and not from the creation. Old rows are cleared away when a new job
 * is added.
 */
const keptFor = 7 * DAY_MS
const longestPayload = 200_000
/**
 * Per install, and jobs that are only registered count too. With 50 open, the next one is refused.
 */
const mostOpen = 50
/** A model may be asleep, or its machine be started later. */
const pauses = [0.5, 2, 10, 30, 60].map((minutes) => minutes * minute)

export function openJobs(store: Store): Jobs {
  const { mine, byId, sent, countOpen, changed, ready, outdated, interrupted, forget, drop, insert, update } =
    tableOf(store)
  const works = new Map<string, Work>()
  const listeners: ((job: FinishedJob) => void)[] = []
  // Filled before the work first awaits anything, so `next` can't begin the same job twice.
  const running = new Map<string, AbortController>()
  // Progress lives in memory alone and is gone when the run ends.
  const written = new Map<string, Pick<JobResult, 'signs' | 'soFar'>>()
  // One job can have several requests waiting for it, hence a set for each id.
  const waiting = new Map<string, Set<() => void>>()
  let timer: NodeJS.Timeout | undefined
  let isOn = false

  // Ends a job. The row is written before the waiters are told, because they read it as soon as
  // they wake.
  function over(row: Row, patch: Pick<Row, 'status'> & Partial<Row>): void {
    update(row.id, patch)
    for (const tell of waiting.get(row.id) ?? []) tell()
    const { status, result = '' } = patch
    // Expired jobs wake their waiters too, but the listeners hear only of completed and failed
    // ones.
    if (status !== 'completed' && status !== 'failed') return
    for (const listener of listeners) listener({ ...jobOf(row), status, result })
  }

  async function run(row: Row): Promise<void> {
    const stop = new AbortController()
    running.set(row.id, stop)
    update(row.id, { status: 'running' })
    // While the work ran, the row may have been removed or expired, or the store closed. Without
    // this check a late result would turn an expired job into a completed one and tell the
    // listeners of a removed one.
    const isStill = () => store.open && byId.get(row.id)?.status === 'running'
    try {
      const goesOn = (soFar: string) => written.set(row.id, { soFar, signs: (written.get(row.id)?.signs ?? 0) + 1 })
      const result = await works.get(row.type)!.run(jobOf(row), stop.signal, goesOn)
      if (isStill()) over(row, { status: 'completed', result })
    } catch (error) {
      // When `stop` has aborted the work, the row is left at `running`, which is how the next
      // `start` finds it.
      if (!isStill() || stop.signal.aborted) return
      // The first failure finds `tries` at 0 and rests half a minute, the fifth finds 4 and rests
      // an hour. The sixth finds no pause left and fails for good. Awaited work and `Hopeless` get
      // no pause at all.
      const pause = works.get(row.type)!.isAwaited || error instanceof Hopeless ? undefined : pauses[row.tries]
      if (pause) update(row.id, { status: 'submitted', tries: row.tries + 1, nextTry: Date.now() + pause })
      else over(row, { status: 'failed', error: cut(messageOf(error), 200) })
    } finally {
      running.delete(row.id)
      written.delete(row.id)
      if (store.open) next()
    }
  }

  /** One after another, since most users have one model that serves one request at a time. */
  function next(): void {
    if (!isOn) return
    // Takes in running jobs and those that nobody does. The status is `expired` before the aborted
    // work gets to its `catch`, so `isStill` is false there and no retry is written.
    for (const row of outdated.all(Date.now() - worksFor)) {
      running.get(row.id)?.abort()
      over(row, { status: 'expired' })
    }
    const rows = ready.all().filter(({ type, id }) => works.has(type) && !running.has(id))
    const isAwaited = ({ type }: Row) => works.get(type)?.isAwaited === true
    // A removed job may still be winding down with its row gone; it doesn't count as busy. Neither
    // do awaited jobs, so a turn doesn't hold up a quiet job.
    const isBusy = Array.from(running.keys(), (id) => byId.get(id)).some((row) => row && !isAwaited(row))
    // Rows come oldest first, and one that is resting is passed over, so it doesn't block those
    // behind it.
    const first = isBusy ? undefined : rows.find((row) => !isAwaited(row) && row.nextTry <= Date.now())
    for (const row of [...rows.filter(isAwaited), ...(first ? [first] : [])]) void run(row)
    // `next` is called from many places. Without this, each call would leave one more timer
    // behind.
    clearTimeout(timer)
    const soonest = Math.min(...rows.filter(({ nextTry }) => nextTry > Date.now()).map(({ nextTry }) => nextTry))
    // Looks again when the nearest rest is over, but after one second at the earliest and ten
    // minutes at the latest: a rest of 30 seconds gives 30 seconds, one of an hour gives ten
    // minutes. With nobody resting, `soonest` is Infinity and the ten minutes hold.
    timer = setTimeout(next, Math.min(10 * minute, Math.max(1000, soonest - Date.now())))
    timer.unref?.()
  }

  return {
    start() {
      isOn = true
      // Must come before `next`, which picks only `submitted` rows. Tries and rests already noted
      // are kept.
      for (const { id } of interrupted.all()) update(id, { status: 'submitted' })
      next()
    },
    stop() {
      isOn = false
      clearTimeout(timer)
      for (const work of running.values()) work.abort()
      // Requests that are being held would otherwise stay open until their time is up.
      for (const tells of waiting.values()) for (const tell of tells) tell()
    },
    does: (type, work) => void works.set(type, work),
    whenOver: (listener) => void listeners.push(listener),

    add(owner, { type, payload }, key) {
      // Looked up before the limits are checked, so sending a job again isn't refused because the
      // table has filled up. A finished job is given back as it is and not done anew.
      const known = key && sent.get(owner.install, key)
      if (known) return rowOf(known)
      forget.run(Date.now() - keptFor)
      const text = JSON.stringify(payload)
      if (text.length > longestPayload) throw new Error('This is too much for one job.')
      if (countOpen.get(owner.install)! >= mostOpen) throw new Error('There is too much to do already.')
      const id = `job_${randomUUID().replaceAll('-', '')}`
      // Without a key the id takes its place, since the table allows each key once per install.
      insert.run({ ...owner, id, type, payload: text, key: key || id, now: Date.now() })
      next()
      return rowOf(byId.get(id)!)
    },
    list: (install, since, most) => changed.all(install, since, most).map(rowOf),
    get(install, id) {
      // `stop` wakes the waiting requests, and they come here next. If the store is closed by
      // then, they get null instead of an error from the database.
      const row = store.open ? mine.get(install, id) : undefined
      if (!row) return null
      const progress = written.get(id) ?? { signs: 0, soFar: '' }
      return { ...rowOf(row), result: row.result, payload: payloadOf(row), ...progress }
    },
    async wait(install, id, milliseconds) {
      const row = mine.get(install, id)
      // Returns at once for a job that is unknown or over. The caller learns nothing here and has
      // to read the job itself.
      if (!row || !['submitted', 'running'].includes(row.status)) return
      const tells = waiting.get(id) ?? new Set()
      waiting.set(id, tells)
      await new Promise<void>((goOn) => {
        // Called by the timer or by `over`, whichever comes first. It clears away the other, and
        // the last waiter takes the set out of the map.
        const end = () => {
          clearTimeout(patience)
          tells.delete(end)
          if (tells.size === 0) waiting.delete(id)
          goOn()
        }
        const patience = setTimeout(end, milliseconds)
        tells.add(end)
      })
    },
    remove(install, id) {
      if (!mine.get(install, id)) return false
      // Dropped before the abort, so the work that is ending finds no row and writes nothing. The
      // look at `mine` above keeps a device from removing another's job.
      drop.run(id)
      running.get(id)?.abort()
      return true
    },
  }
}

function tableOf(store: Store) {
  keepTable(store, 'jobs', [
    `create table if not exists jobs (
      id text primary key,
      install text not null,
      user text not null,
      key text not null,
      type text not null,
      payload text not null,
      status text not null default 'submitted',
      result text not null default '',
      error text not null default '',
      tries integer not null default 0,
      nextTry integer not null default 0,
      createdAt integer not null,
      changedAt integer not null,
      unique (install, key)
    )`,
  ])
  // Answers requests from devices and so asks for the install as well; `byId` serves the queue
  // itself.
  const mine = store.prepare<[string, string], Row>('select * from jobs where install = ? and id = ?')
  const byId = store.prepare<[string], Row>('select * from jobs where id = ?')
  const sent = store.prepare<[string, string], Row>('select * from jobs where install = ? and key = ?')
  const open = "status in ('submitted', 'running')"
  const countOpen = store.prepare<[string], number>(`select count(*) from jobs where install = ? and ${open}`).pluck()
  const changed = store.prepare<[string, number, number], Row>(
    'select * from jobs where install = ? and changedAt > ? order by changedAt limit ?',
  )
  // Jobs created in the same millisecond keep the order in which they were inserted.
  const ready = store.prepare<[], Row>("select * from jobs where status = 'submitted' order by createdAt, rowid")
  const outdated = store.prepare<[number], Row>(`select * from jobs where ${open} and createdAt < ?`)
  const interrupted = store.prepare<[], Row>("select * from jobs where status = 'running'")
  const forget = store.prepare<[number]>('delete from jobs where changedAt < ?')
  const drop = store.prepare<[string]>('delete from jobs where id = ?')
  /** The time of a change, and later than that of every other: pages ask for what is new since the last one. */
  const moment = 'max(@now, (select coalesce(max(changedAt), 0) + 1 from jobs))'
  const insert = store.prepare(
    `insert into jobs (id, install, user, key, type, payload, createdAt, changedAt)
     values (@id, @install, @user, @key, @type, @payload, @now, ${moment})`,
  )

  function update(id: string, patch: Partial<Row>): void {
    const values = Object.keys(patch).map((name) => `${name} = @${name}, `)
    const change = store.prepare(`update jobs set ${values.join('')}changedAt = ${moment} where id = @id`)
    change.run({ ...patch, id, now: Date.now() })
  }

  return { mine, byId, sent, countOpen, changed, ready, outdated, interrupted, forget, drop, insert, update }
}

const payloadOf = ({ payload }: Row) => stored(payload, record) ?? {}

function jobOf(row: Row): Job {
  const { id, install, user, type } = row
  return { id, install, user, type, payload: payloadOf(row) }
}

/**
 * What a device sees in lists: the chat is taken out of the payload, while install and user stay
 * inside.
 */
function rowOf(row: Row): JobRow {
  const { id, type, status, error, changedAt } = row
  return { id, type, status, updated_at: changedAt, error, chatId: textOf(payloadOf(row).chatId) }
}
