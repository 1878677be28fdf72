/*
 * Stores the JSON that a device posts about a chat, gives it back and deletes it. Each statement
 * is bound to the install from askerOf, so one device can't reach the row of another even with the
 * same chatId, and a request without an install gets 401.
 */
import { isRecord } from '#rules/record'
import { record, stored } from '../../stored'
import { keepTable } from '../../tables'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { askerOf } from './asker'

const longestRecord = 50_000

/** A copy of what a device knows of its shells, for that device alone. */
export const shellRecords: Capability = (relay, { store }) => {
  keepTable(store, 'shells', [
    `create table if not exists shells (
      install text not null,
      chatId text not null,
      record text not null,
      primary key (install, chatId)
    ) without rowid`,
  ])
  // Install and chatId are the key together, so a second post for the same chat replaces the
  // first.
  const put = store.prepare('insert or replace into shells (install, chatId, record) values (?, ?, ?)')
  const get = store.prepare<[string, string], { record: string }>(
    'select record from shells where install = ? and chatId = ?',
  )
  const remove = store.prepare('delete from shells where install = ? and chatId = ?')
  const refusal = { ok: false, error: 'Only a device that says which one it is has records here.' }

  relay.post('/api/sessions', async (context) => {
    const { install } = askerOf(context)
    if (!install) return context.json(refusal, 401)
    // Within this handler the name hides the imported record, which the get below hands to stored.
    const record = await readJson(context)
    // Measured and kept is the text as written anew here, not as it was sent: 50,000 characters
    // pass, 50,001 don't.
    const text = JSON.stringify(record) ?? ''
    if (!isRecord(record) || typeof record.chatId !== 'string' || text.length > longestRecord) {
      return context.json({ ok: false, error: 'This is no record of a shell.' }, 400)
    }
    put.run(install, record.chatId, text)
    return context.json({ ok: true })
  })

  relay.get('/api/sessions/:chatId', (context) => {
    const { install } = askerOf(context)
    if (!install) return context.json(refusal, 401)
    const found = get.get(install, context.req.param('chatId'))
    return context.json({ ok: true, session: stored(found?.record, record) })
  })

  relay.delete('/api/sessions/:chatId', (context) => {
    const { install } = askerOf(context)
    if (!install) return context.json(refusal, 401)
    // Deleting what isn't there answers ok as well, so a device may repeat it.
    remove.run(install, context.req.param('chatId'))
    return context.json({ ok: true })
  })
}
