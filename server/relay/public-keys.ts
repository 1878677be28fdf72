/*
 * Lets the owner named in a request header list, create and revoke keys, which are kept in one
 * table. The middleware checks the form of the header first, so the handlers behind it can use it
 * as it stands. Each statement that reads or changes rows is bound to that owner.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import { isRecord } from '#rules/record'
import { keepTable } from '../tables'
import { readJson } from './body'
import type { Capability } from './routes'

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
export const publicKeys: Capability = (relay, { store }) => {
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
  ])
  const add = store.prepare(
    'insert into public_keys (id, owner, name, prefix, print, createdAt) values (?, ?, ?, ?, ?, ?)',
  )
  const all = store.prepare<[string], KeyRow>(
    'select id, name, prefix, createdAt, lastUsedAt, calls, revoked from public_keys where owner = ? order by createdAt',
  )
  const revoke = store.prepare('update public_keys set revoked = 1 where owner = ? and id = ?')

  // In Hono this pattern matches `/v1/keys` itself too, so listing and creating also pass through
  // here.
  relay.use('/v1/keys/*', async (context, next) => {
    if (/^[0-9a-f]{32}$/.test(ownerOf(context))) return next()
    return context.json(
      { ok: false, error: 'Keys belong to a device or a pair of devices, and this request names none.' },
      401,
    )
  })

  relay.get('/v1/keys', (context) => {
    // A key without a last use has null there, and the field is then left out of the answer.
    const keys = all.all(ownerOf(context)).map(({ lastUsedAt, revoked, ...key }) => ({
      ...key,
      ...(lastUsedAt && { lastUsedAt }),
      revoked: revoked === 1,
    }))
    return context.json({ ok: true, keys })
  })

  relay.post('/v1/keys', async (context) => {
    const body = await readJson(context)
    // Trimmed before it is cut, so leading spaces use up none of the 60 characters. A name that is
    // missing, blank or no string ends as '' and gets a 400.
    const name = isRecord(body) && typeof body.name === 'string' ? body.name.trim().slice(0, longestName) : ''
    if (!name) return context.json({ ok: false, error: 'A key needs a name.' }, 400)
    const key = `vxk_${randomBytes(24).toString('base64url')}`
    const print = createHash('sha256').update(key).digest('hex')
    // The row holds the hash and the first ten characters, `vxk_` and six more, by which a list
    // can tell keys apart. The whole key is in this one answer and can't be read back later.
    add.run(randomUUID(), ownerOf(context), name, key.slice(0, 10), print, Date.now())
    return context.json({ ok: true, key })
  })

  relay.delete('/v1/keys/:id', (context) => {
    // An id of another owner changes no row and gives 404. The row stays after revoking, and
    // revoking it again still counts as a change.
    const revoked = revoke.run(ownerOf(context), context.req.param('id')).changes > 0
    return context.json({ ok: revoked, revoked }, revoked ? 200 : 404)
  })
}

function ownerOf(context: Context): string {
  return context.req.header('X-Vexora-User-Key') ?? ''
}
