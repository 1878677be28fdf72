/*
 * Walks a sign-in through the routes of the app: start gives an address to open, the browser is
 * sent back with a handoff or an error, and complete trades handoff and state for a grant. The
 * first test uses the test provider, and from atGoogle on a pretended Google answers, whose
 * behaviour a test changes through the object it gets. signedIn goes as far as the return into the
 * app and leaves complete to the test, which may send it twice, from another device or not at all.
 */
import { expect, test, vi } from 'vitest'
import { deviceHeaders, type LocalApp, localApp } from '../../../tests/support/local-app'
import { type AskedOutside, type OutsideWorld, outsideWorld } from '../../../tests/support/outside-world'
import { challengeOf } from '../../connectors/tokens'

const state = 's'.repeat(43)
const start = 'auth/mobile/start'
const complete = 'auth/mobile/complete'
const gmail = { provider: 'google', state, service: 'gmail', scopeLevel: 'read' }

/** As the app on one device asks. */
function device(app: LocalApp, name = 'ann') {
  // Spreading undefined adds nothing, so a call without a body is asked without one.
  return async (path: string, body?: object) =>
    (await app.ask(`/relay/api/${path}`, { headers: deviceHeaders(name), ...(body && { body }) })).json()
}

/** What stands in the address of the app to which a browser is sent. */
function broughtBack(response: Response): Record<string, string> {
  // Without a Location the URL throws, and the test ends here.
  const back = new URL(response.headers.get('Location')!)
  expect(back.origin + back.pathname).toBe('http://localhost/mobile-auth/callback')
  return Object.fromEntries(back.searchParams)
}

test('the test provider lets the app in once, only with its own state, and makes a grant', async () => {
  const app = localApp({ TEST_SIGN_IN: 'on' })
  const ann = device(app)
  async function answer(choice: string) {
    const { launch_url } = await ann(start, gmail)
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' }
    // As a browser does, which knows no client token.
    const back = broughtBack(await app.request(launch_url, { method: 'POST', headers, body: `answer=${choice}` }))
    // One answer uses the address up, whether it was to allow or to refuse.
    expect((await app.request(launch_url)).status).toBe(404)
    return back
  }
  expect(await answer('refuse')).toEqual({ state, error: 'access_denied' })
  expect(await ann('connectors/status?service=gmail')).toEqual({ ok: true, valid: false, reason: 'not_connected' })

  const allowed = await answer('allow')
  const account = { provider: 'google', service: 'gmail', scopeLevel: 'read', serviceGranted: true }
  expect(await ann(complete, allowed)).toMatchObject({ ok: true, account })
  // A handoff is good for one time, even for the device and state it belongs to.
  expect(await ann(complete, allowed)).toEqual({ ok: false, error: 'expired' })
  expect(await ann('connectors/status?service=gmail')).toMatchObject({ valid: true, email: 'test@google.example' })

  const { handoff } = await answer('allow')
  // As long as the right state, so only the content can give it away.
  expect(await ann(complete, { handoff, state: 'x'.repeat(43) })).toEqual({ ok: false, error: 'state_mismatch' })
})

// Each row holds the settings, the body and the error expected. Every plain object inherits
// something called constructor, so a careless lookup would take that for a provider.
test.each([
  [{}, gmail, 'google_not_configured'],
  [{}, { ...gmail, provider: 'microsoft', service: 'onedrive' }, 'ms_not_configured'],
  [{ TEST_SIGN_IN: 'on' }, { ...gmail, provider: 'constructor' }, 'bad_request'],
  [{ TEST_SIGN_IN: 'on' }, { ...gmail, state: '' }, 'bad_request'],
  // Its token would then be shown to Dropbox.
  [{ TEST_SIGN_IN: 'on' }, { ...gmail, service: 'dropbox' }, 'bad_request'],
])('with %o a start of %o is refused', async (settings, body, error) => {
  expect(await device(localApp(settings))(start, body)).toEqual({ ok: false, error })
})

const clients = { GOOGLE_CLIENT_ID: 'our-id', GOOGLE_CLIENT_SECRET: 'our-secret' }
/**
 * What is granted, not what is asked for: the request names email and profile as well.
 */
const readMail = 'openid https://www.googleapis.com/auth/gmail.readonly'

/** Google as far as signing in goes. Only the latest token opens anything. */
function google(world: OutsideWorld, email = 'ann@mail.example') {
  // Read anew at each request, so a test can end a token, take back the refresh token, narrow the
  // scope or let revoking fail halfway through.
  const known = { token: '', refresh: '', given: 0, scope: readMail, takesBack: 200 }
  world.says('oauth2.googleapis.com', ({ path, body }) => {
    if (path === '/revoke') return { status: known.takesBack, text: '{}' }
    // A first exchange has to bring a-code, a renewal the refresh token that is known now.
    const isRight =
      body.grant_type === 'authorization_code' ? body.code === 'a-code' : body.refresh_token === known.refresh
    if (!isRight) return { status: 400, text: '{"error":"invalid_grant"}' }
    // The first exchange gives token-1 and a renewal token-2, which shuts out token-1. The refresh
    // token is refresh-1 both times.
    known.given += 1
    Object.assign(known, { token: `token-${known.given}`, refresh: 'refresh-1' })
    return { access_token: known.token, refresh_token: known.refresh, expires_in: 3600, scope: known.scope }
  })
  world.says('openidconnect.googleapis.com', ({ headers }) =>
    headers.authorization === `Bearer ${known.token}` ? { email, name: 'Ann Lee' } : { status: 401, text: '{}' },
  )
  return known
}

async function atGoogle() {
  const world = await outsideWorld()
  const app = localApp({ ...world.settings, ...clients })
  return { world, app, ann: device(app), google: google(world) }
}

/** From the first request to the way back into the app. */
async function signedIn(app: LocalApp, ask: ReturnType<typeof device>, wanted: object = gmail, code = 'code=a-code') {
  const page = new URL((await ask(start, wanted)).launch_url)
  // State and return address are read from the launch address, as a provider would send them back.
  // The code is any piece of query, so a refusal can be passed in its place.
  const { state: own, redirect_uri } = Object.fromEntries(page.searchParams)
  return { page, back: broughtBack(await app.request(`${redirect_uri}?state=${own}&${code}`)) }
}

/**
 * Exchanges of a code and renewals both go to this path, so both are counted.
 */
const tokensAsked = (world: OutsideWorld) => world.asked.filter(({ path }: AskedOutside) => path === '/token')

test('an account is signed in at its provider, and its tokens never leave the server', async () => {
  const { world, app, ann } = await atGoogle()
  const { page, back } = await signedIn(app, ann)
  const query = Object.fromEntries(page.searchParams)
  expect(page.origin + page.pathname).toBe('https://accounts.google.com/o/oauth2/v2/auth')
  expect(query).toMatchObject({ client_id: 'our-id', response_type: 'code', access_type: 'offline' })
  expect(query.scope).toBe('openid email profile https://www.googleapis.com/auth/gmail.readonly')
  // The code has been exchanged by now, before the app calls complete.
  const { body } = tokensAsked(world)[0]!
  expect(body).toMatchObject({ client_secret: 'our-secret', redirect_uri: 'http://localhost/relay/sign-in/back' })
  // The verifier sent with the code has to yield the challenge that stood in the address, or a
  // real provider would refuse the exchange.
  expect(challengeOf(String(body.code_verifier))).toBe(query.code_challenge)

  const finished = await ann(complete, back)
  const account = {
    email: 'ann@mail.example',
    name: 'Ann Lee',
    service: 'gmail',
    scopeLevel: 'read',
    serviceGranted: true,
  }
  expect(finished).toMatchObject({ ok: true, account })
  const accounts = [{ email: 'ann@mail.example', scopeLevel: 'read', default: true }]
  const listed = await ann('connectors/accounts?service=gmail')
  const standing = await ann('connectors/status?service=gmail')
  expect(listed).toEqual({ ok: true, accounts })
  expect(standing).toMatchObject({ valid: true, email: 'ann@mail.example', scopeLevel: 'read' })
  // The tokens given out here begin with token- or refresh-, so the pattern finds them in whatever
  // the app was told.
  expect(JSON.stringify([back, finished, listed, standing])).not.toMatch(/token-|refresh-|our-secret/)
  expect(await device(app, 'ben')('connectors/accounts?service=gmail')).toEqual({ ok: true, accounts: [] })
})

test('nobody else can end a sign-in, and a return that nobody waits for opens nothing', async () => {
  const { world, app, ann } = await atGoogle()
  const { back } = await signedIn(app, ann)
  // Ben sends the right handoff and state, and only his device is wrong. The attempt still uses
  // the handoff up, so Ann's own comes too late.
  expect(await device(app, 'ben')(complete, back)).toEqual({ ok: false, error: 'state_mismatch' })
  expect(await ann(complete, back)).toEqual({ ok: false, error: 'expired' })
  expect(await ann(complete, { handoff: '', state })).toEqual({ ok: false, error: 'expired' })
  const asked = world.asked.length
  for (const forged of ['forged', '']) {
    expect((await app.request(`/relay/sign-in/back?state=${forged}&code=a-code`)).status).toBe(404)
  }
  // An unknown state is turned away before its code is exchanged, so nothing was asked outside.
  expect(world.asked).toHaveLength(asked)
  expect(await ann('connectors/status?service=gmail')).toMatchObject({ valid: false, reason: 'not_connected' })
})

test.each([
  ['the user refuses', 'error=access_denied', { error: 'access_denied' }],
  ['the provider doesn’t know the code', 'code=another', { error: 'provider_failed' }],
])('nothing is connected when %s', async (_, code, outcome) => {
  const { app, ann } = await atGoogle()
  // Keeps the expected failure out of the output and lets the test read what was logged: neither
  // the client secret nor the code.
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  expect((await signedIn(app, ann, gmail, code)).back).toEqual({ state, ...outcome })
  expect(JSON.stringify(logged.mock.calls)).not.toMatch(/our-secret|another/)
  logged.mockRestore()
})

test('what the user leaves out at the provider isn’t granted, and the earlier grant stands', async () => {
  const { app, ann, google } = await atGoogle()
  await ann(complete, (await signedIn(app, ann)).back)
  // The provider now grants less than is asked. What counts is the scope it returns, so the wish
  // to write neither succeeds nor replaces the read grant.
  google.scope = 'openid email'
  const { back } = await signedIn(app, ann, { ...gmail, scopeLevel: 'write' })
  const account = { serviceGranted: false, reason: 'scope_missing' }
  expect(await ann(complete, back)).toMatchObject({ ok: true, account })
  const accounts = [{ email: 'ann@mail.example', scopeLevel: 'read', default: true }]
  expect(await ann('connectors/accounts?service=gmail')).toEqual({ ok: true, accounts })
})

test('a token that has ended is renewed once for all who need it, until the provider says no', async () => {
  const { world, app, ann, google } = await atGoogle()
  await ann(complete, (await signedIn(app, ann)).back)
  // The app still holds token-1, which now gets a 401, long before its 3600 seconds are over.
  google.token = 'ended early'
  const both = await Promise.all([1, 2].map(() => ann('connectors/status?service=gmail')))
  expect(both.map(({ valid }) => valid)).toEqual([true, true])
  // One for the code and one renewal that both requests share. Renewing separately would make
  // three.
  expect(tokensAsked(world)).toHaveLength(2)

  // The refresh-1 that the app holds no longer matches, so the renewal ends in invalid_grant.
  Object.assign(google, { token: 'ended again', refresh: 'taken back' })
  const over = {
    valid: false,
    reason: 'token_invalid',
    needs_reauth: true,
    repair_url: 'vexora://connect?service=gmail',
  }
  expect(await ann('connectors/status?service=gmail')).toMatchObject(over)
  const asked = world.asked.length
  expect(await ann('connectors/status?service=gmail')).toMatchObject(over)
  // The refusal is remembered: the second question is answered without asking the provider again.
  expect(world.asked).toHaveLength(asked)
})

test('signing out gives the grant back, and claims nothing that the provider hasn’t done', async () => {
  const { world, app, ann, google } = await atGoogle()
  await ann(complete, (await signedIn(app, ann)).back)
  google.takesBack = 503
  expect(await ann('auth/service-signout', { service: 'gmail' })).toEqual({ ok: false, error: 'revoke_failed' })
  // As the provider failed to revoke it, the grant is kept and goes on working, so signing out can
  // be tried again.
  expect(await ann('connectors/status?service=gmail')).toMatchObject({ valid: true })

  google.takesBack = 200
  expect(await ann('auth/service-signout', { service: 'gmail' })).toEqual({ ok: true })
  // It is the refresh token that is handed in, not the access token.
  expect(world.asked.at(-1)).toMatchObject({ path: '/revoke', body: { token: 'refresh-1' } })
  expect(await ann('connectors/status?service=gmail')).toMatchObject({ valid: false, reason: 'not_connected' })
})

test('an account that is still used for another service isn’t given back with the first', async () => {
  const { world, app, ann, google } = await atGoogle()
  await ann(complete, (await signedIn(app, ann)).back)
  // The same address signs in again, so both services hang on one account. Revoking for gmail
  // would end gcal too, which is why no request to /revoke may appear.
  google.scope = 'https://www.googleapis.com/auth/calendar.readonly'
  await ann(complete, (await signedIn(app, ann, { ...gmail, service: 'gcal' })).back)
  expect(await ann('auth/service-signout', { service: 'gmail' })).toEqual({ ok: true })
  expect(world.asked.some(({ path }) => path === '/revoke')).toBe(false)
  expect(await ann('connectors/status?service=gcal')).toMatchObject({ valid: true })
})
