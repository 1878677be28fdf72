import type { Store } from './store'

/**
 * Makes a table, and changes the one that users already have. The first step creates it; whoever needs another column
 * later adds a step at the end and leaves the earlier ones alone: each runs once for every store, in this order.
 */
export function keepTable(store: Store, name: string, steps: readonly [create: string, ...later: string[]]): void {
  store.exec('create table if not exists steps (name text primary key, done integer not null) without rowid')
  const find = store.prepare<[string], { done: number }>('select done from steps where name = ?')
  const isDone = () => (find.get(name)?.done ?? 0) >= steps.length
  if (isDone()) return
  // Two servers may start on one folder: the second waits here, then finds the work done.
  const bringUpToDate = store.transaction(() => {
    for (const step of steps.slice(find.get(name)?.done ?? 0)) store.exec(step)
    if (!isDone()) store.prepare('insert or replace into steps (name, done) values (?, ?)').run(name, steps.length)
  })
  bringUpToDate.immediate()
}
