import { isRecord } from '#rules/record'
import { keepTable } from '../tables'
import { readJson } from './body'
import type { Capability } from './routes'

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
  ])
  // A damaged one would make the answer unreadable, and so hide all others. Its device stores it anew.
  const isWhole = 'json_valid(blob)'
  const all = store.prepare<[string], { id: string; blob: string }>(
    `select id, blob from history where key = ? and ${isWhole}`,
  )
  const one = store.prepare<[string, string], { blob: string }>(
    `select blob from history where key = ? and id = ? and ${isWhole}`,
  )
  const put = store.prepare('insert or replace into history (key, id, blob) values (?, ?, ?)')
  const remove = store.prepare('delete from history where key = ? and id = ?')

  // Across origins the browser would refuse this header here, so a page that sends it works on one machine alone.
  relay.use('/history/*', async (context, next) => {
    if (!context.req.header('X-Vexora-Human')) return next()
    return context.json({ ok: false, error: 'The history routes admit the sync headers alone.' }, 400)
  })

  relay.get(key, (context) => {
    // The blobs are JSON already, and together they may be many megabytes.
    const chats = all.all(context.req.param('key')).map(({ id, blob }) => `${JSON.stringify(id)}:${blob}`)
    return context.body(`{"ok":true,"chats":{${chats.join(',')}}}`, 200, { 'Content-Type': 'application/json' })
  })

  relay.put(key, async (context) => {
    const body = await readJson(context)
    if (!isRecord(body) || typeof body.chatId !== 'string' || !body.chatId || !isRecord(body.chat)) {
      return context.json({ ok: false, error: 'A chat is stored as {chatId, chat}.' }, 400)
    }
    const { chatId, chat, was } = body
    const lastChange = () => JSON.parse(one.get(context.req.param('key'), chatId)?.blob ?? '{}').updatedAt ?? null
    // What two devices change at once is changed by one after the other.
    const isOutrun = was !== undefined && was !== lastChange()
    if (!isOutrun) put.run(context.req.param('key'), chatId, JSON.stringify(chat))
    return context.json({ ok: !isOutrun })
  })

  relay.get(`${key}/:id`, (context) => {
    const found = one.get(context.req.param('key'), context.req.param('id'))
    if (!found) return context.json({ ok: false, error: 'Nothing is stored under this name.' }, 404)
    return context.body(`{"ok":true,"chat":${found.blob}}`, 200, { 'Content-Type': 'application/json' })
  })

  relay.delete(`${key}/:id`, (context) => {
    remove.run(context.req.param('key'), context.req.param('id'))
    return context.json({ ok: true })
  })
}
