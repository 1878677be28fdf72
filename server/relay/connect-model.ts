/*
 * Connects a language model from the page, keeps it as a secret and puts it to use without a
 * restart. A model set in the environment blocks both changing routes. A POST goes through
 * firstThatAnswers and trial, which asks the model a real question, and explained turns a failure
 * into a refusal whose code also decides whether a second address is tried. What passes is written
 * to the secrets and then handed to models.connect; a DELETE undoes both and brings back the usual
 * leg.
 */
import type { Context } from 'hono'
import { shape } from '#core/readers'
import { recordOf } from '#rules/record'
import type { ConnectedModel, ModelRefused, ModelsOffered } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import { isKey, typedKey } from '#rules/wire/typed'
import { isAtHome } from '../entry'
import type { Secrets } from '../secrets'
import { stored } from '../stored'
import { readJson } from './body'
import { taskFor } from './chat-request'
import { type ModelFailure, whatHappened } from './failures'
import { type Leg, LOCAL, plainAddress } from './legs'
import { listModels } from './model-server'
import type { Capability } from './routes'
import { connectModels } from './walk'

const secret = 'model'

/** The model that was connected on the page, with its key. */
export function keptModel(secrets: Secrets): Leg | null {
  const kept = stored(
    secrets.use(secret),
    shape(() => ({ url: '', key: '', model: '' })),
  )
  // The id isn't part of what is stored, so it is added here. Without an address there is no leg
  // at all.
  return kept?.url ? { id: LOCAL, ...kept } : null
}

/** Whoever has started Vexora without a model connects one here, and it answers from the next message on. */
export const connectModel: Capability = (relay, { models, secrets, settings }) => {
  const usual = settings.legs.find(({ id }) => id === LOCAL)!

  // Looked up on each call, because models.connect changes which leg this is while the routes stay
  // the same.
  const connected = () => models.legs.find(({ id }) => id === LOCAL)!

  const present = (context: Context): ConnectedModel => {
    const { url, key, model } = connected()
    const from = usual.isSet ? 'environment' : secrets.has(secret) ? 'page' : 'nowhere'
    const mayChange = !usual.isSet && isAtHome(context, settings)
    return { ok: true, from, url, name: model, hasKey: key !== '', mayChange }
  }
  const refusedHere = (context: Context): ModelRefused | null => {
    if (usual.isSet)
      return refuse('SET_ELSEWHERE', 'The model is set as MODEL_URL where Vexora is started. Change it there.')
    if (isAtHome(context, settings)) return null
    return refuse(
      'SET_ELSEWHERE',
      'A model is connected on the computer that Vexora runs on, or with MODEL_URL where it is started.',
    )
  }

  relay.get('/model', async (context) => {
    const model = present(context)
    // The servers are asked for their models only when nothing was set or connected, so the usual
    // GET waits for no other server.
    const isThere = model.from !== 'nowhere' || (await findsOne(models.legs, context.req.raw.signal))
    return context.json({ ...model, isThere })
  })

  relay.get('/model/offered', async (context) => {
    // A server that can't be reached gives an empty list and still an answer with ok true.
    const offered = await listModels(connected(), context.req.raw.signal).catch((): string[] => [])
    return context.json({ ok: true, models: offered } satisfies ModelsOffered)
  })

  relay.post('/model', async (context) => {
    const { url, key, name } = recordOf(await readJson(context))
    const refused = refusedHere(context)
    if (refused) return context.json(refused, 403)
    // A body without url changes the model alone: {name: "b"} keeps the connected address and key,
    // and a key sent along is ignored. With a url the key comes from the body too, so the old key
    // isn't sent to a new address.
    const server = url === undefined ? connected() : { url: text(url), key: typedKey(text(key)) }
    const wanted = { key: server.key, model: text(name) }
    const found = await firstThatAnswers(server.url, wanted, context.req.raw.signal)
    if ('error' in found) return context.json(found, 422)
    const { id: _, ...kept } = found
    // Stored first: if that throws, the running model stays the one that was connected before.
    secrets.put(secret, JSON.stringify(kept))
    models.connect(found)
    return context.json(present(context))
  })

  relay.delete('/model', (context) => {
    const refused = refusedHere(context)
    if (refused) return context.json(refused, 403)
    secrets.remove(secret)
    models.connect(usual)
    return context.json(present(context))
  })
}

/** A local server is found by itself, and another service may answer in place of it. */
async function findsOne(legs: readonly Leg[], signal: AbortSignal): Promise<boolean> {
  if (legs.some(({ id }) => id !== LOCAL)) return true
  // Past the check above all legs are the local one, so the first stands for them.
  const offered = await listModels(legs[0]!, signal).catch((): string[] => [])
  return offered.length > 0
}

function text(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

function refuse(code: ModelRefused['code'], error: string): ModelRefused {
  return { ok: false, code, error }
}

/** People copy the address of a server as well as that of its interface, which most have at `/v1`. */
async function firstThatAnswers(
  typed: string,
  rest: Pick<Leg, 'key' | 'model'>,
  signal: AbortSignal,
): Promise<Leg | ModelRefused> {
  if (!isKey(rest.key))
    return refuse('KEY', 'There is a letter in the key that no key has. Copy it once more from where you got it.')
  const url = plainAddress(typed)
  if (!url) return refuse('ADDRESS', 'The address has to look like https://models.example/v1, without a key in it.')
  const leg = { id: LOCAL, url, ...rest }
  const isWhole = new URL(url).pathname !== '/'
  const first = await trial(isWhole ? leg : { ...leg, url: `${url}/v1` }, signal)
  // Only ADDRESS leads to the second trial. With a key refused at `/v1` the server is found, and
  // asking at the bare address would replace a useful message with a worse one.
  if (isWhole || !('error' in first) || first.code !== 'ADDRESS') return first
  return trial(leg, signal)
}

const question = taskFor('Answer with one word.', 'Are you there?', { max_tokens: 16 })

/** The model itself has to answer: many servers list their models to everybody, whatever the key. */
async function trial(leg: Leg, caller: AbortSignal): Promise<Leg | ModelRefused> {
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), PATIENCE.relay.trial)
  // Started beside the question, so the list may be there by the time it is needed. It hangs on
  // the caller's signal and not on the limit, because it is read after the limit has struck. Its
  // own catch keeps a failure from going unhandled when the model answers and nobody awaits the
  // list.
  const offered = listModels(leg, caller).catch((): string[] => [])
  try {
    // With this single leg no other service can answer in its place, and a failed outcome has its
    // failure at index 0.
    const outcome = await connectModels([leg]).whole(question, AbortSignal.any([caller, limit.signal]))
    return 'reply' in outcome ? leg : explained(leg, outcome.failures[0]!.failure, await offered)
  } catch (error) {
    // Past this line the time limit alone has ended the question. A caller who left, or any other
    // error, is passed on.
    if (!limit.signal.aborted || caller.aborted) throw error
    // It may be loading, which can take minutes. Where the server offers the model, it is the right one.
    const models = await offered
    // A named model has to be in the list; without a name it is enough that the list isn't empty.
    if (leg.model ? models.includes(leg.model) : models.length > 0) return leg
    return refuse('NO_ANSWER', `The server at ${leg.url} is there, but its model gave no answer in time.`)
  } finally {
    clearTimeout(timer)
  }
}

function explained({ url, key, model }: Leg, failure: ModelFailure, models: string[]): ModelRefused {
  const { code, finding, needsSetUp } = failure
  // Asked before the code is looked at, so a finding outweighs whatever the code says.
  if (finding) return refuse('ADDRESS', `What answers at ${url} is no server for language models.`)
  if (code === 'PROVIDER_AUTH' && !key) return refuse('KEY', `The model server at ${url} wants a key.`)
  if (code === 'MODEL_NOT_ALLOWED') {
    // The list is also empty when it could not be read. The ADDRESS code then sends a bare address
    // on to its second trial, which NAME would not.
    if (models.length === 0) return refuse('ADDRESS', `The server at ${url} offers no model at this address.`)
    return { ...refuse('NAME', `The server at ${url} has no model called "${model}".`), models }
  }
  // A refused key that was given ends here as KEY, with the text from whatHappened. PROVIDER_DOWN
  // counts against the address only together with needsSetUp; everything else is NO_ANSWER, which
  // ends the search.
  const field = code === 'PROVIDER_AUTH' ? 'KEY' : code === 'PROVIDER_DOWN' && needsSetUp ? 'ADDRESS' : 'NO_ANSWER'
  return refuse(field, whatHappened(url, failure))
}
