/*
 * Runs the life of a connector's sign-in against a fake server: start, cancel, renewal, extra
 * rights, check and sign-out. The setup before each test replaces `fetch` with a stub that logs
 * each request in `asked` and replies from `answers`. A test usually sets a record with
 * `changeConnector`, calls the function in question, and where a sign-in has to finish calls
 * `arrives` to play the news of a linked account. It then reads the record, the note in
 * `connectorView` or the log. Both variables are filled anew each time, so a changed answer lasts
 * for one test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MAIN_CHAT_ID78 } from '#chats/lists/main-chat'
import { accountConnected } from '#connectors/after-sign-in'
import { connRequestWrite64, connRevalidate64, connSignout64, signOutOfServices } from '#connectors/check-and-sign-out'
import { cancelSignIn, connConnect76, signIn } from '#connectors/connect'
import { howToConnect } from '#connectors/connect-by-talking'
import { changeConnector, connectorRecord, connState76 } from '#connectors/records'
import { connectorView } from '#connectors/screen-state'
import { late } from '#core/late'
import { state } from '#core/state'
import { RELAY65, useDeployment } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import type { Account } from '#relay/sign-in'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * In the order of sending. Comparing it with an empty list proves that the server was not
 * contacted.
 */
let asked: { path: string; query: string; body: Record<string, unknown> }[]
/** By the end of the path. A function makes its answer when it is asked; nothing is no answer at all. */
let answers: Record<string, object | (() => Promise<object>) | undefined>

const started = { ok: true, launch_url: 'https://accounts.example/' }
/**
 * `more` is spread last, so it can add an email, a reason or `needs_reauth`, and could also
 * override the first two fields.
 */
const status = (valid: boolean, more = {}) => ({ ok: true, valid, ...more })

beforeEach(() => {
  freshState()
  openPage()
  useDeployment({ relay: 'https://relay.example', token: 't', origin: '', liveView: '' })
  // The object is shared with the code under test, so its fields are overwritten in place. With an
  // empty `attempts` map the first sign-in of each test is attempt 1.
  Object.assign(connectorView, { note: '', attempts: new Map(), attentionReasons: new Map() })
  // `connConnect76` calls this with `?.`, so without a spy here a missing call would go unnoticed.
  late.openConnDetail64 = vi.fn()
  asked = []
  // The status is "not valid" by default, so a row that is pending or needs attention goes on to a
  // new sign-in after the check.
  answers = { start: started, status: status(false), 'service-signout': { ok: true } }
  // Browsers return null for a blocked window; an object stands for one that did open.
  vi.stubGlobal('open', () => ({}))
  vi.stubGlobal('fetch', async (address: string, { body = '{}' }: { body?: string }) => {
    const { pathname: path, search: query } = new URL(address)
    // Logged before the answer is looked up, so a request that then fails is counted too.
    asked.push({ path, query, body: JSON.parse(body) })
    // Both `/api/auth/mobile/start` and `/api/auth/oauth/start` end in `start` and share one
    // answer.
    const answer = answers[path.split('/').at(-1)!]
    // A real `fetch` also rejects with a TypeError when the network fails, so leaving an answer
    // undefined plays a lost connection.
    if (!answer) throw new TypeError('no answer')
    return Response.json(typeof answer === 'function' ? await answer() : answer)
  })
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/**
 * The given fields win over the defaults, so `arrives({})` is Ann's Gmail with the right to read.
 */
const arrives = (account: Partial<Account>) =>
  accountConnected({ provider: 'google', email: 'ann@mail.example', service: 'gmail', scopeLevel: 'read', ...account })

test.each([
  ['gmail', '/api/auth/mobile/start', { provider: 'google', service: 'gmail', scopeLevel: 'read' }],
  ['outlook', '/api/auth/oauth/start', { provider: 'microsoft', service: 'outlook-calendar' }],
  ['gusto', '/api/auth/oauth/start', { provider: 'gusto', service: 'gusto' }],
])('%s waits from the start of its sign-in until the server confirms it', async (id, path, order) => {
  await connConnect76(id)
  // Extra fields in the body are allowed, but the list must have this length: a service without a
  // record is not asked for its status first.
  expect(asked).toMatchObject([{ path, body: order }])
  expect(connState76(id)).toBe('pending')
  arrives(order)
  // The record carries the connector's id as its service: Outlook is ordered as `outlook-calendar`
  // and kept as `outlook`.
  expect(connectorRecord(id)).toMatchObject({ state: 'connected', email: 'ann@mail.example', service: id })
  // No list is open that would show it. That one has to sign in is told no longer.
  const notices = Array.from(document.querySelectorAll('#notify20 .notice'), ({ textContent }) => textContent)
  expect(notices).toEqual([expect.stringContaining('is connected.')])
})

test.each(['github', 'hootsuite'])('%s is signed in to at its own page, also where a key would do', async (id) => {
  // `signIn` is called directly because `connConnect76` would open the key screen for GitHub
  // instead.
  await signIn(id, 'read')
  expect(asked).toMatchObject([{ path: '/api/auth/oauth/start', body: { provider: id, service: id } }])
  expect(connState76(id)).toBe('pending')
  arrives({ provider: id, service: id })
  expect(connectorRecord(id)).toMatchObject({ state: 'connected', scopeLevel: 'read' })
})

test('what has been connected stands in the chat of the system, once a day for each service and from one tab', async () => {
  const connect = async (isHere = true) => {
    await connConnect76('gmail')
    arrives({ isHere })
  }
  // Undefined as long as the main chat does not exist, which differs from a chat without messages.
  const told = () => state.chats[MAIN_CHAT_ID78]?.messages.map(({ sys78 }) => [sys78?.title, sys78?.linkKind])
  await connect(false)
  expect(told()).toBeUndefined()
  for (const _ of ['first', 'again']) {
    // Puts the row back to an ended sign-in, so that `connConnect76` renews it. From `connected`
    // it would add a second account.
    changeConnector('gmail', { state: 'attention' })
    await connect()
  }
  expect(told()).toEqual([['Gmail connected', 'open-connectors']])
})

test('a sign-in that has ended is renewed with the rights that it had', async () => {
  for (const [state, scopeLevel] of [
    ['attention', 'write'],
    ['attention', 'read'],
    // Another account begins with reading, as the first one did.
    ['connected', 'write'],
  ] as const) {
    changeConnector('gcal', { state, scopeLevel })
    await connConnect76('gcal')
  }
  // The first two rounds also ask for the status, since their state is `attention`; only the
  // starts count. Write is kept when the record had it and is not connected, hence write, read,
  // read.
  const levels = asked.filter(({ path }) => path.endsWith('/start')).map(({ body }) => body.scopeLevel)
  expect(levels).toEqual(['write', 'read', 'read'])
})

test('a sign-in that could not start leaves everything as it was', async () => {
  // The ending `_not_configured` is what sets `needsSetUp`. `signIn` then returns before it writes
  // a record.
  answers.start = { ok: false, error: 'google_not_configured' }
  await connConnect76('gmail')
  expect([connectorRecord('gmail'), connectorView.needsSetUp]).toEqual([undefined, true])
})

test('where a sign-in isn’t set up, the chat tells who does that, where it stands and what comes then', () => {
  // The relay is reachable here but lists no provider that one could sign in with.
  fleet.health[RELAY65] = { ok: true, signIns: [] }
  const { line } = howToConnect('gcal', 'hook up my google calendar')
  expect(line).toMatch(/Whoever runs this Vexora server.*docs\/settings\.md.*\(vexora:\/\/connect\?service=gcal\)/)
  delete fleet.health[RELAY65]
})

test('where a key is typed its screen opens, and what can’t be connected says so', async () => {
  for (const id of ['github', 'uber', 'walmart']) await connConnect76(id)
  expect(vi.mocked(late.openConnDetail64!).mock.calls).toEqual([['github'], ['uber'], ['walmart']])
  await connConnect76('stripe')
  // The empty log covers all four ids: neither opening a screen nor the note about Stripe needs
  // the server.
  expect([connectorView.note, asked]).toEqual(['Stripe is not available in Vexora yet.', []])
})

test('Cancel is heard also by a sign-in that is still starting', async () => {
  // The promise's `settle` is handed out through this variable, so the test decides when the
  // server replies.
  let answer = (_: object) => {}
  answers.start = () =>
    new Promise((settle) => {
      answer = settle
    })
  const connecting = connConnect76('gmail')
  // The stub logs the request and calls `answers.start` without a pause between, so once the log
  // has an entry `answer` is the real resolver.
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  // Raises the attempt from 1 to 2. `signIn` still holds 1, so the late reply no longer makes the
  // row wait.
  cancelSignIn('gmail')
  answer(started)
  await connecting
  // News of an account links nothing either when no row waits for it.
  arrives({})
  expect(connectorRecord('gmail')).toBe(undefined)
})

test('a second account that is cancelled leaves the first one', async () => {
  changeConnector('gmail', { state: 'connected', email: 'ann@mail.example' })
  await connConnect76('gmail')
  expect(connectorRecord('gmail')).toMatchObject({ state: 'pending', addingAccount74: true })
  cancelSignIn('gmail')
  // `cancelSignIn` sets `addingAccount74` to undefined, and `toEqual` treats that like a missing
  // field.
  expect(connectorRecord('gmail')).toEqual({ state: 'connected', email: 'ann@mail.example' })
})

test('one that has finished elsewhere needs no other sign-in, unless the service wants one', async () => {
  changeConnector('gmail', { state: 'pending', bgSync: 'deny' })
  // Valid alone is not enough: with `needs_reauth` the check is followed by a start.
  answers.status = status(true, { email: 'ann@mail.example', needs_reauth: true })
  await connConnect76('gmail')
  expect(asked.map(({ path }) => path)).toEqual(['/api/connectors/status', '/api/auth/mobile/start'])
  // The row is still pending from the first call, so the status is asked again, and this time it
  // ends the matter without a start.
  answers.status = status(true, { email: 'ann@mail.example' })
  await connConnect76('gmail')
  expect(connectorRecord('gmail')).toMatchObject({ state: 'connected', email: 'ann@mail.example', bgSync: 'deny' })
  expect(connectorView.note).toBe('Gmail is already signed in — no need to sign in again.')
})

test('Google Tasks asks first how much may be done, and closing the question starts nothing', async () => {
  await connConnect76('gtasks')
  expect(asked).toEqual([])
  const button = (level: string) => document.querySelector<HTMLElement>(`#sheetBody132 [data-level=${level}]`)!
  expect([button('read').textContent, button('write').textContent]).toEqual(['Read only', 'Read and change'])
  button('write').click()
  // The click handler does not wait for `signIn`, so the test has to poll for the result.
  await vi.waitFor(() => expect(connState76('gtasks')).toBe('pending'))
  expect(asked[0]!.body).toMatchObject({ service: 'gtasks', scopeLevel: 'write' })
})

test('what the user has chosen outlives a new sign-in, and nothing is sent unasked', () => {
  const chosen = { 'Search and read your mail': 'deny' } as const
  changeConnector('gmail', { state: 'pending', perms: chosen, draftsTier: 'ask', alwaysAllow: { 'a@b.example': true } })
  arrives({ scopeLevel: 'write' })
  const { perms, draftsTier, alwaysAllow } = connectorRecord('gmail')!
  expect([draftsTier, alwaysAllow, perms]).toMatchObject(['ask', { 'a@b.example': true }, chosen])
  // Even with write access, no permission whose text mentions sending may come out as `allow`.
  expect(Object.entries(perms!).filter(([text, value]) => /send/i.test(text) && value === 'allow')).toEqual([])
})

test('a provider that leaves out its question links nothing', () => {
  changeConnector('gmail', { state: 'pending' })
  arrives({ serviceGranted: false })
  expect(connState76('gmail')).toBe('pending')
  expect(connectorView.note).toContain("so Gmail isn't linked yet — tap Reconnect")
  // The same refusal while more rights were asked for: the account stays connected and only the
  // mark `pendingWrite` goes.
  changeConnector('gmail', { state: 'connected', pendingWrite: true })
  arrives({ serviceGranted: false, scopeLevel: 'write' })
  expect(connectorRecord('gmail')).toEqual({ state: 'connected' })
  expect(connectorView.note).toContain('the extra access for Gmail was not added')
})

test('writing is asked of the provider, and with a key it is up to the user', async () => {
  changeConnector('gmail', { state: 'connected' })
  changeConnector('github', { state: 'connected', keyClass: 'read' })
  await connRequestWrite64('github')
  // With a key the level is changed in the record alone, without a request.
  expect([connectorRecord('github')!.keyClass, asked]).toEqual(['write', []])
  await connRequestWrite64('gmail')
  expect(asked[0]!.body).toMatchObject({ service: 'gmail', scopeLevel: 'write' })
  // Unlike a second account, a request for more rights does not turn the row to `pending`; the
  // present access goes on.
  expect(connState76('gmail')).toBe('connected')
  arrives({ scopeLevel: 'write' })
  expect(connectorRecord('gmail')).toMatchObject({ state: 'connected', scopeLevel: 'write' })
  // Stricter than `toEqual`: the field must be gone, not merely undefined.
  expect(connectorRecord('gmail')).not.toHaveProperty('pendingWrite')
})

// The sign-out itself is accepted in all three rows. What differs is the status read afterwards,
// which decides whether the record is dropped, needs attention or also keeps `revocationPending`.
test.each([
  ['gone', status(false), { ok: true }, undefined],
  ['still there', status(true), { ok: false, error: 'revoke_failed' }, { state: 'attention' }],
  ['unknown', undefined, { ok: false, error: 'status_unavailable' }, { state: 'attention', revocationPending: true }],
])('after a sign-out whose grant is %s', async (_, now, answer, record) => {
  changeConnector('gmail', { state: 'connected' })
  answers.status = now
  expect(await connSignout64('gmail')).toEqual(answer)
  expect(connectorRecord('gmail')).toEqual(record)
})

test('a refused sign-out changes nothing, and one of several accounts goes by itself', async () => {
  changeConnector('gmail', { state: 'connected' })
  // The record is compared only at the end, which shows that signing out Bob left it alone as
  // well.
  expect(await connSignout64('gmail', 'bob@mail.example')).toEqual({ ok: true })
  answers['service-signout'] = { ok: false }
  expect(await connSignout64('gmail')).toEqual({ ok: false, error: 'signout_failed' })
  answers['service-signout'] = undefined
  expect(await connSignout64('gmail')).toEqual({ ok: false, error: 'network' })
  expect(connectorRecord('gmail')).toEqual({ state: 'connected' })
})

test('a sign-in that has ended stands as such, and a sign-out that waited is done', async () => {
  changeConnector('gmail', { state: 'connected' })
  // Silence does not prove that the sign-in has ended, so the row stays connected.
  answers.status = undefined
  expect(await connRevalidate64('gmail')).toEqual({ ok: false, reason: 'unavailable' })
  expect(connState76('gmail')).toBe('connected')
  answers.status = status(false, { reason: 'token_invalid' })
  expect(await connRevalidate64('gmail')).toEqual({ ok: false, reason: 'token_invalid' })
  expect([connState76('gmail'), connectorView.attentionReasons.get('gmail')]).toEqual(['attention', 'token_invalid'])
  // With this mark the same invalid status is good news: the grant is gone, so the check succeeds
  // and the record is forgotten.
  changeConnector('gmail', { revocationPending: true })
  expect(await connRevalidate64('gmail')).toEqual({ ok: true, reason: '' })
  expect(connectorRecord('gmail')).toBe(undefined)
})

test('a reset signs out of Google, and names what could not be reached in time', async () => {
  for (const id of ['gmail', 'gcal', 'gusto']) changeConnector(id, { state: 'connected' })
  // Must come before `signOutOfServices`, or its time limit would run on the real clock.
  vi.useFakeTimers()
  // The last logged request is the one being answered. Google Calendar gets a promise that never
  // settles, the others an immediate yes.
  answers['service-signout'] = async () =>
    asked.at(-1)!.body.service === 'gcal' ? new Promise<never>(() => {}) : { ok: true }
  const stuck = signOutOfServices()
  await vi.advanceTimersByTimeAsync(8000)
  expect(await stuck).toEqual(['Google Calendar'])
  // Gusto is not Google's, so the reset leaves it connected.
  expect([connState76('gmail'), connState76('gusto')]).toEqual(['disconnected', 'connected'])
})
