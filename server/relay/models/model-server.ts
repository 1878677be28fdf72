import { isRecord, recordOf } from '#rules/record'
import { PATIENCE } from '#rules/wire/patience'
import { askOwnServer } from '../../outside/own-servers'
import type { ChatRequest } from './chat-request'
import { failureOf, ModelFailure } from './failures'
import type { Leg } from './model-addresses'
import type { Piece } from './piece'
import { messagesBody, messagesPieces } from './provider-models'
import { inTurns } from './roles-in-turn'
import { Thoughts } from './thoughts'
import { inWords, noteNoTools, takesTools } from './tools-in-words'

const patience = PATIENCE.relay

/** What is asked, and of whom. */
export interface Order {
  leg: Leg
  model: string
  request: ChatRequest
  signal: AbortSignal
}

export async function askWhole(order: Order): Promise<Piece> {
  const { signal } = order
  if (order.leg.speaksMessages) return wholeOf(askStreamed(order))
  const watch = watchOver(signal)
  try {
    watch.expectWithin(patience.answer)
    const { response, hasTools } = await post(order, false, watch.signal)
    const reply = new Thoughts().take({ finish_reason: 'stop', ...pieceOf(await response.json(), 'message') })
    return hasTools && isMute(reply) ? await askWhole(withoutTools(order)) : reply
  } catch (error) {
    throw asFailure(error, signal)
  } finally {
    watch.end()
  }
}

/** Ends only with a complete answer. One that breaks off throws, so that half a reply never passes as a whole one. */
export async function* askStreamed(order: Order): AsyncGenerator<Piece> {
  const { signal } = order
  const watch = watchOver(signal)
  try {
    watch.expectWithin(patience.answer)
    if (order.leg.speaksMessages) return yield* askInMessages(order, watch)
    const { response, hasTools } = await post(order, true, watch.signal)
    if (response.headers.get('Content-Type')?.includes('application/json')) {
      const reply = new Thoughts().take({ finish_reason: 'stop', ...pieceOf(await response.json(), 'message') })
      if (hasTools && isMute(reply)) yield* askStreamed(withoutTools(order))
      else yield reply
      return
    }
    const thoughts = new Thoughts()
    let isComplete = false
    let hasBegun = false
    let isSilent = hasTools
    for await (const line of linesOf(response)) {
      const data = /^data:(.*)/s.exec(line)?.[1]?.trim()
      if (!data) continue
      hasBegun = true
      if (data === '[DONE]') {
        isComplete = true
        break
      }
      const part = pieceOf(parse(data), 'delta')
      if (Object.keys(part).length === 0) continue
      if (part.finish_reason) isComplete = true
      watch.expectWithin(patience.betweenPieces)
      const piece = thoughts.take(part)
      isSilent &&= isMute(piece)
      // Its end is no end yet when nothing was said.
      if (isSilent) delete piece.finish_reason
      if (Object.keys(piece).length > 0) yield piece
    }
    if (!isComplete) throw new ModelFailure('PROVIDER_DOWN', !hasBegun && isPage(response), { finding: 'stranger' })
    const rest = thoughts.end()
    if (rest.content || rest.reasoning_content) yield rest
    if (isSilent && isMute(rest)) yield* askStreamed(withoutTools(order))
  } catch (error) {
    throw asFailure(error, signal)
  } finally {
    watch.end()
  }
}

async function* askInMessages({ leg, model, request }: Order, watch: Watch): AsyncGenerator<Piece> {
  const response = await askOwnServer(`${leg.url}/messages`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...withKeyAlone(leg.key) },
    body: messagesBody(model, request),
    signal: watch.signal,
  })
  if (!response.ok) throw await refusalOf(response)
  yield* messagesPieces(watched(linesOf(response), watch))
}

/** A model that thinks for long sends signs of it, which say nothing to anybody else. */
async function* watched(lines: AsyncIterable<string>, watch: Watch): AsyncGenerator<string> {
  for await (const line of lines) {
    watch.expectWithin(patience.betweenPieces)
    yield line
  }
}

async function wholeOf(pieces: AsyncIterable<Piece>): Promise<Piece> {
  let whole: Piece = { content: '' }
  for await (const piece of pieces) whole = { ...whole, ...piece, content: whole.content! + (piece.content ?? '') }
  return whole
}

export interface Offered {
  id: string
  /** How many tokens it takes at once, where the server tells. */
  context?: number
  /** It tells only once it has loaded the model. */
  isAsleep?: true
}

/** The names of the models that the server offers, the one it likes best first. */
export async function listModels(leg: Leg, signal: AbortSignal): Promise<string[]> {
  return (await offeredModels(leg, signal)).map(({ id }) => id)
}

export async function offeredModels(leg: Leg, signal: AbortSignal): Promise<Offered[]> {
  const watch = watchOver(signal)
  try {
    watch.expectWithin(patience.list)
    const response = await askOwnServer(`${leg.url}/models`, { headers: keyHeader(leg), signal: watch.signal })
    if (!response.ok) throw await refusalOf(response)
    const body: unknown = await response.json()
    const models = isRecord(body) && Array.isArray(body.data) ? body.data.filter(isRecord) : []
    const offered = models.flatMap((model) =>
      typeof model.id === 'string' && isName.test(model.id) ? [{ id: model.id, context: contextOf(model) }] : [],
    )
    return models.some(isOllamas) ? await withLoaded(offered, leg, watch.signal) : offered
  } catch (error) {
    throw asFailure(error, signal)
  } finally {
    watch.end()
  }
}

/** The app tells them in its own answers, and whoever runs the server could put a sentence there, with a link. */
const isName = /^[^`\n]{1,200}$/

const isOllamas = (model: Record<string, unknown>) => model.owned_by === 'library'

/**
 * Ollama loads far less than a model could take, and drops the beginning of what is more without a word. How much it
 * has loaded stands in a list of its own.
 */
async function withLoaded(offered: Offered[], { url }: Leg, signal: AbortSignal): Promise<Offered[]> {
  const answer = await askOwnServer(url.replace(/\/v1\/?$/, '/api/ps'), { signal }).catch(() => null)
  const body: unknown = answer?.ok ? await answer.json().catch(() => null) : null
  const loaded = isRecord(body) && Array.isArray(body.models) ? body.models.filter(isRecord) : []
  return offered.map((one) => {
    const found = loaded.find(({ name, model }) => one.id === name || one.id === model)
    return found ? { ...one, context: contextOf(found) ?? one.context } : { ...one, isAsleep: true }
  })
}

/** Each kind of server has its own word for it. What is loaded counts more than what the model could take. */
const contextWords = [
  'loaded_context_length',
  'n_ctx',
  'max_model_len',
  'context_window',
  'context_length',
  'max_context_length',
]

function contextOf(model: Record<string, unknown>): number | undefined {
  const told = { ...model, ...recordOf(model.meta) }
  return contextWords.map((word) => told[word]).find((tokens) => typeof tokens === 'number' && tokens > 0) as
    | number
    | undefined
}

/** Some models say nothing at all once they have been given tools. One that has used up its room was only cut off. */
function isMute({ content, tool_calls: calls, finish_reason: finish }: Piece): boolean {
  return !content?.trim() && !calls && finish !== 'length'
}

function withoutTools({ leg, model, request, signal }: Order): Order {
  noteNoTools(leg, model)
  return { leg, model, request: inWords(request), signal }
}

/** A server that can't read a request says so. Of tools, some only fail. */
const mayBeTheForm = (status: number, { tools }: ChatRequest) =>
  [400, 422].includes(status) || (tools.length > 0 && [500, 501].includes(status))

/**
 * Servers that know no tools, no such settings, or less room for an answer, refuse the whole request: it is made again
 * without. Whoever wants no tools is remembered.
 */
async function post(
  order: Order,
  stream: boolean,
  signal: AbortSignal,
): Promise<{ response: Response; hasTools: boolean }> {
  const { leg, model } = order
  const full = takesTools(leg, model) ? order.request : inWords(order.request)
  const bare = { ...full, maxTokens: 0, effort: '', temperature: null }
  const ways = new Map([full, inWords(full), bare, inWords(bare)].map((way) => [bodyFor(model, way, stream), way]))
  let refused: ModelFailure | undefined
  for (const [body, way] of ways) {
    const response = await askOwnServer(`${leg.url}/chat/completions`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...keyHeader(leg) },
      body,
      signal,
    })
    const hasTools = way.tools.length > 0 && way.toolsInWords !== null
    if (response.ok && !hasTools && full.tools.length > 0 && full.toolsInWords !== null) noteNoTools(leg, model)
    if (response.ok) return { response, hasTools }
    refused = await refusalOf(response)
    if (!mayBeTheForm(response.status, way)) break
  }
  throw refused
}

async function refusalOf(response: Response): Promise<ModelFailure> {
  // Web servers say so of a page that they don't have, or that takes no questions.
  const isElsewhere = isPage(response) && [404, 405].includes(response.status)
  const failure = await failureOf(response)
  return isElsewhere ? new ModelFailure('PROVIDER_DOWN', true, { finding: 'stranger' }) : failure
}

function isPage(response: Response): boolean {
  return response.headers.get('Content-Type')?.includes('text/html') ?? false
}

const efforts: Readonly<Record<string, string>> = { off: 'none', low: 'low', high: 'high', max: 'high' }

function bodyFor(model: string, request: ChatRequest, stream: boolean): string {
  const effort = efforts[request.effort]
  return JSON.stringify({
    model,
    messages: inTurns(request.messages),
    stream,
    ...(request.maxTokens && { max_tokens: request.maxTokens }),
    ...(effort && { reasoning_effort: effort }),
    ...(request.temperature !== null && { temperature: request.temperature }),
    ...(request.tools.length > 0 && { tools: request.tools, tool_choice: request.toolChoice ?? 'auto' }),
  })
}

/** As those want it who take messages made of blocks. */
export const withKeyAlone = (key: string): Record<string, string> => ({
  'x-api-key': key,
  'anthropic-version': '2023-06-01',
})

export function keyHeader({ id, key }: Pick<Leg, 'key'> & Partial<Leg>): Record<string, string> {
  if (id === 'anthropic') return withKeyAlone(key)
  return key ? { Authorization: `Bearer ${key}` } : {}
}

function pieceOf(reply: unknown, part: 'delta' | 'message'): Piece {
  if (isRecord(reply) && reply.error) throw new ModelFailure('PROVIDER_DOWN')
  const choice: unknown = isRecord(reply) && Array.isArray(reply.choices) ? reply.choices[0] : undefined
  const usage = usageOf(reply)
  if (!isRecord(choice)) return usage
  const said = isRecord(choice[part]) ? choice[part] : {}
  const thoughts = said.reasoning_content ?? said.reasoning
  return {
    ...(isFilled(said.content) && { content: said.content }),
    ...(isFilled(thoughts) && { reasoning_content: thoughts }),
    ...(Array.isArray(said.tool_calls) && said.tool_calls.length > 0 && { tool_calls: said.tool_calls }),
    ...(isFilled(choice.finish_reason) && { finish_reason: choice.finish_reason }),
    ...usage,
  }
}

function usageOf(reply: unknown): Pick<Piece, 'usage'> {
  const { prompt_tokens: prompt, completion_tokens: completion } = recordOf(recordOf(reply).usage)
  return isCount(prompt) && isCount(completion) ? { usage: { prompt, completion } } : {}
}

/** What a server claims is added to all that was spent, and no answer takes a thousand million tokens. */
const isCount = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) < 1e9

function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** In characters: what is longer would be looked through anew with each piece that comes. */
const longestLine = 20_000_000

async function* linesOf(response: Response): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const bytes of response.body ?? []) {
    const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n')
    rest = lines.pop()!
    if (rest.length > longestLine) throw new ModelFailure('PROVIDER_DOWN')
    yield* lines
  }
  yield rest + decoder.decode()
}

interface Watch {
  signal: AbortSignal
  /** Gives up unless something comes within this time. */
  expectWithin(milliseconds: number): void
  /** Also ends a request that is still running. */
  end(): void
}

export function watchOver(caller: AbortSignal): Watch {
  const own = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => own.abort()
  return {
    signal: AbortSignal.any([caller, own.signal]),
    expectWithin(milliseconds) {
      clearTimeout(timer)
      timer = setTimeout(stop, milliseconds)
    },
    end() {
      clearTimeout(timer)
      stop()
    },
  }
}

const nobodyThere = ['ECONNREFUSED', 'ENOTFOUND', 'EHOSTUNREACH', 'ENETUNREACH', 'EAI_AGAIN']
/** One side speaks http and the other https, or the certificate is not to be trusted. */
const noHandshake = /^(ERR_SSL|ERR_TLS|EPROTO|HPE_|CERT_|DEPTH_ZERO|SELF_SIGNED|UNABLE_TO)/

/** A stop by the caller stays one; everything else is the leg's failure. */
function asFailure(error: unknown, caller: AbortSignal): unknown {
  if (caller.aborted) return caller.reason
  if (error instanceof ModelFailure) return error
  const cause = error instanceof Error ? error.cause : undefined
  const code = isRecord(cause) && typeof cause.code === 'string' ? cause.code : ''
  if (error instanceof SyntaxError) return new ModelFailure('PROVIDER_DOWN', true, { finding: 'stranger' })
  if (noHandshake.test(code)) return new ModelFailure('PROVIDER_DOWN', true, { finding: 'no handshake' })
  return new ModelFailure('PROVIDER_DOWN', nobodyThere.includes(code))
}
