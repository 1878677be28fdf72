/*
 * Follows one token through its whole life: laid down, fetched once over HTTP, then used up by a
 * single decision that the store keeps.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { openStore } from '../../store'
import { decisionOn, keepNotification } from './push'

const notification = { title: 'Send the mail?', body: 'To Ada', approvalId: 'p1', kind: 'approval' }

test('a notification is fetched once, and decides once', async () => {
  const app = localApp()
  const store = openStore(app.dataDir)
  const token = keepNotification(store, notification)
  const decide = (body: object) =>
    app.request('/relay/push/action', {
      method: 'POST',
      body: JSON.stringify(body),
      headers: { 'Content-Type': 'application/json' },
    })

  // Even the right token is refused here, since `take` wants a row with `fetched = 1`, and only
  // the fetch below sets that.
  expect((await decide({ token, action: 'allow', approvalId: 'p1' })).status).toBe(403)
  expect(await (await app.request(`/relay/push/fetch?t=${token}`)).json()).toEqual({ ok: true, notification })
  expect((await app.request(`/relay/push/fetch?t=${token}`)).status).toBe(404)

  for (const wrong of [
    { token, action: 'allow', approvalId: 'p2' },
    { token: '', action: 'allow', approvalId: 'p1' },
  ]) {
    // A wrong pair matches no row and so deletes none, which leaves the token good for the denial
    // below.
    expect((await decide(wrong)).status).toBe(403)
  }
  expect(decisionOn(store, 'p1')).toBe(null)
  expect((await decide({ token, action: 'deny', approvalId: 'p1' })).ok).toBe(true)
  // The denial has deleted the row.
  expect((await decide({ token, action: 'allow', approvalId: 'p1' })).ok).toBe(false)
  expect(decisionOn(store, 'p1')).toBe('deny')
  store.close()
})
