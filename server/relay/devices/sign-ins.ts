import { randomBytes } from 'node:crypto'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'
import type { Identity, Level } from '../../connectors/providers'
import type { Tokens } from '../../connectors/tokens'
import type { Secrets } from '../../secrets'
import type { Store } from '../../store'
import { keepTable } from '../../tables'

/** One sign-in, from the app's first request until the app has taken the account. */
export interface SignIn {
  id: string
  provider: string
  /** Empty for the account alone. */
  service: string
  level: Level
  /** The app's own, by which it knows its question again. */
  state: string
  /** Of the app. */
  callback: string
  /** Where the provider leads back to. It wants to hear the same address twice. */
  redirect: string
  /** Who has begun it, and alone may end it. */
  install: string
  /** What was asked for, with blanks between. */
  scopes: string
  handoff: string
  startedAt: number
}

/** What the provider has said. Nobody can use it before the app has taken it. */
export interface Outcome {
  account: Identity
  tokens: Tokens
}

const isOutcome = (found: object): found is Outcome => 'tokens' in found && Boolean(found.tokens)

const lastsMs = 5 * 60_000

export type SignIns = ReturnType<typeof openSignIns>

export function openSignIns(store: Store, secrets: Secrets) {
  keepTable(store, 'sign_ins', [
    `create table if not exists sign_ins (
      id text primary key,
      provider text not null,
      service text not null,
      level text not null,
      state text not null,
      callback text not null,
      handoff text not null default '',
      startedAt integer not null
    )`,
    `alter table sign_ins add column redirect text not null default '';
     alter table sign_ins add column install text not null default '';
     alter table sign_ins add column scopes text not null default ''`,
  ])
  const add = store.prepare(
    `insert into sign_ins (id, provider, service, level, state, callback, redirect, install, scopes, startedAt)
     values (@id, @provider, @service, @level, @state, @callback, @redirect, @install, @scopes, @startedAt)`,
  )
  const old = store.prepare<[number], SignIn>('select * from sign_ins where startedAt < ?')
  const open = store.prepare<[string, number], SignIn>(
    "select * from sign_ins where id = ? and handoff = '' and startedAt >= ?",
  )
  const answered = store.prepare<[string], SignIn>("select * from sign_ins where handoff = ? and handoff <> ''")
  const hand = store.prepare("update sign_ins set handoff = ? where id = ? and handoff = ''")
  const drop = store.prepare('delete from sign_ins where id = ?')
  const nameOf = (id: string) => `sign-in/${id}`

  function end({ id }: SignIn): void {
    drop.run(id)
    secrets.remove(nameOf(id))
  }

  return {
    begin(wanted: Omit<SignIn, 'id' | 'handoff' | 'startedAt'>): { id: string; verifier: string } {
      for (const forgotten of old.all(Date.now() - lastsMs)) end(forgotten)
      const [id, verifier] = [randomBytes(18).toString('base64url'), randomBytes(32).toString('base64url')]
      add.run({ ...wanted, id, startedAt: Date.now() })
      secrets.put(nameOf(id), verifier)
      return { id, verifier }
    },

    /** One that still waits for its provider. */
    find: (id: string): SignIn | undefined => open.get(id, Date.now() - lastsMs),

    /** With which the provider hands over its tokens, once. */
    verifier(signIn: SignIn): string {
      const verifier = secrets.use(nameOf(signIn.id)) ?? ''
      secrets.remove(nameOf(signIn.id))
      return verifier
    },

    /** Where the browser goes next. */
    succeed(signIn: SignIn, outcome: Outcome): string {
      const handoff = randomBytes(24).toString('base64url')
      secrets.put(nameOf(signIn.id), JSON.stringify(outcome))
      hand.run(handoff, signIn.id)
      return backToApp(signIn, { handoff })
    },

    fail(signIn: SignIn, error: string): string {
      end(signIn)
      return backToApp(signIn, { error })
    },

    /** Once. Whoever comes with a wrong state, or from another device, ends it as well: somebody has seen too much. */
    take(handoff: string, state: unknown, install: string): (SignIn & Outcome) | 'expired' | 'state_mismatch' {
      const found = answered.get(handoff)
      if (!found) return 'expired'
      const outcome = recordOf(safely(() => JSON.parse(secrets.use(nameOf(found.id)) ?? '') as unknown, null))
      end(found)
      if (found.startedAt < Date.now() - lastsMs || !isOutcome(outcome)) return 'expired'
      if (found.state !== state || found.install !== install) return 'state_mismatch'
      return { ...found, ...outcome }
    },
  }
}

function backToApp({ callback, state }: SignIn, found: Record<string, string>): string {
  const back = new URL(callback)
  for (const [name, value] of Object.entries({ state, ...found })) back.searchParams.set(name, value)
  return back.href
}
