import { holdsOthersWords } from '#chats/others-words'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import { state } from '#core/state'
import { jsonRequest, servicesFor } from '#models/adapter-services'
import { byName } from '#models/answer-for-callers'
import { providerFailure } from '#models/failures'
import { unifiedModelLeg76 } from '#models/is-set-up'
import { noteContext, noteToolsInWords } from '#models/long-talks/room-for-talk'
import { filled, finishReply, firstChoice, readReply, seenMessagesOf, toolCallsIn } from '#models/read-reply'
import { MOST_THOUGHTS, readStream } from '#models/read-stream'
import type { AdapterServices, Answer, ModelCall, ModelMessage, ProviderFailure, RelayOptions } from '#models/types'
import { whileShown } from '#relay/request'
import { cut } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'

const { whole: wholeMs, streamed: streamedMs } = PATIENCE.page

/** Asks the relay, which goes through all the models whose keys it holds. */
export async function askRelay(
  call: ModelCall,
  options: RelayOptions = {},
  given?: Partial<AdapterServices>,
): Promise<Answer> {
  const services = servicesFor(given)
  const offered = services.toolsBody48(call.generation)
  const body = {
    messages: seenMessagesOf(call.payload),
    stream: call.onText && true,
    ...settingsOf(options, services),
    ...offered,
    ...(offered.tools && { toolsInWords: call.generation?.offered48?.inWords }),
    ...agentStatusBody38(offered, call.generation),
  }
  const signal = call.signal ?? services.genSignal(call.onText ? streamedMs : wholeMs, call.generation)
  const headers = { ...(options.affinity && { 'X-Vexora-Affinity': options.affinity }) }
  const response = await services.relayFetch76('/chat', jsonRequest(body, services, signal, headers))
  try {
    const {
      text,
      toolsInWords = false,
      ...reply
    } = await (call.onText ? streamed(response, options, call) : whole(response, options))
    // Also from a small call: the answer itself may need to know it.
    if (reply.context) noteContext(options.model ?? '', reply.context)
    noteToolsInWords(options.model ?? '', toolsInWords)
    // Told of tools in words, many a model still calls them in the form that it has learnt.
    const toolCalls = offered.tools || call.generation?.armed48 ? reply.toolCalls : []
    return { ...reply, text: finishReply(text, services, toolCalls), toolCalls }
  } catch (failure) {
    await whileShown()
    // Nobody reads it any more, and the model may still be writing.
    if (!response.bodyUsed) response.body?.cancel().catch(() => undefined)
    services.noteWalkLegsDown76((failure as ProviderFailure).legs72)
    throw failure
  }
}

/** Only what is set is sent: the relay takes an empty value for a wish. */
function settingsOf(options: RelayOptions, { purposeFor }: AdapterServices): object {
  const {
    language,
    model,
    maxTokens = 0,
    sessionId,
    effort,
    temperature,
    affinity,
    fileTurn,
    pin,
    purpose,
    standsBack,
    lasting,
  } = options
  return {
    purpose: purposeFor(purpose),
    model: model || undefined,
    max_tokens: maxTokens > 0 ? maxTokens : undefined,
    sessionId: sessionId || undefined,
    language,
    effort: effort || undefined,
    temperature: temperature ?? undefined,
    affinity: affinity || undefined,
    fileTurn: fileTurn === true || undefined,
    pin: pin === true || undefined,
    standsBack: standsBack === true || undefined,
    lasting,
  }
}

/** A model that may use the browser is told how it stands. */
export function agentStatusBody38(
  { tools = [] }: { tools?: readonly unknown[] },
  generation?: Pick<Generation, 'chatId'> | null,
): { agentStatus?: object } {
  const chat = state.chats[generation?.chatId ?? '']
  const tell = () => late.buildStatusForModel?.(chat !== undefined && holdsOthersWords(chat))
  const agentStatus = tools.length > 0 && guard('Telling a model of the browser', tell, null)
  return agentStatus ? { agentStatus } : {}
}

/** An answer as it came: what the user may read of it is decided last, and the same way for both. */
interface Raw extends Answer {
  toolCalls: NonNullable<Answer['toolCalls']>
}

async function whole(response: Response, options: RelayOptions): Promise<Raw> {
  const reply = await readReply(response)
  const about = isRecord(reply._vexora) ? reply._vexora : {}
  const leg = filled(about.leg)
  checkPin(options, leg)
  const { message, finish, continuation } = firstChoice(reply)
  return {
    text: filled(message.content) ?? '',
    finish: finish || (continuation || about.continuation === true ? 'length' : ''),
    leg,
    model: filled(about.model),
    context: typeof about.context === 'number' ? about.context : undefined,
    toolsInWords: about.toolsInWords === true,
    movedTo: filled(about.movedTo),
    movedFrom: filled(about.movedFromId),
    thinking: cut(filled(about.thinking) ?? '', MOST_THOUGHTS),
    toolCalls: toolCallsIn(message.tool_calls),
  }
}

/** Who answers is known before the first word, so a reply of the wrong model shows none of it. */
async function streamed(response: Response, options: RelayOptions, call: ModelCall): Promise<Raw> {
  const about = (name: string) => response.headers.get(`X-Vexora-${name}`) || undefined
  const leg = about('Leg')
  if (response.ok) checkPin(options, leg)
  const reply = await readStream(response, call)
  return {
    ...reply,
    leg,
    model: about('Model'),
    context: Number(about('Context')) || undefined,
    toolsInWords: Boolean(about('Tools-In-Words')),
    movedTo: about('Moved-To'),
    movedFrom: about('Moved-From'),
  }
}

function checkPin({ pin, model }: RelayOptions, leg?: string): void {
  const own = pin === true && model && unifiedModelLeg76(model)
  if (own && leg && leg !== own) throw providerFailure('pinned-leg-mismatch', { code72: 'PINNED_LEG_MISMATCH' })
}

export function providerUnified76(
  messages: ModelMessage[],
  options?: RelayOptions,
  signal?: AbortSignal,
  services?: Partial<AdapterServices>,
): Promise<string> {
  return byName(askRelay({ payload: messages, signal }, options, services))
}

export function providerUnifiedStream76(
  messages: ModelMessage[],
  onText: ModelCall['onText'],
  options?: RelayOptions,
  signal?: AbortSignal,
  services?: Partial<AdapterServices>,
): Promise<string> {
  return byName(askRelay({ payload: messages, onText: onText ?? (() => {}), signal }, options, services))
}
