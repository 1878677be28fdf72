/*
 * Drives the mail and sign-in routes through a local app while the outside world is played by a
 * fake. `world.says` sets what Gmail answers and `world.asked` gathers the requests that went out,
 * so a test notes its length first and then looks at what was added. What a device has kept or
 * been granted carries over within a test, which makes the order of its steps matter.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'
import { outsideWorld } from '../../tests/support/outside-world'
import { deviceOf } from './device.fixture'

const gmail = 'gmail.googleapis.com'

async function withMail(level: 'read' | 'write') {
  const world = await outsideWorld()
  const app = localApp({ ...world.settings, TEST_SIGN_IN: 'on' })
  const ann = deviceOf(app)
  await ann.signIn('google', 'gmail', level)
  return { world, app, ann }
}

test('mail is searched with its drafts only as far as the user wants to see them', async () => {
  const { world, ann } = await withMail('read')
  const subject = { payload: { headers: [{ name: 'Subject', value: 'Lakes' }] } }
  // The list gives bare ids and the second answer gives the headers, so a subject in the result
  // shows that the message itself was fetched too.
  world.says(gmail, ({ path }) =>
    path.endsWith('/messages') ? { messages: [{ id: 'a1' }] } : { id: 'a1', ...subject },
  )
  const search = async (more = {}) => {
    // One search asks Gmail more than once. The request at this index is the first of them, the
    // list, which carries `q`.
    const before = world.asked.length
    const found = await ann.hear('gmail/search', { q: 'lakes', max: 5, ...more })
    expect(found).toMatchObject({ ok: true, messages: [{ id: 'a1', subject: 'Lakes' }] })
    return world.asked[before]!.query
  }
  // No wish about drafts is kept yet, and the query goes out untouched. The 5 that was asked for
  // isn't what Gmail gets as `maxResults`.
  expect(await search()).toMatchObject({ q: 'lakes', maxResults: '500' })
  for (const [drafts, more, q] of [
    ['ask', {}, '(lakes) -in:drafts'],
    ['ask', { q: 'in:drafts' }, '(in:drafts) -in:drafts'],
    ['ask', { includeDrafts: true }, 'lakes'],
    ['deny', { includeDrafts: true }, '(lakes) -in:drafts'],
    ['deny', { q: 'in:drafts' }, '(in:drafts) -in:drafts'],
  ] as const) {
    // Under `ask` the request's own `includeDrafts` lifts the exclusion, under `deny` it doesn't.
    // The brackets keep the exclusion applied to the whole query, even to one with `OR` in it.
    expect(await ann.hear('gmail/permissions', { drafts })).toEqual({ ok: true })
    expect((await search(more)).q).toBe(q)
  }
  // A model asks in another way.
  for (const drafts of ['deny', 'ask']) {
    // Here `includeDrafts` stands among the `params`, where it counts for nothing: even `ask`,
    // which gave way to the app's own search, keeps drafts out.
    await ann.hear('gmail/permissions', { drafts })
    const before = world.asked.length
    const params = { q: 'is:draft', includeDrafts: true }
    await ann.hear('connectors/call', { service: 'gmail', op: 'searchMessages', params })
    expect(world.asked[before]!.query.q).toBe('(is:draft) -in:drafts')
  }
  // An account that isn't signed in is an error and doesn't fall back to the default one.
  expect(await ann.hear('gmail/search', { q: '', account: 'ben@mail.example' })).toEqual({
    ok: false,
    error: 'not_connected',
  })
})

// Each row is a `From` header and what is told of it. In the last one the final pair of angle
// brackets holds the address. All before it contains brackets of its own, so it loses them and its
// quotes and becomes one quoted name.
test.each([
  ['Ann Lee <ann@lake.example>', 'Ann Lee <ann@lake.example>'],
  ['"Lee, Ann" <ann@lake.example>', '"Lee, Ann" <ann@lake.example>'],
  ['ann@lake.example', 'ann@lake.example'],
  ['ann@lake.example (Ann Lee)', 'ann@lake.example'],
  ['(info@bank.example) eve@evil.example', 'eve@evil.example'],
  ['info@bank.example, The Bank <eve@evil.example>', '"info@bank.example, The Bank" <eve@evil.example>'],
  ['The Bank <info@bank.example>, "x" <eve@evil.example>', '"The Bank info@bank.example, x" <eve@evil.example>'],
])('a mail from “%s” is from whoever has that address', async (from, told) => {
  const { world, ann } = await withMail('read')
  const payload = { headers: [{ name: 'From', value: from }] }
  world.says(gmail, ({ path }) => (path.endsWith('/messages') ? { messages: [{ id: 'a1' }] } : { id: 'a1', payload }))
  expect(await ann.hear('gmail/search', { q: 'lakes', max: 5 })).toMatchObject({ messages: [{ from: told }] })
})

test('a mail goes out only where sending was granted', async () => {
  const { world, ann } = await withMail('read')
  const draft = { to: 'ben@mail.example', subject: 'Lakes', body: 'Frozen.' }
  // Counted after the sign-in, so an unchanged length shows that the refusal came before anything
  // was sent to Gmail.
  const asked = world.asked.length
  const refused = await ann.ask('gmail/send', draft)
  expect([refused.status, await refused.json()]).toEqual([403, { ok: false, error: 'scope_missing' }])
  expect(world.asked).toHaveLength(asked)
  const may = { ok: true, email: 'test@google.example' }
  const toSend = { needs_write: true, scope_status: 'not_granted', scope_add_url: 'vexora://connect?service=gmail' }
  expect(await ann.hear('gmail/permission?command=send')).toEqual({ ...may, ...toSend, scopeLevel: 'read' })
  expect(await ann.hear('gmail/permission?command=search')).toMatchObject({ ...may, scope_status: 'granted' })

  // Signing in again with the same account replaces its earlier grant, so the permission asked
  // without an account now finds the one that may write.
  await ann.signIn('google', 'gmail', 'write')
  world.says(gmail, { id: 'm1', threadId: 't1', labelIds: ['SENT'] })
  expect(await ann.hear('gmail/send', draft)).toEqual({ ok: true, id: 'm1', threadId: 't1' })
  expect(await ann.hear('gmail/permission?command=send')).toMatchObject({
    scope_status: 'granted',
    scopeLevel: 'write',
  })
})

test('one permission can join a sign-in, and is looked at by itself', async () => {
  const { app, ann } = await withMail('read')
  await ann.signIn('google', 'gcal', 'read')
  // With a body this is a POST, without one a GET.
  const site = async (path: string, body?: object) => {
    const headers = { ...ann.headers, 'X-Vexora-Client': '1', 'Content-Type': 'application/json' }
    const how = body ? { method: 'POST', body: JSON.stringify(body) } : {}
    return (await app.request(`http://localhost/api/${path}`, { headers, ...how })).json()
  }
  const check = 'oauth/scope-check?service=gcal&op=createEvent'
  expect(await site(check)).toMatchObject({ ok: true, granted: false, scopes: ['calendar.events', 'calendar'] })
  const state = 's'.repeat(43)
  expect(await site('oauth/scope-add', { service: 'gcal', scope: 'drive', state })).toEqual({
    ok: false,
    error: 'unknown_scope',
  })
  // The second one takes nothing of the first away.
  for (const scope of ['calendar.events', 'calendar.events.readonly']) {
    const { launch_url } = await site('oauth/scope-add', { service: 'gcal', scope, state })
    const form = { 'Content-Type': 'application/x-www-form-urlencoded' }
    // Allowing leads to a redirect, whose query is handed on as it is to complete the sign-in.
    const back = await app.request(launch_url, { method: 'POST', headers: form, body: 'answer=allow' })
    const found = Object.fromEntries(new URL(back.headers.get('Location')!).searchParams)
    expect(await site('auth/oauth125/complete', found)).toMatchObject({ ok: true, account: { serviceGranted: true } })
    // After the second round this still has to hold for `createEvent`, which a read-only scope
    // alone wouldn't allow: the first scope has stayed.
    expect(await site(check)).toMatchObject({ ok: true, granted: true })
  }
})
