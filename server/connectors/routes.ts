/*
 * Puts the connected services on HTTP: running an operation, keeping and checking keys, listing
 * accounts and the journal, and signing out. Each handler reduces its request to plain values,
 * through orderOf for operations and keyIn for keys, and hands them to the shared connectors and
 * its grants. The install that owns the grants comes from askerOf, and no handler reads it from a
 * body or query. The handlers hold no state of their own between requests.
 */
import type { Context } from 'hono'
import { legOf } from '#connectors/operations/index'
import { isRecord, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { partsIn } from '#rules/time/calendar'
import type { ServiceAccounts, ServiceJournal } from '#rules/wire/service-routes'
import { typedKey } from '#rules/wire/typed-addresses'
import { askerOf } from '../relay/devices/asker'
import type { Capability } from '../relay/ground'
import { readJson } from '../relay/read-json'
import { textsIn } from './access'
import { missingIn, type Order, withEarlier } from './connectors'
import type { Held } from './grants'

/**
 * Connected services, for the app: it names what it wants done, and this server does it with the keys and sign-ins of
 * whoever asks. Refusals have the status 200 as well, since they are answers that the app puts into words.
 */
export const connectorRoutes: Capability = (relay, { connectors }) => {
  const { grants } = connectors

  relay.post('/api/connectors/call', async (context) => {
    const order = orderOf(context, recordOf(await readJson(context)))
    return context.json(await connectors.call(order, context.req.raw.signal))
  })

  // The form carries params as JSON text. Absent params count as an empty record, so only the file
  // can then be missing; text that doesn't parse to a record is reported as params, even when the
  // file is absent too.
  relay.post('/api/connectors/upload', async (context) => {
    const { service, op, params, isTemporary, file } = await context.req.parseBody()
    const sent = safely(() => JSON.parse(String(params ?? '{}')) as unknown, null)
    if (!(file instanceof File) || !isRecord(sent)) {
      return context.json({ ok: false, error: 'invalid_request', missing: isRecord(sent) ? 'file' : 'params' })
    }
    const { name, type } = file
    // Form fields arrive as text, while orderOf accepts only a real true, so the flag is converted
    // first.
    const order = orderOf(context, { service, op, params: sent, isTemporary: Boolean(isTemporary) })
    // The file joins after orderOf, which passes on only the fields it knows and would drop it.
    const whole = { ...order, file: { name, type, bytes: Buffer.from(await file.arrayBuffer()) } }
    return context.json(await connectors.call(whole, context.req.raw.signal))
  })

  relay.post('/api/connectors/key', async (context) => {
    const { install, service, typed } = await keyIn(context)
    return context.json(connectors.keepKey(install, service, typed))
  })

  relay.post('/api/connectors/key-verify', async (context) => {
    const { install, service, typed } = await keyIn(context)
    const leg = legOf(service)
    // Looks at the typed key alone, before withEarlier brings in the grants. An unknown service
    // has no leg and goes on to connectors.verify.
    const missing = leg && missingIn(leg, typed.key)
    if (missing) return context.json({ ok: true, valid: false, probed: false, reason: 'not_configured', missing })
    return context.json(await connectors.verify(service, withEarlier(grants, install, service, typed)))
  })

  relay.post('/api/connectors/key-remove', async (context) => {
    const { install, service } = await keyIn(context)
    // Grants with a provider come from a sign-in and stay; service-signout is the way to end
    // those. With nothing to remove the answer is still ok.
    for (const grant of grants.of(install, service)) if (!grant.provider) grants.remove(grant)
    return context.json({ ok: true })
  })

  relay.get('/api/connectors/status', async (context) =>
    context.json(await connectors.status(askerOf(context).install, context.req.query('service') ?? '')),
  )

  relay.get('/api/connectors/accounts', (context) => {
    // Grants without an email can't be listed as accounts. A grant with level write and isDefault
    // 1 comes out as scopeLevel write and default true.
    const all = grants.of(askerOf(context).install, context.req.query('service') ?? '').filter(({ email }) => email)
    const accounts = all.map(({ email, level, isDefault }) => ({ email, scopeLevel: level, default: isDefault === 1 }))
    return context.json({ ok: true, accounts } satisfies ServiceAccounts)
  })

  relay.get('/api/connectors/journal', (context) =>
    context.json({ ok: true, entries: connectors.journal.of(askerOf(context).install) } satisfies ServiceJournal),
  )

  relay.delete('/api/connectors/journal', (context) => {
    connectors.journal.clear(askerOf(context).install)
    return context.json({ ok: true })
  })

  relay.post('/api/auth/service-signout', async (context) => {
    const { service, email } = recordOf(await readJson(context))
    // Anything but a non-empty text means that no particular account was named.
    const account = typeof email === 'string' && email ? email : undefined
    const isDone = await connectors.signOut(askerOf(context).install, String(service), account)
    return context.json(isDone ? { ok: true } : { ok: false, error: 'revoke_failed' })
  })
}

/**
 * Shared by call and upload. Flags must be exactly true, so the text "true" counts as false. A
 * zone is tried out with partsIn first, and one that makes it throw is left out instead of failing
 * the order.
 */
function orderOf(context: Context, order: Record<string, unknown>): Order {
  const { service, op, params, account, isTemporary, isLook, zone } = order
  const asked = {
    service: String(service),
    op: String(op),
    params: recordOf(params),
    isTemporary: isTemporary === true,
    isLook: isLook === true,
    ...(typeof zone === 'string' && safely(() => partsIn(0, zone), null) && { zone }),
  }
  // The body's fields are picked by name above, so an install sent in the body never replaces that
  // of the asker.
  return { install: askerOf(context).install, ...asked, ...(typeof account === 'string' && account && { account }) }
}

/**
 * A key that isn't text becomes an empty one, so the handlers can rely on typed.key being a
 * string. Removal uses the same reader and ignores what was typed.
 */
async function keyIn(context: Context): Promise<{ install: string; service: string; typed: Held }> {
  const { service, key, extras } = recordOf(await readJson(context))
  const typed = { key: typeof key === 'string' ? typedKey(key) : '', extras: textsIn(extras) }
  return { install: askerOf(context).install, service: String(service), typed }
}
