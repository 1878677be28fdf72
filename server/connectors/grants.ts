import { randomUUID } from 'node:crypto'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'
import type { Secrets } from '../secrets'
import type { Store } from '../store'
import { keepTable } from '../tables'

/** That one device may use one service as one account. What it takes for that lies in `secrets`, under its id. */
export interface Grant {
  id: string
  /** Whose it is: the digest that `askerOf` gives. */
  install: string
  service: string
  /** Where they have signed in. Empty for a key. */
  provider: string
  email: string
  name: string
  level: 'read' | 'write'
  /** What the provider has really granted, as it names it, with blanks between. */
  scopes: string
  /** The end of a key, by which people know it again. */
  fingerprint: string
  /** When the token ends, in milliseconds since 1970. 0: never, as far as we know. */
  expiresAt: number
  /** The provider wants them to sign in again. */
  needsReauth: 0 | 1
  /** The one that is meant when nobody names an account. */
  isDefault: 0 | 1
}

/** A key with what was typed beside it, or the tokens of a sign-in. */
export interface Held {
  key: string
  extras?: Record<string, string>
  /** With which a new token is had. */
  refresh?: string
}

export interface Grants {
  /** The default one first. With an address, that account alone. */
  of(install: string, service: string, account?: string): Grant[]
  /** In place of the same account's earlier one. The first of a service is the default. */
  keep(grant: Omit<Grant, 'id' | 'isDefault'>, held: Held): Grant
  held(grant: Grant): Held | null
  change(grant: Grant, changed: Partial<Pick<Grant, 'expiresAt' | 'needsReauth' | 'scopes'>>, held?: Held): void
  remove(grant: Grant): void
  /** All that a device has connected belongs to another one from now on, which hears what that is. */
  give(from: string, install: string): string[]
  /** Whether somebody on this server still uses this account through another grant. */
  isAlsoUsed(grant: Grant): boolean
}

/** One sign-in opens all that stands on one tile. */
export function grantedAs(service: string): string {
  return /^outlook(-|$)/.test(service) ? 'outlook' : service
}

export function openGrants(store: Store, secrets: Secrets): Grants {
  keepTable(store, 'grants', [
    `create table if not exists grants (
      id text primary key,
      install text not null,
      service text not null,
      provider text not null,
      email text not null,
      name text not null,
      level text not null,
      scopes text not null,
      fingerprint text not null,
      expiresAt integer not null,
      needsReauth integer not null,
      isDefault integer not null,
      unique (install, service, provider, email)
    )`,
  ])
  const all = store.prepare<[string, string], Grant>(
    'select * from grants where install = ? and service = ? order by isDefault desc, rowid',
  )
  const add = store.prepare(
    `insert into grants
      (id, install, service, provider, email, name, level, scopes, fingerprint, expiresAt, needsReauth, isDefault) values
      (@id, @install, @service, @provider, @email, @name, @level, @scopes, @fingerprint, @expiresAt, @needsReauth, @isDefault)`,
  )
  const remove = store.prepare('delete from grants where id = ?')
  const change = store.prepare(
    'update grants set expiresAt = @expiresAt, needsReauth = @needsReauth, scopes = @scopes where id = @id',
  )
  const others = store.prepare<[string, string, string], { id: string }>(
    'select id from grants where provider = ? and email = ? and id <> ?',
  )
  const nameOf = ({ id }: Grant) => `grant/${id}`
  const of = (install: string, service: string, account = '') => {
    const found = install ? all.all(install, grantedAs(service)) : []
    return account ? found.filter(({ email }) => email.toLowerCase() === account.toLowerCase()) : found
  }

  return {
    of,
    keep: store.transaction((wanted, held) => {
      const service = grantedAs(wanted.service)
      const there = of(wanted.install, service)
      // A service is used with keys or with sign-ins; the last way that was chosen holds.
      const replaced = there.filter(
        ({ provider, email }) => provider !== wanted.provider || !provider || email === wanted.email,
      )
      const isDefault = there.length === replaced.length || replaced.some((grant) => grant.isDefault) ? 1 : 0
      for (const grant of replaced) {
        remove.run(grant.id)
        secrets.remove(nameOf(grant))
      }
      const grant: Grant = { ...wanted, service, id: randomUUID(), isDefault }
      add.run(grant)
      secrets.put(nameOf(grant), JSON.stringify(held))
      return grant
    }),
    held(grant) {
      const text = secrets.use(nameOf(grant))
      const { key, extras, refresh } = recordOf(text && safely(() => JSON.parse(text) as unknown, null))
      if (typeof key !== 'string') return null
      return {
        key,
        extras: recordOf(extras) as Record<string, string>,
        ...(typeof refresh === 'string' && { refresh }),
      }
    },
    change: store.transaction((grant, changed, held) => {
      // It may have been signed out while a token was fetched.
      const isThere = change.run({ ...grant, ...changed }).changes > 0
      if (held && isThere) secrets.put(nameOf(grant), JSON.stringify(held))
    }),
    remove: store.transaction((grant) => {
      remove.run(grant.id)
      secrets.remove(nameOf(grant))
      const [next] = of(grant.install, grant.service)
      if (next && !next.isDefault) store.prepare('update grants set isDefault = 1 where id = ?').run(next.id)
    }),
    give(from, install) {
      // What that one has connected itself stays as it is.
      store
        .prepare(
          `update grants set install = @install where install = @from and service not in
           (select service from grants where install = @install)`,
        )
        .run({ from, install })
      const services = store.prepare<[string], string>('select distinct service from grants where install = ?')
      return services.pluck().all(install) as string[]
    },
    isAlsoUsed: ({ provider, email, id }) => others.get(provider, email, id) !== undefined,
  }
}
