/*
 * Keeps one chat key per vault name among the secrets and uses it to pass chat requests on to an
 * endpoint that the page names. Saving stores the key without an endpoint; the first chat that
 * gets past the checks binds it, and later chats must name the same address. All three routes find
 * the entry through `nameFor`, which also moves older entries. Failures of the endpoint are turned
 * into status, code and text by `refuseFor`.
 */
import type { Context, Hono } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { shape } from '#core/readers'
import { isRecord, recordOf } from '#rules/record'
import type { Ground } from '../relay/ground'
import { readChatRequest } from '../relay/models/chat-request'
import type { ModelFailure } from '../relay/models/failures'
import { plainAddress } from '../relay/models/model-addresses'
import { connectModels } from '../relay/models/try-models'
import { readJson } from '../relay/read-json'
import { stored } from '../stored'
import type { Vault } from './as-whom/vault'

const longestKey = 10_000

/** Goes to the first address that it is used with and to no other, since an imported file can name a stranger's. */
interface KeptKey {
  key: string
  /**
   * Empty from the moment of saving until the first chat.
   */
  endpoint: string
}
const readKept = shape<KeptKey>(() => ({ key: '', endpoint: '' }))

/** The chat service that a user brings along. The page names its address and model; the key stays here. */
export function customModel(liveView: Hono, ground: Pick<Ground, 'secrets' | 'usage'> & { vault: Vault }): void {
  const { secrets, usage, vault } = ground

  // `vault.nameFor` has to come first, since what follows changes the secrets. An entry under the
  // new name wins over the older one, which is removed in either case. Because deleting comes
  // through here too, an older key can't turn up again afterwards.
  function nameFor(context: Context, body: Record<string, unknown>): string {
    const name = vault.nameFor('custom', context, body, (here, given) => here ?? given)
    // Earlier versions kept it under the id of the vault alone.
    const older = `custom:${body.vaultId}`
    const kept = secrets.use(older)
    if (kept && !secrets.has(name)) secrets.put(name, kept)
    secrets.remove(older)
    return name
  }

  liveView.post('/custom/key/save', async (context) => {
    const body = recordOf(await readJson(context))
    const { key } = body
    if (typeof key !== 'string' || !key || key.length > longestKey) {
      return refuse(context, 400, 'CUSTOM_KEY_MISSING', 'There is no key to save.')
    }
    secrets.put(nameFor(context, body), JSON.stringify({ key, endpoint: '' } satisfies KeptKey))
    return context.json({ ok: true })
  })

  liveView.post('/custom/key/delete', async (context) => {
    secrets.remove(nameFor(context, recordOf(await readJson(context))))
    return context.json({ ok: true })
  })

  // The request, endpoint and model are checked before `nameFor`, so a malformed request neither
  // moves nor binds a key.
  liveView.post('/custom/chat', async (context) => {
    const body = await readJson(context)
    const request = readChatRequest(body)
    if (!request || !isRecord(body)) {
      return refuse(context, 400, 'CUSTOM_MESSAGES_BAD', 'The request has no list of messages.')
    }
    const endpoint = safeAddress(body.endpoint)
    if (!endpoint) return refuse(context, 400, 'CUSTOM_ENDPOINT_BAD', 'The endpoint has to be an https address.')
    if (!request.model) return refuse(context, 400, 'CUSTOM_MODEL_BAD', 'The request names no model.')
    const name = nameFor(context, body)
    const kept = stored(secrets.use(name), readKept)
    if (!kept?.key) return refuse(context, 401, 'CUSTOM_KEY_MISSING', 'No key is saved for this endpoint.')
    const { key, endpoint: bound } = kept
    // The whole address is compared, not just its host. A key bound to one https address gets a
    // 403 with any other until it is saved again, which empties `endpoint`.
    if (bound && bound !== endpoint) {
      return refuse(context, 403, 'CUSTOM_ENDPOINT_BAD', 'The saved key belongs to another endpoint. Save it again.')
    }
    // Bound before the call goes out, so an endpoint that fails or refuses keeps the key bound to
    // it all the same.
    if (!bound) secrets.put(name, JSON.stringify({ key, endpoint } satisfies KeptKey))

    const leg = { id: 'custom', url: endpoint, key, model: request.model }
    const outcome = await connectModels([leg], { note: usage.note }).whole(
      { ...request, model: '' },
      context.req.raw.signal,
    )
    if ('reply' in outcome) return context.json({ ok: true, text: outcome.reply.content ?? '' })
    // There is a single leg, so its failure is the one to tell.
    return refuseFor(context, outcome.failures[0]!.failure)
  })
}

/** The key travels along, so only this machine may be asked without encryption. */
function safeAddress(value: unknown): string {
  // Anything but a string, such as 7, ends as an empty address, which the chat route refuses.
  const address = typeof value === 'string' ? plainAddress(value.trim()) : ''
  if (!address) return ''
  const { protocol, hostname } = new URL(address)
  return protocol === 'https:' || ['localhost', '127.0.0.1', '[::1]'].includes(hostname) ? address : ''
}

function refuse(context: Context, status: ContentfulStatusCode, code: string, error: string): Response {
  return context.json({ ok: false, code, error }, status)
}

const refusals: Partial<Record<ModelFailure['code'], [status: ContentfulStatusCode, code: string, error: string]>> = {
  PROVIDER_AUTH: [401, 'CUSTOM_KEY_REFUSED', "The endpoint doesn't accept the saved key."],
  PAYMENT_REQUIRED: [402, 'VAULT_402', 'There is no credit left with the endpoint.'],
  MODEL_NOT_ALLOWED: [404, 'CUSTOM_MODEL_BAD', 'The endpoint has no such model.'],
  BAD_REQUEST: [400, 'CUSTOM_MESSAGES_BAD', "The endpoint didn't take these messages."],
}

/**
 * A finding outranks the code. A rate limit is answered apart from the table because it may carry
 * `retryAfterMs`, which is left out when `restMs` is 0 or missing. Codes without an entry become a
 * 503 with an empty code.
 */
function refuseFor(context: Context, { code, finding, restMs }: ModelFailure): Response {
  if (finding) return refuse(context, 400, 'CUSTOM_ENDPOINT_BAD', 'What answers there is no chat service.')
  if (code === 'RATE_LIMITED') {
    const error = 'The endpoint has had too many requests.'
    return context.json({ ok: false, code: 'VAULT_429', error, ...(restMs && { retryAfterMs: restMs }) }, 429)
  }
  return refuse(context, ...(refusals[code] ?? ([503, '', "The endpoint didn't answer."] as const)))
}
