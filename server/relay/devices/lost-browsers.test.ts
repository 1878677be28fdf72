/*
 * Drives the lost-browser routes of an app that runs within the test: one browser stores chats and
 * a reminder and is seen once, then another asks for what it left behind. withLostBrowser builds
 * that state and returns helpers that take a name, so the same question can be put as the lost
 * browser, the next one or the phone. A GET only counts what could be had, while a POST moves it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { deviceHeaders, localApp } from '../../../tests/support/local-app'
import { proofOf } from '../../../tests/support/vault'
import { clientToken } from '../../store'

const chrome = 'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0 Safari/537.36'
/**
 * These only have to differ: a browser that lies under the asker's own key is left out of the
 * search.
 */
const keys = { lost: '0'.repeat(32), next: '1'.repeat(32), phone: '2'.repeat(32) }
type Name = keyof typeof keys

const headersOf = (name: Name, more: Record<string, string> = {}) => ({
  headers: { ...deviceHeaders(name), 'X-Vexora-User-Key': keys[name], 'User-Agent': chrome, ...more },
})

/** A browser on this machine with two chats, what was planned there, and a reminder. */
async function withLostBrowser(...more: string[]) {
  const app = localApp()
  // Ids that begin with two underscores aren't counted as chats, so these four rows count as 2.
  for (const chatId of ['a', 'b', '__plans:x', '__meta170', ...more])
    await app.ask(`/relay/history/${keys.lost}`, { method: 'PUT', body: { chatId, chat: { v: 1 } } })
  const rule = { kind: 'weekly', time: '09:00', days: [1] }
  const body = { kind: 'say', text: 'Tea', tz: 'UTC', localId: 'lr-1', rule }
  await app.ask('/relay/scheduler/tasks', { body, ...headersOf('lost') })
  // Coming by here is what writes the row into browsers. Without it nothing below would be found.
  await app.ask('/relay/scheduler/due', headersOf('lost'))
  const json = async (path: string, options: object) => (await app.ask(`/relay/${path}`, options)).json()
  return {
    ...app,
    chatsFor: async (name: Name, more = {}) => (await json('lost-browser', headersOf(name, more))).chats,
    take: async (name: Name, more = {}) => json('lost-browser', { method: 'POST', ...headersOf(name, more) }),
    copyOf: async (name: Name) => Object.keys((await json(`history/${keys[name]}`, {})).chats),
    tasksOf: async (name: Name) =>
      (await json('scheduler/tasks', headersOf(name))).tasks.map(({ textPreview, isOwn }: Record<string, unknown>) => [
        textPreview,
        isOwn,
      ]),
  }
}

test('what a browser of this machine has lost is given to the next one, and to it alone', async () => {
  const { chatsFor, take, copyOf, tasksOf } = await withLostBrowser()
  expect(await chatsFor('next')).toBe(2)
  // It is its own.
  expect(await chatsFor('lost')).toBe(0)
  // Names are sought in order and Edg stands before Chrome, so the second agent counts as Edge
  // although it says Chrome too.
  for (const other of ['Mozilla/5.0 Gecko/20100101 Firefox/140.0', `${chrome} Edg/140.0`])
    expect(await chatsFor('next', { 'User-Agent': other })).toBe(0)
  expect(await take('next')).toEqual({ ok: true, services: [] })
  expect([await copyOf('next'), await copyOf('lost')]).toEqual([['__plans:x', 'a', 'b'], []])
  expect([await tasksOf('next'), await tasksOf('lost')]).toEqual([[['Tea', true]], []])
  // The take has deleted the row of the lost browser, so whoever comes second finds nothing and
  // gets the 404.
  expect([await chatsFor('phone'), (await take('phone')).ok]).toEqual([0, false])
})

test('nobody else on the network learns of it', async () => {
  const { chatsFor, take, copyOf, fetch, dataDir } = await withLostBrowser()
  const proxied = { 'X-Forwarded-For': '192.168.1.7' }
  expect([await chatsFor('phone', proxied), (await take('phone', proxied)).ok]).toEqual([0, false])
  const from = async (remoteAddress: string) => {
    const headers = { ...headersOf('phone').headers, 'X-Vexora-Client': clientToken(dataDir) }
    const request = new Request('http://localhost/relay/lost-browser', { headers })
    return (await (await fetch(request, { incoming: { socket: { remoteAddress } } })).json()).chats
  }
  // Only the address of the socket differs between the two, so the 0 comes from that and not from
  // the key or the headers.
  expect([await from('192.168.1.7'), await from('127.0.0.1')]).toEqual([0, 2])
  // The refused take has moved nothing: both chats and both underscored rows are still there.
  expect(await copyOf('lost')).toHaveLength(4)
})

test('what a paired device still uses stays there too', async () => {
  // This row is what marks a key as paired. The take then copies the chats but doesn't empty the
  // old key.
  const { take, copyOf } = await withLostBrowser('__devices150')
  await take('next')
  expect([await copyOf('next'), await copyOf('lost')]).toEqual([
    ['__plans:x', 'a', 'b'],
    ['__devices150', '__meta170', '__plans:x', 'a', 'b'],
  ])
})

test('accounts and saved logins come along, and open nothing for the browser that had them', async () => {
  const { ask, take } = await withLostBrowser()
  const vaultOf = (name: Name) => async (path: string, body: object) =>
    ask(`/live-view${path}`, { body, ...headersOf(name) })
  const [lost, next] = [vaultOf('lost'), vaultOf('next')]
  // The two vaults have different passphrases, yet after the take the new proof alone has to list
  // the entries of both.
  const [before, after] = [await proofOf(lost, 'vault-that-was-lost'), await proofOf(next, 'vault-that-is-new')]
  const sitesOf = async (vault: typeof lost, proof: object) =>
    (await (await vault('/vault/list', proof)).json()).entries
  await lost('/vault/add', { ...before, host: 'shop.example', username: 'ann', password: 'one' })
  await next('/vault/add', { ...after, host: 'bank.example', username: 'ann', password: 'two' })
  const key = { service: 'notion', key: 'secret-of-ann-1234' }
  await ask('/relay/api/connectors/key', { body: key, ...headersOf('lost') })
  expect(await take('next')).toEqual({ ok: true, services: ['notion'] })
  expect((await sitesOf(next, after)).map(({ host }: { host: string }) => host).sort()).toEqual([
    'bank.example',
    'shop.example',
  ])
  expect(await sitesOf(lost, before)).toEqual([])
})

test('a browser that is still used has lost nothing', async () => {
  // Only Date is faked, so real timers go on working for whatever is awaited.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { ask, chatsFor } = await withLostBrowser()
  const comesBy = async (name: Name) => {
    // A repeated visit isn't written down within 50 seconds. A step of 60 makes each of these
    // count.
    vi.setSystemTime(Date.now() + 60_000)
    await ask('/relay/scheduler/due', headersOf(name))
  }
  // Say the lost one was seen at 0. The next one first comes at 60, which stays its since, and 0 <
  // 60 leaves the other lost. Seen again at 120, it is no longer before 60, and the visit at 180
  // doesn't move since.
  await comesBy('next')
  expect(await chatsFor('next')).toBe(2)
  await comesBy('lost')
  await comesBy('next')
  expect(await chatsFor('next')).toBe(0)
})
