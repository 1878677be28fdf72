/*
 * Offers two functions of the events module, which a dynamic import loads on demand.
 */
import { offer, onFirstCall } from '#core/late'

const relay = onFirstCall(() => import('#relay/events'), 'postEventBus132', 'sessionsActivePost132')
type Relay = typeof relay

declare module '#core/late' {
  interface Offers extends Relay {}
}

offer(relay)
