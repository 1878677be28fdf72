import type { ServerRefused } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import { once } from '#rules/worked-out-once'
import { wavOf } from '../../voice/plain-wav'
import type { Capability } from '../ground'
import type { Server } from './chosen-server'
import { connectsServer, hasNoModel, refuse, refusesKey } from './connect-server'
import { ModelFailure } from './failures'
import { route, usualModel } from './listener'
import { watchOver } from './model-server'
import { hear } from './transcribe'

/** Whoever presses "Call" where nothing listens connects a speech-to-text server, and is heard from then on. */
export const connectListener: Capability = (relay, { ears: chosen, settings }) => {
  connectsServer(relay, settings, {
    ...{ path: '/listener', name: 'speech', setting: 'TRANSCRIBE_URL', example: 'http://127.0.0.1:8000/v1' },
    ...{ chosen, route, usualModel, tryOut },
  })
}

const halfASecond = once(
  () => new Blob([new Uint8Array(wavOf(new Float32Array(12_000), 24_000))], { type: 'audio/wav' }),
)

/** It is given a moment of silence. Whatever it makes of that, it has listened. */
async function tryOut(server: Server, caller: AbortSignal): Promise<ServerRefused | null> {
  const watch = watchOver(caller)
  watch.expectWithin(PATIENCE.relay.trial)
  try {
    await hear(server, halfASecond(), '', watch.signal)
    return null
  } catch (error) {
    caller.throwIfAborted()
    // It may be loading its model, which can take minutes.
    if (watch.signal.aborted) return null
    const { code = 'PROVIDER_DOWN', status = 0 } = error instanceof ModelFailure ? error : {}
    if (code === 'PROVIDER_AUTH') return refusesKey(server)
    if (status === 400 || status === 422) return hasNoModel(server)
    if (code === 'RATE_LIMITED' || code === 'PAYMENT_REQUIRED') return null
    return refuse('ADDRESS', `What answers at ${server.url} turns no speech into text.`)
  } finally {
    watch.end()
  }
}
