/*
 * Plays the provider in a sign-in, with one row in sign_ins for each attempt. The start route
 * stores the row and returns the address of a page; the page asks the user and sends the browser
 * back to the app's callback; the complete route exchanges the handoff from there for a made-up
 * account. The row's handoff tells how far things are: it is empty while the question is open and
 * filled after Allow. Refusing deletes the row, and so does completing. The page relies on the
 * table that the start's capability creates.
 */
import { randomBytes } from 'node:crypto'
import type { Context } from 'hono'
import { html, raw } from 'hono/html'
import { recordOf } from '#rules/record'
import { relayAddress, siteOrigin } from '../site/facts'
import { keepTable } from '../tables'
import { readJson } from './body'
import type { Capability } from './routes'

/** One sign-in, from the app's first request until the app has taken the account. */
interface SignIn {
  id: string
  provider: string
  service: string
  level: 'read' | 'write'
  /**
   * Chosen by the app. It goes back to the callback unchanged, and completing asks for the same
   * value again.
   */
  state: string
  callback: string
  handoff: string
  /**
   * The five minutes count from here for the page and for completing; an answer doesn't prolong
   * them.
   */
  startedAt: number
}

const lastsMs = 5 * 60_000

/** The names that people know, and those that the app's error codes begin with. */
const providers: Readonly<Record<string, { name: string; code: string }>> = {
  google: { name: 'Google', code: 'google' },
  microsoft: { name: 'Microsoft', code: 'ms' },
  box: { name: 'Box', code: 'box' },
  dropbox: { name: 'Dropbox', code: 'dropbox' },
  canva: { name: 'Canva', code: 'canva' },
  gumroad: { name: 'Gumroad', code: 'gumroad' },
  gusto: { name: 'Gusto', code: 'gusto' },
}

/**
 * Both prefixes get the same pair of routes over the same table, so a sign-in started under one
 * can be completed under the other.
 */
const routes = ['mobile', 'oauth'] as const

/**
 * The app never sees a provider's password or token: it gets an address to open, and later exchanges what comes back
 * for the account's name. The one provider that needs no contract is this server itself, which plays all of them.
 */
export const signIn: Capability = (relay, { store, settings }) => {
  keepTable(store, 'sign_ins', [
    `create table if not exists sign_ins (
      id text primary key,
      provider text not null,
      service text not null,
      level text not null,
      state text not null,
      callback text not null,
      handoff text not null default '',
      startedAt integer not null
    )`,
  ])
  const begin = store.prepare(
    'insert into sign_ins (id, provider, service, level, state, callback, startedAt) values (?, ?, ?, ?, ?, ?, ?)',
  )
  // Runs when another sign-in starts, so old rows can lie around until then. That is why reading a
  // row checks its age as well.
  const forget = store.prepare('delete from sign_ins where startedAt < ?')
  // Reads and deletes in one statement, so a handoff works once. The second condition keeps out
  // sign-ins that nobody has allowed yet.
  const finish = store.prepare<[string], SignIn>("delete from sign_ins where handoff = ? and handoff <> '' returning *")

  for (const route of routes) {
    relay.post(`/api/auth/${route}/start`, async (context) => {
      const { provider, state, service, scopeLevel } = recordOf(await readJson(context))
      // Looks at own keys alone: a plain lookup of constructor would find what every object
      // inherits and take it for a provider.
      const known = typeof provider === 'string' && Object.hasOwn(providers, provider) ? providers[provider] : undefined
      if (!known || typeof state !== 'string' || state.length < 20) return refuse(context, 'bad_request')
      if (!settings.testSignIn) return refuse(context, `${known.code}_not_configured`)
      forget.run(Date.now() - lastsMs)
      const id = randomBytes(18).toString('base64url')
      const asked = typeof service === 'string' ? service : ''
      // Anything other than write, even a missing value, becomes the smaller permission.
      const level = scopeLevel === 'write' ? 'write' : 'read'
      const app = settings.origin || context.req.header('Origin') || siteOrigin(context, settings.origin)
      begin.run(id, provider as string, asked, level, state, `${app}/mobile-auth/callback`, Date.now())
      return context.json({
        ok: true,
        launch_url: `${relayAddress(context, settings)}/sign-in/${id}`,
        scopeText: permissions(asked, level),
      })
    })

    relay.post(`/api/auth/${route}/complete`, async (context) => {
      const { handoff, state } = recordOf(await readJson(context))
      const found = typeof handoff === 'string' ? finish.get(handoff) : undefined
      // The row is already deleted at this point. One that started five minutes and a second ago
      // is therefore taken out and still refused.
      if (!found || found.startedAt < Date.now() - lastsMs) return refuse(context, 'expired')
      // A wrong state uses up the handoff too, and the app has to start again.
      if (found.state !== state) return refuse(context, 'state_mismatch')
      const { provider, service, level } = found
      // The lookup can't fail, since the start stores no provider that the table lacks.
      const name = `${providers[provider]!.name} test account`
      const account = { provider, email: `test@${provider}.example`, name, service, scopeLevel: level }
      return context.json({ ok: true, account: { ...account, serviceGranted: service !== '', reason: '' } })
    })
  }
}

/** What the test provider shows. Browsers open it by itself, so it asks for no token: its address is the secret. */
export const signInPage: Capability = (relay, { store }) => {
  // Finds a sign-in that is still open: not answered and not older than five minutes. The
  // statement is prepared at each request because preparing it needs the table, which this
  // capability doesn't create.
  const find = (context: Context) =>
    store
      .prepare<[string, number], SignIn>("select * from sign_ins where id = ? and handoff = '' and startedAt > ?")
      .get(context.req.param('id') ?? '', Date.now() - lastsMs)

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
    const back = new URL(found.callback)
    back.searchParams.set('state', found.state)
    // Only this exact value allows; a form without an answer counts as a refusal.
    if (answer === 'allow') {
      const handoff = randomBytes(24).toString('base64url')
      // This also closes the page, since the search above wants rows without a handoff. The row
      // itself stays for the app to complete.
      store.prepare('update sign_ins set handoff = ? where id = ?').run(handoff, found.id)
      back.searchParams.set('handoff', handoff)
    } else {
      store.prepare('delete from sign_ins where id = ?').run(found.id)
      back.searchParams.set('error', 'access_denied')
    }
    // With 303 the browser fetches the callback by GET instead of posting the form there again.
    return context.redirect(back.href, 303)
  })
}

const uses: Readonly<Record<string, { read: string; write: string }>> = {
  gmail: { read: 'read your mail', write: 'read, write and send your mail' },
  gcal: { read: 'read your calendars', write: 'read and change your calendars' },
  gdrive: { read: 'read your files', write: 'read and change your files' },
}

/**
 * Used for the start's reply and for the page, so both name the same permissions. For gcal and
 * write the second one is "read and change your calendars"; a service without an entry gets "read
 * what you keep there" or the same with write.
 */
function permissions(service: string, level: 'read' | 'write'): string[] {
  const identity = 'see your name and e-mail address'
  if (!service) return [identity]
  const use = Object.hasOwn(uses, service) ? uses[service]![level] : `${level} what you keep there`
  return [identity, use]
}

const style = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
  body { display: grid; place-items: center; min-height: 100svh; margin: 0 }
  main { box-sizing: border-box; max-width: 26rem; padding: 1.5rem }
  h1 { margin: 0 0 .5rem; font-size: 1.375rem; line-height: 1.3 }
  p { margin: .5rem 0 }
  form { display: flex; gap: .75rem; margin-top: 1.5rem }
  button { flex: 1; min-height: 2.75rem; border: 1px solid; border-radius: .5rem; font: inherit }
`

/** After the answer the browser is sent on to the app, which may be on another origin. */
const policy = (app: string) =>
  `default-src 'none'; style-src 'unsafe-inline'; form-action 'self' ${app}; frame-ancestors 'none'; base-uri 'none'`

/**
 * The form names no action, so it posts to the address it was loaded from, which is where the
 * answer is taken.
 */
function question({ provider, service, level }: SignIn) {
  return page(html`<h1>Test sign-in for ${providers[provider]!.name}</h1>
    <p>This page belongs to your own Vexora server and stands in for ${providers[provider]!.name}. No real account is used.</p>
    <p>Vexora would like to:</p>
    <ul>${permissions(service, level).map((permission) => html`<li>${permission}</li>`)}</ul>
    <form method="post">
      <button name="answer" value="refuse">Refuse</button>
      <button name="answer" value="allow">Allow</button>
    </form>`)
}

/**
 * Built once, while the module loads. It has to stand below the style, which the page function
 * reads at that moment.
 */
const over = page(html`<h1>This sign-in is over</h1><p>Go back to Vexora and start it again.</p>`)

function page(content: ReturnType<typeof html>) {
  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>Test sign-in</title>
        <style>${raw(style)}</style>
      </head>
      <body><main>${content}</main></body>
    </html>`
}

/**
 * Goes out with status 200: the app tells a refusal by ok and the error code.
 */
function refuse(context: Context, error: string): Response {
  return context.json({ ok: false, error })
}
