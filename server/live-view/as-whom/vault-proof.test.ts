/*
 * Runs the vault's routes in a bare Hono app over a store in a temporary folder, to check which
 * address gets a saved login and how long a proof holds. `setUp` returns a function that posts to
 * that app; a test first gets its proof through it and then sends that along with each request.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Hono } from 'hono'
import { expect, onTestFinished, test, vi } from 'vitest'
import { proofOf } from '../../../tests/support/vault'
import { openSecrets } from '../../secrets'
import { openStore } from '../../store'
import { openVault } from './vault'

function setUp() {
  const folder = mkdtempSync(join(tmpdir(), 'vexora-'))
  const store = openStore(folder)
  onTestFinished(() => {
    store.close()
    rmSync(folder, { recursive: true, force: true })
  })
  const vault = openVault({ store, secrets: openSecrets(store, folder) })
  const app = new Hono()
  vault.routes(app)
  // Answers with the `code` of what `loginFor` throws, so that a refusal can be compared like a
  // login.
  app.post('/login', async (context) => {
    const body = await context.req.json()
    try {
      return context.json({ login: vault.loginFor(context, body, body.address) })
    } catch (error) {
      return context.json({ code: (error as { code: string }).code })
    }
  })
  const headers = { 'X-Vexo-Install': 'one', 'X-Vexo-Secret': 'two' }
  return async (path: string, body: object) =>
    app.request(path, { method: 'POST', headers, body: JSON.stringify(body) })
}

test('what has gone into an encrypted page goes into no other, until it is saved anew', async () => {
  const ask = setUp()
  const proof = await proofOf(ask)
  const save = () => ask('/vault/add', { ...proof, host: 'shop.example', username: 'ann', password: 'one' })
  const login = async (address: string) => (await ask('/login', { ...proof, host: 'www.shop.example', address })).json()
  await save()
  expect(await login('http://shop.example/')).toMatchObject({ login: { password: 'one' } })
  // Once it has gone there, the http address that got it just before is refused, and so is another
  // port.
  expect(await login('https://shop.example/')).toMatchObject({ login: { password: 'one' } })
  expect(await login('http://shop.example/')).toEqual({ code: 'OTHER_SITE' })
  expect(await login('https://shop.example:8443/')).toEqual({ code: 'OTHER_SITE' })
  await save()
  expect(await login('http://shop.example/')).toMatchObject({ login: { password: 'one' } })
})

test('a proof ends after ten minutes', async () => {
  const ask = setUp()
  const proof = await proofOf(ask)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 9 * 60_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect((await ask('/vault/list', proof)).status).toBe(200)
  // `Date.now()` is the faked time already, so this makes 9 + 2 = 11 minutes, one past the limit.
  vi.setSystemTime(Date.now() + 2 * 60_000)
  expect((await ask('/vault/list', proof)).status).toBe(401)
})
