import { isRecord } from '#rules/record'
import { nextChange, openPast } from '../../old-copies'
import type { Store } from '../../store'
import { keepTable } from '../../tables'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { openHolders } from './code-holders'
import { digestOf, openLeftKeys } from './left-keys'

const key = '/history/:key{[\\w-]{16,64}}'

/** The backup of the user's chats. Each device or pair of devices has a key, and nothing here can list the keys. */
export const history: Capability = (relay, { store }) => {
  keepTable(store, 'history', [
    `create table if not exists history (
      key text not null,
      id text not null,
      blob text not null,
      primary key (key, id)
    ) without rowid`,
    // Paired devices ask for what is new since they last did.
    `alter table history add column changedAt integer not null default 0;
    alter table history add column device text not null default '';
    create index historyByChange on history (key, changedAt);
    create index historyByTime on history (changedAt)`,
  ])
  const past = openPast(store, 'history', 'changedAt')
  // A damaged one would make the answer unreadable, and so hide all others. Its device stores it anew.
  const isWhole = 'json_valid(blob)'
  const all = store.prepare<[string], { id: string; blob: string }>(
    `select id, blob from history where key = ? and ${isWhole}`,
  )
  const one = store.prepare<[string, string], { blob: string }>(
    `select blob from history where key = ? and id = ? and ${isWhole}`,
  )
  const news = store.prepare<[{ key: string; since: number; device: string }], { id: string; blob: string }>(
    `select id, blob from history
     where key = @key and changedAt > @since and (device = '' or device <> @device) and ${isWhole}`,
  )
  const lastChange = store.prepare<[string], number>('select coalesce(max(changedAt), 0) from history where key = ?')
  // What is stored once more as it was is no news.
  const put = store.prepare<[{ key: string; id: string; blob: string; device: string; now: number }]>(
    `insert into history (key, id, blob, device, changedAt)
     values (@key, @id, @blob, @device, ${nextChange('history', 'changedAt')})
     on conflict do update set blob = excluded.blob, device = excluded.device, changedAt = excluded.changedAt
     where blob <> excluded.blob`,
  )
  const remove = store.prepare('delete from history where key = ? and id = ?')

  // Across origins the browser would refuse this header here, so a page that sends it works on one machine alone.
  relay.use('/history/*', async (context, next) => {
    if (!context.req.header('X-Vexora-Human')) return next()
    return context.json({ ok: false, error: 'The history routes admit the sync headers alone.' }, 400)
  })

  const { isLeft } = openLeftKeys(store)
  relay.use(`${key}/*`, async (context, next) => {
    if (!isLeft(digestOf(context.req.param('key')))) return next()
    // Whoever was shut out still has this key, and would read what the user's other devices bring here.
    return context.json({ ok: false, error: 'This pairing code was replaced by a new one.' }, 410)
  })

  const holders = openHolders(store)
  relay.use(`${key}/*`, async (context, next) => {
    await next()
    const { device, proof } = context.req.query()
    if (context.res.ok) holders.note(context, digestOf(context.req.param('key')), device, proof)
  })

  relay.get(key, (context) => {
    const { since, seen, device = '' } = context.req.query()
    const name = context.req.param('key')
    const isBehind = past.isLost(Number(seen) || 0)
    const last = since === undefined ? '' : `"last":${lastChange.pluck().get(name)},"isBehind":${isBehind},`
    const rows = since === undefined ? all.all(name) : news.all({ key: name, since: Number(since) || 0, device })
    // The blobs are JSON already, and together they may be many megabytes.
    const chats = rows.map(({ id, blob }) => `${JSON.stringify(id)}:${blob}`)
    return context.body(`{"ok":true,${last}"chats":{${chats.join(',')}}}`, 200, { 'Content-Type': 'application/json' })
  })

  relay.put(key, async (context) => {
    const body = await readJson(context)
    if (!isRecord(body) || typeof body.chatId !== 'string' || !body.chatId || !isRecord(body.chat)) {
      return context.json({ ok: false, error: 'A chat is stored as {chatId, chat}.' }, 400)
    }
    const { chatId, chat, was } = body
    const device = typeof body.device === 'string' ? body.device : ''
    const storedAt = () => JSON.parse(one.get(context.req.param('key'), chatId)?.blob ?? '{}').updatedAt ?? null
    // What two devices change at once is changed by one after the other.
    const isOutrun = was !== undefined && was !== storedAt()
    if (!isOutrun)
      put.run({ key: context.req.param('key'), id: chatId, blob: JSON.stringify(chat), device, now: Date.now() })
    return context.json({ ok: !isOutrun })
  })

  relay.get(`${key}/:id`, (context) => {
    const { key, id } = context.req.param()
    const found = one.get(key, id)?.blob
    const blob = id === '__devices150' ? holders.withOthers(context, key, found) : found
    if (!blob) return context.json({ ok: false, error: 'Nothing is stored under this name.' }, 404)
    return context.body(`{"ok":true,"chat":${blob}}`, 200, { 'Content-Type': 'application/json' })
  })

  relay.delete(`${key}/:id`, (context) => {
    remove.run(context.req.param('key'), context.req.param('id'))
    return context.json({ ok: true })
  })
}

/** For whoever has another key from now on. What paired devices tell each other stays behind. */
export function openCopies(store: Store) {
  const take = store.prepare(
    `insert or ignore into history (key, id, blob, changedAt)
     select @key, id, blob, ${nextChange('history', 'changedAt')} from history
     where key = @from and (substr(id, 1, 2) <> '__' or id like '\\_\\_plans:%' escape '\\')`,
  )
  const empty = store.prepare<[string]>('delete from history where key = ?')
  const forget = store.prepare<[string]>('delete from codeHolders where key = ?')
  return {
    take: (key: string, from: string) => void take.run({ key, from, now: Date.now() }),
    empty(key: string) {
      empty.run(key)
      forget.run(digestOf(key))
    },
  }
}
