/*
 * Drives the app in memory and checks who gets an answer, what a page on another origin may send
 * and read, how large a body may be, and what is left on disk. `request` sends only what it is
 * given, while `ask` also gets past the token check, so the choice between them decides which rule
 * a test reaches. Tests that need an app build their own, and state passes on only where a second
 * app is given the first one's `DATA_DIR`.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import { localApp } from '../tests/support/local-app'
import { namesOf } from './settings'

describe('who is let in', () => {
  // The last path stands for no particular route: even there a missing token has to give 401, so a
  // stranger can't learn from the status which paths exist.
  test.each(['/relay/history/0123456789abcdef', '/relay/preview?url=x', '/live-view/limits', '/relay/nothing'])(
    '%s wants the client token',
    async (path) => {
      const app = localApp()
      expect((await app.request(path)).status).toBe(401)
      // 24 hex digits have the form of a real token, so this fails on the value and not on the
      // shape.
      expect((await app.request(path, { headers: { 'X-Vexora-Client': 'f'.repeat(24) } })).status).toBe(401)
      // Only 401 is ruled out, as each path may have its own reason for another status.
      expect((await app.ask(path)).status).not.toBe(401)
    },
  )

  test('a health probe needs nothing', async () => {
    const response = await localApp().request('/relay/health')
    expect(await response.json()).toMatchObject({ ok: true })
  })

  // Host and port must both match, or the origin must be that of `APP_ORIGIN`: `localhost:9999`
  // differs from `localhost:8080` by its port alone. The slash at the end of a setting must not
  // count, since browsers send an origin without one. The origin `null` can't be parsed as an
  // address and equals no setting.
  test.each([
    ['http://localhost', 'localhost', {}, 200],
    ['http://localhost:8080', 'localhost:8080', {}, 200],
    ['https://vexora.example', 'localhost:8080', { APP_ORIGIN: 'https://vexora.example/' }, 200],
    ['https://evil.example', 'localhost:8080', { APP_ORIGIN: 'https://vexora.example' }, 403],
    ['http://localhost:9999', 'localhost:8080', {}, 403],
    ['null', 'localhost:8080', {}, 403],
  ])('a page from %s that asks %s', async (Origin, Host, settings, status) => {
    for (const path of ['/relay/health', '/live-view/limits']) {
      const response = await localApp(settings).ask(path, { headers: { Origin, Host } })
      expect(response.status).toBe(status)
      // A refusal returns before the header is set, so `get` gives null.
      expect(response.headers.get('Access-Control-Allow-Origin')).toBe(status === 200 ? Origin : null)
    }
  })

  // A stranger's page may point its own name at this machine. The token must not reach it.
  test.each([
    ['127.0.0.1:8080', {}, 200],
    ['[::1]:8080', {}, 200],
    ['LOCALHOST:8080', {}, 200],
    ['evil.example:8080', {}, 403],
    ['localhost.evil.example', {}, 403],
    ['192.168.1.20:8080', {}, 403],
    ['192.168.1.20:8080', { HOST: '192.168.1.20' }, 200],
    ['192.168.1.20:8080', { HOST: '0.0.0.0' }, 200],
    ['evil.example:8080', { HOST: '0.0.0.0' }, 403],
    ['vexora.example', { APP_ORIGIN: 'https://vexora.example' }, 200],
  ])('the name %s with %o', async (Host, settings, status) => {
    const response = await localApp(settings).request('/vexora-settings.json', { headers: { Host } })
    expect(response.status).toBe(status)
  })
})

describe('a page on another origin', () => {
  const settings = { APP_ORIGIN: 'https://vexora.example' }
  // No token is sent, as browsers leave custom headers out of a preflight.
  const asked = (path: string) =>
    localApp(settings).request(path, { method: 'OPTIONS', headers: { Origin: settings.APP_ORIGIN } })

  test('may send the headers of its requests, but on the history routes only those of the backup', async () => {
    const chat = await asked('/relay/chat')
    expect(chat.status).toBe(204)
    expect(chat.headers.get('Access-Control-Allow-Headers')).toContain('X-Vexora-Human')
    const history = await asked('/relay/history/0123456789abcdef')
    // Compared as a whole, so one more header or another order fails here, while the chat route
    // only has to contain its own.
    expect(history.headers.get('Access-Control-Allow-Headers')).toBe(
      'Content-Type, Authorization, X-Vexora-Client, X-Vexo-Install, X-Vexo-Secret, Idempotency-Key',
    )
  })

  test('can read which model has answered', async () => {
    const response = await localApp(settings).ask('/relay/health', { headers: { Origin: settings.APP_ORIGIN } })
    expect(response.headers.get('Access-Control-Expose-Headers')).toContain('X-Vexora-Model')
  })
})

test('the client token stays the same, readable by its owner alone', async () => {
  const { statSync } = await import('node:fs')
  const first = localApp()
  const tokenOf = async (app: typeof first) => (await (await app.request('/vexora-settings.json')).json()).token
  const token = await tokenOf(first)
  expect(token).toMatch(/^[0-9a-f]{24}$/)
  // The second app starts on the folder of the first and must take the token from there. A new one
  // would lock out pages that are already open.
  expect(await tokenOf(localApp({ DATA_DIR: first.dataDir }))).toBe(token)
  // The mask drops the bits for the file type: 0o100600 becomes 0o600.
  expect(statSync(`${first.dataDir}/client-token`).mode & 0o777).toBe(0o600)
})

describe('a body that is too large', () => {
  // In the last row the header only selects `ask` below, and its value is never sent. A chunked
  // body states no length in advance, so its size shows only as it is read.
  test.each([
    ['without a token', '/relay/push/action', 200_000, {}],
    ['in pieces', '/relay/push/action', 200_000, { 'Transfer-Encoding': 'chunked' }],
    ['for a share', '/relay/share', 17 * 1024 * 1024, { 'X-Vexora-Client': 'own' }],
  ])('is refused with a sentence: %s', async (_, path, size, headers) => {
    const { ask, request } = localApp()
    const body = { text: 'x'.repeat(size) }
    const response = await ('X-Vexora-Client' in headers
      ? ask(path, { body })
      : request(path, { method: 'POST', body: JSON.stringify(body), headers }))
    // Status and sentence are compared together, so a failure shows both. Without a token it is
    // still 413, not 401.
    expect([response.status, (await response.json()).error]).toEqual([413, expect.stringContaining('too large')])
  })

  test('and a long chat is not', async () => {
    // At 20 MiB this is more than the 17 MiB refused for a share, so the limit has to depend on
    // the route.
    const body = { chatId: 'a', chat: { text: 'x'.repeat(20 * 1024 * 1024) } }
    expect((await localApp().ask('/relay/history/0123456789abcdef', { method: 'PUT', body })).status).toBe(200)
  })
})

describe('a start that fails names the file and what to do', () => {
  const folder = () => {
    const made = mkdtempSync(join(tmpdir(), 'vexora-'))
    // Works only while a test is running, so `folder` must be called inside one. The folder goes
    // even if the test fails.
    onTestFinished(() => rmSync(made, { recursive: true, force: true }))
    return made
  }
  test('a damaged store', () => {
    const dataDir = folder()
    writeFileSync(join(dataDir, 'vexora.db'), 'x'.repeat(5000))
    // The start throws at once instead of rejecting later, so it is wrapped in a function for
    // `toThrow` to catch.
    expect(() => localApp({ DATA_DIR: dataDir })).toThrow(/vexora\.db is damaged\. Move it/)
  })
  test('a folder that is none', () => {
    const file = join(folder(), 'file')
    writeFileSync(file, '')
    expect(() => localApp({ DATA_DIR: file })).toThrow(/can't be written\..* DATA_DIR/)
  })
})

test('what is deleted is gone from the file too', async () => {
  const { ask, dataDir, close } = localApp()
  const path = '/relay/history/0123456789abcdef'
  await ask(path, { method: 'PUT', body: { chatId: 'a', chat: { text: 'a rare capercaillie' } } })
  await ask(`${path}/a`, { method: 'DELETE' })
  close()
  // Read after `close`, and as raw bytes: text that was merely marked as deleted would still be
  // found. The rare word can have come only from this chat.
  expect(readFileSync(join(dataDir, 'vexora.db')).includes('capercaillie')).toBe(false)
})

test('open to the network, a server names the addresses that other devices can open', () => {
  const at = (address: string, internal = false) =>
    ({ address, internal, family: 'IPv4', netmask: '', mac: '', cidr: null }) as const
  const networks = { lo: [at('127.0.0.1', true)], wlan: [at('192.168.1.20')] }
  // The internal address is left out, as `localhost` already stands for it.
  expect(namesOf('0.0.0.0', networks)).toEqual(['localhost', '192.168.1.20'])
  // Bound to one address, the server names just that, in the brackets an IPv6 address needs in a
  // URL.
  expect(namesOf('::1', networks)).toEqual(['[::1]'])
})
