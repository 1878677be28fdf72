/*
 * Keeps one chat id for each user: a post from one device replaces it, and a get from another
 * reads it. Both handlers ask askerOf first and answer 401 where no install is named.
 */
import { isRecord } from '#rules/record'
import type { OpenChat } from '#rules/wire/relay-routes'
import { keepTable } from '../../tables'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { askerOf } from './asker'

/**
 * An id of 200 characters is still taken, one of 201 is refused.
 */
const longestId = 200

/** Which chat a user has open, for their other devices; and what happens in the chats, for whoever comes to listen. */
export const openChat: Capability = (relay, { store }) => {
  keepTable(store, 'openChats', [
    'create table if not exists openChats (user text primary key, chatId text not null) without rowid',
  ])
  const put = store.prepare('insert or replace into openChats (user, chatId) values (?, ?)')
  const get = store.prepare<[string], { chatId: string }>('select chatId from openChats where user = ?')
  const refusal = { ok: false, error: 'Only a device that says which one it is has an open chat here.' }

  relay.post('/api/sessions/active', async (context) => {
    const { user, install } = askerOf(context)
    if (!install) return context.json(refusal, 401)
    const body = await readJson(context)
    // A body that is no record becomes null here and fails the check for a string below.
    const chatId = isRecord(body) ? body.chatId : null
    if (typeof chatId !== 'string' || !chatId || chatId.length > longestId) {
      return context.json({ ok: false, error: 'The open chat is sent as {chatId}.' }, 400)
    }
    // A device without a user keeps its chat under its install. The get has to choose the same
    // way, or it would miss the row.
    put.run(user || install, chatId)
    return context.json({ ok: true })
  })

  relay.get('/api/sessions/active', (context) => {
    const { user, install } = askerOf(context)
    if (!install) return context.json(refusal, 401)
    return context.json({ ok: true, chatId: get.get(user || install)?.chatId ?? null } satisfies OpenChat)
  })

  // This relay has no listeners, so nothing of it is kept.
  relay.post('/api/events', (context) => context.body(null, 204))
}
