import { expect, test } from 'vitest'
import { deviceHeaders, localApp } from '../tests/support/local-app'
import { openSecrets } from './secrets'
import { openStore } from './store'

const headers = deviceHeaders('ann')
const key = 'k'.repeat(32)
const subscription = (name: string) => ({ endpoint: `https://push.example/${name}`, keys: { p256dh: 'a', auth: 'b' } })

test('what was stored and can’t be read any more costs its own row and none of the others', async () => {
  const app = localApp()
  const store = openStore(app.dataDir)
  const ask = async (path: string, body?: object, method?: string) =>
    (await app.ask(`/relay/${path}`, { headers, ...(body && { body }), ...(method && { method }) })).json()

  const at = Date.now() + 60_000
  for (const text of ['Tea', 'Stretch']) {
    await ask('scheduler/tasks', { kind: 'say', rule: { kind: 'once' }, scheduledAt: at, text, tz: 'UTC' })
    await ask(`history/${key}`, { chatId: text, chat: { title: text, updatedAt: 1 } }, 'PUT')
    await ask('jobs', { type: 'other', payload: { chatId: text }, idempotency_key: text })
  }
  store
    .prepare(`update tasks set rule = '{"kind', extra = '', nextFire = ${Date.now() - 1000} where text = 'Tea'`)
    .run()
  store.prepare("update history set blob = '{\"tit' where id = 'Tea'").run()
  store.prepare("update jobs set payload = '{' where key = 'Tea'").run()
  expect((await ask('scheduler/tasks')).tasks).toMatchObject([{ textPreview: 'Tea' }, { textPreview: 'Stretch' }])
  expect((await ask('scheduler/due')).tasks).toMatchObject([{ text: 'Tea' }])
  expect((await ask('jobs')).jobs).toMatchObject([{ chatId: '' }, { chatId: 'Stretch' }])

  expect(Object.keys((await ask(`history/${key}`)).chats)).toEqual(['Stretch'])
  const anew = { chatId: 'Tea', chat: { title: 'Tea', updatedAt: 2 }, was: null }
  expect(await ask(`history/${key}`, anew, 'PUT')).toEqual({ ok: true })
  expect(await ask(`history/${key}/Tea`)).toMatchObject({ chat: { title: 'Tea' } })

  const subscribe = (name: string) => ask('push/subscribe', { subscription: subscription(name), deviceId: name })
  expect(await subscribe('one')).toEqual({ ok: true })
  store.prepare("update subscriptions set subscription = '', install = 'ins_other'").run()
  expect(await subscribe('two')).toEqual({ ok: true })
  store.close()
})

test('the server starts with connections and orders that an earlier version has left in another form', async () => {
  const { dataDir } = localApp()
  const store = openStore(dataDir)
  const secrets = openSecrets(store, dataDir)
  for (const name of ['model', 'maker-image', 'push-keys']) secrets.put(name, '"old"')
  store.prepare("insert into orders (id, plane, at) values ('order-1', 'old', 1)").run()
  store.close()

  const next = localApp({ DATA_DIR: dataDir })
  expect(await (await next.ask('/relay/push/vapid-public')).json()).toMatchObject({
    publicKey: expect.stringMatching(/.{80}/),
  })
  await expect.poll(async () => (await next.ask('/relay/api/generate/orders/order-1')).text()).toContain('once more')
})
