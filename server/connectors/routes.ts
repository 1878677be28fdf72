import { isRecord, recordOf } from '#rules/record'
import { askerOf } from '../relay/asker'
import { readJson } from '../relay/body'
import type { Capability } from '../relay/routes'

/**
 * Connected services, for the app: it names what it wants done, and this server does it with the keys and sign-ins of
 * whoever asks. Refusals have the status 200 as well, since they are answers that the app puts into words.
 */
export const connectorRoutes: Capability = (relay, { connectors }) => {
  relay.post('/api/connectors/call', async (context) => {
    const { service, op, params, account } = recordOf(await readJson(context))
    const named = typeof account === 'string' && account ? { account } : {}
    const order = { ...askerOf(context), service: String(service), op: String(op), params: recordOf(params), ...named }
    return context.json(await connectors.call(order, context.req.raw.signal))
  })

  relay.post('/api/connectors/key', async (context) => {
    const { service, key, extras } = recordOf(await readJson(context))
    const typed = typeof key === 'string' ? key.trim() : ''
    const { install } = askerOf(context)
    return context.json({ ok: true, ...connectors.keepKey(install, String(service), typed, textsIn(extras)) })
  })
}

function textsIn(extras: unknown): Record<string, string> {
  const all = isRecord(extras) ? Object.entries(extras) : []
  return Object.fromEntries(
    all.flatMap(([name, value]) => (typeof value === 'string' && value.trim() ? [[name, value.trim()]] : [])),
  )
}
