import { forModels, noteKept } from '#chats/writing/secrets.soon'
import { late, onFirstCall } from '#core/late'
import { askGemini, askRelayLeg } from '#models/backup-services'
import { providerFailure } from '#models/failures'
import { askKeyless } from '#models/keyless'
import { askCustom } from '#models/own-endpoint'
import { askPollinations } from '#models/pollinations'
import { askRelay } from '#models/relay-chat'
import type { Adapter, Adapters, Answer, ProviderFailure, ToolCall } from '#models/types'
import { safely, withoutSilent } from '#rules/text'
import { ASK_PROVIDER } from '#rules/wire/model-routes'

const { askRoute } = onFirstCall(() => import('#models/routes/answer'), 'askRoute')

/** The relay's own models, or the provider whose model was chosen. Without a model, any provider whose key it has. */
async function askRelayOrProvider(...[call, options, given]: Parameters<Adapters['relay']>): Promise<Answer> {
  const route = late.answeringRoute?.(options?.model)
  // A pinned model is the only one that may answer.
  if (route && !(route.standsIn && options?.pin)) return askRoute(route, call, options, given)
  try {
    const answer = await askRelay(call, options, given)
    if (answer.finish !== 'no_model') late.modelIsThere?.()
    return answer
  } catch (error) {
    const isMissing = (error as ProviderFailure).code72 === ASK_PROVIDER && !options?.pin
    const standIn = isMissing && (await late.findStandIn?.())
    if (!standIn) throw error
    return askRoute(standIn, call, options, given)
  }
}

/** The real ways to the services. */
export const adapters: Adapters = {
  relay: discreet(askRelayOrProvider),
  pollinations: discreet(askPollinations),
  relayLeg: discreet(askRelayLeg),
  gemini: discreet(askGemini),
  custom: discreet(askCustom),
  vault: discreet(async (...call) => {
    if (!late.askOwnModel) throw providerFailure('vault not available', { code72: 'VAULT_NOT_VERIFIED' })
    return late.askOwnModel(...call)
  }),
  keyless: discreet(askKeyless),
}

/**
 * All that any model reads passes here, so no password that the user has told gets by. So does all that it writes: nothing comes along that
 * nobody could see.
 */
function discreet<Options>(ask: Adapter<Options>): Adapter<Options> {
  return async ({ payload, onText, ...call }, ...others) => {
    const isText = typeof payload === 'string'
    noteKept()
    const read = isText ? forModels(payload) : payload.map((one) => ({ ...one, content: forModels(one.content) }))
    const tell = onText && ((text: string, thoughts?: string) => onText(withoutSilent(text), thoughts))
    const answer = await ask({ ...call, payload: read, ...(tell && { onText: tell }) }, ...others)
    const { text, toolCalls } = answer
    return { ...answer, text: withoutSilent(text), ...(toolCalls && { toolCalls: toolCalls.map(plainly) }) }
  }
}

/** In JSON, such a sign may be written as "\u200b". */
function plainly({ function: { name, arguments: given }, ...call }: ToolCall): ToolCall {
  const isEscaped = /\\u/i.test(given)
  const read = () => JSON.parse(given, (_, value) => (typeof value === 'string' ? withoutSilent(value) : value))
  const whole = isEscaped ? safely(() => JSON.stringify(read()), given) : given
  return { ...call, function: { name, arguments: withoutSilent(whole) } }
}
