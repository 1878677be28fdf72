import type { Secrets } from './secrets'
import type { Store } from './store'
import { keepTable } from './tables'

/**
 * The name of a vault tells nothing of whose it is, so that nobody finds it who hasn't its id and its device. A browser that
 * has lost its data has lost both: what it had goes to the one that takes its place.
 */
export interface VaultOwners {
  note(install: string, name: string): void
  give(from: string, install: string): void
  /** The same for one that is not to find it any more by the name that only it can make. */
  layAside(from: string, install: string, secrets: Secrets): void
  /** Those of this kind, as "logins". */
  of(install: string, kind: string): string[]
  /** What was given to this device of this kind, once. */
  take(install: string, kind: string): string[]
}

export function openVaultOwners(store: Store): VaultOwners {
  keepTable(store, 'vaults', [
    `create table if not exists vaults (
      name text primary key,
      install text not null,
      isGiven integer not null default 0
    ) without rowid`,
  ])
  const note = store.prepare('insert or ignore into vaults (name, install) values (?, ?)')
  const give = store.prepare('update vaults set install = ?, isGiven = 1 where install = ?')
  const names = store.prepare<[string], string>('select name from vaults where install = ?').pluck()
  const rename = store.prepare('update vaults set name = ?, install = ?, isGiven = 1 where name = ?')
  // One that was laid aside has another name before its own.
  const isOfKind = "':' || name like '%:' || ? || ':%'"
  const ofKind = store
    .prepare<[string, string], string>(`select name from vaults where install = ? and ${isOfKind}`)
    .pluck()
  const take = store
    .prepare<[string, string], string>(
      `delete from vaults where install = ? and isGiven = 1 and ${isOfKind} returning name`,
    )
    .pluck()
  return {
    note: (install, name) => void note.run(name, install),
    give: (from, install) => void give.run(install, from),
    layAside(from, install, secrets) {
      for (const name of names.all(from)) {
        const aside = `${install}:${name}`
        const held = secrets.use(name)
        if (held) secrets.put(aside, held)
        secrets.remove(name)
        rename.run(aside, install, name)
      }
    },
    of: (install, kind) => ofKind.all(install, kind),
    take: (install, kind) => take.all(install, kind),
  }
}
