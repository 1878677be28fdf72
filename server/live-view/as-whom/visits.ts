/*
 * Keeps a searchable list of visited addresses for each key, in which an address stands once, with
 * the time of its latest visit. Adding a visit also trims that owner's list.
 */
import { createHash } from 'node:crypto'
import type { Store } from '../../store'
import { keepTable } from '../../tables'

const most = 1000

export interface Visit {
  url: string
  host: string
  at: number
}

/** Where the devices of one user have been, under the key that they share. It opens the list, so only its digest is kept. */
export function openVisits(store: Store) {
  keepTable(store, 'visits', [
    `create table if not exists visits (
      owner text not null,
      url text not null,
      host text not null,
      at integer not null,
      primary key (owner, url)
    ) without rowid`,
  ])
  const digest = (key: string) => createHash('sha256').update(key).digest('hex')
  const put = store.prepare('insert or replace into visits (owner, url, host, at) values (?, ?, ?, ?)')
  // With fewer than 1000 rows the inner select finds nothing, and a comparison with null deletes
  // none. Rows as old as the thousandth stay, so equal times can leave a few more.
  const trim = store.prepare(
    `delete from visits where owner = @owner and at < (select at from visits where owner = @owner order by at desc limit 1 offset ${most - 1})`,
  )
  const forget = store.prepare('delete from visits where owner = ?')
  // This is a plain substring search: % and _ mean themselves, and empty words match every row.
  const find = store.prepare<[string, string], Visit>(
    "select url, host, at from visits where owner = ? and instr(lower(url || ' ' || host), ?) > 0 order by at desc limit 200",
  )
  return {
    add(key: string, url: string): boolean {
      if (!/^https?:/i.test(url) || url.length > 4000 || !URL.canParse(url)) return false
      const owner = digest(key)
      put.run(owner, url, new URL(url).host, Date.now())
      trim.run({ owner })
      return true
    },
    clear: (key: string): unknown => forget.run(digest(key)),
    find: (key: string, words: string): Visit[] => find.all(digest(key), words.trim().toLowerCase()),
  }
}
