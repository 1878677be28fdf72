import { PATIENCE } from '#rules/patience'
import { isRecord, recordOf } from '#rules/record'
import type { ChatRequest } from './chat-request'
import { failureOfStatus, ModelFailure } from './failures'
import { inTurns } from './in-turns'
import type { Leg } from './legs'
import { Thoughts } from './thoughts'

/** A part of an answer, as it comes. */
export interface Piece {
  content?: string
  reasoning_content?: string
  tool_calls?: unknown[]
  finish_reason?: string
  /** What the server has counted. Stays in the relay. */
  usage?: { prompt: number; completion: number }
}

const patience = PATIENCE.relay

/** What is asked, and of whom. */
export interface Order {
  leg: Leg
  model: string
  request: ChatRequest
  signal: AbortSignal
}

export async function askWhole({ leg, model, request, signal }: Order): Promise<Piece> {
  const watch = watchOver(signal)
  try {
    watch.expectWithin(patience.answer)
    const response = await post(leg, bodyFor(model, request, false), watch.signal)
    return new Thoughts().take({ finish_reason: 'stop', ...pieceOf(await response.json(), 'message') })
  } catch (error) {
    throw asFailure(error, signal)
  } finally {
    watch.end()
  }
}

/** Ends only with a complete answer. One that breaks off throws, so that half a reply never passes as a whole one. */
export async function* askStreamed({ leg, model, request, signal }: Order): AsyncGenerator<Piece> {
  const watch = watchOver(signal)
  try {
    watch.expectWithin(patience.answer)
    const response = await post(leg, bodyFor(model, request, true), watch.signal)
    if (response.headers.get('Content-Type')?.includes('application/json')) {
      yield new Thoughts().take({ finish_reason: 'stop', ...pieceOf(await response.json(), 'message') })
      return
    }
    const thoughts = new Thoughts()
    let isComplete = false
    let hasBegun = false
    for await (const line of linesOf(response)) {
      const data = /^data:(.*)/s.exec(line)?.[1]?.trim()
      if (!data) continue
      hasBegun = true
      if (data === '[DONE]') {
        isComplete = true
        break
      }
      const said = pieceOf(parse(data), 'delta')
      if (Object.keys(said).length === 0) continue
      if (said.finish_reason) isComplete = true
      watch.expectWithin(patience.betweenPieces)
      const piece = thoughts.take(said)
      if (Object.keys(piece).length > 0) yield piece
    }
    if (!isComplete) throw new ModelFailure('PROVIDER_DOWN', !hasBegun && isPage(response), { finding: 'stranger' })
    const rest = thoughts.end()
    if (rest.content || rest.reasoning_content) yield rest
  } catch (error) {
    throw asFailure(error, signal)
  } finally {
    watch.end()
  }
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
    const response = await fetch(`${leg.url}/models`, { headers: keyHeader(leg), signal: watch.signal })
    if (!response.ok) throw failureOf(response)
    const body: unknown = await response.json()
    const models = isRecord(body) && Array.isArray(body.data) ? body.data.filter(isRecord) : []
    const offered = models.flatMap((model) =>
      typeof model.id === 'string' ? [{ id: model.id, context: contextOf(model) }] : [],
    )
    return models.some(isOllamas) ? await withLoaded(offered, leg, watch.signal) : offered
  } catch (error) {
    throw asFailure(error, signal)
  } finally {
    watch.end()
  }
}

const isOllamas = (model: Record<string, unknown>) => model.owned_by === 'library'

/**
 * Ollama loads far less than a model could take, and drops the beginning of what is more without a word. How much it
 * has loaded stands in a list of its own.
 */
async function withLoaded(offered: Offered[], { url }: Leg, signal: AbortSignal): Promise<Offered[]> {
  const answer = await fetch(url.replace(/\/v1\/?$/, '/api/ps'), { signal }).catch(() => null)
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

/** Servers that know no such settings, or less room for an answer, refuse the whole request: it is made again without. */
async function post(leg: Leg, body: Record<string, unknown>, signal: AbortSignal): Promise<Response> {
  const response = await fetch(`${leg.url}/chat/completions`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...keyHeader(leg) },
    body: JSON.stringify(body),
    signal,
  })
  if (response.ok) return response
  await response.body?.cancel()
  const { reasoning_effort: effort, max_tokens: most, temperature, ...rest } = body
  if (response.status === 400 && (effort || most || temperature !== undefined)) return post(leg, rest, signal)
  throw failureOf(response)
}

function failureOf(response: Response): ModelFailure {
  // Web servers say so of a page that they don't have, or that takes no questions.
  const isElsewhere = isPage(response) && [404, 405].includes(response.status)
  if (isElsewhere) return new ModelFailure('PROVIDER_DOWN', true, { finding: 'stranger' })
  return failureOfStatus(response.status, response.headers.get('Retry-After'))
}

function isPage(response: Response): boolean {
  return response.headers.get('Content-Type')?.includes('text/html') ?? false
}

const efforts: Readonly<Record<string, string>> = { off: 'none', low: 'low', high: 'high', max: 'high' }

function bodyFor(model: string, request: ChatRequest, stream: boolean): Record<string, unknown> {
  const effort = efforts[request.effort]
  return {
    model,
    messages: inTurns(request.messages),
    stream,
    ...(request.maxTokens && { max_tokens: request.maxTokens }),
    ...(effort && { reasoning_effort: effort }),
    ...(request.temperature !== null && { temperature: request.temperature }),
    ...(request.tools.length > 0 && { tools: request.tools, tool_choice: request.toolChoice ?? 'auto' }),
  }
}

function keyHeader({ key }: Leg): Record<string, string> {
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
  return typeof prompt === 'number' && typeof completion === 'number' ? { usage: { prompt, completion } } : {}
}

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

async function* linesOf(response: Response): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const bytes of response.body ?? []) {
    const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n')
    rest = lines.pop()!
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
