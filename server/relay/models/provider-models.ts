/*
 * Translates between the relay's own chat requests and the Messages interface, in both directions.
 * On the way out, system texts are gathered apart from the chat, and each other message is rebuilt
 * as a list of blocks, or dropped when nothing is left of it. On the way back, the answer's lines
 * are read one at a time and become pieces of text, then one last piece with the finish reason,
 * tool calls and usage. An answer that stops before that last piece counts as a failure.
 */
import { listOf, recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'
import { createDeepSeekStreamTranslator } from '#rules/wire/messages-answer'
import type { Block, WireMessage } from '#rules/wire/messages-history'
import { buildDeepSeekBody, effortOf } from '#rules/wire/messages-request'
import type { ChatRequest, Message } from './chat-request'
import { ModelFailure } from './failures'
import type { Leg } from './model-addresses'
import type { Piece } from './piece'
import type { Providers } from './providers'

/**
 * The page asks providers itself, in their own form. What goes on without the page asks them here: jobs in the
 * background, translations, and the user's own programs.
 */
export function providerLegs(providers: Providers): Leg[] {
  // The model stays empty because a provider offers many; only OpenAI is spoken to in another form
  // than messages.
  return Object.entries(providers).map(([id, { url, key }]) => ({
    id,
    url,
    key,
    model: '',
    isSet: true,
    isProvider: true,
    speaksMessages: id !== 'openai',
  }))
}

/** A chat as the Messages interface takes it: texts, pictures and tool calls are blocks of one message. */
export function messagesBody(model: string, request: ChatRequest): string {
  // System messages are collected from anywhere in the chat, since wireMessage leaves them out.
  // Two of them become one text with a blank line between.
  const system = request.messages.flatMap(({ role, content }) => (role === 'system' ? wordsIn(content) : []))
  return JSON.stringify(
    buildDeepSeekBody({
      model,
      system: system.join('\n\n'),
      messages: request.messages.flatMap(wireMessage),
      effort: effortOf(request.effort) ?? 'off',
      maxTokens: request.maxTokens || usualLength,
      ...(request.temperature !== null && { temperature: request.temperature }),
      tools: request.tools.map((tool) => {
        const { name, description, parameters } = recordOf(recordOf(tool).function)
        return { name, description, input_schema: parameters }
      }),
    }),
  )
}

/** In tokens. Many of these models refuse a request for more than they can write. */
const usualLength = 8000

const wordsIn = (content: unknown): string =>
  typeof content === 'string'
    ? content
    : listOf(content)
        .map((part) => textOf(recordOf(part).text))
        .join('\n')

/**
 * Returns a list so that flatMap can leave a message out: other roles, and messages without a
 * single block left, give an empty one.
 */
function wireMessage({ role, content, tool_call_id, tool_calls }: Message): WireMessage[] {
  if (role === 'tool') {
    // This interface has no tool role. A result travels as a user message, tied to its call by the
    // id.
    return [{ role: 'user', content: [{ type: 'tool_result', tool_use_id: tool_call_id, content: wordsIn(content) }] }]
  }
  if (role !== 'user' && role !== 'assistant') return []
  const said = typeof content === 'string' ? [{ type: 'text', text: content }] : listOf(content).flatMap(blockOf)
  const calls = listOf(tool_calls).map((call) => {
    const { id, function: called } = recordOf(call)
    const { name, arguments: written } = recordOf(called)
    // Arguments are kept as JSON text, but a block wants the value itself. Text that doesn't parse
    // becomes {}, so one bad call in the history doesn't stop the request.
    return { type: 'tool_use', id, name, input: safely(() => JSON.parse(textOf(written)), {}) }
  })
  // Blank texts go. An assistant message with content '' and one tool call thus becomes the
  // tool_use block alone.
  const blocks = [...said.filter(({ type, text }) => type !== 'text' || textOf(text).trim()), ...calls]
  return blocks.length > 0 ? [{ role, content: blocks }] : []
}

function blockOf(part: unknown): Block[] {
  const { type, text, image_url: picture } = recordOf(part)
  if (type === 'text') return [{ type, text }]
  const address = textOf(recordOf(picture).url)
  // From "data:image/png;base64,aGk=" this takes "image/png" and "aGk="; any other address is
  // passed on as a link.
  const [, media_type, data] = /^data:([^;,]+);base64,(.*)$/s.exec(address) ?? []
  if (data) return [{ type: 'image', source: { type: 'base64', media_type, data } }]
  return address ? [{ type: 'image', source: { type: 'url', url: address } }] : []
}

const finishes = { stop: 'stop', 'tool-calls': 'tool_calls', 'max-tokens': 'length' } as const

/** What the events of such an answer bring, one after another. */
export async function* messagesPieces(lines: AsyncIterable<string>): AsyncGenerator<Piece> {
  const answer = createDeepSeekStreamTranslator()
  let prompt = 0
  for await (const line of lines) {
    const data = /^data:(.*)/s.exec(line)?.[1]?.trim()
    const event = recordOf(data && safely(() => JSON.parse(data), null))
    if (event.type === 'error') throw new ModelFailure('PROVIDER_DOWN')
    if (typeof event.type !== 'string') continue
    // The prompt is counted in an early event and the completion only at the finish, so the number
    // is held until then.
    const counted = recordOf(recordOf(event.message).usage).input_tokens
    if (typeof counted === 'number') prompt = counted
    for (const chunk of answer.feed(event)) {
      if (chunk.type === 'text') yield { content: chunk.text }
      if (chunk.type !== 'finish') continue
      const completion = recordOf(chunk.usage).output_tokens
      yield {
        finish_reason: finishes[chunk.stopReason],
        ...(chunk.toolCalls.length > 0 && {
          tool_calls: chunk.toolCalls.map(({ id, name, input }, index) => ({
            index,
            id,
            type: 'function',
            function: { name, arguments: JSON.stringify(input) },
          })),
        }),
        ...(typeof completion === 'number' && { usage: { prompt, completion } }),
      }
      // Whatever follows the finish is not read; leaving the loop also closes the lines.
      return
    }
  }
  // Running out of lines without a finish means the answer was cut off, and it must not pass for a
  // whole one.
  throw new ModelFailure('PROVIDER_DOWN')
}
