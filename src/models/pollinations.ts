/*
 * Sends a chat request through the relay and turns the reply, whole or streamed, into an answer.
 * Whether `onText` is given decides the `stream` field, the patience and the reader, so these
 * three stay in step. Both readers hand over text, finish and tool calls, which then pass through
 * `finishReply`. The two provider functions wrap this for callers that want only a string.
 */
import { jsonRequest, servicesFor } from '#models/adapter-services'
import { byName } from '#models/answer-for-callers'
import { finishReply, firstChoice, messagesOf, readReply, toolCallsIn } from '#models/read-reply'
import { readStream } from '#models/read-stream'
import type { AdapterServices, Answer, ModelCall, ModelMessage } from '#models/types'
import { PATIENCE } from '#rules/wire/patience'

const { whole: wholeMs, streamed: streamedMs } = PATIENCE.page

/** Asks Pollinations, to which the relay only passes the request on. */
export async function askPollinations(
  call: ModelCall,
  _options?: undefined,
  given?: Partial<AdapterServices>,
): Promise<Answer> {
  const services = servicesFor(given)
  const offered = services.toolsBody48(call.generation)
  // Without `onText` the `stream` field is undefined, and JSON leaves it out.
  const body = {
    model: services.chatModel68(),
    stream: call.onText && true,
    messages: messagesOf(call.payload),
    purpose: 'chat',
    ...offered,
  }
  // A signal of the caller replaces the one with the time limit.
  const signal = call.signal ?? services.genSignal(call.onText ? streamedMs : wholeMs, call.generation)
  const response = await services.relayFetch76('/pollinations/openai', jsonRequest(body, services, signal))
  const { text, finish, ...reply } = call.onText ? await readStream(response, call) : await whole(response)
  // Calls that nobody offered tools for are dropped before `finishReply`, so an empty text beside
  // them fails as empty and doesn't become the tool marker.
  const toolCalls = offered.tools ? reply.toolCalls : []
  return { text: finishReply(text, services, toolCalls), finish, toolCalls }
}

/**
 * Only "length" and "loop" are kept as a finish: "stop" becomes an empty string.
 */
async function whole(response: Response) {
  const { message, finish } = firstChoice(await readReply(response))
  return {
    text: message.content,
    finish: ['length', 'loop'].includes(finish) ? finish : '',
    toolCalls: toolCallsIn(message.tool_calls),
  }
}

export function providerPollinations(
  prompt: string,
  system: string,
  messages?: ModelMessage[] | null,
  signal?: AbortSignal,
  services?: Partial<AdapterServices>,
): Promise<string> {
  const own: ModelMessage[] = [
    { role: 'system', content: system },
    { role: 'user', content: prompt },
  ]
  return byName(askPollinations({ payload: messages?.length ? messages : own, signal }, undefined, services))
}

export function providerPollinationsStream(
  messages: ModelMessage[],
  onText: ModelCall['onText'],
  signal?: AbortSignal,
  services?: Partial<AdapterServices>,
): Promise<string> {
  // An empty function stands in for a missing `onText`, since without any the reply would be asked
  // for whole.
  return byName(askPollinations({ payload: messages, onText: onText ?? (() => {}), signal }, undefined, services))
}
