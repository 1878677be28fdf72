import { isRecord } from '#rules/record'
import type { ChatRequest } from './chat-request'
import { failureOfStatus, ModelFailure } from './failures'
import { inTurns } from './in-turns'
import type { Leg } from './legs'

/** A part of an answer, as it comes. */
export interface Piece {
  content?: string
  reasoning_content?: string
  tool_calls?: unknown[]
  finish_reason?: string
}

/** How long a silent leg is waited for before the next one is asked, which the page would do after 45 seconds. */
const patience = { firstPiece: 40_000, whole: 120_000 }
/** With nobody left to ask: a model on this machine may have to be loaded, and then to read for minutes. */
const patienceWithLast: typeof patience = { firstPiece: 300_000, whole: 300_000 }
const betweenPieces = 120_000
const listing = 5_000

/** What is asked, and of whom. */
export interface Order {
  leg: Leg
  model: string
  request: ChatRequest
  signal: AbortSignal
  /** No other leg is left. */
  isLast: boolean
}

export async function askWhole({ leg, model, request, signal, isLast }: Order): Promise<Piece> {
  const watch = watchOver(signal)
  try {
    watch.expectWithin((isLast ? patienceWithLast : patience).whole)
    const response = await post(leg, bodyFor(model, request, false), watch.signal)
    return pieceOf(await response.json(), 'message')
  } catch (error) {
    throw asFailure(error, signal)
  } finally {
    watch.end()
  }
}

/** Ends only with a complete answer. One that breaks off throws, so that half a reply never passes as a whole one. */
export async function* askStreamed({ leg, model, request, signal, isLast }: Order): AsyncGenerator<Piece> {
  const watch = watchOver(signal)
  try {
    watch.expectWithin((isLast ? patienceWithLast : patience).firstPiece)
    const response = await post(leg, bodyFor(model, request, true), watch.signal)
    if (response.headers.get('Content-Type')?.includes('application/json')) {
      yield pieceOf(await response.json(), 'message')
      return
    }
    let isComplete = false
    for await (const line of linesOf(response)) {
      const data = /^data:(.*)/s.exec(line)?.[1]?.trim()
      if (!data) continue
      if (data === '[DONE]') {
        isComplete = true
        break
      }
      const piece = pieceOf(parse(data), 'delta')
      if (Object.keys(piece).length === 0) continue
      if (piece.finish_reason) isComplete = true
      watch.expectWithin(betweenPieces)
      yield piece
    }
    if (!isComplete) throw new ModelFailure('PROVIDER_DOWN')
  } catch (error) {
    throw asFailure(error, signal)
  } finally {
    watch.end()
  }
}

/** The names of the models that the server offers, the one it likes best first. */
export async function listModels(leg: Leg, signal: AbortSignal): Promise<string[]> {
  try {
    const response = await fetch(`${leg.url}/models`, {
      headers: keyHeader(leg),
      signal: AbortSignal.any([signal, AbortSignal.timeout(listing)]),
    })
    if (!response.ok) throw failureOfStatus(response.status)
    const body: unknown = await response.json()
    const models = isRecord(body) && Array.isArray(body.data) ? body.data : []
    return models.flatMap((model: unknown) => (isRecord(model) && typeof model.id === 'string' ? [model.id] : []))
  } catch (error) {
    throw asFailure(error, signal)
  }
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
  const { reasoning_effort: effort, max_tokens: most, ...rest } = body
  if (response.status === 400 && (effort || most)) return post(leg, rest, signal)
  throw failureOfStatus(response.status)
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
    ...(request.tools.length > 0 && { tools: request.tools, tool_choice: request.toolChoice ?? 'auto' }),
  }
}

function keyHeader({ key }: Leg): Record<string, string> {
  return key ? { Authorization: `Bearer ${key}` } : {}
}

function pieceOf(reply: unknown, part: 'delta' | 'message'): Piece {
  if (isRecord(reply) && reply.error) throw new ModelFailure('PROVIDER_DOWN')
  const choice: unknown = isRecord(reply) && Array.isArray(reply.choices) ? reply.choices[0] : undefined
  if (!isRecord(choice)) return {}
  const said = isRecord(choice[part]) ? choice[part] : {}
  const thoughts = said.reasoning_content ?? said.reasoning
  return {
    ...(isFilled(said.content) && { content: said.content }),
    ...(isFilled(thoughts) && { reasoning_content: thoughts }),
    ...(Array.isArray(said.tool_calls) && said.tool_calls.length > 0 && { tool_calls: said.tool_calls }),
    ...(isFilled(choice.finish_reason) && { finish_reason: choice.finish_reason }),
  }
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

function watchOver(caller: AbortSignal): Watch {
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

/** A stop by the caller stays one; everything else is the leg's failure. */
function asFailure(error: unknown, caller: AbortSignal): unknown {
  if (caller.aborted) return caller.reason
  if (error instanceof ModelFailure) return error
  const cause = error instanceof Error ? error.cause : undefined
  const code = isRecord(cause) && typeof cause.code === 'string' ? cause.code : ''
  return new ModelFailure('PROVIDER_DOWN', nobodyThere.includes(code))
}
