import { late, onFirstCall } from '#core/late'
import { askCustom } from '#models/custom'
import { providerFailure } from '#models/failures'
import { askKeyless } from '#models/keyless'
import { askPollinations } from '#models/pollinations'
import { askRelay } from '#models/relay-chat'
import { askGemini, askRelayLeg } from '#models/relay-legs'
import type { Adapters } from '#models/types'

const { askRoute } = onFirstCall(() => import('#models/routes/answer'), 'askRoute')

/** The real ways to the services. */
export const adapters: Adapters = {
  relay(call, options, given) {
    // Only the pinned model may answer, and the relay knows where it is.
    const route = late.answeringRoute?.(options?.model)
    return route && !(options?.pin && route.standsIn)
      ? askRoute(route, call, options, given)
      : askRelay(call, options, given)
  },
  pollinations: askPollinations,
  relayLeg: askRelayLeg,
  gemini: askGemini,
  custom: askCustom,
  vault: async (...call) => {
    if (!late.askVault) throw providerFailure('vault not available', { code72: 'VAULT_NOT_VERIFIED' })
    return late.askVault(...call)
  },
  keyless: askKeyless,
}
