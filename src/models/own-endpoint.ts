import { state } from '#core/state'
import { servicesFor } from '#models/adapter-services'
import { byName } from '#models/answer-for-callers'
import { providerFailure } from '#models/failures'
import { customConfigured85 } from '#models/own-endpoint-settings'
import { finishReply, seenMessagesOf } from '#models/read-reply'
import type { AdapterServices, Answer, ModelCall, Payload, ProviderFailure } from '#models/types'
import { messageOf } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'

/** Both the model and its leg are called so. */
const CUSTOM = 'custom'

const answerMs = PATIENCE.page.whole

/** Where the user's own model answers. */
export function customEndpointClean85(): string {
  return baseOfEndpoint(state.customEndpoint85)
}

/** People paste whole addresses. Only an encrypted one will do, since the key goes there: nothing is left of any other. */
export function baseOfEndpoint(address: string): string {
  const typed = address.trim()
  if (!URL.canParse(typed)) return ''
  const { protocol, origin, pathname } = new URL(typed)
  return protocol === 'https:' ? origin + pathname.replace(/\/+$/, '').replace(/\/chat\/completions$/, '') : ''
}

/** Asks the model that the user has brought along. The live-view worker keeps its key and adds it there. */
export async function askCustom(
  call: ModelCall,
  _options?: undefined,
  given?: Partial<AdapterServices>,
): Promise<Answer> {
  const services = servicesFor(given)
  const endpoint = customEndpointClean85()
  if (!endpoint || !customConfigured85()) {
    const fields = { status: 401, code72: 'CUSTOM_KEY_MISSING', retryable72: false }
    throw providerFailure('custom not configured', fields)
  }
  const body = {
    vaultId: services.lvVaultId5(),
    endpoint,
    model: state.customModelName85.trim() || CUSTOM,
    messages: seenMessagesOf(call.payload),
    ...(await services.vaultAuth76()),
  }
  const signal = call.signal ?? services.genSignal(0, call.generation)
  const { text } = await services.lvPost5('/custom/chat', body, answerMs, signal).catch((error) => {
    throw asFailure(error)
  })
  return { text: finishReply(text, services), leg: CUSTOM, model: CUSTOM }
}

/** Asking again won't help until the user has changed something, or a limit has passed. */
const finalCodes = [
  'CUSTOM_KEY_MISSING',
  'CUSTOM_KEY_REFUSED',
  'CUSTOM_MODEL_FORBIDDEN',
  'CUSTOM_ENDPOINT_BAD',
  'CUSTOM_MODEL_BAD',
  'CUSTOM_MESSAGES_BAD',
  'VAULT_429',
]
const finalStatuses = [401, 403, 429]

function asFailure(error: unknown): ProviderFailure {
  const { code, status = 0 } = error as { code?: unknown; status?: number }
  const code72 = typeof code === 'string' ? code : ''
  const isFinal = finalCodes.includes(code72) || finalStatuses.includes(status)
  return providerFailure(messageOf(error) || 'custom leg failed', {
    status,
    code72,
    ...(isFinal && { retryable72: false }),
  })
}

export function providerCustom85(messages: Payload, _options?: object, signal?: AbortSignal): Promise<string> {
  return byName(askCustom({ payload: messages, signal }))
}
