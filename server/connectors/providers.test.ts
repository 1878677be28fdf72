/*
 * Takes an account at each listed provider from sign-in to sign-out, with the provider played by
 * an outside world. A row holds what the provider expects and answers, and one test runs over the
 * rows. Its steps build on each other: the sign-in page gives the state for the way back, the way
 * back gives what completes the sign-in, and only then is there an account to check and to sign
 * out.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'
import { type Answer, type AskedOutside, outsideWorld } from '../../tests/support/outside-world'
import { deviceOf } from './device.fixture'

type Host = `${string}.${string}`

/** How each provider is asked and answers, as it describes it itself. */
const rows: {
  provider: string
  service: string
  page: string
  /**
   * A piece of the scopes as they stand on the page, in their order: first those asked for with
   * every sign-in, then the service's own. Dropbox has account_info.read before its three reads.
   */
  scope: string
  hosts: Host[]
  token: Record<string, unknown>
  who: Record<string, unknown>
  /**
   * What the provider's identity becomes. Microsoft's mail is null, so the principal name counts;
   * Canva tells a display name alone; Gusto tells neither, and its own name stands in.
   */
  email: string
  /** With which the client shows itself. */
  client?: 'basic'
  /**
   * The one request that sign-out must make, written as wordsOf writes it. Without it, sign-out
   * must ask nobody.
   */
  takesBack?: [host: Host, request: string]
}[] = [
  {
    provider: 'microsoft',
    service: 'outlook-calendar',
    page: 'login.microsoftonline.com/common/oauth2/v2.0/authorize',
    scope: 'offline_access User.Read',
    hosts: ['login.microsoftonline.com', 'graph.microsoft.com'],
    // Some scopes come back with their beginning, and some in other letters.
    token: {
      access_token: 'token',
      refresh_token: 'refresh',
      expires_in: 3599,
      scope: 'openid https://graph.microsoft.com/Mail.Read calendars.read Contacts.Read MailboxSettings.Read User.Read',
    },
    who: { displayName: 'Ann', mail: null, userPrincipalName: 'ann@mail.example' },
    email: 'ann@mail.example',
  },
  {
    provider: 'box',
    service: 'box',
    page: 'account.box.com/api/oauth2/authorize',
    scope: 'root_readonly',
    hosts: ['api.box.com'],
    token: { access_token: 'token', refresh_token: 'refresh', expires_in: 3600, restricted_to: [] },
    who: { name: 'Ann', login: 'ann@mail.example' },
    email: 'ann@mail.example',
    takesBack: ['api.box.com', 'POST /oauth2/revoke refresh our-secret'],
  },
  {
    provider: 'dropbox',
    service: 'dropbox',
    page: 'www.dropbox.com/oauth2/authorize',
    scope: 'account_info.read files.metadata.read files.content.read sharing.read',
    hosts: ['api.dropboxapi.com'],
    token: { access_token: 'token', refresh_token: 'refresh', expires_in: 14400 },
    who: { email: 'ann@mail.example', name: { display_name: 'Ann' } },
    email: 'ann@mail.example',
    takesBack: ['api.dropboxapi.com', 'POST /2/auth/token/revoke Bearer token'],
  },
  {
    provider: 'canva',
    service: 'canva',
    page: 'www.canva.com/api/oauth/authorize',
    scope: 'profile:read design:meta:read',
    hosts: ['api.canva.com'],
    token: { access_token: 'token', refresh_token: 'refresh', expires_in: 14400 },
    who: { profile: { display_name: 'Ann Lee' } },
    email: 'Ann Lee',
    client: 'basic',
    takesBack: ['api.canva.com', 'POST /rest/v1/oauth/revoke refresh Basic'],
  },
  {
    provider: 'gumroad',
    service: 'gumroad',
    page: 'gumroad.com/oauth/authorize',
    scope: 'view_profile view_sales',
    hosts: ['api.gumroad.com'],
    token: { access_token: 'token', scope: 'view_profile view_sales' },
    who: { user: { name: 'Ann', email: 'ann@mail.example' } },
    email: 'ann@mail.example',
  },
  {
    provider: 'hootsuite',
    service: 'hootsuite',
    page: 'platform.hootsuite.com/oauth2/auth',
    scope: 'offline read:messages',
    hosts: ['platform.hootsuite.com'],
    token: { access_token: 'token', refresh_token: 'refresh', expires_in: 3600, scope: 'offline' },
    who: { data: { fullName: 'Ann Lee', email: 'ann@mail.example' } },
    email: 'ann@mail.example',
    client: 'basic',
  },
  {
    provider: 'github',
    service: 'github',
    page: 'github.com/login/oauth/authorize',
    scope: '',
    hosts: ['github.com', 'api.github.com'],
    token: { access_token: 'token', refresh_token: 'refresh', expires_in: 28800, scope: '', token_type: 'bearer' },
    who: { login: 'ann', name: 'Ann', email: null },
    email: 'ann',
  },
  {
    provider: 'gusto',
    service: 'gusto',
    page: 'api.gusto.com/oauth/authorize',
    scope: '',
    hosts: ['api.gusto.com'],
    token: { access_token: 'token', refresh_token: 'refresh', expires_in: 7200 },
    who: {},
    email: 'Gusto',
  },
]

/**
 * Absent parts drop out, and of a Basic header only the scheme stays, while a Bearer one stays
 * whole. Box gives "POST /oauth2/revoke refresh our-secret", Canva "POST /rest/v1/oauth/revoke
 * refresh Basic".
 */
const wordsOf = ({ method, path, body, headers }: AskedOutside) =>
  [`${method} ${path}`, body.token, body.client_secret, headers.authorization?.replace(/^(Basic) .*/, '$1')]
    .filter(Boolean)
    .join(' ')

test.each(rows)('$provider lets users in, and takes back what it has granted', async (row) => {
  const { provider, service } = row
  const world = await outsideWorld()
  // This works while a provider's setting is its name in capitals; readClients leaves out a
  // provider whose id it doesn't find.
  const name = provider.toUpperCase()
  const clients = { [`${name}_CLIENT_ID`]: 'our-id', [`${name}_CLIENT_SECRET`]: 'our-secret' }
  const app = localApp({ ...world.settings, ...clients })
  // Token and identity share one answer, as both may be asked of the same host. A field named in
  // both would keep the value from who.
  for (const host of row.hosts) world.says(host, { ...row.token, ...row.who } as Answer)
  const { hear } = deviceOf(app)

  const state = 's'.repeat(43)
  const { launch_url } = await hear('auth/oauth/start', { provider, service, state })
  const page = new URL(String(launch_url))
  expect(page.host + page.pathname).toBe(row.page)
  expect(page.searchParams.get('scope') ?? '').toContain(row.scope)
  const back = await app.request(
    `${page.searchParams.get('redirect_uri')}?code=a-code&state=${page.searchParams.get('state')}`,
  )
  // Nothing may be asked outside before the user is back, so the first request is the one that
  // trades the code for a token.
  const { body, headers } = world.asked[0]!
  expect(body).toMatchObject({ grant_type: 'authorization_code', code: 'a-code' })
  expect(row.client ? headers.authorization : body.client_secret).toBe(
    row.client ? `Basic ${Buffer.from('our-id:our-secret').toString('base64')}` : 'our-secret',
  )
  const found = Object.fromEntries(new URL(back.headers.get('Location')!).searchParams)
  // The start named no level, and the account reads only. The service counts as granted even where
  // the token answer lists no scopes, as with Box.
  const account = { provider, service, email: row.email, scopeLevel: 'read', serviceGranted: true }
  expect(await hear('auth/oauth/complete', found)).toMatchObject({ ok: true, account })
  // For an account that was signed into, status asks the provider again whose it is, so it has to
  // come before the requests are counted.
  expect(await hear(`connectors/status?service=${service}`)).toMatchObject({ valid: true, email: row.email })

  // From here on only sign-out adds requests, so a renewal or a second revocation would show in
  // the comparison too.
  const asked = world.asked.length
  // The Outlook tile signs out under a name of its own.
  expect(await hear('auth/service-signout', { service: service.replace('-calendar', '') })).toEqual({ ok: true })
  expect(world.asked.slice(asked).map((one) => `${one.who} ${wordsOf(one)}`)).toEqual(
    row.takesBack ? [row.takesBack.join(' ')] : [],
  )
  // The grant is gone here as well, also where the provider has no way to take it back.
  expect(await hear(`connectors/status?service=${service}`)).toMatchObject({ reason: 'not_connected' })
})
