/*
 * Runs the connector routes of a whole local app against a staged outside world, where a host
 * answers as `world.says` lays down and `world.asked` records what was sent. Most tests start from
 * `connected()`, which leaves ann with a GitHub key, then set an answer, call as a device and
 * compare the JSON that comes back. Where a call has to stop here, the length of `world.asked` is
 * compared before and after it. One test goes around the app and drives `openApi` directly.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { type LocalApp, localApp } from '../../tests/support/local-app'
import { type OutsideWorld, outsideWorld } from '../../tests/support/outside-world'
import { openApi } from './api'
import { type Device, deviceOf } from './device.fixture'
import { at } from './service'
import { services } from './services'

const key = 'ghp_the-key-of-ann-1234'
const github = 'api.github.com'
const issue = { service: 'github', op: 'getIssue', params: { owner: 'ann', repo: 'lakes', number: 7 } }

async function connected(): Promise<{ world: OutsideWorld; ann: Device['hear']; app: LocalApp }> {
  const world = await outsideWorld()
  // Needed by the OneDrive test alone, whose `signIn` goes through the test provider.
  const app = localApp({ ...world.settings, TEST_SIGN_IN: 'on' })
  const ann = deviceOf(app).hear
  // The key has 23 characters, so its fingerprint is the last min(4, floor(23 / 4)) = 4 of them.
  // "1234" also proves that the space and the line break were trimmed off, or the line break would
  // be among the four.
  expect(await ann('connectors/key', { service: 'github', key: ` ${key}\n` })).toEqual({
    ok: true,
    fingerprint: '1234',
  })
  return { world, app, ann }
}

test('an operation is done with the key of whoever asks, and of nobody else', async () => {
  const { world, app, ann } = await connected()
  // The answer echoes the path, so the result shows how owner, repo and number were put together.
  world.says(github, ({ path }) => ({ title: path }))
  expect(await ann('connectors/call', issue)).toEqual({ ok: true, result: { title: '/repos/ann/lakes/issues/7' } })
  expect(world.asked.at(-1)?.headers.authorization).toBe(`Bearer ${key}`)

  const asked = world.asked.length
  expect(await deviceOf(app, 'ben').hear('connectors/call', issue)).toEqual({ ok: false, error: 'not_connected' })
  // This one goes without device headers, so there is no device whose grants could be used.
  expect(await (await app.ask('/relay/api/connectors/call', { body: issue })).json()).toMatchObject({ ok: false })
  expect(world.asked).toHaveLength(asked)
})

// `constructor` and `toString` are inherited by every plain object, so a lookup that doesn't ask
// for own names would find them. The empty list isn't empty to `isEmpty`, which knows undefined,
// null and blank strings, so it comes back as invalid and not as missing.
test.each([
  ['a service that nobody knows', { service: 'constructor' }, { error: 'unknown_service' }],
  ['an operation that it lacks', { op: 'toString' }, { error: 'unknown_op' }],
  ['what is needed', { params: { owner: 'ann', repo: ' ' } }, { error: 'invalid_request', missing: 'repo' }],
  // The path would then be that of all issues.
  ['an empty list for a number', { params: { ...issue.params, number: [] } }, { error: 'invalid_request' }],
  [
    'a value that it can’t take',
    { op: 'listIssues', params: { owner: 'ann', repo: 'lakes', page: 6 } },
    { error: 'invalid_request', detail: 'page takes a number from 1 to 5' },
  ],
])('%s stops a call before it leaves', async (_, wrong, refusal) => {
  const { world, ann } = await connected()
  const asked = world.asked.length
  // The spread replaces `params` as a whole. In the case of the blank repo the number is gone too,
  // yet only the first missing name is told.
  expect(await ann('connectors/call', { ...issue, ...wrong })).toEqual({ ok: false, ...refusal })
  expect(world.asked).toHaveLength(asked)
})

// The status alone doesn't decide: 403 is a refusal, but with no requests remaining it is a limit
// that passes.
test.each([
  [401, {}, 'token_invalid'],
  [403, {}, 'provider_refused'],
  [403, { 'X-RateLimit-Remaining': '0' }, 'provider_rate_limited'],
  [404, {}, 'not_found'],
  [409, {}, 'provider_refused'],
  [422, {}, 'invalid_request'],
  [502, {}, 'no_answer'],
])('a service that says %i with %o gives "%s", and no key', async (status, headers, error) => {
  const { world, ann } = await connected()
  // The service quotes the key in its message, which may be handed on as the detail. The whole
  // answer is searched below, so the key must be gone from every field.
  world.says(github, { status, headers, text: JSON.stringify({ message: `Not with ${key}.` }) })
  const answer = await ann('connectors/call', issue)
  expect(answer).toMatchObject({ ok: false, error })
  expect(JSON.stringify(answer)).not.toContain(key)
})

// The status can't be relied on for success. A body that reports an error is a refusal, with the
// service's own words where they are found, and a page of HTML, as a network's login gives, counts
// as no answer.
test.each([
  ['{"error":{"code":403,"message":"Not with that key"}}', { error: 'provider_refused', detail: 'Not with that key' }],
  ['{"errors":[{"message":"No"}]}', { error: 'provider_refused' }],
  ['<!DOCTYPE html><title>Hotel Wi-Fi</title>', { error: 'no_answer' }],
])('“200 OK” with %s is no answer to anything', async (text, refusal) => {
  const { world, ann } = await connected()
  world.says(github, { text })
  expect(await ann('connectors/call', issue)).toMatchObject({ ok: false, ...refusal })
})

// All of these are 403, and the wording decides. Lacking scopes can be mended by connecting anew,
// while lacking rights to one file can't, though both speak of permissions. A 403 without any
// words counts as a lack of scope.
test.each([
  ['Resource not accessible by personal access token', 'scope_missing'],
  ['Request had insufficient authentication scopes.', 'scope_missing'],
  ['Shared properties can only be changed by the organizer of the event.', 'provider_refused'],
  ['The user does not have sufficient permissions for this file.', 'provider_refused'],
  ['', 'scope_missing'],
])('“%s” is told as it is, and counts as %s', async (message, error) => {
  const { world, ann } = await connected()
  world.says(github, { status: 403, text: JSON.stringify({ error: { message } }) })
  const answer = await ann('connectors/call', issue)
  // An empty message spreads to nothing, so the answer must then have no `detail` at all, not an
  // empty one.
  expect(answer).toEqual({ ok: false, error, ...(message && { detail: message }) })
})

test('whoever is refused late names the token that was refused, and not the new one', async () => {
  const world = await outsideWorld()
  // Both requests leave with "old". The refusal of /soon comes at once and brings "new"; that of
  // /late comes when the token has already been replaced.
  world.says(github, ({ path, headers }) => {
    const isOld = headers.authorization === 'Bearer old'
    return isOld ? { status: 401, text: '{}', after: path === '/late' ? 200 : 0 } : { path }
  })
  const refused: string[] = []
  const renew = async (key: string) => {
    refused.push(key)
    return 'new'
  }
  const budget = { until: Date.now() + 10_000, signal: new AbortController().signal }
  const api = openApi(services.github!, { key: 'old', extras: {} }, budget, renew)
  expect(await Promise.all([api.get(at`/soon`), api.get(at`/late`)])).toEqual([{ path: '/soon' }, { path: '/late' }])
  // Each refusal has to name the token its own request was sent with. If the current one were
  // named, this would read "old", "new", and a good token would be reported as refused.
  expect(refused).toEqual(['old', 'old'])
})

test('a redirect takes a read elsewhere, and the key nowhere', async () => {
  const { world, ann } = await connected()
  world.says(github, { status: 302, headers: { Location: 'https://files.example/issue' } })
  world.page('https://files.example/issue', '{"title":"Moved"}')
  expect(await ann('connectors/call', issue)).toEqual({ ok: true, result: { title: 'Moved' } })
  const last = world.asked.at(-1)!
  expect([last.who, last.headers.authorization]).toEqual(['files.example', undefined])
})

test('a redirect to nowhere is an answer like any other', async () => {
  const { world, ann } = await connected()
  world.says(github, { status: 302, headers: { Location: 'http://[' } })
  expect(await ann('connectors/status?service=github')).toMatchObject({ ok: false, error: 'provider_refused' })
})

// Followed in the usual way, a 302 turns a POST into a GET, and the list of issues would pass for
// the one created. A 307 repeats the POST with its body, here at another host.
test('what changes something is never taken elsewhere by a redirect', async () => {
  const { world, ann } = await connected()
  const create = { service: 'github', op: 'createIssue', params: { owner: 'ann', repo: 'lakes', title: 'Too cold' } }
  for (const [status, location] of [
    [302, 'https://api.github.com/repos/ann/lakes/issues'],
    [307, 'https://files.example/issues'],
  ] as const) {
    const asked = world.asked.length
    world.says(github, { status, headers: { Location: location } })
    expect(await ann('connectors/call', create)).toMatchObject({ ok: false, error: 'provider_refused' })
    // Exactly one more: the change itself was sent, and nothing after it.
    expect(world.asked).toHaveLength(asked + 1)
  }
})

test('a service that breaks down during a change leaves open whether it was made', async () => {
  const { world, ann } = await connected()
  const create = { service: 'github', op: 'createIssue', params: { owner: 'ann', repo: 'lakes', title: 'Too cold' } }
  world.says(github, { status: 503 })
  expect(await ann('connectors/call', create)).toEqual({ ok: false, error: 'no_answer' })
  // The same status with `Retry-After` says that the service is holding callers off, so it counts
  // as a limit.
  world.says(github, { status: 503, headers: { 'Retry-After': '5' } })
  expect(await ann('connectors/call', create)).toEqual({ ok: false, error: 'provider_rate_limited' })
})

test('a key is tried before it replaces another, and what was typed beside the first one stays', async () => {
  const { world, app, ann } = await connected()
  world.says(github, ({ headers }) => (headers.authorization === `Bearer ${key}` ? {} : { status: 401, text: '{}' }))
  const refused = { ok: true, valid: false, probed: true, reason: 'token_invalid' }
  expect(await ann('connectors/key-verify', { service: 'github', key: 'another' })).toEqual(refused)
  const standing = { ok: true, valid: true, probed: true, keyFingerprint: '1234' }
  // The refused key was only tried: the status still has the fingerprint of the first one.
  expect(await ann('connectors/status?service=github')).toEqual(standing)
  expect(await deviceOf(app, 'ben').hear('connectors/status?service=github')).toMatchObject({ reason: 'not_connected' })

  const credentials = (clientId: string) => JSON.stringify({ clientId, clientSecret: 'secret-of-the-app' })
  const uber = { service: 'uber', key: credentials('the-first-client1') }
  world.says('auth.uber.com', ({ body }) =>
    body.client_id === 'second-client-id'
      ? { access_token: 'token' }
      : { status: 400, text: '{"error":"invalid_client"}' },
  )
  // Keeping asks only that both credentials are there, so a pair that Uber will refuse is taken.
  // The fingerprint comes from the end of the client id, "the-first-client1", not from the JSON
  // around it.
  expect(await ann('connectors/key', uber)).toEqual({ ok: true, fingerprint: 'ent1' })
  const lacking = { valid: false, reason: 'not_configured', missing: 'customerId' }
  expect(await ann('connectors/status?service=uber')).toMatchObject(lacking)
  await ann('connectors/key', { ...uber, extras: { customerId: ' cus_1 ' } })
  // With the customer filled in, the check gets as far as asking for a token, and `invalid_client`
  // counts as a bad key although its status is 400.
  expect(await ann('connectors/status?service=uber')).toMatchObject({ valid: false, reason: 'token_invalid' })
  // No extras are sent this time. `withEarlier` carries `customerId` over from the earlier key;
  // without that the status would be `not_configured` again.
  await ann('connectors/key', { service: 'uber', key: credentials('second-client-id') })
  expect(await ann('connectors/status?service=uber')).toMatchObject({ valid: true, probed: true })

  expect(await ann('connectors/key-remove', { service: 'github' })).toEqual({ ok: true })
  expect(await ann('connectors/call', issue)).toEqual({ ok: false, error: 'not_connected' })
})

test('Zoom wants an account beside its app, and gives a token for both', async () => {
  const { world, ann } = await connected()
  const typed = (more = {}) => JSON.stringify({ clientId: 'app', clientSecret: 'hush', ...more })
  const lacking = { valid: false, reason: 'not_configured', missing: 'accountId' }
  expect(await ann('connectors/key-verify', { service: 'zoom', key: typed() })).toMatchObject(lacking)
  // Each host echoes what it was sent: the token is made of the account and the Basic header, and
  // the meeting's topic is the header that bore the token. The title below thus shows the whole
  // chain.
  world.says('zoom.us', ({ query, headers }) => ({ access_token: `${query.account_id} ${headers.authorization}` }))
  world.says('api.zoom.us', ({ headers }) => ({ meetings: [{ id: 8, topic: headers.authorization! }] }))
  await ann('connectors/key', { service: 'zoom', key: typed({ accountId: 'a1' }) })
  const { result } = await ann('connectors/call', { service: 'zoom', op: 'listMeetings', params: {} })
  const basic = Buffer.from('app:hush').toString('base64')
  expect(result).toMatchObject({ data: [{ title: `Bearer a1 Basic ${basic}` }] })
})

test('a key lies encrypted, and in no log', async () => {
  const { world, app, ann } = await connected()
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  world.says(github, { behaves: 'breaks', text: key })
  expect(await ann('connectors/call', issue)).toEqual({ ok: false, error: 'no_answer' })
  // Closed first, so that the store is done with its files before they are read. As latin1 each
  // byte becomes one character, which lets binary files be searched as text.
  await app.close()
  const files = readdirSync(app.dataDir).map((name) => readFileSync(join(app.dataDir, name), 'latin1'))
  // Only the middle of the key is looked for: a shortened copy is found too, while the fingerprint
  // "1234" may lie there openly.
  expect([...files, JSON.stringify(logged.mock.calls)].some((text) => text.includes('the-key-of-ann'))).toBe(false)
  logged.mockRestore()
})

test('a sign-in that only reads writes nothing, and files go their own way up to what a service takes', async () => {
  const { world, app, ann } = await connected()
  const { signIn, hear } = deviceOf(app)
  await signIn('microsoft', 'onedrive')
  const upload = (size: number, more = {}) => {
    const form = new FormData()
    const fields = { service: 'onedrive', op: 'uploadFile', params: '{"name":"lake.txt"}', ...more }
    for (const [name, value] of Object.entries(fields)) form.append(name, value)
    form.append('file', new File(['x'.repeat(size)], 'lake.txt', { type: 'text/plain' }))
    return hear('connectors/upload', form)
  }
  // `uploadFile` writes, and `covers` lets a write pass only with the level "write", so nothing is
  // sent before the second sign-in.
  expect(await upload(5)).toEqual({ ok: false, error: 'scope_missing' })
  await signIn('microsoft', 'onedrive', 'write')
  world.says('graph.microsoft.com', ({ method, text }) => ({ id: '1', name: `${method} ${text}` }))
  expect(await upload(5)).toMatchObject({ ok: true, result: { name: 'PUT xxxxx' } })

  const asked = world.asked.length
  const tooLarge = { error: 'request_too_large', detail: 'OneDrive takes files of up to 4 MB here' }
  expect(await upload(5_000_000)).toEqual({ ok: false, ...tooLarge })
  // A file over the service's own limit is refused with a detail. This answer has none, so so
  // large a body is turned away before that limit is looked at.
  expect(await upload(40_000_000)).toEqual({ ok: false, error: 'request_too_large' })
  expect(await upload(5, { params: '{}' })).toEqual({ ok: false, error: 'invalid_request', missing: 'name' })
  // A file sent to an operation that takes none is an unknown operation, and an upload without a
  // file, as below, is sent to the other route, even with `content` among its params.
  expect(await upload(5, { op: 'listFiles' })).toEqual({ ok: false, error: 'unknown_op' })
  const asCall = { service: 'onedrive', op: 'uploadFile', params: { name: 'a', content: 'b' } }
  expect(await ann('connectors/call', asCall)).toEqual({ ok: false, error: 'use_upload' })
  expect(world.asked).toHaveLength(asked)
})
