/*
 * Translates between the Messages format and the chat form in both directions. A request body goes
 * through chatFromMessages, which may split one message into several; the answer goes back either
 * whole through messageFrom or piece by piece as events through messageEvents. Both ways back
 * share the stop reasons, the message head and the token estimate, so they have to be changed
 * together. Fields of the wrong type are mostly left out or read as empty, because listOf and
 * textIn sort them out first.
 */
import { randomUUID } from 'node:crypto'
import { isRecord, recordOf } from '#rules/record'
import type { ChatRequest, Message } from './chat-request'
import type { Piece } from './piece'

/**
 * Many programs speak the Messages interface, whose texts, pictures and tool calls are blocks of one message. Here
 * they become a chat as every model's server takes it, and its answer becomes blocks again.
 */
export function chatFromMessages(body: Record<string, unknown>): Record<string, unknown> {
  const system = textIn(body.system)
  const said = listOf(body.messages).flatMap(chatMessages)
  // The body is spread first so that the translated fields replace its own, while everything else,
  // such as max_tokens, passes through under its old name.
  return {
    ...body,
    messages: system ? [{ role: 'system', content: system }, ...said] : said,
    tools: listOf(body.tools).map(({ name, description, input_schema: parameters }) => ({
      type: 'function',
      function: { name, description, parameters },
    })),
    tool_choice: toolChoice(recordOf(body.tool_choice)),
  }
}

/**
 * One message can become several: a user message with two tool_result blocks and a text gives two
 * tool messages, then the user's own. With nothing but results the own message is left out, and an
 * empty list of blocks gives no message at all.
 */
function chatMessages({ role, content }: Record<string, unknown>): Message[] {
  if (typeof role !== 'string') return []
  if (typeof content === 'string') return [{ role, content }]
  const blocks = listOf(content)
  const results = blocks.filter(({ type }) => type === 'tool_result')
  const calls = blocks.filter(({ type }) => type === 'tool_use')
  const parts = blocks.flatMap(partOf)
  const hasPictures = parts.some(({ type }) => type === 'image_url')
  const own = {
    role,
    content: hasPictures ? parts : textIn(blocks),
    ...(calls.length > 0 && {
      tool_calls: calls.map(({ id, name, input }) => ({
        id,
        type: 'function',
        function: { name, arguments: JSON.stringify(input ?? {}) },
      })),
    }),
  }
  return [
    // Each call has to be answered before anything else is said.
    ...results.map((result) => ({ role: 'tool', tool_call_id: result.tool_use_id, content: textIn(result.content) })),
    ...(parts.length > 0 || calls.length > 0 ? [own] : []),
  ]
}

/**
 * Gives a list so that flatMap drops blocks of other kinds. A picture's url wins over its data;
 * image/png with data AAAA becomes data:image/png;base64,AAAA.
 */
function partOf({ type, text, source }: Record<string, unknown>): Record<string, unknown>[] {
  if (type === 'text') return [{ type, text }]
  if (type !== 'image') return []
  const { media_type: mime, data, url } = recordOf(source)
  return [{ type: 'image_url', image_url: { url: url ?? `data:${mime};base64,${data}` } }]
}

function toolChoice({ type, name }: Record<string, unknown>): unknown {
  if (type === 'tool') return { type: 'function', function: { name } }
  return type === 'any' ? 'required' : type
}

export const brokenOff = 'The answer broke off. Ask again.'

const stopReasons: Readonly<Record<string, string>> = { tool_calls: 'tool_use', length: 'max_tokens' }
/**
 * Whatever has no entry, such as stop or an empty string, counts as a normal end of turn.
 */
const stopReason = (finish = '') => stopReasons[finish] ?? 'end_turn'

/**
 * Text comes before the calls, and an empty text gets no block. Output is estimated from the JSON
 * of both: for Hello without calls that is ["Hello",null], 14 characters, so 4 tokens.
 */
export function messageFrom(reply: Piece, model: string, request: ChatRequest): object {
  const calls = listOf(reply.tool_calls).map(({ id, function: called }) => {
    const { name, arguments: input } = recordOf(called)
    return { type: 'tool_use', id, name, input: parsed(input) }
  })
  return {
    ...headOf(model),
    content: [...(reply.content ? [{ type: 'text', text: reply.content }] : []), ...calls],
    stop_reason: stopReason(reply.finish_reason),
    usage: { input_tokens: tokensIn(request.messages), output_tokens: tokensIn([reply.content, reply.tool_calls]) },
  }
}

/** One block after another, each opened before its pieces and closed after them. */
export async function* messageEvents(
  pieces: AsyncIterable<Piece>,
  model: string,
  request: ChatRequest,
): AsyncGenerator<string> {
  let open = ''
  let index = -1
  let finish = ''
  let length = 0
  const usage = { input_tokens: tokensIn(request.messages), output_tokens: 0 }
  const close = () => (open ? [event('content_block_stop', { index })] : [])
  // Opens a new block only when the kind of piece changes: text, text, call 0 get the indexes 0,
  // 0, 1. The start is sent just on opening, so a call's id and name come from its first piece,
  // and the pieces of one call have to arrive in a row.
  function* into(block: string, start: object, delta: object): Generator<string> {
    if (open !== block) {
      yield* close()
      open = block
      index += 1
      yield event('content_block_start', { index, content_block: start })
    }
    yield event('content_block_delta', { index, delta })
  }

  yield event('message_start', { message: { ...headOf(model), content: [], stop_reason: null, usage } })
  try {
    for await (const { content, tool_calls: calls, finish_reason } of pieces) {
      if (content) yield* into('text', { type: 'text', text: '' }, { type: 'text_delta', text: content })
      for (const { index: place = 0, id, function: called } of listOf(calls)) {
        const { name, arguments: written = '' } = recordOf(called)
        const start = { type: 'tool_use', id, name, input: {} }
        yield* into(`call ${place}`, start, { type: 'input_json_delta', partial_json: written })
      }
      // A piece with only thoughts or a finish reason has nothing to show here, but still sends a
      // sign of life.
      if (!content && !calls) yield event('ping', {})
      length += (content?.length ?? 0) + (calls ? JSON.stringify(calls).length : 0)
      finish = finish_reason ?? finish
    }
    yield* close()
    const delta = { stop_reason: stopReason(finish), stop_sequence: null }
    yield event('message_delta', { delta, usage: { output_tokens: Math.ceil(length / 4) } })
    yield event('message_stop', {})
  } catch {
    // The head has already been sent, so a failure can only be told as an event. No message_stop
    // follows, which keeps half an answer from looking complete.
    yield event('error', { error: { type: 'api_error', message: brokenOff } })
  }
}

function event(type: string, data: object): string {
  // JSON escapes line breaks, so the data stays on one line. The blank line that ends an event
  // isn't added here.
  return `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}`
}

function headOf(model: string): object {
  return { id: `msg_${randomUUID()}`, type: 'message', role: 'assistant', model, stop_sequence: null }
}

/** Many servers don't count. Then four signs are taken for a token. */
export function tokensIn(value: unknown): number {
  return Math.ceil(JSON.stringify(value).length / 4)
}

function textIn(content: unknown): string {
  if (typeof content === 'string') return content
  return listOf(content)
    .flatMap(({ text }) => (typeof text === 'string' ? [text] : []))
    .join('\n')
}

/**
 * Arguments that are missing or cut off become an empty input instead of failing the whole answer.
 */
function parsed(text: unknown): unknown {
  try {
    return JSON.parse(String(text))
  } catch {
    return {}
  }
}

function listOf(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}
