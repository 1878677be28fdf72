/*
 * Finds out whether the model that would answer can look at pictures, and how much context it has
 * if it runs on the user's own server. The route first asks `models` who would answer, then takes
 * a remembered result or calls `seesPictures`. That function tries the common model list first and
 * other addresses only for a local server, and `inWords` reads whatever comes back.
 */
import { isRecord, recordOf } from '#rules/record'
import type { Sight } from '#rules/wire/model-routes'
import { askOwnServer } from '../../outside/own-servers'
import type { Capability } from '../ground'
import { taskFor } from './chat-request'
import { type Leg, LOCAL } from './model-addresses'
import { keyHeader, offeredModels, watchOver } from './model-server'

const patienceMs = 3000
const knownMs = 5 * 60_000

/** Whether the model that would answer can look at pictures, as far as its server tells. */
export const sight: Capability = (relay, { models }) => {
  /** By server and model: a chat with pictures asks before each answer. A server may get its eyes later. */
  const known = new Map<string, { sees: boolean; until: number }>()
  relay.get('/sight', async (context) => {
    const { signal } = context.req.raw
    const model = context.req.query('model') ?? ''
    const asked = { ...taskFor('', '-'), model, chat: 'any' }
    const answering = await models.whoAnswers(asked, signal).catch(() => null)
    const key = answering ? `${answering.leg.url} ${answering.model}` : ''
    const before = known.get(key)
    // An answer counts for five minutes, and a remembered `false` is as good as `true`, so the
    // entry is tested and not its value.
    const isFresh = before !== undefined && before.until > Date.now()
    const sees = isFresh ? before.sees : answering && (await seesPictures(answering.leg, answering.model, signal))
    // Null is never kept, so a server that was silent is asked again next time. A fresh entry is
    // not written again, or steady asking would prolong it forever.
    if (sees !== null && !isFresh) known.set(key, { sees, until: Date.now() + knownMs })
    const room = answering?.leg.id === LOCAL ? await roomOf(answering.leg, answering.model, signal) : undefined
    return context.json({ ok: true, model: answering?.model ?? '', sees, context: room } satisfies Sight)
  })
}

/** What Ollama loads of a model unless it is told otherwise. */
const usualRoom = 4096

async function roomOf(leg: Leg, model: string, signal: AbortSignal): Promise<number | undefined> {
  const offered = await offeredModels(leg, signal).catch(() => [])
  // A model that is asleep gets the usual 4096, whatever its entry says. If it is not listed, the
  // room stays undefined.
  const found = offered.find(({ id }) => id === model)
  return found?.isAsleep ? usualRoom : found?.context
}

/** Each kind of server has its own word for it. Null where none is heard. */
export async function seesPictures(leg: Leg, model: string, signal: AbortSignal): Promise<boolean | null> {
  const watch = watchOver(signal)
  watch.expectWithin(patienceMs)
  const headers = { 'Content-Type': 'application/json', ...keyHeader(leg) }
  // Any failure, be it no connection, a bad status or broken JSON, ends as a record without
  // entries, so one address that does not exist cannot spoil the others.
  const ask = async (address: string, body?: object): Promise<Record<string, unknown>> => {
    const order = body ? { method: 'POST', body: JSON.stringify(body) } : {}
    const answer = await askOwnServer(address, { headers, signal: watch.signal, ...order }).catch(() => null)
    return recordOf(answer?.ok ? await answer.json().catch(() => null) : null)
  }
  const told = async (found: Promise<Record<string, unknown>>) => inWords(await found)
  const entryIn = async (address: string) => {
    const { data } = await ask(address)
    return recordOf(Array.isArray(data) && data.filter(isRecord).find(({ id }) => id === model))
  }
  const root = leg.url.replace(/\/v1$/, '')
  try {
    const listed = await told(entryIn(`${leg.url}/models`))
    if (listed !== null || leg.id !== LOCAL) return listed
    const more = await Promise.all([
      told(ask(`${root}/api/show`, { model })),
      told(ask(`${root}/props`)),
      told(entryIn(`${root}/api/v0/models`)),
    ])
    // Compared with null because `false` is an answer too. If several tell something, the order of
    // the list above decides, not who was fastest.
    return more.find((one) => one !== null) ?? null
  } finally {
    watch.end()
  }
}

function inWords({ type, capabilities, modalities, architecture, input_modalities: own }: Record<string, unknown>) {
  // Only these two types settle the question, and any other value falls through to the next
  // fields.
  if (type === 'vlm' || type === 'llm') return type === 'vlm'
  if (Array.isArray(capabilities)) return capabilities.includes('vision')
  const inputs = recordOf(architecture).input_modalities ?? own ?? modalities
  if (Array.isArray(inputs)) return inputs.includes('image')
  // Here the two fields may be objects with a `vision` flag, and `modalities` wins if both have
  // one.
  const { vision } = { ...recordOf(capabilities), ...recordOf(modalities) }
  return typeof vision === 'boolean' ? vision : null
}
