import type { Store } from './store'
import { keepTable } from './tables'

/**
 * Devices remember up to which change they have seen what lies here. When an old copy of the data is put back, what came
 * after it is lost, and nothing in the copy tells so: it soon counts on beyond what the devices have seen. But changes are
 * numbered by the clock, and each start notes the last one that it finds. A number between that and the start was given by
 * a server of which this one knows nothing any more.
 */
export interface Past {
  isLost(seen: number): boolean
}

type Table = 'tasks' | 'history'

/**
 * The number of the next change, in SQL. `@now` is the time. A clock that was ahead at the start is put right soon, and what
 * is numbered from then on must not look as if it had been before that start.
 */
export const nextChange = (table: Table, column: string): string =>
  `max(@now, (select coalesce(max(${column}), 0) + 1 from ${table}),
    (select coalesce(max(at), 0) from starts where name = '${table}'))`

export function openPast(store: Store, table: Table, column: string): Past {
  keepTable(store, 'starts', [
    `create table if not exists starts (
      name text not null,
      last integer not null,
      at integer not null,
      primary key (name, last)
    ) without rowid`,
  ])
  const latest = store.prepare<[], number>(`select coalesce(max(${column}), 0) from ${table}`).pluck()
  const last = latest.get()!
  store
    .prepare('insert or replace into starts (name, last, at) values (?, ?, ?)')
    .run(table, last, Math.max(Date.now(), last))
  const startAfter = store
    .prepare<[string, number], number>('select at from starts where name = ? and last < ? order by last desc limit 1')
    .pluck()
  return { isLost: (seen) => seen > latest.get()! || seen < (startAfter.get(table, seen) ?? 0) }
}
