/*
 * Checks the calls for public keys and the page preview against a stubbed fetch: what goes out,
 * and what each answer is turned into. answerWith installs the stub and hands it back, so that a
 * test can read the recorded calls. Timers and globals are restored after each test, since one of
 * them runs on a fake clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { syncKey150 } from '#core/sync-key'
import { useDeployment } from '#relay/deployment'
import { fetchPreview159 } from '#relay/preview'
import { pubApiKeysCreate162, pubApiKeysList162, pubApiKeysRevoke162 } from '#relay/public-keys'

useDeployment({ relay: 'https://relay.example', token: 't', origin: '', liveView: '' })

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function answerWith(status: number, body: unknown) {
  const fetch = vi.fn(async (_address: string, _request: RequestInit) => new Response(JSON.stringify(body), { status }))
  vi.stubGlobal('fetch', fetch)
  return fetch
}

const key = { id: 'k1', name: 'Notes', prefix: 'vx_1', createdAt: 5, calls: 0, revoked: false }

// An entry that is no key is dropped without spoiling the list, while keys that are no array spoil
// the whole answer. 429 is "http" because "server" begins at 500.
test.each([
  [200, { keys: [key, 'no key'] }, { ok: true, keys: [key], status: 200 }],
  [200, { keys: [] }, { ok: true, keys: [], status: 200 }],
  [200, { keys: 'none' }, { ok: false, kind: 'bad-payload', status: 200 }],
  [403, {}, { ok: false, kind: 'auth', status: 403 }],
  [404, {}, { ok: false, kind: 'not-found', status: 404 }],
  [429, {}, { ok: false, kind: 'http', status: 429 }],
  [502, {}, { ok: false, kind: 'server', status: 502 }],
])('a list answered with %i %j', async (status, body, result) => {
  answerWith(status, body)
  expect(await pubApiKeysList162()).toEqual(result)
})

test('a silent relay counts as unreachable after 15 seconds', async () => {
  vi.useFakeTimers()
  // This promise never settles, so only the time limits can end the two calls.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const answers = Promise.all([pubApiKeysList162(), fetchPreview159('https://a.example')])
  // The preview gives up after 10 seconds and the list after 15, so one step of the clock covers
  // both.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await answers).toEqual([{ ok: false, kind: 'network', status: 0 }, null])
})

test('a key is made under a short name, for all paired devices', async () => {
  localStorage.setItem('vexora_pair150', 'ABCDEFGH23')
  const fetch = answerWith(200, { key: 'vx_1234' })
  // Blanks go before the cut. The other way round, the two leading ones would use up places and
  // leave 58 letters instead of 60.
  expect(await pubApiKeysCreate162(`  ${'n'.repeat(75)} `)).toEqual({ key: 'vx_1234' })
  const [address, { headers, body }] = fetch.mock.calls[0]!
  expect(address).toBe('https://relay.example/v1/keys')
  expect(headers).toMatchObject({ 'X-Vexora-User-Key': syncKey150(), 'X-Vexora-Client': 't' })
  expect(JSON.parse(body as string)).toEqual({ name: 'n'.repeat(60) })
})

test('only a confirmed change counts', async () => {
  // The status is fine for both calls, but there is no key in the body and revoked is false.
  answerWith(200, { revoked: false })
  expect(await pubApiKeysCreate162('a')).toBe(null)
  expect(await pubApiKeysRevoke162('a')).toBe(null)
  const fetch = answerWith(200, { revoked: true })
  expect(await pubApiKeysRevoke162('a/b')).toEqual({ revoked: true })
  expect(fetch.mock.calls[0]![0]).toBe('https://relay.example/v1/keys/a%2Fb')
})

test('a preview is what the relay says of the page', async () => {
  const preview = { ok: true, url: 'https://a.example/', title: 'A', description: '', image: '', host: 'a.example' }
  const fetch = answerWith(200, preview)
  expect(await fetchPreview159('https://a.example/?q=1&r')).toEqual(preview)
  // The page's own "&" has to be encoded, or "r" would become a parameter of the relay's address.
  expect(fetch.mock.calls[0]![0]).toBe('https://relay.example/preview?url=https%3A%2F%2Fa.example%2F%3Fq%3D1%26r')
  // The same good body under a 500 gives null, since the status is looked at first.
  answerWith(500, preview)
  expect(await fetchPreview159('https://a.example')).toBe(null)
})
