/*
 * Keeps the keys of the user's programs in a table, and gives their owner routes to list, make and
 * revoke them. `openKeys` holds the prepared statements, and `publicKeys` puts HTTP around them
 * after checking who asks. A program's key is looked up by its hash through `shownIn`, and `count`
 * notes its use.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import { isRecord } from '#rules/record'
import type { Store } from '../../store'
import { keepTable } from '../../tables'
import { askerOf, isApart } from '../devices/asker'
import type { Capability } from '../ground'
import { readJson } from '../read-json'

interface KeyRow {
  id: string
  name: string
  prefix: string
  createdAt: number
  lastUsedAt: number | null
  calls: number
  revoked: number
}

const longestName = 60

/** The keys with which the user's own programs may call Vexora. A key is known by its print alone, once it is handed out. */
export function openKeys(store: Store) {
  // The second statement adds a column to a table that may already hold rows, and SQLite demands a
  // default for such a column when it is `not null`.
  keepTable(store, 'public_keys', [
    `create table if not exists public_keys (
      id text primary key,
      owner text not null,
      name text not null,
      prefix text not null,
      print text not null unique,
      createdAt integer not null,
      lastUsedAt integer,
      calls integer not null default 0,
      revoked integer not null default 0
    )`,
    "alter table public_keys add column install text not null default ''",
  ])
  const add = store.prepare(
    'insert into public_keys (id, owner, install, name, prefix, print, createdAt) values (?, ?, ?, ?, ?, ?, ?)',
  )
  // The print is not selected, so it cannot slip into the list that a page gets.
  const all = store.prepare<[string], KeyRow>(
    'select id, name, prefix, createdAt, lastUsedAt, calls, revoked from public_keys where owner = ? order by createdAt',
  )
  // The owner is part of the condition, so knowing an id is not enough to revoke another's key.
  // The row stays and is still listed.
  const revoke = store.prepare('update public_keys set revoked = 1 where owner = ? and id = ?')
  const find = store.prepare<[string], { id: string }>('select id from public_keys where print = ? and revoked = 0')
  const count = store.prepare('update public_keys set calls = calls + 1, lastUsedAt = ? where id = ?')
  return {
    /** The whole key, this once. */
    make(owner: string, install: string, name: string): string {
      // 24 random bytes make 32 characters, so a key has 36 with its beginning. The stored prefix
      // is 'vxk_' and six more, enough to recognise a key in the list but not to use it.
      const key = `vxk_${randomBytes(24).toString('base64url')}`
      add.run(randomUUID(), owner, install, name, key.slice(0, 10), printOf(key), Date.now())
      return key
    },
    of: (owner: string) => all.all(owner),
    revoke: (owner: string, id: string) => revoke.run(owner, id).changes > 0,
    /** The id of the key that a program shows, unless it is unknown or revoked. */
    shownIn(context: Context): string | null {
      // A bearer token goes before `X-Api-Key`, so programs for either interface can show their
      // key in their usual way.
      const key =
        /^Bearer (.+)$/i.exec(context.req.header('Authorization') ?? '')?.[1] ?? context.req.header('X-Api-Key')
      return key ? (find.get(printOf(key.trim()))?.id ?? null) : null
    },
    count: (id: string) => void count.run(Date.now(), id),
  }
}

/**
 * Every key handed out is known by this hash alone. Another algorithm or encoding would make all
 * of them unknown.
 */
function printOf(key: string): string {
  return createHash('sha256').update(key).digest('hex')
}

export const publicKeys: Capability = (relay, { keys }) => {
  // The pattern also covers '/v1/keys' itself, and stands before the routes so that they can rely
  // on a well-formed owner.
  relay.use('/v1/keys/*', async (context, next) => {
    // Whoever was shut out shares this name, and could take away a key that is made now.
    if (isApart(context)) return context.json({ ok: false, error: 'Your devices have a new pairing code.' }, 410)
    if (/^[0-9a-f]{32}$/.test(ownerOf(context))) return next()
    return context.json(
      { ok: false, error: 'Keys belong to a device or a pair of devices, and this request names none.' },
      401,
    )
  })

  relay.get('/v1/keys', (context) => {
    // A key that was never used has no `lastUsedAt` in the answer, and the 0 or 1 of the table
    // becomes a boolean.
    const listed = keys.of(ownerOf(context)).map(({ lastUsedAt, revoked, ...key }) => ({
      ...key,
      ...(lastUsedAt && { lastUsedAt }),
      revoked: revoked > 0,
    }))
    return context.json({ ok: true, keys: listed })
  })

  relay.post('/v1/keys', async (context) => {
    const body = await readJson(context)
    // Trimmed before it is cut, so spaces in front don't use up the 60 characters. Anything but a
    // string counts as no name.
    const name = isRecord(body) && typeof body.name === 'string' ? body.name.trim().slice(0, longestName) : ''
    if (!name) return context.json({ ok: false, error: 'A key needs a name.' }, 400)
    return context.json({ ok: true, key: keys.make(ownerOf(context), askerOf(context).install, name) })
  })

  relay.delete('/v1/keys/:id', (context) => {
    // An unknown id and another owner's key both give 404, so the answer does not tell which it
    // was.
    const revoked = keys.revoke(ownerOf(context), context.req.param('id'))
    return context.json({ ok: revoked, revoked }, revoked ? 200 : 404)
  })
}

function ownerOf(context: Context): string {
  return context.req.header('X-Vexora-User-Key') ?? ''
}
