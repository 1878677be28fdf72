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
  /** What was given to this device, once. */
  take(install: string): string[]
  /** Who has it laid aside may be the thief or the owner. Only the owner knows what lies there. */
  dispute(install: string, aside: Aside): void
  /** What lies aside until this device proves that it is its own. */
  disputed(install: string): string[]
  /** With one of its passwords all of it is back. Nobody may guess for long. */
  answer(install: string, isRight: boolean): void
  /** Where the rest lies of what has come back, once. */
  proven(install: string): Aside | undefined
}

export interface Aside {
  aside: string
  /** Where the profiles of its browser lie. */
  profiles: string
}

const mostGuesses = 5

export function openVaultOwners(store: Store): VaultOwners {
  keepTable(store, 'vaults', [
    `create table if not exists vaults (
      name text primary key,
      install text not null,
      isGiven integer not null default 0
    ) without rowid`,
  ])
  keepTable(store, 'disputes', [
    `create table disputes (
      install text primary key,
      aside text not null,
      profiles text not null,
      guesses integer not null default 0,
      isProven integer not null default 0
    ) without rowid`,
  ])
  const note = store.prepare('insert or ignore into vaults (name, install) values (?, ?)')
  const give = store.prepare('update vaults set install = ?, isGiven = 1 where install = ?')
  const names = store.prepare<[string], string>('select name from vaults where install = ?').pluck()
  const rename = store.prepare('update vaults set name = ?, install = ?, isGiven = 1 where name = ?')
  const take = store.prepare<[string], string>('delete from vaults where install = ? and isGiven = 1 returning name')
  const disputed = store
    .prepare<[string, number], string>(
      'select name from vaults where install = (select aside from disputes where install = ? and guesses < ?)',
    )
    .pluck()
  const answer = store.prepare<[object], string>(
    `update disputes set isProven = @isRight, guesses = guesses + 1 - @isRight where install = @install
     returning aside`,
  )
  const proven = store.prepare<[string], Aside>(
    'delete from disputes where install = ? and isProven = 1 returning aside, profiles',
  )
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
    take: (install) => take.pluck().all(install) as string[],
    dispute: (install, { aside, profiles }) =>
      void store
        .prepare('insert or replace into disputes (install, aside, profiles) values (?, ?, ?)')
        .run(install, aside, profiles),
    disputed: (install) => disputed.all(install, mostGuesses),
    answer(install, isRight) {
      const aside = answer.pluck().get({ install, isRight: Number(isRight) })
      if (isRight && aside) give.run(install, aside)
    },
    proven: (install) => proven.get(install),
  }
}
