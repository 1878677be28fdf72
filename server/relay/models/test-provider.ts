import { randomBytes } from 'node:crypto'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { playedKey } from '../../connectors/proofs'
import { providerOf } from '../../connectors/providers'
import { permissions } from '../devices/sign-in'
import { over, page } from '../devices/sign-in-page'
import type { SignIn } from '../devices/sign-ins'
import type { Capability } from '../ground'

/**
 * The one provider that needs no contract is this server itself, which plays all of them for tests. Browsers open its
 * page by themselves, so it asks for no token: its address is the secret.
 */
export const testProvider: Capability = (relay, { signIns, settings }) => {
  if (!settings.testSignIn) return
  const find = (context: Context) => signIns.find(context.req.param('id') ?? '')

  relay.get('/sign-in/:id', (context) => {
    const found = find(context)
    if (!found) return context.html(over, 404)
    context.header('Content-Security-Policy', policy(new URL(found.callback).origin))
    return context.html(question(found))
  })

  relay.post('/sign-in/:id', async (context) => {
    const found = find(context)
    if (!found) return context.html(over, 404)
    const { answer } = await context.req.parseBody()
    if (answer !== 'allow') return context.redirect(signIns.fail(found, 'access_denied'), 303)
    const account = { email: `test@${found.provider}.example`, name: `${nameOf(found)} test account` }
    const key = playedKey + randomBytes(9).toString('base64url')
    return context.redirect(signIns.succeed(found, { account, tokens: { key, expiresAt: 0, scopes: null } }), 303)
  })
}

const nameOf = ({ provider }: SignIn) => providerOf(provider)!.name

/** After the answer the browser is sent on to the app, which may be on another origin. */
const policy = (app: string) =>
  `default-src 'none'; style-src 'unsafe-inline'; form-action 'self' ${app}; frame-ancestors 'none'; base-uri 'none'`

function question(signIn: SignIn) {
  const { service, level } = signIn
  return page(html`<h1>Test sign-in for ${nameOf(signIn)}</h1>
    <p>This page belongs to your own Vexora server and stands in for ${nameOf(signIn)}. No real account is used.</p>
    <p>Vexora would like to:</p>
    <ul>${permissions(service, level).map((permission) => html`<li>${permission}</li>`)}</ul>
    <form method="post">
      <button name="answer" value="refuse">Refuse</button>
      <button name="answer" value="allow">Allow</button>
    </form>`)
}
