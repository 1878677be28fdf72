/*
 * Keeps each user's models as one JSON record among the secrets, and serves the routes that save,
 * check, delete, list and use them. Each route begins with `asked`, which reads the body, has the
 * vault name the record and loads it. Saving and deleting then write through `change`, while
 * verifying and chatting share `ask`, so that a check meets the same failures as a real question.
 * `codeOf` turns those failures into the codes that the page gets.
 */
import type { Context, Hono } from 'hono'
import { membersOf, shape } from '#core/readers'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { MODEL_SERVICES } from '#rules/wire/model-services'
import type { OwnModelAnswer, VaultAnswers } from '#rules/wire/vault-routes'
import type { Ground } from '../relay/ground'
import { readChatRequest } from '../relay/models/chat-request'
import type { ModelFailure } from '../relay/models/failures'
import { connectModels } from '../relay/models/try-models'
import { readJson } from '../relay/read-json'
import { stored } from '../stored'
import type { Vault } from './as-whom/vault'

/**
 * Counted before the key is trimmed, so blanks around it count too.
 */
const longestKey = 10_000
const mostModels = 100

/**
 * `service` is the name of a row in `MODEL_SERVICES`, not an address: that is looked up at each
 * call.
 */
interface KeptModel {
  displayName: string
  modelId: string
  service: string
  key: string
}
type KeptModels = Record<string, KeptModel>
const readModels = membersOf(shape<KeptModel>(() => ({ displayName: '', modelId: '', service: '', key: '' })))

/** Models that the user has at a service, with a key of their own. The page names one of them; key and address stay here. */
export function ownModels(
  liveView: Hono,
  { secrets, usage, store, vault }: Pick<Ground, 'secrets' | 'usage' | 'store'> & { vault: Vault },
): void {
  const read = (name: string): KeptModels => stored(secrets.use(name), readModels) ?? {}

  /** Two pages may save at once, and each has read what was there before. */
  const change = store.transaction((name: string, work: (models: KeptModels) => KeptModels) => {
    // `work` gets what is read inside the transaction, not what the route has read earlier. When
    // the last model goes, the whole record goes with it instead of staying as `{}`.
    const models = work(read(name))
    if (Object.keys(models).length > 0) secrets.put(name, JSON.stringify(models))
    else secrets.remove(name)
  })

  // Joins two records into one. Where both have the same ref, the one from `here` wins, as it is
  // spread last: `a` and `b` given to a record with its own `a` leave the old `a` and add `b`.
  const join = (here: string | null, given: string) =>
    JSON.stringify({ ...stored(given, readModels), ...stored(here, readModels) })

  async function asked(context: Context) {
    const body = recordOf(await readJson(context))
    const name = vault.nameFor('models', context, body, join)
    const ref = textOf(body.ref)
    const models = read(name)
    // Without `hasOwn`, a ref such as `constructor` would find what every object inherits and pass
    // for a model.
    return { body, name, ref, models, model: Object.hasOwn(models, ref) ? models[ref] : undefined }
  }

  // Null means that the body holds no readable request; otherwise there is a reply or a list of
  // failures. With one leg, the first failure is the one to report. The key is kept as it was
  // given and trimmed only here.
  async function ask({ key, modelId, service }: KeptModel, body: unknown, signal: AbortSignal) {
    const request = readChatRequest(body)
    if (!request) return null
    const leg = { id: 'vault87', url: addressOf(service), key: key.trim(), model: modelId }
    return connectModels([leg], { note: usage.note }).whole({ ...request, model: '' }, signal)
  }

  liveView.post('/vault/model/save', async (context) => {
    const { body, name, ref, models } = await asked(context)
    const { displayName, modelId, baseUrl, key } = body
    // The address has to equal a known base to the letter; even one more slash at the end is
    // refused.
    const service = MODEL_SERVICES.find(({ base }) => base === baseUrl)?.service
    if (!service) return refuse(context, 403, 'VAULT_BLOCKED_HOST', 'No key goes to this service.')
    // A ref has 1 to 100 characters and starts with a small letter or a digit, which rules out
    // `__proto__`. A key of blanks counts as none.
    const isWhole = /^[a-z0-9][\w-]{0,99}$/.test(ref) && textOf(modelId) && textOf(key).trim()
    if (!isWhole || textOf(key).length > longestKey || textOf(modelId).length > 200)
      return refuse(context, 400, 'VAULT_400', 'A model is saved with its name and its key.')
    // Only a new ref counts against the limit: with 100 models, one of them can still be replaced,
    // but a 101st is refused.
    if (!Object.hasOwn(models, ref) && Object.keys(models).length >= mostModels)
      return refuse(context, 429, 'TOO_MANY', 'There are too many models already.')
    const kept = { displayName: textOf(displayName), modelId: textOf(modelId), service, key: textOf(key) }
    change.immediate(name, (models) => ({ ...models, [ref]: kept }))
    return context.json({ ok: true })
  })

  liveView.post('/vault/model/verify', async (context) => {
    const { model } = await asked(context)
    // `ok` says that the check was carried out, `verified` how it ended. A missing model gets the
    // same code as a key that the service refuses.
    if (!model) return context.json({ ok: true, verified: false, code: 'VAULT_401' })
    const trial = { messages: [{ role: 'user', content: 'Reply with the word OK.' }] }
    const outcome = await ask(model, trial, context.req.raw.signal)
    if (outcome && 'reply' in outcome) return context.json({ ok: true, verified: true })
    return context.json({ ok: true, verified: false, code: codeOf(outcome!.failures[0]!.failure) })
  })

  liveView.post('/vault/model/delete', async (context) => {
    const { name, ref, model } = await asked(context)
    // Takes out the one ref and keeps the others; an unknown ref leaves them as they were.
    change.immediate(name, ({ [ref]: _, ...others }) => others)
    return context.json({ ok: true, deleted: model !== undefined } satisfies VaultAnswers['/vault/model/delete'])
  })

  liveView.post('/vault/model/list', async (context) => {
    const { models } = await asked(context)
    // The key is split off here, so the page gets only the ref, both names and the service.
    const told = Object.entries(models).map(([ref, { key: _, ...model }]) => ({ ref, ...model }))
    return context.json({ ok: true, models: told } satisfies VaultAnswers['/vault/model/list'])
  })

  liveView.post('/vault/chat', async (context) => {
    const { body, model } = await asked(context)
    if (!model) return refuse(context, 401, 'VAULT_401', 'No key is saved for this model.')
    const outcome = await ask(model, body, context.req.raw.signal)
    if (!outcome) return refuse(context, 400, 'VAULT_400', 'The request has no list of messages.')
    if ('reply' in outcome) {
      const { content = '', usage } = outcome.reply
      return context.json({ ok: true, text: content, ...(usage && { usage: usageOf(usage) }) } satisfies OwnModelAnswer)
    }
    const { failure } = outcome.failures[0]!
    const [code, error] = [codeOf(failure), "The service didn't answer."]
    // A rest of 0 becomes undefined, and JSON then leaves the field out.
    const retryAfterMs = failure.restMs || undefined
    // Codes without a status of their own, such as `VAULT_5XX` or `VAULT_NETWORK`, go out as 502.
    return context.json({ ok: false, code, error, retryAfterMs }, statuses[code] ?? 502)
  })
}

/**
 * Counts on each kept service name still being in `MODEL_SERVICES`: a renamed row would leave its
 * saved models without an address.
 */
const addressOf = (service: string) => MODEL_SERVICES.find((row) => row.service === service)!.base

const usageOf = ({ prompt, completion }: { prompt: number; completion: number }) => ({
  prompt_tokens: prompt,
  completion_tokens: completion,
  total_tokens: prompt + completion,
})

const statuses: Readonly<Record<string, 400 | 401 | 402 | 403 | 404 | 429>> = {
  VAULT_400: 400,
  VAULT_401: 401,
  VAULT_402: 402,
  VAULT_403: 403,
  VAULT_404: 404,
  VAULT_429: 429,
}

const codes: Readonly<Partial<Record<ModelFailure['code'], string>>> = {
  BAD_REQUEST: 'VAULT_400',
  PAYMENT_REQUIRED: 'VAULT_402',
  MODEL_NOT_ALLOWED: 'VAULT_404',
  RATE_LIMITED: 'VAULT_429',
}

/**
 * The order matters: a refused key is settled first, then an answer from a stranger, then the
 * table, and the bare status last. So 403 with `PROVIDER_AUTH` gives `VAULT_403`, while a code
 * outside the table gives `VAULT_5XX` from 500 on and `VAULT_NETWORK` below.
 */
function codeOf({ code, status, finding }: ModelFailure): string {
  if (code === 'PROVIDER_AUTH') return status === 403 ? 'VAULT_403' : 'VAULT_401'
  if (finding === 'stranger') return 'VAULT_BAD_RESPONSE'
  return codes[code] ?? (status >= 500 ? 'VAULT_5XX' : 'VAULT_NETWORK')
}

function refuse(context: Context, status: 400 | 401 | 403 | 429, code: string, error: string): Response {
  return context.json({ ok: false, code, error }, status)
}
