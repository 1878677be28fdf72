/*
 * Asks a provider in the Messages form and reads the answer while it streams in, once for the
 * DeepSeek route and once for routes that go to the Anthropic path. Both ways refuse a route whose
 * key is known to be missing, resolve the options, build the body through bodyFor and send it. A
 * refused status or a missing body becomes an error before any reading starts. The rest is shared:
 * readDeepSeekStream feeds each parsed event to one translator, tells the listener the growing
 * text, and takes the final answer from that same translator.
 */
import { withoutSpeaker } from '#models/read-reply'
import { linesOf } from '#models/read-stream'
import { answerMs, detailsOf, heard, refusal, send } from '#models/routes/request'
import type { CallOptions, RouteServices } from '#models/routes/services'
import { safely } from '#rules/text'
import { createDeepSeekStreamTranslator, type MessagesAnswer } from '#rules/wire/messages-answer'
import { type HistoryMessage, serialiseDeepSeekMessages } from '#rules/wire/messages-history'
import { buildDeepSeekBody, type ToAsk } from '#rules/wire/messages-request'
import type { Catalogue } from '#rules/wire/provider-catalogue'
import {
  DS_STREAM_IDLE_MS,
  type GivenOptions,
  type RouteOptions,
  resolveDeepSeekOptions,
} from '#rules/wire/provider-options'
import { dsErr, type ProviderRoute } from '#rules/wire/provider-routes'

/** Reads an answer in the Messages form while it is written. */
export async function readDeepSeekStream(
  response: Response,
  { streamIdleTimeoutMs = DS_STREAM_IDLE_MS }: Partial<RouteOptions>,
  onText?: CallOptions['onText'],
  signal?: AbortSignal | null,
  { onSign, onAtWork }: Pick<CallOptions, 'onSign' | 'onAtWork'> = {},
): Promise<MessagesAnswer> {
  const translator = createDeepSeekStreamTranslator()
  const reader = response.body!.getReader()
  // Runs from the timer and from the finally block, where nobody awaits it, so a failed cancel is
  // swallowed here and can't surface as an unhandled rejection.
  const stop = () => void reader.cancel().catch(() => undefined)
  const tell = heard(onText)
  let text = ''
  // Cancelling a reader ends its pending read as finished, not as failed. This flag is what tells
  // silence from a normal end.
  let isSilent = false
  let silence: ReturnType<typeof setTimeout> | undefined
  // Each batch starts the wait afresh, so the limit is on the gap between batches and not on the
  // length of the whole answer.
  const listen = () => {
    clearTimeout(silence)
    silence = setTimeout(() => {
      isSilent = true
      stop()
    }, streamIdleTimeoutMs)
  }
  const insist = () => {
    if (signal?.aborted) throw dsErr('ABORTED', 'The request was cancelled.')
  }
  // One event may yield several chunks. Listeners get the sum: after "Hel" and "lo" they are told
  // "Hel", then "Hello". Chunks of other types aren't told here.
  const take = (event: unknown) => {
    for (const chunk of translator.feed(event)) {
      if (chunk.type !== 'text' || !chunk.text) continue
      text += chunk.text
      tell(text)
    }
  }
  try {
    insist()
    listen()
    for await (const { lines, isRest } of linesOf(reader)) {
      // A batch marked as the rest ends the reading, and its lines are not parsed.
      if (isRest) break
      listen()
      for (const line of lines) {
        // In an event stream a line that begins with a colon is a comment. It counts as a sign of
        // work, and dataOf then gives nothing for it.
        if (line.startsWith(':')) onAtWork?.()
        const data = dataOf(line)
        if (data) take(parse(data))
      }
      onSign?.()
      insist()
    }
  } finally {
    // Needed on every way out, as a timer left running would outlive the answer.
    clearTimeout(silence)
    // Unless it is told, the provider goes on writing for nobody.
    stop()
  }
  if (isSilent) throw dsErr('TIMEOUT', 'DeepSeek stopped answering for five minutes.')
  const answer = translator.result()
  // An answer may hold nothing but a speaker's name, so emptiness is judged after that is taken
  // off. With a stop reason other than "stop", an answer without text is returned as it is.
  const said = withoutSpeaker(answer.text)
  if (!said && answer.stopReason === 'stop') throw dsErr('EMPTY_RESPONSE', 'DeepSeek stopped with no content.')
  return { ...answer, text: said }
}

/** Nothing for heartbeats and for lines that only name what the data says itself. */
function dataOf(line: string): string {
  const data = /^\s*data:(.*)/s.exec(line)?.[1]?.trim() ?? ''
  return data === '[DONE]' ? '' : data
}

function parse(data: string): unknown {
  // JSON has no undefined, so that value can only mean a failed parse. A line holding null still
  // passes.
  const event: unknown = safely(() => JSON.parse(data), undefined)
  if (event === undefined) throw dsErr('MALFORMED_RESPONSE', 'The provider stream sent a line that is not JSON.')
  return event
}

/**
 * The two omitted fields come from CallOptions instead, so its types hold for them.
 */
export interface DeepSeekOptions
  extends Omit<GivenOptions, 'model' | 'maxTokens'>,
    CallOptions,
    Pick<ToAsk, 'system' | 'temperature' | 'stopSequences'> {}

export async function askDeepSeek(
  services: RouteServices,
  messages: readonly HistoryMessage[],
  options: DeepSeekOptions = {},
  signal?: AbortSignal | null,
): Promise<MessagesAnswer> {
  const resolved = resolveDeepSeekOptions(options)
  const body = bodyFor(resolved, messages, options, services)
  if (services.keyConfigured('deepseek-official') === false) {
    throw dsErr('MISSING_CREDENTIAL', 'Add a DeepSeek key to the Worker to use this route.')
  }
  // A signal made here covers the sending only. The reader below is given the caller's own signal,
  // or none.
  const until = signal ?? services.genSignal(answerMs, options.generation)
  const sent = { purpose: services.purposeFor(options.purpose), ...body }
  const response = await send('/deepseek/messages', sent, until, services)
  // The text of the refusal is read as a stream, but the details come from the headers, which stay
  // readable afterwards.
  if (!response.ok) throw Object.assign(await refusal(response, 'DeepSeek'), detailsOf(response))
  if (!response.body) throw dsErr('EMPTY_RESPONSE', 'DeepSeek returned no stream.')
  return readDeepSeekStream(response, resolved, options.onText, signal, options)
}

/**
 * The history is serialised first because that step also returns the system text that goes into
 * the body, in place of the one given.
 */
function bodyFor(
  { model, catalog, effort, maxTokens }: RouteOptions,
  history: readonly HistoryMessage[],
  more: Pick<ToAsk, 'system' | 'temperature' | 'stopSequences' | 'tools'>,
  { appVersion: currentVersion }: RouteServices,
): object {
  const { system: told, temperature, stopSequences, tools } = more
  const { system, messages } = serialiseDeepSeekMessages({
    messages: history,
    system: told,
    model,
    catalog,
    currentVersion,
  })
  return buildDeepSeekBody({ model, effort, maxTokens, messages, system, temperature, stopSequences, tools })
}

/** A route of the settings, or one that a caller has made for a single call. */
export interface RouteToCall extends Partial<ProviderRoute> {
  name?: string
  /** The relay's path for it. */
  basePath?: string
}

export interface AnthropicOptions extends CallOptions {
  reasoningEffort?: string
  system?: string
}

/**
 * Both the ceiling for a requested length and the length used when none is requested.
 */
const longestAnswer = 64_000
/** In tokens. */
export const ANTHROPIC_CONTEXT = 200_000

export async function askAnthropic(
  services: RouteServices,
  route: RouteToCall,
  history: readonly HistoryMessage[],
  options: AnthropicOptions = {},
  signal?: AbortSignal | null,
): Promise<MessagesAnswer> {
  const name = route.name || 'anthropic'
  insistOnKey(services, name)
  const model = options.model || route.model || 'claude-sonnet-4-5'
  // 1500.9 becomes 1500 and 100000 is cut to 64000. Zero, 0.5, a negative number and NaN all fail
  // the test below and get 64000.
  const wanted = Math.trunc(options.maxTokens ?? 0)
  const resolved = resolveDeepSeekOptions({
    model,
    effort: options.reasoningEffort || 'off',
    maxTokens: wanted > 0 ? Math.min(longestAnswer, wanted) : longestAnswer,
    catalog: catalogueOf(model),
  })
  const { system, tools } = options
  const body = bodyFor(resolved, history, { system, tools }, services)
  const until = signal ?? services.genSignal(answerMs, options.generation)
  const sent = { purpose: services.purposeFor(options.purpose), route: name, ...body }
  const response = await send('/anthropic/v1/messages', sent, until, services)
  if (!response.ok) throw await refusal(response, 'The provider')
  if (!response.body) throw dsErr('EMPTY_RESPONSE', 'The provider returned no stream.')
  return readDeepSeekStream(response, resolved, options.onText, signal, options)
}

/**
 * An undefined answer passes as well as true, so a relay that hasn't reported its keys yet doesn't
 * block the call.
 */
export function insistOnKey({ keyConfigured }: RouteServices, name: string): void {
  if (keyConfigured(name) !== false) return
  throw dsErr('MISSING_CREDENTIAL', `Add a key for route ${name} to the Worker to use it.`)
}

/** The provider knows its models itself. */
function catalogueOf(model: string): Catalogue {
  // The single entry carries the very name that was asked for, so a model needs no listing in the
  // app to have its limits.
  return [
    {
      id: model,
      name: model,
      ctx: ANTHROPIC_CONTEXT,
      maxTokens: longestAnswer,
      modalities: ['text', 'image'],
      systemPromptUpdate: 'in-history',
      toolUpdate: 'addition-only',
    },
  ]
}
