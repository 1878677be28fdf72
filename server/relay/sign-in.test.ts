/*
 * Plays both sides of a sign-in against the local app: the app that starts and completes it, and
 * the browser that answers the question in between. The helper goes from the start to the redirect
 * and returns the query that the callback would get. The tests pass that query on to the complete
 * route, or check it directly.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'

/**
 * With 43 signs it is longer than the 20 that a start asks for at least.
 */
const state = 's'.repeat(43)
const start = '/relay/api/auth/mobile/start'
const complete = '/relay/api/auth/mobile/complete'
const asked = { provider: 'google', state, service: 'gmail', scopeLevel: 'read' }

async function answer(app: ReturnType<typeof localApp>, body: object, choice: string): Promise<URLSearchParams> {
  const { launch_url } = await (await app.ask(start, { body })).json()
  const headers = { 'Content-Type': 'application/x-www-form-urlencoded' }
  // As a browser does, which knows no client token.
  const response = await app.request(launch_url, { method: 'POST', headers, body: `answer=${choice}` })
  // The redirect isn't followed: its target is read from the header, as no app listens there.
  const back = new URL(response.headers.get('Location')!)
  expect(back.origin + back.pathname).toBe('http://localhost/mobile-auth/callback')
  // Once answered, either way, the page's address is used up.
  expect((await app.request(launch_url)).status).toBe(404)
  return back.searchParams
}

test('after Allow the app gets the account, once and only with its own state', async () => {
  const app = localApp({ TEST_SIGN_IN: 'on' })
  const finish = async (body: object) => (await app.ask(complete, { body })).json()
  const allowed = Object.fromEntries(await answer(app, asked, 'allow'))
  expect(await finish(allowed)).toMatchObject({
    ok: true,
    account: { provider: 'google', service: 'gmail', scopeLevel: 'read', serviceGranted: true },
  })
  // The first call has taken the row out of the table, so the same handoff finds nothing.
  expect(await finish(allowed)).toEqual({ ok: false, error: 'expired' })
  const { handoff } = Object.fromEntries(await answer(app, asked, 'allow'))
  expect(await finish({ handoff, state: 'x'.repeat(43) })).toEqual({ ok: false, error: 'state_mismatch' })
})

test('after Refuse the app gets the refusal', async () => {
  const back = await answer(localApp({ TEST_SIGN_IN: 'on' }), asked, 'refuse')
  expect(Object.fromEntries(back)).toEqual({ state, error: 'access_denied' })
})

// The first two rows lack the test setting and get the provider's own code, ms for microsoft. The
// name constructor is one that plain objects inherit, so it shows that just the table's own keys
// count as providers.
test.each([
  [{}, asked, 'google_not_configured'],
  [{}, { ...asked, provider: 'microsoft' }, 'ms_not_configured'],
  [{ TEST_SIGN_IN: 'on' }, { ...asked, provider: 'constructor' }, 'bad_request'],
  [{ TEST_SIGN_IN: 'on' }, { ...asked, state: '' }, 'bad_request'],
])('with %o a start of %o is refused', async (settings, body, error) => {
  expect(await (await localApp(settings).ask(start, { body })).json()).toEqual({ ok: false, error })
})
