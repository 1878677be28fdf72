import { once } from '#rules/worked-out-once'
import type { Store } from './store'
import { keepTable } from './tables'

/** What one of two devices had, of which nobody can say which was lost. */
export interface Dispute {
  /** Under this name its services and its vaults lie aside. */
  aside: string
  /** The same for what both had in common, as the browser's sign-ins. */
  shared: string
}

/** After both have left the code that they shared, each may be a thief's. So what they had rests until it is known whose it is. */
export interface Disputes {
  /** `rival` is the other device. */
  begin(install: string, about: Dispute & { rival: string }): void
  /** All that this device may still prove to be its own. */
  of(install: string): { aside: string; since: number }[]
  /** Who knows what lay there long before is its owner. Nobody may guess for long. */
  answer(install: string, aside: string, isRight: boolean): void
  /** Whoever has paired two devices again has both. */
  unite(): void
  /** What has turned out to be this device's own, once. */
  take(install: string): Dispute[]
}

const mostGuesses = 5

export function openDisputes(store: Store): Disputes {
  keepTable(store, 'disputes', [
    'create table if not exists disputes (install text primary key)',
    `drop table disputes;
    create table disputes (
      install text not null,
      aside text not null,
      shared text not null,
      rival text not null,
      since integer not null,
      guesses integer not null default 0,
      isSettled integer not null default 0,
      primary key (install, aside)
    ) without rowid`,
  ])
  const begin = store.prepare(
    'insert or ignore into disputes (install, aside, shared, rival, since) values (@install, @aside, @shared, @rival, @since)',
  )
  const open = store.prepare<[string, number], { aside: string; since: number }>(
    'select aside, since from disputes where install = ? and isSettled = 0 and guesses < ?',
  )
  const answer = store.prepare(
    'update disputes set isSettled = @isRight, guesses = guesses + 1 where install = @install and aside = @aside',
  )
  // Who shares a code is only kept where devices are paired.
  const userOf = (device: string) => `(select user from sharers where install = disputes.${device})`
  const unite = once(() =>
    store.prepare(`update disputes set isSettled = 1 where ${userOf('install')} = ${userOf('rival')}`),
  )
  const settled = store.prepare<[string], Dispute>(
    'select aside, shared from disputes where install = ? and isSettled = 1',
  )
  const end = store.prepare('delete from disputes where install = ? and isSettled = 1')
  return {
    begin: (install, about) => void begin.run({ install, ...about, since: Date.now() }),
    of: (install) => open.all(install, mostGuesses),
    answer: (install, aside, isRight) => void answer.run({ install, aside, isRight: Number(isRight) }),
    unite: () => void unite().run(),
    take(install) {
      const found = settled.all(install)
      if (found.length > 0) end.run(install)
      return found
    },
  }
}
