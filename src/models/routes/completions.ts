/*
 * Sends one streamed chat completion request and reads it to its end. The key is checked first,
 * then the route and options become a body, the response is checked, and the chunks are gathered
 * into text, thoughts and tool calls. A stream that breaks off or brings nothing is thrown as an
 * error, not returned as a short answer.
 */
import { withoutSpeaker } from '#models/read-reply'
import { readChunks } from '#models/read-stream'
import { insistOnKey, type RouteToCall } from '#models/routes/messages'
import { answerMs, heard, refusal, send } from '#models/routes/request'
import type { CallOptions, RouteServices } from '#models/routes/services'
import type { ToolCall } from '#models/types'
import { snapshotCall } from '#rules/wire/provider-options'
import { dsErr } from '#rules/wire/provider-routes'

export interface OpenAIOptions extends CallOptions {
  reasoningEffort?: string
}

export interface CompletionAnswer {
  text: string
  usage: null
  stopReason: string
  toolCalls: ToolCall[]
  replayState: null
  /** Only of a model that has told its thoughts. */
  thinking?: string
}

const usualPath = '/openai/chat/completions'

/** Asks a provider that speaks in chat completions. */
export async function askOpenAI(
  services: RouteServices,
  route: RouteToCall,
  messages: readonly object[],
  options: OpenAIOptions = {},
  signal?: AbortSignal | null,
): Promise<CompletionAnswer> {
  const name = route.name || 'openai'
  insistOnKey(services, name)
  const { onText, onSign = () => undefined, onAtWork, generation, purpose, tools, maxTokens = 0 } = options
  const call = snapshotCall(
    services.routeTable(),
    name,
    options.model || route.model || '',
    options.reasoningEffort || 'off',
  )
  // Tools in the options win over those of the services. A token limit is sent when it is above
  // zero, without its fraction: 100.7 becomes 100.
  const body = {
    purpose: services.purposeFor(purpose),
    route: call.routeName,
    model: call.model,
    messages: Array.isArray(messages) ? messages : [],
    stream: true,
    ...(tools?.length ? { tools: [...tools] } : services.toolsBody48(generation)),
    ...(maxTokens > 0 && { max_tokens: Math.trunc(maxTokens) }),
  }
  // A basePath counts for openai-compatible routes alone; others take the usual path.
  const path = (route.api === 'openai-compatible' && route.basePath) || usualPath
  // A signal from the caller takes the place of the one made here with answerMs.
  const response = await send(path, body, signal ?? services.genSignal(answerMs, generation), services)
  if (!response.ok) throw await refusal(response, 'The provider')
  if (!response.body) throw dsErr('EMPTY_RESPONSE', 'The provider returned no stream.')
  const { finish, thinking, toolCalls, isDone, isBroken, ...reply } = await readChunks(response.body, {
    onText: heard(onText),
    onSign,
    onAtWork,
  })
  // The closing mark is required as well as a whole stream, since text that merely stopped coming
  // would look like a full answer.
  if (isBroken || !isDone) throw dsErr('STREAM_CLOSED', 'The provider stream closed before it finished.')
  const text = withoutSpeaker(reply.text)
  // Checked after the speaker's label is gone, so a reply of just that label counts as empty. Tool
  // calls without text are a valid answer.
  if (!text && toolCalls.length === 0) throw dsErr('EMPTY_RESPONSE', 'The provider stopped with no content.')
  return {
    text,
    usage: null,
    stopReason: finish || 'stop',
    toolCalls,
    replayState: null,
    ...(thinking && { thinking }),
  }
}
