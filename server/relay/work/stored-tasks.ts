import type { ClosedTask } from '#rules/wire/task-routes'
import { nextChange, openPast } from '../../old-copies'
import type { Store } from '../../store'
import { keepTable } from '../../tables'
import { indexes, type Owner, type Row, table } from './task-rows'

/** What is asked of the table of tasks, and every way in which it changes. Whoever is named sees their own alone. */
export interface StoredTasks {
  of(owner: Owner): Row[]
  find(owner: Owner, id: string): Row | undefined
  /** Null for one that is gone, too. */
  findOpen(owner: Owner, id: string): Row | null
  /** What a device has sent under this id before. */
  sentAs(owner: Owner, localId: string): Row | undefined
  /** Those that have fired, and that no page has told yet. */
  waiting(owner: Owner): Row[]
  /** The number of the latest change. */
  version(owner: Owner): number
  /** This is an old copy of the data, in which that version never was. */
  isLost(version: number): boolean

  byId(id: string): Row | undefined
  /** Whose time has come, the first one first. */
  ready(now: number): Row[]
  /** When the next one fires. */
  nextFire(): number
  firedAfter(at: number): Row[]
  /** Of those that are still to be told, what has fired since. */
  dueSince(at: number): Row[]
  /** On which an earlier process was at work. */
  unfinished(): Row[]

  add(task: Partial<Row>): void
  /** Whoever looks at the list hears of it, unless the patch concerns nobody else. */
  update(id: string, patch: Partial<Row>, isNews?: boolean): void
  /** What has been deleted, or told for the last time, can't be read here any more. */
  close(id: string, how: ClosedTask['how']): void
  /** Takes out what was closed before that. */
  forget(before: number): void
  /** All that a device has made belongs to another one from now on. */
  give(install: string, to: Owner): void
  /** The tasks of a device go along to the user that it belongs to now. */
  followUser(owner: Owner): void
}

export function openStoredTasks(store: Store): StoredTasks {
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
  const latest = store.prepare<[Owner], number>(`select max(change) from tasks where ${isMine}`).pluck()

  const byId = store.prepare<[string], Row>('select * from tasks where id = ?')
  const ready = store.prepare<[number], Row>('select * from tasks where nextFire <= ? order by nextFire')
  const soonest = store.prepare<[], number | null>('select min(nextFire) from tasks').pluck()
  const firedAfter = store.prepare<[number], Row>("select * from tasks where lastRun > ? and phase <> 'gone'")
  const dueSince = store.prepare<[number], Row>("select * from tasks where phase = 'due' and firedAt > ?")
  const unfinished = store.prepare<[], Row>("select * from tasks where phase = 'running'")

  const counted = nextChange('tasks', 'change')
  const add = store.prepare<[Partial<Row> & { now: number }]>(
    `insert into tasks (id, install, user, localId, kind, rule, tz, text, name, extra, quiet, enabled, nextFire, change)
     values (@id, @install, @user, @localId, @kind, @rule, @tz, @text, @name, @extra, @quiet, @enabled, @nextFire, ${counted})`,
  )
  const forget = store.prepare<[number]>("delete from tasks where phase = 'gone' and deliveredAt < ?")
  const hand = store.prepare(
    `update tasks set install = @install, user = @user, change = ${counted} where install = @from`,
  )
  const rekey = store.prepare('update tasks set user = @user where install = @install and user <> @user')

  const tasks: StoredTasks = {
    of: (owner) => mine.all(owner),
    find: (owner, id) => one.get({ ...owner, id }),
    findOpen(owner, id) {
      const row = tasks.find(owner, id)
      return row && row.phase !== 'gone' ? row : null
    },
    sentAs: (owner, localId) => sent.get({ ...owner, localId }),
    waiting: (owner) => waiting.all(owner),
    version: (owner) => latest.get(owner) ?? 0,
    isLost: past.isLost,

    byId: (id) => byId.get(id),
    ready: (now) => ready.all(now),
    nextFire: () => soonest.get() ?? Number.POSITIVE_INFINITY,
    firedAfter: (at) => firedAfter.all(at),
    dueSince: (at) => dueSince.all(at),
    unfinished: () => unfinished.all(),

    add: (task) => void add.run({ ...task, now: Date.now() }),
    update(id, patch, isNews = true) {
      const values = Object.keys(patch).map((name) => `${name} = @${name}`)
      const all = [...values, ...(isNews ? [`change = ${counted}`] : [])].join(', ')
      store.prepare(`update tasks set ${all} where id = @id`).run({ ...patch, id, now: Date.now() })
    },
    close(id, how) {
      const bare = { text: '', name: '', extra: '{}', result: '', lastResult: '', nextFire: null }
      tasks.update(id, { ...bare, phase: 'gone', status: how, deliveredAt: Date.now() })
    },
    forget: (before) => void forget.run(before),
    give: (install, to) => void hand.run({ ...to, from: install, now: Date.now() }),
    followUser: ({ install, user }) => void rekey.run({ install, user }),
  }
  return tasks
}
