import { expect, test } from 'vitest'
import { deviceHeaders, type LocalApp, localApp } from '../../tests/support/local-app'
import { type OutsideWorld, outsideWorld } from '../../tests/support/outside-world'

const key = 'ghp_the-key-of-ann-1234'
const github = 'api.github.com'
const issue = { service: 'github', op: 'getIssue', params: { owner: 'ann', repo: 'lakes', number: 7 } }

/** One device, as it shows itself. */
function device(app: LocalApp, name: string) {
  return async (path: string, body?: object) =>
    (await app.ask(`/relay/api/connectors/${path}`, { headers: deviceHeaders(name), ...(body && { body }) })).json()
}

async function connected(): Promise<{ world: OutsideWorld; ann: ReturnType<typeof device>; app: LocalApp }> {
  const world = await outsideWorld()
  const app = localApp(world.settings)
  const ann = device(app, 'ann')
  expect(await ann('key', { service: 'github', key: ` ${key}\n` })).toEqual({ ok: true, fingerprint: '1234' })
  return { world, app, ann }
}

test('an operation is done with the key of whoever asks, and of nobody else', async () => {
  const { world, app, ann } = await connected()
  world.says(github, ({ path }) => ({ title: path }))
  expect(await ann('call', issue)).toEqual({ ok: true, result: { title: '/repos/ann/lakes/issues/7' } })
  expect(world.asked.at(-1)?.headers.authorization).toBe(`Bearer ${key}`)

  const asked = world.asked.length
  expect(await device(app, 'ben')('call', issue)).toEqual({ ok: false, error: 'not_connected' })
  expect(await (await app.ask('/relay/api/connectors/call', { body: issue })).json()).toMatchObject({ ok: false })
  expect(world.asked).toHaveLength(asked)
})

test.each([
  ['a service that nobody knows', { service: 'constructor' }, { error: 'unknown_service' }],
  ['an operation that it lacks', { op: 'toString' }, { error: 'unknown_op' }],
  ['what is needed', { params: { owner: 'ann', repo: ' ' } }, { error: 'invalid_request', missing: 'repo' }],
])('%s stops a call before it leaves', async (_, wrong, refusal) => {
  const { world, ann } = await connected()
  const asked = world.asked.length
  expect(await ann('call', { ...issue, ...wrong })).toEqual({ ok: false, ...refusal })
  expect(world.asked).toHaveLength(asked)
})

test.each([
  [401, {}, 'token_invalid'],
  [403, {}, 'scope_missing'],
  [403, { 'X-RateLimit-Remaining': '0' }, 'provider_rate_limited'],
  [404, {}, 'not_found'],
  [409, {}, 'provider_refused'],
  [422, {}, 'invalid_request'],
  [502, {}, 'no_answer'],
])('a service that says %i with %o gives "%s", and no key', async (status, headers, error) => {
  const { world, ann } = await connected()
  world.says(github, { status, headers, text: JSON.stringify({ message: `Not with ${key}.` }) })
  const answer = await ann('call', issue)
  expect(answer).toMatchObject({ ok: false, error })
  expect(JSON.stringify(answer)).not.toContain(key)
})

test('a redirect takes a read elsewhere, and the key nowhere', async () => {
  const { world, ann } = await connected()
  world.says(github, { status: 302, headers: { Location: 'https://files.example/issue' } })
  world.page('https://files.example/issue', '{"title":"Moved"}')
  expect(await ann('call', issue)).toEqual({ ok: true, result: { title: 'Moved' } })
  const last = world.asked.at(-1)!
  expect([last.who, last.headers.authorization]).toEqual(['files.example', undefined])
})
